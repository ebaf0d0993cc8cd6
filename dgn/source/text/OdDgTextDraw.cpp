// The drawing of a text: the boxes and lines around its letters, then the letters.
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/materials/OdDgInternalPlotStyle.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace {

// A text while it is drawn. Points are told in lengths along the text and up from its base line.
struct Picture {
  OdGiCommonDraw& draw;
  OdGePoint3d origin;
  OdGeVector3d along, up, normal;
  const OdGiContextForDgDatabase* context;
  OdDgLevelTableRecordPtr level;

  OdGePoint3d at(double x, double y) const { return origin + along * x + up * y; }

  void line(const OdGePoint3d& from, const OdGePoint3d& to) const {
    const OdGePoint3d points[] = {from, to};
    draw.geometry().polyline(2, points, &normal);
  }
  void box(double left, double bottom, double right, double top, bool filled) const {
    const OdGePoint3d points[] = {at(left, bottom), at(right, bottom), at(right, top),
                                  at(left, top), at(left, bottom)};
    if (filled) {
      draw.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
      draw.geometry().polygon(5, points, &normal);
    } else {
      draw.geometry().polyline(5, points);
    }
  }

  void use(const SymbologyRecord& s) const {
    if (!context) return;
    OdGiTraits traits = draw.subEntityTraits().get();
    uint32_t weight = 0, style = 0;
    context->resolveColor(s.color, level.get(), traits.color);
    if (context->resolveLineWeight(s.lineWeight, level.get(), weight))
      traits.lineWeight = dgnWeightToLineWeight(weight);
    if (context->resolveLineStyle(s.lineStyle, level.get(), style) && context->dgnDatabase())
      traits.linetype = context->dgnDatabase()->getLineStyleId(style);
    draw.subEntityTraits().setAll(traits);
  }
  void fillWith(const OdCmColor& color) const {
    OdGiTraits traits = draw.subEntityTraits().get();
    traits.secondaryColor = color;
    traits.drawFlags |= OdGiTraits::kFillInSecondaryColor;
    draw.subEntityTraits().setAll(traits);
  }
};

constexpr uint32_t kTextFieldXAttribute = 0x57050000;

}  // namespace

bool OdDgText::worldDrawOwn(OdGiWorldDraw& draw) const {
  // Some texts face every viewer, unless their node does so as a whole.
  const OdDgElementPtr owner = ownerId().openElement();
  const bool inNode = owner && owner->getElementType() == 7;
  if (getPropertyBit12Flag() && std::fabs(getThickness()) <= kGeTol && !inNode) return false;
  drawText(draw, {});
  return true;
}

void OdDgText::viewportDrawOwn(OdGiViewportDraw& draw) const {
  const OdGeMatrix3d view =
      draw.geometry().getWorldToModelTransform() * draw.getEyeToWorldTransform();
  drawText(draw, OdGeMatrix3d::coordSystem({}, view.axis(0).normal(), view.axis(1).normal(),
                                           view.axis(2).normal()));
}

