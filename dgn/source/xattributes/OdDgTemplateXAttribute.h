// What tells of element templates: on the template, and on what was made from it.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

#include <array>

class OdDgTemplateHeaderXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTemplateHeaderXAttribute, OdDgXAttribute, 0x583B0001)
  uint32_t templateId = 0, group = 1;  // 1 for a group
  OdString name;
  uint64_t parent = 0;  // files have room for handles below 2^32
  void references(OdDgReferenceVisitor& v) override;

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
