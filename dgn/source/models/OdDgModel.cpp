/*
 * Keeps a model's elements in two lists, measures them, converts their lengths between units, and
 * reads and writes the model's record. Units, range, frame rotation and background are raw bytes
 * of record_ at fixed offsets, decoded at each call. The elements' lengths are in workingUnit_,
 * whereas the stored range is in UORs. setWorkingUnit() derives a factor from the units in the
 * record, and scaleContents() applies it to origins, elements and views. Changes to the lists
 * reset display_, the cached drawing order. A stream is read by readHeaderChunk(), which mends its
 * sizes before the filer runs, and written by writeHeaderChunk(), which renews time and range
 * first.
 */
#include "dgn/source/models/OdDgModel.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"

ODRX_DEFINE(OdDgModel)

namespace {

// Byte offsets in the record. The range takes six int64 values, bytes 112 to 159, and the rotation
// nine doubles, bytes 256 to 327.
constexpr size_t kRecordSize = 464, kLastModified = 104, kRange = 112, kUorsPerStorageUnit = 192,
                 kFrameRotation = 256, kBackground = 416;

// Where a unit's base and system, its numerator and its label are kept.
struct UnitPlace {
  // The denominator has no offset of its own: it lies 8 bytes behind the numerator.
  size_t word, numerator;
  // Number of the string linkage with the label; 0 for a unit that has none.
  uint32_t label;
  double usualNumerator;
};
// Kinds other than master and sub-units get the place of the storage unit.
// getUnitConversionFactor() relies on this for UORs, which are fractions of that unit.
UnitPlace placeOf(OdDgModelUnitKind kind) {
  if (kind == kMasterUnits) return {40, 48, 19, 1};
  if (kind == kSubUnits) return {44, 64, 20, 1000};
  return {32, 200, 0, 1};
}

constexpr double kUsualUors = 10000;

// A damaged number of a unit reads as that of a new model.
double positive(double v, double usual = 1) { return v > 0 && std::isfinite(v) ? v : usual; }

}  // namespace

OdDgModel::OdDgModel() : record_(kRecordSize) {
  preamble_.set<uint32_t>(0, 1);
  record_.setAll<uint16_t>({{0, 4}, {4, 1}});
  // Offset 36 is the flag word, so a new model is 3D with its other flags off. The words at 32, 40
  // and 44 describe units: 0x11 is base 1 in the low three bits and system 2 in the next three.
  record_.setAll<uint32_t>({{28, 10}, {32, 0x11}, {36, 1}, {40, 0x11}, {44, 0x11}});
  // The lower corner gets the highest value and the upper corner the lowest, so the range reads as
  // invalid until storeRange() finds real extents.
  for (size_t i = 0; i < 6; ++i)  // of no extents
    record_.set<int64_t>(kRange + 8 * i, i < 3 ? INT64_MAX : INT64_MIN);
  record_.setAll<double>(
      {{kUorsPerStorageUnit, kUsualUors}, {216, 1e7}, {328, 1000}, {336, 1000}, {344, 1}});
  storeUnit(kStorageUnits, {});
  storeUnit(kMasterUnits, initUnitDefinition(OdDgUnitCode::kMeters));
  storeUnit(kSubUnits, initUnitDefinition(OdDgUnitCode::kMillimeters));
}

void OdDgModel::checkUnlocked() const {
  if (getHeaderFlagBit11()) throw OdError(eNotApplicable);
}

// Doesn't call checkUnlocked(), as a locked model could then not be unlocked.
void OdDgModel::setHeaderFlagBit11(bool on) {
  prepareWrite();
  record_.setBit(kFlagsAt, kLockedBit, on);
}

void OdDgModel::setName(const OdString& name) {
  checkUnlocked();
  setStringLinkage(1, name);
}

void OdDgModel::setDescription(const OdString& text) {
  checkUnlocked();
  setStringLinkage(2, text);
}

// --- elements

