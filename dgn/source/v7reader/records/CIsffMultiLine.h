// Multilines (type 36).
#pragma once

#include "dgn/source/v7reader/records/AssocPointData.h"
#include "dgn/source/v7reader/records/CRecHeader.h"

struct MultiLineBreak {
  uint16_t word1 = 0, word2 = 0;
  double from = 0, length = 0;
};

class CIsffMultiLine : public CDispHeader {
 public:
  explicit CIsffMultiLine(uint16_t header) : CDispHeader(header) {}

  // The lines: their symbology, and their distance from the points.
  struct Profile {
    double offset = 0;
    uint32_t symbology = 0;
  };
  int getProfileCount() const { return profiles_.size(); }
  void setProfileCount(int n) { profiles_.resize(n); }
  const Profile& getProfile(int j) const { return profiles_[j]; }
  void setProfile(int j, uint32_t symbology, double offset) { profiles_[j] = {offset, symbology}; }

  int getPointCount() const { return int(points_.size()); }
  void setPointCount(int n) { points_.resize(n); }
  const AssocPointData& getPoint(int i) const { return points_[i].place; }
  int getPointMode(int i) const { return points_[i].flags & 3; }  // 1: an association
  void setPoint(int i, const AssocPointData& place, int mode);
  // Gaps in the lines between point i and the next.
  int getBreakCount(int i) const {
    return i < 0 || i >= getPointCount() ? 0 : points_[i].breaks.size();
  }
  void setBreakCount(int i, int n) { points_[i].breaks.resize(n); }
  MultiLineBreak& getBreak(int i, int k) { return points_[i].breaks[k]; }
  const MultiLineBreak& getBreak(int i, int k) const { return points_[i].breaks[k]; }

  int getPatternCount() const { return patterns_.size(); }
  void setPatternCount(int n) { patterns_.resize(n); }
  CPatternAttrib& getPattern(int j) { return patterns_[j]; }
  const CPatternAttrib& getPattern(int j) const { return patterns_[j]; }
  // Of lines 0 to 15, and 16, 17, 18 of the caps at the origin, the end and in the middle. Null
  // when it has none.
  CCustStyleAttrib* getLineStyleAttribute(int k) const { return lineStyles_[inside(k)].get(); }
  CCustStyleAttrib& createLineStyleAttribute(int k);

  bool isClosed() const { return flags_ & 1; }
  void setClosed(bool on) { flags_ = uint16_t((flags_ & ~1) | int(on)); }
  bool getFlagBit1() const { return flags_ & 2; }  // filled
  void setFlagBit1(bool on) { flags_ = uint16_t((flags_ & ~2) | on << 1); }
  int getFillColor() const override { return getFlagBit1() ? fillColor_ : -1; }
  void setFillColor(int color) override;  // below 0: not filled
  uint32_t getAssocId() const override { return associationId_; }
  void setAssocId(uint32_t id) override { associationId_ = id; }

  ISFF_VALUE(double, originCapAngle_, getOriginCapAngle, setOriginCapAngle)
  ISFF_VALUE(double, endCapAngle_, getEndCapAngle, setEndCapAngle)
  // Bits 0 to 2: style, 3 to 7: weight, 8 to 15: colour, 16 to 18: which of them count, 19 to 21:
  // arcs and line of a cap, 24 to 30: level.
  ISFF_VALUE(uint32_t, originCap_, getOriginCapSymbology, setOriginCapSymbology)
  ISFF_VALUE(uint32_t, endCap_, getEndCapSymbology, setEndCapSymbology)
  ISFF_VALUE(uint32_t, middleCap_, getMiddleCapSymbology, setMiddleCapSymbology)

 protected:
  void layout(CIsffStream& s) override;

  double originCapAngle_ = 0;
  double endCapAngle_ = 0;
  uint32_t originCap_ = 0;
  uint32_t endCap_ = 0;
  uint32_t middleCap_ = 0;

 private:
  struct Point {
    AssocPointData place;
    uint16_t flags = 0;
    uint8_t order = 0;  // by which the breaks of all points are stored
    OdArray<MultiLineBreak> breaks;
  };
  static size_t inside(int k) {
    if (k < 0 || k > 18) throw OdError_InvalidIndex();
    return size_t(k);
  }
  void breaks(CIsffStream& s, const OdArray<uint8_t>& counts);
  void readData(CIsffInStream& s);
  int writeDatas(CIsffOutStream& s);

  std::array<uint8_t, 3> bytes_{0, 0, 2};
  uint8_t reserved_ = 0, fillColor_ = 0;
  uint16_t flags_ = 0;
  std::array<uint16_t, 5> words_{};
  std::array<uint16_t, 8> moreWords_{0, 0, 0, 0x8000};
  uint32_t long4_ = 0x7FFFFFFF, associationId_ = 0;
  OdArray<Profile> profiles_;
  OdArray<Point> points_;
  OdArray<CPatternAttrib> patterns_;
  std::array<std::unique_ptr<CCustStyleAttrib>, 19> lineStyles_;
};
