#include "dgnimport/references/SectionCut.h"

#include <algorithm>

#include "dgn/source/cells/OdDgReferenceClip.h"
#include "dgn/source/detailing/OdDgSectionClip.h"
#include "dgn/source/models/OdDgModel.h"

namespace TD_DGN_IMPORT {

namespace {

using Attachment = OdDgReferenceAttachmentHeader;
using Cut = ModelLook::Cut;

// What the attachment says of a section in an XAttribute: a word, then flags and a display style
// for what lies beyond the cut, before it, in it and outside; after another word the section's
// handle.
std::optional<uint64_t> findSection(const Attachment& attachment) {
  constexpr uint32_t kSectionSettings = 0x586C0000, kShown = 1;
  constexpr size_t kFlagsBefore = 12, kHandle = 40, kSize = 64;
  for (const OdDgXAttributePtr& x : attachment.getXAttributes(kSectionSettings)) {
    const OdBinaryData data = x->getPayload();
    if (size_t(data.size()) < kSize) continue;
    const auto at = [&data](size_t offset, int bytes) {
      uint64_t value = 0;
      for (int i = bytes - 1; i >= 0; --i) value = value << 8 | uint8_t(data[int(offset) + i]);
      return value;
    };
    if (!(at(kFlagsBefore, 4) & kShown)) return at(kHandle, 8);
  }
  return {};
}

// The same cut, told in the coordinates that the matrix leads from.
Cut behind(const OdGeMatrix3d& m, const Cut& cut) {
  const double shift = m.origin().asVector().dot(cut.along);
  return {{m.axis(0).dot(cut.along), m.axis(1).dot(cut.along), m.axis(2).dot(cut.along)},
          cut.from - shift,
          cut.to - shift};
}

std::optional<Cut> cutOf(const Attachment& attachment, const OdDgModel& shown) {
  const std::optional<uint64_t> section = findSection(attachment);
  OdGiClipBoundary clip;
  if (!section || !buildReferenceClipPolygon(attachment, clip)) return {};
  // Most attachments know the two depths; the others leave them to the section.
  const double first = attachment.getClipDepth1(), last = attachment.getClipDepth2();
  if (first < last) {
    const double middle = clip.point.asVector().dot(clip.normal);
    return behind(attachment.getPlacement(), {clip.normal, middle + first, middle + last});
  }
  const auto volume = shown.database()->getElementId(*section).open<OdDgSectionClip>();
  if (!volume) return {};
  Cut cut{volume->getRotation().axis(2), 1e300, -1e300};
  for (const OdGePoint3d& corner : volume->getVolumeCorners()) {
    const double at = corner.asVector().dot(cut.along);
    cut.from = std::min(cut.from, at);
    cut.to = std::max(cut.to, at);
  }
  return cut;
}

}  // namespace

std::vector<Cut> cutsThrough(const Attachment& attachment, const OdDgModel& shown,
                             const std::vector<Cut>& outer) {
  std::vector<Cut> cuts;
  for (const Cut& cut : outer) cuts.push_back(behind(attachment.getPlacement(), cut));
  if (const std::optional<Cut> own = cutOf(attachment, shown)) cuts.push_back(*own);
  return cuts;
}

}  // namespace TD_DGN_IMPORT
