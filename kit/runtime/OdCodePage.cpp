/*
 * Converts text between the bytes of a code page and UTF-16, and finds code pages by name or
 * number. A page id is the row number in kPages, and table() builds the PageTable of a row with
 * iconv when it is first needed. Decoding ends with odResolveEscapes, which turns "\U+XXXX" back
 * into characters; encoding writes that same form for characters that the page lacks, so they
 * survive a round trip. UTF-8, UTF-16 and plain ASCII bypass the tables.
 */
#include <iconv.h>

#include <QStringView>
#include <array>
#include <cstring>
#include <iterator>
#include <memory>
#include <mutex>
#include <vector>

#include "kit/runtime/OdString.h"

namespace {

// A windows number of 0 keeps a row out of the search by number: 932 leads to "ANSI_932", not to
// "dos932".
struct CodePage {
  const char* name;  // in a DXF header
  int windows;
  const char* iconv;
};

// At the place of its id.
constexpr CodePage kPages[] = {
    {"", 0, nullptr},
    {"ascii", 20127, "ASCII"},
    {"iso8859-1", 28591, "ISO-8859-1"},
    {"iso8859-2", 28592, "ISO-8859-2"},
    {"iso8859-3", 28593, "ISO-8859-3"},
    {"iso8859-4", 28594, "ISO-8859-4"},
    {"iso8859-5", 28595, "ISO-8859-5"},
    {"iso8859-6", 28596, "ISO-8859-6"},
    {"iso8859-7", 28597, "ISO-8859-7"},
    {"iso8859-8", 28598, "ISO-8859-8"},
    {"iso8859-9", 28599, "ISO-8859-9"},
    {"dos437", 437, "CP437"},
    {"dos850", 850, "CP850"},
    {"dos852", 852, "CP852"},
    {"dos855", 855, "CP855"},
    {"dos857", 857, "CP857"},
    {"dos860", 860, "CP860"},
    {"dos861", 861, "CP861"},
    {"dos863", 863, "CP863"},
    {"dos864", 864, "CP864"},
    {"dos865", 865, "CP865"},
    {"dos869", 869, "CP869"},
    {"dos932", 0, "CP932"},
    {"mac-roman", 10000, "MACINTOSH"},
    {"big5", 0, "BIG5"},
    {"ksc5601", 0, "UHC"},
    {"johab", 0, "JOHAB"},
    {"dos866", 866, "CP866"},
    {"ANSI_1250", 1250, "CP1250"},
    {"ANSI_1251", 1251, "CP1251"},
    {"ANSI_1252", 1252, "CP1252"},
    {"gb2312", 0, "GBK"},
    {"ANSI_1253", 1253, "CP1253"},
    {"ANSI_1254", 1254, "CP1254"},
    {"ANSI_1255", 1255, "CP1255"},
    {"ANSI_1256", 1256, "CP1256"},
    {"ANSI_1257", 1257, "CP1257"},
    {"ANSI_874", 874, "CP874"},
    {"ANSI_932", 932, "CP932"},
    {"ANSI_936", 936, "GBK"},
    {"ANSI_949", 949, "UHC"},
    {"ANSI_950", 950, "BIG5"},
    {"ANSI_1361", 1361, "JOHAB"},
    {"ANSI_1200", 1200, "UTF-16LE"},
    {"ANSI_1258", 1258, "CP1258"},
    {"utf-8", 65001, "UTF-8"},
};
constexpr int kPageCount = int(std::size(kPages));

// The pages that the digit of "\M+nXXXX" stands for.
constexpr OdCodePageId kMultibytePages[] = {0, 38, 41, 40, 42, 39};

// Both directions of a page of one or two bytes per character. A byte that means nothing keeps its
// number, so that it survives a round trip.
class PageTable {
 public:
  // Fills wide_ and the pairs first and gives single bytes their way back afterwards, because
  // setNarrow keeps the first entry. If iconv doesn't know the page, each byte simply stands for
  // its own number.
  explicit PageTable(const char* name) {
    const iconv_t converter = iconv_open("UTF-16LE", name);
    for (int b = 0; b < 256; ++b) {
      const char byte = char(b);
      wide_[size_t(b)] = char16_t(b);
      // Bytes below 0x80 stay ASCII in each table, whatever the converter would make of them, and
      // are never tried as lead bytes.
      if (converter == iconv_t(-1) || b < 0x80) continue;
      const char16_t c = convert(converter, &byte, 1);
      if (c)
        wide_[size_t(b)] = c;
      else
        readPairs(converter, b);
    }
    if (converter != iconv_t(-1)) iconv_close(converter);
    // A byte that begins pairs is left out, since written alone it could swallow the byte after it
    // when read again.
    for (int b = 0x80; b < 256; ++b)
      if (pairs_[size_t(b)].empty()) setNarrow(wide_[size_t(b)], uint16_t(b));
  }

