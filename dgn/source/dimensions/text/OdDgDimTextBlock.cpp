/*
 * Turns a dimension's text settings into faces, measures strings with them and assembles the
 * results into blocks. A face is made from either the dimension's own style or a text item, and it
 * decides how long each run is. Small blocks hold one run; larger ones come about through add(),
 * which shifts runs and bars into the receiver's coordinates and enlarges its box. Stacked
 * fractions and rows are both built this way, so widths and heights come from the boxes of the
 * parts.
 */
#include "dgn/source/dimensions/text/OdDgDimTextBlock.h"

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "kit/graphics/OdFont.h"

namespace {

// The reciprocal of the UORs in one working unit. Without a model it is 1, which leaves sizes as
// they are.
double unitsPerUor(const OdDgDimension& dimension) {
  const OdDgModelPtr model = odDgModelOf(dimension);
  return model ? 1 / model->convertWorkingUnitsToUORs(1) : 1;
}

// The order matters: the style replaces the whole look, the font is then put over it, and the
// sizes come last. Without a database only the sizes are set. Signs of width and height are
// dropped. A width of 3 and a height of 2 give a width factor of 1.5; if either is about zero, the
// factor is 1.
OdDgDimTextFace faceOf(const OdDgDimension& dimension, const OdDgTextStyleTableRecordPtr& style,
                       uint32_t font, bool bold, bool italic, double width, double height) {
  OdDgDimTextFace face;
  if (dimension.database()) {
    face.style = (style ? style : dimension.database()->getTextStyleTable()->getActiveTextStyle())
                     ->getGiTextStyle();
    if (const auto record = dimension.database()->getFontTable()->getFontOrDefault(font))
      record->setFontOf(face.style, bold, italic);
  }
  face.width = std::fabs(width);
  face.style.textSize = std::fabs(height);
  face.style.widthFactor =
      face.width > kGeTol && face.style.textSize > kGeTol ? face.width / face.style.textSize : 1;
  // Lines around letters are drawn, not left to the font.
  face.style.underlined = face.style.overlined = false;
  return face;
}

}  // namespace

OdDgDimTextFace OdDgDimTextFace::of(const OdDgDimension& dimension, uint32_t font, double width,
                                    double height) {
  OdDgTextStyleTableRecordPtr style;
  if (dimension.getTextStyleEntryId() && dimension.database())
    style = dimension.getTextStyleOverride();
  OdDgDimTextFace face = faceOf(dimension, style, font, style && style->getBold(),
                                style && style->getItalic(), width, height);
  if (style) {
    style->getSettings().applyTo(face.decorations);
    // Only the decorations are scaled here; width and height are used as the caller gave them.
    const double unit = unitsPerUor(dimension);
    face.decorations.scaleXY(unit, unit);
  }
  // Set after the style's settings have been applied, so that they can't undo it.
  if (dimension.getFlag(kDimUnderlineText)) face.decorations.set(face.decorations.kUnderline, true);
  return face;
}

OdDgDimTextFace OdDgDimTextFace::of(const OdDgDimension& dimension,
                                    const OdDgDimensionTextItemLinkage& item) {
  const double unit = unitsPerUor(dimension);
  OdDgTextStyleTableRecordPtr style;
  // Compared as a signed number, so an id such as 0xFFFFFFFF counts as no style, just like 0.
  if (int32_t(item.getTextStyleId()) > 0 && dimension.database())
    style = dimension.database()->getTextStyleTable()->openRecord(item.getTextStyleId());
  OdDgDimTextFace face =
      faceOf(dimension, style, item.getFontNumber(), item.getBoldFlag(), item.getSlantFlag(),
             item.getTextWidth() * unit, item.getTextHeight() * unit);
  face.decorations = item.extendedProperties();
  face.decorations.scaleXY(unit, unit);
  return face;
}

// The width factor stays valid because width and height change alike. The decorations keep their
// size.
OdDgDimTextFace OdDgDimTextFace::scaled(double factor) const {
  OdDgDimTextFace face = *this;
  face.width *= factor;
  face.style.textSize *= factor;
  return face;
}

// Two spaces where a single one is narrower than half the letter height.
OdString OdDgDimTextFace::symbolSpace() const {
  return getHeight() / 2 > OdFont::textExtents(" ", style).end.x ? "  " : " ";
}

// Symbols are first replaced by spaces, so that their codes don't count as letters. With ink from
// 1 to 9, kInk gives 9 and kCenteredInk gives 10, repeating the room before the ink behind it. If
// the font yields no length, each character counts as one face width.
double OdDgDimTextFace::measure(const OdString& text) const {
  OdString letters = text;
  for (const OdString& symbol : {OdString("%%c"), OdString(QChar(kDimSquare))})
    letters.replace(symbol, symbolSpace(), Qt::CaseInsensitive);
  const OdString shown = OdFont::withSigns(letters);
  const OdFont::TextBox box = OdFont::textExtents(shown, style);
  double length = std::max(box.ink.max.x, box.end.x);
  // The room that is left for a symbol has no ink.
  if (measuring != kToNextLetter && box.ink.isValidExtents() && !shown.endsWith(' '))
    length =
        box.ink.max.x + (measuring == kCenteredInk && !shown.startsWith(' ') ? box.ink.min.x : 0);
  return length > kGeTol ? length : shown.size() * width;
}

