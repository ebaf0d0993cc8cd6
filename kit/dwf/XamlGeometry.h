// The outlines that page markup describes.
#pragma once

#include <map>
#include <vector>

#include "kit/geometry/OdGeValues.h"

// The points center + u cos t + v sin t, from t = start on.
struct XamlArc {
  OdGePoint2d center;
  OdGeVector2d u, v;
  double start = 0, sweep = 0;

  OdGePoint2d at(double t) const;
};

struct XamlFigure {
  std::vector<OdGePoint2d> points;
  std::map<size_t, XamlArc> arcs;  // by the point that they lead to; other ways are straight
  bool closed = false;
};

// Collects figures from their segments. Bezier curves become points close enough to tell no
// difference.
class XamlOutline {
 public:
  std::vector<XamlFigure> figures;

  void moveTo(OdGePoint2d p);
  void lineTo(OdGePoint2d p);
  void cubicTo(OdGePoint2d a, OdGePoint2d b, OdGePoint2d to);
  void quadraticTo(OdGePoint2d a, OdGePoint2d to);
  void arcTo(double rx, double ry, double degrees, bool large, bool clockwise, OdGePoint2d to);
  void close();
  void transformBy(const OdGeMatrix2d& m);

  // "M 0,0 L 10,0 C ... Z"
  void addPath(const QStringRef& data);

 private:
  void joinHalves();

  OdGePoint2d at_;
  size_t total_ = 0;
};

// The numbers of an attribute, separated by spaces or commas.
std::vector<double> xamlNumbers(const QStringRef& text);
// "m11,m12,m21,m22,dx,dy"; identity when it isn't that.
OdGeMatrix2d xamlMatrix(const QStringRef& text);
