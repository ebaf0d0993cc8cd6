#include "dgnimport/TextContents.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/Fonts.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Symbology.h"

namespace TD_DGN_IMPORT {

namespace {

OdDgTextStyleTableRecordPtr styleRecordOf(const OdDgTextExtendedProperties& text) {
  return text.database() && text.getTextStyleFlag()
             ? text.database()->getTextStyleTable()->openRecord(text.getTextStyleId())
             : nullptr;
}

// "\H2.000000x;"
OdString numberCode(char letter, double value, const char* end = ";") {
  return QStringLiteral("\\") + letter + QString::number(value, 'f', 6) + end;
}

bool differ(double a, double b) {
  return std::fabs(a - b) > 1e-4 * std::max(std::fabs(a), std::fabs(b));
}

OdCmColor colorOf(const OdDgText& text) {
  uint32_t color = text.getColorIndex(), weight = 0, style = 0;
  const OdDgViewPtr& view = OdDgnImportContext::current().activeView;
  if (view && view->getLevelSymbologyFlag())
    applyLevelOverrideSymbology(text.getLevelId(), color, weight, style);
  return dgnColorIndexToCmColor(text.database(), color);
}

}  // namespace

OdString mTextFormatCodes(OdGiTextStyle style, const OdCmColor& color, MTextFormatState& state) {
  OdString run;
  if (const OdString font = fontCode(style); font != fontCode(state.style)) run += font;
  if (style.underlined != state.style.underlined) run += style.underlined ? "\\L" : "\\l";
  if (style.overlined != state.style.overlined) run += style.overlined ? "\\O" : "\\o";
  if (color != state.color) {
    // Blue lies in the highest byte of a true colour.
    run += color.method() == OdCmColor::kByColor
               ? odFormat("\\c%d;", color.blue() << 16 | color.green() << 8 | color.red())
               : odFormat("\\C%d;", color.colorIndex());
    state.color = color;
  }
  // Heights are told as factors of the one before.
  if (style.textSize > kGeTol && state.style.textSize > kGeTol) {
    if (differ(style.textSize, state.style.textSize))
      run += numberCode('H', style.textSize / state.style.textSize, "x;");
  } else {
    style.textSize = state.style.textSize;
  }
  if (std::fabs(style.obliquingAngle - state.style.obliquingAngle) > 1e-4)
    run += numberCode('Q', style.obliquingAngle * 180 / kPi);
  if (differ(style.widthFactor, state.style.widthFactor)) run += numberCode('W', style.widthFactor);
  if (differ(style.tracking, state.style.tracking)) run += numberCode('T', style.tracking);
  state.style = style;
  return run;
}

namespace {

OdString textToMTextRun(const OdDgText& text, MTextFormatState& state) {
  OdGiTextStyle style = text.getGiTextStyle();
  style.underlined = isTextUnderlined(text);
  style.overlined = isTextOverlined(text);
  return mTextFormatCodes(style, colorOf(text), state) + escapeMText(lettersOf(text));
}

// A break that the text tells itself may be told once more here.
OdString whiteSpaceToMText(const OdDgElement& element, bool afterBreak) {
  OdString space;
  if (const auto linkage = element.findLinkage<OdDgTextWhiteSpaceLinkage>())
    for (auto code : linkage->codes) {
      if (code == linkage->kTab)
        space += '\t';
      else if (!std::exchange(afterBreak, false))
        space += "\\P";
    }
  return space;
}

OdString tabStops(const OdDgTextNode& node) {
  auto linkage = node.findLinkage<OdDgTextIndentationLinkage>();
  node.components()->forEach(kOdDgForRead, [&linkage](const OdDgElement& text) {
    if (!linkage) linkage = text.findLinkage<OdDgTextIndentationLinkage>();
  });
  if (!linkage || linkage->tabStops.empty()) return {};
  const OdDgModelPtr model = odDgModelOf(node);
  std::vector<double> stops = linkage->tabStops;
  std::sort(stops.begin(), stops.end());
  QStringList texts;
  for (double stop : stops)
    texts << QString::number(model ? model->convertUORsToWorkingUnits(stop) : stop, 'g', 10);
  return "\\pt " + texts.join(',') + ';';
}

}  // namespace

OdString lettersOf(const OdDgText& text) {
  OdString letters = text.getText();
  if (OdDgnImportContext::current().options().convertEmptyDataFieldsToSpaces) return letters;
  for (int i = 0; i < text.getEnterDataFieldCount(); ++i) {
    const OdDgText::EnterDataField field = text.getEnterDataField(i);
    const int first = std::max<int>(field.start, 1) - 1;
    for (int at = first; at < first + field.length && at < letters.size(); ++at)
      if (letters[at] == ' ') letters[at] = '_';
  }
  return letters;
}

bool isTextUnderlined(const OdDgTextExtendedProperties& text) {
  const auto style = text.getUnderlineOverride() ? nullptr : styleRecordOf(text);
  return style ? style->getUnderline() : text.getUnderlineFlag();
}

bool isTextOverlined(const OdDgTextExtendedProperties& text) {
  const auto style = text.getOverlineOverride() ? nullptr : styleRecordOf(text);
  return style ? style->getOverline() : text.getOverlineFlag();
}

OdString textNodeToMTextContents(const OdDgTextNode& node, MTextFormatState state) {
  OdString contents = tabStops(node) + whiteSpaceToMText(node, false);
  node.components()->forEach(kOdDgForRead, [&](const OdDgElement& child) {
    const auto& text = static_cast<const OdDgText&>(child);
    contents += textToMTextRun(text, state);
    if (text.isEndOfParagraph()) contents += "\\P";
    contents += whiteSpaceToMText(text, text.isEndOfParagraph());
  });
  while (contents.endsWith("\\P") && !contents.endsWith("\\\\P")) contents.chop(2);
  return contents;
}

OdDbObjectId textStyleFor(OdDgDatabase* design, uint32_t styleEntryId, uint32_t fontEntryId,
                          bool vertical, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const auto record =
      design && styleEntryId ? design->getTextStyleTable()->openRecord(styleEntryId) : nullptr;
  if (record && record->getFontEntryId() == fontEntryId)
    if (const OdDbObjectId id = context.getImportedObjectId(record->elementId())) return id;

  const auto font = design ? design->getFontTable()->getFontOrDefault(fontEntryId) : nullptr;
  if (!font) return drawing.getTextStyleStandardId();
  const OdString name = odDbValidName((vertical ? "Style-V-" : "Style-") + font->getName());
  if (const OdDbObjectId present = drawing.table(OdDbFields::kTextStyles)->getAt(name)) {
    if (context.importer) context.importer->flagResourceUsed(present);
    return present;
  }
  OdGiTextStyle style;
  font->setFontOf(style, false, false);
  style.vertical = vertical;
  style.textSize = 0;  // each text has its own
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kTextStyles, name);
  applyGiTextStyle(style, *id.get<OdDbTextStyleTableRecord>());
  return id;
}

void placeText(OdDbText& text, const OdGeMatrix3d& axes, int justification,
               const OdGePoint3d& point) {
  const OdGeVector3d normal = axes.axis(2).normal();
  text.setNormal(normal);
  text.setRotation(normal.perpVector().angleTo(axes.axis(0), normal));
  const OdDgTextAnchor anchor(justification);
  text.setHorizontalMode(OdDb::TextHorzMode(anchor.along * 2));
  text.setVerticalMode(anchor.up == 1     ? OdDb::kTextTop
                       : anchor.up == 0.5 ? OdDb::kTextVertMid
                                          : OdDb::kTextBase);
  text.setPosition(point);
  text.setAlignmentPoint(point);
}

}  // namespace TD_DGN_IMPORT
