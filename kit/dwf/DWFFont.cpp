/*
 * Tells the family and style of an embedded font without loading it. dwfFontFace looks for a mark
 * at a fixed offset: where it stands, the name comes from the plain header, otherwise the bytes
 * are taken as TrueType, with the style from "head" and the family from "name". An OdError on the
 * way ends there and leaves the face as far as it was filled.
 */
#include "kit/dwf/DWFFont.h"

#include <cstring>

#include "kit/runtime/OdBytes.h"

namespace {

uint32_t big16(const uint8_t* p) { return uint32_t(p[0] << 8 | p[1]); }
uint32_t big32(const uint8_t* p) { return big16(p) << 16 | big16(p + 2); }

// Of a TrueType font. Packages hide its first 32 bytes, but not the list of tables behind them.
OdByteReader table(const OdByteReader& file, const char* tag) {
  // Entries of 16 bytes follow a header of 12, so entry 2 at 12 + 32 = 44 is the first that lies
  // wholly behind the 32 hidden bytes.
  for (int i = 2; i < 64; ++i) {
    const uint8_t* entry = file.slice(uint64_t(12 + 16 * i), 16).data();
    if (!std::memcmp(entry, tag, 4)) return file.slice(big32(entry + 8), big32(entry + 12));
  }
  throw OdError(eEndOfFile);
}

OdString familyIn(const OdByteReader& names) {
  const uint32_t count = big16(names.slice(2, 2).data()), texts = big16(names.slice(4, 2).data());
  for (uint32_t n = 0; n < count; ++n) {
    const uint8_t* r = names.slice(6 + 12 * n, 12).data();
    if (big16(r) != 3 || big16(r + 6) != 1) continue;  // Windows, family name
    const OdByteReader name = names.slice(texts + big16(r + 10), big16(r + 8));
    OdString family;
    // Two bytes a character, high byte first; an odd last byte is dropped.
    for (uint64_t k = 0; k + 1 < name.size(); k += 2)
      family += QChar(ushort(big16(name.data() + k)));
    return family;
  }
  return {};
}

}  // namespace

DWFFontFace dwfFontFace(const std::vector<uint8_t>& font) {
  constexpr uint64_t kMagicAt = 34, kNameAt = 82, kStyleInHead = 44;
  constexpr uint16_t kMagic = 0x504C, kBold = 1, kItalic = 2;
  OdByteReader file(font);
  DWFFontFace face;
  try {
    if (file.slice(kMagicAt, 2).u16() == kMagic) {
      file.seek(kNameAt);
      OdByteReader name = file.part(file.u16());
      face.family = odDecode(reinterpret_cast<const char*>(name.data()), qsizetype(name.size()),
                             kCodePageUtf16)
                        .section(QChar(0), 0, 0);
    } else {
      const uint32_t style = big16(table(file, "head").slice(kStyleInHead, 2).data());
      // Set ahead of the family, so the style survives a "name" table that can't be read.
      face.bold = style & kBold;
      face.italic = style & kItalic;
      face.family = familyIn(table(file, "name"));
    }
  } catch (const OdError&) {
    // Text arrives in the usual font.
  }
  return face;
}
