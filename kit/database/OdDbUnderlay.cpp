/*
 * Places a DGN model beneath the drawing and passes the reference and its definition to and from
 * files. The placement is kept as normal, position, rotation and scale: transform composes these
 * into a matrix, setTransform splits a matrix back into them, and transformBy goes through both.
 * The reference is registered as a reactor on the definition it shows.
 */
#include "kit/database/OdDbUnderlay.h"

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbDgnDefinition)
ODRX_DEFINE(OdDbDgnReference)

void OdDbDgnDefinition::fields(OdDbFields& f) {
  f.subclass("AcDbUnderlayDefinition");
  f.text(1, sourceFileName);
  f.text(2, itemName);
}

// The former definition drops this reference before the new one takes it, so setting the same id
// again still ends with it registered. A null id only detaches.
void OdDbDgnReference::setDefinitionId(OdDbObjectId id) {
  if (!database()) throw OdError(eNoDatabase);
  if (auto* former = definition_.get<OdDbObject>()) former->removePersistentReactor(objectId());
  definition_ = id;
  if (auto* definition = id.get<OdDbObject>()) definition->addPersistentReactor(objectId());
}

OdGeMatrix3d OdDbDgnReference::transform() const {
  // Works from the right: with scale 2, a rotation of 90 degrees and position (10, 0), the model's
  // (1, 0) becomes (2, 0), then (0, 2), then (10, 2), and last the plane is tilted to the normal.
  return OdGeMatrix3d::planeToWorld(normal_) * OdGeMatrix3d::translation(position_.asVector()) *
         OdGeMatrix3d::rotation(rotation_, OdGeVector3d::kZAxis) * OdGeMatrix3d::scaling(scale_);
}

void OdDbDgnReference::setTransform(const OdGeMatrix3d& m) {
  // A temporary block reference does the splitting. Its position is in world coordinates while
  // position_ lies in the plane of the normal, hence the conversion. If it raises, no member has
  // changed yet.
  const auto placed = odNew<OdDbBlockReference>();
  placed->setBlockTransform(m);
  normal_ = placed->normal();
  position_ = odWorldToPlane(normal_, placed->position());
  rotation_ = placed->rotation();
  scale_ = placed->scaleFactors();
}

OdResult OdDbDgnReference::transformBy(const OdGeMatrix3d& m) {
  try {
    setTransform(m * transform());
  } catch (const OdError& e) {
    return e.code();
  }
  return eOk;
}

void OdDbDgnReference::fields(OdDbFields& f) {
  f.subclass("AcDbUnderlayReference");
  if (f.dxf()) f.ref(340, definition_, OdDbFields::kHardPointer);
  if (f.dwg()) f.vector(210, normal_);
  f.point(10, position_);
  if (f.dwg()) f.angle(50, rotation_);
  f.real(41, scale_.sx);
  f.real(42, scale_.sy);
  f.real(43, scale_.sz);
  if (f.dxf()) {
    f.angle(50, rotation_);
    f.normal(normal_);
  }
  f.byte(280, flags);
  f.byte(281, contrast);
  f.byte(282, fade);
  if (f.dwg()) f.ref(340, definition_, OdDbFields::kHardPointer);
  f.list(0, 11, clipBoundary, [&](OdGePoint2d& p) { f.rawPoint2d(11, p); });
  // When reading, flags already holds the file's value here. The list is written with a count of
  // 0, and points that are read are dropped.
  if (f.dwg() && flags & kClipInverted) {
    OdGePoint2dArray outside;  // follows from the boundary
    int count = 0;
    f.int16(170, count);
    f.listItems(12, count, outside, [&](OdGePoint2d& p) { f.rawPoint2d(12, p); });
  }
}
