/*
 * Builds the sample elements that the parameterized curve tests run over, in 2d or 3d as asked.
 * Small builders make one element each, and the function at the end gathers them with a name, the
 * expected size of their fields and the distance their points may stray. Meshes, surfaces and
 * solids join only in 3d; cells are added last by a function of their own. Elements are made anew
 * on each call, because the tests put them into databases and change them.
 */
#include "tests/dgn/curves/EachKind.h"

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgBSplineCurve.h"
#include "dgn/source/curves/OdDgComplexCurve.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPointString.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgMesh.h"
#include "dgn/source/solids/OdDgSurface.h"

// Seven points that lie in no common plane, so that flattening them makes a difference. The sizes
// and the weights below count on there being seven.
static const OdGePoint3dArray kPoints = {{0, 0, 1},  {1, 0.5, 1}, {2, 0, 2}, {3, 1, 1},
                                         {4, 2, -1}, {5, 2, 1},   {6, 2, 1}};

template <class T>
static OdSmartPtr<T> withPoints(bool is3d) {
  const OdSmartPtr<T> e = odNewInForm<T>(is3d);
  e->setVertices(kPoints);
  return e;
}

template <class T>
static OdSmartPtr<T> elliptic(bool is3d) {
  const OdSmartPtr<T> e = odNewInForm<T>(is3d);
  e->setPrimaryAxis(3);
  e->setSecondaryAxis(1.25);
  e->setOrigin({5, -2, 7});
  // A flat element can turn only about the upright axis, so the tilted one is kept for 3d.
  e->setAxes(OdGeMatrix3d::rotation(0.5, is3d ? OdGeVector3d(1, 2, 3) : OdGeVector3d::kZAxis));
  return e;
}

static OdDgGraphicsElementPtr spline(bool is3d, bool closed, bool rational) {
  const auto e = odNewInForm<OdDgBSplineCurve>(is3d);
  // Seven poles of order 4 leave 7 - 4 = 3 inner knots, spaced unevenly so that they have to be
  // stored. The closed spline gets none and is spaced evenly.
  const OdGeKnotVector knots = closed ? OdGeKnotVector() : OdGeKnotVector({0.1, 0.4, 0.9});
  const OdGeDoubleArray weights = {1, 2, 1, 0.5, 1, 1, 1};
  e->setNurbsData(4, rational, closed, kPoints, knots, rational ? weights : OdGeDoubleArray());
  return e;
}

static OdDgGraphicsElementPtr splineThroughPoints(bool is3d) {
  OdGeNurbCurve3d::FitData fit;
  fit.points = is3d ? kPoints : OdGePoint3dArray{{0, 0, 0}, {1, 1, 0}, {3, 0, 0}, {4, 4, 0}};
  // Only the start gets a tangent; the end stays free, so the two ends are treated differently.
  fit.startTangent = {0, 1, 0};
  const auto e = odNewInForm<OdDgBSplineCurve>(is3d);
  e->setFromNurbCurve(OdGeNurbCurve3d(fit));
  return e;
}

// A line, and an arc that runs back to it but for a gap.
template <class T>
static OdDgGraphicsElementPtr chain(bool is3d) {
  const auto line = odNewInForm<OdDgLine>(is3d);
  line->setStartPoint({-2, 0, 0});
  line->setEndPoint({2, 0, 0});
  const auto arc = odNewInForm<OdDgArc>(is3d);
  // The line ends 2 from the middle while the arc keeps 2.5 from it, so they cannot touch. The
  // sweep of 3 stops a little short of half a turn.
  arc->setPrimaryAxis(2.5);
  arc->setSecondaryAxis(2.5);
  arc->setSweepAngle(3);
  const auto e = odNew<T>();
  e->set3dElement(is3d);
  e->components()->append(line);
  e->components()->append(arc);
  return e;
}

