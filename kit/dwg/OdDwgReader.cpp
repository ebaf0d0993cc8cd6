#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbLosses.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/database/OdDbTableStyle.h"
#include "kit/dwg/OdDwgCommon.h"
#include "kit/dwg/OdDwgDataStore.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dwg/OdDwgHeader.h"
#include "kit/dwg/OdDwgInfo.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "kit/dwg/OdDwgR12Reader.h"
#include "kit/dwg/OdDwgTypes.h"
#include "kit/dwg/OdDwgValues.h"
#include "kit/dwg/OdDwgWriter.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace {

constexpr char kDamaged[] = "%n object(|s) (is|are) damaged and (was|were) left out";

class Reader {
 public:
  Reader(OdDbDatabase& db, const OdDwgFile& file, OdDwgFaults& faults)
      : db_(db),
        file_(file),
        faults_(faults),
        objects_(file.section(OdDwgSection::kObjects)),
        fields_(&db, file.release) {
    fields_.roots = &roots_;
  }

  void read();

 private:
  struct Entry {
    OdDwgMapEntry place;
    int type = 0;
  };
  std::vector<Entry> findObjects();
  void addUnlisted(std::vector<Entry>& entries, const std::vector<OdDbHandle>& lost,
                   const std::vector<OdDwgMapEntry>& map);
  void readRoots();
  void findRoots(const std::vector<Entry>& entries);
  template <class Record>
  void findRecord(const char* name, OdDbObjectId& root) const;
  void readHeader();
  // Reads the object under its handle; what is wrong with it is noted. One whose data don't fit
  // their class is carried as they are.
  void readObject(const OdDwgMapEntry& place, const OdRxClass* as = nullptr);
  void readPicture(OdDbEntity& entity);
  void splitStreams(const OdDwgRecord& record, const OdDwgIdentity& identity);
  void readEntityFields(OdDbEntity& entity);
  void readOwnFields(OdDbObject& object, int type, const OdDbClassEntry* entry);
  const OdRxClass* classBehind(int type, const OdDbClassEntry* entry, const OdDbEntity& foreign);
  uint64_t dataEnd() const;
  void readFields(OdDbObject& object);
  const OdDbClassEntry& readProxyHeader(OdDb::DwgVersion& version);
  // What the objects of a type are: here, and in the drawing's own list of classes.
  struct Kind {
    const OdRxClass* made = nullptr;
    const OdDbClassEntry* entry = nullptr;
  };
  const Kind& kindOf(int type);
  void readExtendedData(OdDbObject& o);
  void readForeign(OdDbForeignData& foreign, int type, const OdDbClassEntry* entry);
  bool isNamedColor(int type) const;
  void noteNamedColor();
  void completeTables();
  void replaceModelSpace();
  void completeBlocks(const std::vector<Entry>& entries);
  void completeChains();
  void numberBlocks();
  std::vector<OdDbObjectId> chain(OdDbObjectId first, OdDbObjectId last);

  OdDbDatabase& db_;
  const OdDwgFile& file_;
  OdDwgFaults& faults_;
  OdByteReader objects_;
  OdDwgFieldReader fields_;
  OdDwgRoots roots_;
  OdDbLosses losses_;
  int unlisted_ = 0;           // objects without a class
  bool isSheetKnown_ = false;  // the current one; else another one may stand for it
  std::unordered_map<int, const OdDbClassEntry*> classes_;
  std::unordered_map<int, Kind> kinds_;
  // Before 2004 an entity names the next one. Most chains run by handle, as this list does.
  struct Link {
    OdDbObjectId self, next;
    int chain = 0;  // the last one that it was found in
  };
  std::vector<Link>::iterator linkOf(OdDbObjectId id);
  std::vector<Link> links_;
  int chains_ = 0;
};

