// Colours of drawings: by layer, by block, an index into the standard palette, or red, green, blue.
#pragma once

#include <cstdint>

#include "kit/runtime/OdString.h"

class OdCmColor {
 public:
  enum Method : uint8_t {
    kByLayer = 0xC0,
    kByBlock = 0xC1,
    kByColor = 0xC2,
    kByIndex = 0xC3,
    kByPen = 0xC4,
    kForeground = 0xC5,
    kByDgnIndex = 0xC7,
    kNone = 0xC8
  };

  OdCmColor() = default;  // by layer
  explicit OdCmColor(Method method) { setMethod(method); }
  static OdCmColor rgb(int red, int green, int blue) {
    return fromValue(uint32_t(kByColor) << 24 | uint32_t(red & 255) << 16 |
                     uint32_t(green & 255) << 8 | uint32_t(blue & 255));
  }
  // From 0xBBGGRR, as designs and texts store it.
  static OdCmColor bgr(uint32_t value) {
    return rgb(int(value), int(value >> 8), int(value >> 16));
  }
  // 0 is by block, 256 by layer, 257 none.
  static OdCmColor index(int colorIndex);
  // Method in the top byte; below it the index, or red, green and blue.
  static OdCmColor fromValue(uint32_t value) {
    OdCmColor c;
    c.value_ = value;
    return c;
  }

  uint32_t value() const { return value_; }
  Method method() const { return Method(value_ >> 24); }
  void setMethod(Method method) { value_ = uint32_t(method) << 24; }
  bool isByLayer() const { return method() == kByLayer; }
  bool isByBlock() const { return method() == kByBlock; }

  // As the palette or the colour itself has them; black where the method has no colour of its own.
  int red() const { return int(rgbValue() >> 16 & 255); }
  int green() const { return int(rgbValue() >> 8 & 255); }
  int blue() const { return int(rgbValue() & 255); }
  uint32_t rgbValue() const;  // 0xRRGGBB
  // The index, or the nearest one of the palette; 0 by block, 256 by layer, 257 none.
  int colorIndex() const;

  // The name that a colour book gives, as "BOOK$NAME" or a bare name; mostly empty.
  const OdString& name() const { return name_; }
  void setName(const OdString& name) { name_ = name; }

  bool operator==(const OdCmColor& o) const { return value_ == o.value_ && name_ == o.name_; }
  bool operator!=(const OdCmColor& o) const { return !(*this == o); }

  static uint32_t paletteRgb(int index);  // 0xRRGGBB of 0 to 255
  static int nearestIndex(uint32_t rgb);  // 1 to 255, least squared distance, the lowest on ties

 private:
  uint32_t value_ = uint32_t(kByLayer) << 24;
  OdString name_;
};
