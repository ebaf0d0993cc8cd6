#include <unordered_map>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbStandIns.h"
#include "kit/database/OdDbViewport.h"
#include "kit/dxf/DxfDataStore.h"
#include "kit/dxf/DxfFieldWriter.h"
#include "kit/dxf/DxfFile.h"
#include "kit/dxf/DxfHeader.h"
#include "kit/dxf/DxfSimplify.h"

namespace {

constexpr int kOwners = 20;  // one above the other; a damaged drawing may have a ring of them

class DxfWriter {
 public:
  DxfWriter(OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version, bool binary)
      : db_(db), out_(&db, stream, version, binary) {}
  ~DxfWriter();
  void write();

 private:
  void section(const char* name) {
    out_.put(0, "SECTION");
    out_.put(2, std::string_view(name));
  }
  void endSection() { out_.put(0, "ENDSEC"); }

  void addMarks();
  void addMark(OdDbEntity& entity);
  // Puts simpler entities in the place of those that the release doesn't know.
  void simplify();
  void simplifyIn(OdDbBlockTableRecord& block);
  bool knows(const OdDbEntity& entity) const;
  // What the objects of one class have in common.
  struct Kind {
    QByteArray name;
    bool isPlain = false;  // the same name for all of them, and no entry in the list of classes
  };
  const Kind& kindOf(const OdDbObject& object);
  // Under which name the file holds an object; empty when it can't.
  QByteArray nameOf(const OdDbObject& object) const;
  void registerClasses();
  void omitOrphans();
  void writeClasses();
  void writeTables();
  void writeBlocks();
  void writeEntities();
  void writeObjects();

  void writeStart(const char* name, const OdDbObject& object, int handleCode = 5);
  void writeEnd(const OdDbObject& object);
  void writeEntity(OdDbEntity& entity);

