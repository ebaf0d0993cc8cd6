/*
 * Leads from a line style's entry id or name to a record, and from the record to its definition
 * and dashes. Built-in styles and those of resource files get records outside of the file, made on
 * first request and kept in the database's lineStyleIds(), so that later requests give the same
 * id. A record takes its definition from the design or from the resource files, as its
 * RefersToElement flag says. setAttributesOwn() hands the pattern to the drawing traits, and
 * odDgBuiltInDashes() supplies the dashes of the numbered styles.
 */
#include "dgn/source/linestyles/OdDgLineStyleTable.h"

#include <algorithm>
#include <utility>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/linestyles/OdDgLineStyleIds.h"
#include "dgn/source/linestyles/OdDgSymbolShapes.h"

ODRX_DEFINE(OdDgLineStyleTableRecord)
ODRX_DEFINE(OdDgLineStyleTable)

static const OdDgLineStyleDefRscMap& resourcesOf(const OdDgElement& e) {
  static const OdDgLineStyleDefRscMap kNone;
  return e.database() ? e.database()->getHostAppServices().createRscLineStyleMap() : kNone;
}

// --- records

void OdDgLineStyleTableRecord::forgetStalePatterns() const {
  // The exchange stores the present revision and answers the one before. With patternsOf_ at 4 and
  // a revision of 5 it stores 5, compares 4 with 5 and drops both patterns; the next call finds 5
  // and keeps them.
  if (std::exchange(patternsOf_, revision()) == revision()) return;
  pattern_.reset();
  plainPattern_.reset();
}

// The order of the calls is the layout of the record. The declared sizes put 12 + 2 + 18 + 4 + 12
// + 8 + 2 + 2 + 4 = 64 bytes ahead of the name, so resizing one of the kept arrays shifts all that
// follows it.
void OdDgLineStyleTableRecord::fields(OdDgFiler& f) {
  f.kept(start_);
  f.u16(flags_);
  f.kept(behindFlags_);
  f.u32(options_);
  f.kept(behindOptions_);
  f.u64(definition_);
  f.u16(resourceType_);
  f.kept(behindType_);
  f.u32(entryId_);
  f.text(name_, 64);
}

// Cuts the name to the 64 characters that fields() has room for. If the 64th is the first half of
// a surrogate pair, only 63 are kept, as half a pair is no valid text.
void OdDgLineStyleTableRecord::storeName(const OdString& name) {
  constexpr int kRoom = 64;
  const bool splits = name.size() > kRoom && name[kRoom - 1].isHighSurrogate();
  name_ = name.left(kRoom - splits);
}

void OdDgLineStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (getRefersToElementFlag()) v.element(definition_);
}

OdString OdDgLineStyleTableRecord::getDescription() const {
  if (getRefersToElementFlag() || !database()) return getStringLinkage(3);
  return resourcesOf(*this).getRscLineStyleFileName(name_);
}

// Replaces the lowest two bits only, since the others hold separate options. A type of 5 is stored
// as 1.
void OdDgLineStyleTableRecord::setUnitsType(int type) {
  prepareWrite();
  options_ = (options_ & ~3u) | (uint32_t(type) & 3);
}

OdDgElementId OdDgLineStyleTableRecord::getRefersToId() const {
  return database() ? database()->getElementId(definition_) : OdDgElementId();
}

