/*
 * Keeps the settings of a dimension consistent while they are read and changed. Setters either
 * throw before they touch anything or keep the former value in place of one that can't be, and
 * most go through change, which also marks the drawn form from the file as outdated. Getters put
 * together what is stored in pieces: relative points with the first point, text colours with those
 * of the element, unit options with labels that lie in string linkages. Rotations are stored
 * twice, as a quaternion and as a flat matrix, and the form of the element decides which one
 * counts.
 */
#include "dgn/source/dimensions/OdDgDimension.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

ODRX_DEFINE(OdDgDimension)

OdDgDimension::OdDgDimension(Type type) : storedType_(uint8_t(type)) {
  is3dAsOwner_ = true;
  header_.display.properties |= 3;  // the class of elements that dimensions belong to
  tools_.word = usualTools(type);
}

// Setters that call prepareWrite alone, such as setFlag and setRecordCode, leave the proxy cell
// valid; a setter for something that the cell shows has to come through here.
void OdDgDimension::change() {
  prepareWrite();
  isProxyCellValid_ = false;
}

bool OdDgDimension::isAngular() const {
  const Type t = getDimensionType();
  // The range relies on the numbers of the kinds: a new kind numbered between kAngleSize and
  // kAngleAxis would count as angular.
  return (t >= kAngleSize && t <= kAngleAxis) || t == kAngleAxisX || t == kAngleAxisY;
}

void OdDgDimension::setStoredType(int type) {
  change();
  if ((type >= 0 && type <= 19) || (type >= 50 && type <= 53)) storedType_ = uint8_t(type);
}

// --- points

constexpr int kMostPoints = 255;

// Five justifications share two bits and kPastEnd, so the stored codes differ from the
// enumeration: 3 is kRight, whose own value is 4, and 2 is kCenter or, with kPastEnd,
// kCenterOrEnd. setModeCode does the reverse and clears kPastEnd for all but kCenterOrEnd.
OdDgDimPoint::Justification OdDgDimPoint::getModeCode() const {
  const uint32_t code = flags[kJustification];
  if (code == 3) return kRight;
  return code == 2 && flags[kPastEnd] ? kCenterOrEnd : Justification(code);
}

void OdDgDimPoint::setModeCode(Justification j) {
  if (j < kManual || j > kRight) return;
  flags.set(kJustification, j == kRight ? 3 : j == kCenterOrEnd ? 2 : uint32_t(j));
  flags.set(kPastEnd, j == kCenterOrEnd);
}

void OdDgDimension::setPointCount(int count) {
  if (count < 0 || count > kMostPoints) throw OdError(eInvalidInput);
  change();
  // All former points go, even when the count stays the same.
  points_.assign(size_t(count), {});
}

const OdDgDimPoint& OdDgDimension::getPoint(int index) const {
  if (index < 0 || index >= getPointsCount()) throw OdError(eInvalidIndex);
  return points_[size_t(index)];
}

bool OdDgDimension::isRelative(int point) const {
  // The first point is the base of the others and so never relative itself.
  return point && getPoint(point).flags[OdDgDimPoint::kRelative];
}

OdGePoint3d OdDgDimension::getPosition(int index) const {
  OdGePoint3d p = getPoint(index).position;
  // With the first point at (10, 5, 0), a relative point stored as (3, 0, 0) lies at (13, 5, 0).
  if (isRelative(index)) p = points_[0].position + p.asVector();
  if (!is3dElement()) p.z = 0;  // whatever the record of a flat one holds there
  return p;
}

int OdDgDimension::getSegmentAt(int index) const {
  // The first segment ends at point 1, or at point 2 of an angular dimension; the points before
  // that also answer 0.
  return std::max(0, index - (isAngular() ? 2 : 1));
}

void OdDgDimension::setPoint(int index, const OdDgDimPoint& point) {
  // Called only for its exception, so that a wrong index changes nothing.
  getPoint(index);
  change();
  OdDgDimPoint& p = points_[size_t(index)];
  const OdDgDimPoint before = p;
  p = point;
  if (!point.flags[p.kJustification]) p.flags.set(p.kJustification, before.flags[p.kJustification]);
  // The texts can be written without setText, so the bit of one that isn't empty is set here;
  // without it getText would answer with a *.
  for (int t = 0; t < p.kTextCount; ++t)
    if (p.texts[t].isEmpty())
      p.texts[t] = before.texts[t];
    else
      p.flags.set(OdDgDimPoint::Flag(p.kFirstText + t), 1);
}

