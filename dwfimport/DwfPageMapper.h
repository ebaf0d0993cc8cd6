// From the whole logical units of a W2D stream to drawing units, and the page that the drawing is
// laid on.
#pragma once

#include "kit/dwf/W2dObjects.h"
#include "kit/geometry/OdGeValues.h"

class OdDbDatabase;
class OdDbLayout;

namespace TD_DWF_IMPORT {

class DwfPageMapper {
 public:
  enum Units { kInches = 0, kMillimeters = 1, kNotFixed = 2 };

  OdGePoint3d toDrawingPoint(const WT_Logical_Point& p) const;
  OdGePoint2d toDrawingPoint2d(const WT_Logical_Point& p) const {
    return toDrawingPoint(p).convert2d();
  }
  double toDrawingLength(double logical) const { return scale_ * logical; }
  // In radians. Sheets that were plotted sideways are turned back.
  double toDrawingAngle(uint16_t logical) const;
  // What a logical unit of line weight is on paper, in hundredths of a millimetre.
  double lineWeightUnit() const;

  // --- what the measuring pass collects
  void updateExtents(const WT_Drawable& drawable, const WT_Rendition& rendition);
  const WT_Logical_Box& extents() const { return extents_; }
  void setPaper(double width, double height, Units units);
  // Drawn objects must lie in it to count; an empty box takes all.
  void setClipBox(const WT_Logical_Box& box) { clipBox_ = box; }
  // The first units object with a transform decides where everything lies.
  void setUnits(const WT_Units& units);

  // --- before the drawing pass
  // Gives the layout its paper: the one that was fixed first, else this one.
  void setupPage(OdDbDatabase& database, OdDbLayout& layout, double width, double height,
                 Units units);
  // Without a transform the drawing is scaled to the paper, with a margin.
  void fitToPaper(const OdDbDatabase& database, const OdDbLayout& layout);

  // Each resource of a package lies on the sheet by a transform of its own.
  const OdGeMatrix3d& paperToDrawing() const { return savedMatrix_; }
  bool isMatrixActive() const { return matrixActive_; }
  void placeMainResource(const OdGeMatrix3d& transform);
  // Whether a transform lays what was measured on paper of that size. Some writers leave it blank.
  bool isOnPaper(const OdGeMatrix3d& transform, double width, double height) const;
  void usePaperUnits();  // in place of those of a main resource
  void placeResource(const OdGeMatrix3d& transform);

 private:
  Units paperUnits_ = kNotFixed;
  double paperWidth_ = 0, paperHeight_ = 0;
  double offsetX_ = 0, offsetY_ = 0, scale_ = 1;
  double unitOnPaper_ = 0;  // of the resource; 0: not stated
  WT_Logical_Box clipBox_, extents_;
  OdGeMatrix3d savedMatrix_, pageMatrix_;
  bool matrixActive_ = false;
};

// Sixteen numbers that a file has by rows, the translation in the last one.
OdGeMatrix3d matrixFromRows(const std::array<double, 16>& rows);

}  // namespace TD_DWF_IMPORT
