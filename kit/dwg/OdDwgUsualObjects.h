// What other programs expect to find in every drawing of a release.
#pragma once

#include "kit/database/OdDbDatabase.h"

// Adds what is missing: materials, styles and scales, identifiers, what layouts say of their
// viewports.
void odAddDwgUsualObjects(OdDbDatabase& database, OdDb::DwgVersion release);

// Before 2004 drawings have a table that describes the viewports of sheets once more; it is there
// while this lives.
class OdDwgViewportHeaders {
 public:
  OdDwgViewportHeaders(OdDbDatabase& database, OdDb::DwgVersion release);
  ~OdDwgViewportHeaders();
  OdDwgViewportHeaders(const OdDwgViewportHeaders&) = delete;
  OdDbObjectId table() const { return table_; }

 private:
  OdDbObjectId add(int dwgType, OdDbObjectId owner, OdDbForeignData data);

  OdDbDatabase& database_;
  const OdDb::DwgVersion release_;
  OdDbObjectId table_;
  std::vector<OdDbObjectId> added_;
};
