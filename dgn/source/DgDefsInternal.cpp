/*
 * Converts the values of design files to and from the forms that the program computes with:
 * rotations, units, text, numbers, angles and colours. The functions keep no state between calls.
 * Several of them answer unusable input with a default, such as 0 or the Z axis, instead of
 * failing. Two pairs belong together and must change together: the quaternion functions, which
 * share one inverse convention, and the text functions, where the encoder checks its 8-bit result
 * by decoding it.
 */
#include "dgn/source/DgDefsInternal.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <ctime>

// The rows are the transpose of the textbook matrix. With w = z = 0.7071 the first row is 0, 1, 0
// where the usual convention has 0, -1, 0. The quaternion isn't normalized: one of length 2 gives
// a matrix that scales by 4.
OdGeMatrix3d quaternionToMatrix3d(const OdGeQuaternion& q) {
  const double w = q.w, x = q.x, y = q.y, z = q.z;
  OdGeMatrix3d m;
  const double rows[3][3] = {
      {w * w + x * x - y * y - z * z, 2 * (x * y + w * z), 2 * (x * z - w * y)},
      {2 * (x * y - w * z), w * w - x * x + y * y - z * z, 2 * (y * z + w * x)},
      {2 * (x * z + w * y), 2 * (y * z - w * x), w * w - x * x - y * y + z * z}};
  for (int r = 0; r < 3; ++r)
    for (int c = 0; c < 3; ++c) m.entry[r][c] = rows[r][c];
  return m;
}

OdGeQuaternion matrixToQuaternion(const OdGeMatrix3d& m) {
  const double trace = m(0, 0) + m(1, 1) + m(2, 2);
  // The trace is 4 * w * w - 1, so above 0 w exceeds 1/2 and is good to divide by. Otherwise the
  // largest diagonal entry picks the component to start from: a half turn about X has the diagonal
  // 1, -1, -1, so i = 0, s = 2 and the result is {0, 1, 0, 0}.
  if (trace > 0) {
    const double w = std::sqrt(trace + 1) / 2;
    return {w, (m(1, 2) - m(2, 1)) / (4 * w), (m(2, 0) - m(0, 2)) / (4 * w),
            (m(0, 1) - m(1, 0)) / (4 * w)};
  }
  int i = m(1, 1) > m(0, 0) ? 1 : 0;
  if (m(2, 2) > m(i, i)) i = 2;
  const int j = (i + 1) % 3, k = (j + 1) % 3;
  // With finite entries the root is of 1 or more, because the largest diagonal entry is at least a
  // third of the trace. Only NaN becomes 0 here, and the test below then avoids dividing by it.
  double s = std::sqrt(std::max(0.0, m(i, i) - m(j, j) - m(k, k) + 1));
  double q[3];
  q[i] = s / 2;
  if (s != 0) s = 0.5 / s;
  q[j] = s * (m(i, j) + m(j, i));
  q[k] = s * (m(i, k) + m(k, i));
  return {s * (m(j, k) - m(k, j)), q[0], q[1], q[2]};
}

OdGeVector3d rotateVectorByQuaternion(const OdGeQuaternion& q, const OdGeVector3d& v) {
  return quaternionToMatrix3d(q) * v;
}

OdGeMatrix3d rotationFromAxes(OdGeVector3d x, OdGeVector3d y) {
  // Without a usable x, y keeps its direction and x becomes some perpendicular to it; without
  // either, x is the X axis.
  if (!x.normalizeSafe()) x = y.normalizeSafe() ? y.cross(y.perpVector()) : OdGeVector3d::kXAxis;
  // Takes from y its part along x: (1, 1, 0) beside the X axis leaves (0, 1, 0). Nothing is left
  // of a parallel y, and the next line then chooses a perpendicular. Since z is the cross product,
  // the result is never mirrored.
  y -= x * x.dot(y);
  if (!y.normalizeSafe()) y = x == OdGeVector3d::kXAxis ? OdGeVector3d::kYAxis : x.perpVector();
  return OdGeMatrix3d::coordSystem({}, x, y, x.cross(y));
}

