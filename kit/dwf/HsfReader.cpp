/*
 * Builds the compound values of an opcode, such as strings, lengths, masks and points, from the
 * single numbers of OdByteReader.
 */
#include "kit/dwf/HsfReader.h"

#include <cmath>

QByteArray HsfReader::bytes(uint64_t n) {
  const uint8_t* p = take(n);
  return {reinterpret_cast<const char*>(p), int(n)};
}

QByteArray HsfReader::name() {
  const uint8_t n = u8();
  return bytes(n == UINT8_MAX ? u32() : n);
}

uint32_t HsfReader::longLength() {
  const uint16_t n = u16();
  return n == UINT16_MAX ? u32() : n;
}

uint32_t HsfReader::colorMask() {
  uint32_t mask = u8();
  // Another byte follows only while the top bit of the last one is set, up to four: 0x81 and 0x02
  // give 0x281 and end there.
  for (int shift = 8; shift < 32 && mask >> (shift - 1); shift += 8)
    mask |= uint32_t(u8()) << shift;
  return mask;
}

OdGePoint3d HsfReader::point() {
  const double x = f32(), y = f32(), z = f32();
  if (!std::isfinite(x) || !std::isfinite(y) || !std::isfinite(z))
    throw OdError("a point that is nowhere");
  return {x, y, z};
}

OdGePoint3dArray HsfReader::points(uint64_t n) {
  OdGePoint3dArray all;
  all.reserve(int(checkedCount(n, 3 * sizeof(float))));
  for (uint64_t i = 0; i < n; ++i) all.append(point());
  return all;
}
