// How each of the fourteen parts of a terrain is shown.
#pragma once

#include "dgn/source/xattributes/OdDgTerrainGraphicsSettingsXAttribute.h"

// Common base of the options, one class for each enumerator of Type, with level, symbology,
// transparency and the on flag in common_. copyFrom is final and neither load nor store is
// virtual, so a derived class handles its further fields through copyOwn, loadOwn and storeOwn.
class OdDgTerrainOptions : public OdRxObject {
  ODRX_DECLARE(OdDgTerrainOptions, OdRxObject)
  enum Type : uint32_t {
    // Numbers start at 1, so that 0 stays free for the unknown type that typeOf reports. The names
    // matter too: ODDG_TERRAIN_OPTIONS forms them from k and the class suffix.
    kTriangles = 1,
    kTriangleVertices,
    kLowPoints,
    kHighPoints,
    kFlowArrows,
    kMinorContour,
    kMajorContour,
    kSourceVertices,
    kSourceBreakLine,
    kSourceHole,
    kSourceIsland,
    kSourceVoid,
    kSourceBoundary,
    kSourceContour,
  };
  // Holds as long as the enumerators run from 1 without gaps and kSourceContour stays the last; a
  // type added behind it needs a change here.
  static constexpr uint32_t kTypeCount = kSourceContour;
  virtual Type getType() const = 0;

  // What is by cell leaves the terrain's own.
  ODDG_PLAIN(uint32_t, LevelEntryId, common_.level)
  ODDG_PLAIN(uint32_t, ColorIndex, common_.look.color)
  ODDG_PLAIN(uint32_t, LineStyleEntryId, common_.look.lineStyle)
  ODDG_PLAIN(uint32_t, LineWeight, common_.look.lineWeight)
  ODDG_PLAIN(double, Transparency, common_.transparency)
  ODDG_PLAIN(bool, OnFlag, common_.isOn)
  void copyFrom(const OdRxObject* source) final;  // options of another type change nothing

  // --- as files hold them
  static uint32_t typeOf(const OdDgTerrainGraphicsSettingsXAttribute& stored);  // 0: unknown
  // An object can't change its type, so one for a stored record is first made with
  // createTerrainOptions(typeOf(stored)) and then loaded.
  void load(const OdDgTerrainGraphicsSettingsXAttribute& stored);               // of this type
  OdDgXAttributePtr store() const;
  uint32_t getXAttributeId() const;
  virtual void references(OdDgReferenceVisitor& v);

 protected:
  // Empty defaults for classes without fields of their own. An override replaces the one of its
  // base class, so it has to call that as well wherever the base has fields.
  virtual void copyOwn(const OdDgTerrainOptions& source) {}
  virtual void loadOwn(const OdDgTerrainGraphicsSettings& settings) {}
  virtual void storeOwn(OdDgTerrainGraphicsSettings& settings) const {}

 private:
  struct {
    uint32_t level = kDgDefaultLevel;
    SymbologyRecord look{kDgLineStyleByLevel, kDgByLevel, kDgByLevel};
    double transparency = 0;
    // Off at first; of the classes here, only OdDgTerrainOptionsTriangles switches itself on when
    // made.
    bool isOn = false;
  } common_;
};
using OdDgTerrainOptionsPtr = OdSmartPtr<OdDgTerrainOptions>;

// Takes a plain number, so the result of typeOf can be passed on directly: its 0 gives null here,
// which the caller has to test for.
OdDgTerrainOptionsPtr createTerrainOptions(uint32_t type);  // null for none of the fourteen

