// Lights: cells of certain names. How they shine stands in invisible texts inside of them, one for
// each setting, such as "Intensity: 1.0000"; that is where values are read and written.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"

class OdDgText;

// A text of the same form whose name is none of ours.
struct OdDgLightParameter {
  OdString name, value;
};

#define ODDG_LIGHT_VALUE(Name, key)                \
  double get##Name() const { return number(key); } \
  void set##Name(double value) { setNumber(key, value); }
#define ODDG_LIGHT_COUNT(Name, key)                 \
  uint32_t get##Name() const { return count(key); } \
  void set##Name(uint32_t value) { setNumber(key, value); }
#define ODDG_LIGHT_FLAG(Name, key)                   \
  bool get##Name##Flag() const { return flag(key); } \
  void set##Name##Flag(bool on) { setFlag(key, on); }

// A setting that a light doesn't have reads as 0, false or an empty text.
class OdDgLight : public OdDgCellHeader3d {
  ODRX_DECLARE(OdDgLight, OdDgCellHeader3d)
  enum LightType { kDistant = 2, kPoint = 3, kSpot = 4, kArea = 5, kOpenSky = 6 };
  LightType getLightType() const { return LightType(getElementSubType()); }

  // The light's own; the cell's name tells its kind.
  OdString getName() const { return text("Name"); }
  void setName(const OdString& name) { setText("Name", name); }

  ODDG_LIGHT_FLAG(On, "On")
  ODDG_LIGHT_VALUE(Intensity, "Intensity")
  ODDG_LIGHT_VALUE(Brightness, "Brightness")
  ODDG_LIGHT_VALUE(Red, "Red")  // 0 to 1
  ODDG_LIGHT_VALUE(Green, "Green")
  ODDG_LIGHT_VALUE(Blue, "Blue")
  ODDG_LIGHT_FLAG(Shadow, "Shadow")
  ODDG_LIGHT_COUNT(ShadowResolution, "Resolution")
  ODDG_LIGHT_FLAG(Attenuate, "Attenuate")
  double getAttenuationDistance() const;  // feet and inches, such as 3:6, read as 3.5
  void setAttenuationDistance(double distance);
  double getConeAngle() const { return number("Cone Angle") * (M_PI / 180); }
  double getDeltaAngle() const { return number("Delta Angle") * (M_PI / 180); }
  // In degrees, of which the whole ones are kept.
  void setConeAngle(double degrees) { setNumber("Cone Angle", degrees); }
  void setDeltaAngle(double degrees) { setNumber("Delta Angle", degrees); }
  ODDG_LIGHT_FLAG(IesData, "IES Data")
  ODDG_LIGHT_VALUE(IesRotation, "IES Rotation")
  OdString getIesFileName() const { return text("IES Filename"); }
  void setIesFileName(const OdString& name) { setText("IES Filename", name); }
  ODDG_LIGHT_COUNT(Samples, "Samples")
  ODDG_LIGHT_COUNT(MinSamples, "Min Samples")
  ODDG_LIGHT_COUNT(MaxSamples, "Max Samples")

  // Further parameters, in order. What names one that isn't there is empty or does nothing; a name
  // stands once.
  uint32_t getExtraParameterCount() const;
  OdDgLightParameter getExtraParameter(const OdString& name) const;
  OdDgLightParameter getExtraParameterAt(uint32_t index) const;
  void setExtraParameter(const OdDgLightParameter& parameter);
  void setExtraParameterAt(uint32_t index, const OdDgLightParameter& parameter);
  void addExtraParameter(const OdDgLightParameter& parameter);
  void removeExtraParameter(const OdString& name);
  void removeExtraParameterAt(uint32_t index);

  // Gives a new light its cell name, the usual settings, and a glyph where one is wanted and the
  // kind has one.
  void initialize(bool createGlyph = false, double glyphSize = 1);

  Type drawableTypeOwn() const override;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;

 protected:
  bool canBeRenamed() const override { return false; }  // as a cell

 private:
  using Texts = std::vector<OdSmartPtr<OdDgText>>;
  OdSmartPtr<OdDgText> find(const char* key, OdDgOpenMode mode) const;
  Texts extraTexts(OdDgOpenMode mode) const;
  uint32_t indexOf(const OdString& name) const;
  OdSmartPtr<OdDgText> addText();

  OdString text(const char* key) const;
  double number(const char* key) const;
  uint32_t count(const char* key) const;
  bool flag(const char* key) const;
  void store(const char* key, const OdString& value);
  void setText(const char* key, const OdString& value);
  void setNumber(const char* key, double value);
  void setFlag(const char* key, bool on);
  void addGlyph(double size);
};
using OdDgLightPtr = OdSmartPtr<OdDgLight>;
#undef ODDG_LIGHT_VALUE
#undef ODDG_LIGHT_COUNT
#undef ODDG_LIGHT_FLAG

// Shines along the X axis of its cell.
class OdDgLightDistant : public OdDgLight {
  ODDG_ELEMENT(OdDgLightDistant, OdDgLight, OdDgType::kCell, OdDgKind::kDistantLight)
  bool getSunlightFlag() const { return isSunlight_; }  // not kept in files
  void setSunlightFlag(bool on) { isSunlight_ = on; }

 private:
  bool isSunlight_ = false;
};
class OdDgLightPoint : public OdDgLight {
  ODDG_ELEMENT(OdDgLightPoint, OdDgLight, OdDgType::kCell, OdDgKind::kPointLight)
};
class OdDgLightSpot : public OdDgLight {
  ODDG_ELEMENT(OdDgLightSpot, OdDgLight, OdDgType::kCell, OdDgKind::kSpotLight)
};
class OdDgLightArea : public OdDgLight {
  ODDG_ELEMENT(OdDgLightArea, OdDgLight, OdDgType::kCell, OdDgKind::kAreaLight)
};
class OdDgLightOpenSky : public OdDgLight {
  ODDG_ELEMENT(OdDgLightOpenSky, OdDgLight, OdDgType::kCell, OdDgKind::kOpenSkyLight)
};
