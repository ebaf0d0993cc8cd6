/*
 * Turns the bytes of a W2D stream into objects, which next() returns one by one. The first byte
 * chooses the way: an opening parenthesis leads to a textual list, an opening brace to a binary
 * object with a size, and other bytes to a code with its operands right behind it. Codes carry no
 * length, so each case must read exactly its own operands or the next object starts at the wrong
 * byte. Members such as at_, node_, font_ and colorMap_ carry over between objects, so the stream
 * has to be read in order.
 */
#include "kit/dwf/W2dParser.h"

#include "kit/dwf/W2dGroup3.h"

namespace {

// Binary objects: {size, number, ...}. 2 to 13 are the images.
enum : uint16_t { kColorMap = 0x01, kLzPacked = 0x10, kZlibPacked = 0x11 };
// The heads of the blocks that some streams are divided into, a number for each kind of block.
enum : uint16_t { kFirstBlock = 0x12, kThumbnailBlock = 0x15, kLastBlock = 0x27 };

// Formats that bring their own colours inside the picture. Indexed isn't among them, as it uses
// the colour map of the stream.
bool hasColorMap(int format) {
  switch (format) {
    case WT_Raster::Bitonal_Mapped:
    case WT_Raster::Group3X_Mapped:
    case WT_Raster::Mapped:
    case WT_Raster::Group4X_Mapped:
      return true;
    default:
      return false;
  }
}

}  // namespace

W2dParser::ObjectPtr W2dParser::next() {
  for (;;) {
    const int c = in_.peek();
    // peek() is negative at the end. Running out of bytes is an error here, not a null result.
    if (c < 0) throw OdError("the stream ends before the drawing does");
    in_.u8();
    switch (c) {
      case ' ':
      case '\t':
      case '\r':
      case '\n':
      case '}':  // behind packed objects
        continue;
      case '(':
        return readList();
      case '{':
        // Null means that there is nothing to hand on, after a switch to packed data or a damaged
        // picture, so the loop goes on with the next byte.
        if (ObjectPtr o = readBinary()) return o;
        continue;
      default:
        return readByteCode(uint8_t(c));
    }
  }
}

