// The components of a complex element: elements of their own, which the complex one names in order.
#pragma once

#include <QScopedValueRollback>

#include "dgn/source/elements/OdDgElement.h"

class CDGComplexGeneral {
 public:
  explicit CDGComplexGeneral(OdDgElement& owner) : owner_(owner) {}

  // Erased ones included. While the owner is in no database, so are its components, under ids that
  // are good for opening them and nothing else.
  const std::vector<OdDgElementId>& ids() const { return ids_; }
  // Each component that is not erased, those that are added meanwhile included.
  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    for (size_t i = 0; i < ids_.size(); ++i)
      if (const OdDgElementPtr child = ids_[i].openElement(mode)) {
        const QScopedValueRollback<int> asOwner(child->undo_.disabled,
                                                child->undo_.disabled + owner_.undo_.disabled);
        each(*child);
      }
  }
  template <class T, class Each>
  void forEachOf(OdDgOpenMode mode, Each each) const {
    forEach(mode, [&each](OdDgElement& e) {
      if (e.isKindOf(T::rxClass())) each(static_cast<T&>(e));
    });
  }

  // Takes a free-standing element in, or one of the same database that has no other owner. Raises
  // eNotThatKindOfClass, eWrongDatabase or eInvalidOwnerObject.
  void append(OdDgElement* child);
  void remove(OdDgElementId child);
  void eraseAll(const OdRxClass* type);  // out of the database as well
  void reverse();                        // the order alone
  void moveToEnd(OdDgElementId child);
  bool containsChild(OdDgElementId child) const;
  uint32_t countComponents() const;                         // at all depths, without erased ones
  OdGeExtents3d getExtents(OdDgElementId view = {}) const;  // around all of them
  void copyTo(CDGComplexGeneral& target) const;

 private:
  friend class OdDgDatabase;
  friend class OdDgElement;
  struct TemporaryStub : OdDgStub {
    ~TemporaryStub();
  };
  void adopt(OdDgElement& child);
  // Raises what entering would raise halfway. Components may come from the element that is
  // replaced.
  void checkCanEnter(const OdDgDatabase& database, OdDgElementId replaced = {}) const;
  void enterDatabase();
  void disown();  // they stay listed

  OdDgElement& owner_;
  std::vector<OdDgElementId> ids_;
  std::vector<std::unique_ptr<TemporaryStub>> temporary_;  // behind the ids outside of a database
};