void OdDgDimension::addPoint(const OdDgDimPoint& point) {
  prepareWrite();
  if (getPointsCount() >= kMostPoints) return;
  points_.emplace_back();
  setPoint(getPointsCount() - 1, point);
}

// --- text and geometry

OdDgDimTextInfo OdDgDimension::getTextInfo() const {
  OdDgDimTextInfo info = textInfo_;
  // Only the copy gets the element's colour and weight, so later changes of the element show up in
  // the next answer.
  if (!info.flags[info.kHasColor]) info.color = getColorIndex();
  if (!info.flags[info.kHasWeight]) info.weight = getLineWeight();
  return info;
}

void OdDgDimension::setTextInfo(const OdDgDimTextInfo& info) {
  // Files name fonts that their table doesn't have: the one that a dimension has may stay.
  const bool isNewFont = info.font && info.font != textInfo_.font;
  if (isNewFont && database() && !database()->getFontTable()->getFontByNumber(info.font))
    throw OdError(eInvalidInput);
  change();
  const OdDgDimTextInfo before = textInfo_;
  textInfo_ = info;
  // Without its flag the colour may be one that getTextInfo borrowed from the element, so the
  // stored one stays. The same goes for the weight, and for weights above 31.
  if (!info.flags[info.kHasColor]) textInfo_.color = before.color;
  if (!info.flags[info.kHasWeight] || info.weight > 31) textInfo_.weight = before.weight;
}

bool OdDgDimTextFormat::isAccuracy(uint32_t code) {
  // Above 128 the rest must be a single bit, which step & (step - 1) tests: 136 leaves 8, and 8 &
  // 7 is 0, so it passes; 131 leaves 3, and 3 & 2 is 2, so it doesn't.
  const uint32_t step = code & ~128u;
  return code <= 6 || (code >= 64 && code <= 71) || code == 8 || code == 16 || code == 32 ||
         code == 128 || (code > 128 && code <= 192 && !(step & (step - 1)));
}

void OdDgDimension::setTextFormat(const OdDgDimTextFormat& format) {
  change();
  const OdDgDimTextFormat before = textFormat_;
  textFormat_ = format;
  if (!format.isAccuracy(format.primaryAccuracy))
    textFormat_.primaryAccuracy = before.primaryAccuracy;
  if (!format.isAccuracy(format.secondaryAccuracy))
    textFormat_.secondaryAccuracy = before.secondaryAccuracy;
}

OdDgDimGeometry OdDgDimension::getGeometry() const {
  OdDgDimGeometry geometry = geometry_;
  // The flag in the linkage means the opposite and overrides what geometry_ holds, so setGeometry
  // has to write both.
  geometry.hasMinimumLeader = !getInfoFlag(kDimUsualMinimumLeader);
  return geometry;
}

void OdDgDimension::setGeometry(const OdDgDimGeometry& geometry) {
  change();
  geometry_ = geometry;
  setInfoFlag(kDimUsualMinimumLeader, !geometry.hasMinimumLeader);
}

void OdDgDimension::setScaleFactor(double factor) {
  change();
  if (factor > 0) scaleFactor_ = factor;
}

void OdDgDimension::setRecordCode(int code) {
  prepareWrite();
  if (code >= 0 && code <= 7) recordCode_ = uint8_t(code);
}

OdDgDimRotation OdDgDimRotation::fromDimension(const OdDgDimension& dimension) {
  OdDgDimRotation rotation;
  rotation.matrix_ = dimension.getRotation();
  return rotation;
}

OdDgDimRotation OdDgDimRotation::fromValues(double a, double b, double c, double d,
                                            bool isQuaternion) {
  OdDgDimRotation rotation;
  rotation.matrix_ =
      isQuaternion ? quaternionToMatrix3d({a, b, c, d})
                   : OdGeMatrix3d::coordSystem({}, {a, b, 0}, {c, d, 0}, OdGeVector3d::kZAxis);
  return rotation;
}

OdGeMatrix3d OdDgDimension::getRotation() const {
  return is3dElement() ? quaternionToMatrix3d(rotation3d_) : getRotationMatrix();
}

