#include "kit/dxf/DxfFile.h"

#include <algorithm>
#include <utility>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLosses.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRecords.h"
#include "kit/dxf/DxfDataStore.h"
#include "kit/dxf/DxfFieldReader.h"
#include "kit/dxf/DxfHeader.h"

namespace {

class DxfReader {
 public:
  DxfReader(OdDbDatabase& db, const char* data, size_t size)
      : db_(db), in_(data, size), fields_(&db) {}
  void read();

 private:
  // What the current object is called; its groups are in groups_.
  bool nextObject();
  bool inSection();  // moves on; false at the section's end, which stays unread
  void unread() { in_.seek(objectStart_); }
  bool isDue(std::string_view name);  // whether the object is called so; it is told when it isn't

  void findCodePage(OdCodePageId stated = kCodePageUndefined);
  void readHeader();
  void addOldDimStyle();
  void readClasses();
  void readTables();
  void readTable();
  struct Place {
    OdDbObjectId id;
    size_t at;
  };
  void readRecord(const Place& place);
  void readBlocks();
  void readEntities(OdDbBlockTableRecord* block);
  void readEntity(OdDbBlockTableRecord* block);
  OdDbObjectId addEntity(const OdDbEntityPtr& entity, OdDbObjectId owner);
  void readObjects();

  // The object with its handle, extended data, reactors and fields; costs only itself when it is
  // damaged.
  OdDbObjectPtr makeObject();
  template <class Proxy>
  OdSmartPtr<Proxy> makeForeign();
  const char* namesakeClass() const;
  void readData(OdDbObject& object, OdDbObjectId owner, bool withFields = true);
  // For those that others need: they stay, with what can be read of them.
  template <class F>
  void readSome(F&& part);
  void readCommon(OdDbObject& object);
  void readExtendedData(OdDbObject& object, size_t from);
  void keepRest(OdDbObject& object);
  OdDbObjectId add(const OdDbObjectPtr& object, OdDbObjectId owner, OdDbHandle handle);
  // Dimension styles have another code for it, as theirs is an arrow's.
  int handleCode() const { return name_ == "DIMSTYLE" ? 105 : 5; }
  OdDbHandle handleOf() const;
  void lost(const OdString& why);
  void tellLost();

