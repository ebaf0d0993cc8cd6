// The way into a drawing for elements that have no other: they are drawn, and what they draw
// becomes entities.
#pragma once

#include <vector>

#include "dgn/source/explode/OdDgExplodeSink.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/database/OdDbBlockTableRecord.h"

class OdDgDimension;
class OdDgGraphicsElement;

namespace TD_DGN_IMPORT {

// What an element shows, put into a block. False when that is nothing; errors cost the rest of the
// element and are told in the drawing's messages.
bool explodeElement(const OdDgElement& element, OdDbBlockTableRecord& owner);

// Only what it draws under a transform of its own: the symbols of a pattern without the outline
// around them.
bool explodeTransformedGeometry(const OdDgElement& element, OdDbBlockTableRecord& owner);

// One segment of a dimension, from 0.
bool explodeDimensionPart(const OdDgDimension& dimension, int part, OdDbBlockTableRecord& owner);

class OdTGDrawObjectForExplode : public OdDgExplodeSink {
 public:
  // For an element, or a part of it, as the import that is running sees it.
  OdTGDrawObjectForExplode(const OdDgGraphicsElement& element, OdDbDatabase& drawing,
                           bool transformedOnly);

  // Free-standing, in the order in which they were drawn.
  std::vector<OdDbEntityPtr> entities;

  void draw(const OdGiDrawable* drawable) override;

 protected:
  void polylineOut(int count, const OdGePoint3d* points) override;
  void polygonOut(int count, const OdGePoint3d* points) override;
  void shellOut(int count, const OdGePoint3d* points, int faceListSize, const int* faceList,
                const OdGiEdgeData* edges, const OdGiFaceData* faces,
                const OdGiVertexData* vertices) override;

  using OdGiGeometrySimplifier::pushModelTransform;
  void pushModelTransform(const OdGeMatrix3d& m) override;
  void popModelTransform() override;
  void polyline(int count, const OdGePoint3d* points, const OdGeVector3d* normal,
                Marker marker) override;
  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                   const OdGeVector3d& startVector, double sweep, OdGiArcType type) override;
  void circularArc(const OdGePoint3d& start, const OdGePoint3d& onArc, const OdGePoint3d& end,
                   OdGiArcType type) override;
  void mesh(int rows, int columns, const OdGePoint3d* points, const OdGiEdgeData* edges,
            const OdGiFaceData* faces, const OdGiVertexData* vertices) override;
  void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
            double height, double widthFactor, double oblique, const OdString& text) override;
  void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
            const OdString& text, bool raw, const OdGiTextStyle* style) override;
  void xline(const OdGePoint3d& p1, const OdGePoint3d& p2) override;
  void ray(const OdGePoint3d& base, const OdGePoint3d& through) override;

 private:
  // What holds for the object that is being drawn, and for those that it draws itself.
  struct State {
    bool isVisible = true;
    bool isFilled = false;  // its areas are, whatever they say themselves
    bool isCone = false;    // its polygons are always filled
  };

  void add(const OdDbEntityPtr& entity);
  // Null for corners that lie in no plane.
  OdDbEntityPtr makeSecondaryColorMPolygon(const OdGePoint3dArray& corners) const;
  void applyTraits(OdDbEntity& entity) const;
  void applyLevel(OdGiId level, OdDbEntity& entity) const;
  void applyMaterial(OdGiId material, OdDbEntity& entity) const;
  void applyFaceData(const OdGiFaceData& faces, size_t face, OdDbEntity& record) const;
  void addTextLine(const TextPlace& place, const OdGiTextStyle& style, OdDbObjectId record,
                   const OdString& text);

  OdDbDatabase& drawing_;
  const OdDgModelPtr model_;  // of the element; may be null
  const double lineStyleUnit_;
  const bool transformedOnly_;
  std::optional<OdGiContextForDgDatabase::Reference> reference_;  // through which it is seen
  State state_;
  int transforms_ = 0;  // that have been pushed
  OdGeVector3d extrusion_;
};

}  // namespace TD_DGN_IMPORT
