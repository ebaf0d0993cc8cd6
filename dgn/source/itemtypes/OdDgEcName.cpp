/*
 * Turns free text into a schema name and back, with each character that a name can't hold written
 * as its four-digit hexadecimal code.
 */
#include "dgn/source/itemtypes/OdDgEcName.h"

#include <QRegularExpression>

OdString makeValidEcName(const OdString& text) {
  OdString name;
  for (const QChar c : text) {
    // A digit is escaped only as the first character: "1st 2" becomes "__x0031__st__x0020__2".
    const bool isAllowed = c.isLetter() || c == '_' || (c.isDigit() && !name.isEmpty());
    // isLetter() also holds for letters beyond ASCII, hence the test against 0x80.
    name += c.unicode() < 0x80 && isAllowed ? OdString(c) : odFormat("__x%04X__", c.unicode());
  }
  return name;
}

OdString decodeEcName(const OdString& name) {
  static const QRegularExpression kEscape("__x([0-9A-Fa-f]{4})__");
  OdString text;
  int done = 0;
  for (auto escapes = kEscape.globalMatch(name); escapes.hasNext();) {
    const QRegularExpressionMatch escape = escapes.next();
    text += name.mid(done, escape.capturedStart() - done);
    text += QChar(escape.captured(1).toUShort(nullptr, 16));
    done = escape.capturedEnd();
  }
  return text + name.mid(done);
}