// Leaves the RefersToElement flag alone. findDefinition() follows the handle only while that flag
// is set, so a caller has to set both.
void OdDgLineStyleTableRecord::setRefersToId(OdDgElementId definition) {
  prepareWrite();
  definition_ = definition.getHandle();
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleTableRecord::findDefinition() const {
  if (!database()) return nullptr;
  if (getRefersToElementFlag()) return getRefersToId().open<OdDgLineStyleDefTableRecord>();
  return resourcesOf(*this).getRscLineStyleDefinition(name_);
}

// A handle in the link wins over its id and kind. Without one, a kind of 0 or less names nothing,
// and the id is looked up where the style's own definition comes from: the design or the resource
// files.
OdDgLineStyleDefTableRecordPtr OdDgLineStyleTableRecord::findDefinition(
    const OdDgResourceLink& link) const {
  if (link.handle) return database()->getElementId(link.handle).open<OdDgLineStyleDefTableRecord>();
  if (link.kind() <= 0) return nullptr;
  if (getRefersToElementFlag())
    return database()->getLineStyleDefTable()->findLineStyleDefRecordByKind(link.id, link.kind());
  return resourcesOf(*this).getRscLineStyleDefinitionByIndex(link.id);
}

uint32_t OdDgLineStyleTableRecord::internalStyle() const {
  if (!odDgIsCustomLineStyle(entryId_) && name_.isEmpty()) return entryId_;
  return getRefersToElementFlag() ? 0 : resourcesOf(*this).getInternalStyleByName(name_);
}

// Works on a copy, because the built-in dashes are shared by all records. With long dots, style 1
// starts with a dash of 0.01 instead of 0, and its gap stays the same.
std::vector<double> OdDgLineStyleTableRecord::internalDashes() const {
  constexpr double kLongDot = 0.01;
  std::vector<double> dashes = odDgBuiltInDashes(internalStyle());
  if (hasLongDots_) std::replace(dashes.begin(), dashes.end(), 0.0, kLongDot);
  return dashes;
}

// The first three ids are answered by flags alone and leave the traits untouched. For the others,
// traits that know DGN components are tried first, and the plain dashes are the fallback.
uint32_t OdDgLineStyleTableRecord::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  if (entryId_ == 0) return kOdGiDgnLineStyle | kOdGiLinetypeContinuous;
  if (entryId_ == kDgLineStyleByCell) return kOdGiDgnLineStyle | kOdGiLinetypeByBlock;
  if (entryId_ == kDgLineStyleByLevel) return kOdGiDgnLineStyle | kOdGiLinetypeByLayer;

  const bool isCustom = odDgIsCustomLineStyle(entryId_);
  uint32_t flags = kOdGiLinetypeFilledTraits;
  if (isCustom) flags |= kOdGiDgnLineStyle;
  // Gaps are negative, so the absolute values are added: a dash of 50 and a gap of -20 repeat
  // after 70, not 30.
  const auto plainLength = [this] {
    double length = 0;
    for (const OdGiLinetypeDash& dash : getPlainPattern()) length += std::fabs(dash.length);
    return length;
  };
  if (const auto whole = OdGiDgLinetypeTraits::cast(&traits)) {
    whole->setComponents(getComponents());
    whole->setPatternLength(isCustom ? 0 : plainLength());
    flags |= kOdGiDgnLineStyle;
    if (getComponents().empty()) flags |= kOdGiLinetypeContinuous;
  } else if (const auto plain = OdGiLinetypeTraits::cast(&traits)) {
    plain->dashes = getPlainPattern();
    plain->patternLength = plainLength();
  }
  return flags;
}

// --- the table

void OdDgLineStyleTable::prepareNewRecord(OdDgTableRecord& record) {
  constexpr uint32_t kFirst = 8;
  const uint32_t entryId = getFreeEntryId(kFirst, kDgLineStyleByCell);
  // The upper limit of the search is also its answer when no id is free, so it must not be given
  // to a record.
  if (entryId == kDgLineStyleByCell) throw OdError(eOutOfMemory);
  record.setEntryId(entryId);
}

OdDgElementId OdDgLineStyleTable::getRecordIdByEntryId(uint32_t entryId, bool getErased) const {
  const bool isCustom = odDgIsCustomLineStyle(entryId);
  const OdDgElementId own =
      isCustom ? OdDgTable::getRecordIdByEntryId(entryId, getErased) : OdDgElementId();
  if (!own.isNull() || !database()) return own;
  auto& others = database()->lineStyleIds().outsideOfFile;
  if (const auto known = others.find(entryId); known != others.end()) return known->second;
  // A custom id that has no record falls back to the solid style, unless it is negative as a
  // signed number, which means from 0x80000000 up. The recursion ends because 0 must not count as
  // a custom id.
  if (isCustom) return int32_t(entryId) < 0 ? OdDgElementId() : getRecordIdByEntryId(0);
  const auto record = OdDgLineStyleTableRecord::createObject();
  record->setEntryId(entryId);
  return others[entryId] = database()->addOutsideOfFile(record);
}

