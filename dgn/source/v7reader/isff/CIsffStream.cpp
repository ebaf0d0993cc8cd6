#include "dgn/source/v7reader/isff/CIsffStream.h"

static uint32_t swapHalves(uint32_t v) { return v << 16 | v >> 16; }

// Cut off, but not for what arithmetic has lost: 89.9999999 was 90.
static int32_t toLong(double v) {
  const double nearest = std::round(v);
  v = std::fabs(v - nearest) < 1e-3 ? nearest : std::trunc(v);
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

void CIsffStream::rotation(OdGeMatrix3d& m) { rotationBy(m, &CIsffStream::scaledLong); }
void CIsffStream::nativeRotation(OdGeMatrix3d& m) { rotationBy(m, &CIsffStream::nativeScaledLong); }

void CIsffStream::rotationBy(OdGeMatrix3d& m, Entry entry) {
  if (is3d) {
    IsffQuaternion q = reading_ ? IsffQuaternion() : matrixToIsffQuaternion(m);
    for (double* v : {&q.w, &q.x, &q.y, &q.z}) (this->*entry)(*v, kIsffWhole);
    if (reading_) m = quaternionToMatrix(q);
  } else {
    double angle = reading_ ? 0 : std::atan2(m(1, 0), m(1, 1));
    (this->*entry)(angle, kIsffAnglesPerRadian);
    if (reading_) m = OdGeMatrix3d::rotation(angle, OdGeVector3d::kZAxis);
  }
}

void CIsffStream::nativeOrientation(OdGeMatrix3d& m) {
  is3d ? nativeRotation(m) : matrixBy(m, &CIsffStream::nativeScaledLong, kIsffWhole);
}

void CIsffStream::scaledMatrix(OdGeMatrix3d& m) {
  matrixBy(m, &CIsffStream::scaledLong, 214748.36475);
}

void CIsffStream::matrixBy(OdGeMatrix3d& m, Entry entry, double perUnit) {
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
  QByteArray field = reading_ ? QByteArray(size, 0) : text.toLatin1().leftJustified(size, 0, true);
  raw(field.data(), uint64_t(size));
  if (reading_)
    text = OdString::fromLatin1(field.constData(), int(qstrnlen(field.constData(), uint(size))));
}

void CIsffStream::zeroTerminatedString(OdString& text, int fieldSize) {
  QByteArray field;
  if (reading_) {
    char c = 0;
    for (raw(&c, 1); c; raw(&c, 1)) field += c;
    text = OdString::fromLatin1(field);
  } else {
    field = text.toLatin1();
    field.truncate(int(qstrlen(field.constData())));
    raw(field.data(), uint64_t(field.size()) + 1);
  }
  uint8_t filler = 0;
  for (int i = field.size() + 1; i < fieldSize; ++i) raw(&filler, 1), filler = 0;
}

void CIsffStream::radix50(OdString& name) {
  uint32_t pair = 0;
  if (!reading_ && !encodeRadix50(name, pair)) throw OdError(eInvalidInput);
  longInt(pair);
  if (reading_) name = decodeRadix50(pair);
}

void CIsffStream::bytes(OdBinaryData& data, uint64_t n) {
  if (reading_) resize(data, n, 1);
  raw(data.asArrayPtr(), uint64_t(data.size()));
}
