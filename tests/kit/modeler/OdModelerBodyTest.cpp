/*
 * Checks that OdModelerBody turns modeler text into meshes and edge curves of the right size. The
 * bodies are lists of records numbered from 0 that refer to each other by $n, with $-1 for none.
 * Most tests take a cylinder, triangle or ball, edit its text by replacement, and compare area,
 * drawn length or edge points with values worked out by formula. A replacement that finds nothing
 * changes nothing, so the search texts must follow any edit of the base bodies.
 */
#include "kit/modeler/OdModelerBody.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// Radius 2, from z = 0 to 5. Its side has a border at either end and no seam.
const QByteArray kCylinder = R"(400 25 1 0
body $-1 $1 $-1 $-1 #
lump $-1 $-1 $2 $0 #
shell $-1 $-1 $-1 $3 $-1 $1 #
face $-1 $4 $6 $2 $-1 $10 forward single #
face $-1 $5 $8 $2 $-1 $11 forward single #
face $-1 $-1 $9 $2 $-1 $12 reversed single #
loop $-1 $7 $13 $3 #
loop $-1 $-1 $14 $3 #
loop $-1 $-1 $15 $4 #
loop $-1 $-1 $16 $5 #
cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward I I I I #
plane-surface $-1 0 0 5 0 0 1 1 0 0 forward_v I I I I #
plane-surface $-1 0 0 0 0 0 1 1 0 0 forward_v I I I I #
coedge $-1 $13 $13 $16 $17 forward $6 $-1 #
coedge $-1 $14 $14 $15 $18 reversed $7 $-1 #
coedge $-1 $15 $15 $14 $18 forward $8 $-1 #
coedge $-1 $16 $16 $13 $17 reversed $9 $-1 #
edge $-1 $19 $19 $13 $21 forward #
edge $-1 $20 $20 $14 $22 forward #
vertex $-1 $17 $23 #
vertex $-1 $18 $24 #
ellipse-curve $-1 0 0 0 0 0 1 2 0 0 1 I I #
ellipse-curve $-1 0 0 5 0 0 1 2 0 0 1 I I #
point $-1 2 0 0 #
point $-1 2 0 5 #
)";

// A flat triangle of a newer release, moved by 10 and twice as large; one edge is kept as a spline.
const QByteArray kTriangle = R"(700 0 1 0
@7 Program @3 ASM @4 Date
1 9.9999999999999995e-007 1e-010
body $-1 -1 $-1 $1 $-1 $2 #
lump $-1 -1 $-1 $-1 $3 $0 #
transform $-1 -1 1 0 0 0 1 0 0 0 1 10 0 0 2 no_rotate no_reflect no_shear #
shell $-1 -1 $-1 $-1 $-1 $4 $-1 $1 #
face $-1 -1 $-1 $-1 $5 $3 $-1 $6 forward double out #
loop $-1 -1 $-1 $-1 $7 $4 #
plane-surface $-1 -1 $-1 0 0 0 0 0 1 1 0 0 forward_v I I I I #
coedge $-1 -1 $-1 $8 $9 $-1 $10 forward $5 $-1 #
coedge $-1 -1 $-1 $9 $7 $-1 $11 forward $5 $-1 #
coedge $-1 -1 $-1 $7 $8 $-1 $12 reversed $5 $-1 #
edge $-1 -1 $-1 $13 0 $14 3 $7 $16 forward @7 unknown #
edge $-1 -1 $-1 $14 0 $15 4 $8 $17 forward @7 unknown #
edge $-1 -1 $-1 $13 0 $15 5 $9 $18 forward @7 unknown #
vertex $-1 -1 $-1 $10 $19 #
vertex $-1 -1 $-1 $11 $20 #
vertex $-1 -1 $-1 $12 $21 #
straight-curve $-1 -1 $-1 0 0 0 1 0 0 I I #
straight-curve $-1 -1 $-1 3 0 0 0 1 0 I I #
intcurve-curve $-1 -1 $-1 reversed { exactcur full nubs 1 open 2 0 1 5 1 3 4 0 0 0 0 0.001 null_surface null_surface nullbs nullbs } I I #
point $-1 -1 $-1 0 0 0 #
point $-1 -1 $-1 3 0 0 #
point $-1 -1 $-1 3 4 0 #
)";

