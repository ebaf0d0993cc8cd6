// Turns the bytes of a W2D stream into its objects. Part of WT_File.
#pragma once

#include <map>

#include "kit/dwf/W2dFile.h"
#include "kit/dwf/W2dList.h"

// Much of what one object says counts for the next: the last point, the fill mode, the colour map,
// the font, the line style, and the names and links told by number. So the stream has to be read
// in order, and an object passed over unread would misplace or misname what follows.
class W2dParser {
 public:
  // Damaged objects that can be passed over are named to the file.
  W2dParser(WT_File& file, DWFInputStream& stream) : file_(file), in_(stream) {}
  using ObjectPtr = std::unique_ptr<WT_Object>;
  ObjectPtr next();  // none at the end of the drawing

 private:
  ObjectPtr readByteCode(uint8_t code);
  ObjectPtr readBinary();
  ObjectPtr readList();
  ObjectPtr makeImage(int format, OdByteReader r);

  // One byte covers 1 to 255. A zero byte announces two more, added to 256: 0 and then 44 make
  // 300. So the result is never 0.
  int32_t count() {
    const uint8_t n = in_.u8();
    return n ? n : 256 + in_.take(2).u16();
  }
  // Binary coordinates are relative to the point before them, whatever object that was in.
  template <class T>
  WT_Logical_Point relative(OdByteReader r) {
    T d[2];
    // Copied out, since the bytes need not be aligned for T. r has to hold two of them.
    std::memcpy(d, r.data(), sizeof d);
    // Summed as unsigned, where overflow wraps instead of being undefined. A negative step still
    // works: 3 and -5 give -2. The result stays in at_ as the base of the next point.
    at_.x = int32_t(uint32_t(at_.x) + uint32_t(d[0]));
    at_.y = int32_t(uint32_t(at_.y) + uint32_t(d[1]));
    return at_;
  }
  template <class T>
  WT_Logical_Point point() {
    return relative<T>(in_.take(2 * sizeof(T)));
  }
  template <class T>
  WT_Point_Set points(int32_t n) {
    // The size is multiplied in 64 bits so that it can't wrap. n must not be negative, or the cast
    // makes it huge.
    OdByteReader r = in_.take(uint64_t(n) * 2 * sizeof(T));
    WT_Point_Set points;
    points.reserve(size_t(n));
    while (!r.atEnd()) points.push_back(relative<T>(r.part(2 * sizeof(T))));
    return points;
  }
  // Textual coordinates are absolute.
  WT_Logical_Point textPoint() {
    const int32_t x = textInteger();
    return {x, textInteger()};
  }
  WT_Point_Set textPoints() {
    WT_Point_Set points;
    for (int32_t n = textInteger(); n > 0; --n) points.push_back(textPoint());
    return points;
  }
  int32_t textInteger() {
    W2dItem item;
    item.word = w2dWord(in_);
    return item.integer();
  }

  template <class T, class Fill>
  static ObjectPtr make(Fill fill) {
    auto o = std::make_unique<T>();
    fill(*o);
    return o;
  }
  template <class T>
  static ObjectPtr shape(WT_Point_Set points) {
    return make<T>([&](T& o) { o.points = std::move(points); });
  }
  ObjectPtr line(WT_Point_Set points) {
    // The fill mode of the moment decides whether the same points become an area or a line; a
    // later change leaves the object as it is.
    return fill_ ? shape<WT_Polygon>(std::move(points)) : shape<WT_Polyline>(std::move(points));
  }
  template <class T, class Unit>
  ObjectPtr shaded() {
    auto o = std::make_unique<T>();
    for (int32_t n = count(); n > 0; --n) {
      // Points and colours alternate in the stream, and both lists grow together, so colour i
      // belongs to point i.
      o->points.push_back(point<Unit>());
      o->colors.push_back(rgba(in_.take(4)));
    }
    return o;
  }
  template <class Unit>
  ObjectPtr contours() {
    auto o = std::make_unique<WT_Contour_Set>();
    std::vector<int32_t> counts;
    counts.resize(size_t(count()));
    // The sizes of the contours come before the first point, hence two passes: 2, 4, 3 means two
    // contours, of 4 and then 3 points.
    for (int32_t& n : counts) n = count();
    for (int32_t n : counts) o->contours.push_back(points<Unit>(n));
    return o;
  }
  ObjectPtr ellipse(WT_Logical_Point center, int32_t major, int32_t minor, uint16_t start = 0,
                    uint16_t end = 0, uint16_t tilt = 0) {
    const auto fill = [&](WT_Ellipse& o) {
      o.center = center;
      o.major = major;
      o.minor = minor;
      o.start = start;
      o.end = end;
      o.tilt = tilt;
    };
    return fill_ ? make<WT_Filled_Ellipse>(fill) : make<WT_Outline_Ellipse>(fill);
  }
  ObjectPtr text(bool withOptions);
  ObjectPtr font();
  ObjectPtr font(const W2dArguments& options);
  ObjectPtr links(W2dArguments items);