void OdDgDimension::setRotation(const OdGeMatrix3d& m) {
  if (is3dElement())
    setRotationQuaternion(matrixToQuaternion(m));
  else
    setRotationMatrix(m);
}

void OdDgDimension::setRotationQuaternion(const OdGeQuaternion& rotation) {
  change();
  rotation3d_ = rotation;
}

OdGeMatrix3d OdDgDimension::getRotationMatrix() const {
  const auto& r = rotation2d_;
  // The values are stored by rows but wanted by columns, hence the order 0, 2, 1, 3. A quarter
  // turn, stored as 0, -1, 1, 0, gives the columns (0, 1) and (-1, 0).
  return OdDgDimRotation::fromValues(r[0], r[2], r[1], r[3], false).getMatrix();
}

void OdDgDimension::setRotationMatrix(const OdGeMatrix3d& m) {
  change();
  rotation2d_ = {m(0, 0), m(0, 1), m(1, 0), m(1, 1)};
}

OdGeMatrix3d OdDgDimension::getViewRotation() const {
  const auto view = getOption<OdDgDimOptionView>();
  return view ? view->getRotation(is3dElement()) : OdGeMatrix3d();
}

// --- how it is drawn

void OdDgDimension::setFlag(OdDgDimFlag f, uint32_t value) {
  prepareWrite();
  flags_.set(f, value);
}

void OdDgDimension::setExtraFlag(OdDgDimExtraFlag f, uint32_t value) {
  prepareWrite();
  extraFlags_.set(f, value);
}

void OdDgDimension::setAltLineStyle(uint32_t entryId) {
  change();
  altSymbology_.lineStyle = entryId;
}

void OdDgDimension::setAltLineWeight(uint32_t weight) {
  change();
  // Weights from 32 up to just below kDgByCell are refused.
  if (weight <= 31 || weight >= kDgByCell) altSymbology_.lineWeight = weight;
}

void OdDgDimension::setAltColor(uint32_t index) {
  change();
  altSymbology_.color = index;
}

// --- options

// Under which numbers the labels of the units lie among the dimension's texts.
static int labelId(int optionType) {
  // Each number is that of the master unit's label, and the next one belongs to the sub unit: 19
  // and 20, 22 and 23. 0 means that the option has no labels.
  return optionType == OdDgDimOptionPrimaryUnits::kType     ? 19
         : optionType == OdDgDimOptionSecondaryUnits::kType ? 22
                                                            : 0;
}

OdDgDimOptionPtr OdDgDimension::getOption(int type) const {
  const auto it = options_.find(type);
  if (it == options_.end()) return nullptr;
  // The linkages hold the labels that count, so they overwrite those in the block at each call. A
  // label changed in the block is lost at the next call unless setOption has stored it. The cast
  // holds because labelId answers 0 for all but the two kinds of units.
  if (const int id = labelId(type)) {
    auto& units = static_cast<OdDgDimOptionUnits&>(*it->second);
    OdDgModelUnitDescription master = units.getMasterUnit(), sub = units.getSubUnit();
    master.label = getStringLinkage(uint32_t(id));
    sub.label = getStringLinkage(uint32_t(id + 1));
    units.setMasterUnit(master);
    units.setSubUnit(sub);
  }
  return it->second;
}

void OdDgDimension::setOption(OdDgDimOption* option) {
  prepareWrite();
  if (!option) return;
  change();
  const int type = option->getType();
  options_[type] = option;
  if (const int id = labelId(type)) {
    const auto& units = static_cast<OdDgDimOptionUnits&>(*option);
    setStringLinkage(uint32_t(id), units.getMasterUnit().label);
    setStringLinkage(uint32_t(id + 1), units.getSubUnit().label);
  }
}

// --- styles

void OdDgDimension::setTextStyleEntryId(uint32_t entryId) {
  change();
  textStyleEntryId_ = entryId;
  // A style that is found overwrites both flags, the second one inverted; otherwise they stay as
  // they were.
  if (const auto style = OdDgDimensionTextStyleDataLinkage::takeTextStyle(*this, entryId)) {
    flags_.set(kDimUnderlineText, style->getUnderline());
    flags_.set(kDimFractionInText, !style->getStackedFractions());
  }
}

void OdDgDimension::setDimStyleHandle(uint64_t handle) {
  change();
  dimStyleHandle_ = handle;
}
