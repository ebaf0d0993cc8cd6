/*
 * Does the vector, matrix and box arithmetic that is too long to stand inline. Matrices are
 * assembled from three axes as columns, so a rotation, scaling, mirroring or projection works out
 * where the axes go and is then moved to its center or plane point. Unit vectors come from one
 * length test, which either reports a missing length or leads to an error. The coordinate system
 * of a normal rests on one choice of X axis, which both directions of the conversion share.
 */
#include "kit/geometry/OdGeValues.h"

// Ready before any other static value is made.
constexpr OdGeVector3d OdGeVector3d::kIdentity{0, 0, 0};
constexpr OdGeVector3d OdGeVector3d::kXAxis{1, 0, 0};
constexpr OdGeVector3d OdGeVector3d::kYAxis{0, 1, 0};
constexpr OdGeVector3d OdGeVector3d::kZAxis{0, 0, 1};
constexpr OdGePoint3d OdGePoint3d::kOrigin{0, 0, 0};

OdGeVector3d OdGeVector3d::normal(double tol) const {
  OdGeVector3d v = *this;
  if (!v.normalizeSafe(tol)) throw OdError(eInvalidInput);
  return v;
}

bool OdGeVector3d::normalizeSafe(double tol) {
  const double l = length();
  // Written as a negated comparison so that a NaN length fails as well.
  if (!(l > tol)) return false;
  *this = *this / l;
  return true;
}

bool OdGeVector3d::isParallelTo(const OdGeVector3d& v, double tol) const {
  OdGeVector3d a = *this, b = v;
  // With both at unit length, tol bounds the sine of the angle, whatever the lengths were.
  // Opposite vectors count as parallel; one without length is parallel to nothing.
  if (!a.normalizeSafe() || !b.normalizeSafe()) return false;
  return a.cross(b).length() <= tol;
}

bool OdGeVector3d::isCodirectionalTo(const OdGeVector3d& v, double tol) const {
  return isParallelTo(v, tol) && dot(v) > 0;
}

bool OdGeVector3d::isPerpendicularTo(const OdGeVector3d& v, double tol) const {
  OdGeVector3d a = *this, b = v;
  // At unit length the dot product is the cosine, which is near 0 at a right angle. A vector
  // without length is perpendicular to nothing.
  if (!a.normalizeSafe() || !b.normalizeSafe()) return false;
  return std::fabs(a.dot(b)) <= tol;
}

double OdGeVector3d::angleTo(const OdGeVector3d& v) const {
  // Both arguments carry the product of the two lengths, which cancels, so nothing is normalized.
  // Near 0 and pi this keeps digits that an arc cosine would lose.
  return std::atan2(cross(v).length(), dot(v));
}

double OdGeVector3d::angleTo(const OdGeVector3d& v, const OdGeVector3d& axis) const {
  const double a = angleTo(v);
  // From X to -Y about Z the cross product is (0, 0, -1), so pi / 2 becomes 3 pi / 2. The margin
  // keeps rounding between nearly equal directions from turning an angle near 0 into one near 2
  // pi.
  return cross(v).dot(axis) < -1e-10 ? k2Pi - a : a;
}

OdGeVector3d OdGeVector3d::rotateBy(double angle, const OdGeVector3d& axis) const {
  // The formula below holds for a unit axis; an axis without length raises eInvalidInput here.
  const OdGeVector3d k = axis.normal();
  const double c = std::cos(angle), s = std::sin(angle);
  // The part along k stays and the part across it turns. X about Z by pi / 2 has c = 0 and s = 1,
  // which leaves k.cross(X) = Y.
  return *this * c + k.cross(*this) * s + k * (k.dot(*this) * (1 - c));
}

OdGeVector3d OdGeVector3d::perpVector() const {
  OdGeVector3d n = *this;
  if (!n.normalizeSafe()) return kXAxis;
  constexpr double kNearZ = 1.0 / 64;
  // Close to Z the cross product with Z would nearly vanish, so Y takes its place. A normal of Z
  // gives Y x Z = X; a normal of X gives Z x X = Y.
  const OdGeVector3d& up = std::fabs(n.x) < kNearZ && std::fabs(n.y) < kNearZ ? kYAxis : kZAxis;
  return up.cross(n).normal();
}

