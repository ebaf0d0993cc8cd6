// Line styles of designs, kept whole in a drawing: line types only have room for plain dashes. A
// line type's definition is in its extension dictionary and leads to components, which are in the
// drawing's "ACAD_DGNLINESTYLECOMP" and may belong to many styles. Only DWG files hold them.
#pragma once

#include <array>

#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"

class OdDbDictionary;
class OdDbLinetypeTableRecord;

class OdDbLSObject : public OdDbObject {
  ODRX_DECLARE(OdDbLSObject, OdDbObject)
  OdString description;
  std::array<uint8_t, 16> guid{};

  const OdRxClass* saveAs(const OdDbFields& f) const override;

  static constexpr char kDefinitionKey[] = "DGNLSDEF";
  static OdDbDictionary* componentDictionary(OdDbDatabase& drawing);
  // One after the other, beginning with a new one.
  static std::array<uint8_t, 16> newGuid();
  static void incrementGuid(std::array<uint8_t, 16>& guid);

 protected:
  void identityFields(OdDbFields& f);
};

class OdDbLSDefinition : public OdDbLSObject {
  ODDB_DECLARE(OdDbLSDefinition, OdDbLSObject)
  OdDbObjectId component;
  std::array<bool, 5> flags{};  // what the design's record said besides
  int word = 0;
  double styleScale = 0;  // 0 means 1
  double unitScale = 1;
  int unitKind = 0;

  static OdDbLSDefinition* of(const OdDbLinetypeTableRecord& linetype);  // null for others
  void fields(OdDbFields& f) override;
};

class OdDbLSComponent : public OdDbLSObject {
  ODRX_DECLARE(OdDbLSComponent, OdDbLSObject)
  enum Type { kSymbol = 1, kCompound, kStrokePattern, kPoint, kInternal = 6 };
  int componentType = 0;
  void fields(OdDbFields& f) override;
};

struct OdDbLSStroke {
  bool isDash = false, followsCurve = false, isStretchable = false;
  bool strokeFlag3 = false, strokeFlag4 = false;
  double length = 1, startWidth = 0, endWidth = 0;
  int widthMode = 0, capMode = 0;
};

class OdDbLSStrokePatternComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSStrokePatternComponent, OdDbLSComponent)
  bool iterationLimit = false;
  bool segmentMode = false;  // the pattern begins anew at corners
  enum Phase { kDistance, kFraction, kCentered };
  int phaseMode = kDistance;
  int maxIterations = 0;
  double phase = 0, phaseFraction = 0;
  std::vector<OdDbLSStroke> strokes;
  void fields(OdDbFields& f) override;
};

// One of the patterns that every design has.
class OdDbLSInternalComponent : public OdDbLSStrokePatternComponent {
  ODDB_DECLARE(OdDbLSInternalComponent, OdDbLSStrokePatternComponent)
  int lineCodeNumber = 0;
  bool lineCodeFlag = false;
  int effectiveLineCode = 0;  // 0 is continuous
  void fields(OdDbFields& f) override;
};

struct OdDbLSPointSymbolInfo {
  std::array<bool, 6> placementFlags{true};
  int strokeMode = 0;     // 1 at the start of the stroke, 2 at its end, 3 in the middle
  int placementKind = 0;  // 1 not turned, 2 upright
  enum Vertex { kOrigin = 4, kEnd = 8, kVertices = 16 };
  int vertexMask = 0;  // 0: on a stroke
  double offsetX = 0, offsetY = 0, angle = 0;
  int strokeIndex = -1;
  OdDbObjectId symbol;
};

// Symbols on a pattern that isn't drawn itself.
class OdDbLSPointComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSPointComponent, OdDbLSComponent)
  OdDbObjectId strokePattern;
  std::vector<OdDbLSPointSymbolInfo> symbols;
  // Each place has one symbol: a new one takes it over, with the flags of the old.
  OdDbLSPointSymbolInfo& setSymbolForStroke(OdDbObjectId symbol, int stroke);
  OdDbLSPointSymbolInfo& setSymbolAtVertex(OdDbObjectId symbol, int mask);
  void fields(OdDbFields& f) override;
};

class OdDbLSSymbolComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSSymbolComponent, OdDbLSComponent)
  OdDbObjectId block;
  bool symbolFlag0 = false, symbolFlag1 = false;
  double symbolParameter = 1000, symbolScale = 1000;
  void fields(OdDbFields& f) override;
};

// Components side by side.
class OdDbLSCompoundComponent : public OdDbLSComponent {
  ODDB_DECLARE(OdDbLSCompoundComponent, OdDbLSComponent)
  struct Part {
    double offset = 0;
    OdDbObjectId component;
  };
  std::vector<Part> parts;
  void fields(OdDbFields& f) override;
};
