#include "tests/dgn/curves/EachKind.h"

#include "dgn/source/curves/OdDgArc.h"
#include "dgn/source/curves/OdDgCurve.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/curves/OdDgPointString.h"

static const OdGePoint3dArray kPoints = {{0, 0, 1},  {1, 0.5, 1}, {2, 0, 2}, {3, 1, 1},
                                         {4, 2, -1}, {5, 2, 1},   {6, 2, 1}};

template <class T>
static OdSmartPtr<T> withPoints(bool is3d) {
  const OdSmartPtr<T> e = odNewInForm<T>(is3d);
  e->setVertices(kPoints);
  return e;
}

template <class T>
static OdSmartPtr<T> elliptic(bool is3d) {
  const OdSmartPtr<T> e = odNewInForm<T>(is3d);
  e->setPrimaryAxis(3);
  e->setSecondaryAxis(1.25);
  e->setOrigin({5, -2, 7});
  e->setAxes(OdGeMatrix3d::rotation(0.5, is3d ? OdGeVector3d(1, 2, 3) : OdGeVector3d::kZAxis));
  return e;
}

std::vector<Kind> oneOfEachKind(bool is3d) {
  const int point = is3d ? 24 : 16, points = 8 + 7 * point;
  const auto line = odNewInForm<OdDgLine>(is3d);
  line->setEndPoint({1, 2, 3});
  const auto pointString = withPoints<OdDgPointString>(is3d);
  pointString->setOrientationAt(1, OdGeMatrix3d::rotation(0.5, OdGeVector3d::kZAxis));
  const auto arc = elliptic<OdDgArc>(is3d);
  arc->setStartAngle(0.25);
  arc->setSweepAngle(-2);
  return {
      {"line", line, 2 * point},
      {"line string", withPoints<OdDgLineString>(is3d), points},
      {"shape", withPoints<OdDgShape>(is3d), points},
      {"curve", withPoints<OdDgCurve>(is3d), points, 0.2},
      {"conic", withPoints<OdDgConic>(is3d), points},
      {"point string", pointString, points + 7 * 32},
      {"ellipse", elliptic<OdDgEllipse>(is3d), is3d ? 72 : 40},
      {"arc", arc, is3d ? 88 : 56},
  };
}
