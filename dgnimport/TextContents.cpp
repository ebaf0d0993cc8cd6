/*
 * Turns the texts of a design into what drawings need: contents with format codes for text nodes,
 * text styles, and placements for single texts. For a node, getTextNodeTextStyle picks the style
 * and fills the state that formatting starts from; textNodeToMTextContents takes that state and
 * goes through the texts in order, adding a run for each and the white space around it. Letters,
 * font and stretch come from the same small functions for every run. The options and the styles
 * imported so far are read from the current import context.
 */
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

// A letter is taken to be seven tenths of the text's width wide.
double trackingOf(const OdGiTextStyle& style) {
  const double letter = 0.7 * style.textSize * style.widthFactor;
  // The negated test also stops a width that is NaN or negative, which couldn't serve as a
  // divisor.
  if (style.characterSpacing == 0 || !(letter > kGeTol)) return style.tracking;
  // In a fixed width the spacing is the whole step from letter to letter, else it is added to the
  // letter. Size 2 and spacing 0.7 give 2.1 / 1.4 = 1.5; in a fixed width 0.7 / 1.4 = 0.5, raised
  // to 0.75.
  const double step = style.fixedWidth ? style.characterSpacing : letter + style.characterSpacing;
  return std::clamp(step / letter, 0.75, 4.0);  // as far as the code goes
}

MTextContents::Run runOf(const OdDgText& text) {
  OdGiTextStyle style = shownStyleOf(text);
  style.underlined = text.isUnderlined();
  style.overlined = text.isOverlined();
  // Must follow shownStyleOf, since the letter's width depends on the stretch that is added there.
  style.tracking = trackingOf(style);
  if (text.getCodePageFlag())
    style.charset = codePageToCharset(odCodePageFromWindows(int(text.getCodePage())));
  return {style, getTextColor(text), lettersOf(text), 3};
}

// A break that the text tells itself may be told once more here.
OdString textWhiteSpaceToMText(const OdDgElement& element, bool afterBreak) {
  OdString space;
  for (const OdDgAttributeLinkagePtr& linkage :
       element.getLinkages(OdDgTextWhiteSpaceLinkage::kPrimaryId))
    if (const auto white = OdDgTextWhiteSpaceLinkage::cast(linkage.get()))
      for (auto code : white->codes()) {
        // The exchange swallows one break at most: behind a break, the codes break, break, tab
        // give "\P" and a tab.
        if (code == white->kTab)
          space += '\t';
        else if (!std::exchange(afterBreak, false))
          space += "\\P";
      }
  return space;
}

OdString spaceBehind(const OdDgText& text) {
  const OdString space = textWhiteSpaceToMText(text, text.isEndOfParagraph());
  // Line ends already told by the white space aren't told again, and the end of a paragraph gives
  // at least one. Two line ends with one "\P" in the space leave one to add. The maximum also
  // keeps the count from going below 0.
  const int breaks =
      std::max(text.getLineEndCount() - space.count("\\P"), int(text.isEndOfParagraph()));
  return OdString("\\P").repeated(breaks) + space;
}

OdString textNodeTabStops(const OdDgTextNode& node, double lengthOfUor) {
  auto linkage = node.findLinkage<OdDgTextIndentationLinkage>();
  // The node's own tab stops win; failing those, the first text that has some speaks for the whole
  // node.
  node.components()->forEach(kOdDgForRead, [&linkage](const OdDgElement& text) {
    if (!linkage) linkage = text.findLinkage<OdDgTextIndentationLinkage>();
  });
  if (!linkage || linkage->tabStops().empty()) return {};
  const OdDgModelPtr model = odDgModelOf(node);
  // A copy, because it gets sorted and the linkage shouldn't change.
  std::vector<double> stops = linkage->tabStops();
  std::sort(stops.begin(), stops.end());
  QStringList texts;
  for (double stop : stops) {
    // Six decimals are always written, so cutting zeros stops at the point at the latest:
    // 100.000000 becomes 100 and not 1. Stops at 12.5 and 3 give "\pt 3,12.5;".
    OdString number = QString::number(
        model ? model->convertUORsToWorkingUnits(stop) : stop * lengthOfUor, 'f', 6);
    while (number.endsWith('0')) number.chop(1);
    if (number.endsWith('.')) number.chop(1);
    texts << number;
  }
  return "\\pt " + texts.join(',') + ';';
}

