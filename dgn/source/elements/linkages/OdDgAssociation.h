// Points that follow the geometry of other elements. They hold no coordinates, only where on an
// element they lie:
//
//   if (const auto arc = OdDgArcAssociation::cast(point)) useAngle(arc->arcValue);
#pragma once

#include <functional>

#include "dgn/source/io/OdDgFiler.h"
#include "kit/runtime/OdRxObject.h"

class OdDgAssocPointRoot : public OdRxObject {
  ODRX_DECLARE(OdDgAssocPointRoot, OdRxObject)
  virtual int getType() const = 0;
  uint64_t getElementId() const { return elementId_; }
  void setElementId(uint64_t id) { elementId_ = id; }
  // The attachment that leads to the element, or 0.
  uint64_t getRefAttachmentId() const { return refAttachmentId_; }
  void setRefAttachmentId(uint64_t id) { refAttachmentId_ = id; }

  virtual void fields(OdDgFiler& f) = 0;  // what follows the type
  // Each element together with its attachment.
  using Visit = std::function<void(uint64_t& elementId, uint64_t& refAttachmentId)>;
  virtual void forEachElement(const Visit& visit) { visit(elementId_, refAttachmentId_); }

 protected:
  void element(OdDgFiler& f) {
    f.u64(elementId_);
    f.u64(refAttachmentId_);
  }
  uint64_t elementId_ = 0, refAttachmentId_ = 0;
};
using OdDgAssocPointRootPtr = OdSmartPtr<OdDgAssocPointRoot>;

// A whole record with its type.
OdDgAssocPointRootPtr readAssociation(OdDgFiler& f);
void writeAssociation(OdDgFiler& f, OdDgAssocPointRoot& association);

#define ODDG_ASSOCIATION(Class, Type)            \
  ODRX_DECLARE(Class, OdDgAssocPointRoot)        \
  static constexpr int kType = Type;             \
  int getType() const override { return kType; } \
  void fields(OdDgFiler& f) override;

// Of a type without a class.
class OdDgUnknownAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgUnknownAssociation, 0)
  uint8_t storedType = 0;

 private:
  uint8_t before_[7] = {}, after_[16] = {};
};

// Behind a vertex, by numerator / divisor of the segment.
class OdDgLinearAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgLinearAssociation, 1)
  uint16_t vertex = 0, numerator = 0, divisor = 1, auxCount = 0;
};

// Where two elements meet.
class OdDgCrossing : public OdDgAssocPointRoot {
 public:
  uint64_t secondElementId = 0, secondRefAttachmentId = 0;
  void forEachElement(const Visit& visit) override {
    visit(elementId_, refAttachmentId_);
    visit(secondElementId, secondRefAttachmentId);
  }

 protected:
  void elements(OdDgFiler& f) {  // both elements stand before their attachments
    for (uint64_t* id : {&elementId_, &secondElementId, &refAttachmentId_, &secondRefAttachmentId})
      f.u64(*id);
  }
};
class OdDgIntersectAssociation : public OdDgCrossing {
  ODDG_ASSOCIATION(OdDgIntersectAssociation, 2)
  uint8_t index = 0;
};
class OdDgIntersect2Association : public OdDgCrossing {
  ODDG_ASSOCIATION(OdDgIntersect2Association, 8)
  uint8_t index0 = 0, index1 = 0, index2 = 0;
  uint8_t value1 = 0, value2 = 0;  // the segment of each element
};

class OdDgArcAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgArcAssociation, 3)
  enum ArcMode { kCenter = 1, kStart = 2, kEnd = 3 };  // others: by the angle
  int arcMode = kCenter;
  double arcValue = 0;
};

class OdDgMultilineAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgMultilineAssociation, 4)
  uint16_t vertex = 0, auxCount = 0;
  uint8_t indexByte = 0;  // a line of the multiline's style
  bool flag1 = false, flag2 = false;
  double offset = 0;
};

class OdDgBSplineCurveAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgBSplineCurveAssociation, 5)
  double parameter = 0;
};

class OdDgProjectionAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgProjectionAssociation, 6)
  uint16_t vertex = 0, auxValue = 0;
  double parameter = 0;
};

class OdDgOriginAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgOriginAssociation, 7)
  int option = 0;
};

class OdDgMeshVertexAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgMeshVertexAssociation, 10)
  uint32_t vertexIndex = 0, auxIndex = 0;
};

class OdDgMeshEdgeAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgMeshEdgeAssociation, 11)
  uint32_t edgeIndex = 0, auxIndex = 0;
  double parameter = 0;
};

class OdDgBSplineSurfaceAssociation : public OdDgAssocPointRoot {
  ODDG_ASSOCIATION(OdDgBSplineSurfaceAssociation, 13)
  double uParameter = 0, vParameter = 0;
};

void registerDgAssociations();