OdDgElementId OdDgModel::addElement(OdDgElement* element) {
  if (!element) throw OdError(eAlreadyInDb);
  prepareWrite();
  checkUnlocked();
  if (element->getElementType() == OdDgType::kRasterAttachment) clearRasterFlags();
  // A new element enters the database with this model as its owner. One that is there already only
  // gets its owner set, provided that it has none yet or this one.
  if (!element->isDatabaseResident()) {
    if (!database()) throw OdError(eNoDatabase);
    database()->addElement(element, elementId());
  } else {
    if (element->database() != database()) throw OdError(eWrongDatabase);
    if (!element->ownerId().isNull() && element->ownerId() != elementId())
      throw OdError(eInvalidOwnerObject);
    element->setOwnerId(elementId());
    // A new element is erased when its coming is taken back; this one lives on.
    database()->transactions().record(
        *this, [self = OdDgModelPtr(this), id = element->elementId()] {
          self->display_ = nullptr;
          // The undo step doesn't know which list took the id, so it looks in both. It searches
          // from the back, because the entry to remove is the latest: in {a, b, a} the reverse
          // iterator finds index 2, and base() - 1 points to that same entry.
          for (auto* list : {&self->graphicElements_, &self->controlElements_})
            if (const auto last = std::find(list->rbegin(), list->rend(), id); last != list->rend())
              list->erase(last.base() - 1);
        });
  }
  // Reference attachments go to the control elements even when their header has display data.
  // getGeomExtentsInPlaneOwn() measures them nevertheless.
  appendElementId(element->elementId(),
                  !element->header().hasDisplay() ||
                      element->getElementType() == OdDgType::kReferenceAttachment);
  return element->elementId();
}

// Checks neither the lock nor the owner, and doesn't look for duplicates; that is up to the
// caller.
void OdDgModel::appendElementId(OdDgElementId element, bool control) {
  (control ? controlElements_ : graphicElements_).push_back(element);
  display_ = nullptr;
}

void OdDgModel::clearRasterFlags() {
  // Leaves before prepareWrite() when both bytes are 0 already, so that an unchanged model isn't
  // opened for a change.
  if (!preamble_.get<uint8_t>(4) && !preamble_.get<uint8_t>(8)) return;
  prepareWrite();
  preamble_.setAll<uint8_t>({{4, 0}, {8, 0}});
}

OdResult OdDgModel::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  return getGeomExtentsInPlaneOwn({}, extents);
}

// Unites the extents of what is drawn, then lets a view's clip element replace them. The result is
// eOk even when nothing was measured, so callers must ask isValidExtents() as well, as
// storeRange() does.
OdResult OdDgModel::getGeomExtentsInPlaneOwn(OdDgElementId viewId, OdGeExtents3d& extents) const {
  extents = {};
  const auto add = [&](OdDgElement& e) {
    OdGeExtents3d own;
    const bool isDrawn =
        e.header().hasDisplay() || e.getElementType() == OdDgType::kReferenceAttachment;
    // An element that can't tell its extents is passed over and doesn't make the whole measurement
    // fail.
    if (isDrawn && e.getGeomExtentsInPlane(viewId, own) == eOk) extents.addExt(own);
  };
  // In single element mode the lists aren't visited; if that element can't be opened, the extents
  // stay empty.
  if (singleElement().isNull())
    forEachElement(kOdDgForRead, add);
  else if (const OdDgElementPtr single = singleElement().openElement())
    add(*single);
  const OdDgElementPtr view = viewId.openElement();
  if (!view) return eOk;
  if (!view->isKindOf(OdDgView::rxClass()))
    throw OdError_NotThatKindOfClass(view->isA(), OdDgView::rxClass());
  OdGeExtents3d clip;
  // The clip's extents replace the union and aren't intersected with it. A clip that is missing,
  // fails or has no valid extents leaves the union as it is.
  const OdDgElementPtr clipElement = static_cast<OdDgView&>(*view).getClipElementId().openElement();
  if (clipElement && clipElement->getGeomExtents(clip) == eOk && clip.isValidExtents())
    extents = clip;
  return eOk;
}