OdDgDimTextBlock::OdDgDimTextBlock(const OdString& text, const OdDgDimTextFace& face,
                                   double length) {
  if (text.isEmpty()) return;
  if (length < 0) length = face.measure(text);
  runs.push_back({text, face, {}, length});
  box.addPoint({0, 0});
  box.addPoint({length, face.getHeight()});
}

// Lays out the value as one run and stays that way if there is no numerator. Otherwise the parts
// are copied before the block is emptied and put together again.
OdDgDimTextBlock::OdDgDimTextBlock(const OdDgDimLinearTextData& value, const OdDgDimTextFace& face,
                                   int fractionStyle, int fractionAlignment, double fractionScale)
    : OdDgDimTextBlock(value.valueText, face) {
  if (value.numeratorText.isEmpty()) return;
  enum { kBar = 1, kDiagonal = 2 };
  const bool isKnown = fractionStyle == kBar || fractionStyle == kDiagonal;
  const double scale = isKnown ? fractionScale : 0.75;
  const OdDgDimTextFace small = face.scaled(scale);
  const OdDgDimTextBlock whole = *this, numerator(value.numeratorText, small),
                         denominator(value.denominatorText, small),
                         after(value.afterFractionText, face);
  const double height = face.getHeight(), part = small.getHeight(), from = whole.getWidth();
  *this = {};
  if (fractionStyle == kBar) {
    // A bar fraction is 7/3 of its letter height: two lines and a gap of a third. With letters of
    // 3 for both value and fraction, high is 4, and alignments 0, 1 and 2 raise the value by 0, 2
    // and 4. If the fraction is lower than the value, the denominator is raised instead, so
    // nothing falls below 0.
    const double high = 7 * part / 3 - height;  // how far the fraction is higher than the value
    const double down = high * fractionAlignment / 2;
    const double valueY = std::max(down, 0.0), denominatorY = std::max(-down, 0.0);
    const double top = denominatorY + part, end = from + denominator.getWidth();
    add(whole, 0, valueY);
    add(numerator, from + (denominator.getWidth() - numerator.getWidth()) / 2, top + part / 3);
    add(denominator, from, denominatorY);
    add(after, end, valueY);
    bars.push_back({{from, top + part / 6}, {end, top + part / 6}});
    return;
  }
  // Side by side, with a stroke between them.
  const double middle = from + numerator.getWidth(), half = small.width / 2;
  const double valueY = isKnown ? part / 4 : part - height / 2;
  add(whole, 0, valueY);
  add(numerator, from, isKnown ? 0.95 * part : part);
  add(denominator, middle, 0);
  add(after, middle + denominator.getWidth(), isKnown ? valueY : part / 2);
  if (isKnown)
    bars.push_back({{middle - half, part / 2}, {middle + half, 1.5 * part}});
  else
    bars.push_back({{middle - half, 0}, {middle + half, 2 * part}});
}

// The block must be another object than this one, because runs grows while the other's runs are
// read. Only the upper corner of a value box is carried over, so its maximum is what callers can
// rely on.
void OdDgDimTextBlock::add(const OdDgDimTextBlock& block, double x, double y) {
  const OdGeVector2d by(x, y);
  for (OdDgDimTextRun run : block.runs) {
    run.place = run.place + by;
    runs.push_back(std::move(run));
  }
  for (const auto& [from, to] : block.bars) bars.push_back({from + by, to + by});
  // An empty block must not stretch the box to its place.
  if (block.isEmpty()) return;
  box.addPoint(OdGePoint2d(x, y));
  box.addPoint(block.box.max + by);
  if (block.valueBox.isValidExtents()) valueBox.addPoint(block.valueBox.max + by);
}

OdDgDimTextBlock OdDgDimTextBlock::inRow(const std::vector<OdDgDimTextBlock>& blocks, double gap) {
  double height = 0, x = 0;
  for (const OdDgDimTextBlock& b : blocks) height = std::max(height, b.getHeight());
  OdDgDimTextBlock row;
  for (const OdDgDimTextBlock& b : blocks) {
    row.add(b, x, (height - b.getHeight()) / 2);
    // The exchange hands out the gap once. Widths 4, 3 and 2 with a gap of 1 start at 0, 5 and 8.
    x += b.getWidth() + std::exchange(gap, 0);
  }
  return row;
}