// The face has no loop, so it covers the whole sphere of radius 2.
const QByteArray kBall = R"(400 1 1 0
body $-1 $1 $-1 $-1 #
lump $-1 $-1 $2 $0 #
shell $-1 $-1 $-1 $3 $-1 $1 #
face $-1 $-1 $-1 $2 $-1 $4 forward single #
sphere-surface $-1 0 0 0 2 1 0 0 0 0 1 forward_v I I I I #
)";

double area(const OdModelerMesh& mesh) {
  double sum = 0;
  for (const auto& f : mesh.faces) {
    // Corners count from 1, and a negative one only marks its edge as hidden, so the sign is
    // dropped before looking up the point.
    const auto p = [&](int i) { return mesh.points[size_t(std::abs(f.corners[i]) - 1)]; };
    sum += (p(1) - p(0)).cross(p(2) - p(0)).length() / 2;
    // A fourth corner of 0 means a triangle; otherwise the quad is split along the diagonal from
    // its first to its third corner.
    if (f.corners[3]) sum += (p(2) - p(0)).cross(p(3) - p(0)).length() / 2;
  }
  return sum;
}

// The length of the lines that a drawing of the mesh consists of: all edges of a face but its last
// one.
double drawnLength(const OdModelerMesh& mesh) {
  std::map<std::pair<int, int>, double> lines;
  for (const auto& f : mesh.faces)
    for (int i = 0; i < (f.corners[3] ? 3 : 2); ++i) {
      // The sign of the first corner decides whether the edge is drawn. The smaller number goes
      // first in the key, so an edge shared by two faces counts once.
      const int a = f.corners[i], b = std::abs(f.corners[i + 1]);
      if (a > 0)
        lines[std::minmax(a, b)] =
            mesh.points[size_t(a - 1)].distanceTo(mesh.points[size_t(b - 1)]);
    }
  double sum = 0;
  for (const auto& l : lines) sum += l.second;
  return sum;
}

OdModelerMesh onlyMesh(const QByteArray& data) {
  // Starts at -1 so that the check for 0 also proves that meshes() sets the count.
  int lost = -1;
  const std::vector<OdModelerMesh> meshes = OdModelerBody(data).meshes(lost);
  EXPECT_EQ(lost, 0);
  EXPECT_EQ(meshes.size(), 1u);
  // An empty mesh lets the caller go on to its own checks after a failure instead of reading the
  // front of an empty vector.
  return meshes.empty() ? OdModelerMesh() : meshes.front();
}

TEST(ModelerBody, CylinderIsMeshedWhole) {
  // Each visible character c becomes 159 - c, which is its own inverse and stays visible: 'b', 98,
  // turns into 61, '='. Spaces and line ends stay.
  QByteArray scrambled = kCylinder;
  for (char& c : scrambled)
    if (c > ' ') c = char(159 - c);
  // The first releases have numbers in place of words, no ranges, and no wires in a shell.
  QByteArray early = kCylinder;
  early.replace("400 25", "105 25").replace("$3 $-1 $1 #", "$3 $1 #");
  early.replace("forward_v I I I I", "0").replace(" I I I I", "").replace(" I I", "");
  early.replace("forward", "0").replace("single", "0").replace("reversed", "1");
  for (const QByteArray& data : {kCylinder, scrambled, early}) {
    const OdModelerMesh mesh = onlyMesh(data);
    // The side is 4 pi around and 5 high, 20 pi; each lid adds 4 pi.
    EXPECT_NEAR(area(mesh), 28 * kPi, 3);
    EXPECT_NEAR(drawnLength(mesh), 2 * 4 * kPi, 0.1);
    OdGeExtents3d box;
    for (const OdGePoint3d& p : mesh.points) box.addPoint(p);
    EXPECT_NEAR(box.max.z - box.min.z, 5, 1e-9);
    EXPECT_NEAR(box.max.x, 2, 1e-6);
  }
  // Two coedges share each edge, yet it is listed once.
  const std::vector<OdGeCurve3dPtr> edges = OdModelerBody(kCylinder).edges();
  ASSERT_EQ(edges.size(), 2u);
  for (const OdGeCurve3dPtr& e : edges) EXPECT_NEAR(e->length(), 4 * kPi, 1e-9);
}

