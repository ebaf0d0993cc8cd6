/*
 * Files, scales, draws and measures a block of texts that are the components of one element. The
 * shared text code handles font, size and look, and the node adds its number, line spacing and
 * longest line. Both ways of drawing end in drawContent, which puts the marker first and the texts
 * after it; the viewport one turns everything towards the viewer beforehand. The extents join an
 * estimate of the marker with the components' own box, without measuring the number in its font.
 */
#include "dgn/source/text/OdDgTextNode.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/tables/TextStyleData.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

ODDG_DEFINE_2D_AND_3D(OdDgTextNode)

void OdDgTextNode::fields(OdDgFiler& f) {
  // The same calls read and write, so their order and widths are the stored layout. The
  // multipliers go through as they are kept, in parts of kMultiplierUnit.
  f.u32(number_);
  f.u32(fontEntryId_);
  f.u16(maxLength_);
  f.u16(justification_);
  f.real(lineSpacing_);
  f.real(lengthMultiplier_);
  f.real(heightMultiplier_);
  orientation_.fields(f, is3dForm());
  point(f, origin_);
}

void OdDgTextNode::add(OdDgElement* text) {
  prepareWrite();
  components()->append(text);
}

void OdDgTextNode::setColorIndex(uint32_t index) {
  // Unlike the shared setter, this doesn't ask whether the text has a style or a colour already:
  // the flag goes on in any case.
  change({}).color = index;
  setColorFlag(true);
  OdDgTextBase::setColorIndex(index);
}

void OdDgTextNode::setLineSpacing(double spacing) {
  prepareWrite();
  // A negative spacing keeps the old value, yet the property is marked as own.
  if (spacing >= 0) lineSpacing_ = spacing;
  setLineSpacingOverride(true);
}

void OdDgTextNode::scaleLengths(double along, double across) {
  OdDgTextBase::scaleLengths(along, across);
  // A spacing of this type is a factor of the heights, which have just grown, so scaling it too
  // would count the change twice. A distance of 2 scaled by 3 becomes 6; a factor of 1.5 stays
  // 1.5.
  if (getLineSpacingType() != kSpacingAtLeast) lineSpacing_ *= across;
}

void OdDgTextNode::takeSettings(const TextStyleData& settings) {
  OdDgTextBase::takeSettings(settings);
  setLineSpacingType(int(settings.lineSpacingType()));
  setLineSpacing(settings.lineSpacing);
  setMaxLength(settings.textNodeShort);
  // The three setters above leave marks, so these can be cleared only after them. From then on the
  // node follows the style here too.
  for (Property property : {OdDgTextStyleOverrideFlags::kLineSpacing,
                            OdDgTextStyleOverrideFlags::kLineSpacingType, kMaxLength})
    setOverride(property, false);
}

OdResult OdDgTextNode::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  components()->forEach(kOdDgForRead, [&into](OdDgElement& text) { into.push_back(text.clone()); });
  return eOk;
}

// --- drawing

bool OdDgTextNode::worldDrawOwn(OdGiWorldDraw& draw) const {
  // Without thickness, a node that faces the viewer looks different in each view. False leaves it
  // to viewportDrawOwn.
  if (getFacesViewer() && std::fabs(getThickness()) <= kGeTol) return false;
  drawContent(draw);
  return true;
}

void OdDgTextNode::viewportDrawOwn(OdGiViewportDraw& draw) const {
  const OdGeMatrix3d view = draw.getEyeToWorldTransform();
  // Normal vectors take the view's scale out, so that the texts are turned but not resized.
  const OdGeMatrix3d turn = OdGeMatrix3d::coordSystem({}, view.axis(0).normal(),
                                                      view.axis(1).normal(), view.axis(2).normal());
  // Turns about the node's origin, which stays put: turn * origin_ plus the translation gives
  // origin_ again.
  const OdGiPushedTransform turned(draw.geometry(),
                                   OdGeMatrix3d::translation(origin_ - turn * origin_) * turn);
  drawContent(draw);
}

double OdDgTextNode::getLetterHeight() const {
  const double own = std::fabs(getHeightMultiplier());
  double first = 0;
  bool isUsed = false;
  components()->forEachOf<OdDgText>(kOdDgForRead, [&](const OdDgText& text) {
    const double height = std::fabs(text.getHeightMultiplier());
    // Takes heights until one is above the tolerance, so texts of no height at the start don't
    // count.
    if (!(first > kGeTol)) first = height;
    isUsed = isUsed || std::fabs(height - own) <= 1e-3 * own;
  });
  // With a node height of 5, texts of 2 and 5 give 5, but texts of 2 alone give 2. The node's
  // height also counts where no text has a usable one.
  return own > kGeTol && (isUsed || !(first > kGeTol)) ? own : first;
}