// The search starts at the element itself, so a model yields itself. It ends with null at the
// first owner that can't be opened.
OdDgModelPtr odDgModelOf(const OdDgElement& element) {
  OdDgElementPtr e = &element;
  while (e && !e->isKindOf(OdDgModel::rxClass())) e = e->ownerId().openElement();
  return e ? static_cast<OdDgModel*>(e.get()) : nullptr;
}

// --- units

OdDgModelUnitDescription OdDgModel::unit(OdDgModelUnitKind kind) const {
  const UnitPlace at = placeOf(kind);
  const uint32_t word = record_.get<uint32_t>(at.word), system = word >> 3 & 7;
  // A base other than 1 reads as 0, and so does a system other than 1 or 2.
  return {(word & 7) == 1, system == 1 || system == 2 ? int(system) : 0,
          positive(record_.get<double>(at.numerator), at.usualNumerator),
          positive(record_.get<double>(at.numerator + 8)),
          at.label ? getStringLinkage(at.label) : OdString()};
}

// Writes without checks, prepareWrite() or rescaling, which setUnit() does around it; the
// constructor calls it directly.
void OdDgModel::storeUnit(OdDgModelUnitKind kind, const OdDgModelUnitDescription& u) {
  const UnitPlace at = placeOf(kind);
  // Only the low six bits are replaced, the others stay. Base 1 with system 1 gives 1 | 1 << 3,
  // which is 9.
  const uint32_t word = record_.get<uint32_t>(at.word) & ~63u;
  const uint32_t system = u.system == 1 || u.system == 2 ? uint32_t(u.system) : 0;
  record_.set(at.word, word | uint32_t(u.base == 1) | system << 3);
  record_.setAll<double>({{at.numerator, u.numerator}, {at.numerator + 8, u.denominator}});
  if (at.label) setStringLinkage(at.label, u.label);
}

void OdDgModel::setUnit(OdDgModelUnitKind kind, const OdDgModelUnitDescription& u,
                        double uorsPerUnit) {
  // positive() returns 1 in place of zero, negative, infinite or NaN values, so these differ from
  // its result and are refused before anything is changed.
  for (double v : {u.numerator, u.denominator, uorsPerUnit})
    if (positive(v) != v) throw OdError(eInvalidInput);
  if (kind != kStorageUnits && u.label.isEmpty()) throw OdError(eInvalidInput);
  prepareWrite();
  const OdDgModelUnitKind before = workingUnit_;
  // If the elements are measured in the very unit that changes, they go to UORs by the old
  // definition and come back by the new one. With 10000 UORs to a metre, a length of 2 in metres
  // becomes 20000; once the unit has 1000 to the metre, it returns as 20000 * 1000 / 10000 = 2000.
  if (before == kind) setWorkingUnit(kUors);
  storeUnit(kind, u);
  if (kind == kStorageUnits) record_.set(kUorsPerStorageUnit, uorsPerUnit);
  // Does nothing if the working unit wasn't switched above.
  setWorkingUnit(before);
}

double OdDgModel::getUorsPerStorageUnit() const {
  return positive(record_.get<double>(kUorsPerStorageUnit), kUsualUors);
}

OdDgModelStorageUnitDescription OdDgModel::getStorageUnit() const {
  const OdDgModelUnitDescription u = unit(kStorageUnits);
  return {u.base, u.system, u.numerator, u.denominator, getUorsPerStorageUnit()};
}

void OdDgModel::setStorageUnit(const OdDgModelStorageUnitDescription& u) {
  setUnit(kStorageUnits, {u.base, u.system, u.numerator, u.denominator, {}}, u.uorsPerStorageUnit);
}

