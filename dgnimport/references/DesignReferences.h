// The models that a design shows, of its own or of other designs.
#pragma once

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

// A block, and where it is seen. Null for a loss that has been told.
struct PlacedBlock {
  OdDbObjectId block;
  OdGeMatrix3d placement;
};

// The model as a block of the drawing, or with the mode kAsDrawings as an external reference to a
// drawing that is made beside its file, where such a drawing can show the same.
PlacedBlock importDgnReference(const OdDgReferenceAttachmentHeader& attachment,
                               const OdDgModel& shown, OdDbDatabase& drawing, int mode);

// Only the names of file and model arrive.
void createDgnUnderlay(const OdDgReferenceAttachmentHeader& attachment, const OdDgModel& shown,
                       OdDbBlockTableRecord& owner);

// In the newest release. A failure raises, and leaves no file.
void saveDatabaseAsDwg(OdDbDatabase& drawing, const OdString& path);

}  // namespace TD_DGN_IMPORT
