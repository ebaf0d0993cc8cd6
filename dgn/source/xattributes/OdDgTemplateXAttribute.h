// What tells of element templates: on the template, and on what was made from it.
#pragma once

#include <array>

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgTemplateHeaderXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTemplateHeaderXAttribute, OdDgXAttribute, 0x583B0001)
  ODDG_PLAIN(uint32_t, TemplateId, templateId_)
  ODDG_PLAIN(uint32_t, GroupValue, group_)  // 1 for a group
  ODDG_PLAIN(OdString, TemplateName, name_)
  uint64_t getTemplateElementId() const { return parent_; }  // of its group
  void setTemplateElementId(uint64_t handle) { parent_ = shortHandle(handle); }
  void references(OdDgReferenceVisitor& v) override { referTo(v, parent_); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t words_[2] = {1, 0x01010100};  // carried
  uint32_t templateId_ = 1, group_ = 1, parent_ = 0;
  OdString name_;
  uint8_t tag_ = kElementIdTag;
};

// Names the template that an element was made from.
class OdDgTemplateIdXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTemplateIdXAttribute, OdDgXAttribute, 0x583B0004)
  uint64_t getTemplateElementId() const { return template_; }
  void setTemplateElementId(uint64_t handle) { template_ = shortHandle(handle); }
  void references(OdDgReferenceVisitor& v) override { referTo(v, template_); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  std::array<uint8_t, 5> linkHeader_{0, 0, 1, 1, kElementIdTag};  // carried
  uint32_t template_ = 0;
};
