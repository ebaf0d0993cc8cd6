// What new elements may be made from: named sets of settings, in groups.
#pragma once

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

class OdDgElementTemplate : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgElementTemplate, OdDgApplicationData, OdDgType::kApplicationData,
               OdDgKind::kElementTemplate)
  OdDgElementTemplate() { setSignature(0x583B); }
  int getSpecialSubType() const override { return -1; }
  OdString getName() const { return templateHeader()->name; }
  uint32_t getTemplateId() const { return templateHeader()->templateId; }  // among its siblings
  uint64_t getParentHandle() const { return templateHeader()->parent; }    // a group, or 0
  bool isGroup() const { return templateHeader()->group == 1; }
  void setName(const OdString& name) { change(&Header::name, name); }
  void setTemplateId(uint32_t id) { change(&Header::templateId, id); }
  void setParentHandle(uint64_t group) { change(&Header::parent, group); }
  void setGroup(bool on) { change(&Header::group, uint32_t(on)); }

 private:
  using Header = OdDgTemplateHeaderXAttribute;
  OdSmartPtr<Header> templateHeader() const;
  template <class T>
  void change(T Header::*member, const T& value) {
    const auto header = templateHeader();
    header.get()->*member = value;
    removeXAttributes(Header::kHandlerId);
    addXAttribute(header);
  }
};

class OdDgElementTemplateTable : public OdDgNonDBROCollection<OdDgElementTemplate> {
  ODDG_COLLECTION(OdDgElementTemplateTable)
  void add(OdDgElementTemplate* element);  // numbers it when it has none
  template <class Each>
  void forEachChild(uint64_t group, Each each) const {  // 0: those in no group
    forEach(kOdDgForRead, [&](OdDgElementTemplate& t) {
      if (t.getParentHandle() == group) each(t);
    });
  }
};