// Whole-number ratios keep the units exact: 10000 inches are 254 metres, so one is 0.0254.
OdDgModelUnitDescription initUnitDefinition(int code) {
  switch (code) {
    case OdDgUnitCode::kKilometers:
      return {1, 2, 1, 1000, "km"};
    case OdDgUnitCode::kMeters:
      return {1, 2, 1, 1, "m"};
    case OdDgUnitCode::kCentimeters:
      return {1, 2, 100, 1, "cm"};
    case OdDgUnitCode::kMillimeters:
      return {1, 2, 1000, 1, "mm"};
    case OdDgUnitCode::kMicrometers:
      return {1, 2, 1000000, 1, "um"};
    case OdDgUnitCode::kMiles:
      return {1, 1, 10000, 16093440, "mi"};
    case OdDgUnitCode::kYards:
      return {1, 1, 10000, 9144, "yd"};
    case OdDgUnitCode::kFeet:
      return {1, 1, 10000, 3048, "'"};
    case OdDgUnitCode::kInches:
      return {1, 1, 10000, 254, "\""};
    case OdDgUnitCode::kMils:
      return {1, 1, 10000000, 254, "mil"};
    case OdDgUnitCode::kMicroinches:
      return {1, 1, 10000000000.0, 254, "ui"};
    default:
      return {};
  }
}

void getStandardUnitDefinition(int id, OdDgModelUnitDescription& unit) {
  constexpr int kMetric = 2, kEnglish = 1;
  // The place in the table is the id less 1, so the order must stay. Entry 15 is 12000 / 39370 =
  // 0.3048006 metres, slightly more than the 0.3048 of entry 12.
  static const OdDgModelUnitDescription kUnits[] = {
      {1, kMetric, 1, 1e6, "Mm"},        {1, kMetric, 1, 1000, "km"},
      {1, kMetric, 1, 1, "m"},           {1, kMetric, 10, 1, "dm"},
      {1, kMetric, 100, 1, "cm"},        {1, kMetric, 1000, 1, "mm"},
      {1, kMetric, 1e6, 1, "um"},        {1, kMetric, 1e9, 1, "nm"},
      {1, kMetric, 1e12, 1, "pm"},       {1, kEnglish, 10000, 16093440, "mi"},
      {1, kEnglish, 10000, 9144, "yd"},  {1, kEnglish, 10000, 3048, "ft"},
      {1, kEnglish, 10000, 254, "in"},   {1, kEnglish, 1e7, 254, "mil"},
      {1, kEnglish, 39370, 12000, "sf"}, {1, kEnglish, 1e10, 254, "ui"}};
  if (id >= 1 && id <= int(std::size(kUnits))) unit = kUnits[id - 1];
}

OdString decodeDgnTextBytes(const uint8_t* bytes, size_t size) {
  auto narrow = [](const uint8_t* from, size_t n) -> OdString {
    if (!n) return {};
    const auto* text = reinterpret_cast<const char*>(from);
    return odDecode(text, qsizetype(strnlen(text, n)), kCodePage1252);
  };
  const bool marked = size > 2 && bytes[0] == 0xFF && (bytes[1] == 0xFD || bytes[1] == 0xFE);
  if (!marked) {  // piece by piece: here a backslash begins no escape
    const uint8_t* const end = std::find(bytes, bytes + size, 0);
    OdString text;
    // Each round decodes up to the next backslash; the loop's step then skips it and appends it
    // unchanged. A backslash at the end leaves an empty last piece.
    for (const uint8_t* from = bytes;; ++from, text += '\\') {
      const uint8_t* const to = std::find(from, end, '\\');
      text += narrow(from, size_t(to - from));
      if (to == end) return text;
      from = to;
    }
  }
  // After the mark, 01 00 announces 8-bit text: FF FD 01 00 41 reads as "A".
  if (size >= 5 && bytes[2] == 1 && bytes[3] == 0) return narrow(bytes + 4, size - 4);
  OdString text;
  // Low byte first: FF FD 41 00 42 00 reads as "AB". Zero units are left out, and so is an odd
  // last byte.
  for (size_t i = 2; i + 1 < size; i += 2)
    if (const auto unit = uint16_t(bytes[i] | bytes[i + 1] << 8)) text += QChar(unit);
  return text;
}

