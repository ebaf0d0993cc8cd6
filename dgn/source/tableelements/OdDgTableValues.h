// The small values that tables are made of.
#pragma once

#include <tuple>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/io/OdDgFiler.h"

// The region kind of a row, a column or a cell. A cell has that of its row, unless that is the
// body.
namespace OdDgTableRegion {
enum Kind : uint32_t { kBody, kTitleRow, kHeaderRow, kFooterRow, kHeaderColumn, kFooterColumn };
}

// Where the next piece of a broken table stands. The last one is to the right, two default rows
// away.
namespace OdDgTableBreak {
enum Position : uint32_t { kRight, kLeft, kAbove, kBelow, kManual };
}

// What an edge of a cell looks like. A value that is set no longer follows the table's default.
class OdDgTableCellSymbology {
 public:
  static constexpr uint32_t kLineStyleByLevel = 0x7FFFFFFF;

  uint32_t getColorIndex() const { return color_; }
  void setColorIndex(uint32_t color) {
    color_ = color;
    colorFollows_ = false;
  }
  uint32_t getLineStyleId() const { return lineStyle_; }
  void setLineStyleId(uint32_t entryId) {
    lineStyle_ = entryId;
    lineStyleFollows_ = false;
  }
  uint32_t getLineWeight() const { return weight_; }
  void setLineWeight(uint32_t weight) {
    weight_ = weight;
    weightFollows_ = false;
  }
  ODDG_PLAIN(bool, Visible, visible_)
  ODDG_PLAIN(bool, ColorFollowsDefault, colorFollows_)
  ODDG_PLAIN(bool, LineStyleFollowsDefault, lineStyleFollows_)
  ODDG_PLAIN(bool, LineWeightFollowsDefault, weightFollows_)

  // Takes those of the values that it follows.
  void applyDefaults(uint32_t color, uint32_t lineStyle, uint32_t weight) {
    if (colorFollows_) color_ = color;
    if (lineStyleFollows_) lineStyle_ = lineStyle;
    if (weightFollows_) weight_ = weight;
  }

  void fields(OdDgFiler& f) {
    for (uint32_t* value : {&color_, &lineStyle_, &weight_}) f.u32(*value);
    for (bool* flag : {&visible_, &colorFollows_, &lineStyleFollows_, &weightFollows_}) f.u8(*flag);
  }

 private:
  auto key() const {
    return std::tuple(visible_, colorFollows_, lineStyleFollows_, weightFollows_,
                      colorFollows_ ? 0 : color_, lineStyleFollows_ ? 0 : lineStyle_,
                      weightFollows_ ? 0 : weight_);
  }

 public:
  // Values that follow the default don't count.
  bool operator==(const OdDgTableCellSymbology& other) const { return key() == other.key(); }
  bool operator<(const OdDgTableCellSymbology& other) const { return key() < other.key(); }

 private:
  uint32_t color_ = kDgByLevel, lineStyle_ = kLineStyleByLevel, weight_ = kDgByLevel;
  bool visible_ = true;
  bool colorFollows_ = true, lineStyleFollows_ = true, weightFollows_ = true;
};

// Cells that are one.
struct OdDgTableElementMerge {
  uint32_t firstRow = 0, firstColumn = 0, rowCount = 1, columnCount = 1;
  bool operator==(const OdDgTableElementMerge& o) const {
    return std::tie(firstRow, firstColumn, rowCount, columnCount) ==
           std::tie(o.firstRow, o.firstColumn, o.rowCount, o.columnCount);
  }
};

// Shows an id to a visitor, as odDgVisit(v, &OdDgReferenceVisitor::color, index). True when that
// has changed it.
inline bool odDgVisit(OdDgReferenceVisitor& v, void (OdDgReferenceVisitor::*kind)(uint32_t&),
                      uint32_t& id) {
  const uint32_t before = id;
  (v.*kind)(id);
  return id != before;
}
