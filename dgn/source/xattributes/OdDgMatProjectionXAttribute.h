// How a material's maps are laid onto an element.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgMatProjectionXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgMatProjectionXAttribute, OdDgXAttribute, 0x56DF0002)
  ODDG_PLAIN(int32_t, ProjectionMode, mode_)
  ODDG_PLAIN(bool, ProjectionFlag, flag_)
  ODDG_PLAIN(OdGeVector3d, ProjectionVector1, vectors_[0])
  ODDG_PLAIN(OdGeVector3d, ProjectionVector2, vectors_[1])
  ODDG_PLAIN(OdGeVector3d, ProjectionVector3, vectors_[2])

 protected:
  void fields(OdDgFiler& f) override;

 private:
  // Stored in 16 bits, so keep it within -32768 to 32767.
  int32_t mode_ = 0;
  bool flag_ = false;
  // A stored size that ends early leaves the remaining vectors as they are, which in a new object
  // means these defaults.
  OdGeVector3d vectors_[3] = {{0, 0, 0}, {1, 1, 1}, {0, 0, 0}};
};
