/*
 * Holds the box of a section as an origin, a rotation, a width and four depths, and draws its
 * outline in plan. The stored form lies in two XAttributes, one with the flags, depths and
 * rotation, the other with the two ends of the line. Loading copies them into the members, scaling
 * and transforming change the members alone, and preparing the record writes both back. The
 * outline in plan is the base of the drawing as well as of the volume's corners.
 */
#include "dgn/source/detailing/OdDgSectionClip.h"

#include <cmath>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgSectionClip)

using Data = OdDgSectionClipDataXAttribute;
using Line = OdDgSectionClipDataExtXAttribute;

OdDgSectionClip::OdDgSectionClip() {
  set3dElement(true);
  setElementClass(kConstruction);
}

// --- in XAttributes

void OdDgSectionClip::attachedDataLoaded() {
  // Either XAttribute may be missing, and its members then keep their values. This one has to come
  // first, since the sign of the width below is found with the rotation.
  if (const auto data = peekXAttribute<Data>()) {
    flags_ = 0;
    for (int bit = 0; bit < kFlagCount; ++bit) flags_ |= uint32_t(data->getFlag(bit)) << bit;
    backDepth_ = data->getClipDistance1();
    frontDepth_ = data->getClipDistance2();
    topDepth_ = data->getClipDistance3();
    bottomDepth_ = data->getClipDistance4();
    rotation_ = data->getRotation();
  }
  if (const auto line = peekXAttribute<Line>()) {
    origin_ = OdGePoint3d() + line->getVector1();
    const OdGeVector3d along = line->getVector2() - line->getVector1();
    // The line holds just two ends, so a negative width is known by its running against the X
    // axis. Ends at 0 and -5 along an unturned X give -5, from which storeLine gets the same end
    // again.
    width_ = along.dot(rotation_.axis(0)) < 0 ? -along.length() : along.length();
  }
}

// What is stored stays where the way through other units has changed no more than its last digits.
static constexpr double kRounding = 1e-13;

// The tolerance is relative: a stored 1000 stays for a change of up to 1e-10.
static double unlessSame(double value, double stored) {
  return std::fabs(value - stored) <= kRounding * std::fabs(stored) ? stored : value;
}

// The size comes from the caller, so that an end close to the world's origin is judged by the
// extent of the whole line and not by its own small length.
static OdGeVector3d unlessSame(const OdGeVector3d& value, const OdGeVector3d& stored, double size) {
  return (value - stored).length() <= kRounding * size ? stored : value;
}

// The change works on the stored XAttribute if there is one, so the old values can still be
// compared while the new ones are set. A new object is added, a found one replaced.
template <class XAttribute, class Change>
static void changeXAttribute(OdDgElement& element, Change change) {
  const OdSmartPtr<XAttribute> stored = element.findXAttribute<XAttribute>();
  const OdSmartPtr<XAttribute> x = stored ? stored : XAttribute::createObject();
  change(*x);
  stored ? element.replaceXAttribute(x) : element.addXAttribute(x);
}

void OdDgSectionClip::storeData() {
  changeXAttribute<Data>(*this, [this](Data& data) {
    for (int bit = 0; bit < kFlagCount; ++bit) data.setFlag(bit, flags_ >> bit & 1);
    data.setClipDistance1(unlessSame(backDepth_, data.getClipDistance1()));
    data.setClipDistance2(unlessSame(frontDepth_, data.getClipDistance2()));
    data.setClipDistance3(unlessSame(topDepth_, data.getClipDistance3()));
    data.setClipDistance4(unlessSame(bottomDepth_, data.getClipDistance4()));
    data.setRotation(rotation_);
  });
}

void OdDgSectionClip::storeLine() {
  changeXAttribute<Line>(*this, [this](Line& line) {
    const OdGeVector3d start = origin_.asVector(), end = start + rotation_.axis(0) * width_;
    const double size = start.length() + end.length();
    line.setVector1(unlessSame(start, line.getVector1(), size));
    line.setVector2(unlessSame(end, line.getVector2(), size));
  });
}

void OdDgSectionClip::prepareRecordOwn(OdDgFiler::Kind) {
  storeData();
  storeLine();
  odDgEnsureExtendedType(*this, Data::kHandlerId);
}

// --- geometry

void OdDgSectionClip::scaleOwn(double factor) {
  for (double* length : {&width_, &backDepth_, &frontDepth_, &topDepth_, &bottomDepth_, &origin_.x,
                         &origin_.y, &origin_.z})
    *length *= factor;
}

