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

void OdDgLineStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  if (getRefersToElementFlag()) v.element(definition_);
}

OdString OdDgLineStyleTableRecord::getDescription() const {
  if (getRefersToElementFlag() || !database()) return getStringLinkage(3);
  const auto* entry = database()->getHostAppServices().lineStyleResources().find(name_);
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
  return database()->getHostAppServices().lineStyleResources().getRscLineStyleDefinition(name_);
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleTableRecord::findDefinition(
    const OdDgResourceLink& link) const {
  if (link.handle) return database()->getElementId(link.handle).open<OdDgLineStyleDefTableRecord>();
  if (link.kind() <= 0) return nullptr;
  if (getRefersToElementFlag())
    return database()->getLineStyleDefTable()->findLineStyleDefRecordByKind(link.id, link.kind());
  return database()->getHostAppServices().lineStyleResources().getRscLineStyleDefinitionByIndex(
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
