/*
 * Strings travel as UTF-16 units, in a field of fixed width or up to a zero.
 */
#include "dgn/source/io/OdDgFiler.h"

void OdDgFiler::text(OdString& s, int units) {
  if (reading()) s.clear();
  bool ended = false;
  for (int i = 0; i < units; ++i) {
    uint16_t unit = !reading() && i < s.size() ? s[i].unicode() : 0;
    u16(unit);
    ended |= !unit;
    if (reading() && !ended) s += QChar(unit);
  }
}

void OdDgFiler::terminatedText(OdString& s) {
  // Without a zero indexOf gives -1, and left(-1) is the whole string.
  if (!reading()) return text(s, s.left(s.indexOf(QChar())).size() + 1);
  s.clear();
  while (const uint16_t unit = in_.u16()) s += QChar(unit);
}
