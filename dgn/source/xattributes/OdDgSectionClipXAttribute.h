// How a view or a drawing is cut: the settings that a section clip keeps in XAttributes.
#pragma once

#include <array>

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgSectionClipDataXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgSectionClipDataXAttribute, OdDgXAttribute, 0x006D0000)
  bool getFlag(int bit) const { return clipFlags >> bit & 1; }  // 0 to 6
  void setFlag(int bit, bool on) {
    clipFlags = on ? clipFlags | 1u << bit : clipFlags & ~(1u << bit);
  }
  uint32_t clipFlags = 0;
  std::array<double, 4> clipDistances{};
  OdGeMatrix3d clipRotation;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t clipWord_ = 2;  // carried
};

class OdDgSectionClipDataExtXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgSectionClipDataExtXAttribute, OdDgXAttribute, 0x006D0001)
  OdGeVector3d clipVector1, clipVector2 = OdGeVector3d::kXAxis;

 protected:
  void fields(OdDgFiler& f) override { f.vector3d(clipVector1), f.vector3d(clipVector2); }
};

// What is shown of four parts of a design, such as those before and behind the clip.
class OdDgClipVolumeSettingsXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgClipVolumeSettingsXAttribute, OdDgXAttribute, 0x58620000)
  struct Group {
    bool shown, option2, option3;
    int32_t styleValue = -1;
  };
  std::array<Group, 4> groups = {
      {{true, true, true}, {true, true, true}, {false, true, true}, {false, false, false}}};

 protected:
  void fields(OdDgFiler& f) override;
};
