// The one description of an object's data. Every class of the drawing database states its fields
// once, in `fields(OdDbFields& f)`; reading and writing DXF and DWG, comparing and dumping are
// visitors that walk through that statement:
//
//   void OdDbCircle::fields(OdDbFields& f) {
//     f.subclass("AcDbCircle");
//     f.point(10, center_);
//     f.real(40, radius_);
//     f.thickness(thickness_);
//     f.normal(normal_);
//   }
//
// The order of the calls is the order of the data in a DWG file, and of the groups that a DXF file
// is written with; a DXF file is read by group code, whatever its order. Where the two formats or
// their releases differ, the statement branches on dxf(), dwg() and since(). A field whose last
// argument names its usual value is left out of a DXF file when it has it. A group that is absent
// leaves the member as the constructor made it.
#pragma once

#include <vector>

#include "kit/database/OdDb.h"
#include "kit/database/OdDbObjectId.h"
#include "kit/database/OdResBuf.h"
#include "kit/geometry/OdGeValues.h"
#include "kit/graphics/OdCmColor.h"

class OdDbEntity;

class OdDbFields {
 public:
  // How a DWG file packs an integer.
  enum Int { kBit, kBits2, kByte, kBitInt16, kBitInt32, kBitInt64 };
  // What a reference means; the number is its code in DWG files.
  enum Ref { kSoftOwner = 2, kHardOwner = 3, kSoftPointer = 4, kHardPointer = 5 };
  // Tables whose records DXF entities refer to by name.
  enum Table {
    kBlocks,
    kLayers,
    kTextStyles,
    kLinetypes,
    kViews,
    kUcs,
    kViewports,
    kRegApps,
    kDimStyles
  };
  static constexpr int kTableCount = 9;

  virtual ~OdDbFields() = default;

  bool reading() const { return reading_; }
  bool dxf() const { return dxf_; }
  bool dwg() const { return !dxf_; }
  OdDb::DwgVersion version() const { return version_; }
  bool since(OdDb::DwgVersion v) const { return version_ >= v; }
  OdDbDatabase* database() const { return database_; }
  // Whether a file that is being written has this object: some releases can't hold every class.
  // Lists leave the others out.
  virtual bool holds(OdDbObjectId id) const { return id.isValid() && !id.isErased(); }

  // The section of a DXF object that the following fields belong to. False while reading a file
  // that lacks it.
  virtual bool subclass(const char* marker) = 0;
  // From here on the fields say nothing of an entity's shape. Where a DWG file has them otherwise,
  // the entity keeps the usual ones.
  virtual void details() {}
  // Programs disagree on the layout of a few classes in DWG files. Answers which one of so many
  // holds here, from 0 on: the reader tries them until one fits the size of the data.
  virtual int variant(int count) { return 0; }

  // --- numbers. T is any integer, enumeration or bool.
  template <class T>
  void flag(int code, T& v) {
    integer(code, kBit, v, nullptr);
  }
  template <class T>
  void flag(int code, T& v, int64_t usual) {
    integer(code, kBit, v, &usual);
  }
  template <class T>
  void bits2(int code, T& v) {
    integer(code, kBits2, v, nullptr);
  }
  template <class T>
  void byte(int code, T& v) {
    integer(code, kByte, v, nullptr);
  }
  template <class T>
  void byte(int code, T& v, int64_t usual) {
    integer(code, kByte, v, &usual);
  }
  template <class T>
  void int16(int code, T& v) {
    integer(code, kBitInt16, v, nullptr);
  }
  template <class T>
  void int16(int code, T& v, int64_t usual) {
    integer(code, kBitInt16, v, &usual);
  }
  template <class T>
  void int32(int code, T& v) {
    integer(code, kBitInt32, v, nullptr);
  }
  template <class T>
  void int32(int code, T& v, int64_t usual) {
    integer(code, kBitInt32, v, &usual);
  }
  template <class T>
  void int64(int code, T& v) {
    integer(code, kBitInt64, v, nullptr);
  }
  // Always the same, and of no meaning when it is read.
  void constant(int code, int64_t v, Int kind = kBitInt16) { wholeNumber(code, kind, v, nullptr); }
  void unusedFlag(int code = 0) { constant(code, 0, kBit); }
  // Several switches in one number: f.switches(70, {{&closed_, 1}, {&plinegen_, 128}}).
  struct Switch {
    bool* value;
    int bit;
  };
  void switches(int code, std::initializer_list<Switch> all) {
    int64_t bits = 0;
    for (const Switch& s : all) bits |= *s.value ? s.bit : 0;
    wholeNumber(code, kBitInt16, bits, nullptr);
    for (const Switch& s : all) *s.value = bits & s.bit;
  }