std::vector<Reader::Entry> Reader::findObjects() {
  const std::vector<OdDwgMapEntry> map =
      odReadDwgObjectMap(file_.section(OdDwgSection::kHandles), faults_);
  if (map.empty()) faults_.damageSection(OdDwgSection::kHandles);

  std::vector<Entry> entries, unsound;
  std::vector<OdDbHandle> lost;
  entries.reserve(map.size());
  for (const OdDwgMapEntry& place : map) {
    if (!place.offset) continue;
    try {
      const OdDwgRecord record = odReadDwgRecord(objects_, place.offset, file_.release);
      OdDwgBitReader bits(record.data);
      const OdDwgIdentity identity = odReadDwgIdentity(bits, record, file_.release);
      if (identity.handle != place.handle) throw OdError(eDwgObjectImproperlyRead);
      (record.isSound() ? entries : unsound).push_back({place, identity.type});
    } catch (const OdError&) {
      lost.push_back(place.handle);
    }
  }
  // Where most checksums are wrong, the program that saved the drawing reckoned them otherwise.
  if (unsound.size() > entries.size()) {
    entries.insert(entries.end(), unsound.begin(), unsound.end());
  } else {
    for (const Entry& e : unsound) lost.push_back(e.place.handle);
  }
  if (!faults_.recovering()) {
    for (size_t i = 0; i < lost.size(); ++i) losses_.add(kDamaged);
    return entries;
  }

  addUnlisted(entries, lost, map);
  return entries;
}

// An object that changes gets a new record behind all others, so its last one holds. The map may be
// damaged or an old copy. What stands behind all that it lists is newer; what else it doesn't list
// was deleted, or changed since.
void Reader::addUnlisted(std::vector<Entry>& entries, const std::vector<OdDbHandle>& lost,
                         const std::vector<OdDwgMapEntry>& map) {
  uint64_t listedEnd = 0;
  if (!faults_.isDamaged(OdDwgSection::kHandles))
    for (const OdDwgMapEntry& place : map) listedEnd = std::max(listedEnd, place.offset);

  std::vector<Entry> all;
  std::unordered_map<OdDbHandle, size_t> known;
  const auto add = [&](const Entry& e) {
    const auto [at, isNew] = known.try_emplace(e.place.handle, all.size());
    if (isNew) return all.push_back(e);
    Entry& before = all[at->second];
    if (before.type == e.type && before.place.offset < e.place.offset) before = e;
  };
  for (const Entry& e : entries) add(e);
  const std::unordered_set<OdDbHandle> wanted(lost.begin(), lost.end());
  for (const OdDwgMapEntry& place : odFindDwgRecords(objects_, file_.release)) {
    const bool isNewer = place.offset > listedEnd;
    if (!isNewer && !wanted.count(place.handle)) continue;
    const OdDwgRecord record = odReadDwgRecord(objects_, place.offset, file_.release);
    OdDwgBitReader bits(record.data);
    const int type = odReadDwgIdentity(bits, record, file_.release).type;
    // An old layer or block is better than none, but an old line would be wrong.
    const OdDwgFixedType* fixed = odDwgFixedType(type);
    if (isNewer || (fixed && !fixed->isEntity)) add({place, type});
    if (isNewer) faults_.damageSection(OdDwgSection::kHandles);
  }
  entries = std::move(all);
  // A damaged map names objects that never were.
  if (faults_.isDamaged(OdDwgSection::kHandles)) return;
  for (OdDbHandle handle : wanted)
    if (!known.count(handle)) losses_.add(kDamaged);
}

void Reader::readRoots() {
  try {
    odReadDwgClasses(file_, db_, faults_);
  } catch (const OdError&) {
    if (!faults_.recovering()) throw;
    faults_.damageSection(OdDwgSection::kClasses);
  }
  for (const OdDbClassEntry& c : db_.classes) classes_[c.number] = &c;
  readHeader();
}

void Reader::readHeader() {
  try {
    odReadDwgHeader(file_, db_, roots_, faults_);
  } catch (const OdError&) {
    if (!faults_.recovering()) throw;
    faults_.damageSection(OdDwgSection::kHeader);
  }
}

