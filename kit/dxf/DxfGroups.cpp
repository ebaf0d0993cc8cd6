/*
 * Turns the bytes of a DXF file into groups, one at a time, and converts their values only when
 * asked. The constructor decides from the first bytes which layout holds, and by that next() takes
 * the text or the binary way. Both move p_ behind the group that they hand out, and object() sets
 * it back so that a code 0 stays unread. Groups point into the file's bytes, which must therefore
 * outlive them. isCut_ tells whether reading ran into the end, and codePage() looks at the whole
 * file wherever p_ stands.
 */
#include "kit/dxf/DxfGroups.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <string>

#include "kit/dxf/DxfLetters.h"
#include "kit/runtime/OdBytes.h"

// The length is given because the mark ends in a zero byte, which a view made from the bare
// literal would leave out.
static constexpr std::string_view kBinaryMark("AutoCAD Binary DXF\r\n\x1a\0", 22);

// Control characters count as blanks, too. The comparison is unsigned, since letters from 0x80 up
// would be negative in a signed char and be cut off.
static std::string_view trimmed(std::string_view s) {
  while (!s.empty() && uint8_t(s.front()) <= ' ') s.remove_prefix(1);
  while (!s.empty() && uint8_t(s.back()) <= ' ') s.remove_suffix(1);
  return s;
}

// std::from_chars takes neither leading blanks nor a plus sign, so both go first.
static std::string_view digitsOf(std::string_view s) {
  s = trimmed(s);
  if (!s.empty() && s.front() == '+') s.remove_prefix(1);
  return s;
}

std::string_view DxfGroup::word() const { return trimmed(view()); }

// What a program wrote in another way than as plain digits.
static double oddNumber(std::string_view s) {
  // Some languages have a decimal comma, and an exponent is marked by "D" in others.
  std::string mended(s);
  // "1,5D+3" becomes "1.5e+3" and gives 1500.
  for (char& c : mended) c = c == ',' ? '.' : c == 'D' || c == 'd' ? 'e' : c;
  double v = 0;
  const char* const stop = std::from_chars(mended.data(), mended.data() + mended.size(), v).ptr;
  const auto length = size_t(stop - mended.data());
  const std::string_view rest = std::string_view(mended).substr(length);
  if (length && !rest.empty() && rest[0] == '#') return 0;  // "1.#INF" and "1.#QNAN"
  // A unit or a remark may follow, but no more digits of the number.
  const bool isWhole = rest.empty() || uint8_t(rest[0]) <= ' ' ||
                       rest.find_first_of("0123456789") == std::string_view::npos;
  // "12.5mm" gives 12.5, but "1.2.3" raises an error: reading stops behind "1.2", and a digit is
  // left in ".3".
  if (length && isWhole) return v;
  throw OdError(odFormat("\"%.*s\" stands where a number is due", int(s.size()), s.data()),
                eDwgObjectImproperlyRead);
}

// An empty text is 0 without a call of oddNumber(), as both pointers are the same then. A number
// too large for a double leaves v at 0, and "inf" or "nan", which std::from_chars accepts, end as
// 0 in the last line.
double DxfGroup::toReal() const {
  if (kind == kReal) return real;
  if (kind == kInteger) return double(integer);
  const std::string_view s = digitsOf(view());
  double v = 0;
  const char* const end = s.data() + s.size();
  const char* const stop = std::from_chars(s.data(), end, v).ptr;
  if (stop != end) v = oddNumber(s);
  return std::isfinite(v) ? v : 0;
}

// Text is first read as a whole number, which keeps all 64 bits; only what fails there goes
// through a double and loses its fraction, so "2.7" gives 2.
int64_t DxfGroup::toInteger() const {
  if (kind == kInteger) return integer;
  if (kind == kText) {
    const std::string_view s = digitsOf(view());
    int64_t v = 0;
    const auto [end, error] = std::from_chars(s.data(), s.data() + s.size(), v);
    if (error == std::errc() && end == s.data() + s.size()) return v;
  }
  const double r = toReal();  // "1.0" where a whole number is due
  // The bound lies below 2^63, beyond which the cast would be undefined. A NaN from a binary file
  // fails the comparison, too, and gives 0.
  return std::fabs(r) < 9e18 ? int64_t(r) : 0;
}

// Reads up to the first character that is no hexadecimal digit: "1F" gives 31, and a text without
// any gives 0. Groups of kind kReal or kInteger have an empty view and give 0 as well.
uint64_t DxfGroup::toHandle() const {
  const std::string_view s = word();
  uint64_t v = 0;
  std::from_chars(s.data(), s.data() + s.size(), v, 16);
  return v;
}

