// The family of linkages under one id that tells how an element is filled and rendered.
#pragma once

#include <algorithm>
#include <optional>

#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

class OdDgFillLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgFillLinkage, OdDgAttributeLinkage, 0x0041)
};

class OdDgFillColorLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgFillColorLinkage, OdDgFillLinkage)
  uint32_t color = 0;
  uint32_t getColor() const { return color; }
  void setColor(uint32_t value) { color = value; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};

struct OdDgGradientFill {
  enum Mode { kLinear = 1, kCurved, kCylinder, kSphere, kHemisphere };
  struct Key {
    double position = 0;  // 0 to 1
    uint32_t color = 0;   // 0x00BBGGRR
  };
  double angle = 0;
  bool invert = false, auxFlag = false;
  int mode = kLinear;

  double getTint() const { return tint_; }
  void setTint(double tint) { tint_ = std::clamp(tint, 0.0, 1.0); }

  const std::vector<Key>& keys() const { return keys_; }
  const Key& getKey(size_t index) const {
    if (index >= keys_.size()) throw OdError(eInvalidIndex);
    return keys_[index];
  }
  size_t getKeyCount() const { return keys_.size(); }
  // Of those, the ones that a file gave. With one or none the fill runs from that colour, or from
  // the element's, to the grey of the tint.
  size_t getGivenKeyCount() const { return givenKeys_.value_or(keys_.size()); }
  // False, and no change, for fewer than two keys or positions outside of 0 to 1. They are put in
  // order.
  bool setKeys(std::vector<Key> keys);
  bool addKey(const Key& key);
  bool setKeyColor(size_t index, uint32_t color);
  bool removeKey(size_t index);  // never the first or the last

 private:
  friend class OdDgGradientFillLinkage;
  double tint_ = 1;
  std::optional<size_t> givenKeys_;
  std::vector<Key> keys_ = {{0, 0}, {1, 0xFFFFFF}};
};

class OdDgGradientFillLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgGradientFillLinkage, OdDgFillLinkage)
  OdDgGradientFill gradient;
  const OdDgGradientFill& getGradient() const { return gradient; }
  void setGradient(const OdDgGradientFill& value) { gradient = value; }
  double getAngle() const { return gradient.angle; }
  void setAngle(double value) { gradient.angle = value; }
  double getTint() const { return gradient.getTint(); }
  void setTint(double value) { gradient.setTint(value); }
  int getMode() const { return gradient.mode; }
  void setMode(int value) { gradient.mode = value; }
  bool getInvert() const { return gradient.invert; }
  void setInvert(bool value) { gradient.invert = value; }
  bool getAuxFlag() const { return gradient.auxFlag; }
  void setAuxFlag(bool value) { gradient.auxFlag = value; }
  uint16_t getKeyCount() const { return uint16_t(gradient.getKeyCount()); }
  OdDgGradientFill::Key getKey(size_t index) const;  // eInvalidIndex beyond the last
  bool setKeyColor(size_t index, uint32_t color) { return gradient.setKeyColor(index, color); }
  bool addKey(const OdDgGradientFill::Key& key) { return gradient.addKey(key); }
  bool removeKey(size_t index) { return gradient.removeKey(index); }
  void fields(OdDgFiler& f) override;
};

class OdDgTransparencyLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgTransparencyLinkage, OdDgFillLinkage)
  double transparency = 0;  // 1 is invisible
  double getTransparency() const { return transparency; }
  void setTransparency(double value) { transparency = value; }
  void fields(OdDgFiler& f) override;
};

class OdDgInternalMaterialLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgInternalMaterialLinkage, OdDgFillLinkage)
  uint64_t materialId = 0;
  int materialKind = 2;  // 0, 1, or 2 for all others
  uint64_t getMaterialId() const { return materialId; }
  void setMaterialId(uint64_t value) { materialId = value; }
  int getMaterialKind() const { return materialKind == 0 || materialKind == 1 ? materialKind : 2; }
  void setMaterialKind(int kind) { materialKind = kind; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};

class OdDgDisplayStyleLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgDisplayStyleLinkage, OdDgFillLinkage)
  uint32_t displayStyleNumber = 0;
  uint32_t getDisplayStyleNumber() const { return displayStyleNumber; }
  void setDisplayStyleNumber(uint32_t value) { displayStyleNumber = value; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint16_t carried1_ = 1;
  uint32_t carried2_ = 0;
};

OdDgAttributeLinkagePtr createDgnFillLinkage(OdByteReader payload);
