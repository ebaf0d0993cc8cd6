#include "dgn/source/linestyles/OdDgLineStyleTable.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"

ODRX_DEFINE(OdDgLineStyleTableRecord)
ODRX_DEFINE(OdDgLineStyleTable)

// --- records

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
  if (f.reading()) pattern_.reset();
}

void OdDgLineStyleTableRecord::storeName(const OdString& name) {
  constexpr int kRoom = 64;
  const bool splits = name.size() > kRoom && name[kRoom - 1].isHighSurrogate();
  name_ = name.left(kRoom - splits);
}

void OdDgLineStyleTableRecord::references(OdDgReferenceVisitor& v) {
  if (getRefersToElementFlag()) v.element(definition_);
}

OdString OdDgLineStyleTableRecord::getDescription() const {
  if (getRefersToElementFlag() || !database()) return getStringLinkage(3);
  const auto* entry = database()->hostAppServices().lineStyleResources().find(name_);
  return entry ? entry->file : OdString();
}

void OdDgLineStyleTableRecord::setUnitsType(int type) {
  prepareWrite();
  options_ = (options_ & ~3u) | (uint32_t(type) & 3);
}

OdDgElementId OdDgLineStyleTableRecord::getRefersToId() const {
  return database() ? database()->getElementId(definition_) : OdDgElementId();
}

void OdDgLineStyleTableRecord::setRefersToId(OdDgElementId definition) {
  prepareWrite();
  definition_ = definition.getHandle();
  pattern_.reset();
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleTableRecord::findDefinition() const {
  if (!database()) return nullptr;
  if (getRefersToElementFlag()) return getRefersToId().open<OdDgLineStyleDefTableRecord>();
  return database()->hostAppServices().lineStyleResources().getRscLineStyleDefinition(name_);
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleTableRecord::findDefinition(
    const OdDgResourceLink& link) const {
  if (link.handle) return database()->getElementId(link.handle).open<OdDgLineStyleDefTableRecord>();
  if (link.kind() <= 0) return nullptr;
  if (getRefersToElementFlag())
    return database()->getTable<OdDgLineStyleDefTable>()->findLineStyleDefRecordByKind(link.id,
                                                                                       link.kind());
  return database()->hostAppServices().lineStyleResources().getRscLineStyleDefinitionByIndex(
      link.id);
}

uint32_t OdDgLineStyleTableRecord::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  if (const auto linetype = OdGiDgLinetypeTraits::cast(&traits)) {
    linetype->components = getComponents();
    constexpr double kDot = 0.01;
    if (hasLongDots_)
      for (OdGiDgLinetypeStroke& s : linetype->components[0].strokes)
        if (s.flags & s.kDash && !s.length) s.length = kDot;
  }
  return kNone;
}

// --- the table

void OdDgLineStyleTable::prepareNewRecord(OdDgTableRecord& record) {
  constexpr uint32_t kFirst = 8;
  const uint32_t entryId = getFreeEntryId(kFirst, kDgLineStyleByCell);
  if (entryId == kDgLineStyleByCell) throw OdError(eOutOfMemory);
  record.setEntryId(entryId);
}

// --- styles that are in no file

const std::vector<double>& odDgBuiltInDashes(uint32_t entryId) {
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
  return kDashes[entryId < kDashes.size() ? entryId : 0];
}

OdDgElementId OdDgDatabase::getLineStyleId(uint32_t entryId) {
  if (entryId > kDgLineStyleByLevel) return {};
  const bool isInAll =
      entryId < 8 || entryId == kDgLineStyleByLevel || entryId == kDgLineStyleByCell;
  if (!isInAll) {
    const OdDgElementId id = getTable<OdDgLineStyleTable>()->getAt(entryId);
    if (!id.isNull()) return id;
  }
  const auto known = ownLineStyles_.find(entryId);
  if (known != ownLineStyles_.end()) return known->second;
  if (!isInAll) return getLineStyleId(0);
  const auto record = odNew<OdDgLineStyleTableRecord>();
  record->setEntryId(entryId);
  return ownLineStyles_[entryId] = addOutsideOfFile(record);
}

OdDgElementId OdDgDatabase::getLineStyleIdForDrawing(uint32_t entryId) {
  if (entryId != 1 && entryId != 4 && entryId != 6) return getLineStyleId(entryId);
  OdDgElementId& id = builtIns_[{OdDgLineStyleTableRecord::kElementType, int(entryId)}];
  if (id.isNull()) {
    const auto record = odNew<OdDgLineStyleTableRecord>();
    record->setEntryId(entryId);
    record->hasLongDots_ = true;
    id = addOutsideOfFile(record);
  }
  return id;
}

OdDgElementId OdDgDatabase::getLineStyleId(const OdString& name) {
  constexpr uint32_t kFirstOfResources = 0xFF00;
  const OdDgElementId id = getTable<OdDgLineStyleTable>()->getAt(name);
  const auto* entry = id.isNull() ? hostAppServices().lineStyleResources().find(name) : nullptr;
  if (!entry || !entry->isDefinition()) return id;
  const uint32_t entryId = kFirstOfResources + entry->index;
  const auto known = ownLineStyles_.find(entryId);
  if (known != ownLineStyles_.end()) return known->second;
  const auto definition =
      hostAppServices().lineStyleResources().getRscLineStyleDefinitionByIndex(entry->index);
  const auto record = odNew<OdDgLineStyleTableRecord>();
  record->setName(name);
  record->setEntryId(entryId);
  record->setDescription(entry->file);
  record->setResourceType(definition->getResource()->getResourceType());
  return ownLineStyles_[entryId] = addOutsideOfFile(record);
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
  registerDgElement<OdDgLineStyleTable>("OdDgLineStyleTable");
}
