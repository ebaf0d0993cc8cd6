/*
 * Measures text with one table of letter widths and fits the letters of whatever font draws them
 * into that room. drawText first runs each letter through drawCharacter to learn the font's own
 * advances, compares their sum with textExtents, and then draws the letters scaled to match. The
 * base class draws no letters and only tells advances; fonts with outlines override drawCharacter.
 */
#include "kit/graphics/OdFont.h"

#include "kit/graphics/OdGiDrawable.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdFont)

namespace {

// Of the characters from space to tilde, in thousandths.
constexpr short kAdvances[] = {
    278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333,  278, 278, 556, 556, 556,
    556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556, 1015, 667, 667, 722, 722, 667,
    611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722, 667,  611, 722, 667, 944, 667,
    667, 611, 278, 278, 278, 469, 556, 333, 556, 556, 500, 556, 556, 278,  556, 556, 222, 222, 500,
    222, 833, 556, 556, 556, 556, 333, 500, 278, 556, 500, 722, 500, 500,  500, 334, 260, 334, 584};
static_assert(std::size(kAdvances) == '~' - ' ' + 1);

bool reachesBelow(QChar c) { return OdString("gjpqyQ,;()[]{}|_").contains(c); }

// From one character down to the next: size 10, tracking 1 and spacing 2 give 12, but a fixed
// width takes the spacing alone.
double verticalPitch(const OdGiTextStyle& style) {
  return style.characterSpacing +
         (style.fixedWidth ? 0 : std::fabs(style.textSize) * style.tracking);
}

}  // namespace

OdString OdFont::withSigns(OdString text) {
  // The step past each sign keeps a new % from starting another code: %%%%d becomes %%d and stays
  // so. Unknown codes are left as they are.
  for (int at = 0; (at = text.indexOf("%%", at)) >= 0 && at + 2 < text.size(); ++at)
    if (const int known = OdString("dpc%").indexOf(text[at + 2].toLower()); known >= 0)
      text.replace(at, 3, QChar(u"\u00B0\u00B1\u00D8%"[known]));
  return text;
}

double OdFont::advance(QChar c) {
  const ushort u = c.unicode();
  if (u >= ' ' && u <= '~') return kAdvances[u - ' '] / 1000.0;
  if (c.isMark() || u < ' ') return 0;
  return u >= 0x2E80 ? 1 : 0.556;  // ideographs fill the square
}

OdGeExtents2d OdFont::textExtents(const OdString& text, double height) {
  OdGeExtents2d box;
  box.addPoint({0, 0});
  double width = 0;
  bool below = false;
  for (QChar c : text) {
    // Widths are summed in em squares, where the text height is kCapital, so a tab stops at
    // multiples of 2.872.
    width = c == '\t' ? afterTab(width, kCapital) : width + advance(c);
    below = below || reachesBelow(c);
  }
  const double em = height / kCapital;
  box.addPoint({width * em, below ? -kDescent * em : 0});
  if (!text.isEmpty()) box.addPoint({0, height});
  return box;
}

OdFont::TextBox OdFont::textExtents(const OdString& text, const OdGiTextStyle& style) {
  const double size = std::fabs(style.textSize);
  const double wide = style.widthFactor > 0 ? style.widthFactor : 1;
  TextBox box;
  box.ink.addPoint({0, 0});
  if (text.isEmpty()) return box;
  const int gaps = text.size() - 1;
  if (style.vertical) {
    double width = 0;
    for (QChar c : text) width = std::max(width, advance(c) / kCapital * size * wide);
    const double pitch = verticalPitch(style);
    box.ink.addPoint({width / 2, 0});
    // Three characters of size 10 at a pitch of 12 reach down to -(12 * 2 + 10) = -34, while the
    // next would begin at -36.
    box.ink.addPoint({-width / 2, -(pitch * gaps + size)});
    box.end = {0, -pitch * (gaps + 1)};
    return box;
  }
  const OdGeExtents2d plain = textExtents(text, size);
  const double spacing = style.characterSpacing;
  const double last = advance(text.back()) / kCapital * size * wide;
  // With a fixed width the letters start at equal steps, and only the last one adds its own width.
  const double width = style.fixedWidth ? spacing * gaps + last
                                        : plain.max.x * wide * style.tracking + spacing * gaps;
  box.end = {style.fixedWidth ? spacing * (gaps + 1) : width + spacing, 0};
  const double lean = std::tan(style.obliquingAngle);
  for (double y : {plain.min.y, plain.max.y}) {
    // Slanting moves the top edge forwards and the part below the baseline backwards, so all four
    // corners count.
    box.ink.addPoint({y * lean, y});
    box.ink.addPoint({width + y * lean, y});
  }
  return box;
}

