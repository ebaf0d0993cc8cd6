/*
 * Reads and writes records of tag definition sets, in which leading words tell whether store
 * bytes, XML or a list of tag definitions follows. Reading fills definitions_; if it fails, the
 * whole record is kept as raw bytes and written from those. Store bytes may continue in component
 * elements, and getDefinition joins them when asked. Once setData has changed them,
 * prepareRecordOwn removes the old components and writeDefinitions puts everything into the record
 * with new sizes and a new checksum.
 */
#include "dgn/source/cells/OdDgTagDefinitionSet.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgDgnStoreHeader.h"
#include "dgn/source/tables/OdDgTagDefinitionXml.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgTagDefinitionSetTable)
ODRX_DEFINE(OdDgTagDefinition)
ODRX_DEFINE(OdDgTagDefinitionDgnStore)
ODRX_DEFINE(OdDgTagDefinitionSet)

// --- values

OdDgTagValue::OdDgTagValue(int type) {
  // getType is the index in the variant plus one, so the alternatives must stay in the order of
  // the Type numbers.
  switch (type) {
    case kString:
      value_ = OdString();
      break;
    case kShort:
      value_ = int16_t(0);
      break;
    case kLong:
      value_ = int32_t(0);
      break;
    case kDouble:
      value_ = 0.0;
      break;
    case kBinary:
      value_ = Bytes();
      break;
    default:
      // Also reached with a type read from a record; the set then falls back to raw data.
      throw OdError(eInvalidInput);
  }
}

OdString OdDgTagValue::toString() const {
  if (getType() == kString) return get<OdString>();
  if (getType() == kShort) return OdString::number(get<int16_t>());
  if (getType() == kLong) return OdString::number(get<int32_t>());
  if (getType() == kBinary) return {};
  // 2.5 becomes "2.500000" and then "2.5"; 3 becomes "3." and then "3". The point stops the loop,
  // so the zeros of 100 stay.
  OdString text = OdString::number(get<double>(), 'f', 6);
  while (text.endsWith('0')) text.chop(1);
  if (text.endsWith('.')) text.chop(1);
  return text;
}

uint16_t OdDgTagValue::size() const {
  // Indexed by type; the entries for 0 and for strings are only fillers.
  static constexpr uint16_t kSizes[] = {0, 0, 2, 4, 8};
  size_t size = getType() == kString   ? encodeDgnTextBytes(get<OdString>()).size() + 1
                : getType() == kBinary ? get<Bytes>().size()
                                       : kSizes[getType()];
  // Raises an error where the cast would wrap: 65536 bytes would be written as 0.
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  return uint16_t(size);
}

// Numbers have a fixed width and ignore the size, so a caller may leave it at 0 for them. Texts
// and bytes take exactly that many.
void OdDgTagValue::fields(OdDgFiler& f, uint64_t size) {
  if (auto* text = std::get_if<OdString>(&value_)) {
    Bytes bytes;
    if (!f.reading()) {
      bytes = encodeDgnTextBytes(*text);
      bytes.push_back(0);
    }
    f.bytes(bytes, size);
    if (f.reading()) *text = decodeDgnTextBytes(bytes.data(), bytes.size());
  } else if (auto* v = std::get_if<int16_t>(&value_)) {
    f.i16(*v);
  } else if (auto* v = std::get_if<int32_t>(&value_)) {
    f.i32(*v);
  } else if (auto* v = std::get_if<double>(&value_)) {
    f.real(*v);
  } else {
    f.bytes(std::get<Bytes>(value_), size);
  }
}

// --- definitions

// Up to a zero byte, or what `unit` bytes of them are.
static std::vector<uint8_t> readUpToZero(OdDgFiler& f, size_t unit = 1) {
  std::vector<uint8_t> bytes;
  for (bool ends = false; !ends;) {
    const uint8_t* next = f.in().take(unit);
    // A unit ends the text only if all its bytes are zero. In pairs, 41 00 goes on and 00 00 ends.
    // The ending unit is part of the result.
    ends = std::all_of(next, next + unit, [](uint8_t b) { return !b; });
    bytes.insert(bytes.end(), next, next + unit);
  }
  return bytes;
}

