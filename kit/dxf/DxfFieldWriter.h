// Writes groups, and objects' fields as groups, into a text or binary DXF file.
#pragma once

#include <unordered_map>

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbObject.h"
#include "kit/runtime/OdStreamBuf.h"

class DxfFieldWriter : public OdDbFields {
 public:
  DxfFieldWriter(OdDbDatabase* database, OdStreamBuf* stream, OdDb::DwgVersion version,
                 bool binary = false);

  // Single groups.
  void put(int code, std::string_view text);
  void putText(int code, const OdString& text);
  void putReal(int code, double v);
  void putDegrees(int code, double radians);
  void putInteger(int code, int64_t v);
  void putName(int code, OdDbObjectId record);  // of a record of a table
  void putHandle(int code, OdDbHandle handle);
  void putPoint(int code, const OdGePoint3d& p);
  void putChain(const OdResBufPtr& chain);
  void flush();
  void takeBack() { out_.resize(objectStart_); }  // the object that was begun last
  // Groups that nobody understood when the object was read: each follows the section that it stood
  // in, when that section is written, or else behind the last one.
  void setRest(const std::vector<OdDbObject::RawGroup>* rest);
  void putRest();  // what is left of them

  bool subclass(const char* marker) override;
  void point(int code, OdGePoint3d& p) override { putPoint(code, p); }
  void point2d(int code, OdGePoint2d& p) override;
  void rawPoint2d(int code, OdGePoint2d& p) override { point2d(code, p); }
  void normal(OdGeVector3d& v, int code) override;
  void text(int code, OdString& s) override { putText(code, s); }
  void longText(int chunkCode, int code, OdString& s) override;
  void bytes(int lengthCode, int code, OdBinaryData& data) override;
  void values(OdResBufPtr& chain) override { putChain(chain); }
  void color(int code, OdCmColor& c) override;
  void trueColor(int code, OdCmColor& c) override;
  void rawColor(int code, OdCmColor& c) override { putInteger(code, int32_t(c.value())); }
  void indexColor(int code, OdCmColor& c) override { putInteger(code, c.colorIndex()); }
  void ref(int code, OdDbObjectId& id, Ref kind) override;
  void record(int code, OdDbObjectId& id, Table table, const char* usual) override;
  bool open(int code, const char* name, int closeCode) override {
    put(code, std::string_view(name));
    return true;
  }
  void close(int closeCode) override { put(closeCode, "}"); }

 protected:
  void number(int code, Real kind, double& v, const double* usual) override;
  void wholeNumber(int code, Int kind, int64_t& v, const int64_t* usual) override;
  void beginList(int countCode, int64_t& n) override;

 private:
  void putCode(int code);
  void putBytes(int code, const uint8_t* data, size_t size);
  void appendText(const OdString& text, std::string& to) const;
  void putRaw(const OdDbObject::RawGroup& group);
  void putRestOfSection();

  OdStreamBuf* stream_;
  bool binary_;
  std::string out_;                                      // what is not in the stream yet
  size_t objectStart_ = 0;                               // in it
  std::unordered_map<OdDbObjectId, std::string> names_;  // as this file spells them
  uint32_t lastColor_ = 0;                               // and its nearest index
  int lastIndex_ = 0;
  const std::vector<OdDbObject::RawGroup>* rest_ = nullptr;
  std::vector<bool> written_;
  const char* section_ = nullptr;
};
