// Faces become meshes through the geometry library.
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepMesh_Context.hxx>
#include <BRepMesh_DefaultRangeSplitter.hxx>
#include <BRepMesh_DelaunayBaseMeshAlgo.hxx>
#include <BRepMesh_DelaunayNodeInsertionMeshAlgo.hxx>
#include <BRepMesh_FaceDiscret.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepMesh_MeshAlgoFactory.hxx>
#include <BRepMesh_NodeInsertionMeshAlgo.hxx>
#include <BRepMesh_TorusRangeSplitter.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Line.hxx>
#include <GeomFill.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeFix_Face.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_Array2OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Wire.hxx>
#include <algorithm>
#include <map>
#include <set>

#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/modeler/OdModelerBody.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kTolerance = 1e-6;
constexpr double kMaxAngle = kPi / 12;  // between the points of a curved face
constexpr double kUpright = 0.01;       // a slope that counts as none

gp_Pnt toPnt(const OdGePoint3d& p) { return {p.x, p.y, p.z}; }
gp_Dir toDir(const OdGeVector3d& v) { return {v.x, v.y, v.z}; }
gp_Ax3 axes(const OdGePoint3d& origin, const OdGeVector3d& z, const OdGeVector3d& x) {
  return {toPnt(origin), toDir(z), toDir(x)};
}

// Values and how often each occurs, from a vector that repeats them.
void splitKnots(const OdGeKnotVector& all, std::vector<double>& knots, std::vector<int>& times) {
  for (double k : all) {
    if (knots.empty() || k - knots.back() > 1e-12) {
      knots.push_back(k);
      times.push_back(0);
    }
    ++times.back();
  }
}

template <class Array, class T>
Array toArray(const std::vector<T>& from) {
  Array to(1, int(from.size()));
  for (size_t i = 0; i < from.size(); ++i) to(int(i) + 1) = from[i];
  return to;
}

Handle(Geom_Curve) toGeom(const OdGeCurve3d& curve) {
  switch (curve.type()) {
    case OdGe::kLineSeg3d: {
      const OdGeVector3d d = curve.endPoint() - curve.startPoint();
      return new Geom_Line(toPnt(curve.startPoint()), toDir(d));
    }
    case OdGe::kCircArc3d:
    case OdGe::kEllipArc3d: {
      const auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
      const gp_Ax2 at(toPnt(arc.center()), toDir(arc.normal()), toDir(arc.majorAxis()));
      if (curve.type() == OdGe::kCircArc3d) return new Geom_Circle(at, arc.majorRadius());
      // The library never comes to an end with a flat one.
      if (!(arc.minorRadius() > kTolerance)) throw OdError(eDegenerateGeometry);
      if (arc.minorRadius() <= arc.majorRadius())
        return new Geom_Ellipse(at, arc.majorRadius(), arc.minorRadius());
      break;
    }
    default:
      break;
  }
  const OdGeNurbCurve3d nurb = curve.type() == OdGe::kNurbCurve3d
                                   ? static_cast<const OdGeNurbCurve3d&>(curve)
                                   : OdGeNurbCurve3d(static_cast<const OdGeEllipArc3d&>(curve));
  std::vector<double> knots;
  std::vector<int> times;
  splitKnots(nurb.knots(), knots, times);
  std::vector<gp_Pnt> poles;
  for (const OdGePoint3d& p : nurb.controlPoints()) poles.push_back(toPnt(p));
  std::vector<double> weights(nurb.weights().begin(), nurb.weights().end());
  weights.resize(poles.size(), 1);
  return new Geom_BSplineCurve(
      toArray<TColgp_Array1OfPnt>(poles), toArray<TColStd_Array1OfReal>(weights),
      toArray<TColStd_Array1OfReal>(knots), toArray<TColStd_Array1OfInteger>(times), nurb.degree());
}

