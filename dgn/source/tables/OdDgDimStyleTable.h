// Named sets of settings for dimensions. Sizes are in UORs, whatever the models of the design are
// in. The settings that need no more than their place are in OdDgDimStyleSettings.def.
//
// An accuracy is a code: 0 whole units; 1, 2, 4, 8, 16, 32 fractions down to 1/2 … 1/64; 64 to 71
// scientific with 1 to 8 decimals; 129, 130, 132, 136, 144, 160, 192, 128 with 1 to 8 decimals.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/io/OdDgRawRecord.h"
#include "dgn/source/tables/OdDgTable.h"

class OdDgTextStyleTableRecord;

class OdDgDimStyleTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgDimStyleTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kDimStyles)
  OdDgDimStyleTableRecord();
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text) { setStringLinkage(2, text); }

  // A value that a field can't have changes nothing.
#define VALUE(Type, Name, at) ODDG_RECORD_VALUE(Type, Name, record_, at)
#define FLAG(Name, at, number) ODDG_RECORD_BIT(Name, record_, at, number)
#define FIELD(Name, at, first, bits, highest)                 \
  int get##Name() const { return field(at, first, bits); }    \
  void set##Name(int value) {                                 \
    if (value <= (highest)) setField(at, first, bits, value); \
  }
#define FLAG_OF_TWO(Name, at, number, otherAt, otherNumber)        \
  bool get##Name##Flag() const { return record_.bit(at, number); } \
  void set##Name##Flag(bool on) {                                  \
    prepareWrite();                                                \
    record_.setBit(at, number, on);                                \
    if (on) record_.setBit(otherAt, otherNumber, false);           \
  }
#define TEMPLATE_FIELD(Name, first, bits)                                                          \
  int get##Name(int dimensionType) const { return field(templateAt(dimensionType), first, bits); } \
  void set##Name(int dimensionType, int value) {                                                   \
    setField(templateAt(dimensionType), first, bits, value);                                       \
  }
#define INFO_REAL(Name, number, usual)                         \
  double get##Name() const { return infoReal(number, usual); } \
  void set##Name(double value) { setInfoReal(number, value, usual); }
#define INFO_DISTANCE(Name, number, usual)                     \
  double get##Name() const { return infoReal(number, usual); } \
  void set##Name(double value) {                               \
    if (value >= 0) setInfoReal(number, value, 0);             \
  }
#define INFO_CODE(Name, number)                              \
  int get##Name() const { return int(infoReal(number, 0)); } \
  void set##Name(int code) { setInfoReal(number, code, 0); }
#define INFO_FLAG(Name, word, bit)                                   \
  bool get##Name##Flag() const { return infoFlag(Info::word, bit); } \
  void set##Name##Flag(bool on) { setInfoFlag(Info::word, bit, on); }
#define INFO_CHOICE(Name, choice, usual)                            \
  int get##Name() const { return infoChoice(Info::choice, usual); } \
  void set##Name(int value) { setInfoChoice(Info::choice, value); }
