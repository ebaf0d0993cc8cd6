// Where an embedded document lies, and its outline.
#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/ole/OdDgOle2Frame.h"

namespace {

// The shapes that are frames: from the lower left corner on, counterclockwise.
template <class Each>
void forEachFrameShape(const OdDgElement& frame, OdDgOpenMode mode, Each each) {
  // Callers read vertices 1 and 3 as the ends of the two sides at vertex 0, so a shape needs at
  // least four vertices.
  frame.components()->forEachOf<OdDgShape>(mode, [&each](OdDgShape& shape) {
    if (shape.getVerticesCount() > 3) each(shape);
  });
}

// The vector is a copy that is normalized in place. One without a length has no direction, and
// gets the usual one.
OdGeVector3d directionOr(OdGeVector3d v, const OdGeVector3d& usual) {
  return v.normalizeSafe() ? v : usual;
}

// How a shape's sides are turned against the axes of its cell.
OdGeMatrix3d localRotation(const OdDgCellHeader& cell, OdGeVector3d along, OdGeVector3d up) {
  constexpr double kSkew = 1e-6;  // that rounding leaves in a right angle
  OdGeMatrix3d toCell;
  // The sides are compared in the cell's own axes, as rectangle() multiplies the result by the
  // cell's transformation again.
  if (!cell.getTransformation().inverse(toCell)) return {};
  along = toCell * along;
  up = toCell * up;
  if (!along.normalizeSafe()) return {};
  // In 2D the lower side alone tells the angle: (0, 2) gives atan2(2, 0), a quarter turn. The
  // other side isn't looked at.
  if (!cell.is3dElement())
    return OdGeMatrix3d::rotation(std::atan2(along.y, along.x), OdGeVector3d::kZAxis);
  // Sides that aren't at right angles make no rotation, and the default matrix is returned in its
  // place.
  if (!up.normalizeSafe() || std::fabs(along.dot(up)) > kSkew) return {};
  return rotationFromAxes(along, up);
}

// Closed, with the first point repeated. For a corner (0, 0), u (4, 0) and v (0, 2) it runs (0,
// 0), (4, 0), (4, 2), (0, 2), (0, 0), the order that rectangle() reads back.
OdGePoint3dArray outline(const OdGePoint3d& corner, const OdGeVector3d& u, const OdGeVector3d& v) {
  return {corner, corner + u, corner + u + v, corner + v, corner};
}

}  // namespace

OdDgOle2Frame::Rectangle OdDgOle2Frame::rectangle() const {
  Rectangle r;
  OdGeMatrix3d axes = getTransformation();
  // Each frame shape overwrites what the one before has set, so the last counts. Without one the
  // frame is 1 by 1 along the cell's axes.
  forEachFrameShape(*this, kOdDgForRead, [&](OdDgShape& shape) {
    const OdGeVector3d along = shape.getVertexAt(1) - shape.getVertexAt(0);
    const OdGeVector3d up = shape.getVertexAt(3) - shape.getVertexAt(0);
    r.width = along.length();
    r.height = up.length();
    axes = getTransformation() * localRotation(*this, along, up);
  });
  // The cell's transformation may scale, while x and y must have length 1 for u() and v() to be
  // right.
  r.x = directionOr(axes.axis(0), OdGeVector3d::kXAxis);
  r.y = directionOr(axes.axis(1), OdGeVector3d::kYAxis);
  // Reckoned from the origin and not from the shape's first vertex: an origin of (10, 10) with a
  // size of 4 by 2 gives (8, 9).
  r.corner = getOrigin() - (r.u() + r.v()) / 2;
  return r;
}

void OdDgOle2Frame::addMissingShape() {
  bool isThere = false;
  forEachFrameShape(*this, kOdDgForRead, [&isThere](OdDgShape&) { isThere = true; });
  if (isThere) return;
  // The new shape takes the place that rectangle() tells without one, so adding it doesn't change
  // the frame.
  const Rectangle r = rectangle();
  const auto shape = odNewInForm<OdDgShape>(is3dForm());
  shape->setVertices(outline(r.corner, r.u(), r.v()));
  shape->copySymbologyFrom(*this);
  components()->append(shape);
}

OdGePoint3d OdDgOle2Frame::getFrameCorner() const { return rectangle().corner; }

void OdDgOle2Frame::setFrameCorner(const OdGePoint3d& corner) {
  prepareWrite();
  const OdGeVector3d offset = inOwnForm(corner) - getFrameCorner();
  if (!offset.isZeroLength()) transformBy(OdGeMatrix3d::translation(offset));
}

void OdDgOle2Frame::setOrigin(const OdGePoint3d& middle) {
  // Worked out before the cell takes the new origin, after which the difference would be zero.
  const OdGeMatrix3d move = OdGeMatrix3d::translation(middle - getOrigin());
  OdDgCellHeader::setOrigin(middle);
  components()->forEachOf<OdDgShape>(kOdDgForWrite,
                                     [&move](OdDgShape& shape) { shape.transformBy(move); });
}