// Each axis is mapped as a unit vector. Its new length is the factor for the sizes along it, its
// direction goes into the rotation. Doubling along the box's Y doubles the front and back depths
// and leaves the width.
OdResult OdDgSectionClip::transformByOwn(const OdGeMatrix3d& m) {
  OdGeVector3d axes[3];
  double stretch[3] = {};
  for (int i = 0; i < 3; ++i) {
    axes[i] = rotation_.axis(i);
    if (axes[i].normalizeSafe()) axes[i] = m * axes[i];
    stretch[i] = axes[i].length();
    if (!axes[i].normalizeSafe()) axes[i] = {};
  }
  // One that has lost its length follows from the other two.
  for (int i = 0; i < 3; ++i)
    if (axes[i].isZeroLength()) axes[i] = axes[(i + 1) % 3].cross(axes[(i + 2) % 3]);
  // A flattened Z follows from X and Y, while its stretch of 0 makes the top and bottom depths 0.
  // If two axes are lost, no cross product can bring them back, and a remaining Z gets an
  // arbitrary X at right angles to it.
  const bool isWhole =
      axes[0].normalizeSafe() && axes[1].normalizeSafe() && axes[2].normalizeSafe();
  if (!isWhole && stretch[2] > kGeTol) axes[0] = axes[2].perpVector();
  if (!isWhole && stretch[2] > kGeTol) axes[1] = axes[2].cross(axes[0]);
  rotation_ = isWhole ? OdGeMatrix3d::coordSystem({}, axes[0], axes[1], axes[2])
                      : rotationFromAxes(axes[0], axes[1]);
  origin_ = m * origin_;
  width_ *= stretch[0];
  backDepth_ *= stretch[1];
  frontDepth_ *= stretch[1];
  topDepth_ *= stretch[2];
  bottomDepth_ *= stretch[2];
  return eOk;
}

// The corners go round the outline, which the drawing relies on to find neighbours. Width 10,
// front -2 and back 5 give (0,-2), (10,-2), (10,5), (0,5) in the box's own axes.
OdGePoint3dArray OdDgSectionClip::outline() const {
  const OdGeVector3d across = rotation_.axis(0) * width_;
  const OdGePoint3d front = origin_ + rotation_.axis(1) * frontDepth_;
  const OdGePoint3d back = origin_ + rotation_.axis(1) * backDepth_;
  return {front, front + across, back + across, back};
}

OdGePoint3dArray OdDgSectionClip::getVolumeCorners() const {
  OdGePoint3dArray corners;
  // A top depth of 3 and a bottom depth of 4 give faces at -3 and 4, one on each side of the line.
  for (double z : {-topDepth_, getBottomPosition()})
    for (const OdGePoint3d& corner : outline()) corners.append(corner + rotation_.axis(2) * z);
  return corners;
}

// Bold ticks at the corners, and dashed edges between them.
bool OdDgSectionClip::worldDrawOwn(OdGiWorldDraw& draw) const {
  constexpr uint32_t kTickWeight = 3, kDashedStyle = 4;
  const OdGePoint3dArray corners = outline();
  const OdGeVector3d normal = rotation_.axis(2);
  const double tickLength = std::min(std::fabs(width_), std::fabs(backDepth_ - frontDepth_)) / 10;
  const auto tickEnd = [&](int corner, int towards) {
    OdGeVector3d way = corners[towards % 4] - corners[corner % 4];
    way.normalizeSafe();
    return corners[corner % 4] + way * tickLength;
  };
  const auto line = [&](const OdGePoint3d& from, const OdGePoint3d& to) {
    const OdGePoint3d points[] = {from, to};
    draw.geometry().polyline(2, points, &normal);
  };
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiSavedTraits saved(traits);
  OdGiTraits look = traits.get();
  look.lineWeight = dgnWeightToLineWeight(kTickWeight);
  look.linetype = nullptr;
  traits.setAll(look);
  for (int i = 0; i < 4; ++i) {
    // Flipping the last bit pairs corners 0-1 and 2-3, and 3 - i pairs 0-3 and 1-2, so each corner
    // gets a tick along both of its edges.
    line(corners[i], tickEnd(i, i ^ 1));
    line(corners[i], tickEnd(i, 3 - i));
  }
  look.lineWeight = 0;
  if (database()) look.linetype = database()->getLineStyleId(kDashedStyle);
  traits.setAll(look);
  // The dashes run from tick end to tick end and so don't lie over the bold lines. The index i + 1
  // reaches 4 at the last edge, which tickEnd wraps to 0.
  for (int i = 0; i < 4; ++i) line(tickEnd(i, i + 1), tickEnd(i + 1, i));
  return true;
}
