// The field list of a class as DWG files hold it: numbers in one stream of bits, texts and
// references in streams of their own where the release keeps them apart.
#pragma once

#include <unordered_map>

#include "kit/database/OdDbFields.h"
#include "kit/dwg/OdDwgBits.h"

struct OdDwgRoots;

// What both directions offer beyond the common description.
class OdDwgFields : public OdDbFields {
 public:
  // A handle among the numbers, which stands for nothing but itself.
  virtual void plainHandle(OdDbHandle& handle) = 0;
  // A date or a span: days, and milliseconds of the day.
  virtual void days(double& days) = 0;
  // An entity's colour: an index with flags. True when a named colour follows among the references.
  virtual bool entityColor(OdCmColor& color, uint32_t& transparency) = 0;
  void embedded(OdDbEntity& entity) override;
  int variant(int count) override {
    layouts = count;
    return layout;
  }

  int layout = 0, layouts = 1;        // the one that holds, and how many the class has
  const OdDwgRoots* roots = nullptr;  // for entities
  std::unordered_map<OdDbObjectId, OdCmColor> namedColors;  // by the objects that hold them

 protected:
  using OdDbFields::OdDbFields;
};

class OdDwgFieldReader final : public OdDwgFields {
 public:
  OdDwgFieldReader(OdDbDatabase* database, OdDb::DwgVersion version);

  OdDwgBitReader
      data;  // to its end; where strings and handles stand there too, they are read from it
  OdDwgBitReader strings;  // since 2007
  OdDwgBitReader handles;
  bool handlesInData = false;  // header variables before 2007
  OdDbHandle self = 0;         // the object's own handle: references may count from it
  bool inDetails = false;
  int mayLackRefs = 0;  // that many references beyond the last one name nothing

  // Since 2007: finds the texts, which end at this bit of the data.
  void findStrings(uint64_t end);
  // A reference; null for one that names nothing.
  OdDbObjectId ref();

  bool subclass(const char*) override { return true; }
  void details() override { inDetails = true; }
  void point(int, OdGePoint3d& p) override;
  void point2d(int, OdGePoint2d& p) override;
  void rawPoint2d(int, OdGePoint2d& p) override;
  void normal(OdGeVector3d& v, int) override;
  void text(int, OdString& s) override;
  void longText(int, int code, OdString& s) override { text(code, s); }
  void bytes(int, int, OdBinaryData& data) override;
  void fixedBytes(int size, OdBinaryData& data) override;
  void values(OdResBufPtr& chain) override;
  void color(int, OdCmColor& c) override;
  void rawColor(int code, OdCmColor& c) override { color(code, c); }
  void indexColor(int code, OdCmColor& c) override { color(code, c); }
  void ref(int, OdDbObjectId& id, Ref) override { id = ref(); }
  void record(int, OdDbObjectId& id, Table, const char*) override { id = ref(); }
  void dataRef(OdDbObjectId& id) override;
  void plainHandle(OdDbHandle& handle) override { handle = data.h().value; }
  void days(double& days) override;
  bool entityColor(OdCmColor& color, uint32_t& transparency) override;

 protected:
  void number(int, Real kind, double& v, const double* usual) override;
  void wholeNumber(int, Int kind, int64_t& v, const int64_t*) override;
  void beginList(int, int64_t& n) override;
  bool nextItem(int) override;
  void enterList() override { items_ = 0; }

 private:
  uint64_t items_ = 0;
};

class OdDwgFieldWriter final : public OdDwgFields {
 public:
  OdDwgFieldWriter(OdDbDatabase* database, OdDb::DwgVersion version);

  OdDwgBitWriter data;
  OdDwgBitWriter strings;  // since 2007
  OdDwgBitWriter handles;
  bool handlesInData = false;
  void clear() { data.clear(), strings.clear(), handles.clear(); }
  // Since 2007: puts the texts behind the numbers.
  void endStrings();
  void ref(OdDbObjectId id, Ref kind);

  bool subclass(const char*) override { return true; }
  void point(int, OdGePoint3d& p) override;
  void point2d(int, OdGePoint2d& p) override;
  void rawPoint2d(int, OdGePoint2d& p) override;
  void normal(OdGeVector3d& v, int) override;
  void text(int, OdString& s) override;
  void longText(int, int code, OdString& s) override { text(code, s); }
  void bytes(int, int, OdBinaryData& data) override;
  void fixedBytes(int size, OdBinaryData& data) override;
  void values(OdResBufPtr& chain) override;
  void color(int, OdCmColor& c) override;
  void rawColor(int code, OdCmColor& c) override { color(code, c); }
  void indexColor(int code, OdCmColor& c) override { color(code, c); }
  void ref(int, OdDbObjectId& id, Ref kind) override { ref(id, kind); }
  void record(int, OdDbObjectId& id, Table, const char*) override { ref(id, kHardPointer); }
  void dataRef(OdDbObjectId& id) override { data.h(0, id.handle()); }
  void plainHandle(OdDbHandle& handle) override { data.h(0, handle); }
  void days(double& days) override;
  bool entityColor(OdCmColor& color, uint32_t& transparency) override;

 protected:
  void number(int, Real kind, double& v, const double* usual) override;
  void wholeNumber(int, Int kind, int64_t& v, const int64_t*) override;
  void beginList(int, int64_t& n) override { data.bl(int32_t(n)); }
};
