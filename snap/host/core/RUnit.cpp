#include "host/core/RUnit.h"

#include <QMetaEnum>

#include "host/shapes/RVector.h"

namespace {

struct UnitRow {
  double millimeters;  // 0: no length
  bool metric;
};

constexpr UnitRow kUnits[] = {
    {0, false},                   // None
    {25.4, false},                // Inch
    {304.8, false},               // Foot
    {1609344.0, false},           // Mile
    {1.0, true},                  // Millimeter
    {10.0, true},                 // Centimeter
    {1e3, true},                  // Meter
    {1e6, true},                  // Kilometer
    {25.4e-6, false},             // Microinch
    {25.4e-3, false},             // Mil
    {914.4, false},               // Yard
    {1e-7, true},                 // Angstrom
    {1e-6, true},                 // Nanometer
    {1e-3, true},                 // Micron
    {100.0, true},                // Decimeter
    {1e4, true},                  // Decameter
    {1e5, true},                  // Hectometer
    {1e12, true},                 // Gigameter
    {149597870700e3, true},       // Astro
    {9460730472580800e3, true},   // Lightyear
    {30856775814913673e3, true},  // Parsec
};

const UnitRow& row(KV::Unit unit) {
  return kUnits[unit > KV::None && unit <= KV::Parsec ? unit : KV::None];
}

}  // namespace

bool RUnit::isMetric(KV::Unit unit) { return row(unit).metric; }

double RUnit::convert(double length, KV::Unit from, KV::Unit to) {
  const double a = row(from).millimeters, b = row(to).millimeters;
  return a == 0 || b == 0 || from == to ? length : length * a / b;
}

RVector RUnit::convert(const RVector& vector, KV::Unit from, KV::Unit to) {
  return vector * convert(1.0, from, to);
}

QString RUnit::toString(KV::Unit unit) { return QMetaEnum::fromType<KV::Unit>().valueToKey(unit); }
