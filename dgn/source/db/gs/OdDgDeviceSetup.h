// Makes a host's device show or plot a design. Programs reach these through OdDbBaseDatabasePE.
#pragma once

#include "dgn/source/db/gs/OdGsDeviceForDgModel.h"
#include "kit/graphics/OdDbBasePE.h"
#include "kit/graphics/OdTextIterator.h"

// One view for the model, as a view of the design shows it, which may be null; and in 2D and on
// sheets one more for each reference, below or above it. eNotThatKindOfClass for other ids.
OdGsDeviceForDgModelPtr setupModelViews(OdDgElementId model, OdDgElementId view, OdGsDevice& device,
                                        OdGiContextForDgDatabase& context);

// By the design's page setup. The clip is set to where the view lies on the printable paper.
void applyPageSetup(OdGsPixelRect& clip, OdGsDevice& device, OdDgDatabase& database,
                    unsigned dotsPerInch);

// The active view of the device comes to show the active model, as a view shows that, or all of it.
// Nothing changes for an empty model.
void zoomToModel(OdGsDeviceForDgModel& device, OdDgDatabase& database,
                 OdDbExtentsAdjuster& adjuster, bool leavesHalfAUnit, OdDgElementId view);

using OdDgTextIterator = OdTextIterator;
inline OdSmartPtr<OdDgTextIterator> createDgnTextIterator(const OdString& text, bool isRaw,
                                                          OdFont* font,
                                                          const OdGiTextStyle& style) {
  return odNew<OdDgTextIterator>(text, isRaw, font, style);
}
