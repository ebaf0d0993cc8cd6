#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgTemplateHeaderXAttribute)
ODRX_DEFINE(OdDgTemplateIdXAttribute)

void OdDgTemplateHeaderXAttribute::fields(OdDgFiler& f) {
  auto length = uint32_t(name.size());
  for (uint32_t* word : {&words_[0], &words_[1], &templateId, &group, &length}) f.u32(*word);
  if (f.reading()) f.in().checkedCount(length, 2);
  f.text(name, int(length));
  f.u8(tag_);
  if (parent > UINT32_MAX) parent = 0;
  if (!f.reading() || f.left() >= 4) f.u32(parent);
}

void OdDgTemplateIdXAttribute::references(OdDgReferenceVisitor& v) {
  uint64_t handle = templateElementId;
  v.element(handle);
  templateElementId = handle > UINT32_MAX ? 0 : uint32_t(handle);
}

void OdDgTemplateHeaderXAttribute::references(OdDgReferenceVisitor& v) { v.element(parent); }
