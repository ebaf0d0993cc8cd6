/*
 * Turns the type code and bytes of a recorded step into an action object and lets that object read
 * its values. registerDgGeometryCacheActions must run first: it fills the map from classesByType,
 * which createGeometryCacheAction then searches. A code that isn't in the map gives a proxy that
 * remembers it. The caller next hands the bytes to setRawData, which keeps them and runs the
 * decode of the class.
 */
#include "dgn/source/xattributes/cache/OdDgGeometryCacheAction.h"

#include <map>

#include "dgn/source/xattributes/cache/OdDgAttributeCacheActions.h"
#include "dgn/source/xattributes/cache/OdDgShapeCacheActions.h"

ODRX_DEFINE(OdDgGeometryCacheAction)
ODRX_DEFINE(OdDgProxyGeometryCacheAction)
ODRX_DEFINE(OdDgModifiedProfileBeginGeometryCacheAction)
ODRX_DEFINE(OdDgModifiedProfileEndGeometryCacheAction)
ODRX_DEFINE(OdDgPushTransformGeometryCacheAction)
ODRX_DEFINE(OdDgPopTransformGeometryCacheAction)
ODRX_DEFINE(OdDgBeginSolidGeometryCacheAction)
ODRX_DEFINE(OdDgEndSolidGeometryCacheAction)
ODRX_DEFINE(OdDgBeginComplexGeometryCacheAction)
ODRX_DEFINE(OdDgEndComplexGeometryCacheAction)
ODRX_DEFINE(OdDgMarkHoleGeometryCacheAction)
ODRX_DEFINE(OdDgPolyline3dGeometryCacheAction)
ODRX_DEFINE(OdDgPolyline2dGeometryCacheAction)
ODRX_DEFINE(OdDgPolygon3dGeometryCacheAction)
ODRX_DEFINE(OdDgPolygon2dGeometryCacheAction)
ODRX_DEFINE(OdDgArc3dGeometryCacheAction)
ODRX_DEFINE(OdDgEllipse3dGeometryCacheAction)
ODRX_DEFINE(OdDgCylinderGeometryCacheAction)
ODRX_DEFINE(OdDgExtrusionGeometryCacheAction)
ODRX_DEFINE(OdDgBrepGeometryCacheAction)
ODRX_DEFINE(OdDgMeshGeometryCacheAction)
ODRX_DEFINE(OdDgBSplineCurve3dGeometryCacheAction)
ODRX_DEFINE(OdDgBSplineSurfaceGeometryCacheAction)
ODRX_DEFINE(OdDgSetTraitsDataGeometryCacheAction)
ODRX_DEFINE(OdDgByLevelDataGeometryCacheAction)
ODRX_DEFINE(OdDgTextGeometryCacheAction)

bool OdDgGeometryCacheAction::setRawData(std::vector<uint8_t> bytes) {
  // Kept before decoding, because the reader below runs over this member, and so that bytes that
  // fail to decode can still be written back as they came.
  rawData_ = std::move(bytes);
  corrupted_ = false;
  // Decoders set just what their record holds. An ellipse reads no angles, so without this an
  // object filled twice could mix values of two records.
  reset();
  try {
    OdDgFiler f{OdByteReader(rawData_)};
    decode(f);
  } catch (const OdError&) {
    // Drops what was read halfway. Actions whose reset does nothing, such as polylines, keep the
    // points read before the error.
    reset();
    corrupted_ = true;
  }
  return corrupted_ || !hasValues();
}

// A static inside a function is built at the first call, so registration finds it ready whatever
// the order of static initialisation. It holds functions that return the class, and these are
// called when an action is created.
static std::map<uint16_t, OdRxClass* (*)()>& classesByType() {
  static std::map<uint16_t, OdRxClass* (*)()> classes;
  return classes;
}

OdDgGeometryCacheActionPtr createGeometryCacheAction(uint16_t type) {
  if (const auto found = classesByType().find(type); found != classesByType().end())
    return found->second()->create();
  // The proxy carries the code, so the record is written back under the type it was read with.
  const auto proxy = OdDgProxyGeometryCacheAction::createObject();
  proxy->setType(type);
  return proxy;
}

void registerDgGeometryCacheActions() {
// Builds the class and its name from the same Kind, so the two can't differ.
#define CLASS(Kind) \
  OdRxClass::registerClass<OdDg##Kind##GeometryCacheAction>("OdDg" #Kind "GeometryCacheAction")
// Also enters the class under its kType. It expands to two statements, so it can't be the body of
// an if without braces.
#define ACTION(Kind) \
  CLASS(Kind);       \
  classesByType()[OdDg##Kind##GeometryCacheAction::kType] = OdDg##Kind##GeometryCacheAction::rxClass
  // With an empty Kind the pasted name is OdDgGeometryCacheAction, the base class itself.
  CLASS();
  CLASS(Proxy);
  // These two have codes, 35 and 36, but aren't entered in the map, and that is why
  // createGeometryCacheAction answers those codes with proxies.
  CLASS(ModifiedProfileBegin);
  CLASS(ModifiedProfileEnd);
  ACTION(PushTransform);
  ACTION(PopTransform);
  ACTION(BeginSolid);
  ACTION(EndSolid);
  ACTION(BeginComplex);
  ACTION(EndComplex);
  ACTION(MarkHole);
  ACTION(Polyline3d);
  ACTION(Polyline2d);
  ACTION(Polygon3d);
  ACTION(Polygon2d);
  ACTION(Arc3d);
  ACTION(Ellipse3d);
  ACTION(Cylinder);
  ACTION(Extrusion);
  ACTION(Brep);
  ACTION(Mesh);
  ACTION(BSplineCurve3d);
  ACTION(BSplineSurface);
  ACTION(SetTraitsData);
  ACTION(ByLevelData);
  ACTION(Text);
#undef ACTION
#undef CLASS
}
