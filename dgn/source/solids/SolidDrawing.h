// What the drawing of surfaces, solids, cones and meshes has in common.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/materials/OdDgMaterialMapping.h"

// The host wants curves in place of faces.
bool showsWireframe(const OdDgElement& element, const OdGiCommonDraw& draw);

// Polygons are filled from now on, where the drawing is shaded or rendered.
void fillWhereShaded(OdGiCommonDraw& draw);

// Gives the traits the mapper of their material, in a frame that is put into the middle of the
// element. Null when there is none.
OdSmartPtr<OdGiMapper> setCentredMapper(const OdDgGraphicsElement& element, OdGiCommonDraw& draw,
                                        OdDgMaterialMapperInput frame = {});

// Whether faces have to tell texture coordinates for it; it may be null.
bool wantsCoordinates(const OdGiMapper* mapper);

// The lengths that are 1 in texture coordinates, on an object of the given size.
OdGeVector2d textureUnit(const OdGiMapper& mapper, const OdGeVector2d& size);

// Tells a draughtsman what is damaged.
void warnOfDamage(const OdDgElement& element, const OdString& text);
