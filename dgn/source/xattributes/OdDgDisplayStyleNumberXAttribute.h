// The display style of a view, by its entry id.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgDisplayStyleNumberXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleNumberXAttribute, OdDgXAttribute, 0x586A0000)
  ODDG_PLAIN(uint32_t, DisplayStyleNumber, number_)

 protected:
  void fields(OdDgFiler& f) override { f.u32(number_); }

 private:
  uint32_t number_ = 0;
};
