/*
 * Carries the optional setting blocks of a dimension between file and memory, and scales them or
 * reports what they refer to. One table ties class names to type numbers: registerDgDimOptions
 * enters the classes, and createObject finds them by name, so registration has to come first.
 * readData and writeData run the same fields method, so the order of calls there is the layout in
 * the file. Words named kept and the bytes in tail_ have no accessors and go back as they were
 * read.
 */
#include "dgn/source/dimensions/OdDgDimOption.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgDimOption)
ODRX_DEFINE(OdDgDimOptionTolerance)
ODRX_DEFINE(OdDgDimOptionTerminators)
ODRX_DEFINE(OdDgDimOptionSymbol)
ODRX_DEFINE(OdDgDimOptionPrefixSuffix)
ODRX_DEFINE(OdDgDimOptionUnits)
ODRX_DEFINE(OdDgDimOptionTerminatorSymbology)
ODRX_DEFINE(OdDgDimOptionView)
ODRX_DEFINE(OdDgDimOptionAltFormat)
ODRX_DEFINE(OdDgDimOptionOffset)
ODRX_DEFINE(OdDgDimOptionProxyCell)

namespace {

struct Registration {
  const char* name;
  int type;  // 0 for classes that only others derive from
  OdRxClass& (*add)(const OdString& name);
};
template <class T>
constexpr Registration concrete(const char* name) {
  return {name, T::kType, &OdRxClass::registerClass<T>};
}
template <class T>
constexpr Registration abstract(const char* name) {
  return {name, 0, &OdRxClass::registerClass<T>};
}

// Each base stands ahead of the classes derived from it, and registration goes from top to bottom.
// A number without a row, such as 5 or 6, gets null from createObject.
const Registration kClasses[] = {
    abstract<OdDgDimOption>("OdDgDimOption"),
    concrete<OdDgDimOptionView>("OdDgDimOptionView"),
    concrete<OdDgDimOptionTerminatorSymbology>("OdDgDimOptionTerminatorSymbology"),
    concrete<OdDgDimOptionTolerance>("OdDgDimOptionTolerance"),
    concrete<OdDgDimOptionPrefixSuffix>("OdDgDimOptionPrefixSuffix"),
    concrete<OdDgDimOptionTerminators>("OdDgDimOptionTerminators"),
    concrete<OdDgDimOptionOffset>("OdDgDimOptionOffset"),
    concrete<OdDgDimOptionProxyCell>("OdDgDimOptionProxyCell"),
    abstract<OdDgDimOptionUnits>("OdDgDimOptionUnits"),
    concrete<OdDgDimOptionPrimaryUnits>("OdDgDimOptionPrimaryUnits"),
    concrete<OdDgDimOptionSecondaryUnits>("OdDgDimOptionSecondaryUnits"),
    abstract<OdDgDimOptionAltFormat>("OdDgDimOptionAltFormat"),
    concrete<OdDgDimOptionPrimaryAltFormat>("OdDgDimOptionPrimaryAltFormat"),
    concrete<OdDgDimOptionSecondaryAltFormat>("OdDgDimOptionSecondaryAltFormat"),
    abstract<OdDgDimOptionSymbol>("OdDgDimOptionSymbol"),
    concrete<OdDgDimOptionPrefixSymbol>("OdDgDimOptionPrefixSymbol"),
    concrete<OdDgDimOptionSuffixSymbol>("OdDgDimOptionSuffixSymbol"),
    concrete<OdDgDimOptionDiameterSymbol>("OdDgDimOptionDiameterSymbol"),
    concrete<OdDgDimOptionAltPrefixSeparator>("OdDgDimOptionAltPrefixSeparator"),
    concrete<OdDgDimOptionAltSuffixSeparator>("OdDgDimOptionAltSuffixSeparator")};

}  // namespace

void registerDgDimOptions() {
  for (const Registration& r : kClasses) r.add(r.name);
}

OdDgDimOptionPtr OdDgDimOption::createObject(int type) {
  // The test of type keeps 0 from matching the rows of abstract bases.
  for (const Registration& r : kClasses)
    if (type && r.type == type) return OdRxClass::find(r.name)->create();
  return nullptr;
}