OdGeMatrix3d OdGeMatrix3d::operator*(const OdGeMatrix3d& r) const {
  OdGeMatrix3d m;
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) {
      // A new matrix is the identity, so the entry has to be cleared before the sum.
      m.entry[i][j] = 0;
      for (int k = 0; k < 4; ++k) m.entry[i][j] += entry[i][k] * r.entry[k][j];
    }
  return m;
}

bool OdGeMatrix3d::operator==(const OdGeMatrix3d& o) const { return isEqualTo(o, 0); }

OdGeMatrix3d OdGeMatrix3d::translation(const OdGeVector3d& v) {
  return coordSystem({v.x, v.y, v.z}, OdGeVector3d::kXAxis, OdGeVector3d::kYAxis,
                     OdGeVector3d::kZAxis);
}

OdGeMatrix3d OdGeMatrix3d::coordSystem(const OdGePoint3d& o, const OdGeVector3d& x,
                                       const OdGeVector3d& y, const OdGeVector3d& z) {
  OdGeMatrix3d m;
  // Each axis becomes a column and the origin the fourth one. The bottom row keeps the 0, 0, 0, 1
  // of a new matrix.
  const double rows[3][4] = {{x.x, y.x, z.x, o.x}, {x.y, y.y, z.y, o.y}, {x.z, y.z, z.z, o.z}};
  for (int i = 0; i < 3; ++i) std::copy(rows[i], rows[i] + 4, m.entry[i]);
  return m;
}

static OdGeMatrix3d about(const OdGePoint3d& center, const OdGeMatrix3d& m) {
  // Read from the right: the center goes to the origin, m acts there, and the center goes back.
  return OdGeMatrix3d::translation(center.asVector()) * m *
         OdGeMatrix3d::translation(-center.asVector());
}

OdGeMatrix3d OdGeMatrix3d::rotation(double angle, const OdGeVector3d& axis,
                                    const OdGePoint3d& center) {
  return about(center, coordSystem({}, OdGeVector3d::kXAxis.rotateBy(angle, axis),
                                   OdGeVector3d::kYAxis.rotateBy(angle, axis),
                                   OdGeVector3d::kZAxis.rotateBy(angle, axis)));
}

OdGeMatrix3d OdGeMatrix3d::scaling(const OdGeScale3d& s, const OdGePoint3d& center) {
  return about(center, coordSystem({}, {s.sx, 0, 0}, {0, s.sy, 0}, {0, 0, s.sz}));
}

// Each axis less a share of its component along the normal: 2 mirrors, 1 projects.
static OdGeMatrix3d withoutNormal(const OdGePoint3d& onPlane, const OdGeVector3d& normal,
                                  double share) {
  const OdGeVector3d n = normal.normal();
  // With normal Z, a share of 2 turns Z into -Z and a share of 1 turns it into zero, while X and Y
  // stay. The share of 1 therefore leaves a matrix without an inverse.
  auto turned = [&](const OdGeVector3d& v) { return v - n * (share * n.dot(v)); };
  return about(onPlane, OdGeMatrix3d::coordSystem({}, turned(OdGeVector3d::kXAxis),
                                                  turned(OdGeVector3d::kYAxis),
                                                  turned(OdGeVector3d::kZAxis)));
}

OdGeMatrix3d OdGeMatrix3d::mirroring(const OdGePoint3d& onPlane, const OdGeVector3d& normal) {
  return withoutNormal(onPlane, normal, 2);
}

OdGeMatrix3d OdGeMatrix3d::projection(const OdGePoint3d& onPlane, const OdGeVector3d& normal) {
  return withoutNormal(onPlane, normal, 1);
}

