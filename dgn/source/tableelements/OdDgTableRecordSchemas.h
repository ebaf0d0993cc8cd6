// The eight records of a table. Lengths are in UORs.
//
// A list of properties gives for each its type, its name in the schema and its usual value. From
// P(uint32_t, Span, 1) come getSpan, setSpan and kSpan, for isUnset and setUnset.
#pragma once

#include "dgn/source/tableelements/OdDgTableElementSchema.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

// A list is expanded once for the numbers, once for the definitions and once for the accessors.
// The numbers start at 0 in the order of the list, so a property's number is also its index in the
// definition.
#define ODDG_SCHEMA_NUMBER(Type, Name, usual) k##Name,
// The conversion lets a list give plain numbers for any type: 5 becomes a double where the type is
// double.
#define ODDG_SCHEMA_DEFINITION(Type, Name, usual) {#Name, Type(usual)},
// The setter doesn't touch the mark for unset by name; callers that need it changed use setUnset.
#define ODDG_SCHEMA_ACCESSORS(Type, Name, usual)          \
  Type get##Name() const { return value<Type>(k##Name); } \
  void set##Name(const Type& given) { setValue(k##Name, given); }
// The definition is made at the first call and shared by all records of the class. A class that
// declares kLaterProperties itself, as the row record does, puts its own number in place of the
// usual one; it may stand below the macro, since bodies of member functions see the whole class.
#define ODDG_SCHEMA_RECORD(Class, Name, PROPERTIES)                                    \
  ODRX_DECLARE(Class, OdDgTablePropertySchema)                                         \
  enum Property { PROPERTIES(ODDG_SCHEMA_NUMBER) };                                    \
  PROPERTIES(ODDG_SCHEMA_ACCESSORS)                                                    \
  static const Definition& definition() {                                              \
    static const Definition made(k##Name, #Name, {PROPERTIES(ODDG_SCHEMA_DEFINITION)}, \
                                 kLaterProperties);                                    \
    return made;                                                                       \
  }

constexpr uint32_t kOdDgNoTableKey = 0xFFFFFFFF;  // no text style, fill or symbology

// The order carries meaning. The rotation columns have to stay together, as setRotation() counts
// on from the first. beforeWriting() goes from RowCount to TextSymbKey, so a property put before
// or behind these would keep its mark. TextSymbKey is the one that may be cut off, which suits its
// place at the end.
#define ODDG_TABLE_DATA(P)                         \
  P(double, AnnScale, 1)                           \
  P(uint32_t, RowCount, 1)                         \
  P(uint32_t, ColumnCount, 1)                      \
  P(uint32_t, TextStyleId, 0)                      \
  P(OdGePoint3d, Origin, OdGePoint3d())            \
  P(OdGePoint3d, RotationXColumn, unitPoint(0))    \
  P(OdGePoint3d, RotationYColumn, unitPoint(1))    \
  P(OdGePoint3d, RotationZColumn, unitPoint(2))    \
  P(uint32_t, TitleRowCount, 0)                    \
  P(uint32_t, HeaderRowCount, 0)                   \
  P(uint32_t, FooterRowCount, 0)                   \
  P(uint32_t, HeaderColumnCount, 0)                \
  P(uint32_t, FooterColumnCount, 0)                \
  P(uint32_t, BreakType, 0)                        \
  P(uint32_t, BreakPosition, 0)                    \
  P(double, BreakLength, 0)                        \
  P(double, BreakGap, 0)                           \
  P(bool, RepeatHeaders, false)                    \
  P(bool, RepeatFooters, false)                    \
  P(double, DefaultColumnWidth, 5)                 \
  P(double, DefaultRowHeight, 1)                   \
  P(double, DefaultMarginTop, 0.1)                 \
  P(double, DefaultMarginBottom, 0.1)              \
  P(double, DefaultMarginLeft, 0.2)                \
  P(double, DefaultMarginRight, 0.2)               \
  P(uint32_t, DefaultCellAlignment, 0)             \
  P(uint32_t, OddFillSymbKey, kOdDgNoTableKey)     \
  P(uint32_t, EvenFillSymbKey, kOdDgNoTableKey)    \
  P(uint32_t, TitleRowTextStyle, kOdDgNoTableKey)  \
  P(uint32_t, HeaderRowTextStyle, kOdDgNoTableKey) \
  P(uint32_t, FooterRowTextStyle, kOdDgNoTableKey) \
  P(uint32_t, HeaderColTextStyle, kOdDgNoTableKey) \
  P(uint32_t, FooterColTextStyle, kOdDgNoTableKey) \
  P(double, BackupTextHeight, 1)                   \
  P(uint32_t, DataSourceProviderId, 0)             \
  P(double, BodyTextHeight, 0)                     \
  P(double, TitleRowTextHeight, 0)                 \
  P(double, HeaderRowTextHeight, 0)                \
  P(double, FooterRowTextHeight, 0)                \
  P(double, HeaderColTextHeight, 0)                \
  P(double, FooterColTextHeight, 0)                \
  P(uint32_t, TextSymbKey, kOdDgNoTableKey)

