// The bytes of binary XML: a fixed header, a table of strings, a flag byte, the namespaces, and the
// tree as a row of operations that open an element, give it a value, and close it. Names and texts
// are places in the table; lengths, counts and places are compact numbers of one to five bytes.
#include <QHash>
#include <cmath>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/xattributes/OdDgBinXMLData.h"

namespace {

using Color = OdDgBECXMLColor;
using Strings = OdDgBinXMLData::Strings;
using Variant = OdDgBECXMLVariant;

// Reading skips this many bytes without comparing them, so another length here would shift where
// the string table is looked for.
constexpr uint8_t kHeader[] = {1,  'B', 'E', 'C', 'X', 'M', 'L', 0, 0xFF,
                               10, 13,  1,   0,   0,   3,   0,   0, 0x30};
constexpr OdCodePageId kCodePage = kCodePage1252;

enum Operation : uint8_t {
  kOpen = 0x02,
  kEndOfStrings = 0x03,
  kClose = 0x04,
  kNamespace = 0x05,
  // The same number as kNamespace. Before kTree it brings a namespace, inside the tree an element
  // directly under the root; readDocument and readTree each meet it only in their own part.
  kOpenUnderRoot = 0x05,
  kTree = 0x06,
  kTypedValue = 0x10,
  kStringOfTable = 0x11
};

// Below the first, the byte is the value itself.
enum Type : uint8_t {
  kBoolean = 0xF0,
  kByte = 0xF1,
  kInt16 = 0xF2,
  kInt32 = 0xF3,
  kInt64 = 0xF4,
  kColor = 0xF6,
  kDouble = 0xF7,
  kDateTime = 0xF8,
  kPoint = 0xF9,
  kString = 0xFA,
  kWideString = 0xFB,
  kArray = 0xFD,
  kStringArray = 0xFE
};

enum ColorForm : uint8_t { kByIndex = 1, kByRgb = 2, kByName = 3 };

// --- single values

size_t readCompactUInt(OdByteReader& in) {
  // The marks are the type bytes for numbers of the same width. A first byte that is none of the
  // three is itself the number, so 2C is 44.
  const uint8_t first = in.u8();
  if (first == kByte) return in.u8();
  if (first == kInt16) return in.u16();
  return first == kInt32 ? in.u32() : first;
}

// Has to stay the inverse of readCompactUInt: 44 goes out as 2C, 300 as F2 with two bytes, 40000
// as F3 with four. The two-byte form ends at 32767, although its field could hold more. Above
// INT32_MAX it throws before writing.
void writeCompactUInt(OdByteWriter& out, size_t value) {
  if (value > INT32_MAX) throw OdError(eInvalidInput);
  if (value > INT16_MAX) {
    out.u8(kInt32);
    out.u32(uint32_t(value));
    return;
  }
  if (value > UINT8_MAX) {
    out.u8(kInt16);
    out.u16(uint16_t(value));
    return;
  }
  // From 240 on a bare byte could be taken for a mark, so 240 goes out as F1 F0.
  if (value >= kBoolean) out.u8(kByte);
  out.u8(uint8_t(value));
}

double readDouble(OdByteReader& in) {
  const double value = in.f64();
  // Infinities, NaN and subnormal numbers all become 0, so calculations on a tree that was read
  // needn't expect them.
  return std::isnormal(value) ? value : 0;
}

OdGePoint3d readPoint3d(OdByteReader& in) {
  // A braced list is evaluated from left to right, so x, y and z are taken in the order of the
  // file. Arguments of a plain call wouldn't promise that.
  return {readDouble(in), readDouble(in), readDouble(in)};
}

OdTimeStamp readDateTime(OdByteReader& in) { return odDgDateFromTicks(in.u64()); }

OdString readInlineString(OdByteReader& in) {
  const size_t size = readCompactUInt(in);
  // The whole stated size is consumed even where a zero ends the text sooner, so the reader then
  // stands right behind the string.
  const auto* const text = reinterpret_cast<const char*>(in.take(size));
  return odDecode(text, qsizetype(qstrnlen(text, uint(size))), kCodePage);
}

OdString readWideString(OdByteReader& in) {
  const uint64_t units = in.checkedCount(readCompactUInt(in), 2);
  auto text = OdString(int(units), QChar());
  std::memcpy(text.data(), in.take(units * 2), units * 2);
  // Without a zero among the units indexOf gives -1, and left(-1) returns the whole text.
  return text.left(text.indexOf(QChar()));
}

// In 8 bits where each of its letters has such a number, as real files do.
void writeInlineString(OdByteWriter& out, const OdString& text) {
  const QByteArray narrow = odEncode(text, kCodePage);
  // True only if each letter's byte equals its Unicode number. The euro sign is 80 in code page
  // 1252 but U+20AC in Unicode, so a text with it goes out wide. Where it's true, both forms are
  // equally long, and text.size() is the right length for either.
  const bool fits = OdString::fromLatin1(narrow) == text;
  out.u8(fits ? kString : kWideString);
  writeCompactUInt(out, size_t(text.size()));
  if (fits)
    out.put(narrow.constData(), size_t(narrow.size()));
  else
    out.put(text.utf16(), size_t(text.size()) * 2);
}

// It has as many of its fields as its size covers.
Color decodeColor(OdByteReader in) {
  // A field that the remaining bytes can't fill counts as absent: they are skipped, and it and the
  // fields after it are 0. The bytes 00 01 05 thus give the index 5 and an rgb of 0. Short fields
  // fill the low bytes of the number, which relies on a little-endian machine.
  const auto number = [&in](size_t size) {
    uint32_t value = 0;
    if (in.left() < size) in.skip(in.left());
    if (!in.atEnd()) std::memcpy(&value, in.take(size), size);
    return value;
  };
  Color color;
  color.specialCode = uint8_t(number(1));
  if (color.specialCode) color.flags = Color::kSpecialCode;
  // These reads run in the order written and so fix the layout: special code, form, index, three
  // bytes of rgb. The index lies at offset 2, which visitedColor relies on.
  const uint32_t form = number(1), index = number(1), rgb = number(3);
  if (form == kByIndex || form == kByName) {
    color.flags |= Color::kIndex;
    color.index = index;
  }
  if (form == kByRgb || form == kByName) {
    color.flags |= Color::kRgb;
    color.rgb = rgb;
  }
  if (form != kByName) return color;
  color.flags |= Color::kNamed;
  color.firstWord = number(4);
  color.secondWord = number(4);
  while (in.left() >= 2 && in.slice(in.tell(), 2).u16()) color.name += QChar(in.u16());
  // The loop only peeks at the unit that ends the name, so a closing zero stays among the trailing
  // bytes. That is why encodeColor adds none of its own.
  color.trailingBytes.assign(in.data() + in.tell(), in.data() + in.size());
  if (!in.atEnd()) color.flags |= Color::kTrailingBytes;
  return color;
}

Color readColor(OdByteReader& in) {
  // The size in front bounds the part, so reading goes on right behind the colour whatever it
  // holds.
  const OdByteReader bytes = in.part(readCompactUInt(in));
  Color color = decodeColor(bytes);
  color.asRead.assign(bytes.data(), bytes.data() + bytes.size());
  return color;
}

std::vector<uint8_t> encodeColor(const Color& color) {
  if (!(color.flags & (Color::kRgb | Color::kIndex | Color::kSpecialCode | Color::kName)))
    return {};
  const bool named = color.flags & Color::kName;
  OdByteWriter out;
  // No short forms are made here: even a plain index takes 1 + 1 + 1 + 3 + 4 + 4 = 14 bytes.
  out.u8(color.flags & Color::kSpecialCode ? color.specialCode : 0);
  out.u8(named ? kByName : color.flags & Color::kRgb ? kByRgb : kByIndex);
  out.u8(uint8_t(color.index));
  out.put(&color.rgb, 3);
  out.u32(color.firstWord);
  out.u32(color.secondWord);
  if (named) out.put(color.name.utf16(), size_t(color.name.size()) * 2);
  if (named) out.put(color.trailingBytes.data(), color.trailingBytes.size());
  return out.bytes;
}

// Gives back the bytes as they were read unless the colour has changed since. Comparing with
// asRead directly wouldn't do, as a colour read from 3 bytes encodes to 14; so asRead is decoded
// and encoded again, and the two encodings are compared.
std::vector<uint8_t> bytesOf(const Color& color) {
  const std::vector<uint8_t> now = encodeColor(color);
  return now == encodeColor(decodeColor(OdByteReader(color.asRead))) ? color.asRead : now;
}

void write(OdByteWriter& out, const Color& color) {
  const std::vector<uint8_t> bytes = bytesOf(color);
  writeCompactUInt(out, bytes.size());
  out.put(bytes.data(), bytes.size());
}

void write(OdByteWriter& out, const OdTimeStamp& date) { out.u64(odDgTicksFromDate(date)); }

void write(OdByteWriter& out, const OdGePoint3d& point) {
  for (double coordinate : {point.x, point.y, point.z}) out.f64(coordinate);
}

// Takes the plain numbers. For colours, dates and points the overloads above match equally well
// and win over a template.
template <class Number>
void write(OdByteWriter& out, Number number) {
  out.put(&number, sizeof number);
}

// A further type of value needs an overload here, a way to write it and a case in withReaderOf;
// the three have to agree on the type byte and the layout.
constexpr Type typeOf(bool) { return kBoolean; }
constexpr Type typeOf(uint8_t) { return kByte; }
constexpr Type typeOf(int16_t) { return kInt16; }
constexpr Type typeOf(int32_t) { return kInt32; }
constexpr Type typeOf(int64_t) { return kInt64; }
constexpr Type typeOf(double) { return kDouble; }
constexpr Type typeOf(const Color&) { return kColor; }
constexpr Type typeOf(const OdTimeStamp&) { return kDateTime; }
constexpr Type typeOf(const OdGePoint3d&) { return kPoint; }

// Hands `use` the function that reads one value of a type; nothing for an unknown type.
template <class Use>
Variant withReaderOf(uint8_t type, Use use) {
  // The readers return different types, so `use` has to be generic and make a Variant of the
  // result. That lets one switch serve single values and arrays alike.
  switch (type) {
    case kBoolean:
      return use([](OdByteReader& in) { return in.u8() != 0; });
    case kByte:
      return use([](OdByteReader& in) { return in.u8(); });
    case kInt16:
      return use([](OdByteReader& in) { return in.i16(); });
    case kInt32:
      return use([](OdByteReader& in) { return in.i32(); });
    case kInt64:
      return use([](OdByteReader& in) { return in.i64(); });
    case kColor:
      return use(readColor);
    case kDouble:
      return use(readDouble);
    case kDateTime:
      return use(readDateTime);
    case kPoint:
      return use(readPoint3d);
    case kString:
      return use(readInlineString);
    case kWideString:
      return use(readWideString);
    default:
      return {};
  }
}

// --- writing

class Writer {
 public:
  Writer(OdByteWriter& out, const Strings& preset) : out_(out) {
    for (const OdString& text : preset) {
      // A repeated text keeps its first place but still uses up a number, since the reader puts
      // each preset string into its table. With A, A, B the place of B is 2, and the first stored
      // string gets 3.
      if (!places_.contains(text)) places_.insert(text, count_);
      ++count_;
    }
  }

