#pragma once

#include "kit/runtime/OdString.h"

// What of a text has room in so many bytes of a code page; no character is cut in two.
inline OdString odCutToFit(const OdString& text, OdCodePageId codePage, int bytes) {
  if (odEncode(text, codePage).size() <= bytes) return text;
  int fits = 0;
  for (int size = 0; fits < text.size(); ++fits) {
    size += odEncode(text.mid(fits, 1), codePage).size();
    if (size > bytes) break;
  }
  return text.left(fits);
}
