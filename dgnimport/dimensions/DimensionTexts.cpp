/*
 * Finds the text style for a dimension's letters and builds the text that replaces or surrounds
 * its measured value. Text styles are derived from an existing one and reused by name. The text is
 * put together from the point's own strings and the formatted items of its segment, in which "*"
 * marks the value; drawings write "<>" for it.
 */
#include "dgnimport/dimensions/DimensionTexts.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/tables/OdDgFontTable.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/TextContents.h"
#include "dgnimport/dimensions/DimensionNumbers.h"
#include "kit/database/OdDbMText.h"

namespace TD_DGN_IMPORT {

// A text style like another, for letters of these proportions. It has no height: that would make
// all dimensions so tall. Only shape fonts can be vertical.
static OdDbObjectId getSizelessTextStyle(OdDbObjectId base, double width, double height,
                                         bool vertical) {
  const auto& record = *base.get<OdDbTextStyleTableRecord>();
  OdDbDatabase& drawing = *record.database();
  OdGiTextStyle style = giTextStyleOf(record);
  // A width of 2 at a height of 4 gives 0.5. Where the ratio isn't positive, letters keep their
  // normal width.
  const double factor = width / height > 0 ? std::clamp(width / height, 0.01, 100.0) : 1;
  vertical = vertical && style.isShapeFont();
  if (std::fabs(style.textSize) <= kGeTol && std::fabs(style.widthFactor - factor) < 1e-4 &&
      style.vertical == vertical)
    return base;

  // The name tells all that sets the style apart from its base, as in "Standard-Dim-0.5-V".
  // Dimensions with the same proportions so find one record instead of adding more.
  const OdString name =
      record.getName() + "-Dim-" + OdString::number(factor, 'g', 4) + (vertical ? "-V" : "");
  if (const OdDbObjectId present = drawing.table(OdDbFields::kTextStyles)->getAt(name))
    return present;
  style.textSize = 0;
  style.widthFactor = factor;
  style.vertical = vertical;
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kTextStyles, name);
  applyGiTextStyle(style, *id.get<OdDbTextStyleTableRecord>());
  return id;
}

OdDbObjectId getDimensionTextStyle(const OdDgDimension& d, OdDbDatabase& drawing) {
  const OdDgDimTextInfo info = d.getTextInfo();
  return getSizelessTextStyle(
      textStyleFor(d.database(), d.getTextStyleEntryId(), info.font, {}, drawing), info.textWidth,
      info.textHeight, d.getTool(kDimFitOutsideMode) == 1);
}

// Texts with a look of their own, one behind the other.
static OdString textItems(const OdDgDimension& d, int point, OdDbObjectId styleId,
                          const OdCmColor& color) {
  const double height = std::fabs(d.getTextInfo().textHeight);
  MTextFormatState state{giTextStyleOf(*styleId.get<OdDbTextStyleTableRecord>()), color};
  state.style.textSize = height;
  MTextContents all(state);
  // The items belong to a segment, not to a point, so the point is first translated.
  for (const auto& item : d.getTextItems(uint32_t(d.getSegmentAt(point)))) {
    OdGiTextStyle style = state.style;
    if (const auto font = item->getFontNumber() && d.database()
                              ? d.database()->getFontTable()->getFontByNumber(item->getFontNumber())
                              : nullptr)
      font->setFontOf(style, item->getBoldFlag(), item->getSlantFlag());
    style.textSize = dimensionLength(d, item->getTextHeight());
    const OdCmColor own =
        item->getColorFlag() ? dgnColorIndexToCmColor(d.database(), item->getTextColor()) : color;
    all.add(
        {style, own, lettersInOtherFonts(d.database(), item->getFontNumber(), item->getItemText())},
        *item);
    // An item may end several lines at once, which leaves blank lines.
    for (int ends = item->getLineEndCount(); ends; --ends) all.addSpace("\\P");
  }
  return all.text();
}

OdString buildDimensionText(const OdDgDimension& d, int index, OdDbObjectId style,
                            const OdCmColor& color) {
  // Of a dimension that was a drawing's, the design may show what it said there.
  if (const OdString shown = d.getProxyText(); !shown.isEmpty()) return escapeMText(shown);
  const OdDgDimPoint& point = d.getPoint(index);
  const auto own = [&point](OdDgDimPoint::Text text) {
    return point.hasText(text) ? escapeMText(point.getText(text)) : OdString();
  };
  // Escaping comes before the replacement, so that only the user's characters are escaped.
  OdString value = own(point.kPrimary).replace("*", "<>");
  if (OdString second = own(point.kSecondary); !second.isEmpty()) {
    // The second text gets the value only if the first one hasn't got it.
    if (!value.contains("<>")) second.replace("*", "<>");
    value += "\\X" + second;
  }
  // Items have precedence, and each "*" in them takes the point's own text: "* typ." with nothing
  // of its own at the point becomes "<> typ.".
  OdString text = textItems(d, index, style, color);
  if (text.isEmpty())
    text = value;
  else
    text.replace("*", value.isEmpty() ? OdString("<>") : value);
  // An empty text means the value alone, which leaves nothing to underline, so the placeholder is
  // written out: "\L<>".
  if (d.getFlag(kDimUnderlineText)) text = "\\L" + (text.isEmpty() ? OdString("<>") : text);
  return text;
}

}  // namespace TD_DGN_IMPORT
