#pragma once

#include "host/core/KV.h"

class RVector;

namespace RUnit {
bool isMetric(KV::Unit unit);
// A length in another unit. Without a unit on one of the sides the number stays.
double convert(double length, KV::Unit from, KV::Unit to);
RVector convert(const RVector& vector, KV::Unit from, KV::Unit to);
QString toString(KV::Unit unit);  // "Millimeter"
}  // namespace RUnit
