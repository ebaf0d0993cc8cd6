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

class CDGDimExtSettings;
class CDGDimLeaderSettings;
class CDGDimLineImp;
class CDGDimPlacementSettings;
class CDGDimSymbol;
class CDGDimTerminatorSettings;
class CDGDimTextSettings;
class CDGDimUnitFormatSettings;
class CDGMeasureUnit;
class CDGToleranceSettings;
class CDGUnitsSettings;
class OdDgModel;
class OdDgTextStyleTableRecord;

class OdDgDimStyleTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgDimStyleTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kDimStyles)
  OdDgDimStyleTableRecord();
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text) { setStringLinkage(2, text); }

  // Where the record has its words of bits, and what no line of the settings tells.
  enum Place : size_t {
    kTextStyle = 24,
    kGeneral = 48,
    kOptions = 52,
    kDisplay = 152,
    kAngles = 274,
    kAngleFormat = 318,
    kOverrides = 392,
    kSymbolKinds = 424,
    kExtras = 428,
    kPrimaryThreshold = 448,
    kPrimaryAlt = 452,
    kLeader = 456,
    kSecondaryThreshold = 460,
    kSecondaryAlt = 464,
  };

  // A value that a field can't have changes nothing.
#include "dgn/source/tables/OdDgDimStyleAccessors.h"

  // --- text
  uint32_t getTextStyleEntryId() const { return record_.get<uint32_t>(kTextStyle); }
  // Takes the settings of the text style over; they stay as they are when it changes later.
  void setTextStyleEntryId(uint32_t entryId);
  OdSmartPtr<OdDgTextStyleTableRecord> getTextStyle() const;  // as taken over; may be null
  int getTextJustification() const;                           // 1 to 4
  void setTextJustification(int code);
  int getTextVerticalPlacement() const;  // 0 in the line, 1 above it, 2, 3
  void setTextVerticalPlacement(int code);

  // --- units and numbers
  // Whether the primary units count; if not, those of the model do.
  bool hasOwnUnits() const { return getOptionBit7Flag() && !getUseModelUnitsFlag(); }
  OdDgModelUnitDescription getPrimaryMasterUnit() const { return unit(0); }
  OdDgModelUnitDescription getPrimarySubUnit() const { return unit(1); }
  OdDgModelUnitDescription getSecondaryMasterUnit() const { return unit(2); }
  OdDgModelUnitDescription getSecondarySubUnit() const { return unit(3); }
  void setPrimaryMasterUnit(const OdDgModelUnitDescription& u) { setUnit(0, u); }
  void setPrimarySubUnit(const OdDgModelUnitDescription& u) { setUnit(1, u); }
  void setSecondaryMasterUnit(const OdDgModelUnitDescription& u) { setUnit(2, u); }
  void setSecondarySubUnit(const OdDgModelUnitDescription& u) { setUnit(3, u); }
  bool getSecondaryUnitsPresentFlag() const { return record_.bit(kOptions, 9); }
  void setSecondaryUnitsPresentFlag(bool on);
  int getAngleMeasure() const;  // 0 degrees, 2, 3 gradians, 4 radians
  void setAngleMeasure(int code);
  int getAngleAccuracy() const;
  void setAngleAccuracy(int code);
  double getPrimaryAltThreshold() const { return record_.get<uint32_t>(kPrimaryThreshold) / 1e4; }
  double getSecondaryAltThreshold() const {
    return record_.get<uint32_t>(kSecondaryThreshold) / 1e4;
  }
  void setPrimaryAltThreshold(double value) { setThreshold(kPrimaryThreshold, value); }
  void setSecondaryAltThreshold(double value) { setThreshold(kSecondaryThreshold, value); }

  // Styles belong to no model: theirs are the UORs of the design's default one. How many of them a
  // unit of another model has.
  static double uorsPerUnitOf(const OdDgModel& model);

  // All that is set for a type of dimension.
  uint32_t getTemplate(int dimensionType) const {
    return record_.get<uint32_t>(templateAt(dimensionType));
  }

  // --- the settings by groups; see OdDgDimStyleViews.h
  CDGDimLineImp getDimLineView() const;
  CDGDimTextSettings getTextView() const;
  CDGDimExtSettings getExtensionView() const;
  CDGDimTerminatorSettings getTerminatorView() const;
  CDGToleranceSettings getToleranceView() const;
  CDGUnitsSettings getUnitsView() const;
  CDGDimUnitFormatSettings getUnitFormatView() const;
  CDGDimPlacementSettings getPlacementView() const;
  CDGDimLeaderSettings getLeaderView() const;
  CDGDimSymbol getSymbolView(int slot) const;  // 0 to 7, else eInvalidIndex
  // No type of dimension has a view of its own: eNotImplementedYet for 1 to 19, else eInvalidIndex.
  OdResult getIndexedView(int dimensionType) const;
  CDGMeasureUnit getPrimaryMasterUnitView() const;
  CDGMeasureUnit getPrimarySubUnitView() const;
  CDGMeasureUnit getSecondaryMasterUnitView() const;
  CDGMeasureUnit getSecondarySubUnitView() const;

  // --- others
  bool getFixedTrueFlag() const { return true; }
  void setFixedTrueFlag(bool) { prepareWrite(); }
  int getPlacementMode() const;  // 0 to 2, or two flags of which only one can be on
  void setPlacementMode(int mode);
  int getOverrideField10() const;
  void setOverrideField10(int value);
  double getInfoLength() const;
  void setInfoLength(double value);
  bool getSpaceBeforeLabelFlag() const { return !record_.bit(kExtras, 7); }
  void setSpaceBeforeLabelFlag(bool on) { setField(kExtras, 7, 1, !on); }
  bool getMinimumLeaderFlag() const { return !infoFlag(Info::kWordC, 4); }
  void setMinimumLeaderFlag(bool on) { setInfoFlag(Info::kWordC, 4, !on); }

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;

 private:
  friend class OdDgDimStyleView;
  friend class CDGDimSymbol;
  friend class CDGMeasureUnit;
  uint32_t symbolFont(int slot) const;
  void setSymbolFont(int slot, uint32_t font);
  uint16_t symbolChar(int slot) const;
  void setSymbolChar(int slot, uint16_t character);
  OdString symbolName(int slot) const;
  void setSymbolName(int slot, const OdString& name);
  void setSymbolKindSet(int slot, int kind);

  using Info = OdDgDimensionInfoLinkage;
  int field(size_t at, int first, int bits) const {
    return int(record_.get<uint32_t>(at) >> first & ((1u << bits) - 1));
  }
  void setField(size_t at, int first, int bits, int value);
  static size_t templateAt(int dimensionType);
  static size_t unitAt(size_t i);
  OdDgModelUnitDescription unit(size_t i) const;
  void setUnit(size_t i, const OdDgModelUnitDescription& u);
  void setThreshold(size_t at, double value);

  template <class Change>
  void changeInfo(bool create, Change change);
  double infoReal(int number, double usual) const;
  void setInfoReal(int number, double value, double usual);
  void setInfoDistance(int number, double value, double usual);
  bool infoFlag(Info::Option word, int bit) const;
  void setInfoFlag(Info::Option word, int bit, bool on);
  int infoChoice(Info::Choice choice, int usual) const;
  void setInfoChoice(Info::Choice choice, int value, int usual);

  OdDgRawRecord record_;
};
using OdDgDimStyleTableRecordPtr = OdSmartPtr<OdDgDimStyleTableRecord>;

class OdDgDimStyleTable : public OdDgTable {
  ODDG_TABLE(OdDgDimStyleTable, OdDgDimStyleTableRecord)
  OdDgDimStyleTable() : OdDgTable(28, kOptionalNames) {}
  // Styles always get the lowest free entry id. The check raises eInvalidInput for a style that
  // names another one which isn't there.
  void add(OdDgTableRecord* record) override { add(record, true); }
  void add(OdDgTableRecord* record, bool checkReferences);

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override { giveLowestFreeEntryId(record); }
};
