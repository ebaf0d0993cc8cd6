// The settings of a text style: 192 bytes in every file, in text styles and in the design file
// header.
#pragma once

#include "dgn/source/io/OdDgFiler.h"

// Holds the values of a text style, passes them to a filer in a fixed order, and scales those that
// are lengths. The flags steer the scaling, so they must be set before scale is called.
struct TextExtendedPropertiesData;

struct TextStyleData {
  enum TextFlag : uint32_t {
    kUnderline = 0x1,
    kOverline = 0x2,
    kItalic = 0x4,
    kBold = 0x8,
    kSuperscript = 0x10,
    kSubscript = 0x20,
    kBackground = 0x40,
    kOverlineSymbology = 0x80,
    kUnderlineSymbology = 0x100,
    kFixedWidthSpacing = 0x200,
    kStackedFractions = 0x400,
    kColorFlag = 0x800,
    kSpacingIsFactor = 0x1000,
    kFullJustification = 0x2000,
    kLineSpacingTypeMask = 0xC000,
    kTextFlag16 = 0x10000
  };
  enum Direction : uint16_t { kVertical = 4, kUpsideDown = 16, kBackwards = 32 };

  uint32_t fontEntryId = 0, bigFontEntryId = 0;
  double width = 0, height = 0, slant = 0, lineSpacing = 0, characterSpacing = 0;
  double underlineOffset = 0, overlineOffset = 0, reservedDoubleA = 0;
  OdGePoint2d textOffset;
  uint16_t justification = 0, auxiliaryShort = 0, textNodeShort = 0, textDirection = 0;
  SymbologyRecord backgroundBorder{0, 1, 0};
  uint32_t backgroundFillColor = 0;
  OdGePoint2d backgroundBorderPadding;
  SymbologyRecord underline{0, 1, 0}, overline{0, 1, 0};
  uint32_t parentTextStyleEntryId = 0;
  uint32_t textFlags = 0;
  uint64_t overrideFlags = 0;  // a bit for each property that isn't taken from the parent
  uint32_t color = 0;
  uint32_t reservedWords[3] = {};
  double reservedDoubleB = 0;

  // The type takes up bits 14 and 15, so the result is 0 to 3: flags of 0x8001 give 2.
  uint32_t lineSpacingType() const { return (textFlags & kLineSpacingTypeMask) >> 14; }

  void scale(double factor) {
    for (double* length : {&width, &height, &underlineOffset, &overlineOffset, &textOffset.x,
                           &textOffset.y, &backgroundBorderPadding.x, &backgroundBorderPadding.y})
      *length *= factor;
    // With type 3 the line spacing keeps its number, as does a character spacing that is a factor
    // of something already scaled.
    if (lineSpacingType() != 3) lineSpacing *= factor;
    if (!(textFlags & kSpacingIsFactor)) characterSpacing *= factor;
  }

  void applyTo(TextExtendedPropertiesData& text) const;  // all but its fonts and its colour

  // The order and widths here are the layout, so a member added or moved shifts all that follow.
  // The sum is 8 + 80 + 8 bytes up to the directions, 32 for the background, 24 for the two lines,
  // 16 for parent, flags and overrides, and 24 for the rest, which makes 192 with 12 for each
  // symbology.
  void fields(OdDgFiler& f) {
    f.u32(fontEntryId);
    f.u32(bigFontEntryId);
    for (double* v : {&width, &height, &slant, &lineSpacing, &characterSpacing, &underlineOffset,
                      &overlineOffset, &reservedDoubleA, &textOffset.x, &textOffset.y})
      f.real(*v);
    for (uint16_t* v : {&justification, &auxiliaryShort, &textNodeShort, &textDirection}) f.u16(*v);
    f.symbology(backgroundBorder);
    f.u32(backgroundFillColor);
    f.real(backgroundBorderPadding.x);
    f.real(backgroundBorderPadding.y);
    f.symbology(underline);
    f.symbology(overline);
    f.u32(parentTextStyleEntryId);
    f.u32(textFlags);
    f.u64(overrideFlags);
    f.u32(color);
    for (uint32_t& word : reservedWords) f.u32(word);
    f.real(reservedDoubleB);
  }
};