int OdFont::getAvailableChars(std::vector<uint16_t>& codes) const {
  codes.clear();
  return 0;
}

OdResult OdFont::drawCharacter(uint16_t code, OdGePoint2d& moved, OdGiGeometry&,
                               const OdTextProperties& properties) const {
  moved = properties.vertical ? OdGePoint2d(0, -getAbove())
                              : OdGePoint2d(advance(QChar(code)) * properties.tracking, 0);
  return eOk;
}

// Goes through the virtual overload, so a font that overrides only that one is drawn here too.
OdResult OdFont::drawCharacter(uint16_t code, OdGePoint2d& moved, const OdGiCommonDraw& draw,
                               const OdTextProperties& properties) const {
  return drawCharacter(code, moved, draw.geometry(), properties);
}

void OdFont::drawText(const OdString& given, bool raw, const OdGiTextStyle& style,
                      OdGiGeometry& out) const {
  const OdString text = raw ? given : withSigns(given);
  const double size = std::fabs(style.textSize);
  std::vector<double> advances;
  double own = 0;
  for (QChar c : text) {
    // A trial run whose drawing is thrown away; only the advances are kept. A tab gets an entry as
    // well, so that they stay in step with the text.
    OdGiGeometry nowhere;
    OdGePoint2d moved;
    if (c != '\t') drawCharacter(c.unicode(), moved, nowhere);
    own += advances.emplace_back(moved.x);
  }
  // Both are divisors below. A text of tabs alone ends here, without its underline.
  if (!(own > 0 && getAbove() > 0)) return;
  const double wide = style.widthFactor > 0 ? style.widthFactor : 1;
  // Drawing units for one font unit: advances that sum to 40 in a text measured as 20 give 0.5.
  // Tabs are left out because the loop places what follows them.
  const double along = textExtents(OdString(text).remove('\t'), size).max.x * wide / own;
  OdGeMatrix3d ofLetter = OdGeMatrix3d::scaling({along, size / getAbove(), 1});
  // Uses the height's scale, not the width's, so the slant keeps its angle however wide the
  // letters are.
  ofLetter(0, 1) = ofLetter(1, 1) * std::tan(style.obliquingAngle);

  // Stays in scope to the end, so the lines under and over the text are mirrored with it.
  const OdGiPushedTransform mirrored(
      out, OdGeMatrix3d::scaling({style.backwards ? -1.0 : 1.0, style.upsideDown ? -1.0 : 1.0, 1}));
  double x = 0;
  for (int i = 0; i < text.size(); ++i) {
    if (text[i] == '\t' && !style.vertical) {
      x = afterTab(x, size * wide);
      continue;
    }
    const double width = advances[size_t(i)] * along;
    // A vertical letter is centred on the axis, with the first baseline one text size below the
    // origin.
    const OdGeVector3d at = style.vertical
                                ? OdGeVector3d(-width / 2, -size - i * verticalPitch(style), 0)
                                : OdGeVector3d(x, 0, 0);
    // Scales first and moves afterwards; the other order would scale the position too.
    const OdGiPushedTransform placed(out, OdGeMatrix3d::translation(at) * ofLetter);
    OdGePoint2d moved;
    drawCharacter(text[i].unicode(), moved, out);
    x += style.characterSpacing + (style.fixedWidth ? 0 : width * style.tracking);
  }
  for (const auto& [isWanted, height] :
       {std::pair(style.underlined, -0.2), {style.overlined, 1.2}}) {
    const OdGePoint3d line[] = {{0, height * size, 0}, {x, height * size, 0}};
    if (isWanted && !style.vertical) out.polyline(2, line);
  }
}

OdSmartPtr<OdFont> OdFontTable::getFont(const OdString& name) const {
  // Must fold the name just as addFont does, or stored fonts wouldn't be found.
  const auto known = fonts_.find(name.toCaseFolded());
  return known == fonts_.end() ? nullptr : known->second;
}
