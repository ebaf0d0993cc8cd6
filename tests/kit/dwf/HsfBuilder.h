// Writes W3D streams for the tests, opcode by opcode.
#pragma once

#include <zlib.h>

#include "kit/dwf/HsfToolkit.h"

class HsfBuilder : public OdByteWriter {
 public:
  HsfBuilder() {
    text(";; HSF V14.00 \n");
    u8(TKE_File_Info);
    u32(0);
  }
  HsfBuilder& text(std::string_view s) { return put(s.data(), s.size()), *this; }
  HsfBuilder& name(std::string_view s) {
    u8(uint8_t(std::min<size_t>(s.size(), 255)));
    if (s.size() >= 255) u32(uint32_t(s.size()));
    return text(s);
  }
  HsfBuilder& floats(std::initializer_list<double> values) {
    for (double v : values) f32(float(v));
    return *this;
  }
  HsfBuilder& open(std::string_view segment) { return u8(TKE_Open_Segment), name(segment); }
  HsfBuilder& close() { return u8(TKE_Close_Segment), *this; }
  HsfBuilder& shell(const std::vector<OdGePoint3d>& points, const std::vector<int32_t>& faces) {
    u8(TKE_Shell);
    u16(0);  // plain form, finest level of detail
    u32(uint32_t(points.size()));
    for (const OdGePoint3d& p : points) floats({p.x, p.y, p.z});
    u32(uint32_t(faces.size()));
    for (int32_t v : faces) i32(v);
    return *this;
  }
  HsfBuilder& pack(const std::vector<uint8_t>& content) {
    u8(TKE_Start_Compression);
    uLongf size = compressBound(content.size());
    std::vector<uint8_t> packed(size);
    compress(packed.data(), &size, content.data(), content.size());
    put(packed.data(), size);
    return *this;
  }
};