OdGeMatrix3d OdGeMatrix3d::planeToWorld(const OdGeVector3d& normal) {
  OdGeVector3d n = normal;
  // A normal without length falls back to the identity; further on it would leave a zero Z axis.
  if (!n.normalizeSafe() || n == OdGeVector3d::kZAxis) return {};
  const OdGeVector3d x = n.perpVector();
  return coordSystem({}, x, n.cross(x), n);
}

OdGeMatrix3d OdGeMatrix3d::worldToPlane(const OdGeVector3d& normal) {
  // The axes are perpendicular unit vectors and the origin is zero, so the transpose is the
  // inverse.
  return planeToWorld(normal).transpose();
}

// The triple product of the axes: negative when the matrix mirrors, zero when it flattens.
double OdGeMatrix3d::det() const { return axis(0).cross(axis(1)).dot(axis(2)); }

double OdGeMatrix3d::scale() const {
  return std::max({axis(0).length(), axis(1).length(), axis(2).length()});
}

OdGeMatrix3d OdGeMatrix3d::transpose() const {
  OdGeMatrix3d m;
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j) m.entry[i][j] = entry[j][i];
  return m;
}

OdGeMatrix3d OdGeMatrix3d::inverse() const {
  OdGeMatrix3d m;
  if (!inverse(m)) throw OdError(eDegenerateGeometry);
  return m;
}

bool OdGeMatrix3d::inverse(OdGeMatrix3d& into) const {
  // Gauss-Jordan with the largest pivot, so that perspective matrices are served as well.
  double a[4][8] = {};
  for (int i = 0; i < 4; ++i) {
    // The left half starts as this matrix and the right half as the identity. Once the left has
    // become the identity, the right holds the inverse.
    std::copy(entry[i], entry[i] + 4, a[i]);
    a[i][4 + i] = 1;
  }
  for (int c = 0; c < 4; ++c) {
    int pivot = c;
    for (int r = c + 1; r < 4; ++r)
      if (std::fabs(a[r][c]) > std::fabs(a[pivot][c])) pivot = r;
    // No row offers a usable pivot, or the pivot is NaN.
    if (!(std::fabs(a[pivot][c]) > 1e-100)) return false;
    std::swap(a[c], a[pivot]);
    // Copied, because the loop divides a[c][c] itself on its way along the row. The factor f below
    // is a copy for the same reason.
    const double p = a[c][c];
    for (double& v : a[c]) v /= p;
    for (int r = 0; r < 4; ++r) {
      const double f = a[r][c];
      if (r == c || f == 0) continue;
      for (int k = 0; k < 8; ++k) a[r][k] -= f * a[c][k];
    }
  }
  // Written at the very end, so a failure leaves the target alone and the target may be this
  // matrix itself.
  for (int i = 0; i < 4; ++i) std::copy(a[i] + 4, a[i] + 8, into.entry[i]);
  return true;
}

bool OdGeMatrix3d::isEqualTo(const OdGeMatrix3d& o, double tol) const {
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 4; ++j)
      if (!(std::fabs(entry[i][j] - o.entry[i][j]) <= tol)) return false;
  return true;
}

bool OdGeMatrix3d::isUniScaledOrtho(double tol) const {
  const OdGeVector3d x = axis(0), y = axis(1), z = axis(2);
  const double l = x.length();
  // Lengths are compared as ratios to the first, so the test does not depend on the scale. A
  // mirrored system passes too; translation and bottom row are not looked at.
  return l > tol && std::fabs(y.length() / l - 1) <= tol && std::fabs(z.length() / l - 1) <= tol &&
         x.isPerpendicularTo(y, tol) && y.isPerpendicularTo(z, tol) && x.isPerpendicularTo(z, tol);
}

OdGePoint3d operator*(const OdGeMatrix3d& m, const OdGePoint3d& p) {
  const auto& e = m.entry;
  const OdGePoint3d r{e[0][0] * p.x + e[0][1] * p.y + e[0][2] * p.z + e[0][3],
                      e[1][0] * p.x + e[1][1] * p.y + e[1][2] * p.z + e[1][3],
                      e[2][0] * p.x + e[2][1] * p.y + e[2][2] * p.z + e[2][3]};
  const double w = e[3][0] * p.x + e[3][1] * p.y + e[3][2] * p.z + e[3][3];
  // Without perspective w is 1 and the division is spared. At w = 0 there is no finite point, and
  // the undivided coordinates are returned.
  return w == 1 || w == 0 ? r : OdGePoint3d{r.x / w, r.y / w, r.z / w};
}

