/*
 * Makes the display style and environment tables, the image background and the display style
 * extension known to the class system, so that they can be created and found by kind.
 */
#include "dgn/source/elements/OdDgExtendedKinds.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

void registerDgRendering() {
  registerDgElement<OdDgDisplayStyleTable>("OdDgDisplayStyleTable");
  registerDgElement<OdDgDisplayStyleTableRecord>("OdDgDisplayStyleTableRecord");
  registerDgElement<OdDgEnvironmentMapTable>("OdDgEnvironmentMapTable");
  using Type = OdDgExtendedElementTypeXAttribute;
  // Each table is registered under two keys, its extended element type and the id of its
  // XAttribute handler, and either leads to the same class.
  registerDgExtendedKind<OdDgEnvironmentMapTable>(Type::kEnvironmentMaps);
  registerDgExtendedKind<OdDgEnvironmentMapTable>({OdDgEnvironmentMapXAttribute::kHandlerId});
  registerDgExtendedKind<OdDgDisplayStyleTable>(Type::kDisplayStyles);
  registerDgExtendedKind<OdDgDisplayStyleTable>({OdDgDisplayStyleExtXAttribute::kHandlerId});
  registerDgElement<OdDgImageBackground>("OdDgImageBackground");
  using PE = OdDgDisplayStyleGraphicsElementPE;
  OdRxClass::registerClass<PE>("OdDgDisplayStyleGraphicsElementPE");
  // One instance hangs on the class and is shared by the elements, so it can't keep anything about
  // a single one.
  OdDgGraphicsElement::rxClass()->addX(PE::rxClass(), PE::createObject());
}
