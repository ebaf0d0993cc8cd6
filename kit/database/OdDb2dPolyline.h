// The older polylines, whose vertices are objects of their own.
#pragma once

#include "kit/database/OdDbCurves.h"

class OdDbPolyline;

class OdDbVertex : public OdDbEntity {
  ODRX_DECLARE(OdDbVertex, OdDbEntity)
  enum Flag {
    kCurveFit = 1,  // added by curve fitting
    kTangentDefined = 2,
    kSplineFit = 8,       // added by spline fitting
    kSplineControl = 16,  // a point of the frame that the spline was made from
    k3dPolyline = 32,
    kMesh = 64,
    kPolyFace = 128
  };
  int vertexFlags() const { return flags_; }
  OdGePoint3d position() const { return position_; }
  void setPosition(const OdGePoint3d& p) { position_ = p; }
  // Not a point of the curve but of the frame behind it.
  bool isControlPoint() const { return flags_ & kSplineControl; }

 protected:
  explicit OdDbVertex(int flags = 0) : flags_(flags) {}
  void vertexFields(OdDbFields& f, const char* marker);
  OdGePoint3d position_;
  int flags_;
};

// Its position is in the polyline's own coordinate system: ask the polyline for the one in the
// world.
class OdDb2dVertex : public OdDbVertex {
  ODDB_DECLARE(OdDb2dVertex, OdDbVertex)
  double startWidth() const { return startWidth_; }
  void setStartWidth(double w) { startWidth_ = w; }
  double endWidth() const { return endWidth_; }
  void setEndWidth(double w) { endWidth_ = w; }
  double bulge() const { return bulge_; }
  void setBulge(double b) { bulge_ = b; }
  double tangent() const { return tangent_; }
  void setTangent(double angle) { tangent_ = angle; }
  void fields(OdDbFields& f) override;

 private:
  friend class OdDb2dPolyline;
  double startWidth_ = 0, endWidth_ = 0;
  double bulge_ = 0, tangent_ = 0;
  int id_ = 0;
};

class OdDb3dPolylineVertex : public OdDbVertex {
  ODDB_DECLARE(OdDb3dPolylineVertex, OdDbVertex)
  OdDb3dPolylineVertex() : OdDbVertex(k3dPolyline) {}
  void fields(OdDbFields& f) override { vertexFields(f, "AcDb3dPolylineVertex"); }
};

// The first groups of a DXF file's 3D polylines and meshes.
void odDbPolylineFields(OdDbFields& f, const char* marker, int& flags);

// What the polylines share: a list of vertices.
class OdDbVertexSequence : public OdDbCurve {
  ODRX_DECLARE(OdDbVertexSequence, OdDbCurve)
  enum Flag {
    kClosed = 1,
    kCurveFit = 2,
    kSplineFit = 4,
    k3dPolyline = 8,
    kMesh = 16,
    kMeshClosedInN = 32,
    kPolyFace = 64,
    kPlinegen = 128
  };
  // In the order of the file, without erased ones: of one class, or all as OdDbVertex.
  template <class Vertex, class Each>
  void forEachVertex(Each each) const {
    vertices_.forEach<Vertex>(each);
  }
  // Null while the sequence is in no database.
  OdDbObjectId appendVertex(const OdSmartPtr<OdDbVertex>& vertex, OdDbHandle handle = 0);
  bool isClosed() const { return flags_ & kClosed; }
  void setClosed(bool on) { setFlag(kClosed, on); }
  bool isSplineFit() const { return flags_ & kSplineFit; }

  OdDbSubObjects* subObjects() override { return &vertices_; }
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 protected:
  explicit OdDbVertexSequence(int flags = 0) : flags_(flags) {}
  void setFlag(int bit, bool on) { flags_ = on ? flags_ | bit : flags_ & ~bit; }

  int flags_;
  int smoothType_ = 0;  // 0 none, 5 quadratic, 6 cubic B-spline, 8 Bezier surface
  OdDbSubObjects vertices_;
};

class OdDb2dPolyline : public OdDbVertexSequence {
  ODDB_DECLARE(OdDb2dPolyline, OdDbVertexSequence)
  OdGePoint3d vertexPosition(const OdDb2dVertex& vertex) const;  // in the world
  bool hasPlinegen() const { return flags_ & kPlinegen; }
  void setPlinegen(bool on) { setFlag(kPlinegen, on); }
  void setDefaultStartWidth(double w) { startWidth_ = w; }
  void setDefaultEndWidth(double w) { endWidth_ = w; }
  double elevation() const { return elevation_; }
  void setElevation(double elevation) { elevation_ = elevation; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  // The same curve as one object, without the frame of a spline.
  OdSmartPtr<OdDbPolyline> toPolyline() const;

  void fields(OdDbFields& f) override;
  void afterLoad() override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override { return OdDbCurve::getGeomExtents(e); }
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdGeVector3d normal_{0, 0, 1};
  double elevation_ = 0, thickness_ = 0, startWidth_ = 0, endWidth_ = 0;
};

class OdDb3dPolyline : public OdDbVertexSequence {
  ODDB_DECLARE(OdDb3dPolyline, OdDbVertexSequence)
  OdDb3dPolyline() : OdDbVertexSequence(k3dPolyline) {}
  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;
};
