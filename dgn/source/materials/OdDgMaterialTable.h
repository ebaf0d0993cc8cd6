// Materials: how faces look that are rendered.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/materials/OdDgMaterialPattern.h"
#include "dgn/source/tables/OdDgTable.h"

// Colours and factors are 0 to 1.
struct OdDgMaterialParameters {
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
  OdDgMaterialUserData userData;

  const OdDgMaterialPattern* findMap(int mapType) const;  // the first one; null when there is none
  void setFlag(uint32_t mask, bool on) { flags = on ? flags | mask : flags & ~mask; }

  enum HighlightType { kPlastic, kMetal, kElement, kCustom };
  HighlightType getHighlightType() const;
  void setHighlightType(HighlightType type);
};

// A factor, and the colour that it applies to.
struct OdDgMaterialColorValue {
  bool isOwn = false;  // else the element's
  double factor = 0;
  OdCmColor color;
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

  // --- what follows from the parameters
  OdDgMaterialColorValue getAmbient() const { return surface(parameters_.ambient); }
  OdDgMaterialColorValue getDiffuse() const { return surface(parameters_.diffuse); }
  void setDiffuse(const OdDgMaterialColorValue& value);
  OdDgMaterialColorValue getSpecular() const;
  enum FinishMode { kFinishAsSpecular, kNoFinish, kOwnFinish };
  void setSpecular(const OdDgMaterialColorValue& value, OdDgMaterialParameters::HighlightType type,
                   double gloss, FinishMode mode);
  double getGloss() const;
  double getFinish() const;  // 0.25 for an exponent of 1
  void setFinish(double finish);
  double getReflect() const;
  void setReflect(double reflect, bool lockToSpecular);
  double getOpacity() const { return 1 - parameters_.transmit; }
  bool isMapOn() const;  // the pattern map or the bump map

  void copyFrom(const OdRxObject* source) override;

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override;
  void prepareAttachedData() override;

 private:
  OdDgMaterialColorValue surface(double factor) const;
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

  // Adds the materials of a palette; one that isn't found, or none, adds nothing.
  void loadPalette(const OdString& fileName);
  void savePalette(const OdString& path) const;  // raises an error and leaves what was there

  // The pictures around the design, in the order left, right, front, back, top, bottom. Files don't
  // keep them.
  enum Face { kLeft, kRight, kFront, kBack, kTop, kBottom, kFaceCount };
  const OdString& getEnvironmentFace(Face face) const { return environment_[face]; }
  void setEnvironmentFace(Face face, const OdString& picture);

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;

 private:
  OdString environment_[kFaceCount];
};
using OdDgMaterialTablePtr = OdSmartPtr<OdDgMaterialTable>;
