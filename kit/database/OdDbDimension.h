// Dimensions of every kind. Their points are world coordinates; what is drawn of them is a block of
// its own, which programs make anew when the dimension changes.
#pragma once

#include "kit/database/OdDbDimStyled.h"

class OdDbDimensionPainter;

class OdDbDimension : public OdDbDimStyled {
  ODRX_DECLARE(OdDbDimension, OdDbDimStyled)
  // "" and "<>" stand for the measured value.
  const OdString& dimensionText() const { return text_; }
  void setDimensionText(const OdString& text) { text_ = text; }
  OdGePoint3d textPosition() const { return odPlaneToWorld(normal_, textPosition_); }
  void setTextPosition(const OdGePoint3d& p) { textPosition_ = odWorldToPlane(normal_, p); }
  bool isUsingDefaultTextPosition() const { return !userPosition_; }
  void useDefaultTextPosition() { userPosition_ = false; }
  void useSetTextPosition() { userPosition_ = true; }
  double textRotation() const { return textRotation_; }
  double horizontalRotation() const { return horizontalRotation_; }
  void setHorizontalRotation(double angle) { horizontalRotation_ = angle; }
  double elevation() const { return textPosition_.z; }
  // To the other side of its extension line than it would be by itself.
  bool isArrowFlipped(bool second) const { return second ? flipArrow2_ : flipArrow1_; }
  void setArrowFlipped(bool second, bool flipped) {
    (second ? flipArrow2_ : flipArrow1_) = flipped;
  }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n);

  // The block with the lines, arrows and text as they were last drawn; null: nobody drew them yet.
  OdDbObjectId dimBlockId() const { return block_; }
  void setDimBlockId(OdDbObjectId id) { block_ = id; }
  // From the coordinates of that block to the world's.
  OdGeMatrix3d blockTransform() const;
  // Moves the block's entities to where they are seen, for those who show the block as it is.
  void settleBlock();
  // Draws that block anew, and makes it when it is missing. The dimension must be in a database.
  void recomputeDimBlock() { drawBlock(false); }
  // The same; a text that is kept stays with its middle at the text position.
  void drawBlock(bool keepsText);
  // The measured length or angle, without the style's factors.
  virtual double measurement() const = 0;
  // What the program measured that drew it, lengths with the style's factor; 0: nobody knows.
  double savedMeasurement() const { return savedMeasurement_; }

  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;  // the block stays, but is seen elsewhere
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 protected:
  virtual void draw(OdDbDimensionPainter& painter) const = 0;
  enum Type : int {
    kRotated,
    kAligned,
    k2LineAngular,
    kDiametric,
    kRadial,
    k3PointAngular,
    kOrdinate,
    kArcLength
  };
  explicit OdDbDimension(Type type) : type_(type) {}
  // Common data; in DXF files with the point of group 10, which every kind has.
  void dimensionFields(OdDbFields& f);
  void measurementField(OdDbFields& f);
  // All points in the world that the kind has, for transformations and extents.
  virtual std::vector<OdGePoint3d*> points() = 0;
  virtual void turnBy(double angle) {}  // own angles, by the turn of the plane

  OdGePoint3d definition_;  // group 10
  bool xType_ = false;      // of an ordinate dimension

 private:
  OdGeMatrix3d blockPlacement() const;  // in the dimension's own coordinate system
  void resetBlockPlacement();

  Type type_;
  OdDbObjectId block_;
  OdString text_;
  OdGeVector3d normal_{0, 0, 1};
  OdGePoint3d textPosition_;  // in the dimension's own coordinate system
  OdGePoint2d insertion_;     // of the block, in the same
  double textRotation_ = 0, horizontalRotation_ = 0, blockRotation_ = 0, spacingFactor_ = 1;
  double savedMeasurement_ = 0;
  OdGeScale3d blockScale_;
  int attachment_ = 5;
  OdDb::LineSpacingStyle spacingStyle_ = OdDb::kAtLeast;
  bool userPosition_ = false, ownsBlock_ = true, flipArrow1_ = false, flipArrow2_ = false;
  int otherDwgFlags_ = 8;  // of no known meaning; newer programs set this one
};