static void narrowText(OdDgFiler& f, OdString& text) {
  if (f.reading()) {
    const std::vector<uint8_t> bytes = readUpToZero(f);
    // The last byte is the zero; there is at least that one, since the loop runs once in any case.
    text = odDecode(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()) - 1,
                    kCodePage1252);
  } else {
    const QByteArray bytes = odEncode(text, kCodePage1252);
    // One more than the size, which takes in the zero that QByteArray keeps behind its data.
    f.out().put(bytes.constData(), size_t(bytes.size()) + 1);
  }
}

void OdDgTagDefinition::fields(OdDgFiler& f) {
  narrowText(f, name_);
  f.u16(id_);
  narrowText(f, prompt_);
  int type = getType();
  f.u16(type);
  // The value must have the type of the record before it is read, as set and fields work on the
  // alternative it holds.
  if (f.reading()) value_ = OdDgTagValue(type);
  uint64_t size = 0;
  // Of texts the size doesn't count the zero, which ends them in any case.
  if (!f.reading() && type == OdDgTagValue::kString)
    size = uint64_t(odEncode(value_.get<OdString>(), kCodePage1252).size());
  if (!f.reading() && type == OdDgTagValue::kBinary) size = value_.size();
  // Limits writing only: on reading the size is still 0 here and gets its value in the next line.
  if (size > 0x7FFF) throw OdError(eInvalidInput);
  f.u16(size);
  uint16_t properties = properties_.value_or(0);
  f.u16(properties);
  // Set after any reading, even to 0, which tells a definition that was read from a new one:
  // getPropertyBit3ClearFlag is true for a 0 read and false for a new definition.
  if (f.reading()) properties_ = properties;

  if (f.reading()) {
    const uint8_t* start = f.in().take(1);
    extraText_.assign(1, *start);
    if (*start) {
      const uint8_t second = *f.in().take(1);
      const bool wide = second == 0xFD || (*start == 0xFF && second == 0xFE);
      extraText_.push_back(second);
      // Two zero tests guard the position in the record. If the first byte is zero, it is all
      // there is; if the second is zero and the text isn't wide, the text has ended. Reading on
      // would swallow the start of the value.
      if (wide || second) {
        const std::vector<uint8_t> rest = readUpToZero(f, wide ? 2 : 1);
        extraText_.insert(extraText_.end(), rest.begin(), rest.end());
      }
    }
  } else {
    // The ending zeros were kept with the text, so nothing is added here.
    f.out().put(extraText_.data(), extraText_.size());
  }

  if (type == OdDgTagValue::kString) {
    // On reading, the text ends at its zero, whatever size was given.
    OdString text = value_.get<OdString>();
    narrowText(f, text);
    value_.set(text);
  } else {
    value_.fields(f, size);
  }
}

void OdDgTagDefinitionDgnStore::setData(const std::vector<uint8_t>& data) {
  // From now on getDefinition adds no more pieces from the components, which belong to the former
  // data.
  data_ = data;
  isChanged_ = true;
}

// --- the set

OdDgTagDefinitionSet::OdDgTagDefinitionSet() {
  header_.flags |= CDGDispHeader::kControl | CDGDispHeader::kBit6;
}

void OdDgTagDefinitionSet::setName(const OdString& name) {
  prepareWrite();
  if (name.size() > 32) throw OdError(eStringTooLong);
  setStringLinkage(1, name);
  if (database()) database()->forgetNames();
}

int OdDgTagDefinitionSet::getSpecialSubType() const {
  const auto type = findXAttribute<OdDgExtendedElementTypeXAttribute>();
  if (!type || type->getElementHandlerId() != type->kSchema) return -1;
  const OdString prefix = "DgnCustomItemTypes_";
  const auto name = findXAttribute<OdDgItemLibNameXAttribute>();
  // The name must go on after the prefix: "DgnCustomItemTypes_Doors" is a library, the bare prefix
  // a schema container.
  return name && name->getString().size() > prefix.size() && name->getString().startsWith(prefix)
             ? OdDgKind::kItemTypeLibrary
             : OdDgKind::kXmlSchemaContainer;
}

