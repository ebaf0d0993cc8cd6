// What belongs to no model and to none of the design's tables.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"

class OdDgNonModelElementCollection : public OdRxObject {
  ODRX_DECLARE(OdDgNonModelElementCollection, OdRxObject)
  explicit OdDgNonModelElementCollection(OdDgDatabase& database) : database_(database) {}

  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const;
  void add(OdDgElement* element) { database_.addNonModelElement(element); }

 private:
  OdDgDatabase& database_;
};

// That it is one of the design's tables, or one of those that a table lists.
bool isListedByATable(const OdDgElement& element);