void OdDgTextNode::drawContent(OdGiCommonDraw& draw) const {
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  drawMarker(draw);
  components()->forEach(kOdDgForRead, [&draw](OdDgElement& text) { draw.geometry().draw(&text); });
}

// A cross at the origin with the node's number beside it, for those who edit texts.
void OdDgTextNode::drawMarker(OdGiCommonDraw& draw) const {
  constexpr uint16_t kNoteLinkage = 0x562E;
  const OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  const OdDgViewPtr shown = context ? context->openView() : nullptr;
  const double width = getLengthMultiplier(), height = getHeightMultiplier();
  // A size of zero would shrink the cross to a point and leave the number without a height. Nodes
  // that carry this linkage show no marker either.
  if (!shown || !shown->getShowTextNodesFlag() || std::fabs(width) <= kGeTol ||
      std::fabs(height) <= kGeTol || !database() || !getLinkages(kNoteLinkage).empty())
    return;
  const OdGeMatrix3d axes = getAxes();
  const OdGeVector3d x = axes.axis(0), y = axes.axis(1);
  // Each arm reaches half a character to either side of the origin: a width of 4 gives a line from
  // -2 to 2.
  for (const OdGeVector3d& half : {x * (width / 2), y * (height / 2)}) {
    const OdGePoint3d points[] = {origin_ - half, origin_ + half};
    draw.geometry().polyline(2, points);
  }

  const OdString number = OdString::number(number_);
  OdGiTextStyle style = getGiTextStyle();
  // getGiTextStyle leaves these flags out for the 3D form; the marker heeds them in both forms.
  style.backwards = getBackwardsFlag() || width < 0;
  style.upsideDown = getUpsideDownFlag() || height < 0;
  const double side = style.upsideDown ? -1 : 1;
  const OdDgTextAnchor anchor(justification_);
  const double length = OdFont::textExtents(number, style).ink.max.x;
  const double up = style.upsideDown ? 0 : anchor.level();
  // Moves the number back by its anchor's share of the length: a centred one of length 10 starts 5
  // before the origin.
  OdGePoint3d at = origin_ - x * (anchor.along * length) - y * (up * height);
  if (getOffsetFlag()) at += (x * getOffset().x + y * getOffset().y) * side;
  const OdGiSavedTraits saved(draw.subEntityTraits());
  draw.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
  draw.geometry().text(at, axes.axis(2), x, number, true, &style);
}

OdGeExtents3d OdDgTextNode::markerExtents(const OdGeMatrix3d& axes) const {
  // A rough size in place of a measured one. In 3D, number 125 with a width of 2 reaches 3 * 2 = 6
  // to each side; in 2D just the cross counts, with 1 to each side.
  const double digits = is3dForm() ? OdString::number(number_).size() : 0.5;
  const double width = getLengthMultiplier() * digits;
  const double height = getHeightMultiplier() * (is3dForm() ? 1 : 0.5);
  OdGeExtents3d extents;
  for (double side : {-1.0, 1.0}) {
    extents.addPoint(origin_ + axes.axis(0) * (side * width));
    extents.addPoint(origin_ + axes.axis(1) * (side * height));
  }
  return extents;
}

// With the cross, whether a view shows it or not.
OdResult OdDgTextNode::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  extents = markerExtents(getAxes());
  extents.addExt(components()->getExtents());
  return eOk;
}

OdResult OdDgTextNode::getGeomExtentsInPlaneOwn(OdDgElementId viewId,
                                                OdGeExtents3d& extents) const {
  const OdDgViewPtr view = viewId.open<OdDgView>();
  // Without a view to ask, the general extents must do.
  if (!view) return getGeomExtentsOwn(extents);
  const bool facesViewer = is3dForm() && getFacesViewer();
  // Brings the axes into the view's directions, in keeping with how viewportDrawOwn turns the
  // node.
  const OdGeMatrix3d turn = facesViewer ? view->getRotation().inverse() : OdGeMatrix3d();
  // A view that hides the marker starts from an empty box, so the texts alone count.
  extents = view->getShowTextNodesFlag() ? markerExtents(turn * getAxes()) : OdGeExtents3d();
  extents.addExt(components()->getExtents(viewId));
  return eOk;
}

void OdDgTextNode::applyDatabaseDefaultsToChildren(OdDgDatabase& database, bool withComponents) {
  if (!withComponents) return;
  components()->forEachOf<OdDgGraphicsElement>(kOdDgForWrite, [&](OdDgGraphicsElement& text) {
    // Texts that are already in a database keep the properties they have.
    if (!text.isDatabaseResident()) text.applyDatabaseDefaults(&database);
  });
}

void OdDgTextNode::beforeAppend(OdDgDatabase& database) {
  // Zero stands for no number yet. A node that brings its own keeps it and takes none from the
  // database.
  if (!getTextNodeNumber()) setTextNodeNumber(database.takeTextNodeNumber());
}