static OdDgGraphicsElementPtr multiline(bool is3d) {
  const auto e = OdDgMultiline::createObject();
  e->set3dElement(is3d);
  for (double offset : {-1.0, 0.0, 0.5}) {
    OdDgMultilineProfile profile;
    profile.offset = offset;
    e->addProfile(profile);
  }
  for (int i = 0; i < 4; ++i) {
    OdDgMultilinePoint point;
    // Runs in a zigzag: (0, 0), (10, 5), (20, 0), (30, 5). Only the second point has a break.
    point.position = OdGePoint3d(10.0 * i, i % 2 ? 5 : 0, 0);
    if (i == 1) point.breaks = {{5, 0, 2, 3, 0}};
    e->addPoint(point);
  }
  OdDgMultilineSymbology cap;
  cap.set(cap.kCapLine | cap.kCapOuterArc);
  e->setStartCap(cap);
  e->setOriginCapAngle(1);
  e->setEndCapAngle(kPi / 2);
  return e;
}

// Between two shapes, joined by lines or turned around an axis.
template <class T>
static OdDgGraphicsElementPtr swept(bool around) {
  const auto e = odNew<T>();
  // The element class tells the parts apart: 0 for the two outlines, 4 for the edges that join
  // them.
  const auto add = [&e](const OdDgGraphicsElementPtr& part, int elementClass) {
    part->setElementClass(elementClass);
    e->components()->append(part.get());
  };
  const OdGePoint3dArray square = {{2, 0, 0}, {4, 0, 0}, {4, 0, 2}, {2, 0, 2}};
  // The same matrix places the second outline and the far ends of the edges. Its quarter turn must
  // agree with the sweep of the arcs below.
  const OdGeMatrix3d m = around ? OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis)
                                : OdGeMatrix3d::translation({0, 5, 0});
  for (const OdGeMatrix3d& place : {OdGeMatrix3d(), m}) {
    const auto shape = OdDgShape3d::createObject();
    shape->setVertices(square);
    shape->transformBy(place);
    add(shape, 0);
  }
  for (const OdGePoint3d& p : square) {
    const auto line = OdDgLine3d::createObject();
    line->setStartPoint(p);
    line->setEndPoint(m * p);
    const auto arc = OdDgArc3d::createObject();
    // The corners have y = 0, so x is their distance from the axis. The corner (4, 0, 2) gets an
    // arc of radius 4 around (0, 0, 2), which ends at (0, 4, 2).
    arc->setOrigin({0, 0, p.z});
    arc->setPrimaryAxis(p.x);
    arc->setSecondaryAxis(p.x);
    arc->setSweepAngle(kPi / 2);
    // Both choices are wrapped in the same pointer type, as the conditional needs.
    add(around ? OdDgGraphicsElementPtr(arc.get()) : OdDgGraphicsElementPtr(line.get()), 4);
  }
  return e;
}

// A bent patch with a hole.
static OdDgGraphicsElementPtr patch() {
  OdGePoint3dArray poles;
  OdGeDoubleArray weights;
  // The poles run along u first, five for each of the four values of v, in step with the weights.
  // The height u * v * 0.1 bends the patch up to 1.2 at the far corner.
  for (int v = 0; v < 4; ++v)
    for (int u = 0; u < 5; ++u) {
      poles.append({double(u), double(v), u * v * 0.1});
      weights.append(u == 2 ? 2 : 1);
    }
  const auto e = OdDgBSplineSurface::createObject();
  // Along u, five poles of order 3 take two inner knots. Along v none are given.
  e->setNurbsData({3, 5, false, {{0.2, 0.5}}}, {3, 4, false, {}}, poles, weights);
  // The corners are parameters of the surface, not places in space.
  e->addBoundary({{0.4, 0.4}, {0.6, 0.4}, {0.5, 0.7}});
  return e;
}

static OdDgGraphicsElementPtr cone() {
  const auto e = OdDgCone::createObject();
  e->setCenter1({1, 2, 3});
  e->setCenter2({1, 2, 8});
  e->setRadius1(2);
  e->setRadius2(1);
  return e;
}

template <class T>
static OdDgGraphicsElementPtr mesh(int perRow) {
  std::vector<OdGePoint3dArray> rows(3);
  // The height grows with row and column, to 2 * 3 * 0.5 = 3 at the last point of a row of four,
  // so the mesh is not flat.
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < perRow; ++c) rows[size_t(r)].append({double(r), double(c), r * c * 0.5});
  const auto e = odNew<T>();
  e->set3dElement(true);
  e->setRows(rows);
  return e;
}

