// What a program with a command line implements, so that its commands can work on a design.
#pragma once

#include "dgn/source/elements/OdDgElementId.h"
#include "kit/runtime/OdEdCommand.h"

class OdDgSelectionSetIterator : public OdSelectionSetIterator {
  ODRX_DECLARE(OdDgSelectionSetIterator, OdSelectionSetIterator)
  virtual OdDgElementId elementId() const = 0;
};

class OdDgSelectionSet : public OdSelectionSet {
  ODRX_DECLARE(OdDgSelectionSet, OdSelectionSet)
  virtual OdDgDatabase* database() const = 0;
};

class OdDgUserIO : public OdEdBaseUserIO {
  ODRX_DECLARE(OdDgUserIO, OdEdBaseUserIO)
  virtual OdSmartPtr<OdDgSelectionSet> select(const OdString& prompt) = 0;
};

class OdDgCommandContext : public OdEdCommandContext {
  ODRX_DECLARE(OdDgCommandContext, OdEdCommandContext)
  virtual OdDgDatabase* database() = 0;
};
