#include "dgn/source/dimensions/OdDgDimension.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

ODRX_DEFINE(OdDgDimension)

OdDgDimension::OdDgDimension(Type type) : storedType_(uint8_t(type)) {
  is3dAsOwner_ = true;
  header_.display.properties |= 3;  // the class of elements that dimensions belong to
  tools_.word = usualTools(type);
}

void OdDgDimension::change() {
  prepareWrite();
  isProxyCellValid_ = false;
}

bool OdDgDimension::isAngular() const {
  const Type t = getDimensionType();
  return (t >= kAngleSize && t <= kAngleAxis) || t == kAngleAxisX || t == kAngleAxisY;
}

void OdDgDimension::setStoredType(int type) {
  change();
  if ((type >= 0 && type <= 19) || (type >= 50 && type <= 53)) storedType_ = uint8_t(type);
}

// --- points

OdDgDimPoint::Justification OdDgDimPoint::getJustification() const {
  const uint32_t code = flags[kJustification];
  if (code == 3) return kRight;
  return code == 2 && flags[kPastEnd] ? kCenterOrEnd : Justification(code);
}

void OdDgDimPoint::setJustification(Justification j) {
  if (j < kManual || j > kRight) return;
  flags.set(kJustification, j == kRight ? 3 : j == kCenterOrEnd ? 2 : uint32_t(j));
  flags.set(kPastEnd, j == kCenterOrEnd);
}

void OdDgDimension::setPointCount(int count) {
  if (count < 0 || count > 255) throw OdError(eInvalidInput);
  change();
  points_.assign(size_t(count), {});
}

const OdDgDimPoint& OdDgDimension::getPoint(int index) const {
  if (index < 0 || index >= getPointsCount()) throw OdError(eInvalidIndex);
  return points_[size_t(index)];
}

bool OdDgDimension::isRelative(int point) const {
  return point && getPoint(point).flags[OdDgDimPoint::kRelative];
}

OdGePoint3d OdDgDimension::getPosition(int index) const {
  const OdGePoint3d& p = getPoint(index).position;
  return isRelative(index) ? points_[0].position + p.asVector() : p;
}

int OdDgDimension::getSegmentAt(int index) const {
  return std::max(0, index - (isAngular() ? 2 : 1));
}

void OdDgDimension::setPoint(int index, const OdDgDimPoint& point) {
  getPoint(index);
  change();
  OdDgDimPoint& p = points_[size_t(index)];
  const OdDgDimPoint before = p;
  p = point;
  if (!point.flags[p.kJustification]) p.flags.set(p.kJustification, before.flags[p.kJustification]);
  for (int t = 0; t < p.kTextCount; ++t)
    if (p.texts[t].isEmpty())
      p.texts[t] = before.texts[t];
    else
      p.flags.set(OdDgDimPoint::Flag(p.kFirstText + t), 1);
}

void OdDgDimension::addPoint(const OdDgDimPoint& point) {
  if (points_.size() >= 255) throw OdError(eInvalidInput);
  change();
  points_.emplace_back();
  setPoint(getPointsCount() - 1, point);
}

// --- text and geometry

OdDgDimTextInfo OdDgDimension::getTextInfo() const {
  OdDgDimTextInfo info = textInfo_;
  if (!info.flags[info.kHasColor]) info.color = getColorIndex();
  if (!info.flags[info.kHasWeight]) info.weight = getLineWeight();
  return info;
}

void OdDgDimension::setTextInfo(const OdDgDimTextInfo& info) {
  if (database() && info.font && !database()->getFontTable()->openRecord(info.font))
    throw OdError(eInvalidInput);
  change();
  const OdDgDimTextInfo before = textInfo_;
  textInfo_ = info;
  if (!info.flags[info.kHasColor]) textInfo_.color = before.color;
  if (!info.flags[info.kHasWeight] || info.weight > 31) textInfo_.weight = before.weight;
}