// The number by which a length in the first unit is multiplied to get it in the second. Equal or
// unknown kinds give 1. In a new model, master to sub-units is 1000 / 1.
double OdDgModel::getUnitConversionFactor(OdDgModelUnitKind from, OdDgModelUnitKind to) const {
  if (from == to || std::min(from, to) < kUors || std::max(from, to) > kSubUnits) return 1;
  auto perMeter = [this](OdDgModelUnitKind kind) {
    // Has to come before placeOf(), which would answer with the storage unit's place.
    if (kind == kMeters) return 1.0;
    const UnitPlace at = placeOf(kind);
    // Numerator by denominator is the count of units in a metre. UORs multiply the storage unit's
    // count by the UORs in each of these.
    return positive(record_.get<double>(at.numerator), at.usualNumerator) /
           positive(record_.get<double>(at.numerator + 8)) *
           (kind == kUors ? getUorsPerStorageUnit() : 1);
  };
  // A quotient that overflows or sinks to zero becomes 1, so that scaling can't wipe out the
  // elements.
  return positive(perMeter(to) / perMeter(from));
}

OdDgModel::Views OdDgModel::viewsOf(const OdDgDatabase& database) {
  Views views;
  database.forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&](OdDgViewGroup& group) {
    views.emplace(group.getModelNumber(), group.elementId());
  });
  database.forEachNonModelElement<OdDgView>(kOdDgForRead, [&](OdDgView& view) {
    views.emplace(view.getModelNumber(), view.elementId());
  });
  return views;
}

// Models of two designs match by name, not by number.
OdDgElementId OdDgModel::findSameIn(OdDgDatabase& design, const OdDgElementPtr&) const {
  return design.getModelTable()->getAt(getName());
}

std::vector<OdDgElementId> OdDgModel::belongings() const {
  std::vector<OdDgElementId> all = graphicElements_;
  all.insert(all.end(), controlElements_.begin(), controlElements_.end());
  // Needs a model that is in a database, since views are found there by model number and not in
  // the model's lists.
  const Views views = viewsOf(*database());
  for (auto [it, end] = views.equal_range(number_); it != end; ++it) all.push_back(it->second);
  return all;
}

void OdDgModel::placeIn(OdDgElement*) { database()->getModelTable()->add(this); }

void OdDgModel::setWorkingUnit(OdDgModelUnitKind kind, const Views* views) {
  if (kind == workingUnit_) return;
  prepareWrite();
  // The factor depends on the old working unit, so workingUnit_ may change only after the contents
  // are scaled.
  scaleContents(getUnitConversionFactor(workingUnit_, kind), views);
  workingUnit_ = kind;
}

void OdDgModel::scaleOwn(double factor) {
  // Refuses zero, subnormal, infinite and NaN factors; undo divides by the factor. Negative ones
  // pass.
  if (!std::isnormal(factor)) throw OdError(eInvalidInput);
  scaleContents(factor);
}

// No element is told, and none is kept for undo: the whole is scaled back.
void OdDgModel::scaleContents(double factor, const Views* views) {
  if (factor == 1) return;
  // Undo applies the inverse, 10 for a factor of 0.1. It gets no views and looks for them anew,
  // because the caller's map may be gone by then.
  if (isDatabaseResident() && !database()->isQuietModification())
    database()->transactions().record(
        *this, [self = OdDgModelPtr(this), factor] { self->scaleContents(1 / factor); });
  // Follows the check above, which must see whether the caller had made changes quiet already.
  const OdDgQuietChanges quiet(database());
  for (size_t at : {kGlobalOriginAt, kFrameOriginAt})
    record_.setPoint(at, OdGePoint3d() + record_.point(at).asVector() * factor);
  auto scale = [factor](OdDgElement& e) { e.scale(factor); };
  forEachElement(kOdDgForWrite, scale);
  // Views are found through the database, so a model outside of one is done here.
  if (!isDatabaseResident()) return;
  const Views found = views ? Views() : viewsOf(*database());
  for (auto [it, end] = (views ? *views : found).equal_range(number_); it != end; ++it)
    if (const OdDgElementPtr view = it->second.openElement(kOdDgForWrite)) scale(*view);
}