void OdDgTagDefinitionSet::readDefinitions(OdDgFiler& f) {
  words_.fields(f);
  if (words_.kind == words_.kStore) {
    const auto bytes = odNew<OdDgTagDefinitionDgnStore>();
    f.bytes(bytes->data_, words_.dataSize);
    definitions_.push_back(bytes);
  } else if (words_.kind == words_.kXml) {
    std::vector<uint8_t> bytes;
    f.bytes(bytes, words_.dataSize);
    const auto xml = odNew<OdDgTagDefinitionXml>();
    xml->readFromBytes(bytes);
    definitions_.push_back(xml);
  } else if (words_.kind == words_.kTags) {
    // The end is kept within the record: at position 100, with a total of 500 but 80 bytes left,
    // it is 180.
    const uint64_t end = f.tell() + std::min<uint64_t>(words_.totalSize, f.left());
    while (f.tell() < end) {
      const auto definition = odNew<OdDgTagDefinition>();
      definition->fields(f);
      definitions_.push_back(definition);
    }
  } else {
    throw OdError(eDwgObjectImproperlyRead);
  }
}

void OdDgTagDefinitionSet::writeDefinitions(OdDgFiler& f) {
  // The payload is built first, because the words that precede it in the record hold its size and
  // checksum.
  OdByteWriter payload;
  OdDgFiler inner(payload, f.filerKind(), f.database());
  for (const OdRxObjectPtr& each : definitions_) {
    if (const auto definition = OdDgTagDefinition::cast(each)) definition->fields(inner);
    if (const auto xml = OdDgTagDefinitionXml::cast(each)) payload.bytes = xml->writeToBytes();
  }
  const auto bytes = store();
  if (bytes && !bytes->isChanged_) {  // the words tell of the pieces in the components as well
    // data_ may have grown by the pieces that getDefinition joined. Those are still in the
    // components, so only the record's own part is written.
    payload.put(bytes->data_.data(), words_.dataSize);
  } else {
    if (bytes) payload.bytes = bytes->data_;
    words_.dataSize = words_.totalSize = uint32_t(payload.bytes.size());
    words_.checksum = dgnStoreChecksum(payload.bytes.data(), payload.bytes.size());
  }
  words_.fields(f);
  f.bytes(payload.bytes, words_.dataSize);
  // Pads to an even length; the extra byte isn't counted in dataSize.
  if (words_.dataSize % 2) f.out().u8(0);
}

void OdDgTagDefinitionSet::fields(OdDgFiler& f) {
  if (!f.reading()) return raw_ ? f.rest(rawData_) : writeDefinitions(f);
  // An object can be read into more than once, and the definitions would otherwise pile up.
  definitions_.clear();
  rawData_.clear();
  raw_ = false;
  const uint64_t start = f.tell();
  try {
    readDefinitions(f);
  } catch (const OdError&) {
    // The words may have been read already, so the raw data starts again from the beginning of the
    // record.
    f.in().seek(start);
    definitions_.clear();
    f.rest(rawData_);
    raw_ = true;
  }
}

void OdDgTagDefinitionSet::prepareRecordOwn(OdDgFiler::Kind kind) {
  const auto bytes = store();
  if (kind == OdDgFiler::kFile && bytes && bytes->isChanged_ && components())
    components()->eraseAll(OdDgDgnStoreComponent::rxClass());
}

OdSmartPtr<OdDgTagDefinitionDgnStore> OdDgTagDefinitionSet::store() const {
  return definitions_.empty() ? nullptr : OdDgTagDefinitionDgnStore::cast(definitions_[0]);
}

OdRxObjectPtr OdDgTagDefinitionSet::getDefinition(size_t index) const {
  if (index >= definitions_.size()) throw OdError(eInvalidIndex);
  const auto bytes = store();
  // The sizes make this happen once: with 1000 bytes here of 2500 in all, the pieces bring data_
  // to 2500, which no longer equals dataSize.
  const bool lacksPieces = bytes && !bytes->isChanged_ && bytes->data_.size() == words_.dataSize &&
                           words_.dataSize < words_.totalSize;
  if (lacksPieces && components()) {
    const std::vector<uint8_t> rest = getDgnStoreData(*this);
    bytes->data_.insert(bytes->data_.end(), rest.begin(), rest.end());
  }
  return definitions_[index];
}

