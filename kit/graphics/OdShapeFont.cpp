/*
 * Writes shapes as byte codes and plays them back as polylines. The writer tracks its position in
 * whole units, so rounding errors don't add up over many moves. Playback starts with the pen down
 * at the origin and hands out a line whenever the pen lifts and at the end.
 */
#include "kit/graphics/OdShapeFont.h"

#include <algorithm>
#include <cmath>

#include "kit/graphics/OdGiGeometry.h"

void OdShapeWriter::add(std::initializer_list<uint8_t> codes) {
  for (uint8_t code : codes) bytes.push_back(code);
  if (bytes.size() > UINT16_MAX) throw OdError(eStringTooLong);
}

void OdShapeWriter::moveTo(double x, double y, bool onlyIfVertical) {
  constexpr double kFarthest = double(kLongestMove) * UINT16_MAX;
  // Checked before rounding, and negated so that NaN fails too. Within this limit the products
  // below fit even a 32-bit long.
  if (!(std::hypot(x, y) * scale_ < kFarthest)) throw OdError(eStringTooLong);
  const long toX = std::lround(x * scale_), toY = std::lround(y * scale_);
  do {
    // A move to 300, 100 becomes the steps 127, 42, then 127, 42, then 46, 16. A move of no length
    // still writes one step.
    const long longer = std::max({std::labs(toX - x_), std::labs(toY - y_), kLongestMove});
    const long dx = (toX - x_) * kLongestMove / longer, dy = (toY - y_) * kLongestMove / longer;
    // The condition holds for one code only, so each step needs its own.
    if (onlyIfVertical) add({kOnlyIfVertical});
    add({kMove, uint8_t(dx), uint8_t(dy)});
    x_ += dx;
    y_ += dy;
  } while (x_ != toX || y_ != toY);
}

int OdShapeFont::getAvailableChars(std::vector<uint16_t>& numbers) const {
  numbers.clear();
  for (const auto& shape : shapes_) numbers.push_back(shape.first);
  return int(numbers.size());
}

OdResult OdShapeFont::drawCharacter(uint16_t number, OdGePoint2d& moved, OdGiGeometry& out,
                                    const OdTextProperties& properties) const {
  moved = {};
  const auto shape = shapes_.find(number);
  if (shape == shapes_.end()) return eKeyNotFound;
  OdByteReader in(shape->second);
  while (in.u8()) continue;  // the name

  std::vector<OdGePoint3d> line{OdGePoint3d()};  // since the pen came down
  const auto lift = [&] {
    if (line.size() > 1) out.polyline(int(line.size()), line.data());
    line.clear();
  };
  bool isSkipped = false;
  while (const uint8_t code = in.u8()) {
    if (code == OdShapeWriter::kPenUp) lift();
    if (code == OdShapeWriter::kPenDown && line.empty()) line.emplace_back(moved);
    if (code == OdShapeWriter::kMove) {
      // Read even when the move is skipped, or its two bytes would be taken for codes.
      const int8_t dx = int8_t(in.u8()), dy = int8_t(in.u8());
      if (!isSkipped) moved = moved + OdGeVector2d(dx, dy);
      if (!isSkipped && !line.empty()) line.emplace_back(moved);
    }
    isSkipped = code == OdShapeWriter::kOnlyIfVertical && !properties.vertical;
  }
  lift();
  return eOk;
}