  void writeDocument(const OdDgBinXMLData& data) {
    // Comes first because the table precedes the tree that refers to it, and because a tree that
    // is too deep is then refused before a byte is written.
    collectStrings(data);
    out_.put(kHeader, sizeof kHeader);
    writeCompactUInt(out_, stored_.size());
    for (const OdString& text : stored_) writeInlineString(out_, text);
    out_.u8(kEndOfStrings);
    out_.u8(data.getFlagByte());
    for (size_t i = 0; i < data.getNamespaceCount(); ++i) {
      writeString(kNamespace, data.getNamespace(i).prefix);
      writeString(kStringOfTable, data.getNamespace(i).uri);
    }
    out_.u8(kTree);
    // The root isn't opened by an operation: readDocument makes it under the document's name. The
    // kClose below ends it, and is needed even without a root, as readTree runs until then.
    if (data.getRootNode()) writeItems(*data.getRootNode());
    out_.u8(kClose);
  }

 private:
  void addUniqueString(const OdString& text) {
    if (places_.contains(text)) return;
    places_.insert(text, count_++);
    stored_.push_back(text);
  }

  // The first string is read as the document's name, so even an empty one stands before others.
  void collectStrings(const OdDgBinXMLData& data) {
    const OdDgBinXMLNode* const root = data.getRootNode();
    const bool hasContent = data.getNamespaceCount() || (root && root->getItemCount());
    if (!data.getName().isEmpty() || (hasContent && !count_)) addUniqueString(data.getName());
    for (size_t i = 0; i < data.getNamespaceCount(); ++i) {
      addUniqueString(data.getNamespace(i).prefix);
      addUniqueString(data.getNamespace(i).uri);
    }
    if (!root) return;
    if (!root->getName().isEmpty()) addUniqueString(root->getName());
    collectItemStrings(*root, 1);
  }