template <class Test>
OdDgTagDefinitionPtr OdDgTagDefinitionSet::findDefinition(Test isWanted) const {
  // The static_cast below relies on this: only a set of this kind holds nothing but
  // OdDgTagDefinition.
  if (words_.kind != words_.kTags) return nullptr;
  for (const OdRxObjectPtr& each : definitions_)
    if (isWanted(static_cast<const OdDgTagDefinition&>(*each))) return each;
  return nullptr;
}

OdDgTagDefinitionPtr OdDgTagDefinitionSet::getDefinitionById(uint16_t id) const {
  return findDefinition([id](const OdDgTagDefinition& d) { return d.id_ == id; });
}

OdDgTagDefinitionPtr OdDgTagDefinitionSet::getDefinitionByName(const OdString& name) const {
  return findDefinition([&name](const OdDgTagDefinition& d) { return d.name_ == name; });
}

// Goes one above the highest id and leaves gaps alone: 0, 1, 7 give 8. Only when 65535 is taken
// does it look for the lowest gap, here 2. The 32-bit sum keeps 65535 + 1 from wrapping. For other
// objects the conversion to OdDgTagDefinitionPtr raises the error.
uint16_t OdDgTagDefinitionSet::nextFreeId() const {
  uint32_t next = 0;
  for (const OdRxObjectPtr& each : definitions_)
    next = std::max(next, OdDgTagDefinitionPtr(each)->id_ + 1u);
  if (next > 0xFFFF)
    for (next = 0; getDefinitionById(uint16_t(next));) ++next;
  return uint16_t(next);
}

OdDgTagDefinitionPtr OdDgTagDefinitionSet::addDefinition(int type, const OdString& name) {
  prepareWrite();
  // In raw mode the record is written from rawData_, so a new definition would be lost.
  if (raw_) throw OdError(eNotApplicable);
  const auto definition = odNew<OdDgTagDefinition>(type);
  if (getDefinitionByName(name)) throw OdError(eDuplicateKey);
  definition->id_ = nextFreeId();
  definition->name_ = name;
  // Comes last, so that a refused type or name leaves the list as it was.
  definitions_.push_back(definition);
  return definition;
}

// Converts nothing between the two forms. After switching on, setRawData has to supply the record,
// since a successful reading leaves rawData_ empty.
void OdDgTagDefinitionSet::setRawDataMode(bool on) {
  prepareWrite();
  raw_ = on;
}

void OdDgTagDefinitionSet::setRawData(const std::vector<uint8_t>& record) {
  prepareWrite();
  if (raw_) rawData_ = record;
}

// Null unless the set is raw, so callers have to test the result.
OdDgElementIteratorPtr OdDgTagDefinitionSet::createIterator(bool atBeginning,
                                                            bool skipErased) const {
  return raw_ ? createChildIterator(atBeginning, skipErased) : nullptr;
}

void OdDgTagDefinitionSet::add(OdDgElement* component) {
  prepareWrite();
  if (!raw_) return;
  if (!components()) makeComplex();
  components()->append(component);
}

static bool namesAttributes(const OdDgElement& element) {
  using namespace OdDgKind;
  // Sets share this element type with other stores, so the subtype has to decide.
  return element.getElementType() == OdDgType::kDgnStoreHeader &&
         odDgIsOneOf(element.getElementSubType(),
                     {kTagDefinitionSet, kXmlSchemaContainer, kItemTypeLibrary});
}

OdDgTagDefinitionSetTable::OdDgTagDefinitionSetTable(OdDgDatabase& database)
    : OdDgNonDBROCollection(database, namesAttributes) {}

OdDgTagDefinitionSetTable::OdDgTagDefinitionSetTable() : OdDgNonDBROCollection(namesAttributes) {}

std::vector<uint8_t> storedDataOf(const OdDgElement& store) {
  if (const auto header = OdDgDgnStoreHeader::cast(&store)) return header->getData();
  const auto set = OdDgTagDefinitionSet::cast(&store);
  // A raw or empty set has no definitions, and getDefinition(0) would raise eInvalidIndex.
  if (!set || !set->getDefinitionsCount()) return {};
  // Goes through getDefinition so that the pieces in the components are joined to the bytes first.
  const auto bytes = OdDgTagDefinitionDgnStore::cast(set->getDefinition(0));
  return bytes ? bytes->getData() : std::vector<uint8_t>();
}
