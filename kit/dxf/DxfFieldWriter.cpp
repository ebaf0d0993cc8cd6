/*
 * Puts field values out as DXF groups, each a code and a value, in text or binary form. All goes
 * into out_, which putCode() sends to the stream only when a new object starts, so the remainder
 * waits for flush(). Groups that no field knew are handed in with setRest() before the object's
 * fields; subclass() slips them in at the end of the section they came from, and putRest() adds
 * the others after the last field.
 */
#include "kit/dxf/DxfFieldWriter.h"

#include <charconv>
#include <cstring>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/dxf/DxfGroups.h"
#include "kit/runtime/OdCutToFit.h"

static constexpr size_t kFlushAt = 1 << 20;

DxfFieldWriter::DxfFieldWriter(OdDbDatabase* database, OdStreamBuf* stream,
                               OdDb::DwgVersion version, bool binary)
    : OdDbFields(false, true, version, database), stream_(stream), binary_(binary) {
  out_.reserve(kFlushAt + 4096);
  // The length is given because the zero at the end belongs to the mark: 18 characters, CR, LF,
  // 0x1A and 0 make 22.
  if (binary_) out_.assign("AutoCAD Binary DXF\r\n\x1a\0", 22);
}

void DxfFieldWriter::flush() {
  stream_->putBytes(out_.data(), out_.size());
  out_.clear();
}

namespace {

// The lines of all codes that files use, made once.
struct CodeLine {
  char text[8];
  uint8_t size;
};
const std::vector<CodeLine> kCodeLines = [] {
  std::vector<CodeLine> all(1072);
  for (int code = 0; code < int(all.size()); ++code)
    all[size_t(code)].size = uint8_t(std::snprintf(all[size_t(code)].text, 8, "%3d\r\n", code));
  return all;
}();

// One group of a text file, put together before it is appended.
class GroupText {
 public:
  // At most 6 bytes of code line, 48 of text and 2 of line end make 56 of the 64.
  static constexpr size_t kShort = 48;  // what fits in any case

  explicit GroupText(int code) {
    if (size_t(code) >= kCodeLines.size()) throw OdError(eInvalidInput);
    const CodeLine& line = kCodeLines[size_t(code)];
    std::memcpy(text_, line.text, sizeof line.text);
    end = text_ + line.size;
  }
  void appendTo(std::string& out) {
    *end++ = '\r';
    *end++ = '\n';
    out.append(text_, size_t(end - text_));
  }
  char* end;
  // Four bytes are kept back: two for a ".0" added to a number and two for the line end.
  char* limit() { return text_ + sizeof text_ - 4; }

 private:
  char text_[64];
};

}  // namespace

void DxfFieldWriter::putCode(int code) {
  if (code == 0) {
    // Only between objects: one that turns out to be damaged is taken back whole.
    if (out_.size() > kFlushAt) flush();
    // Comes after the flush, which empties out_ and would make an offset set earlier meaningless.
    objectStart_ = out_.size();
  }
  if (!binary_) {
    if (size_t(code) >= kCodeLines.size()) throw OdError(eInvalidInput);
    out_.append(kCodeLines[size_t(code)].text, kCodeLines[size_t(code)].size);
    return;
  }
  // Code 1000 is E8 03 from R13 on and FF E8 03 before; code 8 is 08 00 or just 08. In the old
  // form 255 announces that two bytes follow.
  if (since(OdDb::kR13) || code >= 255) {
    if (!since(OdDb::kR13)) out_ += char(0xFF);
    out_ += char(code);
    out_ += char(code >> 8);
  } else {
    out_ += char(code);
  }
}

void DxfFieldWriter::put(int code, std::string_view text) {
  // Code 0 has to go through putCode(), which flushes and notes the object's start.
  if (!binary_ && code != 0 && text.size() <= GroupText::kShort) {
    GroupText group(code);
    group.end = std::copy(text.begin(), text.end(), group.end);
    return group.appendTo(out_);
  }
  putCode(code);
  out_ += text;
  if (binary_)
    out_ += '\0';
  else
    out_ += "\r\n";
}

// The counterpart of the reader's decode(): a line feed becomes "^J", and "^" becomes "^ ". Plain
// ASCII without these is copied directly, which saves the encoding.
void DxfFieldWriter::appendText(const OdString& text, std::string& to) const {
  // A control character would end the line: "^" and a letter stand for it.
  bool isPlain = true, isSafe = true;
  for (const QChar* c = text.constData(); c != text.constData() + text.size(); ++c) {
    isSafe = isSafe && *c >= ' ' && *c != '^';
    isPlain = isPlain && c->unicode() < 0x80;
  }
  if (isSafe && isPlain) {
    for (const QChar c : text) to += char(c.unicode());
    return;
  }
  OdString safe;
  for (const QChar c : text)
    if (c < ' ')
      safe += '^', safe += QChar(c.unicode() + '@');
    else if (c == '^')
      safe += "^ ";
    else
      safe += c;
  const QByteArray bytes =
      odEncode(safe, since(OdDb::kR2007) ? kCodePageUtf8 : database_->codePage());
  to.append(bytes.constData(), size_t(bytes.size()));
}

