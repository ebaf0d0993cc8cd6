// What line styles are made of: strokes, symbols on strokes, and several of these side by side.
// Design files and resource files hold the same records. Lengths are those of the file.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElementId.h"
#include "dgn/source/elements/OdDgPlainAccessors.h"
#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

// Another resource, as a record names it.
struct OdDgResourceLink {
  enum Kind { kInternal = 0, kPointSymbol, kPointSymbolV7, kCompound, kLinePoint, kLineCode };
  uint32_t tag = 0;     // four letters that tell the kind
  uint32_t id = 0;      // the number among the resources of its type, or in its file
  uint64_t handle = 0;  // of its definition in the design; 0 while it isn't known

  int kind() const { return lineStyleResourceKindFromTag(tag); }
  void setTypeTagFromKind(int kind);
  static int lineStyleResourceKindFromTag(uint32_t tag);  // -1 for one that isn't known
  // Which of the styles that every design has an internal one is; 0, the solid one, for any other.
  uint32_t internalStyle() const { return id - 0x80000000 < 8 ? id - 0x80000000 : 0; }
};

class OdDgLineStyleResource : public OdRxObject {
  ODRX_DECLARE(OdDgLineStyleResource, OdRxObject)
  enum ResourceType : uint16_t { kPointSymbol = 1, kCompound = 2, kLineCode = 3, kLinePoint = 4 };
  static uint16_t resourceTypeOfKind(int kind);  // 0 for a kind that is no resource
  // Null for a type that isn't known.
  static OdSmartPtr<OdDgLineStyleResource> createLineStyleResource(uint16_t resourceType);
  static OdSmartPtr<OdDgLineStyleResource> createUnknownLineStyleResource(uint16_t resourceType);

  virtual uint16_t getResourceType() const = 0;
  const OdString& getDescription() const { return description_; }
  virtual void fields(OdDgFiler& f) = 0;
  size_t getDataSize();  // as it is written
  // The resources that it names, in the order in which design files store their handles.
  virtual std::vector<OdDgResourceLink*> links() { return {}; }

 protected:
  void descriptionField(OdDgFiler& f);
  // False, and nothing changed, beyond the end.
  template <class T>
  static bool getAt(const std::vector<T>& all, size_t index, T& value) {
    if (index < all.size()) value = all[index];
    return index < all.size();
  }
  template <class T>
  static bool setAt(std::vector<T>& all, size_t index, const T& value) {
    if (index < all.size()) all[index] = value;
    return index < all.size();
  }

 private:
  OdString description_;
};
using OdDgLineStyleResourcePtr = OdSmartPtr<OdDgLineStyleResource>;

// A dash or a gap.
struct OdDgLineCodeStroke {
  enum Mode : uint8_t {
    kDash = 0x1,
    kChord = 0x2,  // as long as the straight line between its ends
    kStretchable = 0x4,
    kModeBit3 = 0x8,
    kModeBit4 = 0x10
  };
  enum WidthMode : uint8_t { kOnLeft = 0x1, kOnRight = 0x2, kMayGrow = 0x4, kMayShrink = 0x8 };
  double length = 0, startWidth = 0, endWidth = 0;
  uint8_t mode = 0, widthMode = 0, capMode = 0;

  bool has(Mode bit) const { return mode & bit; }
  bool has(WidthMode bit) const { return widthMode & bit; }
  int getWidthMode() const { return widthMode & (kOnLeft | kOnRight); }
  int getCapMode() const { return capMode; }
  void fields(OdDgFiler& f);

 private:
  uint8_t kept1_[20] = {}, kept2_ = 0;
};

class OdDgLineCodeResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgLineCodeResource, OdDgLineStyleResource)
  enum Option : uint32_t {
    kPhaseIsFraction = 0x1,
    kLimitIterations = 0x8,
    kRestartAtVertices = 0x10,
    kCentered = 0x20
  };
  bool has(Option option) const { return options_ & option; }
  double getPhase() const { return phase_; }
  int32_t getMaxIterations() const { return maxIterations_; }

  std::vector<OdDgLineCodeStroke> strokes;
  size_t getStrokeCount() const { return strokes.size(); }
  bool getStroke(size_t i, OdDgLineCodeStroke& stroke) const { return getAt(strokes, i, stroke); }

  uint16_t getResourceType() const override { return kLineCode; }
  void fields(OdDgFiler& f) override;

 private:
  uint32_t options_ = 0;
  double phase_ = 0;
  int32_t maxIterations_ = 0;
  uint8_t kept1_[16] = {}, kept2_[40] = {}, kept3_[4] = {};
};

// A symbol on one of the strokes of a line code, or at the ends or corners of a line.
struct OdDgLinePointSymbolInfo {
  enum Placement : uint16_t {
    kAtOrigin = 0x4,
    kAtEnd = 0x8,
    kAtVertices = 0x10,
    kUpright = 0x20,
    kNotTurned = 0x40,
    kNotStretched = 0x100,
    kNotClipped = 0x200,
    kPlacementBit10 = 0x400,
    kPlacementBit11 = 0x800,
    kOwnColor = 0x4000,
    kOwnWeight = 0x8000
  };
  enum StrokeMode { kOnNoStroke, kAtStrokeStart, kAtStrokeEnd, kAtStrokeMiddle };
  OdDgResourceLink symbol;
  uint16_t strokeNumber = 0;
  uint16_t placement = 0;  // the stroke mode, and those bits
  OdGePoint2d offset;
  double angle = 0;  // degrees

