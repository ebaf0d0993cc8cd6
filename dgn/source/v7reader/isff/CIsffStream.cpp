/*
 * Turns values into their stored form and back, with one method for both directions. A method
 * prepares the stored number when writing, passes it through raw, and decodes it when reading; the
 * argument of a write keeps its value. Composite fields such as points and matrices are built from
 * the simple ones, and is3d decides how many numbers they have, so it must be right before they
 * are reached.
 */
#include "dgn/source/v7reader/isff/CIsffStream.h"

// Its own inverse, so it serves both directions. On a little-endian machine 0x00012345 is stored
// as the bytes 01 00 45 23.
static uint32_t swapHalves(uint32_t v) { return v << 16 | v >> 16; }

// Cut off, but not for what arithmetic has lost: 89.9999999 was 90.
static int32_t toLong(double v) {
  const double nearest = std::round(v);
  // 2.9995 gives 3, 2.7 gives 2 and -2.7 gives -2.
  v = std::fabs(v - nearest) < 1e-3 ? nearest : std::trunc(v);
  // Written as a negated test so that NaN, which fails every comparison, is refused too.
  if (!(v >= INT32_MIN && v <= INT32_MAX)) throw OdError(eInvalidInput);
  return int32_t(v);
}

void CIsffStream::longInt(uint32_t& v) {
  uint32_t stored = swapHalves(v);
  raw(&stored, 4);
  v = swapHalves(stored);
}

void CIsffStream::flippedLong(uint32_t& v) {
  uint32_t stored = v ^ 0x80000000;
  longInt(stored);
  v = stored ^ 0x80000000;
}

void CIsffStream::scaledLong(double& v, double perUnit) {
  int32_t stored = reading_ ? 0 : toLong(v * perUnit);
  longInt(stored);
  if (reading_) v = stored / perUnit;
}

void CIsffStream::nativeScaledLong(double& v, double perUnit) {
  int32_t stored = reading_ ? 0 : toLong(v * perUnit);
  nativeLong(stored);
  if (reading_) v = stored / perUnit;
}

void CIsffStream::flippedScaledLong(double& v) {
  uint32_t stored = reading_ ? 0 : uint32_t(toLong(v));
  flippedLong(stored);
  if (reading_) v = int32_t(stored);
}

void CIsffStream::vaxDouble(double& v) {
  uint8_t stored[8];
  if (!reading_) encodeVaxDouble(v, stored);
  raw(stored, 8);
  if (reading_) v = decodeVaxDouble(stored);
}

void CIsffStream::point(OdGePoint3d& p) {
  scaledLong(p.x);
  scaledLong(p.y);
  if (is3d) scaledLong(p.z);
}

void CIsffStream::point3d(OdGePoint3d& p) {
  for (double* v : {&p.x, &p.y, &p.z}) scaledLong(*v);
}

void CIsffStream::nativePoint3d(OdGePoint3d& p) {
  for (double* v : {&p.x, &p.y, &p.z}) nativeScaledLong(*v);
}

void CIsffStream::vaxPoint(OdGePoint3d& p) {
  vaxDouble(p.x);
  vaxDouble(p.y);
  if (is3d) vaxDouble(p.z);
}

static OdGeMatrix3d decodeRotation(const std::array<int32_t, 4>& stored, bool is3d) {
  if (!is3d) return OdGeMatrix3d::rotation(stored[0] / kIsffAnglesPerRadian, OdGeVector3d::kZAxis);
  return quaternionToMatrix({stored[0] / kIsffWhole, stored[1] / kIsffWhole, stored[2] / kIsffWhole,
                             stored[3] / kIsffWhole});
}

static std::array<int32_t, 4> encodeRotation(const OdGeMatrix3d& m, bool is3d) {
  // For a quarter turn the entries are 1 and 0, which gives half of pi. The other three numbers
  // stay zero.
  if (!is3d) return {toLong(std::atan2(m(1, 0), m(1, 1)) * kIsffAnglesPerRadian)};
  const IsffQuaternion q = matrixToIsffQuaternion(m);
  return {toLong(q.w * kIsffWhole), toLong(q.x * kIsffWhole), toLong(q.y * kIsffWhole),
          toLong(q.z * kIsffWhole)};
}