  OdDbDatabase& db_;
  DxfGroups in_;
  DxfFieldReader fields_;
  std::string_view name_;
  std::vector<DxfGroup> groups_;
  size_t objectStart_ = 0;
  OdDbLosses losses_;
  int lostCount_ = 0;
  size_t firstLost_ = 0;
  bool hasStrays_ = false;  // objects where none can be
  std::unordered_map<std::string_view, OdRxClass*> classes_;
  OdDbObjectId spaces_[2];           // of entities that name no owner: the model, and the sheet
  OdDbEntityPtr parent_;             // whose vertices or attributes are being read
  std::vector<DxfGroup> header_;     // it names records that are known later
  std::vector<Place> oldDimStyles_;  // likewise
};

bool DxfReader::nextObject() {
  DxfGroup g;
  objectStart_ = in_.tell();
  do {
    if (!in_.next(g)) return false;
  } while (g.code != 0);
  name_ = g.view();
  return true;
}

bool DxfReader::inSection() {
  if (!nextObject()) return false;
  if (name_ == "ENDSEC" || name_ == "SECTION" || name_ == "EOF") {
    unread();
    return false;
  }
  in_.object(groups_);
  return !in_.isCut();  // half an object says nothing
}

bool DxfReader::isDue(std::string_view name) {
  hasStrays_ = hasStrays_ || name_ != name;
  return name_ == name;
}

void DxfReader::lost(const OdString& why) {
  if (!lostCount_++) firstLost_ = objectStart_;
  qWarning("DxfReader: object %llX: %s", static_cast<unsigned long long>(handleOf()),
           qUtf8Printable(why));
}

template <class F>
void DxfReader::readSome(F&& part) {
  try {
    part();
  } catch (const OdError&) {
    losses_.add("%n object(|s) lack(s|) some settings");
  }
}

void DxfReader::tellLost() {
  for (const OdString& message : losses_.messages()) db_.messages.push_back(message);
  if (!lostCount_) return;
  OdString text = odCounted(lostCount_, "object(|s) (is|are) damaged and (was|were) left out");
  if (const int line = in_.lineAt(firstLost_))
    text +=
        odFormat(lostCount_ > 1 ? "; the first stands at line %d" : "; it stands at line %d", line);
  db_.messages.push_back(text);
}

void DxfReader::read() {
  // What a file leaves without a handle, and what it only names, gets one above all of its own. The
  // seed that the header gives is too low in the files of many programs.
  db_.numberLater();
  db_.setOriginalVersion(OdDb::kR12);  // of a file without header
  fields_.setVersion(OdDb::kR12);
  bool hasSections = false;
  while (nextObject()) {
    if (name_ == "EOF") break;
    if (name_ != "SECTION") {
      isDue("ENDSEC");
      continue;
    }
    DxfGroup section;
    objectStart_ = in_.tell();
    if (!in_.next(section)) break;
    if (!std::exchange(hasSections, true) && section.word() != "HEADER") findCodePage();
    if (section.code == 0)  // a section without name
      unread();
    else if (section.word() == "HEADER")
      readHeader();
    else if (section.word() == "CLASSES")
      readClasses();
    else if (section.word() == "TABLES")
      readTables();
    else if (section.word() == "BLOCKS")
      readBlocks();
    else if (section.word() == "ENTITIES")
      readEntities(nullptr);
    else if (section.word() == "OBJECTS")
      readObjects();
    else if (section.word() == "ACDSDATA")
      while (inSection()) dxfReadStoreRecord(db_, groups_);
    else
      while (inSection()) hasStrays_ = true;
  }
  if (!hasSections) throw OdError(eUnknownFileType);
  hasStrays_ = hasStrays_ || in_.hadZero();
  const bool isCut = name_ != "EOF" && name_ != "ENDSEC";
  if ((isCut || lostCount_ || hasStrays_) && !odDbHoldsAnything(db_))
    throw OdError(eDwgObjectImproperlyRead);
  if (isCut) db_.messages.push_back("The file lacks its end: it may have been cut short");
  if (hasStrays_) losses_.add("A part of the file can't be understood and was left out");
  for (const Place& style : oldDimStyles_) readRecord(style);
  tellLost();
  dxfReadHeader(fields_, header_, true);
  addOldDimStyle();
  db_.numberNow();
  db_.completeObjects();
  db_.initialize();
}

void DxfReader::findCodePage(OdCodePageId stated) {
  const bool isUtf8Due = db_.originalVersion() >= OdDb::kR2007;
  OdCodePageId page = isUtf8Due ? kCodePageUndefined : db_.codePageFor(kCodePageUndefined);
  if (!page) page = in_.codePage(isUtf8Due, stated);
  fields_.codePage = page ? page : db_.codePage();
  if (!stated && page != kCodePageUtf8) db_.setCodePage(fields_.codePage);
}

void DxfReader::readHeader() {
  in_.object(header_);
  const std::vector<DxfGroup>& all = header_;
  // The release and the code page first: they say how the texts are to be read.
  auto valueOf = [&](std::string_view variable) -> const DxfGroup* {
    for (size_t i = 0; i + 1 < all.size(); ++i)
      if (all[i].code == 9 && all[i].is(variable)) return &all[i + 1];
    return nullptr;
  };
  OdDb::DwgVersion version = OdDb::kR12;
  if (const DxfGroup* g = valueOf("$ACADVER"))
    for (const auto& [name, number] : kDxfVersions)
      if (g->word() >= name) version = number;  // one between two that are known is like the older
  db_.setOriginalVersion(version);
  fields_.setVersion(version);
  OdCodePageId page = kCodePageUndefined;
  if (const DxfGroup* g = valueOf("$DWGCODEPAGE"))
    page = odCodePageFromName(QString::fromLatin1(g->text, int(g->length)));
  constexpr OdCodePageId kAscii = 1;  // says nothing of the letters that are asked for
  if (page == kAscii || page == kCodePageUtf16) page = kCodePageUndefined;
  if (page) db_.setCodePage(db_.codePageFor(page));
  findCodePage(page);
  if (const DxfGroup* g = valueOf("$HANDSEED")) db_.setHandseed(g->toHandle());
  OdDbSummaryInfo& info = db_.summaryInfo;
  const std::pair<std::string_view, OdString*> properties[] = {
      {"$TITLE", &info.title},
      {"$SUBJECT", &info.subject},
      {"$AUTHOR", &info.author},
      {"$KEYWORDS", &info.keywords},
      {"$COMMENTS", &info.comments},
      {"$HYPERLINKBASE", &info.hyperlinkBase},
      {"$LASTSAVEDBY", &info.lastSavedBy}};
  for (const auto& [variable, property] : properties)
    if (const DxfGroup* g = valueOf(variable); g && g->code == 1) *property = fields_.decode(*g);

  dxfReadHeader(fields_, header_, false);
}

// Before R13 a dimension needs no style. The header's variables hold for it then.
void DxfReader::addOldDimStyle() {
  const OdDbSymbolTable* styles = db_.table(OdDbFields::kDimStyles);
  if (db_.originalVersion() > OdDb::kR12 || (styles && styles->has("Standard"))) return;
  db_.recordNamed(OdDbFields::kDimStyles, "Standard").get<OdDbDimStyleTableRecord>()->vars =
      db_.header();
}

void DxfReader::readClasses() {
  while (inSection()) {
    if (!isDue("CLASS")) continue;
    fields_.start(groups_);
    OdDbClassEntry c;
    c.number = 500 + int(db_.classes.size());
    fields_.text(1, c.dxfName);
    fields_.text(2, c.cppName);
    fields_.text(3, c.appName);
    readSome([&] {
      fields_.int32(90, c.proxyFlags);
      fields_.int32(91, c.instances);
      fields_.flag(280, c.wasProxy);
      fields_.flag(281, c.isEntity);
    });
    db_.classes.push_back(c);
  }
}

// --- objects

OdDbHandle DxfReader::handleOf() const {
  for (const DxfGroup& g : groups_)
    if (g.code == handleCode()) return g.toHandle();
  return 0;
}

OdDbObjectId DxfReader::add(const OdDbObjectPtr& object, OdDbObjectId owner, OdDbHandle handle) {
  if (db_.getOdDbObjectId(handle).isValid()) handle = 0;  // the file gives it to two
  return db_.addObject(object, owner, handle);
}

void DxfReader::readExtendedData(OdDbObject& object, size_t from) {
  OdResBufPtr chain, last;
  try {
    for (size_t i = from; i < groups_.size();) {
      const OdResBufPtr item = fields_.value(i, groups_.size());
      // Data before the first application's name belong to nobody.
      if (!item || (!chain && item->restype() != 1001)) continue;
      last = last ? last->setNext(item) : chain = item;
    }
  } catch (const OdError&) {
    return losses_.add("%n object(|s) (has|have) damaged properties");
  }
  if (chain) object.setXData(chain);
}

void DxfReader::readCommon(OdDbObject& object) {
  // Groups in front of the first section: handle, owner, and the lists between "{NAME" and "}".
  size_t end = 0;
  while (end < groups_.size() && groups_[end].code != 100 && groups_[end].code < 1000) ++end;
  const bool sections = end < groups_.size() && groups_[end].code == 100;
  for (size_t i = 0; i < end; ++i) {
    DxfGroup& g = groups_[i];
    if (g.code == handleCode() || (sections && g.code == 330)) g.taken = true;
    if (g.code != 102) continue;
    const bool reactors = g.is("{ACAD_REACTORS"), dictionary = g.is("{ACAD_XDICTIONARY");
    if (!reactors && !dictionary) continue;
    for (; i < end && !groups_[i].is("}"); ++i) {
      groups_[i].taken = true;
      const OdDbObjectId id = groups_[i].code == 102
                                  ? OdDbObjectId()
                                  : db_.getOdDbObjectId(groups_[i].toHandle(), true);
      if (!id) continue;
      if (reactors)
        object.addPersistentReactor(id);
      else
        object.setExtensionDictionary(id);
    }
    if (i < end) groups_[i].taken = true;
  }
}

void DxfReader::readData(OdDbObject& object, OdDbObjectId owner, bool withFields) {
  object.setOwnerId(owner);
  fields_.start(groups_);
  const auto isOwn = [](const DxfGroup& g) { return g.code < 1000; };
  auto extended = std::find_if_not(groups_.begin(), groups_.end(), isOwn);
  // Among the free values of an extended record any code may stand.
  if (extended != groups_.end() && !object.isKindOf(OdDbXrecord::rxClass())) {
    extended = std::stable_partition(extended, groups_.end(), isOwn);  // they needn't come last
    readExtendedData(object, size_t(extended - groups_.begin()));
    groups_.erase(extended, groups_.end());
    fields_.start(groups_);
  }
  readCommon(object);
  object.sharedFields(fields_);
  if (!withFields) return;
  object.fields(fields_);
  if (!fields_.startRest()) return;
  // Some programs put the layer, the colour and the like behind the mark of the entity's own class.
  if (!object.foreign()) object.sharedFields(fields_);
  keepRest(object);
}

// What no field took stays with the object, behind the marks of the sections that it stood in.
void DxfReader::keepRest(OdDbObject& object) {
  std::vector<OdDbObject::RawGroup> rest;
  bool hasSections = false, inBraces = false;
  const DxfGroup* section = nullptr;  // whose mark isn't in the list yet
  for (const DxfGroup& g : groups_) {
    if (g.code == 100) {
      hasSections = true;
      section = &g;
      if (g.taken) continue;
    } else if (!hasSections) {
      // In front of the sections only what applications put into braces.
      const bool opens = g.code == 102 && !g.taken;
      if (!opens && (g.taken || !inBraces)) continue;
      if (opens) inBraces = !g.is("}");
    } else if (g.taken) {
      continue;
    }
    if (section) rest.push_back({100, section->toBytes()});
    if (section != &g)
      rest.push_back({g.code, dxfValueOfCode(g.code) == DxfValue::kText ? fields_.decode(g).toUtf8()
                                                                        : g.toBytes()});
    section = nullptr;
  }
  if (hasSections && !rest.empty()) object.setUnknownGroups(std::move(rest));
}

// Polylines, their vertices, block references and dimensions are of several classes under one name
// each; their flags tell them apart. Null for other names.
const char* DxfReader::namesakeClass() const {
  if (name_ == "3DLINE") return "AcDbLine";
  const bool isPolyline = name_ == "POLYLINE", isVertex = name_ == "VERTEX";
  const bool isInsert = name_ == "INSERT";
  if (!isPolyline && !isVertex && !isInsert && name_ != "DIMENSION") return nullptr;
  int flags = 0, rows = 0;
  for (const DxfGroup& g : groups_) {
    if (g.code == 70) flags = int(g.toInteger());
    if (g.code == 71) rows = int(g.toInteger());
  }
  if (isInsert) return flags > 1 || rows > 1 ? "AcDbMInsertBlock" : "AcDbBlockReference";
  if (isPolyline)
    return flags & 64   ? "AcDbPolyFaceMesh"
           : flags & 16 ? "AcDbPolygonMesh"
           : flags & 8  ? "AcDb3dPolyline"
                        : "AcDb2dPolyline";
  if (isVertex) {
    // Many programs leave the flags out that repeat the polyline's. Faces name their corners.
    const OdRxClass* of = parent_ ? parent_->isA() : nullptr;
    const bool isFace = (rows || flags & 128) && !(flags & 64);
    if (of == OdDbPolyFaceMesh::rxClass())
      return isFace ? "AcDbFaceRecord" : "AcDbPolyFaceMeshVertex";
    if (of == OdDbPolygonMesh::rxClass()) return "AcDbPolygonMeshVertex";
    return of == OdDb3dPolyline::rxClass() ? "AcDb3dPolylineVertex" : "AcDb2dVertex";
  }
  static constexpr const char* kDimensions[] = {
      "AcDbRotatedDimension",   "AcDbAlignedDimension", "AcDb2LineAngularDimension",
      "AcDbDiametricDimension", "AcDbRadialDimension",  "AcDb3PointAngularDimension",
      "AcDbOrdinateDimension",  "AcDbRotatedDimension"};
  return kDimensions[flags & 7];
}

OdDbObjectPtr DxfReader::makeObject() {
  if (!groups_.empty() && groups_.back().code == DxfGroup::kDamage) {
    throw OdError(QStringLiteral("\"%1\" stands where a group code is due")
                      .arg(QString::fromLatin1(groups_.back().text, int(groups_.back().length))),
                  eDwgObjectImproperlyRead);
  }
  if (const char* name = namesakeClass()) return OdRxClass::find(name)->create();
  const QLatin1String name(name_.data(), int(name_.size()));
  auto [at, isNew] = classes_.try_emplace(name_);
  if (isNew)  // each program has a name of its own for what it has drawn of solids
    at->second = name.endsWith(QLatin1String("BLOCKREFERENCE")) ? OdDbDrawingView::rxClass()
                                                                : odDbClassOfDxfName(name);
  if (!at->second) {
    const auto isGraphic = [](char c) { return c > ' ' && c <= '~'; };
    const bool isUsual = !name_.empty() && isalpha(uint8_t(name_[0])) &&
                         std::all_of(name_.begin(), name_.end(), isGraphic);
    const auto isOfName = [&](const OdDbClassEntry& c) { return c.dxfName == name; };
    if (!isUsual && std::none_of(db_.classes.begin(), db_.classes.end(), isOfName))
      throw OdError("No object can have such a name", eDwgObjectImproperlyRead);
    return nullptr;
  }
  OdDbObjectPtr object = at->second->create();
  if (name_ == "ACAD_PROXY_ENTITY") OdDbProxyEntity::cast(object)->foreign()->isProxy = true;
  if (name_ == "ACAD_PROXY_OBJECT") OdDbProxyObject::cast(object)->foreign()->isProxy = true;
  return object;
}

// For an object of an unknown class, which keeps its groups; null in old files, whose groups say
// nothing of classes.
template <class Proxy>
OdSmartPtr<Proxy> DxfReader::makeForeign() {
  const auto section = std::find_if(groups_.rbegin(), groups_.rend(),
                                    [](const DxfGroup& g) { return g.code == 100; });
  if (section == groups_.rend()) return nullptr;
  OdSmartPtr<Proxy> proxy = odNew<Proxy>();
  proxy->foreign()->dxfName = QString::fromLatin1(name_.data(), int(name_.size()));
  proxy->foreign()->className = fields_.decode(*section);
  for (const OdDbClassEntry& c : db_.classes)
    if (c.dxfName == proxy->foreign()->dxfName) proxy->foreign()->className = c.cppName;
  return proxy;
}

// --- tables

void DxfReader::readTables() {
  while (inSection()) {
    if (name_ == "TABLE")
      readTable();
    else
      isDue("ENDTAB");
  }
}

void DxfReader::readTable() {
  std::string_view kind;  // its records are called so, too
  for (const DxfGroup& g : groups_)
    if (g.code == 2 && kind.empty()) kind = g.word();
  const auto* const row = std::find_if(std::begin(kDxfTables), std::end(kDxfTables),
                                       [&](auto t) { return kind == odDbTableKind(t).dxfName; });
  if (row == std::end(kDxfTables)) {
    while (inSection() && name_ != "ENDTAB") isDue(kind);
    return;
  }
  OdDbSymbolTable* table = db_.table(*row);
  if (!table) {
    const OdDbHandle handle = db_.getOdDbObjectId(handleOf()).isValid() ? 0 : handleOf();
    table = db_.createTable(*row, handle);
  }
  readSome([&] { readData(*table, {}, false); });

  // Records may name later ones, so all of them exist under their handles before the first is read.
  std::vector<Place> places;
  while (inSection() && name_ != "ENDTAB") {
    if (name_ == "TABLE") {  // this one lacks its end
      unread();
      break;
    }
    const size_t at = objectStart_;
    try {
      if (!isDue(kind)) continue;
      OdSmartPtr<OdDbSymbolTableRecord> record = OdDbSymbolTableRecord::cast(makeObject());
      if (!record) continue;
      fields_.start(groups_);
      OdString name;
      fields_.text(2, name);
      name = name.trimmed();
      if (name.isEmpty() && *row != OdDbFields::kTextStyles) continue;
      record->setName(name);
      // Viewports share their name, and the styles of shape files have none.
      const OdDbObjectId present =
          *row == OdDbFields::kViewports || name.isEmpty() ? OdDbObjectId() : table->getAt(name);
      if (present) {
        places.push_back({present, at});  // made by a name in an earlier table
        continue;
      }
      const OdDbObjectId id = add(record, table->objectId(), handleOf());
      table->append(id);
      table->indexName(*record);
      places.push_back({id, at});
    } catch (const OdError& e) {
      lost(e.description());
    }
  }
  const size_t behind = in_.tell();
  // Before 2000 dimension styles name blocks, which come later.
  if (*row == OdDbFields::kDimStyles && db_.originalVersion() < OdDb::kR2000)
    oldDimStyles_ = std::move(places);
  else
    for (const Place& p : places) readRecord(p);
  in_.seek(behind);
}

void DxfReader::readRecord(const Place& place) {
  in_.seek(place.at);
  inSection();
  OdDbObject& record = *place.id.stub()->object;
  readSome([&] { readData(record, record.ownerId()); });
}

// --- blocks and entities

void DxfReader::readBlocks() {
  while (inSection()) {
    if (name_ != "BLOCK") {
      isDue("ENDBLK");
      continue;
    }
    fields_.start(groups_);
    OdString name;
    fields_.text(3, name);  // the same again, or all that there is
    fields_.text(2, name);
    name = name.trimmed();
    // R12 calls the spaces "$MODEL_SPACE" and "$PAPER_SPACE".
    const bool isSpace = odEqualNoCase(name, "$MODEL_SPACE") || odEqualNoCase(name, "$PAPER_SPACE");
    if (isSpace && db_.originalVersion() <= OdDb::kR12) name[0] = '*';
    if (name.isEmpty()) {
      lost("it has no name");
      continue;
    }
    auto* block = db_.recordNamed(OdDbFields::kBlocks, name).get<OdDbBlockTableRecord>();
    if (block->endId && !isSpace && !block->isLayout() && !block->entities().empty()) {
      losses_.add("%n block(|s) stand(s|) twice in the file: the first one holds",
                  '"' + name + '"');
      while (inSection() && name_ != "ENDBLK") {
      }
      continue;
    }
    OdSmartPtr<OdDbBlockBegin> begin = odNew<OdDbBlockBegin>();
    block->beginId = add(begin, block->objectId(), handleOf());
    readSome([&] {
      readData(*begin, block->objectId(), false);
      block->blockSectionFields(fields_);
    });
    // Old files have no other record of the block.
    if (db_.originalVersion() <= OdDb::kR12) block->setXData(begin->xData());
    readEntities(block);
  }
}

// Up to the end of the section or, in a block, of the block.
void DxfReader::readEntities(OdDbBlockTableRecord* block) {
  parent_ = nullptr;
  while (inSection()) {
    if (name_ == "ENDBLK" && block) {
      OdSmartPtr<OdDbBlockEnd> end = odNew<OdDbBlockEnd>();
      block->endId = add(end, block->objectId(), handleOf());
      return readSome([&] { readData(*end, block->objectId()); });
    }
    if (name_ == "BLOCK" && block) return unread();  // this one lacks its end
    try {
      readEntity(block);
    } catch (const OdError& e) {
      lost(e.description());
    }
  }
}

OdDbObjectId DxfReader::addEntity(const OdDbEntityPtr& entity, OdDbObjectId owner) {
  const OdDbObjectId id = add(entity, owner, handleOf());
  try {
    readData(*entity, owner);
  } catch (...) {
    entity->erase();
    throw;
  }
  return id;
}

void DxfReader::readEntity(OdDbBlockTableRecord* block) {
  const bool isPart = name_ == "VERTEX" || name_ == "ATTRIB" || name_ == "SEQEND";
  if (!isPart) parent_ = nullptr;
  OdDbEntityPtr entity = OdDbEntity::cast(makeObject());
  if (!entity) entity = makeForeign<OdDbProxyEntity>();
  if (!entity) {
    return losses_.add("%n entit(y|ies) of unknown kind (was|were) left out",
                       QString::fromLatin1(name_.data(), int(name_.size())));
  }
  if (isPart) {
    if (!parent_) return;
    const OdDbObjectId id = addEntity(entity, parent_->objectId());
    OdDbSubObjects* parts = parent_->subObjects();
    if (name_ != "SEQEND") {
      parts->ids.push_back(id);
    } else {
      parts->end = id;
      parent_ = nullptr;
    }
    return;
  }
  if (!block) {
    OdDbObjectId owner;
    bool paper = false;
    bool inFront = true;
    for (const DxfGroup& g : groups_) {
      if (g.code == 330 && inFront)
        owner = db_.getOdDbObjectId(g.toHandle());  // reactors come first
      if (g.code == 67) paper = g.toInteger() != 0;
      if (g.code == 410 && !g.word().empty()) paper = paper || g.word() != "Model";
      if (g.code == 100 && !g.is("AcDbEntity")) inFront = false;
    }
    block = owner.get<OdDbBlockTableRecord>();
    if (!block) {
      OdDbObjectId& space = spaces_[paper];
      if (space.isNull())
        space = db_.recordNamed(OdDbFields::kBlocks, paper ? "*Paper_Space" : "*Model_Space");
      block = space.get<OdDbBlockTableRecord>();
    }
  }
  block->append(addEntity(entity, block->objectId()));
  parent_ = entity->subObjects() ? entity : OdDbEntityPtr();
}

void DxfReader::readObjects() {
  while (inSection()) {
    try {
      OdDbObjectPtr object = makeObject();
      if (!object) object = makeForeign<OdDbProxyObject>();
      if (!object) continue;
      OdDbObjectId owner;
      for (const DxfGroup& g : groups_) {
        if (g.code == 100) break;
        if (g.code == 330)
          owner = db_.getOdDbObjectId(g.toHandle(), true);  // the last one; reactors come first
      }
      const OdDbObjectId id = add(object, owner, handleOf());
      // The first dictionary is the root of all others.
      if (!db_.namedObjectsDictionary() && object->isKindOf(OdDbDictionary::rxClass()))
        db_.setNamedObjectsDictionaryId(id);
      readData(*object, owner);
    } catch (const OdError& e) {
      lost(e.description());
    }
  }
}

}  // namespace

void dxfRead(OdDbDatabase& database, const char* data, size_t size) {
  DxfReader(database, data, size).read();
}
