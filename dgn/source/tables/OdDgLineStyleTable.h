// Line styles by name and number. Numbers 0 to 7 are the same in all designs and have no record in
// the file.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/tables/OdDgTable.h"

class OdDgLineStyleTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLineStyleTableRecord, OdDgTableRecord, 95, 7)
  OdString getName() const override { return name_; }
  OdString getDescription() const { return getStringLinkage(3); }
  void setDescription(const OdString& text) { setStringLinkage(3, text); }

  // The definition is an element of the design; otherwise it is found by the style's name.
  ODDG_FLAG(RefersToElement, flags_, 0x1)
  ODDG_VALUE(uint64_t, DefinitionHandle, definition_)
  ODDG_VALUE(uint16_t, ResourceType, resourceType_)
  int getUnitsType() const { return options_ & 3; }  // 1: lengths are in UORs
  void setUnitsType(int type);

  // Lines, and gaps below 0, of a style that needs no definition.
  ODDG_VALUE(std::vector<double>, Dashes, dashes_)
  double getPatternLength() const;

  void references(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void storeName(const OdString& name) override { name_ = name.left(64); }

 private:
  OdString name_;
  uint16_t flags_ = 0, resourceType_ = 0;
  uint32_t options_ = 0;
  uint64_t definition_ = 0;
  std::vector<double> dashes_;  // in no file
  // These mean nothing to us.
  uint8_t start_[12] = {}, behindFlags_[18] = {}, behindOptions_[12] = {}, behindType_[2] = {};
};

class OdDgLineStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgLineStyleTable, OdDgLineStyleTableRecord)

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;
};
