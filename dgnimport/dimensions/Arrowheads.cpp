/*
 * Chooses the block that a drawing puts at the end of a dimension line for a terminator of the
 * design, and adapts the size to it. getDimensionArrowBlock first looks for a replacement that the
 * dimension names: a symbol of a font, for which getSymbolArrowBlock finds or makes a block, or a
 * cell that has been imported as one. Where there is none, it takes a standard arrowhead by kind
 * and mode. The size is both input and output and may be multiplied, so a caller must hand in a
 * fresh one for each call.
 */
#include "dgnimport/dimensions/Arrowheads.h"

#include "dgn/source/db/OdDgDefinitionsScale.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/dimensions/DimensionNumbers.h"
#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbText.h"

namespace TD_DGN_IMPORT {

namespace {

// A block with one letter, called after the font and the letter's number. A cell or another symbol
// may have that name already; the comment tells them apart.
OdDbObjectId getSymbolArrowBlock(uint32_t fontNumber, uint32_t character, OdDgDatabase& design,
                                 OdDbDatabase& drawing) {
  const auto font = design.getFontTable()->getFontOrDefault(fontNumber);
  const OdString fontName = font ? font->getName() : OdString();
  const OdString wanted = odDbValidName(fontName + OdString::number(character));
  const OdString comment = "Symbol " + OdString::number(character) + " of the font " + fontName;
  OdString name = wanted;
  // Tries the name, then the name with _1, _2 and so on, until one is free or belongs to a block
  // with this comment. So the same symbol asked for twice gives one block.
  for (int n = 1; const OdDbObjectId id = drawing.table(OdDbFields::kBlocks)->getAt(name); ++n) {
    if (id.get<OdDbBlockTableRecord>()->comments() == comment) return id;
    name = wanted + '_' + OdString::number(n);
  }
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kBlocks, name);
  id.get<OdDbBlockTableRecord>()->setComments(comment);
  const auto text = odNew<OdDbText>();
  id.get<OdDbBlockTableRecord>()->appendOdDbEntity(text);
  const char32_t letter = character;
  text->setTextString(QString::fromUcs4(&letter, 1));
  // One unit high, so that the arrowhead's size becomes the height of the letter.
  text->setHeight(1);
  OdGiTextStyle style;
  if (font) font->setFontOf(style, false, false);
  // A style with no height of its own leaves the height to the text.
  style.textSize = 0;
  text->setTextStyle(getOrCreateTextStyle(drawing, style));
  text->setHorizontalMode(OdDb::kTextRight);
  text->setVerticalMode(OdDb::kTextVertMid);
  text->adjustAlignment();
  return id;
}

// For an arrowhead mode: 0 open, 1 and 3 closed, 2 filled.
const char* arrowheadName(uint32_t mode) {
  return mode == 0 ? "_OPEN" : mode == 2 ? "" : "_CLOSEDBLANK";
}

}  // namespace

OdDbObjectId getDimensionArrowBlock(uint32_t terminator, const OdDgDimension& dimension,
                                    OdDbDatabase& drawing, double& size) {
  if (terminator == kDimNoTerminator || terminator > kDimDot)
    return odDbArrowhead(drawing, "_NONE");
  const auto kind = OdDgDimTerminator(terminator);
  const auto option = dimension.getOption<OdDgDimOptionTerminators>();
  OdDgDatabase* design = dimension.database();
  // Without the option or the design this is kNone, so both can be used below once it is anything
  // else.
  const auto replacement =
      option && design ? option->getReplacement(kind) : OdDgDimOptionTerminators::kNone;
  if (replacement == OdDgDimOptionTerminators::kSymbol)
    return getSymbolArrowBlock(option->getSymbolFont(kind), option->getSymbolChar(kind), *design,
                               drawing);
  if (replacement != OdDgDimOptionTerminators::kNone) {
    const OdDgElementId cell = design->getElementId(option->getCellId(kind));
    const OdDbObjectId id = OdDgnImportContext::current().getImportedObjectId(cell);
    // A cell that gave no block falls through to the standard arrowheads, with the size untouched.
    if (const auto* block = id.get<OdDbBlockTableRecord>()) {
      OdGeExtents3d e;
      if (replacement == OdDgDimOptionTerminators::kScaledCell) {
        size = dimensionLength(dimension, option->getTerminatorScale()) /
               odDgDefinitionsScale(*design);
      } else if (block->getGeomExtents(e) == eOk) {
        // The size scales the block: to be 2 across, a cell 4 wide gets 2 / 4 = 0.5. One without
        // extent gets 1.
        const double extent = std::max(e.max.x - e.min.x, e.max.y - e.min.y);
        size = extent > kGeTol ? size / extent : 1;
      }
      return id;
    }
  }

  const uint32_t mode = dimension.getFlag(kDimArrowheadMode);
  switch (kind) {
    case kDimStroke:
      return odDbArrowhead(drawing, "_OBLIQUE");
    case kDimOrigin:
      size *= 0.7;
      return odDbArrowhead(drawing, "_ORIGIN");
    case kDimDot:
      size *= 0.2;
      return odDbArrowhead(drawing, mode == 2 ? "_DOT" : "_ORIGIN");
    default:
      return odDbArrowhead(drawing, arrowheadName(mode));
  }
}

}  // namespace TD_DGN_IMPORT
