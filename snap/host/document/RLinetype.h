#pragma once

#include <QList>

#include "host/document/RObject.h"
#include "host/shapes/RVector.h"

// Dashes (positive), gaps (negative) and dots (0), each perhaps with a shape or text.
class RLinetypePattern {
 public:
  RLinetypePattern() = default;
  RLinetypePattern(bool metric, const QString& name, const QString& description,
                   const QList<double>& dashes);

  bool isMetric() const { return metric_; }
  const QString& getName() const { return name_; }
  const QString& getDescription() const { return description_; }
  int getNumDashes() const { return dashes_.size(); }
  double getDashLengthAt(int i) const { return dashes_.value(i); }
  double getPatternLength() const;  // of dashes and gaps together

  bool hasShapeTextStyleAt(int i) const { return shapes_.value(i).has & TextStyle; }
  bool hasShapeNumberAt(int i) const { return shapes_.value(i).has & Number; }
  bool hasShapeTextAt(int i) const { return shapes_.value(i).has & Text; }
  bool hasShapeScaleAt(int i) const { return shapes_.value(i).has & Scale; }
  bool hasShapeRotationAt(int i) const { return shapes_.value(i).has & Rotation; }
  bool hasShapeOffsetAt(int i) const { return shapes_.value(i).has & Offset; }
  QString getShapeTextStyleAt(int i) const { return shapes_.value(i).textStyle; }
  int getShapeNumberAt(int i) const { return shapes_.value(i).number; }
  QString getShapeTextAt(int i) const { return shapes_.value(i).text; }
  double getShapeScaleAt(int i) const { return shapes_.value(i).scale; }
  double getShapeRotationAt(int i) const { return shapes_.value(i).rotation; }
  RVector getShapeOffsetAt(int i) const { return shapes_.value(i).offset; }
  void setShapeTextStyleAt(int i, const QString& fontFile);
  void setShapeNumberAt(int i, int number);
  void setShapeTextAt(int i, const QString& text);
  void setShapeScaleAt(int i, double scale);
  void setShapeRotationAt(int i, double rotation);
  void setShapeOffsetAt(int i, const RVector& offset);
  void updateShapes();  // after the last change: forgets shapes that have nothing to draw

 private:
  enum Has { TextStyle = 1, Number = 2, Text = 4, Scale = 8, Rotation = 16, Offset = 32 };
  struct Shape {
    int has = 0;
    int number = 0;
    QString textStyle, text;
    double scale = 1, rotation = 0;
    RVector offset;
  };

  bool metric_ = true;
  QString name_, description_;
  QList<double> dashes_;
  QMap<int, Shape> shapes_;  // by dash
};

class RLinetype : public RObjectOf<RLinetype, RObject::Linetype> {
 public:
  RLinetype(RDocument* document, const RLinetypePattern& pattern)
      : RObjectOf(document), pattern_(pattern) {}

  const QString& getName() const { return pattern_.getName(); }
  const QString& getDescription() const { return pattern_.getDescription(); }
  const RLinetypePattern& getPattern() const { return pattern_; }

 private:
  RLinetypePattern pattern_;
};