// Null for a class that is unknown, or known only without the data that files hold of it.
OdRxClass* knownClass(const OdDbClassEntry& entry) {
  OdRxClass* known = OdRxClass::find(entry.cppName);
  return known && !known->dxfName.isEmpty() ? known : nullptr;
}

const Reader::Kind& Reader::kindOf(int type) {
  if (const auto kind = kinds_.find(type); kind != kinds_.end()) return kind->second;
  const OdDbClassEntry* entry = nullptr;
  bool isEntity;
  const OdRxClass* known = nullptr;
  if (const OdDwgFixedType* fixed = odDwgFixedType(type)) {
    isEntity = fixed->isEntity;
    known = OdRxClass::find(fixed->className);
  } else {
    const auto at = classes_.find(type);
    if (at == classes_.end()) throw OdError("Its class isn't listed", eDwgObjectImproperlyRead);
    entry = at->second;
    known = knownClass(*entry);
    // Not every program marks the classes of its entities.
    isEntity = entry->isEntity || (known && known->isDerivedFrom(OdDbEntity::rxClass()));
  }
  // Visual styles and table styles of files go through every format untouched.
  if (known == OdDbVisualStyle::rxClass() || known == OdDbTableStyle::rxClass()) known = nullptr;
  const OdRxClass* base = isEntity ? OdDbEntity::rxClass() : OdDbObject::rxClass();
  if (!known || !known->isDerivedFrom(base))
    known = isEntity ? OdDbProxyEntity::rxClass() : OdDbProxyObject::rxClass();
  return kinds_[type] = {known, entry};
}

// Applications and layers, which extended data name, are there already.
void Reader::readExtendedData(OdDbObject& o) {
  OdDwgBitReader& in = fields_.data;
  while (const unsigned size = uint16_t(in.bs())) {
    const OdDbHandle application = in.h().value;
    std::vector<uint8_t> bytes(std::min<uint64_t>(size, in.left() / 8));
    if (bytes.size() < size) throw OdError(eEndOfFile);
    in.bytes(bytes.data(), size);
    const auto* record = db_.getOdDbObjectId(application).get<OdDbSymbolTableRecord>();
    if (!record) continue;
    try {
      const OdResBufPtr chain = OdResBuf::make(1001, record->getName());
      chain->setNext(odReadDwgExtendedData(OdByteReader(bytes), db_, file_.release));
      o.setXData(chain);
    } catch (const OdError&) {
      losses_.add("%n object(|s) (has|have) damaged properties");
    }
  }
}

// The class that a proxy stands for, and the release in whose layout its data are.
const OdDbClassEntry& Reader::readProxyHeader(OdDb::DwgVersion& version) {
  OdDwgBitReader& in = fields_.data;
  const auto original = classes_.find(in.bl());
  if (original == classes_.end()) throw OdError("Its class isn't listed", eDwgObjectImproperlyRead);
  version = file_.release;
  if (file_.release >= OdDb::kR2000) {
    version = OdDb::DwgVersion((in.bl() & 0xFFFF) | 1);
    if (file_.release >= OdDb::kR2018) in.bl();
    in.b();
  }
  return *original->second;
}

void Reader::readForeign(OdDbForeignData& foreign, int type, const OdDbClassEntry* entry) {
  foreign.version = file_.release;
  OdDwgBitReader& in = fields_.data;
  if (type == kDwgProxyEntity || type == kDwgProxyObject) {
    foreign.isProxy = true;
    entry = &readProxyHeader(foreign.version);
    // Data older than the file have no texts apart, so the bit that says so isn't theirs.
    if (file_.release >= OdDb::kR2007 && foreign.version < OdDb::kR2007 && in.left())
      in.setEnd(in.end() - 1);
  }
  if (entry) {
    foreign.className = entry->cppName;
    foreign.dxfName = entry->dxfName;
  } else {
    foreign.dwgType = type;
    foreign.className = odDwgFixedType(type)->className;
  }
  foreign.bits = in.left();
  foreign.data.reserve(foreign.bits / 8 + 1);
  OdDwgBitWriter copy;
  while (in.left() >= 32) copy.bits(in.bits(32), 32);
  if (in.left()) {
    const unsigned rest = unsigned(in.left());
    copy.bits(in.bits(rest), rest);
  }
  foreign.data = copy.take();
  // References fill the rest up to the last byte.
  OdDwgBitReader& refs = fields_.handles;
  while (refs.left() >= 8) {
    const OdDwgHandle h = refs.h();
    const uint8_t kind = h.code >= 2 && h.code <= 5 ? h.code : uint8_t(OdDbFields::kSoftPointer);
    foreign.references.push_back({kind, db_.getOdDbObjectId(h.absolute(fields_.self), true)});
  }
}

