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
#include "kit/database/OdDbStandIns.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgCommon.h"
#include "kit/dwg/OdDwgHeader.h"
#include "kit/dwg/OdDwgInfo.h"
#include "kit/dwg/OdDwgObjectMap.h"
#include "kit/dwg/OdDwgTypes.h"
#include "kit/dwg/OdDwgValues.h"
#include "kit/runtime/OdTimeStamp.h"

namespace {

// The objects that R13 and R14 know beside those with a fixed number. Layouts, and entities of
// later classes, are written to their files all the same: newer programs find them there.
constexpr const char* kOldClasses[] = {
    "AcDbDictionaryVar",   "AcDbRasterImageDef", "AcDbRasterImageDefReactor",
    "AcDbRasterVariables", "AcDbSortentsTable",  "AcDbSpatialFilter",
    "AcDbXrecord",         "AcDbIdBuffer",       "AcDbLayerIndex",
    "AcDbSpatialIndex",    "AcDbLayout"};

bool isViewportHeader(int dwgType) {
  return dwgType == kDwgViewportHeaders || dwgType == kDwgViewportHeaders + 1;
}

OdString nameOf(const OdDbObject& o) {
  return o.foreign() ? o.foreign()->className : o.isA()->name();
}

class Writer {
 public:
  Writer(OdDbDatabase& db, OdDb::DwgVersion version) : db_(db), fields_(&db, version) {
    fields_.roots = &roots_;
    file_.release = version;
    file_.maintenance = odDwgMaintenance(version);
    file_.codePage = db.codePage();
  }
  std::vector<uint8_t> write(bool withThumbnail);

 private:
  void completeMarks();
  void completeMaterials();
  void findRoots();
  OdDbObjectId viewportHeaders();
  void dropEmptied(std::vector<std::pair<OdDbObject*, int>>& all);
  void linkChains();
  void link(std::vector<OdDbObjectId> ids);
  // The number of the object's class in this file; 0 when the release can't hold it.
  int typeOf(const OdDbObject& o);
  int classNumber(const OdString& cppName, const OdString& dxfName, const OdRxClass* type,
                  bool isEntity);
  void writeObject(OdDbObject& o, int type, OdByteWriter& out);
  void writeExtendedData(const OdDbObject& o);
  void writeForeign(const OdDbForeignData& foreign, int type);

