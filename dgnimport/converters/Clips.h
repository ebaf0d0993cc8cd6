// Block references of which only a part is seen. All of them have been placed before.
#pragma once

#include "kit/database/OdDbBlockReference.h"
#include "kit/graphics/OdGiGeometry.h"

class OdDbViewport;
class OdDgReferenceAttachmentHeader;

namespace TD_DGN_IMPORT {

// Cuts a block reference off where its element is cut off.
void applyClip(const OdGiClipBoundary& boundary, OdDbBlockReference& reference);
void applyReferenceClip(const OdDgReferenceAttachmentHeader& attachment,
                        OdDbBlockReference& reference);

template <class Cell>
void applyCellClip(const Cell& cell, OdDbBlockReference& reference) {
  OdGiClipBoundary boundary;
  if (cell.getClipBoundary(boundary)) applyClip(boundary, reference);
}

// At the frame of the viewport whose view it shows, or at the curve that clips that.
void setViewportClipFilter(const OdDbViewport& viewport, OdDbBlockReference& reference);

// The points around an entity of a drawing, a thousandth of its size from it at most.
class OdClippingBoundaryCreate {
 public:
  bool createBoundary(OdDbObjectId entity);  // false for what is no curve around an area
  OdGePoint2dArray points;
};

}  // namespace TD_DGN_IMPORT
