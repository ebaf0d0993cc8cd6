/*
 * Turns the binary records of tables into typed values and back. A Definition gives the properties
 * and a layout for them; setLayout puts the layout of one design in its place and has to come
 * before reading, since offsets and null bits are looked up there. readFromBinary keeps the whole
 * record in source_, and writeToBinary lays the header, the known values and their null bits over
 * those bytes, so that fixed values and bits of properties unknown here survive. Without a source
 * that is long enough it starts from a blank record. A proxy just hands back the bytes it was
 * given.
 */
#include "dgn/source/tableelements/OdDgTableElementSchema.h"

#include <algorithm>

ODRX_DEFINE(OdDgTableElementSchema)
ODRX_DEFINE(OdDgProxyTableElementSchema)
ODRX_DEFINE(OdDgTablePropertySchema)

namespace {

using Layout = OdDgSchemaClassLayout;
using Value = OdDgTablePropertySchema::Value;
constexpr uint64_t kWordsAt = 8, kWordsEnd = 16;
constexpr uint64_t kBody = OdDgTableElementSchema::kHeaderSize;

// The variant's index picks the type, so kTypes has to keep the order of the alternatives in
// Value.
uint32_t typeOf(const Value& value) {
  constexpr uint32_t kTypes[] = {Layout::kBoolean, Layout::kInteger, Layout::kDouble,
                                 Layout::kPoint, Layout::kString};
  return kTypes[value.index()];
}

// Of any value but a string.
void valueFields(OdDgFiler& f, Value& value) {
  // The alternative held on entry decides how many bytes are read or written, so a value to be
  // read into needs the right type beforehand.
  if (auto* flag = std::get_if<bool>(&value)) f.u8(*flag);
  if (auto* integer = std::get_if<uint32_t>(&value)) f.u32(*integer);
  if (auto* real = std::get_if<double>(&value)) f.real(*real);
  if (auto* point = std::get_if<OdGePoint3d>(&value)) f.point3d(*point);
}

// Old bytes may stand behind the zero.
QByteArray readString(OdByteReader body) {
  // The second word is also the start of the next string, as neighbours lie only 4 bytes apart.
  const uint64_t from = body.u32(), to = body.u32();
  if (to <= from) return {};
  const char* text = reinterpret_cast<const char*>(body.slice(from, to - from).data());
  return {text, int(strnlen(text, to - from))};
}

// The bits come first, in whole words; a reader needs 64 of them at most.
uint64_t nullFlagsSize(const Layout& layout) {
  uint64_t size = layout.properties.empty() ? 4 : UINT32_MAX;
  for (const Layout::Property& p : layout.properties) size = std::min<uint64_t>(size, p.offset);
  return size;
}

// A string counts 8 bytes here although size() gives 4, because the last one is followed by the
// word for its end. With the last two strings at 13 and 17 the fixed part ends at 25, and the
// texts begin there.
uint64_t fixedSize(const Layout& layout) {
  uint64_t size = 4;
  for (const Layout::Property& p : layout.properties)
    size = std::max<uint64_t>(size, p.offset + (p.type == Layout::kString ? 8 : p.size()));
  return size;
}

uint64_t readNullFlags(OdByteReader body, const Layout& layout) {
  return nullFlagsSize(layout) >= 8 ? body.u64() : body.u32();
}

}  // namespace

void OdDgProxyTableElementSchema::readFromBinary(OdByteReader record) {
  bytes_.assign(record.data(), record.data() + record.size());
  const bool hasWords = record.size() >= kWordsEnd;
  // In a record of less than 16 bytes the words can't be read and count as 0; the bytes are kept
  // all the same.
  if (hasWords) record.seek(kWordsAt);
  word1_ = hasWords ? record.u32() : 0;
  word2_ = hasWords ? record.u32() : 0;
}

uint32_t OdDgSchemaClassLayout::Property::size() const {
  return type == kBoolean ? 1 : type == kDouble ? 8 : type == kPoint ? 24 : 4;
}