bool Reader::isNamedColor(int type) const {
  if (type < kDwgFirstClass || file_.release < OdDb::kR2004) return false;
  const auto at = classes_.find(type);
  return at != classes_.end() && at->second->cppName == QLatin1String("AcDbColor");
}

// The object itself is carried as it is, so its data stay unread.
void Reader::noteNamedColor() {
  const OdDwgBitReader data = fields_.data, strings = fields_.strings;
  OdCmColor color;
  fields_.color(0, color);
  fields_.namedColors[db_.getOdDbObjectId(fields_.self, true)] = color;
  fields_.data = data;
  fields_.strings = strings;
}

// Where the object's own data end, as long as none of its texts is read.
uint64_t Reader::dataEnd() const {
  const uint64_t end = fields_.data.end();
  if (file_.release < OdDb::kR2007) return end;
  return fields_.strings.left() ? fields_.strings.tell() : end - 1;
}

// Programs disagree on the layout of a few classes. The size of the data tells which one it is.
void Reader::readFields(OdDbObject& object) {
  const OdDwgBitReader data = fields_.data, strings = fields_.strings, handles = fields_.handles;
  const uint64_t end = dataEnd();
  const auto fits = [&](int layout) {
    fields_.data = data;
    fields_.strings = strings;
    fields_.handles = handles;
    fields_.layout = layout;
    fields_.inDetails = false;
    try {
      object.fields(fields_);
    } catch (const OdError&) {
      if (!fields_.inDetails) throw;
      return false;
    }
    fields_.inDetails = false;
    return fields_.data.tell() == end;
  };
  fields_.layouts = 1;
  try {
    if (fits(0)) return;
  } catch (const OdError&) {
    if (fields_.layouts == 1) throw;
  }
  for (int layout = 1; layout < fields_.layouts; ++layout) try {
      if (fits(layout)) return;
    } catch (const OdError&) {
    }
  if (fields_.layouts > 1) fits(0);
}

// A foreign entity may be of a known class all the same: a program without the class kept it as a
// proxy, or it is a reference to a block of another name. Few of those add anything to the data.
const OdRxClass* Reader::classBehind(int type, const OdDbClassEntry* entry,
                                     const OdDbEntity& foreign) {
  constexpr int kNothingDrawn = 8;  // the size of a picture's header
  const bool hasPicture = foreign.rare().proxyGraphics.size() > kNothingDrawn;
  const OdDwgBitReader data = fields_.data, strings = fields_.strings, handles = fields_.handles;
  const OdRxClass* found = nullptr;
  try {
    if (type == kDwgProxyEntity) {
      OdDb::DwgVersion version;
      const OdRxClass* original = knownClass(readProxyHeader(version));
      const bool isKnown = original && original->isDerivedFrom(OdDbEntity::rxClass());
      if (isKnown && version == file_.release) found = original;
    } else if (entry && !hasPicture) {
      const uint64_t end = dataEnd();
      const auto reference = odNew<OdDbBlockReference>();
      reference->fields(fields_);
      const bool isView = entry->cppName.endsWith("BlockReference");
      const bool fits = fields_.data.tell() == end || isView;
      if (fits && reference->blockTableRecord().get<OdDbBlockTableRecord>())
        found = isView ? OdDbDrawingView::rxClass() : OdDbBlockReference::rxClass();
    }
  } catch (const OdError&) {
  }
  fields_.data = data;
  fields_.strings = strings;
  fields_.handles = handles;
  return found;
}

