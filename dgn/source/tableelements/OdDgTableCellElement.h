// One cell of a table. It belongs to the table: changing it opens that for writing.
//
// Its text is there twice: as the XML block that is stored, and as a text node that is measured and
// drawn. Each is made from the other one when it is needed.
#pragma once

#include <array>
#include <map>
#include <optional>

#include "dgn/source/tableelements/OdDgTableValues.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

class OdDgCellTableElementSchema;
class OdDgTableElement;
struct OdDgTableTextScaling;

class OdDgTableCellElement : public OdRxObject {
  ODRX_DECLARE(OdDgTableCellElement, OdRxObject)
  enum Side { kTop, kBottom, kLeft, kRight };
  static constexpr Side kSides[] = {kTop, kBottom, kLeft, kRight};
  using Margins = std::array<double, 4>;  // by side

  // --- its place, which the table keeps right
  ODDG_PLAIN(uint32_t, RegionKind, regionKind_)
  ODDG_PLAIN(uint32_t, RowIndex, row_)
  ODDG_PLAIN(uint32_t, ColumnIndex, column_)
  ODDG_PLAIN(double, Width, width_)  // its own, also in a merge
  ODDG_PLAIN(double, Height, height_)
  enum MergeState : uint32_t { kNotMerged, kMergeOrigin, kCovered };
  ODDG_PLAIN(uint32_t, MergeState, mergeState_)
  ODDG_PLAIN(uint32_t, MergeIndex, mergeIndex_)
  bool isMerged() const { return mergeState_ != kNotMerged; }
  OdDgTableElement* getTable() const { return table_; }  // null once it has left it
  void setTable(OdDgTableElement* table) { table_ = table; }
  OdDgElementId getTableId() const;
  bool isModified() const { return isModified_; }
  void setModified(bool modified) { isModified_ = modified; }
  // As an empty cell of the table. A size of 0 is that of its column or row.
  void initialize(uint32_t row, uint32_t column, OdDgTableElement* table, double width,
                  double height, bool applyDefaultEdges);
  void updateRegionKind(const OdDgTableElement& table);

  // --- edges. Setting one changes the neighbour's as well, and does nothing inside of a merge;
  // storing one does no more than that.
  const OdDgTableCellSymbology& getEdge(Side side) const { return edges_[side]; }
  void setEdge(Side side, const OdDgTableCellSymbology& symbology);
  void storeEdge(Side side, const OdDgTableCellSymbology& symbology) { edges_[side] = symbology; }
#define ODDG_CELL_SIDE(Name)                                                              \
  OdDgTableCellSymbology get##Name##EdgeSymbology() const { return edges_[k##Name]; }     \
  void set##Name##EdgeSymbology(const OdDgTableCellSymbology& s) { setEdge(k##Name, s); } \
  void store##Name##Edge(const OdDgTableCellSymbology& s) { storeEdge(k##Name, s); }      \
  ODDG_PLAIN(double, Name##Margin, margins_[k##Name])
  ODDG_CELL_SIDE(Top)
  ODDG_CELL_SIDE(Bottom)
  ODDG_CELL_SIDE(Left)
  ODDG_CELL_SIDE(Right)
#undef ODDG_CELL_SIDE

  // --- margins, from the table's defaults: none, those of top and bottom at the sides too, all
  // four, or that of top and left together all around
  enum MarginMode : uint32_t { kNoMargins, kNarrowMargins, kDefaultMargins, kWideMargins };
  uint32_t getMarginMode() const { return marginMode_; }
  void setMarginMode(uint32_t mode);

  // --- its own fill
  bool isFilled() const { return isFilled_; }
  void setFilled(bool filled);
  uint32_t getFillColor() const { return fillColor_; }
  void setFillColor(uint32_t color);  // turns the fill on

  // --- text. Row and column grow to hold it, unless the cell is merged.
  bool hasText() const { return hasText_; }
  void setHasText(bool shown);
  OdDgTextNode3dPtr getTextElement() const;            // a copy; null without text
  void setTextElement(const OdDgTextNode3dPtr& node);  // which is the cell's from now on
  void setText(const OdString& text);  // in the style of its region; needs a database
  // 0 to 8: left, centre and right, each at the top, in the middle and at the bottom.
  uint32_t getAlignment() const { return alignment_; }
  void setAlignment(uint32_t alignment);
  enum Orientation : uint32_t { kHorizontal, kClockwise, kCounterClockwise, kVertical };
  uint32_t getOrientation() const { return orientation_; }
  void setOrientation(uint32_t orientation);
  double getTextDescent() const;  // below its last line; it keeps that far from the margins
  double getMinimumHeight() const;
  double getMinimumWidth() const;
  void buildTextFromTextBlock() const;  // unless that has been done
  // Makes a block say the cell's alignment and whether it is vertical.
  void updateTextBlockProperties(OdDgXmlPropertyList& block) const;

  // --- drawing, from its upper left corner along the table's axes
  void draw(const OdGePoint3d& corner, const OdGeVector3d& x, const OdGeVector3d& y,
            OdGiWorldDraw& worldDraw, bool isFirstRowOfPiece) const;
  void explode(const OdGePoint3d& corner, const OdGeVector3d& x, const OdGeVector3d& y,
               std::vector<OdDgElementPtr>& into) const;

  // --- for its table
  using FillMap = std::map<uint32_t, uint32_t>;
  void readCellDataRecord(const OdDgCellTableElementSchema& record, const FillMap& colorsByKey);
  // False when the cell needs no record.
  bool writeCellDataRecord(OdDgCellTableElementSchema& record, const FillMap& keysByColor);
  void fields(OdDgFiler& f);
  void copyFrom(const OdRxObject* source) override;  // of a cell; the table stays
  void scale(double factor);                         // a change of units
  void scaleMargins(double x, double y);
  void scaleTextBlock(const OdDgTableTextScaling& by);
  void copySymbologyTo(OdDgReferenceVisitor& v);

 private:
  class Painter;
  class Drawing;
  class Exploding;
  struct Frame;
  void paint(const Frame& frame, bool isFirstRowOfPiece, Painter& painter) const;
  bool paintFill(const Frame& frame, Painter& painter) const;
  OdGeVector2d getRegionSize() const;
  OdDgTextNode3dPtr placedText(const Frame& frame) const;

  OdDgDatabase* database() const;
  OdGeVector2d getContentSize() const;
  void growToContent();
  void fitText();
  void buildTextBlockFromText();

  std::array<OdDgTableCellSymbology, 4> edges_;
  uint32_t marginMode_ = kDefaultMargins;
  Margins margins_ = {0.05, 0.05, 0.1, 0.1};
  uint32_t alignment_ = 0, orientation_ = kHorizontal;
  uint32_t mergeState_ = kNotMerged, mergeIndex_ = 0;
  bool isFilled_ = false;
  uint32_t fillColor_ = 0;
  bool hasText_ = false, isModified_ = true;
  uint32_t regionKind_ = OdDgTableRegion::kBody, row_ = 0, column_ = 0;
  double width_ = 1, height_ = 1;
  OdDgTableElement* table_ = nullptr;

  OdDgXmlPropertyList textBlock_;
  mutable OdDgTextNode3dPtr textNode_;  // its lower left corner is its origin
  mutable OdDgTextNode::Block textSize_;
  mutable bool isTextPending_ = false;  // the node has to be made from the block
  bool isBlockStale_ = false;           // the block has to be made from the node
};
using OdDgTableCellElementPtr = OdSmartPtr<OdDgTableCellElement>;
