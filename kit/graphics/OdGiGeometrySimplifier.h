// Draws objects and hands out what they draw: in world coordinates, every shape broken down until a
// sink takes it. A sink overrides the outputs that it wants whole; those it leaves alone arrive as
// simpler ones, in the end as polylines and polygons.
//
//   struct Lines : OdGiGeometrySimplifier {
//     void polylineOut(int count, const OdGePoint3d* points) override { … }
//   } lines;
//   OdGiBaseVectorizer(lines).draw(*object);
#pragma once

#include <map>
#include <memory>

#include "kit/graphics/OdGiDrawable.h"

class OdGiBaseVectorizer;
class OdGiClipper;
class OdGiDgLinetyper;

class OdGiGeometrySimplifier : public OdGiGeometry {
  ODRX_DECLARE(OdGiGeometrySimplifier, OdGiGeometry)
 public:
  double deviation = 0;  // of lines that stand for curves, in world units; 0: as the curve likes

  // The traits that hold for what is being handed out.
  const OdGiTraits& traits() const;

 protected:
  // --- the outputs, in world coordinates
  virtual void polylineOut(int count, const OdGePoint3d* points) {}
  virtual void polygonOut(int count, const OdGePoint3d* points);  // its outline
  virtual void curveOut(const OdGeCurve3d& curve);                // arcs, ellipses, splines
  // The face list is that of OdGiGeometry::shell; by default each outline and hole is a polygon.
  virtual void shellOut(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                        const OdGiEdgeData* edges, const OdGiFaceData* faces,
                        const OdGiVertexData* vertices);
  // By default its letters, where the style has a font that can draw them.
  virtual void textOut(const OdGePoint3d& position, const OdGeVector3d& normal,
                       const OdGeVector3d& direction, const OdString& text, bool raw,
                       const OdGiTextStyle* style);

  const OdGeMatrix3d& toWorld() const { return transforms_.back(); }
  bool isClipping() const { return !clips_.empty(); }

 public:
  // --- what objects draw into
  OdGeMatrix3d getModelToWorldTransform() const override { return toWorld(); }
  using OdGiGeometry::pushModelTransform;
  void pushModelTransform(const OdGeMatrix3d& m) override { transforms_.push_back(toWorld() * m); }
  void popModelTransform() override;
  void pushClipBoundary(const OdGiClipBoundary& boundary) override;
  void popClipBoundary() override;
  void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) override;
  void circle(const OdGePoint3d& p1, const OdGePoint3d& p2, const OdGePoint3d& p3) override;
  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                   const OdGeVector3d& startVector, double sweep, OdGiArcType type) override;
  void circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc, const OdGePoint3d& end,
                   OdGiArcType type) override;
  void ellipArc(const OdGeEllipArc3d& arc, const OdGePoint3d* endPoints, OdGiArcType type) override;
  void nurbs(const OdGeNurbCurve3d& curve) override;
  void polyline(int count, const OdGePoint3d* points, const OdGeVector3d* normal, Marker) override;
  void polygon(int count, const OdGePoint3d* points, const OdGeVector3d* normal) override;
  void pline(const OdGiPolyline& line, int firstSegment, int segments) override;
  void mesh(int rows, int columns, const OdGePoint3d* points, const OdGiEdgeData* edges,
            const OdGiFaceData* faces, const OdGiVertexData* vertices) override;
  void shell(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
             const OdGiEdgeData* edges, const OdGiFaceData* faces,
             const OdGiVertexData* vertices) override;
  using OdGiGeometry::text;
  void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
            const OdString& text, bool raw, const OdGiTextStyle* style) override;
  void worldLine(const OdGePoint3d& start, const OdGePoint3d& end) override;
  void draw(const OdGiDrawable* drawable) override;

 private:
  friend class OdGiBaseVectorizer;
  void curve(const OdGeCurve3d& c, const OdGeVector3d& normal, OdGiArcType type = kOdGiArcSimple,
             const OdGePoint3d* center = nullptr);
  bool hasPattern() const;  // that lines are to be drawn in
  struct InWorld;           // while it lives, no transform holds
  // To the outputs, as much as the clip boundaries from a certain one on leave of it.
  void sendLine(int count, const OdGePoint3d* points, size_t clip = 0);
  void sendPolygon(int count, const OdGePoint3d* points, size_t clip = 0);
  void sendOutline(OdGePoint3dArray loop, const OdGeVector3d& normal);  // in its pattern
  void sendFace(const std::vector<OdGePoint3dArray>& loops, bool showsEdges,
                const OdGiFaceData* data, size_t clip);

  std::vector<std::shared_ptr<const OdGiClipper>> clips_;
  std::vector<OdGeMatrix3d> transforms_{OdGeMatrix3d()};
  OdGiBaseVectorizer* vectorizer_ = nullptr;
};

class OdGiBaseVectorizer : public OdGiWorldDraw {
  ODRX_DECLARE(OdGiBaseVectorizer, OdGiWorldDraw)
  explicit OdGiBaseVectorizer(OdGiGeometrySimplifier& output, OdGiContext* context = nullptr,
                              OdGiRegenType type = kOdGiStandardDisplay);
  ~OdGiBaseVectorizer() override;

  void draw(const OdGiDrawable& object);
  OdGiTraits freshTraits;   // that each object begins with
  OdGeMatrix3d eyeToWorld;  // how objects are looked at that face their viewers; from above

  // The line styles of designs arrive as their dashes and symbols, one by one, except where objects
  // are exploded or measured. Ordinary line types stay a trait of whole lines, unless told
  // otherwise.
  OdGiDgLinetyper& linetyper();
  bool strokesOrdinaryLinetypes = false;

  OdGiRegenType regenType() const override { return type_; }
  OdGiSubEntityTraits& subEntityTraits() const override { return traits_; }
  OdGiGeometry& geometry() const override { return output_; }
  OdGiContext* context() const override { return traits_.context(); }
  double deviation(OdGiDeviationType, const OdGePoint3d&) const override {
    return output_.deviation;
  }

 private:
  friend class OdGiGeometrySimplifier;
  // Of the world. False, and nothing drawn, for a continuous line.
  bool strokeLine(const OdGePoint3dArray& points, bool hasCorners, const OdGeVector3d& normal,
                  const std::vector<int>* segmentEnds = nullptr);
  bool hasPattern();  // the current line style
  bool isDgnLineStyle(OdGiId linetype);

  OdGiGeometrySimplifier& output_;
  mutable OdGiSubEntityTraits traits_;
  std::unique_ptr<OdGiDgLinetyper> linetyper_;
  std::map<OdGiId, bool> dgnLineStyles_;
  bool isStroking_ = false;
  OdGiRegenType type_;
  int depth_ = 0;
};

// The box around all that an object draws; eInvalidExtents when that is nothing.
OdResult odgiDrawnExtents(const OdGiDrawable& object, OdGeExtents3d& extents,
                          OdGiContext* context = nullptr, const OdGeMatrix3d& eyeToWorld = {});
