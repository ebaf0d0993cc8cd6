// A line with an arrow that leads to a text, a block or a tolerance; and the tolerance frame.
#pragma once

#include "kit/database/OdDbDimStyled.h"

class OdDbLeader : public OdDbDimStyled {
  ODDB_DECLARE(OdDbLeader, OdDbDimStyled)
  enum AnnotationType : int { kMText = 0, kFcf = 1, kBlockRef = 2, kNoAnno = 3 };
  int numVertices() const { return vertices_.size(); }
  const OdGePoint3d& vertexAt(int index) const { return vertices_[index]; }
  void appendVertex(const OdGePoint3d& p) { vertices_.append(p); }
  void setVertexAt(int index, const OdGePoint3d& p) { vertices_[index] = p; }
  bool hasArrowHead() const { return arrow_; }
  void enableArrowHead(bool on = true) { arrow_ = on; }
  OdDbObjectId annotation() const { return annotation_; }
  // As it is drawn: that of its style, or else its own.
  OdCmColor lineColor() const;
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  OdGePoint3dArray vertices_;
  OdGeVector3d normal_{0, 0, 1}, xDirection_{1, 0, 0};
  OdGeVector3d blockOffset_, textOffset_;  // from the last vertex
  OdDbObjectId annotation_;
  AnnotationType annotationType_ = kNoAnno;
  double textHeight_ = 0, textWidth_ = 0;
  OdCmColor color_{OdCmColor::kByBlock};  // where the style leaves it to the leader
  bool arrow_ = true, spline_ = false, hookLine_ = false, hookLineAlongX_ = false;
};

// Geometric tolerances: "%%v" separates the cells of a row, "^J" the rows.
class OdDbFcf : public OdDbDimStyled {
  ODDB_DECLARE(OdDbFcf, OdDbDimStyled)
  const OdString& text() const { return text_; }
  void setText(const OdString& text) { text_ = text; }
  const OdGePoint3d& location() const { return location_; }
  void setLocation(const OdGePoint3d& p) { location_ = p; }
  const OdGeVector3d& direction() const { return direction_; }
  void setDirection(const OdGeVector3d& d) { direction_ = d.normal(); }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  void fields(OdDbFields& f) override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  OdString text_;
  OdGePoint3d location_;
  OdGeVector3d direction_{1, 0, 0}, normal_{0, 0, 1};
};
