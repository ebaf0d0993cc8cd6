// Walks a list of ids in either direction, and sees what is appended to it meanwhile:
//
//   for (auto it = table->createIterator(); !it->done(); it->step()) use(it->item().openElement());
#pragma once

#include <functional>
#include <vector>

#include "dgn/source/elements/OdDgElementId.h"

class OdDgElementIterator : public OdRxObject {
  ODRX_DECLARE(OdDgElementIterator, OdRxObject)
  using Filter = std::function<bool(OdDgElementId)>;
  // The list lives as long as `holder` does, which may be null. Ids that a filter refuses count as
  // not being in the list.
  OdDgElementIterator(const std::vector<OdDgElementId>& ids, const OdRxObject* holder,
                      bool atBeginning = true, bool skipErased = true, Filter filter = {});

  void start(bool atBeginning = true, bool skipErased = true);
  bool done() const { return at_ >= ids_.size(); }
  OdDgElementId item() const { return done() ? OdDgElementId() : ids_[at_]; }
  void step(bool forward = true, bool skipErased = true);  // does nothing when done
  bool seek(OdDgElementId id);                             // false, and done, when it isn't there
  void skipErased(bool forward = true) { settle(forward, true); }
  OdRxObjectPtr clone() const override;  // at the same place

 private:
  void settle(bool forward, bool skipErased);

  const std::vector<OdDgElementId>& ids_;
  OdRxObjectPtr holder_;
  Filter filter_;
  size_t at_ = 0;  // before the first id it has wrapped around
};
using OdDgElementIteratorPtr = OdSmartPtr<OdDgElementIterator>;