void Reader::readPicture(OdDbEntity& entity) {
  if (!fields_.data.b()) return;
  const uint64_t size = file_.release >= OdDb::kR2010 ? fields_.data.bll() : fields_.data.rl();
  if (size > fields_.data.left() / 8) throw OdError(eEndOfFile);
  if (size) fields_.fixedBytes(int(size), entity.editRare().proxyGraphics);
}

// Texts and references have streams of their own behind the numbers.
void Reader::splitStreams(const OdDwgRecord& record, const OdDwgIdentity& identity) {
  const uint64_t handlesAt = identity.handlesAt ? identity.handlesAt : fields_.data.rl();
  fields_.handles = OdDwgBitReader(record.data);
  fields_.handles.seek(handlesAt);
  fields_.mayLackRefs = 8;  // not every program writes the last ones, which are mostly empty
  fields_.data.setEnd(handlesAt);
  if (file_.release >= OdDb::kR2007) fields_.findStrings(handlesAt);
}

void Reader::readEntityFields(OdDbEntity& entity) {
  OdDwgLinks links;
  // What the record doesn't name are its neighbours.
  const bool isLinked = file_.release < OdDb::kR2004;
  if (isLinked) links.next = db_.getOdDbObjectId(fields_.self + 1, true);
  odDwgEntityFields(fields_, entity, roots_, links);
  if (!isLinked) return;
  const OdDbObjectId self = db_.getOdDbObjectId(fields_.self, true);
  const bool isAgain = !links_.empty() && links_.back().self == self;  // now as another class
  if (!isAgain) links_.push_back({self, links.next});
}

void Reader::readOwnFields(OdDbObject& object, int type, const OdDbClassEntry* entry) {
  if (OdDbForeignData* foreign = object.foreign()) return readForeign(*foreign, type, entry);
  OdDb::DwgVersion version;
  if (type == kDwgProxyEntity) readProxyHeader(version);
  readFields(object);
  if (fields_.inDetails) losses_.add("%n object(|s) lack(s|) some settings");
}

void Reader::readObject(const OdDwgMapEntry& place, const OdRxClass* as) {
  OdDbObjectPtr object;
  try {
    const OdDwgRecord record = odReadDwgRecord(objects_, place.offset, file_.release);
    fields_.data = OdDwgBitReader(record.data);
    const OdDwgIdentity identity = odReadDwgIdentity(fields_.data, record, file_.release);
    fields_.self = identity.handle;
    const Kind& kind = kindOf(identity.type);
    object = (as ? as : kind.made)->create();
    const bool isEntity = object->isKindOf(OdDbEntity::rxClass());
    auto* const entity = isEntity ? static_cast<OdDbEntity*>(object.get()) : nullptr;
    readExtendedData(*object);
    if (entity) readPicture(*entity);
    splitStreams(record, identity);
    if (entity)
      readEntityFields(*entity);
    else
      odDwgObjectFields(fields_, *object);
    if (isNamedColor(identity.type)) noteNamedColor();
    if (entity && entity->foreign() && !as)
      if (const OdRxClass* known = classBehind(identity.type, kind.entry, *entity))
        return readObject(place, known);
    readOwnFields(*object, identity.type, kind.entry);
    db_.addObject(object, object->ownerId(), identity.handle);
  } catch (const OdError& e) {
    if (!object) {
      ++unlisted_;
      return;
    }
    odTrace(QStringLiteral("DWG object %1 (%2): %3")
                .arg(place.handle, 0, 16)
                .arg(object->isA()->name(), e.description()));
    if (object->foreign()) return losses_.add(kDamaged);
    // An entity may still be seen by its picture. It is told when it isn't.
    const bool isEntity = object->isKindOf(OdDbEntity::rxClass());
    if (!isEntity) losses_.add(kDamaged);
    readObject(place, isEntity ? OdDbProxyEntity::rxClass() : OdDbProxyObject::rxClass());
  }
}