TEST(ModelerBody, CurvedFacesHaveAnOutlineFromAbove) {
  QByteArray lying = kCylinder;
  // The cylinder fills the records 0 to 24, so the transform added at the end is number 25. It
  // lays the axis along y.
  lying.replace("body $-1 $1 $-1 $-1", "body $-1 $1 $-1 $25");
  lying += "transform $-1 1 0 0 0 0 1 0 -1 0 0 0 0 1 rotate no_reflect no_shear #\n";
  // Seen from above, the lying side gains two lines of length 5 next to its two border circles.
  // The ball gets its equator, 4 pi long.
  EXPECT_NEAR(drawnLength(onlyMesh(lying)), 2 * 4 * kPi + 2 * 5, 0.1);
  EXPECT_NEAR(drawnLength(onlyMesh(kBall)), 4 * kPi, 0.1);
}

TEST(ModelerBody, EdgesMayBeTolerantAndPassTheSeamOfTheirCurve) {
  // The long side is the piece of a closed spline around its seam, and misses a corner by a little.
  QByteArray triangle = kTriangle;
  triangle.replace("edge $-1 -1 $-1 $13 0 $15", "tedge-edge $-1 -1 $-1 $13 0 $15");
  // The long side now runs from the pole (0, 0, 0) at parameter 3 over the seam at 4, which is
  // also 0, to the pole at parameter 1. That one lies 0.0001 above the corner (3, 4, 0).
  triangle.replace("reversed { exactcur full nubs 1 open 2 0 1 5 1 3 4 0 0 0 0",
                   "forward { exactcur full nubs 1 periodic 5 0 1 1 1 2 1 3 1 4 1 "
                   "1.5 2 0 3 4 0.0001 -5 5 0 0 0 0 1.5 2 0");
  EXPECT_NEAR(area(onlyMesh(triangle)), 4 * 6, 0.01);
  const std::vector<OdGeCurve3dPtr> edges = OdModelerBody(triangle).edges();
  ASSERT_EQ(edges.size(), 3u);
  // The side from (0, 0) to (3, 4) is 5 long, and the transform doubles it. Going the other way
  // round through (-5, 5) would be far longer.
  EXPECT_NEAR(edges[2]->length(), 2 * 5, 0.01);
}

TEST(ModelerBody, ABorderMayBeATip) {
  const auto cone = [](double height) {
    // The two numbers are the sine and cosine of the half angle. The negative sine makes the
    // radius shrink from 2 at z = 0 to nothing at the given height.
    const double side = std::hypot(2, height);
    return "cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I " + QByteArray::number(-2 / side, 'g', 17) +
           ' ' + QByteArray::number(height / side, 'g', 17) + " forward";
  };
  // Half a lemon: a tube of radius 5 whose center lies 3 beyond the axis. Its radius 5 cos(t) - 3
  // is 2 at z = 0 and reaches 0 at cos(t) = 0.6, where z = 4.
  const double lemon = 10 * kPi * (4 - 3 * std::acos(0.6));
  const struct {
    QByteArray surface;
    double height, area;
  } cases[] = {{cone(4), 4, 2 * kPi * std::hypot(2, 4)},
               {cone(4000), 4000, 2 * kPi * std::hypot(2, 4000)},
               {"torus-surface $-1 0 0 0 0 0 1 -3 5 1 0 0 forward_v", 4, lemon},
               {"torus-surface $-1 0 0 0 0 0 -1 -3 5 1 0 0 forward_v", 4, lemon}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.surface.constData());
    // The upper border shrinks to an edge without a curve, and its disk goes.
    QByteArray pointed = kCylinder;
    // Face 3 now skips face 4, the upper lid, but keeps both of its loops.
    pointed.replace("face $-1 $4 $6", "face $-1 $5 $6");
    pointed.replace("cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward", c.surface);
    pointed.replace("$20 $20 $14 $22", "$20 $20 $14 $-1");
    pointed.replace("point $-1 2 0 5", "point $-1 0 0 " + QByteArray::number(c.height));
    const OdModelerMesh mesh = onlyMesh(pointed);
    // The 4 pi are the lower lid, the one flat face left.
    EXPECT_NEAR(area(mesh) / (4 * kPi + c.area), 1, 0.03);
    // Even the cone 4000 high has to do with few points, although its tip is a thousand times
    // farther away.
    EXPECT_LT(mesh.points.size(), 400u);
  }
}

