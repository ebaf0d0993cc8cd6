/*
 * Registers the text base class first, then texts and text nodes in both forms.
 */
#include "dgn/source/text/OdDgTextNode.h"

void registerDgTexts() {
  OdRxClass::registerClass<OdDgTextBase>("OdDgTextBase");
  ODDG_REGISTER_2D_AND_3D(OdDgText);
  ODDG_REGISTER_2D_AND_3D(OdDgTextNode);
}