// Points of a ball or pointed ring where its meridians and parallels cross. Those of the library
// lie on no meridians.
class BallPoints : public BRepMesh_DefaultRangeSplitter {
 public:
  Handle(IMeshData::ListOfPnt2d)
      GenerateSurfaceNodes(const IMeshTools_Parameters& parameters) const override {
    const double step = isBall() ? parameters.Angle : parameters.Angle / 2, border = step / 10;
    const Handle(NCollection_IncAllocator) memory = new NCollection_IncAllocator;
    Handle(IMeshData::ListOfPnt2d) points = new IMeshData::ListOfPnt2d(memory);
    const auto first = [&](double from) { return std::ceil((from + border) / step) * step; };
    for (double u = first(GetRangeU().first); u < GetRangeU().second - border; u += step)
      for (double v = first(GetRangeV().first); v < GetRangeV().second - border; v += step)
        points->Append(gp_Pnt2d(u, v));
    return points;
  }

 protected:
  // What lies near each other, by angles: by lengths, triangles would cut through slender rings.
  void computeDelta(double lengthU, double lengthV) override {
    BRepMesh_DefaultRangeSplitter::computeDelta(lengthU, lengthV);
    if (!isBall()) myDelta = {1, 1};
  }

 private:
  bool isBall() const { return GetSurface()->GetType() == GeomAbs_Sphere; }
};

// Points of a ring: those of the library, but only half as many around its tube.
class RingPoints : public BRepMesh_TorusRangeSplitter {
 public:
  Handle(IMeshData::ListOfPnt2d)
      GenerateSurfaceNodes(const IMeshTools_Parameters& parameters) const override {
    IMeshTools_Parameters wider = parameters;
    wider.Angle *= 2;
    return BRepMesh_TorusRangeSplitter::GenerateSurfaceNodes(wider);
  }
};

// Cones are meshed between their borders, as cylinders are. The library by itself puts rows of
// points across them, millions on a slender one.
class MeshAlgoFactory : public BRepMesh_MeshAlgoFactory {
 public:
  Handle(IMeshTools_MeshAlgo)
      GetAlgo(GeomAbs_SurfaceType type, const IMeshTools_Parameters& parameters) const override {
    if (type == GeomAbs_Cone)
      return new BRepMesh_NodeInsertionMeshAlgo<BRepMesh_DefaultRangeSplitter,
                                                BRepMesh_DelaunayBaseMeshAlgo>;
    if (type == GeomAbs_Torus)
      return new BRepMesh_DelaunayNodeInsertionMeshAlgo<RingPoints, BRepMesh_DelaunayBaseMeshAlgo>;
    if (type == GeomAbs_Sphere || type == GeomAbs_SurfaceOfRevolution)
      return new BRepMesh_DelaunayNodeInsertionMeshAlgo<BallPoints, BRepMesh_DelaunayBaseMeshAlgo>;
    return BRepMesh_MeshAlgoFactory::GetAlgo(type, parameters);
  }
};

void meshFace(const TopoDS_Face& face) {
  const Handle(BRepMesh_Context) context = new BRepMesh_Context;
  context->SetFaceDiscret(new BRepMesh_FaceDiscret(new MeshAlgoFactory));
  context->SetPreProcessor(nullptr);  // which divides the seams of cones to match such rows
  BRepMesh_IncrementalMesh mesh;
  mesh.SetShape(face);
  mesh.ChangeParameters().Deflection = 0.05;
  mesh.ChangeParameters().Relative = true;
  mesh.ChangeParameters().Angle = kMaxAngle;
  mesh.Perform(context);
}

}  // namespace

class OdModelerMesher {
 public:
  OdModelerMesher(const OdModelerBody& body, const OdGeVector3d& seenFrom)
      : body_(body), file_(body.file_), seenFrom_(toDir(seenFrom)) {}

  OdModelerMesh lump(int64_t record, int& lost) {
    OdModelerMesh mesh;
    points_.clear();
    OdSatReader l = file_.open(record, "lump");
    l.pointer();
    for (int64_t shell : body_.chain(l.pointer(), "shell")) {
      OdSatReader s = file_.open(shell, "shell");
      s.pointer();
      s.pointer();
      for (int64_t f : body_.chain(s.pointer(), "face")) {
        try {
          addFace(f, mesh);
        } catch (const Standard_Failure&) {
          ++lost;
        } catch (const OdError&) {
          ++lost;
        }
      }
    }
    showEveryEdge(mesh);
    return mesh;
  }