  void collectItemStrings(const OdDgBinXMLNode& node, size_t depth) {
    for (const OdDgBinXMLItemPtr& item : node.items()) {
      // The depth counts like the reader's stack, in which the root takes the first place, so this
      // refuses the same element that openElement would.
      if (depth >= OdDgLimits::kBinXmlDepth) throw OdError(eInvalidInput);
      addUniqueString(item->getName());
      if (item->isNode()) {
        collectItemStrings(*item->asNode(), depth + 1);
        continue;
      }
      const Variant& value = item->asValue()->getValue();
      if (const auto* text = value.get<OdString>()) addUniqueString(*text);
      if (const auto* texts = value.get<Strings>())
        for (const OdString& text : *texts) addUniqueString(text);
    }
  }

  void writeString(Operation operation, const OdString& text) {
    out_.u8(operation);
    // An unknown text would silently get place 0. Whatever is written through here must have been
    // seen by collectStrings, so a new kind of value that holds text has to be added there too.
    writeCompactUInt(out_, places_.value(text));
  }

  void writeItems(const OdDgBinXMLNode& node) {
    for (const OdDgBinXMLItemPtr& item : node.items()) {
      writeString(kOpen, item->getName());
      if (item->isNode())
        writeItems(*item->asNode());
      else
        std::visit([this](const auto& value) { this->writeValue(value); },
                   item->asValue()->getValue().getValue());
      out_.u8(kClose);
    }
  }

