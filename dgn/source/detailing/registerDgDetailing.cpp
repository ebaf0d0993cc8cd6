/*
 * Defines the classes of the detailing symbols and registers them with their cell headers, their
 * reactor and the section clip. One list of symbols drives both steps, so a symbol added to it is
 * defined and registered in its 2D and 3D form.
 */
#include "dgn/source/detailing/OdDgDetailingSymbolKinds.h"
#include "dgn/source/detailing/OdDgSectionClip.h"
#include "dgn/source/elements/OdDgExtendedKinds.h"
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"

ODRX_DEFINE(OdDgDetailingSymbolCellHeader2d)
ODRX_DEFINE(OdDgDetailingSymbolCellHeader3d)

#define SYMBOLS(X) X(OdDgTitleText) X(OdDgSectionMarker) X(OdDgArrowMarker) X(OdDgDetailMarker)
#define DEFINE(Class) ODRX_DEFINE(Class##2d) ODRX_DEFINE(Class##3d)
#define REGISTER(Class)                      \
  registerDgElement<Class##2d>(#Class "2d"); \
  registerDgElement<Class##3d>(#Class "3d");

SYMBOLS(DEFINE)

void registerDgDetailing() {
  OdRxClass::registerClass<OdDgDetailingSymbolReactor>("OdDgDetailingSymbolReactor");
  registerDgAbstractElement<OdDgDetailingSymbolCellHeader2d>("OdDgDetailingSymbolCellHeader2d");
  registerDgAbstractElement<OdDgDetailingSymbolCellHeader3d>("OdDgDetailingSymbolCellHeader3d");
  SYMBOLS(REGISTER)
  registerDgElement<OdDgSectionClip>("OdDgSectionClip");
  // A clip keeps its data in two XAttributes, so both handler ids lead to its class.
  registerDgExtendedKind<OdDgSectionClip>(
      {OdDgSectionClipDataXAttribute::kHandlerId, OdDgSectionClipDataExtXAttribute::kHandlerId});
}
