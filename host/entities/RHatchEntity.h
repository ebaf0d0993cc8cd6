#pragma once

#include "host/document/REntity.h"
#include "host/entities/RPattern.h"
#include "host/shapes/RShape.h"

class RHatchData;
class RPolyline;

// A plug-in provides the boundary as polylines.
class RHatchProxy {
 public:
  virtual ~RHatchProxy() = default;
  virtual QList<RPolyline> getBoundaryAsPolylines(const RHatchData& hatch,
                                                  double segmentLength) = 0;
};

// An area bounded by loops of shapes, filled solid or with a pattern.
class RHatchData : public REntityData {
 public:
  using Loop = QList<QSharedPointer<RShape>>;
  using REntityData::REntityData;

  bool isSolid() const { return solid_; }
  void setSolid(bool on) { solid_ = on; }
  const QString& getPatternName() const { return patternName_; }
  void setPatternName(const QString& name) { patternName_ = name; }
  double getScale() const { return scale_; }
  void setScale(double scale) { scale_ = scale; }
  double getAngle() const { return angle_; }
  void setAngle(double angle) { angle_ = angle; }
  const RVector& getOriginPoint() const { return originPoint_; }
  void setOriginPoint(const RVector& point) { originPoint_ = point; }

  void newLoop() { boundary_.append(Loop()); }
  void addBoundary(const QSharedPointer<RShape>& shape);  // to the last loop
  const QList<Loop>& getBoundary() const { return boundary_; }
  int getLoopCount() const { return boundary_.size(); }
  const Loop& getLoopBoundary(int index) const { return boundary_.at(index); }
  // Puts the shapes of each loop into travelling order, turning them where needed, and drops empty
  // loops. Open loops may close one another, and a side that stands there twice counts once. False
  // if one doesn't close, with the small gaps of real drawings allowed; then it stays as it was.
  bool order();
  // Lets lines end at their neighbours, in outlines that were drawn past their corners or not up to
  // them, and puts in short sides that are missing.
  void trimCorners();

  // A pattern of the hatch's own, already at its scale and angle.
  bool hasCustomPattern() const { return !pattern_.getPatternLines().isEmpty(); }
  const RPattern& getCustomPattern() const { return pattern_; }
  void setPattern(const RPattern& pattern) { pattern_ = pattern; }

  void mirror(const RLine& axis);
  RBox getBoundingBox() const override;

  QList<RPolyline> getBoundaryAsPolylines(double segmentLength) const;  // empty without a proxy
  static void setHatchProxy(RHatchProxy* proxy);  // takes it over; null removes it

 private:
  QString patternName_ = QStringLiteral("SOLID");
  double scale_ = 1, angle_ = 0;
  RVector originPoint_;
  QList<Loop> boundary_;
  RPattern pattern_;
  bool solid_ = true;
};

class RHatchEntity : public REntityOf<RHatchEntity, RHatchData, RObject::Hatch> {
 public:
  using REntityOf::REntityOf;
};
