// Linkages of dimensions that hold text and text settings.
#pragma once

#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/elements/linkages/OdDgTextProperties.h"
#include "dgn/source/tables/TextStyleData.h"

class OdDgElement;
class OdDgTextStyleTableRecord;

// A text of one segment, with its own font, size and decorations. Sizes are in UORs.
class OdDgDimensionTextItemLinkage : public OdDgDimensionLinkage, public OdDgTextProperties {
  ODRX_DECLARE(OdDgDimensionTextItemLinkage, OdDgDimensionLinkage)
  uint32_t segmentNumber = 0, value2 = 0, fontNumber = 0;
  OdGePoint2d point;
  double double1 = 0, double2 = 1;
  double textWidth = 1, textHeight = 1;  // of a character
  OdString text;                         // at most 8191 bytes of it are stored
  uint16_t justification = 0;
  LinkageType getLinkageType() const override { return kTextItem; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
  void copyFrom(const OdRxObject* source) override;
  const TextExtendedPropertiesData& extendedProperties() const override { return properties_; }

 protected:
  TextExtendedPropertiesData& editExtendedProperties() override { return properties_; }

 private:
  TextExtendedPropertiesData properties_;
};

// The text style settings of a dimension that differ from the usual: those that the mask names.
class OdDgDimensionTextStyleDataLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDimensionTextStyleDataLinkage, OdDgAttributeLinkage, 0x5801)
  OdDgDimensionTextStyleDataLinkage();
  uint32_t mask = 0;
  TextStyleData data;
  bool hasData() const { return mask; }
  // With what the style takes from its parent. Restricted: without font, size, colour and whatever
  // else a dimension sets itself.
  void setFromTextStyle(const OdDgTextStyleTableRecord& style, bool restricted);
  // Gives a dimension or dimension style the settings of a text style of its design, in place of
  // others that it may have. Null when there is no such style.
  static OdSmartPtr<OdDgTextStyleTableRecord> takeTextStyle(OdDgElement& element, uint32_t entryId);
  // A style of its own that is in no table.
  OdSmartPtr<OdDgTextStyleTableRecord> createTextStyle(OdDgDatabase* database) const;
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};