#include "dgn/source/tables/OdDgDimStyleSettings.def"
#undef VALUE
#undef FLAG
#undef FIELD
#undef FLAG_OF_TWO
#undef TEMPLATE_FIELD
#undef INFO_REAL
#undef INFO_DISTANCE
#undef INFO_CODE
#undef INFO_FLAG
#undef INFO_CHOICE

  // --- text
  uint32_t getTextStyleEntryId() const { return record_.get<uint32_t>(24); }
  // Takes the settings of the text style over; they stay as they are when it changes later.
  void setTextStyleEntryId(uint32_t entryId);
  OdSmartPtr<OdDgTextStyleTableRecord> getTextStyle() const;  // as taken over; may be null
  int getTextJustification() const;                           // 1 to 4
  void setTextJustification(int code);
  int getTextVerticalPlacement() const;  // 0 in the line, 1 above it, 2, 3
  void setTextVerticalPlacement(int code);
  int getTextOrientation() const { return field(52, 12, 2); }  // inline and horizontal, as bits
  void setTextOrientation(int bits) {
    if (bits < 4) setField(52, 12, 2, bits);
  }

  // --- units and numbers
  OdDgModelUnitDescription getPrimaryMasterUnit() const { return unit(0); }
  OdDgModelUnitDescription getPrimarySubUnit() const { return unit(1); }
  OdDgModelUnitDescription getSecondaryMasterUnit() const { return unit(2); }
  OdDgModelUnitDescription getSecondarySubUnit() const { return unit(3); }
  void setPrimaryMasterUnit(const OdDgModelUnitDescription& u) { setUnit(0, u); }
  void setPrimarySubUnit(const OdDgModelUnitDescription& u) { setUnit(1, u); }
  void setSecondaryMasterUnit(const OdDgModelUnitDescription& u) { setUnit(2, u); }
  void setSecondarySubUnit(const OdDgModelUnitDescription& u) { setUnit(3, u); }
  bool getSecondaryUnitsPresentFlag() const { return record_.bit(52, 9); }
  void setSecondaryUnitsPresentFlag(bool on);
  int getAngleMeasure() const;  // 0 degrees, 2, 3 gradians, 4 radians
  void setAngleMeasure(int code);
  int getAngleAccuracy() const;
  void setAngleAccuracy(int code);
  double getPrimaryAltThreshold() const { return record_.get<uint32_t>(448) / 1e4; }
  double getSecondaryAltThreshold() const { return record_.get<uint32_t>(460) / 1e4; }
  void setPrimaryAltThreshold(double value) { setThreshold(448, value); }
  void setSecondaryAltThreshold(double value) { setThreshold(460, value); }

  // All that is set for a type of dimension.
  uint32_t getTemplate(int dimensionType) const {
    return record_.get<uint32_t>(templateAt(dimensionType));
  }

  // --- symbols, by their slots 0 to 7. The last has no font, the last two have no name;
  // eInvalidIndex for what isn't there.
  uint32_t getSymbolFont(int slot) const;
  void setSymbolFont(int slot, uint32_t font);
  uint16_t getSymbolChar(int slot) const;
  void setSymbolChar(int slot, uint16_t character);
  OdString getSymbolName(int slot) const;
  void setSymbolName(int slot, const OdString& name);
  int getSymbolKind(int slot) const;
  void setSymbolKind(int slot, int kind);  // 0 to 2, without a name 0 or 1
  bool getSymbolKindSet(int slot) const { return field(424, 4 * slot, 4); }
  void setSymbolKindSet(int slot, int kind);  // 0 to 3; any but 0 counts as all of them

  // --- others
  int getPlacementMode() const;  // 0 to 2, or two flags of which only one can be on
  void setPlacementMode(int mode);
  int getOverrideField10() const;
  void setOverrideField10(int value);
  double getInfoLength() const;
  void setInfoLength(double value);
  bool getExtraBit7InvertedFlag() const { return !record_.bit(428, 7); }
  void setExtraBit7InvertedFlag(bool on) { setField(428, 7, 1, !on); }
  bool getInfoSwitch3Flag() const { return !infoFlag(Info::kWordC, 4); }
  void setInfoSwitch3Flag(bool on) { setInfoFlag(Info::kWordC, 4, !on); }

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;

 private:
  using Info = OdDgDimensionInfoLinkage;
  int field(size_t at, int first, int bits) const {
    return int(record_.get<uint32_t>(at) >> first & ((1u << bits) - 1));
  }
  void setField(size_t at, int first, int bits, int value);
  static size_t templateAt(int dimensionType);
  OdDgModelUnitDescription unit(size_t i) const;
  void setUnit(size_t i, const OdDgModelUnitDescription& u);
  void setThreshold(size_t at, double value);

  OdSmartPtr<Info> info() const;  // a copy; null when there is none
  template <class Change>
  void changeInfo(bool create, Change change);
  double infoReal(int number, double usual) const;
  void setInfoReal(int number, double value, double usual);
  bool infoFlag(Info::Option word, int bit) const;
  void setInfoFlag(Info::Option word, int bit, bool on);
  int infoChoice(Info::Choice choice, int usual) const;
  void setInfoChoice(Info::Choice choice, int value);

  OdDgRawRecord record_;
};
using OdDgDimStyleTableRecordPtr = OdSmartPtr<OdDgDimStyleTableRecord>;

class OdDgDimStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgDimStyleTable, OdDgDimStyleTableRecord)
  OdDgDimStyleTable() : OdDgTable(28) {}
  // Raises eInvalidInput as well, for a style that names another one which isn't there. Styles
  // always get the first free entry id.
  void add(OdDgTableRecord* record) override;

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;
};
