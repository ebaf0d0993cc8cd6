// A text of an element under a number: its name, a label, a unit.
#pragma once

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgStringLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgStringLinkage, OdDgAttributeLinkage, 0x56D2)
  explicit OdDgStringLinkage(uint32_t stringId = 0, const OdString& text = {})
      : stringId_(stringId), text_(text) {}
  uint32_t getStringId() const { return stringId_; }
  void setStringId(uint32_t id) { stringId_ = id; }
  const OdString& getString() const { return text_; }
  void setString(const OdString& text) { text_ = text; }
  void fields(OdDgFiler& f) override;

 private:
  uint32_t stringId_;
  OdString text_;
};
