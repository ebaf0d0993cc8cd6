// The figures of a page as the drawn objects of a W2D stream. All figures are in logical units.
#pragma once

#include <memory>

#include "kit/dwf/W2dObjects.h"
#include "kit/dwf/XamlGeometry.h"

// Polylines, and between them the arcs as arcs.
std::vector<std::unique_ptr<WT_Object>> xamlStroke(const XamlFigure& figure);

// A filled ellipse where the outline is just that, else contours; null where it encloses nothing.
std::unique_ptr<WT_Object> xamlFill(const XamlOutline& outline);

WT_Contour_Set xamlContours(const XamlOutline& outline);