std::vector<Reader::Link>::iterator Reader::linkOf(OdDbObjectId id) {
  const auto at = std::lower_bound(links_.begin(), links_.end(), id,
                                   [](const Link& l, OdDbObjectId id) { return l.self < id; });
  return at != links_.end() && at->self == id ? at : links_.end();
}

std::vector<OdDbObjectId> Reader::chain(OdDbObjectId first, OdDbObjectId last) {
  ++chains_;
  std::vector<OdDbObjectId> ids;
  for (auto link = linkOf(first); link != links_.end() && link->chain != chains_;) {
    link->chain = chains_;
    ids.push_back(link->self);
    if (link->self == last) break;
    const OdDbObjectId next = link->next;
    if (++link == links_.end() || link->self != next) link = linkOf(next);
  }
  return ids;
}

// Before 2004 entities name their neighbours in place of being listed. A damaged one breaks the
// chain, so what belongs to an owner without being linked is appended.
void Reader::completeChains() {
  const auto byHandle = [](const Link& a, const Link& b) { return a.self < b.self; };
  if (!std::is_sorted(links_.begin(), links_.end(), byHandle))
    std::sort(links_.begin(), links_.end(), byHandle);
  std::unordered_map<OdDbStub*, std::vector<const Link*>> owned;
  for (const Link& link : links_)
    if (link.self.isValid()) owned[link.self.stub()->object->ownerId().stub()].push_back(&link);
  const auto complete = [&](OdDbObjectId owner, OdDbObjectId first, OdDbObjectId last,
                            std::initializer_list<OdDbObjectId> marks) {
    std::vector<OdDbObjectId> ids = chain(first, last);
    for (OdDbObjectId mark : marks)
      if (const auto link = linkOf(mark); link != links_.end()) link->chain = chains_;
    for (const Link* link : owned[owner.stub()])
      if (link->chain != chains_) ids.push_back(link->self);
    return ids;
  };
  for (OdDbObjectId id : db_.allObjects()) {
    if (auto* block = id.get<OdDbBlockTableRecord>()) {
      for (OdDbObjectId entity :
           complete(id, block->firstInChain, block->lastInChain, {block->beginId, block->endId}))
        block->append(entity);
    } else if (OdDbSubObjects* sub = id.stub()->object->subObjects();
               sub && sub->isChain && sub->ids.size() == 2) {
      sub->ids = complete(id, sub->ids[0], sub->ids[1], {sub->end});
      sub->isChain = false;
    }
  }
}

// A table that is lost, or that doesn't list them all, costs none of its records.
void Reader::completeTables() {
  std::unordered_set<OdDbObjectId> listed;
  for (int kind = 0; kind < OdDbFields::kTableCount; ++kind) {
    OdDbSymbolTable* table = db_.table(OdDbFields::Table(kind));
    if (!table) table = db_.createTable(OdDbFields::Table(kind));
    table->afterLoad();
    for (OdDbObjectId id : table->records()) listed.insert(id);
  }
  for (OdDbObjectId id : db_.allObjects()) {
    auto* record = id.get<OdDbSymbolTableRecord>();
    if (!record || listed.count(id)) continue;
    for (int kind = 0; kind < OdDbFields::kTableCount; ++kind) {
      if (record->isA()->name() != QLatin1String(odDbTableKind(kind).record)) continue;
      OdDbSymbolTable* table = db_.table(OdDbFields::Table(kind));
      if (table->has(record->getName()) && !record->getName().startsWith('*')) continue;
      record->setOwnerId(table->objectId());
      table->append(id);
    }
  }
}

// The entities of the model tell by themselves where they belong.
void Reader::replaceModelSpace() {
  auto* model = db_.recordNamed(OdDbFields::kBlocks, "*Model_Space").get<OdDbBlockTableRecord>();
  for (OdDbObjectId id : db_.allObjects()) {
    auto* entity = id.get<OdDbEntity>();
    if (!entity || entity->ownerId() != roots_.modelSpace) continue;
    if (entity->isKindOf(OdDbBlockBegin::rxClass()) || entity->isKindOf(OdDbBlockEnd::rxClass()))
      continue;
    entity->setOwnerId(model->objectId());
    model->append(id);
  }
  roots_.modelSpace = model->objectId();
}

