// One line of text, and the two kinds that blocks are labelled with.
#pragma once

#include "kit/database/OdDbMText.h"

class OdDbText : public OdDbEntity {
  ODDB_DECLARE(OdDbText, OdDbEntity)
  const OdString& textString() const { return text_; }
  void setTextString(const OdString& text) { text_ = text; }
  // The start of the base line. Texts that are not left on their base line stand at the alignment
  // point instead, and the position follows from it.
  OdGePoint3d position() const { return odPlaneToWorld(normal_, position_); }
  void setPosition(const OdGePoint3d& p) { position_ = odWorldToPlane(normal_, p); }
  OdGePoint3d alignmentPoint() const { return odPlaneToWorld(normal_, alignment_); }
  void setAlignmentPoint(const OdGePoint3d& p) { alignment_ = odWorldToPlane(normal_, p); }
  bool isDefaultAlignment() const {
    return horizontal_ == OdDb::kTextLeft && vertical_ == OdDb::kTextBase;
  }
  OdDb::TextHorzMode horizontalMode() const { return horizontal_; }
  void setHorizontalMode(OdDb::TextHorzMode mode) { horizontal_ = mode; }
  OdDb::TextVertMode verticalMode() const { return vertical_; }
  void setVerticalMode(OdDb::TextVertMode mode) { vertical_ = mode; }

  double height() const { return height_; }
  void setHeight(double height);  // eInvalidInput unless it is above 0
  double rotation() const { return rotation_; }
  void setRotation(double angle) { rotation_ = angle; }
  double widthFactor() const { return widthFactor_; }
  void setWidthFactor(double factor) { widthFactor_ = factor; }
  double oblique() const { return oblique_; }
  void setOblique(double angle) { oblique_ = angle; }
  double thickness() const { return thickness_; }
  void setThickness(double t) { thickness_ = t; }
  bool isMirroredInX() const { return generation_ & 2; }  // backwards
  void mirrorInX(bool on) { generation_ = on ? generation_ | 2 : generation_ & ~2; }
  bool isMirroredInY() const { return generation_ & 4; }  // upside down
  void mirrorInY(bool on) { generation_ = on ? generation_ | 4 : generation_ & ~4; }
  OdDbObjectId textStyle() const;  // Standard when none is set
  void setTextStyle(OdDbObjectId id) { style_ = id; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n);  // the points stay where they are in the world

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  // Moves the position to where the alignment point and the modes want it; needed after a change of
  // the text, its height or its modes.
  void adjustAlignment();

 protected:
  // The corners of the text as it is drawn from the position, in the text's own coordinate system.
  void corners(OdGePoint3d (&points)[4]) const;
  void textFields(OdDbFields& f);

  OdDb::TextVertMode vertical_ = OdDb::kTextBase;

 private:
  OdString text_;
  OdGePoint3d position_, alignment_;  // in the text's own coordinate system, as files have them
  OdGeVector3d normal_{0, 0, 1};
  double height_ = 0.2, rotation_ = 0, widthFactor_ = 1, oblique_ = 0, thickness_ = 0;
  OdDbObjectId style_;
  OdDb::TextHorzMode horizontal_ = OdDb::kTextLeft;
  int generation_ = 0;
};

// What attributes and their definitions share.
class OdDbAttributeBase : public OdDbText {
  ODRX_DECLARE(OdDbAttributeBase, OdDbText)
  const OdString& tag() const { return tag_; }
  void setTag(const OdString& tag) { tag_ = tag; }
  bool isInvisible() const { return flags_ & 1; }
  void setInvisible(bool on) { setFlag(1, on); }
  bool isConstant() const { return flags_ & 2; }
  // The lines of a text of several lines; null for a single one.
  const OdDbMText* mText() const { return lines_; }
  void setMText(const OdSmartPtr<OdDbMText>& lines) { lines_ = lines; }

 protected:
  void attributeFields(OdDbFields& f, const char* marker, OdString* prompt);

 private:
  void setFlag(int bit, bool on) { flags_ = on ? flags_ | bit : flags_ & ~bit; }
  OdString tag_;
  OdSmartPtr<OdDbMText> lines_;
  int flags_ = 0, fieldLength_ = 0;
  bool locked_ = false;
};

// A text of one block reference, which owns it; it is in no block's list.
class OdDbAttribute : public OdDbAttributeBase {
  ODDB_DECLARE(OdDbAttribute, OdDbAttributeBase)
  OdDbAttribute() = default;
  // Where the definition has it, in the coordinates of the block.
  explicit OdDbAttribute(const OdDbAttributeBase& definition) : OdDbAttributeBase(definition) {}
  void fields(OdDbFields& f) override { attributeFields(f, "AcDbAttribute", nullptr); }
};

// Stands in a block and tells which attributes its references get.
class OdDbAttributeDefinition : public OdDbAttributeBase {
  ODDB_DECLARE(OdDbAttributeDefinition, OdDbAttributeBase)
  const OdString& prompt() const { return prompt_; }
  void setPrompt(const OdString& prompt) { prompt_ = prompt; }
  // References have no attributes for constant ones: they show the definition itself.
  bool isSeenInReferences() const { return isConstant() && !isInvisible(); }
  void fields(OdDbFields& f) override { attributeFields(f, "AcDbAttributeDefinition", &prompt_); }

 private:
  OdString prompt_;
};
