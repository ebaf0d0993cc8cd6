// A sheet, or the model's own page: what is shown on it and how it is plotted.
#pragma once

#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"

class OdDbPlotSettings : public OdDbObject {
  ODDB_DECLARE(OdDbPlotSettings, OdDbObject)
  enum Flag {
    kViewportBorders = 1,
    kShowPlotStyles = 2,
    kPlotCentered = 4,
    kPlotHidden = 8,
    kUseStandardScale = 16,
    kPlotPlotStyles = 32,
    kScaleLineweights = 64,
    kPrintLineweights = 128,
    kDrawViewportsFirst = 512,
    kModelType = 1024
  };
  // Millimetres, as group codes 40 to 49 and 140 to 149 have them.
  OdString pageSetupName, plotConfiguration, paperSizeName, plotViewName, styleSheet;
  double marginLeft = 0, marginBottom = 0, marginRight = 0, marginTop = 0;
  double paperWidth = 0, paperHeight = 0;
  OdGePoint2d plotOrigin, windowMin, windowMax;
  double scaleNumerator = 1, scaleDenominator = 1;
  int plotFlags = kPrintLineweights | kPlotPlotStyles | kUseStandardScale | kDrawViewportsFirst;
  int plotPaperUnits = 0;  // 0 inches, 1 millimetres, 2 pixels
  int plotRotation = 0;    // quarter turns
  int plotType = 5;        // 0 display, 1 extents, 2 limits, 3 view, 4 window, 5 layout
  int standardScaleType = 16;
  double standardScale = 1;
  int shadePlot = 0, shadePlotResolution = 2, shadePlotDpi = 300;
  OdGePoint2d imageOrigin;
  OdDbObjectId plotView, shadePlotVisualStyle;

  void fields(OdDbFields& f) override;
};

class OdDbLayout : public OdDbPlotSettings {
  ODDB_DECLARE(OdDbLayout, OdDbPlotSettings)
  const OdString& getLayoutName() const { return name_; }
  void setLayoutName(const OdString& name) { name_ = name; }
  OdDbObjectId getBlockTableRecordId() const { return block_; }
  void setBlockTableRecordId(OdDbObjectId id) { block_ = id; }
  int getTabOrder() const { return tabOrder_; }
  void setTabOrder(int order) { tabOrder_ = order; }
  // Writers: lists what viewports() finds, and names an active one.
  void completeViewports();
  // The first one is the sheet itself, the others follow in the order in which they lie in the
  // block.
  std::vector<OdDbObjectId> viewports() const;
  void afterLoad() override;  // numbers them: DWG files don't

  int layoutFlags = 1;
  OdGePoint2d limMin, limMax{12, 9};
  OdGePoint3d insBase, extMin{1e20, 1e20, 1e20}, extMax{-1e20, -1e20, -1e20};
  double elevation = 0;
  OdGePoint3d ucsOrigin;
  OdGeVector3d ucsXAxis{1, 0, 0}, ucsYAxis{0, 1, 0};
  int ucsOrthographicType = 0;
  OdDbObjectId lastActiveViewport, baseUcs, namedUcs;

  void fields(OdDbFields& f) override;

 private:
  OdString name_;
  OdDbObjectId block_;
  int tabOrder_ = 0;
  std::vector<OdDbObjectId> viewports_;  // as a DWG file lists them
};
using OdDbLayoutPtr = OdSmartPtr<OdDbLayout>;
