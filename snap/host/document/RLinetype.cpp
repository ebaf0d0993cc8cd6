#include "host/document/RLinetype.h"

#include <cmath>

RLinetypePattern::RLinetypePattern(bool metric, const QString& name, const QString& description,
                                   const QList<double>& dashes)
    : metric_(metric), name_(name), description_(description), dashes_(dashes) {}

double RLinetypePattern::getPatternLength() const {
  double length = 0;
  for (const double dash : dashes_) length += std::fabs(dash);
  return length;
}

void RLinetypePattern::setShapeTextStyleAt(int i, const QString& fontFile) {
  shapes_[i].has |= TextStyle;
  shapes_[i].textStyle = fontFile;
}
void RLinetypePattern::setShapeNumberAt(int i, int number) {
  shapes_[i].has |= Number;
  shapes_[i].number = number;
}
void RLinetypePattern::setShapeTextAt(int i, const QString& text) {
  shapes_[i].has |= Text;
  shapes_[i].text = text;
}
void RLinetypePattern::setShapeScaleAt(int i, double scale) {
  shapes_[i].has |= Scale;
  shapes_[i].scale = scale;
}
void RLinetypePattern::setShapeRotationAt(int i, double rotation) {
  shapes_[i].has |= Rotation;
  shapes_[i].rotation = rotation;
}
void RLinetypePattern::setShapeOffsetAt(int i, const RVector& offset) {
  shapes_[i].has |= Offset;
  shapes_[i].offset = offset;
}

void RLinetypePattern::updateShapes() {
  for (auto shape = shapes_.begin(); shape != shapes_.end();) {
    shape = shape->has & (Number | Text) ? std::next(shape) : shapes_.erase(shape);
  }
}
