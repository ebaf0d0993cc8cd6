// The scale of a cell that keeps its size on paper.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgAnnotationCellXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgAnnotationCellXAttribute, OdDgXAttribute, 0x57020000)
  double getAnnotationScale() const { return scale_; }
  void setAnnotationScale(double scale) {  // unless it is 0 or less
    if (scale > 0) scale_ = scale;
  }

 protected:
  void fields(OdDgFiler& f) override { f.real(scale_); }

 private:
  double scale_ = 1;
};