  OdDbDatabase& db_;
  DxfFieldWriter out_;
  // Asked for with every entity.
  OdDbObjectId model_, paper_;
  std::unordered_map<const OdRxClass*, Kind> kinds_;
  std::vector<OdDbObjectId> objects_;  // that are neither entities nor records
  std::vector<const OdDbModelerGeometry*> storedSolids_;
  // What is written in the place of an entity; these are in the database only while it is saved.
  std::unordered_map<OdDbObjectId, std::vector<OdDbObjectId>> standIns_;
  int hidden_ = 0;  // that were left out
  DxfSimplifier simplifier_{[this](const OdDbEntity& e) { return knows(e); }};
};

// The first release that knows an entity, for those younger than R9. From 2000 on every kind has
// its place, known or not.
OdDb::DwgVersion firstRelease(const QByteArray& name) {
  static const std::unordered_map<std::string_view, OdDb::DwgVersion> known = {
      {"LINE", OdDb::kR9},       {"POINT", OdDb::kR9},       {"CIRCLE", OdDb::kR9},
      {"ARC", OdDb::kR9},        {"TRACE", OdDb::kR9},       {"SOLID", OdDb::kR9},
      {"TEXT", OdDb::kR9},       {"SHAPE", OdDb::kR9},       {"INSERT", OdDb::kR9},
      {"ATTDEF", OdDb::kR9},     {"ATTRIB", OdDb::kR9},      {"POLYLINE", OdDb::kR9},
      {"VERTEX", OdDb::kR9},     {"SEQEND", OdDb::kR9},      {"DIMENSION", OdDb::kR9},
      {"3DFACE", OdDb::kR9},     {"VIEWPORT", OdDb::kR12},   {"ELLIPSE", OdDb::kR13},
      {"SPLINE", OdDb::kR13},    {"MTEXT", OdDb::kR13},      {"LEADER", OdDb::kR13},
      {"TOLERANCE", OdDb::kR13}, {"RAY", OdDb::kR13},        {"XLINE", OdDb::kR13},
      {"3DSOLID", OdDb::kR13},   {"REGION", OdDb::kR13},     {"BODY", OdDb::kR13},
      {"MLINE", OdDb::kR13},     {"LWPOLYLINE", OdDb::kR14}, {"HATCH", OdDb::kR14},
      {"IMAGE", OdDb::kR14},     {"OLE2FRAME", OdDb::kR14}};
  const auto at = known.find({name.constData(), size_t(name.size())});
  return at == known.end() ? OdDb::kR2000 : at->second;
}

void DxfWriter::write() {
  db_.initialize();
  model_ = db_.getModelSpaceId();
  paper_ = db_.getPaperSpaceId();
  if (!out_.since(OdDb::kR2000)) simplify();
  addMarks();
  registerClasses();
  section("HEADER");
  dxfWriteHeader(out_);
  endSection();
  if (out_.since(OdDb::kR13)) writeClasses();
  writeTables();
  writeBlocks();
  writeEntities();
  if (out_.since(OdDb::kR13)) writeObjects();
  dxfWriteStore(out_, storedSolids_);
  out_.put(0, "EOF");
  out_.flush();
}

DxfWriter::~DxfWriter() {
  for (const auto& [from, to] : standIns_)
    for (OdDbObjectId id : to) db_.removeObject(id);
}

// Than the viewport that stands for the sheet itself.
static bool holdsMore(const OdDbBlockTableRecord& sheet) {
  for (OdDbObjectId id : sheet.entities())
    if (const auto* viewport = id.get<OdDbViewport>(); !viewport || viewport->number() != 1)
      return true;
  return false;
}

void DxfWriter::simplify() {
  int sheets = 0;
  for (OdDbObjectId id : db_.table(OdDbFields::kBlocks)->records())
    if (auto* block = id.get<OdDbBlockTableRecord>()) {
      const bool isHeld = id == model_ || (id == paper_ && out_.since(OdDb::kR12));
      if (isHeld || !block->isLayout() || out_.since(OdDb::kR13))
        simplifyIn(*block);
      else
        sheets += holdsMore(*block);
    }
  if (sheets)
    db_.messages.push_back(QStringLiteral("%1 sheets NOT saved: this release has %2")
                               .arg(sheets)
                               .arg(out_.since(OdDb::kR12) ? "but one" : "none"));
  if (hidden_)
    db_.messages.push_back(
        QStringLiteral("%1 hidden entities NOT saved: this release shows everything").arg(hidden_));
  simplifier_.report(db_);
}

bool DxfWriter::knows(const OdDbEntity& e) const {
  const QByteArray name = nameOf(e);
  return !name.isEmpty() && out_.since(firstRelease(name));
}

void DxfWriter::simplifyIn(OdDbBlockTableRecord& block) {
  block.forEachEntity([&](const OdDbEntity& e) {
    const auto* viewport = dynamic_cast<const OdDbViewport*>(&e);
    const bool isSheet = viewport && viewport->number() == 1;
    if (!out_.since(OdDb::kR13) && !e.isVisible() && !isSheet) {
      out_.omit(e.objectId());
      ++hidden_;
      return;
    }
    if (knows(e)) return;
    out_.omit(e.objectId());
    std::vector<OdDbObjectId>& to = standIns_[e.objectId()];
    for (const OdDbEntityPtr& piece : simplifier_(e))
      to.push_back(db_.addObject(piece, block.objectId()));
  });
}

// The marks around blocks and behind vertices and attributes have handles too; the header says how
// far handles go, so all of them must exist before it.
void DxfWriter::addMarks() {
  for (OdDbObjectId id : db_.table(OdDbFields::kBlocks)->records()) {
    auto* block = id.get<OdDbBlockTableRecord>();
    if (!block) continue;
    if (!block->beginId.get<OdDbBlockBegin>())
      block->beginId = db_.addObject(odNew<OdDbBlockBegin>(), id);
    if (!block->endId.get<OdDbBlockEnd>()) block->endId = db_.addObject(odNew<OdDbBlockEnd>(), id);
  }
}

// A polyline ends with a mark even when it has no vertices, a block reference only behind
// attributes.
static bool hasSequence(const OdDbEntity& e) {
  const auto* reference = dynamic_cast<const OdDbBlockReference*>(&e);
  return !reference || !reference->attributes().empty();
}

void DxfWriter::addMark(OdDbEntity& e) {
  OdDbSubObjects* parts = e.subObjects();
  if (!parts || !hasSequence(e) || parts->end.get<OdDbSequenceEnd>()) return;
  OdSmartPtr<OdDbSequenceEnd> end = odNew<OdDbSequenceEnd>();
  end->setPropertiesFrom(&e);
  parts->end = db_.addObject(end, e.objectId());
}

const DxfWriter::Kind& DxfWriter::kindOf(const OdDbObject& o) {
  const auto [at, isNew] = kinds_.try_emplace(o.isA());
  if (isNew) {
    at->second.name = nameOf(o);
    at->second.isPlain = !at->second.name.isEmpty() && o.isA()->appName.isEmpty() && !o.foreign() &&
                         !o.isKindOf(OdDbModelerGeometry::rxClass());
  }
  return at->second;
}

QByteArray DxfWriter::nameOf(const OdDbObject& o) const {
  if (const OdDbForeignData* foreign = o.foreign()) {
    // Data of a DWG file travel as a proxy's; groups only fit where they came from.
    if (!foreign->data.empty())
      return !out_.since(OdDb::kR14)                  ? ""
             : o.isKindOf(OdDbProxyEntity::rxClass()) ? "ACAD_PROXY_ENTITY"
                                                      : "ACAD_PROXY_OBJECT";
    if (!out_.since(std::max(OdDb::kR13, db_.originalVersion()))) return "";
    if (!foreign->dxfName.isEmpty()) return foreign->dxfName.toLatin1();
  }
  // Binary shapes of solids have had their place in such files since 2013.
  const auto* solid = dynamic_cast<const OdDbModelerGeometry*>(&o);
  if (solid && solid->isBinary() && !out_.since(OdDb::kR2013)) return "";
  return o.saveAs(out_)->dxfName.toLatin1();
}

// Classes beyond the ones that every reader knows are listed, with the number of their objects.
void DxfWriter::registerClasses() {
  std::unordered_map<OdString, OdDbClassEntry*> byName;
  for (OdDbClassEntry& c : db_.classes) {
    c.instances = 0;
    byName[c.cppName] = &c;
  }
  size_t lost = 0;
  OdDbStandIns otherClasses;
  for (OdDbObjectId id : db_.allObjects()) {
    OdDbObject& o = *id.stub()->object;
    if (o.isErased() || (!standIns_.empty() && standIns_.count(id))) continue;
    const bool isTable = o.isKindOf(OdDbSymbolTable::rxClass());
    const bool isEntity = !isTable && o.isKindOf(OdDbEntity::rxClass());
    if (!isEntity && !isTable && !o.isKindOf(OdDbSymbolTableRecord::rxClass()))
      objects_.push_back(id);
    if (isEntity) addMark(static_cast<OdDbEntity&>(o));
    if (kindOf(o).isPlain || isTable) continue;
    if (nameOf(o).isEmpty()) {
      out_.omit(id);
      lost += !o.isKindOf(OdDbVisualStyle::rxClass());  // nobody misses them
      continue;
    }
    const OdDbForeignData* foreign = o.foreign();
    const OdRxClass* type = o.saveAs(out_);
    otherClasses.note(o, type);
    if (!foreign && type->appName.isEmpty()) continue;
    const OdString name =
        foreign && !foreign->className.isEmpty() ? foreign->className : type->name();
    OdDbClassEntry*& entry = byName[name];
    if (!entry) {
      OdDbClassEntry c;
      c.cppName = name;
      c.dxfName = foreign && !foreign->dxfName.isEmpty() ? foreign->dxfName : type->dxfName;
      c.appName = foreign ? OdString("ObjectDBX Classes") : type->appName;
      c.proxyFlags = type->proxyFlags;
      c.isEntity = o.isKindOf(OdDbEntity::rxClass());
      c.number = 500;
      for (const OdDbClassEntry& other : db_.classes)
        c.number = std::max(c.number, other.number + 1);
      // The list may move: the places are looked up anew.
      db_.classes.push_back(c);
      for (OdDbClassEntry& other : db_.classes) byName[other.cppName] = &other;
    }
    ++byName[name]->instances;
  }
  omitOrphans();
  otherClasses.report(db_);
  if (lost)
    db_.messages.push_back(
        QStringLiteral("%1 objects can't be held by this release and were left out").arg(lost));
}

// What belongs to something that isn't in the file goes with it.
void DxfWriter::omitOrphans() {
  if (!out_.omits()) return;
  for (OdDbObjectId id : objects_) {
    const auto* owner = id.get<OdDbObject>();
    for (int i = 0; owner && !out_.omits(owner->objectId()) && i < kOwners; ++i)
      owner = owner->ownerId().get<OdDbObject>();
    if (owner && out_.omits(owner->objectId())) out_.omit(id);
  }
}

void DxfWriter::writeClasses() {
  section("CLASSES");
  for (const OdDbClassEntry& c : db_.classes) {
    out_.put(0, "CLASS");
    out_.putText(1, c.dxfName);
    out_.putText(2, c.cppName);
    out_.putText(3, c.appName);
    out_.putInteger(90, c.proxyFlags);
    if (out_.since(OdDb::kR2004)) out_.putInteger(91, c.instances);
    out_.putInteger(280, c.wasProxy);
    out_.putInteger(281, c.isEntity);
  }
  endSection();
}

// --- objects

void DxfWriter::writeStart(const char* name, const OdDbObject& o, int handleCode) {
  out_.setRest(&o.unknownGroups());
  out_.put(0, std::string_view(name));
  // Old files have handles for entities alone.
  if (out_.since(OdDb::kR13) || (out_.since(OdDb::kR10) && o.isKindOf(OdDbEntity::rxClass())))
    out_.putHandle(handleCode, o.handle());
  if (!out_.since(OdDb::kR13)) return;
  std::vector<OdDbObjectId> reactors;
  for (OdDbObjectId id : o.persistentReactors())
    if (out_.holds(id)) reactors.push_back(id);
  if (!reactors.empty()) {
    out_.put(102, "{ACAD_REACTORS");
    for (OdDbObjectId id : reactors) out_.putHandle(330, id.handle());
    out_.put(102, "}");
  }
  if (out_.holds(o.extensionDictionary())) {
    out_.put(102, "{ACAD_XDICTIONARY");
    out_.putHandle(360, o.extensionDictionary().handle());
    out_.put(102, "}");
  }
  if (out_.since(OdDb::kR2000)) out_.putHandle(330, o.ownerId().handle());
}

void DxfWriter::writeEnd(const OdDbObject& o) {
  out_.putRest();
  if (out_.since(OdDb::kR12)) out_.putChain(o.xDataToSave(out_.version()));
}

void DxfWriter::writeEntity(OdDbEntity& e) {
  if (const auto at = standIns_.find(e.objectId()); at != standIns_.end()) {
    for (OdDbObjectId id : at->second)
      if (auto* piece = id.get<OdDbEntity>()) writeEntity(*piece);
    return;
  }
  if (!out_.holds(e.objectId())) return;
  if (auto* solid = dynamic_cast<OdDbModelerGeometry*>(&e); solid && solid->isBinary())
    storedSolids_.push_back(solid);
  const Kind& kind = kindOf(e);
  writeStart(kind.isPlain ? kind.name : nameOf(e), e);
  try {
    e.sharedFields(out_);
    e.fields(out_);
    writeEnd(e);
  } catch (const OdError& error) {
    out_.takeBack();
    db_.messages.push_back(QStringLiteral("%1 %2 NOT saved: %3")
                               .arg(e.isA()->dxfName)
                               .arg(e.handle(), 0, 16)
                               .arg(error.description()));
    return;
  }
  const OdDbSubObjects* parts = e.subObjects();
  if (!parts || !hasSequence(e)) return;
  for (OdDbObjectId id : parts->ids)
    if (auto* part = id.get<OdDbEntity>()) writeEntity(*part);
  if (auto* end = parts->end.get<OdDbEntity>()) writeEntity(*end);
}

// --- sections of objects

void DxfWriter::writeTables() {
  section("TABLES");
  for (const OdDbFields::Table kind : kDxfTables) {
    if (!out_.since(odDbTableKind(kind).dxfSince)) continue;
    const OdDbSymbolTable& table = *db_.table(kind);
    const std::vector<OdDbObjectId> records = table.records();
    out_.put(0, "TABLE");
    out_.put(2, std::string_view(odDbTableKind(kind).dxfName));
    if (out_.since(OdDb::kR13)) {
      out_.putHandle(5, table.handle());
      if (out_.since(OdDb::kR2000)) out_.putHandle(330, 0);
      out_.put(100, "AcDbSymbolTable");
    }
    out_.putInteger(70, int64_t(records.size()));
    if (kind == OdDbFields::kDimStyles && out_.since(OdDb::kR2000)) {
      out_.put(100, "AcDbDimStyleTable");
      out_.putInteger(71, int64_t(records.size()));
      for (OdDbObjectId id : records) out_.putHandle(340, id.handle());
    }
    for (OdDbObjectId id : records) {
      OdDbObject& record = *id.stub()->object;
      writeStart(record.isA()->dxfName.toLatin1(), record,
                 kind == OdDbFields::kDimStyles ? 105 : 5);
      record.fields(out_);
      writeEnd(record);
    }
    out_.put(0, "ENDTAB");
  }
  endSection();
}

void DxfWriter::writeBlocks() {
  section("BLOCKS");
  for (OdDbObjectId id : db_.table(OdDbFields::kBlocks)->records()) {
    auto* block = id.get<OdDbBlockTableRecord>();
    if (!block) continue;
    const bool inEntities = id == model_ || id == paper_;
    // Old files have one sheet, and R10 has none.
    if (!out_.since(OdDb::kR13) && (inEntities || block->isLayout())) continue;
    writeStart("BLOCK", *block->beginId.get<OdDbBlockBegin>());
    block->beginId.get<OdDbBlockBegin>()->sharedFields(out_);
    block->blockSectionFields(out_);
    if (!inEntities) block->forEachEntity([&](OdDbEntity& e) { writeEntity(e); });
    writeStart("ENDBLK", *block->endId.get<OdDbBlockEnd>());
    block->endId.get<OdDbBlockEnd>()->sharedFields(out_);
    out_.subclass("AcDbBlockEnd");
  }
  endSection();
}

void DxfWriter::writeEntities() {
  section("ENTITIES");
  for (OdDbObjectId id : {model_, paper_})
    if (id == model_ || out_.since(OdDb::kR12))
      id.get<OdDbBlockTableRecord>()->forEachEntity([&](OdDbEntity& e) { writeEntity(e); });
  endSection();
}

void DxfWriter::writeObjects() {
  section("OBJECTS");
  auto write = [&](OdDbObject& o) {
    writeStart(nameOf(o), o);
    o.fields(out_);
    writeEnd(o);
  };
  // The root dictionary stands first: readers know it by that.
  OdDbDictionary* root = db_.namedObjectsDictionary();
  write(*root);
  for (OdDbObjectId id : objects_)
    if (id.stub()->object != root && out_.holds(id)) write(*id.stub()->object);
  endSection();
}

}  // namespace

void dxfWriteBinary(OdDbDatabase& database, OdStreamBuf* stream, OdDb::DwgVersion version) {
  DxfWriter(database, stream, version, true).write();
}

void dxfInitialize() {
  dxbInitialize();
  odDbAddFileFormat({OdDb::kDxf,
                     [](OdByteReader start) {
                       // "0", "SECTION", or a comment in front of it
                       const QByteArray text = QByteArray::fromRawData(
                           reinterpret_cast<const char*>(start.data()), int(start.size()));
                       return text.contains("SECTION") || text.trimmed().startsWith("999");
                     },
                     [](OdDbDatabase& db, OdStreamBuf* stream, bool) {
                       // Large files: not even filled with zeros before they are read.
                       const size_t size = stream->length();
                       const std::unique_ptr<char[]> bytes(new char[size]);
                       stream->rewind();
                       stream->getBytes(bytes.get(), size);
                       dxfRead(db, bytes.get(), size);
                     },
                     [](OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version, bool) {
                       DxfWriter(db, stream, version, false).write();
                     }});
}
