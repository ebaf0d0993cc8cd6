// What new elements may be made from: named sets of settings, in groups.
#pragma once

#include <array>

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"

class OdDgTemplateHeaderXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTemplateHeaderXAttribute, OdDgXAttribute, 0x583B0001)
  uint32_t templateId = 0, group = 1;  // 1 for a group
  OdString name;
  uint64_t parent = 0;  // files have room for handles below 2^32
  void references(OdDgReferenceVisitor& v) override { v.element(parent); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t words_[2] = {1, 0x01010100};
  uint8_t tag_ = 21;
};

// Names the template that an element was made from.
class OdDgTemplateIdXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTemplateIdXAttribute, OdDgXAttribute, 0x583B0004)
  uint32_t templateElementId = 0;  // the low half of its handle
  void references(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override { f.kept(linkHeader_), f.u32(templateElementId); }

 private:
  std::array<uint8_t, 5> linkHeader_{0, 0, 1, 1, 21};
};

class OdDgElementTemplate : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgElementTemplate, OdDgApplicationData, 66, 239)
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
 public:
  using OdDgNonDBROCollection::OdDgNonDBROCollection;
  void add(OdDgElementTemplate* element);  // numbers it when it has none
  template <class Each>
  void forEachChild(uint64_t group, Each each) const {  // 0: those in no group
    forEach(kOdDgForRead, [&](OdDgElementTemplate& t) {
      if (t.getParentHandle() == group) each(t);
    });
  }
};
