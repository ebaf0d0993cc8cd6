// How an element depends on others: on whole elements, or on points of them.
#pragma once

#include "dgn/source/elements/OdDgAttributeLinkage.h"

// A point that follows the geometry of an element. It holds no coordinates.
struct OdDgAssocPointRoot {
  enum Type : uint8_t {
    kUnknown = 0,
    kLinear = 1,          // vertex, numerator / divisor of the segment behind it, auxCount
    kIntersect = 2,       // index, both elements
    kArc = 3,             // option: which point of the arc; parameter
    kMultiline = 4,       // vertex, index: the line of the style; flag1, flag2, parameter, auxCount
    kBSplineCurve = 5,    // parameter
    kProjection = 6,      // vertex, numerator, parameter
    kOrigin = 7,          // option
    kIntersect2 = 8,      // index, index1, index2, value1, value2, both elements
    kMeshVertex = 10,     // meshIndex, auxIndex
    kMeshEdge = 11,       // meshIndex, parameter, auxIndex
    kBSplineSurface = 13  // parameter, parameter2
  };

  uint8_t type = kUnknown;
  uint64_t elementId = 0, refAttachmentId = 0;  // the attachment that leads to the element, or 0
  uint64_t secondElementId = 0, secondRefAttachmentId = 0;
  uint16_t vertex = 0, numerator = 0, divisor = 1, auxCount = 0;
  uint8_t index = 0, index1 = 0, index2 = 0, value1 = 0, value2 = 0;
  bool flag1 = false, flag2 = false;
  int option = 0;
  uint32_t meshIndex = 0, auxIndex = 0;
  double parameter = 0, parameter2 = 0;

  void fields(OdDgFiler& f);

 private:
  uint8_t unknown_[39] = {};  // of other types
};

class OdDgDependencyLinkage : public OdDgAttributeLinkage {
  ODDG_LINKAGE(OdDgDependencyLinkage, OdDgAttributeLinkage, 0x56D0)
  enum RootKind : uint8_t {
    kElementId = 0,
    kElementIdV = 1,  // with a value
    kAssocPoint = 2,
    kAssocPointI = 3,   // with two integers
    kFarElementId = 4,  // reached through an attachment
    kFarElementIdV = 5,
    kPath = 6
  };
  struct Root {
    uint64_t elementId = 0, refAttachmentId = 0;
    double value = 0;
    int32_t integer1 = 0, integer2 = 0;
    OdDgAssocPointRoot point;
    std::vector<uint64_t> path;
  };

  explicit OdDgDependencyLinkage(RootKind kind = kElementId) : rootKind(kind) {}
  uint16_t applicationKey = 0, applicationValue = 0;  // who made it, and for what
  RootKind rootKind;
  uint16_t copyOption = 1;  // 0 to 3; 0: not copied with the element
  uint16_t otherFlags = 0;  // carried
  std::vector<Root> roots;

  void fields(OdDgFiler& f) override;
  void references(OdDgReferenceVisitor& v) override;
};

class OdDgElement;
// The first one of an application; null when there is none.
OdSmartPtr<OdDgDependencyLinkage> findDependencyLinkage(const OdDgElement& element,
                                                        uint16_t applicationKey,
                                                        int applicationValue = -1);
