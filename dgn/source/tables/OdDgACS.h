// An auxiliary coordinate system that has been saved under a name.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgACS : public OdDgElement {
  ODDG_ELEMENT(OdDgACS, OdDgElement, OdDgType::kGroupData, OdDgKind::kAcs)
  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }
  OdString getDescription() const { return getStringLinkage(2); }
  void setDescription(const OdString& text) { setStringLinkage(2, text); }
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  ODDG_VALUE(OdGeMatrix3d, Rotation, rotation_)                // files keep its 3 x 3 part
  int getType() const { return (typeWord_ & kTypeMask) - 1; }  // 0 to 6; -1 for none
  void setType(int type);

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;  // transforming changes nothing

 private:
  static constexpr uint16_t kTypeMask = 0x7;
  OdGeMatrix3d rotation_;
  OdGePoint3d origin_;
  uint16_t typeWord_ = 0, carried_[3] = {};
};
using OdDgACSPtr = OdSmartPtr<OdDgACS>;