QByteArray DxfGroup::toBytes() const {
  switch (kind) {
    case kText:
      return {text, int(length)};
    case kBytes:
      return QByteArray::fromRawData(text, int(length)).toHex().toUpper();
    case kReal:
      // 17 significant digits bring back the same double when they are read again.
      return QByteArray::number(real, 'g', 17);
    case kInteger:
      break;
  }
  return QByteArray::number(qlonglong(integer));
}

// Setting bit 32 turns capitals into small letters, so 'F' and 'f' both give 15. Anything else
// gives -1.
static int hexDigit(char c) {
  return c >= '0' && c <= '9'                 ? c - '0'
         : (c | 32) >= 'a' && (c | 32) <= 'f' ? (c | 32) - 'a' + 10
                                              : -1;
}

void DxfGroup::appendBytes(OdBinaryData& data) const {
  const std::string_view s = view();
  if (kind == kBytes) {
    for (char c : s) data.append(uint8_t(c));
    return;
  }
  // Two digits make a byte. A last single digit is dropped, and the first pair with another
  // character ends the data, while the bytes before it stay: "1F2" appends just 0x1F.
  for (size_t i = 0; i + 1 < s.size(); i += 2) {
    const int high = hexDigit(s[i]), low = hexDigit(s[i + 1]);
    if (high < 0 || low < 0) return;
    data.append(uint8_t(high << 4 | low));
  }
}

DxfValue dxfValueOfCode(int code) {
  struct Range {
    int last;
    DxfValue value;
  };
  // Each row reaches from behind the row before it to its own last code, so the rows must stay in
  // ascending order. Code 70 passes 9 and 59 and stops at 79, a 16-bit integer.
  static constexpr Range kRanges[] = {
      {9, DxfValue::kText},    {59, DxfValue::kReal},   {79, DxfValue::kInt16},
      {99, DxfValue::kInt32},  {109, DxfValue::kText},  {149, DxfValue::kReal},
      {159, DxfValue::kText},  {169, DxfValue::kInt64}, {179, DxfValue::kInt16},
      {209, DxfValue::kText},  {239, DxfValue::kReal},  {269, DxfValue::kText},
      {289, DxfValue::kInt16}, {299, DxfValue::kInt8},  {309, DxfValue::kText},
      {319, DxfValue::kBytes}, {369, DxfValue::kText},  {389, DxfValue::kInt16},
      {399, DxfValue::kText},  {409, DxfValue::kInt16}, {419, DxfValue::kText},
      {429, DxfValue::kInt32}, {439, DxfValue::kText},  {459, DxfValue::kInt32},
      {469, DxfValue::kReal},  {1003, DxfValue::kText}, {1004, DxfValue::kBytes},
      {1009, DxfValue::kText}, {1059, DxfValue::kReal}, {1070, DxfValue::kInt16},
      {1071, DxfValue::kInt32}};
  for (const Range& r : kRanges)
    if (code <= r.last) return r.value;
  return DxfValue::kText;
}

// Counts the line ends in front of the place anew on each call, so it suits messages rather than
// loops.
int DxfGroups::lineAt(size_t place) const {
  return binary_ ? 0 : 1 + int(std::count(begin_, begin_ + place, lineEnd_));
}

bool DxfGroups::isBinaryStart(const char* data, size_t size) {
  // substr() shortens itself to what is there, so a file shorter than the mark just compares
  // unequal.
  return std::string_view(data, size).substr(0, kBinaryMark.size()) == kBinaryMark;
}

// Settles all that depends on the layout before the first group is read: where the groups begin,
// the width of binary codes, the line end, and whether lines are doubled. The latter two are
// judged by the first 1024 bytes.
DxfGroups::DxfGroups(const char* data, size_t size)
    : begin_(data), p_(data), end_(data + size), binary_(isBinaryStart(data, size)) {
  if (binary_) {
    p_ += kBinaryMark.size();
    // The first group is 0 SECTION, or 999 with a comment: its code takes one byte or two, and 255
    // stands before one that doesn't fit into a byte.
    wideCodes_ = !(end_ - p_ > 1 && ((p_[0] == 0 && p_[1] == 'S') || uint8_t(p_[0]) == 255));
  } else if (size >= 3 && std::memcmp(data, "\xEF\xBB\xBF", 3) == 0) {
    p_ += 3;
  }
  const std::string_view start(data, std::min<size_t>(size, 1024));
  if (binary_) return;
  if (start.find('\n') == start.npos && start.find('\r') != start.npos) lineEnd_ = '\r';
  for (const char* doubled : {"\n\nSECTION\n\n", "\r\n\r\nSECTION\r\n\r\n"})
    isDoubled_ = isDoubled_ || start.find(doubled) != start.npos;
  // In all other layouts this stays null, which makes takePlain() refuse every group and leaves
  // them to line().
  if (lineEnd_ == '\n' && !isDoubled_)
    lastLineEnd_ = static_cast<const char*>(memrchr(begin_, '\n', size));
}

