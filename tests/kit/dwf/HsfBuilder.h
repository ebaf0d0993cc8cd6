// Writes W3D streams for the tests, opcode by opcode, as real ones have them.
#pragma once

#include <zlib.h>

#include <string>

#include "kit/dwf/HsfToolkit.h"

class HsfBuilder : public OdByteWriter {
 public:
  HsfBuilder& text(std::string_view s) {
    put(s.data(), s.size());
    return *this;
  }
  HsfBuilder& data(std::initializer_list<uint8_t> values) {
    for (uint8_t v : values) u8(v);
    return *this;
  }
  HsfBuilder& op(TK_Opcode opcode) { return data({opcode}); }
  HsfBuilder& count(size_t n) {
    u32(uint32_t(n));
    return *this;
  }
  HsfBuilder& name(std::string_view s) {
    u8(uint8_t(std::min<size_t>(s.size(), 255)));
    if (s.size() >= 255) count(s.size());
    return text(s);
  }
  HsfBuilder& floats(std::initializer_list<double> values) {
    for (double v : values) f32(float(v));
    return *this;
  }
  HsfBuilder& open(std::string_view segment) {
    return op(TKE_Open_Segment).name(segment).op(TKE_Tag);
  }
  HsfBuilder& close() { return op(TKE_Close_Segment); }
  HsfBuilder& faceList(const std::vector<int8_t>& faces) {
    data({1}).count(1 + faces.size()).data({8}).put(faces.data(), faces.size());
    return *this;
  }
  // With plain points and a list that may have negative entries. Flags: 4 strips, 8 attributes
  // follow.
  HsfBuilder& shell(const std::vector<OdGePoint3d>& points, const std::vector<int8_t>& faces,
                    uint8_t flags = 0) {
    op(TKE_Shell).data({uint8_t(0x92 | flags), 4, 0, 0}).count(points.size());
    for (const OdGePoint3d& p : points) floats({p.x, p.y, p.z});
    return faceList(faces);
  }
  // Packed by connectivity, with attributes behind it. The lists have their contents as a number
  // before them.
  HsfBuilder& surface(const std::vector<uint8_t>& steps, const std::vector<uint32_t>& lists,
                      size_t points) {
    constexpr size_t kHead = 24, kRest = 8;
    const size_t padding = -steps.size() % 4, listSize = 4 * lists.size();
    op(TKE_Shell).data({0x58, 0, 5}).count(kHead + steps.size() + padding + listSize + kRest);
    data({2, 0, 0, 3}).count(steps.size()).count(listSize).count(kRest).count(points).count(kRest);
    put(steps.data(), steps.size());
    text(std::string(padding, 0)).put(lists.data(), listSize);
    text(std::string(kRest, 'x'));
    for (size_t i = 0; i < points; ++i) floats({double(i), 0, 0});
    return *this;
  }

  // The opcodes between the head of a stream and its end.
  std::vector<uint8_t> stream(bool isPacked = true) const {
    HsfBuilder all;
    all.text(";; HSF V12.15 ").data({0, TKE_File_Info, 0x06, 0x9a, 0, 0}).text(";W3D V01.00\n");
    all.op(TKE_File_Info).count(0);
    std::vector<uint8_t> content = bytes;
    if (isPacked) {
      all.op(TKE_Start_Compression);
      content.push_back(TKE_Stop_Compression);
      uLongf size = compressBound(content.size());
      std::vector<uint8_t> packed(size);
      compress(packed.data(), &size, content.data(), content.size());
      content.assign(packed.data(), packed.data() + size);
    }
    all.put(content.data(), content.size());
    return all.op(TKE_Termination).bytes;
  }
};
