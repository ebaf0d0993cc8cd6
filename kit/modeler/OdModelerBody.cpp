/*
 * Finds the body in the records of modeler data and turns its edges into curves. The constructor
 * keeps the body's lumps, from which the mesher starts, and the matrix to world coordinates. For
 * each edge, edge() reads the two vertices and curve() builds a line, an arc or a spline between
 * them, still in the body's own coordinates; edges() applies the matrix last. Splines are read
 * whole and then cut to the piece between the vertices.
 */
#include "kit/modeler/OdModelerBody.h"

#include <QList>
#include <unordered_set>

#include "kit/geometry/OdGeNurbCurve3d.h"
#include "kit/runtime/OdLimits.h"

namespace {

constexpr double kSamePoint = 1e-6;

// A closed curve with clamped ends, twice around.
OdGeNurbCurve3d twice(const OdGeNurbCurve3d& ring) {
  OdGeKnotVector knots = ring.knots();
  OdGePoint3dArray points = ring.controlPoints();
  OdGeDoubleArray weights = ring.weights();
  const double period = ring.interval().upper - ring.interval().lower;
  // The seam keeps as many knots as the degree, so both turns share its control point. A cubic
  // ring with knots 0 0 0 0 1 1 1 1 and 4 points becomes 0 0 0 0 1 1 1 2 2 2 2 with 7 points.
  knots.removeLast();
  for (int i = ring.degree() + 1; i < ring.knots().size(); ++i)
    knots.append(ring.knots()[i] + period);
  for (int i = 1; i < ring.controlPoints().size(); ++i) {
    points.append(ring.controlPoints()[i]);
    // Scaled so that the second turn begins with the weight that the first one ends with.
    if (ring.isRational())
      weights.append(ring.weights()[i] * ring.weights().last() / ring.weights().first());
  }
  return {ring.degree(), knots, points, weights};
}

// The piece of a curve from one of its points to another; on a closed curve it may pass the seam.
OdGeCurve3dPtr between(OdGeNurbCurve3d curve, const OdGePoint3d& from, const OdGePoint3d& to) {
  const OdGeInterval whole = curve.interval();
  double start = curve.paramOf(from), end = curve.paramOf(to);
  if (curve.startPoint().isEqualTo(curve.endPoint(), kSamePoint)) {
    const double period = whole.upper - whole.lower, slack = period * 1e-7;
    // The seam has two parameters. A piece that starts there takes the lower one, a piece that
    // ends there the upper one.
    if (start > whole.upper - slack) start = whole.lower;
    if (end < whole.lower + slack) end = whole.upper;
    // The same point twice means the whole ring, which the next line makes of it. From 0.8 to 0.3
    // on a ring of 0 to 1 becomes 0.8 to 1.3, and that needs the second turn.
    if (from.isEqualTo(to, kSamePoint)) end = start;
    if (end <= start) end += period;
    if (end > whole.upper + slack) curve = twice(curve);
  }
  // Where the points don't follow each other along an open curve, it stays whole.
  if (start < end) curve.setInterval({start, std::min(end, curve.interval().upper)});
  return std::make_shared<OdGeNurbCurve3d>(std::move(curve));
}

}  // namespace

// Only the first body in the data counts; the loop ends after it.
OdModelerBody::OdModelerBody(const QByteArray& data) : file_(data) {
  for (size_t i = 0; i < file_.records().size(); ++i) {
    if (file_.records()[i].name != "body") continue;
    OdSatReader body = file_.open(int64_t(i), "body");
    const int64_t lump = body.pointer();
    body.pointer();  // wires
    const int64_t transform = body.pointer();
    lumps_ = chain(lump, "lump");
    if (transform >= 0) {
      OdSatReader t = file_.open(transform, "transform");
      std::vector<OdSatToken> numbers;
      if (t.is<std::string>()) {  // binary data may hold it as a text
        for (const QByteArray& word : QByteArray::fromStdString(t.word()).simplified().split(' '))
          numbers.emplace_back(word.toDouble());
        // The reader now points into the vector, which must stay unchanged until the last number
        // is read.
        t = {numbers.data(), numbers.data() + numbers.size()};
      }
      const OdGeVector3d x = t.vector(), y = t.vector(), z = t.vector();
      const OdGePoint3d origin = t.point();
      const double scale = t.number();
      // The scale applies to the axes only; the origin is already in world units.
      toWorld_ = OdGeMatrix3d::coordSystem(origin, x * scale, y * scale, z * scale);
    }
    break;
  }
}

