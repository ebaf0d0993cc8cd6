// What belongs to no model and to none of the design's tables.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/tables/OdDgCollection.h"

class OdDgNonModelElementCollection : public OdDgCollection {
  ODRX_DECLARE(OdDgNonModelElementCollection, OdDgElement)
  explicit OdDgNonModelElementCollection(OdDgDatabase* database = nullptr)
      : OdDgCollection(database) {}

  OdDgElementIteratorPtr createIterator(bool atBeginning = true,
                                        bool skipErased = true) const override;
  void add(OdDgElement* element) { design().addNonModelElement(element); }
  void addChildElement(OdDgElement* child) override { add(child); }
};

// Whether the element is one of the design's tables, or is listed by one.
bool isListedByATable(const OdDgElement& element);