// The code itself is already read. Many shapes come in three forms: a control or high byte for
// 16-bit operands, a small letter for 32-bit ones and a capital for text.
W2dParser::ObjectPtr W2dParser::readByteCode(uint8_t code) {
  switch (code) {
    case 0x0C:
      return shape<WT_Polyline>(points<int16_t>(2));
    case 'l':
      return shape<WT_Polyline>(points<int32_t>(2));
    case 'L': {
      const WT_Logical_Point from = textPoint();
      return shape<WT_Polyline>({from, textPoint()});
    }
    case 0x10:
      return line(points<int16_t>(count()));
    case 'p':
      return line(points<int32_t>(count()));
    case 'P':
      return line(textPoints());
    case 0x14:
      return shape<WT_Polytriangle>(points<int16_t>(count()));
    case 't':
      return shape<WT_Polytriangle>(points<int32_t>(count()));
    case 'T':
      return shape<WT_Polytriangle>(textPoints());
    case 0x8D:
      return shape<WT_Polymarker>(points<int16_t>(count()));
    case 'm':
      return shape<WT_Polymarker>(points<int32_t>(count()));
    case 'M':
      return shape<WT_Polymarker>(textPoints());
    case 0x07:
      return shaded<WT_Gouraud_Polytriangle, int16_t>();
    case 'g':
      return shaded<WT_Gouraud_Polytriangle, int32_t>();
    case 0x11:
      return shaded<WT_Gouraud_Polyline, int16_t>();
    case 'q':
      return shaded<WT_Gouraud_Polyline, int32_t>();
    case 0x0B:
      return contours<int16_t>();
    case 'k':
      return contours<int32_t>();

    case 0x12: {
      const WT_Logical_Point center = point<int16_t>();
      // Unsigned, so a 16-bit radius reaches 65535.
      const int32_t radius = in_.take(2).u16();
      return ellipse(center, radius, radius);
    }
    case 'r': {
      const WT_Logical_Point center = point<int32_t>();
      const int32_t radius = in_.take(4).i32();
      return ellipse(center, radius, radius);
    }
    case 'R': {
      const WT_Logical_Point center = textPoint();
      const int32_t radius = textInteger();
      return ellipse(center, radius, radius);
    }
    case 0x92: {
      const WT_Logical_Point center = point<int32_t>();
      OdByteReader r = in_.take(8);
      const int32_t radius = r.i32();
      // Read ahead of the call because C++ leaves the order of arguments open; only the last
      // operand may be read inside it.
      const uint16_t start = r.u16();
      return ellipse(center, radius, radius, start, r.u16());
    }
    case 0x05:
    case 'e': {
      const WT_Logical_Point center = code == 'e' ? point<int32_t>() : point<int16_t>();
      // Two axes and three 16-bit angles: 4 + 4 + 6 bytes for 'e', 2 + 2 + 6 for the short form.
      OdByteReader r = in_.take(code == 'e' ? 14 : 10);
      const int32_t major = code == 'e' ? r.i32() : r.u16();
      const int32_t minor = code == 'e' ? r.i32() : r.u16();
      const uint16_t start = r.u16(), end = r.u16();
      return ellipse(center, major, minor, start, end, r.u16());
    }
    case 'E': {
      const WT_Logical_Point center = textPoint();
      const int32_t major = textInteger();
      return ellipse(center, major, textInteger());
    }

    case 'x':
      return text(false);
    case 0x18:
      return text(true);
    case 0x06:
      return font();

    case 0x03:
      return color(rgba(in_.take(4)));
    case 'c': {
      const int index = in_.u8();
      // The index is kept beside the colour that it stands for now.
      return color(mapped(index), index);
    }
    case 'C': {
      const int index = textInteger();
      return color(mapped(index), index);
    }
    case 'F':
      return fill(true);
    case 'f':
      return fill(false);
    case 'V':
      return visibility(true);
    case 'v':
      return visibility(false);
    case 0xAC:
      return layer(count());
    case 0x17:
      return lineWeight(in_.take(4).i32());
    case 0xCC:
      return linePattern(count());
    case 'N':
      return node(in_.take(4).i32());
    case 'n':
      // A signed step from the current node, added as unsigned so that it wraps where int32_t
      // would overflow: 100 and -3 give 97.
      return node(int32_t(uint32_t(node_) + uint32_t(in_.take(2).i16())));
    case 0x0E:
      return node(int32_t(uint32_t(node_) + 1));

    case 'O': {
      OdByteReader r = in_.take(8);
      // Nothing is drawn, but the origin replaces the last point. It is stored as it stands, not
      // added to the old one.
      at_.x = r.i32();
      at_.y = r.i32();
      return other("Origin");
    }
    case 's':
      // The size isn't kept, but its bytes must be read to reach the next object.
      in_.take(4);
      return other("Marker size");
    case 'S':
      textInteger();
      return other("Marker size");
    case 0x87:
      count();
      return other("Marker");
    case 'G':
      textInteger();
      return other("Marker");
    default:
      // Without a length there is no way to step over an unknown code, so reading can't go on.
      // Unknown binary objects can be skipped by their size.
      throw OdError(odFormat("no object begins with 0x%02X", code));
  }
}

W2dParser::ObjectPtr W2dParser::text(bool withOptions) {
  auto o = std::make_unique<WT_Text>();
  o->position = point<int32_t>();
  o->string = w2dString(in_);
  if (!withOptions) return o;
  // Over- and underscored places; all counts here are one too high, as 0 leads to a larger count.
  for (int list = 0; list < 2; ++list)
    for (int32_t n = count(); n > 1; --n) count();
  o->quad.emplace();
  for (WT_Logical_Point& corner : *o->quad) corner = point<int32_t>();
  in_.skip(uint64_t(count() - 1));
  return o;
}

