// Points, each with a direction of its own.
#pragma once

#include <array>

#include "dgn/source/curves/OdDgMultiVertex.h"

class OdDgPointString : public OdDgMultiVertex {
  ODRX_DECLARE(OdDgPointString, OdDgMultiVertex)
  using OdDgMultiVertex::addVertex;
  void addVertex(const OdGePoint3d& p, const OdGeMatrix3d& rotation);
  OdGeMatrix3d getOrientationAt(int index) const;  // both raise eInvalidIndex
  void setOrientationAt(int index, const OdGeMatrix3d& rotation);

  // Drawn as a line through the points instead of the points alone.
  bool isContinuous() const { return !getIsHole(); }
  void setContinuous(bool on) { setIsHole(!on); }

  void removeVertexAt(int index) override;
  void removeAllVertices() override;
  void reverse() override;
  OdDgElementPtr convertTo(bool is3d) const override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  int bytesPerVertex() const override { return OdDgMultiVertex::bytesPerVertex() + 32; }

 private:
  // A rotation as files have it: the upper left of the matrix by rows, in 3D a quaternion.
  using Stored = std::array<double, 4>;
  Stored stored(const OdGeMatrix3d& rotation) const;
  void completeOrientations();
  std::vector<Stored> orientations_;  // those missing at the end are not turned
};
ODDG_2D_AND_3D(OdDgPointString, OdDgType::kPointString)