  void real(int code, double& v) { number(code, kBitReal, v, nullptr); }
  void real(int code, double& v, double usual) { number(code, kBitReal, v, &usual); }
  void rawReal(int code, double& v) { number(code, kRawReal, v, nullptr); }
  // Radians here and in DWG files, degrees in DXF files.
  void angle(int code, double& v) { number(code, kAngle, v, nullptr); }
  void angle(int code, double& v, double usual) { number(code, kAngle, v, &usual); }
  void thickness(double& v, int code = 39) {
    const double usual = 0;
    number(code, kThickness, v, &usual);
  }
  // DWG files from 2000 on leave out the bytes that equal another value's.
  void realDefault(int code, double& v, double other) { number(code, kRealWithDefault, v, &other); }

  // --- points: the codes of y and z are code + 10 and code + 20.
  virtual void point(int code, OdGePoint3d& p) = 0;       // three bit doubles
  virtual void point2d(int code, OdGePoint2d& p) = 0;     // two bit doubles
  virtual void rawPoint2d(int code, OdGePoint2d& p) = 0;  // two raw doubles
  void vector(int code, OdGeVector3d& v) {
    OdGePoint3d p{v.x, v.y, v.z};
    point(code, p);
    v = p.asVector();
  }
  // An extrusion direction; left out of files when it is the Z axis.
  virtual void normal(OdGeVector3d& v, int code = 210) = 0;

  // --- text and bytes
  virtual void text(int code, OdString& s) = 0;
  void text(int code, OdString& s, const char* usual) {
    if (reading_ || !dxf_ || s != QLatin1String(usual)) text(code, s);
  }
  // DXF splits it: chunks of 250 characters under chunkCode, the last one under code.
  virtual void longText(int chunkCode, int code, OdString& s) = 0;
  // Length, then the bytes; in DXF the length under lengthCode (0: none) and lines of hexadecimal.
  virtual void bytes(int lengthCode, int code, OdBinaryData& data) = 0;

  // Bytes whose number is known, in DWG files alone.
  virtual void fixedBytes(int size, OdBinaryData& data) {}
  // An entity inside of this one, with the properties that all entities have. A DXF file's is only
  // read: its groups stay with those that no field took.
  virtual void embedded(OdDbEntity& entity) {}
  // A chain of free values (an extended record's): all that is left of the section or the object.
  virtual void values(OdResBufPtr& chain) = 0;

  // --- colours: an index under code with its companions (62: 420, 430), or one raw number.
  virtual void color(int code, OdCmColor& c) = 0;
  // The companions alone, in DXF only: where the index carries something else as well.
  virtual void trueColor(int code, OdCmColor& c) {}
  virtual void rawColor(int code, OdCmColor& c) = 0;
  // A dimension variable's: the index alone in DXF, a whole colour in DWG.
  virtual void indexColor(int code, OdCmColor& c) = 0;

