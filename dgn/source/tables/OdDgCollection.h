// Tables that no file keeps: they list elements which a file holds one by one. They belong to a
// database without being in it, and can always be changed.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

class OdDgCollection : public OdDgElement {
 public:
  int getElementType() const override { return -1; }
  virtual OdDgElementIteratorPtr createIterator(bool atBeginning = true,
                                                bool skipErased = true) const = 0;
  // Erased ones count. eInvalidIndex beyond the last one.
  size_t memberCount() const;
  OdDgElementId memberAt(size_t index) const;
  void copySymbologyTo(OdDgReferenceVisitor& v) override;  // its members

 protected:
  explicit OdDgCollection(OdDgDatabase* database) { setDatabase(database); }
  OdDgDatabase& design() const;  // eNoDatabase while it has none
};
