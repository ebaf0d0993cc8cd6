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
  OdDbDimensionPainter(const OdDbDimension& dimension, OdDbBlockTableRecord& block);

  const OdDbDimVars vars;
  const double scale;      // of all sizes of the style
  const double arrowSize;  // scaled
  const double textHeight, gap;

  OdGePoint2d own(const OdGePoint3d& world) const;

  // An extension line from a measured point to the dimension line and beyond it.
  void extensionLine(const OdGePoint2d& from, const OdGePoint2d& to, bool second);
  // A dimension line with its arrows, from the first extension line to the second one; they stand
  // outside where there is no room. The text is placed above or within it.
  void dimensionLine(const OdGePoint2d& from, const OdGePoint2d& to, const OdString& text);
  void dimensionArc(const OdGePoint2d& center, double radius, double from, double to,
                    const OdString& text);
  void line(const OdGePoint2d& from, const OdGePoint2d& to);
  // With its tip at a point, away from where it came.
  void arrow(const OdGePoint2d& tip, const OdGeVector2d& direction, bool second);
  void centerMark(const OdGePoint2d& center, double radius);
  // At the dimension's own text position, or else at the usual one, which the dimension then has.
  void text(const OdString& text, const OdGePoint2d& usual, double lineAngle);
  void definitionPoint(const OdGePoint3d& world);

  // With the dimension's own words, and those of the style around a length.
  OdString complete(const OdString& measured) const;
  OdString completeLength(double length, const char* sign = "") const;
  OdGePoint2d textPosition() const { return textPosition_; }

 private:
  void add(OdDbEntity* entity, const OdCmColor& color, int lineWeight);
  double textWidth(const OdString& text) const;

  const OdDbDimension& dimension_;
  OdDbBlockTableRecord& block_;
  OdGePoint2d textPosition_;
};
