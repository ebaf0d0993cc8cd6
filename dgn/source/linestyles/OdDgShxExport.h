// Makes a shape of what an element draws, as large as shapes can be.
#pragma once

#include <optional>

#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "kit/graphics/OdShapeFont.h"

class OdDgElement;

class OdDgShxExport : private OdGiGeometrySimplifier {
 public:
  // Raises eStringTooLong for more than a shape has room for.
  std::vector<uint8_t> exportShape(const OdDgElement& element);

 private:
  void polylineOut(int count, const OdGePoint3d* points) override;
  std::optional<OdShapeWriter> shape_;
};