// An old record of a block doesn't list what was drawn since. That names its owner, too, and stands
// behind the record, unlike what was deleted.
void Reader::completeBlocks(const std::vector<Entry>& entries) {
  std::unordered_set<OdDbObjectId> listed;
  for (OdDbObjectId id : db_.allObjects())
    if (const auto* block = id.get<OdDbBlockTableRecord>()) {
      listed.insert(block->listedEntities().begin(), block->listedEntities().end());
      listed.insert({block->beginId, block->endId});
    }
  std::unordered_map<OdDbHandle, uint64_t> places;
  for (const Entry& e : entries) places[e.place.handle] = e.place.offset;
  for (const Entry& e : entries) {
    const OdDbObjectId id = db_.getOdDbObjectId(e.place.handle);
    const auto* entity = id.get<OdDbEntity>();
    if (!entity || listed.count(id)) continue;
    const OdDbObjectId owner = entity->ownerId();
    if (owner == roots_.paperSpace && !isSheetKnown_) continue;
    auto* block = owner.get<OdDbBlockTableRecord>();
    if (block && e.place.offset > places[owner.handle()]) block->append(id);
  }
}

// A drawing is entered by what its objects are where the header variables name others, or none.
void Reader::findRoots(const std::vector<Entry>& entries) {
  OdDbObjectId found[OdDbFields::kTableCount];
  for (const Entry& e : entries) {
    const OdDbObjectId id = db_.getOdDbObjectId(e.place.handle, true);
    for (int table = 0; table < OdDbFields::kTableCount; ++table)
      if (e.type == odDbTableKind(table).dwgType &&
          (found[table].isNull() || id == roots_.tables[table]))
        found[table] = id;
  }
  std::copy(std::begin(found), std::end(found), roots_.tables);

  findRecord<OdDbBlockTableRecord>("*Model_Space", roots_.modelSpace);
  isSheetKnown_ = roots_.paperSpace.get<OdDbBlockTableRecord>();
  findRecord<OdDbBlockTableRecord>("*Paper_Space", roots_.paperSpace);
  findRecord<OdDbLinetypeTableRecord>("ByLayer", roots_.byLayer);
  findRecord<OdDbLinetypeTableRecord>("ByBlock", roots_.byBlock);
  findRecord<OdDbLinetypeTableRecord>("Continuous", roots_.continuous);
}

template <class Record>
void Reader::findRecord(const char* name, OdDbObjectId& root) const {
  if (root.get<Record>()) return;
  for (OdDbObjectId id : db_.allObjects())
    if (const auto* record = id.get<Record>(); record && odEqualNoCase(record->getName(), name)) {
      root = id;
      return;
    }
}

void Reader::numberBlocks() {
  OdDbSymbolTable* blocks = db_.table(OdDbFields::kBlocks);
  if (!blocks) return;
  int last = 0;
  blocks->forEach<OdDbBlockTableRecord>([&](OdDbBlockTableRecord& block) {
    const OdString name = block.getName();
    if (!name.startsWith('*') || block.objectId() == roots_.paperSpace ||
        block.objectId() == roots_.modelSpace)
      return;
    const auto* begin = block.beginId.get<OdDbBlockBegin>();
    OdString full =
        begin && odDbUnnumbered(begin->nameInFile()) == name ? begin->nameInFile() : name;
    while (full == name || (blocks->has(full) && blocks->getAt(full) != block.objectId()))
      full = name + QString::number(last++);
    block.setName(full);
  });
  if (auto* paperSpace = roots_.paperSpace.get<OdDbBlockTableRecord>())
    blocks->indexName(*paperSpace);
}