TEST(ModelerBody, ClosedSurfaces) {
  EXPECT_NEAR(area(onlyMesh(kBall)), 16 * kPi, 2);
  QByteArray ring = kBall;
  ring.replace("sphere-surface $-1 0 0 0 2 1 0 0 0 0 1", "torus-surface $-1 0 0 0 0 0 1 4 1 1 0 0");
  EXPECT_NEAR(area(onlyMesh(ring)), 16 * kPi * kPi, 8);
  // Those that would meet themselves end at their axis.
  for (const double major : {1.0, -1.0, 2.0, 2 + 1e-9}) {
    QByteArray pointed = ring;
    pointed.replace("0 0 1 4 1 1 0 0", "0 0 1 " + QByteArray::number(major, 'g', 17) + " 2 1 0 0");
    // The angle along the tube at which it meets the axis, where major + 2 cos(t) = 0. A major
    // radius of 1 gives 120 degrees, -1 gives 60. Just above 2 the tube no longer meets the axis,
    // and the limit of -1 keeps acos defined and gives the full half turn.
    const double end = std::acos(std::max(-1.0, -major / 2));
    EXPECT_NEAR(area(onlyMesh(pointed)) / (8 * kPi * (major * end + 2 * std::sin(end))), 1, 0.03);
  }
  // One of their tips may stand for a border.
  QByteArray lemon = QByteArray(ring).replace("0 0 1 4 1 1 0 0", "0 0 1 -3 5 1 0 0");
  // The records added below take the numbers 5 to 9. The edge has no curve and begins and ends at
  // the same vertex, (0, 0, 4), which is the upper tip, as 5 squared less 3 squared is 4 squared.
  lemon.replace("face $-1 $-1 $-1", "face $-1 $-1 $5");
  lemon += R"(loop $-1 $-1 $6 $3 #
coedge $-1 $6 $6 $-1 $7 forward $5 $-1 #
edge $-1 $8 $8 $6 $-1 forward #
vertex $-1 $7 $9 #
point $-1 0 0 4 #
)";
  EXPECT_NEAR(area(onlyMesh(lemon)) / (20 * kPi * (4 - 3 * std::acos(0.6))), 1, 0.03);

  QByteArray dome = kCylinder;
  // The upper lid and the upper border go. What is left is the half ball above z = 0, 8 pi, and
  // its lid, 4 pi.
  dome.replace("face $-1 $4 $6", "face $-1 $5 $6");
  dome.replace("loop $-1 $7 $13", "loop $-1 $-1 $13");
  dome.replace("cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward",
               "sphere-surface $-1 0 0 0 2 1 0 0 0 0 1 forward_v");
  EXPECT_NEAR(area(onlyMesh(dome)), 12 * kPi, 2);
}

