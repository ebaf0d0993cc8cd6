/*
 * Lays out the text of one dimension point and draws it with its symbols and frame. The
 * constructor does all the layout and stores a block, which the queries for size and separator and
 * the drawing then read without changing it. Drawing places the block on a plane, turns it about
 * its middle if a linkage says so, and maps each point of the frame from block coordinates into
 * space. The letters take the text's symbology, while the frame goes back to the colour and
 * linetype that were set before.
 */
#include "dgn/source/dimensions/text/OdDgDimTextDraw.h"

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/dimensions/text/OdDgDimTextItems.h"
#include "dgn/source/dimensions/text/OdDgDimValueText.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/geometry/OdGeCurve3d.h"

// There are three sources of text. A note without items shows the primary text of its point and
// ignores the value. Text items are used for linear dimensions and notes, with the formatted value
// passed to their layout. Everything else is laid out from the measured value, and only then are
// the symbols and separator positions filled in.
OdDgDimTextDraw::OdDgDimTextDraw(const OdDgDimension& dimension, double value, int pointIndex,
                                 Use use) {
  const OdDgDimPoint& point = dimension.getPoint(pointIndex);
  const auto items = dimension.getTextItems(uint32_t(dimension.getSegmentAt(pointIndex)));
  if (use == kNote && items.empty()) {
    const OdDgDimTextInfo info = dimension.getTextInfo();
    const OdString text = point.hasText(point.kPrimary) ? point.texts[point.kPrimary] : OdString();
    auto face = OdDgDimTextFace::of(dimension, info.font, info.textWidth, info.textHeight);
    face.measuring = face.kCenteredInk;
    text_ = {text, face};
    return;
  }
  OdDgDimValueText measured(dimension, pointIndex, use);
  kind_ = measured.getKind();
  textFrameEnabled_ = use == kLinear || use == kNote;
  if (!items.empty() && textFrameEnabled_) {
    // Relies on the order of the kinds: those up to kAngularStackTolerance must be the angular
    // ones.
    kind_ = kind_ <= kAngularStackTolerance ? kMultilineAngular : kMultilineLinear;
    text_ = layoutItems(dimension, items, measured.format(value));
    return;
  }
  text_ = measured.layOut(value);
  hasSymbols_ = measured.hasSymbols();
  separatorStart_ = measured.separatorStart;
  separatorEnd_ = measured.separatorEnd;
}

// An empty text gives a box of two default points rather than one without points.
OdGeExtents3d OdDgDimTextDraw::getTextExtents() const {
  if (text_.isEmpty()) return {{}, {}};
  return {OdGePoint3d(text_.box.min), OdGePoint3d(text_.box.max)};
}

// Measured from the left edge of the block to the end of the value. Without a separate value box
// it is the whole width.
double OdDgDimTextDraw::getTextLength(bool withoutTolerance) const {
  const bool isPart = withoutTolerance && text_.valueBox.isValidExtents();
  return isPart ? text_.valueBox.max.x : text_.getWidth();
}

// Leaves both points untouched when it answers false. The separator positions are lengths along
// the text, so the direction should have length 1.
bool OdDgDimTextDraw::getSecondaryPlacement(const OdGePoint3d& origin,
                                            const OdGeVector3d& xDirection,
                                            const OdGeVector3d& yDirection, OdGePoint3d& start,
                                            OdGePoint3d& end) const {
  if (!isDoubleUnit()) return false;
  start = origin + xDirection * separatorStart_;
  end = origin + xDirection * separatorEnd_;
  return true;
}

// The first of the dimension's linkages for segments counts for all of them.
static double readSegmentTextRotation(const OdDgDimension& dimension) {
  constexpr int kTextAngle = 0;
  const auto segment = dimension.findLinkage<OdDgDimensionSegmentLinkage>();
  return segment && segment->has(kTextAngle) ? segment->get(kTextAngle) : 0;
}

// About its middle.
void OdDgDimTextDraw::rotateTextPlacement(const OdDgDimension& dimension, Placement& p) const {
  const double angle = readSegmentTextRotation(dimension);
  if (std::fabs(angle) <= kGeTol) return;
  const OdGePoint2d middle = text_.box.min + (text_.box.max - text_.box.min) / 2;
  // Taken before the axes turn, as this is the point that has to stay in place.
  const OdGePoint3d center = p.at(middle.x, middle.y);
  p.x = p.x.rotateBy(angle, p.normal);
  p.y = p.y.rotateBy(angle, p.normal);
  // Goes back from the fixed middle along the turned axes. For a middle of 2, 1 that lies at (2,
  // 1) in space, a quarter turn puts the origin at (3, -1).
  p.origin = center - p.x * middle.x - p.y * middle.y;
}

