// The labels and symbols of a terrain, in a text style of the design.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "kit/graphics/OdGiTextStyle.h"

// The text style of an entry id, or else the settings for new texts.
OdDgTextStyleTableRecordPtr odDgTerrainTextStyle(const OdDgDatabase& database, uint32_t entryId);

// What is by cell leaves the traits as they are.
void odDgApplyTerrainLook(const OdDgGraphicsElement& terrain, const SymbologyRecord& look,
                          const OdDgLevelTableRecord* level, OdGiSubEntityTraits& traits);

// While it lives, the traits have the colour of the text style. The terrain has a database.
class OdDgTerrainText {
 public:
  // The factor is that from the lengths of the style into those of the drawing.
  OdDgTerrainText(const OdDgGraphicsElement& terrain, OdGiWorldDraw& draw, uint32_t textStyle,
                  const OdDgLevelTableRecord* level, double factor);

  double height() const { return style_.textSize; }
  double widthOf(const OdString& text) const;
  // Of the style, and for superscript and subscript; callers add it.
  const OdGeVector3d& offset() const { return offset_; }

  // In plan, with the style's background and lines.
  void draw(const OdString& text, const OdGePoint3d& position,
            const OdGeVector3d& direction = OdGeVector3d::kXAxis) const;

 private:
  bool has(uint32_t flags) const { return (settings_.textFlags & flags) == flags; }
  void drawDecorations(const OdString& text, const OdGePoint3d& position,
                       const OdGeVector3d& direction) const;

  const OdDgGraphicsElement& terrain_;
  OdGiWorldDraw& draw_;
  const OdDgLevelTableRecord* level_;
  const OdGiSavedTraits saved_;
  TextStyleData settings_;  // in the units of the drawing
  OdGiTextStyle style_;
  OdGeVector3d offset_;
};
