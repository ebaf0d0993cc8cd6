// Draws what a dimension shows into a block: lines, arrows and the text, in the style's sizes and
// colours. Points are in the dimension's own coordinate system.
#pragma once

#include "kit/database/OdDbDimensionText.h"

class OdDbBlockTableRecord;
class OdDbDimension;
class OdDbEntity;

// An arrow head with its tip at a point of the world: the block's picture, or the usual filled one.
OdSmartPtr<OdDbEntity> odDbArrow(OdDbObjectId block, const OdGePoint3d& tip,
                                 const OdGeVector3d& direction, const OdGeVector3d& normal,
                                 double size);

class OdDbDimensionPainter {
 public:
  // A text that is kept has its middle at the dimension's text position.
  OdDbDimensionPainter(const OdDbDimension& dimension, OdDbBlockTableRecord& block,
                       bool keepsText = false);

  const OdDbDimVars vars;
  const double scale;      // of all sizes of the style
  const double arrowSize;  // scaled
  const double textHeight, gap;

  OdGePoint2d own(const OdGePoint3d& world) const;

  // An extension line from a measured point to the dimension line and beyond it; towards `usual`
  // when the point lies on that line.
  void extensionLine(const OdGePoint2d& from, const OdGePoint2d& to, const OdGeVector2d& usual,
                     bool second);
  // A dimension line with its arrows and its text, from the first extension line to the second one.
  // Arrows without room stand outside, and a text without room beside them.
  void dimensionLine(const OdGePoint2d& from, const OdGePoint2d& to, const OdString& text,
                     bool isDiameter = false);
  void dimensionArc(const OdGePoint2d& center, double radius, double from, double to,
                    const OdString& text);
  // From a point of a circle to the text, inside or outside.
  void circleLeader(const OdGePoint2d& center, const OdGePoint2d& tip, const OdString& text);
  void line(const OdGePoint2d& from, const OdGePoint2d& to);
  void textBehind(const OdGePoint2d& end, const OdGeVector2d& direction, const OdString& text);
  void definitionPoint(const OdGePoint3d& world);

  // With the dimension's own words, and those of the style.
  OdString completeAngle(double angle) const;
  OdString completeLength(double length, const char* sign = "") const;
  OdGePoint2d textPosition() const { return textPosition_; }

 private:
  struct Course;
  struct Lie;
  struct Plan;

  void add(OdDbEntity* entity, const OdCmColor& color, int lineWeight);
  OdDbObjectId arrowBlock(bool second) const;
  double headLength(bool second) const;  // of the line, which ends behind it
  bool isTextPlaced() const;
  void arrow(const OdGePoint2d& tip, const OdGePoint2d& comingFrom, bool second);
  void centerMark(const OdGePoint2d& center, double radius);
  Lie lieAt(const Course& line, double way, const OdString& label, bool isInside) const;
  void text(const OdString& text, const OdGePoint2d& middle, double angle);
  Plan fit(const Course& line, const OdString& label, bool isDiameter) const;
  void placeText(const Course& line, Plan& plan) const;
  void piece(const Course& line, double from, double to);
  void draw(const Course& line, const OdString& label, bool isDiameter);

  const OdDbDimension& dimension_;
  OdDbBlockTableRecord& block_;
  bool keepsText_;
  OdGeVector2d away_;  // from what is measured
  OdGePoint2d textPosition_;
};
