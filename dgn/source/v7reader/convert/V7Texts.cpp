/*
 * Converts V7 texts and text nodes. Both take font, justification, size, origin and axes through
 * applyPlacement and add what is their own; the texts that belong to a node aren't handled here.
 */
#include "dgn/source/text/OdDgTextNode.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffText.h"

namespace {

constexpr double kMultiplierUnit = 0.006;  // a character's size is so many of them

// Multipliers become sizes in design units: 1000 gives 1000 * 0.006 = 6.
void applyPlacement(const CIsffTextBase& r, OdDgTextBase& text) {
  text.setFontEntryId(r.getFontNumber());
  text.setJustification(r.getJustification());
  text.setHeightMultiplier(r.getHeightMultiplier() * kMultiplierUnit);
  text.setLengthMultiplier(r.getLengthMultiplier() * kMultiplierUnit);
  text.setOrigin(r.getOrigin());
  text.setAxes(r.getRotation());
}

}  // namespace

OdDgElementPtr convertV7Text(Dgn7Converter& c, const CIsffText& r) {
  const auto text = c.make<OdDgText>();
  CIsffText::EnterDataField f;
  for (int i = 0; r.getEnterDataField(i, f); ++i)
    text->addEnterDataField({f.start, f.length, f.justification});
  text->setText(r.getText());
  text->setTextHeight(r.getHeightMultiplier() * kMultiplierUnit);
  applyPlacement(r, *text);
  // The width is worked out from the record's range and character count. It is asked of the text
  // itself, so text and placement are set before.
  text->setTextWidth(text->lengthIn(r.getRange(), uint64_t(r.getText().size())));
  text->setEndOfParagraph(true);

  const DG_TEXT_OPTIONS options = r.getTextAttributes();
  text->setSlant(options.slantAngle * kPi / 180);
  text->setUnderlineOffset(options.underlineSpacing);  // which also switches the underline on
  // Has to follow setUnderlineOffset, or texts without an underline would get one.
  text->setUnderlineFlag(options.flags & options.kUnderlined);
  text->setVerticalFlag(options.flags & options.kVertical);
  // Fixed width counts only together with kSpaced; alone it leaves the spacing as it was.
  if (options.flags & options.kSpaced && options.flags & options.kFixedWidth)
    text->setCharacterSpacing(options.fixedWidthSpacing, text->kFixedWidth);
  else if (options.flags & options.kSpaced)
    text->setCharacterSpacing(options.interCharacterSpacing, text->kAbsolute);
  return text;
}

OdDgElementPtr convertV7TextNode(Dgn7Converter& c, const CIsffTextNode& r) {
  const auto node = c.make<OdDgTextNode>();
  applyPlacement(r, *node);
  node->setTextNodeNumber(r.getNodeNumber());
  // Zero or a negative spacing keeps the node's own default.
  if (r.getLineSpacing() > 0) node->setLineSpacing(r.getLineSpacing());
  node->setMaxLength(r.getMaxLength());
  return node;
}
