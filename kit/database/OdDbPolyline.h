// The lightweight polyline: flat, lines and arcs, with widths.
#pragma once

#include "kit/database/OdDbCurves.h"

// A bulge belongs to the segment that starts at its vertex, so the last vertex's bulge takes
// effect only when the polyline is closed. Points are held in the plane of the normal, and
// changing the normal or the elevation moves the whole polyline in the world.
class OdDbPolyline : public OdDbCurve {
  ODDB_DECLARE(OdDbPolyline, OdDbCurve)
  int numVerts() const { return int(vertices_.size()); }
  OdGePoint3d getPointAt(int index) const;  // in the world
  OdGePoint2d getPoint2dAt(int index) const { return at(index).point; }
  // 0 is a straight segment and 1 a half circle, as the tangent of 45 degrees is 1; a negative
  // value runs clockwise.
  double getBulgeAt(int index) const {
    return at(index).bulge;
  }  // tangent of a quarter of the arc's sweep
  void getWidthsAt(int index, double& start, double& end) const;
  // Widths below 0 mean the width of the whole polyline.
  void addVertexAt(int index, const OdGePoint2d& point, double bulge = 0, double startWidth = -1,
                   double endWidth = -1);
  // Makes room only; numVerts() stays the same.
  void reserveVertices(int count) { vertices_.reserve(size_t(count)); }
  void removeVertexAt(int index);
  // Takes a point in the polyline's own plane, as getPoint2dAt() returns it, not the world point
  // of getPointAt().
  void setPointAt(int index, const OdGePoint2d& point) { at(index).point = point; }
  void setBulgeAt(int index, double bulge) { at(index).bulge = bulge; }
  bool hasBulges() const;
  bool isClosed() const { return closed_; }
  void setClosed(bool closed) { closed_ = closed; }
  bool hasPlinegen() const { return plinegen_; }
  void setPlinegen(bool on) { plinegen_ = on; }
  double constantWidth() const { return width_; }
  void setConstantWidth(double width) { width_ = width; }
  double elevation() const { return elevation_; }
  void setElevation(double elevation) { elevation_ = elevation; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  // Stored at unit length; the vertices keep their own coordinates.
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  // The line or arc that begins at a vertex, in the world.
  std::unique_ptr<OdGeCurve3d> getSegmentAt(int index) const;

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  struct Vertex {
    OdGePoint2d point;
    double bulge = 0;
    double startWidth = -1, endWidth = -1;
    // Written from R2010 on, and only when some vertex has one other than 0.
    int id = 0;
  };
  bool hasOwnWidths() const;
  const Vertex& at(int index) const;
  // Shares the range check of the const overload. Casting const away is allowed because this one
  // is called only on a polyline that isn't const.
  Vertex& at(int index) { return const_cast<Vertex&>(std::as_const(*this).at(index)); }

  std::vector<Vertex> vertices_;
  OdGeVector3d normal_{0, 0, 1};
  double width_ = 0, elevation_ = 0, thickness_ = 0;
  bool closed_ = false, plinegen_ = false;
};
