#include "dgn/source/cells/OdDgTagDefinitionSet.h"

#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgTagDefinitionSetTable)
ODRX_DEFINE(OdDgTagDefinitionSet)

// --- values

OdDgTagValue::OdDgTagValue(int type) {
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
      throw OdError(eInvalidInput);
  }
}

OdString OdDgTagValue::toString() const {
  if (getType() == kString) return get<OdString>();
  if (getType() == kShort) return OdString::number(get<int16_t>());
  if (getType() == kLong) return OdString::number(get<int32_t>());
  if (getType() == kBinary) return {};
  OdString text = OdString::number(get<double>(), 'f', 6);
  while (text.endsWith('0')) text.chop(1);
  if (text.endsWith('.')) text.chop(1);
  return text;
}

uint16_t OdDgTagValue::size() const {
  static constexpr uint16_t kSizes[] = {0, 0, 2, 4, 8};
  size_t size = getType() == kString   ? encodeDgnTextBytes(get<OdString>()).size() + 1
                : getType() == kBinary ? get<Bytes>().size()
                                       : kSizes[getType()];
  if (size > 0xFFFF) throw OdError(eStringTooLong);
  return uint16_t(size);
}

void OdDgTagValue::fields(OdDgFiler& f, uint64_t size) {
  if (auto* text = std::get_if<OdString>(&value_)) {
    Bytes bytes;
    if (!f.reading()) bytes = encodeDgnTextBytes(*text), bytes.push_back(0);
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
    ends = std::all_of(next, next + unit, [](uint8_t b) { return !b; });
    bytes.insert(bytes.end(), next, next + unit);
  }
  return bytes;
}

static void narrowText(OdDgFiler& f, OdString& text) {
  if (f.reading()) {
    const std::vector<uint8_t> bytes = readUpToZero(f);
    text = odDecode(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()) - 1,
                    kCodePage1252);
  } else {
    const QByteArray bytes = odEncode(text, kCodePage1252);
    f.out().put(bytes.constData(), size_t(bytes.size()) + 1);
  }
}

void OdDgTagDefinition::fields(OdDgFiler& f) {
  narrowText(f, name_);
  f.u16(id_);
  narrowText(f, prompt);
  int type = getType();
  f.u16(type);
  if (f.reading()) defaultValue = OdDgTagValue(type);
  uint64_t size = 0;
  // Of texts the size doesn't count the zero, which ends them in any case.
  if (!f.reading() && type == OdDgTagValue::kString)
    size = uint64_t(odEncode(defaultValue.get<OdString>(), kCodePage1252).size());
  if (!f.reading() && type == OdDgTagValue::kBinary) size = defaultValue.size();
  if (size > 0x7FFF) throw OdError(eInvalidInput);
  f.u16(size);
  f.u16(properties_);

  if (f.reading()) {
    const uint8_t* start = f.in().take(1);
    extraText_.assign(1, *start);
    if (*start) {
      const uint8_t second = *f.in().take(1);
      const bool wide = second == 0xFD || (*start == 0xFF && second == 0xFE);
      extraText_.push_back(second);
      if (wide || second) {
        const std::vector<uint8_t> rest = readUpToZero(f, wide ? 2 : 1);
        extraText_.insert(extraText_.end(), rest.begin(), rest.end());
      }
    }
  } else {
    f.out().put(extraText_.data(), extraText_.size());
  }

  if (type == OdDgTagValue::kString) {
    OdString text = defaultValue.get<OdString>();
    narrowText(f, text);
    defaultValue.set(text);
  } else {
    defaultValue.fields(f, size);
  }
}

// --- the set

OdDgTagDefinitionSet::OdDgTagDefinitionSet() { header_.flags |= CDGDispHeader::kControl | 0x40; }

void OdDgTagDefinitionSet::setName(const OdString& name) {
  prepareWrite();
  if (name.size() > 32) throw OdError(eStringTooLong);
  setStringLinkage(1, name);
  if (database()) database()->forgetNames();
}