void OdDgText::drawText(OdGiCommonDraw& draw, const OdGeMatrix3d& view) const {
  const double width = std::fabs(getLengthMultiplier());
  double height = std::fabs(getHeightMultiplier());
  if (height <= kGeTol || width <= kGeTol || !database()) return;
  const OdString text = odDgPlottedText(draw.subEntityTraits(), getText());
  const Data& own = extendedProperties();
  OdGiTextStyle style = getGiTextStyle();
  const OdFont::TextBox box = OdFont::textExtents(text, style);
  double length = std::max(std::fabs(box.end.x), std::fabs(box.ink.max.x));
  if (length <= kGeTol) length = std::fabs(textWidth_);
  if (length <= kGeTol) length = text.size() * width;
  const double column = -box.ink.min.y;  // of vertical text

  const OdGeMatrix3d axes = view * getAxes();
  const OdGeVector3d x = axes.axis(0), normal = axes.axis(2), y = normal.cross(x);
  Picture picture{draw,
                  origin_,
                  style.backwards ? -x : x,
                  style.upsideDown ? -y : y,
                  normal,
                  dgContextFromTraits(draw.subEntityTraits()),
                  openLevelIn(dgContextFromTraits(draw.subEntityTraits()))};
  if (getOffsetFlag()) picture.origin += x * own.offset.x + y * own.offset.y;
  const double slant = getSlantFlag() ? getSlant() : 0;
  picture.up = picture.up.rotateBy(-slant, normal);
  double linesWidth = width;
  if (isScript()) {
    picture.origin += picture.up * (height * (getSubscriptFlag() ? -0.25 : 0.75));
    for (double* size : {&style.textSize, &height, &length, &linesWidth}) *size *= kScriptSize;
  }

  // Lines and boxes lean as far as the letters do, and are as high.
  Picture around = picture;
  if (std::fabs(std::cos(slant)) > kGeTol) around.up = picture.up / std::cos(slant);
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
  const double left = box.ink.min.x, right = box.ink.max.x;
  if (!getXAttributes(kTextFieldXAttribute).empty()) {
    const OdGiSavedTraits saved(traits);
    const OdCmColor grey = OdCmColor::rgb(160, 160, 160);
    traits.set(&OdGiTraits::color, grey);
    around.fillWith(grey);
    constexpr double kDescent = OdFont::kDescent / OdFont::kHeight;
    if (style.vertical)
      around.box(left, column * (-1 - 0.1 * kDescent), right, column * kDescent, true);
    else
      around.box(0, -height * kDescent, length, height * (1 + 0.1 * kDescent), true);
  } else if (getBackgroundFlag()) {
    const OdGiSavedTraits saved(traits);
    if (!thick) {
      around.use(own.backgroundBorder);
      OdCmColor fill;
      if (around.context &&
          around.context->resolveColor(own.backgroundFillColor, around.level.get(), fill))
        around.fillWith(fill);
    }
    const double px = own.backgroundPaddingX, py = own.backgroundPaddingY;
    if (style.vertical)
      around.box(left - px, -column - py, right + px, py, !thick);
    else
      around.box(-px, -py, length + px, height + py, !thick);
  }
  const auto line = [&](double level, bool hasStyle, const SymbologyRecord& symbology) {
    const OdGiSavedTraits saved(traits);
    if (hasStyle && !thick) around.use(symbology);
    around.line(around.at(0, level), around.at(length, level));
  };
  if (getUnderlineFlag() && !style.vertical)
    line(style.upsideDown ? height + own.underlineOffset : -own.underlineOffset,
         getUnderlineStyleFlag(), own.underline);
  if (getOverlineFlag() && !style.vertical)
    line(style.upsideDown ? -own.overlineOffset : height + own.overlineOffset,
         getOverlineStyleFlag(), own.overline);
  if (getFractionSection() == kDenominator && getFractionType() == kSideBySide) {
    const double from = height / 2, rise = style.upsideDown ? -height : height;
    picture.line(picture.at(-linesWidth / 2, from), picture.at(linesWidth / 2, from + rise));
  }

  {
    const OdGiSavedTraits saved(traits);
    if (!thick) traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
    draw.geometry().text(picture.origin, normal, x, text, false, &style);
  }

  const OdDgViewPtr shown = picture.context ? picture.context->openView() : nullptr;
  if (style.vertical || !shown || !shown->getShowDataFieldsFlag()) return;
  for (const EnterDataField& field : fields_) {
    const int from = std::max(field.start - 1, 0);
    const OdString letters = text.mid(from, field.length);
    if (letters.isEmpty()) continue;
    double start = OdFont::textExtents(text.left(from), style).end.x,
           end = start + OdFont::textExtents(letters, style).end.x;
    if (letters == text) start = 0, end = length;
    const OdGiSavedTraits saved(traits);
    if (style.fileName.isEmpty()) traits.set(&OdGiTraits::lineWeight, dgnWeightToLineWeight(4));
    const int dashes = letters.size();
    const double pitch = (end - start) / dashes, gap = dashes > 1 ? pitch / 15 : 0;
    for (int i = 0; i < dashes; ++i)
      picture.line(picture.at(start + i * pitch + gap, -height / 10),
                   picture.at(start + (i + 1) * pitch - gap, -height / 10));
  }
}
