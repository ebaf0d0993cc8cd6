/*
 * Supplies the runtime definitions of the drawing classes, the default ways to draw points, and
 * the loop that draws one object. Rows of dots lead to points and points to polylines, so a sink
 * that overrides only polyline receives them all.
 */
#include "kit/graphics/OdGiDrawable.h"

#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetype.h"
#include "kit/graphics/OdGsModel.h"

ODRX_DEFINE(OdGiSubEntityTraits)
ODRX_DEFINE(OdGiGeometry)
ODRX_DEFINE(OdGiDgLineStyleModifiers)
ODRX_DEFINE(OdGiLinetypeTraits)
ODRX_DEFINE(OdGiDgLinetypeTraits)
ODRX_DEFINE(OdGiContext)
ODRX_DEFINE(OdGiCommonDraw)
ODRX_DEFINE(OdGiWorldDraw)
ODRX_DEFINE(OdGiViewportDraw)
ODRX_DEFINE(OdGiDrawable)
ODRX_DEFINE(OdGsModel)
ODRX_DEFINE(OdGsModule)

void OdGiGeometry::polypoint(int count, const OdGePoint3d* points) {
  for (int i = 0; i < count; ++i) {
    const OdGePoint3d dot[] = {points[i], points[i]};
    polyline(2, dot);
  }
}

void OdGiGeometry::rowOfDots(int count, const OdGePoint3d& start, const OdGeVector3d& step) {
  for (int i = 0; i < count; ++i) {
    // Each dot is computed from the start, so rounding errors don't add up along the row.
    const OdGePoint3d dot = start + step * i;
    polypoint(1, &dot);
  }
}

void odgiDraw(const OdGiDrawable& drawable, OdGiWorldDraw& draw, OdGiViewportDraw* view,
              const OdGiTraits& freshTraits) {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  // Saved before the fresh traits overwrite them, so the early return restores them too.
  const OdGiSavedTraits saved(traits);
  traits.setAll(freshTraits);
  if (drawable.setAttributes(traits) & OdGiDrawable::kInvisible) return;
  if (!drawable.worldDraw(draw) && view) drawable.viewportDraw(*view);
}
