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
  ODDG_PLAIN(uint32_t, Color, color_)
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint32_t color_ = 0;
};

class OdDgGradientFill {
 public:
  enum Mode { kLinear = 1, kCurved, kCylinder, kSphere, kHemisphere };
  struct Key {
    double position = 0;  // 0 to 1
    uint32_t color = 0;   // 0x00BBGGRR
  };
  ODDG_PLAIN(double, Angle, angle_)
  ODDG_PLAIN(bool, Invert, invert_)
  ODDG_PLAIN(bool, AuxFlag, auxFlag_)  // the area is outlined as well
  ODDG_PLAIN(int, Mode, mode_)
  double getTint() const { return tint_; }
  void setTint(double tint) { tint_ = std::clamp(tint, 0.0, 1.0); }

  const std::vector<Key>& keys() const { return keys_; }
  uint16_t getKeyCount() const { return uint16_t(keys_.size()); }
  const Key& getKey(size_t index) const {
    if (index >= keys_.size()) throw OdError(eInvalidIndex);
    return keys_[index];
  }
  // Of those, the ones that a file gave. With one or none the fill runs from that colour, or from
  // the element's, to the grey of the tint.
  size_t givenKeyCount() const { return givenKeys_.value_or(keys_.size()); }
  // False, and no change, for fewer than two keys or positions outside of 0 to 1. They are put in
  // order.
  bool setKeys(std::vector<Key> keys);
  bool addKey(const Key& key);
  bool setKeyColor(size_t index, uint32_t color);
  bool removeKey(size_t index);  // never the first or the last

 private:
  friend class OdDgGradientFillLinkage;
  double angle_ = 0, tint_ = 1;
  bool invert_ = false, auxFlag_ = false;
  int mode_ = kLinear;
  std::optional<size_t> givenKeys_;
  std::vector<Key> keys_ = {{0, 0}, {1, 0xFFFFFF}};
};

class OdDgGradientFillLinkage : public OdDgFillLinkage, public OdDgGradientFill {
  ODRX_DECLARE(OdDgGradientFillLinkage, OdDgFillLinkage)
  const OdDgGradientFill& getGradient() const { return *this; }
  void setGradient(const OdDgGradientFill& value) { OdDgGradientFill::operator=(value); }
  void fields(OdDgFiler& f) override;
};

class OdDgTransparencyLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgTransparencyLinkage, OdDgFillLinkage)
  ODDG_PLAIN(double, Transparency, transparency_)  // 1 is invisible
  void fields(OdDgFiler& f) override;

 private:
  double transparency_ = 0;
};

class OdDgInternalMaterialLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgInternalMaterialLinkage, OdDgFillLinkage)
  ODDG_PLAIN(uint64_t, MaterialId, materialId_)
  int getMaterialKind() const { return materialKind_; }  // 0, 1, or 2 for all others
  void setMaterialKind(int kind) { materialKind_ = kind == 0 || kind == 1 ? kind : 2; }
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint64_t materialId_ = 0;
  int materialKind_ = 2;
};

class OdDgDisplayStyleLinkage : public OdDgFillLinkage {
  ODRX_DECLARE(OdDgDisplayStyleLinkage, OdDgFillLinkage)
  ODDG_PLAIN(uint32_t, DisplayStyleNumber, displayStyleNumber_)
  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;

 private:
  uint32_t displayStyleNumber_ = 0;
  uint16_t carried1_ = 1;
  uint32_t carried2_ = 0;
};

OdDgAttributeLinkagePtr createDgnFillLinkage(OdByteReader payload);
