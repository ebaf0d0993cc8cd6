// Dimensions and leaders.
#pragma once

#include <QSet>

#include "host/document/REntity.h"
#include "host/shapes/RPolyline.h"

// What all kinds share. The definition point has another meaning for each of them.
class RDimensionData : public REntityData {
 public:
  using REntityData::REntityData;

  const RVector& getDefinitionPoint() const { return definitionPoint_; }
  void setDefinitionPoint(const RVector& point) { definitionPoint_ = point; }
  const RVector& getTextPosition() const { return textPosition_; }
  void setTextPosition(const RVector& point) { textPosition_ = point; }
  bool hasCustomTextPosition() const { return customTextPosition_; }  // moved by the user
  void setCustomTextPosition(bool on) { customTextPosition_ = on; }

  // The label as typed: "<>" stands for the measured value, and "[]" for the same in the second
  // unit. An empty one has the words and the second unit that the document's settings want.
  const QString& getText() const { return text_; }
  void setText(const QString& text) { text_ = text; }
  const QString& getUpperTolerance() const { return upperTolerance_; }
  void setUpperTolerance(const QString& text) { upperTolerance_ = text; }
  const QString& getLowerTolerance() const { return lowerTolerance_; }
  void setLowerTolerance(const QString& text) { lowerTolerance_ = text; }
  // withValue: with the measured value written into it, as the document's settings want it.
  QString getMeasurement(bool withValue = true) const;
  virtual double getMeasuredValue() const = 0;  // a length, or an angle in radians

  double getLinearFactor() const { return linearFactor_; }
  void setLinearFactor(double factor) { linearFactor_ = factor; }
  // fromDocument: the document's where the dimension has none of its own; else 0 for that.
  double getDimScale(bool fromDocument = true) const;
  void setDimScale(double scale) { dimScale_ = scale; }
  const QString& getDimBlockName() const { return dimBlockName_; }  // its drawn form, if a block
  void setDimBlockName(const QString& name) { dimBlockName_ = name; }

  virtual QList<RVector> getPoints() const = 0;  // what it measures, then where it is drawn
  RBox getBoundingBox() const override;

 protected:
  enum class Measure { Length, Radius, Diameter, Angle };
  virtual Measure getMeasure() const { return Measure::Length; }

 private:
  RVector definitionPoint_, textPosition_;
  QString text_, upperTolerance_, lowerTolerance_, dimBlockName_;
  double linearFactor_ = 1, dimScale_ = 0;
  bool customTextPosition_ = false;
};

class RDimensionEntity : public REntity {
 public:
  RDimensionData& getData() override = 0;
  const RDimensionData& getData() const override = 0;
  // The blocks that hold the drawn form of the document's dimensions, in upper case.
  static QSet<QString> getDimensionBlockNames(const RDocument& document);

 protected:
  using REntity::REntity;
};

template <class Entity, class Data, RObject::Type kType>
using RDimensionEntityOf = REntityOf<Entity, Data, kType, RDimensionEntity>;

// The definition point is a point on the dimension line.
class RDimLinearData : public RDimensionData {
 public:
  using RDimensionData::RDimensionData;
  const RVector& getExtensionPoint1() const { return extensionPoint1_; }
  void setExtensionPoint1(const RVector& point) { extensionPoint1_ = point; }
  const RVector& getExtensionPoint2() const { return extensionPoint2_; }
  void setExtensionPoint2(const RVector& point) { extensionPoint2_ = point; }

  QList<RVector> getPoints() const override;

 private:
  RVector extensionPoint1_, extensionPoint2_;
};

class RDimAlignedData : public RDimLinearData {
 public:
  using RDimLinearData::RDimLinearData;
  double getMeasuredValue() const override;
};
class RDimAlignedEntity
    : public RDimensionEntityOf<RDimAlignedEntity, RDimAlignedData, RObject::DimAligned> {
 public:
  using REntityOf::REntityOf;
};

class RDimRotatedData : public RDimLinearData {
 public:
  using RDimLinearData::RDimLinearData;
  double getRotation() const { return rotation_; }
  void setRotation(double angle) { rotation_ = angle; }
  double getMeasuredValue() const override;

 private:
  double rotation_ = 0;
};
class RDimRotatedEntity
    : public RDimensionEntityOf<RDimRotatedEntity, RDimRotatedData, RObject::DimRotated> {
 public:
  using REntityOf::REntityOf;
};

// The definition point is the centre.
class RDimRadialData : public RDimensionData {
 public:
  using RDimensionData::RDimensionData;
  const RVector& getCenter() const { return getDefinitionPoint(); }
  void setCenter(const RVector& point) { setDefinitionPoint(point); }
  const RVector& getChordPoint() const { return chordPoint_; }
  void setChordPoint(const RVector& point) { chordPoint_ = point; }
  double getMeasuredValue() const override;

  QList<RVector> getPoints() const override { return {getCenter(), chordPoint_}; }

 protected:
  Measure getMeasure() const override { return Measure::Radius; }

 private:
  RVector chordPoint_;
};
class RDimRadialEntity
    : public RDimensionEntityOf<RDimRadialEntity, RDimRadialData, RObject::DimRadial> {
 public:
  using REntityOf::REntityOf;
};