 private:
  // Whoever draws a face leaves out its last edge, back to the first corner, and relies on the face
  // beside it. So each face begins where that edge is hidden or drawn elsewhere.
  static void showEveryEdge(OdModelerMesh& mesh) {
    enum State { kNew, kDrawn, kOwed };
    std::map<std::pair<int, int>, State> edges;
    for (OdModelerMesh::Face& face : mesh.faces) {
      const int count = face.corners[3] ? 4 : 3;
      const auto edge = [&](int i) -> State& {
        return edges[std::minmax(std::abs(face.corners[i % count]),
                                 std::abs(face.corners[(i + 1) % count]))];
      };
      int last = 0, least = 3;
      for (int i = 0; i < count; ++i) {
        const int cost = face.corners[i] < 0 || edge(i) == kDrawn ? 0 : edge(i) == kNew ? 1 : 2;
        if (cost >= least) continue;
        least = cost;
        last = i;
      }
      for (int i = 0; i < count; ++i)
        if (face.corners[i] > 0 && edge(i) != kDrawn) edge(i) = i == last ? kOwed : kDrawn;
      std::rotate(face.corners, face.corners + (last + 1) % count, face.corners + count);
    }
  }

  void addFace(int64_t record, OdModelerMesh& mesh) {
    OdSatReader f = file_.open(record, "face");
    f.pointer();
    const int64_t loop = f.pointer();
    f.pointer();
    f.pointer();
    const int64_t surfaceRecord = f.pointer();
    bool reversed = f.flag();
    const bool flat = file_.name(surfaceRecord) == "plane-surface";
    const std::vector<int64_t> loops = body_.chain(loop, "loop");
    if (flat && loops.size() == 1 && addPolygon(loops.front(), mesh)) return;

    BRep_Builder builder;
    TopoDS_Face whole;
    builder.MakeFace(whole, readSurface(surfaceRecord, reversed, loops), kTolerance);
    for (int64_t l : loops) {
      TopoDS_Wire border = wire(l, reversed);
      if (!border.NbChildren() && loops.size() > 1) addTip(l, whole, border);
      if (border.NbChildren()) builder.Add(whole, border);
    }
    const double gap = requireEdgesOn(whole);
    ShapeFix_Face fix(whole);
    fix.SetContext(new ShapeBuild_ReShape);  // cones with an apex crash without one
    fix.SetPrecision(kTolerance + 3 * gap);  // less makes it search all over for each point
    fix.FixAddNaturalBoundMode() = true;     // the borders of balls and rings may all be holes
    fix.Perform();
    for (TopExp_Explorer part(fix.Result(), TopAbs_FACE); part.More(); part.Next()) {
      const TopoDS_Face& face = TopoDS::Face(part.Current());
      meshFace(face);
      TopLoc_Location location;
      const Handle(Poly_Triangulation) triangles = BRep_Tool::Triangulation(face, location);
      if (triangles.IsNull()) throw OdError(eDegenerateGeometry);
      addTriangles(face, *triangles, location, flat, mesh);
    }
  }

  std::vector<OdGePoint3d> cornersOf(const std::vector<int64_t>& loops) {
    std::vector<OdGePoint3d> corners;
    for (int64_t loop : loops) {
      OdSatReader l = file_.open(loop, "loop");
      l.pointer();
      for (int64_t coedge : body_.chain(l.pointer(), "coedge")) {
        OdSatReader c = file_.open(coedge, "coedge");
        for (int i = 0; i < 3; ++i) c.pointer();
        corners.push_back(body_.vertex(body_.edge(c.pointer()).start));
      }
    }
    return corners;
  }

  // A flat face between up to four straight edges needs no triangles.
  bool addPolygon(int64_t loop, OdModelerMesh& mesh) {
    OdSatReader l = file_.open(loop, "loop");
    l.pointer();
    std::vector<OdGePoint3d> corners;
    for (int64_t coedge : body_.chain(l.pointer(), "coedge")) {
      OdSatReader c = file_.open(coedge, "coedge");
      for (int i = 0; i < 3; ++i) c.pointer();
      const auto edge = body_.edge(c.pointer());
      if (!edge.curve || edge.curve->type() != OdGe::kLineSeg3d || corners.size() == 4)
        return false;
      corners.push_back(body_.vertex(c.flag() ? edge.end : edge.start));
    }
    if (corners.size() < 3) return false;
    OdModelerMesh::Face face{};
    for (size_t i = 0; i < corners.size(); ++i) face.corners[i] = addPoint(corners[i], mesh);
    mesh.faces.push_back(face);
    return true;
  }

