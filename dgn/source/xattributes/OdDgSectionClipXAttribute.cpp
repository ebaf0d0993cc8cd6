#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"

ODRX_DEFINE(OdDgSectionClipDataXAttribute)
ODRX_DEFINE(OdDgSectionClipDataExtXAttribute)
ODRX_DEFINE(OdDgClipVolumeSettingsXAttribute)

void OdDgSectionClipDataXAttribute::fields(OdDgFiler& f) {
  f.u32(clipFlags);
  f.u32(clipWord_);
  for (double& distance : clipDistances) f.real(distance);
  // The file has it turned a quarter about its X axis.
  const auto turned = [this](double angle) {
    return clipRotation * OdGeMatrix3d::rotation(angle, OdGeVector3d::kXAxis);
  };
  if (!f.reading()) {
    OdGeMatrix3d stored = turned(-kPi / 2);
    f.rotationMatrix3d(stored);
    return;
  }
  f.rotationMatrix3d(clipRotation);
  clipRotation = turned(kPi / 2);
}

void OdDgClipVolumeSettingsXAttribute::fields(OdDgFiler& f) {
  uint32_t reserved = 0;
  f.u32(reserved);
  for (Group& g : groups) {
    uint32_t flags = g.shown | !g.option2 << 1 | !g.option3 << 2;
    f.u32(flags);
    g.shown = flags & 1, g.option2 = !(flags & 2), g.option3 = !(flags & 4);
    f.i32(g.styleValue);
  }
}
