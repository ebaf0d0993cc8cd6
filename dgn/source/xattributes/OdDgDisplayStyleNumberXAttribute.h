// The display style of a view, by its entry id.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgDisplayStyleNumberXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleNumberXAttribute, OdDgXAttribute, 0x586A0000)
  uint32_t displayStyleNumber = 0;

 protected:
  void fields(OdDgFiler& f) override { f.u32(displayStyleNumber); }
};