// Where the design has wrapped a line, only the places of the texts tell it.
bool liesOnAnotherLine(const OdDgText& text, const OdDgText& before, const OdDgTextNode& node) {
  // A denominator stands lower than its numerator without starting a line.
  if (text.getFractionSection() == text.kDenominator) return false;
  const bool hasFraction = text.getFractionSection() || before.getFractionSection();
  const OdGeVector3d step = text.getOrigin() - before.getOrigin();
  const bool isVertical = node.getVerticalFlag();
  const OdGeMatrix3d axes = node.getAxes();
  // Next to a fraction the height says nothing about lines, so a new one is recognized by a step
  // back of more than a character's width.
  if (hasFraction) return step.dot(axes.axis(0)) < -std::fabs(before.getLengthMultiplier());
  const double size = isVertical ? std::max(std::fabs(text.getLengthMultiplier()),
                                            std::fabs(before.getLengthMultiplier()))
                                 : std::max(std::fabs(text.getHeightMultiplier()),
                                            std::fabs(before.getHeightMultiplier()));
  // Lines follow each other along Y, or along X in vertical text. With a height of 10, a shift of
  // 5 is still a raised or lowered text and one of 8 is a new line.
  return std::fabs(step.dot(axes.axis(isVertical ? 0 : 1))) > 0.75 * size;
}

}  // namespace

int codePageToCharset(OdCodePageId codePage) {
  constexpr int kDefaultCharset = 1;
  constexpr std::pair<OdCodePageId, int> kCharsets[] = {
      {28, 238}, {29, 204}, {30, 0},   {32, 161}, {33, 162}, {34, 177}, {35, 178},
      {36, 186}, {37, 222}, {38, 128}, {39, 134}, {40, 129}, {41, 136}};
  // A code page that isn't in the table gets the default charset.
  for (const auto& [known, charset] : kCharsets)
    if (known == codePage) return charset;
  return kDefaultCharset;
}

OdString getTextFontInfo(const OdDgTextBase& text, bool& isTrueType) {
  // A text outside a design has no font table to ask; it gets an empty name, which
  // getTextNodeTextStyle takes as having no font.
  const auto font = text.database()
                        ? text.database()->getFontTable()->getFontOrDefault(text.getFontEntryId())
                        : nullptr;
  isTrueType = font && font->getType() == font->kTrueType;
  return font ? font->getName() : OdString();
}

OdDbObjectId getTextNodeTextStyle(const OdDgTextNode& node, double height, OdDbDatabase& drawing,
                                  MTextFormatState& state) {
  OdGiTextStyle wanted = node.getGiTextStyle();
  wanted.textSize = height;
  bool isTrueType = false;
  OdDbObjectId id = getTextFontInfo(node, isTrueType).isEmpty()
                        ? drawing.getTextStyleStandardId()
                        : findTextStyleOfAnySize(drawing, wanted);
  // Reached with no id when the drawing has no style that fits in any size.
  if (id.isNull()) id = getOrCreateTextStyle(drawing, wanted);
  // The state describes the style as the drawing has it, not as the node wanted it, but in the
  // node's height: the style found may have another size.
  state.style = giTextStyleOf(*id.get<OdDbTextStyleTableRecord>());
  state.style.textSize = height;
  return id;
}

OdString lettersOf(const OdDgText& text) {
  OdString letters = text.getText();
  const bool keepsBlanks = OdDgnImportContext::current().options().convertEmptyDataFieldsToSpaces;
  for (int i = 0; !keepsBlanks && i < text.getEnterDataFieldCount(); ++i) {
    const OdDgText::EnterDataField field = text.getEnterDataField(i);
    // Fields count from 1, and a start of 0 is taken as 1. In "AB  C" a field with start 3 and
    // length 2 covers the indexes 2 and 3 and gives "AB__C". Fields that reach beyond the text are
    // cut at its end.
    const int first = std::max<int>(field.start, 1) - 1;
    for (int at = first; at < first + field.length && at < letters.size(); ++at)
      if (letters[at] == ' ') letters[at] = '_';
  }
  // Comes last, as the fields count places in the text before substitution.
  return text.substituteFor(letters);
}

