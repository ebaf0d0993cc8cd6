// Linkages of dimensions that hold text and text settings.
#pragma once

#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/elements/linkages/OdDgTextExtendedProperties.h"
#include "dgn/source/tables/TextStyleData.h"

class OdDgElement;
class OdDgTextStyleTableRecord;

// A text of one segment, with its own font, size and decorations. Sizes are in UORs.
class OdDgDimensionTextItemLinkage : public OdDgDimensionLinkage,
                                     public OdDgTextExtendedProperties {
  ODRX_DECLARE(OdDgDimensionTextItemLinkage, OdDgDimensionLinkage)
  ODDG_PLAIN(uint32_t, SegmentNumber, segmentNumber_)
  ODDG_PLAIN(uint32_t, Value2, value2_)
  ODDG_PLAIN(uint32_t, FontNumber, fontNumber_)
  ODDG_PLAIN(OdGePoint2d, Point, point_)
  ODDG_PLAIN(double, Double1, double1_)
  ODDG_PLAIN(double, Double2, double2_)
  ODDG_PLAIN(double, TextWidth, textWidth_)
  ODDG_PLAIN(double, TextHeight, textHeight_)  // of a character
  ODDG_PLAIN(OdString, ItemText, text_)  // beyond 8191 bytes it can't be stored: eInvalidInput
  ODDG_PLAIN(uint16_t, Justification, justification_)
  uint32_t getTextColor() const { return getColorFlag() ? properties_.color : 0; }  // an index
  void setTextColor(uint32_t index);
  void setTextStyleId(uint32_t entryId) override;  // 0 for none
  LinkageType getLinkageType() const override { return kTextItem; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
  void copyFrom(const OdRxObject* source) override;
  const TextExtendedPropertiesData& extendedProperties() const override { return properties_; }

 protected:
  TextExtendedPropertiesData& editExtendedProperties() override { return properties_; }

 private:
  uint32_t segmentNumber_ = 0, value2_ = 0, fontNumber_ = 0;
  OdGePoint2d point_;
  double double1_ = 0, double2_ = 1;
  double textWidth_ = 1, textHeight_ = 1;
  OdString text_;
  uint8_t lowBits_ = 0;  // carried; they share a word with the text's size
  uint16_t justification_ = 0;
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
