// How a reference shows its model, and which references show the same.
#pragma once

#include "dgn/source/cells/OrderedReferences.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgnimport/OdDgnImportContext.h"

class OdDgSharedCellDefinition;

namespace TD_DGN_IMPORT {

// Of an attachment of the model that is being converted: the references that lead to that model
// have their say.
ReferenceDisplayContext displayContextOf(const OdDgReferenceAttachmentHeader& attachment);
// How the import has come to the model that is being converted.
OdDgReferencePath referencePath();
// Whether the model is being converted already, further out. A model that shows itself does so
// once, however it has been reached, and never where it stands already.
bool isOnTheWay(const OdDgReferenceAttachmentHeader& attachment, const OdDgModel& model);
// The palette of the shown design, as pale and as dark as the attachment wants it.
OdDgPalette buildReferenceColorTable(const OdDgReferenceAttachmentHeader& attachment,
                                     const OdDgDatabase& shown);

// The same text wherever references show a cell alike.
OdString describeLookOf(const OdDgElement& cell);
// The same for the elements of a shared cell; empty where they look as in its definition.
OdString describeLookOfShared(const OdDgSharedCellDefinition& definition);

// While it lives, the import sees the model as the attachment shows it.
class ShownReference {
 public:
  ShownReference(const OdDgReferenceAttachmentHeader& attachment, const OdDgModel& shown);

  // The same for references that show the same, with all references in them; what makes no
  // difference to the model's elements doesn't count. None when models that show one another have
  // led to more references than anybody means.
  std::optional<size_t> lookNumber() const;

 private:
  const OdDgReferenceAttachmentHeader& attachment_;
  const OdDgModel& shown_;
  OdDgnImportContext& context_ = OdDgnImportContext::current();
  const OdDgnTemporary<ModelLook> look_;
  const OdDgnReferenceChain chain_;
};

}  // namespace TD_DGN_IMPORT