// Without a line end the rest of the file is the line, and isCut_ is set; the next line that has
// its end clears it again. Carriage returns at the end are cut off, other blanks stay.
std::string_view DxfGroups::line() {
  const char* start = p_;
  const char* stop = static_cast<const char*>(std::memchr(p_, lineEnd_, size_t(end_ - p_)));
  isCut_ = !stop;
  if (!stop) stop = end_;
  p_ = stop == end_ ? end_ : stop + 1;
  if (isDoubled_ && p_ != end_ && *p_ == '\r') ++p_;
  if (isDoubled_ && p_ != end_ && *p_ == '\n') ++p_;
  while (stop != start && stop[-1] == '\r') --stop;
  return {start, size_t(stop - start)};
}

namespace {
// How many characters of a text take two bytes or more in UTF-8, and how many can't be UTF-8.
struct WideCharacters {
  // Two-byte characters are counted apart because codePage() can't tell them from pairs of an East
  // Asian page.
  size_t ofTwo = 0, ofMore = 0, wrong = 0;
};
WideCharacters countWide(const char* const begin, const char* const end) {
  const auto follows = [](char c) { return (uint8_t(c) & 0xC0) == 0x80; };
  WideCharacters count;
  int64_t cut = 0;  // a long text may be cut within a character and go on in another line
  for (const char* p = begin; p != end;) {
    // Eight bytes of plain ASCII are passed at once. With fewer than eight left the word keeps all
    // its bits set, and the bytes are taken singly.
    uint64_t word = ~uint64_t(0);
    if (end - p >= 8) std::memcpy(&word, p, 8);
    if (!(word & 0x8080808080808080u)) {
      p += 8;
      continue;
    }
    const auto lead = uint8_t(*p++);
    if (lead < 0x80) continue;
    const int more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    int n = 0;
    while (n < more && p + n != end && follows(p[n])) ++n;
    if (lead >= 0xC2 && lead <= 0xF4 && n == more) {
      // 0xC0, 0xC1 and all above 0xF4 begin no character in UTF-8, hence the bounds.
      ++(more == 1 ? count.ofTwo : count.ofMore);
    } else if (follows(char(lead)) && p - begin > 1 && p[-2] == '\n') {
      // The tail of a character at the start of a line makes up for a head that was cut off at the
      // end of an earlier one. Heads and tails that find no partner are left in cut and count as
      // wrong.
      --cut;
      while (p != end && follows(*p)) ++p;
      continue;
    } else if (lead >= 0xC2 && p + n != end && (p[n] == '\r' || p[n] == '\n')) {
      ++cut;
    } else {
      ++count.wrong;
      continue;
    }
    p += n;
  }
  count.wrong += size_t(std::abs(cut));
  return count;
}
}  // namespace

OdCodePageId DxfGroups::codePage(bool isUtf8Due, OdCodePageId stated) const {
  if (binary_) return isUtf8Due ? kCodePageUtf8 : stated;
  const WideCharacters count = countWide(begin_, end_);
  const size_t wide = count.ofTwo + count.ofMore;
  // A few damaged letters don't speak against UTF-8 where it is due. A file of pure ASCII has 0 of
  // both and passes, too.
  if (isUtf8Due && count.wrong <= wide) return kCodePageUtf8;
  // Two bytes may as well be a character of an East Asian page.
  const auto hasPairs = [&] { return odDecode("\xE4\xA4", 2, stated).size() == 1; };
  // Where UTF-8 isn't due, the bytes must all fit it. Even then two-byte characters don't prove it
  // if the stated page joins two bytes into one letter.
  if (wide && !count.wrong && !(count.ofTwo && stated && hasPairs())) return kCodePageUtf8;
  // With neither a stated page nor a letter beyond ASCII the result is undefined. Only unexplained
  // bytes are worth the guess below.
  if (stated || !count.wrong) return stated;
  DxfLetters letters;
  letters.count({begin_, size_t(end_ - begin_)});
  return odCodePageFromName(letters.codePage());
}

// To the next place that looks like the start of an object: a zero, and a name below it.
void DxfGroups::skipToObject() {
  while (p_ < end_) {
    const char* const place = p_;
    if (trimmed(line()) != "0") continue;
    const char* const behind = p_;
    const std::string_view name = trimmed(line());
    // Only the zero is consumed, as the line below it may itself be the zero in front of a name:
    // in "0", "0", "LINE" the second one counts.
    p_ = behind;
    if (name.size() > 1 && std::all_of(name.begin(), name.end(), [](char c) {
          return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
        })) {
      // Back in front of the zero, so that the next read gives it as a group. If no object
      // follows, p_ ends at the end of the file.
      p_ = place;
      return;
    }
  }
}

