/*
 * Settles how surfaces and solids are drawn for the regeneration type at hand. The host's flag for
 * curves counts only in standard display, the fill and the mapper only in shaded or rendered
 * drawing. The mapper that setCentredMapper answers is what wantsCoordinates and textureUnit take.
 */
#include "dgn/source/solids/SolidDrawing.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"

static bool isShaded(const OdGiCommonDraw& draw) {
  return draw.regenType() == kOdGiHideOrShade || draw.regenType() == kOdGiRender;
}

bool showsWireframe(const OdDgElement& element, const OdGiCommonDraw& draw) {
  return draw.regenType() == kOdGiStandardDisplay && element.database() &&
         element.database()->getHostAppServices().getSolidDrawingFlag();
}

void fillWhereShaded(OdGiCommonDraw& draw) {
  if (isShaded(draw)) draw.subEntityTraits().set(&OdGiTraits::fillType, kOdGiFillAlways);
}

OdSmartPtr<OdGiMapper> setCentredMapper(const OdDgGraphicsElement& element, OdGiCommonDraw& draw,
                                        OdDgMaterialMapperInput frame) {
  const OdGiTraits& traits = draw.subEntityTraits().get();
  if (!isShaded(draw) || !traits.material) return nullptr;
  OdGeExtents3d box;
  // Without valid extents the frame keeps the origin and base point that the caller gave.
  if (element.getGeomExtents(box) == eOk && box.isValidExtents())
    frame.origin = frame.basePoint = box.center();
  return setElementMapper(element, draw, frame) ? OdGiMapper::cast(traits.mapper) : nullptr;
}

bool wantsCoordinates(const OdGiMapper* mapper) {
  return mapper && odDgIsOneOf(mapper->value.projection, {MaterialMapperValue::kDgnParametric,
                                                          MaterialMapperValue::kDgnPlanar});
}

// A relative mapper takes the size of the object, another one the scale of its transform. A length
// of about 0 becomes 1: a relative mapper on a size of 4 by 0 gives 4 and 1.
OdGeVector2d textureUnit(const OdGiMapper& mapper, const OdGeVector2d& size) {
  const bool isRelative = mapper.value.autoTransform == MaterialMapperValue::kToObject;
  const auto unit = [&](double own) {
    const double length = isRelative ? own : mapper.value.transform.scale();
    return length > kGeTol ? length : 1;
  };
  return {unit(size.x), unit(size.y)};
}

void warnOfDamage(const OdDgElement& element, const OdString& text) {
  if (element.database()) element.database()->getHostAppServices().warning(text);
}