  int getSymbolKind() const { return symbol.kind(); }
  ODDG_PLAIN(uint32_t, ResourceId, symbol.id)
  ODDG_PLAIN(uint64_t, SymbolHandle, symbol.handle)
  OdGePoint2d getOffset() const { return offset; }
  int getStrokeMode() const { return placement & 3; }
  bool has(Placement bit) const { return placement & bit; }
  double getAngleRadians() const { return angle * kPi / 180; }
  void clear() { *this = {}; }
  void fields(OdDgFiler& f);

 private:
  uint8_t kept1_[4] = {}, kept2_[24] = {}, kept3_[24] = {};
};

class OdDgLinePointResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgLinePointResource, OdDgLineStyleResource)
  using Symbol = OdDgLinePointSymbolInfo;
  OdDgResourceLink base;  // the line code that carries the symbols
  int getBaseStrokeKind() const { return base.kind(); }
  void setBaseStrokeTypeTagFromKind(int kind) { base.setTypeTagFromKind(kind); }
  ODDG_PLAIN(uint32_t, BaseStrokeId, base.id)
  ODDG_PLAIN(uint64_t, BaseStrokeHandle, base.handle)

  std::vector<Symbol> symbols;
  size_t getSymbolCount() const { return symbols.size(); }
  bool getSymbol(size_t i, Symbol& symbol) const { return getAt(symbols, i, symbol); }
  bool setSymbol(size_t i, const Symbol& symbol) { return setAt(symbols, i, symbol); }

  uint16_t getResourceType() const override { return kLinePoint; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override;

 private:
  uint8_t kept1_[24] = {}, kept2_[4] = {};
};

struct OdDgCompoundComponentInfo {
  OdDgResourceLink component;
  double offset = 0;  // across the line

  int getSymbolKind() const { return component.kind(); }
  void setTypeTagFromKind(int kind) { component.setTypeTagFromKind(kind); }
  ODDG_PLAIN(uint32_t, ResourceId, component.id)
  ODDG_PLAIN(uint64_t, ComponentHandle, component.handle)
  void clear() { *this = {}; }
  void fields(OdDgFiler& f);

 private:
  uint8_t kept1_[16] = {}, kept2_[24] = {};
};

class OdDgCompoundLineStyleResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgCompoundLineStyleResource, OdDgLineStyleResource)
  using Component = OdDgCompoundComponentInfo;
  std::vector<Component> components;
  size_t getComponentCount() const { return components.size(); }
  bool getComponent(size_t i, Component& part) const { return getAt(components, i, part); }
  bool setComponent(size_t i, const Component& part) { return setAt(components, i, part); }

  uint16_t getResourceType() const override { return kCompound; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override;

 private:
  uint8_t kept_[44] = {};
};

// Its elements are in a cell of their own in a design file; a resource file has them as records of
// a V8 or V7 design.
class OdDgPointSymbolResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgPointSymbolResource, OdDgLineStyleResource)
  const OdGeExtents3d& getRange() const { return range_; }
  double getScale() const { return scale_; }  // by which the elements are too large
  void setScale(double scale) { scale_ = scale; }
  bool getFlagsBit0() const { return flags_ & 1; }
  uint64_t getSymbolHandle() const { return cell_.handle; }
  void setSymbolHandle(uint64_t handle) { cell_.handle = handle; }
  const std::vector<uint8_t>& getSymbolData() const { return symbolData_; }  // never written
  // The cell. That of a resource file is made once for a design, and known there by the resource's
  // number. Null when there are no elements.
  OdDgElementId getSymbolElementId(OdDgDatabase& database, uint32_t resourceId, bool isV7) const;

  // What it is in an ordinary line type: a text, or a shape of a font. Told by whoever makes that.
  struct ShapeRecord {
    double scale = 0;
    OdGeVector2d offset;
    uint16_t shapeNumber = 0;  // 0 for a text
    OdString text;
  };
  std::optional<ShapeRecord> shape;

  uint16_t getResourceType() const override { return kPointSymbol; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override { return {&cell_}; }

 private:
  OdGeExtents3d range_{{}, {}};
  double scale_ = 1;
  uint32_t flags_ = 0;
  OdDgResourceLink cell_;
  std::vector<uint8_t> symbolData_;
  uint8_t kept1_[16] = {}, kept2_[24] = {}, kept3_[96] = {};
};

// Of a type that we don't know; kept as it is.
class OdDgLineStyleUnknownResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgLineStyleUnknownResource, OdDgLineStyleResource)
  explicit OdDgLineStyleUnknownResource(uint16_t type = 0) : type_(type) {}
  uint16_t getResourceType() const override { return type_; }
  void fields(OdDgFiler& f) override { f.rest(bytes_); }

 private:
  const uint16_t type_;
  std::vector<uint8_t> bytes_;
};
