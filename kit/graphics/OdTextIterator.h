// Walks a text character by character, with the font that draws it. Unless the text is raw, "%%d",
// "%%p", "%%c", "%%%" and "%%" with three digits are one character each, and "%%u" and "%%o" switch
// the lines below and above.
#pragma once

#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

class OdTextIterator : public OdRxObject {
 public:
  OdTextIterator(const OdString& text, bool isRaw, OdFont* font, const OdGiTextStyle& style)
      : text_(text),
        isRaw_(isRaw),
        font_(font),
        isUnderlined_(style.underlined),
        isOverlined_(style.overlined) {}

  char32_t nextChar();  // 0 at the end
  // Of the character that was last answered.
  OdFont* font() const { return font_; }
  bool isUnderlined() const { return isUnderlined_; }
  bool isOverlined() const { return isOverlined_; }

 private:
  OdString text_;
  bool isRaw_;
  OdSmartPtr<OdFont> font_;
  bool isUnderlined_, isOverlined_;
  int at_ = 0;
};