OdString lettersInOtherFonts(OdDgDatabase* design, uint32_t font, const OdString& letters) {
  return design ? design->getFontTable()->lettersInOtherFonts(font, letters) : letters;
}

OdGiTextStyle shownStyleOf(const OdDgText& text) {
  OdGiTextStyle style = text.getGiTextStyle();
  style.widthFactor *= text.getSubstituteStretch();
  return style;
}

OdString textNodeToMTextContents(const OdDgTextNode& node, MTextFormatState state,
                                 double lengthOfUor) {
  MTextContents contents(std::move(state));
  // Tab stops lead, so that they are in force for the tabs that follow, the node's own white space
  // included.
  contents.addSpace(textNodeTabStops(node, lengthOfUor) + textWhiteSpaceToMText(node, false));
  OdDgTextPtr before;  // on the same line, as far as its white space tells
  node.components()->forEachOf<OdDgText>(kOdDgForRead, [&](OdDgText& text) {
    // Asked just where the text before ended without a break, or the same line end would be told
    // twice.
    if (before && liesOnAnotherLine(text, *before, node)) contents.addSpace("\\P");
    contents.add(runOf(text), text);
    const OdString space = spaceBehind(text);
    contents.addSpace(space);
    // Forgetting the text after a break is what keeps the next one from being compared with it.
    before = space.contains("\\P") ? nullptr : &text;
  });
  return contents.withoutEmptyEnd();
}

OdDbObjectId textStyleFor(OdDgDatabase* design, uint32_t styleEntryId, uint32_t fontEntryId,
                          const TextLook& look, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const auto font = design ? design->getFontTable()->getFontOrDefault(fontEntryId) : nullptr;
  OdGiTextStyle style;
  // Settles which of bold and italic the style really has; the comparison and the name below go by
  // that and not by `look`.
  if (font) font->setFontOf(style, look.bold, look.italic);
  const auto record =
      design && styleEntryId ? design->getTextStyleTable()->openRecord(styleEntryId) : nullptr;
  // The imported style serves if the text keeps its font and agrees in bold and italic. Otherwise
  // a style named after the font is shared by the texts that need the same.
  if (record && record->getFontEntryId() == fontEntryId)
    if (const OdDbObjectId id = context.getImportedObjectId(record->elementId())) {
      const OdGiTextStyle own = giTextStyleOf(*id.get<OdDbTextStyleTableRecord>());
      if (own.bold == style.bold && own.italic == style.italic) return id;
    }

  if (!font) return drawing.getTextStyleStandardId();
  // A vertical bold text in a font named Roman asks for "Style-V-Roman Bold".
  const OdString name =
      odDbValidName((look.vertical ? "Style-V-" : "Style-") + font->getName() +
                    (style.bold ? " Bold" : "") + (style.italic ? " Italic" : ""));
  if (const OdDbObjectId present = drawing.table(OdDbFields::kTextStyles)->getAt(name)) {
    // A style found by name is used as it is, and marked so that the importer knows it is needed.
    if (context.importer) context.importer->flagResourceUsed(present);
    return present;
  }
  style.vertical = look.vertical;
  style.textSize = 0;  // each text has its own
  const OdDbObjectId id = drawing.recordNamed(OdDbFields::kTextStyles, name);
  applyGiTextStyle(style, *id.get<OdDbTextStyleTableRecord>());
  return id;
}

void placeText(OdDbText& text, const OdGeMatrix3d& axes, int justification,
               const OdGePoint3d& point) {
  const OdGeVector3d normal = axes.axis(2).normal();
  text.setNormal(normal);
  // Counted about the normal from its perpVector, so a text whose X axis points that way gets 0.
  text.setRotation(normal.perpVector().angleTo(axes.axis(0), normal));
  const OdDgTextAnchor anchor(justification);
  // 0, 0.5 and 1 along the text become 0, 1 and 2, the modes for left, centre and right.
  text.setHorizontalMode(OdDb::TextHorzMode(anchor.along * 2));
  text.setVerticalMode(anchor.up == 1     ? OdDb::kTextTop
                       : anchor.up == 0.5 ? OdDb::kTextVertMid
                                          : OdDb::kTextBase);
  // Drawings place text that is left on its baseline by the position and other text by the
  // alignment point, so both get the point.
  text.setPosition(point);
  text.setAlignmentPoint(point);
}

}  // namespace TD_DGN_IMPORT
