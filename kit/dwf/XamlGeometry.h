// The outlines that page markup describes, as points.
#pragma once

#include <vector>

#include "kit/geometry/OdGeValues.h"

struct XamlFigure {
  std::vector<OdGePoint2d> points;
  bool closed = false;
};

// Collects figures from their segments; curves become points close enough to tell no difference.
class XamlOutline {
 public:
  std::vector<XamlFigure> figures;

  void moveTo(OdGePoint2d p);
  void lineTo(OdGePoint2d p);
  void cubicTo(OdGePoint2d a, OdGePoint2d b, OdGePoint2d to);
  void quadraticTo(OdGePoint2d a, OdGePoint2d to);
  void arcTo(double rx, double ry, double degrees, bool large, bool clockwise, OdGePoint2d to);
  void close();
  OdGePoint2d at() const { return at_; }

  // "M 0,0 L 10,0 C ... Z"
  void addPath(const QStringRef& data);

 private:
  OdGePoint2d at_;
  size_t total_ = 0;
};

// The numbers of an attribute, separated by spaces or commas.
std::vector<double> xamlNumbers(const QStringRef& text);
// "m11,m12,m21,m22,dx,dy"; identity when it isn't that.
OdGeMatrix2d xamlMatrix(const QStringRef& text);
