/*
 * Builds the bytes of V7 elements from a short text notation. isffBytes goes through the lines,
 * lets field encode each plain token, and fills in lengths and counts once the bytes behind them
 * are known. The places of W and C are remembered once for the whole text, so one call can
 * complete one complex header with its components.
 */
#include "tests/dgn/v7reader/IsffText.h"

#include <QList>
#include <map>

static QByteArray number(qint64 v, int bytes) {
  QByteArray out;
  // The lowest byte goes first, so 0x0A1B becomes 1B 0A.
  for (int i = 0; i < bytes; ++i) out += char(v >> 8 * i);
  return out;
}
// The high word goes first, but each word has its low byte first: 7 becomes 00 00 07 00.
static QByteArray longNumber(qint64 v) { return number(v >> 16, 2) + number(v, 2); }

static QByteArray field(char kind, const QByteArray& value) {
  // Only the first word of these values is not zero, so the rest is padded. A value missing here
  // makes at() throw.
  static const std::map<QByteArray, QByteArray> vax = {
      {"0", "0000"}, {"1", "8040"},  {"2", "0041"},   {"3", "4041"},
      {"4", "8041"}, {"10", "2042"}, {"0.5", "0040"}, {"-1", "80c0"}};
  const qint64 n = value.toLongLong();
  switch (kind) {
    case 'b':
      return number(n, 1);
    case 'w':
      return number(n, 2);
    case 'L':
      return longNumber(n);
    case 'n':
      return number(n, 4);
    case 'f':
      return longNumber(n ^ 0x80000000);
    case 'd':
      return QByteArray::fromHex(vax.at(value)).leftJustified(8, 0);
    case 's':
      return QByteArray(value).replace('_', ' ');
    case 'z':
      return QByteArray(int(n), 0);
    case 'x':
      return QByteArray::fromHex(value);
  }
  qFatal("no such field: %c%s", kind, value.constData());
}

QByteArray isffBytes(const QByteArray& text, bool is3d) {
  QByteArray all;
  int lengthAt = 0, lengthBytes = 0, countAt = 0, components = 0;
  const QList<QByteArray> lines = text.split('\n');
  for (QByteArray line : lines) {
    if (line.isEmpty()) continue;
    const bool isComponent = line.startsWith('*');
    QList<QByteArray> tokens = line.mid(isComponent).simplified().split(' ');
    const QList<QByteArray> kind = tokens.takeFirst().split('/');
    components += isComponent;
    const int type = kind[0].toInt();
    const bool bit7 =
        isComponent || (type == 9 && is3d);  // the design header says with it that the file is 3D
    // Type and level make the first word; the second holds the length and is filled in below.
    QByteArray e = number(type << 8 | kind[1].toInt() | (bit7 ? 0x80 : 0), 2) + number(0, 2);
    int attributes = 0;
    bool hasDisplayHeader = false, skip = false;
    for (QByteArray t : tokens) {
      // Braces are skipped in 2D and brackets in 3D. The state lasts until the token with the
      // closing sign.
      if (t.startsWith('{') || t.startsWith('[')) skip = (t[0] == '{') != is3d;
      const bool ends = t.endsWith('}') || t.endsWith(']');
      t = t.replace('{', "").replace('[', "").replace('}', "").replace(']', "");
      if (!skip && !t.isEmpty()) {
        const int at = all.size() + e.size();
        if (t == "H" || t == "R") {
          for (int i = 1; i <= 6; ++i) e += longNumber(i ^ 0x80000000);
          hasDisplayHeader = t == "H";
          if (hasDisplayHeader)
            e += number(7, 2) + number(0, 2) + number(0x0600, 2) + number(0x0A1B, 2);
        } else if (t == "A") {
          if (e.size() % 2) e += '\0';
          attributes = e.size();
          // Byte 33 is the high byte of the properties, so H must come before A.
          e[33] = char(e[33] | 8);
        } else if (t[0] == 'W') {
          lengthAt = at;
          lengthBytes = t.mid(1).toInt();
          e += QByteArray(lengthBytes, 0);
        } else if (t == "C") {
          countAt = at;
          e += number(0, 2);
        } else {
          e += field(t[0], t.mid(1));
        }
      }
      if (ends) skip = false;
    }
    if (e.size() % 2) e += '\0';
    // The length leaves out the first two words: a line of 52 bytes says 24.
    e.replace(2, 2, number((e.size() - 4) / 2, 2));
    // This word counts from byte 32 to the attributes, or to the end if there are none.
    if (hasDisplayHeader)
      e.replace(30, 2, number(((attributes ? attributes : e.size()) - 32) / 2, 2));
    all += e;
  }
  // Zero means that no W was seen, since each element starts with four bytes of its own.
  if (lengthAt) {
    const int words = (all.size() - lengthAt - lengthBytes) / 2;
    all.replace(lengthAt, lengthBytes, lengthBytes == 2 ? number(words, 2) : longNumber(words));
  }
  if (countAt) all.replace(countAt, 2, number(components, 2));
  return all;
}