std::vector<uint8_t> encodeDgnTextBytes(const OdString& text, bool inUtf16) {
  const QByteArray narrow = odEncode(text, kCodePage1252);
  const auto* bytes = reinterpret_cast<const uint8_t*>(narrow.constData());
  // Decoding the result catches characters that the code page lacks and also text whose bytes look
  // like a mark: "ÿýA" would become FF FD 41 and so goes out as UTF-16.
  if (!inUtf16 && narrow.size() == text.size() &&
      decodeDgnTextBytes(bytes, size_t(narrow.size())) == text)
    return {bytes, bytes + narrow.size()};
  std::vector<uint8_t> wide{0xFF, 0xFD};
  for (QChar c : text) {
    wide.push_back(uint8_t(c.unicode()));
    wide.push_back(uint8_t(c.unicode() >> 8));
  }
  return wide;
}

double leadingNumber(const OdString& text, int* length) {
  // Latin-1 has one byte for each unit of the text, so the length counts in the text's own
  // positions. It includes leading blanks and a plus sign, which from_chars wouldn't accept: "
  // +2.5mm" gives 2.5 and length 5.
  const QByteArray bytes = text.toLatin1();
  const char* start = bytes.constData() + std::strspn(bytes.constData(), " \t\r\n");
  if (*start == '+') ++start;
  double value = 0;
  const char* const end = std::from_chars(start, bytes.constEnd(), value).ptr;
  if (length) *length = int(end - bytes.constData());
  // from_chars also reads "inf" and "nan", which become 0 here. Where there is no number, or one
  // out of range, value has kept its 0.
  return std::isfinite(value) ? value : 0;
}

double normalizeAngle(double angle) {
  // The comparison is false for NaN too, which therefore gives 0. 7 becomes 0.717 and -7 becomes
  // -0.717.
  return std::fabs(angle) <= 1e10 ? std::fmod(angle, k2Pi) : 0;
}

double clampHugeCoordinate(double v) { return std::fabs(v) <= 1e100 ? v : 0; }

int nearestColorIndex(const uint32_t table[256], int red, int green, int blue) {
  int best = 1, bestDistance = INT32_MAX;
  for (int i = 1; i < 256; ++i) {
    const int r = int(table[i] & 255) - red, g = int(table[i] >> 8 & 255) - green,
              b = int(table[i] >> 16 & 255) - blue;
    const int distance = r * r + g * g + b * b;
    if (distance < bestDistance) best = i, bestDistance = distance;
  }
  return best;
}

// Needs at least one point. The first point more than 1e-5 away from the start sets a direction,
// and the first one after it that leaves that line by over 0.01 radians, either way, settles the
// normal. Later points aren't looked at.
OdGeVector3d computePointsNormal(const OdGePoint3dArray& points, bool keepOrientation) {
  const OdGePoint3d first = points.at(0);
  OdGeVector3d along;
  bool found = false;
  for (const OdGePoint3d& p : points) {
    const OdGeVector3d b = p - first;
    if (b.length() <= 1e-5) continue;
    if (!found) {
      along = b;
      found = true;
      continue;
    }
    const double angle = along.angleTo(b);
    if (angle <= 0.01 || angle >= kPi - 0.01) continue;
    // This equals b cross along, so points that run counterclockwise seen from above give a normal
    // that looks down: (0,0), (1,0), (0,1) give -Z with keepOrientation and +Z without.
    OdGeVector3d normal = (-along).cross(b - along);
    if (!normal.normalizeSafe()) return OdGeVector3d::kZAxis;
    return keepOrientation || normal.z >= 0 ? normal : -normal;
  }
  if (!found) return OdGeVector3d::kZAxis;
  OdGeVector3d u = along.normal();
  OdGeVector3d reference = OdGeVector3d::kXAxis;
  if (!u.isParallelTo(OdGeVector3d::kZAxis)) {
    reference = OdGeVector3d::kZAxis;
    if (u.z < 0) u = -u;
  }
  // Turns the line's direction a right angle towards the reference: a line along X gives the Z
  // axis, a vertical one the X axis.
  return u.rotateBy(kPi / 2, u.cross(reference));
}

double currentTimeStampMs() { return double(std::time(nullptr)) * 1000; }
