/*
 * Manages the ordered children of a complex element, as ids, both before and after the owner is in
 * a database. Until then, children outside a database get ids that point to temporary stubs held
 * here. checkCanEnter tests the children without changing them, and enterDatabase then adopts them
 * and swaps in their real ids. Changes to the list call the owner's prepareWrite first once it is
 * resident.
 */
#include "dgn/source/elements/CDGComplexGeneral.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

CDGComplexGeneral::TemporaryStub::~TemporaryStub() {
  if (element && element->id_.stub() == this) element->id_ = {};  // it may have another by now
}

void CDGComplexGeneral::adopt(OdDgElement& child) {
  OdDgDatabase* database = owner_.database();
  if (!child.isDatabaseResident()) {
    database->addElement(&child, owner_.elementId());
    return;
  }
  if (child.database() != database) throw OdError(eWrongDatabase);
  // A child has one owner at most; one without an owner, or already with this one, is accepted.
  if (!child.ownerId().isNull() && child.ownerId() != owner_.elementId())
    throw OdError(eInvalidOwnerObject);
  child.setOwnerId(owner_.elementId());
}

void CDGComplexGeneral::append(OdDgElement* child) {
  if (!child) return;
  if (!owner_.isAllowedChild(child->isA())) throw OdError(eNotThatKindOfClass);
  if (owner_.isDatabaseResident()) {
    owner_.prepareWrite();
    adopt(*child);
    ids_.push_back(child->elementId());
  } else if (child->isDatabaseResident()) {
    // Only the id is noted; the child's owner is set when this element enters the database.
    ids_.push_back(child->elementId());
  } else {
    auto stub = std::make_unique<TemporaryStub>();
    stub->element = child;
    child->id_ = OdDgElementId(stub.get());
    ids_.push_back(child->id_);
    temporary_.push_back(std::move(stub));
  }
}

// Comes before enterDatabase, where an error would leave some children adopted and others not.
// Children owned by the replaced element count as free.
void CDGComplexGeneral::checkCanEnter(const OdDgDatabase& database, OdDgElementId replaced) const {
  for (OdDgElementId id : ids_) {
    const OdDgElementPtr child = id.openElement(kOdDgForRead, true);
    if (!child) continue;
    if (!child->isDatabaseResident()) {
      if (child->components()) child->components()->checkCanEnter(database);
    } else if (child->database() != &database) {
      throw OdError(eWrongDatabase);
    } else if (!child->ownerId().isNull() && child->ownerId() != replaced) {
      throw OdError(eInvalidOwnerObject);
    }
  }
}

void CDGComplexGeneral::enterDatabase() {
  for (size_t i = 0; i < ids_.size(); ++i)
    if (const OdDgElementPtr child = ids_[i].openElement(kOdDgForWrite, true)) {
      adopt(*child);
      ids_[i] = child->elementId();
    }
  // Last, because the old ids point into these stubs until each child is opened. Their destructors
  // leave the new ids alone.
  temporary_.clear();
}

// The ids stay in the list, and children without an owner pass checkCanEnter again.
void CDGComplexGeneral::disown() {
  for (OdDgElementId id : ids_)
    if (const OdDgElementPtr child = id.openElement(kOdDgForWrite, true)) child->setOwnerId({});
}

void CDGComplexGeneral::remove(OdDgElementId child) {
  const auto it = std::find(ids_.begin(), ids_.end(), child);
  if (it == ids_.end()) return;
  owner_.prepareWrite();
  ids_.erase(it);
  if (owner_.isDatabaseResident())
    if (const OdDgElementPtr e = child.openElement(kOdDgForWrite, true)) e->setOwnerId({});
}

void CDGComplexGeneral::eraseAll(const OdRxClass* type) {
  // A copy, since remove() takes ids out of the list during the loop.
  const std::vector<OdDgElementId> all = ids_;
  for (OdDgElementId id : all) {
    const OdDgElementPtr e = id.openElement(kOdDgForWrite);
    if (!e || !e->isKindOf(type)) continue;
    remove(id);
    e->erase();
  }
}

void CDGComplexGeneral::reverse() {
  owner_.prepareWrite();
  std::reverse(ids_.begin(), ids_.end());
}

void CDGComplexGeneral::moveToEnd(OdDgElementId child) {
  owner_.prepareWrite();
  const auto at = std::find(ids_.begin(), ids_.end(), child);
  // Shifts the later ones forward and keeps their order: moving b in a, b, c, d gives a, c, d, b.
  if (at != ids_.end()) std::rotate(at, at + 1, ids_.end());
}

bool CDGComplexGeneral::containsChild(OdDgElementId child) const {
  return std::find(ids_.begin(), ids_.end(), child) != ids_.end();
}

uint32_t CDGComplexGeneral::countComponents() const {
  uint32_t count = 0;
  forEach(kOdDgForRead, [&count](OdDgElement& child) {
    // Counts nested levels as well: a line and a cell with three simple children make 1 + (1 + 3)
    // = 5.
    count += 1 + (child.components() ? child.components()->countComponents() : 0);
  });
  return count;
}

OdGeExtents3d CDGComplexGeneral::getExtents(OdDgElementId view) const {
  OdGeExtents3d all;
  forEach(kOdDgForRead, [&all, view](OdDgElement& child) {
    OdGeExtents3d box;
    // Children that have no extents to give are passed over, and the others still count.
    if (child.getGeomExtentsInPlane(view, box) == eOk) all.addExt(box);
  });
  return all;
}

// The clones go through append(), so the target's check of allowed classes applies, and they get
// either a place in its database or a temporary stub.
void CDGComplexGeneral::copyTo(CDGComplexGeneral& target) const {
  forEach(kOdDgForRead,
          [&target](OdDgElement& child) { target.append(OdDgElementPtr(child.clone())); });
}