  void beginValue(uint8_t type) {
    out_.u8(kTypedValue);
    out_.u8(type);
  }

  template <class T>
  void writeValue(const T& value) {
    // A colour that encodes to nothing goes out as the byte 0 and is read back as a byte, not as a
    // colour. In an array it stays a colour, of size 0.
    if constexpr (std::is_same_v<T, Color>)
      if (bytesOf(value).empty()) return writeValue(uint8_t(0));
    beginValue(typeOf(value));
    write(out_, value);
  }

  template <class T>
  void writeValue(const std::vector<T>& values) {
    beginValue(kArray);
    // Taken from a default T, so an empty array states its member type as well.
    out_.u8(typeOf(T()));
    writeCompactUInt(out_, values.size());
    for (const T& value : values) write(out_, value);
  }

  // Being no template, this wins over the one for vectors and stores places instead of texts.
  // Three texts give 10 FE F1 03 and then three places. From 240 texts on writeCompactUInt sets a
  // mark itself.
  void writeValue(const Strings& texts) {
    beginValue(kStringArray);
    if (texts.size() < kBoolean) out_.u8(kByte);  // this count is never bare
    writeCompactUInt(out_, texts.size());
    for (const OdString& text : texts) writeCompactUInt(out_, places_.value(text));
  }

  void writeValue(const OdString& text) { writeString(kStringOfTable, text); }
  // Goes out as 10 FD F1 00, an array of no bytes.
  void writeValue(std::monostate) { writeValue(std::vector<uint8_t>()); }
  // A 5 goes out as 10 05. F5 lies in the range of the type bytes, so it becomes 10 F1 F5 and is
  // read back as an ordinary byte.
  void writeValue(Variant::SmallValue small) {
    if (small.value < kBoolean)
      beginValue(small.value);
    else
      writeValue(small.value);
  }

  OdByteWriter& out_;
  QHash<OdString, size_t> places_;
  size_t count_ = 0;
  Strings stored_;
};

}  // namespace

// --- reading

class OdDgBinXMLReader {
 public:
  OdDgBinXMLReader(OdByteReader in, const Strings& preset) : in_(in) {
    table_.assign(preset.begin(), preset.end());
  }

  void readDocument(OdDgBinXMLData& data) {
    in_.skip(sizeof kHeader);
    // The number of strings is read past and not used: the loop below ends at the first byte that
    // is no string type.
    readCompactUInt(in_);
    for (uint8_t type = in_.u8(); type == kString || type == kWideString; type = in_.u8())
      table_.push_back(type == kString ? readInlineString(in_) : readWideString(in_));
    // With an empty table the name that readBinary copied in stays.
    if (!table_.empty()) data.name_ = table_[0];
    data.flagByte_ = in_.u8();
    data.namespaces_.clear();
    uint8_t next = in_.u8();
    for (; next == kNamespace; next = in_.u8()) {
      const OdString prefix = readTableString();
      // Passes over the kStringOfTable byte that writeDocument puts before the uri.
      in_.skip(1);
      data.namespaces_.push_back({prefix, readTableString()});
    }
    // Made even where no tree follows, so a document that has been read has a root, if perhaps an
    // empty one.
    const auto root = std::make_shared<OdDgBinXMLNode>(data.name_);
    if (next == kTree) readTree(*root);
    data.root_ = root;
  }

