// What a terrain keeps beside the arrays of its surface and the settings of its features.
#pragma once

#include <array>

#include "dgn/source/xattributes/OdDgXAttribute.h"

// The extended element types of a terrain, and of the element that holds its surface.
constexpr uint32_t kDgTerrainType = 0x58EC000B, kDgTerrainControlType = 0x58EC0015;

// The head of the triangulated surface.
class OdDgTerrainInfoXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainInfoXAttribute, OdDgXAttribute, 0x58EC012C)
  // The words are numbered 1 to 26; these have a known meaning. Chunks are XAttributes.
  enum Word {
    kVertexCount = 1,
    kEdgeCount = 2,
    kFeatureCount = 4,
    kHalfEdgeCount = 5,
    kFeatureTopologyCount = 6,
    kFeatureDescriptionChunks = 7,
    kVertexTopologyChunks = 8,
    kVertexCoordinatesChunks = 9,
    kEdgeChunks = 10,
    kFeatureTopologyChunks = 11,
    kBoundaryStart = 13,
    kVertexCapacity = 25,
    kVertexIncrement = 26
  };
  // eInvalidIndex for another number.
  uint32_t getInfoWord(int number) const { return words_[placeOf(number)]; }
  void setInfoWord(int number, uint32_t value) { words_[placeOf(number)] = value; }
  ODDG_PLAIN(double, InfoValue, value_)
  ODDG_PLAIN(OdGeExtents3d, Extents, extents_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static size_t placeOf(int number);
  std::array<uint32_t, 26> words_{0, 0, 0,          0, 0,          0,          0,    0,  0,
                                  0, 0, 0,          0, 2,          0,          0,    0,  0,
                                  0, 1, 0x3EFADB00, 1, 0x3EFADB00, 0x3DF00000, 1000, 100};
  std::array<uint32_t, 2> state_{3, 65536};  // carried
  double value_ = 1000;
  OdGeExtents3d extents_;
  std::vector<uint8_t> tail_;  // carried
};

class OdDgTerrainStringXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainStringXAttribute, OdDgXAttribute, 0x587A0000)
  ODDG_PLAIN(OdString, String, string_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdString string_;
};

class OdDgTerrainTransformationXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainTransformationXAttribute, OdDgXAttribute, 0x58EC014E)
  ODDG_PLAIN(OdGeMatrix3d, Transformation, transformation_)  // its last row isn't stored

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdGeMatrix3d transformation_;
};

class OdDgTerrainDisplayStyleXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainDisplayStyleXAttribute, OdDgXAttribute, 0x58EC0001)
  ODDG_PLAIN(uint32_t, DisplayStyle, displayStyle_)

 protected:
  void fields(OdDgFiler& f) override { f.u32(displayStyle_); }

 private:
  uint32_t displayStyle_ = 0;
};

// Names the element that holds a terrain's surface.
class OdDgTerrainControlReferenceXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTerrainControlReferenceXAttribute, OdDgXAttribute, 0x58EC0064)
  uint64_t getControlElementId() const { return control_; }
  void setControlElementId(uint64_t handle) { control_ = shortHandle(handle); }
  void references(OdDgReferenceVisitor& v) override { referTo(v, control_); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t control_ = 0;
};