void OdDgDimOption::readData(OdDgFiler f) {
  // The fields go first, as tail_ takes whatever they leave.
  fields(f);
  f.rest(tail_);
}

void OdDgDimOption::writeData(OdDgFiler& f) {
  fields(f);
  f.rest(tail_);
}

void OdDgDimOptionTolerance::fields(OdDgFiler& f) {
  f.u16(flags_.word);
  f.u32(font_);
  for (double* v : {&textWidth_, &textHeight_, &lowerValue_, &upperValue_, &horizontalSeparation_,
                    &verticalSeparation_})
    f.real(*v);
  for (uint16_t* v : {&plusMinusChar_, &prefixChar_, &suffixChar_, &kept_}) f.u16(*v);
}

void OdDgDimOptionTolerance::scaleData(double x, double y) {
  for (double* v : {&textWidth_, &horizontalSeparation_, &verticalSeparation_}) *v *= x;
  for (double* v : {&textHeight_, &lowerValue_, &upperValue_}) *v *= y;
}

void OdDgDimOptionTolerance::references(OdDgReferenceVisitor& v) {
  if (font_) v.font(font_);
}

// Each terminator has three bits, counted from kDimArrow, and t may lie at most three behind it,
// as values_ has four places. With types_ 17 the first gives 17 & 7 = 1, kSymbol, and the second
// 17 >> 3 = 2, kCell. Numbers from 4 to 7 count as kNone but stay in types_ and are written back.
OdDgDimOptionTerminators::Replacement OdDgDimOptionTerminators::getReplacement(
    OdDgDimTerminator t) const {
  const int r = types_ >> 3 * (t - kDimArrow) & 7;
  return r < 4 ? Replacement(r) : kNone;
}

void OdDgDimOptionTerminators::setReplacement(OdDgDimTerminator t, Replacement r) {
  const int shift = 3 * (t - kDimArrow);
  // Only the bits of t change: 17 with kScaledCell for the second terminator becomes 1 | 3 << 3 =
  // 25.
  types_ = uint16_t((types_ & ~(7 << shift)) | (r & 7) << shift);
}

void OdDgDimOptionTerminators::fields(OdDgFiler& f) {
  f.u16(types_);
  f.u32(kept_);
  for (uint64_t& v : values_) f.u64(v);
  f.real(terminatorScale_);
}

void OdDgDimOptionTerminators::references(OdDgReferenceVisitor& v) {
  for (const OdDgDimTerminator t : {kDimArrow, kDimStroke, kDimOrigin, kDimDot}) {
    if (getReplacement(t) == kSymbol) {
      // The font is the upper half of a packed value, so the visitor gets a copy, and what it
      // leaves there is packed again with the character.
      uint32_t font = getSymbolFont(t);
      v.font(font);
      setSymbol(t, getSymbolChar(t), uint16_t(font));
    } else if (getReplacement(t) != kNone) {
      v.element(value(t));
    }
  }
}

void OdDgDimOptionSymbol::references(OdDgReferenceVisitor& v) {
  if (symbolFont_) v.font(symbolFont_);
}

void OdDgDimOptionPrefixSuffix::fields(OdDgFiler& f) {
  for (uint16_t* v : {&kept_, &prefixChar_, &suffixChar_, &primaryPrefixChar_, &primarySuffixChar_,
                      &secondaryPrefixChar_, &secondarySuffixChar_})
    f.u16(*v);
}

// Getters and setters narrow, but fields does not: a base of 5 from a file is given out as 0 and
// still written back as 5 until a setter replaces it.
OdDgModelUnitDescription OdDgDimOptionUnits::narrowed(OdDgModelUnitDescription unit) {
  if (unit.base != 1) unit.base = 0;
  if (unit.system != 1 && unit.system != 2) unit.system = 0;
  return unit;
}