void OdDgDimTextDraw::draw(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                           const OdGePoint3d& origin, const OdGeVector3d& xDirection,
                           const OdGeVector3d& normal) const {
  if (text_.isEmpty()) return;
  OdGeVector3d x = xDirection;
  // A direction without length can't be normalized; the text then runs along the X axis.
  if (!x.normalizeSafe()) x = OdGeVector3d::kXAxis;
  Placement p{origin, x, x.rotateBy(kPi / 2, normal), normal};
  rotateTextPlacement(dimension, p);

  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiSavedTraits saved(traits);
  // Kept before the text's symbology replaces it, because the frame needs it again below.
  const OdGiTraits own = traits.get();
  const OdDgDimTextInfo info = dimension.getTextInfo();
  resolveTextSymbology(draw, dimension, info.color, info.weight, 0);
  traits.set(&OdGiTraits::fillType, kOdGiFillNever);
  // Uses the turned axis and origin, so letters and frame stay together.
  OdDgDimTextGeometryDraw(dimension, draw, p.x, normal).drawBlock(text_, p.origin);
  // Angular and other uses end here; they get neither an arc symbol nor a frame.
  if (!textFrameEnabled_) return;
  if (dimension.getToolSetting(kDimArcSymbol)) drawArcSymbol(dimension, draw, p);
  // The frame looks like the lines of the dimension.
  traits.set(&OdGiTraits::color, own.color);
  traits.set(&OdGiTraits::linetype, own.linetype);
  drawTextFrame(dimension, draw, p);
}

void OdDgDimTextDraw::drawArcSymbol(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                                    const Placement& p) const {
  const OdDgDimTextInfo info = dimension.getTextInfo();
  // Twice as large above two units. For one unit and a text height of 2 the arc is 1.5 to either
  // side and 0.6 high, centred over the text.
  const double radius = (isDoubleUnit() ? 1.5 : 0.75) * info.textHeight;
  if (radius > kGeTol)
    draw.geometry().ellipArc(
        OdGeEllipArc3d(p.at(text_.box.max.x / 2, text_.box.max.y + 0.2375 * info.textWidth), p.x,
                       p.y, radius, radius / 2.5, 0, kPi));
}

// Keeps half a character of room on each side of the block. If both flags are set, the box wins
// over the capsule.
void OdDgDimTextDraw::drawTextFrame(const OdDgDimension& dimension, const OdGiCommonDraw& draw,
                                    const Placement& p) const {
  const OdDgDimTextInfo info = dimension.getTextInfo();
  const double margin = info.textWidth / 2;
  const double left = text_.box.min.x - margin, right = text_.box.max.x + margin,
               bottom = text_.box.min.y - margin, top = text_.box.max.y + margin;
  if (dimension.getFlag(kDimTextBox)) {
    // The first corner is repeated to close the outline.
    const OdGePoint3d corners[] = {p.at(left, bottom), p.at(right, bottom), p.at(right, top),
                                   p.at(left, top), p.at(left, bottom)};
    draw.geometry().polyline(5, corners, &p.normal);
  } else if (dimension.getFlag(kDimTextCapsule) && text_.box.max.y > kGeTol) {
    // The ends are half ellipses, narrowed in proportion to the letters if those are taller than
    // wide. With width 2, height 4 and a block 10 by 4, the margin is 1, radius is 3, end is 1.5,
    // and the straight edges run from 0.75 to 9. The division is covered by the test of the
    // block's height above.
    const double radius = (top - bottom) / 2, middle = (top + bottom) / 2;
    const double end =
        info.textHeight >= info.textWidth ? info.textWidth * radius / text_.box.max.y : radius;
    const double from = end / 2, to = std::max(from, right - left - 3 * margin);
    for (const double y : {bottom, top}) {
      const OdGePoint3d edge[] = {p.at(from, y), p.at(to, y)};
      // For a short text both ends share one centre and form a full ellipse, so there are no edges
      // to draw.
      if (to > from) draw.geometry().polyline(2, edge, &p.normal);
    }
    // Letters without width would give arcs without a second radius.
    if (end <= kGeTol) return;
    // Each from its lower to its upper point.
    draw.geometry().ellipArc(OdGeEllipArc3d(p.at(from, middle), p.y, -p.x, radius, end, 0, kPi));
    // The half turn starts downwards and passes through the text direction, so it bulges to the
    // right.
    draw.geometry().ellipArc(OdGeEllipArc3d(p.at(to, middle), -p.y, p.x, radius, end, 0, kPi));
  }
}

// A part that isn't given keeps its current trait. Without a DGN context or a database nothing
// changes at all.
void resolveTextSymbology(const OdGiCommonDraw& draw, const OdDgDimension& dimension,
                          std::optional<uint32_t> color, std::optional<uint32_t> lineWeight,
                          std::optional<uint32_t> lineStyle) {
  OdGiSubEntityTraits& subEntityTraits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  if (!context || !dimension.database()) return;
  const OdDgLevelTableRecordPtr level = dimension.openLevelIn(context);
  const OdDgViewPtr view = context->openView();
  OdGiTraits traits = subEntityTraits.get();
  uint32_t resolved = 0;
  if (color) context->resolveColor(*color, traits.color, level.get());
  // A view that hides line weights keeps the current one; without a view the weight is applied.
  // The resolved number is read only after its lookup has succeeded, which lets weight and style
  // share the variable.
  if (lineWeight && (!view || view->getShowLineWeightsFlag()) &&
      context->resolveLineWeight(*lineWeight, resolved, level.get()))
    traits.lineWeight = dgnWeightToLineWeight(resolved);
  if (lineStyle && context->resolveLineStyle(*lineStyle, resolved, level.get()))
    traits.linetype = dimension.database()->getLineStyleId(resolved);
  // The changes are collected in a copy and set together.
  subEntityTraits.setAll(traits);
}
