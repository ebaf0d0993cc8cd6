// The surface of a terrain: vertices, triangles and the features that it was built from. An
// OdDgTerrain places it in a model and draws it.
//
// What follows from the surface is found when it is asked for, and kept until the surface changes.
// A file gets new vertices without those that nothing uses, and sorted; the element keeps its own.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/terrain/OdDgTerrainContours.h"
#include "dgn/source/terrain/OdDgTerrainStorage.h"

class OdDgTerrainControlElement : public OdDgElement {
  ODDG_ELEMENT(OdDgTerrainControlElement, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kTerrainControl)
  OdDgTerrainControlElement() { header_.set(CDGDispHeader::kControl, true); }

  OdString getName() const { return name_; }
  void setName(const OdString& name);
  OdGeMatrix3d getTransformation() const { return transformation_; }  // into the UORs of the model
  void setTransformation(const OdGeMatrix3d& m);                      // its terrain's as well
  OdDgElementId getTerrainId() const;                                 // null when none shows it
  // These mean nothing to us.
  int32_t getIntegerSetting() const { return settings_.integer; }
  void setIntegerSetting(int32_t value);
  double getRealSetting() const { return settings_.real; }
  void setRealSetting(double value);

  // --- the surface
  const OdGePoint3dArray& getVertexArray() const { return surface_.vertices; }
  OdGePoint3dArray getVertices() const { return surface_.vertices; }
  void setVertices(const OdGePoint3dArray& vertices);  // removes all triangles

  // eInvalidIndex for a triangle, eInvalidInput for a vertex that isn't there.
  uint32_t getTriangleCount() const { return uint32_t(surface_.triangles.size()); }
  OdDgTerrainTriangle getTriangle(uint32_t index) const;
  void setTriangle(uint32_t index, const OdDgTerrainTriangle& triangle);
  void addTriangle(const OdDgTerrainTriangle& triangle);
  void removeTriangle(uint32_t index);  // if it is there

  // A feature that isn't there is empty, and can't be changed.
  uint32_t getFeatureCount() const { return uint32_t(surface_.features.size()); }
  OdDgTerrainFeature getFeature(uint32_t index) const;
  void setFeature(uint32_t index, const OdDgTerrainFeature& feature);
  void addFeature(const OdDgTerrainFeature& feature);
  void removeFeature(uint32_t index);

  // --- what follows from it; see OdDgTerrainSurface
  OdDgVertexIndices getBoundary() const;
  OdGeVector3dArray getVertexNormals() const;
  OdGePoint3dArray getHighPoints() const;
  OdGePoint3dArray getLowPoints(double depth) const;
  OdGePoint3dArray getSourceVertexPoints() const;
  // See odDgTerrainContours. An interval of 0 gives those of the last call again; one that is far
  // too small gives none, and the user is told.
  OdArray<OdGePoint3dArray> getMajorContours(const OdGePoint3dArray& points,
                                             OdArray<uint8_t>& depressions, double interval) const;
  OdArray<OdGePoint3dArray> getMinorContours(const OdGePoint3dArray& points,
                                             OdArray<uint8_t>& depressions, double interval,
                                             double majorInterval) const;

  void warn(const char* what) const;  // the user, in a sentence that begins with the terrain
  void copyFrom(const OdRxObject* source) override;

 protected:
  void fields(OdDgFiler& f) override;
  void attachedDataLoaded() override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;

 private:
  friend class OdDgTerrain;
  void storeTransformation(const OdGeMatrix3d& m);
  void check(const OdDgTerrainTriangle& triangle) const;
  void onTrianglesChanged();
  void onFeaturesChanged();

  std::vector<uint8_t> record_ = std::vector<uint8_t>(8);  // means nothing to us
  OdDgTerrainSurface surface_;
  OdString name_;
  OdGeMatrix3d transformation_;
  OdDgTerrainStorage::Settings settings_;
  enum Part : uint32_t {
    kName = 1,
    kTransformation = 2,
    kVertices = 4,
    kTriangles = 8,
    kFeatures = 16,
    kSummary = 32,
    kSurface = kVertices | kTriangles | kFeatures
  };
  // The parts that the XAttributes don't hold yet. Those of the surface stay: what goes into a file
  // isn't what goes into a copy.
  uint32_t changed_ = UINT32_MAX;

  mutable OdDgElementId terrain_;
  mutable struct Derived {
    std::optional<OdDgVertexIndices> boundary;
    std::optional<OdGeVector3dArray> normals;
    std::optional<OdGePoint3dArray> highPoints, lowPoints, sourcePoints;
  } derived_;
  mutable double lowPointDepth_ = 0;
  mutable OdDgTerrainContours majorContours_, minorContours_;
};
using OdDgTerrainControlElementPtr = OdSmartPtr<OdDgTerrainControlElement>;
