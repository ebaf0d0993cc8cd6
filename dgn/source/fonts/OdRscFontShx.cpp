// A resource font as a Unicode shape font.
#include <QSaveFile>
#include <algorithm>
#include <cmath>

#include "dgn/source/fonts/OdRscFont.h"

namespace {

enum Code : uint8_t { kEnd = 0, kPenDown = 1, kPenUp = 2, kMove = 8, kOnlyIfVertical = 14 };
constexpr long kLongestMove = 127;  // also the height of the letters

// The definition of one letter, which begins with its empty name.
class Shape {
 public:
  explicit Shape(double scale) : scale_(scale) {}
  std::vector<uint8_t> bytes{0};

  void add(std::initializer_list<uint8_t> codes) {
    for (uint8_t code : codes) bytes.push_back(code);
    if (bytes.size() > UINT16_MAX) throw OdError(eStringTooLong);
  }
  void moveTo(double x, double y, bool onlyIfVertical = false) {
    const long toX = std::lround(x * scale_), toY = std::lround(y * scale_);
    do {
      const long longer = std::max({std::labs(toX - x_), std::labs(toY - y_), kLongestMove});
      const long dx = (toX - x_) * kLongestMove / longer, dy = (toY - y_) * kLongestMove / longer;
      if (onlyIfVertical) add({kOnlyIfVertical});
      add({kMove, uint8_t(dx), uint8_t(dy)});
      x_ += dx, y_ += dy;
    } while (x_ != toX || y_ != toY);
  }

 private:
  double scale_;
  long x_ = 0, y_ = 0;
};

std::vector<uint8_t> shapeFontOf(const OdRscFontRecord& font) {
  const double scale = kLongestMove / font.getAbove();
  const double ratio = font.ascent && font.glyphUnits ? double(font.ascent) / font.glyphUnits : 1;
  const double line = font.ascent ? font.ascent : font.cellHeight;

  OdByteWriter out;
  out.put("AutoCAD-86 unifont 1.0\r\n\x1A", 25);
  out.u16(0);
  uint16_t count = 0;
  const auto write = [&](uint16_t number, const std::vector<uint8_t>& definition) {
    if (!++count || definition.size() > UINT16_MAX) throw OdError(eStringTooLong);
    out.u16(number);
    out.u16(uint16_t(definition.size()));
    out.put(definition.data(), definition.size());
  };
  const auto finish = [&](uint16_t code, Shape& shape, double advance) {
    shape.moveTo(advance * ratio, 0);
    shape.moveTo(0, -line, true);
    shape.add({kEnd});
    write(code, shape.bytes);
  };

  // Shape 0 describes the font.
  const QByteArray name = font.name.toLatin1();
  std::vector<uint8_t> info(name.begin(), name.end());
  for (long v :
       {0L, kLongestMove, std::clamp(long(font.getBelow() * scale), 0L, 255L), 2L, 0L, 0L, 0L})
    info.push_back(uint8_t(v));
  write(0, info);

  bool hasSpace = false, hasLineFeed = false;
  for (const OdRscFontChar& c : font.chars) {
    if (!c.code) continue;
    hasSpace |= c.code == ' ', hasLineFeed |= c.code == '\n';
    Shape shape(scale);
    for (const OdRscFontChar::Stroke& stroke : c.strokes) {
      for (size_t i = 0; i < stroke.size(); ++i) {
        if (!i) shape.add({kPenDown, kPenUp});
        shape.moveTo(stroke[i][0] * ratio, stroke[i][1] * ratio);
        if (!i) shape.add({kPenDown});
      }
      shape.add({kPenUp});
    }
    if (c.strokes.empty()) shape.add({kPenUp});
    finish(c.code, shape, c.advance);
  }
  if (!hasSpace) {
    Shape shape(scale);
    shape.add({kPenDown, kPenUp});
    finish(' ', shape,
           font.spaceWidth  ? font.spaceWidth
           : font.charWidth ? font.charWidth
                            : font.glyphUnits);
  }
  if (!hasLineFeed) {
    Shape shape(scale);
    shape.add({kPenDown, kPenUp});
    shape.moveTo(0, -line);
    shape.add({kEnd});
    write('\n', shape.bytes);
  }
  out.patch(25, count);
  return std::move(out.bytes);
}

}  // namespace

bool writeRscFontAsShx(const OdRscFontRecord& font, const OdString& path) try {
  if (!font.getAbove()) return false;
  const std::vector<uint8_t> bytes = shapeFontOf(font);
  const qint64 size = qint64(bytes.size());
  QSaveFile file(path);
  return file.open(QIODevice::WriteOnly) &&
         file.write(reinterpret_cast<const char*>(bytes.data()), size) == size && file.commit();
} catch (const OdError&) {
  return false;
}