static OdDgGraphicsElementPtr faces() {
  OdDgMeshFaceLoops::Faces f;
  f.points = {{0, 0, 0}, {4, 0, 0}, {4, 4, 1}, {0, 4, 0}, {2, 2, 5}};
  // Four triangles share point 4 as their tip. The remainder closes the ring: the last one joins
  // points 3, 0 and 4.
  for (int i = 0; i < 4; ++i) {
    f.loops.emplace_back(3);
    f.loops.back()[0].pointIndex = i;
    f.loops.back()[1].pointIndex = (i + 1) % 4;
    f.loops.back()[2].pointIndex = 4;
    // Hidden in the first face only, so that both values occur.
    f.loops.back()[1].edgeVisible = i > 0;
    f.loops.back()[0].normal = {1, 0, double(i)};
    f.loops.back()[0].doubleColor = {0.5, 0, i / 4.0};
  }
  f.useDoubleColors = f.useNormals = f.useTextureParams = true;
  const auto e = OdDgMeshFaceLoops::createObject();
  e->set3dElement(true);
  e->setFaces(f);
  return e;
}

std::vector<Kind> oneOfEachKind(bool is3d) {
  // A point takes 8 bytes for each coordinate. Seven of them behind 8 further bytes make 120 in 2d
  // and 176 in 3d.
  const int point = is3d ? 24 : 16, points = 8 + 7 * point;
  const auto line = odNewInForm<OdDgLine>(is3d);
  line->setEndPoint({1, 2, 3});
  const auto pointString = withPoints<OdDgPointString>(is3d);
  pointString->setOrientationAt(1, OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis));
  const auto arc = elliptic<OdDgArc>(is3d);
  arc->setStartAngle(0.25);
  arc->setSweepAngle(-2);
  std::vector<Kind> kinds = {
      {"line", line, 2 * point},
      {"line string", withPoints<OdDgLineString>(is3d), points},
      {"shape", withPoints<OdDgShape>(is3d), points},
      {"curve", withPoints<OdDgCurve>(is3d), points, 0.2},
      {"conic", withPoints<OdDgConic>(is3d), points},
      {"point string", pointString, points + 7 * 32},
      {"ellipse", elliptic<OdDgEllipse>(is3d), is3d ? 72 : 40},
      {"arc", arc, is3d ? 88 : 56},
      // Behind the number of components.
      {"complex string", chain<OdDgComplexString>(is3d), 4 + 4},
      {"complex shape", chain<OdDgComplexShape>(is3d), 4 + 4},
      {"multiline", multiline(is3d), 152 + 3 * 32 + 4 * 40 + 32},
      {"spline", spline(is3d, false, false), 4 + 12},
      {"rational spline", spline(is3d, false, true), 4 + 12},
      {"closed spline", spline(is3d, true, true), 4 + 12},
      {"spline through points", splineThroughPoints(is3d), 4 + 12, is3d ? 0.1 : 1e-9},
  };
  // These have no 2d form. The false at the end keeps them out of the test that converts.
  if (is3d)
    for (const Kind& kind :
         {Kind{"face mesh", faces(), 4 + 4, 1e-9, false},
          Kind{"point cloud", mesh<OdDgMeshPointCloud>(5), 4 + 4, 1e-9, false},
          Kind{"triangles", mesh<OdDgMeshTriangleList>(3), 4 + 4, 1e-9, false},
          Kind{"quads", mesh<OdDgMeshQuadList>(4), 4 + 4, 1e-9, false},
          Kind{"triangle grid", mesh<OdDgMeshTriangleGrid>(4), 4 + 4, 1e-9, false},
          Kind{"quad grid", mesh<OdDgMeshQuadGrid>(4), 4 + 4, 1e-9, false},
          Kind{"spline surface", patch(), 4 + 36, 1e-9, false},
          Kind{"surface", swept<OdDgSurface>(false), 4 + 12, 1e-9, false},
          Kind{"solid", swept<OdDgSolid>(true), 4 + 12, 1e-9, false},
          Kind{"cone", cone(), 104, 4.1, false}})
      kinds.push_back(kind);
  addCells(kinds, is3d);
  return kinds;
}
