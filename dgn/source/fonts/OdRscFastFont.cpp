/*
 * Builds a plain stroke font without any file. Each string of the table is one character, in the
 * order of the codes, and each group of digits in it is one stroke. makeFastFontRecord() turns the
 * digits into grid coordinates, measures the letters and returns a record of the kind that
 * OdRscFont::initFromRecord() takes.
 */
#include <QList>
#include <algorithm>

#include "dgn/source/fonts/OdRscFontRecord.h"

namespace {

// From "!" to "z". A point is two digits, its column and its row; a space lifts the pen.
constexpr const char* kLetters[] = {
    // ! to /
    "2021 2226", "1416 2426", "1016 3036 0242 0444", "0131423313041545 2026",
    "0046 0506161505 3031414030", "4014152635340201103042", "2426", "36242230", "16242210",
    "1135 1531 0343", "2125 0343", "222110", "0343", "2021", "0046",
    // 0 to 9
    "100105163645413010", "152620 1030", "05163645440040", "05163645443323 334241301001",
    "30360242", "460604344341301001", "36160501103041423303", "064610",
    "13040516364544331302011030414233", "10304145361605041343",
    // : to @
    "2122 2425", "2425 222110", "450341", "0242 0444", "054301", "05163645442322 2021",
    "343212143432424536160501103041",
    // A to Z
    "002640 1333", "00063645443303 3342413000", "4536160501103041", "00063645413000",
    "46060040 0333", "460600 0333", "45361605011030414323", "0006 4046 0343", "1030 2026 1636",
    "0110304146", "0006 460340", "060040", "0006234640", "00064046", "100105163645413010",
    "00063645443303", "100105163645413010 2240", "00063645443303 2340", "453616050413334241301001",
    "0646 2620", "060110304146", "062046", "0610233046", "0046 0640", "062346 2320", "06460040",
    // [ to _
    "36161030", "0640", "16363010", "042644", "0040",
    // a to z
    "14344340 421201103041", "0600304143341403", "441403011040", "4640100103143443",
    "024243341403011040", "10152636 0434", "421203143443413010", "0600 0314344340", "2024 2526",
    "10203134 3536", "0600 340230", "162620 1030", "0004 03142320 23344340", "0004 0314344340",
    "100103143443413010", "000434433202", "404414031242", "0004 02243443", "4414031232413000",
    "16112030 0434", "0401103041 4440", "042044", "0410223044", "0044 0440", "0422 4400",
    "04440040"};

}  // namespace

OdRscFontRecord makeFastFontRecord() {
  // Indexed by the table's digits, which therefore have to stay within 0 to 6.
  constexpr int16_t kGrid[] = {0, 22, 43, 63, 84, 105, 126};
  OdRscFontRecord font;
  font.fontNumber = 127;
  font.name = "CHAR_FAST_FONT";
  font.firstCharCode = '!';
  font.lastCharCode = 'z';
  font.defaultCharCode = '*';
  font.cellHeight = font.ascent = 126;
  font.glyphUnits = 127;
  uint16_t code = font.firstCharCode;
  for (const char* letter : kLetters) {
    // The table has no entry for this character. Without the skip, the letters from "a" on would
    // each land one code too low.
    if (code == '`') ++code;
    OdRscFontChar& c = font.chars.emplace_back();
    c.code = code++;
    // The left extent starts at the full width, so that the first point can only lower it.
    c.advance = c.leftExtent = 126;
    for (const QByteArray& digits : QByteArray(letter).split(' ')) {
      OdRscFontChar::Stroke& stroke = c.strokes.emplace_back();
      for (int i = 0; i + 1 < digits.size(); i += 2) {
        // "060040", the letter L, becomes (0,126), (0,0), (84,0), with extents from 0 to 84. An
        // odd digit at the end of a group would be left out.
        stroke.push_back({kGrid[digits[i] - '0'], kGrid[digits[i + 1] - '0']});
        c.leftExtent = std::min(c.leftExtent, uint16_t(stroke.back()[0]));
        c.rightExtent = std::max(c.rightExtent, uint16_t(stroke.back()[0]));
      }
    }
  }
  return font;
}
