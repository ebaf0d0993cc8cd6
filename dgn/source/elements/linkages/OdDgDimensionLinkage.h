// What a dimension, or a dimension style, keeps beside its record. All kinds share one id; most
// hold a mask that says which values are there.
#pragma once

#include <map>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgDimensionLinkage : public OdDgAttributeLinkage {
  ODRX_DECLARE(OdDgDimensionLinkage, OdDgAttributeLinkage)
  static constexpr uint16_t kPrimaryId = 0x56DE;
  enum LinkageType { kOverall, kSegment, kPoint, kSegmentFlags, kRefValue, kTextItem, kInfo };
  uint16_t getPrimaryId() const override { return kPrimaryId; }
  virtual LinkageType getLinkageType() const = 0;

 protected:
  void begin(OdDgFiler& f);  // reads or writes the type; eInvalidInput for another one
};

// Values that are there or not, each under the number of its bit in a mask.
class OdDgMaskedDimensionLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgMaskedDimensionLinkage, OdDgDimensionLinkage)
  uint32_t getMask() const { return mask_; }
  bool has(int bit) const { return mask_ >> bit & 1; }
  virtual void setHas(int bit, bool there) { store(bit, get(bit), there); }
  // Also answers for a value that isn't there: the last one, or what is usual.
  double get(int bit) const;
  uint32_t getWord(int bit) const { return uint32_t(get(bit)); }
  virtual void set(int bit, double value) { store(bit, value, true); }
  void copyFrom(const OdRxObject* source) override;  // only what is there

 protected:
  struct Value {
    int bit;
    char width;  // 2 or 4: unsigned; 8: a double
    double usual;
  };
  virtual const std::vector<Value>& table() const = 0;
  void values(OdDgFiler& f, uint32_t mask);
  void store(int bit, double value, bool there);

 private:
  uint32_t mask_ = 0;
  std::map<int, double> values_;
};

class OdDgDimensionOverallLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionOverallLinkage, OdDgMaskedDimensionLinkage)
  enum { kSlantAngle = 3 };
  OdDgDimensionOverallLinkage();
  LinkageType getLinkageType() const override { return kOverall; }
  void set(int bit, double value) override;  // 0 takes the slant angle away
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionSegmentLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionSegmentLinkage, OdDgMaskedDimensionLinkage)
  OdDgDimensionSegmentLinkage() {
    for (int bit : {0, 1}) store(bit, 0, true);
  }
  LinkageType getLinkageType() const override { return kSegment; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionPointLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionPointLinkage, OdDgMaskedDimensionLinkage)
  OdDgDimensionPointLinkage() {
    for (int bit = 1; bit <= 4; ++bit) store(bit, 0, true);
  }
  LinkageType getLinkageType() const override { return kPoint; }
  enum { kLineStyle = 1, kLineWeight = 2, kColor = 3 };
  void references(OdDgReferenceVisitor& v) override;
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;
};

class OdDgDimensionSegmentFlagsLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionSegmentFlagsLinkage, OdDgDimensionLinkage)
  ODDG_PLAIN(uint32_t, Flags, flags_)  // bits 1 to 5
  ODDG_PLAIN_BIT(SegmentFlag1, flags_, 1u << 1)
  ODDG_PLAIN_BIT(SegmentFlag2, flags_, 1u << 2)
  ODDG_PLAIN_BIT(SegmentFlag3, flags_, 1u << 3)
  ODDG_PLAIN_BIT(SegmentFlag4, flags_, 1u << 4)
  ODDG_PLAIN_BIT(SegmentFlag5, flags_, 1u << 5)
  LinkageType getLinkageType() const override { return kSegmentFlags; }
  void fields(OdDgFiler& f) override;

 private:
  uint32_t flags_ = 0;
};

class OdDgDimensionRefValueLinkage : public OdDgDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionRefValueLinkage, OdDgDimensionLinkage)
  ODDG_PLAIN(double, Value, value_)
  LinkageType getLinkageType() const override { return kRefValue; }
  void fields(OdDgFiler& f) override;

 private:
  double value_ = 0;
};

// Values 5, 10 and 19 are option words A, B and C, which hold the flags and choices below. A word
// is there as long as it says something. A flag in one of them tells whether value 4 or 13 counts.
class OdDgDimensionInfoLinkage : public OdDgMaskedDimensionLinkage {
  ODRX_DECLARE(OdDgDimensionInfoLinkage, OdDgMaskedDimensionLinkage)
  enum Option { kWordA = 5, kWordB = 10, kWordC = 19 };
  enum { kLength = 4, kScale = 13 };
  enum Choice {
    kLabelLineMode,
    kNoteFrame,
    kNoteTerminator,
    kNoteOrientation,
    kBAlign,
    kNoteLeftAttachment,
    kNoteRightAttachment,
    kTextLocation,
    kBRange,
    kFitMode
  };

  bool getFlag(Option word, int bit) const { return getWord(word) >> bit & 1; }
  void setFlag(Option word, int bit, bool on);
  int getChoice(Choice choice) const;
  void setChoice(Choice choice, int value);  // values without a code count as the usual one
  void setHas(int bit, bool there) override;
  void set(int bit, double value) override;
  void copyFrom(const OdRxObject* source) override;
  bool isEmpty() const;
  LinkageType getLinkageType() const override { return kInfo; }
  void fields(OdDgFiler& f) override;

 protected:
  const std::vector<Value>& table() const override;

 private:
  void storeWord(Option word, uint32_t bits);
};
