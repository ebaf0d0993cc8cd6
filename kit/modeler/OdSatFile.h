// The modeler data of solids and regions: records of a boundary representation, as text or binary.
#pragma once

#include <QByteArray>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "kit/geometry/OdGeValues.h"

struct OdSatPointer {
  int64_t record;  // -1: none
};
struct OdSatBrace {
  bool opens;  // of a nested record
};
// Words that say yes or no are bools in both forms: "reversed", "double", "F" (a finite range) are
// true.
using OdSatToken = std::variant<OdSatPointer, double, bool, std::string, OdSatBrace>;

// Reads the values of a record one after the other. Raises eEndOfFile for one that isn't there and
// eDwgObjectImproperlyRead for one of another kind.
class OdSatReader {
 public:
  OdSatReader(const OdSatToken* begin, const OdSatToken* end) : at_(begin), end_(end) {}

  bool atEnd() const { return at_ == end_; }
  int64_t pointer() { return next<OdSatPointer>().record; }
  double number();  // eDwgObjectImproperlyRead also for sizes that no model has
  int integer();
  // The first releases write 0 and 1.
  bool isFlag() const { return is<bool>() || is<double>(); }
  bool flag() { return is<double>() ? next<double>() != 0 : next<bool>(); }
  std::string word() { return next<std::string>(); }
  OdGePoint3d point();
  OdGeVector3d vector() { return point().asVector(); }
  // The next pointer, over anything else.
  int64_t nextPointer();
  // Stops behind the first of these words that is in no nested record; empty when there is none.
  std::string find(std::initializer_list<const char*> words);
  template <class T>
  bool is() const {
    return at_ != end_ && std::holds_alternative<T>(*at_);
  }
  void skip();
  void skipNested();  // from a brace to behind the one that closes it

 private:
  template <class T>
  const T& next() {
    if (at_ == end_) throw OdError(eEndOfFile);
    if (const T* v = std::get_if<T>(at_)) return ++at_, *v;
    throw OdError(eDwgObjectImproperlyRead);
  }
  const OdSatToken* at_;
  const OdSatToken* end_;
};

class OdSatFile {
 public:
  struct Record {
    std::string name;  // "face", "plane-surface"
    std::vector<OdSatToken> tokens;
  };

  // Text may be the scrambled one of DXF files. eDwgObjectImproperlyRead for neither.
  explicit OdSatFile(const QByteArray& data);

  const std::vector<Record>& records() const { return records_; }
  // The values of a record behind those that all records begin with; eKeyNotFound when it isn't
  // there or is of another kind.
  OdSatReader open(int64_t record, const char* name) const;
  const std::string& name(int64_t record) const;  // empty when it isn't there
  // Names end in those of their base kinds: a "tedge-edge", which has a tolerance, is an "edge".
  bool isA(int64_t record, std::string_view kind) const;
  // A nested record that another one refers to by "ref" and its number.
  OdSatReader nested(int number) const;

 private:
  void readBinary(const QByteArray& data);
  void readText(QByteArray data);
  void finish();

  std::vector<Record> records_;
  struct Nested {
    size_t record, from, to;
  };
  std::vector<Nested> nested_;
  bool hasHistory_ = false;  // newer releases: records begin with a number and a reference more
};