// Between two points, along the line through them.
class OdDbAlignedDimension : public OdDbDimension {
  ODDB_DECLARE(OdDbAlignedDimension, OdDbDimension)
  OdDbAlignedDimension() : OdDbDimension(kAligned) {}
  const OdGePoint3d& xLine1Point() const { return xLine1_; }
  void setXLine1Point(const OdGePoint3d& p) { xLine1_ = p; }
  const OdGePoint3d& xLine2Point() const { return xLine2_; }
  void setXLine2Point(const OdGePoint3d& p) { xLine2_ = p; }
  const OdGePoint3d& dimLinePoint() const { return definition_; }
  void setDimLinePoint(const OdGePoint3d& p) { definition_ = p; }
  double oblique() const { return oblique_; }
  void setOblique(double angle) { oblique_ = angle; }
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  virtual double lineAngle() const;  // of the dimension line
  void draw(OdDbDimensionPainter& painter) const override;
  explicit OdDbAlignedDimension(Type type) : OdDbDimension(type) {}
  std::vector<OdGePoint3d*> points() override { return {&xLine1_, &xLine2_, &definition_}; }
  OdGePoint3d xLine1_, xLine2_;
  double oblique_ = 0;
};

// Between two points, measured in a direction.
class OdDbRotatedDimension : public OdDbAlignedDimension {
  ODDB_DECLARE(OdDbRotatedDimension, OdDbAlignedDimension)
  OdDbRotatedDimension() : OdDbAlignedDimension(kRotated) {}
  double rotation() const { return rotation_; }
  void setRotation(double angle) { rotation_ = angle; }
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  double lineAngle() const override { return rotation_; }
  void turnBy(double angle) override { rotation_ += angle; }

 private:
  double rotation_ = 0;
};

// Between two lines, the second of which ends at the point of group 10.
class OdDb2LineAngularDimension : public OdDbDimension {
  ODDB_DECLARE(OdDb2LineAngularDimension, OdDbDimension)
  OdDb2LineAngularDimension() : OdDbDimension(k2LineAngular) {}
  const OdGePoint3d& xLine1Start() const { return xLine1Start_; }
  void setXLine1Start(const OdGePoint3d& p) { xLine1Start_ = p; }
  const OdGePoint3d& xLine1End() const { return xLine1End_; }
  void setXLine1End(const OdGePoint3d& p) { xLine1End_ = p; }
  const OdGePoint3d& xLine2Start() const { return xLine2Start_; }
  void setXLine2Start(const OdGePoint3d& p) { xLine2Start_ = p; }
  const OdGePoint3d& xLine2End() const { return definition_; }
  void setXLine2End(const OdGePoint3d& p) { definition_ = p; }
  const OdGePoint3d& arcPoint() const { return arcPoint_; }
  void setArcPoint(const OdGePoint3d& p) { arcPoint_ = p; }
  // Where the two lines meet; false for parallel ones.
  bool center(OdGePoint3d& p) const;
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  void draw(OdDbDimensionPainter& painter) const override;
  std::vector<OdGePoint3d*> points() override {
    return {&xLine1Start_, &xLine1End_, &xLine2Start_, &definition_, &arcPoint_};
  }

 private:
  OdGePoint3d xLine1Start_, xLine1End_, xLine2Start_, arcPoint_;
};

// Between two points, seen from a centre.
class OdDb3PointAngularDimension : public OdDbDimension {
  ODDB_DECLARE(OdDb3PointAngularDimension, OdDbDimension)
  OdDb3PointAngularDimension() : OdDbDimension(k3PointAngular) {}
  const OdGePoint3d& centerPoint() const { return center_; }
  void setCenterPoint(const OdGePoint3d& p) { center_ = p; }
  const OdGePoint3d& xLine1Point() const { return xLine1_; }
  void setXLine1Point(const OdGePoint3d& p) { xLine1_ = p; }
  const OdGePoint3d& xLine2Point() const { return xLine2_; }
  void setXLine2Point(const OdGePoint3d& p) { xLine2_ = p; }
  const OdGePoint3d& arcPoint() const { return definition_; }
  void setArcPoint(const OdGePoint3d& p) { definition_ = p; }
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  void draw(OdDbDimensionPainter& painter) const override;
  explicit OdDb3PointAngularDimension(Type type) : OdDbDimension(type) {}
  std::vector<OdGePoint3d*> points() override {
    return {&center_, &xLine1_, &xLine2_, &definition_};
  }
  OdGePoint3d center_, xLine1_, xLine2_;
};

