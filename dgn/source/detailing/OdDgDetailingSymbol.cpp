#include "dgn/source/detailing/OdDgDetailingSymbol.h"

#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"

ODRX_DEFINE(OdDgDetailingSymbolCellHeader2d)
ODRX_DEFINE(OdDgDetailingSymbolCellHeader3d)

#define SYMBOLS(X) X(OdDgTitleText) X(OdDgSectionMarker) X(OdDgArrowMarker) X(OdDgDetailMarker)
#define DEFINE(Class) ODRX_DEFINE(Class##2d) ODRX_DEFINE(Class##3d)
#define REGISTER(Class)                      \
  registerDgElement<Class##2d>(#Class "2d"); \
  registerDgElement<Class##3d>(#Class "3d");

SYMBOLS(DEFINE)

void registerDgDetailing() {
  OdRxClass::registerClass<OdDgDetailingSymbolCellHeader2d>("OdDgDetailingSymbolCellHeader2d");
  OdRxClass::registerClass<OdDgDetailingSymbolCellHeader3d>("OdDgDetailingSymbolCellHeader3d");
  SYMBOLS(REGISTER)
}

// --- the symbols

template <class Each>
static void forEachData(const OdDgCellHeader& cell, Each each) {
  for (const OdDgXAttributePtr& x : cell.getXAttributes(OdDgDetailingSymbolXAttribute::kHandlerId))
    if (const auto data = OdDgDetailingSymbolXAttribute::cast(x.get())) each(data);
}

OdSmartPtr<OdDgDetailingSymbolXAttribute> OdDgDetailingSymbol::view() const {
  auto found = OdDgDetailingSymbolXAttribute::createObject();
  found->setViewValue3(1);
  forEachData(cell(), [&found](const OdDgDetailingSymbolXAttribute* data) {
    if (data->getDataKind() == data->kViewData) found = data;
  });
  return found;
}

double OdDgDetailingSymbol::getSizeFactor() const {
  double factor = 1;
  forEachData(cell(), [&factor](const OdDgDetailingSymbolXAttribute* data) {
    if (data->getDataKind() == data->kSymbolData)
      factor = data->hasSymbolValue() ? data->getSymbolValue() : 0;
  });
  return factor;
}
