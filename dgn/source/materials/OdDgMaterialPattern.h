// The images and procedures that a material lays onto faces.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

// What others have added to a material or to a part of it. A name stands once, and capital letters
// count; what names an entry that isn't there is empty or does nothing.
struct OdDgMaterialUserData {
  std::vector<OdDgXmlProperty> userData;

  uint32_t getUserDataCount() const { return uint32_t(userData.size()); }
  OdDgXmlProperty getUserData(const OdString& name) const { return getUserData(indexOf(name)); }
  OdDgXmlProperty getUserData(uint32_t index) const;
  void setUserData(const OdString& name, OdDgXmlProperty entry);  // it keeps the name
  void setUserData(uint32_t index, const OdDgXmlProperty& entry);
  void addUserData(const OdDgXmlProperty& entry);
  void removeUserData(const OdString& name) { removeUserData(indexOf(name)); }
  void removeUserData(uint32_t index);

  // Nameless entries and empty groups are passed over, both ways.
  void readUserDataXml(const OdDgXmlProperty& item);
  void writeUserDataXml(OdDgXmlPropertyList& into) const;

 private:
  uint32_t indexOf(const OdString& name) const;
};

// How an image lies on a face.
struct OdDgMaterialPlacement : OdDgMaterialUserData {
  enum Mapping {
    kParametric,
    kElevationDrape,
    kPlanar,
    kDirectionalDrape,
    kCubic,
    kSpherical,
    kCylindrical
  };
  enum Units { kRelative, kMaster, kSub, kMeters, kMillimeters, kFeet, kInches };
  enum Flag : uint32_t {
    kFlip = 0x1,
    kLockSize = 0x2,
    kCapped = 0x4,  // of a cylindrical mapping
    kFlipU = 0x10,
    kTileDecalU = 0x20,
    kTileDecalV = 0x40,
    kTileMirrorU = 0x80,
    kTileMirrorV = 0x100,
    kTiles = kTileDecalU | kTileDecalV | kTileMirrorU | kTileMirrorV
  };
  int mapping = kParametric;
  int units = kMaster;  // of the scale
  uint32_t placementFlags = 0;
  double angle = 0;            // degrees
  OdGePoint3d scale{1, 1, 1};  // the size of one repetition; files keep no z
  OdGePoint2d offset;
  std::vector<OdString> paletteLines;  // of a palette, for those who know the procedure

  ODDG_PLAIN(int, MappingMode, mapping)
  ODDG_PLAIN(int, Units, units)
  ODDG_PLAIN(double, Angle, angle)
  ODDG_PLAIN(OdGePoint3d, Scale, scale)
  ODDG_PLAIN(OdGePoint2d, Offset, offset)
  ODDG_PLAIN_BIT(FlipFlag, placementFlags, kFlip)
  ODDG_PLAIN_BIT(UFlipFlag, placementFlags, kFlipU)
  ODDG_PLAIN_BIT(LockSizeFlag, placementFlags, kLockSize)
  ODDG_PLAIN_BIT(CylindricalCappedFlag, placementFlags, kCapped)
  ODDG_PLAIN_BIT(TileDecalUFlag, placementFlags, kTileDecalU)
  ODDG_PLAIN_BIT(TileDecalVFlag, placementFlags, kTileDecalV)
  ODDG_PLAIN_BIT(TileMirrorUFlag, placementFlags, kTileMirrorU)
  ODDG_PLAIN_BIT(TileMirrorVFlag, placementFlags, kTileMirrorV)
  uint32_t getPaletteLineCount() const { return uint32_t(paletteLines.size()); }
  OdString getPaletteLine(uint32_t index) const;  // empty for one that isn't there
  void addPaletteLine(const OdString& line) { paletteLines.push_back(line); }
};

struct OdDgMaterialLayerPattern : OdDgMaterialPlacement {
  enum Type {
    kNone,
    kNormal,
    kAdd,
    kSubtract,
    kAlpha,
    kGradient,
    kImage,
    kProcedure,
    kGamma,
    kTint,
    kGroupStart,
    kGroupEnd,
    kAlphaBackgroundStart,
    kAlphaBackgroundEnd
  };
  enum LayerFlag : uint32_t { kOn = 1, kBackgroundTransparent = 2 };
  OdString name;              // such as "IMAGE wood.jpg"
  Type getLayerType() const;  // as the name tells
  bool isContent() const { return getLayerType() >= kGradient && getLayerType() <= kProcedure; }
  uint32_t flags = 0;
  double opacity = 0, gamma = 0;
  OdGePoint3d tint;  // red, green and blue, 0 to 1

  ODDG_PLAIN(OdString, LayerName, name)
  ODDG_PLAIN(double, Opacity, opacity)
  ODDG_PLAIN_BIT(LayerOnFlag, flags, kOn)
  ODDG_PLAIN_BIT(BackgroundTransparentFlag, flags, kBackgroundTransparent)
};

struct OdDgMaterialPattern : OdDgMaterialPlacement {
  enum MapType { kPatternMap = 1, kBumpMap = 2 };
  int mapType = 0;
  OdString fileName;
  bool isOn = false;
  int link = 0;  // to the pattern map; files have several numbers for it
  enum PatternFlag : uint32_t { kBackgroundTransparent = 1 };
  enum BumpFlag : uint32_t { kInverted = 1 };
  // Of a pattern map, and of others.
  uint32_t patternFlags = 0, bumpFlags = 0;
  double weight = 0, bumpScale = 1;
  // Of a directional drape.
  OdGePoint3d projectionAngles, projectionScale{1, 1, 1}, projectionOffset{1, 1, 1};
  std::vector<OdDgMaterialLayerPattern> layers;

  ODDG_PLAIN(int, MapType, mapType)
  ODDG_PLAIN(OdString, FileName, fileName)
  ODDG_PLAIN(bool, MapOnFlag, isOn)
  bool getMapLinkFlag() const { return link; }
  void setMapLinkFlag(bool on) { link = on; }
  ODDG_PLAIN(double, Weight, weight)
  ODDG_PLAIN(double, BumpScale, bumpScale)
  ODDG_PLAIN(OdGePoint3d, ProjectionAngles, projectionAngles)
  ODDG_PLAIN(OdGePoint3d, ProjectionScale, projectionScale)
  ODDG_PLAIN(OdGePoint3d, ProjectionOffset, projectionOffset)
  ODDG_PLAIN_BIT(BackgroundTransparentFlag, patternFlags, kBackgroundTransparent)
  ODDG_PLAIN_BIT(InvertBumpFlag, bumpFlags, kInverted)
  uint32_t getLayerCount() const { return uint32_t(layers.size()); }
  const OdDgMaterialLayerPattern* getLayer(uint32_t index) const;  // null for one that isn't there
  void addLayer(const OdDgMaterialLayerPattern& layer) { layers.push_back(layer); }

  // The mode that its image is laid on in: unless one is set, that of the first of a palette map's
  // two layers, else its own.
  int getAppliedMappingMode() const;
  void setAppliedMappingMode(int mode) { appliedMapping = mode; }
  std::optional<int> appliedMapping;

  OdString getXmlText() const;
  bool isPaletteMap() const { return fileName.contains(".pma", Qt::CaseInsensitive); }
  bool isDrawable() const;  // an image, or a palette map that is nothing more
};

void readMaterialMap(const OdDgXmlPropertyList& xml, OdDgMaterialPattern& map);
OdDgXmlPropertyList writeMaterialMap(const OdDgMaterialPattern& map);
