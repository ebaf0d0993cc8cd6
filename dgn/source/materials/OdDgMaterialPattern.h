// The images and procedures that a material lays onto faces.
#pragma once

#include "dgn/source/xattributes/OdDgXmlPropertyList.h"

// What others have added to a material or to a part of it, by name.
struct OdDgMaterialUserData {
  std::vector<OdDgXmlProperty> entries;

  const OdDgXmlProperty* find(const OdString& name) const;  // null when there is none
  bool add(const OdDgXmlProperty& entry);  // both do nothing, and say so, for a name that is there
  bool set(size_t index, const OdDgXmlProperty& entry);  // already, or an index that isn't
  void remove(const OdString& name);
};

// How an image lies on a face.
struct OdDgMaterialPlacement {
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
  double angle = 0;         // degrees
  OdGePoint2d scale{1, 1};  // the size of one repetition
  OdGePoint2d offset;
  std::vector<OdString> paletteLines;  // of a palette, for those who know the procedure
  OdDgMaterialUserData userData;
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
};

struct OdDgMaterialPattern : OdDgMaterialPlacement {
  enum MapType { kPatternMap = 1, kBumpMap = 2 };
  int mapType = 0;
  OdString fileName;
  bool isOn = false;
  bool isLinked = false;  // to the pattern map
  enum PatternFlag : uint32_t { kBackgroundTransparent = 1 };
  enum BumpFlag : uint32_t { kInverted = 1 };
  // Of a pattern map, and of others.
  uint32_t patternFlags = 0, bumpFlags = 0;
  double weight = 0, bumpScale = 1;
  // Of a directional drape.
  OdGePoint3d projectionAngles, projectionScale{1, 1, 1}, projectionOffset{1, 1, 1};
  std::vector<OdDgMaterialLayerPattern> layers;

  bool isPaletteMap() const { return fileName.contains(".pma", Qt::CaseInsensitive); }
  bool isDrawable() const;  // an image, or a palette map that is nothing more
};

void readMaterialMap(const OdDgXmlPropertyList& xml, OdDgMaterialPattern& map);
OdDgXmlPropertyList writeMaterialMap(const OdDgMaterialPattern& map);