void Reader::read() {
  readRoots();
  std::vector<Entry> entries = findObjects();
  // Extended data name applications and layers, old dimension styles name blocks, multiline
  // styles number the line types, and entities take named colours: those come first.
  constexpr int kFirst[] = {0x43, 0x33, 0x31, 0x30, 0x39, 0x38};
  const auto rank = [&](const Entry& e) {
    return std::find(std::begin(kFirst), std::end(kFirst), e.type);
  };
  auto rest = std::stable_partition(entries.begin(), entries.end(), [&](auto& e) {
    return rank(e) != std::end(kFirst) || isNamedColor(e.type);
  });
  std::stable_sort(entries.begin(), rest, [&](auto& a, auto& b) { return rank(a) < rank(b); });
  for (auto e = entries.begin(); e != rest; ++e) readObject(e->place);
  findRoots(entries);
  for (int kind = 0; kind < OdDbFields::kTableCount; ++kind)
    if (!roots_.tables[kind].isNull()) db_.setTableId(OdDbFields::Table(kind), roots_.tables[kind]);
  for (OdDbFields::Table kind : {OdDbFields::kBlocks, OdDbFields::kLinetypes})
    if (OdDbSymbolTable* table = db_.table(kind)) table->afterLoad();
  if (file_.release < OdDb::kR2000) readHeader();
  for (auto e = rest; e != entries.end(); ++e) readObject(e->place);
  if (!odDbHoldsAnything(db_)) throw OdError(eDwgObjectImproperlyRead);
  for (const OdString& message : losses_.messages()) faults_.note(message);
  // In sound drawings some programs leave one behind that belongs nowhere.
  if (unlisted_ && faults_.recovering())
    faults_.note(
        odCounted(unlisted_, "object(|s) (was|were) left out: the list of classes is damaged"));
  for (const auto& [handle, data] : odReadDwgDataStore(file_))
    if (auto* solid = db_.getOdDbObjectId(handle).get<OdDbModelerGeometry>();
        solid && solid->body().isEmpty())
      solid->setBody({reinterpret_cast<const char*>(data.data()), int(data.size())});
  if (file_.release < OdDb::kR2004)
    completeChains();
  else if (faults_.recovering())
    completeBlocks(entries);

  if (!roots_.namedObjects.get<OdDbDictionary>())
    for (OdDbObjectId id : db_.allObjects())
      if (const auto* all = id.get<OdDbDictionary>(); all && all->ownerId().isNull())
        roots_.namedObjects = id;
  db_.setNamedObjectsDictionaryId(roots_.namedObjects);
  db_.setHandseed(roots_.seed);
  completeTables();
  if (!roots_.modelSpace.get<OdDbBlockTableRecord>()) replaceModelSpace();
  db_.completeObjects();
  numberBlocks();
}

void readDwg(OdDbDatabase& db, OdStreamBuf* stream, bool recover) {
  const std::vector<uint8_t> bytes = stream->readAll();
  OdDwgFaults faults(recover);
  const auto tell = [&] {
    db.messages.insert(db.messages.end(), faults.texts().begin(), faults.texts().end());
  };
  if (odDwgReleaseOf(OdByteReader(bytes)) == OdDb::kR12) {
    odReadDwgR12(OdByteReader(bytes), db, faults);
    return tell();
  }
  OdDwgFile file = odReadDwgFile(OdByteReader(bytes), faults);
  file.codePage = db.codePageFor(file.codePage);
  db.setCodePage(file.codePage);
  db.setOriginalVersion(file.release);
  Reader(db, file, faults).read();
  odReadDwgInfo(file, db, faults);
  db.initialize();
  tell();
}

bool isDwg(OdByteReader start) {
  try {
    odDwgReleaseOf(start);
    return true;
  } catch (const OdError& e) {
    // Old releases are refused by name when they are read.
    return e.description() != odErrorText(eUnknownFileType);
  }
}

}  // namespace

void odDwgInitialize() {
  odDbAddFileFormat({OdDb::kDwg, isDwg, readDwg,
                     [](OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version,
                        bool withThumbnail) { odWriteDwg(db, stream, version, withThumbnail); }});
}
