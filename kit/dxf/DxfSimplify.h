// Old releases and DXB files know few kinds of entities. What they don't know goes into them as simpler
// ones that look the same: a spline as a polyline, a text of several lines as several texts.
#pragma once

#include <functional>
#include <vector>

#include "kit/database/OdDbEntity.h"

// Free-standing entities of kinds that the format holds; none when nothing can stand for the entity.
std::vector<OdDbEntityPtr> dxfSimplify(const OdDbEntity& entity,
                                       const std::function<bool(const OdDbEntity&)>& holds);
