// The settings that make the kinds of dimensions differ. Each kind makes use of some; for the
// others it answers false or 0, and takes nothing.
#pragma once

#include "dgn/source/dimensions/OdDgDimFlags.h"

class OdDgDimTool {
 public:
  virtual uint32_t getTool(OdDgDimToolSetting t) const = 0;
  virtual void setTool(OdDgDimToolSetting t, uint32_t value) = 0;
#define TOOL(Type, Name, setting)                     \
  Type get##Name() const { return getTool(setting); } \
  void set##Name(Type value) { setTool(setting, value); }
#include "dgn/source/dimensions/OdDgDimTools.def"
#undef TOOL

  // Of ordinates: that values have signs, that texts keep their place, and the first one's value.
  virtual bool getOrdinateFlagA() const = 0;
  virtual void setOrdinateFlagA(bool on) = 0;
  virtual bool getOrdinateFlagB() const = 0;
  virtual void setOrdinateFlagB(bool on) = 0;
  virtual double getOrdinateValue() const = 0;
  virtual void setOrdinateValue(double value) = 0;
  // How radii and diameters are drawn, 0 to 3; shares its place with the first terminator.
  virtual uint32_t getRadialMode() const = 0;
  virtual void setRadialMode(uint32_t mode) = 0;

 protected:
  ~OdDgDimTool() = default;
};

#define KIND(Name, number) using OdDgDimTool##Name = OdDgDimTool;
#include "dgn/source/dimensions/OdDgDimensionKinds.def"
#undef KIND
using OdDgDimToolPerpendicular = OdDgDimTool;