void OdDgModel::refreshFirstViewGroup() const {
  if (!database()) return;
  const OdDgElementId id = OdDgViewGroupTable(*database()).getViewGroupOfModel(number_);
  if (const auto group = id.open<OdDgViewGroup>(kOdDgForWrite)) group->fitViewsToModel();
}

// --- the record

OdGeMatrix3d OdDgModel::getFrameRotation() const {
  OdGeMatrix3d m;
  // Row by row: i = 5 is row 1, column 2, at byte 256 + 40.
  for (size_t i = 0; i < 9; ++i)
    m.entry[i / 3][i % 3] = record_.get<double>(kFrameRotation + 8 * i);
  return m;
}

void OdDgModel::setFrameRotation(const OdGeMatrix3d& m) {
  prepareWrite();
  for (size_t i = 0; i < 9; ++i) record_.set(kFrameRotation + 8 * i, m.entry[i / 3][i % 3]);
}

OdDgElementId OdDgModel::getAssociatedElementId() const {
  return database() ? database()->getElementId(getAssociatedElementHandle()) : OdDgElementId();
}

uint32_t OdDgModel::getBackgroundColor() const {
  return record_.bit(kFlagsAt, kHasBackgroundBit) ? record_.get<uint32_t>(kBackground) & 0xFFFFFF
                                                  : getColorPalette(database())[255];
}

void OdDgModel::setBackgroundColor(uint32_t color) {
  prepareWrite();
  // The highest byte isn't part of the colour and is kept: 0x12000000 with colour 0xFF102030
  // becomes 0x12102030.
  const uint32_t kept = record_.get<uint32_t>(kBackground) & 0xFF000000;
  record_.set(kBackground, kept | (color & 0xFFFFFF));
  // Without this bit getBackgroundColor() would go on answering with entry 255 of the palette.
  record_.setBit(kFlagsAt, kHasBackgroundBit, true);
}

void OdDgModel::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  auto visit = [&](size_t at, auto value, auto visitor) {
    (v.*visitor)(value);
    // The width written follows from the getter's type: 32 bits for line style and colour, 64 for
    // the handle. A getter of another type would overwrite neighbouring bytes or leave some stale.
    record_.set(at, value);
  };
  visit(kLineStyleAt, getLineStyleEntryId(), &OdDgReferenceVisitor::lineStyle);
  visit(kColorAt, getColorValue(), &OdDgReferenceVisitor::color);
  visit(kAssociatedElementAt, getAssociatedElementHandle(), &OdDgReferenceVisitor::element);
}

void OdDgModel::fields(OdDgFiler& f) {
  f.bytes(record_.bytes, kRecordSize);
  // In a file the preamble stands ahead of the whole element, so the chunk methods handle it
  // themselves. The working unit is not in the file's data.
  if (f.filerKind() == OdDgFiler::kFile) return;
  f.bytes(preamble_.bytes, preamble_.bytes.size());
  f.u8(workingUnit_);
}

// The units decide about every length of the model, so they are read whatever the header tells of
// the record's size. False when it told something impossible.
static bool mendSizes(OdByteWriter& record) {
  CDGDispHeader header;
  OdDgFiler f{OdByteReader(record.bytes)};
  header.fields(f);
  // Sizes count 16-bit words behind the first 4 bytes. A record of 1000 bytes has room for 498, so
  // a header that claims 600 is set to 498 and the result is false.
  const uint64_t least = (CDGDispHeader::kSize + kRecordSize - 4) / 2,
                 most = (record.bytes.size() - 4) / 2;
  if (most < least) throw OdError(eEndOfFile);
  const auto words = uint32_t(std::clamp<uint64_t>(header.wordsToFollow, least, most));
  // Clamped against the mended word count, so that the attributes begin behind the fixed part and
  // not beyond the end.
  const auto offset = uint32_t(std::clamp<uint64_t>(header.attributeOffset, least, words));
  // The bytes themselves are patched, because readFromFiler() parses the header from them again.
  record.patch(8, words);
  record.patch(12, offset);
  return words == header.wordsToFollow && offset == header.attributeOffset;
}

