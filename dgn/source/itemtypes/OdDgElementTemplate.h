// What new elements may be made from: named sets of settings, in groups. Each names its group; a
// group's children are those that name it, in the order of the file.
#pragma once

#include "dgn/source/itemtypes/OdDgApplicationData.h"
#include "dgn/source/itemtypes/OdDgTemplateParameter.h"
#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

class OdDgElementTemplate : public OdDgApplicationData {
  ODDG_ELEMENT(OdDgElementTemplate, OdDgApplicationData, OdDgType::kApplicationData,
               OdDgKind::kElementTemplate)
  static constexpr uint16_t kSignature = 0x583B;
  OdDgElementTemplate() { setSignature(kSignature); }
  int getSpecialSubType() const override { return -1; }

  OdString getName() const { return templateHeader()->getTemplateName(); }
  void setName(const OdString& name);
  // Its number among its siblings; 0 until it is added.
  uint32_t getTemplateId() const { return templateHeader()->getTemplateId(); }
  void setTemplateId(uint32_t id);
  uint64_t getParentHandle() const { return templateHeader()->getTemplateElementId(); }
  void setParentHandle(uint64_t group);
  // Null at the top: where the handle names no group, or one that lies within this one.
  OdDgElementId getGroupId() const;
  bool isGroup() const { return templateHeader()->getGroupValue() == 1; }  // as a new one is
  void setGroup(bool on);

  // A group has no parameters: eWrongObjectType. eInvalidIndex for a place that isn't there,
  // eInvalidInput for an empty path.
  size_t getParameterCount() const { return isGroup() ? 0 : parameters_.size(); }
  const OdDgTemplateParameter& getParameter(size_t index) const;
  void setParameter(size_t index, const OdDgTemplateParameter& parameter);
  void addParameter(const OdDgTemplateParameter& parameter);
  void removeParameter(size_t index);

  // eWrongObjectType unless this is a group and that a template; eWrongDatabase; and
  // eInvalidOwnerObject for one that has another owner or holds this group.
  void addChild(OdDgElement* child);
  OdDgElementIteratorPtr createChildIterator() const;         // null unless this is a group
  OdDgElementId findChildByName(const OdString& name) const;  // at any depth, as the table does

  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  OdDgElementId findSameIn(OdDgDatabase& design, const OdDgElementPtr& owner) const override;
  void remapXAttributeIds(OdDgIdMapping& mapping) override;

 protected:
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  using Header = OdDgTemplateHeaderXAttribute;
  OdSmartPtr<const Header> templateHeader() const;
  template <class Change>
  void changeHeader(Change change);
  size_t checkedPlace(size_t index) const;
  bool liesWithin(OdDgElementId group) const;

  std::vector<OdDgTemplateParameter> parameters_;
  bool parametersChanged_ = false;
};

class OdDgElementTemplateTable : public OdDgNonDBROCollection<OdDgElementTemplate> {
  ODDG_COLLECTION(OdDgElementTemplateTable)
  // Into the group that it names, or at the top. Other elements are ignored.
  void add(OdDgElement* element);
  OdDgElementIteratorPtr createIterator(bool atBeginning = true,
                                        bool skipErased = true) const override;  // over the top
  // The first of exactly that name, where a group comes right before what it holds.
  OdDgElementId getAt(const OdString& name) const;
};
