// A table: rows and columns of cells with text, fills and edges. Rows go down from the origin.
//
//   const auto table = OdDgTableElement::createObject();
//   model->addElement(table);
//   table->setTextStyleId(style);  // gives margins and the sizes of new rows and columns
//   table->insertRow(-1);
//   table->insertColumn(-1);
//   table->getCell(0, 0)->setText("Door");
//
// The element's own record holds none of this. The table is built from records in XAttributes when
// it is first asked for anything, and these are made anew when a table that has been changed is
// written or copied. One whose records can't be read has no rows, and keeps them.
#pragma once

#include <QScopedValueRollback>

#include "dgn/source/tableelements/OdDgTableCellElement.h"
#include "dgn/source/tableelements/OdDgTableRowElement.h"

// What holds for a whole table.
struct OdDgTableSettings {
  static constexpr uint32_t kNoTextStyle = 0xFFFFFFFF;

  bool isAnnotationScaleOn = true;
  double annotationScale = 1;
  OdGePoint3d origin;
  OdGeMatrix3d rotation;
  double defaultRowHeight = 1, defaultColumnWidth = 1, backupTextHeight = 0.25;
  OdDgTableCellElement::Margins margins = {0.05, 0.05, 0.1, 0.1};
  bool isOddRowFillOn = false, isEvenRowFillOn = false;
  uint32_t oddRowFillColor = 0, evenRowFillColor = 0;
  uint32_t titleRows = 0, headerRows = 0, footerRows = 0, headerColumns = 0, footerColumns = 0;
  // Both by region kind. The heights are only carried.
  std::array<uint32_t, 6> textStyles = {
      0, kNoTextStyle, kNoTextStyle, kNoTextStyle, kNoTextStyle, kNoTextStyle};
  std::array<double, 6> textHeights = {};
  uint32_t edgeColor = kDgByLevel, edgeWeight = kDgByLevel;
  uint32_t edgeLineStyle = OdDgTableCellSymbology::kLineStyleByLevel;
  bool textColorFollows = true, textWeightFollows = true;
  uint32_t textColor = 0, textWeight = 0;
  uint32_t breakType = 0, breakPosition = OdDgTableBreak::kRight;
  double breakLength = 1, breakGap = 1;
  bool repeatsHeaders = false, repeatsFooters = false;

  void scaleSizes(double x, double y);
  void fields(OdDgFiler& f);
};

class OdDgTableElement : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgTableElement, OdDgGraphicsElement, OdDgType::kExtendedGraphics,
               OdDgKind::kTableElement)
  static constexpr uint32_t kExtendedType = 0x592D0000;
  using Direction = OdDgTableStrip::Direction;
  using Cells = std::vector<OdDgTableCellElementPtr>;
  OdDgTableElement();
  ~OdDgTableElement() override;

  // --- rows, columns and cells; null for those that aren't there. An index that isn't there
  // inserts at the end and removes nothing. The last row or column stays.
  uint32_t getRowCount() const { return uint32_t(strips(OdDgTableStrip::kRows).size()); }
  OdDgTableRowElementPtr getRow(uint32_t index) const;
  void insertRow(int32_t index) { insert(OdDgTableStrip::kRows, index); }
  void removeRow(uint32_t index) { remove(OdDgTableStrip::kRows, index); }
  uint32_t getColumnCount() const { return uint32_t(strips(OdDgTableStrip::kColumns).size()); }
  OdDgTableColumnElementPtr getColumn(uint32_t index) const;
  void insertColumn(int32_t index) { insert(OdDgTableStrip::kColumns, index); }
  void removeColumn(uint32_t index) { remove(OdDgTableStrip::kColumns, index); }
  OdDgTableCellElementPtr getCell(uint32_t row, uint32_t column) const;
  Cells cellsOf(Direction direction, uint32_t index) const;  // eInvalidIndex
  // Of as many rows or columns as are there.
  double getSizeOf(Direction direction, uint32_t first, uint32_t count) const;
  double getWidth() const { return getSizeOf(OdDgTableStrip::kColumns, 0, UINT32_MAX); }
  double getHeight() const { return getSizeOf(OdDgTableStrip::kRows, 0, UINT32_MAX); }

  // --- merges. False for one that is empty, leaves the table or meets another one.
  uint32_t getMergeCount() const { return uint32_t(content().merges.size()); }
  OdDgTableElementMerge getMerge(uint32_t index) const;  // a new one for an index that isn't there
  bool setMerge(uint32_t index, const OdDgTableElementMerge& merge);
  bool addMerge(const OdDgTableElementMerge& merge);
  void removeMergeAt(uint32_t index);