  OdString decode(const char* text, qsizetype length) const {
    // One byte gives at most one UTF-16 unit, so the length in bytes is enough room; the rest is
    // cut off at the end.
    OdString out(int(length), Qt::Uninitialized);
    auto* to = reinterpret_cast<char16_t*>(out.data());
    const char16_t* const begin = to;
    for (const char *p = text, *end = text + length; p != end; ++p) {
      const auto b = uint8_t(*p);
      const auto& pairs = pairs_[b];
      // A lead byte at the end of the text, or before a byte that it forms no pair with, is
      // decoded alone through wide_, and the next byte then starts afresh.
      const char16_t pair = !pairs.empty() && p + 1 != end ? pairs[uint8_t(p[1])] : 0;
      if (pair) ++p;
      *to++ = pair ? pair : wide_[b];
    }
    out.resize(int(to - begin));
    return out;
  }

  // 0 when the page lacks the character.
  uint16_t narrow(char16_t c) const {
    const auto& row = narrow_[c >> 8];
    return row ? (*row)[c & 0xFF] : 0;
  }

 private:
  // Gives the character of a whole byte sequence, or 0 when it is invalid, incomplete or needs
  // more than one UTF-16 unit.
  static char16_t convert(iconv_t converter, const char* bytes, size_t n) {
    char16_t out[2] = {};
    auto* in = const_cast<char*>(bytes);
    auto* to = reinterpret_cast<char*>(out);
    size_t left = sizeof out;
    // Clears what an earlier, perhaps failed, conversion left in the converter.
    iconv(converter, nullptr, nullptr, nullptr, nullptr);
    // The second call flushes a character that the converter may hold back to combine it with a
    // following one.
    const bool whole = iconv(converter, &in, &n, &to, &left) != size_t(-1) &&
                       iconv(converter, nullptr, nullptr, &to, &left) != size_t(-1);
    // Of the 4 bytes of room, one unit leaves 2; a surrogate pair would leave 0 and is refused.
    return whole && left == sizeof(char16_t) ? out[0] : 0;
  }
  // Tries the second bytes from 0x20 on. The row is stored only if one of them gave a character,
  // so an empty row marks a byte that begins no pair.
  void readPairs(iconv_t converter, int lead) {
    std::vector<char16_t> row(256);
    bool any = false;
    for (int b = 0x20; b < 256; ++b) {
      const char bytes[] = {char(lead), char(b)};
      const char16_t c = row[size_t(b)] = convert(converter, bytes, 2);
      if (!c) continue;
      any = true;
      setNarrow(c, uint16_t(lead << 8 | b));
    }
    if (any) pairs_[size_t(lead)] = std::move(row);
  }
  void setNarrow(char16_t c, uint16_t bytes) {
    auto& row = narrow_[c >> 8];
    if (!row) row = std::make_unique<std::array<uint16_t, 256>>();
    // Where several byte sequences give one character, the first one entered stays; 0 means that
    // the place is still free.
    if (!(*row)[c & 0xFF]) (*row)[c & 0xFF] = bytes;
  }

  std::array<char16_t, 256> wide_;
  std::array<std::vector<char16_t>, 256> pairs_;
  std::array<std::unique_ptr<std::array<uint16_t, 256>>, 256> narrow_;
};

bool isKnown(OdCodePageId id) { return id > 0 && id < kPageCount; }

// Unknown ids get the table of page 1252. The once_flag of each page lets threads ask at the same
// time, and the reference stays good because a table is never replaced.
const PageTable& table(OdCodePageId id) {
  static std::unique_ptr<PageTable> tables[kPageCount];
  static std::once_flag made[kPageCount];
  if (!isKnown(id)) id = kCodePage1252;
  std::call_once(made[id], [id] { tables[id] = std::make_unique<PageTable>(kPages[id].iconv); });
  return *tables[id];
}

bool isAscii(const char* text, qsizetype length) {
  // Collects the bits of the whole text and tests the top bit of each byte once at the end; the
  // leftover bytes land in the lowest byte of the mask.
  uint64_t seen = 0;
  for (; length >= 8; text += 8, length -= 8) {
    uint64_t word;
    std::memcpy(&word, text, 8);
    seen |= word;
  }
  for (; length > 0; ++text, --length) seen |= uint8_t(*text);
  return !(seen & 0x8080808080808080u);
}

// The number that n hexadecimal digits give, or -1.
int hexNumber(QStringView digits, int n) {
  if (digits.size() < n) return -1;
  int value = 0;
  for (int i = 0; i < n; ++i) {
    const char16_t c = digits[i].unicode();
    // Setting bit 32 turns capital letters into small ones: "00E9" gives 0, 0, 14, 9 and so 233.
    const int digit = c >= '0' && c <= '9'                 ? c - '0'
                      : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10
                                                           : -1;
    if (digit < 0) return -1;
    value = value << 4 | digit;
  }
  return value;
}

}  // namespace

