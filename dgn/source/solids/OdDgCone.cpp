/*
 * Keeps a cone or cylinder as two end circles with a common rotation, and draws it or turns it
 * into simpler elements. The work rests on axis() and on a direction perpendicular to it that is
 * carried around. worldDrawOwn builds the shaded form from two rings of points and adds caps to
 * closed ends; the wireframe is left to viewportDrawOwn, which needs the view to place the side
 * lines. convertTo depends on the order in which explodeOwn delivers its parts.
 */
#include "dgn/source/solids/OdDgCone.h"

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/solids/SolidDrawing.h"
#include "dgn/source/solids/toFlatCell.h"

ODRX_DEFINE(OdDgCone)

void OdDgCone::setCapped(bool on) {
  prepareWrite();
  // The bit is set while the ends are open, so flags of 0 mean a capped cone.
  flags_ = uint16_t(on ? flags_ & ~kOpen : flags_ | kOpen);
}

void OdDgCone::fields(OdDgFiler& f) {
  // The order of these calls is the layout of the record. The three words are carried along
  // without being interpreted.
  f.u16(flags_);
  for (uint16_t& word : words_) f.u16(word);
  f.quaternion(rotation_);
  f.point3d(center1_);
  f.real(radius1_);
  f.point3d(center2_);
  f.real(radius2_);
}

OdResult OdDgCone::transformByOwn(const OdGeMatrix3d& m) {
  center1_ = m * center1_;
  center2_ = m * center2_;
  radius1_ *= m.scale();
  radius2_ *= m.scale();
  // What stays of a skewed frame is the direction of the axis.
  const OdGeMatrix3d axes = quaternionToMatrix3d(rotation_);
  // The cone's axis is handed over first and comes back as axis 0. The next statement shifts the
  // axes round by one to make it Z again; a cyclic shift keeps the frame right-handed.
  const OdGeMatrix3d turned = rotationFromAxes(m * axes.axis(2), m * axes.axis(0));
  rotation_ = matrixToQuaternion(
      OdGeMatrix3d::coordSystem({}, turned.axis(1), turned.axis(2), turned.axis(0)));
  return eOk;
}

OdResult OdDgCone::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const auto add = [&](const OdDgGraphicsElementPtr& e) {
    e->copySymbologyFrom(*this);
    e->setElementClass(getElementClass());
    // These two must follow copySymbologyFrom, which would overwrite them with the cone's values.
    e->setLineWeight(0);
    e->setLineStyleEntryId(0);
    into.push_back(e.get());
  };
  for (const bool first : {true, false}) {
    const auto arc = OdDgArc3d::createObject();
    arc->setOrigin(first ? center1_ : center2_);
    arc->setPrimaryAxis(first ? radius1_ : radius2_);
    arc->setSecondaryAxis(arc->getPrimaryAxis());
    arc->setSweepAngle(k2Pi);
    arc->setRotation(rotation_);
    add(arc);
  }
  // Each cross product with the axis turns this by a quarter, so the lines stand at 0, 90, 180 and
  // 270 degrees and become parts 2 to 5.
  OdGeVector3d out = axis().perpVector();
  for (int i = 0; i < 4; ++i) {
    const auto line = OdDgLine3d::createObject();
    line->setStartPoint(center1_ + out * radius1_);
    line->setEndPoint(center2_ + out * radius2_);
    add(line);
    out = axis().cross(out);
  }
  return eOk;
}

OdDgElementPtr OdDgCone::convertTo(bool is3d) const {
  if (is3d) return this;
  std::vector<OdDgElementPtr> parts;
  if (explode(parts) != eOk) return toFlatCell(*this, {});
  // Both circles, then the lines at 0 and 180 degrees.
  return toFlatCell(*this, {parts[0], parts[1], parts[2], parts[4]});
}

static int segmentsFor(const OdGiCommonDraw& draw, const OdGePoint3d& center, double radius) {
  constexpr int kUsualSegments = 40;
  const double deviation = scaledDrawDeviation(draw, kOdGiCircleDeviation, center);
  if (!(deviation > kGeTol)) return kUsualSegments;
  // A cone smaller than the tolerance shrinks to one segment, except where its round form is still
  // needed. This also keeps a zero radius out of the division below.
  if (deviation > radius)
    return odDgIsOneOf(draw.regenType(), {kOdGiForExtents, kOdGiForExplode}) ? kUsualSegments : 1;
  // A chord over the angle 2a departs from the circle by radius * (1 - cos a), so a full turn
  // takes pi / a chords. Radius 10 and deviation 0.1 give pi / acos(0.99) = 22.2, rounded up to
  // 23, then 24.
  const double segments = std::ceil(kPi / std::acos(1 - deviation / radius)) + 1;
  // Compared as a double, because a tiny deviation can make the quotient too large for an int.
  return segments < OdDgLimits::kConeSegments ? int(segments) : OdDgLimits::kConeSegments;
}

