// How one feature of a terrain is shown: its triangles, its contours, a kind of its source
// features or a kind of its points. A terrain has one such XAttribute for each.
#pragma once

#include <memory>

#include "dgn/source/xattributes/OdDgXAttribute.h"

// The symbology that all features share. A derived class calls this fields first and then adds its
// own values, so a change here shifts the layout of every feature.
class OdDgTerrainGraphicsSettings {
 public:
  virtual ~OdDgTerrainGraphicsSettings() = default;
  ODDG_PLAIN(uint32_t, LevelEntryId, levelEntryId_)
  ODDG_PLAIN(uint32_t, Color, color_)
  ODDG_PLAIN(uint32_t, LineStyle, lineStyle_)
  ODDG_PLAIN(uint32_t, LineWeight, lineWeight_)
  ODDG_PLAIN(double, Transparency, transparency_)
  ODDG_PLAIN(bool, DisplayFlag, displayFlag_)

 protected:
  // The XAttribute calls the two virtual methods through this base, which is why they can be
  // private in the derived classes, and it hands the symbology members to the reference visitor.
  friend class OdDgTerrainGraphicsSettingsXAttribute;
  virtual uint16_t getFeatureCode() const = 0;  // 0 for what files have no code for
  virtual void fields(OdDgFiler& f);

 private:
  uint32_t levelEntryId_ = kDgDefaultLevel;
  // New settings follow their level until a caller sets something else.
  uint32_t color_ = kDgByLevel, lineStyle_ = kDgLineStyleByLevel, lineWeight_ = kDgByLevel;
  double transparency_ = 0;
  bool displayFlag_ = false;
};

// Adds a single word of its own, set between constants.
class OdDgTerrainTrianglesSettings : public OdDgTerrainGraphicsSettings {
 public:
  ODDG_PLAIN(uint32_t, TriangleWord, triangleWord_)

 private:
  uint16_t getFeatureCode() const override;
  void fields(OdDgFiler& f) override;
  uint32_t triangleWord_ = 0;
};

class OdDgTerrainSourceFeatureSettings : public OdDgTerrainGraphicsSettings {
 public:
  // The numbers are stored as they are, in 16 bits, so the order is part of the format. A number
  // outside the list is carried too.
  enum Kind { kBreakLines, kHoles, kIslands, kVoids, kBoundaries, kSourceContours };
  ODDG_PLAIN(int32_t, SourceFeatureKind, kind_)

 private:
  uint16_t getFeatureCode() const override;
  void fields(OdDgFiler& f) override;
  int32_t kind_ = kBreakLines;
};

// Contours have the longest layout. The symbology of depressions comes near its end, apart from
// that of the base class.
class OdDgTerrainContourFeatureSettings : public OdDgTerrainGraphicsSettings {
 public:
  ODDG_PLAIN(bool, IsMajorContour, isMajor_)
  ODDG_PLAIN(double, Interval, interval_)
  ODDG_PLAIN(uint32_t, SmoothingType, smoothingType_)
  uint32_t getSmoothingFactor() const { return smoothingFactor_; }
  // The factor picks an entry from a table of ten codes, so no other value may get into the
  // member.
  void setSmoothingFactor(uint32_t factor);  // 1 to 10, else eOutOfRange
  ODDG_PLAIN(bool, TextFlag, textFlag_)
  ODDG_PLAIN(double, TextInterval, textInterval_)
  ODDG_PLAIN(uint32_t, TextStyle, textStyle_)
  ODDG_PLAIN(uint32_t, Precision, precision_)
  ODDG_PLAIN(double, ContourValue3, value3_)
  ODDG_PLAIN(bool, ContourFlag3, flag3_)
  ODDG_PLAIN(double, ContourValue4, value4_)
  ODDG_PLAIN(uint32_t, DepressionColor, depression_.color)
  ODDG_PLAIN(uint32_t, DepressionLineStyle, depression_.lineStyle)
  ODDG_PLAIN(uint32_t, DepressionLineWeight, depression_.lineWeight)

