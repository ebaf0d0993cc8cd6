/*
 * Converts surfaces and solids, cones, B-spline surfaces and the pieces of embedded data. Each
 * function stands alone and copies one record into a new element. Where the two formats differ,
 * values are changed on the way: type codes, counts, the sense of a flag, or a matrix that becomes
 * a quaternion. The B-spline surface is the only one that can be refused, and it then throws.
 */
#include "dgn/source/solids/OdDgBSplineSurface.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/solids/OdDgSurface.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/v7reader/convert/V7Elements.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffTables.h"

OdDgElementPtr convertV7SurfaceOrSolid(Dgn7Converter&, const CIsffSurface3D& r) {
  constexpr uint8_t kCappedSurface = 8;  // which solids call 1
  OdSmartPtr<OdDgSurfaceOrSolid> element;
  if (r.getType() == OdDgType::kSolid)
    element = OdDgSolid::createObject();
  else
    element = OdDgSurface::createObject();
  const uint8_t type = r.getSurfaceType();
  // Only solids are renumbered: type 8 becomes 1 in a solid but stays 8 in a surface.
  element->setType(r.getType() == OdDgType::kSolid && type == kCappedSurface ? 1 : type);
  // The record's count is one lower than the element's, so 0 in the record is one boundary
  // element.
  element->setBoundaryElementCount(r.getBoundaryElementCount() + 1);
  return element;
}

OdDgElementPtr convertV7Cone(Dgn7Converter&, const CIsffCone3D& r) {
  const auto cone = OdDgCone::createObject();
  cone->setCenter1(r.getFirstCenter());
  cone->setCenter2(r.getSecondCenter());
  cone->setRadius1(r.getFirstRadius());
  cone->setRadius2(r.getSecondRadius());
  cone->setRotation(matrixToQuaternion(r.getRotation()));
  cone->setConeType(r.getConeType());
  // The flag says the opposite: when it is set, the cone is open at its ends.
  cone->setCapped(!r.getFlagBit15());
  return cone;
}

OdDgElementPtr convertV7BSplineSurface(Dgn7Converter&, const CIsffBSplineSurface& r) {
  const uint16_t flags = r.getFlags();
  const bool rational = flags & r.kRational;
  const auto poleCounts = r.getPoleCounts(), knotCounts = r.getKnotCounts();
  // The knots start empty and are filled below; order, number of poles and closure come straight
  // from the record for each direction.
  NURBSTools2::Direction u{r.getOrderU(), poleCounts.u, bool(flags & r.kClosedU), {}};
  NURBSTools2::Direction v{r.getOrderV(), poleCounts.v, bool(flags & r.kClosedV), {}};
  for (int i = 0; i < knotCounts.u; ++i) u.knots.append(r.getKnotU(i));
  for (int i = 0; i < knotCounts.v; ++i) v.knots.append(r.getKnotV(i));
  OdGePoint3dArray poles;
  OdGeDoubleArray weights;
  // Poles go in row by row, with u running fastest: with 4 poles in u, pole 1 of row 2 is number
  // 9. Weights follow the same order, so that each lies at the index of its pole.
  for (int row = 0; row < v.poles; ++row)
    for (int i = 0; i < u.poles; ++i) {
      poles.append(r.getPole(i, row));
      // For a surface that isn't rational the weights stay empty, and no weight is read from the
      // record.
      if (rational) weights.append(r.getWeight(i, row));
    }

  const auto surface = OdDgBSplineSurface::createObject();
  const OdResult result = surface->setNurbsData(u, v, poles, weights);
  // Throws instead of returning an element without its surface, so boundaries and rules are added
  // only to one that took its data.
  if (result != eOk) throw OdError(result);
  for (int b = 0; b < r.getBoundaryCount(); ++b) {
    OdGePoint2dArray loop;
    for (int i = 0; i < r.getBoundaryVertexCount(b); ++i) loop.append(r.getBoundaryVertex(b, i));
    surface->addBoundary(loop);  // refuses one of fewer than three points, which trims nothing
  }
  surface->setSurfaceDisplayFlag(flags & r.kSurfaceDisplayed);
  surface->setControlNetDisplayFlag(flags & r.kNetDisplayed);
  surface->setNumberOfURules(r.getRuleLinesU());
  surface->setNumberOfVRules(r.getRuleLinesV());
  return surface;
}

OdDgElementPtr convertV7DgnStoreComponent(Dgn7Converter&, const CIsffDgnStoreComponent& r) {
  const auto piece = OdDgDgnStoreComponent::createObject();
  // One record gives one component. The data isn't joined here, so size, index and total must go
  // along for the pieces to be put together again.
  piece->setPieceSize(r.getPieceSize());
  piece->setPieceIndex(r.getPieceIndex());
  piece->setTypeTag(r.getTypeTag());
  piece->setSubTypeTag(r.getSubTypeTag());
  piece->setTotalSize(r.getTotalSize());
  piece->setFirstPieceSize(r.getFirstPieceSize());
  piece->setData(r.getData().getPtr(), size_t(r.getData().size()));
  piece->setChecksum(r.getChecksum());  // of all pieces: new data would reset it
  return piece;
}