std::vector<int64_t> OdModelerBody::chain(int64_t first, const char* name) const {
  std::vector<int64_t> records;
  std::unordered_set<int64_t> seen;
  // A negative reference ends the chain, and so does a record that was there before: rings end
  // after one round, and damaged data can't loop forever.
  for (int64_t r = first; r >= 0 && seen.insert(r).second; r = file_.open(r, name).pointer())
    records.push_back(r);
  return records;
}

OdGePoint3d OdModelerBody::vertex(int64_t record) const {
  OdSatReader v = file_.open(record, "vertex");
  int64_t point = -1;
  // The last reference in the record is the point, whatever stands before it.
  while (!v.atEnd()) {
    if (v.is<OdSatPointer>())
      point = v.pointer();
    else
      v.skip();
  }
  return file_.open(point, "point").point();
}

OdModelerBody::Edge OdModelerBody::edge(int64_t record) const {
  OdSatReader e = file_.open(record, "edge");
  // Braces guarantee that the start is read before the end.
  Edge edge{e.nextPointer(), e.nextPointer(), nullptr};
  e.nextPointer();  // a user of the edge
  const int64_t shape = e.nextPointer();
  const bool reversed = e.isFlag() && e.flag();
  if (shape >= 0) edge.curve = curve(shape, reversed, vertex(edge.start), vertex(edge.end));
  return edge;
}

// Takes a copy of the reader, so the caller's own stays before the brace.
OdSatReader OdModelerBody::openNested(OdSatReader in) const {
  if (!in.is<OdSatBrace>()) throw OdError(eDwgObjectImproperlyRead);
  in.skip();
  OdSatReader name = in;
  return name.word() == "ref" ? file_.nested(name.integer()) : in;
}

OdGeKnotVector OdModelerBody::readKnots(OdSatReader& in, int count) {
  OdGeKnotVector knots;
  for (int i = 0; i < count; ++i) {
    const double value = in.number();
    // For a cubic, the pairs 0 3, 0.5 1, 1 3 give 0 four times, 0.5 once and 1 four times. The
    // limit on repeats keeps damaged data from filling the memory.
    int times = in.integer() + (i == 0 || i == count - 1);
    if (times < 1 || times > 64) throw OdError(eDwgObjectImproperlyRead);
    while (times-- > 0) knots.append(value);
  }
  return knots;
}

OdGeInterval OdModelerBody::readRange(OdSatReader& in) {
  if (in.is<double>()) in.skip();  // a release stands before the first one
  double ends[2];
  for (double& end : ends) {
    // Each end is a flag, with a number after it only if the flag is set.
    if (!in.flag()) throw OdError(eNotImplementedYet);
    end = in.number();
  }
  return {ends[0], ends[1]};
}

// Cubic pieces of 30° stray by millionths of its radius.
OdGeNurbCurve3d OdModelerBody::helix(OdSatReader s, double width) {
  const OdGeInterval range = readRange(s);
  const OdGePoint3d center = s.point();
  const OdGeVector3d x = s.vector() * width, y = s.vector() * width, turn = s.vector();
  const double growth = s.number();  // of its radius, over a turn
  const double turns = (range.upper - range.lower) / k2Pi;
  // Written so that NaN fails too. The upper limit also bounds the number of pieces.
  if (!(turns > 0 && turns < OdLimits::kHelixTurns)) throw OdError(eDwgObjectImproperlyRead);
  const int pieces = int(std::ceil(turns * 12));
  // The usual length of a Bézier handle for an arc of this angle on a circle of radius 1: about
  // 0.1755 for 30°.
  const double step = (range.upper - range.lower) / pieces, handle = std::tan(step / 4) * 4 / 3;
  OdGeKnotVector knots;
  OdGePoint3dArray points;
  // The control point at an end of a piece, or beside it.
  const auto add = [&](double t, int side) {
    const double ahead = side * handle, radius = 1 + growth * t / k2Pi;
    // The handle follows the tangent: outwards by the growth of the radius, and along the circle
    // by the radius itself.
    const double out = radius + growth * ahead / k2Pi, on = radius * ahead;
    points.append(center + x * (out * std::cos(t) - on * std::sin(t)) +
                  y * (out * std::sin(t) + on * std::cos(t)) + turn * ((t + ahead) / k2Pi));
  };
  for (int i = 0; i <= pieces; ++i) {
    const double t = range.lower + i * step;
    const bool isEnd = i == 0 || i == pieces;
    // Double knots inside leave out the joints, which lie midway between their two handles. One
    // turn has 12 pieces, 26 control points and 30 knots.
    for (int k = 0; k < (isEnd ? 4 : 2); ++k) knots.append(t);
    if (i > 0) add(t, -1);
    if (isEnd) add(t, 0);
    if (i < pieces) add(t, 1);
  }
  return {3, knots, points};
}

