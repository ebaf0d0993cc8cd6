// The environments that display styles name: sky, fog and background of a rendered view. Each is
// XML in an XAttribute of the table. Colours are 0x00BBGGRR.
#pragma once

#include <array>

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

struct OdDgEnvironmentImageMap {
  int32_t projection = 2, textureFilterType = 0;
  bool mirrorImage = false, autoCorrectGamma = false, useAntialiasing = false;
  double environmentGamma = 1, antialiasStrength = 1;
  OdString fileName;
  OdGePoint3d origin, rotation, scale;
};

struct OdDgEnvironmentImageCube {
  int32_t textureFilterType = 0;
  bool autoCorrectGamma = false, useAntialiasing = false;
  double environmentGamma = 1, antialiasStrength = 1;
  std::array<OdString, 6> fileNames;
  double rotation = 0;
};

struct OdDgEnvironmentGradient {
  double skyExponent = 0, groundExponent = 0;
  bool twoColor = false;  // from zenith to nadir alone
  uint32_t zenithColor = 0x99471F, nadirColor = 0x333329;
  uint32_t skyColor = 0xFFAD85, groundColor = 0x8F7057;
};

struct OdDgEnvironmentLayer {
  double intensityExponent = 1, luxIntensity = 10;
  bool useLuxIntensity = false;
  int32_t layerIndex = 0;
  double solarSize = 1;
  OdDgEnvironmentImageMap lightProbe, image;
  OdDgEnvironmentImageCube imageCube;
  OdDgEnvironmentGradient gradient;
};

class OdDgEnvironmentSettings {
 public:
  enum BackgroundMode { kSkyLight, kLightProbe, kImage, kImageCube, kGradient };

  OdString name;
  bool untitled = false, enabled = false;
  bool visibleToIndirect = false, visibleToReflections = false, visibleToRefractions = false;
  bool useIndirectLayer = false, overrideLights = false;
  bool useFog = false, useEnvColorForFog = false;
  int32_t fogType = 0;
  uint32_t fogColor = 0;
  double fogBrightness = 1, fogStart = 0, fogEnd = 1, fogDensity = 1;
  int32_t backgroundMode = kSkyLight;
  uint32_t backgroundColor = 0;
  OdString backgroundImage;
  OdDgEnvironmentLayer environmentLayer, indirectLayer;

  // The camera sees the environment or a background: switching one on switches the other off.
  bool getVisibleToCamera() const { return visibleToCamera_; }
  void setVisibleToCamera(bool on);
  bool getBackgroundEnabled() const { return backgroundEnabled_; }
  void setBackgroundEnabled(bool on);

  OdString writeEnvironmentXml() const;
  bool readEnvironmentXml(const OdString& xml);  // false, and no change, for another text

 private:
  void fields(OdDgXmlPropertyList& root, bool reading);
  bool visibleToCamera_ = false, backgroundEnabled_ = false;
  OdDgXmlPropertyList unknown_;  // what the XML held besides
};

class OdDgEnvironmentMapTable : public OdDgElement {
  ODDG_ELEMENT(OdDgEnvironmentMapTable, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kEnvironmentMaps)
  // Copies; a new one for a name or an index that isn't there. Capital letters count.
  uint32_t getEnvironmentCount() const { return uint32_t(entries_.size()); }
  OdDgEnvironmentSettings getEnvironment(const OdString& name) const;
  OdDgEnvironmentSettings getEnvironmentAt(uint32_t index) const;
  bool hasEnvironment(const OdString& name) const { return indexOf(name) < entries_.size(); }

  // What isn't there is left alone. The first two raise eEmptyRecordName and eDuplicateRecordName.
  void addEnvironment(const OdDgEnvironmentSettings& environment);
  void setEnvironmentAt(uint32_t index, const OdDgEnvironmentSettings& environment);
  void removeEnvironment(const OdString& name) { removeEnvironmentAt(indexOf(name)); }
  void removeEnvironmentAt(uint32_t index);

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  struct Entry {
    OdDgEnvironmentSettings settings;
    OdDgXAttributePtr stored;
  };
  uint32_t indexOf(const OdString& name) const;
  Entry checkedEntry(const OdDgEnvironmentSettings& environment, uint32_t index) const;
  void saveEnvironments();

  std::vector<Entry> entries_;
  std::vector<OdDgXAttributePtr> unreadable_;  // they stay, behind the others
};
using OdDgEnvironmentMapTablePtr = OdSmartPtr<OdDgEnvironmentMapTable>;
