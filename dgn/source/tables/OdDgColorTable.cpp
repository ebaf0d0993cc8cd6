/*
 * Reads and writes the palette of a design and translates between colour indices and colours.
 * Lookups go through getColorPalette, which takes the database's own table or else one default
 * palette shared by the whole process. Indices above 255 go to the database's extended colours
 * first.
 */
#include "dgn/source/tables/OdDgColorTable.h"

#include <QFile>
#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"

ODRX_DEFINE(OdDgColorTable)

static void readColor(const uint8_t* bytes, uint32_t& entry) {
  entry = uint32_t(bytes[0] | bytes[1] << 8 | bytes[2] << 16);
}

void OdDgColorTable::fields(OdDgFiler& f) {
  f.u16(leadingWord_);
  for (int i = 0; i < 256; ++i) {  // the background comes first
    // The first three bytes belong to entry 255, the next to entry 0, and so on up to 254.
    uint32_t& entry = palette_[size_t(i + 255) % 256];
    // Filled from the entry beforehand, so the same steps serve writing and reading.
    uint8_t bytes[3] = {uint8_t(entry), uint8_t(entry >> 8), uint8_t(entry >> 16)};
    f.bytes(bytes, sizeof bytes);
    readColor(bytes, entry);
  }
  f.u16(nameSize_);
  // A file may state more than the 64 bytes that are held.
  nameSize_ = uint16_t(std::min<size_t>(nameSize_, name_.size()));
  f.bytes(name_.data(), name_.size());
}

namespace {

OdDgPalette builtInPalette() {
  auto rgb = [](int r, int g, int b) { return uint32_t(r | g << 8 | b << 16); };
  OdDgPalette p{rgb(255, 255, 255), rgb(0, 0, 255),     rgb(0, 255, 0),    rgb(255, 0, 0),
                rgb(255, 255, 0),   rgb(255, 0, 255),   rgb(255, 127, 0),  rgb(0, 255, 255),
                rgb(64, 64, 64),    rgb(192, 192, 192), rgb(254, 0, 96),   rgb(160, 224, 0),
                rgb(0, 254, 160),   rgb(128, 0, 160),   rgb(176, 176, 176)};
  // Fifteen shades of eight colours, each shade twice.
  for (int i = 15; i < 255; ++i) {
    // Over i from 15 to 254, shade goes from 0 to 14 and v from 240 down to 30.
    const int shade = (i - 15) / 16, v = 240 - 15 * shade;
    const uint32_t colors[8] = {
        rgb(0, v, v), rgb(v, v, v), rgb(0, 0, v), rgb(0, v, 0),
        rgb(v, 0, 0), rgb(v, v, 0), rgb(v, 0, v), rgb(v, 122 - 5 * shade, 0)};
    p[size_t(i)] = colors[(i - 15) % 8];
  }
  // After the loop, which has filled this entry too. Entry 255 isn't set and stays 0, a black
  // background.
  p[254] = rgb(192, 192, 192);
  return p;
}

OdDgPalette& defaultPalette() {
  static OdDgPalette palette = builtInPalette();
  return palette;
}

uint32_t toEntry(const OdCmColor& color) {
  return uint32_t(color.red() | color.green() << 8 | color.blue() << 16);
}

}  // namespace

const OdDgPalette& getDefaultColorTable() { return defaultPalette(); }

void loadDefaultColorTable(const OdString& path) {
  if (path.isEmpty()) {
    defaultPalette() = builtInPalette();
    return;
  }
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly) || file.size() != 768) return;
  const QByteArray bytes = file.readAll();
  // Nothing is replaced until all the bytes are there, so a failed read leaves the old palette
  // whole.
  if (bytes.size() != 768) return;
  for (size_t i = 0; i < 256; ++i)
    readColor(reinterpret_cast<const uint8_t*>(bytes.constData()) + 3 * i,
              defaultPalette()[(i + 255) % 256]);
}

const OdDgPalette& getColorPalette(const OdDgDatabase* database) {
  if (database)
    if (const OdDgElementPtr e = database->openTable(OdDgType::kGroupData, OdDgKind::kColorTable);
        e && e->isA() == OdDgColorTable::rxClass())
      return static_cast<OdDgColorTable&>(*e).getPalette();
  return defaultPalette();
}

static const OdCmColor* extendedColor(const OdDgDatabase* database, uint32_t index) {
  // Index 256 is entry 0, and 0x300 is entry 2. Below 256 this wraps, which the test of index >
  // 255 catches.
  const uint32_t entry = (index >> 8) - 1;
  return database && index > 255 && entry < database->extendedColors().size()
             ? &database->extendedColors()[entry]
             : nullptr;
}

bool isValidColorIndex(const OdDgDatabase* database, uint32_t index) {
  return index < 256 || extendedColor(database, index);
}

OdCmColor getColorByIndex(const OdDgDatabase* database, uint32_t index) {
  if (const OdCmColor* extended = extendedColor(database, index)) return *extended;
  // Without an extended colour only the low byte counts: 0x305 gives entry 5.
  return OdCmColor::bgr(getColorPalette(database)[index & 255]);
}

uint32_t getColorRgbByIndex(const OdDgDatabase* database, uint32_t index) {
  return toEntry(getColorByIndex(database, index));
}

uint32_t getColorIndexByRgb(OdDgDatabase* database, const OdCmColor& color) {
  if (color.isByLayer()) return kDgByLevel;
  if (color.isByBlock()) return kDgByCell;
  // Already an index, so it is returned without a search.
  if (color.method() == OdCmColor::kByDgnIndex) return color.value() & 0xFFFF;
  const OdDgPalette& palette = getColorPalette(database);
  const uint32_t entry = toEntry(color);
  // A colour with a name never becomes a palette entry, which couldn't keep the name.
  for (uint32_t i = 0; i < 256; ++i)
    if (palette[i] == entry && color.name().isEmpty()) return i;
  if (!database)
    return uint32_t(nearestColorIndex(palette.data(), color.red(), color.green(), color.blue()));
  // The inverse of extendedColor: entry 2 gives 768.
  return (database->addExtendedColor(color) + 1) << 8;
}

bool clearWhiteEntriesForWhiteBackground(OdDgPalette& palette) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  if ((palette.back() & kWhite) != kWhite) return false;
  // Stops short of the last entry, so the background itself stays white.
  std::replace(palette.begin(), palette.end() - 1, kWhite, 0u);
  return true;
}
