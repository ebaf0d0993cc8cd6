// The design header (type 9 level 8): units, views and settings.
#pragma once

#include "dgn/source/v7reader/records/CRecHeader.h"

struct IsffWorkingUnits {
  OdString masterUnitName, subunitName;  // of two characters
  uint32_t subunitsPerMasterUnit = 1;
  uint32_t uorsPerSubunit = 1;  // units of resolution
  double value = 0;
};

class CIsffViewInfo {
 public:
  void layout(CIsffStream& s);

  ISFF_VALUE(uint16_t, flags_, getFlags, setFlags)
  ISFF_VALUE(uint64_t, levelMask_, getLevelMask, setLevelMask)  // bit n - 1: level n is shown
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)
  ISFF_VALUE(OdGePoint3d, delta_, getDelta, setDelta)
  ISFF_VALUE(OdGeMatrix3d, rotation_, getRotation, setRotation)
  ISFF_VALUE(uint32_t, viewLong_, getViewLong, setViewLong)
  double double_ = 0;
  CIsffStream::UnusedByMatrix unused_{};

 private:
  uint16_t flags_ = 0;
  uint64_t levelMask_ = 0;
  OdGePoint3d origin_;
  OdGePoint3d delta_;
  OdGeMatrix3d rotation_;
  uint32_t viewLong_ = 0;
};

// Settings that the design carries for its program. The points are the corners of the design and
// its origin.
struct IsffDesignSettings {
  std::array<double, 6> doubles{0, 0, 1, 1, 1, 1};
  std::array<uint32_t, 3> longs{1, 1, 1};
  std::array<uint8_t, 4> bytes{100, 0, 0, 0};
  uint16_t word = 2;
  std::array<uint8_t, 4> moreBytes{};
  double double7 = 0;
  std::array<uint8_t, 8> eightBytes{};  // the first one is firstByte's, see setDesignSettings
  std::array<uint16_t, 3> words{};
  uint16_t headerWord = 0;
  OdGePoint3d pointA{-1, -1, -1}, pointB{1, 1, 1}, origin;
  uint32_t firstByte = 0;
  int32_t lastByte = 0;  // of the whole design header
};

class CIsffSettings : public CElHeader {
 public:
  explicit CIsffSettings(uint16_t header) : CElHeader(header) { tail_.resize(272); }

  bool is3D() const { return header_ & kIsffComplex; }
  void set3D(bool on) { header_ = uint16_t(on ? header_ | kIsffComplex : header_ & ~kIsffComplex); }

  // The master unit's name without blanks and in lower case.
  IsffWorkingUnits getWorkingUnits() const;
  void setWorkingUnits(const IsffWorkingUnits& units) { units_ = units; }
  const OdGePoint3d& getGlobalOrigin() const { return settings_.origin; }
  void setGlobalOrigin(const OdGePoint3d& p) { settings_.origin = p; }
  IsffDesignSettings getDesignSettings() const;
  // Of the eight bytes the first becomes firstByte, and the last four 0.
  void setDesignSettings(const IsffDesignSettings& settings);
  struct LongAWordB {
    uint32_t longA = 0;
    uint16_t wordB = 0;
  };
  ISFF_VALUE(LongAWordB, longAWordB_, getLongAWordB, setLongAWordB)

  int getViewCount() const { return 8; }
  CIsffViewInfo& getViewInfo(int i);  // the ninth is kept, but none of the design's views

 protected:
  void layout(CIsffStream& s) override;

  LongAWordB longAWordB_;

 private:
  IsffWorkingUnits units_;
  IsffDesignSettings settings_;
  std::array<CIsffViewInfo, 9> views_;
  uint32_t longC_ = 0;
  std::array<uint8_t, 2> bytes_{};
  OdBinaryData tail_;
};
