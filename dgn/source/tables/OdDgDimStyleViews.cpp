/*
 * Gives access to a dimension style by groups of settings, each through a small view that the
 * style makes. Views write with the style's own private setters. Those for symbols and standard
 * units test the code first and answer eInvalidInput instead of ignoring a bad one. Symbols and
 * units have one class each for all their slots, told apart by the number given to the
 * constructor.
 */
#include "dgn/source/tables/OdDgDimStyleViews.h"

bool OdDgDimStyleView::isAccuracy(int code) {
  const bool isScientific = code >= 64 && code <= 71;
  return isScientific ||
         odDgIsOneOf(code, {0, 1, 2, 4, 8, 16, 32, 128, 129, 130, 132, 136, 144, 160, 192});
}

bool OdDgDimStyleView::isFormat(int code) { return odDgIsOneOf(code, {0, 2, 3, 5, 7, 9, 11}); }

// Tests nothing and always gives eOk: a value too wide would be cut by setField, so the caller has
// to check it first.
OdResult OdDgDimStyleView::setBits(size_t word, int first, int count, int value) {
  style_->setField(word, first, count, value);
  return eOk;
}

OdResult CDGUnitsSettings::setPrimaryAltThreshold(double value) {
  // Half a count keeps the style from rounding down once more.
  style_->setPrimaryAltThreshold((std::trunc(value * 1000) + 0.5) / 10000);
  return eOk;
}

CDGDimSymbol::CDGDimSymbol(const Style& style, int slot) : OdDgDimStyleView(style), slot_(slot) {
  // A constructor has no result to return, so a bad slot throws; setKind can then rely on slot_.
  if (!isUpTo(slot, kLastSlot)) throw OdError(eInvalidIndex);
}

OdResult CDGDimSymbol::setKind(int kind) {
  // Slots that have a name allow kinds 0 to 2, the others 0 and 1. Only the lower two of the
  // slot's four bits are written, for slot 2 bits 8 and 9.
  if (!isUpTo(kind, slot_ <= kLastNamedSlot ? 2 : 1)) return eInvalidInput;
  return setBits(Style::kSymbolKinds, 4 * slot_, 2, kind);
}

OdResult CDGMeasureUnit::setStandardUnit(int code) {
  if (!odDgIsOneOf(code, {10, 20, 30, 40, 50, 100, 110, 120, 130, 140, 150, 160}))
    return eInvalidInput;
  style_->setUnit(index_, initUnitDefinition(code));
  return eOk;
}

using Style = OdDgDimStyleTableRecord;

CDGDimLineImp Style::getDimLineView() const { return CDGDimLineImp(*this); }
CDGDimTextSettings Style::getTextView() const { return CDGDimTextSettings(*this); }
CDGDimExtSettings Style::getExtensionView() const { return CDGDimExtSettings(*this); }
CDGDimTerminatorSettings Style::getTerminatorView() const {
  return CDGDimTerminatorSettings(*this);
}
CDGToleranceSettings Style::getToleranceView() const { return CDGToleranceSettings(*this); }
CDGUnitsSettings Style::getUnitsView() const { return CDGUnitsSettings(*this); }
CDGDimUnitFormatSettings Style::getUnitFormatView() const {
  return CDGDimUnitFormatSettings(*this);
}
CDGDimPlacementSettings Style::getPlacementView() const { return CDGDimPlacementSettings(*this); }
CDGDimLeaderSettings Style::getLeaderView() const { return CDGDimLeaderSettings(*this); }
CDGDimSymbol Style::getSymbolView(int slot) const { return {*this, slot}; }
OdResult Style::getIndexedView(int dimensionType) const {
  constexpr int kLastType = 19;
  return dimensionType >= 1 && dimensionType <= kLastType ? eNotImplementedYet : eInvalidIndex;
}
// The number is the index that setUnit takes: primary before secondary, master before sub.
CDGMeasureUnit Style::getPrimaryMasterUnitView() const { return {*this, 0}; }
CDGMeasureUnit Style::getPrimarySubUnitView() const { return {*this, 1}; }
CDGMeasureUnit Style::getSecondaryMasterUnitView() const { return {*this, 2}; }
CDGMeasureUnit Style::getSecondarySubUnitView() const { return {*this, 3}; }
