// How the image of an element's material comes to lie on the faces that it draws:
//
//   setElementMapper(*this, draw, frame);  // once
//   for (each face) {
//     const OdGiVertexData vertices = mapFace(draw, points, …);
//     draw.geometry().shell(…, &vertices);
//   }
//
// Both do nothing unless the drawing is shaded or rendered, and the material has an image.
#pragma once

#include "dgn/source/materials/OdDgMaterialMapSettings.h"
#include "kit/graphics/OdGiDrawable.h"

class OdDgElement;

// Gives the traits the mapper of their material, for an element that lies in a frame. False when
// there is none.
bool setElementMapper(const OdDgElement& element, OdGiCommonDraw& draw,
                      OdDgMaterialMapperInput frame = {});

// Appends a texture coordinate for each vertex of a face and answers true; or, for the mappings
// that need one and with `acceptMapper`, turns the traits' mapper to the face. Parametric and
// planar mappings count with `allModes` only.
bool setupMaterialMapping(OdGiId material, const OdGePoint3dArray& vertices,
                          OdGiRegenType regenType, OdGiSubEntityTraits& traits, bool acceptMapper,
                          bool allModes, OdGePoint2dArray& coordinates);

// The same for the material of the traits, as a shell takes it.
OdGiVertexData mapFace(OdGiCommonDraw& draw, const OdGePoint3dArray& vertices, bool acceptMapper,
                       bool allModes);