void OdDgModel::readHeaderChunk(const std::vector<uint8_t>& chunk, OdDgDatabase* database) {
  const OdByteReader in(chunk);
  const OdByteReader preamble = in.slice(0, preamble_.bytes.size());
  // Taken before the filer runs, since the linkages that hold them are replaced by those of the
  // record.
  const OdString name = getName(), description = getDescription();
  preamble_.bytes.assign(preamble.data(), preamble.data() + preamble.size());
  OdByteWriter record;
  record.put(chunk.data() + preamble.size(), chunk.size() - preamble.size());
  const bool isWhole = mendSizes(record);
  readFromFiler(OdByteReader(record.bytes), OdDgFiler::kFile, database);
  header_.lastModified = record_.get<double>(kLastModified);  // programs leave the header's at 0
  // The index may tell what the record doesn't.
  if (getName().isEmpty() && !name.isEmpty()) setStringLinkage(1, name);
  if (getDescription().isEmpty() && !description.isEmpty()) setStringLinkage(2, description);
  // Raised last, so that a caller who catches it has the units, name and other values that could
  // be read.
  if (!isWhole) throw OdError(eEndOfFile);
}

// The former range stays when there is none or it doesn't fit.
OdGeExtents3d OdDgModel::getStoredRange() const {
  // The three coordinates of a corner lie 8 bytes apart, hence the second corner 24 behind the
  // first. At 10000 UORs to a master unit, 25000 reads as 2.5.
  const auto corner = [this](size_t at) {
    const auto uors = [&](size_t i) { return double(record_.get<int64_t>(at + 8 * i)); };
    return convertPointUORsToWorkingUnits({uors(0), uors(1), uors(2)});
  };
  return {corner(kRange), corner(kRange + 24)};
}

void OdDgModel::storeRange() {
  OdGeExtents3d extents;
  if (getGeomExtents(extents) != eOk || !extents.isValidExtents()) return;
  const double values[6] = {extents.min.x, extents.min.y, extents.min.z,
                            extents.max.x, extents.max.y, extents.max.z};
  // Gathered here first, so that a value that doesn't fit can't leave a range half old and half
  // new.
  int64_t uors[6];
  for (int i = 0; i < 6; ++i) {
    const double v = convertWorkingUnitsToUORs(values[i]);
    // The negated comparison also catches NaN. Converting such values to int64_t would be
    // undefined.
    if (!(std::fabs(v) < 9223372036854775808.0)) return;  // 2^63
    // Drops the fraction towards zero: 2.7 becomes 2 and -2.7 becomes -2.
    uors[i] = int64_t(v);
  }
  for (size_t i = 0; i < 6; ++i) record_.set(kRange + 8 * i, uors[i]);
}

// Header and record both hold the time and must agree, as reading takes it from the record.
void OdDgModel::setLastModifiedTime(double time) {
  header_.lastModified = time;
  record_.set(kLastModified, time);
}

std::vector<uint8_t> OdDgModel::writeHeaderChunk() {
  header_.levelEntryId = kElementSubType;
  setLastModifiedTime(currentTimeStampMs());
  if (!preamble_.get<uint32_t>(0)) preamble_.set<uint32_t>(0, 1);
  // Must precede writeToFiler(), which copies the record as it is at that moment.
  storeRange();
  OdByteWriter out;
  // The preamble goes first at its full size, because readHeaderChunk() finds the record by that
  // size alone.
  out.put(preamble_.bytes.data(), preamble_.bytes.size());
  writeToFiler(out, OdDgFiler::kFile);
  return out.bytes;
}