// Gives a class its run-time description and its type. Parent is the parent in the run-time
// hierarchy and may differ from the C++ base: LowPoints derives from OdDgTerrainPointOptions but
// names OdDgTerrainOptions, as the classes between have no ODRX_DECLARE.
#define ODDG_TERRAIN_OPTIONS(Name, Parent)       \
  ODRX_DECLARE(OdDgTerrainOptions##Name, Parent) \
  static constexpr Type kType = k##Name;         \
  Type getType() const override { return kType; }

class OdDgTerrainOptionsTriangles : public OdDgTerrainOptions {
  ODDG_TERRAIN_OPTIONS(Triangles, OdDgTerrainOptions)
  OdDgTerrainOptionsTriangles() { setOnFlag(true); }
  ODDG_PLAIN(uint64_t, MaterialId, material_)  // a handle; files have 32 bits for it
  ODDG_PLAIN(uint32_t, DisplayStyleEntryId, displayStyle_)
  void references(OdDgReferenceVisitor& v) override;

 private:
  void copyOwn(const OdDgTerrainOptions& source) override;
  void loadOwn(const OdDgTerrainGraphicsSettings& settings) override;
  void storeOwn(OdDgTerrainGraphicsSettings& settings) const override;
  uint64_t material_ = 0;
  uint32_t displayStyle_ = 0;
};

// Of parts that are shown by a mark at each of many places.
class OdDgTerrainMarkOptions : public OdDgTerrainOptions {
 public:
  enum DisplayMode : uint32_t { kPlain, kCharacter, kCell };  // others show no mark
  ODDG_PLAIN(OdGeVector3d, Scale, marks_.scale)               // only x counts
  ODDG_PLAIN(uint32_t, DisplayMode, marks_.mode)
  ODDG_PLAIN(uint16_t, SymbolCharacter, marks_.character)
  ODDG_PLAIN(OdString, CellName, marks_.cell)

 protected:
  void copyOwn(const OdDgTerrainOptions& source) override;
  void loadOwn(const OdDgTerrainGraphicsSettings& settings) override;
  void storeOwn(OdDgTerrainGraphicsSettings& settings) const override;

 private:
  struct {
    OdGeVector3d scale{1, 1, 1};
    uint32_t mode = kPlain;
    uint16_t character = 0;
    OdString cell;
  } marks_;
};

// Points may be labelled with their elevation besides.
class OdDgTerrainPointOptions : public OdDgTerrainMarkOptions {
 public:
  ODDG_PLAIN(bool, TextFlag, labels_.areOn)
  ODDG_PLAIN(uint32_t, TextStyleEntryId, labels_.style)
  ODDG_PLAIN(OdString, Prefix, labels_.prefix)
  ODDG_PLAIN(OdString, Suffix, labels_.suffix)
  void references(OdDgReferenceVisitor& v) override;

 protected:
  // Unless each of these calls the version in OdDgTerrainMarkOptions, scale, mode, character and
  // cell are left out for points.
  void copyOwn(const OdDgTerrainOptions& source) override;
  void loadOwn(const OdDgTerrainGraphicsSettings& settings) override;
  void storeOwn(OdDgTerrainGraphicsSettings& settings) const override;

 private:
  struct {
    bool areOn = false;
    uint32_t style = 0;
    OdString prefix, suffix;
  } labels_;
};

class OdDgTerrainOptionsLowPoints : public OdDgTerrainPointOptions {
  ODDG_TERRAIN_OPTIONS(LowPoints, OdDgTerrainOptions)
  ODDG_PLAIN(double, LowPointThreshold, threshold_)

 private:
  void copyOwn(const OdDgTerrainOptions& source) override;
  void loadOwn(const OdDgTerrainGraphicsSettings& settings) override;
  void storeOwn(OdDgTerrainGraphicsSettings& settings) const override;
  double threshold_ = 0;
};

// Lengths are in the working units of the model.
class OdDgTerrainContourOptions : public OdDgTerrainOptions {
 public:
  enum Smoothing : uint32_t { kNone, kByChords, kByTangents, kByTangents2 };  // others: no contours
  ODDG_PLAIN(double, Interval, own_.interval)
  ODDG_PLAIN(uint32_t, SmoothingType, own_.smoothing)
  uint32_t getSmoothingFactor() const { return own_.factor; }
  // Written out rather than made with ODDG_PLAIN because it has a range to check; 0 or 11 leaves
  // the factor as it was.
  void setSmoothingFactor(uint32_t factor);  // 1 to 10; another changes nothing
  ODDG_PLAIN(bool, TextFlag, own_.hasLabels)
  ODDG_PLAIN(double, TextInterval, own_.textInterval)
  ODDG_PLAIN(uint32_t, TextStyleEntryId, own_.textStyle)
  ODDG_PLAIN(uint32_t, LabelPrecision, own_.precision)
  ODDG_PLAIN(uint32_t, DepressionColor, own_.depression.color)
  ODDG_PLAIN(uint32_t, DepressionLineStyle, own_.depression.lineStyle)
  ODDG_PLAIN(uint32_t, DepressionLineWeight, own_.depression.lineWeight)
  // These mean nothing to us.
  ODDG_PLAIN(double, AuxiliaryValue1, own_.value1)
  ODDG_PLAIN(double, AuxiliaryValue2, own_.value2)
  ODDG_PLAIN(bool, AuxiliaryFlag, own_.flag)
  void references(OdDgReferenceVisitor& v) override;

 private:
  void copyOwn(const OdDgTerrainOptions& source) override;
  void loadOwn(const OdDgTerrainGraphicsSettings& settings) override;
  void storeOwn(OdDgTerrainGraphicsSettings& settings) const override;
  // Starting values of a new object. The factor of 5 lies within the range that its setter
  // accepts, and depression contours follow the level until they get a symbology of their own.
  struct {
    double interval = 1, textInterval = 500, value1 = 1, value2 = 1;
    uint32_t smoothing = kNone, factor = 5, textStyle = 0, precision = 2;
    bool hasLabels = false, flag = false;
    SymbologyRecord depression{kDgLineStyleByLevel, kDgByLevel, kDgByLevel};
  } own_;
  // Outside own_, so an assignment of own_ doesn't carry them along. Both start at 0, unlike the
  // interval of 1 and the text interval of 500 in a new object.
  double loadedInterval_ = 0, loadedTextInterval_ = 0;
};

class OdDgTerrainOptionsMinorContour : public OdDgTerrainContourOptions {
  ODDG_TERRAIN_OPTIONS(MinorContour, OdDgTerrainOptions)
  OdDgTerrainOptionsMinorContour() { setColorIndex(2); }
};
class OdDgTerrainOptionsMajorContour : public OdDgTerrainContourOptions {
  ODDG_TERRAIN_OPTIONS(MajorContour, OdDgTerrainOptions)
  OdDgTerrainOptionsMajorContour() { setColorIndex(3); }
};

// Defines a whole class for a part that needs nothing beyond its base, so ten of the fourteen
// types take one line each.
#define ODDG_PLAIN_TERRAIN_OPTIONS(Name, Base)     \
  class OdDgTerrainOptions##Name : public Base {   \
    ODDG_TERRAIN_OPTIONS(Name, OdDgTerrainOptions) \
  };
// The second argument decides which fields a part has: labels and marks for points, marks alone
// for flow arrows, the common ones for the rest.
ODDG_PLAIN_TERRAIN_OPTIONS(TriangleVertices, OdDgTerrainPointOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(HighPoints, OdDgTerrainPointOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceVertices, OdDgTerrainPointOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(FlowArrows, OdDgTerrainMarkOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceBreakLine, OdDgTerrainOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceHole, OdDgTerrainOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceIsland, OdDgTerrainOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceVoid, OdDgTerrainOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceBoundary, OdDgTerrainOptions)
ODDG_PLAIN_TERRAIN_OPTIONS(SourceContour, OdDgTerrainOptions)
#undef ODDG_PLAIN_TERRAIN_OPTIONS
#undef ODDG_TERRAIN_OPTIONS

void registerDgTerrainOptions();
