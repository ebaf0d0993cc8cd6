// Entities that show something else: a block, an image file, the model space.
#pragma once

#include <QSize>

#include "host/document/REntity.h"

// A block shown once, or in rows and columns.
class RBlockReferenceData : public REntityData {
 public:
  using REntityData::REntityData;
  RObject::Id getReferencedBlockId() const { return referencedBlockId_; }
  void setReferencedBlockId(RObject::Id id) { referencedBlockId_ = id; }
  QString getReferencedBlockName() const;
  const RVector& getPosition() const { return position_; }
  void setPosition(const RVector& point) { position_ = point; }
  const RVector& getScaleFactors() const { return scaleFactors_; }
  void setScaleFactors(const RVector& factors) { scaleFactors_ = factors; }
  double getRotation() const { return rotation_; }
  void setRotation(double angle) { rotation_ = angle; }
  int getColumnCount() const { return columnCount_; }
  void setColumnCount(int count) { columnCount_ = count; }
  int getRowCount() const { return rowCount_; }
  void setRowCount(int count) { rowCount_ = count; }
  double getColumnSpacing() const { return columnSpacing_; }
  void setColumnSpacing(double spacing) { columnSpacing_ = spacing; }
  double getRowSpacing() const { return rowSpacing_; }
  void setRowSpacing(double spacing) { rowSpacing_ = spacing; }

  void mirror(const RLine& axis);
  // Where a point of the block lies in the first row and column.
  QTransform getTransform() const;
  RBox getBoundingBox() const override;

 private:
  RObject::Id referencedBlockId_ = RObject::INVALID_ID;
  RVector position_, scaleFactors_{1, 1, 1};
  double rotation_ = 0, columnSpacing_ = 0, rowSpacing_ = 0;
  int columnCount_ = 1, rowCount_ = 1;
};
class RBlockReferenceEntity
    : public REntityOf<RBlockReferenceEntity, RBlockReferenceData, RObject::BlockReference> {
 public:
  using REntityOf::REntityOf;
};

// u and v are the width and height vector of a single pixel.
class RImageData : public REntityData {
 public:
  RImageData(const QString& fileName, const RVector& insertionPoint, const RVector& u,
             const RVector& v, int brightness, int contrast, int fade)
      : fileName_(fileName),
        insertionPoint_(insertionPoint),
        u_(u),
        v_(v),
        brightness_(brightness),
        contrast_(contrast),
        fade_(fade) {}
  const QString& getFileName() const { return fileName_; }
  const RVector& getInsertionPoint() const { return insertionPoint_; }
  const RVector& getUVector() const { return u_; }
  const RVector& getVVector() const { return v_; }
  int getBrightness() const { return brightness_; }
  int getContrast() const { return contrast_; }
  int getFade() const { return fade_; }
  // In pixels: as it was set, else as the image file says, which is looked for beside the drawing
  // too. An import sets the size that the drawing states, for images whose file isn't there.
  void setPixelSize(const QSize& size) { pixelSize_ = size; }
  int getPixelWidth() const { return getPixelSize().width(); }
  int getPixelHeight() const { return getPixelSize().height(); }
  RBox getBoundingBox() const override;

 private:
  QSize getPixelSize() const;

  QString fileName_;
  RVector insertionPoint_, u_, v_;
  int brightness_, contrast_, fade_;
  mutable QSize pixelSize_;
};
class RImageEntity : public REntityOf<RImageEntity, RImageData, RObject::Image> {
 public:
  using REntityOf::REntityOf;
};

// A window onto the model space, on paper.
class RViewportData : public REntityData {
 public:
  using REntityData::REntityData;
  int viewportNumber = 0;
  RVector center;
  double width = 0, height = 0;  // on paper
  double scale = 1;              // paper over model
  double rotation = 0;
  RVector viewCenter, viewTarget;
  bool overall = false;  // the layout's own, which shows the whole paper

  RBox getBoundingBox() const override;
};
class RViewportEntity : public REntityOf<RViewportEntity, RViewportData, RObject::Viewport> {
 public:
  using REntityOf::REntityOf;
};
