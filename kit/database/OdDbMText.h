// Text of several lines, with codes for fonts, heights, stacked fractions and the like in its
// contents.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbMText : public OdDbEntity {
  ODDB_DECLARE(OdDbMText, OdDbEntity)
  enum AttachmentPoint : int {
    kTopLeft = 1,
    kTopCenter,
    kTopRight,
    kMiddleLeft,
    kMiddleCenter,
    kMiddleRight,
    kBottomLeft,
    kBottomCenter,
    kBottomRight
  };
  enum FlowDirection : int { kLtoR = 1, kTtoB = 3, kByStyle = 5 };

  const OdString& contents() const { return contents_; }
  void setContents(const OdString& contents) { contents_ = contents; }
  const OdGePoint3d& location() const { return location_; }
  void setLocation(const OdGePoint3d& p) { location_ = p; }
  double textHeight() const { return textHeight_; }
  void setTextHeight(double height);       // eInvalidInput unless it is above 0
  double width() const { return width_; }  // lines are broken to it; 0: they are not
  void setWidth(double width) { width_ = width; }
  AttachmentPoint attachment() const { return attachment_; }
  void setAttachment(AttachmentPoint point) { attachment_ = point; }
  // The attachment point as texts of one line have it.
  OdDb::TextHorzMode horizontalMode() const { return OdDb::TextHorzMode((attachment_ - 1) % 3); }
  OdDb::TextVertMode verticalMode() const;
  double rotation() const;  // of the direction, in the plane of the normal
  void setRotation(double angle);
  const OdGeVector3d& direction() const { return direction_; }
  void setDirection(const OdGeVector3d& d) { direction_ = d.normal(); }
  FlowDirection flowDirection() const { return flow_; }
  void setFlowDirection(FlowDirection direction) { flow_ = direction; }
  OdDb::LineSpacingStyle lineSpacingStyle() const { return spacingStyle_; }
  void setLineSpacingStyle(OdDb::LineSpacingStyle style) { spacingStyle_ = style; }
  double lineSpacingFactor() const { return spacingFactor_; }
  void setLineSpacingFactor(double factor);  // eInvalidInput outside of 0.25 to 4
  OdDbObjectId textStyle() const;            // Standard when none is set
  void setTextStyle(OdDbObjectId id) { style_ = id; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n) { normal_ = n.normal(); }

  // 1 a colour, 2 the drawing's own background, 16 a frame.
  int backgroundFlags = 0;
  double backgroundScale = 1.5;
  OdCmColor backgroundColor;
  int backgroundTransparency = 0;

  // As the program that saved the text laid it out; 0 when unknown.
  double actualWidth = 0, actualHeight = 0;

  // 0 none, 1 columns one beside the other, 2 with a height each.
  struct Columns {
    int type = 0, count = 0;
    bool autoHeight = false, reversed = false;
    double width = 0, gutter = 0;
    OdGeDoubleArray heights;
  };
  Columns columns;

  // The lines as they are shown, without the codes, broken to the width.
  std::vector<OdString> lines() const;

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  // A text for each line, or several where the look changes. Typefaces are those of the style.
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  struct Run;  // a piece of a line that looks the same throughout
  using Runs = std::vector<Run>;
  std::vector<Runs> paragraphs() const;
  std::vector<Runs> brokenLines() const;
  Runs layOut() const;
  void newerFields(OdDbFields& f);

  OdString contents_;
  OdGePoint3d location_;
  OdGeVector3d normal_{0, 0, 1}, direction_{1, 0, 0};
  double textHeight_ = 0.2, width_ = 0, height_ = 0, spacingFactor_ = 1;
  OdDbObjectId style_;
  AttachmentPoint attachment_ = kTopLeft;
  FlowDirection flow_ = kLtoR;
  OdDb::LineSpacingStyle spacingStyle_ = OdDb::kAtLeast;
};

// Plain text as it must stand in the contents, where backslashes and braces are codes.
OdString escapeMText(const OdString& text);
