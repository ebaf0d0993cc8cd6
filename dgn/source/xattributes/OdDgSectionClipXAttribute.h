// How a view or a drawing is cut: the settings that a section clip keeps in XAttributes.
#pragma once

#include <array>

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgSectionClipDataXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgSectionClipDataXAttribute, OdDgXAttribute, 0x006D0000)
  bool getFlag(int bit) const { return clipFlags_ >> bit & 1; }  // 0 to 6
  void setFlag(int bit, bool on) {
    clipFlags_ = on ? clipFlags_ | 1u << bit : clipFlags_ & ~(1u << bit);
  }
  ODDG_PLAIN(double, ClipDistance1, clipDistances_[0])
  ODDG_PLAIN(double, ClipDistance2, clipDistances_[1])
  ODDG_PLAIN(double, ClipDistance3, clipDistances_[2])
  ODDG_PLAIN(double, ClipDistance4, clipDistances_[3])
  ODDG_PLAIN(OdGeMatrix3d, Rotation, clipRotation_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t clipFlags_ = 0;
  std::array<double, 4> clipDistances_{};
  OdGeMatrix3d clipRotation_;
  uint32_t clipWord_ = 2;  // carried
};

class OdDgSectionClipDataExtXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgSectionClipDataExtXAttribute, OdDgXAttribute, 0x006D0001)
  ODDG_PLAIN(OdGeVector3d, Vector1, vector1_)
  ODDG_PLAIN(OdGeVector3d, Vector2, vector2_)

 protected:
  void fields(OdDgFiler& f) override {
    f.vector3d(vector1_);
    f.vector3d(vector2_);
  }

 private:
  OdGeVector3d vector1_, vector2_ = OdGeVector3d::kXAxis;
};

// What is shown of four parts of a design, such as those before and behind the clip.
class OdDgClipVolumeSettingsXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgClipVolumeSettingsXAttribute, OdDgXAttribute, 0x58620000)
  // The groups are 0 to 3; eInvalidIndex for another.
#define ODDG_GROUP_VALUE(Type, Name, member)                                    \
  Type get##Name(size_t group) const { return groups_[checked(group)].member; } \
  void set##Name(size_t group, Type value) { groups_[checked(group)].member = value; }
  ODDG_GROUP_VALUE(bool, Shown, shown)
  ODDG_GROUP_VALUE(bool, Option2, option2)
  ODDG_GROUP_VALUE(bool, Option3, option3)
  ODDG_GROUP_VALUE(int32_t, StyleValue, styleValue)
#undef ODDG_GROUP_VALUE

 protected:
  void fields(OdDgFiler& f) override;

 private:
  struct Group {
    bool shown, option2, option3;
    int32_t styleValue = -1;
  };
  size_t checked(size_t group) const;
  uint32_t word_ = 0;  // carried
  std::array<Group, 4> groups_ = {
      {{true, true, true}, {true, true, true}, {false, true, true}, {false, false, false}}};
};
