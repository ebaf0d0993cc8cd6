// Materials: how faces look that are rendered.
#pragma once

#include <array>
#include <optional>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/materials/OdDgMaterialMapSettings.h"
#include "dgn/source/tables/OdDgTable.h"

// Colours and factors are 0 to 1.
struct OdDgMaterialParameters : OdDgMaterialUserData {
  enum Flag : uint32_t {
    kRadiosity = 0x1,
    kNoShadows = 0x2,
    kOwnColor = 0x4,      // else that of the element
    kOwnHighlight = 0x8,  // else the element's colour; its own is white, or as the next ones say
    kHasFinish = 0x10,
    kReflectIsSpecular = 0x400,
    kLockEfficiency = 0x800,
    kMetallic = 0x1000,  // the highlight has the material's colour
    kFinishIsSpecular = 0x2000,
    kCustomHighlight = 0x4000  // it has a colour of its own
  };
  uint32_t flags = 0x110;
  OdGePoint3d color{1, 1, 1}, specularColor{1, 1, 1};
  double ambient = 0, diffuse = 1, specular = 0.3, glow = 0.5, reflect = 0;
  double finish = 1;  // the exponent of the highlight
  double transmit = 0, refract = 0, translucency = 0, thickness = 0;
  std::optional<int> version;
  std::vector<OdDgMaterialPattern> maps;

  const OdDgMaterialPattern* findMap(int mapType) const;  // the first one; null when there is none
  OdDgMaterialPattern* findMap(int mapType);
  void setFlag(uint32_t mask, bool on) { flags = on ? flags | mask : flags & ~mask; }

  enum HighlightType { kPlastic, kMetal, kElement, kCustom };
  HighlightType getHighlightType() const;
  void setHighlightType(HighlightType type);
};

class OdDgMaterialTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgMaterialTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kMaterials)
  OdDgMaterialTableRecord() { header_.set(CDGDispHeader::kComponent, true); }
  OdString getPaletteName() const { return getStringLinkage(3); }
  void setPaletteName(const OdString& name) { setStringLinkage(3, name); }

  const OdDgMaterialParameters& parameters() const { return parameters_; }
  OdDgMaterialParameters& editParameters() {
    prepareWrite();
    return parameters_;
  }

  ODDG_VALUE(double, Refract, parameters_.refract)
  ODDG_VALUE(double, Translucency, parameters_.translucency)
  ODDG_VALUE(double, Thickness, parameters_.thickness)
  ODDG_VALUE(double, Glow, parameters_.glow)
  ODDG_FLAG_INVERTED(Shadows, parameters_.flags, OdDgMaterialParameters::kNoShadows)
  ODDG_FLAG(Radiosity, parameters_.flags, OdDgMaterialParameters::kRadiosity)
  int getMaterialVersion() const { return parameters_.version.value_or(1); }
  void setMaterialVersion(int version);

  // --- colours and factors
  void setAmbient(double factor) { editParameters().ambient = factor; }
  MaterialColorValue getAmbient() const { return surface(parameters_.ambient); }
  MaterialColorValue getDiffuse() const { return surface(parameters_.diffuse); }
  void getDiffuse(MaterialColorValue& value, OdDgMaterialMapSettings& pattern,
                  bool asTexture = false) const;
  void setDiffuse(const MaterialColorValue& value, const OdDgMaterialMapSettings& pattern = {});
  MaterialColorValue getSpecular() const;
  enum FinishMode { kFinishAsSpecular, kNoFinish, kOwnFinish };
  void setSpecular(const MaterialColorValue& value, OdDgMaterialParameters::HighlightType type,
                   double gloss, FinishMode mode);
  double getGloss() const;
  double getFinish() const;  // 0.25 for an exponent of 1
  void setFinish(double finish);
  double getReflect() const;
  void setReflect(double reflect, bool lockToSpecular);
  double getOpacity() const { return 1 - parameters_.transmit; }
  void setOpacity(double opacity) { editParameters().transmit = 1 - opacity; }
  MaterialColorValue getReflection() const { return {false, getReflect(), {}}; }

  // --- maps: one of each type. What names one that isn't there is null, false or does nothing.
  uint32_t getMapCount() const { return uint32_t(parameters_.maps.size()); }
  const OdDgMaterialPattern* getMap(uint32_t index) const;
  const OdDgMaterialPattern* getMap(OdDgMaterialPattern::MapType type) const;
  void addMap(const OdDgMaterialPattern& map);
  void removeMap(uint32_t index);
  void removeMap(OdDgMaterialPattern::MapType type);
  bool getPatternMapOnFlag() const { return isOn(OdDgMaterialPattern::kPatternMap); }
  void setPatternMapOnFlag(bool on) { setOn(OdDgMaterialPattern::kPatternMap, on); }
  bool getBumpMapOnFlag() const { return isOn(OdDgMaterialPattern::kBumpMap); }
  void setBumpMapOnFlag(bool on) { setOn(OdDgMaterialPattern::kBumpMap, on); }
  bool isMapOn() const { return getPatternMapOnFlag() || getBumpMapOnFlag(); }

  // The settings of a map that is on; else new ones. A procedure, and with `asTexture` any map, is
  // told as a texture. An image that isn't found keeps its name. Only settings with an image are
  // set.
  OdDgMaterialMapSettings getMapSettings(int mapType, bool asTexture = false) const;
  void setMapSettings(const OdDgMaterialMapSettings& settings, int mapType);
  OdDgMaterialMapSettings getBump(bool asTexture = false) const;
  void setBump(const OdDgMaterialMapSettings& settings, bool linksToPattern);
  // False, and no result, without a map that can be drawn.
  bool getMaterialMapper(const OdDgMaterialMapperInput& input) const;
  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;

  // --- see OdDgMaterialUserData; the key is a name or an index
  uint32_t getUserDataCount() const { return parameters_.getUserDataCount(); }
  template <class Key>
  OdDgXmlProperty getUserData(const Key& key) const {
    return parameters_.getUserData(key);
  }
  template <class Key>
  void setUserData(const Key& key, const OdDgXmlProperty& entry) {
    editParameters().setUserData(key, entry);
  }
  void addUserData(const OdDgXmlProperty& entry) { editParameters().addUserData(entry); }
  template <class Key>
  void removeUserData(const Key& key) {
    editParameters().removeUserData(key);
  }

  void copyFrom(const OdRxObject* source) override;

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  MaterialColorValue surface(double factor) const;
  bool isOn(int mapType) const;
  void setOn(int mapType, bool on);

  uint8_t data_[24] = {};  // means nothing to us
  OdDgMaterialParameters parameters_;
  OdString stored_;  // the XML that the parameters give, as they were when last read or written
};
using OdDgMaterialTableRecordPtr = OdSmartPtr<OdDgMaterialTableRecord>;

OdString writeMaterialXml(const OdDgMaterialParameters& parameters);
// False for text that isn't a material's.
bool readMaterialXml(const OdString& xml, OdDgMaterialParameters& parameters);

class OdDgMaterialTable : public OdDgTable {
  ODDG_TABLE(OdDgMaterialTable, OdDgMaterialTableRecord)
  OdDgMaterialTable() : OdDgTable(28) {}

  using OdDgTable::getAt;
  // A material that the table doesn't have may be in one of the design's palettes.
  OdDgElementId getAt(const OdString& name, bool getErased = false) const;
  // A material of the same name is replaced and keeps its ids.
  void add(OdDgTableRecord* record) override;
  void onLoaded() override;  // files don't keep the entry ids of materials

  // Adds the materials of a palette; one that isn't found, or none, adds nothing.
  void loadPalette(const OdString& fileName);
  void savePalette(const OdString& path) const;  // raises an error and leaves what was there

  // The pictures around the design. Files don't keep them.
  enum Face { kTop, kBottom, kFront, kBack, kLeft, kRight, kFaceCount };
  using Faces = std::array<OdString, kFaceCount>;
  ODDG_VALUE(Faces, EnvironmentFaces, environment_)

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;

 private:
  Faces environment_;
};
using OdDgMaterialTablePtr = OdSmartPtr<OdDgMaterialTable>;
