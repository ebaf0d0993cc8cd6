/*
 * Registers the cell, shared cell, tag and reference element classes, then attaches protocol
 * extensions to some of them.
 */
#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/cells/OdDgTagElement.h"

template <class Extension>
static void extend(const char* name, std::initializer_list<OdRxClass*> classes) {
  // The extension's own class has to be registered first, because addX is given its class object.
  // Each element class gets an instance of its own.
  OdRxClass::registerClass<Extension>(name);
  for (OdRxClass* type : classes) type->addX(Extension::rxClass(), odNew<Extension>());
}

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

  // The extensions come after the elements, since they are hung on class objects registered above.
  // The B-rep one goes to 3D cell headers alone, the boundary clip to the common base of cell
  // headers and to shared cell references.
  extend<OdDgBRepEntityPE>("OdDgBRepEntityPE", {OdDgCellHeader3d::rxClass()});
  extend<OdDgCellBoundaryClipPE>("OdDgCellBoundaryClipPE",
                                 {OdDgCellHeader::rxClass(), OdDgSharedCellReference::rxClass()});
  extend<OdDgReferenceAttachClipBoundaryPE>("OdDgReferenceAttachClipBoundaryPE",
                                            {OdDgReferenceAttachmentHeader::rxClass()});
}