TEST(ModelerBody, BordersOnBallsLieAnywhereAroundTheirPoles) {
  // A ball through both borders of the cylinder: the zone between them, and all above the lower
  // one.
  const double radius = std::hypot(2, 2.5);
  const QByteArray dome = QByteArray(kCylinder)
                              .replace("face $-1 $4 $6", "face $-1 $5 $6")
                              .replace("loop $-1 $7 $13", "loop $-1 $-1 $13");
  const struct {
    QByteArray body;
    double height;
    int disks;
  } cases[] = {{kCylinder, 5, 2}, {dome, 2.5 + radius, 1}};
  // Each text holds the direction in which angles start and then the pole. For 0.6 0 0.8 the pole
  // lies at x = 1.92 and z = 5.06, just beyond the upper border: outside of the zone, but inside
  // of the dome.
  for (const char* axes : {"1 0 0 0 0 1", "0 0 1 1 0 0", "0 0 1 0 -1 0", "0.8 0 -0.6 0.6 0 0.8",
                           "0 0.28 0.96 0 0.96 -0.28"})
    for (const auto& c : cases) {
      SCOPED_TRACE(axes);
      QByteArray round = c.body;
      round.replace("cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward",
                    "sphere-surface $-1 0 0 2.5 " + QByteArray::number(radius, 'g', 17) + ' ' +
                        axes + " forward_v");
      // A zone of a ball has the area 2 pi times radius times height, whatever the position of its
      // poles. Each lid is 4 pi, hence the 2 for a disk within the bracket.
      EXPECT_NEAR(area(onlyMesh(round)) / (2 * kPi * (radius * c.height + 2 * c.disks)), 1, 0.03);
    }
}

TEST(ModelerBody, RingsMayHaveNothingButHoles) {
  // The lids of the cylinder close holes in the lower and the upper side of a ring.
  QByteArray ring = kCylinder;
  ring.replace("cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward",
               "torus-surface $-1 30 0 10 0 0 1 30 10 1 0 0 forward_v");
  // The tube passes the z axis between z = 0 and 20, so the borders move to its lowest and highest
  // point. They are flat circles of radius 2 and miss the curved tube by up to about 0.2.
  ring.replace("0 0 5", "0 0 20").replace("2 0 5", "2 0 20");
  // Without the upper lid and its loop the ring has a single hole.
  const QByteArray single = QByteArray(ring)
                                .replace("face $-1 $4 $6", "face $-1 $5 $6")
                                .replace("loop $-1 $7 $13", "loop $-1 $-1 $13");
  for (const QByteArray& body : {ring, single})
    EXPECT_NEAR(area(onlyMesh(body)) / (4 * kPi * kPi * 30 * 10), 1, 0.02);
}

TEST(ModelerBody, RingsMayTouchThemselvesOrBeThin) {
  const auto ring = [](const char* surface) {
    return QByteArray(kCylinder).replace("cone-surface $-1 0 0 0 0 0 1 2 0 0 1 I I 0 1 forward",
                                         surface);
  };
  // Equal radii: a quarter of its section, from the widest circle to the highest.
  QByteArray quarter = ring("torus-surface $-1 0 0 0 0 0 1 1 1 1 0 0 forward_v");
  // The circle goes first, as the shorter "0 0 5" would change its text and it would no longer be
  // found. The upper border becomes a circle of radius 1 at z = 1.
  quarter.replace("0 0 5 0 0 1 2 0 0", "0 0 1 0 0 1 1 0 0")
      .replace("0 0 5", "0 0 1")
      .replace("2 0 5", "1 0 1");
  // The curved part is pi times (pi + 2); the lids of radius 2 and 1 add 5 pi.
  EXPECT_NEAR(area(onlyMesh(quarter)) / (kPi * (kPi + 2 + 5)), 1, 0.01);

  // A bend by 90 degrees with a hundred times the radius of its tube.
  QByteArray bend = ring("torus-surface $-1 200 0 0 0 1 0 200 2 1 0 0 forward_v");
  // The ring turns around the y direction through (200, 0, 0), so after a quarter turn the tube
  // arrives at (200, 0, 200) heading along x. The upper lid, its circle and its vertex move there.
  bend.replace("0 0 5 0 0 1 1 0 0", "200 0 200 1 0 0 0 1 0")
      .replace("0 0 5 0 0 1 2 0 0", "200 0 200 1 0 0 0 2 0")
      .replace("2 0 5", "200 2 200");
  EXPECT_NEAR(area(onlyMesh(bend)) / (kPi * kPi * 400 + 8 * kPi), 1, 0.01);
}

