/*
 * Finds the function that converts a given V7 record. A table, filled from elements.def on the
 * first call, leads from the class of a record to an adapter, which casts the record to that class
 * and calls its converter.
 */
#include "dgn/source/v7reader/convert/V7Elements.h"

#include <typeindex>
#include <unordered_map>

#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"

namespace {
// The cast is not checked. It holds because the table pairs each adapter with the typeid of the
// same Record.
template <class Record, OdDgElementPtr (*convert)(Dgn7Converter&, const Record&)>
OdDgElementPtr as(Dgn7Converter& c, const CRecHeader& r) {
  return convert(c, static_cast<const Record&>(r));
}
}  // namespace

ConvertV7Record findV7Converter(const CRecHeader& record) {
  static const std::unordered_map<std::type_index, ConvertV7Record> converters = {
#define V7_ELEMENT(Record, convert) {typeid(Record), as<Record, convert>},
#include "dgn/source/v7reader/convert/elements.def"
#undef V7_ELEMENT
  };
  // Compares the exact class: one derived from a listed record needs its own entry, or the result
  // is null.
  const auto it = converters.find(typeid(record));
  return it == converters.end() ? nullptr : it->second;
}
