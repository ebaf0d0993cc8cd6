/*
 * Decodes the text on demand: each call first works through the codes at its position, then
 * answers one character. The switches for lines change before the character that they apply to is
 * answered.
 */
#include "kit/graphics/OdTextIterator.h"

#include <algorithm>

char32_t OdTextIterator::nextChar() {
  while (!isRaw_ && at_ + 2 < text_.size() && text_.midRef(at_, 2) == QLatin1String("%%")) {
    const QStringRef digits = text_.midRef(at_ + 2, 3);
    if (digits.size() == 3 &&
        std::all_of(digits.begin(), digits.end(), [](QChar c) { return c.isDigit(); })) {
      at_ += 5;
      if (const char32_t character = digits.toUInt()) return character;
      continue;  // 0 would end the text
    }
    // The place in this list chooses the meaning: 0 to 3 are characters, 4 and 5 switches. After
    // an unknown letter the percent signs are plain text.
    const int code = OdString("dpc%uo").indexOf(text_[at_ + 2].toLower());
    if (code < 0) break;
    at_ += 3;
    if (code < 4) return U"\u00B0\u00B1\u2205%"[code];
    bool& line = code == 4 ? isUnderlined_ : isOverlined_;
    line = !line;
  }
  if (at_ >= text_.size()) return 0;
  const QChar first = text_[at_++];
  const bool isPair =
      first.isHighSurrogate() && at_ < text_.size() && text_.at(at_).isLowSurrogate();
  return isPair ? QChar::surrogateToUcs4(first, text_[at_++]) : first.unicode();
}
