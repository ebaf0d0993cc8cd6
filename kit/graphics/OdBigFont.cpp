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

QChar odDecodeBigFontUnit(uint16_t unit, OdCodePageId codePage) {
  const char bytes[] = {char(unit >> 8), char(unit)};
  const OdString letter = unit > 0x80FF ? odDecode(bytes, 2, codePage) : OdString();
  return letter.size() == 1 && letter[0] != QChar::ReplacementCharacter ? letter[0] : QChar(unit);
}