void OdDgDimOptionUnits::fields(OdDgFiler& f) {
  OdDgModelUnitDescription* const units[2] = {&masterUnit_, &subUnit_};
  f.u16(flags_);
  for (int i = 0; i < 2; ++i) {
    OdDgModelUnitDescription& unit = *units[i];
    // Base and system take the low six bits, and the upper 26 stay as they were read. Base 1 and
    // system 2 give 1 | 2 << 3 = 17. In reading, f.u32 replaces this word, and the unit is then
    // taken out of it.
    words_[i] = (words_[i] & ~63u) | uint32_t(unit.base & 7) | uint32_t(unit.system & 7) << 3;
    f.u32(words_[i]);
    unit.base = words_[i] & 7;
    unit.system = words_[i] >> 3 & 7;
  }
  f.u32(kept_);
  f.real(unitsValue_);
  for (OdDgModelUnitDescription* unit : units) {
    f.real(unit->numerator);
    f.real(unit->denominator);
  }
}

void OdDgDimOptionTerminatorSymbology::fields(OdDgFiler& f) {
  uint16_t reserved = 0;
  f.u16(reserved);
  f.u32(flags_.word);
  f.symbology(symbology_);
}

void OdDgDimOptionTerminatorSymbology::references(OdDgReferenceVisitor& v) {
  if (flags_[kUseStyle]) v.lineStyle(symbology_.lineStyle);
  if (flags_[kUseColor]) v.color(symbology_.color);
}

OdGeMatrix3d OdDgDimOptionView::getRotation(bool is3d) const {
  const auto& r = values_;
  // Unlike all others in design files, this quaternion has the usual form.
  if (is3d) return quaternionToMatrix3d({-r[0], r[1], r[2], r[3]});
  // In 2d the values are the x axis and then the y axis. The initial 1, 0, 0, 0 have a determinant
  // of 0 and so give the default matrix.
  if (std::fabs(r[0] * r[3] - r[1] * r[2]) <= kGeTol) return {};
  return OdGeMatrix3d::coordSystem({}, {r[0], r[1], 0}, {r[2], r[3], 0}, OdGeVector3d::kZAxis);
}

void OdDgDimOptionView::setRotation(const OdGeMatrix3d& m, bool is3d) {
  const OdGeQuaternion q = matrixToQuaternion(m);
  // The 2d values go by columns: a quarter turn to the left is stored as 0, 1, -1, 0. The sign of
  // w is turned here and turned back in getRotation.
  const double r3d[] = {-q.w, q.x, q.y, q.z}, r2d[] = {m(0, 0), m(1, 0), m(0, 1), m(1, 1)};
  std::copy_n(is3d ? r3d : r2d, 4, values_.begin());
}

OdGeMatrix2d OdDgDimOptionView::getRotationMatrix2d() const {
  OdGeMatrix2d m;
  for (size_t i = 0; i < values_.size(); ++i) m.entry[i / 2][i % 2] = values_[i];
  return m;
}

void OdDgDimOptionView::setRotationMatrix2d(const OdGeMatrix2d& m) {
  for (size_t i = 0; i < values_.size(); ++i) values_[i] = m.entry[i / 2][i % 2];
}

void OdDgDimOptionView::fields(OdDgFiler& f) {
  for (uint16_t& word : kept_) f.u16(word);
  // A conversion changes only the copy that is written, and this object keeps its values. From 2d
  // to 3d the axes become a quaternion; from 3d to 2d the default matrix takes the place of the
  // rotation.
  OdDgDimOptionView written = *this;
  if (f.filerKind() == f.k2dTo3d) written.setRotation(getRotation(false), true);
  if (f.filerKind() == f.k3dTo2d) written.setRotation({}, false);
  for (int i = 0; i < 4; ++i) f.real(f.reading() ? values_[i] : written.values_[i]);
}

void OdDgDimOptionProxyCell::fields(OdDgFiler& f) {
  for (uint16_t& word : keptBefore_) f.u16(word);
  for (double* coordinate : {&origin_.x, &origin_.y, &origin_.z}) f.real(*coordinate);
  f.rotationMatrix3d(rotation_);
  f.u16(cellWord_);
  for (uint16_t& word : keptBehind_) f.u16(word);
}