void DxfFieldWriter::putText(int code, const OdString& text) {
  putCode(code);
  appendText(text, out_);
  if (binary_)
    out_ += '\0';
  else
    out_ += "\r\n";
}

// The encoded name is kept per record, so a record must not be renamed while the file is being
// written. An id without a record gives a group with empty text.
void DxfFieldWriter::putName(int code, OdDbObjectId record) {
  const auto [at, isNew] = names_.try_emplace(record);
  if (isNew)
    if (const auto* r = record.get<OdDbSymbolTableRecord>()) appendText(r->getName(), at->second);
  put(code, std::string_view(at->second));
}

void DxfFieldWriter::putReal(int code, double v) {
  // As a negated comparison this catches NaN as well as infinity and huge values; all become 0.
  if (!(std::fabs(v) < 1e300)) v = 0;
  if (binary_) {
    putCode(code);
    out_.append(reinterpret_cast<const char*>(&v), sizeof v);
    return;
  }
  GroupText group(code);
  char* const digits = group.end;
  // An int holds whole numbers below 1e9, so the cast cannot overflow; 25 is written as "25.0".
  if (const int whole = std::fabs(v) < 1e9 ? int(v) : 0; double(whole) == v) {
    group.end = std::to_chars(digits, group.limit(), whole).ptr;
    *group.end++ = '.';
    *group.end++ = '0';
    return group.appendTo(out_);
  }
  // Most coordinates have few decimals, which are written far faster as whole numbers. A quotient
  // that gives the number again is read as that number again.
  constexpr double kMillion = 1e6;
  const double millionths = std::nearbyint(v * kMillion);
  // Below 9e15 a double holds whole numbers exactly. -2.25 gives -2250000 millionths: a sign, 2, a
  // period and 250000, whose closing zeros are cut to leave "-2.25".
  if (std::fabs(millionths) < 9e15 && millionths / kMillion == v) {
    const uint64_t n = uint64_t(std::fabs(millionths));
    if (v < 0) *group.end++ = '-';
    group.end = std::to_chars(group.end, group.limit(), n / 1000000).ptr;
    *group.end = '.';
    uint64_t decimals = n % 1000000;
    for (int i = 6; i > 0; --i, decimals /= 10) group.end[i] = char('0' + decimals % 10);
    group.end += 7;
    while (group.end[-1] == '0') --group.end;
    return group.appendTo(out_);
  }
  // The shortest text that reads back as the same number; always with a period, an exponent with
  // "E".
  char* end = std::to_chars(digits, group.limit(), v).ptr;
  // Marks the exponent, or the end when there is none. 1e-07 has no period, so its tail moves by
  // two and it becomes "1.0E-07".
  char* e = end;
  bool period = false;
  for (char* c = digits; c != end; ++c) {
    if (*c == '.') period = true;
    if (*c == 'e') {
      e = c;
      break;
    }
  }
  if (!period) {
    std::copy_backward(e, end, end + 2);
    *e++ = '.';
    *e++ = '0';
    end += 2;
  }
  if (e != end) *e = 'E';
  group.end = end;
  group.appendTo(out_);
}

// To 15 digits, which survive the way to radians and back.
void DxfFieldWriter::putDegrees(int code, double radians) {
  const double v = radians * (180 / kPi);
  char digits[40];
  // A product such as 30.000000000000004 is 30 again at 15 digits, and putReal() then writes
  // "30.0".
  char* end = std::to_chars(digits, digits + sizeof digits, v, std::chars_format::general, 15).ptr;
  double rounded = v;
  std::from_chars(digits, end, rounded);
  putReal(code, rounded);
}

void DxfFieldWriter::putInteger(int code, int64_t v) {
  const DxfValue type = dxfValueOfCode(code);
  if (type == DxfValue::kReal) return putReal(code, double(v));
  if (binary_) {
    putCode(code);
    const size_t size = type == DxfValue::kInt8    ? 1
                        : type == DxfValue::kInt16 ? 2
                        : type == DxfValue::kInt32 ? 4
                                                   : 8;
    // This takes the low bytes of v, as they come first in memory on a little-endian machine; the
    // value survives if it fits the size that its code has.
    out_.append(reinterpret_cast<const char*>(&v), size);
    return;
  }
  char digits[24];
  const char* end = std::to_chars(digits, digits + sizeof digits, v).ptr;
  // Whole numbers stand right-justified, as everywhere in such files.
  const ptrdiff_t width = type == DxfValue::kInt32 ? 9 : 6;
  GroupText group(code);
  group.end = std::fill_n(group.end, std::max<ptrdiff_t>(0, width - (end - digits)), ' ');
  group.end = std::copy(static_cast<const char*>(digits), end, group.end);
  group.appendTo(out_);
}

