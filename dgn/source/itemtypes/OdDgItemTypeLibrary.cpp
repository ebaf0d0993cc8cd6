/*
 * Keeps a library's item types in step with the XML schema text in its element's record. Reading
 * goes from the bytes to the text and on to a Schema; a record that fails on the way is kept as
 * raw bytes. Setters ask beginChange first and then set modified_. Before a write,
 * prepareRecordOwn makes the text anew if something changed, and writeRecord packs it. Because
 * item types are handed out live, a transaction reactor records their state for undo.
 */
#include "dgn/source/itemtypes/OdDgItemTypeLibrary.h"

#include <algorithm>

#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgItemTypeLibrary)
ODRX_DEFINE(OdDgXMLSchemaContainer)

using Library = OdDgItemTypeLibrary;

static constexpr char kNamePrefix[] = "DgnCustomItemTypes_";
// Without the closing null, so 19 characters.
static constexpr int kNamePrefixLength = sizeof kNamePrefix - 1;
static constexpr char kNamespace[] = "http://www.bentley.com/schemas/Bentley.ECXML.2.0";

Library::Schema::Schema() : defaultNamespace(kNamespace), ecNamespace(kNamespace) {}

// Structs are numbered from 0x80001 on, and the other kinds of class share a counter that starts
// at 1.
uint32_t& Library::Schema::nextIdFor(const OdDgItemType& type) {
  return type.getClassKind() == type.kStruct ? nextStructId : nextClassId;
}

void Library::Schema::count(const OdDgItemType& type) {
  // Keeps the counter above the ids it has seen: an id of 7 moves it from 1 to 8, and a later 3
  // leaves it at 8.
  nextIdFor(type) = std::max(nextIdFor(type), type.getId() + 1);
}

OdDgItemTypeLibrary::OdDgItemTypeLibrary() {
  constexpr uint32_t kBit6 = 0x40;
  constexpr uint32_t kSchemaData = 0x56FF0001;  // among the stores of XML
  makeComplex();
  header_.type = kElementType;  // with the level 0: its XAttributes tell what it is
  header_.levelEntryId = 0;
  header_.flags |= CDGDispHeader::kControl | kBit6;
  words_.kind = words_.kXml;
  words_.subKind = kSchemaData;
  // These are for a new library. readECSchema fills another Schema, whose references come from the
  // text alone.
  constexpr const char* kReferences[][3] = {{"EditorCustomAttributes", "01.03", "eca"},
                                            {"Bentley_Standard_CustomAttributes", "01.13", "bsca"},
                                            {"DgnCustomAttributes", "01.00", "dgnAttr"},
                                            {"Unit_Attributes", "01.00", "unitAttr"},
                                            {"Units_Schema", "01.00", "units"}};
  for (const auto& [name, version, prefix] : kReferences)
    schema_.references.emplace_back("ECSchemaReference").items = {
        {"name", OdString(name)}, {"version", OdString(version)}, {"prefix", OdString(prefix)}};
}

// Setters call this before they touch a member, so that prepareWrite runs while the old state is
// still there. On false they must leave everything as it is.
bool Library::beginChange() {
  if (!isEditable()) return false;
  prepareWrite();
  return true;
}

bool Library::isModified() const {
  return modified_ || std::any_of(schema_.itemTypes.begin(), schema_.itemTypes.end(),
                                  [](const OdDgItemTypePtr& type) { return type->isModified(); });
}

// --- names

OdSmartPtr<Library> Library::find(OdDgDatabase& database, const OdString& name) {
  OdSmartPtr<Library> found;
  database.forEachNonModelElement<Library>(kOdDgForRead, [&](Library& library) {
    // When several libraries answer to the name, the first one met is kept.
    if (!found &&
        (odEqualNoCase(library.getName(), name) || odEqualNoCase(library.getSchemaName(), name)))
      found = &library;
  });
  return found;
}

OdString Library::getSchemaName() const {
  // In raw mode the schema may never have been read, so the name comes from the XAttribute that
  // prepareRecordOwn keeps up to date.
  const auto stored = isRaw_ ? peekXAttribute<OdDgItemLibNameXAttribute>() : nullptr;
  return stored ? stored->getString() : schema_.name;
}

