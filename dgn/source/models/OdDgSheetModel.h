// A model that is a sheet of paper. Lengths are in the model's working units.
#pragma once

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/models/OdDgModelSheetDraw.h"

class OdDgSheetModel : public OdDgModel {
  ODRX_DECLARE(OdDgSheetModel, OdDgModel)
  OdDgSheetModel() { setType(kSheetModel); }

  bool getShowBorder() const {
    return sheet()->getSheetFlags() & OdDgSheetModelLinkage::kShowSheetBorder;
  }
  void setShowBorder(bool on) { setFlag(OdDgSheetModelLinkage::kShowSheetBorder, on); }
  bool getShowPrintArea() const {
    return sheet()->getSheetFlags() & OdDgSheetModelLinkage::kShowPrintArea;
  }
  void setShowPrintArea(bool on) { setFlag(OdDgSheetModelLinkage::kShowPrintArea, on); }

  // The print area, and the paper beyond it. Sizes that are no sizes are ignored.
  OdGePoint2d getSheetOrigin() const;
  void setSheetOrigin(const OdGePoint2d& origin);
  double getSheetRotation() const { return sheet()->getRotation(); }
  void setSheetRotation(double angle);
  double getSheetWidth() const { return convertUORsToWorkingUnits(sheet()->getWidth()); }
  double getSheetHeight() const { return convertUORsToWorkingUnits(sheet()->getHeight()); }
  double getLeftMargin() const { return convertUORsToWorkingUnits(sheet()->getLeftMargin()); }
  double getRightMargin() const { return convertUORsToWorkingUnits(sheet()->getRightMargin()); }
  double getTopMargin() const { return convertUORsToWorkingUnits(sheet()->getTopMargin()); }
  double getBottomMargin() const { return convertUORsToWorkingUnits(sheet()->getBottomMargin()); }
  void setSheetWidth(double v) { setLength(&OdDgSheetModelLinkage::setWidth, v, kGeTol); }
  void setSheetHeight(double v) { setLength(&OdDgSheetModelLinkage::setHeight, v, kGeTol); }
  void setLeftMargin(double v) { setLength(&OdDgSheetModelLinkage::setLeftMargin, v, 0); }
  void setRightMargin(double v) { setLength(&OdDgSheetModelLinkage::setRightMargin, v, 0); }
  void setTopMargin(double v) { setLength(&OdDgSheetModelLinkage::setTopMargin, v, 0); }
  void setBottomMargin(double v) { setLength(&OdDgSheetModelLinkage::setBottomMargin, v, 0); }

  double getAnnotationScale() const {
    return OdDgSheetFrame(*this).annotationScale;
  }  // of the whole frame
  void setAnnotationScale(double scale);
  uint32_t getSheetNumber() const;
  void setSheetNumber(uint32_t number);
  OdString getSheetSizeName() const { return getStringLinkage(53); }
  void setSheetSizeName(const OdString& name) { setStringLinkage(53, name); }
  // 1 to 21, from "ANSI A" to "ISO A4"; 0 is "CUSTOM" and changes no size.
  void setStandardSheetSize(int index);
  OdDgModelUnitDescription getSheetUnits() const { return sheet()->getSheetUnits(); }
  void setSheetUnits(const OdDgModelUnitDescription& unit);

  // Four corners from the lower left one on: of the paper, and of the print area within it.
  OdGePoint3dArray getSheetBoundary() const { return OdDgSheetFrame(*this).boundary(); }
  OdGePoint3dArray getSheetPrintArea() const { return OdDgSheetFrame(*this).printArea(); }
  bool hasVisiblePrintArea() const { return OdDgSheetFrame(*this).hasVisiblePrintArea(); }

  // With the border where it is shown, unless the view clips; eInvalidExtents when there are none.
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;

 protected:
  void scaleOwn(double factor) override;

 private:
  using Linkage = OdSmartPtr<OdDgSheetModelLinkage>;
  Linkage sheet() const { return OdDgSheetFrame(*this).sheet; }
  void setLength(void (OdDgSheetModelLinkage::*set)(double), double value, double above);
  void setFlag(OdDgSheetModelLinkage::SheetFlag flag, bool on);
};