void DxfFieldWriter::putHandle(int code, OdDbHandle handle) {
  char digits[20];
  char* end = std::to_chars(digits, digits + sizeof digits, handle, 16).ptr;
  for (char* c = digits; c != end; ++c)
    if (*c >= 'a') *c -= 32;
  put(code, std::string_view(digits, size_t(end - digits)));
}

void DxfFieldWriter::putPoint(int code, const OdGePoint3d& p) {
  putReal(code, p.x);
  putReal(code + 10, p.y);
  putReal(code + 20, p.z);
}

void DxfFieldWriter::point2d(int code, OdGePoint2d& p) {
  putReal(code, p.x);
  putReal(code + 10, p.y);
}

// 300 bytes make groups of 127, 127 and 46, each with the code again. As text, 127 bytes are 254
// digits; in binary the length has to fit the one byte before them. Empty data write no group.
void DxfFieldWriter::putBytes(int code, const uint8_t* data, size_t size) {
  constexpr size_t kLine = 127;
  for (size_t at = 0; at < size; at += kLine) {
    const size_t n = std::min(kLine, size - at);
    putCode(code);
    if (binary_) {
      out_ += char(n);
      out_.append(reinterpret_cast<const char*>(data + at), n);
      continue;
    }
    for (size_t i = at; i < at + n; ++i) {
      out_ += "0123456789ABCDEF"[data[i] >> 4];
      out_ += "0123456789ABCDEF"[data[i] & 15];
    }
    out_ += "\r\n";
  }
}

void DxfFieldWriter::putChain(const OdResBufPtr& chain) {
  for (OdResBufPtr item = chain; item; item = item->next()) {
    const int code = item->restype();
    switch (item->type()) {
      case OdResBuf::kNone:
        break;
      case OdResBuf::kText:
        // Older programs refuse longer ones.
        putText(code, code == 1000 && !since(OdDb::kR2007)
                          ? odCutToFit(item->getString(), database_->codePage(), 255)
                          : item->getString());
        break;
      case OdResBuf::kBool:
        putInteger(code, item->getBool());
        break;
      case OdResBuf::kInt8:
      case OdResBuf::kInt16:
      case OdResBuf::kInt32:
        putInteger(code, item->getInt());
        break;
      case OdResBuf::kInt64:
        putInteger(code, item->getInt64());
        break;
      case OdResBuf::kReal:
      case OdResBuf::kAngle:
        putReal(code, item->getDouble());
        break;
      case OdResBuf::kPoint:
        putPoint(code, item->getPoint3d());
        break;
      case OdResBuf::kHandle:
        putHandle(code, item->getHandle());
        break;
      case OdResBuf::kBinary: {
        const OdBinaryData data = item->getBinary();
        putBytes(code, data.getPtr(), size_t(data.size()));
        break;
      }
    }
  }
}

// The list is only borrowed and must live until putRest(). Leftovers of a 2007 drawing are kept in
// a 2007 file and dropped in one for 2004; before R13 they are dropped in any case.
void DxfFieldWriter::setRest(const std::vector<OdDbObject::RawGroup>* rest) {
  // Groups of a newer release than the file's would make it unreadable.
  rest_ = rest && !rest->empty() && since(std::max(OdDb::kR13, database_->originalVersion()))
              ? rest
              : nullptr;
  section_ = nullptr;
  written_.assign(rest_ ? rest_->size() : 0, false);
}

// A text file gets the stored value as it is. In binary the code's type decides how it is
// converted, and a value that is no number loses its whole group.
void DxfFieldWriter::putRaw(const OdDbObject::RawGroup& raw) {
  const DxfValue type = dxfValueOfCode(raw.code);
  if (type == DxfValue::kText) return putText(raw.code, QString::fromUtf8(raw.value));
  DxfGroup group;
  group.text = raw.value.constData();
  group.length = uint32_t(raw.value.size());
  if (!binary_) return put(raw.code, group.view());
  try {
    if (type == DxfValue::kReal) return putReal(raw.code, group.toReal());
    if (type != DxfValue::kBytes) return putInteger(raw.code, group.toInteger());
  } catch (const OdError&) {  // a text file could hold what is no number
    return;
  }
  const QByteArray bytes = QByteArray::fromHex(raw.value);
  putBytes(raw.code, reinterpret_cast<const uint8_t*>(bytes.constData()), size_t(bytes.size()));
}

