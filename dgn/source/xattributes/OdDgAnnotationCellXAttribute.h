// The scale of a cell that keeps its size on paper.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgAnnotationCellXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgAnnotationCellXAttribute, OdDgXAttribute, 0x57020000)
  double annotationScale = 1;

 protected:
  void fields(OdDgFiler& f) override { f.real(annotationScale); }
};