OdString Library::getName() const {
  const OdString name = getSchemaName();
  // "DgnCustomItemTypes_Furniture" gives "Furniture". A name that is nothing but the prefix stays
  // whole, so the result isn't empty on its account.
  return name.size() > kNamePrefixLength && name.startsWith(kNamePrefix)
             ? name.mid(kNamePrefixLength)
             : name;
}

bool Library::setName(const OdString& text) {
  if (!beginChange()) return false;
  setDisplayLabel(text);
  schema_.name = makeValidEcName(kNamePrefix + text);
  if (database()) database()->forgetNames();
  // False doesn't mean refused alone: when makeValidEcName had to alter the text, the new name and
  // label stand all the same.
  return schema_.name == kNamePrefix + text;
}

void Library::setDisplayLabel(const OdString& text) {
  if (!beginChange()) return;
  schema_.displayLabel = text;
  schema_.prefix = makeValidEcName(text);
  modified_ = true;
}

void Library::setDescription(const OdString& text) {
  if (!beginChange()) return;
  schema_.description = text;
  modified_ = true;
}

// --- item types

// Whoever holds one may change it without telling. So a transaction keeps what they are when it
// starts, or when one is handed out.
class Library::Keeper : public OdDgTransactionReactor {
 public:
  explicit Keeper(Library* library) : library_(library) {}
  // The database can hold the reactor longer than the library lives. Without a library it does
  // nothing but take itself off when the next transaction starts.
  void libraryGoes() { library_ = nullptr; }
  void afterStart(OdDgDatabase* database) override {
    if (library_ && library_->database() == database)
      library_->keepItemTypes();
    else
      database->removeTransactionReactor(this);
  }

 private:
  Library* library_;
};

void Library::watchTransactions(OdDgDatabase& database) {
  // An earlier keeper is cut loose first, or the item types would be recorded twice for each
  // transaction.
  if (keeper_) keeper_->libraryGoes();
  keeper_ = odNew<Keeper>(this);
  database.addTransactionReactor(keeper_);
}

Library::~OdDgItemTypeLibrary() {
  if (keeper_) keeper_->libraryGoes();
}

void Library::keepItemTypes() {
  // If nobody else holds an item type or a property, none can change behind the library's back,
  // and there is nothing to record.
  if (!schema_.itemTypes.isShared()) return;
  // The schema goes back first, then the contents of its item types. modified_ is set because the
  // text may have been made from the state that is given up.
  const auto restore = [this, schema = schema_, itemTypes = schema_.itemTypes.keep()] {
    schema_ = schema;
    itemTypes();
    modified_ = true;
  };
  database()->transactions().record(*this, restore);
}

OdDgItemTypePtr Library::getItemType(size_t index) const {
  const OdDgItemTypePtr type = schema_.itemTypes.getAt(index);
  if (type && !isEditable()) return type->clone();
  // The caller may change what it gets at any time, so the transaction must hear of it now, even
  // though this method is const.
  if (type && isDatabaseResident())
    database()->transactions().beforeWrite(const_cast<Library&>(*this), true);
  return type;
}

void Library::setItemType(const OdDgItemTypePtr& type) {
  if (!beginChange()) return;
  const size_t place = schema_.itemTypes.placeOf(type->getName());
  // For an unknown name placeOf gives a place beyond the end, and the type is added below.
  if (place < getItemTypeCount()) return setItemTypeAt(place, type);
  // An id of 0 means none yet. In a new library the first class gets 1 and the first struct
  // 0x80001; count then moves the counter past it.
  if (!type->getId()) type->setId(schema_.nextIdFor(*type));
  schema_.count(*type);
  schema_.itemTypes.push_back(type);
  modified_ = true;
}

void Library::setItemTypeAt(size_t index, const OdDgItemTypePtr& type) {
  if (!beginChange() || !schema_.itemTypes.replaceAt(index, *type)) return;
  schema_.count(*type);
  modified_ = true;
}