#define ODDG_TABLE_VALUE(Type, getter, Name, member)      \
  Type getter##Name() const { return settings().member; } \
  void set##Name(const Type& value) { change().settings.member = value; }
#define ODDG_TABLE_REGION(Name, member)                           \
  uint32_t get##Name##Count() const { return settings().member; } \
  void set##Name##Count(uint32_t count) {                         \
    change().settings.member = count;                             \
    updateRegionKinds();                                          \
  }

  // --- place and size
  ODDG_TABLE_VALUE(OdGePoint3d, get, Origin, origin)
  ODDG_TABLE_VALUE(OdGeMatrix3d, get, Rotation, rotation)
  // While it is on, a change of the scale changes the table's size.
  bool isAnnotationScaleOn() const { return settings().isAnnotationScaleOn; }
  void setAnnotationScaleOn(bool on);
  double getAnnotationScale() const { return settings().annotationScale; }
  void setAnnotationScale(double scale);
  double getAppliedAnnotationScale() const;  // 1 while it is off, or 0
  void scaleTableSizes(double xFactor, double yFactor);
  // The length of a UOR, in which its records measure.
  double getUnitScale() const;
  double getTextStyleUnit() const;  // in those UORs

  // --- regions. Counts may exceed what is there; title and headers come before footers.
  ODDG_TABLE_REGION(TitleRow, titleRows)
  ODDG_TABLE_REGION(HeaderRow, headerRows)
  ODDG_TABLE_REGION(FooterRow, footerRows)
  ODDG_TABLE_REGION(HeaderColumn, headerColumns)
  ODDG_TABLE_REGION(FooterColumn, footerColumns)
  uint32_t getRegionKind(Direction direction, uint32_t index) const;

  // --- text styles, by entry id. Those of regions are for texts that are set from now on; without
  // one (kNoTextStyle) a region has the table's.
  uint32_t getTextStyleId() const { return settings().textStyles[OdDgTableRegion::kBody]; }
  void setTextStyleId(uint32_t entryId);
  ODDG_TABLE_VALUE(uint32_t, get, TitleRowTextStyle, textStyles[OdDgTableRegion::kTitleRow])
  ODDG_TABLE_VALUE(uint32_t, get, HeaderRowTextStyle, textStyles[OdDgTableRegion::kHeaderRow])
  ODDG_TABLE_VALUE(uint32_t, get, FooterRowTextStyle, textStyles[OdDgTableRegion::kFooterRow])
  ODDG_TABLE_VALUE(uint32_t, get, HeaderColTextStyle, textStyles[OdDgTableRegion::kHeaderColumn])
  ODDG_TABLE_VALUE(uint32_t, get, FooterColTextStyle, textStyles[OdDgTableRegion::kFooterColumn])
  uint32_t getTextStyleOfRegion(uint32_t regionKind) const;

  // --- what follows from the table's text style. Rows and columns of the default size follow too.
  void refreshFromTextStyle();
  double getDefaultRowHeight() const { return settings().defaultRowHeight; }
  double getDefaultColumnWidth() const { return settings().defaultColumnWidth; }
  double getBackupTextHeight() const { return settings().backupTextHeight; }
  const OdDgTableCellElement::Margins& getDefaultMargins() const { return settings().margins; }
  double getDefaultMarginTop() const { return settings().margins[OdDgTableCellElement::kTop]; }
  double getDefaultMarginBottom() const {
    return settings().margins[OdDgTableCellElement::kBottom];
  }
  double getDefaultMarginLeft() const { return settings().margins[OdDgTableCellElement::kLeft]; }
  double getDefaultMarginRight() const { return settings().margins[OdDgTableCellElement::kRight]; }
  OdGeVector2d getMinimumCellSize() const;

  // --- fills of the body rows, the first of which is odd
  ODDG_TABLE_VALUE(bool, is, OddRowFillOn, isOddRowFillOn)
  ODDG_TABLE_VALUE(bool, is, EvenRowFillOn, isEvenRowFillOn)
  ODDG_TABLE_VALUE(uint32_t, get, OddRowFillColor, oddRowFillColor)
  ODDG_TABLE_VALUE(uint32_t, get, EvenRowFillColor, evenRowFillColor)
  std::optional<uint32_t> getAlternatingFill(uint32_t row) const;

  // --- edges and texts that don't say otherwise
  uint32_t getDefaultEdgeColor() const { return settings().edgeColor; }
  uint32_t getDefaultEdgeLineStyle() const { return settings().edgeLineStyle; }
  uint32_t getDefaultEdgeWeight() const { return settings().edgeWeight; }
  OdDgTableCellSymbology getDefaultEdge() const;  // that follows these
  void setDefaultEdgeSymbology(uint32_t color, uint32_t lineStyle, uint32_t weight);
  bool isTextColorFollowingDefault() const { return settings().textColorFollows; }
  uint32_t getTextColor() const { return settings().textColor; }
  void setTextColor(uint32_t color, bool followsDefault);
  bool isTextWeightFollowingDefault() const { return settings().textWeightFollows; }
  uint32_t getTextWeight() const { return settings().textWeight; }
  void setTextWeight(uint32_t weight, bool followsDefault);

  // --- with a break type other than 0 it stands in pieces no higher than the break length. Rows
  // that a merge joins stay together.
  ODDG_TABLE_VALUE(uint32_t, get, BreakType, breakType)
  ODDG_TABLE_VALUE(uint32_t, get, BreakPosition, breakPosition)
  ODDG_TABLE_VALUE(double, get, BreakLength, breakLength)
  ODDG_TABLE_VALUE(double, get, BreakGap, breakGap)
  ODDG_TABLE_VALUE(bool, get, RepeatHeaders, repeatsHeaders)
  ODDG_TABLE_VALUE(bool, get, RepeatFooters, repeatsFooters)
  std::vector<std::vector<uint32_t>> breakTable() const;  // the rows of each piece
