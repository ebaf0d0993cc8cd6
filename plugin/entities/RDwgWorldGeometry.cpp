/*
 * Turns the graphics that objects of other programs carry with them into entities of the host. The
 * proxy importer plays the stored drawing calls into a WorldDraw, and its geometry object answers
 * them by adding lines, arcs, solids, hatches and the like in the name of the source entity. The
 * calls share a stack of transforms whose top applies to most coordinates, so pushes and pops must
 * pair. They also share a placeholder flag: a text sets it and later polylines obey it, so the
 * order of the calls matters. Some shapes that the host can't show are counted as losses.
 */
#include "plugin/entities/RDwgWorldGeometry.h"

#include "host/entities/RHatchEntity.h"
#include "host/entities/RShapeEntities.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbProxy.h"
#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/graphics/OdGiProxyGraphics.h"
#include "kit/runtime/OdLimits.h"

namespace {

// The accessors are const but hand out references that can be changed, which is why the members
// are mutable. The entity is held by reference and must outlive this object.
class WorldDraw : public OdGiWorldDraw {
 public:
  WorldDraw(RDwgImporter& importer, const OdDbEntity& entity)
      : context_(entity), traits_(&context_), geometry_(importer, entity) {}
  OdGiRegenType regenType() const override { return kOdGiForExplode; }
  OdGiSubEntityTraits& subEntityTraits() const override { return traits_; }
  OdGiGeometry& geometry() const override { return geometry_; }
  OdGiContext* context() const override { return &context_; }

 private:
  class Context : public OdGiContext {
   public:
    explicit Context(const OdDbEntity& entity) : entity_(entity) {}
    OdRxObject* database() const override { return entity_.database(); }

   private:
    const OdDbEntity& entity_;
  };
  // Must be declared before traits_, which is given its address; members are built in the order of
  // their declaration.
  mutable OdStaticRxObject<Context> context_;
  mutable OdStaticRxObject<OdGiSubEntityTraits> traits_;
  mutable OdStaticRxObject<RDwgWorldGeometry> geometry_;
};

}  // namespace

void RDwgProxyEntityImporter::import(RDwgImporter& importer, const OdDbEntity& entity) {
  OdStaticRxObject<WorldDraw> draw(importer, entity);
  const OdBinaryData& picture = entity.rare().proxyGraphics;
  // The reader works on the bytes held by the entity. Texts in them need a code page, and an
  // entity outside a database has none to ask, so 1252 is assumed.
  odgiPlayProxyGraphics(OdByteReader(picture.getPtr(), uint64_t(picture.size())), draw,
                        entity.database() ? entity.database()->codePage() : kCodePage1252);
}

void RDwgWorldGeometry::lose(const char* what) {
  // Only %1 is filled here. The %n stays in the text for noteDropped() to count: "face" gives "%n
  // face(|s) in objects ...".
  importer_.noteDropped(QString("%n %1(|s) in objects of other programs NOT imported").arg(what));
}

// What can't be drawn without its own program is stored as the name of its class and a box:
// "AeccDbPipe (AeccNetwork130)".
void RDwgWorldGeometry::loseText(const OdString& text) {
  const auto* unknown = dynamic_cast<const OdDbProxyEntity*>(&entity_);
  // For the class AeccDbPipe a text that starts with "AeccDbPipe (" is a placeholder, while
  // "AeccDbPipe 12" is a text like any other. The flag is set anew by each text, so an ordinary
  // one after it ends the skipping of polylines.
  isPlaceholder_ = unknown && text.startsWith(unknown->originalClassName() + " (");
  if (isPlaceholder_)
    rdwgDrop(importer_, entity_);
  else
    lose("text");
}

void RDwgWorldGeometry::pushModelTransform(const OdGeMatrix3d& m) {
  // Qt multiplies a row vector by the matrix, so the columns of m become rows. The row and column
  // of Z are left out. A move by (5, 2) stands in m(0, 3) and m(1, 3) and ends up in the last row.
  const QTransform pushed(m(0, 0), m(1, 0), m(3, 0), m(0, 1), m(1, 1), m(3, 1), m(0, 3), m(1, 3),
                          m(3, 3));
  // Qt applies the left factor first: the newest transform acts on the point, then those that were
  // pushed before it. The top of the stack is thus always the complete transform.
  transforms_.push_back(transforms_.empty() ? pushed : pushed * transforms_.back());
}

// Into another plane: from above nothing changes.
void RDwgWorldGeometry::pushModelTransform(const OdGeVector3d&) {
  // The top is pushed once more, though nothing changes, because a pop will follow for this push
  // too.
  transforms_.push_back(transforms_.empty() ? QTransform() : transforms_.back());
}

void RDwgWorldGeometry::popModelTransform() {
  // A pop without a push is ignored.
  if (!transforms_.empty()) transforms_.pop_back();
}

