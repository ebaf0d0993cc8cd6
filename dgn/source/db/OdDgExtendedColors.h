// The colours of a design that go beyond its palette. They are only ever added.
#pragma once

#include <unordered_map>
#include <vector>

#include "kit/graphics/OdCmColor.h"

class OdDgExtendedColors {
 public:
  const std::vector<OdCmColor>& extendedColors() const { return colors_; }
  bool getExtendedColor(uint32_t place, OdCmColor& color) const {  // false beyond the last one
    if (place < colors_.size()) color = colors_[place];
    return place < colors_.size();
  }
  // Both answer its place; the first one that of an equal colour, where there is one.
  uint32_t addExtendedColor(const OdCmColor& color) {
    const auto it = places_.find(color.value());
    return it == places_.end() ? appendExtendedColor(color) : it->second;
  }
  uint32_t appendExtendedColor(const OdCmColor& color) {
    colors_.push_back(color);
    return places_[color.value()] = uint32_t(colors_.size() - 1);
  }

 private:
  std::vector<OdCmColor> colors_;
  std::unordered_map<uint32_t, uint32_t> places_;
};
