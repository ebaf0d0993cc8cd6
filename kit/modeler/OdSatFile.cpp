/*
 * Turns SAT solid-model data, in its binary or its text form, into one list of named records whose
 * tokens are numbers, flags, texts, braces and record pointers. The constructor picks a parser by
 * the opening bytes, and a final pass then works out the record layout and numbers the brace
 * blocks, which both lookups depend on. Callers ask for a record or a block by index and get a
 * reader that walks its tokens forwards. Readers point into the token storage of the file object,
 * so they must not outlive it.
 */
#include "kit/modeler/OdSatFile.h"

#include <algorithm>
#include <charconv>

#include "kit/runtime/OdBytes.h"

namespace {

constexpr int kMagicLength = 15;

// In binary data these are flags from the start.
constexpr const char* kYes[] = {"reversed", "double",  "in",    "reverse_v", "F",
                                "rotate",   "reflect", "shear", "T"};
// Words that the text parser stores as false, the counterparts of the list above. Both forms thus
// yield the same bool tokens.
constexpr const char* kNo[] = {"forward", "single",    "out",        "forward_v",
                               "I",       "no_rotate", "no_reflect", "no_shear"};

bool contains(const char* const* begin, const char* const* end, const std::string& word) {
  return std::any_of(begin, end, [&](const char* w) { return word == w; });
}

// The byte before each binary token, which decides how many bytes follow it. kLong, kEnum and
// kPointer follow the integer width set by the header, while kInt64 takes eight bytes in either
// case.
enum Tag : uint8_t {
  kChar = 2,
  kShort = 3,
  kLong = 4,
  kFloat = 5,
  kDouble = 6,
  kText8 = 7,
  kText16 = 8,
  kText32 = 9,
  kTrue = 10,
  kFalse = 11,
  kPointer = 12,
  kName = 13,
  kNamePart = 14,
  kOpen = 15,
  kClose = 16,
  kRecordEnd = 17,
  kLiteral = 18,
  kPosition = 19,
  kVector = 20,
  kEnum = 21,
  kUv = 22,
  kInt64 = 23,
};

std::string bytes(OdByteReader& in, uint64_t n) {
  return {reinterpret_cast<const char*>(in.take(n)), size_t(n)};
}

}  // namespace

double OdSatReader::number() {
  const double d = next<double>();
  // Written as a negated "less than" so that NaN, which fails every comparison, is rejected along
  // with infinities and huge values.
  if (!(std::fabs(d) < 1e11)) throw OdError(eDwgObjectImproperlyRead);
  return d;
}

// Integers are stored as double tokens too, so this narrows one. The 1e9 bound keeps the cast
// within a 32-bit int, and a fraction is cut off: 2.9 gives 2.
int OdSatReader::integer() {
  const double d = number();
  if (!(std::fabs(d) < 1e9)) throw OdError(eDwgObjectImproperlyRead);
  return int(d);
}

OdGePoint3d OdSatReader::point() {
  const double x = number(), y = number();
  return {x, y, number()};
}

int64_t OdSatReader::nextPointer() {
  while (!atEnd() && !is<OdSatPointer>()) ++at_;
  return pointer();
}

// Moves on to the first of the given words at the current brace level and returns it, leaving the
// reader just behind it. Blocks on the way are skipped whole. Without a match the result is empty
// and the reader stands at the end or on the closing brace of the enclosing block, which it does
// not consume.
std::string OdSatReader::find(std::initializer_list<const char*> words) {
  while (!atEnd()) {
    if (const auto* brace = std::get_if<OdSatBrace>(at_)) {
      if (!brace->opens) break;
      skipNested();
      continue;
    }
    const auto* word = std::get_if<std::string>(at_++);
    for (const char* w : words)
      if (word && *word == w) return w;
  }
  return {};
}

void OdSatReader::skip() {
  if (atEnd()) throw OdError(eEndOfFile);
  ++at_;
}

// Skips one token, or a whole block if that token is an opening brace. A block that is never
// closed ends in the eEndOfFile thrown by skip().
void OdSatReader::skipNested() {
  int depth = 0;
  do {
    if (is<OdSatBrace>()) depth += std::get<OdSatBrace>(*at_).opens ? 1 : -1;
    skip();
  } while (depth > 0);
}

OdSatFile::OdSatFile(const QByteArray& data) {
  if (data.startsWith("ACIS BinaryFile") || data.startsWith("ASM BinaryFile"))
    readBinary(data);
  else
    readText(data);
  finish();
}

