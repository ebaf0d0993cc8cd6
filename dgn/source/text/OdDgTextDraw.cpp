// The drawing of a text: the boxes and lines around its letters, then the letters.
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/text/OdDgText.h"
#include "dgn/source/text/OdDgTextPicture.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

namespace {

// Only the presence of data under this key matters to the drawing, not what it holds.
constexpr uint32_t kTextFieldXAttribute = 0x57050000;

}  // namespace

bool OdDgText::worldDrawOwn(OdGiWorldDraw& draw) const {
  // Some texts face every viewer, unless their node does so as a whole.
  const OdDgElementPtr owner = ownerId().openElement();
  const bool inNode = owner && owner->getElementType() == OdDgType::kTextNode;
  // Returning false leaves the drawing to viewportDrawOwn, which knows the view's axes. Text with
  // thickness stays fixed in the model and is drawn here.
  if (getFacesViewer() && std::fabs(getThickness()) <= kGeTol && !inNode) return false;
  drawText(draw, {});
  return true;
}

void OdDgText::viewportDrawOwn(OdGiViewportDraw& draw) const {
  // This takes the eye's directions into model coordinates. Only the normalised axes are used
  // below, so the zoom doesn't change the text's size and the eye's position doesn't move it.
  const OdGeMatrix3d view =
      draw.geometry().getWorldToModelTransform() * draw.getEyeToWorldTransform();
  drawText(draw, OdGeMatrix3d::coordSystem({}, view.axis(0).normal(), view.axis(1).normal(),
                                           view.axis(2).normal()));
}

void OdDgText::drawText(OdGiCommonDraw& draw, const OdGeMatrix3d& view) const {
  const double width = std::fabs(getLengthMultiplier());
  double height = std::fabs(getHeightMultiplier());
  if (height <= kGeTol || width <= kGeTol || !database()) return;
  const OdString text = odDgPlottedText(draw.subEntityTraits(), getSubstituteText());
  const Data& own = extendedProperties();
  OdGiTextStyle style = styleOfLetters(getVerticalFlag());
  style.widthFactor *= getSubstituteStretch();
  const OdFont::TextBox box = OdFont::textExtents(text, style);
  // The ink can reach past the point where the pen stops, so the longer one counts. Text that
  // measures nothing takes the width from the file, then letters times width: 5 letters of width 2
  // make 10, or 3 as script.
  double length = std::max(std::fabs(box.end.x), std::fabs(box.ink.max.x));
  const double size = getScriptSize();
  if (length <= kGeTol) length = std::fabs(textWidth_) * size;
  if (length <= kGeTol) length = text.size() * width * size;
  const double column = -box.ink.min.y;  // of vertical text

  const OdGeMatrix3d axes = view * getAxes();
  const OdGeVector3d x = axes.axis(0), normal = axes.axis(2), y = normal.cross(x);
  OdDgTextPicture picture(*this, draw, origin_, style.backwards ? -x : x, style.upsideDown ? -y : y,
                          normal);
  // The offset goes along the unflipped axes, so backwards or upside down text is moved the same
  // way as plain text.
  if (getOffsetFlag()) picture.origin += x * own.offset.x + y * own.offset.y;
  const double slant = getSlantFlag() ? getSlant() : 0;
  picture.up = picture.up.rotateBy(-slant, normal);
  const double linesWidth = width * size;
  // The rise needs the full height, so it comes before the height shrinks: a superscript of height
  // 10 begins 7.5 up and is then 3 high.
  picture.origin += picture.up * (height * getScriptRise());
  height *= size;

  // Lines and boxes lean as far as the letters do, and are as high.
  OdDgTextPicture around = picture;
  // A leaning side has to be longer to reach the same height: at 60 degrees the cosine is 0.5 and
  // the length doubles. The change is made on a copy, since the slash and dashes below use the
  // plain direction.
  if (std::fabs(std::cos(slant)) > kGeTol) around.up = picture.up / std::cos(slant);
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const bool thick = is3dForm() && std::fabs(getThickness()) > kGeTol;
  const double left = box.ink.min.x, right = box.ink.max.x;
  if ((!picture.context || picture.context->marksTextFields) &&
      !getXAttributes(kTextFieldXAttribute).empty()) {
    // The saved traits end with this block, so the grey doesn't reach the letters.
    const OdGiSavedTraits saved(traits);
    const OdCmColor grey = OdCmColor::rgb(160, 160, 160);
    around.use({0, 0, getColorIndex()});
    traits.set(&OdGiTraits::color, grey);
    around.fillWith(grey);
    constexpr double kDescent = OdFont::kDescent / OdFont::kHeight;
    if (style.vertical)
      around.box(left, column * (-1 - 0.1 * kDescent), right, column * kDescent, true);
    else
      around.box(0, -height * kDescent, length, height * (1 + 0.1 * kDescent), true);
  } else if (getBackgroundFlag()) {
    if (style.vertical)
      around.background(own, left, -column, right, 0, !thick);
    else
      around.background(own, 0, 0, length, height, !thick);
  }
  if (!style.vertical) around.lines(own, length, height, style.upsideDown, !thick);
  if (getFractionSection() == kDenominator && getFractionType() == kSideBySide) {
    // The slash belongs to the denominator and is centred on its origin: with a width of 2 and a
    // height of 4 it runs from (-1, 2) to (1, 6).
    const double from = height / 2, rise = style.upsideDown ? -height : height;
    picture.line(picture.at(-linesWidth / 2, from), picture.at(linesWidth / 2, from + rise));
  }

  {
    const OdGiSavedTraits saved(traits);
    if (!thick) traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
    // The axes are passed unflipped because the style itself says whether the letters are
    // backwards or upside down.
    draw.geometry().text(picture.origin, normal, x, text, false, &style);
  }

  const OdDgViewPtr shown = picture.context ? picture.context->openView() : nullptr;
  if (style.vertical || !shown || !shown->getShowDataFieldsFlag()) return;
  for (const EnterDataField& field : fields_) {
    // Fields count from 1, so start 3 and length 2 mean the third and fourth letters. A start of 0
    // is read as 1, and a field past the end has no letters and is skipped.
    const int from = std::max(field.start - 1, 0);
    const OdString letters = text.mid(from, field.length);
    if (letters.isEmpty()) continue;
    double start = OdFont::textExtents(text.left(from), style).end.x,
           end = start + OdFont::textExtents(letters, style).end.x;
    // A field that is the whole text takes the length from above, which has a fallback where the
    // letters measure nothing.
    if (letters == text) end = length;
    const OdGiSavedTraits saved(traits);
    if (style.fileName.isEmpty() && shown->getShowLineWeightsFlag())
      traits.set(&OdGiTraits::lineWeight, dgnWeightToLineWeight(4));
    const int dashes = letters.size();
    // There is one dash for each letter. Three letters over a length of 30 have a pitch of 10 and
    // lose 0.67 at both ends, so the dashes stay apart; a single one needs no gap.
    const double pitch = (end - start) / dashes, gap = dashes > 1 ? pitch / 15 : 0;
    for (int i = 0; i < dashes; ++i)
      picture.line(picture.at(start + i * pitch + gap, -height / 10),
                   picture.at(start + (i + 1) * pitch - gap, -height / 10));
  }
}
