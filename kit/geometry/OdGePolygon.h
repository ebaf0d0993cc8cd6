// Areas within closed loops of points in the plane: what they have in common, their triangles, and
// what lies inside.
#pragma once

#include <memory>
#include <vector>

#include "kit/geometry/OdGeValues.h"

class OdGePlane;

// What lies within an odd number of loops. Loops may cross themselves and one another, touch,
// repeat or be empty; an area may be empty as well.
class OdGeArea {
 public:
  struct Contour {
    OdGePoint2dArray points;  // without the first one at the end
    bool isHole = false;
  };

  OdGeArea();
  explicit OdGeArea(const OdArray<OdGePoint2dArray>& loops);

  bool isEmpty() const;
  OdGeArea intersection(const OdGeArea& other) const;
  OdGeArea intersection(const OdGeExtents2d& box) const;  // much faster
  OdGeArea difference(const OdGeArea& other) const;

  // Clean outlines: outer ones counter-clockwise, each followed by its holes, which run clockwise.
  OdArray<Contour> contours() const;
  // Three points each, counter-clockwise.
  OdGePoint2dArray triangles() const;

 private:
  struct Shape;  // of the polygon library
  explicit OdGeArea(std::shared_ptr<const Shape> shape) : shape_(std::move(shape)) {}
  std::shared_ptr<const Shape> shape_;
};

namespace OdGe {
enum Location { kInside, kOnOutline, kOutside };

// A polygon that is asked about many points: each looks at the edges at its own y alone.
class Outline {
 public:
  explicit Outline(const OdGePoint2dArray& polygon);
  Location locate(const OdGePoint2d& p) const;  // as the function does

 private:
  size_t bandOf(double y) const;
  OdGePoint2dArray polygon_;
  double low_ = 0, height_ = 0;
  std::vector<std::vector<int>> bands_;  // the edges of each
};

// Cuts a face with holes, given by vertex indices, into triangles over the same vertices; appends
// three indices for each, in the direction of the face.
void triangulate(const OdGePoint2dArray& vertices, const OdArray<int>& face,
                 const OdArray<OdArray<int>>& holes, OdArray<int>& triangles);

// The same for a flat face anywhere in space: its outline, then its holes, whose sizes are told.
// Three corners for each triangle.
struct CutCorner {
  int corner;
  int edge;  // the corner where the face's edge begins that leads on from here, or to here; else -1
};
std::vector<CutCorner> triangulate(const OdGePoint3dArray& corners, const std::vector<int>& sizes);

// The outline counts as far as the tolerance goes along each axis.
Location locate(const OdGePoint2d& p, const OdGePoint2dArray& polygon, double xTolerance = kGeTol,
                double yTolerance = kGeTol);

// The loops of the edges that no two faces run along in opposite directions. Faces are a list of
// counts, each followed by that many vertex indices; holes have negative counts.
OdArray<OdArray<int>> outlines(const OdArray<int>& faces);

// For each point the first one in the same place: many meshes give each face vertices of its own.
std::vector<size_t> welded(const OdGePoint3dArray& points);

// Leaves what lies on the side that the plane's normal points to.
void clip(OdGePoint3dArray& polygon, const OdGePlane& plane);
}  // namespace OdGe
