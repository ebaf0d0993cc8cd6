// Elements that are a list of points: line strings, shapes, conics, and, in files of their own,
// curves and point strings.
#pragma once

#include "dgn/source/curves/OdDgStraightCurve.h"

class OdDgMultiVertex : public OdDgStraightCurve {
  ODRX_DECLARE(OdDgMultiVertex, OdDgCurveElement)
  // A vertex beyond 1e100 is none: it parts the line in two.
  static bool isBreak(const OdGePoint3d& p);

  // All that take an index raise eInvalidIndex for one that isn't there.
  const OdGePoint3dArray& vertices() const { return vertices_; }
  uint32_t getVerticesCount() const { return uint32_t(vertices_.size()); }
  OdGePoint3d getVertexAt(int index) const { return vertices_.at(index); }
  void setVertexAt(int index, const OdGePoint3d& p);
  void addVertex(const OdGePoint3d& p);
  void setVertices(const OdGePoint3dArray& points);
  virtual void removeVertexAt(int index);
  void removeLastVertex() { removeVertexAt(vertices_.size() - 1); }
  virtual void removeAllVertices();

  OdGePoint3dArray getCurvePoints() const override;  // without the breaks
  OdResult setFromGeCurve(const OdGeCurve3d& curve,
                          double tolerance = 0) override;  // its samples where it is curved
  OdResult getStartPoint(OdGePoint3d& point) const override;
  OdResult getEndPoint(OdGePoint3d& point) const override;
  bool getStrokePoints(OdGePoint3dArray& points, double deviation) const override;
  void reverse() override;
  std::optional<OdGePoint3d> referencePoint() const override {
    return vertices_.isEmpty() ? std::nullopt : std::optional(vertices_.first());
  }
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  OdResult makeGeCurve(OdGeCurve3dPtr& curve, double tolerance) const override;
  static constexpr uint16_t kOf2d = DisplayBlock::kBit9;
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  bool getElementNormal(OdGeVector3d& normal) const override;
  virtual int bytesPerVertex() const { return is3dForm() ? 24 : 16; }
  // Lines between neighbouring vertices.
  OdResult explodeToLines(std::vector<OdDgElementPtr>& into) const;

 private:
  uint32_t word_ = 0;  // means nothing to us
  OdGePoint3dArray vertices_;
};

class OdDgLineString : public OdDgMultiVertex {
  ODRX_DECLARE(OdDgLineString, OdDgMultiVertex)
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override {
    return explodeToLines(into);
  }
};
ODDG_2D_AND_3D(OdDgLineString, OdDgType::kLineString)

// An area within a closed line string.
class OdDgShape : public OdDgMultiVertex {
  ODRX_DECLARE(OdDgShape, OdDgMultiVertex)
  bool isClosed() const override { return true; }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override {
    return explodeToLines(into);
  }
};
ODDG_2D_AND_3D(OdDgShape, OdDgType::kShape)

// Shows nothing but its pattern.
class OdDgConic : public OdDgMultiVertex {
  ODRX_DECLARE(OdDgConic, OdDgMultiVertex)
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
};
ODDG_2D_AND_3D(OdDgConic, OdDgType::kConic)