static void setText(DxfGroup& group, int code, std::string_view value) {
  // Names of objects are compared as they are, so they lose their padding here. Other values keep
  // their blanks, which may belong to a text.
  if (code == 0) value = trimmed(value);
  group.code = int16_t(code);
  group.kind = DxfGroup::kText;
  group.taken = false;
  group.length = uint32_t(value.size());
  group.text = value.data();
}

// Nearly all groups are a line of some digits and one with the value. Before the last line end of
// the file they are taken in one go, without a look at every letter for the end; others are left.
inline bool DxfGroups::takePlain(DxfGroup& group) {
  if (p_ >= lastLineEnd_) return false;
  // The loops need no check for the end: p_ lies before the last line end, and that character
  // stops them.
  const char* p = p_;
  while (*p == ' ') ++p;
  const char* const digits = p;
  unsigned code = 0;
  for (; *p >= '0' && *p <= '9'; ++p) code = code * 10 + unsigned(*p - '0');
  if (p == digits || p - digits > 4) return false;
  if (*p == '\r') ++p;
  // Behind the last line end the value would have no end of its own. p_ hasn't moved yet, so after
  // any refusal nextText() reads the same lines again.
  if (*p != '\n' || p == lastLineEnd_) return false;
  const char* const text = p + 1;
  const char* stop = static_cast<const char*>(std::memchr(text, '\n', size_t(end_ - text)));
  p_ = stop + 1;
  isCut_ = false;
  while (stop != text && stop[-1] == '\r') --stop;
  setText(group, int(code), {text, size_t(stop - text)});
  return true;
}

bool DxfGroups::nextText(DxfGroup& group) {
  if (takePlain(group)) return true;
  std::string_view first, digits;
  while (digits.empty()) {  // a blank line is no group
    if (p_ >= end_) return false;
    first = line();
    digits = digitsOf(first);
  }
  int code = 0;
  const auto [stop, error] = std::from_chars(digits.data(), digits.data() + digits.size(), code);
  // The whole line must be the number, and the range fits the 16 bits of DxfGroup::code without
  // touching kDamage.
  if (error == std::errc() && stop == digits.data() + digits.size() && code >= -5 &&
      code <= 32767) {
    setText(group, code, line());
  } else {
    // As reading goes on at the next object, this group is the last of its own, where
    // DxfReader::makeObject() looks for it.
    setText(group, DxfGroup::kDamage, first);
    skipToObject();
  }
  return true;
}

bool DxfGroups::nextBinary(DxfGroup& group) {
  if (p_ >= end_) return false;
  try {
    readBinary(group);
  } catch (const OdError&) {  // the file ends within a group
    p_ = end_;
    isCut_ = true;
    return false;
  }
  return true;
}

void DxfGroups::readBinary(DxfGroup& group) {
  OdByteReader in(p_, size_t(end_ - p_));
  int code = wideCodes_ ? in.i16() : in.u8();
  // In files with codes of one byte, 1071 takes three: 255 and then the number in two.
  if (!wideCodes_ && code == 255) code = in.i16();
  group.code = int16_t(code);
  group.taken = false;
  group.length = 0;
  // Holds for the integer cases below; the others set their own kind, which tells the member of
  // the union that is valid.
  group.kind = DxfGroup::kInteger;
  switch (dxfValueOfCode(code)) {
    case DxfValue::kText: {
      const char* text = p_ + in.tell();
      const void* zero = std::memchr(text, 0, in.left());
      if (!zero) throw OdError(eEndOfFile);
      group.kind = DxfGroup::kText;
      group.text = text;
      group.length = uint32_t(static_cast<const char*>(zero) - text);
      in.skip(group.length + 1u);
      break;
    }
    case DxfValue::kBytes:
      group.kind = DxfGroup::kBytes;
      group.length = in.u8();
      group.text = reinterpret_cast<const char*>(in.take(group.length));
      break;
    case DxfValue::kReal:
      group.kind = DxfGroup::kReal;
      group.real = in.f64();
      break;
    case DxfValue::kInt8:
      group.integer = in.u8();
      break;
    case DxfValue::kInt16:
      group.integer = in.i16();
      break;
    case DxfValue::kInt32:
      group.integer = in.i32();
      break;
    case DxfValue::kInt64:
      group.integer = in.i64();
      break;
  }
  // Moves on only when the whole group was there. 70 with its value takes four bytes with wide
  // codes and three without.
  p_ += in.tell();
}

void DxfGroups::object(std::vector<DxfGroup>& groups) {
  groups.clear();
  for (const char* place = p_;; place = p_) {
    DxfGroup g;
    if (!next(g)) return;
    if (g.code == 0) {
      // The group with code 0 may itself lack a line end, as a last "EOF" often does, but the
      // object in front of it is complete.
      isCut_ = false;
      p_ = place;
      return;
    }
    if (g.code != 999) groups.push_back(g);
  }
}