TEST(ModelerBody, EdgesMayMissTheirFaceALittle) {
  // Over 5 the long side of the triangle rises by 0.08.
  QByteArray triangle = kTriangle;
  // The middle pole is 0.16 high, and a quadratic curve reaches half of that.
  triangle.replace("nubs 1 open 2 0 1 5 1 3 4 0 0 0 0",
                   "nubs 2 open 2 0 2 5 2 3 4 0 1.5 2 0.16 0 0 0");
  EXPECT_NEAR(area(onlyMesh(triangle)), 24, 0.1);
}

TEST(ModelerBody, AnEdgeMayBeAHelix) {
  // Half a turn around (1.5, 2), with 20 for a whole one, over which the radius may grow.
  const auto spring = [&](const char* end, double growth) {
    // The growth is for a whole turn, so half of it applies at the end of this one. The last
    // corner of the triangle moves along, to stay on the end of the helix.
    const double width = 1 + growth / 2;
    return QByteArray(kTriangle)
        .replace("point $-1 -1 $-1 3 4 0", "point $-1 -1 $-1 " +
                                               QByteArray::number(1.5 + 1.5 * width) + ' ' +
                                               QByteArray::number(2 + 2 * width) + " 10")
        .replace("reversed { exactcur full nubs 1 open 2 0 1 5 1 3 4 0 0 0 0 0.001",
                 QByteArray("forward { helix_int_cur 22601 F 0 F ") + end +
                     " 1.5 2 0 -1.5 -2 0 2 -1.5 0 0 0 20 " + QByteArray::number(growth) + " 0 0 1");
  };
  for (const double growth : {0.0, 0.8, -0.5}) {
    const auto edges = OdModelerBody(spring("3.1415926535897931", growth)).edges();
    ASSERT_EQ(edges.size(), 3u);
    const OdGeInterval range = edges[2]->interval();
    for (double part : {0.0, 0.1, 0.51, 0.77, 1.0}) {
      const OdGePoint3d p = edges[2]->evalPoint(range.lower + part * (range.upper - range.lower));
      EXPECT_NEAR(p.z, 20 * part, 0.01);
      // All lengths are doubled by the transform: the half turn rises 20 instead of 10, a whole
      // one would take 40, and the axis stands at (2 * 1.5 + 10, 2 * 2) = (13, 4).
      const double width = 1 + growth * p.z / 40;
      const double x = width * std::cos(p.z / 20 * kPi), y = width * std::sin(p.z / 20 * kPi);
      EXPECT_TRUE(p.isEqualTo({13 - 3 * x + 4 * y, 4 - 4 * x - 3 * y, p.z}, 5e-4))
          << growth << ' ' << part;
    }
  }
  // An absurd number of turns is refused with an error when the edges are read, not in the
  // constructor.
  EXPECT_THROW(OdModelerBody(spring("1e10", 0)).edges(), OdError);
}

TEST(ModelerBody, TransformAndSplineEdge) {
  const OdModelerMesh mesh = onlyMesh(kTriangle);
  EXPECT_NEAR(area(mesh), 24, 1e-9);
  const std::vector<OdGeCurve3dPtr> edges = OdModelerBody(kTriangle).edges();
  ASSERT_EQ(edges.size(), 3u);
  EXPECT_EQ(edges[2]->type(), OdGe::kNurbCurve3d);
  // The scale applies before the move: (3, 4) becomes (6, 8) and then (16, 8).
  EXPECT_TRUE(edges[2]->startPoint().isEqualTo({10, 0, 0}, 1e-9));
  EXPECT_TRUE(edges[2]->endPoint().isEqualTo({16, 8, 0}, 1e-9));
}