  static WT_RGBA32 rgba(OdByteReader r) {
    WT_RGBA32 c;
    for (uint8_t* part : {&c.r, &c.g, &c.b, &c.a}) *part = r.u8();
    return c;
  }
  static std::vector<WT_RGBA32> colors(OdByteReader& r) {
    // A zero byte stands for 256 colours. r is the caller's own reader and ends up behind them.
    const int n = r.u8();
    std::vector<WT_RGBA32> colors;
    for (int i = 0; i < (n ? n : 256); ++i) colors.push_back(rgba(r.part(4)));
    return colors;
  }
  // An index outside the map, negative ones included, gives a default colour.
  WT_RGBA32 mapped(int index) const {
    return index >= 0 && size_t(index) < colorMap_.colors.size() ? colorMap_.colors[size_t(index)]
                                                                 : WT_RGBA32();
  }
  static ObjectPtr color(const WT_RGBA32& rgba, int index = -1) {
    return make<WT_Color>([&](WT_Color& o) {
      o.rgba = rgba;
      o.index = index;
    });
  }
  ObjectPtr fill(bool on) {
    // Kept for line() and ellipse(), which choose between filled and outlined objects by it.
    fill_ = on;
    return make<WT_Fill>([&](WT_Fill& o) { o.on = on; });
  }
  static ObjectPtr visibility(bool on) {
    return make<WT_Visibility>([&](WT_Visibility& o) { o.on = on; });
  }
  static ObjectPtr lineWeight(int32_t weight) {
    return make<WT_Line_Weight>([&](WT_Line_Weight& o) { o.weight = weight; });
  }
  static ObjectPtr linePattern(int32_t pattern) {
    return make<WT_Line_Pattern>([&](WT_Line_Pattern& o) { o.pattern = pattern; });
  }
  ObjectPtr layer(int32_t number) {
    return make<WT_Layer>([&](WT_Layer& o) {
      o.number = number;
      o.name = layerNames_[number];
    });
  }
  ObjectPtr node(int32_t number) {
    node_ = number;
    return make<WT_Object_Node>([&](WT_Object_Node& o) {
      o.number = number;
      o.name = nodeNames_[number];
    });
  }
  static ObjectPtr other(const OdString& name) {
    return make<WT_Other>([&](WT_Other& o) { o.name = name; });
  }
  ObjectPtr unknown(const OdString& name) {
    file_.addLoss("objects of the kind \"" + name + "\" are left out");
    return other(name);
  }

  WT_File& file_;
  W2dInput in_;
  WT_Logical_Point at_;
  bool fill_ = false;
  WT_Color_Map colorMap_;
  // Of these a stream tells only what changes.
  WT_Font font_;
  WT_Line_Style lineStyle_;
  int32_t node_ = -1;
  // Filled when a number comes with a name, and looked up when it comes alone.
  std::map<int32_t, OdString> layerNames_, nodeNames_;
  std::map<int32_t, WT_URL::Item> links_;
};
