// What becomes of each kind of drawn object of a W2D stream.
#pragma once

#include "dwfimport/DwfImporter.h"

class OdDbHatch;

namespace TD_DWF_IMPORT {

class DwfGraphics {
 public:
  DwfGraphics(DwfImporter& importer, WT_File& file) : importer_(importer), file_(file) {}

  // Whether an object has its own white background with it.
  bool isOnWhite(const WT_Drawable& o) const;

  void draw(const WT_Polyline& o) { addPointSet(o.points); }
  void draw(const WT_Polygon& o);
  void draw(const WT_Polytriangle& o);
  void draw(const WT_Contour_Set& o);
  void draw(const WT_Polymarker& o);
  void draw(const WT_Outline_Ellipse& o);
  void draw(const WT_Filled_Ellipse& o);
  void draw(const WT_Gouraud_Polyline& o);
  void draw(const WT_Gouraud_Polytriangle& o);
  void draw(const WT_Text& o);
  void draw(const WT_Image& o) { importer_.imageTable.importImage(o, file_.rendition()); }
  void draw(const WT_PNG_Group4_Image& o) {
    importer_.imageTable.importImage(o, file_.rendition());
  }

 private:
  const DwfPageMapper& page() const { return importer_.pageMapper; }
  void setProperties(OdDbEntity& entity) {
    const WT_Rendition& r = file_.rendition();
    importer_.entityWriter.setEntityProperties(entity, r, importer_.linetypeTable.linetypeFor(r));
  }
  void addPointSet(const WT_Point_Set& points);
  OdGePoint2dArray outline(const WT_Point_Set& points) const;
  void fill(const WT_Point_Set& points);
  OdSmartPtr<OdDbHatch> fillHatch();
  // The triangle of a strip that begins with this point.
  void shadeTriangle(const WT_Gouraud_Polytriangle& strip, size_t first);
  static void addLoop(OdDbHatch& hatch, const OdGePoint2dArray& points);

  DwfImporter& importer_;
  WT_File& file_;
  std::vector<WT_Logical_Box> whiteFills_;
};

}  // namespace TD_DWF_IMPORT
