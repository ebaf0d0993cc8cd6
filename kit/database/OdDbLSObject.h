// Line styles of designs, kept whole in a drawing: line types only have room for plain dashes. A
// line type's definition is in its extension dictionary and leads to components, which are in the
// drawing's "ACAD_DGNLINESTYLECOMP" and may belong to many styles. Only DWG files hold them.
#pragma once

#include <array>

#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"

class OdDbDictionary;
class OdDbLinetypeTableRecord;

// A member with its getter and setter: name(), setName().
#define ODDB_LS_VALUE(Type, name, Name, initial)         \
 public:                                                 \
  Type name() const { return name##_; }                  \
  void set##Name(const Type& value) { name##_ = value; } \
                                                         \
 private:                                                \
  Type name##_ = initial;                                \
                                                         \
 public:

class OdDbLSObject : public OdDbObject {
  ODRX_DECLARE(OdDbLSObject, OdDbObject)
  using Guid = std::array<uint8_t, 16>;
  ODDB_LS_VALUE(OdString, description, Description, {})
  ODDB_LS_VALUE(Guid, guid, Guid, {})

  const OdRxClass* saveAs(const OdDbFields& f) const override;

  static OdString dgnLsDefinitionKey() { return "DGNLSDEF"; }
  // Null where there is none and none is to be made.
  static OdDbObjectId componentDictionaryId(OdDbDatabase* drawing, bool create);
  static OdDbDictionary* openComponentDictionary(OdDbDatabase* drawing, bool create);
  // One after the other, beginning with a new one.
  static Guid newGuid();
  static void incrementGuid(Guid& guid);

 protected:
  void identityFields(OdDbFields& f);
};

class OdDbLSDefinition : public OdDbLSObject {
  ODDB_DECLARE(OdDbLSDefinition, OdDbLSObject)
  ODDB_LS_VALUE(OdDbObjectId, componentId, ComponentId, {})
  ODDB_LS_VALUE(double, styleScale, StyleScale, 0)  // 0 means 1
  ODDB_LS_VALUE(double, unitScale, UnitScale, 1)
  ODDB_LS_VALUE(int, unitKind, UnitKind, 0)
  // What the design's record said besides.
  ODDB_LS_VALUE(bool, definitionFlag0, DefinitionFlag0, false)
  ODDB_LS_VALUE(bool, definitionFlag1, DefinitionFlag1, false)
  ODDB_LS_VALUE(bool, definitionFlag2, DefinitionFlag2, false)
  ODDB_LS_VALUE(bool, definitionFlag3, DefinitionFlag3, false)
  ODDB_LS_VALUE(bool, definitionFlag4, DefinitionFlag4, false)
  ODDB_LS_VALUE(int, definitionWord, DefinitionWord, 0)
  void fields(OdDbFields& f) override;
};

OdDbLSDefinition* findLineStyleDefinition(const OdDbLinetypeTableRecord& linetype);  // or null

// An index that isn't there raises eOutOfRange in all of them.
class OdDbLSComponent : public OdDbLSObject {
  ODRX_DECLARE(OdDbLSComponent, OdDbLSObject)
  enum Type { kSymbol = 1, kCompound, kStrokePattern, kPoint, kInternal = 6 };
  ODDB_LS_VALUE(int, componentType, ComponentType, 0)  // one of another type isn't drawn
  void fields(OdDbFields& f) override;

 protected:
  template <class List>
  static auto& at(List& list, size_t index) {
    if (index >= list.size()) throw OdError(eOutOfRange);
    return list[index];
  }
};

struct OdDbLSStroke {
  bool isDash = false, followsCurve = false, isStretchable = false;
  bool strokeFlag3 = false, strokeFlag4 = false;
  double length = 1, startWidth = 0, endWidth = 0;
  int widthMode = 0, capMode = 0;
};

class OdDbLSStrokePatternComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSStrokePatternComponent, OdDbLSComponent)
  enum Phase { kDistance, kFraction, kCentered };
  ODDB_LS_VALUE(bool, iterationLimit, IterationLimit, false)
  ODDB_LS_VALUE(bool, segmentMode, SegmentMode, false)  // the pattern begins anew at corners
  ODDB_LS_VALUE(int, phaseMode, PhaseMode, kDistance)
  ODDB_LS_VALUE(int, maxIterations, MaxIterations, 0)
  ODDB_LS_VALUE(double, phase, Phase, 0)
  ODDB_LS_VALUE(double, phaseFraction, PhaseFraction, 0)

  size_t strokeCount() const { return strokes_.size(); }
  const OdDbLSStroke& stroke(size_t index) const { return at(strokes_, index); }
  OdDbLSStroke& addStroke(double length, double startWidth = 0, double endWidth = 0,
                          int widthMode = 0, int capMode = 0);  // a gap
  OdDbLSStroke& addStroke(const OdDbLSStroke* stroke);          // eNullPtr
  void fields(OdDbFields& f) override;

 private:
  std::vector<OdDbLSStroke> strokes_;
};

