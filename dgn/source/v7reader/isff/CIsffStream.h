// The fields of an element on their way in or out.
//
// Each record states its layout once, in file order, as a run of these calls; the stream that the
// layout runs through decides whether a call fills its argument or stores it. Numbers that don't
// fit their field are refused with eInvalidInput; reading past the end of the element raises
// eEndOfFile.
#pragma once

#include <array>
#include <limits>

#include "dgn/source/v7reader/isff/IsffCodes.h"
#include "dgn/source/v7reader/isff/IsffTypes.h"
#include "kit/runtime/OdBytes.h"

// A rotation that remembers the numbers it was read from: as long as it isn't changed, they are
// written again.
struct IsffRotation : OdGeMatrix3d {
  IsffRotation() = default;
  IsffRotation(const OdGeMatrix3d& m) : OdGeMatrix3d(m) {}
  std::array<int32_t, 4> stored{};
};

class CIsffStream {
 public:
  virtual ~CIsffStream() = default;
  bool isReading() const { return reading_; }

  bool is3d = false;                      // set by the design header: points have a z
  OdCodePageId codePage = kCodePage1252;  // of texts; the file doesn't say

  virtual void raw(void* data, uint64_t n) = 0;
  // Reading: what is left of the element's body, the attribute data behind it not included. Else 0.
  virtual uint64_t bytesLeft() const { return 0; }

  // Whole numbers. A "long" has its high half first, a native one its low byte, and a flipped one
  // is a long with its sign bit turned over.
  void byte(uint8_t& v) { raw(&v, 1); }
  void word(uint16_t& v) { raw(&v, 2); }
  void word(int16_t& v) { raw(&v, 2); }
  void longInt(uint32_t& v);
  void longInt(int32_t& v) { longInt(reinterpret_cast<uint32_t&>(v)); }
  void nativeLong(uint32_t& v) { raw(&v, 4); }
  void nativeLong(int32_t& v) { raw(&v, 4); }
  void flippedLong(uint32_t& v);

  // Doubles stored as whole numbers of value x perUnit, what is left over cut off.
  void scaledLong(double& v, double perUnit = 1);
  void nativeScaledLong(double& v, double perUnit = 1);
  void flippedScaledLong(double& v);
  void vaxDouble(double& v);

  void point(OdGePoint3d& p);  // two longs, in 3D files three
  void point3d(OdGePoint3d& p);
  void nativePoint3d(OdGePoint3d& p);
  void vaxPoint(OdGePoint3d& p);  // two doubles, in 3D files three
  uint64_t pointSize() const { return is3d ? 12 : 8; }

  // Matrices: in 2D files only the upper left 2 x 2 is stored, or the angle that it turns by.
  void rotation(IsffRotation& m);
  void nativeRotation(IsffRotation& m);
  void nativeOrientation(IsffRotation& m);
  void scaledMatrix(OdGeMatrix3d& m);
  void unitsMatrix(OdGeMatrix3d& m);  // of whole units; 36 bytes in any file
  // 72 bytes in any file; 2D ones don't use the last 40 of them, which can be kept apart.
  using UnusedByMatrix = std::array<uint8_t, 40>;
  void vaxMatrix(OdGeMatrix3d& m, UnusedByMatrix* unused = nullptr);

  // Text in the code page. A fixed string is cut to its field or filled with zeros.
  void fixedString(OdString& text, int size);
  // With its terminating zero; filled to fieldSize bytes when it is shorter.
  void zeroTerminatedString(OdString& text, int fieldSize = 0);
  void radix50(OdString& name);

  // Bytes and words as they are. Everything that has no meaning to us goes through here, so that it
  // comes back as it was.
  void bytes(OdBinaryData& data, uint64_t n);  // writes all that there are
  void rest(OdBinaryData& data) { bytes(data, bytesLeft()); }
  template <class T, size_t N>
  void raw(std::array<T, N>& items) {
    raw(items.data(), sizeof items);
  }

  // The number of items in a list, stored as a Count. Reading gives the list that size, after a
  // look at whether so many items of at least itemSize bytes can be there; a negative number is
  // none.
  template <class Count, class List>
  void count(List& list, uint64_t itemSize) {
    if (!reading_ && uint64_t(list.size()) > uint64_t(std::numeric_limits<Count>::max()))
      throw OdError(eInvalidInput);
    Count n = Count(list.size());
    raw(&n, sizeof n);
    if (reading_) resize(list, n < 0 ? 0 : n, itemSize);
  }
  template <class List>
  void resize(List& list, uint64_t n, uint64_t itemSize) {
    if (n * itemSize > bytesLeft()) throw OdError(eEndOfFile);
    list.resize(int(n));
  }

  // Places by which the reader finds its way and which the writer fills in when it has got there:
  // where the attribute data begins; how many words follow this one up to the end of the last
  // component (a word or a long); and how many components there are.
  virtual void attributeIndex() = 0;
  virtual void descriptionLength(int bytes = 2) = 0;
  virtual void componentCount() = 0;

 protected:
  explicit CIsffStream(bool reading) : reading_(reading) {}

 private:
  void rotationBy(IsffRotation& m, void (CIsffStream::*longField)(int32_t&));
  void matrixBy(OdGeMatrix3d& m, void (CIsffStream::*entry)(double&, double), double perUnit);
  const bool reading_;
};
