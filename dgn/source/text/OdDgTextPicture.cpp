/*
 * Draws the filled background and the lines under and over a text through the geometry and traits
 * of one draw call. Measures come in along and up from the text's origin, and at() turns them into
 * points. background() and lines() save the traits, set symbology with use() and fillWith(), then
 * draw, so their changes end with the saved copy.
 */
#include "dgn/source/text/OdDgTextPicture.h"

#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"

// The element and the draw are kept as references and must outlive the picture. The level is
// opened with the context, so the context has to stay declared before it.
OdDgTextPicture::OdDgTextPicture(const OdDgGraphicsElement& anElement, const OdGiCommonDraw& aDraw,
                                 const OdGePoint3d& anOrigin, const OdGeVector3d& x,
                                 const OdGeVector3d& y, const OdGeVector3d& aNormal)
    : element(anElement),
      draw(aDraw),
      origin(anOrigin),
      along(x),
      up(y),
      normal(aNormal),
      context(dgContextFromTraits(aDraw.subEntityTraits())),
      level(element.openLevelIn(context)) {}

void OdDgTextPicture::line(const OdGePoint3d& from, const OdGePoint3d& to) const {
  const OdGePoint3d points[] = {from, to};
  draw.geometry().polyline(2, points, &normal);
}

void OdDgTextPicture::box(double left, double bottom, double right, double top, bool filled) const {
  // The first corner comes again at the end, because a polyline doesn't close itself.
  const OdGePoint3d points[] = {at(left, bottom), at(right, bottom), at(right, top), at(left, top),
                                at(left, bottom)};
  if (filled) {
    draw.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
    draw.geometry().polygon(5, points, &normal);
  } else {
    draw.geometry().polyline(5, points);
  }
}

void OdDgTextPicture::use(const SymbologyRecord& s) const {
  element.setPartTraits({s.color, s.lineStyle, s.lineWeight}, level, draw.subEntityTraits());
}

void OdDgTextPicture::fillWith(const OdCmColor& color) const {
  // Reads all traits and changes just the fill, so what use() set before stays in force.
  OdGiTraits traits = draw.subEntityTraits().get();
  traits.secondaryColor = color;
  traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
  draw.subEntityTraits().setAll(traits);
}

void OdDgTextPicture::background(const TextExtendedPropertiesData& text, double left, double bottom,
                                 double right, double top, bool filled) const {
  const OdGiSavedTraits saved(draw.subEntityTraits());
  if (filled) {
    use(text.backgroundBorder);
    OdCmColor fill;
    const auto* plot = plotStyleContextFromTraits(draw.subEntityTraits());
    const OdDgPlotStyleEntry* entry = plot ? plot->entryOf(element) : nullptr;
    // When the colour can't be resolved, the box is still drawn, with what use() has set.
    if (context && context->resolveColor(text.backgroundFillColor, fill, level.get())) {
      if (entry) applyPlotStyleColorWithGrey(fill, element.database(), *entry);
      fillWith(fill);
    }
  }
  const double px = text.backgroundPaddingX, py = text.backgroundPaddingY;
  box(left - px, bottom - py, right + px, top + py, filled);
}

void OdDgTextPicture::lines(const TextExtendedPropertiesData& text, double length, double height,
                            bool isUpsideDown, bool withSymbology) const {
  const auto lineAt = [&](double y, bool hasStyle, const SymbologyRecord& symbology) {
    // Saved for each line, so that the symbology of the underline doesn't reach the overline.
    const OdGiSavedTraits saved(draw.subEntityTraits());
    if (hasStyle && withSymbology) use(symbology);
    line(at(0, y), at(length, y));
  };
  using Data = TextExtendedPropertiesData;
  // Upside down, the lines change sides. With height 10 and offsets of 2 and 3, the underline
  // moves from -2 to 12, the overline from 13 to -3.
  const double under = text.underlineOffset, over = text.overlineOffset;
  if (text.has(Data::kUnderline))
    lineAt(isUpsideDown ? height + under : -under, text.has(Data::kUnderlineStyle), text.underline);
  if (text.has(Data::kOverline))
    lineAt(isUpsideDown ? -over : height + over, text.has(Data::kOverlineStyle), text.overline);
}
