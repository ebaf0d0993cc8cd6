// Points, vectors, matrices, boxes: plain values. Angles are radians, tolerances absolute.
#pragma once

#include <algorithm>
#include <cmath>

#include "kit/runtime/OdArray.h"

constexpr double kGeTol = 1e-10;  // equal points, zero vectors
constexpr double kPi = 3.14159265358979323846;
constexpr double k2Pi = 2 * kPi;

// A direction with a length in the plane. The operators == and != compare exactly; isEqualTo
// allows a distance between the two tips. Division by zero is not caught.
struct OdGeVector2d {
  double x = 0, y = 0;
  constexpr OdGeVector2d() = default;
  constexpr OdGeVector2d(double ax, double ay) : x(ax), y(ay) {}

  OdGeVector2d operator+(const OdGeVector2d& v) const { return {x + v.x, y + v.y}; }
  OdGeVector2d operator-(const OdGeVector2d& v) const { return {x - v.x, y - v.y}; }
  OdGeVector2d operator-() const { return {-x, -y}; }
  OdGeVector2d operator*(double f) const { return {x * f, y * f}; }
  OdGeVector2d operator/(double f) const { return {x / f, y / f}; }
  bool operator==(const OdGeVector2d& v) const { return x == v.x && y == v.y; }
  bool operator!=(const OdGeVector2d& v) const { return !(*this == v); }
  double dot(const OdGeVector2d& v) const { return x * v.x + y * v.y; }
  // The Z component of the spatial cross product: positive when v lies counterclockwise of this
  // vector, as X to Y gives 1, and zero when they are parallel.
  double cross(const OdGeVector2d& v) const { return x * v.y - y * v.x; }
  double lengthSqrd() const { return dot(*this); }
  // Unlike a root of lengthSqrd, hypot does not overflow or vanish in the squares of very large or
  // small components.
  double length() const { return std::hypot(x, y); }
  double angle() const {  // 0 to 2 pi
    const double a = std::atan2(y, x);
    // atan2 gives -pi to pi, so (0, -1) comes as -pi / 2 and leaves as 3 pi / 2. A zero vector has
    // angle 0. A tiny negative angle can round up to 2 pi itself.
    return a < 0 ? a + k2Pi : a;
  }
  // A quarter turn counterclockwise at the same length: (1, 0) becomes (0, 1).
  OdGeVector2d perpVector() const { return {-y, x}; }
  bool isZeroLength(double tol = kGeTol) const { return length() <= tol; }
  bool isEqualTo(const OdGeVector2d& v, double tol = kGeTol) const {
    return (*this - v).length() <= tol;
  }
};

// A place, kept apart from a vector: two points subtract to a vector, a point plus a vector is a
// point, and two points do not add. Matrices translate points but not vectors.
struct OdGePoint2d {
  double x = 0, y = 0;
  constexpr OdGePoint2d() = default;
  constexpr OdGePoint2d(double ax, double ay) : x(ax), y(ay) {}

  OdGePoint2d operator+(const OdGeVector2d& v) const { return {x + v.x, y + v.y}; }
  OdGePoint2d operator-(const OdGeVector2d& v) const { return {x - v.x, y - v.y}; }
  OdGeVector2d operator-(const OdGePoint2d& p) const { return {x - p.x, y - p.y}; }
  bool operator==(const OdGePoint2d& p) const { return x == p.x && y == p.y; }
  bool operator!=(const OdGePoint2d& p) const { return !(*this == p); }
  OdGeVector2d asVector() const { return {x, y}; }
  double distanceTo(const OdGePoint2d& p) const { return (*this - p).length(); }
  bool isEqualTo(const OdGePoint2d& p, double tol = kGeTol) const { return distanceTo(p) <= tol; }
};

// A direction with a length in space. Nothing keeps it at unit length, so code that needs that has
// to call normal or normalizeSafe.
struct OdGeVector3d {
  double x = 0, y = 0, z = 0;
  // kIdentity is the zero vector, which changes nothing when added. The values stand in the source
  // file, so these cannot be used in constant expressions elsewhere.
  static const OdGeVector3d kIdentity, kXAxis, kYAxis, kZAxis;
  constexpr OdGeVector3d() = default;
  constexpr OdGeVector3d(double ax, double ay, double az) : x(ax), y(ay), z(az) {}

