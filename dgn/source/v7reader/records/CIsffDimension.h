// Dimensions (type 33).
#pragma once

#include "dgn/source/v7reader/records/AssocPointData.h"
#include "dgn/source/v7reader/records/CRecHeader.h"

struct DimensionTextInfo {
  double width = 0, height = 0;
  uint8_t font = 0, color = 0;
  enum Flag : uint8_t { kWeight = 0xF, kHasColor = 0x20, kHasWeight = 0x40 };
  uint8_t flags = 0;
};

struct DimensionTerminator {
  uint8_t kind = 0;                // 0 to 7
  OdString cellName;               // of kind 2: up to six characters
  std::array<uint8_t, 4> bytes{};  // of the others
};

// Settings that a dimension has only where it differs from the usual. Each group counts when its
// bit in flags is set.
struct DimensionOptionData {
  enum Flag : uint16_t {
    kTolerance = 0x1,
    kPrefixesAndSuffixes = 0x40,
    kTerminatorSymbology = 0x80,
    kTerminators = 0x100,
    kUnits = 0x200,
  };
  uint16_t flags = 0;
  std::array<double, 6> values{};  // bit 0, with the next
  std::array<uint8_t, 3> bytes{};
  std::array<uint8_t, 2> block3{};               // bit 1
  std::array<uint8_t, 2> block4{};               // bit 2
  OdString name5, name6;                         // bits 3 and 4: of up to six characters
  std::array<uint8_t, 2> block7{};               // bit 5
  std::array<uint8_t, 4> prefixesAndSuffixes{};  // bit 6
  uint16_t word11 = 0;                           // bit 7, with the next
  uint32_t terminatorSymbology = 0;
  std::array<DimensionTerminator, 4> terminators;  // bit 8
  std::array<uint32_t, 2> unitCounts{};            // bit 9, with the next
  std::array<OdString, 2> unitNames;
};

class CIsffDimension : public CDispHeader {
 public:
  using Texts = std::array<OdString, 6>;

  explicit CIsffDimension(uint16_t header) : CDispHeader(header) { setProperties(3); }

  int getPointCount() const { return points_.size(); }
  void setPointCount(int n) { points_.resize(n); }
  const AssocPointData& getPoint(int i) const { return points_[i].place; }
  int getPointMode(int i) const { return getPointFlags(i) & 3; }
  // As in OdDgDimPoint, but for the association mode in bits 0 and 1.
  uint16_t getPointFlags(int i) const { return points_[i].flags; }
  void setPoint(int i, const AssocPointData& place, uint16_t flags) {
    points_[i].place = place;
    points_[i].flags = flags;
  }
  double getPointOffset(int i) const { return points_[i].offset; }
  void setPointOffset(int i, double v) { points_[i].offset = v; }
  // Texts that the point's flags don't name are empty.
  Texts getPointTexts(int i) const;
  void setPointTexts(int i, const Texts& texts) { points_[i].texts = texts; }

  // Blocks that are damaged count as absent.
  DimensionOptionData getOptions() const;
  void setOptions(const DimensionOptionData& options);

  bool is3D() const { return is3d_; }
  uint32_t getAssocId() const override { return associationId_; }
  void setAssocId(uint32_t id) override { associationId_ = id; }

  // V8 designs have the same words: OdDgDimFlag, OdDgDimToolSetting and OdDgDimTextFormat.
  using Flags = std::array<uint32_t, 2>;
  ISFF_VALUE(Flags, flags_, getFlags, setFlags)
  ISFF_VALUE(uint16_t, textFormat_, getTextFormat, setTextFormat)
  ISFF_VALUE(DimensionTextInfo, text_, getTextInfo, setTextInfo)
  ISFF_VALUE(uint8_t, type_, getDimensionType, setDimensionType)
  ISFF_VALUE(OdString, name_, getDimensionName, setDimensionName)  // of two characters
  ISFF_VALUE(double, scale_, getScale, setScale)
  ISFF_VALUE(uint16_t, altSymbology_, getAltSymbology, setAltSymbology)
  ISFF_VALUE(uint8_t, byte3_, getDimensionByte3, setDimensionByte3)
  ISFF_VALUE(uint8_t, primaryAccuracy_, getPrimaryAccuracy, setPrimaryAccuracy)
  ISFF_VALUE(uint8_t, secondaryAccuracy_, getSecondaryAccuracy, setSecondaryAccuracy)
  using Geometry = std::array<double, 9>;
  ISFF_VALUE(Geometry, geometry_, getGeometry, setGeometry)
  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation)

 protected:
  void layout(CIsffStream& s) override;

  Flags flags_{0x2020, 0x8249};
  uint16_t textFormat_ = 0x00E1;
  DimensionTextInfo text_;
  uint8_t type_ = 0;
  OdString name_;
  double scale_ = 1;
  uint16_t altSymbology_ = 0;
  uint8_t byte3_ = 1;
  uint8_t primaryAccuracy_ = 0x82;
  uint8_t secondaryAccuracy_ = 0x82;
  Geometry geometry_{0, 0, 0.5, 0.5, 0, 0, 0, 0, 0};
  IsffRotation rotation_;

 private:
  struct Point {
    AssocPointData place;
    double offset = 0;
    uint16_t textIndex = 0xFFFF;  // where its texts begin; 0xFFFF: none
    uint16_t flags = 0x80;
    Texts texts;
  };
  // The texts of all points as the file has them, one behind the other.
  OdBinaryData packTexts(OdCodePageId codePage);
  void unpackTexts(const OdBinaryData& texts, OdCodePageId codePage);

  OdArray<Point> points_;
  uint16_t word1_ = 0;
  uint8_t byte1_ = 4, byte7_ = 0;
  bool is3d_ = false;
  uint32_t associationId_ = 0;
  OdArray<OdBinaryData> optionBlocks_;
};