  OdDbDatabase& db_;
  OdDwgFieldWriter fields_;
  OdDwgFile file_;
  OdDwgRoots roots_;
  std::vector<OdDbClassEntry> classes_;
  OdDbStandIns standIns_;
  std::unordered_map<const OdRxClass*, const OdDwgFixedType*> fixedTypes_;  // null for none
  std::unordered_map<OdDbStub*, OdDwgLinks> links_;
};

double now() {
  const QDateTime time = QDateTime::currentDateTimeUtc();
  return OdTimeStamp{uint32_t(time.date().toJulianDay()),
                     uint32_t(time.time().msecsSinceStartOfDay())}
      .toDays();
}

// Objects know those that want to hear of their changes.
void completeReactors(const OdDbObject& o) {
  const auto tell = [&](OdDbObjectId id, OdDbObjectId listener) {
    if (auto* object = id.get<OdDbObject>()) object->addPersistentReactor(listener);
  };
  if (const auto* dictionary = dynamic_cast<const OdDbDictionary*>(&o)) {
    for (const OdDbDictionary::Entry& e : dictionary->entries())
      if (const auto* entry = e.id.get<OdDbObject>(); entry && entry->ownerId() == o.objectId())
        tell(e.id, o.objectId());
  } else if (const auto* leader = dynamic_cast<const OdDbMLeader*>(&o)) {
    tell(leader->style, o.objectId());
  } else if (const auto* hatch = dynamic_cast<const OdDbHatch*>(&o);
             hatch && hatch->associative()) {
    for (int i = 0; i < hatch->numLoops(); ++i)
      for (OdDbObjectId source : hatch->getLoopAt(i).sources) tell(source, o.objectId());
  }
}

// What a file states although it follows from the objects: marks at either end of a block and
// behind the parts of an entity, the references to a block and its kind, who listens to whom, and
// the applications that extended data name.
void Writer::completeMarks() {
  std::unordered_map<OdDbStub*, std::vector<OdDbObjectId>> references;
  for (OdDbObjectId id : db_.allObjects()) {
    OdDbObject* o = id.stub()->object;
    if (o->isErased()) continue;
    const auto complete = [&](OdDbObjectId& mark, const OdDbEntityPtr& fresh) {
      if (!mark.isValid() || mark.isErased()) mark = db_.addObject(fresh, id);
    };
    completeReactors(*o);
    if (auto* block = id.get<OdDbBlockTableRecord>()) {
      complete(block->beginId, odNew<OdDbBlockBegin>());
      complete(block->endId, odNew<OdDbBlockEnd>());
    } else if (OdDbSubObjects* sub = o->subObjects(); sub && !sub->ids.empty()) {
      complete(sub->end, odNew<OdDbSequenceEnd>());
    }
    for (OdResBufPtr item = o->xDataToSave(file_.release); item; item = item->next())
      if (item->restype() == 1001) db_.getRegisteredApp(item->getString());
    if (auto* reference = id.get<OdDbBlockReference>())
      references[reference->blockTableRecord().stub()].push_back(id);
  }
  db_.table(OdDbFields::kBlocks)->forEach<OdDbBlockTableRecord>([&](OdDbBlockTableRecord& block) {
    block.references = references[block.objectId().stub()];
    bool hasAttributes = false;
    block.forEachEntity([&](const OdDbEntity& e) {
      hasAttributes |= e.isKindOf(OdDbAttributeDefinition::rxClass());
    });
    int flags = block.blockFlags() &
                ~(OdDbBlockTableRecord::kAnonymous | OdDbBlockTableRecord::kHasAttributes);
    if (block.getName().startsWith('*') && odDbUnnumbered(block.getName()).size() == 2)
      flags |= OdDbBlockTableRecord::kAnonymous;
    if (hasAttributes) flags |= OdDbBlockTableRecord::kHasAttributes;
    block.setBlockFlags(flags);
  });
}

// Drawings have had materials since 2004. Since 2007 every layer names one, and new entities get
// another.
void Writer::completeMaterials() {
  if (file_.release < OdDb::kR2004) return;
  db_.dictionaryNamed("ACAD_COLOR");
  OdDbDictionary* materials = db_.dictionaryNamed("ACAD_MATERIAL");
  for (const char* name : {"ByBlock", "ByLayer", "Global"}) {
    if (materials->getAt(name).get<OdDbObject>()) continue;
    const auto material = odNew<OdDbMaterial>();
    material->name = name;
    for (auto* map : {&material->diffuseMap, &material->specularMap, &material->reflectionMap,
                      &material->opacityMap, &material->bumpMap, &material->refractionMap})
      map->projection = OdDbMaterial::Map::kBox;
    material->refractionMap.source = OdDbMaterial::Map::kScene;
    materials->setAt(name, material);
  }
  if (!fields_.holds(db_.header().CMATERIAL))
    db_.rawHeader().CMATERIAL = materials->getAt("ByLayer");
  db_.table(OdDbFields::kLayers)->forEach<OdDbLayerTableRecord>([&](OdDbLayerTableRecord& layer) {
    if (!fields_.holds(layer.materialId())) layer.setMaterialId(materials->getAt("Global"));
  });
}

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
  if (file_.release < OdDb::kR2004) roots_.viewportHeaders = viewportHeaders();
}

// Before 2004 drawings have one more table, which describes the viewports of sheets once more. An
// empty one will do: programs that want it make it anew.
OdDbObjectId Writer::viewportHeaders() {
  for (OdDbObjectId id : db_.allObjects())
    if (auto* proxy = id.get<OdDbProxyObject>())
      if (proxy->foreign()->dwgType == kDwgViewportHeaders &&
          proxy->foreign()->version == file_.release)
        return id;
  OdSmartPtr<OdDbProxyObject> table = odNew<OdDbProxyObject>();
  OdDbForeignData& data = *table->foreign();
  data.dwgType = kDwgViewportHeaders;
  data.version = file_.release;
  OdDwgBitWriter noEntries;
  noEntries.bl(0);
  data.bits = noEntries.tell();
  data.data = noEntries.take();
  return db_.addObject(table, {});
}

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
    OdDbObject* o = id.stub()->object;
    if (o->isErased()) continue;
    if (auto* block = dynamic_cast<OdDbBlockTableRecord*>(o)) {
      std::vector<OdDbObjectId> entities = block->entities();
      entities.erase(std::remove_if(entities.begin(), entities.end(),
                                    [&](auto id) { return !fields_.holds(id); }),
                     entities.end());
      block->firstInChain = entities.empty() ? OdDbObjectId() : entities.front();
      block->lastInChain = entities.empty() ? OdDbObjectId() : entities.back();
      link(entities);
    } else if (const OdDbSubObjects* sub = o->subObjects()) {
      link(sub->ids);
    }
  }
}