TEST(ModelerBody, ATransformMayBeOneText) {
  const QByteArray numbers = "1 0 0 0 1 0 0 0 1 10 0 0 2 no_rotate no_reflect no_shear";
  // A text is written as @, its length and its characters, so the length has to be taken from the
  // very string that follows.
  const QByteArray text = '@' + QByteArray::number(numbers.size()) + ' ' + numbers;
  const std::vector<OdGeCurve3dPtr> edges =
      OdModelerBody(QByteArray(kTriangle).replace(numbers, text)).edges();
  EXPECT_TRUE(edges.at(2)->endPoint().isEqualTo({16, 8, 0}, 1e-9));
}

// A face between a curve, a line, a curve and a line, from corner to corner.
QByteArray patch(const QByteArray& surface, const QByteArray (&curves)[2],
                 const QByteArray (&corners)[4]) {
  // The records are numbered from 0 again: coedges from 6, edges from 10, vertices from 14, curves
  // from 18, points from 21. Both straight edges share curve 19, a line along x through the
  // origin, so where they run depends on their vertices.
  QByteArray body = R"(400 1 1 0
body $-1 $1 $-1 $-1 #
lump $-1 $-1 $2 $0 #
shell $-1 $-1 $-1 $3 $-1 $1 #
face $-1 $-1 $4 $2 $-1 $5 forward single #
loop $-1 $-1 $6 $3 #
spline-surface $-1 forward { )" +
                    surface + R"( } I I I I #
coedge $-1 $7 $9 $-1 $10 forward $4 $-1 #
coedge $-1 $8 $6 $-1 $11 forward $4 $-1 #
coedge $-1 $9 $7 $-1 $12 forward $4 $-1 #
coedge $-1 $6 $8 $-1 $13 forward $4 $-1 #
edge $-1 $14 $15 $6 $18 forward #
edge $-1 $15 $16 $7 $19 forward #
edge $-1 $16 $17 $8 $20 forward #
edge $-1 $17 $14 $9 $19 forward #
vertex $-1 $10 $21 #
vertex $-1 $11 $22 #
vertex $-1 $12 $23 #
vertex $-1 $13 $24 #
intcurve-curve $-1 )" +
                    curves[0] + R"( I I #
straight-curve $-1 0 0 0 1 0 0 I I #
intcurve-curve $-1 )" +
                    curves[1] + " I I #\n";
  for (const QByteArray& corner : corners) body += "point $-1 " + corner + " #\n";
  return body;
}

TEST(ModelerBody, SplineSurfacesHoweverTheyAreStored) {
  // A roof over (0, 0) to (4, 2), 1 high in the middle: quadratic along x, straight along y.
  const char* const surfaces[] = {
      "exactsur full nubs 2 1 open open none none 2 2 0 2 1 2 0 1 1 1 "
      "0 0 0 2 0 2 4 0 0 0 2 0 2 2 2 4 2 0 0",
      "exactsur full nubs 2 1 open open none none 2 2 0 2 1 2 0 1 1 1 "
      "0 0 0 0 2 0 2 0 2 2 2 2 4 0 0 4 2 0 0",
      "cylsur intcurve forward { exactcur full nubs 2 open 2 0 2 1 2 0 0 0 2 0 2 4 0 0 0 } "
      "F 0 F 1 0 1 0 0 0 0",
      "cylsur intcurve reversed { exactcur full nubs 2 open 2 0 2 1 2 4 0 0 2 0 2 0 0 0 0 } "
      "F 0 F 1 0 1 0 0 0 0",
      // Made from a curve and from another surface, which come first.
      "loft_spl_sur nubs 2 open 2 0 2 1 2 0 0 0 2 0 2 4 0 0 0 spline forward { exactsur full "
      "nubs 1 1 open open none none 2 2 0 1 1 1 0 1 1 1 0 0 0 4 0 0 0 2 0 4 2 0 } "
      "full nubs 2 1 open open none none 2 2 0 2 1 2 0 1 1 1 0 0 0 2 0 2 4 0 0 0 2 0 2 2 2 4 2 0"};
  // The first two texts differ only in the order of their poles, along x first or along y first,
  // so their headers do not tell which one it is.
  for (const char* surface : surfaces) {
    const OdModelerMesh mesh =
        onlyMesh(patch(surface,
                       {"forward { exactcur full nubs 2 open 2 0 2 1 2 0 0 0 2 0 2 4 0 0 0 }",
                        "forward { exactcur full nubs 2 open 2 0 2 1 2 4 2 0 2 2 2 0 2 0 0 }"},
                       {"0 0 0", "4 0 0", "4 2 0", "0 2 0"}));
    OdGeExtents3d box;
    for (const OdGePoint3d& p : mesh.points) box.addPoint(p);
    // The middle poles are 2 high, which lifts the curve to half of that.
    EXPECT_NEAR(box.max.z, 1, 0.05);
    // Twice the length of the parabola.
    EXPECT_NEAR(area(mesh), 2 * 4.5911, 0.1);
  }
}

