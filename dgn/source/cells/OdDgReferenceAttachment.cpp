/*
 * Keeps the record of a model attached to another one and works out from it which model is shown
 * and where. The lookup of the database feeds the lookup of the model, and that feeds the
 * effective scale and the placement, so both of these need a model that can be found. Levels of
 * the referenced file are copied on demand into a table in the owning database. Two smaller
 * elements keep the order of attachments and the overrides for attachments reached through a path
 * of handles. In the fields methods one sequence of calls serves reading and writing, so its order
 * is the layout of the record.
 */
#include "dgn/source/cells/OdDgReferenceAttachment.h"

#include <algorithm>

#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgReferenceAttachmentHeader)
ODRX_DEFINE(OdDgReferenceOrder)
ODRX_DEFINE(OdDgReferenceOverride)

OdDgReferenceAttachmentHeader::OdDgReferenceAttachmentHeader() {
  makeComplex();
  // Its record has no display block.
  header_.set(CDGDispHeader::kHasDisplay, false);
  header_.display.lineStyle = kDgLineStyleByLevel;
  header_.display.lineWeight = header_.display.color = kDgByLevel;
  for (ViewFlagSet& flags : viewFlags_) flags = {0, 0, 0};
}

void OdDgReferenceAttachmentHeader::fields(OdDgFiler& f) {
  f.u32(word1_);
  f.u32(word2_);
  f.u32(attachNumber_);
  f.u64(relatedElement_);
  f.u32(flags1_);
  f.u32(flags2_);
  f.u32(attachmentKey_);
  for (ViewFlagSet& v : viewFlags_)
    for (uint32_t* word : {&v.flags1, &v.flags2, &v.carried}) f.u32(*word);
  f.u16(short1_);
  f.u16(short2_);
  f.point3d(referenceOrigin_);
  f.point3d(masterOrigin_);
  f.rotationMatrix3d(rotation_);
  f.real(scale_);
  f.point2d(point2d_);
  f.real(clipDepth1_);
  f.real(clipDepth2_);
  f.point3d(point3d_);
  f.real(double_);
  f.u16(nestDepth_);
  f.u16(short3_);
  f.u16(storedUnits_);
  uint64_t count = clipPoints_.size();
  // The count takes 16 bits in the record, hence the limit of 65535 in setClipPointsCount. On
  // reading, the value that comes back here sets the length of the list.
  f.u16(count);
  f.list(clipPoints_, count, 16, [&f](OdGePoint2d& p) { f.point2d(p); });
}

// Its level stands in the header, and is no part of the display block that it lacks.
void OdDgReferenceAttachmentHeader::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (header_.levelEntryId) v.level(header_.levelEntryId);
  if (relatedElement_) v.element(relatedElement_);
}

void OdDgReferenceAttachmentHeader::add(OdDgElement* element) {
  prepareWrite();
  components()->append(element);
}

ViewFlagSet OdDgReferenceAttachmentHeader::getViewFlags(int view) const {
  // A negative view turns into a huge size_t, so this one test covers both ends. Here a bad index
  // gives empty flags, while setViewFlags throws.
  return size_t(view) < std::size(viewFlags_) ? viewFlags_[view] : ViewFlagSet();
}

void OdDgReferenceAttachmentHeader::setViewFlags(int view, const ViewFlagSet& flags) {
  prepareWrite();
  if (size_t(view) >= std::size(viewFlags_)) throw OdError(eInvalidIndex);
  viewFlags_[view] = flags;
}

static bool holds(const OdDgAttributeLinkage& l, uint32_t kind, size_t count) {
  const auto array = OdDgDoubleArrayLinkage::cast(&l);
  // The length is part of the match: an array of the same kind with another number of values
  // counts as a different one, and setValues leaves it in place.
  return array && array->getArrayType() == kind && array->values().size() == count;
}

std::vector<double> OdDgReferenceAttachmentHeader::getValues(ValueKind kind, size_t count) const {
  // The first match wins. The cast to the array type relies on holds having checked the type.
  for (const auto& l : peekLinkages(OdDgDoubleArrayLinkage::kPrimaryId))
    if (holds(*l, kind, count)) return static_cast<const OdDgDoubleArrayLinkage&>(*l).values();
  return {};
}

double OdDgReferenceAttachmentHeader::getTransparency() const {
  const std::vector<double> values = getValues(kTransparency, 1);
  return values.empty() ? 0 : values[0];
}