int Writer::classNumber(const OdString& cppName, const OdString& dxfName, const OdRxClass* type,
                        bool isEntity) {
  int next = kDwgFirstClass;
  for (OdDbClassEntry& c : classes_) {
    if (c.cppName == cppName) {
      ++c.instances;
      return c.number;
    }
    next = std::max(next, c.number + 1);
  }
  OdDbClassEntry fresh;
  fresh.number = next;
  fresh.cppName = cppName;
  fresh.dxfName = dxfName;
  fresh.appName = type && !type->appName.isEmpty() ? type->appName : OdString("ObjectDBX Classes");
  if (type) {
    fresh.proxyFlags = type->proxyFlags;
    fresh.dwgVersion = type->dwgVersion;
    fresh.maintenanceVersion = type->maintenanceVersion;
  }
  if (!fresh.dwgVersion) fresh.dwgVersion = OdDb::kR2000 - 1;
  fresh.isEntity = isEntity;
  fresh.instances = 1;
  classes_.push_back(fresh);
  return next;
}

int Writer::typeOf(const OdDbObject& o) {
  const bool isEntity = o.isKindOf(OdDbEntity::rxClass());
  if (const OdDbForeignData* foreign = o.foreign()) {
    if (foreign->dwgType) return foreign->version == file_.release ? foreign->dwgType : 0;
    const int number = classNumber(foreign->className, foreign->dxfName, nullptr, isEntity);
    if (foreign->version == file_.release && !foreign->isProxy) return number;
    return file_.release < OdDb::kR2000 ? 0 : isEntity ? kDwgProxyEntity : kDwgProxyObject;
  }
  const OdRxClass* type = o.saveAs(fields_);
  standIns_.note(o, type);
  const auto [known, isNew] = fixedTypes_.try_emplace(type);
  if (isNew) known->second = odDwgFixedType(odDwgFixedNumber(type->name().toLatin1()));
  const OdDwgFixedType* fixed = known->second;
  if (fixed && file_.release >= fixed->since) return fixed->number;
  if (type->dxfName.isEmpty()) return 0;
  if (file_.release < OdDb::kR2000 && !isEntity &&
      std::none_of(std::begin(kOldClasses), std::end(kOldClasses),
                   [&](const char* c) { return type->name() == c; }))
    return 0;
  return classNumber(type->name(), type->dxfName, type, isEntity);
}

void Writer::writeExtendedData(const OdDbObject& o) {
  for (OdResBufPtr item = o.xDataToSave(file_.release); item;) {
    const OdDbObjectId application = db_.getRegisteredApp(item->getString());
    const OdResBufPtr first = item->next();
    OdResBufPtr last = item;
    while (last->next() && last->next()->restype() != 1001) last = last->next();
    const OdResBufPtr rest = last->next();
    last->setNext(nullptr);
    const std::vector<uint8_t> bytes = odWriteDwgExtendedData(first, db_, file_.release);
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
  fields_.data.bs(0);
}

void Writer::writeForeign(const OdDbForeignData& foreign, int type) {
  if (type == kDwgProxyEntity || type == kDwgProxyObject) {
    for (const OdDbClassEntry& c : classes_)
      if (c.cppName == foreign.className) fields_.data.bl(c.number);
    fields_.data.bl(foreign.version);
    if (file_.release >= OdDb::kR2018) fields_.data.bl(0);
    fields_.data.b(false);  // the data are as in a DWG file
  }
  fields_.data.append(foreign.data.data(), foreign.bits);
  for (const OdDbForeignData::Reference& r : foreign.references)
    fields_.ref(r.id, OdDbFields::Ref(r.kind));
}

void Writer::writeObject(OdDbObject& o, int type, OdByteWriter& out) {
  OdDwgBitWriter& data = fields_.data;
  fields_.clear();
  uint64_t sizeAt = 0;
  const OdDb::DwgVersion version = file_.release;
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
    sizeAt = data.tell();
    if (version >= OdDb::kR2000) data.rl(0);
  }
  data.h(0, o.handle());
  writeExtendedData(o);

  auto* entity = o.objectId().get<OdDbEntity>();
  if (entity) {
    const OdBinaryData& picture = entity->rare().proxyGraphics;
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
    odDwgEntityFields(fields_, *entity, roots_, links_[o.objectId().stub()]);
  } else {
    odDwgObjectFields(fields_, o);
  }
  const OdDbForeignData* foreign = o.foreign();
  if (foreign)
    writeForeign(*foreign, type);
  else
    o.fields(fields_);
  const bool hasOwnStrings = foreign && foreign->version >= OdDb::kR2007;
  if (version >= OdDb::kR2007 && !hasOwnStrings) fields_.endStrings();
  if (version < OdDb::kR2010) data.patchRl(sizeAt, uint32_t(data.tell()));
  data.append(fields_.handles);
  // References end with the last byte: the room behind them counts as theirs.
  const uint64_t handleBits = data.bytes().size() * 8 - (data.tell() - fields_.handles.tell());
  odWriteDwgRecord(out, data.bytes(), handleBits, version);
}