void OdSatFile::readBinary(const QByteArray& data) {
  // "ACIS BinaryFile" fills the 15 bytes, so its last one is a letter and integers take 32 bits.
  // "ASM BinaryFile" is one shorter, and an '8' in the byte after it selects 64 bits.
  const bool wide = data.at(kMagicLength - 1) == '8';
  OdByteReader in(data);
  in.skip(kMagicLength);
  const auto integer = [&]() -> int64_t { return wide ? in.i64() : in.i32(); };
  for (int i = 0; i < 4; ++i) integer();  // release, numbers of records and bodies, flags

  std::string name;
  Record record;
  while (!in.atEnd()) {
    auto& tokens = record.tokens;
    switch (in.u8()) {
      case kChar:
        tokens.emplace_back(double(in.i8()));
        break;
      case kShort:
        tokens.emplace_back(double(in.i16()));
        break;
      case kLong:
      case kEnum:
        tokens.emplace_back(double(integer()));
        break;
      case kInt64:
        tokens.emplace_back(double(in.i64()));
        break;
      case kFloat:
        tokens.emplace_back(double(in.f32()));
        break;
      case kDouble:
        tokens.emplace_back(in.f64());
        break;
      case kText8:
        tokens.emplace_back(bytes(in, in.u8()));
        break;
      case kText16:
        tokens.emplace_back(bytes(in, in.u16()));
        break;
      case kText32:
      case kLiteral:
        tokens.emplace_back(bytes(in, in.u32()));
        break;
      case kTrue:
        tokens.emplace_back(true);
        break;
      case kFalse:
        tokens.emplace_back(false);
        break;
      case kPointer:
        tokens.emplace_back(OdSatPointer{integer()});
        break;
      // A compound name arrives in parts, the most specific first: part "plane" and then name
      // "surface" build "plane-surface".
      case kNamePart:
        name += bytes(in, in.u8()) + '-';
        break;
      case kName:
        name += bytes(in, in.u8());
        if (name == "End-of-ACIS-data" || name == "End-of-ASM-data") return;  // anything may follow
        if (record.name.empty()) {
          record.name = name;
          tokens.clear();  // the header's, before the first record
        } else {
          tokens.emplace_back(name);
        }
        name.clear();
        break;
      case kOpen:
        tokens.emplace_back(OdSatBrace{true});
        break;
      case kClose:
        tokens.emplace_back(OdSatBrace{false});
        break;
      // A record is stored here and nowhere else, so tokens after the last end tag are dropped.
      // The fresh record has an empty name, which makes the next name tag start a record instead
      // of adding a text token.
      case kRecordEnd:
        records_.push_back(std::move(record));
        record = {};
        break;
      // Positions and vectors become three plain numbers and a uv pair two, as in the text form,
      // so that point() can read either.
      case kPosition:
      case kVector:
        tokens.emplace_back(in.f64());
        [[fallthrough]];
      case kUv:
        tokens.emplace_back(in.f64());
        tokens.emplace_back(in.f64());
        break;
      default:
        throw OdError(eDwgObjectImproperlyRead);
    }
  }
}

void OdSatFile::readText(QByteArray data) {
  // Scrambled letters are mirrored within the printable ones, so that the digits of the release at
  // the start are letters. Blanks stay.
  const QByteArray start = data.trimmed();
  // The mirroring is its own inverse: 159 - 'h' (104) is '7' (55), so a scrambled "hoo" reads as
  // "700".
  if (!start.isEmpty() && !(start[0] >= '0' && start[0] <= '9'))
    for (char& c : data)
      if (uint8_t(c) > 32) c = char(159 - uint8_t(c));

  // Taken after the unscrambling, because writing to a shared QByteArray moves it to a buffer of
  // its own.
  const char *at = data.constData(), *const end = at + data.size();
  const auto isBlank = [](char c) { return uint8_t(c) <= 32; };
  Record record;
  bool inRecords = false;
  while (true) {
    while (at != end && isBlank(*at)) ++at;
    if (at == end) break;
    if (*at == '@') {  // a text behind its length
      int64_t length = 0;
      const auto parsed = std::from_chars(at + 1, end, length);
      // Steps over the single separator behind the length. The text is then taken by byte count,
      // so "@5 a b c" gives "a b c" with its blanks. Header texts are stepped over as well, or
      // their words could pass for a record name.
      at = parsed.ptr == end ? end : parsed.ptr + 1;
      if (length < 0 || length > end - at) throw OdError(eEndOfFile);
      if (inRecords) record.tokens.emplace_back(std::string(at, size_t(length)));
      at += length;
      continue;
    }
    const char* const from = at;
    while (at != end && !isBlank(*at)) ++at;
    const std::string word(from, at);
    double number;
    const auto parsed = std::from_chars(from, at, number);
    // The number must use up the whole word; "3d" stays a text.
    const bool isNumber = parsed.ec == std::errc() && parsed.ptr == at;
    if (!inRecords) {
      // The header ends where a name stands before a reference.
      const char* next = at;
      while (next != end && isBlank(*next)) ++next;
      if (isNumber || next == end || *next != '$') continue;
      inRecords = true;
    }
    // The order of these tests matters: the first word of a record that is not a number becomes
    // its name, even if it would otherwise count as a flag or a pointer.
    if (word == "#") {
      records_.push_back(std::move(record));
      record = {};
    } else if (record.name.empty()) {
      if (!isNumber) record.name = word;  // a record may be numbered
    } else if (isNumber) {
      record.tokens.emplace_back(number);
    } else if (word[0] == '$') {
      // Stays -1 if no number follows the '$'. No record has that index, so name() gives an empty
      // string for it.
      int64_t to = -1;
      std::from_chars(word.data() + 1, word.data() + word.size(), to);
      record.tokens.emplace_back(OdSatPointer{to});
    } else if (word == "{" || word == "}") {
      record.tokens.emplace_back(OdSatBrace{word == "{"});
    } else if (contains(std::begin(kYes), std::end(kYes), word)) {
      record.tokens.emplace_back(true);
    } else if (contains(std::begin(kNo), std::end(kNo), word)) {
      record.tokens.emplace_back(false);
    } else {
      record.tokens.emplace_back(word);
    }
  }
}