 private:
  // An element that has become a value has no node; one that is left out no parent either.
  struct Open {
    // Plain pointers are enough: the nodes are held by shared pointers, so a growing items_ moves
    // those and not the nodes.
    OdDgBinXMLNode* parent = nullptr;
    OdDgBinXMLNode* node = nullptr;
  };

  OdString readTableString() { return table_.getAt(readCompactUInt(in_)); }

  void readTree(OdDgBinXMLNode& root) {
    open_.push_back({nullptr, &root});
    // Ends with the kClose that takes the root off the stack. A byte that is none of the
    // operations is passed over.
    while (!open_.empty()) {
      switch (in_.u8()) {
        case kOpenUnderRoot:
          // Leaves only the root open, so elements that were never closed end here.
          open_.resize(1);
          [[fallthrough]];
        case kOpen:
          openElement(readCompactUInt(in_));
          break;
        case kClose:
          open_.pop_back();
          break;
        case kTypedValue:
          setValue(readTypedValue());
          break;
        case kStringOfTable:
          // A place beyond the table gives no value, and the element stays as it is.
          if (const size_t place = readCompactUInt(in_); place < table_.size())
            setValue(table_[place]);
          break;
      }
    }
  }

  void openElement(size_t name) {
    if (open_.size() >= OdDgLimits::kBinXmlDepth || ++items_ > OdDgLimits::kBinXmlItems)
      throw OdError(eInvalidInput);
    OdDgBinXMLNode* const parent = open_.back().node;
    // The blank entry keeps the stack in step: the element's own kClose removes it, and until then
    // whatever is opened or set inside finds no parent and is dropped too.
    if (!parent || name >= table_.size()) return open_.push_back({});
    const auto node = std::make_shared<OdDgBinXMLNode>(table_[name]);
    parent->items_.push_back(node);
    open_.push_back({parent, node.get()});
  }

  void setValue(Variant value) {
    Open& element = open_.back();
    // The root has no parent and so can't become a value, and an element that already has items
    // keeps them.
    if (value.isEmpty() || !element.parent || (element.node && element.node->getItemCount()))
      return;
    // The open element is its parent's last item, because elements opened meanwhile go under it
    // and not beside it.
    OdDgBinXMLItemPtr& item = element.parent->items_.back();
    item = std::make_shared<OdDgBinXMLValue>(item->getName(), std::move(value));
    // The node was destroyed by the assignment above. Elements opened from here on are left out,
    // while another value replaces this one.
    element.node = nullptr;
  }

  template <class Read>
  Variant readArray(size_t count, Read read) {
    // Eight members weigh as much as one element, so an array of 800 adds 100 to the count. The
    // limit is checked before the vector starts to grow.
    items_ += in_.checkedCount(count, 1) / 8;
    if (items_ > OdDgLimits::kBinXmlItems) throw OdError(eInvalidInput);
    std::vector<decltype(read(in_))> values;
    for (size_t i = 0; i < count; ++i) values.push_back(read(in_));
    return values;
  }

  Variant readTypedValue() {
    const uint8_t type = in_.u8();
    if (type < kBoolean) return Variant::SmallValue{type};
    if (type == kStringArray)
      return readArray(readCompactUInt(in_), [this](OdByteReader&) { return readTableString(); });
    if (type != kArray) return withReaderOf(type, [this](auto read) { return Variant(read(in_)); });
    const uint8_t member = in_.u8();
    const size_t count = readCompactUInt(in_);
    // A member type below 0xF0 is no value here; the members are then read as plain bytes.
    return withReaderOf(member < kBoolean ? uint8_t(kByte) : member,
                        [this, count](auto read) { return this->readArray(count, read); });
  }

  OdByteReader in_;
  OdDgValueList<OdString> table_;
  std::vector<Open> open_;
  size_t items_ = 0;
};

void OdDgBinXMLData::readBinary(OdByteReader bytes, const Strings& preset) {
  // Works on a copy, so an error on the way leaves this document untouched.
  OdDgBinXMLData read = *this;
  OdDgBinXMLReader(bytes, preset).readDocument(read);
  *this = std::move(read);
}

void OdDgBinXMLData::writeBinary(OdByteWriter& bytes, const Strings& preset) const {
  Writer(bytes, preset).writeDocument(*this);
}