// Before the first marker, everything up to the first 100 belongs here; later, only what stands
// behind a marker equal to section_. That marker counts as written because subclass() has put it
// already. With 5, 100 A, 40, 100 B, 41 and section B, this call writes 41.
void DxfFieldWriter::putRestOfSection() {
  if (!rest_) return;
  bool inside = !section_;
  for (size_t i = 0; i < rest_->size(); ++i) {
    const OdDbObject::RawGroup& g = (*rest_)[i];
    if (g.code == 100) {
      inside = section_ && g.value == section_ && !written_[i];
      if (inside) written_[i] = true;
    } else if (inside && !written_[i]) {
      putRaw(g);
      written_[i] = true;
    }
  }
}

// Ends the last section, then adds what stands in sections that no field opened, with their
// markers and in the old order. Call it once after each setRest().
void DxfFieldWriter::putRest() {
  putRestOfSection();
  for (size_t i = 0; i < written_.size(); ++i)
    if (!written_[i]) putRaw((*rest_)[i]);
  rest_ = nullptr;
}

// The leftovers of the previous section have to precede the new marker, so section_ changes only
// after them. It keeps the pointer, so the marker's text must outlive the section. True is
// returned even where no marker is written, as the fields still go out.
bool DxfFieldWriter::subclass(const char* marker) {
  if (!since(OdDb::kR13) || !marker) return true;
  putRestOfSection();
  section_ = marker;
  put(100, std::string_view(marker));
  return true;
}

void DxfFieldWriter::normal(OdGeVector3d& v, int code) {
  if (v != OdGeVector3d::kZAxis) putPoint(code, {v.x, v.y, v.z});
}

void DxfFieldWriter::longText(int chunkCode, int code, OdString& s) {
  // Before 2007 a line holds so many bytes, and a character may take seven of them.
  const bool wide = since(OdDb::kR2007);
  // 600 plain characters give 250, 250 and 100, the last under code, which is written even for an
  // empty text. Letting a low surrogate pass can take room to -1, and the cut then comes right
  // behind the pair.
  int at = 0, room = 250;
  for (int i = 0; i < s.size(); ++i) {
    int size = 1;
    if (!wide && (s.at(i) < ' ' || s.at(i) == '^' || s.at(i).unicode() >= 0x80)) {
      std::string bytes;
      appendText(s.mid(i, 1), bytes);
      size = int(bytes.size());
    }
    // A pair of units that make one character stays together.
    if (size > room && !(wide && s.at(i).isLowSurrogate())) {
      putText(chunkCode, s.mid(at, i - at));
      at = i;
      room = 250;
    }
    room -= size;
  }
  putText(code, s.mid(at));
}

void DxfFieldWriter::bytes(int lengthCode, int code, OdBinaryData& data) {
  if (lengthCode) putInteger(lengthCode, data.size());
  putBytes(code, data.getPtr(), size_t(data.size()));
}

void DxfFieldWriter::color(int code, OdCmColor& c) {
  // Colours repeat from object to object.
  if (c.value() != lastColor_) {
    lastColor_ = c.value();
    lastIndex_ = c.colorIndex();
  }
  // The index is written beside a true colour too: before R2004 trueColor() adds nothing, so it is
  // all that such a file has.
  putInteger(code, lastIndex_);
  trueColor(code, c);
}

void DxfFieldWriter::trueColor(int code, OdCmColor& c) {
  if (!since(OdDb::kR2004) || c.method() != OdCmColor::kByColor) return;
  putInteger(code + 358, c.value() & 0xFFFFFF);
  if (!c.name().isEmpty()) putText(code + 368, c.name());
}

void DxfFieldWriter::ref(int code, OdDbObjectId& id, Ref) {
  if (holds(id)) putHandle(code, id.handle());
}

// A record with the usual name is left out; the reader keeps the field's value when the group is
// missing.
void DxfFieldWriter::record(int code, OdDbObjectId& id, Table, const char* usual) {
  const auto* r = id.get<OdDbSymbolTableRecord>();
  if (r && !(usual && r->getName() == QLatin1String(usual))) putName(code, id);
}

void DxfFieldWriter::number(int code, Real kind, double& v, const double* usual) {
  // kRealWithDefault is written even when it equals the usual value. Angles are compared in
  // radians, before the change to degrees.
  if (usual && kind != kRealWithDefault && v == *usual) return;
  kind == kAngle ? putDegrees(code, v) : putReal(code, v);
}

void DxfFieldWriter::wholeNumber(int code, Int, int64_t& v, const int64_t* usual) {
  if (!usual || v != *usual) putInteger(code, v);
}

void DxfFieldWriter::beginList(int countCode, int64_t& n) {
  if (countCode) putInteger(countCode, n);
}