void Library::removeItemType(size_t index) {
  if (beginChange()) modified_ |= schema_.itemTypes.removeAt(index);
}

// --- the text

void Library::readECSchema(const OdString& text) {
  OdDgXmlPropertyList from = readXmlPropertyList(text, false);
  // Only the part after the last colon counts, so "ec:ECSchema" is accepted too.
  if (from.name.section(':', -1) != "ECSchema") throw OdError(eInvalidInput);
  const auto take = [&from](const char* name, const OdString& usual = {}) {
    return from.getProperty(name, usual, true).getValue();
  };
  // Everything goes into a local Schema first, so an error halfway leaves schema_ untouched.
  Schema schema;
  schema.name = take("schemaName");
  schema.displayLabel = take("displayLabel");
  schema.description = take("description");
  schema.version = take("version", schema.version);
  // Must come after the display label, from which the usual prefix is made.
  schema.prefix = take("nameSpacePrefix", makeValidEcName(schema.displayLabel));
  schema.defaultNamespace = take("xmlns", kNamespace);
  schema.ecNamespace = take("xmlns:ec", kNamespace);
  schema.references = takeXmlLists(from, "ECSchemaReference");
  for (OdDgXmlPropertyList& list : takeXmlLists(from, "ECClass")) {
    OdDgItemType& type = *schema.itemTypes.emplace_back(OdDgItemType::createObject());
    type.readECClass(std::move(list));
    schema.count(type);
  }
  // What wasn't taken out above is kept here, and writeECSchema puts it back behind the item
  // types.
  schema.otherContent = std::move(from.items);
  schema_ = std::move(schema);
  modified_ = false;
}

void Library::writeECSchema() {
  // An unchanged library keeps its text exactly as it was read, including its layout.
  if (!isModified()) return;
  OdDgXmlPropertyList to("ECSchema");
  to.items = {{"schemaName", schema_.name},         {"displayLabel", schema_.displayLabel},
              {"description", schema_.description}, {"version", schema_.version},
              {"nameSpacePrefix", schema_.prefix},  {"xmlns", schema_.defaultNamespace},
              {"xmlns:ec", schema_.ecNamespace}};
  for (const OdDgXmlPropertyList& reference : schema_.references) to.items.emplace_back(reference);
  for (const OdDgItemTypePtr& type : schema_.itemTypes)
    to.items.emplace_back(type->writeECClass(schema_.name));
  to.items.insert(to.items.end(), schema_.otherContent.begin(), schema_.otherContent.end());
  holder_.setXmlString("<?xml version=\"1.0\" encoding=\"UTF-16\"?>\n" + writeXmlPropertyList(to));
  modified_ = false;
}

void OdDgXMLSchemaContainer::setSchemaXmlText(const OdString& text) {
  if (text.isEmpty()) return;
  prepareWrite();
  // This raises for a text that is no schema, so it comes before holder_ and the raw bytes are
  // replaced.
  readECSchema(text);
  holder_.setXmlString(text);
  isRaw_ = false;
  rawData_.clear();
  if (database()) database()->forgetNames();
}

// --- the record

void Library::setRawDataMode(bool raw) {
  if (!beginChange() || raw == isRaw_) return;
  OdByteWriter record;
  OdDgFiler f(record);
  // isRaw_ must still be false here, or prepareRecordOwn would not bring the text up to date. On
  // the way out of raw mode the record stays empty, which clears rawData_.
  if (raw) {
    prepareRecordOwn(OdDgFiler::kFile);
    writeRecord(f);
  }
  rawData_ = std::move(record.bytes);
  isRaw_ = raw;
  modified_ = true;
}

void Library::setRawData(const std::vector<uint8_t>& record) {
  if (beginChange() && isRaw_) rawData_ = record;
}

void Library::readRecord(OdDgFiler& f, const std::vector<uint8_t>& furtherPieces) {
  OdDgStoreWords words;
  words.fields(f);
  if (words.kind != words.kXml) throw OdError(eInvalidInput);
  std::vector<uint8_t> block;
  f.bytes(block, words.dataSize);
  // The record holds the first dataSize bytes of the block, and the components hold the rest.
  block.insert(block.end(), furtherPieces.begin(), furtherPieces.end());
  OdDgTagDefinitionXml holder;
  holder.readFromBytes(block);
  readECSchema(holder.getXmlString());
  // Set last, so that a record that can't be read doesn't disturb the holder and the words.
  holder_ = holder;
  words_ = words;
}

