// A DXF file as what it is at its base: a long list of groups, each a code and a value.
#pragma once

#include <cstdint>
#include <cstring>
#include <string_view>
#include <vector>

#include "kit/runtime/OdArray.h"
#include "kit/runtime/OdString.h"

struct DxfGroup {
  // Stands where a text file holds no group; its text is the line. The rest of the object is left
  // out.
  static constexpr int16_t kDamage = -32768;

  enum Kind : uint8_t { kText, kReal, kInteger, kBytes };
  int16_t code = 0;
  Kind kind = kText;
  bool taken = false;  // a field has it
  uint32_t length = 0;
  union {
    const char* text = nullptr;  // text and bytes: a view of the file
    double real;
    int64_t integer;
  };

  // Conversions from whatever the file holds; 0 and "" for what is empty. Raise
  // eDwgObjectImproperlyRead for a text that is no number.
  double toReal() const;
  int64_t toInteger() const;
  uint64_t toHandle() const;                   // hexadecimal
  QByteArray toBytes() const;                  // as a text file has it
  void appendBytes(OdBinaryData& data) const;  // binary data, in text files hexadecimal
  std::string_view view() const {
    return kind == kText || kind == kBytes ? std::string_view{text, length} : std::string_view{};
  }
  std::string_view word() const;  // without blanks around it, which some programs pad names with
  bool is(std::string_view s) const { return view() == s; }
};

// Splits the bytes of a text or binary DXF file, which the caller keeps.
class DxfGroups {
 public:
  DxfGroups(const char* data, size_t size);

  // False at the end of the file.
  bool next(DxfGroup& group) { return binary_ ? nextBinary(group) : nextText(group); }
  // All groups up to the next one with code 0, which is not consumed.
  void object(std::vector<DxfGroup>& groups);

  // Whether the file has ended within a group.
  bool isCut() const { return isCut_; }
  // Whether a text file had a zero byte so far: it joins lines, and with them groups and objects.
  bool hadZero() const { return !binary_ && std::memchr(begin_, 0, tell()); }

  size_t tell() const { return size_t(p_ - begin_); }
  void seek(size_t place) { p_ = begin_ + place; }
  int lineAt(size_t place) const;  // from 1; 0 in a binary file
  DxfGroups fromStart() const { return {begin_, size_t(end_ - begin_)}; }

  // The code page that the texts are written in: since 2007 UTF-8 and before it the one that the
  // file states, if every program kept to it. Undefined when nothing tells.
  OdCodePageId codePage(bool isUtf8Due, OdCodePageId stated) const;

  static bool isBinaryStart(const char* data, size_t size);

 private:
  bool takePlain(DxfGroup& group);
  bool nextText(DxfGroup& group);
  std::string_view line();
  void skipToObject();
  bool nextBinary(DxfGroup& group);
  void readBinary(DxfGroup& group);

  const char *begin_, *p_, *end_;
  bool binary_;
  char lineEnd_ = '\n';
  const char* lastLineEnd_ = nullptr;  // of a text file with usual lines
  bool isDoubled_ = false;             // a blank line follows each line, as some transfers leave it
  bool isCut_ = false;
  bool wideCodes_ = true;  // binary files before R13 have codes of one byte
};

// The type of a code's values in a binary file.
enum class DxfValue { kText, kReal, kInt8, kInt16, kInt32, kInt64, kBytes };
DxfValue dxfValueOfCode(int code);
