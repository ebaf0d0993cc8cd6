// Shapes as little programs for a pen, by their numbers.
#pragma once

#include "kit/graphics/OdFont.h"
#include "kit/runtime/OdBytes.h"

// Makes the bytes of one shape, beginning with its empty name.
class OdShapeWriter {
 public:
  enum Code : uint8_t { kEnd = 0, kPenDown = 1, kPenUp = 2, kMove = 8, kOnlyIfVertical = 14 };
  static constexpr long kLongestMove = 127;

  explicit OdShapeWriter(double scale) : scale_(scale) {}
  std::vector<uint8_t> bytes{0};

  // Both raise eStringTooLong for more than a font has room for.
  void add(std::initializer_list<uint8_t> codes);
  // A long move takes several steps along its line.
  void moveTo(double x, double y, bool onlyIfVertical = false);

 private:
  double scale_;
  long x_ = 0, y_ = 0;
};

// A font in memory, of shapes that the writer has made.
class OdShapeFont : public OdFont {
 public:
  OdShapeFont(double above, double below) : above_(above), below_(below) {}
  void addShape(uint16_t number, std::vector<uint8_t> bytes) { shapes_[number] = std::move(bytes); }

  double getAbove() const override { return above_; }
  double getBelow() const override { return below_; }
  bool hasCharacter(uint16_t number) const override { return shapes_.count(number); }
  int getAvailableChars(std::vector<uint16_t>& numbers) const override;
  using OdFont::drawCharacter;
  // eKeyNotFound for a shape that isn't there.
  OdResult drawCharacter(uint16_t number, OdGePoint2d& moved, OdGiGeometry& out,
                         const OdTextProperties& properties = {}) const override;

 private:
  double above_, below_;
  std::map<uint16_t, std::vector<uint8_t>> shapes_;
};
