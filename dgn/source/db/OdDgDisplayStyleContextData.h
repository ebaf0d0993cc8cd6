// What a display style puts in place of all that elements say.
#pragma once

#include <optional>

#include "dgn/source/elements/OdDgElementId.h"

class OdDgDisplayStyleContextData {
 public:
  // Each getter answers whether there is one, and changes its argument only then.
#define ODDG_OVERRIDE(Type, Name, member)     \
  bool get##Name##Override(Type& out) const { \
    if (member) out = *member;                \
    return member.has_value();                \
  }                                           \
  void clear##Name##Override() { member.reset(); }
  ODDG_OVERRIDE(uint32_t, Color, color_)
  ODDG_OVERRIDE(uint32_t, LineStyle, lineStyle_)
  ODDG_OVERRIDE(uint32_t, LineWeight, lineWeight_)
  ODDG_OVERRIDE(uint32_t, Transparency, transparency_)  // as traits have it: alpha in the low byte
  ODDG_OVERRIDE(OdDgElementId, Material, material_)
#undef ODDG_OVERRIDE
  bool applyColorOverride(const OdDgDatabase* database, OdCmColor& out) const;

  void setColorOverride(uint32_t index);             // clears the material
  void setMaterialOverride(OdDgElementId material);  // clears the colour
  void setLineStyleOverride(uint32_t entryId) { lineStyle_ = entryId; }
  void setLineWeightOverride(uint32_t weight) { lineWeight_ = weight; }
  void setTransparencyOverride(uint32_t transparency) { transparency_ = transparency; }
  void clearOverrides() { *this = {}; }

  // The overrides of a style and no others; none for the null id. eNotThatKindOfClass for something
  // else.
  void applyDisplayStyle(const OdDgDatabase* database, OdDgElementId displayStyle);

 private:
  std::optional<uint32_t> color_, lineStyle_, lineWeight_, transparency_;
  std::optional<OdDgElementId> material_;
};
