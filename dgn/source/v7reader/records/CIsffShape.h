// Plain geometry: lines, line strings, shapes, curves, arcs and ellipses, point strings.
#pragma once

#include "dgn/source/v7reader/records/CRecHeader.h"

// Line string (type 4), shape (6) or curve (11).
class CIsffShape : public CDispHeader {
 public:
  explicit CIsffShape(uint16_t header) : CDispHeader(header) {
    if (getType() == OdDgType::kLine || getType() == OdDgType::kLineString) vertices_.resize(2);
  }

  ISFF_LIST(OdGePoint3d, vertices_, getVertexCount, setVertexCount, getVertex, setVertex)

 protected:
  void layout(CIsffStream& s) override;

  OdArray<OdGePoint3d> vertices_;
};

// Type 3.
class CIsffLine : public CIsffShape {
 public:
  explicit CIsffLine(uint16_t header) : CIsffShape(header) {}

 protected:
  void layout(CIsffStream& s) override;
};

// Ellipse (type 15) or arc (16).
class CIsffArc : public CDispHeader {
 public:
  explicit CIsffArc(uint16_t header) : CDispHeader(header) {}

  double getStartAngle() const { return startAngle_ / kIsffAnglesPerRadian; }
  void setStartAngle(double radians);
  // Turns clockwise when negative. Another sweep than 0 is at least 1e-7.
  double getSweepAngle() const;
  void setSweepAngle(double radians);
  // Where the ray from the centre at an angle from the primary axis meets the ellipse, in its
  // plane.
  OdGePoint3d getPointAt(double angle) const;

  ISFF_VALUE(double, primaryAxis_, getPrimaryAxis, setPrimaryAxis)  // half of it
  ISFF_VALUE(double, secondaryAxis_, getSecondaryAxis, setSecondaryAxis)
  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation)
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)

 protected:
  void layout(CIsffStream& s) override;

  double primaryAxis_ = 0;
  double secondaryAxis_ = 0;
  IsffRotation rotation_;
  OdGePoint3d origin_;

 private:
  int32_t startAngle_ = 0;
  uint32_t sweepAngle_ = 0;  // bit 31: negative
};

// Type 22, a class for the files of each dimension. An orientation belongs to each point.
class CIsffPointString2d : public CDispHeader {
 public:
  explicit CIsffPointString2d(uint16_t header) : CDispHeader(header) {}
  OdGePoint2dArray points;
  OdArray<OdGeMatrix2d> orientations;

 protected:
  void layout(CIsffStream& s) override;
};

class CIsffPointString3d : public CDispHeader {
 public:
  explicit CIsffPointString3d(uint16_t header) : CDispHeader(header) {}
  OdGePoint3dArray points;
  OdArray<IsffQuaternion> orientations;

 protected:
  void layout(CIsffStream& s) override;
};