void OdDgReferenceAttachmentHeader::setValues(ValueKind kind, const std::vector<double>& values) {
  // The linkages are fetched before they are removed, then put back in their order without the one
  // being replaced. The new array goes last.
  const auto linkages = getLinkages(OdDgDoubleArrayLinkage::kPrimaryId);
  removeLinkages(OdDgDoubleArrayLinkage::kPrimaryId);
  for (const OdDgAttributeLinkagePtr& l : linkages)
    if (!holds(*l, kind, values.size())) addLinkage(l.get());
  OdDgDoubleArrayLinkage own;
  own.setArrayType(kind);
  for (double v : values) own.append(v);
  addLinkage(&own);
}

constexpr uint32_t kByAlpha = 2;

uint32_t OdDgReferenceAttachmentHeader::getTransparencyWord() const {
  // A transparency of 0.25 gives 0.75 * 255 = 191.25, cut to 191, so the word is 0x020000BF. The
  // clamp keeps values outside 0 to 1 from spilling into the higher bits.
  return kByAlpha << 24 | uint32_t(std::clamp(1 - getTransparency(), 0.0, 1.0) * 255);
}

void OdDgReferenceAttachmentHeader::setTransparencyWord(uint32_t word) {
  // A word with another top byte carries no alpha and means a transparency of 0. The low byte 191
  // comes back as about 0.251, so a round trip is not exact.
  setTransparency(word >> 24 == kByAlpha ? 1 - (word & 255) / 255.0 : 0);
}

// --- the points that clip it

void OdDgReferenceAttachmentHeader::setClipPointsCount(int count) {
  prepareWrite();
  if (count < 0 || count > 0xFFFF) throw OdError(eInvalidInput);
  clipPoints_.resize(size_t(count));
}

void OdDgReferenceAttachmentHeader::checkClipIndex(int index) const {
  if (index < 0 || index >= getClipPointsCount()) throw OdError(eInvalidIndex);
}

OdGePoint2d OdDgReferenceAttachmentHeader::getClipPoint(int index) const {
  checkClipIndex(index);
  return clipPoints_[size_t(index)];
}

void OdDgReferenceAttachmentHeader::setClipPoint(int index, const OdGePoint2d& point) {
  prepareWrite();
  checkClipIndex(index);
  clipPoints_[size_t(index)] = point;
}

// --- where

bool OdDgReferenceAttachmentHeader::namesDrawing() const {
  const OdString file = getFileName();
  return file.endsWith(".dwg", Qt::CaseInsensitive) || file.endsWith(".dxf", Qt::CaseInsensitive);
}

void OdDgReferenceAttachmentHeader::setAttachmentKey(int32_t key) {
  prepareWrite();
  attachmentKey_ = uint32_t(key);
}

void OdDgReferenceAttachmentHeader::setScale(double scale) {
  prepareWrite();
  // Written as a negation so that NaN is refused together with zero and negative values.
  if (!(scale > 0)) throw OdError(eInvalidInput);
  scale_ = scale;
}

// The points that clip it are measured from its origin, in a plane that turns with it.
OdResult OdDgReferenceAttachmentHeader::transformByOwn(const OdGeMatrix3d& m) {
  OdGeMatrix3d turn = m, clip;
  // Clears the translation, so that turn changes directions only. The origin is moved by the full
  // matrix, the rotations by turn.
  for (int row = 0; row < 3; ++row) turn(row, 3) = 0;
  masterOrigin_ = m * masterOrigin_;
  rotation_ = turn * rotation_;
  // An attachment without a clip rotation does not get one here.
  if (!getClipRotation(*this, clip)) return eOk;
  clip = turn * clip;
  std::vector<double> values;
  // Stored row by row: i = 5 is row 1, column 2. With nine values the array replaces the former
  // clip rotation.
  for (int i = 0; i < 9; ++i) values.push_back(clip(i / 3, i % 3));
  setValues(kClipRotation, values);
  return eOk;
}

void OdDgReferenceAttachmentHeader::scaleOwn(double factor) {
  // Points whose x lies above kSeparator are marks within the list and not places, so scaling must
  // leave them as they are. The reference origin is not scaled either, since it is measured in
  // UORs of the referenced model.
  for (OdGePoint2d& p : clipPoints_)
    if (p.x <= kSeparator) p = {p.x * factor, p.y * factor};
  masterOrigin_ = {masterOrigin_.x * factor, masterOrigin_.y * factor, masterOrigin_.z * factor};
  clipDepth1_ *= factor;
  clipDepth2_ *= factor;
}

