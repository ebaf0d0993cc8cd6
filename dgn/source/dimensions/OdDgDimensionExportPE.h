// For those who make something else of dimensions: all their settings, whatever their kind makes
// use of, and what their drawing tells. A null dimension answers as one without anything.
#pragma once

#include "dgn/source/dimensions/OdDgDimensionLayout.h"

class OdDgDimensionExportPE : public OdRxObject {
  ODRX_DECLARE(OdDgDimensionExportPE, OdRxObject)

#define TOOL(Type, Name, setting)                                                             \
  Type get##Name(const OdDgDimension* d) const { return d ? d->getToolSetting(setting) : 0; } \
  void set##Name(OdDgDimension* d, Type value) const {                                        \
    if (d) d->setToolSetting(setting, value);                                                 \
  }
#include "dgn/source/dimensions/OdDgDimTools.def"
#undef TOOL
  bool getOrdinateFlagA(const OdDgDimension* d) const;
  void setOrdinateFlagA(OdDgDimension* d, bool on) const;
  bool getOrdinateFlagB(const OdDgDimension* d) const;
  void setOrdinateFlagB(OdDgDimension* d, bool on) const;
  double getOrdinateValue(const OdDgDimension* d) const;
  void setOrdinateValue(OdDgDimension* d, double value) const;
  uint32_t getRadialMode(const OdDgDimension* d) const;
  void setRadialMode(OdDgDimension* d, uint32_t mode) const;
  double getOverallAngle(const OdDgDimension* d) const { return d ? d->getOverallAngle() : 0; }
  bool getTextMovedFlag(const OdDgDimension* d) const { return d && d->getInfoFlag(kDimTextMoved); }

  // Each of these draws the dimension; an OdDgDimensionLayout tells all by drawing it once.
  double getTextWidth(const OdDgDimension* d, int text) const { return textOf(d, text).width; }
  double getTextHeight(const OdDgDimension* d, int text) const { return textOf(d, text).height; }
  OdGePoint3d getTextOrigin(const OdDgDimension* d, int text) const {
    return textOf(d, text).origin;
  }
  OdGeVector3d getTextDirection(const OdDgDimension* d, int text) const {
    return textOf(d, text).direction;
  }
  bool getTextFlag(const OdDgDimension* d, int text) const { return textOf(d, text).isInside; }

  static void drawSegment(const OdDgDimension* d, OdGiWorldDraw& draw, int segment);  // from 0

 private:
  static OdDgDimensionLayout::Text textOf(const OdDgDimension* d, int number);
};
