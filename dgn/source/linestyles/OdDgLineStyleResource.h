// What line styles are made of: strokes, symbols on strokes, and several of these side by side.
// Design files and resource files hold the same records.
#pragma once

#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

// Another resource, as a record names it.
struct OdDgResourceLink {
  enum Kind { kInternal = 0, kPointSymbol, kPointSymbolV7, kCompound, kLinePoint, kLineCode };
  uint32_t tag = 0;     // four letters that tell the kind
  uint32_t id = 0;      // the number among the resources of its type, or in its file
  uint64_t handle = 0;  // of its definition in the design; 0 while it isn't known

  int kind() const { return lineStyleResourceKindFromTag(tag); }
  void setKind(Kind kind);
  static int lineStyleResourceKindFromTag(uint32_t tag);  // -1 for one that isn't known
};

class OdDgLineStyleResource : public OdRxObject {
  ODRX_DECLARE(OdDgLineStyleResource, OdRxObject)
  enum ResourceType : uint16_t { kPointSymbol = 1, kCompound = 2, kLineCode = 3, kLinePoint = 4 };
  virtual uint16_t getResourceType() const = 0;
  virtual void fields(OdDgFiler& f) = 0;
  // Those that it names, in the order in which design files store their handles.
  virtual std::vector<OdDgResourceLink*> links() { return {}; }
  OdString description;

  static OdSmartPtr<OdDgLineStyleResource> createLineStyleResource(uint16_t resourceType);

 protected:
  void descriptionField(OdDgFiler& f);
};
using OdDgLineStyleResourcePtr = OdSmartPtr<OdDgLineStyleResource>;

// Dashes and gaps. Lengths are those of the file that it comes from.
struct OdDgLineCodeStroke {
  double length = 0, startWidth = 0, endWidth = 0;
  uint8_t mode = 0;       // 1 a dash, 2 as long as its chord, 4 may be stretched, …
  uint8_t widthMode = 0;  // 1 left, 2 right, 3 both sides; 4 may grow, 8 may shrink
  uint8_t capMode = 0;
  bool isDash() const { return mode & 1; }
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
  uint32_t options = 0;
  double phase = 0;
  int32_t maxIterations = 0;
  std::vector<OdDgLineCodeStroke> strokes;
  uint16_t getResourceType() const override { return kLineCode; }
  void fields(OdDgFiler& f) override;

 private:
  uint8_t kept1_[16] = {}, kept2_[40] = {}, kept3_[4] = {};
};

// A symbol on one of the strokes of a line code, or at the ends or corners of a line.
struct OdDgLinePointSymbolInfo {
  OdDgResourceLink symbol;
  uint16_t strokeNumber = 0;
  uint16_t placement = 0;  // bits 0 and 1: where on the stroke; 2 to 4: origin, corners, end; …
  OdGePoint2d offset;
  double angle = 0;  // degrees
  int strokeMode() const { return placement & 3; }
  bool has(int bit) const { return placement >> bit & 1; }
  void fields(OdDgFiler& f);

 private:
  uint8_t kept1_[4] = {}, kept2_[24] = {}, kept3_[24] = {};
};

class OdDgLinePointResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgLinePointResource, OdDgLineStyleResource)
  OdDgResourceLink base;  // the line code that carries the symbols
  std::vector<OdDgLinePointSymbolInfo> symbols;
  uint16_t getResourceType() const override { return kLinePoint; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override;

 private:
  uint8_t kept1_[24] = {}, kept2_[4] = {};
};

struct OdDgCompoundComponentInfo {
  OdDgResourceLink component;
  double offset = 0;  // across the line
  void fields(OdDgFiler& f);

 private:
  uint8_t kept1_[16] = {}, kept2_[24] = {};
};

class OdDgCompoundLineStyleResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgCompoundLineStyleResource, OdDgLineStyleResource)
  std::vector<OdDgCompoundComponentInfo> components;
  uint16_t getResourceType() const override { return kCompound; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override;

 private:
  uint8_t kept_[44] = {};
};

class OdDgPointSymbolResource : public OdDgLineStyleResource {
  ODRX_DECLARE(OdDgPointSymbolResource, OdDgLineStyleResource)
  OdGeExtents3d range{{}, {}};
  double scale = 1;
  uint32_t flags = 0;
  // The symbol's elements: in a design file in a cell of their own, in a resource file as records
  // of a V8 or V7 design.
  OdDgResourceLink cell;
  std::vector<uint8_t> symbolData;  // never written
  uint16_t getResourceType() const override { return kPointSymbol; }
  void fields(OdDgFiler& f) override;
  std::vector<OdDgResourceLink*> links() override { return {&cell}; }

 private:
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
