// A point that is either plain or tied to a place on another element.
#pragma once

#include "dgn/source/v7reader/isff/CIsffStream.h"

struct AssocPointData {
  // How its owner means the point.
  enum Mode { kAbsolute, kAssociated, kFromFirstPoint };
  enum Type {
    kPlain,
    kLinear,  // between two vertices
    kIntersection,
    kArc,
    kProjection,  // on a multiline
    kBSplineCurve,
    kSegment,  // on the edge of a mesh
    kOrigin,
    kIntersectionB,
  };
  enum ArcKeyPoint { kAtAngle, kCenter, kStart, kEnd };

  OdGePoint3d point;  // of a plain point; an association holds no coordinates
  int assocType = kPlain;
  uint32_t assocId = 0;  // the association id of the element

  uint16_t linearVertex = 0, linearNumerator = 0, linearDivisor = 0;

  uint32_t intersectId = 0;  // the second element
  uint8_t intersectSelector = 0, intersectVertex1 = 0, intersectVertex2 = 0;
  uint32_t intersectIdB = 0;  // the same for the other kind of intersection
  uint8_t intersectSelectorB = 0, intersectVertexB1 = 0, intersectVertexB2 = 0;

  uint8_t arcKeyPoint = kAtAngle;
  double arcAngle = 0;

  static constexpr uint16_t kAtVertex = 0x80;  // not between it and the next
  uint16_t projectionWord = 0;                 // the vertex, and that flag
  double projectionFraction = 0;

  double bsplineFraction = 0;

  uint8_t segmentVertex = 0;
  double segmentFraction = 0;

  // The twelve bytes that hold it. Without mayBeAssociation they are a plain point, whatever their
  // type byte; the fraction is what a plain point has beyond them.
  void layout(CIsffStream& s, bool mayBeAssociation, const OdGeVector3d& fraction = {});
};

// What the vertex linkage of a dimension or multiline adds to its point i, whose flags say with 2
// in their lowest two bits that it is relative to the first one.
inline OdGeVector3d pointFraction(const OdGeVector3dArray& fractions, int i, uint16_t pointFlags) {
  if (i >= fractions.size()) return {};
  return i && (pointFlags & 3) == AssocPointData::kFromFirstPoint ? fractions[i] - fractions[0]
                                                                  : fractions[i];
}
