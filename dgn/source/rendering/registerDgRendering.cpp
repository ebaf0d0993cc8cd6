#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"

void registerDgRendering() {
  registerDgElement<OdDgDisplayStyleTable>("OdDgDisplayStyleTable");
  registerDgElement<OdDgDisplayStyleTableRecord>("OdDgDisplayStyleTableRecord");
  registerDgElement<OdDgEnvironmentMapTable>("OdDgEnvironmentMapTable");
  registerDgElement<OdDgImageBackground>("OdDgImageBackground");
  using PE = OdDgDisplayStyleGraphicsElementPE;
  OdRxClass::registerClass<PE>("OdDgDisplayStyleGraphicsElementPE");
  OdDgGraphicsElement::rxClass()->addX(PE::rxClass(), PE::createObject());
}
