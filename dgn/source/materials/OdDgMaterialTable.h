// The materials of a design. How a material looks is told by the XML of its XAttribute.
#pragma once

#include <array>

#include "dgn/source/tables/OdDgTable.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

class OdDgMaterialTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgMaterialTableRecord, OdDgTableRecord, 95, 18)
  OdDgMaterialTableRecord() { header_.set(CDGDispHeader::kComponent, true); }
  OdString getPaletteName() const { return getStringLinkage(3); }
  void setPaletteName(const OdString& name) { setStringLinkage(3, name); }

 protected:
  void fields(OdDgFiler& f) override { f.bytes(data_.data(), data_.size()); }

 private:
  std::array<uint8_t, 24> data_{};  // carried
};
using OdDgMaterialTableRecordPtr = OdSmartPtr<OdDgMaterialTableRecord>;

class OdDgMaterialTable : public OdDgTable {
  ODDG_TABLE(OdDgMaterialTable, OdDgMaterialTableRecord)
  OdDgMaterialTable() : OdDgTable(28) {}
  void add(OdDgTableRecord* record) override;  // in place of one of the same name

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override {
    record.setEntryId(getFreeEntryId(2, UINT32_MAX));
  }
};