int OdDgTagDefinitionSet::getSpecialSubType() const {
  enum { kXmlSchemaContainer = 237, kItemTypeLibrary = 238 };
  const auto type = findXAttribute<OdDgExtendedElementTypeXAttribute>();
  if (!type || type->getElementHandlerId() != 0xEC340000) return -1;
  const OdString prefix = "DgnCustomItemTypes_";
  const auto name = findXAttribute<OdDgItemLibNameXAttribute>();
  return name && name->getString().size() > prefix.size() && name->getString().startsWith(prefix)
             ? kItemTypeLibrary
             : kXmlSchemaContainer;
}

void OdDgTagDefinitionSet::readDefinitions(OdDgFiler& f) {
  uint32_t checksum = 0, totalSize = 0, dataSize = 0;
  for (uint32_t* word : {&word_, &kind_, &secondWord_, &checksum, &totalSize, &dataSize})
    f.u32(*word);
  if (kind_ == kStore || kind_ == kXml) return f.bytes(data_, dataSize);
  if (kind_ != kTags) throw OdError(eDwgObjectImproperlyRead);
  const uint64_t end = f.tell() + std::min<uint64_t>(totalSize, f.left());
  while (f.tell() < end) definitions_.emplace_back().fields(f);
}

void OdDgTagDefinitionSet::fields(OdDgFiler& f) {
  if (f.reading()) {
    definitions_.clear();
    data_.clear();
    raw_ = false;
    const uint64_t start = f.tell();
    try {
      readDefinitions(f);
    } catch (const OdError&) {
      f.in().seek(start);
      definitions_.clear();
      f.rest(data_);
      raw_ = true;
    }
    return;
  }
  if (raw_) return f.rest(data_);
  OdByteWriter payload;
  OdDgFiler inner(payload, f.filerKind(), f.database());
  if (kind_ == kTags)
    for (OdDgTagDefinition& d : definitions_) d.fields(inner);
  else
    payload.bytes = data_;
  uint32_t size = uint32_t(payload.tell());
  if (size % 2) payload.u8(0);
  uint32_t checksum = dgnStoreChecksum(payload.bytes.data(), payload.bytes.size());
  for (uint32_t* word : {&word_, &kind_, &secondWord_, &checksum, &size, &size}) f.u32(*word);
  f.bytes(payload.bytes, payload.bytes.size());
}

void OdDgTagDefinitionSet::setRawData(const std::vector<uint8_t>& record) {
  prepareWrite();
  raw_ = true;
  definitions_.clear();
  data_ = record;
}

const OdDgTagDefinition* OdDgTagDefinitionSet::getDefinitionById(uint16_t id) const {
  const auto it = std::find_if(definitions_.begin(), definitions_.end(),
                               [id](const OdDgTagDefinition& d) { return d.id_ == id; });
  return it == definitions_.end() ? nullptr : &*it;
}

const OdDgTagDefinition* OdDgTagDefinitionSet::getDefinitionByName(const OdString& name) const {
  const auto it = std::find_if(definitions_.begin(), definitions_.end(),
                               [&name](const OdDgTagDefinition& d) { return d.name_ == name; });
  return it == definitions_.end() ? nullptr : &*it;
}

uint16_t OdDgTagDefinitionSet::nextFreeId() const {
  uint32_t next = 0;
  for (const OdDgTagDefinition& d : definitions_) next = std::max(next, d.id_ + 1u);
  if (next > 0xFFFF)
    for (next = 0; getDefinitionById(uint16_t(next));) ++next;
  return uint16_t(next);
}

OdDgTagDefinition& OdDgTagDefinitionSet::addDefinition(int type, const OdString& name) {
  prepareWrite();
  if (raw_ || kind_ != kTags) throw OdError(eNotApplicable);
  OdDgTagDefinition definition(type);
  if (getDefinitionByName(name)) throw OdError(eDuplicateKey);
  definition.id_ = nextFreeId();
  definition.name_ = name;
  return definitions_.emplace_back(std::move(definition));
}

std::vector<uint8_t> storedDataOf(const OdDgElement& store) {
  const auto set = OdDgTagDefinitionSet::cast(&store);
  return set && set->getKind() == OdDgTagDefinitionSet::kStore ? set->getData()
                                                               : std::vector<uint8_t>();
}
