// A hatch can't place symbols, it can only repeat dashed lines. So each straight piece of a symbol
// becomes a family of lines whose dashes come back wherever the grid of symbols does. For that a
// piece is turned a little, until its line runs through another point of the grid.
#pragma once

#include "dgnimport/fills/SymbolHatchPattern.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

class OdDgSharedCellDefinition;

namespace TD_DGN_IMPORT {

class OdDgnImportSymbolToHatchConverter : public OdGiGeometrySimplifier {
 public:
  // The gaps are in the symbol's units.
  static SymbolHatchPattern convertSymbol(const OdDgSharedCellDefinition& symbol,
                                          const OdGeVector2d& gaps);

 private:
  OdDgnImportSymbolToHatchConverter(const OdGePoint3d& corner, const OdGeVector2d& cell);

  void polylineOut(int count, const OdGePoint3d* points) override { addPolyline(points, count); }
  void curveOut(const OdGeCurve3d& curve) override;
  void textOut(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, const OdString&, bool,
               const OdGiTextStyle*) override {
    isComplete_ = false;
  }

  void addPolyline(const OdGePoint3d* points, int count);
  // Answers where the piece ends after it was turned.
  OdGePoint2d addSegment(const OdGePoint2d& start, const OdGePoint2d& end);

  // Lengths are counted in the longer side of a cell of the grid, from its lower left corner.
  const OdGePoint3d corner_;
  const double size_;
  const OdGeVector2d cell_;
  std::vector<OdHatchPatternLine> lines_;
  bool isComplete_ = true;
};

}  // namespace TD_DGN_IMPORT
