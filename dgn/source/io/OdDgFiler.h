// The one road of element data. A class states its fields once, in file order, and that statement
// reads and writes them, copies the element, records it for undo, and turns it from 2D to 3D and
// back:
//
//   void OdDgLine2d::fields(OdDgFiler& f) {
//     f.point2d(start_);
//     f.point2d(end_);
//   }
//
// Where the two directions differ, the statement asks `reading()`.
#pragma once

#include <cmath>
#include <cstring>
#include <type_traits>

#include "dgn/source/DgDefsInternal.h"
#include "kit/runtime/OdBytes.h"

class OdDgDatabase;

class OdDgFiler {
 public:
  enum Kind {
    kFile = 0,
    kCopy = 1,
    kUndo = 2,  // takes doubles as they are
    kWblockClone = 9,
    k2dTo3d = 10,  // 2D points and vectors get a z of 0
    k3dTo2d = 11   // 3D points and vectors lose their z
  };

  OdDgFiler(OdByteReader in, Kind kind = kFile, OdDgDatabase* database = nullptr)
      : in_(in), kind_(kind), database_(database) {}
  OdDgFiler(OdByteWriter& out, Kind kind = kFile, OdDgDatabase* database = nullptr)
      : out_(&out), kind_(kind), database_(database) {}

  bool reading() const { return !out_; }
  Kind filerKind() const { return kind_; }
  OdDgDatabase* database() const { return database_; }  // may be null
  // Whether the bytes are those of the 3D form, for an element of the given form. In a conversion
  // the element that writes has the one form, and the bytes and the element that reads the other.
  bool holds3d(bool is3dElement) const {
    return kind_ == k2dTo3d || (is3dElement && kind_ != k3dTo2d);
  }

  // Integers, enumerations and flags as the file holds them; the member may be wider or narrower.
  template <class T>
  void u8(T& v) {
    integer<uint8_t>(v);
  }
  template <class T>
  void u16(T& v) {
    integer<uint16_t>(v);
  }
  template <class T>
  void i16(T& v) {
    integer<int16_t>(v);
  }
  template <class T>
  void u32(T& v) {
    integer<uint32_t>(v);
  }
  template <class T>
  void i32(T& v) {
    integer<int32_t>(v);
  }
  template <class T>
  void u64(T& v) {
    integer<uint64_t>(v);
  }
  template <class T>
  void i64(T& v) {
    integer<int64_t>(v);
  }

  // Zeros, tiny, infinite and undefined values read as 0.
  void real(double& v) {
    if (out_) {
      out_->f64(v);
    } else {
      v = in_.f64();
      if (kind_ != kUndo && !std::isnormal(v)) v = 0;
    }
  }
  void f32(float& v) { out_ ? out_->f32(v) : void(v = in_.f32()); }
  void point2d(OdGePoint2d& p) { two(p.x, p.y); }
  void point3d(OdGePoint3d& p) { three(p.x, p.y, p.z); }
  void vector2d(OdGeVector2d& v) { two(v.x, v.y); }
  void vector3d(OdGeVector3d& v) { three(v.x, v.y, v.z); }
  // Four zeros read as no rotation.
  void quaternion(OdGeQuaternion& q) {
    for (double* v : {&q.w, &q.x, &q.y, &q.z}) real(*v);
    if (reading() && q == OdGeQuaternion{0, 0, 0, 0}) q.w = 1;
  }
  // The 3 x 3 part, by rows.
  void rotationMatrix3d(OdGeMatrix3d& m) {
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column) real(m.entry[row][column]);
  }
  // The upper three rows, each with its translation.
  void transformRows(OdGeMatrix3d& m) {
    for (int row = 0; row < 3; ++row)
      for (double& entry : m.entry[row]) real(entry);
  }
  void symbology(SymbologyRecord& s) {
    u32(s.lineStyle);
    u32(s.lineWeight);
    u32(s.color);
  }

  void bytes(void* data, uint64_t size) {
    if (out_)
      out_->put(data, size);
    else if (size)  // an empty field may have no place
      std::memcpy(data, in_.take(size), size);
  }
  // Bytes whose number stands elsewhere.
  void bytes(std::vector<uint8_t>& data, uint64_t size) {
    if (reading()) {
      const uint8_t* from = in_.take(size);
      data.assign(from, from + size);
    } else {
      out_->put(data.data(), data.size());
    }
  }
  // All that is left up to the end of the fields.
  void rest(std::vector<uint8_t>& data) { bytes(data, reading() ? left() : data.size()); }
  // A field of a fixed number of UTF-16 units, filled up with zeros.
  void text(OdString& s, int units);
  void terminatedText(OdString& s);  // UTF-16 units up to a zero
  // Always written as given, and not looked at when reading.
  template <class T>
  void constant(T v) {
    kept(v);
  }
  // Elements whose number stands elsewhere, each stated by `each`.
  template <class List, class Each>
  void list(List& items, uint64_t count, uint64_t bytesEach, Each each) {
    if (reading()) {
      in_.checkedCount(count, bytesEach);
      items.clear();
      items.resize(decltype(items.size())(count));
    }
    for (auto& item : items) each(item);
  }
  // Carried unchanged, meaning unknown.
  template <class T>
  void kept(T& v) {
    bytes(&v, sizeof v);
  }

  uint64_t tell() const { return out_ ? out_->tell() : in_.tell(); }
  uint64_t left() const { return in_.left(); }  // when reading
  OdByteReader& in() { return in_; }
  OdByteWriter& out() { return *out_; }

 private:
  template <class Stored, class T>
  void integer(T& v) {
    Stored s = out_ ? Stored(v) : Stored();
    bytes(&s, sizeof s);
    if (!out_) v = T(s);
  }
  void two(double& x, double& y) {
    real(x);
    real(y);
    if (kind_ == k2dTo3d) {
      double z = 0;
      real(z);
    }
  }
  void three(double& x, double& y, double& z) {
    real(x);
    real(y);
    if (kind_ != k3dTo2d)
      real(z);
    else if (reading())
      z = 0;
  }

  OdByteReader in_;
  OdByteWriter* out_ = nullptr;
  Kind kind_;
  OdDgDatabase* database_;
};