// Searches the original text and not the result, so a backslash that comes out of "\U+005C" can't
// begin another escape. Malformed escapes stay as they are.
OdString odResolveEscapes(const OdString& text, bool multibyte) {
  int at = text.indexOf(QLatin1Char('\\'));
  if (at < 0) return text;
  OdString out;
  int done = 0;
  for (; at >= 0; at = text.indexOf(QLatin1Char('\\'), at + 1)) {
    const QStringView rest = QStringView(text).mid(at + 1);
    // The shorter form has six characters behind the backslash; hexNumber refuses a longer form
    // whose digits are cut short.
    if (rest.size() < 6 || rest[1] != QLatin1Char('+')) continue;
    const char16_t kind = rest[0].unicode() | 32;
    int length = 0;
    OdString found;
    if (kind == 'u') {
      const int c = hexNumber(rest.mid(2), 4);
      if (c < 0) continue;
      found = QChar(ushort(c));
      length = 7;
    } else if (kind == 'm' && multibyte) {
      const int page = rest[2].unicode() - '0';
      const int c = hexNumber(rest.mid(3), 4);
      if (page < 1 || page >= int(std::size(kMultibytePages)) || c < 0) continue;
      const char bytes[] = {char(c >> 8), char(c)};
      // "\M+182A0" takes page 38, "ANSI_932", and decodes the bytes 82 A0 as one character; a
      // number up to FF is a single byte.
      found = table(kMultibytePages[page]).decode(c > 0xFF ? bytes : bytes + 1, c > 0xFF ? 2 : 1);
      length = 8;
    } else {
      continue;
    }
    out += QStringView(text).mid(done, at - done);
    out += found;
    done = at + length;
    // The loop searches from at + 1, which is the first character behind the escape.
    at = done - 1;
  }
  return done ? out + text.mid(done) : text;
}

OdString odDecode(const char* text, qsizetype length, OdCodePageId codePage) {
  OdString wide;
  // Must come before the ASCII test: Latin letters in UTF-16 have no byte above 0x7F and would
  // pass it. An odd last byte is dropped.
  if (codePage == kCodePageUtf16)
    wide = OdString(reinterpret_cast<const QChar*>(QByteArray(text, int(length)).constData()),
                    int(length / 2));
  else if (isAscii(text, length))
    wide = OdString::fromLatin1(text, int(length));
  else if (codePage == kCodePageUtf8)
    wide = OdString::fromUtf8(text, int(length));
  else
    wide = table(codePage).decode(text, length);
  return odResolveEscapes(wide);
}

QByteArray odEncode(const OdString& text, OdCodePageId codePage) {
  if (codePage == kCodePageUtf8) return text.toUtf8();
  if (codePage == kCodePageUtf16)
    return QByteArray(reinterpret_cast<const char*>(text.utf16()), text.size() * 2);
  QByteArray out;
  out.reserve(text.size());
  const PageTable* page = nullptr;
  for (const QChar ch : text) {
    const char16_t c = ch.unicode();
    if (c < 0x80) {
      out += char(c);
      continue;
    }
    // Fetched at the first character beyond ASCII, so plain text never builds a table.
    if (!page) page = &table(codePage);
    const uint16_t bytes = page->narrow(c);
    if (!bytes) {
      // Room for "\U+", four digits and the closing zero. Each half of a surrogate pair gets its
      // own escape, and decoding puts the two side by side again.
      char escape[8];
      std::snprintf(escape, sizeof escape, "\\U+%04X", unsigned(c));
      out += escape;
      continue;
    }
    // Two-byte characters go out lead byte first, as decode() expects them.
    if (bytes > 0xFF) out += char(bytes >> 8);
    out += char(bytes);
  }
  return out;
}

const char* odCodePageName(OdCodePageId codePage) {
  return kPages[isKnown(codePage) ? codePage : kCodePage1252].name;
}

OdCodePageId odCodePageFromName(const OdString& name) {
  // "8859_1" and "ISO8859-1" name the same page.
  const auto plain = [](const OdString& s) {
    OdString out;
    for (const QChar c : s)
      if (c.isLetterOrNumber()) out += c.toLower();
    return out.startsWith(QLatin1String("iso")) ? out.mid(3) : out;
  };
  const OdString wanted = plain(name);
  // Row 0 is passed over, as its empty name would match an empty request.
  for (int id = 1; id < kPageCount; ++id)
    if (plain(QLatin1String(kPages[id].name)) == wanted) return id;
  // "windows-1251", "CP437"
  int digits = wanted.size();
  while (digits && wanted[digits - 1].isDigit()) --digits;
  // Without digits at the end the number is 0, which gives kCodePageUndefined.
  return odCodePageFromWindows(wanted.mid(digits).toInt());
}

OdCodePageId odCodePageFromWindows(int windowsNumber) {
  for (int id = 1; id < kPageCount; ++id)
    if (kPages[id].windows && kPages[id].windows == windowsNumber) return id;
  return kCodePageUndefined;
}