OdDgTablePropertySchema::Definition::Definition(Type aType, const char* name,
                                                std::vector<Property> all, size_t laterOnes)
    : type(aType), properties(std::move(all)) {
  Layout made{name, uint16_t(type), {}};
  // The flags take one word for up to 32 properties and two for more, the later ones included. A
  // Boolean, a double and an integer then lie at 4, 5 and 13, with the null bits 1, 2 and 4.
  uint32_t offset = properties.size() > 32 ? 8 : 4;
  // The later ones get no place, so a value in one of them makes hasValueWithoutPlace true under
  // this layout.
  for (size_t i = 0; i + laterOnes < properties.size(); ++i) {
    const Property& p = properties[i];
    made.properties.push_back({p.name, typeOf(p.usual), offset, uint64_t(1) << i});
    offset += made.properties.back().size();
  }
  layout = std::make_shared<const Layout>(std::move(made));
}

OdDgTablePropertySchema::OdDgTablePropertySchema(const Definition& definition)
    : definition_(definition), layout_(definition.layout) {
  for (const Definition::Property& p : definition.properties) values_.push_back(p.usual);
}

void OdDgTablePropertySchema::setLayout(const OdDgSchemaClassLayoutPtr& layout) {
  const auto isSame = [](const Layout::Property& a, const Layout::Property& b) {
    return a.name == b.name && a.type == b.type && a.offset == b.offset && a.nullMask == b.nullMask;
  };
  // The source's bytes lie where the old layout put them, so they are of no use once a name, type,
  // offset or bit differs. The class index may differ, as writing makes the header anew.
  const auto &before = layout_->properties, &after = layout->properties;
  if (!std::equal(before.begin(), before.end(), after.begin(), after.end(), isSame))
    source_.clear();
  layout_ = layout;
}

void OdDgTablePropertySchema::setUnset(int property, bool unset) {
  const uint64_t bit = uint64_t(1) << property;
  unset_ = unset ? unset_ | bit : unset_ & ~bit;
}

// Works both ways: a listed property that no longer has its usual value is marked as set again.
void OdDgTablePropertySchema::unsetWhenUsual(std::initializer_list<int> properties) {
  for (int p : properties)
    setUnset(p, values_[size_t(p)] == definition_.properties[size_t(p)].usual);
}

// Name and type must both match. A property stored under the same name with another type counts as
// lacking, so its bytes are never read as the wrong type.
const Layout::Property* OdDgTablePropertySchema::placeOf(size_t property) const {
  const Definition::Property& wanted = definition_.properties[property];
  for (const Layout::Property& p : layout_->properties)
    if (p.type == typeOf(wanted.usual) && p.name == QLatin1String(wanted.name)) return &p;
  return nullptr;
}

bool OdDgTablePropertySchema::hasValueWithoutPlace() const {
  for (size_t i = 0; i < values_.size(); ++i)
    if (!isUnset(int(i)) && !placeOf(i)) return true;
  return false;
}

void OdDgTablePropertySchema::readFromBinary(OdByteReader record) {
  OdByteReader header = record.part(kBody);
  const OdByteReader body = record.part(record.left());
  schemaIndex_ = header.u16();
  header.seek(kWordsAt);
  word1_ = header.u32();
  word2_ = header.u32();
  header.seek(kBody - 1);
  lastHeaderByte_ = header.u8();

  const uint64_t nullFlags = readNullFlags(body, *layout_);
  for (size_t i = 0; i < values_.size(); ++i) {
    const int property = int(i);
    const Layout::Property* place = placeOf(i);
    // A record may end just where such a property would begin; it then has no value, as if the
    // layout lacked it.
    if (place && mayBeCutOff(property) && place->offset == body.size()) place = nullptr;
    setUnset(property, !place || nullFlags & place->nullMask);
    values_[i] = definition_.properties[i].usual;
    if (!place) continue;
    OdDgFiler f(body);
    f.in().seek(place->offset);
    Value stored = values_[i];
    valueFields(f, stored);
    // What stands in the place of an unset property is dropped in favour of the usual value,
    // unless the class asks to keep it.
    if (isUnset(property) && !keepsValueWhenUnset(property)) continue;
    values_[i] = place->type == Layout::kString ? Value(readString(f.in())) : stored;
  }
  source_.assign(record.data(), record.data() + record.size());
  afterReading();
}