// One of the patterns that every design has.
class OdDbLSInternalComponent : public OdDbLSStrokePatternComponent {
  ODDB_DECLARE(OdDbLSInternalComponent, OdDbLSStrokePatternComponent)
  ODDB_LS_VALUE(int, lineCodeNumber, LineCodeNumber, 0)
  ODDB_LS_VALUE(bool, lineCodeFlag, LineCodeFlag, false)
  ODDB_LS_VALUE(int, effectiveLineCode, EffectiveLineCode, 0)  // 0 is continuous
  void fields(OdDbFields& f) override;
};

struct OdDbLSPointSymbolInfo {
  bool placementFlag0 = true, isClipped = false, isStretched = false, placementFlag3 = false;
  bool hasOwnColor = false, hasOwnWeight = false;
  int strokeMode = 0;  // 1 at the start of the stroke, 2 at its end, 3 in the middle
  enum PlacementKind { kAlongLine, kNotTurned, kUpright };
  int placementKind = kAlongLine;
  enum Vertex { kOrigin = 4, kEnd = 8, kVertices = 16 };
  int vertexMask = 0;  // 0: on a stroke
  double offsetX = 0, offsetY = 0, angle = 0;
  int strokeIndex = -1;
  OdDbObjectId symbolComponentId;
};

// Symbols on a pattern that isn't drawn itself.
class OdDbLSPointComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSPointComponent, OdDbLSComponent)
  ODDB_LS_VALUE(OdDbObjectId, strokeComponentId, StrokeComponentId, {})

  size_t symbolCount() const { return symbols_.size(); }
  const OdDbLSPointSymbolInfo& symbol(size_t index) const { return at(symbols_, index); }
  OdDbLSPointSymbolInfo* findSymbolForStroke(int stroke);  // null for a place without one
  OdDbLSPointSymbolInfo* findSymbolAtVertex(int mask);
  // Each place has one symbol: a new one takes it over, with the flags of the old.
  OdDbLSPointSymbolInfo& setSymbolForStroke(OdDbObjectId symbol, int stroke);
  OdDbLSPointSymbolInfo& setSymbolAtVertex(OdDbObjectId symbol, int mask);
  void fields(OdDbFields& f) override;

 private:
  OdDbLSPointSymbolInfo& place(OdDbLSPointSymbolInfo* former, OdDbObjectId symbol, int stroke,
                               int mask);
  std::vector<OdDbLSPointSymbolInfo> symbols_;
};

class OdDbLSSymbolComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSSymbolComponent, OdDbLSComponent)
  ODDB_LS_VALUE(OdDbObjectId, blockId, BlockId, {})
  ODDB_LS_VALUE(bool, symbolFlag0, SymbolFlag0, false)
  ODDB_LS_VALUE(bool, symbolFlag1, SymbolFlag1, false)
  ODDB_LS_VALUE(double, symbolParameter, SymbolParameter, 1000)
  ODDB_LS_VALUE(double, symbolScale, SymbolScale, 1000)
  OdResult getGeomExtents(OdGeExtents3d& extents) const;  // of the block; eNullObjectId without one
  void fields(OdDbFields& f) override;
};

// Components side by side.
class OdDbLSCompoundComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSCompoundComponent, OdDbLSComponent)
  size_t componentCount() const { return components_.size(); }
  OdDbObjectId componentIdAt(size_t index) const { return at(components_, index).componentId; }
  double offsetAt(size_t index) const { return at(components_, index).offset; }
  void addComponent(OdDbObjectId id, double offset) { components_.push_back({offset, id}); }
  void fields(OdDbFields& f) override;

 private:
  struct Part {
    double offset = 0;
    OdDbObjectId componentId;
  };
  std::vector<Part> components_;
};