// The length of an arc.
class OdDbArcDimension : public OdDb3PointAngularDimension {
  ODDB_DECLARE(OdDbArcDimension, OdDb3PointAngularDimension)
  OdDbArcDimension() : OdDb3PointAngularDimension(kArcLength) {}
  bool isPartial = false, hasLeader = false;
  double arcStartParam = 0, arcEndParam = 0;
  OdGePoint3d leader1Point, leader2Point;
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  std::vector<OdGePoint3d*> points() override {
    return {&center_, &xLine1_, &xLine2_, &definition_, &leader1Point, &leader2Point};
  }
};

// From the centre or the far side of a circle to a point on it.
class OdDbChordDimension : public OdDbDimension {
 public:
  OdGeVector3d line() const { return chord_ - definition_; }
  const OdGePoint3d& chordPoint() const { return chord_; }
  void setChordPoint(const OdGePoint3d& p) { chord_ = p; }
  double measurement() const override { return line().length(); }

 protected:
  using OdDbDimension::OdDbDimension;
  std::vector<OdGePoint3d*> points() override { return {&definition_, &chord_}; }
  OdGePoint3d chord_;
  double leaderLength_ = 0;
};

class OdDbRadialDimension : public OdDbChordDimension {
  ODDB_DECLARE(OdDbRadialDimension, OdDbDimension)
  OdDbRadialDimension() : OdDbChordDimension(kRadial) {}
  const OdGePoint3d& center() const { return definition_; }
  void setCenter(const OdGePoint3d& p) { definition_ = p; }
  void fields(OdDbFields& f) override;

 protected:
  void draw(OdDbDimensionPainter& painter) const override;
};

// With a jog in its line, for centres that lie far away.
class OdDbRadialDimensionLarge : public OdDbRadialDimension {
  ODDB_DECLARE(OdDbRadialDimensionLarge, OdDbRadialDimension)
  OdGePoint3d overrideCenter, jogPoint;
  double jogAngle = 0;
  void fields(OdDbFields& f) override;

 protected:
  std::vector<OdGePoint3d*> points() override {
    return {&definition_, &chord_, &overrideCenter, &jogPoint};
  }
};

class OdDbDiametricDimension : public OdDbChordDimension {
  ODDB_DECLARE(OdDbDiametricDimension, OdDbDimension)
  OdDbDiametricDimension() : OdDbChordDimension(kDiametric) {}
  const OdGePoint3d& farChordPoint() const { return definition_; }
  void setFarChordPoint(const OdGePoint3d& p) { definition_ = p; }
  void fields(OdDbFields& f) override;

 protected:
  void draw(OdDbDimensionPainter& painter) const override;
};

// How far a point lies from an origin along one axis.
class OdDbOrdinateDimension : public OdDbDimension {
  ODDB_DECLARE(OdDbOrdinateDimension, OdDbDimension)
  OdDbOrdinateDimension() : OdDbDimension(kOrdinate) {}
  const OdGePoint3d& origin() const { return definition_; }
  void setOrigin(const OdGePoint3d& p) { definition_ = p; }
  const OdGePoint3d& definingPoint() const { return feature_; }
  void setDefiningPoint(const OdGePoint3d& p) { feature_ = p; }
  const OdGePoint3d& leaderEndPoint() const { return leaderEnd_; }
  void setLeaderEndPoint(const OdGePoint3d& p) { leaderEnd_ = p; }
  bool isUsingXAxis() const { return xType_; }
  void useXAxis() { xType_ = true; }
  void useYAxis() { xType_ = false; }
  double measurement() const override;
  void fields(OdDbFields& f) override;

 protected:
  void draw(OdDbDimensionPainter& painter) const override;
  std::vector<OdGePoint3d*> points() override { return {&definition_, &feature_, &leaderEnd_}; }

 private:
  OdGePoint3d feature_, leaderEnd_;
};
