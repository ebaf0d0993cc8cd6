// A text while it is drawn: the boxes and lines around its letters.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/TextExtendedPropertiesData.h"
#include "dgn/source/tables/OdDgLevelTable.h"

class OdGiContextForDgDatabase;

// Points are told in lengths along the text and up from its base line.
struct OdDgTextPicture {
  OdDgTextPicture(const OdDgGraphicsElement& element, const OdGiCommonDraw& draw,
                  const OdGePoint3d& origin, const OdGeVector3d& along, const OdGeVector3d& up,
                  const OdGeVector3d& normal);

  const OdDgGraphicsElement& element;
  const OdGiCommonDraw& draw;
  OdGePoint3d origin;
  OdGeVector3d along, up, normal;
  const OdGiContextForDgDatabase* context;  // may be null
  OdSmartPtr<OdDgLevelTableRecord> level;

  OdGePoint3d at(double x, double y) const { return origin + along * x + up * y; }
  void line(const OdGePoint3d& from, const OdGePoint3d& to) const;
  void box(double left, double bottom, double right, double top, bool filled) const;

  // These change the traits for what is drawn afterwards.
  void use(const SymbologyRecord& symbology) const;
  void fillWith(const OdCmColor& color) const;

  // These leave them as they were. Wide and high as the letters; with padding all around them.
  void background(const TextExtendedPropertiesData& text, double left, double bottom, double right,
                  double top, bool filled = true) const;
  // Under and over the letters, as far as the text has such lines.
  void lines(const TextExtendedPropertiesData& text, double length, double height,
             bool isUpsideDown = false, bool withSymbology = true) const;
};
