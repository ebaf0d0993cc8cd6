#include "dgnimport/dimensions/DimensionTexts.h"

#include <cmath>

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/TextContents.h"

namespace TD_DGN_IMPORT {

OdDbObjectId getDimensionTextStyle(const OdDgDimension& d, OdDbDatabase& drawing) {
  const OdDgDimTextInfo info = d.getTextInfo();
  const OdDbObjectId id =
      textStyleFor(d.database(), d.getTextStyleEntryId(), info.font, false, drawing);
  OdGiTextStyle style = giTextStyleOf(*id.get<OdDbTextStyleTableRecord>());
  // A style with a height of its own would make all dimensions that tall.
  if (std::fabs(style.textSize) <= kGeTol) return id;
  style.textSize = 0;
  return getOrCreateTextStyle(drawing, style);
}

// Texts with a look of their own, one behind the other.
static OdString textItems(const OdDgDimension& d, int point, OdDbObjectId styleId,
                          const OdCmColor& color) {
  const OdDgModelPtr model = odDgModelOf(d);
  const double height = std::fabs(d.getTextInfo().textHeight);
  MTextFormatState state{giTextStyleOf(*styleId.get<OdDbTextStyleTableRecord>()), color};
  state.style.textSize = height;
  OdString all;
  for (const auto& item : d.getTextItems(uint32_t(d.getSegmentAt(point)))) {
    OdGiTextStyle style = state.style;
    if (const auto font = item->fontNumber && d.database()
                              ? d.database()->getFontTable()->getFontByNumber(item->fontNumber)
                              : nullptr)
      font->setFontOf(style, item->getBoldFlag(), item->getSlantFlag());
    style.textSize = model ? model->convertUORsToWorkingUnits(item->textHeight) : item->textHeight;
    const bool hasColor = item->getColorFlag();
    all += mTextFormatCodes(
        style,
        hasColor ? dgnColorIndexToCmColor(d.database(), item->extendedProperties().color)
                 : state.color,
        state);
    all += escapeMText(item->text);
    if (item->getExtByte()) all += "\\P";
  }
  return all;
}

OdString buildDimensionText(const OdDgDimension& d, int index, OdDbObjectId style,
                            const OdCmColor& color) {
  const OdDgDimPoint& point = d.getPoint(index);
  const auto own = [&point](OdDgDimPoint::Text text) {
    return point.hasText(text) ? escapeMText(point.getText(text)) : OdString();
  };
  OdString value = own(point.kPrimary).replace("*", "<>");
  if (OdString second = own(point.kSecondary); !second.isEmpty()) {
    if (!value.contains("<>")) second.replace("*", "<>");
    value += "\\X" + second;
  }
  OdString text = textItems(d, index, style, color);
  if (text.isEmpty())
    text = value;
  else
    text.replace("*", value.isEmpty() ? OdString("<>") : value);
  if (d.getFlag(kDimUnderlineText)) text = "\\L" + (text.isEmpty() ? OdString("<>") : text);
  return text;
}

}  // namespace TD_DGN_IMPORT