OdGeNurbCurve3d OdModelerBody::spline(const OdSatReader& nested) const {
  OdSatReader s = openNested(nested);
  // Looks at the name through a copy, as the search below must still begin before it.
  if (OdSatReader(s).word() == "helix_int_cur") {
    s.skip();
    return helix(s);
  }
  const std::string form = s.find({"nubs", "nurbs"});
  if (form.empty()) throw OdError(eNotImplementedYet);
  const int degree = s.integer();
  s.skip();  // open, closed or periodic
  const OdGeKnotVector knots = readKnots(s, s.integer());
  OdGePoint3dArray points;
  OdGeDoubleArray weights;
  // The number of points isn't stored but follows from the knots: 8 knots of a cubic make 4
  // points.
  for (int i = 0; i < knots.size() - degree - 1; ++i) {
    points.append(s.point());
    if (form == "nurbs") weights.append(s.number());
  }
  return {degree, knots, points, weights};
}

OdGeCurve3dPtr OdModelerBody::curve(int64_t record, bool reversed, const OdGePoint3d& from,
                                    const OdGePoint3d& to) const {
  const std::string& kind = file_.name(record);
  if (kind == "straight-curve") return std::make_shared<OdGeLineSeg3d>(from, to);
  if (kind == "ellipse-curve") {
    OdSatReader c = file_.open(record, kind.c_str());
    const OdGePoint3d center = c.point();
    // Turning the normal over makes the angles run the other way, so the arc still leads from the
    // first vertex to the second.
    const OdGeVector3d normal = c.vector().normal() * (reversed ? -1 : 1);
    const OdGeVector3d major = c.vector();
    const double radius = major.length(), minor = radius * c.number();
    const OdGeVector3d x = major.normal(), y = normal.cross(x);
    const auto angle = [&](const OdGePoint3d& p) {
      // Dividing by the radii gives the parameter of the ellipse, not the angle seen from its
      // center. With radii 4 and 2, the point 2.83, 1.41 is at 45°, though it is seen at 27°.
      return std::atan2((p - center).dot(y) / minor, (p - center).dot(x) / radius);
    };
    // An edge that ends where it begins is a full turn.
    const double start = angle(from),
                 end = from.isEqualTo(to, kSamePoint) ? start + k2Pi : angle(to);
    if (std::fabs(minor - radius) < 1e-9 * radius)
      return std::make_shared<OdGeCircArc3d>(center, normal, x, radius, start, end);
    return std::make_shared<OdGeEllipArc3d>(center, x, y, radius, minor, start, end);
  }
  if (kind != "intcurve-curve") throw OdError(eNotImplementedYet);

  OdSatReader c = file_.open(record, kind.c_str());
  // The curve has a direction of its own; two reversals cancel out.
  if (c.isFlag() && c.flag()) reversed = !reversed;
  OdGeNurbCurve3d nurb = spline(c);
  // Must come before the cut, which looks for the piece in the direction of the curve.
  if (reversed) nurb.reverseParam();
  return between(nurb, from, to);
}

// An edge of an unknown kind raises an error that ends the whole call; meshes() instead counts the
// faces it loses.
std::vector<OdGeCurve3dPtr> OdModelerBody::edges() const {
  std::vector<OdGeCurve3dPtr> curves;
  for (size_t i = 0; i < file_.records().size(); ++i) {
    if (!file_.isA(int64_t(i), "edge")) continue;
    const Edge e = edge(int64_t(i));
    if (!e.curve) continue;
    std::unique_ptr<OdGeCurve3d> moved = e.curve->clone();
    moved->transformBy(toWorld_);
    curves.push_back(std::move(moved));
  }
  return curves;
}
