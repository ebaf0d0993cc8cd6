/*
 * Provides the text that shows a measured value in one line, and the function that sets its
 * colour, weight and line style. formatText has to run first, because it makes the string and the
 * style that getTextExtents and draw use. draw saves the traits, has resolveTextSymbology change
 * them, and writes the string.
 */
#include "dgn/source/dimtext/OdDgDimTextDraw.h"

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace {

// The measured value alone.
class OdDgDimSimpleOneUnitTextImpl : public OdDgDimTextDraw {
 public:
  void formatText(const OdDgDimension& dimension, const OdGiCommonDraw& draw, double value,
                  int pointIndex) override {
    const OdDgDimTextInfo info = dimension.getTextInfo();
    const uint32_t accuracy = dimension.getTextFormat().primaryAccuracy;
    // 128 stands for 8 decimals. Above it, the place of the highest of the lower seven bits
    // counts: 129 gives 1, 130 gives 2 and 132 gives 3. Values below 128 give none.
    int decimals = accuracy == 128 ? 8 : 0;
    for (uint32_t bits = accuracy & 127; accuracy > 128 && bits; bits >>= 1) ++decimals;
    const bool isAngle = dimension.showsAngle();
    // An angle comes in radians and is shown in degrees; the scale factor applies to lengths only.
    const double shown = isAngle ? value * 180 / kPi : value * dimension.getScaleFactor();
    text_ = dimension.getPoint(pointIndex).getText(OdDgDimPoint::kPrimary);
    // For an angle the accuracy is itself the number of decimals, held to 8 at most.
    text_.replace("*", QString::number(shown, 'f', isAngle ? int(std::min(accuracy, 8u)) : decimals) +
                           (isAngle ? "%%d" : ""));
    if (dimension.database())
      style_ = dimension.database()->getTable<OdDgTextStyleTable>()->getGiTextStyle(
          dimension.getTextStyleEntryId(), info.font, false, false);
    style_.textSize = info.textHeight;
    // A height near zero can't be divided by, so the factor is then 1.
    style_.widthFactor = info.textHeight > kGeTol ? info.textWidth / info.textHeight : 1;
  }
  // The box runs from the origin to the measured end and is as high as the text size, whatever the
  // letters are.
  OdGeExtents3d getTextExtents() const override {
    return {{}, {OdFont::textExtents(text_, style_).end.x, style_.textSize, 0}};
  }
  void draw(const OdDgDimension& dimension, const OdGiCommonDraw& draw, const OdGePoint3d& origin,
            const OdGeVector3d& xDirection, const OdGeVector3d& normal) const override {
    const OdGiSavedTraits saved(draw.subEntityTraits());
    const OdDgDimTextInfo info = dimension.getTextInfo();
    resolveTextSymbology(draw, dimension, info.color, info.weight, 0);
    draw.geometry().text(origin, normal, xDirection, text_, false, &style_);
  }

 private:
  OdString text_;
  OdGiTextStyle style_;
};

}  // namespace

// The arguments don't affect the choice. The object has no text until formatText is called.
OdDgDimTextDrawPtr OdDgDimTextDraw::create(const OdDgDimension&, int, Use) {
  return std::make_shared<OdDgDimSimpleOneUnitTextImpl>();
}

void resolveTextSymbology(const OdGiCommonDraw& draw, const OdDgDimension& dimension,
                          std::optional<uint32_t> color, std::optional<uint32_t> lineWeight,
                          std::optional<uint32_t> lineStyle) {
  OdGiSubEntityTraits& subEntityTraits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  // Without a DGN context or a database nothing can be looked up, and the traits stay as they are.
  if (!context || !dimension.database()) return;
  const OdDgLevelTableRecordPtr level = dimension.openLevelIn(context);
  const OdDgViewPtr view = context->openView();
  // Changes are gathered in a copy and set together at the end. A weight or line style that can't
  // be resolved leaves its trait unchanged.
  OdGiTraits traits = subEntityTraits.get();
  uint32_t resolved = 0;
  if (color) context->resolveColor(*color, level.get(), traits.color);
  // A view that hides line weights keeps the weight already set; having no view counts as showing
  // them.
  if (lineWeight && (!view || view->getShowLineWeightsFlag()) &&
      context->resolveLineWeight(*lineWeight, level.get(), resolved))
    traits.lineWeight = dgnWeightToLineWeight(resolved);
  if (lineStyle && context->resolveLineStyle(*lineStyle, level.get(), resolved))
    traits.linetype = dimension.database()->getLineStyleId(resolved);
  subEntityTraits.setAll(traits);
}