void CIsffStream::rotationBy(IsffRotation& m, void (CIsffStream::*longField)(int32_t&)) {
  // Encoding again would round and change the bytes of a rotation nobody touched, so the stored
  // numbers are replaced only when they no longer give this matrix.
  if (!reading_ && !(decodeRotation(m.stored, is3d) == m)) m.stored = encodeRotation(m, is3d);
  for (size_t i = 0; i < (is3d ? 4 : 1); ++i) (this->*longField)(m.stored[i]);
  if (reading_) static_cast<OdGeMatrix3d&>(m) = decodeRotation(m.stored, is3d);
}

void CIsffStream::rotation(IsffRotation& m) { rotationBy(m, &CIsffStream::longInt); }
void CIsffStream::nativeRotation(IsffRotation& m) { rotationBy(m, &CIsffStream::nativeLong); }

void CIsffStream::nativeOrientation(IsffRotation& m) {
  // In 2D files this is a 2 x 2 matrix rather than an angle, and m.stored plays no part.
  is3d ? nativeRotation(m) : matrixBy(m, &CIsffStream::nativeScaledLong, kIsffWhole);
}

void CIsffStream::scaledMatrix(OdGeMatrix3d& m) {
  // An entry of 1 is stored as 214748 and read back slightly below 1.
  matrixBy(m, &CIsffStream::scaledLong, 214748.36475);
}

void CIsffStream::unitsMatrix(OdGeMatrix3d& m) {
  matrixBy(m, &CIsffStream::scaledLong, 1);
  std::array<uint8_t, 20> unused{};
  // Four longs take 16 bytes; these 20 make up the 36.
  if (!is3d) raw(unused);
}

void CIsffStream::matrixBy(OdGeMatrix3d& m, void (CIsffStream::*entry)(double&, double),
                           double perUnit) {
  const int n = is3d ? 3 : 2;
  for (int row = 0; row < n; ++row)
    for (int column = 0; column < n; ++column) (this->*entry)(m(row, column), perUnit);
}

void CIsffStream::vaxMatrix(OdGeMatrix3d& m, UnusedByMatrix* unused) {
  const int n = is3d ? 3 : 2;
  for (int row = 0; row < n; ++row)
    for (int column = 0; column < n; ++column) vaxDouble(m(row, column));
  UnusedByMatrix zeros{};
  if (!is3d) raw(unused ? *unused : zeros);
}

void CIsffStream::fixedString(OdString& text, int size) {
  QByteArray field =
      reading_ ? QByteArray(size, 0) : odEncode(text, codePage).leftJustified(size, 0, true);
  raw(field.data(), uint64_t(size));
  if (reading_)
    text = odDecode(field.constData(), qstrnlen(field.constData(), uint(size)), codePage);
}

void CIsffStream::zeroTerminatedString(OdString& text, int fieldSize) {
  QByteArray field;
  if (reading_) {
    char c = 0;
    for (raw(&c, 1); c; raw(&c, 1)) field += c;
    text = odDecode(field, codePage);
  } else {
    field = odEncode(text, codePage);
    // A zero inside the text would end it early for the reader and shift the fields behind it, so
    // the text is cut there. The extra byte written below is the terminator that QByteArray keeps
    // behind its data.
    field.truncate(int(qstrlen(field.constData())));
    raw(field.data(), uint64_t(field.size()) + 1);
  }
  uint8_t filler = 0;
  // "AB" in a field of 8 takes 3 bytes with its zero, and 5 fillers follow. A text longer than the
  // field is stored whole.
  for (int i = field.size() + 1; i < fieldSize; ++i) raw(&filler, 1), filler = 0;
}

void CIsffStream::radix50(OdString& name) {
  uint32_t pair = 0;
  if (!reading_ && !encodeRadix50(name, pair)) throw OdError(eInvalidInput);
  longInt(pair);
  if (reading_) name = decodeRadix50(pair);
}

void CIsffStream::bytes(OdBinaryData& data, uint64_t n) {
  // Here n matters for reading alone, and is checked against what is left of the body before
  // memory is taken.
  if (reading_) resize(data, n, 1);
  raw(data.asArrayPtr(), uint64_t(data.size()));
}
