#include "dgn/source/solids/OdDgCone.h"

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/solids/toFlatCell.h"

ODRX_DEFINE(OdDgCone)

void OdDgCone::fields(OdDgFiler& f) {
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
  const OdGeMatrix3d turned = rotationFromAxes(m * axes.axis(2), m * axes.axis(0));
  rotation_ = matrixToQuaternion(
      OdGeMatrix3d::coordSystem({}, turned.axis(1), turned.axis(2), turned.axis(0)));
  return eOk;
}

OdResult OdDgCone::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const auto add = [&](const OdDgGraphicsElementPtr& e) {
    e->copySymbologyFrom(*this);
    e->setElementClass(getElementClass());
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
  explode(parts);
  return toFlatCell(*this, {parts[0], parts[1], parts[2], parts[4]});
}

bool OdDgCone::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (draw.regenType() == kOdGiStandardDisplay && database() &&
      database()->getHostAppServices().getSolidDrawingFlag())
    return false;
  constexpr int kMostSegments = 1000;
  const double r1 = std::fabs(radius1_), r2 = std::fabs(radius2_), most = std::max(r1, r2);
  const double deviation = scaledDrawDeviation(draw, kOdGiCircleDeviation, center1_);
  int n = 40;
  if (deviation > kGeTol && deviation <= most)
    n = int(std::min<double>(std::ceil(kPi / std::acos(1 - deviation / most)) + 1, kMostSegments));
  const OdGeVector3d x = axis().perpVector(), y = axis().cross(x);
  OdGePoint3dArray rings;  // both closed
  for (const bool first : {true, false})
    for (int i = 0; i <= n; ++i) {
      const double angle = i * k2Pi / n;
      const OdGeVector3d out = x * std::cos(angle) + y * std::sin(angle);
      rings.append(first ? center1_ + out * r1 : center2_ + out * r2);
    }
  draw.geometry().mesh(2, n + 1, rings.getPtr());
  if (!getCappedFlag()) return true;

  OdGiSavedTraits saved(draw.subEntityTraits());
  if (draw.regenType() == kOdGiHideOrShade || draw.regenType() == kOdGiRender)
    draw.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
  draw.geometry().polygon(n + 1, rings.getPtr() + n + 1);
  std::reverse(rings.begin(), rings.end());
  draw.geometry().polygon(n + 1, rings.getPtr() + n + 1);
  return true;
}

void OdDgCone::viewportDrawOwn(OdGiViewportDraw& draw) const {
  OdGiGeometry& out = draw.geometry();
  out.circle(center1_, std::fabs(radius1_), axis());
  out.circle(center2_, std::fabs(radius2_), axis());
  OdGeVector3d side = axis().cross(draw.viewDirection());
  if (!side.normalizeSafe()) return;
  for (const double sign : {1.0, -1.0}) {
    const OdGePoint3d edge[] = {center1_ + side * (sign * std::fabs(radius1_)),
                                center2_ + side * (sign * std::fabs(radius2_))};
    out.polyline(2, edge);
  }
}
