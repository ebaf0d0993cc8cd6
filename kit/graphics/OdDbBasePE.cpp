/*
 * Hands out parts of a layout's page setup to callers that need only a few values. Each function
 * fetches a whole copy through the virtual getPageSetup and picks its members, so a format
 * supplies that one function and the rest follow. Nothing is kept between calls.
 */
#include "kit/graphics/OdDbBasePE.h"

ODRX_DEFINE(OdDbBaseDatabasePE)
ODRX_DEFINE(OdDbBaseLayerPE)
ODRX_DEFINE(OdDbBaseLayoutPE)
ODRX_DEFINE(OdDbBaseMaterialPE)
ODRX_DEFINE(OdDbBaseVisualStylePE)
ODRX_DEFINE(OdDbEntityHyperlinkPE)

void OdDbBaseLayoutPE::getPaperSize(const OdRxObject& layout, double& width, double& height) const {
  const OdDbPageSetup setup = getPageSetup(layout);
  width = setup.paperWidth;
  height = setup.paperHeight;
}

void OdDbBaseLayoutPE::getPlotScalePair(const OdRxObject& layout, double& first,
                                        double& second) const {
  const OdDbPageSetup setup = getPageSetup(layout);
  // Passed on even when usesScale is set, in which case the pair doesn't decide the scale.
  first = setup.scalePair[0];
  second = setup.scalePair[1];
}

void OdDbBaseLayoutPE::getPlotWindow(const OdRxObject& layout, double& x1, double& y1, double& x2,
                                     double& y2) const {
  const OdDbPageSetup setup = getPageSetup(layout);
  x1 = setup.window[0];
  y1 = setup.window[1];
  x2 = setup.window[2];
  y2 = setup.window[3];
}

void OdDbBaseLayoutPE::getPlotOffset(const OdRxObject& layout, double& x, double& y) const {
  const OdDbPageSetup setup = getPageSetup(layout);
  x = setup.offset[0];
  y = setup.offset[1];
}
