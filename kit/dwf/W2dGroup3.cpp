/*
 * Unpacks facsimile pictures into rows of one bit per pixel. codes() turns the code tables into
 * one map per colour, Bits reads runs from the packed data with them, and unpack() paints the runs
 * into rows, switching colour after each. w2dUnpackGroup3() tries this with rows packed back to
 * back and, if that raises an error, again with rows that start at whole bytes.
 */
#include "kit/dwf/W2dGroup3.h"

#include <array>
#include <map>
#include <string_view>

#include "kit/dwf/DWFStream.h"
#include "kit/runtime/OdLimits.h"

namespace {

// The codes of facsimile group 3, one-dimensional: for runs of 0 to 63 pixels, then for 64, 128 and
// so on up to 1728, which another code always follows; beyond that both colours share theirs.
constexpr char kWhite[] =
    "00110101 000111 0111 1000 1011 1100 1110 1111 10011 10100 00111 01000 001000 000011 110100 "
    "110101 101010 101011 0100111 0001100 0001000 0010111 0000011 0000100 0101000 0101011 "
    "0010011 0100100 0011000 00000010 00000011 00011010 00011011 00010010 00010011 00010100 "
    "00010101 00010110 00010111 00101000 00101001 00101010 00101011 00101100 00101101 00000100 "
    "00000101 00001010 00001011 01010010 01010011 01010100 01010101 00100100 00100101 01011000 "
    "01011001 01011010 01011011 01001010 01001011 00110010 00110011 00110100 11011 10010 010111 "
    "0110111 00110110 00110111 01100100 01100101 01101000 01100111 011001100 011001101 "
    "011010010 011010011 011010100 011010101 011010110 011010111 011011000 011011001 011011010 "
    "011011011 010011000 010011001 010011010 011000 010011011 ";
constexpr char kBlack[] =
    "0000110111 010 11 10 011 0011 0010 00011 000101 000100 0000100 0000101 0000111 00000100 "
    "00000111 000011000 0000010111 0000011000 0000001000 00001100111 00001101000 00001101100 "
    "00000110111 00000101000 00000010111 00000011000 000011001010 000011001011 000011001100 "
    "000011001101 000001101000 000001101001 000001101010 000001101011 000011010010 000011010011 "
    "000011010100 000011010101 000011010110 000011010111 000001101100 000001101101 000011011010 "
    "000011011011 000001010100 000001010101 000001010110 000001010111 000001100100 000001100101 "
    "000001010010 000001010011 000000100100 000000110111 000000111000 000000100111 000000101000 "
    "000001011000 000001011001 000000101011 000000101100 000001011010 000001100110 000001100111 "
    "0000001111 000011001000 000011001001 000001011011 000000110011 000000110100 000000110101 "
    "0000001101100 0000001101101 0000001001010 0000001001011 0000001001100 0000001001101 "
    "0000001110010 0000001110011 0000001110100 0000001110101 0000001110110 0000001110111 "
    "0000001010010 0000001010011 0000001010100 0000001010101 0000001011010 0000001011011 "
    "0000001100100 0000001100101 ";
constexpr char kLong[] =
    "00000001000 00000001100 00000001101 000000010010 000000010011 000000010100 000000010101 "
    "000000010110 000000010111 000000011100 000000011101 000000011110 000000011111 ";

constexpr int kMaxBits = 13;

using Codes = std::map<int, int>;  // the bits behind a leading one, to the run

// A code's place in the text gives its run: index 10 is 10 pixels, index 66 is 64 * 3 = 192. The
// leading one keeps zeros in front apart: 0111 becomes 23 and 00111 becomes 39. A code is stored
// at the space behind it, so the last one needs a space too.
void addCodes(Codes& codes, std::string_view text, int index) {
  int bits = 1;
  for (char c : text) {
    if (c != ' ') {
      bits = bits << 1 | (c - '0');
      continue;
    }
    codes[bits] = index < 64 ? index : 64 * (index - 63);
    ++index;
    bits = 1;
  }
}

const std::array<Codes, 2>& codes() {
  static const std::array<Codes, 2> both = [] {
    std::array<Codes, 2> c;
    addCodes(c[0], kWhite, 0);
    addCodes(c[1], kBlack, 0);
    // Each colour's table holds 64 + 27 = 91 codes, so the shared ones go on at index 91, which is
    // 64 * 28 = 1792 pixels.
    for (Codes& own : c) addCodes(own, kLong, 91);
    return c;
  }();
  return both;
}

class Bits {
 public:
  explicit Bits(const std::vector<uint8_t>& data) : data_(data) {}
  // 200 white pixels come as 010111 for 192, then 10011 for 8: a part below 64 ends the run, even
  // if it is 0.
  int run(bool black) {
    const Codes& own = codes()[black];
    int total = 0, part;
    do {
      int bits = 1;
      Codes::const_iterator found;
      do {
        // The leading one reaches bit 13 after 13 bits; no code is longer, so a miss by then is
        // damage.
        if (at_ == 8 * data_.size() || bits >> kMaxBits)
          throw OdError("a damaged facsimile picture");
        bits = bits << 1 | (data_[at_ / 8] >> (7 - at_ % 8) & 1);
        ++at_;
        found = own.find(bits);
      } while (found == own.end());
      part = found->second;
      total += part;
    } while (part >= 64);
    return total;
  }
  // Rounds up: 13 becomes 16, and 16 stays.
  void toByte() { at_ = (at_ + 7) / 8 * 8; }

 private:
  const std::vector<uint8_t>& data_;
  size_t at_ = 0;
};

std::vector<uint8_t> unpack(const std::vector<uint8_t>& data, int columns, int rows,
                            bool rowsFillBytes) {
  const size_t rowSize = size_t(columns + 7) / 8;
  if (rowSize * size_t(rows) > OdLimits::kDwfUnpacked)
    throw OdError("too large a facsimile picture");
  std::vector<uint8_t> pixels;
  Bits in(data);
  for (int row = 0; row < rows; ++row) {
    // New bytes are 0, which is white, so only black runs are painted. Growing may move the
    // pixels, so p is taken anew for each row.
    pixels.resize(pixels.size() + rowSize);
    uint8_t* p = pixels.data() + pixels.size() - rowSize;
    // Rows begin with white; one that starts black has a white run of 0 in front.
    bool black = false;
    for (int x = 0; x < columns; black = !black) {
      const int end = x + in.run(black);
      if (end > columns) throw OdError("a damaged facsimile picture");
      for (; x < end; ++x)
        if (black) p[x / 8] |= uint8_t(0x80 >> x % 8);
    }
    if (rowsFillBytes) in.toByte();
  }
  return pixels;
}

}  // namespace

std::vector<uint8_t> w2dUnpackGroup3(const std::vector<uint8_t>& data, int columns, int rows) {
  try {
    return unpack(data, columns, rows, false);
  } catch (const OdError&) {
    // Starts over from the first byte; an error this time reaches the caller.
    return unpack(data, columns, rows, true);
  }
}