  // Faces meet in common points.
  int addPoint(const OdGePoint3d& p, OdModelerMesh& mesh) {
    const auto cell = [](double d) { return std::llround(d / kTolerance); };
    const auto [at, isNew] = points_.emplace(std::make_tuple(cell(p.x), cell(p.y), cell(p.z)), 0);
    if (isNew) {
      mesh.points.push_back(body_.toWorld_ * p);
      at->second = int(mesh.points.size());
    }
    return at->second;
  }

  // Shown are the borders of the face and, on curved ones, their outline.
  void addTriangles(const TopoDS_Face& face, const Poly_Triangulation& triangles,
                    const TopLoc_Location& location, bool flat, OdModelerMesh& mesh) {
    std::vector<int> points(1);  // nodes count from 1
    for (int i = 1; i <= triangles.NbNodes(); ++i) {
      const gp_Pnt p = triangles.Node(i).Transformed(location.Transformation());
      points.push_back(addPoint({p.X(), p.Y(), p.Z()}, mesh));
    }
    std::set<std::pair<int, int>> shown;
    for (TopExp_Explorer e(face, TopAbs_EDGE); e.More(); e.Next()) {
      const TopoDS_Edge& edge = TopoDS::Edge(e.Current());
      const Handle(Poly_PolygonOnTriangulation) line =
          BRep_Tool::PolygonOnTriangulation(edge, &triangles, location);
      if (line.IsNull() || BRep_Tool::IsClosed(edge, face)) continue;  // a seam is no border
      for (int i = 1; i < line->NbNodes(); ++i)
        shown.insert(std::minmax(points[size_t(line->Node(i))], points[size_t(line->Node(i + 1))]));
    }
    const Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
    std::map<std::pair<int, int>, bool> sideOf;  // that is seen, of a triangle at this edge
    const size_t first = mesh.faces.size();
    for (int i = 1; i <= triangles.NbTriangles(); ++i) {
      int n[3];
      triangles.Triangle(i).Get(n[0], n[1], n[2]);
      const int a = points[size_t(n[0])], b = points[size_t(n[1])], c = points[size_t(n[2])];
      if (a == b || b == c || c == a) continue;
      mesh.faces.push_back({{a, b, c, 0}});
      if (flat || !triangles.HasUVNodes()) continue;
      const gp_XY middle = (triangles.UVNode(n[0]).XY() + triangles.UVNode(n[1]).XY() +
                            triangles.UVNode(n[2]).XY()) /
                           3;
      gp_Pnt p;
      gp_Vec alongU, alongV;
      surface->D1(middle.X(), middle.Y(), p, alongU, alongV);
      const gp_Vec normal = alongU.Crossed(alongV);
      const bool side = normal.Dot(seenFrom_) > kUpright * normal.Magnitude();
      for (const auto& edge : {std::minmax(a, b), std::minmax(b, c), std::minmax(c, a)}) {
        const auto [beside, isNew] = sideOf.emplace(edge, side);
        if (!isNew && beside->second != side) shown.insert(edge);
      }
    }
    for (size_t i = first; i < mesh.faces.size(); ++i) {
      int* const corners = mesh.faces[i].corners;
      const int start = corners[0];
      for (int k = 0; k < 3; ++k)
        if (!shown.count(std::minmax(corners[k], k < 2 ? corners[k + 1] : start))) corners[k] *= -1;
    }
  }

  TopoDS_Wire wire(int64_t loop, bool reversed) {
    OdSatReader l = file_.open(loop, "loop");
    l.pointer();
    BRep_Builder builder;
    TopoDS_Wire wire;
    builder.MakeWire(wire);
    for (int64_t coedge : body_.chain(l.pointer(), "coedge")) {
      OdSatReader c = file_.open(coedge, "coedge");
      for (int i = 0; i < 3; ++i) c.pointer();
      const TopoDS_Edge& e = edge(c.pointer());
      if (e.IsNull()) continue;
      builder.Add(wire, c.flag() != reversed ? e.Reversed() : TopoDS_Shape(e));
    }
    return wire;
  }