OdDgElementId OdDgLineStyleTable::getRecordIdForDrawing(uint32_t entryId) const {
  const std::vector<double>& dashes = odDgBuiltInDashes(entryId);
  if (!database() || !std::count(dashes.begin(), dashes.end(), 0.0))
    return getRecordIdByEntryId(entryId);
  // These records have a map of their own, since the same entry id also has a record with true
  // dots in outsideOfFile.
  OdDgElementId& id = database()->lineStyleIds().withLongDots[entryId];
  if (id.isNull()) {
    const auto record = OdDgLineStyleTableRecord::createObject();
    record->setEntryId(entryId);
    record->hasLongDots_ = true;
    id = database()->addOutsideOfFile(record);
  }
  return id;
}

OdDgLineStyleTableRecordPtr OdDgLineStyleTable::findByName(const OdString& name) const {
  const auto own = getAt(name).open<OdDgLineStyleTableRecord>();
  return own ? own : getRscLineStyle(name);
}

size_t OdDgLineStyleTable::getRscLineStyleCount() const {
  return resourcesOf(*this).getRscLineStyleCount();
}

OdDgLineStyleTableRecordPtr OdDgLineStyleTable::getRscLineStyleAt(size_t index) const {
  return getRscLineStyle(resourcesOf(*this).getRscLineStyleNameAt(index));
}

// The entry id is 0xFF00 plus the index of the resource, so index 3 becomes 0xFF03. It is also the
// key in outsideOfFile, which is how getRecordIdByEntryId() finds the record later, but only once
// it has been made here. The use of database() below relies on the index being empty for a table
// without one.
OdDgLineStyleTableRecordPtr OdDgLineStyleTable::getRscLineStyle(const OdString& name) const {
  constexpr uint32_t kFirstOfResources = 0xFF00;
  const OdDgLineStyleDefRscMap& resources = resourcesOf(*this);
  const std::optional<uint32_t> index = resources.getRscLineStyleIndexByName(name);
  if (!index) return nullptr;
  OdDgElementId& id = database()->lineStyleIds().outsideOfFile[kFirstOfResources + *index];
  if (id.isNull()) {
    const auto record = OdDgLineStyleTableRecord::createObject();
    record->setName(name);
    record->setEntryId(kFirstOfResources + *index);
    record->setDescription(resources.getRscLineStyleFileName(name));
    record->setResourceType(resources.getRscLineStyleDefinitionByIndex(*index)->getResourceType());
    id = database()->addOutsideOfFile(record);
  }
  return id.open<OdDgLineStyleTableRecord>();
}

// --- styles that are in no file

const std::vector<double>& odDgBuiltInDashes(uint32_t entryId) {
  // The position in the list is the entry id. The lengths are scaled once, on the first call:
  // style 2 becomes a dash of about 0.0371 and a gap of 0.0247. A dot stays exactly 0, which the
  // comparisons with 0.0 above depend on.
  static const std::vector<std::vector<double>> kDashes = [] {
    constexpr double kUnit = 0.001235905234968991;
    std::vector<std::vector<double>> all{{},
                                         {0, -30},
                                         {30, -20},
                                         {50, -20},
                                         {40, -20, 0, -20},
                                         {15, -20},
                                         {0, -20, 35, -20, 0, -20},
                                         {45, -20, 15, -20}};
    for (auto& dashes : all)
      for (double& dash : dashes) dash *= kUnit;
    return all;
  }();
  // Ids beyond the list share the empty entry of style 0.
  return kDashes[entryId < kDashes.size() ? entryId : 0];
}

void registerDgLineStyles() {
  OdRxClass::registerClass<OdDgLineStyleResource>("OdDgLineStyleResource");
  OdRxClass::registerClass<OdDgLineCodeResource>("OdDgLineCodeResource");
  OdRxClass::registerClass<OdDgLinePointResource>("OdDgLinePointResource");
  OdRxClass::registerClass<OdDgCompoundLineStyleResource>("OdDgCompoundLineStyleResource");
  OdRxClass::registerClass<OdDgPointSymbolResource>("OdDgPointSymbolResource");
  OdRxClass::registerClass<OdDgLineStyleUnknownResource>("OdDgLineStyleUnknownResource");
  registerDgElement<OdDgLineStyleDefTableRecord>("OdDgLineStyleDefTableRecord");
  registerDgElement<OdDgLineStyleDefTable>("OdDgLineStyleDefTable");
  registerDgElement<OdDgLineStyleTableRecord>("OdDgLineStyleTableRecord");
  OdRxClass::registerClass<OdDgTextStyleTableRecordEx>("OdDgTextStyleTableRecordEx");
  registerDgElement<OdDgLineStyleTable>("OdDgLineStyleTable");
}
