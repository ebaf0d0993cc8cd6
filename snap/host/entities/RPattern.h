// Hatch patterns: families of parallel dashed lines.
#pragma once

#include <QList>
#include <QString>

#include "host/shapes/RVector.h"

class RPatternLine {
 public:
  double angle = 0;
  RVector offset;  // from one line of the family to the next, in drawing coordinates
  RVector basePoint;
  QList<double> dashes;  // gaps are negative; none: solid

  void scale(double factor);
  void rotate(double angle);
};

class RPattern {
 public:
  void addPatternLine(const RPatternLine& line) { lines_.append(line); }
  const QList<RPatternLine>& getPatternLines() const { return lines_; }
  void scale(double factor);
  void rotate(double angle);

 private:
  QList<RPatternLine> lines_;
};

// The patterns of the host's pattern files, by name in any letter case; null for unknown names.
namespace RPatternListMetric {
const RPattern* get(const QString& name);
}
namespace RPatternListImperial {
const RPattern* get(const QString& name);
}
