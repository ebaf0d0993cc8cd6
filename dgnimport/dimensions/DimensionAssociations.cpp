/*
 * Ties dimensions to the elements they measure, in two steps. collectDimensionAssociations gathers
 * the associated points of a design's dimension by their number, and addDimensionAssociation picks
 * those of one segment and stores a callback under the new entity's id. When the callback runs,
 * pointRefsOf turns them into references according to the kind of dimension, using the places that
 * the entity has by then. The entity must therefore have its object id before it is handed over.
 */
#include "dgnimport/dimensions/DimensionAssociations.h"

#include <cmath>

#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/dimensions/OsnapPoints.h"

namespace TD_DGN_IMPORT {

namespace {

// What the points of one dimension of the drawing follow; each may be null.
struct PendingAssociation {
  // `center` is the association of point 0, which also stands for the circle of radii and
  // diameters.
  OdDgAssocPointRootPtr first, second, center;
  bool isDiameter = false;  // that is drawn as a distance: both of its ends lie on the circle
  OsnapPoints points;
};
using PointRefs = decltype(OdDbDimAssoc::pointRefs);

PointRefs associateRotatedDimension(const OdDbRotatedDimension& d, const PendingAssociation& a) {
  // Both ends follow the one circle; the dimension's own point tells which place on it is meant.
  if (a.isDiameter)
    return {a.points.arcPointToPointRef(a.center, d.xLine1Point()),
            a.points.arcPointToPointRef(a.center, d.xLine2Point())};
  return {a.points.assocToPointRef(a.first, d.xLine1Point()),
          a.points.assocToPointRef(a.second, d.xLine2Point())};
}

// Also that of the length of an arc.
PointRefs associateAngularDimension(const OdDb3PointAngularDimension& d,
                                    const PendingAssociation& a) {
  return {a.points.assocToPointRef(a.first, d.xLine1Point()),
          a.points.assocToPointRef(a.second, d.xLine2Point()),
          a.points.assocToPointRef(a.center, d.centerPoint())};
}

// The chord point lies on the circle and the centre doesn't, yet both come from the same
// association, asked in two ways.
PointRefs associateRadialDimension(const OdDbRadialDimension& d, const PendingAssociation& a) {
  return {a.points.arcPointToPointRef(a.center, d.chordPoint()),
          a.points.assocToPointRef(a.center, d.center())};
}

PointRefs associateRadialDimension(const OdDbDiametricDimension& d, const PendingAssociation& a) {
  return {a.points.arcPointToPointRef(a.center, d.chordPoint()),
          a.points.arcPointToPointRef(a.center, d.farChordPoint())};
}

PointRefs associateOrdinateDimension(const OdDbOrdinateDimension& d, const PendingAssociation& a) {
  return {a.points.assocToPointRef(a.first, d.origin()),
          a.points.assocToPointRef(a.second, d.definingPoint())};
}

// Other kinds of dimensions get no references, and so no association is posted for them.
PointRefs pointRefsOf(const OdDbDimension& d, const PendingAssociation& a) {
  if (const auto is = OdDbRotatedDimension::cast(&d)) return associateRotatedDimension(*is, a);
  if (const auto is = OdDb3PointAngularDimension::cast(&d))
    return associateAngularDimension(*is, a);
  if (const auto is = OdDbRadialDimension::cast(&d)) return associateRadialDimension(*is, a);
  if (const auto is = OdDbDiametricDimension::cast(&d)) return associateRadialDimension(*is, a);
  if (const auto is = OdDbOrdinateDimension::cast(&d)) return associateOrdinateDimension(*is, a);
  return {};
}

}  // namespace

DimensionAssociations collectDimensionAssociations(const OdDgDimension& dimension) {
  // If two roots name the same point, the later one stays.
  DimensionAssociations all;
  for (const auto& linkage : dimension.getLinkages(OdDgDependencyLinkage::kPrimaryId))
    if (const auto points = OdDgDepLinkageAssocPointI::cast(linkage))
      for (size_t i = 0; i < points->getRootCount(); ++i)
        all[points->getRoot(i).integer1] = points->getRoot(i).point;
  return all;
}

void addDimensionAssociation(const DimensionSegment& segment,
                             const DimensionAssociations& associations,
                             const OdDbDimension& entity) {
  const OdDgDimension& dimension = segment.dimension;
  if (associations.empty() || !dimension.database()) return;
  // Null for a point that follows nothing. One reference that is found is enough for an
  // association.
  const auto at = [&associations](int point) {
    const auto it = associations.find(point);
    return it == associations.end() ? OdDgAssocPointRootPtr() : it->second;
  };
  OdDgnImportContext& context = OdDgnImportContext::current();
  const OdDgDimension::Type type = dimension.getDimensionType();
  PendingAssociation pending{
      at(segment.measure.points[0]), at(segment.measure.points[1]), at(0),
      type == dimension.kDiameterParallel || type == dimension.kDiameterPerpendicular,
      OsnapPoints(*dimension.database(), context.ownerObjectIds)};
  // The origin of ordinates that don't begin with 0 lies beside the point.
  if (type == dimension.kOrdinate && std::fabs(dimension.getOrdinateValue()) > kGeTol)
    pending.first = nullptr;

  // `pending` is copied into the callback, since the segment and the map may be gone when it runs.
  // A second call for the same entity replaces the first.
  context.dimensionAssociations[entity.objectId()] = [pending](OdDbDimension& arrived) {
    const auto association = odNew<OdDbDimAssoc>();
    association->pointRefs = pointRefsOf(arrived, pending);
    const auto& refs = association->pointRefs;
    if (refs[0] || refs[1] || refs[2]) association->post(arrived);
  };
}

}  // namespace TD_DGN_IMPORT