RVector RDwgWorldGeometry::point(const OdGePoint3d& p) const {
  const RVector v = importer_.toRVector(p);
  return transforms_.empty() ? v : v.getTransformed2D(transforms_.back());
}

void RDwgWorldGeometry::circle(const OdGePoint3d& center, double radius, const OdGeVector3d&) {
  const RCircle circle(importer_.toRVector(center), radius);
  // Under a transform that scales differently in X and Y a circle becomes another kind of shape.
  // The cast below then gives null and the circle is counted as lost.
  const QSharedPointer<RShape> shape =
      transforms_.empty() ? circle.clone() : circle.getTransformed(transforms_.back());
  if (const auto* moved = dynamic_cast<const RCircle*>(shape.data()))
    rdwgAddEntity<RCircleEntity>(importer_, entity_, RCircleData(*moved));
  else
    lose("distorted circle");
}

void RDwgWorldGeometry::circle(const OdGePoint3d& p1, const OdGePoint3d& p2,
                               const OdGePoint3d& p3) {
  const RCircle circle = RCircle::createFrom3Points(point(p1), point(p2), point(p3));
  // Three points on one line make no valid circle, and nothing is added.
  if (circle.isValid()) rdwgAddEntity<RCircleEntity>(importer_, entity_, RCircleData(circle));
}

void RDwgWorldGeometry::circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc,
                                    const OdGePoint3d& end, OdGiArcType type) {
  // The points are transformed before the arc is built, so direction and radius follow from their
  // new places.
  const RArc arc = RArc::createFrom3Points(point(start), point(onArc), point(end));
  if (arc.isValid()) addArc(arc, type);
}

void RDwgWorldGeometry::circularArc(const OdGePoint3d& center, double radius,
                                    const OdGeVector3d& normal, const OdGeVector3d& startVector,
                                    double sweep, OdGiArcType type) {
  // The end angle of 0 is only there to fill the place; setSweep() puts in the real one.
  RArc arc(importer_.toRVector(center), radius, importer_.toRVector(startVector).getAngle(), 0);
  // The sweep runs counterclockwise around the normal. If that points down, the arc runs clockwise
  // from above: a quarter turn of pi / 2 becomes -pi / 2.
  arc.setSweep(normal.z < 0 ? -sweep : sweep);
  const QSharedPointer<RShape> shape =
      transforms_.empty() ? arc.clone() : arc.getTransformed(transforms_.back());
  if (const auto* moved = dynamic_cast<const RArc*>(shape.data()))
    addArc(*moved, type);
  else
    lose("distorted arc");
}

void RDwgWorldGeometry::addArc(const RArc& arc, OdGiArcType type) {
  // Only the simple type is a bare line. The others enclose an area, which arrives as a hatch.
  if (type == kOdGiArcSimple) {
    rdwgAddEntity<RArcEntity>(importer_, entity_, RArcData(arc));
    return;
  }
  RHatchData area;
  area.newLoop();
  area.addBoundary(arc.clone());
  const auto line = [&](const RVector& from, const RVector& to) {
    area.addBoundary(QSharedPointer<RLine>::create(from, to));
  };
  // The boundary must be one closed loop in order: the arc from start to end, then back to the
  // start, directly for a chord or by way of the centre for a sector.
  if (type == kOdGiArcChord) {
    line(arc.getEndPoint(), arc.getStartPoint());
  } else {
    line(arc.getEndPoint(), arc.getCenter());
    line(arc.getCenter(), arc.getStartPoint());
  }
  rdwgAddEntity<RHatchEntity>(importer_, entity_, area);
}

void RDwgWorldGeometry::nurbs(const OdGeNurbCurve3d& curve) {
  QList<RVector> points;
  // Moving the control points is enough, as a spline keeps its degree and knots under such
  // transforms.
  for (const OdGePoint3d& p : curve.controlPoints()) points.append(point(p));
  RSplineData data;
  if (RDwgServices::initSpline(data, curve.degree(), points, curve.knots()))
    rdwgAddEntity<RSplineEntity>(importer_, entity_, std::move(data));
}

void RDwgWorldGeometry::polyline(int count, const OdGePoint3d* points, const OdGeVector3d*,
                                 Marker) {
  // This is the box drawn around the name of the class. The entity has been reported as dropped
  // already, so the box must not arrive as if it were its shape.
  if (isPlaceholder_) return;
  RPolylineData data;
  for (int i = 0; i < count; ++i) data.appendVertex(point(points[i]));
  if (count > 0) rdwgAddEntity<RPolylineEntity>(importer_, entity_, std::move(data));
}

