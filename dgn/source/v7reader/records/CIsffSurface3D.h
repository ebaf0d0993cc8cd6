// Surfaces, solids and cones.
#pragma once

#include "dgn/source/v7reader/records/CIsffRecordsList.h"

// Surface (type 18) or solid (19), made of its boundary and rule elements.
class CIsffSurface3D : public CDispHeader {
 public:
  // Always with attribute data: an empty database linkage to begin with.
  explicit CIsffSurface3D(uint16_t header) : CDispHeader(header) { ensureAttribute<CDMRSAttrib>(); }
  CIsffRecordsList* getComponents() override { return &components_; }

  ISFF_VALUE(uint8_t, surfaceType_, getSurfaceType, setSurfaceType)
  // As stored; nothing compares it with the components.
  ISFF_VALUE(uint8_t, boundaryCount_, getBoundaryElementCount, setBoundaryElementCount)

 protected:
  void layout(CIsffStream& s) override;

  uint8_t surfaceType_ = 0;
  uint8_t boundaryCount_ = 0;

 private:
  CIsffRecordsList components_;
};

// Type 23.
class CIsffCone3D : public CDispHeader {
 public:
  explicit CIsffCone3D(uint16_t header) : CDispHeader(header) {}

  int getConeType() const { return flags_ & 7; }
  void setConeType(int type) { flags_ = uint16_t((flags_ & ~7) | (type & 7)); }
  bool getFlagBit15() const { return flags_ >> 15; }
  void setFlagBit15(bool on) { flags_ = uint16_t((flags_ & 0x7FFF) | on << 15); }

  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation)
  ISFF_VALUE(OdGePoint3d, firstCenter_, getFirstCenter, setFirstCenter)
  ISFF_VALUE(double, firstRadius_, getFirstRadius, setFirstRadius)
  ISFF_VALUE(OdGePoint3d, secondCenter_, getSecondCenter, setSecondCenter)
  ISFF_VALUE(double, secondRadius_, getSecondRadius, setSecondRadius)

 protected:
  void layout(CIsffStream& s) override;

  IsffRotation rotation_;
  OdGePoint3d firstCenter_;
  double firstRadius_ = 0;
  OdGePoint3d secondCenter_;
  double secondRadius_ = 0;

 private:
  uint16_t flags_ = 0;
};
