/*
 * Works out where placed content lies in the drawing. A block reference gets the box of its block
 * from the document, which may in turn ask references inside that block, and maps it through
 * getTransform(). Images scale their side vectors by a pixel size that is read from the file once
 * and then remembered.
 */
#include "host/entities/RBlockReferenceEntity.h"

#include <QDir>
#include <QFileInfo>
#include <QImageReader>

#include "host/document/RBlock.h"
#include "host/document/RDocument.h"
#include "host/shapes/RLine.h"
#include "host/shapes/RMath.h"

namespace {

// Encloses the parallelogram that u and v span from the corner. All four corners count, because
// with slanted sides the extremes may lie at any of them.
RBox boxOf(const RVector& corner, const RVector& u, const RVector& v) {
  RBox box(corner, corner + u + v);
  box.growToInclude(corner + u);
  box.growToInclude(corner + v);
  return box;
}

}  // namespace

QString RBlockReferenceData::getReferencedBlockName() const {
  return getDocument() ? getDocument()->getBlockName(referencedBlockId_) : QString();
}

void RBlockReferenceData::mirror(const RLine& axis) {
  position_.mirror(axis);
  // A mirror is a turn after flipping one of the block's axes: the one that keeps the turn small.
  const double angle = axis.getAngle();
  const bool flipX = std::fabs(std::sin(angle)) > std::fabs(std::cos(angle));
  (flipX ? scaleFactors_.x : scaleFactors_.y) *= -1;
  // For a rotation of 30 degrees and a vertical axis (90), x is flipped and 180 - 180 - 30 gives
  // -30, so 330. For a horizontal axis (0), y is flipped and the result is 330 as well.
  rotation_ = RMath::getNormalizedAngle(2 * angle - (flipX ? RMath::Pi : 0) - rotation_);
}

QTransform RBlockReferenceData::getTransform() const {
  const RBlock* block =
      getDocument() ? getDocument()->queryBlockDirect(referencedBlockId_) : nullptr;
  QTransform transform;
  // QTransform applies the call made last first: a point is moved by the block's origin, then
  // scaled, rotated and finally shifted to the position.
  transform.translate(position_.x, position_.y);
  transform.rotateRadians(rotation_);
  transform.scale(scaleFactors_.x, scaleFactors_.y);
  if (block) transform.translate(-block->getOrigin().x, -block->getOrigin().y);
  return transform;
}

RBox RBlockReferenceData::getBoundingBox() const {
  if (!getDocument()) return RBox();
  const RBox content = getDocument()->getBlockBoundingBox(referencedBlockId_);
  if (!content.isValid()) return RBox();
  const QTransform transform = getTransform();
  RBox box;
  for (const RVector& corner : {content.c1, content.c2, RVector(content.c1.x, content.c2.y),
                                RVector(content.c2.x, content.c1.y)}) {
    box.growToInclude(corner.getTransformed2D(transform));
  }
  const RVector lastCell =
      RVector((columnCount_ - 1) * columnSpacing_, (rowCount_ - 1) * rowSpacing_).rotate(rotation_);
  box.growToInclude(RBox(box.c1 + lastCell, box.c2 + lastCell));
  return box;
}

QSize RImageData::getPixelSize() const {
  if (pixelSize_.isValid()) return pixelSize_;
  // Set before the search so that a file that can't be found or read is looked for only once: a
  // size of 0 by 0 is valid for QSize, while a default one isn't.
  pixelSize_ = QSize(0, 0);
  QFileInfo file(QDir::fromNativeSeparators(fileName_));
  if (!file.isFile() && getDocument()) {
    // Falls back to a file of the same name in the drawing's own directory.
    file = QFileInfo(QFileInfo(getDocument()->getFileName()).dir(), file.fileName());
  }
  if (file.isFile()) {
    const QSize size = QImageReader(file.filePath()).size();
    if (size.isValid()) pixelSize_ = size;
  }
  return pixelSize_;
}

RBox RImageData::getBoundingBox() const {
  return boxOf(insertionPoint_, u_ * getPixelWidth(), v_ * getPixelHeight());
}

RBox RViewportData::getBoundingBox() const {
  return boxOf(center - RVector(width, height) * 0.5, RVector(width, 0), RVector(0, height));
}
