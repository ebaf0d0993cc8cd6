// Where the images of a model lie among its elements.
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"

namespace {

struct RasterOrder : OdDgDisplayOrderPE {
  Raster getRaster(const OdDgElement& element) const override {
    // The cast is unchecked: registerDgRasterOrder() adds this extension to the attachment's
    // class, so an element of an unrelated class must not be handed in.
    const auto& attachment = static_cast<const OdDgRasterAttachmentHeader&>(element);
    return {attachment.getRenderPlane(), attachment.getDisplayPriority(),
            attachment.getRasterFrameId()};
  }
};

}  // namespace

void registerDgRasterOrder() {
  // Lets display ordering ask for an attachment's plane, priority and frame.
  OdDgRasterAttachmentHeader::rxClass()->addX(OdDgDisplayOrderPE::rxClass(), odNew<RasterOrder>());
}