// Nobody misses what every drawing has by itself: viewport headers, and a list of plot styles that
// holds only the usual one.
bool isMissed(const OdDbObject& o) {
  if (o.foreign()) return !isViewportHeader(o.foreign()->dwgType);
  const auto* list = dynamic_cast<const OdDbDictionaryWithDefault*>(&o);
  if (!list) list = o.ownerId().get<OdDbDictionaryWithDefault>();
  return !list || list->entries().size() > 1;
}

// Dictionaries all of whose entries are left out mean nothing to the release either.
void Writer::dropEmptied(std::vector<std::pair<OdDbObject*, int>>& all) {
  if (fields_.leftOut.empty()) return;
  const auto isEmptied = [&](const std::pair<OdDbObject*, int>& item) {
    const auto* dictionary = dynamic_cast<OdDbDictionary*>(item.first);
    if (!dictionary || dictionary->entries().empty()) return false;
    for (const OdDbDictionary::Entry& e : dictionary->entries())
      if (fields_.holds(e.id)) return false;
    return fields_.leftOut.insert(item.first->objectId().stub()).second;
  };
  all.erase(std::remove_if(all.begin(), all.end(), isEmptied), all.end());
}

std::vector<uint8_t> Writer::write(bool withThumbnail) {
  db_.initialize();
  if (db_.header().TDCREATE == 0)  // a drawing that was in no file yet
    db_.rawHeader().TDCREATE = db_.rawHeader().TDUPDATE = now();
  odPrepareDwgInfo(db_, file_.release);
  for (OdDbClassEntry c : db_.classes) {
    c.instances = 0;
    classes_.push_back(c);
  }
  completeMaterials();
  completeMarks();
  findRoots();

  std::vector<std::pair<OdDbObject*, int>> all;  // with the number of their class
  std::map<OdString, int> lost;
  for (OdDbObjectId id : db_.allObjects()) {
    OdDbObject* o = id.stub()->object;
    if (o->isErased()) continue;
    if (const int type = typeOf(*o)) {
      all.push_back({o, type});
    } else {
      fields_.leftOut.insert(id.stub());
      if (isMissed(*o)) ++lost[nameOf(*o)];
    }
  }
  dropEmptied(all);
  if (file_.release < OdDb::kR2004) linkChains();
  OdByteWriter objects;
  if (file_.release >= OdDb::kR2004) objects.u32(0x0DCA);
  std::vector<OdDwgMapEntry> map;
  for (const auto& [object, type] : all) {
    const size_t start = objects.tell();
    try {
      writeObject(*object, type, objects);
      map.push_back({object->handle(), start});
    } catch (const OdError& e) {
      objects.bytes.resize(start);
      db_.messages.push_back(QStringLiteral("The object %1 (%2) can't be saved: %3")
                                 .arg(object->handle(), 0, 16)
                                 .arg(nameOf(*object), e.description()));
    }
  }
  standIns_.report(db_);
  if (!lost.empty()) {
    QStringList names;
    for (const auto& [name, count] : lost) names << QStringLiteral("%1 %2").arg(count).arg(name);
    db_.messages.push_back("This release can't hold, so they were left out: " + names.join(", "));
  }

  roots_.seed = db_.handseed();
  odWriteDwgInfo(file_, db_, map.size(), withThumbnail);
  file_.add(OdDwgSection::kClasses, odWriteDwgClasses(file_, db_, classes_));
  file_.add(OdDwgSection::kHeader, odWriteDwgHeader(file_, db_, roots_));
  const uint64_t start = odDwgObjectsStart(file_);
  for (OdDwgMapEntry& entry : map) entry.offset += start;
  std::sort(map.begin(), map.end(), [](auto& a, auto& b) { return a.handle < b.handle; });
  file_.add(OdDwgSection::kObjects, std::move(objects.bytes));
  file_.add(OdDwgSection::kHandles, odWriteDwgObjectMap(map));
  file_.rootHandles = {roots_.seed};
  for (OdDbObjectId table : roots_.tables) file_.rootHandles.push_back(table.handle());
  for (OdDbObjectId id :
       {roots_.viewportHeaders, roots_.namedObjects, roots_.multilineStyles, roots_.groups})
    file_.rootHandles.push_back(id.handle());
  return odWriteDwgFile(file_);
}

}  // namespace

void odWriteDwg(OdDbDatabase& db, OdStreamBuf* stream, OdDb::DwgVersion version,
                bool withThumbnail) {
  // Both numbers of a release mean the same files.
  if (version == OdDb::kR2000 - 1 || version >= OdDb::kR2004 - 1)
    version = OdDb::DwgVersion(version | 1);
  if (!odDwgReleaseTag(version))
    throw OdError(
        "DWG files of this release can't be written; choose R13, the final R14 or a later one",
        eNotSupportedInApi);
  const std::vector<uint8_t> bytes = Writer(db, version).write(withThumbnail);
  stream->putBytes(bytes.data(), bytes.size());
}