W2dParser::ObjectPtr W2dParser::font() {
  // One bit for each field that follows, in the order of the tests below, which therefore can't be
  // changed. 0x021 means a name and then a height. Fields not mentioned keep their value from the
  // font before, as font_ lives on between calls.
  const uint16_t fields = in_.take(2).u16();
  if (fields & 0x001) font_.name = w2dString(in_);
  if (fields & 0x002) font_.charset = in_.u8();
  if (fields & 0x004) font_.pitch = in_.u8();
  if (fields & 0x008) font_.family = in_.u8();
  if (fields & 0x010) {
    const uint8_t style = in_.u8();
    font_.bold = style & 1;
    font_.italic = style & 2;
    font_.underlined = style & 4;
  }
  if (fields & 0x020) font_.height = in_.take(4).i32();
  if (fields & 0x040) font_.rotation = in_.take(2).u16();
  if (fields & 0x080) font_.widthScale = in_.take(2).u16();
  if (fields & 0x100) font_.spacing = in_.take(2).u16();
  if (fields & 0x200) font_.oblique = in_.take(2).u16();
  if (fields & 0x400) font_.flags = in_.take(4).u32();
  // A copy, so later changes to font_ don't reach fonts already handed out.
  return std::make_unique<WT_Font>(font_);
}

W2dParser::ObjectPtr W2dParser::readBinary() {
  const uint32_t size = in_.take(4).u32();
  const uint16_t number = in_.take(2).u16();
  if (number == kZlibPacked) {
    // From here on in_ delivers the unpacked bytes, and next() reads objects from them as before.
    in_.unpack();
    return nullptr;
  }
  if (number == kLzPacked) throw OdError("packed in a way that is no longer in use");
  // size includes the two bytes of the number. Below 2, the subtractions that follow would wrap to
  // about four thousand million.
  if (size < 2) throw OdError("a binary object without size");
  const int format = number;
  // 2 to 9, 12 and 13; 10 and 11 are no pictures and end up as unknown.
  const bool image = (format >= WT_Raster::Bitonal_Mapped && format <= WT_Raster::Group4) ||
                     format == WT_Raster::PNG || format == WT_Raster::Group4X_Mapped;
  if (image) {
    // Taken whole before it is decoded: if makeImage() throws, the stream already stands behind
    // the picture and reading goes on. A stream too short for the content isn't caught here.
    const OdByteReader content = in_.take(size - 2);
    try {
      return makeImage(format, content);
    } catch (const OdError& e) {
      qWarning("W2dParser: %s", e.what());
      file_.addLoss("damaged pictures are left out");
      return nullptr;
    }
  }
  if (number == kColorMap) {
    OdByteReader r = in_.take(size - 2);
    // Kept for Indexed pictures that follow, while the caller gets a copy.
    colorMap_.colors = colors(r);
    return std::make_unique<WT_Color_Map>(colorMap_);
  }
  in_.skip(size - 2);
  if (number >= kFirstBlock && number <= kLastBlock)
    return make<WT_BlockRef>(
        [&](WT_BlockRef& o) { o.format = number == kThumbnailBlock ? "Thumbnail" : ""; });
  return unknown(odFormat("binary %d", number));
}

W2dParser::ObjectPtr W2dParser::makeImage(int format, OdByteReader r) {
  const auto fill = [&](WT_Raster& o) {
    o.format = format;
    o.columns = r.u16();
    o.rows = r.u16();
    // Whoever passes over a picture must know where it goes on: so its corners stand for themselves
    // and leave the last point alone.
    for (WT_Logical_Point* corner : {&o.min, &o.max}) {
      corner->x = r.i32();
      corner->y = r.i32();
    }
    o.identifier = r.i32();
    if (hasColorMap(format)) o.colorMap = colors(r);
    // Copied, so a later colour map doesn't change this picture.
    if (format == WT_Raster::Indexed) o.colorMap = colorMap_.colors;
    OdByteReader data = r.part(r.u32());
    o.data.assign(data.data(), data.data() + data.size());
    if (format == WT_Raster::Group3X_Mapped) {
      o.data = w2dUnpackGroup3(o.data, o.columns, o.rows);
      // The data is now a plain bitmap, so users of the object don't meet Group3X_Mapped.
      o.format = WT_Raster::Bitonal_Mapped;
    }
  };
  // Formats 2 to 8 become WT_Image; 9, 12 and 13 become WT_PNG_Group4_Image.
  return format <= WT_Raster::JPEG ? make<WT_Image>(fill) : make<WT_PNG_Group4_Image>(fill);
}
