/*
 * Draws the labels of a terrain by turning a text style of the design into one for drawing, scaled
 * to the drawing's units. The constructor does this once and sets the colour, and each draw then
 * puts background and lines down before the letters. The looks of border and lines are set on the
 * same shared traits, so they are saved and restored around each of these.
 */
#include "dgn/source/terrain/OdDgTerrainText.h"

#include <algorithm>

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/text/OdDgTextPicture.h"
#include "kit/graphics/OdFont.h"

using Data = TextStyleData;
// has() asks for all bits of a mask, so this holds only where the underline is on and has a look
// of its own. Such a line is drawn here and switched off in the drawing style, or it would appear
// twice.
static constexpr uint32_t kOwnUnderline = Data::kUnderline | Data::kUnderlineSymbology;
static constexpr uint32_t kOwnOverline = Data::kOverline | Data::kOverlineSymbology;

OdDgTextStyleTableRecordPtr odDgTerrainTextStyle(const OdDgDatabase& database, uint32_t entryId) {
  const auto table = const_cast<OdDgDatabase&>(database).getTextStyleTable();
  const OdDgTextStyleTableRecordPtr style = table->openRecord(entryId);
  return style ? style : table->getActiveTextStyle();
}

void odDgApplyTerrainLook(const OdDgGraphicsElement& terrain, const SymbologyRecord& look,
                          const OdDgLevelTableRecord* level, OdGiSubEntityTraits& traits) {
  OdDgGraphicsElement::PartLook own;
  // The three are judged one by one, so a look may set its colour and still leave line style and
  // weight alone.
  if (look.color != kDgByCell) own.color = look.color;
  if (look.lineStyle != kDgLineStyleByCell) own.lineStyle = look.lineStyle;
  if (look.lineWeight != kDgByCell) own.lineWeight = look.lineWeight;
  terrain.setPartTraits(own, level, traits);
}

// The traits are saved in the initialiser list, before the body changes their colour.
OdDgTerrainText::OdDgTerrainText(const OdDgGraphicsElement& terrain, OdGiWorldDraw& draw,
                                 uint32_t textStyle, const OdDgLevelTableRecord* level,
                                 double factor)
    : terrain_(terrain), draw_(draw), level_(level), saved_(draw.subEntityTraits()) {
  const OdDgTextStyleTableRecordPtr record = odDgTerrainTextStyle(*terrain.database(), textStyle);
  settings_ = record->getSettings();
  settings_.scale(factor);
  odDgApplyTerrainLook(terrain, {kDgLineStyleByCell, kDgByCell, settings_.color}, level,
                       draw.subEntityTraits());

  style_ = record->getGiTextStyle();
  // Labels stay upright and horizontal, whatever the style says.
  style_.backwards = style_.upsideDown = style_.vertical = false;
  style_.underlined = has(Data::kUnderline) && !has(kOwnUnderline);
  style_.overlined = has(Data::kOverline) && !has(kOwnOverline);
  style_.textSize *= factor;
  // The spacing is either a factor, held between 0.75 and 4 so that 5 becomes 4, or a distance.
  // The one that doesn't apply is switched off.
  const bool isFactor = has(Data::kSpacingIsFactor);
  if (isFactor) style_.tracking = std::clamp(settings_.characterSpacing, 0.75, 4.0);
  style_.fixedWidth = !isFactor && has(Data::kFixedWidthSpacing);
  style_.characterSpacing = isFactor || height() == 0 ? 0 : settings_.characterSpacing;

  offset_ = {settings_.textOffset.x, settings_.textOffset.y, 0};
  if (has(Data::kSubscript) || has(Data::kSuperscript)) {
    // The shift needs the full height, so it comes before the letters shrink. At a height of 10 a
    // subscript goes down by 2.5 and a superscript up by 7.5, and both are then 3 high. With both
    // flags set, subscript wins.
    offset_.y += (has(Data::kSubscript) ? -0.25 : 0.75) * height();
    style_.textSize *= 0.3;
  }
}

double OdDgTerrainText::widthOf(const OdString& text) const {
  return OdFont::textExtents(text, style_).ink.max.x;
}

void OdDgTerrainText::draw(const OdString& text, const OdGePoint3d& position,
                           const OdGeVector3d& direction) const {
  if (has(Data::kBackground) || has(kOwnUnderline) || has(kOwnOverline))
    drawDecorations(text, position, direction);
  draw_.geometry().text(position, OdGeVector3d::kZAxis, direction, text, false, &style_);
}

void OdDgTerrainText::drawDecorations(const OdString& text, const OdGePoint3d& position,
                                      const OdGeVector3d& direction) const {
  const OdGeVector3d& z = OdGeVector3d::kZAxis;
  const OdDgTextPicture picture(terrain_, draw_, position, direction, z.cross(direction), z);
  const double length = OdFont::textExtents(text, style_).end.x;
  // Heights are divided by this, so at 60 degrees, with a cosine of 0.5, they double. At a right
  // angle the cosine would be zero, and 1 is used instead.
  const double slant =
      std::fabs(style_.obliquingAngle - kPi / 2) <= kGeTol ? 1 : std::cos(style_.obliquingAngle);
  OdGiSubEntityTraits& traits = draw_.subEntityTraits();

  if (has(Data::kBackground)) {
    const OdGiSavedTraits saved(traits);
    odDgApplyTerrainLook(terrain_, settings_.backgroundBorder, level_, traits);
    const uint32_t index = settings_.backgroundFillColor;
    // Without a fill colour that can be resolved, the box is still drawn, with its border look
    // alone.
    if (OdCmColor fill;
        index != kDgByCell && picture.context && picture.context->resolveColor(index, fill, level_))
      picture.fillWith(fill);
    const OdGePoint2d& padding = settings_.backgroundBorderPadding;
    // With a length of 20, a height of 4, a padding of 1 by 0.5 and no slant, the box goes from
    // (-1, -0.5) to (21, 4.5).
    picture.box(-padding.x, -padding.y / slant, length + padding.x, (height() + padding.y) / slant,
                true);
  }
  const auto line = [&](double y, const SymbologyRecord& look) {
    const OdGiSavedTraits saved(traits);
    odDgApplyTerrainLook(terrain_, look, level_, traits);
    picture.line(picture.at(0, y / slant), picture.at(length, y / slant));
  };
  if (has(kOwnUnderline)) line(-settings_.underlineOffset, settings_.underline);
  if (has(kOwnOverline)) line(height() + settings_.overlineOffset, settings_.overline);
}
