/*
 * Reads and writes the XAttributes that describe a class, a property or a set of six strings. One
 * list of fields serves both ways, over a filer that either reads or writes, so the order of the
 * calls is the stored layout. The header comes first, and its last field is the code that picks
 * the kind of item for the bytes that remain.
 */
#include "dgn/source/tableelements/OdDgSchemaDescriptionXAttribute.h"

#include <algorithm>

#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"

ODRX_DEFINE(OdDgSchemaDescriptionItem)
ODRX_DEFINE(OdDgTableSchemaDescriptionItem)
ODRX_DEFINE(OdDgCellParamSchemaDescriptionItem)
ODRX_DEFINE(OdDgProxySchemaDescriptionItem)
ODRX_DEFINE(OdDgSchemaDescriptionXAttribute)

void OdDgSchemaDescriptionItem::readItem(OdByteReader bytes) {
  OdDgFiler f(bytes);
  fields(f);
}

void OdDgSchemaDescriptionItem::writeItem(OdByteWriter& bytes) {
  OdDgFiler f(bytes);
  fields(f);
}

OdDgSchemaDescriptionItemPtr createSchemaDescriptionItem(int itemType) {
  switch (itemType) {
    case OdDgSchemaDescriptionItem::kTableDescription:
      return OdDgTableSchemaDescriptionItem::createObject();
    case OdDgSchemaDescriptionItem::kSixStrings:
      return OdDgCellParamSchemaDescriptionItem::createObject();
    default:
      // An unknown type gives a proxy and not null, so readData can use its item without a test.
      return OdDgProxySchemaDescriptionItem::createObject();
  }
}

// --- classes and properties

uint64_t OdDgTableSchemaDescriptionItem::getNullMask() const {
  return uint64_t(nullMask_) << (maskFlags_ & kInUpperHalf ? 32 : 0);
}

// One half of the mask is kept, and a flag tells which: bit 40 becomes 0x100 with kInUpperHalf
// set. The other bits of maskFlags_ stay.
void OdDgTableSchemaDescriptionItem::setNullMask(uint64_t mask) {
  const bool isUpper = mask >> 32;
  nullMask_ = uint32_t(isUpper ? mask >> 32 : mask);
  maskFlags_ = isUpper ? maskFlags_ | kInUpperHalf : maskFlags_ & ~kInUpperHalf;
}

void OdDgTableSchemaDescriptionItem::fields(OdDgFiler& f) {
  f.u32(kind_);
  if (kind_ == kClass) return classFields(f);
  if (isProperty()) return propertyFields(f);
  // Reading marks the item as raw, writing leaves the mark as it is.
  isRaw_ |= f.reading();
  f.rest(raw_);
}

// With an empty name.
void OdDgTableSchemaDescriptionItem::classFields(OdDgFiler& f) {
  f.kept(classBlock_);
  // Start and end of the name are 2 bytes apart, which is the room of the zero written after them.
  f.constant(kNameStart);
  f.constant(kNameStart + 2);
  f.constant(uint16_t(0));
}

void OdDgTableSchemaDescriptionItem::propertyFields(OdDgFiler& f) {
  uint32_t end = kNameStart + odDgSchemaStringSize(name_);
  f.constant(uint8_t(kind_ == kFurtherProperty && !valueType_ ? 2 : 1));
  f.u16(valueType_);
  f.constant(uint8_t(0));
  f.u32(byteOffset_);
  f.u32(maskFlags_);
  f.u32(nullMask_);
  f.kept(reserved_);
  f.kept(nameOffset_);
  // For writing, the end comes from the length of the name. In reading, the stored one takes its
  // place before the name is read.
  f.u32(end);
  odDgSchemaString(f, name_, kNameStart, end);
}

// --- six strings. Empty ones at the end take no room, and the last one has no end offset.

void OdDgCellParamSchemaDescriptionItem::fields(OdDgFiler& f) {
  size_t count = strings_.size();
  while (count > 1 && strings_[count - 1].isEmpty()) --count;
  // An empty string before the last filled one still takes room. After that the offsets stay the
  // same.
  std::array<uint64_t, 7> offsets = {kStringsStart};
  for (size_t i = 0; i < strings_.size(); ++i)
    offsets[i + 1] = offsets[i] + (i < count ? odDgSchemaStringSize(strings_[i]) : 0);

  f.u32(value_);
  for (size_t i = 0; i < strings_.size(); ++i) f.u32(offsets[i]);
  for (size_t i = 0; i < strings_.size(); ++i) {
    const bool isRest = f.reading() && i + 1 == strings_.size();
    // In reading, the last string takes what is left. An end that lies before its start is raised
    // to the start, so no length is negative.
    const uint64_t end = isRest ? offsets[i] + f.left() : std::max(offsets[i], offsets[i + 1]);
    odDgSchemaString(f, strings_[i], offsets[i], end);
  }
}

// --- the XAttribute

void OdDgSchemaDescriptionXAttribute::headerFields(OdDgFiler& f, uint32_t& itemCode) {
  f.u16(schemaIndex_);
  f.u16(typeCode_);
  f.kept(signature_);
  f.u32(word1_);
  f.u32(word2_);
  f.kept(carried_);
  f.u32(nullFlags_);
  f.u32(itemCode);
}

void OdDgSchemaDescriptionXAttribute::readData(OdByteReader payload, OdDgDatabase*) {
  using Item = OdDgSchemaDescriptionItem;
  OdDgFiler f(payload);
  uint32_t code = 0;
  headerFields(f, code);
  item_ = createSchemaDescriptionItem(
      code == OdDgTableSchemaDescriptionItem::kCode       ? Item::kTableDescription
      : code == OdDgCellParamSchemaDescriptionItem::kCode ? Item::kSixStrings
                                                          : Item::kUnrecognised);
  // The proxy has to remember the code, or writeData couldn't put it back into the header.
  if (const auto proxy = OdDgProxySchemaDescriptionItem::cast(item_)) proxy->setItemCode(code);
  item_->readItem(f.in().part(f.left()));
}

void OdDgSchemaDescriptionXAttribute::writeData(OdByteWriter& payload) {
  if (!item_) return;
  OdDgFiler f(payload);
  uint32_t code = item_->getItemCode();
  headerFields(f, code);
  item_->writeItem(payload);
}
