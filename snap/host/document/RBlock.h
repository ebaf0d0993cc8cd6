// Blocks, the layouts that show them on paper, and named views.
#pragma once

#include "host/document/RObject.h"
#include "host/shapes/RVector.h"

class RBlock : public RObjectOf<RBlock, RObject::Block> {
 public:
  static const QString modelSpaceName;  // "*Model_Space"

  RBlock(RDocument* document, const QString& name, const RVector& origin)
      : RObjectOf(document), name_(name), origin_(origin) {}

  const QString& getName() const { return name_; }
  const RVector& getOrigin() const { return origin_; }
  void setOrigin(const RVector& origin) { origin_ = origin; }
  Id getLayoutId() const { return layoutId_; }  // INVALID_ID for ordinary blocks
  void setLayoutId(Id id) { layoutId_ = id; }
  bool isHidden() const { return hidden_; }
  void setHidden(bool on) { hidden_ = on; }
  bool isModelSpace() const { return name_.compare(modelSpaceName, Qt::CaseInsensitive) == 0; }

 private:
  QString name_;
  RVector origin_;
  Id layoutId_ = INVALID_ID;
  bool hidden_ = false;
};

class RLayout : public RObjectOf<RLayout, RObject::Layout> {
 public:
  RLayout(RDocument* document, const QString& name) : RObjectOf(document), name_(name) {}
  const QString& getName() const { return name_; }

  int tabOrder = 0;
  RVector minLimits, maxLimits;
  RVector insertionBase;
  RVector minExtents, maxExtents;
  // Plot settings. Enumerations have the numbers of a drawing's PLOTSETTINGS.
  double leftMargin = 0, bottomMargin = 0, rightMargin = 0, topMargin = 0;
  RVector plotPaperSize;
  QString paperSizeName;
  RVector plotOrigin;
  RVector plotWindowMin, plotWindowMax;
  double printScaleNumerator = 1, printScaleDenominator = 1;
  int plotPaperUnits = 0;
  int plotRotation = 0;
  int plotType = 0;
  bool useStandardScale = false;
  double standardScale = 1;
  int standardScaleType = 0;

 private:
  QString name_;
};

class RView : public RObjectOf<RView, RObject::View> {
 public:
  RView(RDocument* document, const QString& name, const RVector& center, double width,
        double height)
      : RObjectOf(document), name_(name), center_(center), width_(width), height_(height) {}

  const QString& getName() const { return name_; }
  const RVector& getCenter() const { return center_; }
  double getWidth() const { return width_; }
  double getHeight() const { return height_; }

 private:
  QString name_;
  RVector center_;
  double width_, height_;
};
