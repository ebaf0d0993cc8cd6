// Texts that elements draw.
#include "dgnimport/Fonts.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"

namespace TD_DGN_IMPORT {

// Size, width, slant and mirroring are set on the line itself, so the style record needn't match
// them. The scales in the place carry over what the transform does to the letters.
void OdTGDrawObjectForExplode::addTextLine(const TextPlace& place, const OdGiTextStyle& style,
                                           OdDbObjectId record, const OdString& text) {
  const auto line = odNew<OdDbText>();
  line->setTextStyle(record);
  line->setNormal(place.normal);
  line->setPosition(place.position);
  line->setRotation(place.rotation);
  line->setThickness(traits().thickness);
  line->setHeight(style.textSize * place.heightScale);
  line->setWidthFactor(style.widthFactor * place.widthScale);
  line->setOblique(style.obliquingAngle);
  line->mirrorInX(style.backwards);
  line->mirrorInY(style.upsideDown);
  line->setTextString(text);
  add(line);
}

void OdTGDrawObjectForExplode::text(const OdGePoint3d& position, const OdGeVector3d& normal,
                                    const OdGeVector3d& direction, double height,
                                    double widthFactor, double oblique, const OdString& string) {
  const OdString line = withoutTrailingSpace(string);
  const auto place = placeText(position, normal, direction);
  // The negated comparison also refuses a height of NaN.
  if (line.isEmpty() || !place || !(height > 0)) return;
  OdGiTextStyle style;
  style.textSize = height;
  style.widthFactor = widthFactor;
  style.obliquingAngle = oblique;
  addTextLine(*place, style, drawing_.getTextStyleStandardId(), line);
}

// Draws most texts as an OdDbMText with its font written into the contents, and the mirrored or
// vertical ones as a single OdDbText.
void OdTGDrawObjectForExplode::text(const OdGePoint3d& position, const OdGeVector3d& normal,
                                    const OdGeVector3d& direction, const OdString& string, bool raw,
                                    const OdGiTextStyle* given) {
  const OdGiTextStyle style = given ? *given : OdGiTextStyle();
  OdString contents = withoutTrailingSpace(string);
  const auto place = placeText(position, normal, direction);
  if (contents.isEmpty() || !place || !(style.textSize > 0)) return;

  // Text of several lines can't be mirrored or vertical.
  if (style.backwards || style.upsideDown || style.vertical) {
    // Must come before the codes below are put in front, or their own percent signs would be
    // doubled too.
    if (raw) contents.replace("%%", "%%%%");
    if (style.underlined) contents.prepend("%%U");
    if (style.overlined) contents.prepend("%%O");
    const OdDbObjectId known = findTextStyle(drawing_, style);
    // Without a matching style the drawing's current one serves.
    addTextLine(*place, style, known.isNull() ? drawing_.header().TEXTSTYLE : known, contents);
    return;
  }
  const auto code = [](char letter, double value) {
    // Fixed notation keeps exponents out of the code: a width of 0.8 gives \W0.8000000000;
    return OdString("\\") + letter + QString::number(value, 'f', 10) + ';';
  };
  const auto lines = odNew<OdDbMText>();
  lines->setNormal(place->normal);
  lines->setAttachment(OdDbMText::kBottomLeft);
  lines->setLocation(place->position);
  lines->setRotation(place->rotation);
  lines->setTextHeight(style.textSize * place->heightScale);
  OdString codes = fontCode(style) + code('W', style.widthFactor * place->widthScale) +
                   code('T', style.tracking);
  // The slant is in radians but the code takes degrees: 0.2618 becomes about 15.
  if (style.obliquingAngle != 0) codes += code('Q', style.obliquingAngle * 180 / kPi);
  // Capitals switch a line on and small letters switch it off.
  codes += style.overlined ? "\\O" : "\\o";
  codes += style.underlined ? "\\L" : "\\l";
  // Only the text is escaped. Escaping the codes as well would show them as letters.
  lines->setContents(codes + escapeMText(contents));
  add(lines);
}

}  // namespace TD_DGN_IMPORT