TEST(ModelerBody, ALineMayTurnAlongAHelix) {
  // Seven turns of a winding stair, from 1 to 3 around its axis and 4 for a turn.
  const QByteArray turns = " F 0 F 43.982297150257104";
  const auto helix = [&](const char* radius) {
    const QByteArray r = radius;
    return turns + " 0 0 0 " + r + " 0 0 0 " + r + " 0 0 0 4 0 0 0 1 null_surface nullbs nullbs ";
  };
  // The surface starts on the helix of radius 1 and adds 0.5 per unit of its second parameter,
  // which ends at 4: 1 + 0.5 * 4 = 3. The inner edge is reversed, so that the border goes up
  // outside and comes down inside.
  const OdModelerMesh stair =
      onlyMesh(patch("helix_spl_line 22800 F 0 F 4" + turns + helix("1") + "0.5 0 0",
                     {"forward { helix_int_cur 22800" + helix("3") + '}',
                      "reversed { helix_int_cur 22800" + helix("1") + '}'},
                     {"3 0 0", "3 0 28", "1 0 28", "1 0 0"}));
  const double pitch = 4 / k2Pi;
  const auto below = [&](double r) {  // the area within a radius, over a radian
    return (r * std::hypot(r, pitch) + pitch * pitch * std::asinh(r / pitch)) / 2;
  };
  EXPECT_NEAR(area(stair) / (7 * k2Pi * (below(3) - below(1))), 1, 0.02);
  // At each height the angle around the axis is fixed, up to whole turns, which the remainder
  // takes away. A point cut across from one turn to another would show here.
  for (const OdGePoint3d& p : stair.points)
    EXPECT_NEAR(std::remainder(std::atan2(p.y, p.x) - p.z / pitch, k2Pi), 0, 0.001);
}

TEST(ModelerBody, DamageCostsTheFace) {
  QByteArray damaged = kCylinder;
  // There is no record 99, so the upper lid is lost while the rest still gives a mesh.
  damaged.replace("loop $-1 $-1 $15 $4", "loop $-1 $-1 $99 $4");
  int lost = 0;
  EXPECT_EQ(OdModelerBody(damaged).meshes(lost).size(), 1u);
  EXPECT_EQ(lost, 1);
  // A lid with a hole that has no width.
  QByteArray flat = kCylinder;
  flat.replace("face $-1 $4 $6", "face $-1 $5 $6").replace("loop $-1 $-1 $16", "loop $-1 $8 $16");
  // The upper circle becomes an ellipse of almost no width within the lower lid. The side uses the
  // same edge as a border, so both remaining faces are lost.
  flat.replace("0 0 5 0 0 1 2 0 0 1 I", "0 0 0 0 0 1 1 0 0 1e-300 I").replace("2 0 5", "1 0 0");
  OdModelerBody(flat).meshes(lost);
  EXPECT_EQ(lost, 2);
  // Without a usable header and complete records there is no body at all, and the constructor
  // throws instead of counting lost faces.
  for (const QByteArray& data :
       {QByteArray(), QByteArray("Nothing of the kind"), QByteArray("ACIS BinaryFile"),
        QByteArray("400 1 1 0 body $-1 $-1")})
    EXPECT_THROW(OdModelerBody{data}, OdError) << data.constData();
}

}  // namespace
