/*
 * Gives exporters access to stored settings of a dimension without regard to its kind. Calls on a
 * null dimension read as false, 0 or an empty text, and do nothing when they set. Flags go
 * straight to the info linkage, while the ordinate value and radial mode pass through the
 * dimension's own store and read methods. Texts come from a layout made anew for each call.
 */
#include "dgn/source/dimensions/OdDgDimensionExportPE.h"

ODRX_DEFINE(OdDgDimensionExportPE)

bool OdDgDimensionExportPE::getOrdinateFlagA(const OdDgDimension* d) const {
  return d && d->getInfoFlag(kDimOrdinateFlagA);
}

void OdDgDimensionExportPE::setOrdinateFlagA(OdDgDimension* d, bool on) const {
  if (d) d->setInfoFlag(kDimOrdinateFlagA, on);
}

bool OdDgDimensionExportPE::getOrdinateFlagB(const OdDgDimension* d) const {
  return d && d->getInfoFlag(kDimOrdinateFlagB);
}

void OdDgDimensionExportPE::setOrdinateFlagB(OdDgDimension* d, bool on) const {
  if (d) d->setInfoFlag(kDimOrdinateFlagB, on);
}

double OdDgDimensionExportPE::getOrdinateValue(const OdDgDimension* d) const {
  return d ? d->storedOrdinateValue() : 0;
}

void OdDgDimensionExportPE::setOrdinateValue(OdDgDimension* d, double value) const {
  if (d) d->storeOrdinateValue(value);
}

uint32_t OdDgDimensionExportPE::getRadialMode(const OdDgDimension* d) const {
  return d ? d->storedRadialMode() : 0;
}

void OdDgDimensionExportPE::setRadialMode(OdDgDimension* d, uint32_t mode) const {
  if (d) d->storeRadialMode(mode);
}

OdDgDimensionLayout::Text OdDgDimensionExportPE::textOf(const OdDgDimension* d, int number) {
  return d ? OdDgDimensionLayout(*d).getText(number) : OdDgDimensionLayout::Text();
}

void OdDgDimensionExportPE::drawSegment(const OdDgDimension* d, OdGiWorldDraw& draw, int segment) {
  // Answers yes for a single segment number, so drawTo() can be asked for one segment without a
  // drawing method of its own.
  struct Chooser : OdDgDimDrawListener {
    int wanted = 0;
    bool wantsSegment(int s) const override { return s == wanted; }
  } chooser;
  chooser.wanted = segment;
  if (d) d->drawTo(draw, chooser);
}
