// How a text looks beyond font and size: decorations, spacing, background, and which of its text
// style's properties it replaces. Texts and text nodes keep it as a linkage, dimension texts inside
// of one.
#pragma once

#include "dgn/source/elements/linkages/LinkageMap.h"
#include "dgn/source/io/OdDgFiler.h"

class OdDgReferenceVisitor;

struct TextExtendedPropertiesData {
  static constexpr uint16_t kPrimaryId = 0x80D4;
  enum Flag : uint16_t {
    kAbsoluteSpacing = 0x0001,
    kFixedWidthSpacing = 0x0002,
    kUnderline = 0x0004,
    kSlanted = 0x0008,
    kVertical = 0x0010,
    kFlag5 = 0x0020,
    kOffset = 0x0100,
    kCodePage = 0x0200,
    kBigFont = 0x0400,
    kBackground = 0x0800,
    kSubscript = 0x1000,
    kSuperscript = 0x2000,
    kTextStyle = 0x8000
  };
  enum ExtFlag : uint32_t {
    kOverline = 0x1,
    kBold = 0x8000,
    kUnderlineStyle = 0x10000,
    kOverlineStyle = 0x20000,
    kStyleOverrides = 0x40000,
    kExtLength = 0x80000,
    kFullJustification = 0x100000,
    kColor = 0x200000,
    kSpacingFactor = 0x400000,
    kBackwards = 0x2000000,
    kUpsideDown = 0x4000000
  };
  // For programs; no file keeps them.
  enum PassingFlag : uint8_t { kFlag6 = 0x1, kFlag7 = 0x2, kFlag14 = 0x4, kFlag27 = 0x8 };
  // Numbers of several bits within extFlags.
  enum Field : uint32_t {
    kFractionSection = 0x6,
    kFractionAlignment = 0x18,
    kFractionType = 0x60,
    kLineEndCount = 0x7F80,
    kLineSpacingType = 0x1800000
  };

  uint16_t flags = 0, secondWord = 0;
  uint32_t extFlags = 0;
  uint8_t passingFlags = 0;
  double characterSpacing = 0;  // a length, or with kSpacingFactor a factor
  double slant = 0;
  double underlineOffset = 0, overlineOffset = 0;
  OdGePoint2d offset;
  uint32_t codePage = 0;  // its Windows number
  uint32_t bigFont = 0, textStyleId = 0xFFFFFFFF;
  SymbologyRecord backgroundBorder, underline, overline;
  double backgroundPaddingX = 0, backgroundPaddingY = 0;
  uint32_t backgroundFillColor = 0;
  double extLength = 0;
  uint32_t color = 0;
  uint64_t styleOverrides = 0;  // a bit for each property that isn't taken from the text style

  bool has(Flag f) const { return flags & f; }
  bool has(ExtFlag f) const { return extFlags & f; }
  void set(Flag f, bool on) { flags = on ? flags | f : uint16_t(flags & ~f); }
  void set(ExtFlag f, bool on) { extFlags = on ? extFlags | f : extFlags & ~f; }
  bool has(PassingFlag f) const { return passingFlags & f; }
  void set(PassingFlag f, bool on) {
    passingFlags = uint8_t(on ? passingFlags | f : passingFlags & ~f);
  }
  static uint32_t lowestBit(Field f) { return f & ~(f - 1); }
  uint32_t get(Field f) const { return (extFlags & f) / lowestBit(f); }
  void set(Field f, uint32_t value) { extFlags = (extFlags & ~f) | (value * lowestBit(f) & f); }
  bool getOverride(int bit) const { return styleOverrides >> bit & 1; }
  void setOverride(int bit, bool on) {
    styleOverrides =
        on ? styleOverrides | uint64_t(1) << bit : styleOverrides & ~(uint64_t(1) << bit);
  }

  void fields(OdDgFiler& f);
  void read(OdByteReader record);  // of a damaged one, what is there
  void references(OdDgReferenceVisitor& v);
  void scaleXY(double along, double across);  // lengths only
  // False, and the defaults, when there is no such linkage.
  bool load(const LinkageMap& from);
  void save(LinkageMap& to);  // removes it when there is nothing to say
};