// What holds for the whole table. Without values of their own, a piece of a broken table takes half
// of the rows, and the gap is two rows or half a column.
class OdDgTableDataTableElementSchema : public OdDgTablePropertySchema {
  // The constructor marks both fills as unset, unlike their siblings in the list, whose marks are
  // settled in beforeWriting().
  ODDG_SCHEMA_RECORD(OdDgTableDataTableElementSchema, TableData, ODDG_TABLE_DATA)
  OdDgTableDataTableElementSchema();
  bool isAnnotationScaleSet() const { return !isUnset(kAnnScale); }
  // This mark is written as it stands, even for a scale of 1, because beforeWriting() passes over
  // it.
  void setAnnotationScaleSet(bool set) { setUnset(kAnnScale, !set); }
  bool isOddFillSet() const { return !isUnset(kOddFillSymbKey); }
  // The mark and the key are separate: setting a key for the fill needs this call too if the fill
  // is to count. After reading, an unset fill has the key 0 and not kOdDgNoTableKey.
  void setOddFillSet(bool set) { setUnset(kOddFillSymbKey, !set); }
  bool isEvenFillSet() const { return !isUnset(kEvenFillSymbKey); }
  void setEvenFillSet(bool set) { setUnset(kEvenFillSymbKey, !set); }
  OdGeMatrix3d getRotation() const;
  // Takes the axes of the matrix as the three columns, which getRotation() puts together again.
  void setRotation(const OdGeMatrix3d& rotation);

 protected:
  // Break length and gap are left unset when they equal, within kGeTol, what the other properties
  // give, so they go on following the row count and the default sizes.
  void beforeWriting() override;
  void afterReading() override;
  bool mayBeCutOff(int property) const override { return property == kTextSymbKey; }
  // A scale that is switched off keeps its number, so that it can be switched on again.
  bool keepsValueWhenUnset(int property) const override { return property == kAnnScale; }

 private:
  // The axis of an identity matrix as a point: unitPoint(1) is (0, 1, 0). The usual rotation is
  // thus none.
  static OdGePoint3d unitPoint(int axis) { return OdGePoint3d() + OdGeMatrix3d().axis(axis); }
  double usualBreakLength() const;
  // With the usual row height of 1 and column width of 5, this is 2 for pieces above or below and
  // 2.5 for the others.
  double usualBreakGap() const;
};

// The margins have to stay together in this order, as a side is added to MarginTop: side 2 is
// MarginLeft. The constructor marks all from FillKey to TextBlock as unset, so a property put
// between them starts without a value.
#define ODDG_CELL_DATA(P)    \
  P(uint32_t, RowIndex, 0)   \
  P(uint32_t, ColIndex, 0)   \
  P(uint32_t, FillKey, 0)    \
  P(uint32_t, Align, 0)      \
  P(uint32_t, Orient, 0)     \
  P(double, MarginTop, 0)    \
  P(double, MarginBottom, 0) \
  P(double, MarginLeft, 0)   \
  P(double, MarginRight, 0)  \
  P(QByteArray, TextBlock, QByteArray())

// A margin without a value is the table's default margin. The text block is XML in UTF-8.
class OdDgCellTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgCellTableElementSchema, CellData, ODDG_CELL_DATA)
  OdDgCellTableElementSchema();
  bool hasFill() const { return !isUnset(kFillKey); }
  // Changes only the mark; the key is set by setFillKey().
  void setHasFill(bool has) { setUnset(kFillKey, !has); }
  // Sides count top, bottom, left, right.
  double getMargin(int side) const { return value<double>(kMarginTop + side); }
  // To be asked before getMargin(), whose number says nothing about the table's default margin.
  bool isMarginDefault(int side) const { return isUnset(kMarginTop + side); }
  // The side must be from 0 to 3, as it isn't checked and a higher one would reach the text block.
  void setMargin(int side, double margin, bool isDefault);
  bool hasTextBlock() const { return !isUnset(kTextBlock); }
  void setHasTextBlock(bool has) { setUnset(kTextBlock, !has); }
  OdDgXmlPropertyList getTextBlockList() const;  // empty for what is no XML
  // A block without a name clears the mark for the text, and one without items makes the text
  // empty.
  void setTextBlockList(const OdDgXmlPropertyList& block);

 protected:
  // Alignment and orientation are left out when they are 0. Fill, margins and text are written
  // with the marks that their setters gave them.
  void beforeWriting() override { unsetWhenUsual({kAlign, kOrient}); }
  void afterReading() override;
  // A text that isn't shown is kept.
  bool keepsValueWhenUnset(int property) const override { return property == kTextBlock; }
};

#define ODDG_ROW_DATA(P) \
  P(uint32_t, Index, 0)  \
  P(bool, HeightLock, true) P(double, Height, 1) P(double, FixedMinimumHeight, 0)