double OdDgReferenceAttachmentHeader::getEffectiveScale() const {
  const OdDgModelPtr owner = odDgModelOf(*this), shown = getReferencedModel();
  if (!owner || !shown) throw OdError(eNotApplicable);
  // The true scale flag goes before the one for storage units, and without either the two models
  // are matched UOR by UOR.
  const OdDgModelUnitKind kind = getTrueScaleFlag()             ? kMeters
                                 : getScaleByStorageUnitsFlag() ? kStorageUnits
                                                                : kUors;
  // Goes from the shown model's working unit to the common kind and on to the owner's. By UORs,
  // with 1000 per unit in the shown model and 10000 in the owner, the factor is 1000 / 10000 =
  // 0.1, and a stored scale of 2 makes it 0.2.
  const double factor = shown->getUnitConversionFactor(shown->getWorkingUnit(), kind) *
                        owner->getUnitConversionFactor(kind, owner->getWorkingUnit());
  // A stored scale near zero is taken as not set and acts as 1. setScale refuses zero, but a
  // record that was read may hold it.
  return std::fabs(scale_) <= kGeTol ? factor : scale_ * factor;
}

OdGeMatrix3d OdDgReferenceAttachmentHeader::getPlacement() const {
  // Has to come first: it throws when no model is found, and the next statement uses the
  // referenced model without a test.
  const double scale = getEffectiveScale();
  const OdGeVector3d origin =
      referenceOrigin_.asVector() * getReferencedModel()->convertUORsToWorkingUnits(1);
  // From right to left, the reference origin is moved to zero, the result scaled and turned, and
  // then put at the master origin. The reference origin therefore lands exactly on the master
  // origin.
  return OdGeMatrix3d::translation(masterOrigin_.asVector()) * rotation_ *
         OdGeMatrix3d::scaling(OdGeScale3d(scale)) * OdGeMatrix3d::translation(-origin);
}

int OdDgReferenceAttachmentHeader::getStoredUnits() const {
  namespace Unit = OdDgReferenceUnit;
  if (storedUnits_ == 0xFFFF) return Unit::kNone;
  // Bits 4 to 7 hold the code, and bits 0x800 and 0x400 choose the list it is looked up in. So
  // 0x810 is meters and 0x440 is feet, while a code that is not in its list gives kNone.
  const int code = storedUnits_ >> 4 & 15;
  const auto decode = [code](std::initializer_list<std::pair<int, int>> codes) {
    for (const auto& [known, unit] : codes)
      if (known == code) return unit;
    return int(Unit::kNone);
  };
  if (storedUnits_ & 0x800)
    return decode({{0, Unit::kKilometers},
                   {1, Unit::kMeters},
                   {3, Unit::kCentimeters},
                   {4, Unit::kMillimeters},
                   {6, Unit::kMicrometers}});
  if (storedUnits_ & 0x400)
    return decode({{1, Unit::kMiles},
                   {3, Unit::kYards},
                   {4, Unit::kFeet},
                   {6, Unit::kInches},
                   {9, Unit::kMicroinches},
                   {14, Unit::kMils}});
  if (!(storedUnits_ & 0x300)) return Unit::kNone;
  static constexpr int kPlain[] = {Unit::kOfDrawing, Unit::kWhole, Unit::kTenth, Unit::kNone};
  // Here the lowest two bits choose, not the code: 0x101 gives index 1, kWhole.
  return kPlain[storedUnits_ & 3];
}

double unitToMeters(int unit) {
  // Indexed by the unit constant, so the order must follow the values of those constants: index 12
  // gives 0.3048. A unit outside the table counts as 1 meter.
  static constexpr double kMeters[] = {1,    1,       0.1,     1,      1e-6,   0.001,  0.01,    1,
                                       1000, 2.54e-8, 2.54e-5, 0.0254, 0.3048, 0.9144, 1609.344};
  return unit >= 0 && unit < int(std::size(kMeters)) ? kMeters[unit] : 1;
}

// --- what is shown

constexpr uint32_t kTableName = 1;

