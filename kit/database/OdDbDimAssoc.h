// Ties the points of a dimension to the entities that it measures, so that it follows them. It lies
// in the dimension's extension dictionary.
#pragma once

#include <array>
#include <optional>

#include "kit/database/OdDbObject.h"

class OdDbDimension;

// A point of an entity, as an object snap finds it.
struct OdDbOsnapPointRef {
  enum Osnap : int {
    kNone = 0,
    kEnd = 1,
    kMiddle = 2,
    kCenter = 3,
    kIntersection = 6,
    kInsertion = 7,
    kNearest = 10,
    kApparentIntersection = 11,
    kStart = 13
  };
  struct Entity {
    enum Part : int { kEdge = 2, kVertex = 3 };
    std::vector<OdDbObjectId>
        path;  // the block references around it, the outermost first, then itself
    Part part = kVertex;
    int index = 0;                      // of a polyline's edge, from 1
    std::vector<OdString> xrefHandles;  // where the path goes on in an external reference
  };

  Osnap osnap = kNone;
  OdGePoint3d point;
  double nearParameter = 0;
  Entity main, intersecting;
};

class OdDbDimAssoc : public OdDbObject {
  ODDB_DECLARE(OdDbDimAssoc, OdDbObject)
  OdDbObjectId dimension;
  bool isTransSpatial = false;  // a dimension on a sheet that measures the model
  int rotatedDimType = 0;       // 0 unknown, 1 parallel, 2 perpendicular
  std::array<std::optional<OdDbOsnapPointRef>, 4> pointRefs;

  // Null for a dimension that is tied to nothing.
  static OdDbDimAssoc* of(const OdDbDimension& dimension);
  // Gives this free-standing object to a dimension in a database, and makes itself known to all
  // entities on its paths.
  OdDbObjectId post(OdDbDimension& to);

  void fields(OdDbFields& f) override;
};
