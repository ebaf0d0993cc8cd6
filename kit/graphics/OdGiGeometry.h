// What drawn objects send their geometry to. Every operation has a default, so a sink states only
// what it wants: the shorter forms lead to the longer ones, and those do nothing.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdRxObject.h"

class OdGeCurve3d;
class OdGeEllipArc3d;
class OdGeNurbCurve3d;
class OdGiDrawable;
class OdGiRasterImage;
struct OdGiImageDisplay;
struct OdGiTextStyle;

enum OdGiArcType { kOdGiArcSimple, kOdGiArcSector, kOdGiArcChord };

// A planar polyline of segments and arcs: points are in the coordinate system of the normal.
struct OdGiPolyline {
  struct Vertex {
    OdGePoint2d point;
    double bulge = 0, startWidth = 0, endWidth = 0;
  };
  std::vector<Vertex> vertices;
  bool closed = false;
  OdGeVector3d normal = OdGeVector3d::kZAxis;
  double elevation = 0;
  double thickness = 0;
};

// Optional values for each edge, face or vertex of a mesh or shell; an empty list says nothing.
struct OdGiEdgeData {
  std::vector<int> colors;           // colour index
  std::vector<uint32_t> trueColors;  // values of OdCmColor
  std::vector<const void*> layers, linetypes;
  std::vector<uint8_t> visibilities;  // 0 invisible, 1 visible, 2 silhouette
};
struct OdGiFaceData {
  std::vector<int> colors;
  std::vector<uint32_t> trueColors;
  std::vector<const void*> layers, materials;
  std::vector<OdGeVector3d> normals;
  std::vector<uint8_t> visibilities;
  std::vector<OdRxObjectPtr> mappers;
  std::vector<uint32_t> transparencies;
};
struct OdGiVertexData {
  std::vector<OdGeVector3d> normals;
  std::vector<uint32_t> trueColors;
  std::vector<OdGePoint3d> textureCoords;
};

// A clipped part of space: what lies outside of the polygon isn't drawn.
struct OdGiClipBoundary {
  OdGeVector3d normal = OdGeVector3d::kZAxis;
  OdGePoint3d point;
  OdGePoint2dArray points;  // two are the corners of a rectangle
  OdGeMatrix3d toClipSpace, inverseBlockTransform;
  double frontClip = 0, backClip = 0;
  bool clippingFront = false, clippingBack = false, drawBoundary = false;
  // Several loops instead of one: the number of points of each, negative for holes.
  std::vector<int> loops;
};

class OdGiGeometry : public OdRxObject {
  ODRX_DECLARE(OdGiGeometry, OdRxObject)
  using Marker = intptr_t;
  static constexpr Marker kNoMarker = -1;

  virtual OdGeMatrix3d getModelToWorldTransform() const { return {}; }
  OdGeMatrix3d getWorldToModelTransform() const { return getModelToWorldTransform().inverse(); }
  virtual void pushModelTransform(const OdGeMatrix3d&) {}
  // Into the coordinate system that the arbitrary axis rule gives to a normal.
  virtual void pushModelTransform(const OdGeVector3d& normal) {
    pushModelTransform(OdGeMatrix3d::planeToWorld(normal));
  }
  virtual void popModelTransform() {}

  virtual void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) {}
  virtual void circle(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3) {}
  virtual void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                           const OdGeVector3d& startVector, double sweep,
                           OdGiArcType type = kOdGiArcSimple) {}
  virtual void circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc,
                           const OdGePoint3d& end, OdGiArcType type = kOdGiArcSimple) {}
  // End points, where given, replace those that the arc's parameters yield.
  virtual void ellipArc(const OdGeEllipArc3d& arc, const OdGePoint3d* endPoints = nullptr,
                        OdGiArcType type = kOdGiArcSimple) {}
  virtual void nurbs(const OdGeNurbCurve3d& curve) {}

  // A normal is given where the line is to be extruded by the thickness.
  virtual void polyline(int count, const OdGePoint3d* points, const OdGeVector3d* normal = nullptr,
                        Marker marker = kNoMarker) {}
  virtual void polygon(int count, const OdGePoint3d* points, const OdGeVector3d* normal = nullptr) {
  }
  // A run of segments; 0 of them means all from the first on.
  virtual void pline(const OdGiPolyline& line, int firstSegment = 0, int segments = 0) {}

  virtual void mesh(int rows, int columns, const OdGePoint3d* points,
                    const OdGiEdgeData* edges = nullptr, const OdGiFaceData* faces = nullptr,
                    const OdGiVertexData* vertices = nullptr) {}
  // The face list holds for each face its number of vertices (negative: a hole in the one before)
  // and their indexes.
  virtual void shell(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                     const OdGiEdgeData* edges = nullptr, const OdGiFaceData* faces = nullptr,
                     const OdGiVertexData* vertices = nullptr) {}

  virtual void text(const OdGePoint3d& position, const OdGeVector3d& normal,
                    const OdGeVector3d& direction, double height, double widthFactor,
                    double oblique, const OdString& text) {}
  // Raw: codes such as "%%d" are drawn as they stand.
  virtual void text(const OdGePoint3d& position, const OdGeVector3d& normal,
                    const OdGeVector3d& direction, const OdString& text, bool raw,
                    const OdGiTextStyle* style) {}

  virtual void xline(const OdGePoint3d& p1, const OdGePoint3d& p2) {}
  virtual void ray(const OdGePoint3d& base, const OdGePoint3d& through) {}
  virtual void worldLine(const OdGePoint3d& start, const OdGePoint3d& end) {}  // not transformed
  virtual void edge(const std::vector<const OdGeCurve3d*>& boundary) {}        // filled

  // Points are polylines without length.
  virtual void polypoint(int count, const OdGePoint3d* points);
  virtual void rowOfDots(int count, const OdGePoint3d& start, const OdGeVector3d& step);

  // u and v span the whole image.
  virtual void image(const OdGiRasterImage& image, const OdGePoint3d& origin, const OdGeVector3d& u,
                     const OdGeVector3d& v, const OdGiImageDisplay& display) {}

  virtual void draw(const OdGiDrawable* drawable) {}

  virtual void pushClipBoundary(const OdGiClipBoundary&) {}
  virtual void popClipBoundary() {}
};

// Pushes a transform for the length of a scope.
class OdGiPushedTransform {
 public:
  template <class Transform>
  OdGiPushedTransform(OdGiGeometry& geometry, const Transform& transform) : geometry_(geometry) {
    geometry.pushModelTransform(transform);
  }
  ~OdGiPushedTransform() { geometry_.popModelTransform(); }
  OdGiPushedTransform(const OdGiPushedTransform&) = delete;

 private:
  OdGiGeometry& geometry_;
};

// Clips for the length of a scope; null doesn't.
class OdGiPushedClip {
 public:
  OdGiPushedClip(OdGiGeometry& geometry, const OdGiClipBoundary* boundary)
      : geometry_(boundary ? &geometry : nullptr) {
    if (boundary) geometry.pushClipBoundary(*boundary);
  }
  ~OdGiPushedClip() {
    if (geometry_) geometry_->popClipBoundary();
  }
  OdGiPushedClip(const OdGiPushedClip&) = delete;

 private:
  OdGiGeometry* geometry_;
};
