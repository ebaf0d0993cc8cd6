#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"

void registerDgCells() {
  ODDG_REGISTER_2D_AND_3D(OdDgCellHeader);
  registerDgElement<OdDgAnnotationCellHeader2d>("OdDgAnnotationCellHeader2d");
  registerDgElement<OdDgAnnotationCellHeader3d>("OdDgAnnotationCellHeader3d");
  registerDgElement<OdDgSharedCellDefinition>("OdDgSharedCellDefinition");
  registerDgElement<OdDgSharedCellReference>("OdDgSharedCellReference");
  registerDgElement<OdDgTagDefinitionSet>("OdDgTagDefinitionSet");
  registerDgElement<OdDgTagElement>("OdDgTagElement");
  registerDgElement<OdDgReferenceAttachmentHeader>("OdDgReferenceAttachmentHeader");
  registerDgElement<OdDgReferenceOrder>("OdDgReferenceOrder");
  registerDgElement<OdDgReferenceOverride>("OdDgReferenceOverride");

  OdRxClass::registerClass<OdDgReferenceAttachClipBoundaryPE>("OdDgReferenceAttachClipBoundaryPE");
  OdDgReferenceAttachmentHeader::rxClass()->addX(OdDgReferenceAttachClipBoundaryPE::rxClass(),
                                                 odNew<OdDgReferenceAttachClipBoundaryPE>());
}