void OdSatFile::finish() {
  if (records_.empty()) throw OdError(eDwgObjectImproperlyRead);
  for (const Record& r : records_) {
    if (r.name != "body") continue;
    // The first body decides for the whole file. Its token 0 is the attribute pointer; a number at
    // token 1 means that records carry additional history fields, as in "body $-1 -1 $-1 $1",
    // whereas "body $-1 $1" has none.
    hasHistory_ = r.tokens.size() > 1 && std::holds_alternative<double>(r.tokens[1]);
    break;
  }
  std::vector<size_t> open;
  for (size_t r = 0; r < records_.size(); ++r) {
    open.clear();
    const auto& tokens = records_[r].tokens;
    for (size_t i = 0; i < tokens.size(); ++i) {
      const auto* brace = std::get_if<OdSatBrace>(&tokens[i]);
      if (!brace) continue;
      if (brace->opens) {
        const auto* word =
            i + 1 < tokens.size() ? std::get_if<std::string>(&tokens[i + 1]) : nullptr;
        // Blocks are numbered through the whole file in the order of their opening braces, except
        // those starting with "ref". In "{ a { ref 0 } { b } }" the block of a is 0 and that of b
        // is 1. The SIZE_MAX entry still goes on the stack, so that the closing brace of a "ref"
        // block does not end the block around it.
        open.push_back(word && *word == "ref" ? SIZE_MAX : nested_.size());
        // The range starts behind the opening brace and ends before the closing one. Until that is
        // found it reaches to the end of the record, which also covers an unclosed block.
        if (open.back() != SIZE_MAX) nested_.push_back({r, i + 1, tokens.size()});
      } else if (!open.empty()) {
        if (open.back() != SIZE_MAX) nested_[open.back()].to = i;
        open.pop_back();
      }
    }
  }
}

const std::string& OdSatFile::name(int64_t record) const {
  // Static, so that the returned reference stays valid for an index out of range.
  static const std::string none;
  return record >= 0 && uint64_t(record) < records_.size() ? records_[size_t(record)].name : none;
}

bool OdSatFile::isA(int64_t record, std::string_view kind) const {
  const std::string_view own = name(record);
  if (own.empty() || own.size() < kind.size()) return false;
  const size_t at = own.size() - kind.size();
  // Matches whole trailing parts of a name: "intcurve-curve" is a "curve", but a plain "intcurve"
  // is not, since a 't' and no '-' stands before the match.
  return own.substr(at) == kind && (at == 0 || own[at - 1] == '-');
}

// Returns a reader placed behind the fields that records have in common, at the first one specific
// to the kind. An index out of range has an empty name and so fails the kind check with
// eKeyNotFound, before records_ is accessed.
OdSatReader OdSatFile::open(int64_t record, const char* wanted) const {
  if (!isA(record, wanted)) throw OdError(eKeyNotFound);
  const auto& tokens = records_[size_t(record)].tokens;
  OdSatReader in(tokens.data(), tokens.data() + tokens.size());
  in.pointer();  // its attributes
  if (hasHistory_) {
    in.number();
    // With history, a transform has the number but not the second pointer; reading one here would
    // shift its later fields.
    if (name(record) != "transform") in.pointer();
  }
  return in;
}

// Takes the block numbers given out in finish(). The reader ends before the closing brace of the
// block, so it cannot run on into the rest of the record.
OdSatReader OdSatFile::nested(int number) const {
  if (number < 0 || size_t(number) >= nested_.size()) throw OdError(eKeyNotFound);
  const Nested& n = nested_[size_t(number)];
  const auto* tokens = records_[n.record].tokens.data();
  return {tokens + n.from, tokens + n.to};
}
