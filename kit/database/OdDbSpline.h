// Free curves: given by the points that they pass through, by control points and knots, or by both.
#pragma once

#include "kit/database/OdDbCurves.h"
#include "kit/geometry/OdGeNurbCurve3d.h"

class OdDbSpline : public OdDbCurve {
  ODDB_DECLARE(OdDbSpline, OdDbCurve)
  struct FitData {
    OdGePoint3dArray points;
    int degree = 3;
    double tolerance = 0;
    OdGeVector3d startTangent, endTangent;  // zero: none
    bool hasTangents() const { return !startTangent.isZeroLength() || !endTangent.isZeroLength(); }
  };
  struct NurbsData {
    int degree = 3;
    bool rational = false, closed = false, periodic = false;
    OdGePoint3dArray controlPoints;
    OdGeKnotVector knots;     // the whole vector: control points + degree + 1
    OdGeDoubleArray weights;  // none: all 1
    double controlPointTolerance = 1e-7;
  };

  bool hasFitData() const { return !fit_.points.isEmpty(); }
  const FitData& fitData() const { return fit_; }
  void setFitData(const FitData& data);  // the control points follow from it
  // Raises eGeneralModelingFailure for a curve that its data don't define.
  NurbsData nurbsData() const;
  void setNurbsData(const NurbsData& data);  // drops the fit data

  OdGeNurbCurve3d curve() const;  // likewise
  void setCurve(const OdGeNurbCurve3d& curve);

  void fields(OdDbFields& f) override;
  std::unique_ptr<OdGeCurve3d> getGeCurve() const override {
    return std::make_unique<OdGeNurbCurve3d>(curve());
  }
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  // Whether the fit points alone say it all: DWG files hold one of the two.
  bool followsFitPoints() const;

  FitData fit_;
  NurbsData nurbs_;
  double knotTolerance_ = 1e-7;
  int knotParameterization_ = 0;  // 0 chord, 1 square root of the chord, 2 uniform, 15 custom
  int otherFlags_ = 0;            // of DXF files: 8 planar, 16 a line, and ones of the program
  int methodFlags_ = 0;           // of DWG files since 2013: 1 made from fit points, 4 closed
};

// The knots of a curve with so many control points. Some programs leave out the first and the last
// one, which have no say; a list that can't be used comes back empty: it stands for the usual one.
OdGeKnotVector odMendedKnots(const OdGeKnotVector& knots, int degree, int controlPoints);

// A screw line; the spline is its shape.
class OdDbHelix : public OdDbSpline {
  ODDB_DECLARE(OdDbHelix, OdDbSpline)
  OdGePoint3d axisBase, start;
  OdGeVector3d axis{0, 0, 1};
  double radius = 1, turns = 3, turnHeight = 1;
  bool counterClockwise = true;
  int constraint = 1;  // what stays when the rest is edited: 0 turn height, 1 turns, 2 height
  void fields(OdDbFields& f) override;

 private:
  int release_ = 29, maintenance_ = 63;  // of the program that made it
};