// Between two closed rings; the size is the way around and the height.
static void drawMappedSide(OdGiGeometry& out, const OdGePoint3dArray& rings,
                           const OdGiMapper& mapper, const OdGeVector2d& size) {
  const int n = rings.size() / 2 - 1;
  const OdGeVector2d unit = textureUnit(mapper, size);
  OdGiVertexData data;
  for (const double v : {0.0, -size.y / unit.y})
    for (int i = 0; i <= n; ++i) data.textureCoords.emplace_back(size.x * i / n / unit.x, v, 0);
  std::vector<int> faces;
  // The second ring begins at index n + 1. With n = 4 the first face is 0, 1, 6, 5.
  for (int i = 0; i < n; ++i) faces.insert(faces.end(), {4, i, i + 1, n + 2 + i, n + 1 + i});
  out.shell(rings.size(), rings.getPtr(), int(faces.size()), faces.data(), nullptr, nullptr, &data);
}

static void drawCap(OdGiWorldDraw& draw, const OdGePoint3dArray& ring, bool isMapped) {
  const OdGiVertexData data = isMapped ? mapFace(draw, ring, false, true) : OdGiVertexData();
  if (data.textureCoords.empty()) return draw.geometry().polygon(ring.size(), ring.getPtr());
  std::vector<int> face{ring.size()};
  for (int i = 0; i < ring.size(); ++i) face.push_back(i);
  draw.geometry().shell(ring.size(), ring.getPtr(), int(face.size()), face.data(), nullptr, nullptr,
                        &data);
}

bool OdDgCone::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (showsWireframe(*this, draw)) return false;
  const double radius = std::max(std::fabs(radius1_), std::fabs(radius2_));
  const int n = segmentsFor(draw, center1_, radius);
  const OdGeVector3d x = axis().perpVector(), y = axis().cross(x);
  OdGePoint3dArray first, second;  // both closed
  // The step i = n repeats the start and closes the ring. With n = 1 both points coincide and the
  // side shrinks to a line.
  for (int i = 0; i <= n; ++i) {
    const OdGeVector3d out = x * std::cos(i * k2Pi / n) + y * std::sin(i * k2Pi / n);
    first.append(center1_ + out * std::fabs(radius1_));
    second.append(center2_ + out * std::fabs(radius2_));
  }
  OdGePoint3dArray rings = first;
  rings.append(second);

  const OdGiSavedTraits saved(draw.subEntityTraits());
  const OdGeMatrix3d axes = quaternionToMatrix3d(rotation_);
  const bool hasMapper = setElementMapper(
      *this, draw, {nullptr, center1_, center1_, axes.axis(0), axes.axis(1), axes.axis(2)});
  const auto mapper = hasMapper ? OdGiMapper::cast(draw.subEntityTraits().get().mapper) : nullptr;
  if (wantsCoordinates(mapper))
    drawMappedSide(draw.geometry(), rings, *mapper, {k2Pi * radius, center1_.distanceTo(center2_)});
  else
    draw.geometry().mesh(2, n + 1, rings.getPtr());
  if (!isCapped()) return true;

  const bool mapsCaps =
      mapper && n > 2 &&
      odDgIsOneOf(mapper->value.projection,
                  {MaterialMapperValue::kDgnParametric, MaterialMapperValue::kDgnCappedCylinder});
  fillWhereShaded(draw);
  drawCap(draw, second, mapsCaps);
  // Both rings turn the same way round the axis, so one is reversed to make the caps face opposite
  // ways. The side is already drawn from a copy.
  std::reverse(first.begin(), first.end());
  drawCap(draw, first, mapsCaps);
  return true;
}

void OdDgCone::viewportDrawOwn(OdGiViewportDraw& draw) const {
  OdGiGeometry& out = draw.geometry();
  out.circle(center1_, std::fabs(radius1_), axis());
  out.circle(center2_, std::fabs(radius2_), axis());
  OdGeVector3d side = axis().cross(draw.viewDirection());
  // Looking along the axis leaves no sideways direction, and the circles alone are drawn.
  if (!side.normalizeSafe()) return;
  for (const double sign : {1.0, -1.0}) {
    const OdGePoint3d edge[] = {center1_ + side * (sign * std::fabs(radius1_)),
                                center2_ + side * (sign * std::fabs(radius2_))};
    out.polyline(2, edge);
  }
}