OdGeVector3d operator*(const OdGeMatrix3d& m, const OdGeVector3d& v) {
  return m.axis(0) * v.x + m.axis(1) * v.y + m.axis(2) * v.z;
}

OdGeMatrix2d OdGeMatrix2d::operator*(const OdGeMatrix2d& r) const {
  OdGeMatrix2d m;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      m.entry[i][j] =
          entry[i][0] * r.entry[0][j] + entry[i][1] * r.entry[1][j] + entry[i][2] * r.entry[2][j];
  return m;
}

OdGeMatrix2d OdGeMatrix2d::translation(const OdGeVector2d& v) {
  return {{{1, 0, v.x}, {0, 1, v.y}, {0, 0, 1}}};
}

OdGeMatrix2d OdGeMatrix2d::rotation(double angle, const OdGePoint2d& center) {
  const double c = std::cos(angle), s = std::sin(angle);
  return translation(center.asVector()) * OdGeMatrix2d{{{c, -s, 0}, {s, c, 0}, {0, 0, 1}}} *
         translation(-center.asVector());
}

OdGeMatrix2d OdGeMatrix2d::scaling(double f, const OdGePoint2d& center) {
  // The translation holds the center still: with f = 2 and center.x = 3 it is -3, and 3 goes to 2
  // * 3 - 3 = 3.
  return {{{f, 0, center.x * (1 - f)}, {0, f, center.y * (1 - f)}, {0, 0, 1}}};
}

double OdGeMatrix2d::det() const {
  const auto& e = entry;
  return e[0][0] * (e[1][1] * e[2][2] - e[1][2] * e[2][1]) -
         e[0][1] * (e[1][0] * e[2][2] - e[1][2] * e[2][0]) +
         e[0][2] * (e[1][0] * e[2][1] - e[1][1] * e[2][0]);
}

OdGeMatrix2d OdGeMatrix2d::inverse() const {
  const double d = det();
  if (!(std::fabs(d) > 1e-100)) throw OdError(eInvalidInput);
  const auto& e = entry;
  OdGeMatrix2d m;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) {
      // Counting the rows and columns in a circle gives each cofactor its sign without a separate
      // factor. Rows follow j and columns follow i, which does the transposing.
      const int r1 = (j + 1) % 3, r2 = (j + 2) % 3, c1 = (i + 1) % 3, c2 = (i + 2) % 3;
      m.entry[i][j] = (e[r1][c1] * e[r2][c2] - e[r1][c2] * e[r2][c1]) / d;
    }
  return m;
}

OdGePoint2d operator*(const OdGeMatrix2d& m, const OdGePoint2d& p) {
  return {m.entry[0][0] * p.x + m.entry[0][1] * p.y + m.entry[0][2],
          m.entry[1][0] * p.x + m.entry[1][1] * p.y + m.entry[1][2]};
}

OdGeVector2d operator*(const OdGeMatrix2d& m, const OdGeVector2d& v) {
  return {m.entry[0][0] * v.x + m.entry[0][1] * v.y, m.entry[1][0] * v.x + m.entry[1][1] * v.y};
}

void OdGeExtents3d::transformBy(const OdGeMatrix3d& m) {
  // The corners of an empty box lie at 1e20 and -1e20; turning them would make a huge valid box
  // out of nothing.
  if (!isValidExtents()) return;
  OdGeExtents3d turned;
  // The three bits of i choose the corner: 5 is max.x, min.y, max.z. Turning a box can enlarge it:
  // a unit square turned by 45 degrees about Z needs about 1.414 each way.
  for (int i = 0; i < 8; ++i)
    turned.addPoint(
        m * OdGePoint3d(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z));
  *this = turned;
}
