/*
 * Reads or writes a point of a dimension or similar element in twelve bytes, with the same code
 * for both directions. A plain point fills them with three coordinates. An association has the
 * element's id in the first four, seven bytes whose meaning depends on the type, and the type in
 * the last, so each case must use up exactly seven.
 */
#include "dgn/source/v7reader/records/AssocPointData.h"

#include "dgn/source/v7reader/isff/CIsffInStream.h"

void AssocPointData::layout(CIsffStream& s, bool mayBeAssociation, const OdGeVector3d& fraction) {
  // The type stands last but decides how the rest is read, so it is looked at ahead. Old values
  // are cleared first, as each type fills only its own fields.
  if (s.isReading()) {
    *this = {};
    // Above these it is the high byte of a plain point's z, such as a negative one.
    const int type = static_cast<CIsffInStream&>(s).peekByte(11);
    if (mayBeAssociation && type <= kIntersectionB) assocType = type;
  }
  if (!mayBeAssociation || !assocType) {
    // The bytes hold whole units only: 10.3 with a fraction of 0.3 is stored as 10, and reading
    // adds the 0.3 again. Rounding removes the noise of the subtraction.
    OdGePoint3d stored = point - fraction;
    for (double* v : {&stored.x, &stored.y, &stored.z}) *v = std::round(*v);
    s.nativePoint3d(stored);
    if (s.isReading()) point = stored + fraction;
    return;
  }

  s.nativeLong(assocId);
  std::array<uint8_t, 3> bytes{};
  switch (assocType) {
    case kLinear:
      s.word(linearVertex);
      s.word(linearNumerator);
      s.word(linearDivisor);
      s.byte(bytes[2]);
      break;
    case kIntersection:
      s.nativeLong(intersectId);
      s.byte(intersectSelectorB);
      s.byte(intersectVertex1);
      s.byte(intersectVertex2);
      if (s.isReading()) {
        intersectIdB = intersectId;
        intersectVertexB1 = intersectVertex1;
        intersectVertexB2 = intersectVertex2;
      }
      break;
    case kArc:
      // A key point takes precedence over the angle, which is then zero in the file and, after the
      // call, in memory.
      if (!s.isReading() && arcKeyPoint) arcAngle = 0;
      s.nativeScaledLong(arcAngle, kIsffAnglesPerRadian);
      s.byte(arcKeyPoint);
      if (arcKeyPoint) arcAngle = 0;
      s.byte(bytes[1]);
      s.byte(bytes[2]);
      break;
    case kProjection:
      s.nativeScaledLong(projectionFraction, kIsffWhole);
      // The word is packed into one byte, with any bit above the lowest seven turned into the
      // flag: 0x0103 becomes 0x83. When reading, raw replaces this value.
      bytes[0] = uint8_t((projectionWord & 0x7F) | (projectionWord > 0x7F ? 0x80 : 0));
      s.raw(bytes);
      projectionWord = bytes[0];
      break;
    case kBSplineCurve:
      s.nativeScaledLong(bsplineFraction, kIsffWhole);
      s.raw(bytes);
      break;
    case kSegment:
      s.nativeScaledLong(segmentFraction, kIsffWhole);
      // The vertex has seven bits; the eighth is dropped in both directions.
      bytes[0] = segmentVertex & 0x7F;
      s.raw(bytes);
      segmentVertex = bytes[0] & 0x7F;
      break;
    case kIntersectionB:
      s.nativeLong(intersectIdB);
      s.byte(intersectSelectorB);
      s.byte(intersectVertexB1);
      s.byte(intersectVertexB2);
      break;
    // Types without data of their own, such as kOrigin, still take up their seven bytes: zeros
    // when written, ignored when read.
    default: {
      uint32_t unused = 0;
      s.nativeLong(unused);
      s.raw(bytes);
    }
  }
  uint8_t type = uint8_t(assocType);
  s.byte(type);
}
