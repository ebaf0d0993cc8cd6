/*
 * Keeps a block's entities as a list of ids and passes the block's data through field routines
 * that serve both reading and writing. Erased or lost ids stay in the list and are left out when
 * entities or extents are asked for. In DWG files the fields put the entities between the begin
 * and end marks; in DXF files the record holds only a few settings, and blockSectionFields adds
 * flags, base point and path.
 */
#include "kit/database/OdDbBlockTableRecord.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"

ODRX_DEFINE(OdDbBlockBegin)
ODRX_DEFINE(OdDbBlockEnd)
ODRX_DEFINE(OdDbBlockTableRecord)

void OdDbBlockBegin::fields(OdDbFields& f) {
  if (f.dxf()) return;  // DXF files write the whole block record there
  // A writer takes the name afresh from the owning block, so a renamed block leaves no old name in
  // its mark. A reader skips this and takes what the file says.
  if (const auto* block = f.reading() ? nullptr : ownerId().get<OdDbBlockTableRecord>())
    name_ = block->getName();
  f.text(2, name_);
}

// The id is listed only after addObject has returned, so a failure there leaves the list as it
// was.
OdDbObjectId OdDbBlockTableRecord::appendOdDbEntity(const OdDbEntityPtr& entity,
                                                    OdDbHandle handle) {
  if (!database()) throw OdError(eNoDatabase);
  const OdDbObjectId id = database()->addObject(entity, objectId(), handle);
  entities_.push_back(id);
  return id;
}

// Rotates the tail of the list: with A B C D E, moving B to C gives A D E B C. The last id is
// searched from the first one on, so a pair in the wrong order raises eKeyNotFound just as a
// missing id does, before anything has moved.
void OdDbBlockTableRecord::moveToEnd(OdDbObjectId first, OdDbObjectId last) {
  const auto from = std::find(entities_.begin(), entities_.end(), first);
  const auto to = std::find(from, entities_.end(), last);
  if (to == entities_.end()) throw OdError(eKeyNotFound);
  std::rotate(from, to + 1, entities_.end());
}

std::vector<OdDbObjectId> OdDbBlockTableRecord::entities() const {
  std::vector<OdDbObjectId> there;
  there.reserve(entities_.size());
  for (OdDbObjectId id : entities_)
    if (id.isValid() && !id.isErased()) there.push_back(id);
  return there;
}

// Entities that can't tell their extents are passed over; if none can, the result is
// eInvalidExtents.
OdResult OdDbBlockTableRecord::getGeomExtents(OdGeExtents3d& extents) const {
  extents = {};
  forEachEntity([&](const OdDbEntity& e) {
    OdGeExtents3d own;
    if (e.getGeomExtents(own) == eOk) extents.addExt(own);
  });
  return extents.isValidExtents() ? eOk : eInvalidExtents;
}

void OdDbBlockTableRecord::fields(OdDbFields& f) {
  if (f.dxf()) {
    // Unlike other records it has no flags here: they stand with the block, and 70 is the unit.
    f.subclass("AcDbSymbolTableRecord");
    f.subclass("AcDbBlockTableRecord");
    OdString name = getName();
    f.text(2, name);
    if (f.since(OdDb::kR2000)) f.ref(340, layout_, OdDbFields::kHardPointer);
    if (f.reading() || f.since(OdDb::kR2007)) {
      f.int16(70, units_);
      f.flag(280, explodable_);
      f.byte(281, scaling_);
    }
    if (f.since(OdDb::kR2000)) f.bytes(0, 310, preview_);
    return;
  }
  nameFields(f, nullptr);
  // Each flag is a field of its own here: flags of 5 are written as on, off, on, off. Reading
  // changes one bit at a time and leaves other bits alone.
  for (int bit : {kAnonymous, kHasAttributes, kXref, kOverlay}) {
    bool on = blockFlags_ & bit;
    f.flag(70, on);
    if (f.reading()) blockFlags_ = on ? blockFlags_ | bit : blockFlags_ & ~bit;
  }
  const bool isXref = blockFlags_ & (kXref | kOverlay);
  if (f.since(OdDb::kR2000)) {
    f.unusedFlag();
  }
  // For an external reference this stays empty whatever entities_ holds, so owned is 0 even where
  // no count is in the file.
  std::vector<OdDbObjectId> held;
  for (OdDbObjectId id : entities_)
    if (f.holds(id) && !isXref) held.push_back(id);
  int64_t owned = int64_t(held.size());
  const bool isCounted = f.since(OdDb::kR2004) && !(isXref && f.variant(2) == 1);
  if (isCounted) f.int32(0, owned);
  f.point(10, origin_);
  f.text(1, path_);
  int64_t inserts = int64_t(references.size());
  if (f.since(OdDb::kR2000)) {
    // As many bytes that aren't zero as there are references, then a zero.
    int mark = 1;
    // Three references give the bytes 1, 1, 1, 0. A reader counts them back to 3 and needs that
    // number for the list of references near the end.
    if (f.reading()) {
      for (inserts = 0; f.byte(0, mark), mark != 0;) ++inserts;
    } else {
      for (int64_t i = 0; i < inserts; ++i) f.byte(0, mark);
      f.byte(0, mark = 0);
    }
    f.text(4, description_);
    f.bytes(0, 310, preview_);
  }
  if (f.since(OdDb::kR2007)) {
    f.int16(70, units_);
    f.flag(280, explodable_);
    f.byte(281, scaling_);
  }
  f.ref(0, beginId, OdDbFields::kHardOwner);
  if (f.since(OdDb::kR2004)) {
    f.listItems(0, owned, held, [&](OdDbObjectId& id) { f.ref(0, id, OdDbFields::kHardOwner); });
    if (f.reading()) entities_ = held;
  } else if (!isXref) {
    f.ref(0, firstInChain, OdDbFields::kSoftPointer);
    f.ref(0, lastInChain, OdDbFields::kSoftPointer);
  }
  f.ref(0, endId, OdDbFields::kHardOwner);
  if (f.since(OdDb::kR2000)) {
    f.listItems(0, inserts, references,
                [&](OdDbObjectId& id) { f.ref(0, id, OdDbFields::kSoftPointer); });
    f.ref(340, layout_, OdDbFields::kHardPointer);
  }
}

// Here the flags travel as one number, not bit by bit. The name goes through a local copy, so
// reading doesn't rename the record.
void OdDbBlockTableRecord::blockSectionFields(OdDbFields& f) {
  f.subclass("AcDbBlockBegin");
  OdString name = getName();
  f.text(2, name);
  f.int16(70, blockFlags_);
  f.point(10, origin_);
  f.text(3, name);
  f.text(1, path_);
  if (f.reading() || f.since(OdDb::kR2000)) f.text(4, description_, "");
}
