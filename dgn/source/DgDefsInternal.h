// Values and small functions that all families of DGN elements share.
#pragma once

#include <cstdint>

#include "kit/geometry/OdGeValues.h"

// Marks in place of a colour index, a line weight or a line style's entry id.
constexpr uint32_t kDgByLevel = 0xFFFFFFFF, kDgByCell = 0xFFFFFFFE;
constexpr uint32_t kDgLineStyleByLevel = 0x7FFFFFFF, kDgLineStyleByCell = 0x7FFFFFFE;
// Neither one of the eight styles of every design nor a mark. Other programs number these from -1
// downward, we from 8 upward.
constexpr bool odDgIsCustomLineStyle(uint32_t entryId) {
  return entryId > 7 && entryId != kDgLineStyleByLevel && entryId != kDgLineStyleByCell;
}
constexpr uint32_t kDgDefaultLevel = 64;

// A rotation as design files store it: the inverse of the usual convention. Only the functions
// below turn it into something else.
struct OdGeQuaternion {
  double w = 1, x = 0, y = 0, z = 0;
  bool operator==(const OdGeQuaternion& q) const {
    return w == q.w && x == q.x && y == q.y && z == q.z;
  }
};
OdGeMatrix3d quaternionToMatrix3d(const OdGeQuaternion& q);
OdGeQuaternion matrixToQuaternion(const OdGeMatrix3d& m);  // of a rotation without scale
OdGeVector3d rotateVectorByQuaternion(const OdGeQuaternion& q, const OdGeVector3d& v);
// The rotation whose X axis points along x and whose XY plane holds y, for axes that a
// transformation has left skewed, mirrored or without length.
OdGeMatrix3d rotationFromAxes(OdGeVector3d x, OdGeVector3d y);

// numerator of these units make denominator metres.
struct OdDgModelUnitDescription {
  int32_t base = 1;
  int32_t system = 2;  // 1 English, 2 metric
  double numerator = 1, denominator = 1;
  OdString label = "m";
};
// As models store them.
namespace OdDgUnitCode {
enum Code {
  kKilometers = 10,
  kMeters = 20,
  kCentimeters = 30,
  kMillimeters = 40,
  kMicrometers = 50,
  kMiles = 110,
  kYards = 120,
  kFeet = 130,
  kInches = 140,
  kMils = 150,
  kMicroinches = 160,
};
}
OdDgModelUnitDescription initUnitDefinition(int code);  // metres for any other
// The units that line style resources number from 1 to 16; other numbers change nothing.
void getStandardUnitDefinition(int id, OdDgModelUnitDescription& unit);

// Text bytes with or without the marks of UTF-16.
OdString decodeDgnTextBytes(const uint8_t* bytes, size_t size);
// What decodeDgnTextBytes reads: 8-bit where the text survives it, else (or when asked for) marked
// UTF-16.
std::vector<uint8_t> encodeDgnTextBytes(const OdString& text, bool wide = false);

// The number that a text begins with, or 0; `length` is told how far it reaches.
double leadingNumber(const OdString& text, int* length = nullptr);

// Into (-2 pi, 2 pi), keeping the sign; 0 for values that can't be angles.
double normalizeAngle(double angle);
// Coordinates beyond 1e100 mark missing points and read as 0.
double clampHugeCoordinate(double v);

// The nearest of the entries 1 to 255 of a table of 0x00BBGGRR values, the lowest on ties.
int nearestColorIndex(const uint32_t table[256], int red, int green, int blue);

// Unit normal of points that lie in a plane; the Z axis for points that span none. For points on a
// line, a normal to that line. Without keepOrientation it never looks down.
OdGeVector3d computePointsNormal(const OdGePoint3dArray& points, bool keepOrientation);

// Milliseconds since 1970, in whole seconds.
double currentTimeStampMs();

// One edge, line or text: how it is drawn.
struct SymbologyRecord {
  uint32_t lineStyle = 0, lineWeight = 0, color = 0;
};
