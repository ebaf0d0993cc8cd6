#include "kit/dwf/W2dInput.h"

#include <zlib.h>

#include <algorithm>

#include "kit/runtime/OdLimits.h"

namespace {

constexpr size_t kBlock = 1 << 16;
constexpr size_t kWindow = 1 << 15;  // how far back packed data can refer

// Streams may be packed with a dictionary that their writers share: words of the format itself.
// Only these pieces of it are known, by their distance from its end; the checksum of every stream
// that needs no others proves them.
constexpr uint32_t kDictionaryId = 0x5CBC15B9;
struct Piece {
  int fromEnd;
  std::string_view bytes;
};
using namespace std::string_view_literals;
constexpr Piece kDictionary[] = {
    {11475, "Dash"sv},           {11463, "(LineStyle ("sv}, {11405, "\0\0\0\0\0"sv},
    {10501, "\xff\xff\0\0\0"sv}, {10395, "\xff\0\0\xff"sv}, {10354, "round"sv},
    {10206, "g' '"sv},           {10178, "(Layer "sv},      {10166, "Cap "sv},
    {10161, "LineJoin "sv},      {10109, "ion "sv},
};

std::vector<uint8_t> dictionary(uint32_t id, uint8_t unknown) {
  std::vector<uint8_t> window(kWindow, unknown);
  if (id == kDictionaryId)
    for (const Piece& p : kDictionary)
      std::copy(p.bytes.begin(), p.bytes.end(), window.end() - p.fromEnd);
  return window;
}

struct Inflated {
  std::vector<uint8_t> bytes;
  uint64_t used = 0;  // of the input
  bool complete = false;
};

// Deflated data without the zlib frame.
Inflated inflateAll(OdByteReader in, const std::vector<uint8_t>& dictionary, uint64_t limit) {
  z_stream z{};
  if (inflateInit2(&z, -15) != Z_OK) throw OdError(eOutOfMemory);
  const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&z, inflateEnd);
  if (!dictionary.empty()) inflateSetDictionary(&z, dictionary.data(), uInt(dictionary.size()));
  z.next_in = const_cast<uint8_t*>(in.data());
  z.avail_in = uInt(in.size());
  Inflated result;
  int status = Z_OK;
  for (uint64_t size = 0; status == Z_OK && size < limit;) {
    result.bytes.resize(size + kBlock);
    z.next_out = result.bytes.data() + size;
    z.avail_out = kBlock;
    status = inflate(&z, Z_NO_FLUSH);
    size += kBlock - z.avail_out;
    result.bytes.resize(size);
  }
  result.used = in.size() - z.avail_in;
  result.complete = status == Z_STREAM_END;
  return result;
}

}  // namespace

bool W2dInput::more(uint64_t n) {
  std::copy(buffer_.begin() + pos_, buffer_.begin() + size_, buffer_.begin());
  size_ -= pos_;
  pos_ = 0;
  while (size_ < n)
    if (!refill()) return false;
  return true;
}

size_t W2dInput::refill() {
  if (!damage_.isEmpty()) throw OdError(damage_, eEndOfFile);
  if (buffer_.size() < size_ + kBlock) buffer_.resize(std::max(size_ + kBlock, buffer_.size() * 2));
  const size_t n = source_.read(buffer_.data() + size_, kBlock);
  size_ += n;
  return n;
}

void W2dInput::skip(uint64_t n) {
  const uint64_t here = std::min<uint64_t>(n, size_ - pos_);
  pos_ += here;
  n -= here;
  if (n > source_.available() || (n && !damage_.isEmpty())) throw OdError(eEndOfFile);
  if (n) source_.seek(1, int64_t(n));
}

void W2dInput::unpack() {
  while (size_ - pos_ < OdLimits::kDwfUnpacked && refill()) {
  }
  OdByteReader in(buffer_.data() + pos_, size_ - pos_);
  const uint8_t method = in.u8(), flags = in.u8();
  if ((method & 15) != Z_DEFLATED || (method << 8 | flags) % 31)
    throw OdError("damaged packed data");
  const auto bigEndian = [&] {
    uint32_t v = 0;
    for (int i = 0; i < 4; ++i) v = v << 8 | in.u8();
    return v;
  };
  const uint64_t limit = OdLimits::kDwfUnpacked - unpacked_;
  Inflated content;
  if (flags & 0x20) {
    // Unpacked twice, with different bytes in place of the unknown ones: where the two results
    // part, the content can't be told. Behind a window's length nothing refers to the dictionary
    // any more.
    const uint32_t id = bigEndian();
    in = in.slice(in.tell(), in.left());
    content = inflateAll(in, dictionary(id, 0x00), limit);
    const Inflated other = inflateAll(in, dictionary(id, 0xff), kWindow);
    const size_t known = size_t(std::mismatch(other.bytes.begin(), other.bytes.end(),
                                              content.bytes.begin(), content.bytes.end())
                                    .first -
                                other.bytes.begin());
    if (known < other.bytes.size()) {
      content.bytes.resize(known);
      damage_ = kW2dUnknownPacking;
    }
  } else {
    in = in.slice(in.tell(), in.left());
    content = inflateAll(in, {}, limit);
  }
  in.seek(content.used);
  unpacked_ += content.bytes.size();
  if (damage_.isEmpty()) {
    if (unpacked_ >= OdLimits::kDwfUnpacked)
      damage_ = "unpacks to more than a drawing holds";
    else if (!content.complete || in.left() < 4 ||
             bigEndian() !=
                 adler32(adler32(0, nullptr, 0), content.bytes.data(), uInt(content.bytes.size())))
      damage_ = "damaged packed data";
    else
      content.bytes.insert(content.bytes.end(), in.data() + in.tell(), in.data() + in.size());
  }
  buffer_ = std::move(content.bytes);
  size_ = buffer_.size();
  pos_ = 0;
}