void RDwgWorldGeometry::pline(const OdGiPolyline& line, int first, int segments) {
  const int count = int(line.vertices.size());
  // No segments means all of them. With 4 vertices, 0 or 4 segments from the first on are the
  // whole line, and only the whole may be closed.
  const bool whole = first == 0 && (segments == 0 || segments >= count);
  // A run of segments has one vertex more than segments: 2 of them from vertex 1 need the vertices
  // 1 to 3. The last index is capped at the end of the list.
  const int last = segments ? std::min(first + segments, count - 1) : count - 1;
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(line.normal);
  // The determinant tells two things. Below zero it means a mirror, which cancels out with a
  // normal that points down. Its size is the growth of areas, so the root gives that of lengths:
  // doubling has a determinant of 4, and widths grow by 2.
  const double areaScale = transforms_.empty() ? 1 : transforms_.back().determinant();
  const double turn = line.normal.z * areaScale < 0 ? -1 : 1;
  const double scale = std::sqrt(std::fabs(areaScale));
  RPolylineData data;
  data.setClosed(line.closed && whole);
  for (int i = std::max(first, 0); i <= last; ++i) {
    const auto& v = line.vertices[size_t(i)];
    // Vertices are stored flat, in the plane of the line, so elevation and normal must bring them
    // into the world before the pushed transform applies.
    data.appendVertex(point(toWorld * OdGePoint3d(v.point, line.elevation)), turn * v.bulge,
                      v.startWidth * scale, v.endWidth * scale);
  }
  if (data.countVertices()) rdwgAddEntity<RPolylineEntity>(importer_, entity_, std::move(data));
}

// The third and fourth corner of a solid change places on the way round.
void RDwgWorldGeometry::addArea(const std::vector<RVector>& p) {
  // Needs at least three corners, which both callers see to: polygon() checks the count and
  // shell() passes three or four.
  if (p.size() == 3) {
    rdwgAddEntity<RSolidEntity>(importer_, entity_, RSolidData(p[0], p[1], p[2]));
  } else if (p.size() == 4) {
    // Corners a, b, c, d on the way round are handed over as a, b, d, c; in plain order the solid
    // would cross itself like a bow tie.
    rdwgAddEntity<RSolidEntity>(importer_, entity_, RSolidData(p[0], p[1], p[3], p[2]));
  } else {
    const auto border = QSharedPointer<RPolyline>::create();
    border->setClosed(true);
    for (const RVector& corner : p) border->appendVertex(corner);
    RHatchData area;
    area.newLoop();
    area.addBoundary(border);
    rdwgAddEntity<RHatchEntity>(importer_, entity_, area);
  }
}

void RDwgWorldGeometry::polygon(int count, const OdGePoint3d* points, const OdGeVector3d*) {
  std::vector<RVector> corners;
  for (int i = 0; i < count; ++i) corners.push_back(point(points[i]));
  if (count >= 3) addArea(corners);
}

void RDwgWorldGeometry::shell(int count, const OdGePoint3d* points, int faceListSize,
                              const int* faceList, const OdGiEdgeData*, const OdGiFaceData*,
                              const OdGiVertexData*) {
  qDebug() << "shell";
  // The list holds the number of corners of a face, then their indices, then the next face: 3, 0,
  // 1, 2, 4, 0, 2, 3, 4 is a triangle followed by a quadrangle.
  for (int at = 0; at < faceListSize;) {
    const int corners = faceList[at++];
    // The number of corners is also checked against what is left of the list, so the loop below
    // can't read past its end. A face that doesn't fit ends the shell, because the start of the
    // next one is then in doubt; the faces before it stay.
    if ((corners != 3 && corners != 4) || corners > faceListSize - at) return lose("shell face");
    std::vector<RVector> face;
    for (int i = 0; i < corners; ++i, ++at) {
      // An index outside the points would read foreign memory.
      if (faceList[at] < 0 || faceList[at] >= count) return lose("shell face");
      face.push_back(point(points[faceList[at]]));
    }
    addArea(face);
  }
}

void RDwgWorldGeometry::xline(const OdGePoint3d& p1, const OdGePoint3d& p2) {
  rdwgAddEntity<RXLineEntity>(importer_, entity_, RXLineData(RXLine(RLine(point(p1), point(p2)))));
}

void RDwgWorldGeometry::ray(const OdGePoint3d& base, const OdGePoint3d& through) {
  rdwgAddEntity<RRayEntity>(importer_, entity_, RRayData(RRay(RLine(point(base), point(through)))));
}

void RDwgWorldGeometry::worldLine(const OdGePoint3d& start, const OdGePoint3d& end) {
  // These points are in world coordinates already, so they bypass point() and the transforms that
  // were pushed.
  rdwgAddEntity<RLineEntity>(importer_, entity_,
                             RLineData(importer_.toRVector(start), importer_.toRVector(end)));
}

void RDwgWorldGeometry::rowOfDots(int count, const OdGePoint3d& start, const OdGeVector3d& step) {
  // A longer row is noted once and cut to the limit, which bounds the number of dots that the base
  // class is asked for. At the limit or below it passes unchanged.
  if (count > OdLimits::kRowDots) lose("very long dotted line");
  OdGiGeometry::rowOfDots(std::min(count, OdLimits::kRowDots), start, step);
}
