// A resource font as a Unicode shape font.
#include <QSaveFile>
#include <algorithm>
#include <cmath>

#include "dgn/source/fonts/OdRscFont.h"
#include "kit/graphics/OdShapeFont.h"

namespace {

using Shape = OdShapeWriter;

// Builds the whole file in memory. The scale maps getAbove() to kLongestMove, so getAbove() must
// not be zero.
std::vector<uint8_t> shapeFontOf(const OdRscFontRecord& font) {
  const double scale = Shape::kLongestMove / font.getAbove();
  const double ratio = font.ratio(), line = font.lineAdvance();

  OdByteWriter out;
  out.put("AutoCAD-86 unifont 1.0\r\n\x1A", 25);
  // Room for the number of shapes, right behind the 25 bytes of the signature; it is patched at
  // the end, when the number is known.
  out.u16(0);
  uint16_t count = 0;
  const auto write = [&](uint16_t number, const std::vector<uint8_t>& definition) {
    // The count wraps to zero at the 65536th shape, which is refused, as is a definition whose
    // size doesn't fit 16 bits.
    if (!++count || definition.size() > UINT16_MAX) throw OdError(eStringTooLong);
    out.u16(number);
    out.u16(uint16_t(definition.size()));
    out.put(definition.data(), definition.size());
  };
  const auto finish = [&](uint16_t code, Shape& shape, double advance) {
    shape.moveTo(advance * ratio, 0);
    shape.moveTo(0, -line, true);
    shape.add({Shape::kEnd});
    write(code, shape.bytes);
  };

  // Shape 0 describes the font.
  const QByteArray name = font.name.toLatin1();
  std::vector<uint8_t> info(name.begin(), name.end());
  for (long v : {0L, Shape::kLongestMove, std::clamp(long(font.getBelow() * scale), 0L, 255L), 2L,
                 0L, 0L, 0L})
    info.push_back(uint8_t(v));
  write(0, info);

  bool hasSpace = false, hasLineFeed = false;
  for (const OdRscFontChar& c : font.chars) {
    // Number 0 is taken by the description of the font.
    if (!c.code) continue;
    hasSpace |= c.code == ' ';
    hasLineFeed |= c.code == '\n';
    Shape shape(scale);
    for (const OdRscFontChar::Stroke& stroke : c.strokes) {
      for (size_t i = 0; i < stroke.size(); ++i) {
        // The pen is up on the way to the first point and goes down there, so strokes aren't
        // joined to each other.
        if (!i) shape.add({Shape::kPenDown, Shape::kPenUp});
        shape.moveTo(stroke[i][0] * ratio, stroke[i][1] * ratio);
        if (!i) shape.add({Shape::kPenDown});
      }
      shape.add({Shape::kPenUp});
    }
    // A shape starts with the pen down, so without this the move over the advance would be drawn.
    if (c.strokes.empty()) shape.add({Shape::kPenUp});
    finish(c.code, shape, c.advance);
  }
  if (!hasSpace) {
    Shape shape(scale);
    shape.add({Shape::kPenDown, Shape::kPenUp});
    finish(' ', shape, font.missingWidth());
  }
  if (!hasLineFeed) {
    Shape shape(scale);
    shape.add({Shape::kPenDown, Shape::kPenUp});
    shape.moveTo(0, -line);
    shape.add({Shape::kEnd});
    write('\n', shape.bytes);
  }
  out.patch(25, count);
  return std::move(out.bytes);
}

}  // namespace

bool OdRscFont::writeRscFontAsShx(const OdString& path) const try {
  // Otherwise the scale would be a division by zero.
  if (!record_.getAbove()) return false;
  const std::vector<uint8_t> bytes = shapeFontOf(record_);
  const qint64 size = qint64(bytes.size());
  // QSaveFile writes beside the target and replaces it on commit, so a failed write leaves an
  // older file as it was.
  QSaveFile file(path);
  return file.open(QIODevice::WriteOnly) &&
         file.write(reinterpret_cast<const char*>(bytes.data()), size) == size && file.commit();
} catch (const OdError&) {
  return false;
}