// The height lock is told twice, by its value and by its mark. The accessors use the value alone,
// so the two are brought together before writing and after reading.
class OdDgRowTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgRowTableElementSchema, RowData, ODDG_ROW_DATA)
  static constexpr size_t kLaterProperties = 1;
  OdDgRowTableElementSchema() : OdDgTablePropertySchema(definition()) {}

 protected:
  void beforeWriting() override {
    // An unlocked row is written with the lock unset, not as a value of false.
    setUnset(kHeightLock, !getHeightLock());
    unsetWhenUsual({kFixedMinimumHeight});
  }
  // Locked only if the value is true and also set. The mark has to be looked at because the usual
  // value is true, with which a missing lock would pass for a locked row.
  void afterReading() override { setHeightLock(getHeightLock() && !isUnset(kHeightLock)); }
};

#define ODDG_COLUMN_DATA(P) P(uint32_t, Index, 0) P(bool, WidthLock, true) P(double, Width, 1)

// The width lock works as the height lock of a row does: unset in the record means unlocked.
class OdDgColumnTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgColumnTableElementSchema, ColumnData, ODDG_COLUMN_DATA)
  OdDgColumnTableElementSchema() : OdDgTablePropertySchema(definition()) {}

 protected:
  void beforeWriting() override { setUnset(kWidthLock, !getWidthLock()); }
  // Without the mark, a column whose lock is missing could take the usual value, true, and seem
  // locked.
  void afterReading() override { setWidthLock(getWidthLock() && !isUnset(kWidthLock)); }
};

#define ODDG_MERGE_DATA(P) \
  P(uint32_t, RowIndex, 0) \
  P(uint32_t, ColIndex, 0) P(uint32_t, RowCount, 1) P(uint32_t, ColCount, 1)

// The first cell of a merge and how many rows and columns it covers. The usual counts of 1 cover
// that cell alone; a RowIndex of 2 with a RowCount of 3 covers rows 2 to 4.
class OdDgMergeDataTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgMergeDataTableElementSchema, MergeData, ODDG_MERGE_DATA)
  OdDgMergeDataTableElementSchema() : OdDgTablePropertySchema(definition()) {}
};

// The usual key is 1 and not 0, which is what the table's odd and even fill get when they are
// unset.
#define ODDG_FILL_DATA(P) P(uint32_t, Key, 1) P(uint32_t, Color, 0)

class OdDgFillTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgFillTableElementSchema, Fill, ODDG_FILL_DATA)
  OdDgFillTableElementSchema() : OdDgTablePropertySchema(definition()) {}
};

// The usual 0 of colour, line style and weight is a value like others; whether one follows the
// table is told by isUnset, not by comparing with 0.
#define ODDG_SYMBOLOGY_DATA(P) \
  P(uint32_t, Key, 0)          \
  P(bool, Visible, true)       \
  P(uint32_t, Color, 0)        \
  P(uint32_t, LineStyle, 0)    \
  P(uint32_t, Weight, 0)

// Colour, line style and weight without a value follow the table's default.
class OdDgSymbologyTableElementSchema : public OdDgTablePropertySchema {
  ODDG_SCHEMA_RECORD(OdDgSymbologyTableElementSchema, Symbology, ODDG_SYMBOLOGY_DATA)
  OdDgSymbologyTableElementSchema() : OdDgTablePropertySchema(definition()) {}
};

// When a record is cut off, readFromBinary() resets the range from HostType to SymbKey, so a new
// property has to stand between these two to be reset as well.
#define ODDG_EDGE_RUN(P)   \
  P(uint32_t, HostType, 0) \
  P(uint32_t, Host, 0)     \
  P(uint32_t, Start, 0)    \
  P(uint32_t, Span, 1)     \
  P(uint32_t, SymbKey, 0)

// Edges in a line that look alike: of the row or column `Host`, `Span` cells from `Start` on.
class OdDgEdgeRunTableElementSchema : public OdDgTablePropertySchema {
  // The meaning of Host and Start changes with the host type. Bottom edges with host 3, start 2
  // and span 3 lie in row 3 at columns 2 to 4; left edges with the same numbers lie in column 3 at
  // rows 2 to 4.
  ODDG_SCHEMA_RECORD(OdDgEdgeRunTableElementSchema, EdgeRun, ODDG_EDGE_RUN)
  OdDgEdgeRunTableElementSchema() : OdDgTablePropertySchema(definition()) {}
  enum HostType : uint32_t { kTopEdges, kLeftEdges, kBottomEdges, kRightEdges };
  // A number past the four host types counts as that of a row.
  bool isOfColumn() const { return getHostType() == kLeftEdges || getHostType() == kRightEdges; }
  // Of the first cell; the host type has to be set before.
  uint32_t getRowIndex() const { return isOfColumn() ? getStart() : getHost(); }
  // Writes Start for a column and Host for a row. Changing the host type afterwards from one kind
  // to the other swaps row and column, since the stored numbers stay.
  void setRowIndex(uint32_t row) { setValue(isOfColumn() ? kStart : kHost, row); }
  uint32_t getColumnIndex() const { return isOfColumn() ? getHost() : getStart(); }
  void setColumnIndex(uint32_t column) { setValue(isOfColumn() ? kHost : kStart, column); }
  void readFromBinary(OdByteReader record) override;  // one that is cut off has the usual values
};
