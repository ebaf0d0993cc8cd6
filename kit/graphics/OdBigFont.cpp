#include "kit/graphics/OdBigFont.h"

OdCodePageId odBigFontCodePage(const OdString& fileName) {
  static constexpr std::pair<const char*, int> kCommon[] = {
      {"bigfont", 932},  {"extfont", 932}, {"extfont2", 932}, {"@extfont2", 932},
      {"chineset", 950}, {"whgdtxt", 949}, {"whgtxt", 949},   {"whtgtxt", 949},
      {"whtmtxt", 949},  {"gbcbig", 936},  {"hztxt", 936}};
  const OdString stem = OdString(fileName).replace('\\', '/').section('/', -1).section('.', 0, 0);
  for (const auto& [name, windowsNumber] : kCommon)
    if (odEqualNoCase(stem, name)) return odCodePageFromWindows(windowsNumber);
  return kCodePageUndefined;
}

// Behind the mark stand the size of an entry, the number of entries, and the ranges of first bytes;
// then an entry for each letter: its code, and where its shape lies. Unused ones are empty.
OdBigFont::OdBigFont(OdByteReader file, OdCodePageId codePage) : codePage_(codePage) {
  static constexpr std::string_view kMark = "AutoCAD-86 bigfont 1.0\r\n\x1A";
  if (std::memcmp(file.take(kMark.size()), kMark.data(), kMark.size()))
    throw OdError(eInvalidInput);
  file.skip(2);
  const uint16_t entries = file.u16(), ranges = file.u16();
  file.skip(uint64_t(ranges) * 4);
  for (int i = 0; i < entries; ++i) {
    const uint16_t code = file.u16(), size = file.u16();
    file.skip(4);
    if (size) codes_.insert(code);
  }
}

bool OdBigFont::hasCharacter(QChar letter) const {
  const QByteArray bytes = odEncode(letter, codePage_);
  return bytes.size() <= 2 && codes_.count(uint16_t(bytes.toHex().toUInt(nullptr, 16)));
}

QChar OdBigFont::letterOf(uint16_t unit) const {
  if (unit <= 0x80FF || hasCharacter(QChar(unit))) return QChar(unit);
  const char bytes[] = {char(unit >> 8), char(unit)};
  const OdString letter = odDecode(bytes, 2, codePage_);
  return letter.size() == 1 && letter[0] != QChar::ReplacementCharacter ? letter[0] : QChar(unit);
}