#undef ODDG_TABLE_VALUE
#undef ODDG_TABLE_REGION

  // --- its records
  uint16_t getSchemaIndex() const { return content().schemaIndex; }
  bool isModified() const;  // since they were read or made
  void setModifiedAll(bool modified);
  void buildFromXAttributes();
  void writeToXAttributes();

  // --- A row, column or cell that is changed has one of these meanwhile. The outermost one opens
  // the table for writing, unless that has been switched off.
  class Change {
   public:
    explicit Change(OdDgTableElement* table);  // may be null
   private:
    OdDgElementPtr opened_;
    std::optional<QScopedValueRollback<bool>> quiet_;
  };
  bool getWriteNotification() const { return notifies_; }
  void setWriteNotification(bool on) { notifies_ = on; }

  // --- as an element
  void copyFrom(const OdRxObject* source) override;    // nothing of its own stays
  OdDgElementPtr convertTo(bool is3d) const override;  // a 3D table becomes a 2D cell
  void copySymbologyTo(OdDgReferenceVisitor& v) override;
  void remapXAttributeIds(OdDgIdMapping& mapping) override;
  void onLoaded() override { buildFromXAttributes(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  friend class OdDgTableBuilder;
  using Strips = std::vector<OdSmartPtr<OdDgTableStrip>>;
  struct Content {
    OdDgTableSettings settings;
    std::array<Strips, 2> strips;  // by direction
    std::vector<Cells> cells;      // by row
    std::vector<OdDgTableElementMerge> merges;
    uint16_t schemaIndex = 1;
    bool isChanged = false;
    bool isUnreadable = false;
  };
  const Content& content() const;
  const OdDgTableSettings& settings() const { return content().settings; }
  const Strips& strips(Direction direction) const { return content().strips[direction]; }
  Content& change();
  void clearContent();
  void contentFields(OdDgFiler& f);
  bool keepsItsRecords() const { return content().isUnreadable && !getRowCount(); }
  void storeRecords(OdDgDatabase* designOfFormer);
  void warn(const char* what) const;
  template <class Each>
  void forEachCell(Each each) const {
    for (const Cells& row : content().cells)
      for (const OdDgTableCellElementPtr& cell : row) each(*cell);
  }

  void scaleSizes(double x, double y, double annotationRatio);
  void takeUnitOfItsPlace();
  void takeSizesOfTextStyle(bool withMargins);

  OdSmartPtr<OdDgTableStrip> createStrip(Direction direction);
  void insert(Direction direction, int32_t index);
  void remove(Direction direction, uint32_t index);
  void joinNewCell(Direction direction, uint32_t index, uint32_t along);
  void closeEdges(Direction direction, uint32_t index);
  OdDgTableCellElement* cellAt(Direction direction, uint32_t index, uint32_t along) const;
  void updateRegionKinds();
  void updateIndices();
  bool canMerge(const OdDgTableElementMerge& merge, uint32_t index) const;
  bool appendMerge(const OdDgTableElementMerge& merge);
  void markMerge(uint32_t index, bool isMerged);
  void rebuildMerges();

  std::vector<uint8_t> data_ = std::vector<uint8_t>(8);  // carried
  Content content_;
  bool isBuilt_ = false;
  mutable double unitScale_ = 0, styleUnit_ = 0;  // 0 until they are known
  bool notifies_ = true;
};
using OdDgTableElementPtr = OdSmartPtr<OdDgTableElement>;