// The definition point is the far end of the diameter.
class RDimDiametricData : public RDimensionData {
 public:
  using RDimensionData::RDimensionData;
  const RVector& getFarChordPoint() const { return getDefinitionPoint(); }
  void setFarChordPoint(const RVector& point) { setDefinitionPoint(point); }
  const RVector& getChordPoint() const { return chordPoint_; }
  void setChordPoint(const RVector& point) { chordPoint_ = point; }
  double getMeasuredValue() const override;

  QList<RVector> getPoints() const override { return {getFarChordPoint(), chordPoint_}; }

 protected:
  Measure getMeasure() const override { return Measure::Diameter; }

 private:
  RVector chordPoint_;
};
class RDimDiametricEntity
    : public RDimensionEntityOf<RDimDiametricEntity, RDimDiametricData, RObject::DimDiametric> {
 public:
  using REntityOf::REntityOf;
};

// The definition point is the origin that x or y is measured from.
class RDimOrdinateData : public RDimensionData {
 public:
  using RDimensionData::RDimensionData;
  const RVector& getOrigin() const { return getDefinitionPoint(); }
  void setOrigin(const RVector& point) { setDefinitionPoint(point); }
  const RVector& getDefiningPoint() const { return definingPoint_; }  // the measured one
  void setDefiningPoint(const RVector& point) { definingPoint_ = point; }
  const RVector& getLeaderEndPoint() const { return leaderEndPoint_; }
  void setLeaderEndPoint(const RVector& point) { leaderEndPoint_ = point; }
  bool isMeasuringXAxis() const { return xType_; }
  void setMeasuringXAxis(bool on) { xType_ = on; }
  double getMeasuredValue() const override;

  QList<RVector> getPoints() const override {
    return {getOrigin(), definingPoint_, leaderEndPoint_};
  }

 private:
  RVector definingPoint_, leaderEndPoint_;
  bool xType_ = false;
};
class RDimOrdinateEntity
    : public RDimensionEntityOf<RDimOrdinateEntity, RDimOrdinateData, RObject::DimOrdinate> {
 public:
  using REntityOf::REntityOf;
};

// The angle between two lines. The definition point is the end of the second one.
class RDimAngularData : public RDimensionData {
 public:
  using RDimensionData::RDimensionData;
  const RVector& getExtensionLine1Start() const { return extensionLine1Start_; }
  void setExtensionLine1Start(const RVector& point) { extensionLine1Start_ = point; }
  const RVector& getExtensionLine1End() const { return extensionLine1End_; }
  void setExtensionLine1End(const RVector& point) { extensionLine1End_ = point; }
  const RVector& getExtensionLine2Start() const { return extensionLine2Start_; }
  void setExtensionLine2Start(const RVector& point) { extensionLine2Start_ = point; }
  const RVector& getExtensionLine2End() const { return getDefinitionPoint(); }
  void setExtensionLine2End(const RVector& point) { setDefinitionPoint(point); }
  const RVector& getDimArcPosition() const { return dimArcPosition_; }
  void setDimArcPosition(const RVector& point) { dimArcPosition_ = point; }

  RVector getCenter() const;  // where the lines meet; invalid for parallel ones
  // The arc through the arc position: from angle1 to angle2, clockwise if reversed; p1 and p2 are
  // the ends of the lines on either side. False, and nothing set, without a centre.
  bool getAngles(double& angle1, double& angle2, bool& reversed, RVector& p1, RVector& p2) const;
  double getMeasuredValue() const override;

  QList<RVector> getPoints() const override;

 protected:
  Measure getMeasure() const override { return Measure::Angle; }

 private:
  RVector extensionLine1Start_, extensionLine1End_, extensionLine2Start_, dimArcPosition_;
};
class RDimAngularEntity
    : public RDimensionEntityOf<RDimAngularEntity, RDimAngularData, RObject::DimAngular> {
 public:
  using REntityOf::REntityOf;
};

class RLeaderData : public REntityData, public RPolyline {
 public:
  using REntityData::REntityData;
  bool hasArrowHead() const { return arrowHead_; }
  void setArrowHead(bool on) { arrowHead_ = on; }
  double getDimaszOverride() const { return dimasz_; }  // 0: none
  void setDimaszOverride(double size) { dimasz_ = size; }
  double getDimScale(bool fromDocument = true) const;
  void setDimScaleOverride(double scale) { dimScale_ = scale; }
  RObject::Id getDimLeaderBlockId() const { return dimLeaderBlockId_; }  // its arrow head
  void setDimLeaderBlockId(RObject::Id id) { dimLeaderBlockId_ = id; }
  RBox getBoundingBox() const override { return RPolyline::getBoundingBox(); }

 private:
  double dimasz_ = 0, dimScale_ = 0;
  RObject::Id dimLeaderBlockId_ = RObject::INVALID_ID;
  bool arrowHead_ = true;
};
class RLeaderEntity : public REntityOf<RLeaderEntity, RLeaderData, RObject::Leader> {
 public:
  using REntityOf::REntityOf;
};
