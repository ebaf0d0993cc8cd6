// Models of a design on their way into a block of a drawing.
#pragma once

#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/database/OdDbBlockTableRecord.h"

namespace TD_DGN_IMPORT {

// Their global origin becomes the origin of the drawing.
void importModelToModelSpace(const OdDgModel& model);
void importSheetModelAsLayout(const OdDgSheetModel& model);

// All elements where they are, seen as the import's context shows them.
void importModelElements(const OdDgModel& model, OdDbBlockTableRecord& into);
// The model's own elements that are members of a group; all of them when it has no such group.
void importNamedGroupElements(const OdDgModel& model, const OdString& name,
                              OdDbBlockTableRecord& into);

bool showsAnything(const OdDgModel& model);  // of its own or of others
// The design models that have arrived neither as model space nor through a reference.
void tellModelsLeftOut(OdDgDatabase& design);

// Units of the model in a pixel of its first open view, as it was last seen.
double pixelSizeOf(const OdDgModel& model);

// Entities of a block from a handle on. What they show keeps its look where the block is shown with
// the inverse: dashes, and the numbers, letters and pictures of dimensions.
void transformNewEntities(OdDbBlockTableRecord& block, OdDbHandle since, const OdGeMatrix3d& m);

}  // namespace TD_DGN_IMPORT