double OdDgOle2Frame::getFrameAngle() const {
  const OdGeVector3d x = rectangle().x;
  return std::atan2(x.y, x.x);
}

void OdDgOle2Frame::setFrameAngle(double angle) {
  prepareWrite();
  // Only the difference is turned, about the corner: from 30 to 90 degrees it is 60, given in
  // radians.
  const double turn = angle - getFrameAngle();
  if (std::fabs(turn) > kGeTol)
    transformBy(OdGeMatrix3d::rotation(turn, OdGeVector3d::kZAxis, getFrameCorner()));
}

OdGeQuaternion OdDgOle2Frame::getFrameRotation() const {
  const Rectangle r = rectangle();
  return matrixToQuaternion(rotationFromAxes(r.x, r.y));
}

void OdDgOle2Frame::setFrameRotation(const OdGeQuaternion& rotation) {
  const Rectangle r = rectangle();
  // Read from right to left: the corner goes to zero, the present rotation is undone by its
  // transpose, the new one is applied, and the corner goes back.
  transformBy(OdGeMatrix3d::translation(r.corner.asVector()) * quaternionToMatrix3d(rotation) *
              rotationFromAxes(r.x, r.y).transpose() *
              OdGeMatrix3d::translation(-r.corner.asVector()));
}

double OdDgOle2Frame::getWidthScale() const { return rectangle().width / getObjectWidth(); }
double OdDgOle2Frame::getHeightScale() const { return rectangle().height / getObjectHeight(); }

void OdDgOle2Frame::setScales(double widthScale, double heightScale) {
  prepareWrite();
  const double width = widthScale * getObjectWidth(), height = heightScale * getObjectHeight();
  const Rectangle r = rectangle();
  if (std::fabs(width - r.width) <= kGeTol && std::fabs(height - r.height) <= kGeTol) return;
  // Before the origin moves, since a missing shape is placed around it.
  addMissingShape();
  // The cell's own setOrigin, because the one of this class would move the shapes along. An object
  // of 2 by 1 with scales 3 and 2 becomes 6 by 2, and with its corner at (0, 0) its middle goes to
  // (3, 1).
  OdDgCellHeader::setOrigin(r.corner + (r.x * width + r.y * height) / 2);
  forEachFrameShape(*this, kOdDgForWrite, [=](OdDgShape& shape) {
    const OdGePoint3d corner = shape.getVertexAt(0);
    const OdGeVector3d x = directionOr(shape.getVertexAt(1) - corner, OdGeVector3d::kXAxis);
    const OdGeVector3d y = directionOr(shape.getVertexAt(3) - corner, OdGeVector3d::kYAxis);
    shape.setVertices(outline(corner, x * width, y * height));
  });
}

// --- drawing

bool OdDgOle2Frame::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (draw.regenType() == kOdGiForExtents) {
    const Rectangle r = rectangle();
    const OdGePoint3dArray line = outline(r.corner, r.u(), r.v());
    draw.geometry().polyline(line.size(), line.getPtr());
    return true;
  }
  // With a document the answer is false, which leaves the drawing to viewportDrawOwn, as it
  // depends on the view.
  return getOleDataSize() == 0 && OdDgCellHeader::worldDrawOwn(draw);
}

void OdDgOle2Frame::viewportDrawOwn(OdGiViewportDraw& draw) const {
  if (draw.regenAbort()) return;
  const Rectangle r = rectangle();
  OdGeVector3d u = r.u(), v = r.v();
  const OdGeMatrix3d toEye =
      draw.getEyeToWorldTransform().inverse() * draw.geometry().getModelToWorldTransform();
  OdGeMatrix3d toModel;
  if (!toEye.inverse(toModel)) return;
  if (getScreenAlignment() == kAlignScreenCentered) {
    // The frame's directions are taken as directions on the screen and brought into the model, so
    // its angle shows there whichever way the view is turned.
    u = directionOr(toModel * r.x, r.x) * r.width;
    v = directionOr(toModel * r.y, r.y) * r.height;
  } else if (getScreenAlignment() == kAlignScreenBox) {
    OdGeExtents3d seen;
    for (const OdGePoint3d& p : outline(r.corner, u, v)) seen.addPoint(toEye * p);
    // A square with sides of 2, turned by 45 degrees and seen from above, gets a box 2.83 wide.
    // The axes of toModel aren't normalized: they turn lengths in the view into lengths in the
    // model.
    u = toModel.axis(0) * (seen.max.x - seen.min.x);
    v = toModel.axis(1) * (seen.max.y - seen.min.y);
  }
  const OdGePoint3dArray line = outline(getOrigin() - (u + v) / 2, u, v);
  draw.geometry().polyline(line.size(), line.getPtr());
  auto* const painter = dynamic_cast<OdOleItemPainter*>(&draw.geometry());
  // The document is fetched only for a geometry that can paint it. Others get the outline alone.
  if (const auto document = painter ? getItemHandler() : nullptr)
    painter->ownerDraw(line[0], u, v, *document);
}
