// The bytes of one opcode of a W3D stream, and what its reader has to tell besides its data.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdBytes.h"

// What earlier opcodes say about the later ones.
struct HsfStreamState {
  int version = 0;          // 1105 for "V11.05"
  OdGePoint3d bounding[2];  // of the whole model: its least and its greatest corner
  // Attributes are those of the last piece of geometry, until a termination opcode.
  bool inAttributesOfGeometry = false;
};

class HsfReader : public OdByteReader {
 public:
  HsfReader(const uint8_t* data, size_t size, HsfStreamState& state)
      : OdByteReader(data, size), stream(state) {}

  QByteArray bytes(uint64_t n);
  QByteArray name();      // after a length of one byte, or 255 and one of four
  uint32_t longLength();  // two bytes, or 65535 and four
  // Kinds of geometry that take a colour: up to four bytes, each announced by the top bit before.
  uint32_t colorMask();
  OdGePoint3d point();  // raises for one that is not finite
  OdGePoint3dArray points(uint64_t n);

  HsfStreamState& stream;
  // Opcodes don't state their lengths. One that goes on in a way that is not known here is read as
  // far as it is known, and the toolkit looks for the next one.
  enum End { kHere, kHereOrLater, kAfterAZero } end = kHere;
  const char* leftOut =
      nullptr;  // the kind of geometry that this opcode holds in vain, as a plural
};
