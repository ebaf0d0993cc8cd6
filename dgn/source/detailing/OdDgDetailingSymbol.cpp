#include "dgn/source/detailing/OdDgDetailingSymbol.h"

ODRX_DEFINE(OdDgDetailingSymbolXAttribute)
ODRX_DEFINE(OdDgDetailingSymbolCellHeader2d)
ODRX_DEFINE(OdDgDetailingSymbolCellHeader3d)

#define SYMBOLS(X) X(OdDgTitleText) X(OdDgSectionMarker) X(OdDgArrowMarker) X(OdDgDetailMarker)
#define DEFINE(Class) ODRX_DEFINE(Class##2d) ODRX_DEFINE(Class##3d)
#define REGISTER(Class)                      \
  registerDgElement<Class##2d>(#Class "2d"); \
  registerDgElement<Class##3d>(#Class "3d");

SYMBOLS(DEFINE)

void registerDgDetailing() {
  registerDgXAttribute<OdDgDetailingSymbolXAttribute>("OdDgDetailingSymbolXAttribute");
  OdRxClass::registerClass<OdDgDetailingSymbolCellHeader2d>("OdDgDetailingSymbolCellHeader2d");
  OdRxClass::registerClass<OdDgDetailingSymbolCellHeader3d>("OdDgDetailingSymbolCellHeader3d");
  SYMBOLS(REGISTER)
}

void OdDgDetailingSymbolXAttribute::fields(OdDgFiler& f) {
  if (getXAttributeId() == kSymbolId) {
    f.u32(symbolMask_);
    if (symbolMask_ & 0x1) f.u16(symbolFlags_);
    if (symbolMask_ & 0x4) f.u32(symbolWords_[1]);
    if (symbolMask_ & 0x2) f.real(symbolValue_);
    if (symbolMask_ & 0x8) f.u32(symbolWords_[2]);
    if (symbolMask_ & 0x10) f.u32(symbolWords_[0]);
    if (symbolMask_ & 0x20) f.u32(symbolWords_[3]);
  } else if (getXAttributeId() == kViewId) {
    f.u32(viewMask_);
    if (viewMask_ & 0x1) f.u16(viewFlags_);
    if (viewMask_ & 0x2) f.u64(viewElementId_);
    if (viewMask_ & 0x4) f.real(viewValue1_);
    if (viewMask_ & 0x8) f.real(viewValue2_);
    if (viewMask_ & 0x10) f.real(viewValue3_);
    if (viewMask_ & 0x20) f.u16(viewShort_);
    if (viewMask_ & 0x40) f.real(viewValues_[0]);
    if (viewMask_ & 0x100) f.real(viewValues_[1]);
    if (viewMask_ & 0x200) f.real(viewValues_[2]);
  }
  f.rest(rest_);
}

// --- the symbols

template <class Each>
static void forEachData(const OdDgCellHeader& cell, Each each) {
  for (const OdDgXAttributePtr& x : cell.getXAttributes(OdDgDetailingSymbolXAttribute::kHandlerId))
    if (const auto data = OdDgDetailingSymbolXAttribute::cast(x.get())) each(data);
}

int OdDgDetailingSymbol::getSubTypeOf(const OdDgCellHeader& cell) {
  static constexpr int kSubTypes[] = {-1, 14, 12, 16, 18, -1, -1, -1};
  int subType = -1;
  bool isFirst = true;
  forEachData(cell, [&](const OdDgDetailingSymbolXAttribute* data) {
    if (data->getDataKind() == data->kViewData && std::exchange(isFirst, false))
      subType = kSubTypes[data->getViewKind()];
  });
  return subType < 0 ? -1 : subType + cell.get3dFlag();
}

OdSmartPtr<OdDgDetailingSymbolXAttribute> OdDgDetailingSymbol::view() const {
  auto found = odNew<OdDgDetailingSymbolXAttribute>();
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
