/*
 * Writes a drawing as DXF, text or binary, and registers how the format is recognised, read and
 * written. One DxfWriter serves one save: write() puts out the sections in a fixed order, and the
 * objects in them are framed by writeStart and writeEnd around their own fields. The target
 * release, asked for through out_.since, decides which sections, handles and owner references go
 * out. Binary solids are gathered while entities are written and handed on near the end, so that
 * step has to stay behind the sections.
 */
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbSaveList.h"
#include "kit/dxf/DxfDataStore.h"
#include "kit/dxf/DxfFieldWriter.h"
#include "kit/dxf/DxfFile.h"
#include "kit/dxf/DxfGroups.h"
#include "kit/dxf/DxfHeader.h"

namespace {

class DxfWriter {
 public:
  DxfWriter(OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version, bool binary)
      : db_(db), out_(&db, stream, version, binary) {}
  void write();

 private:
  void section(const char* name) {
    out_.put(0, "SECTION");
    out_.put(2, std::string_view(name));
  }
  void endSection() { out_.put(0, "ENDSEC"); }

  void writeClasses();
  void writeTables();
  void writeBlocks();
  void writeEntities();
  void writeObjects();

  void writeStart(const char* name, const OdDbObject& object, int handleCode = 5);
  void writeEnd(const OdDbObject& object);
  void writeEntity(OdDbEntity& entity);

  OdDbDatabase& db_;
  // Members are initialised in the order they are declared: list_ is built from out_, and model_
  // and paper_ ask db_, so neither out_ nor db_ may move below them.
  DxfFieldWriter out_;
  // Classes beyond the ones that every reader knows are listed.
  OdDbSaveList list_{out_, [](const OdRxClass& c) { return c.appName.isEmpty(); }};
  const OdDbObjectId model_ = db_.getModelSpaceId(), paper_ = db_.getPaperSpaceId();
  // Borrowed, not owned: writeEntity adds the solids and dxfWriteStore reads them, so they must
  // stay in memory until write() has ended.
  std::vector<const OdDbModelerGeometry*> storedSolids_;
};

void DxfWriter::write() {
  section("HEADER");
  dxfWriteHeader(out_);
  endSection();
  // R12 and older files have neither a CLASSES nor an OBJECTS section.
  if (out_.since(OdDb::kR13)) writeClasses();
  writeTables();
  writeBlocks();
  writeEntities();
  if (out_.since(OdDb::kR13)) writeObjects();
  dxfWriteStore(out_, storedSolids_);
  out_.put(0, "EOF");
  out_.flush();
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
  // Reactors that the output doesn't hold are dropped, as their handles would lead nowhere in the
  // file. They are gathered first because the opening brace may go out only when at least one is
  // left.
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
  // Inside the braces above, 330 is a reactor; outside them it is the owner. So this has to come
  // after the closing brace.
  if (out_.since(OdDb::kR2000)) out_.putHandle(330, o.ownerId().handle());
}

void DxfWriter::writeEnd(const OdDbObject& o) {
  // Extended data stands last in a DXF object, so the remaining groups go out before it.
  out_.putRest();
  if (out_.since(OdDb::kR12)) out_.putChain(o.xDataToSave(out_.version()));
}

void DxfWriter::writeEntity(OdDbEntity& e) {
  if (auto* solid = e.objectId().get<OdDbModelerGeometry>(); solid && solid->isBinary())
    storedSolids_.push_back(solid);
  writeStart(list_.dxfNameOf(e), e);
  try {
    e.sharedFields(out_);
    e.fields(out_);
    writeEnd(e);
  } catch (const OdError& error) {
    // By now the start of the entity, and perhaps some of its fields, have been put. They are
    // taken back so that no half entity stays in the file, and the save goes on with the next one.
    // The message gives the handle in hexadecimal: 31 appears as 1f.
    out_.takeBack();
    db_.messages.push_back(QStringLiteral("%1 %2 NOT saved: %3")
                               .arg(e.isA()->dxfName)
                               .arg(e.handle(), 0, 16)
                               .arg(error.description()));
    return;
  }
  // Parts follow their owner as entities of their own and the end entity closes the row, as VERTEX
  // and SEQEND do after a POLYLINE. An owner that failed has returned above, so its parts don't
  // stand in the file without it. A part that fails is left out alone, since each call catches its
  // own error.
  const OdDbSubObjects* parts = e.subObjects();
  if (!parts || !OdDbSaveList::hasEnd(e)) return;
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
    // Dimension styles repeat the count and list their handles: with three styles, 70 and 71 both
    // hold 3 and three 340 groups follow.
    if (kind == OdDbFields::kDimStyles && out_.since(OdDb::kR2000)) {
      out_.put(100, "AcDbDimStyleTable");
      out_.putInteger(71, int64_t(records.size()));
      for (OdDbObjectId id : records) out_.putHandle(340, id.handle());
    }
    for (OdDbObjectId id : records) {
      OdDbObject& record = *id.stub()->object;
      // A DIMSTYLE has its handle in group 105, because group 5 already meant one of its arrow
      // block names.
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
    // From R13 on these two blocks stand here empty, because writeEntities puts out their
    // contents. Other sheets keep their entities inside their own block.
    const bool inEntities = id == model_ || id == paper_;
    // Old files have one sheet, and R10 has none.
    if (!out_.since(OdDb::kR13) && (inEntities || block->isLayout())) continue;
    writeStart("BLOCK", *block->beginId.get<OdDbBlockBegin>());
    block->beginId.get<OdDbBlockBegin>()->sharedFields(out_);
    block->blockSectionFields(out_);
    if (!out_.since(OdDb::kR13)) writeEnd(*block);  // which is in no table there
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
    writeStart(list_.dxfNameOf(o), o);
    o.fields(out_);
    writeEnd(o);
  };
  // The root dictionary stands first: readers know it by that.
  OdDbDictionary* root = db_.namedObjectsDictionary();
  write(*root);
  // The list may contain the root as well; without the test it would be written twice.
  for (OdDbObject* o : list_.objects())
    if (o != root) write(*o);
  endSection();
}

}  // namespace

void dxfWriteBinary(OdDbDatabase& database, OdStreamBuf* stream, OdDb::DwgVersion version) {
  DxfWriter(database, stream, version, true).write();
}

// "0", "SECTION", or a comment in front of it
static bool isDxf(OdByteReader start) {
  // The view carries its length, so the search also runs past the zero bytes of a binary file.
  const std::string_view text(reinterpret_cast<const char*>(start.data()), start.size());
  DxfGroup first;
  // A long opening comment can push SECTION beyond the bytes given here, so a first group with
  // code 999 is enough.
  return text.find("SECTION") != text.npos ||
         (!text.empty() && DxfGroups(text.data(), text.size()).next(first) && first.code == 999);
}

void dxfInitialize() {
  dxbInitialize();
  odDbAddFileFormat({OdDb::kDxf, isDxf,
                     [](OdDbDatabase& db, OdStreamBuf* stream, bool) {
                       // Large files: not even filled with zeros before they are read.
                       const size_t size = stream->length();
                       // There is no closing zero, so the size goes along to dxfRead. The buffer
                       // is freed when this function returns, also when reading throws.
                       const std::unique_ptr<char[]> bytes(new char[size]);
                       stream->rewind();
                       stream->getBytes(bytes.get(), size);
                       dxfRead(db, bytes.get(), size);
                     },
                     [](OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version, bool) {
                       DxfWriter(db, stream, version, false).write();
                     }});
}
