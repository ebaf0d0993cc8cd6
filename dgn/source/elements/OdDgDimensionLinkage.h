// What a dimension, or a dimension style, keeps beside its record. All kinds share one id; most
// hold a mask that says which values are there.
#pragma once

#include <map>

#include "dgn/source/elements/OdDgAttributeLinkage.h"

class OdDgDimensionLinkage : public OdDgAttributeLinkage {
  ODRX_DECLARE(OdDgDimensionLinkage, OdDgAttributeLinkage)
  static constexpr uint16_t kPrimaryId = 0x56DE;
  enum LinkageType { kOverall, kSegment, kPoint, kSegmentFlags, kRefValue, kTextItem, kInfo };
  uint16_t getPrimaryId() const override { return kPrimaryId; }
  virtual LinkageType getLinkageType() const = 0;

 protected:
  void begin(OdDgFiler& f);  // reads or writes the type; 5 for another one
};

// A value counts as set when it is in the list; its number is that of its bit in the mask.
class OdDgMaskedDimensionLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgMaskedDimensionLinkage, OdDgDimensionLinkage)
  bool has(int bit) const { return values_.count(bit); }
  // What a value that is not set stands for comes from the kind's table.
  double get(int bit) const;
  uint32_t getWord(int bit) const { return uint32_t(get(bit)); }
  void set(int bit, double value) { values_[bit] = value; }
  void clear(int bit) { values_.erase(bit); }
  uint32_t getMask() const;

 protected:
  struct Value {
    int bit;
    char width;  // 2 or 4: unsigned; 8: a double
    double usual;
  };
  virtual const std::vector<Value>& table() const = 0;
  void values(OdDgFiler& f, uint32_t mask);
  std::map<int, double> values_;
};

class OdDgDimensionOverallLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionOverallLinkage, OdDgMaskedDimensionLinkage)
  OdDgDimensionOverallLinkage() { values_ = {{1, 1}, {2, 0}}; }
  LinkageType getLinkageType() const override { return kOverall; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionSegmentLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionSegmentLinkage, OdDgMaskedDimensionLinkage)
  OdDgDimensionSegmentLinkage() { values_ = {{0, 0}, {1, 0}}; }
  LinkageType getLinkageType() const override { return kSegment; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionPointLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionPointLinkage, OdDgMaskedDimensionLinkage)
  OdDgDimensionPointLinkage() { values_ = {{1, 0}, {2, 0}, {3, 0}, {4, 0}}; }
  LinkageType getLinkageType() const override { return kPoint; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionSegmentFlagsLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionSegmentFlagsLinkage, OdDgDimensionLinkage)
  uint32_t flags = 0;  // bits 1 to 5
  LinkageType getLinkageType() const override { return kSegmentFlags; }
  void fields(OdDgFiler& f) override;
};

class OdDgDimensionRefValueLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionRefValueLinkage, OdDgDimensionLinkage)
  double value = 0;
  LinkageType getLinkageType() const override { return kRefValue; }
  void fields(OdDgFiler& f) override;
};

// Values 5, 10 and 19 are option words A, B and C, which hold the flags and choices below.
class OdDgDimensionInfoLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionInfoLinkage, OdDgMaskedDimensionLinkage)
  enum Option { kWordA = 5, kWordB = 10, kWordC = 19 };
  enum Choice {
    kAStyle,
    kAMode,
    kBKind,
    kBSide,
    kBAlign,
    kBPlacement1,
    kBPlacement2,
    kBFit,
    kBRange,
    kCNumber
  };

  bool getFlag(Option word, int bit) const { return getWord(word) >> bit & 1; }
  void setFlag(Option word, int bit, bool on);
  int getChoice(Choice choice) const;
  void setChoice(Choice choice, int value);  // values without a code count as the usual one
  void setLength(double value);              // value 4, of which word A must know
  void setScale(double value);               // value 13, of which word B must know
  bool isEmpty() const;
  LinkageType getLinkageType() const override { return kInfo; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

// Marks the text of a note.
class OdDgNoteLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgNoteLinkage, OdDgAttributeLinkage, 0x562E)
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried_[5] = {0, 0x0020F1A8, 0x501EDA79, 0x001EEC30, 0};
};
