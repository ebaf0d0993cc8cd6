/*
 * Reads and writes the section clip settings, converting between the stored form and the one kept
 * in memory.
 */
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"

ODRX_DEFINE(OdDgSectionClipDataXAttribute)
ODRX_DEFINE(OdDgSectionClipDataExtXAttribute)
ODRX_DEFINE(OdDgClipVolumeSettingsXAttribute)

void OdDgSectionClipDataXAttribute::fields(OdDgFiler& f) {
  f.u32(clipFlags_);
  f.u32(clipWord_);
  for (double& distance : clipDistances_) f.real(distance);
  // The file has it turned a quarter about its X axis.
  const auto turned = [this](double angle) {
    return clipRotation_ * OdGeMatrix3d::rotation(angle, OdGeVector3d::kXAxis);
  };
  // Writing turns a copy and leaves the member alone; reading fills the member first and then
  // turns it back, so the two undo each other.
  if (!f.reading()) {
    OdGeMatrix3d stored = turned(-kPi / 2);
    f.rotationMatrix3d(stored);
    return;
  }
  f.rotationMatrix3d(clipRotation_);
  clipRotation_ = turned(kPi / 2);
}

size_t OdDgClipVolumeSettingsXAttribute::checked(size_t group) const {
  if (group >= groups_.size()) throw OdError(eInvalidIndex);
  return group;
}

void OdDgClipVolumeSettingsXAttribute::fields(OdDgFiler& f) {
  f.u32(word_);
  for (Group& g : groups_) {
    // The options are stored inverted, a set bit meaning off: shown and option2 on with option3
    // off gives 1 + 4 = 5.
    uint32_t flags = g.shown | !g.option2 << 1 | !g.option3 << 2;
    f.u32(flags);
    g.shown = flags & 1;
    g.option2 = !(flags & 2);
    g.option3 = !(flags & 4);
    f.i32(g.styleValue);
  }
}