// No property has a value, and all strings are empty.
std::vector<uint8_t> OdDgTablePropertySchema::blankRecord() const {
  const uint64_t size = fixedSize(*layout_);
  OdByteWriter record;
  record.zeros(kBody + size);
  // With all bits on, properties that the layout has but this class doesn't know stay without a
  // value.
  std::fill_n(record.bytes.begin() + kBody, nullFlagsSize(*layout_), 0xFF);
  for (const Layout::Property& p : layout_->properties)
    if (p.type == Layout::kString)
      for (uint64_t end : {0, 4}) record.patch(kBody + p.offset + end, uint32_t(size));
  return std::move(record.bytes);
}

// As the only one that the record has.
void OdDgTablePropertySchema::writeString(const Layout::Property& place, const QByteArray& text,
                                          OdByteWriter& record) const {
  // Cutting the record back to its fixed part drops the old texts. Strings up to this one then
  // begin at start and later ones at end, so all the others are empty. For the first of two
  // strings at 13 and 17, the word at 13 gets start, and those at 17 and 21 get end.
  const auto start = uint32_t(fixedSize(*layout_));
  record.bytes.resize(kBody + start);
  if (!text.isEmpty()) record.put(text.constData(), size_t(text.size()) + 1);
  const auto end = uint32_t(record.tell() - kBody);
  for (const Layout::Property& p : layout_->properties) {
    if (p.type != Layout::kString) continue;
    record.patch(kBody + p.offset, p.offset <= place.offset ? start : end);
    record.patch(kBody + p.offset + 4, p.offset < place.offset ? start : end);
  }
}

std::vector<uint8_t> OdDgTablePropertySchema::writeToBinary() {
  beforeWriting();
  OdByteWriter record{blankRecord()};
  // A source shorter than the fixed part, such as one that was cut off, has no room for all the
  // values that putAt copies in place, so the blank record is used.
  if (source_.size() >= record.tell()) record.bytes = source_;
  const auto putAt = [&record](uint64_t at, const OdByteWriter& part) {
    std::copy(part.bytes.begin(), part.bytes.end(), record.bytes.begin() + long(at));
  };

  OdByteWriter header;
  for (uint16_t word : {schemaIndex_, layout_->index, kSignature, uint16_t(1)}) header.u16(word);
  header.u32(word1_);
  header.u32(word2_);
  header.zeros(3);
  header.u8(5);
  header.u8(lastHeaderByte_);
  putAt(0, header);

  // Starts from the bits already in the record, so that those of unknown properties stay as they
  // were.
  uint64_t nullFlags =
      readNullFlags(OdByteReader(record.bytes).slice(kBody, record.tell() - kBody), *layout_);
  for (size_t i = 0; i < values_.size(); ++i) {
    const Layout::Property* place = placeOf(i);
    if (!place) continue;
    nullFlags = isUnset(int(i)) ? nullFlags | place->nullMask : nullFlags & ~place->nullMask;
    OdByteWriter bytes;
    OdDgFiler f(bytes);
    valueFields(f, values_[i]);
    putAt(kBody + place->offset, bytes);
    if (place->type == Layout::kString) writeString(*place, value<QByteArray>(int(i)), record);
  }
  // The width has to be that of the layout: with one word of flags, 64 bits would run over the
  // first value at offset 4.
  if (nullFlagsSize(*layout_) >= 8)
    record.patch(kBody, nullFlags);
  else
    record.patch(kBody, uint32_t(nullFlags));
  return std::move(record.bytes);
}
