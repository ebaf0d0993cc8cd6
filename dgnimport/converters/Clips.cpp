/*
 * Limits what is seen of a block reference by giving it a spatial filter. A reference attachment
 * or a viewport is first turned into an OdGiClipBoundary, and applyClip then copies that to the
 * filter. applyClip also stores the inverse of the reference's current block transform, so a
 * reference that is moved afterwards needs its clip applied again. Without a clip polygon, an
 * attachment leaves its reference as it was.
 */
#include "dgnimport/converters/Clips.h"

#include "dgn/source/cells/OdDgReferenceClip.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbViewport.h"

namespace TD_DGN_IMPORT {

void applyClip(const OdGiClipBoundary& boundary, OdDbBlockReference& reference) {
  OdDbSpatialFilter& filter = *OdDbSpatialFilter::of(&reference, true);
  filter.boundary = boundary.points;
  filter.normal = boundary.normal;
  filter.origin = boundary.point;
  filter.clipsFront = boundary.clippingFront;
  filter.clipsBack = boundary.clippingBack;
  filter.frontDistance = boundary.frontClip;
  filter.backDistance = boundary.backClip;
  filter.clipSpaceTransform = boundary.toClipSpace;
  filter.inverseBlockTransform = reference.blockTransform().inverse();
}

void applyReferenceClip(const OdDgReferenceAttachmentHeader& attachment,
                        OdDbBlockReference& reference) {
  OdGiClipBoundary boundary;
  if (!buildReferenceClipPolygon(attachment, boundary)) return;
  // Takes the polygon's points out of their own plane; toClipSpace then brings them into the plane
  // through boundary.point, where dropping Z loses nothing of their outline.
  const OdGeMatrix3d plane = boundary.inverseBlockTransform;
  boundary.toClipSpace = (OdGeMatrix3d::translation(boundary.point.asVector()) *
                          OdGeMatrix3d::planeToWorld(boundary.normal))
                             .inverse();
  OdGePoint2dArray outline;
  // The first loop's count says how many points belong to it; later loops are left out.
  for (int i = 0; i < boundary.loops.front(); ++i)
    outline.append((boundary.toClipSpace * plane * OdGePoint3d(boundary.points[i])).convert2d());
  boundary.points = outline;
  applyClip(boundary, reference);
}

bool OdClippingBoundaryCreate::createBoundary(OdDbObjectId entity) {
  points.clear();
  const auto* curve = entity.get<OdDbCurve>();
  const std::unique_ptr<OdGeCurve3d> shape = curve ? curve->getGeCurve() : nullptr;
  if (!shape) return false;
  OdGeExtents3d box;
  curve->getGeomExtents(box);
  // A box with a diagonal of 50 allows a deviation of 0.05.
  const double deviation = box.isValidExtents() ? box.min.distanceTo(box.max) / 1000 : 1e-6;
  OdGePoint3dArray around;
  shape->samplePoints(deviation, around);
  for (const OdGePoint3d& point : around) points.append(point.convert2d());
  return points.size() >= 3;
}

void setViewportClipFilter(const OdDbViewport& viewport, OdDbBlockReference& reference) {
  OdGiClipBoundary boundary;
  boundary.point = viewport.centerPoint();
  OdClippingBoundaryCreate outline;
  // A clip entity that gives no usable outline falls through to the rectangle.
  if (viewport.status & OdDbViewport::kNonRectClip &&
      outline.createBoundary(viewport.nonRectClipEntityId())) {
    boundary.points = outline.points;
  } else {
    const OdGePoint2d center = viewport.centerPoint().convert2d();
    const double x = viewport.width() / 2, y = viewport.height() / 2;
    for (const OdGeVector2d& corner : {OdGeVector2d(-x, -y), {-x, y}, {x, y}, {x, -y}})
      boundary.points.append(center + corner);
  }
  applyClip(boundary, reference);
}

}  // namespace TD_DGN_IMPORT
