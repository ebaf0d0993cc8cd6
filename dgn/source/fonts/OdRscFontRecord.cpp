/*
 * Reads the stroke fonts of a resource file into records. The reader first lists the fonts by
 * name, then finds through a second list of names the place where the data of each is stored, and
 * fills header, metrics and strokes from there. One budget of bytes is shared by the fonts of a
 * file. Damage raises OdError deep inside, and the outermost function turns that into an empty
 * result.
 */
#include "dgn/source/fonts/OdRscFontRecord.h"

#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/fonts/OdRscFile.h"

namespace {

enum Type : uint32_t {
  kLibrary = 0x66744C42,     // "ftLB": names with font numbers
  kNames = 0x66744E4D,       // "ftNM": names with places among the four types below
  kHeaders = 0x66744844,     // "ftHD"
  kCharacters = 0x66744348,  // "ftCH"
  kGlyphs = 0x6674564F,      // "ftVO": where the vectors of each character are
  kVectors = 0x66745643,     // "ftVC"
};

std::vector<std::pair<OdString, uint32_t>> readNames(const OdRscFile& file, Type type) {
  OdByteReader list = file.startOf(type, 0);
  list.skip(4);
  // An entry takes at least 16 bytes: 8 that are skipped, the number and the length.
  std::vector<std::pair<OdString, uint32_t>> names(list.checkedCount(list.u32(), 16));
  for (auto& [name, number] : names) {
    list.skip(8);
    number = list.u32();
    uint32_t length = list.u32();
    if (!length) length = list.u32();
    const uint64_t start = list.tell();
    while (length--) {
      const uint8_t letter = list.u8();
      // The last byte counted by the length is never added: a length of 4 over the letters abc and
      // a zero gives "abc".
      if (!letter || !length) break;
      name += QChar(letter);
    }
    // Except in version 1, names are padded to a multiple of 4 bytes. The unsigned difference
    // wraps, so after 6 bytes read the remainder is 2.
    if (file.version() != 1) list.skip(std::min((start - list.tell()) % 4, list.left()));
  }
  return names;
}

std::vector<OdRscFontChar::Stroke> readStrokes(OdByteReader words) {
  std::vector<OdRscFontChar::Stroke> strokes;
  while (words.left() >= 4) {
    if (!words.u16()) continue;
    const uint64_t count = words.u16();
    // A point takes 4 bytes, so a count larger than the data is cut to the points that are there.
    auto& stroke = strokes.emplace_back(std::min(count, words.left() / 4));
    for (auto& point : stroke) point = {words.i16(), words.i16()};
  }
  return strokes;
}

void readFont(const OdRscFile& file, uint32_t place, OdRscFontRecord& font, uint64_t& bytesLeft) {
  // Several characters may point at the same vectors, so a small file could expand to far more
  // than its size. Charging each slice to the shared budget bounds that.
  const auto counted = [&bytesLeft](OdByteReader bytes) {
    if (bytes.size() > bytesLeft) throw OdError(eInvalidInput);
    bytesLeft -= bytes.size();
    return bytes;
  };
  constexpr uint64_t kFlagsAt = 18, kCodesAt = 34, kSizesAt = 50;
  OdByteReader header = file.startOf(kHeaders, place).slice(0, font.header.size());
  std::copy_n(header.data(), font.header.size(), font.header.begin());
  font.headerIndex = place;
  header.seek(kFlagsAt);
  font.fontFlags = header.u16();
  header.seek(kCodesAt);
  for (uint16_t* v : {&font.firstCharCode, &font.lastCharCode, &font.defaultCharCode})
    *v = header.u16();
  header.seek(kSizesAt);
  for (uint16_t* v : {&font.cellHeight, &font.glyphUnits, &font.ascent, &font.charWidth})
    *v = header.u16();
  // The four sizes end at byte 58; two more bytes are passed, and the space width comes from byte
  // 60.
  header.skip(2);
  font.spaceWidth = header.u16();

  OdByteReader characters = counted(file.resource(kCharacters, place));
  OdByteReader glyphs = file.startOf(kGlyphs, place);
  const OdByteReader vectors = file.startOf(kVectors, place);
  font.chars.resize(characters.size() / 20);
  for (OdRscFontChar& c : font.chars) {
    c.code = characters.u16();
    c.advance = characters.u16();
    c.leftExtent = characters.u16();
    c.rightExtent = characters.u16();
    std::copy_n(characters.take(c.charBytes.size()), c.charBytes.size(), c.charBytes.begin());
    const uint64_t start = glyphs.u32(), size = glyphs.u32();
    // The first 12 bytes of a character's vectors aren't strokes. A size of 12 or less leaves the
    // character without any, as a space may be.
    if (size > 12) c.strokes = readStrokes(counted(vectors.slice(start + 12, size - 12)));
  }
}

}  // namespace

std::vector<OdRscFontRecord> readRscFontResources(OdByteReader bytes) try {
  const OdRscFile file(bytes);
  if (!file.count(kHeaders)) return {};
  std::vector<OdRscFontRecord> fonts;
  std::map<OdString, size_t> byName;
  for (const auto& [name, number] : readNames(file, kLibrary)) {
    // Of fonts with one name the first is kept here, so only that one can get a place and
    // characters.
    byName.emplace(name.toCaseFolded(), fonts.size());
    fonts.emplace_back().name = name;
    fonts.back().fontNumber = number;
  }
  std::map<size_t, uint32_t> places;  // by font
  for (const auto& [name, place] : readNames(file, kNames))
    if (const auto font = byName.find(name.toCaseFolded()); font != byName.end())
      places[font->second] = place;

  // Some files tell only the order of the places.
  std::vector<std::pair<uint32_t, size_t>> order;
  for (const auto& [font, place] : places) order.emplace_back(place, font);
  std::sort(order.begin(), order.end());
  // With 3 fonts, places 0, 1 and 2 are used as they are. Places 10, 20 and 30 can't be indexes,
  // so their ranks 0, 1 and 2 are used instead.
  const bool isOnlyOrder = !order.empty() && order.back().first >= fonts.size();
  uint64_t bytesLeft = OdDgLimits::kResourceReadings * bytes.size();
  for (uint32_t i = 0; i < order.size(); ++i)
    readFont(file, isOnlyOrder ? i : order[i].first, fonts[order[i].second], bytesLeft);
  return fonts;
} catch (const OdError&) {
  return {};
}

static int depthOf(const OdRscFontChar& c) {
  int depth = 0;
  for (const OdRscFontChar::Stroke& stroke : c.strokes)
    for (const auto& [x, y] : stroke) depth = std::max({depth, -x, -y});
  return depth;
}

// Of large fonts the letter g tells it.
double OdRscFontRecord::getBelow() const {
  if (chars.size() > 512) {
    const auto g = std::find_if(chars.begin(), chars.end(), [](auto& c) { return c.code == 'g'; });
    // Without a g the result can be negative, when the ascent exceeds the cell height; shapeFontOf
    // clamps it.
    return g != chars.end() ? depthOf(*g) : cellHeight - getAbove();
  }
  int depth = 0;
  for (const OdRscFontChar& c : chars) depth = std::max(depth, depthOf(c));
  return depth;
}