OdDgDatabasePtr OdDgReferenceAttachmentHeader::getReferencedDatabase() const {
  OdDgDatabase* own = database();
  if (!own) return nullptr;
  const OdString name = getFileName(), model = getPreferredModelName();
  // Stays in the own database when no file is named, and also when the preferred model exists
  // there, even if a file name is given.
  if (name.isEmpty() || (!model.isEmpty() && !own->getModelTable()->getAt(model).isNull()))
    return own;
  // The name as stored is tried before the full one, and a candidate that cannot be opened only
  // leads on to the next.
  for (const OdString& candidate : {name, getFullFileName()}) {
    if (candidate.isEmpty()) continue;
    const OdString path =
        own->getHostAppServices().findFile(candidate, own, OdDgHostAppServices::kXRefDrawing);
    if (const OdDgDatabasePtr found = own->openReferencedFile(path)) return found;
  }
  return nullptr;
}

OdDgModelPtr OdDgReferenceAttachmentHeader::getReferencedModel() const {
  const OdDgDatabasePtr from = getReferencedDatabase();
  if (!from) return nullptr;
  const OdString first = getPreferredModelName(), second = getModelName();
  if (!first.isEmpty())
    if (const auto model = from->getModelTable()->getAt(first).open<OdDgModel>()) return model;
  // The default model is used only when the model name is empty. A name that the table lacks does
  // not fall back to it.
  return (second.isEmpty() ? from->getDefaultModelId() : from->getModelTable()->getAt(second))
      .open<OdDgModel>();
}

std::vector<OdDgElementId> OdDgReferenceAttachmentHeader::belongings() const {
  // Asks only for the table bound to this attachment. One that findLevelTable would match by names
  // is not listed.
  const OdDgLevelTablePtr levels = database()->findReferenceLevelTable(elementId());
  return levels ? std::vector{levels->elementId()} : std::vector<OdDgElementId>();
}

OdDgLevelTablePtr OdDgReferenceAttachmentHeader::findLevelTable() const {
  constexpr uint64_t kUnbound = UINT64_MAX;
  if (!isDatabaseResident()) return nullptr;
  OdDgLevelTablePtr table = database()->findReferenceLevelTable(elementId());
  if (!table)
    database()->forEachNonModelElement<OdDgLevelTable>(kOdDgForRead, [&](OdDgLevelTable& t) {
      // With no table bound to this element, an unbound one is accepted if both the file name and
      // the model name agree. The first such table wins, and a change of either name ends the
      // match.
      if (!table && t.getReferenceAttachmentHandle() == kUnbound &&
          t.getStringLinkage(kTableName) == getFileName() && t.getAttachmentKey() == getModelName())
        table = &t;
    });
  return table;
}

OdDgLevelTablePtr OdDgReferenceAttachmentHeader::getLevelTable(OdDgOpenMode mode) const {
  if (!isDatabaseResident()) return nullptr;
  if (const OdDgLevelTablePtr known = findLevelTable())
    return known->elementId().open<OdDgLevelTable>(mode);
  const OdDgDatabasePtr from = getReferencedDatabase();
  // A read creates nothing when the referenced file cannot be found. A write goes on and gets a
  // table without copied levels.
  if (!from && mode == kOdDgForRead) return nullptr;

  const OdDgLevelTablePtr table = database()->getReferenceLevelTable(elementId());
  // The two names written here are the ones that findLevelTable compares.
  table->setStringLinkage(kTableName, getFileName());
  table->setAttachmentKey(getModelName());
  if (from)
    from->getLevelTable()->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& l) {
      // Each level travels as bytes, written by the source record and read into a new one that
      // belongs to this database, so the table holds no object of the other file.
      OdByteWriter record;
      l.writeToFiler(record, OdDgFiler::kCopy);
      const auto copy = OdDgLevelTableRecord::createObject();
      copy->readFromFiler(OdByteReader(record.bytes), OdDgFiler::kCopy, database());
      copy->loadXAttributes({});
      table->components()->append(copy);
    });
  return table;
}

void OdDgReferenceAttachmentHeader::setFarDependency(uint64_t element) {
  constexpr uint16_t kDesignApplication = 10000, kFarElement = 16;
  auto linkages = getLinkages(OdDgDependencyLinkage::kPrimaryId);
  // Only a linkage of the far element type is replaced, and the other dependency linkages go back
  // unchanged. Passing 0 for the element just removes it.
  const auto former = std::find_if(linkages.begin(), linkages.end(), [](const auto& l) {
    return l->isKindOf(OdDgDepLinkageFarElementId::rxClass());
  });
  if (former != linkages.end()) linkages.erase(former);
  if (element) {
    const auto link = odNew<OdDgDepLinkageFarElementId>();
    link->setApplicationKey(kDesignApplication);
    link->setApplicationValue(kFarElement);
    link->appendRoot({element, elementId().getHandle()});
    linkages.push_back(link);
  }
  setLinkages(OdDgDependencyLinkage::kPrimaryId, linkages);
}