  // --- references
  virtual void ref(int code, OdDbObjectId& id, Ref kind) = 0;
  // A handle that stands among the data of a DWG file, not with the references behind them.
  virtual void dataRef(OdDbObjectId& id) {}
  // To a table's record: by name in DXF, a hard pointer in DWG. DXF leaves out the usual name.
  virtual void record(int code, OdDbObjectId& id, Table table, const char* usual = nullptr) = 0;

  // --- lists. In DWG files a count and the items. In DXF the count under countCode (0: none) and
  // items that each begin with a group leadCode; within an item, fields are looked for only up to
  // the next one. An item may hold lists itself.
  template <class List, class Each>
  void list(int countCode, int leadCode, List& items, Each each) {
    int64_t n = int64_t(items.size());
    beginList(countCode, n);
    listItems(leadCode, n, items, each);
  }
  // The items alone, where their number stands elsewhere; kAnyCount takes what a DXF file holds.
  static constexpr int64_t kAnyCount = -1;
  template <class List, class Each>
  void listItems(int leadCode, int64_t n, List& items, Each each) {
    if (!reading_) {
      for (auto& item : items) each(item);
      return;
    }
    items.clear();
    if (n > 0) items.reserve(int(std::min<int64_t>(n, 1000)));  // more only for what is there
    enterList();
    for (int64_t i = 0; (n == kAnyCount || i < n) && nextItem(leadCode); ++i) {
      typename List::value_type item{};
      each(item);
      items.push_back(std::move(item));
    }
    leaveList();
  }
  // Lists of plain values, which are one field each.
  void refs(int countCode, int code, std::vector<OdDbObjectId>& ids, Ref kind) {
    auto each = [&](OdDbObjectId& id) { ref(code, id, kind); };
    if (reading_) return list(countCode, code, ids, each);
    std::vector<OdDbObjectId> there;
    for (OdDbObjectId id : ids)
      if (holds(id)) there.push_back(id);
    list(countCode, code, there, each);
  }
  void reals(int countCode, int code, OdGeDoubleArray& values) {
    list(countCode, code, values, [&](double& v) { real(code, v); });
  }

  // What DXF files put in braces: "LEADER{" under one code to "}" under another. False while
  // reading when there is none left. DWG files have no such marks.
  virtual bool open(int code, const char* name, int closeCode) { return true; }
  virtual void close(int closeCode) {}
  template <class List, class Each>
  void bracedList(int code, const char* name, int closeCode, List& items, Each each) {
    if (!dxf_) {
      list(0, 0, items, each);
    } else if (!reading_) {
      for (auto& item : items) {
        open(code, name, closeCode);
        each(item);
        close(closeCode);
      }
    } else {
      items.clear();
      while (open(code, name, closeCode)) {
        typename List::value_type item{};
        each(item);
        close(closeCode);
        items.push_back(std::move(item));
      }
    }
  }

 protected:
  enum Real { kBitReal, kRawReal, kAngle, kThickness, kRealWithDefault };

  OdDbFields(bool reading, bool dxf, OdDb::DwgVersion version, OdDbDatabase* database)
      : reading_(reading), dxf_(dxf), version_(version), database_(database) {}

  // usual: null when the field is always written. For kRealWithDefault it is the other value.
  virtual void number(int code, Real kind, double& v, const double* usual) = 0;
  virtual void wholeNumber(int code, Int kind, int64_t& v, const int64_t* usual) = 0;
  // Writes the count, or reads it: kAnyCount where a DXF file has none. A count that the data left
  // can't hold raises eEndOfFile.
  virtual void beginList(int countCode, int64_t& n) = 0;
  virtual void enterList() {}
  virtual bool nextItem(int leadCode) { return true; }
  virtual void leaveList() {}

  bool reading_;
  bool dxf_;
  OdDb::DwgVersion version_;
  OdDbDatabase* database_;

 private:
  template <class T>
  void integer(int code, Int kind, T& v, const int64_t* usual) {
    int64_t n = int64_t(v);
    wholeNumber(code, kind, n, usual);
    if (reading_) v = T(n);
  }
};
