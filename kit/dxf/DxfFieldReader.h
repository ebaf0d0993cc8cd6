// Gives an object's fields the values of a DXF object's groups.
#pragma once

#include <bitset>
#include <unordered_map>

#include "kit/database/OdDbFields.h"
#include "kit/dxf/DxfGroups.h"

class DxfFieldReader : public OdDbFields {
 public:
  DxfFieldReader(OdDbDatabase* database) : OdDbFields(true, true, OdDb::kNewest, database) {}

  void setVersion(OdDb::DwgVersion version) { version_ = version; }
  OdCodePageId codePage = kCodePageUtf8;  // that the texts are written in
  // The groups of the next object, without its code 0; the vector is the caller's.
  void start(std::vector<DxfGroup>& groups);
  // Once its fields are read: false when they took all groups. Else fields may look for what is
  // left, in any section, but only under codes that none of them knew.
  bool startRest();

  // The next group of that code that no field has taken, in the section that is current; null when
  // there is none. The reader looks on from where the last one was found.
  const DxfGroup* take(int code);
  OdString decode(const DxfGroup& group) const { return decode(group.view()); }
  OdDbObjectId recordOf(const DxfGroup& name, Table table);  // made where the file lacks it
  std::vector<DxfGroup>& groups() { return *groups_; }

  bool subclass(const char* marker) override;
  void point(int code, OdGePoint3d& p) override;
  void point2d(int code, OdGePoint2d& p) override;
  void rawPoint2d(int code, OdGePoint2d& p) override { point2d(code, p); }
  void normal(OdGeVector3d& v, int code) override;
  void text(int code, OdString& s) override;
  void longText(int chunkCode, int code, OdString& s) override;
  void bytes(int lengthCode, int code, OdBinaryData& data) override;
  void embedded(OdDbEntity& entity) override;
  void values(OdResBufPtr& chain) override;
  void color(int code, OdCmColor& c) override;
  void trueColor(int code, OdCmColor& c) override;
  void rawColor(int code, OdCmColor& c) override;
  void indexColor(int code, OdCmColor& c) override;
  void ref(int code, OdDbObjectId& id, Ref kind) override;
  void record(int code, OdDbObjectId& id, Table table, const char* usual) override;
  bool open(int code, const char* name, int closeCode) override;
  void close(int closeCode) override;

  // One item of a chain of values, with the points' other coordinates; null for codes that hold
  // none.
  OdResBufPtr value(size_t& at, size_t end);

 protected:
  void number(int code, Real kind, double& v, const double* usual) override;
  void wholeNumber(int code, Int kind, int64_t& v, const int64_t* usual) override;
  void beginList(int countCode, int64_t& n) override;
  void enterList() override;
  bool nextItem(int leadCode) override;
  void leaveList() override;

 private:
  struct Window {
    size_t from, to, at;
  };
  DxfGroup* find(int code);  // the first that no field has taken, in any section
  OdString decode(std::string_view text) const;
  const DxfGroup* coordinate(const DxfGroup* x, int code);

  std::vector<DxfGroup>* groups_ = nullptr;
  Window window_{};
  size_t end_ = 0;             // of the object's own groups
  std::vector<Window> outer_;  // of the lists that are being read
  size_t section_ = 0;         // where the next subclass marker is looked for
  bool hasSections_ = false;
  std::bitset<512> present_;  // the codes of groups; all in use are lower but for extended data's
  std::unordered_map<std::string_view, OdDbObjectId> names_[kTableCount];
};
