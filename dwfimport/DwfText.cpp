// The texts of a W2D stream as formatted texts.
#include <algorithm>
#include <cmath>

#include "dwfimport/DwfGraphics.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbRecords.h"
#include "kit/graphics/OdFont.h"

namespace TD_DWF_IMPORT {

namespace {

// Spacing counts in 1/1024 of the normal advance, and the limits are those of the \T code: 2048
// gives 2, 512 is raised to 0.75.
double trackingOf(const WT_Font& font) { return std::clamp(font.spacing / 1024.0, 0.75, 4.0); }

// Of the longest line as it is shown.
double actualWidth(const OdDbMText& text, const WT_Font& font) {
  // Measures the lines of the text object, so its contents and height must be set before. Tracking
  // is multiplied in here because the extents know nothing of it.
  double width = 0;
  for (const OdString& line : text.lines())
    width = std::max(width, OdFont::textExtents(line, text.textHeight()).max.x);
  return width * trackingOf(font);
}

// Codes of formatted text; each goes before those that are there.
void textOverlineUnderline(OdString& text, const WT_Font& font) {
  if (font.underlined || font.flags & WT_Font::Underscore) text.prepend("\\L");
  if (font.flags & WT_Font::Overscore) text.prepend("\\O");
}
void textTracking(OdString& text, const WT_Font& font) {
  if (font.spacing == 1024) return;
  text.prepend(odFormat("\\T%.3g;", trackingOf(font)));
}
// A style has the slant and the width of the first font that it was made for.
void textOblique(OdString& text, const WT_Font& font, const OdDbTextStyleTableRecord& style) {
  // Also written for an upright font when the style is slanted, as \Q0 then cancels the style's
  // slant. 65536 is a full turn: 2731 gives 15 degrees.
  if (font.oblique || style.obliquingAngle() != 0)
    text.prepend(odFormat("\\Q%d;", font.oblique * 360 / 65536));
}
void textWidth(OdString& text, const WT_Font& font, const OdDbTextStyleTableRecord& style) {
  if (font.widthScale != 1024 || style.xScale() != 1)
    text.prepend(odFormat("\\W%.3g;", font.widthScale / 1024.0));
}

}  // namespace

void DwfGraphics::draw(const WT_Text& o) {
  const WT_Font& font = file_.rendition().font;
  // A height that fails this is not set, and the text keeps the one it has.
  const auto usable = [](double height) { return std::isfinite(height) && height > kGeTol; };
  const OdSmartPtr<OdDbMText> text = odNew<OdDbMText>();
  text->setAttachment(OdDbMText::kBottomLeft);
  const double height = std::fabs(importer_.fontTable.textHeight(font.height));
  if (usable(height)) text->setTextHeight(height);
  const OdSmartPtr<OdDbTextStyleTableRecord> style =
      importer_.database().header().TEXTSTYLE.safeOpenObject();
  text->setTextStyle(style->objectId());
  // Escaped before the codes are put in front, or their backslashes would be escaped as well.
  OdString contents = escapeMText(o.string);
  textOverlineUnderline(contents, font);
  textTracking(contents, font);

  double rotation = page().toDrawingAngle(0);
  // Both sides from corner 0 need a length, since their directions are used below.
  const bool isFitted = font.flags & WT_Font::In_Bounds && o.quad && (*o.quad)[0] != (*o.quad)[1] &&
                        (*o.quad)[0] != (*o.quad)[3];
  if (isFitted) {
    const auto corner = [&](size_t i) { return OdGePoint2d((*o.quad)[i].x, (*o.quad)[i].y); };
    // From corner 0 the base line runs to corner 1 and the upright side to corner 3.
    const OdGeVector2d base = corner(1) - corner(0), side = corner(3) - corner(0);
    const double between = side.angle() - base.angle();
    rotation += base.angle();
    // The slant is what the side lacks to a right angle: 60 degrees between them give 30. At -90
    // degrees the result is 180, so the text is turned by half a turn and the slant becomes 0.
    double oblique = std::remainder(kPi / 2 - between, k2Pi);
    if (std::fabs(oblique) > kPi / 2) {  // the text stands on its head
      rotation += kPi;
      oblique += oblique > 0 ? -kPi : kPi;
    }
    // The box's height square to the base line: a side of 10 at 60 degrees gives 8.66.
    const double letterCell = std::fabs(std::sin(between)) * side.length();
    const double fitted = importer_.fontTable.textHeight(letterCell / OdFont::kHeight);
    if (usable(fitted)) text->setTextHeight(fitted);
    contents.prepend(odFormat("\\Q%g;", oblique * 180 / kPi));
    // Set for measuring, with the final height already in place. If the text is 20 wide and the
    // base 30, the width code becomes 1.5; a text without width gets none, which avoids dividing
    // by zero.
    text->setContents(contents);
    const double own = actualWidth(*text, font);
    if (own > kGeTol)
      contents.prepend(odFormat("\\W%g;", page().toDrawingLength(base.length()) / own));
  } else {
    if (!(font.flags & WT_Font::In_Bounds)) rotation += w2dRadians(font.rotation);
    textOblique(contents, font, *style);
    textWidth(contents, font, *style);
  }
  // Needed in both cases: the fitted one may have gained its width code since it was measured.
  text->setContents(contents);
  text->setRotation(rotation);
  // Streams place the base line, drawings the lowest point.
  const double lowest = OdFont::textExtents(o.string, text->textHeight()).min.y;
  // Moves along the text's own upward direction. Descenders reaching 2 below the base line give
  // -2, which is 2 down at rotation 0 and 2 to the right at 90 degrees.
  text->setLocation(page().toDrawingPoint(o.position) +
                    OdGeVector3d(-std::sin(rotation), std::cos(rotation), 0) * lowest);
  setProperties(*text);
}

}  // namespace TD_DWF_IMPORT