  // Where all of a border is the tip of a cone or pointed ring: an edge without length around it.
  void addTip(int64_t loop, const TopoDS_Face& face, TopoDS_Wire& border) {
    const std::vector<OdGePoint3d> corners = cornersOf({loop});
    if (corners.size() != 1) return;
    const gp_Pnt tip = toPnt(corners[0]);
    gp_Pnt2d from, to;
    double start, end;
    ShapeAnalysis_Surface surface(BRep_Tool::Surface(face));
    if (!surface.DegeneratedValues(tip, kTolerance, from, to, start, end)) return;
    if (surface.IsVClosed(2 * kTolerance)) return;  // both its tips are there
    BRep_Builder builder;
    TopoDS_Vertex corner;
    builder.MakeVertex(corner, tip, kTolerance);
    TopoDS_Edge edge;
    builder.MakeEdge(edge);
    builder.UpdateEdge(edge, new Geom2d_Line(from, gp_Vec2d(from, to)), face, kTolerance);
    builder.Range(edge, 0, from.Distance(to));
    builder.Degenerated(edge, true);
    builder.Add(edge, corner);
    builder.Add(edge, corner.Reversed());
    builder.Add(border, edge);
  }

  // How far edges miss their face. The geometry library crashes on those that leave it.
  static double requireEdgesOn(const TopoDS_Face& face) {
    ShapeAnalysis_Surface surface(BRep_Tool::Surface(face));
    double widest = 0;
    for (TopExp_Explorer e(face, TopAbs_EDGE); e.More(); e.Next()) {
      double from, to, length = 0, gap = 0;
      const Handle(Geom_Curve) curve = BRep_Tool::Curve(TopoDS::Edge(e.Current()), from, to);
      if (curve.IsNull()) continue;  // a tip
      gp_Pnt last = curve->Value(from);
      gp_Pnt2d foot = surface.ValueOfUV(last, kTolerance);
      for (int i = 1; i <= 8; ++i) {
        const gp_Pnt p = curve->Value(from + (to - from) * i / 8);
        // From the foot before it, as a search all over the face takes long, unless the edge winds.
        foot = surface.NextValueOfUV(foot, p, last.Distance(p) / 1000);
        if (surface.Gap() > last.Distance(p) / 50) foot = surface.ValueOfUV(p, kTolerance);
        gap = std::max(gap, surface.Gap());
        length += last.Distance(p);
        last = p;
      }
      if (!(gap <= kTolerance + length / 50)) throw OdError(eDegenerateGeometry);
      widest = std::max(widest, gap);
    }
    return widest;
  }

  const TopoDS_Vertex& vertex(int64_t record) {
    TopoDS_Vertex& v = vertices_[record];
    if (v.IsNull()) BRep_Builder().MakeVertex(v, toPnt(body_.vertex(record)), kTolerance);
    return v;
  }

  const TopoDS_Edge& edge(int64_t record) {
    TopoDS_Edge& e = edges_[record];
    if (!e.IsNull()) return e;
    const auto from = body_.edge(record);
    if (!from.curve) return e;
    const OdGeInterval range = from.curve->interval();
    const bool line = from.curve->type() == OdGe::kLineSeg3d;
    // Splines only come near the true line where two faces meet, and so near its ends.
    for (const auto& [corner, end] : {std::pair(from.start, from.curve->startPoint()),
                                      std::pair(from.end, from.curve->endPoint())}) {
      const double gap = body_.vertex(corner).distanceTo(end);
      if (gap > kTolerance && gap < from.curve->length() / 100)
        BRep_Builder().UpdateVertex(vertex(corner), 2 * gap);
    }
    e = BRepBuilderAPI_MakeEdge(toGeom(*from.curve), vertex(from.start), vertex(from.end),
                                line ? 0 : range.lower, line ? from.curve->length() : range.upper);
    return e;
  }

