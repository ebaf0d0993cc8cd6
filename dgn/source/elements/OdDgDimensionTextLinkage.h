// Linkages of dimensions that hold text and text settings.
#pragma once

#include "dgn/source/elements/OdDgDimensionLinkage.h"
#include "dgn/source/tables/TextStyleData.h"
#include "dgn/source/text/TextExtendedPropertiesData.h"

// A text of one segment, with its own font, size and decorations. Sizes are in the units of the
// file.
class OdDgDimensionTextItemLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionTextItemLinkage, OdDgDimensionLinkage)
  uint32_t segmentNumber = 0, value2 = 0, fontNumber = 0;
  OdGePoint2d point;
  double double1 = 0, double2 = 1, double3 = 1, heightFactor = 1;
  OdString text;  // at most 8191 bytes of it are stored
  TextExtendedPropertiesData properties;
  uint16_t value4 = 0;
  LinkageType getLinkageType() const override { return kTextItem; }
  void fields(OdDgFiler& f) override;
};

// The text style settings of a dimension that differ from the usual: those that the mask names.
class OdDgDimensionTextStyleDataLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDimensionTextStyleDataLinkage, OdDgAttributeLinkage, 0x5801)
  OdDgDimensionTextStyleDataLinkage() { data.reservedDoubleA = 1; }
  uint32_t mask = 0;
  TextStyleData data;
  bool hasData() const { return mask; }
  void fields(OdDgFiler& f) override;
};
