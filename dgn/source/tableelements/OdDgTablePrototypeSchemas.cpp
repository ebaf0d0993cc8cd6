/*
 * Reads and writes the records that describe a schema, with one fields() per class for both
 * directions. The base class handles the two leading numbers and the block, then hands the same
 * filer to fields(), so the order of the calls there is the order of the bytes. Offsets of strings
 * count from the null flags, the first value behind the block.
 */
#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"

ODRX_DEFINE(OdDgTableBlockSchema)
ODRX_DEFINE(OdDgTablePrototypeDescriptionSchema)
ODRX_DEFINE(OdDgTablePrototypeHeaderSchema)
ODRX_DEFINE(OdDgTablePrototypeItemSchema)
ODRX_DEFINE(OdDgTableSnippedTextSchema)

static std::vector<uint8_t> usualBlock() {
  return {0xDA, 0xEC, 1, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 5, 0};
}

void odDgSchemaString(OdDgFiler& f, OdString& text, uint64_t from, uint64_t to) {
  if (to < from) throw OdError(eEndOfFile);
  // The closing zero is among the units: a text of three characters has 8 bytes and 4 units.
  const int units = int((to - from) / 2);
  if (f.reading())
    OdDgFiler(f.in().part(to - from)).text(text, units);
  else
    f.text(text, units);
}

OdDgTableBlockSchema::OdDgTableBlockSchema(uint16_t storedType, uint32_t nullFlags)
    : nullFlags_(nullFlags), storedType_(storedType), block_(usualBlock()) {
  schemaIndex_ = 0;
  word1_ = 1;
  word2_ = 0;
}

std::vector<uint8_t> OdDgTableBlockSchema::writeToBinary() {
  OdByteWriter record;
  record.u16(schemaIndex_);
  record.u16(storedType_);
  const std::vector<uint8_t> usual = usualBlock();
  record.put((block_.size() == usual.size() ? block_ : usual).data(), usual.size());
  OdDgFiler f(record);
  fields(f);
  return std::move(record.bytes);
}

void OdDgTableBlockSchema::readFromBinary(OdByteReader record) {
  OdDgFiler f(record);
  f.u16(schemaIndex_);
  f.constant(storedType_);
  f.bytes(block_, kHeaderSize - f.tell());
  fields(f);
}

OdDgTablePrototypeDescriptionSchema::OdDgTablePrototypeDescriptionSchema()
    : OdDgTableBlockSchema(kStoredDescription, 0xFFFFFFF0) {
  word1_ = 2;
  word2_ = 5;
}

void OdDgTablePrototypeDescriptionSchema::fields(OdDgFiler& f) {
  constexpr uint32_t kStart = 24;
  // Right for writing; when reading, the value in the record takes its place. A name of five
  // characters ends at 24 + 12 = 36.
  uint32_t end = kStart + odDgSchemaStringSize(name_);
  f.u32(nullFlags_);
  f.u32(prototypeIndex_);
  f.u32(word1_);
  f.u32(word2_);
  f.constant(kStart);
  f.u32(end);
  odDgSchemaString(f, name_, kStart, end);
}

void OdDgTablePrototypeItemSchema::fields(OdDgFiler& f) {
  constexpr uint32_t kStart = 20;
  uint32_t nameEnd = kStart + odDgSchemaStringSize(name_);
  // 64 bits wide, so that four times a count from a record can't overflow.
  uint64_t count = ids_.size();
  bool isWide = classMask_ > UINT32_MAX;
  f.u32(nullFlags_);
  f.u32(classIndex_);
  f.constant(kStart);
  f.u32(nameEnd);
  f.constant(uint32_t(nameEnd + (isWide ? 12 : 8) + 4 * count));
  odDgSchemaString(f, name_, kStart, nameEnd);
  f.u32(count);
  // The record doesn't tell the width of the mask, so the bytes left decide: with three ids, 16
  // bytes mean a mask of four and 20 a mask of eight.
  if (f.reading()) isWide = f.left() > 4 * count + 4;
  isWide ? f.u64(classMask_) : f.u32(classMask_);
  f.list(ids_, count, 4, [&f](uint32_t& id) { f.u32(id); });
}

void OdDgTableSnippedTextSchema::fields(OdDgFiler& f) {
  constexpr uint32_t kStart = 16;
  uint32_t firstEnd = kStart + odDgSchemaStringSize(first_);
  uint32_t secondEnd = firstEnd + odDgSchemaStringSize(second_);
  f.u32(nullFlags_);
  f.constant(kStart);
  f.u32(firstEnd);
  f.u32(secondEnd);
  odDgSchemaString(f, first_, kStart, firstEnd);
  odDgSchemaString(f, second_, firstEnd, secondEnd);
}
