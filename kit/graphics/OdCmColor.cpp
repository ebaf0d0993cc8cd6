/*
 * Turns a drawing colour into red, green and blue, or into a palette index. The palette is
 * computed once at start-up; paletteRgb reads it by index, while nearestIndex searches it for a
 * colour and remembers answers per thread. rgbValue and colorIndex choose between these by the
 * method in the top byte.
 */
#include "kit/graphics/OdCmColor.h"

#include <array>

namespace {

std::array<uint32_t, 256> makePalette() {
  std::array<uint32_t, 256> p{0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0x00FFFF,
                              0x0000FF, 0xFF00FF, 0xFFFFFF, 0x808080, 0xC0C0C0};
  // 24 hues of ten shades each: five brightnesses, every second entry half way to grey.
  constexpr double kBrightness[] = {255, 165, 127, 76, 38};
  constexpr double kRamp[] = {0, 0.25, 0.5, 0.75};
  for (int i = 10; i < 250; ++i) {
    const int hue = (i - 10) / 10;
    const double up = kRamp[hue % 4], down = 1 - up;
    const double full[6][3] = {{1, up, 0},   {down, 1, 0}, {0, 1, up},
                               {0, down, 1}, {up, 0, 1},   {1, 0, down}};
    uint32_t rgb = 0;
    for (double c : full[hue / 4]) {
      if (i % 2) c = (1 + c) / 2;
      // Fractions are cut off: entry 10 is 0xFF0000, entry 11 is 0xFF7F7F since (1 + 0) / 2 of 255
      // gives 127, and entry 12 is 0xA50000.
      rgb = rgb << 8 | uint32_t(c * kBrightness[i % 10 / 2]);
    }
    p[size_t(i)] = rgb;
  }
  constexpr uint32_t kGreys[] = {0x333333, 0x5B5B5B, 0x848484, 0xADADAD, 0xD6D6D6, 0xFFFFFF};
  std::copy(std::begin(kGreys), std::end(kGreys), p.begin() + 250);
  return p;
}

const std::array<uint32_t, 256> kPalette = makePalette();

}  // namespace

OdCmColor OdCmColor::index(int i) {
  // 0 and 256 become methods of their own, so a kByIndex value made here holds 1 to 255.
  if (i == 0) return OdCmColor(kByBlock);
  if (i == 256) return OdCmColor(kByLayer);
  if (i < 0 || i > 256) return OdCmColor(kNone);
  return fromValue(uint32_t(kByIndex) << 24 | uint32_t(i));
}

uint32_t OdCmColor::paletteRgb(int index) {
  return index >= 0 && index < 256 ? kPalette[size_t(index)] : 0;
}

uint32_t OdCmColor::rgbValue() const {
  switch (method()) {
    case kByColor:
      return value_ & 0xFFFFFF;
    case kByIndex:
      return paletteRgb(int(value_ & 0xFFFF));
    case kForeground:
      return 0xFFFFFF;
    default:
      return 0;
  }
}

int OdCmColor::colorIndex() const {
  switch (method()) {
    case kByLayer:
      return 256;
    case kByBlock:
      return 0;
    case kByColor:
      return nearestIndex(value_ & 0xFFFFFF);
    case kByIndex:
      return int(value_ & 0xFFFF);
    case kForeground:
      // The palette's first white, in step with the 0xFFFFFF of rgbValue.
      return 7;
    default:
      return 257;
  }
}

int OdCmColor::nearestIndex(uint32_t rgb) {
  // Entities ask for the same colours again and again.
  static thread_local std::pair<uint32_t, int> found[251];
  auto& [color, index] = found[rgb % std::size(found)];
  // Index 0 marks an unused slot. Without that test black, which falls into slot 0, would match
  // the empty slot and answer 0.
  if (index && color == rgb) return index;
  int best = 1, least = 1 << 30;
  // Entry 0 is left out because 0 means by block; black therefore gives 18, which is 0x260000.
  for (int i = 1; i < 256 && least > 0; ++i) {
    int distance = 0;
    for (int shift : {16, 8, 0}) {
      const int d = int(rgb >> shift & 255) - int(kPalette[size_t(i)] >> shift & 255);
      distance += d * d;
    }
    if (distance < least) {
      least = distance;
      best = i;
    }
  }
  color = rgb;
  return index = best;
}
