// The part of its model that a reference shows: what lies within an outline, less masks. The
// outline is an element or a list of points that the attachment stores; masks are always stored.
#pragma once

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "kit/graphics/OdGiGeometry.h"

struct OdDgReferenceClipOptions {
  double deviation = 0;  // from a curved outline; 0: a thousandth of its size
  // For stored points without a rotation of their own, in place of the attachment's.
  std::optional<OdGeMatrix3d> viewRotation;
};

// False when nothing is cut away. The loops lie in the XY plane of `inverseBlockTransform`, which
// leads into the referenced model when the placement is given, else into the attachment's own.
// `point` and `normal` tell that plane in the attachment's model; the front lies along the normal.
bool buildReferenceClip(const OdDgReferenceAttachmentHeader& attachment, OdGiClipBoundary& clip,
                        const OdDgReferenceClipOptions& options = {},
                        const OdGeMatrix3d& placement = {});
// The same as one closed polygon, to which holes and further parts are joined by cuts without
// width.
bool buildReferenceClipPolygon(const OdDgReferenceAttachmentHeader& attachment,
                               OdGiClipBoundary& clip, const OdDgReferenceClipOptions& options = {},
                               const OdGeMatrix3d& placement = {});

// Each of these leaves its results alone when it answers false.
bool getClipRotation(const OdDgReferenceAttachmentHeader& attachment, OdGeMatrix3d& rotation);
// The element may lie in a shared cell or another model: the matrix leads out of there.
bool getClipElement(const OdDgReferenceAttachmentHeader& attachment,
                    OdDgGraphicsElementPtr& element, OdGeMatrix3d& toModel);
bool getElementPathTransform(const OdDgElement& path, OdDgGraphicsElementPtr& element,
                             OdGeMatrix3d& toModel);

// For those who make something else of a reference.
class OdDgReferenceAttachClipBoundaryPE : public OdRxObject {
  ODRX_DECLARE(OdDgReferenceAttachClipBoundaryPE, OdRxObject)
  virtual bool getClipBoundary(const OdDgReferenceAttachmentHeader& attachment,
                               OdGiClipBoundary& clip, const OdGeMatrix3d& placement = {}) const {
    return buildReferenceClipPolygon(attachment, clip, {}, placement);
  }
};