 private:
  uint16_t getFeatureCode() const override;
  void fields(OdDgFiler& f) override;
  bool isMajor_ = true, textFlag_ = false, flag3_ = false;
  // value3_ is held at a hundred times its stored size.
  double interval_ = 1, textInterval_ = 500, value3_ = 1, value4_ = 1;
  uint32_t smoothingType_ = 0, smoothingFactor_ = 5, textStyle_ = 0, precision_ = 2;
  SymbologyRecord depression_{kDgLineStyleByLevel, kDgByLevel, kDgByLevel};
};

// One class for five kinds of points, each with its own feature code. The kind also decides the
// layout: where scale and text style stand, and whether there is a threshold or any text at all.
class OdDgTerrainVertexFeatureSettings : public OdDgTerrainGraphicsSettings {
 public:
  // The order matters twice: a kind is the index of its feature code, and a test for
  // kTriangleVertices or less picks out the vertex layout. A new kind needs a code at the same
  // place.
  enum Kind : uint32_t { kSourceVertices, kTriangleVertices, kLowPoints, kHighPoints, kFlowArrows };
  // Stored as a number. It decides whether the one stored text is filled from the character or the
  // cell name; for kPoint it stays empty.
  enum DisplayMode : uint32_t { kPoint, kCharacter, kCell };
  ODDG_PLAIN(uint32_t, VertexKind, kind_)
  ODDG_PLAIN(uint32_t, DisplayMode, displayMode_)
  ODDG_PLAIN(uint16_t, TextCharacter, character_)  // stored in its mode only
  ODDG_PLAIN(OdString, CellName, cellName_)        // likewise
  ODDG_PLAIN(OdGeVector3d, Scale, scale_)
  ODDG_PLAIN(double, Threshold, threshold_)  // of low points
  // Flow arrows have no text.
  ODDG_PLAIN(bool, TextFlag, textFlag_)
  ODDG_PLAIN(uint32_t, TextStyle, textStyle_)
  ODDG_PLAIN(OdString, Prefix, prefix_)
  ODDG_PLAIN(OdString, Suffix, suffix_)

 private:
  uint16_t getFeatureCode() const override;
  void fields(OdDgFiler& f) override;
  void symbolFields(OdDgFiler& f);
  uint32_t kind_ = kSourceVertices, displayMode_ = kPoint, textStyle_ = 0;
  uint16_t character_ = 0;
  OdString cellName_, prefix_, suffix_;
  OdGeVector3d scale_{1, 1, 1};
  double threshold_ = 0;
  bool textFlag_ = false;
};

// Holds one settings object and the code that leads to its class. To switch features, set the type
// first and then fetch the settings, because a new type replaces the object.
class OdDgTerrainGraphicsSettingsXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainGraphicsSettingsXAttribute, OdDgXAttribute, 0x58EC0136)
  enum SettingsType : uint32_t { kNone, kTriangles, kVertexFeature, kContour, kSourceFeature };
  uint32_t getSettingsType() const { return type_; }
  void setSettingsType(uint32_t type);  // another type brings new settings
  // Of the type's class, to be changed in place; null for none, or for a feature that is unknown.
  std::shared_ptr<OdDgTerrainGraphicsSettings> getSettings() const { return settings_; }
  void references(OdDgReferenceVisitor& v) override;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  void startFeature(uint16_t code);
  // Not stored itself, but derived from the feature code on reading. setSettingsType changes it
  // together with settings_, so that the object's class fits the type.
  uint32_t type_ = kNone;
  // Shared with callers of getSettings. One they still hold after a change of type no longer
  // belongs to this XAttribute, and changes to it aren't written.
  std::shared_ptr<OdDgTerrainGraphicsSettings> settings_;
  // Written back while there are no settings; a change of type clears it.
  std::vector<uint8_t> unknown_;  // all bytes of an unknown feature
};
