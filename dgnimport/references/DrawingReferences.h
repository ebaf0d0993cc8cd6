// The DWG and DXF drawings that a design shows become external references. They are loaded, so that
// what they show is there; a saved drawing holds their paths alone.
#pragma once

#include "dgnimport/references/DesignReferences.h"

namespace TD_DGN_IMPORT {

// The path of the drawing that an attachment names; empty for a design, and for what isn't there.
OdString findReferencedDrawing(const OdDgReferenceAttachmentHeader& attachment);

// Once in an import. Null for a file that can't be read, which is told.
OdDbDatabase* readReferencedDrawing(const OdString& path);

// The block that stands for the model of a drawing: one for each path, named after the file.
OdDbObjectId attachExternalReference(const OdString& path, OdDbDatabase& drawing);

// The model of the drawing, or the layout that the attachment names.
PlacedBlock importDwgReference(const OdDgReferenceAttachmentHeader& attachment,
                               const OdString& path, OdDbDatabase& drawing);

// A block with what lies on a sheet, and a clipped reference to the model for each of its
// viewports. Null when the drawing has no sheet of that name.
OdDbObjectId importDwgReferenceLayout(const OdString& path, const OdString& layoutName,
                                      OdDbDatabase& drawing);

}  // namespace TD_DGN_IMPORT
