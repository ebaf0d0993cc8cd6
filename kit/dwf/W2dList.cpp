/*
 * Reads parenthesised textual objects into a tree of W2dItem and hands out its parts as typed
 * values. w2dList() starts behind the opening parenthesis and recurses through readItems(), which
 * stores each item as a word, a text or a nested list. Numbers stay words until W2dItem converts
 * them on request. W2dArguments walks such a list by a position that its typed getters move on.
 */
#include "kit/dwf/W2dList.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "kit/runtime/OdLimits.h"

namespace {

bool isSpace(int c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == ','; }
bool endsWord(int c) { return c < 0 || isSpace(c) || c == '(' || c == ')' || c == '\''; }

void skipSpace(W2dInput& in) {
  while (isSpace(in.peek())) in.u8();
}

OdString quoted(W2dInput& in) {
  QByteArray bytes;
  // A backslash makes the next byte literal, so a quote behind one doesn't end the text.
  for (uint8_t c = in.u8(); c != '\''; c = in.u8()) bytes += char(c == '\\' ? in.u8() : c);
  return odDecode(bytes, kCodePageDefault);
}

OdString hexadecimal(W2dInput& in) {
  QByteArray digits;
  for (uint8_t c = in.u8(); c != '"'; c = in.u8()) digits += char(c);
  return odDecode(QByteArray::fromHex(digits), kCodePageUtf16);
}

OdString counted(W2dInput& in) {
  const int32_t n = in.take(4).i32();
  if (n < 0) throw OdError(eEndOfFile);
  // n counts UTF-16 units, so 3 takes 6 bytes; doubling in 64 bits keeps a large n from
  // overflowing.
  OdByteReader units = in.take(2 * uint64_t(n));
  const OdString text = odDecode(reinterpret_cast<const char*>(units.data()),
                                 qsizetype(units.size()), kCodePageUtf16);
  if (in.u8() != '}') throw OdError("a text without its end");
  return text;
}

// budget is shared with the nested lists and so limits the whole object, while depth limits the
// recursion.
void readItems(W2dInput& in, std::vector<W2dItem>& items, int depth, int& budget) {
  for (;;) {
    skipSpace(in);
    const int c = in.peek();
    if (c == ')') {
      in.u8();
      return;
    }
    if (--budget < 0) throw OdError("an object with too many values");
    W2dItem item;
    if (c == '(') {
      if (depth == OdLimits::kW2dListDepth) throw OdError("objects nested too deep");
      in.u8();
      item.kind = W2dItem::kList;
      readItems(in, item.list, depth + 1, budget);
    } else if (c == '\'' || c == '"' || c == '{') {
      item.kind = W2dItem::kText;
      item.text = w2dString(in);
    } else {
      item.word = w2dWord(in);
    }
    items.push_back(std::move(item));
  }
}

}  // namespace

double W2dItem::number() const {
  double v = 0;
  // v stays 0 when nothing can be parsed; "12abc" gives 12.
  std::from_chars(word.begin(), word.end(), v);
  return std::isfinite(v) ? v : 0;
}

int32_t W2dItem::integer() const {
  // Clamped before the cast, which is undefined out of range: 3000000000 gives 2147483647, 2.9
  // gives 2.
  return int32_t(std::clamp(number(), double(INT32_MIN), double(INT32_MAX)));
}

const W2dItem& W2dArguments::item() {
  static const W2dItem missing;
  return next_ < items_.size() ? items_[next_++] : missing;
}

WT_Logical_Point W2dArguments::point() {
  const int32_t x = integer();
  return {x, integer()};
}

WT_RGBA32 W2dArguments::color() {
  WT_RGBA32 c;
  for (uint8_t* part : {&c.r, &c.g, &c.b, &c.a})
    if (!atEnd()) *part = uint8_t(integer());
  return c;
}

// The list returned still has the name at index 0, so its arguments begin at 1.
const std::vector<W2dItem>* W2dArguments::named(const char* name) const {
  for (const W2dItem& i : items_)
    if (i.kind == W2dItem::kList && !i.list.empty() && i.list[0].word == name) return &i.list;
  return nullptr;
}

QByteArray w2dWord(W2dInput& in) {
  skipSpace(in);
  QByteArray word;
  while (!endsWord(in.peek())) word += char(in.u8());
  // Without this, readItems() would add empty words at the end of the stream until its budget ran
  // out.
  if (word.isEmpty()) throw OdError(eEndOfFile);
  return word;
}

OdString w2dString(W2dInput& in) {
  skipSpace(in);
  switch (in.peek()) {
    case '\'':
      in.u8();
      return quoted(in);
    case '"':
      in.u8();
      return hexadecimal(in);
    case '{':
      in.u8();
      return counted(in);
    default:
      return odDecode(w2dWord(in), kCodePageDefault);
  }
}

W2dItem w2dList(W2dInput& in) {
  W2dItem list;
  list.kind = W2dItem::kList;
  int budget = OdLimits::kW2dListItems;
  readItems(in, list.list, 0, budget);
  return list;
}