// --- the order, and references within references

void OdDgReferenceOrder::fields(OdDgFiler& f) {
  f.u32(word_);
  uint64_t count = attachments_.size();
  f.u32(count);
  f.list(attachments_, count, 8, [&f](uint64_t& handle) { f.u64(handle); });
}

uint64_t OdDgReferenceOrder::getAttachmentAt(int index) const {
  // An index out of range gives 0, the value that copySymbologyTo also treats as no attachment.
  return index >= 0 && index < getAttachmentCount() ? attachments_[size_t(index)] : 0;
}

void OdDgReferenceOrder::insertAttachmentAt(uint64_t attachment, int index) {
  prepareWrite();
  // An index outside the list, negative ones included, appends at the end instead of failing.
  const bool within = index >= 0 && index < getAttachmentCount();
  attachments_.insert(within ? attachments_.begin() + index : attachments_.end(), attachment);
}

void OdDgReferenceOrder::setAttachmentAt(int index, uint64_t attachment) {
  prepareWrite();
  // A negative index becomes a huge size_t and fails the test like one past the end. In both cases
  // nothing is changed and nothing is reported.
  if (size_t(index) < attachments_.size()) attachments_[size_t(index)] = attachment;
}

void OdDgReferenceOrder::removeAttachmentAt(int index) {
  prepareWrite();
  if (size_t(index) < attachments_.size()) attachments_.erase(attachments_.begin() + index);
}

void OdDgReferenceOrder::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  for (uint64_t& attachment : attachments_)
    if (attachment) v.element(attachment);
}

void OdDgReferenceOverride::fields(OdDgFiler& f) {
  constexpr size_t kLongest = 20;
  f.u32(word0_);
  // The record always has room for 20 handles. Padding first gives the loop its slots in either
  // direction, and afterwards the path is cut at its first zero. A path of two handles is written
  // as those two and 18 zeros, so 0 can never be a step of a path.
  path_.resize(kLongest);
  for (uint64_t& handle : path_) f.u64(handle);
  path_.erase(std::find(path_.begin(), path_.end(), 0), path_.end());
  for (uint32_t* word : {&mask_, &values_, &word3_, &word4_}) f.u32(*word);
  for (uint32_t& word : data_) f.u32(word);
}

void OdDgReferenceOverride::setAttachmentPath(const std::vector<uint64_t>& path) {
  prepareWrite();
  path_ = path;
}

std::optional<bool> OdDgReferenceOverride::isDisplayed() const {
  // The mask bit says whether the override has a say at all. When it is clear the value bit means
  // nothing and the result is empty, which differs from false.
  return mask_ & 1 ? std::optional<bool>(values_ & 1) : std::nullopt;
}

void OdDgReferenceOverride::setDisplayed(std::optional<bool> displayed) {
  prepareWrite();
  mask_ = displayed ? mask_ | 1 : mask_ & ~1u;
  // An empty argument clears the value bit along with the mask bit, so no old value stays behind.
  values_ = displayed.value_or(false) ? values_ | 1 : values_ & ~1u;
}

// The others belong to other designs.
void OdDgReferenceOverride::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  if (!path_.empty()) v.element(path_[0]);
}

OdSmartPtr<OdDgReferenceOverride> OdDgReferenceAttachmentHeader::findOverride(
    const std::vector<uint64_t>& path) const {
  OdSmartPtr<OdDgReferenceOverride> found;
  // An empty path names no nested attachment, so it never matches, not even an override whose own
  // path is empty.
  if (path.empty()) return found;
  components()->forEachOf<OdDgReferenceOverride>(kOdDgForRead, [&](OdDgReferenceOverride& e) {
    // The whole path must be equal, as a common beginning is not enough. Among equal paths the
    // first component wins.
    if (!found && e.getAttachmentPath() == path) found = &e;
  });
  return found;
}

uint64_t findReferenceOverrideByPath(const std::vector<uint64_t>& path,
                                     const OdDgReferenceAttachmentHeader& attachment) {
  const auto found = attachment.findOverride(path);
  // Gives 0 when no override has this path.
  return found ? found->elementId().getHandle() : 0;
}