bool OdDgDimTextFormat::isAccuracy(uint32_t code) {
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

OdGeMatrix3d OdDgDimension::getRotation() const {
  const auto& r = rotation2d_;
  if (is3dElement()) return quaternionToMatrix3d(rotation3d_);
  return OdGeMatrix3d::coordSystem({}, {r[0], r[2], 0}, {r[1], r[3], 0}, OdGeVector3d::kZAxis);
}

void OdDgDimension::setRotation(const OdGeMatrix3d& m) {
  change();
  if (is3dElement())
    rotation3d_ = matrixToQuaternion(m);
  else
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

void OdDgDimension::setAltSymbology(const SymbologyRecord& s) {
  change();
  const uint32_t weight = altSymbology_.lineWeight;
  altSymbology_ = s;
  if (s.lineWeight > 31 && s.lineWeight < kDgByCell) altSymbology_.lineWeight = weight;
}

// --- options

// Under which numbers the labels of the units lie among the dimension's texts.
static int labelId(int optionType) {
  return optionType == OdDgDimOptionPrimaryUnits::kType     ? 19
         : optionType == OdDgDimOptionSecondaryUnits::kType ? 22
                                                            : 0;
}

OdDgDimOptionPtr OdDgDimension::getOption(int type) const {
  const auto it = options_.find(type);
  if (it == options_.end()) return nullptr;
  if (const int id = labelId(type)) {
    auto& units = static_cast<OdDgDimOptionUnits&>(*it->second);
    units.masterUnit.label = getStringLinkage(uint32_t(id));
    units.subUnit.label = getStringLinkage(uint32_t(id + 1));
  }
  return it->second;
}

void OdDgDimension::setOption(OdDgDimOption* option) {
  change();
  const int type = option->getType();
  options_[type] = option;
  if (const int id = labelId(type)) {
    const auto& units = static_cast<OdDgDimOptionUnits&>(*option);
    setStringLinkage(uint32_t(id), units.masterUnit.label);
    setStringLinkage(uint32_t(id + 1), units.subUnit.label);
  }
}

// --- what lies in linkages

OdSmartPtr<OdDgDimensionInfoLinkage> OdDgDimension::info() const {
  OdSmartPtr<OdDgDimensionInfoLinkage> last;
  const auto [first, end] = linkages().equalRange(OdDgDimensionLinkage::kPrimaryId);
  for (size_t i = first; i < end; ++i) {
    const LinkageMap::Linkage& l = linkages().all()[i];
    if (OdByteReader payload = l.payload();
        payload.left() < 2 || payload.u16() != OdDgDimensionLinkage::kInfo)
      continue;
    if (const auto info =
            OdDgDimensionInfoLinkage::cast(LinkageFactoryMap::createLinkage(l, database())))
      last = info;
  }
  return last ? last : odNew<OdDgDimensionInfoLinkage>();
}

template <class Change>
void OdDgDimension::changeInfo(Change change) {
  this->change();
  const auto linkage = info();
  change(*linkage);
  replaceLinkage(linkage->isEmpty() ? nullptr : linkage.get());
}

bool OdDgDimension::getInfoFlag(OdDgDimInfoFlag f) const {
  return info()->getFlag(OdDgDimensionInfoLinkage::Option(f >> 5), f & 31);
}

void OdDgDimension::setInfoFlag(OdDgDimInfoFlag f, bool on) {
  if (getInfoFlag(f) == on) return;
  changeInfo([=](OdDgDimensionInfoLinkage& l) {
    l.setFlag(OdDgDimensionInfoLinkage::Option(f >> 5), f & 31, on);
  });
}

bool OdDgDimension::hasInfoValue(OdDgDimInfoValue v) const { return info()->has(v); }
double OdDgDimension::getInfoValue(OdDgDimInfoValue v) const { return info()->get(v); }

void OdDgDimension::setInfoValue(OdDgDimInfoValue v, double value) {
  if (value < 0 || getInfoValue(v) == value) return;
  changeInfo([=](OdDgDimensionInfoLinkage& l) { l.set(v, value); });
}

int OdDgDimension::getNoteFrameType() const {
  if (const int type = getChoice(OdDgDimensionInfoLinkage::kAMode)) return type;
  const int code = int(getExtraFlag(kDimNoteFrame));
  return code >= 2 && code <= 4 ? code - 1 : 0;
}

int OdDgDimension::getNoteLeftAttachment() const {
  return info()->isEmpty() ? 2 : getChoice(OdDgDimensionInfoLinkage::kBPlacement1);
}
int OdDgDimension::getNoteRightAttachment() const {
  return info()->isEmpty() ? 2 : getChoice(OdDgDimensionInfoLinkage::kBPlacement2);
}

int OdDgDimension::getTextLocation() const {
  const int stored = getChoice(OdDgDimensionInfoLinkage::kBFit);
  return stored != 1 ? stored : !getFlag(kDimTextInLine);
}

void OdDgDimension::setTextLocation(int location) {
  setChoice(OdDgDimensionInfoLinkage::kBFit, location);
  setFlag(kDimTextInLine, location < 1 || location > 3);
}

std::optional<uint32_t> OdDgDimension::getToleranceAccuracy(bool secondary) const {
  const auto linkage = info();
  if (!linkage->has(secondary)) return {};
  return linkage->getWord(secondary);
}
void OdDgDimension::setToleranceAccuracy(bool secondary, uint32_t accuracy) {
  changeInfo([=](OdDgDimensionInfoLinkage& l) { l.set(secondary, accuracy); });
}

double OdDgDimension::getOverallAngle() const {
  const auto overall = findLinkage<OdDgDimensionOverallLinkage>();
  return overall && overall->has(3) ? overall->get(3) : kPi / 2;
}
void OdDgDimension::setOverallAngle(double angle) {
  auto overall = findLinkage<OdDgDimensionOverallLinkage>();
  if (!overall) overall = odNew<OdDgDimensionOverallLinkage>();
  overall->set(3, angle);
  replaceLinkage(overall.get());
}

double OdDgDimension::uorsPerUnit() const {
  if (const OdDgModelPtr model = odDgModelOf(*this)) return model->convertWorkingUnitsToUORs(1);
  return ownerId().isNull() ? 1e10 : 1;
}

double OdDgDimension::getOrdinateValue() const {
  const auto linkage = info();
  const bool counts = linkage->has(kDimOrdinateStart) && linkage->getFlag(linkage->kWordA, 0);
  return counts ? linkage->get(kDimOrdinateStart) / uorsPerUnit() : 0;
}

void OdDgDimension::setOrdinateValue(double value) {
  const double uors = value * uorsPerUnit();
  changeInfo([=](OdDgDimensionInfoLinkage& l) {
    l.set(kDimOrdinateStart, uors);
    l.setFlag(l.kWordA, 0, std::fabs(uors) > kGeTol);
  });
}

double OdDgDimension::getLeaderElbowLength() const {
  const bool counts = getInfoFlag(kDimHasLeaderElbow) && hasInfoValue(kDimLeaderElbowLength);
  return counts ? getInfoValue(kDimLeaderElbowLength) / uorsPerUnit() : 0;
}

void OdDgDimension::setLeaderElbowLength(double length) {
  setInfoValue(kDimLeaderElbowLength, length * uorsPerUnit());
  setInfoFlag(kDimHasLeaderElbow, length > kGeTol);
}

int OdDgDimension::getChoice(OdDgDimensionInfoLinkage::Choice choice) const {
  return info()->getChoice(choice);
}

void OdDgDimension::setChoice(OdDgDimensionInfoLinkage::Choice choice, int value) {
  if (getChoice(choice) != value)
    changeInfo([=](OdDgDimensionInfoLinkage& l) { l.setChoice(choice, value); });
}

std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>> OdDgDimension::getTextItems(
    uint32_t segment) const {
  std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>> items;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDimensionLinkage::kPrimaryId))
    if (const auto item = OdDgDimensionTextItemLinkage::cast(l);
        item && item->segmentNumber == segment)
      items.push_back(item);
  return items;
}

// --- styles

void OdDgDimension::setTextStyleEntryId(uint32_t entryId) {
  change();
  textStyleEntryId_ = entryId;
  if (const auto style = OdDgDimensionTextStyleDataLinkage::takeTextStyle(*this, entryId)) {
    flags_.set(kDimUnderlineText, style->getUnderline());
    flags_.set(kDimFractionInText, style->getTextFlag10());
  }
}

OdDgTextStyleTableRecordPtr OdDgDimension::getTextStyleOverride() const {
  if (const auto settings = findLinkage<OdDgDimensionTextStyleDataLinkage>())
    return settings->createTextStyle(database());
  return database() ? database()->getTextStyleTable()->openRecord(textStyleEntryId_) : nullptr;
}

void OdDgDimension::setDimStyleHandle(uint64_t handle) {
  change();
  dimStyleHandle_ = handle;
}
