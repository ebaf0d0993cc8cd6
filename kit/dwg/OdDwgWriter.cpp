/*
 * Turns a drawing database into the bytes of a DWG file. odWriteDwg settles the release, hands R12
 * to a writer of its own and otherwise runs a Writer made for that one call. Writer readies the
 * database and gathers the root ids, then puts the objects of the save list one after another into
 * a single buffer, noting where each starts. The info, class and header sections follow, because
 * they need the object count and the final handle seed, and the object map comes last, once its
 * offsets can be made final. One field writer serves all objects and is cleared before each.
 */
#include "kit/dwg/OdDwgWriter.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSaveList.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgCommon.h"
#include "kit/dwg/OdDwgHeader.h"
#include "kit/dwg/OdDwgInfo.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "kit/dwg/OdDwgR12Writer.h"
#include "kit/dwg/OdDwgTypes.h"
#include "kit/dwg/OdDwgUsualObjects.h"
#include "kit/dwg/OdDwgValues.h"

namespace {

// A fixed number counts only from the release that brought it in. For an older release the same
// class is numbered through the save list, like a class without a fixed number.
bool isBuiltIn(const OdRxClass& type, OdDb::DwgVersion release) {
  const OdDwgFixedType* fixed = odDwgFixedType(odDwgFixedNumber(type.name().toLatin1()));
  return fixed && release >= fixed->since;
}

class Writer {
 public:
  Writer(OdDbDatabase& db, OdDb::DwgVersion version) : db_(db), fields_(&db, version) {
    // fields_ keeps a pointer to roots_, so a Writer must not be copied or moved: the copy's
    // fields would still look at the roots of the first one.
    fields_.roots = &roots_;
    file_.release = version;
    file_.maintenance = odDwgMaintenance(version);
    file_.codePage = db.codePage();
  }
  std::vector<uint8_t> write(bool withThumbnail);

 private:
  void findRoots();
  void linkChains();
  void link(std::vector<OdDbObjectId> ids);
  // The number of the object's class in this file.
  int typeOf(const OdDbObject& o, const OdDbSaveList& list);
  void writeObject(OdDbObject& o, int type, OdByteWriter& out);
  void writeExtendedData(const OdDbObject& o);
  void writeForeign(const OdDbForeignData& foreign, int type);