  // reversed: turned over where the surface's own normal points the other way. Loops: on it.
  Handle(Geom_Surface)
      readSurface(int64_t record, bool& reversed, const std::vector<int64_t>& loops) {
    const std::string& kind = file_.name(record);
    OdSatReader s = file_.open(record, kind.c_str());
    if (kind == "plane-surface") {
      const OdGePoint3d origin = s.point();
      const OdGeVector3d normal = s.vector();
      return new Geom_Plane(toPnt(origin), toDir(normal));
    }
    if (kind == "sphere-surface") {
      const OdGePoint3d center = s.point();
      const double radius = s.number();
      const OdGeVector3d x = s.vector(), pole = s.vector();
      if (radius < 0) reversed = !reversed;
      return new Geom_SphericalSurface(axes(center, pole, x), std::fabs(radius));
    }
    if (kind == "torus-surface") {
      const OdGePoint3d center = s.point();
      const OdGeVector3d normal = s.vector();
      const double major = s.number(), minor = s.number(), radius = std::fabs(minor);
      if (minor < 0) reversed = !reversed;
      const gp_Ax3 at = axes(center, normal, s.vector());
      if (major > radius + kTolerance) return new Geom_ToroidalSurface(at, major, radius);
      // One that meets itself ends at its axis: an apple, or a lemon with a negative radius.
      if (!(major > -radius && radius > kTolerance)) throw OdError(eDwgObjectImproperlyRead);
      const gp_Ax2 section(at.Location().XYZ() + major * at.XDirection().XYZ(),
                           at.YDirection().Reversed(), at.XDirection());
      // The library loses faces all around a surface that is closed both ways, so it stays open.
      const double end =
          std::min(std::acos(std::max(-1.0, -major / radius)), kPi - kTolerance / 2 / radius);
      return new Geom_SurfaceOfRevolution(
          new Geom_TrimmedCurve(new Geom_Circle(section, radius), -end, end), at.Axis());
    }
    if (kind == "cone-surface") {
      const OdGePoint3d center = s.point();
      const OdGeVector3d axis = s.vector(), major = s.vector();
      const double ratio = s.number(), radius = major.length();
      while (s.is<bool>()) s.skip();  // its range, which mostly has no end
      const double sine = s.number(), cosine = s.number();
      if (cosine < 0) reversed = !reversed;
      if (std::fabs(ratio - 1) > 1e-9) {
        if (std::fabs(sine) > 1e-9) throw OdError(eNotImplementedYet);
        const OdGeEllipArc3d base(center, major.normal(), axis.cross(major).normal(), radius,
                                  radius * ratio);
        return new Geom_SurfaceOfLinearExtrusion(toGeom(base), toDir(axis));
      }
      if (std::fabs(sine) < 1e-12)
        return new Geom_CylindricalSurface(axes(center, axis, major), radius);
      return new Geom_ConicalSurface(axes(center, axis, major), std::atan(sine / cosine), radius);
    }
    if (kind == "spline-surface") {
      if (s.isFlag() && s.flag()) reversed = !reversed;
      s = body_.openNested(s);
      const std::string form = s.word();
      if (form == "cyl_spl_sur" || form == "cylsur") return readExtrusion(s);
      if (form == "helix_spl_line") return readTurnedLine(s);
      return readSplineSurface(s, cornersOf(loops));
    }
    throw OdError(eNotImplementedYet);
  }

  // A curve, its range and that of the surface, and the direction that it is drawn out to.
  Handle(Geom_Surface) readExtrusion(OdSatReader s) {
    if (s.find({"intcurve"}).empty()) throw OdError(eNotImplementedYet);
    const bool backwards = s.isFlag() && s.flag();
    OdGeNurbCurve3d curve = body_.spline(s);
    if (backwards) curve.reverseParam();
    s.skipNested();
    for (int i = 0; i < 2; ++i)
      if (s.flag()) s.number();
    return new Geom_SurfaceOfLinearExtrusion(toGeom(curve), toDir(s.vector()));
  }

  // A line that turns along a helix, always away from its axis: all between the paths of its ends.
  static Handle(Geom_Surface) readTurnedLine(OdSatReader s) {
    const OdGeInterval line = OdModelerBody::readRange(s);
    OdModelerBody::readRange(s);  // that of the helix, which follows once more
    OdSatReader direction = s;
    const OdGeInterval turned = OdModelerBody::readRange(direction);
    if (turned.upper - turned.lower > OdLimits::kSurfaceTurns * k2Pi)
      throw OdError(eNotImplementedYet);
    for (int i = 0; i < 2; ++i) direction.find({"nullbs"});
    const double growth = direction.number();  // of the radius, for each unit of the line
    const auto side = [&](double end) { return toGeom(OdModelerBody::helix(s, 1 + growth * end)); };
    return GeomFill::Surface(side(line.upper), side(line.lower));
  }

