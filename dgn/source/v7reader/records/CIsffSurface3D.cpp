/*
 * Lays out surfaces and cones in file order after their display header, with the same sequence of
 * calls for reading and writing.
 */
#include "dgn/source/v7reader/records/CIsffSurface3D.h"

void CIsffSurface3D::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.descriptionLength();
  s.componentCount();
  s.byte(surfaceType_);
  s.byte(boundaryCount_);
}

void CIsffCone3D::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.word(flags_);
  s.rotation(rotation_);
  s.vaxPoint(firstCenter_);
  s.vaxDouble(firstRadius_);
  s.vaxPoint(secondCenter_);
  s.vaxDouble(secondRadius_);
}
