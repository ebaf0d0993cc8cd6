/*
 * Finds or makes the line styles and symbol cells that a design uses although its file lacks them.
 * What is made goes into a map, so asking again with the same key gives the same element. A style
 * made by name is stored under an entry id, where the numeric lookup finds it too.
 */
#include "dgn/source/linestyles/OdDgLineStyleIds.h"

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"

OdDgElementId OdDgLineStyleIds::getId(uint32_t entryId) {
  const bool isInAll = !odDgIsCustomLineStyle(entryId);
  if (!isInAll) {
    const OdDgElementId id = database_.getLineStyleTable()->getAt(entryId);
    if (!id.isNull()) return id;
  }
  const auto known = outsideOfFile_.find(entryId);
  if (known != outsideOfFile_.end()) return known->second;
  // A custom id that is in neither place falls back to style 0, but one with the top bit set gives
  // null, as 0x80000001 is negative here. The recursion needs style 0 not to be a custom one.
  if (!isInAll) return int32_t(entryId) < 0 ? OdDgElementId() : getId(0);
  const auto record = OdDgLineStyleTableRecord::createObject();
  record->setEntryId(entryId);
  return outsideOfFile_[entryId] = database_.addOutsideOfFile(record);
}

OdDgElementId OdDgLineStyleIds::getIdForDrawing(uint32_t entryId) {
  if (entryId != 1 && entryId != 4 && entryId != 6) return getId(entryId);
  // Kept in a map of its own, so entry id 4 can have two records, and getId still gives the one
  // whose hasLongDots_ isn't set.
  OdDgElementId& id = withLongDots_[entryId];
  if (id.isNull()) {
    const auto record = OdDgLineStyleTableRecord::createObject();
    record->setEntryId(entryId);
    record->hasLongDots_ = true;
    id = database_.addOutsideOfFile(record);
  }
  return id;
}

OdDgElementId OdDgLineStyleIds::getId(const OdString& name) {
  constexpr uint32_t kFirstOfResources = 0xFF00;
  const OdDgElementId id = database_.getLineStyleTable()->getAt(name);
  const auto* entry =
      id.isNull() ? database_.getHostAppServices().lineStyleResources().find(name) : nullptr;
  if (!entry || !entry->isDefinition()) return id;
  // Resource 5 gets entry id 0xFF05.
  const uint32_t entryId = kFirstOfResources + entry->index;
  const auto known = outsideOfFile_.find(entryId);
  if (known != outsideOfFile_.end()) return known->second;
  const auto definition =
      database_.getHostAppServices().lineStyleResources().getRscLineStyleDefinitionByIndex(
          entry->index);
  const auto record = OdDgLineStyleTableRecord::createObject();
  record->setName(name);
  record->setEntryId(entryId);
  record->setDescription(entry->file);
  record->setResourceType(definition->getResource()->getResourceType());
  return outsideOfFile_[entryId] = database_.addOutsideOfFile(record);
}

OdDgElementId OdDgLineStyleIds::getSymbolId(uint32_t number, bool isV7,
                                            const std::vector<uint8_t>& data) {
  OdDgElementId& id = symbols_[{isV7, number}];
  if (!id.isNull() || data.empty()) return id;
  // Failing to load returns before an id is stored, so a later call tries again.
  const OdRxModulePtr module = isV7 ? odrxLoadModule("DA_Dov7EV", true) : nullptr;
  if (isV7 && !module) return {};
  const OdDgCellHeader3dPtr cell = OdDgCellHeader3d::createObject();
  // The id is stored before the data is read. After an OdError the cell therefore stays, with the
  // elements added so far, and isn't read again.
  id = database_.addOutsideOfFile(cell);
  try {
    if (isV7) {
      OdSmartPtr<OdDgn7IOModule>(module)->convertV7ElementData(*cell, OdByteReader(data));
      return id;
    }
    // Whole records but for their first four bytes.
    for (OdByteReader in(data); in.left() > 8;) {
      // The length counts 16-bit words, so 20 means 40 bytes. It is widened before doubling, which
      // could overflow 32 bits.
      const uint64_t size = 2 * uint64_t(in.slice(in.tell() + 4, 4).u32());
      if (size < 8) break;
      const OdByteReader rest = in.part(std::min(size, in.left()));
      OdByteWriter record;
      record.zeros(4);
      record.put(rest.data(), rest.size());
      if (const OdDgElementPtr e = readElementRecord(OdByteReader(record.bytes), &database_))
        cell->add(e);
    }
  } catch (const OdError& e) {
    database_.getHostAppServices().warning("A symbol of a line style is damaged: " +
                                           e.description());
  }
  return id;
}