  OdDbDatabase& db_;
  OdDwgFieldWriter fields_;
  OdDwgFile file_;
  OdDwgRoots roots_;
  // Numbers already found, by the class an object is saved as. Foreign objects never enter, since
  // their number hangs on the single object.
  std::unordered_map<const OdRxClass*, int> types_;
  // Neighbours of an object in its chain. Filled only for releases before R2004; an object not
  // found here is written without neighbours.
  std::unordered_map<OdDbStub*, OdDwgLinks> links_;
};

void Writer::findRoots() {
  for (int kind = 0; kind < OdDbFields::kTableCount; ++kind)
    roots_.tables[kind] = db_.tableId(OdDbFields::Table(kind));
  roots_.namedObjects = db_.getNamedObjectsDictionaryId();
  const auto dictionary = [&](const char* name) {
    return db_.namedObjectsDictionary()->getAt(name);
  };
  roots_.groups = db_.dictionaryNamed("ACAD_GROUP")->objectId();
  roots_.multilineStyles = db_.dictionaryNamed("ACAD_MLINESTYLE")->objectId();
  roots_.layouts = db_.dictionaryNamed("ACAD_LAYOUT")->objectId();
  roots_.plotSettings = db_.dictionaryNamed("ACAD_PLOTSETTINGS")->objectId();
  roots_.plotStyles = dictionary("ACAD_PLOTSTYLENAME");
  roots_.materials = dictionary("ACAD_MATERIAL");
  roots_.colors = dictionary("ACAD_COLOR");
  roots_.visualStyles = dictionary("ACAD_VISUALSTYLE");
  roots_.modelSpace = db_.getModelSpaceId();
  roots_.paperSpace = db_.getPaperSpaceId();
  roots_.byLayer = db_.getLinetypeByLayerId();
  roots_.byBlock = db_.getLinetypeByBlockId();
  roots_.continuous = db_.getLinetypeContinuousId();
}

// Takes the ids by value, as it drops those that fields_ doesn't hold before it pairs neighbours.
// Of A, B, C with B not held, A gets C as its next and C gets A as its previous; the outer ends
// stay null.
void Writer::link(std::vector<OdDbObjectId> ids) {
  ids.erase(
      std::remove_if(ids.begin(), ids.end(), [&](OdDbObjectId id) { return !fields_.holds(id); }),
      ids.end());
  for (size_t i = 0; i < ids.size(); ++i)
    links_[ids[i].stub()] = {i ? ids[i - 1] : OdDbObjectId(),
                             i + 1 < ids.size() ? ids[i + 1] : OdDbObjectId()};
}

void Writer::linkChains() {
  for (OdDbObjectId id : db_.allObjects()) {
    if (id.isErased()) continue;
    if (auto* block = id.get<OdDbBlockTableRecord>()) {
      std::vector<OdDbObjectId> entities = block->entities();
      // link filters again on its own, but the first and last entity stored in the block must also
      // be ones that are held, or the chain would start or end at an object missing from the file.
      entities.erase(std::remove_if(entities.begin(), entities.end(),
                                    [&](auto id) { return !fields_.holds(id); }),
                     entities.end());
      block->firstInChain = entities.empty() ? OdDbObjectId() : entities.front();
      block->lastInChain = entities.empty() ? OdDbObjectId() : entities.back();
      link(entities);
    } else if (const OdDbSubObjects* sub = id.stub()->object->subObjects()) {
      link(sub->ids);
    }
  }
}

int Writer::typeOf(const OdDbObject& o, const OdDbSaveList& list) {
  if (const OdDbForeignData* foreign = o.foreign()) {
    // A number that came with the data wins. Without one, data of this very release go out under
    // their own class, and data of another release, or of a proxy, are wrapped as a proxy entity
    // or object.
    if (foreign->dwgType) return foreign->dwgType;
    if (foreign->version == file_.release && !foreign->isProxy) return list.classNumber(o);
    return o.isKindOf(OdDbEntity::rxClass()) ? kDwgProxyEntity : kDwgProxyObject;
  }
  // The key is the class the object is saved as, which may differ from its own, so the answer must
  // come from saveAs and not from isA. The number is worked out only for the first object of each
  // class.
  const auto [known, isNew] = types_.try_emplace(o.saveAs(fields_));
  if (isNew)
    known->second = isBuiltIn(*known->first, file_.release)
                        ? odDwgFixedNumber(known->first->name().toLatin1())
                        : list.classNumber(o);
  return known->second;
}

void Writer::writeExtendedData(const OdDbObject& o) {
  for (OdResBufPtr item = o.xDataToSave(file_.release); item;) {
    const OdDbObjectId application = db_.getRegisteredApp(item->getString());
    const OdResBufPtr first = item->next();
    // Each 1001 item opens the data of one application. In 1001, 1000, 1070, 1001, 1000 the first
    // round stops at the 1070, and rest is the second 1001.
    OdResBufPtr last = item;
    while (last->next() && last->next()->restype() != 1001) last = last->next();
    const OdResBufPtr rest = last->next();
    // The chain is cut so that the bytes of this application end here. rest has to be fetched
    // before the cut, as it can't be reached from last afterwards.
    last->setNext(nullptr);
    const std::vector<uint8_t> bytes = odWriteDwgExtendedData(first, db_, file_.release);
    // The size is a signed 16-bit number, so 0x7FFF bytes are the most it can tell. Longer data
    // are dropped with a message, while the object and its other applications are still written.
    if (bytes.size() && bytes.size() <= 0x7FFF) {
      fields_.data.bs(int16_t(bytes.size()));
      fields_.data.h(OdDbFields::kHardPointer, application.handle());
      fields_.data.bytes(bytes.data(), bytes.size());
    } else if (!bytes.empty()) {
      db_.messages.push_back(
          QStringLiteral("Extended data of the object %1 are too long to be saved")
              .arg(o.handle(), 0, 16));
    }
    item = rest;
  }
  // A size of zero ends the list. It is written even if the object has no extended data, and it is
  // why an application without bytes is passed over above.
  fields_.data.bs(0);
}

void Writer::writeForeign(const OdDbForeignData& foreign, int type) {
  if (type == kDwgProxyEntity || type == kDwgProxyObject) {
    for (const OdDbClassEntry& c : db_.classes)
      if (c.cppName == foreign.className) fields_.data.bl(c.number);
    fields_.data.bl(foreign.version);
    if (file_.release >= OdDb::kR2018) fields_.data.bl(0);
    fields_.data.b(false);  // the data are as in a DWG file
  }
  // The length is counted in bits, as the data may end inside a byte. The references go through
  // fields_ and not into these bits, so their handles are written anew.
  fields_.data.append(foreign.data.data(), foreign.bits);
  for (const OdDbForeignData::Reference& r : foreign.references)
    fields_.ref(r.id, OdDbFields::Ref(r.kind));
}

void Writer::writeObject(OdDbObject& o, int type, OdByteWriter& out) {
  OdDwgBitWriter& data = fields_.data;
  fields_.clear();
  uint64_t sizeAt = 0;
  const OdDb::DwgVersion version = file_.release;
  // From R2010 a two-bit code tells how the type is stored: 0x4C becomes code 0 and byte 0x4C,
  // 0x1F2 becomes code 1 and byte 2, and 0x300 becomes code 2 and a 16-bit number.
  if (version >= OdDb::kR2010) {
    if (type < 0x100) {
      data.bb(0), data.rc(uint8_t(type));
    } else if (type >= 0x1F0 && type < 0x2F0) {
      data.bb(1), data.rc(uint8_t(type - 0x1F0));
    } else {
      data.bb(2), data.rs(uint16_t(type));
    }
  } else {
    data.bs(int16_t(type));
    // The size isn't known yet, so its place is noted and filled in later. From R2000 to before
    // R2010 it stands here; before R2000 it comes only after the extended data and the picture.
    sizeAt = data.tell();
    if (version >= OdDb::kR2000) data.rl(0);
  }
  data.h(0, o.handle());
  writeExtendedData(o);

  auto* entity = o.objectId().get<OdDbEntity>();
  if (entity) {
    const OdBinaryData& picture = entity->rare().proxyGraphics;
    // Only entities have this flag; for other objects not even a false bit may be written, or
    // every later field would be shifted.
    data.b(!picture.isEmpty());
    if (!picture.isEmpty()) {
      if (version >= OdDb::kR2010) {
        data.bll(uint64_t(picture.size()));
      } else {
        data.rl(uint32_t(picture.size()));
      }
      data.bytes(picture.getPtr(), uint64_t(picture.size()));
    }
  }
  if (version < OdDb::kR2000) {
    sizeAt = data.tell();
    data.rl(0);
  }
  if (entity) {
    OdDwgLinks none;
    const auto links = links_.find(o.objectId().stub());
    odDwgEntityFields(fields_, *entity, roots_, links == links_.end() ? none : links->second);
  } else {
    odDwgObjectFields(fields_, o);
  }
  const OdDbForeignData* foreign = o.foreign();
  if (foreign)
    writeForeign(*foreign, type);
  else
    o.fields(fields_);
  // Foreign data taken from R2007 or later already bring their strings along, so no second string
  // part may be added behind them.
  const bool hasOwnStrings = foreign && foreign->version >= OdDb::kR2007;
  if (version >= OdDb::kR2007 && !hasOwnStrings) fields_.endStrings();
  // Must come after endStrings and before the handles are appended: the size counts the bits up to
  // the first handle.
  if (version < OdDb::kR2010) data.patchRl(sizeAt, uint32_t(data.tell()));
  data.append(fields_.handles);
  // References end with the last byte: the room behind them counts as theirs.
  const uint64_t handleBits = data.bytes().size() * 8 - (data.tell() - fields_.handles.tell());
  // With 100 bits of data and 30 of handles, tell is 130 and the record fills 17 bytes, or 136
  // bits. handleBits is then 136 - 100 = 36.
  odWriteDwgRecord(out, data.bytes(), handleBits, version);
}

std::vector<uint8_t> Writer::write(bool withThumbnail) {
  // These steps may still change the database, so the roots and the save list are taken after
  // them.
  db_.initialize();
  odPrepareDwgInfo(db_, file_.release);
  odAddDwgUsualObjects(db_, file_.release);
  findRoots();
  const OdDwgViewportHeaders headers(db_, file_.release);
  roots_.viewportHeaders = headers.table();
  const OdDbSaveList list(fields_,
                          [this](const OdRxClass& c) { return isBuiltIn(c, file_.release); });
  if (file_.release < OdDb::kR2004) linkChains();
  OdByteWriter objects;
  // Written ahead of the objects, so it counts in their offsets: from R2004 the first object
  // starts at 4, not at 0.
  if (file_.release >= OdDb::kR2004) objects.u32(0x0DCA);
  std::vector<OdDwgMapEntry> map;
  for (OdDbObject* object : list.all()) {
    const size_t start = objects.tell();
    try {
      writeObject(*object, typeOf(*object, list), objects);
      // The entry is added only after the object is complete. If writeObject throws, the buffer is
      // cut back to start, so a failed object leaves neither bytes nor an entry, and the next one
      // takes its place.
      map.push_back({object->handle(), start});
    } catch (const OdError& e) {
      objects.bytes.resize(start);
      db_.messages.push_back(QStringLiteral("The object %1 (%2) can't be saved: %3")
                                 .arg(object->handle(), 0, 16)
                                 .arg(object->isA()->name(), e.description()));
    }
  }
  // Read this late so that handles given out in the steps above lie below the seed.
  roots_.seed = db_.handseed();
  odWriteDwgInfo(file_, db_, map.size(), withThumbnail);
  file_.add(OdDwgSection::kClasses, odWriteDwgClasses(file_, db_, db_.classes));
  file_.add(OdDwgSection::kHeader, odWriteDwgHeader(file_, db_, roots_));
  // Asked for once the info, classes and header are in file_. Until here the offsets count from
  // the start of the object buffer; they must be shifted before the map is encoded.
  const uint64_t start = odDwgObjectsStart(file_);
  for (OdDwgMapEntry& entry : map) entry.offset += start;
  file_.add(OdDwgSection::kObjects, std::move(objects.bytes));
  file_.add(OdDwgSection::kHandles, odWriteDwgObjectMap(map));
  // These handles carry no labels, so their order matters: the seed, the tables in the order of
  // OdDbFields::Table, then the four below.
  file_.rootHandles = {roots_.seed};
  for (OdDbObjectId table : roots_.tables) file_.rootHandles.push_back(table.handle());
  for (OdDbObjectId id :
       {roots_.viewportHeaders, roots_.namedObjects, roots_.multilineStyles, roots_.groups})
    file_.rootHandles.push_back(id.handle());
  return odWriteDwgFile(file_);
}

}  // namespace

// Setting the lowest bit turns the even number of a release into its odd one, so the later
// comparisons see a single number for each release.
void odWriteDwg(OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version,
                bool withThumbnail) {
  // Both numbers of a release mean the same files.
  if (version == OdDb::kR2000 - 1 || version >= OdDb::kR2004 - 1)
    version = OdDb::DwgVersion(version | 1);
  if (version == OdDb::kR12) {
    const std::vector<uint8_t> bytes = odWriteDwgR12(db);
    return stream->putBytes(bytes.data(), bytes.size());
  }
  if (!odDwgReleaseTag(version))
    throw OdError(
        "DWG files of this release can't be written; choose R12, R13, the final R14 or a later one",
        eNotSupportedInApi);
  const std::vector<uint8_t> bytes = Writer(db, version).write(withThumbnail);
  // The stream is touched only when the whole file is ready; an error raised while building it
  // leaves the stream as it was.
  stream->putBytes(bytes.data(), bytes.size());
}
