// References to sections: what lies before the cut, and beyond the depth of the section, isn't
// shown. Elements are left out or stay as they are: a solid that was cut through would lose its
// outline, and no drawing tells that.
#pragma once

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgnimport/ModelLook.h"

namespace TD_DGN_IMPORT {

// In the coordinates of the shown model: what an attachment leaves of it, with the cuts around it.
std::vector<ModelLook::Cut> cutsThrough(const OdDgReferenceAttachmentHeader& attachment,
                                        const OdDgModel& shown,
                                        const std::vector<ModelLook::Cut>& outer);

}  // namespace TD_DGN_IMPORT