  // The surface that comes nearest to the corners of its face. Curves that it was made from may
  // stand before it, and files differ in the direction that its control points follow first.
  static Handle(Geom_Surface)
      readSplineSurface(OdSatReader s, const std::vector<OdGePoint3d>& corners) {
    Handle(Geom_Surface) nearest;
    double least = 1e99;
    for (int surfaces = 0; surfaces < OdLimits::kSurfacesOfFace;) {
      const std::string form = s.find({"nubs", "nurbs"});
      if (form.empty()) break;
      try {
        for (const bool uFirst : {true, false}) {
          const Handle(Geom_Surface) surface = readNet(s, form == "nurbs", uFirst);
          double off = 0;
          ShapeAnalysis_Surface feet(surface);
          for (size_t i = 0; i < corners.size() && off < least; ++i) {
            feet.ValueOfUV(toPnt(corners[i]), kTolerance);
            off += feet.Gap();
          }
          if (off < kTolerance * (1 + double(corners.size()))) return surface;
          if (off >= least) continue;
          nearest = surface;
          least = off;
        }
        ++surfaces;
      } catch (const Standard_Failure&) {  // a curve
      } catch (const OdError&) {
      }
    }
    if (nearest.IsNull()) throw OdError(eNotImplementedYet);
    return nearest;
  }

  static Handle(Geom_Surface) readNet(OdSatReader s, bool rational, bool uFirst) {
    const int degree[2] = {s.integer(), s.integer()};
    // In which direction it is rational; then how each one closes and where it is singular.
    for (int i = rational ? 5 : 4; i > 0; --i) s.skip();
    const int counts[2] = {s.integer(), s.integer()};
    std::vector<double> knots[2];
    std::vector<int> times[2];
    int points[2];
    for (int d = 0; d < 2; ++d) {
      const OdGeKnotVector all = OdModelerBody::readKnots(s, counts[d]);
      splitKnots(all, knots[d], times[d]);
      points[d] = all.size() - degree[d] - 1;
      if (points[d] <= degree[d]) throw OdError(eDwgObjectImproperlyRead);
    }
    // Never longer than the record, whatever the counts say.
    std::vector<std::pair<gp_Pnt, double>> net;
    for (int64_t i = int64_t(points[0]) * points[1]; i > 0; --i) {
      const gp_Pnt p = toPnt(s.point());
      net.emplace_back(p, rational ? s.number() : 1);
    }
    TColgp_Array2OfPnt poles(1, points[0], 1, points[1]);
    TColStd_Array2OfReal weights(1, points[0], 1, points[1]);
    for (int i = 0; i < int(net.size()); ++i) {
      const int u = 1 + (uFirst ? i % points[0] : i / points[1]);
      const int v = 1 + (uFirst ? i / points[0] : i % points[1]);
      std::tie(poles(u, v), weights(u, v)) = net[size_t(i)];
    }
    return new Geom_BSplineSurface(
        poles, weights, toArray<TColStd_Array1OfReal>(knots[0]),
        toArray<TColStd_Array1OfReal>(knots[1]), toArray<TColStd_Array1OfInteger>(times[0]),
        toArray<TColStd_Array1OfInteger>(times[1]), degree[0], degree[1]);
  }

  const OdModelerBody& body_;
  const OdSatFile& file_;
  const gp_Vec seenFrom_;
  std::map<std::tuple<long long, long long, long long>, int> points_;
  std::map<int64_t, TopoDS_Vertex> vertices_;
  std::map<int64_t, TopoDS_Edge> edges_;
};

std::vector<OdModelerMesh> OdModelerBody::meshes(int& lostFaces,
                                                 const OdGeVector3d& seenFrom) const {
  lostFaces = 0;
  OdModelerMesher mesher(*this, toWorld_.inverse() * seenFrom);
  std::vector<OdModelerMesh> meshes;
  for (int64_t lump : lumps_) meshes.push_back(mesher.lump(lump, lostFaces));
  return meshes;
}
