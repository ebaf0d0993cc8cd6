/*
 * Reads and writes the template XAttributes; in the header, a tag behind the name decides whether
 * a parent handle follows.
 */
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

ODRX_DEFINE(OdDgTemplateHeaderXAttribute)
ODRX_DEFINE(OdDgTemplateIdXAttribute)

void OdDgTemplateHeaderXAttribute::fields(OdDgFiler& f) {
  auto length = uint32_t(name_.size());
  for (uint32_t* word : {&words_[0], &words_[1], &templateId_, &group_, &length}) f.u32(*word);
  if (f.reading()) f.in().checkedCount(length, 2);
  f.text(name_, int(length));
  if (parent_) tag_ = kElementIdTag;  // another tag says that there is none
  f.u8(tag_);
  // Data that ends behind the tag is accepted on reading, and parent_ then keeps its value.
  if (tag_ == kElementIdTag && (!f.reading() || f.left() >= 4)) f.u32(parent_);
}

void OdDgTemplateIdXAttribute::fields(OdDgFiler& f) {
  f.kept(linkHeader_);
  f.u32(template_);
}