// The components come after the record: until now a text that goes on in them has been raw.
void Library::onLoaded() {
  watchTransactions(*database());
  if (!isRaw_) return;
  try {
    OdDgFiler f{OdByteReader(rawData_)};
    readRecord(f, getDgnStoreData(*this));
  } catch (const OdError&) {
    // Still not readable with the components, so the library stays raw and its bytes are kept.
    return;
  }
  isRaw_ = false;
  rawData_.clear();
}

// Components that hold the end of the text already stay as they are.
void Library::storeFurtherPieces() {
  const std::vector<uint8_t> block = holder_.writeToBytes(), end = getDgnStoreData(*this);
  // The components will do if they equal the tail of the block and the rest, at least one byte,
  // fits into the record. For a block of 100 bytes and components of 30, the last 30 are compared
  // and 70 must not exceed the piece size.
  const bool isEnd = end.size() < block.size() && block.size() - end.size() <= kDgnStorePieceSize &&
                     std::equal(end.rbegin(), end.rend(), block.rbegin());
  if (!isEnd) storeFurtherDgnStorePieces(*this, block, kDgnStorePieceSize);
}

// Copies and undo get all of the text in the record.
void Library::writeRecord(OdDgFiler& f) {
  std::vector<uint8_t> block = holder_.writeToBytes();
  // Size and checksum are for the whole block, so they are taken before its tail is cut off.
  words_.totalSize = uint32_t(block.size());
  words_.checksum = dgnStoreChecksum(block.data(), block.size());
  // In a file the components hold the tail: of 100 bytes with 30 in components, 70 remain for the
  // record.
  if (f.filerKind() == f.kFile)
    block.resize(block.size() - std::min(block.size(), getDgnStoreData(*this).size()));
  words_.dataSize = uint32_t(block.size());
  // The padding to an even length isn't counted in dataSize: 71 bytes are stored as 72, with a
  // dataSize of 71.
  if (block.size() % 2) block.push_back(0);
  words_.fields(f);
  f.rest(block);
}

void Library::fields(OdDgFiler& f) {
  if (!f.reading()) return isRaw_ ? f.rest(rawData_) : writeRecord(f);
  const uint64_t start = f.tell();
  rawData_.clear();
  isRaw_ = false;
  try {
    readRecord(f);
  } catch (const OdError&) {
    // Goes back to where the record began, so that the raw bytes include what readRecord had
    // already consumed.
    f.in().seek(start);
    f.rest(rawData_);
    isRaw_ = true;
  }
}

template <class XAttribute>
static void addText(OdDgElement& element, const OdString& text) {
  XAttribute x;
  x.setXAttributeId(1);
  x.setString(text);
  element.addXAttribute(&x);
}

void Library::prepareRecordOwn(OdDgFiler::Kind kind) {
  // The order matters: the pieces are cut from the new text, and writeRecord then leaves out as
  // many bytes as the components hold.
  if (!isRaw_) writeECSchema();
  if (!isRaw_ && kind == OdDgFiler::kFile) storeFurtherPieces();
  const bool isNew = odDgEnsureExtendedType(*this, OdDgExtendedElementTypeXAttribute::kSchema);
  const OdString name = getSchemaName();
  // The XAttribute is replaced only if the name differs, so an unchanged library keeps the one it
  // has.
  if (const auto stored = peekXAttribute<OdDgItemLibNameXAttribute>();
      !stored || stored->getString() != name) {
    removeXAttributes(OdDgItemLibNameXAttribute::kHandlerId);
    addText<OdDgItemLibNameXAttribute>(*this, name);
  }
  if (!isNew) return;
  addText<OdDgItemLibVersionXAttribute>(*this, "01.00");
  addText<OdDgItemLibProviderXAttribute>(*this, "ECXAProvider");
}