  OdGeVector3d operator+(const OdGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  OdGeVector3d operator-(const OdGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  OdGeVector3d operator-() const { return {-x, -y, -z}; }
  OdGeVector3d operator*(double f) const { return {x * f, y * f, z * f}; }
  OdGeVector3d operator/(double f) const { return {x / f, y / f, z / f}; }
  // The sum is complete before it is assigned, so v may be this very vector.
  OdGeVector3d& operator+=(const OdGeVector3d& v) { return *this = *this + v; }
  OdGeVector3d& operator-=(const OdGeVector3d& v) { return *this = *this - v; }
  OdGeVector3d& operator*=(double f) { return *this = *this * f; }
  bool operator==(const OdGeVector3d& v) const { return x == v.x && y == v.y && z == v.z; }
  bool operator!=(const OdGeVector3d& v) const { return !(*this == v); }
  double dot(const OdGeVector3d& v) const { return x * v.x + y * v.y + z * v.z; }
  // Right-handed, X x Y = Z, so swapping the operands turns the result over. Its length is the
  // product of both lengths and the sine between them.
  OdGeVector3d cross(const OdGeVector3d& v) const {
    return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
  }
  double lengthSqrd() const { return dot(*this); }
  double length() const { return std::sqrt(lengthSqrd()); }
  OdGeVector2d convert2d() const { return {x, y}; }

  // Raises eInvalidInput for a vector without length.
  OdGeVector3d normal(double tol = kGeTol) const;
  // Leaves a vector without length as it is, and says so.
  bool normalizeSafe(double tol = kGeTol);

  bool isZeroLength(double tol = kGeTol) const { return length() <= tol; }
  bool isEqualTo(const OdGeVector3d& v, double tol = kGeTol) const {
    return (*this - v).length() <= tol;
  }
  bool isParallelTo(const OdGeVector3d& v, double tol = kGeTol) const;
  bool isCodirectionalTo(const OdGeVector3d& v, double tol = kGeTol) const;
  bool isPerpendicularTo(const OdGeVector3d& v, double tol = kGeTol) const;

  double angleTo(const OdGeVector3d& v) const;  // 0 to pi
  // About an axis, 0 to 2 pi; turned over only when the triple product is below -1e-10.
  double angleTo(const OdGeVector3d& v, const OdGeVector3d& axis) const;
  // Counterclockwise when seen with the axis pointing at the viewer. The axis may have any length
  // above the tolerance; a shorter one raises eInvalidInput.
  OdGeVector3d rotateBy(double angle, const OdGeVector3d& axis) const;
  // The X axis that the arbitrary axis rule gives to a plane with this normal.
  OdGeVector3d perpVector() const;
};

// A place in space, with the same split between points and vectors as in the plane.
struct OdGePoint3d {
  double x = 0, y = 0, z = 0;
  static const OdGePoint3d kOrigin;
  constexpr OdGePoint3d() = default;
  constexpr OdGePoint3d(double ax, double ay, double az) : x(ax), y(ay), z(az) {}
  // Explicit, so that a point of the plane does not slip into space at height 0 unnoticed.
  explicit OdGePoint3d(const OdGePoint2d& p, double az = 0) : x(p.x), y(p.y), z(az) {}

  OdGePoint3d operator+(const OdGeVector3d& v) const { return {x + v.x, y + v.y, z + v.z}; }
  OdGePoint3d operator-(const OdGeVector3d& v) const { return {x - v.x, y - v.y, z - v.z}; }
  OdGeVector3d operator-(const OdGePoint3d& p) const { return {x - p.x, y - p.y, z - p.z}; }
  OdGePoint3d& operator+=(const OdGeVector3d& v) { return *this = *this + v; }
  OdGePoint3d& operator-=(const OdGeVector3d& v) { return *this = *this - v; }
  bool operator==(const OdGePoint3d& p) const { return x == p.x && y == p.y && z == p.z; }
  bool operator!=(const OdGePoint3d& p) const { return !(*this == p); }
  OdGeVector3d asVector() const { return {x, y, z}; }
  OdGePoint2d convert2d() const { return {x, y}; }
  double distanceTo(const OdGePoint3d& p) const { return (*this - p).length(); }
  bool isEqualTo(const OdGePoint3d& p, double tol = kGeTol) const { return distanceTo(p) <= tol; }
};

// A factor for each axis, 1 unless given. The single factor is explicit, so a plain number does
// not pass for a scale by accident.
struct OdGeScale3d {
  double sx = 1, sy = 1, sz = 1;
  OdGeScale3d() = default;
  OdGeScale3d(double x, double y, double z) : sx(x), sy(y), sz(z) {}
  explicit OdGeScale3d(double s) : sx(s), sy(s), sz(s) {}
  bool operator==(const OdGeScale3d& o) const { return sx == o.sx && sy == o.sy && sz == o.sz; }
};

// Acts on column vectors; entry[row][column].
struct OdGeMatrix3d {
  // A new matrix is the identity; functions that fill in the upper three rows rely on the last one
  // being in place.
  double entry[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  // The indices are not checked: both must be 0 to 3.
  double& operator()(int row, int column) { return entry[row][column]; }
  double operator()(int row, int column) const { return entry[row][column]; }
  OdGeMatrix3d operator*(const OdGeMatrix3d& right) const;  // the right one acts first
  bool operator==(const OdGeMatrix3d& o) const;

  static OdGeMatrix3d translation(const OdGeVector3d& v);
  static OdGeMatrix3d rotation(double angle, const OdGeVector3d& axis,
                               const OdGePoint3d& center = {});
  static OdGeMatrix3d scaling(const OdGeScale3d& s, const OdGePoint3d& center = {});
  // The normal may have any length above the tolerance, else eInvalidInput is raised. Mirroring
  // twice gives the identity, up to rounding.
  static OdGeMatrix3d mirroring(const OdGePoint3d& onPlane, const OdGeVector3d& normal);
  // Along the plane's normal onto the plane.
  static OdGeMatrix3d projection(const OdGePoint3d& onPlane, const OdGeVector3d& normal);
  // The axes are taken as they come, neither normalized nor made perpendicular, which is how
  // scaling and projection can use it too.
  static OdGeMatrix3d coordSystem(const OdGePoint3d& origin, const OdGeVector3d& x,
                                  const OdGeVector3d& y, const OdGeVector3d& z);
  // Between the world and the coordinate system that the arbitrary axis rule gives to a normal.
  static OdGeMatrix3d planeToWorld(const OdGeVector3d& normal);
  static OdGeMatrix3d worldToPlane(const OdGeVector3d& normal);

  OdGePoint3d origin() const { return {entry[0][3], entry[1][3], entry[2][3]}; }
  // Columns 0 to 2 are the X, Y and Z axes; column 3 would give the translation.
  OdGeVector3d axis(int column) const {
    return {entry[0][column], entry[1][column], entry[2][column]};
  }
  double det() const;    // of the upper left 3 x 3
  double scale() const;  // the longest of the three axes
  OdGeMatrix3d transpose() const;
  OdGeMatrix3d inverse() const;            // raises eDegenerateGeometry
  bool inverse(OdGeMatrix3d& into) const;  // false: into stays as it was
  // The determinant shrinks with the cube of the scale: a harmless uniform scaling by 0.001 has
  // 1e-9. A tolerance as large as kGeTol would soon reject good matrices, hence the tiny default.
  bool isSingular(double tol = 1e-100) const { return std::fabs(det()) <= tol; }
  bool isEqualTo(const OdGeMatrix3d& o, double tol = kGeTol) const;
  bool isIdentity(double tol = kGeTol) const { return isEqualTo({}, tol); }
  // Axes perpendicular and of equal length.
  bool isUniScaledOrtho(double tol = kGeTol) const;
};

OdGePoint3d operator*(const OdGeMatrix3d& m, const OdGePoint3d& p);    // with projective division
OdGeVector3d operator*(const OdGeMatrix3d& m, const OdGeVector3d& v);  // without translation

// A point between the world and the coordinate system of a normal; the Z axis changes nothing.
inline OdGePoint3d odPlaneToWorld(const OdGeVector3d& normal, const OdGePoint3d& p) {
  // The matrix is built anew for each call, so for many points it pays to keep planeToWorld. With
  // normal X the plane's axes are Y, Z and X, and (1, 2, 3) goes to (3, 1, 2).
  return normal == OdGeVector3d::kZAxis ? p : OdGeMatrix3d::planeToWorld(normal) * p;
}
// Undoes odPlaneToWorld for the same normal: with normal X, (3, 1, 2) comes back as (1, 2, 3).
inline OdGePoint3d odWorldToPlane(const OdGeVector3d& normal, const OdGePoint3d& p) {
  return normal == OdGeVector3d::kZAxis ? p : OdGeMatrix3d::worldToPlane(normal) * p;
}

// The plane's counterpart: column vectors again, with the translation in the third column and the
// identity as the start.
struct OdGeMatrix2d {
  double entry[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  OdGeMatrix2d operator*(const OdGeMatrix2d& right) const;
  static OdGeMatrix2d translation(const OdGeVector2d& v);
  static OdGeMatrix2d rotation(double angle, const OdGePoint2d& center = {});
  static OdGeMatrix2d scaling(double factor, const OdGePoint2d& center = {});
  // Of all 3 x 3 entries, unlike the spatial det, which leaves out translation and bottom row.
  double det() const;
  OdGeMatrix2d inverse() const;  // raises eInvalidInput
};
// The bottom row is not read, so there is no projective division here.
OdGePoint2d operator*(const OdGeMatrix2d& m, const OdGePoint2d& p);
OdGeVector2d operator*(const OdGeMatrix2d& m, const OdGeVector2d& v);

// Starts empty: minimum 1e20, maximum -1e20.
struct OdGeExtents3d {
  // Minimum above maximum marks the box as empty, and the first point added replaces both,
  // provided its coordinates lie within 1e20 of zero.
  OdGePoint3d min{1e20, 1e20, 1e20}, max{-1e20, -1e20, -1e20};
  OdGeExtents3d() = default;
  // The corners are not sorted: a lo above hi on some axis makes a box that counts as empty.
  OdGeExtents3d(const OdGePoint3d& lo, const OdGePoint3d& hi) : min(lo), max(hi) {}

  const OdGePoint3d& minPoint() const { return min; }
  const OdGePoint3d& maxPoint() const { return max; }
  // Equality is allowed, so a single point or a flat figure is a valid box.
  bool isValidExtents() const { return min.x <= max.x && min.y <= max.y && min.z <= max.z; }
  void addPoint(const OdGePoint3d& p) {
    // The old value stands first, so a NaN coordinate, which compares false, leaves that side
    // unchanged.
    min = {std::min(min.x, p.x), std::min(min.y, p.y), std::min(min.z, p.z)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y), std::max(max.z, p.z)};
  }
  void addExt(const OdGeExtents3d& e) {
    // An empty box must be skipped: its corners, added as points, would stretch this one from
    // -1e20 to 1e20.
    if (!e.isValidExtents()) return;
    addPoint(e.min);
    addPoint(e.max);
  }
  // An empty box yields the origin, 1e20 - 2e20 / 2 = 0, so ask isValidExtents first where that
  // matters.
  OdGePoint3d center() const { return min + (max - min) / 2; }
  void transformBy(const OdGeMatrix3d& m);  // the box around the eight turned corners
};

// The same in the plane, with the same empty start and the same rules for adding points.
struct OdGeExtents2d {
  OdGePoint2d min{1e20, 1e20}, max{-1e20, -1e20};
  bool isValidExtents() const { return min.x <= max.x && min.y <= max.y; }
  void addPoint(const OdGePoint2d& p) {
    min = {std::min(min.x, p.x), std::min(min.y, p.y)};
    max = {std::max(max.x, p.x), std::max(max.y, p.y)};
  }
};

struct OdGeInterval {
  double lower = -1e100, upper = 1e100;  // unbounded unless set
  // Both ends have to be set; with one end open the answer is false, and length is then no usable
  // measure.
  bool isBounded() const { return lower > -1e100 && upper < 1e100; }
  double length() const { return upper - lower; }
  // The tolerance widens both ends: 0 to 1 still contains 1 + 5e-13.
  bool contains(double p, double tol = 1e-12) const { return p >= lower - tol && p <= upper + tol; }
};

// Appending keeps the order and duplicates; the tolerance only counts in comparisons.
class OdGeKnotVector : public OdArray<double> {
 public:
  OdGeKnotVector() = default;
  // Explicit, so that a lone number is not taken for an empty vector with that tolerance.
  explicit OdGeKnotVector(double tol) : tolerance_(tol) {}
  // Lets a plain array be passed where knots are expected. The array carries no tolerance, so it
  // gets the default unless one is named.
  OdGeKnotVector(const OdArray<double>& knots, double tol = 1e-9)
      : OdArray<double>(knots), tolerance_(tol) {}
  double tolerance() const { return tolerance_; }

 private:
  double tolerance_ = 1e-9;
};

using OdGePoint2dArray = OdArray<OdGePoint2d>;
using OdGePoint3dArray = OdArray<OdGePoint3d>;
using OdGeVector3dArray = OdArray<OdGeVector3d>;
using OdGeDoubleArray = OdArray<double>;

// Tells Qt's containers that these may be copied and moved as raw bytes. That holds while the
// members are plain numbers; a member that owns something would break it.
Q_DECLARE_TYPEINFO(OdGePoint2d, Q_PRIMITIVE_TYPE);
Q_DECLARE_TYPEINFO(OdGePoint3d, Q_PRIMITIVE_TYPE);
Q_DECLARE_TYPEINFO(OdGeVector2d, Q_PRIMITIVE_TYPE);
Q_DECLARE_TYPEINFO(OdGeVector3d, Q_PRIMITIVE_TYPE);
