/*
 * Keeps a drawing's objects in pages of stubs found by handle, and completes, reads and writes the
 * drawing around them. An object id points to a stub, so stubs stay in place for the database's
 * life while objects come and go in them. addObject() takes one reference, which removeObject() or
 * the destructor gives back. Reading picks a registered format by the first bytes; writing picks
 * one by type and brings the drawing up to date first. Tables, records, dictionaries and header
 * variables build on each other, so initialize() makes them in that order.
 */
#include "kit/database/OdDbDatabase.h"

#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbLaterVariables.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbMPolygon.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbXref.h"
#include "kit/runtime/OdDbHostAppServices.h"
#include "kit/runtime/OdRxEvent.h"
#include "kit/runtime/OdTimeStamp.h"

ODRX_DEFINE(OdDbDatabase)

static constexpr OdDbHandle kLastHandle = ~OdDbHandle(0);

OdDbDatabase::~OdDbDatabase() {
  odrxFireDatabaseToBeDestroyed(this);
  for (auto& [number, page] : pages_)
    for (OdDbStub& stub : page->stubs)
      if (OdDbObject* o = stub.object) {
        o->stub_ = nullptr;  // whoever still holds it holds a free-standing object
        stub.object = nullptr;
        o->release();
      }
}

// A handle splits into page and slot: 70 lies in page 2, slot 6, and making it moves the seed to
// at least 71. A slot counts as known once its database is set, even with no object in it, so an
// id can be handed out before its object arrives.
OdDbObjectId OdDbDatabase::getOdDbObjectId(OdDbHandle handle, bool create) {
  if (handle == 0) return {};
  auto at = pages_.find(handle / kPageSize);
  if (at == pages_.end()) {
    if (!create) return {};
    at = pages_.emplace(handle / kPageSize, std::make_unique<Page>()).first;
  }
  OdDbStub& stub = at->second->stubs[handle % kPageSize];
  if (!stub.database) {
    if (!create) return {};
    stub.handle = handle;
    stub.database = this;
    // The highest handle can't be raised by one without wrapping to 0, so the seed stops there and
    // freeHandle() turns to the gaps.
    seed_ = std::max(seed_, handle == kLastHandle ? handle : handle + 1);
  }
  return OdDbObjectId(&stub);
}

// Where a file leaves no room above its handles, the gaps between them are filled.
OdDbHandle OdDbDatabase::freeHandle() {
  if (seed_ != kLastHandle) return seed_;
  while (getOdDbObjectId(lowestGap_)) ++lowestGap_;
  // The gap isn't marked as used here; that happens when addObject() makes the id. The search only
  // moves upwards and goes on where the last one ended.
  return lowestGap_;
}

OdDbObjectId OdDbDatabase::unnumberedId() {
  // A handle divided by the page size can't reach kUnnumbered, so these pages don't collide with
  // numbered ones. The stub gets its handle in numberNow().
  std::unique_ptr<Page>& page = pages_[kUnnumbered + unnumbered_ / kPageSize];
  if (!page) page = std::make_unique<Page>();
  OdDbStub& stub = page->stubs[unnumbered_++ % kPageSize];
  stub.database = this;
  return OdDbObjectId(&stub);
}

// Moves each unnumbered page, whole, to a free page number and derives the handles from it. The
// stubs keep their addresses, so ids handed out earlier remain good. With the seed at 47 and pages
// from 2 on free, the first page covers handles 64 to 95 and the seed becomes 96.
void OdDbDatabase::numberNow() {
  numbersLater_ = false;
  // Two pages of slack cover the rest of the seed's own page, which is skipped, and the unused end
  // of the last page. Without that room, free pages are sought from 1 upwards.
  const bool hasRoomAbove = kLastHandle - seed_ > unnumbered_ + 2 * kPageSize;
  OdDbHandle number = hasRoomAbove ? seed_ / kPageSize : 0;
  for (OdDbHandle from = kUnnumbered; auto page = pages_.extract(from); ++from) {
    do ++number;
    while (pages_.count(number));
    for (OdDbHandle i = 0; i < kPageSize; ++i)
      if (OdDbStub& stub = page.mapped()->stubs[i]; stub.database)
        stub.handle = number * kPageSize + i;
    page.key() = number;
    pages_.insert(std::move(page));
    setHandseed((number + 1) * kPageSize);
  }
  unnumbered_ = 0;
}

OdDbObjectId OdDbDatabase::addObject(const OdDbObjectPtr& object, OdDbObjectId owner,
                                     OdDbHandle handle) {
  if (object->database()) throw OdError(eAlreadyInDb);
  const OdDbObjectId id = handle          ? getOdDbObjectId(handle, true)
                          : numbersLater_ ? unnumberedId()
                                          : getOdDbObjectId(freeHandle(), true);
  // A known id without an object passes: that is how an object arrives after others have referred
  // to its handle. The refusal comes before the object is touched.
  if (id.isValid()) throw OdError(eHandleInUse);
  object->addRef();
  id.stub()->object = object.get();
  object->stub_ = id.stub();
  object->owner_ = owner;
  const OdRxClass* const type = object->isA();
  if (std::find(types_.begin(), types_.end(), type) == types_.end()) types_.push_back(type);
  // Parts that were attached while the object was free-standing join now, owned by it. The
  // exchange empties the loose list first, so no part is added twice.
  if (OdDbSubObjects* parts = object->subObjects())
    for (const OdDbObjectPtr& part : std::exchange(parts->loose, {}))
      parts->ids.push_back(addObject(part, id));
  return id;
}

void OdDbDatabase::removeObject(OdDbObjectId id) {
  if (!id.isValid() || id.database() != this) return;
  OdDbObject* o = id.stub()->object;
  // Parts go first, and the release below comes last because it may destroy the object. The stub
  // stays in its page, so ids kept elsewhere still point at a stub, only one without an object.
  if (OdDbSubObjects* parts = o->subObjects()) {
    for (OdDbObjectId part : parts->ids) removeObject(part);
    removeObject(parts->end);
    parts->ids.clear();
    parts->end = {};
  }
  o->stub_ = nullptr;
  id.stub()->object = nullptr;
  o->release();
}

bool OdDbDatabase::hadAny(const OdRxClass* type) const {
  return std::any_of(types_.begin(), types_.end(),
                     [type](const OdRxClass* own) { return own->isDerivedFrom(type); });
}

void OdDbDatabase::completeObjects() {
  const bool mayHideColors = version_ <= OdDb::kR2000;
  // Leaders had no arrow of their own.
  if (version_ < OdDb::kR2000) header_.DIMLDRBLK = header_.DIMBLK;
  // The list is a snapshot, so objects may come and go during the walk; the stubs of removed ones
  // are still there to be tested.
  for (const OdDbObjectId id : allObjects()) {
    OdDbObject* const object = id.stub()->object;
    if (!object) continue;  // a mesh took it over
    object->afterLoad();
    if (mayHideColors) odDbTakeTrueColor(*object);
  }
}

std::vector<OdDbObjectId> OdDbDatabase::allObjects() const {
  std::vector<std::pair<OdDbHandle, Page*>> pages;
  pages.reserve(pages_.size());
  for (const auto& [number, page] : pages_) pages.emplace_back(number, page.get());
  // Page numbers are unique, so the pointers never decide the order. Pages of unnumbered objects
  // sort behind the others.
  std::sort(pages.begin(), pages.end());
  std::vector<OdDbObjectId> all;
  all.reserve(pages.size() * kPageSize);
  for (const auto& [number, page] : pages)
    for (OdDbStub& stub : page->stubs)
      if (stub.object) all.push_back(OdDbObjectId(&stub));
  return all;
}

OdDbSymbolTable* OdDbDatabase::table(OdDbFields::Table table) const {
  return tables_[table].get<OdDbSymbolTable>();
}

OdDbSymbolTable* OdDbDatabase::createTable(OdDbFields::Table kind, OdDbHandle handle) {
  tables_[kind] = addObject(OdRxClass::find(odDbTableKind(kind).table)->create(), {}, handle);
  return table(kind);
}

OdDbObjectId OdDbDatabase::recordNamed(OdDbFields::Table kind, const OdString& name) {
  OdDbSymbolTable* t = table(kind);
  if (!t) t = createTable(kind);
  if (const OdDbObjectId id = t->getAt(name)) return id;
  OdDbSymbolTableRecordPtr record = OdRxClass::find(odDbTableKind(kind).record)->create();
  record->setName(name);
  // What texts have whose style nobody describes.
  if (const auto style = OdDbTextStyleTableRecord::cast(record)) style->setFileName("txt");
  return t->add(record);
}

namespace {
OdDbObjectId recordOf(const OdDbDatabase& db, OdDbFields::Table kind, const char* name) {
  const OdDbSymbolTable* t = db.table(kind);
  return t ? t->getAt(name) : OdDbObjectId();
}
}  // namespace

OdDbObjectId OdDbDatabase::lastingRecord(OdDbObjectId& known, OdDbFields::Table kind,
                                         const char* name) const {
  // A remembered record is kept while it is present and not erased; its name isn't looked at
  // again.
  if (!known.isValid() || known.isErased()) known = recordOf(*this, kind, name);
  return known;
}

OdDbObjectId OdDbDatabase::getModelSpaceId() const {
  return lastingRecord(modelSpace_, OdDbFields::kBlocks, "*Model_Space");
}
OdDbObjectId OdDbDatabase::getPaperSpaceId() const {
  static const OdString kName("*Paper_Space");  // the sheets take it in turns
  // Here the name has to be checked as well: setCurrentLayout() passes it from one block to
  // another, and the remembered id would otherwise lead to the former sheet.
  const auto* known = paperSpace_.get<OdDbSymbolTableRecord>();
  if (!known || known->getName() != kName)
    paperSpace_ = recordOf(*this, OdDbFields::kBlocks, "*Paper_Space");
  return paperSpace_;
}
OdDbObjectId OdDbDatabase::getLayerZeroId() const {
  return lastingRecord(layerZero_, OdDbFields::kLayers, "0");
}
OdDbObjectId OdDbDatabase::getLinetypeByLayerId() const {
  return lastingRecord(byLayer_, OdDbFields::kLinetypes, "ByLayer");
}
OdDbObjectId OdDbDatabase::getLinetypeByBlockId() const {
  return lastingRecord(byBlock_, OdDbFields::kLinetypes, "ByBlock");
}
OdDbObjectId OdDbDatabase::getLinetypeContinuousId() const {
  return recordOf(*this, OdDbFields::kLinetypes, "Continuous");
}
OdDbObjectId OdDbDatabase::getTextStyleStandardId() const {
  return lastingRecord(standardStyle_, OdDbFields::kTextStyles, "Standard");
}
OdDbObjectId OdDbDatabase::getDimStyleStandardId() const {
  return recordOf(*this, OdDbFields::kDimStyles, "Standard");
}
OdDbObjectId OdDbDatabase::getPlotStyleNormalId() const {
  const OdDbDictionary* all = namedObjectsDictionary();
  const auto* styles = all ? all->getAt("ACAD_PLOTSTYLENAME").get<OdDbDictionary>() : nullptr;
  return styles ? styles->getAt("Normal") : OdDbObjectId();
}
OdDbObjectId OdDbDatabase::getRegisteredApp(const OdString& name) {
  return recordNamed(OdDbFields::kRegApps, name);
}

OdDbDictionary* OdDbDatabase::namedObjectsDictionary() const {
  return namedObjects_.get<OdDbDictionary>();
}

// An entry of that name that is no dictionary counts as missing. The named objects dictionary
// itself is made first when the drawing has none.
OdDbDictionary* OdDbDatabase::dictionaryNamed(const OdString& name) {
  if (!namedObjectsDictionary()) namedObjects_ = addObject(odNew<OdDbDictionary>(), {});
  OdDbDictionary* all = namedObjectsDictionary();
  if (OdDbDictionary* present = all->getAt(name).get<OdDbDictionary>()) return present;
  return all->setAt(name, odNew<OdDbDictionary>()).get<OdDbDictionary>();
}

OdDbDatabasePtr OdDbDatabase::create(Measurement measurement) {
  OdDbDatabasePtr db = odNew<OdDbDatabase>();
  db->initialize(measurement);
  return db;
}

// What other programs expect to find below the named objects dictionary.
void OdDbDatabase::addUsualObjects() {
  for (const char* name : {"ACAD_GROUP", "ACAD_PLOTSETTINGS"}) dictionaryNamed(name);
  OdDbDictionary* lines = dictionaryNamed("ACAD_MLINESTYLE");
  if (!lines->has("Standard")) {
    OdSmartPtr<OdDbMlineStyle> style = odNew<OdDbMlineStyle>();
    style->name = QStringLiteral("Standard");
    lines->setAt(style->name, style);
  }
  if (!header_.CMLSTYLE.isValid() || header_.CMLSTYLE.isErased())
    header_.CMLSTYLE = lines->getAt("Standard");
  // A drawing that has the Normal style already keeps its dictionary as it is. Otherwise the
  // dictionary must be one with a default entry, and Normal becomes that default.
  if (getPlotStyleNormalId()) return;
  OdDbDictionary* all = namedObjectsDictionary();
  const char name[] = "ACAD_PLOTSTYLENAME";
  if (!all->getAt(name).get<OdDbDictionaryWithDefault>())
    all->setAt(name, odNew<OdDbDictionaryWithDefault>());
  auto* plotStyles = all->getAt(name).get<OdDbDictionaryWithDefault>();
  plotStyles->setDefaultId(plotStyles->setAt("Normal", odNew<OdDbPlaceHolder>()));
}

void OdDbDatabase::initialize(Measurement measurement) {
  // Asked before the first table is made, since from then on there are pages and the drawing would
  // no longer look new. Only new drawings get the units and limits below; one that was read keeps
  // its own.
  const bool isNew = pages_.empty();
  for (int kind = 0; kind < OdDbFields::kTableCount; ++kind)
    if (!table(OdDbFields::Table(kind))) createTable(OdDbFields::Table(kind));
  for (const char* name : {"ByBlock", "ByLayer", "Continuous"})
    recordNamed(OdDbFields::kLinetypes, name);
  recordNamed(OdDbFields::kLayers, "0");
  recordNamed(OdDbFields::kTextStyles, "Standard");
  recordNamed(OdDbFields::kDimStyles, "Standard");
  recordNamed(OdDbFields::kRegApps, "ACAD");
  if (table(OdDbFields::kViewports)->records().empty())
    recordNamed(OdDbFields::kViewports, "*Active");

  // Replaces only ids that lead nowhere or to an erased record, so the current layer, styles and
  // line type of a drawing that was read survive.
  auto orElse = [](OdDbObjectId& id, OdDbObjectId usual) {
    if (!id.isValid() || id.isErased()) id = usual;
  };
  orElse(header_.CLAYER, getLayerZeroId());
  orElse(header_.CELTYPE, getLinetypeByLayerId());
  orElse(header_.TEXTSTYLE, getTextStyleStandardId());
  orElse(header_.DIMSTYLE, getDimStyleStandardId());
  orElse(header_.DIMTXSTY, getTextStyleStandardId());

  addUsualObjects();

  if (isNew) {
    header_.MEASUREMENT = measurement;
    if (measurement == kMetric) {
      header_.INSUNITS = 4;
      header_.LIMMAX = header_.PLIMMAX = {420, 297};
    }
  }
  // Both spaces, each with its layout.
  for (const auto& [block, name] :
       {std::pair("*Model_Space", "Model"), std::pair("*Paper_Space", "Layout1")}) {
    auto* record = recordNamed(OdDbFields::kBlocks, block).get<OdDbBlockTableRecord>();
    record->setName(block);  // Old drawings write it in capitals.
    if (record->getLayoutId().get<OdDbLayout>()) continue;
    OdDbDictionary* layouts = dictionaryNamed("ACAD_LAYOUT");
    OdSmartPtr<OdDbLayout> layout = odNew<OdDbLayout>();
    OdString free = name;
    // The usual name may belong to a layout of another block; then Layout2, Layout3 and so on are
    // tried.
    for (int n = 2; layouts->has(free); ++n) free = QStringLiteral("Layout%1").arg(n);
    layout->setLayoutName(free);
    layout->setBlockTableRecordId(record->objectId());
    // Counted before the insertion, so in a new drawing Model gets 0 and Layout1 gets 1.
    layout->setTabOrder(int(layouts->entries().size()));
    const bool isModel = record->objectId() == getModelSpaceId();
    if (isModel) {
      layout->plotFlags |= OdDbPlotSettings::kModelType;
      layout->plotType = 0;  // what the screen shows
      layout->insBase = header_.INSBASE;
    }
    // Before 2000 only the header says it.
    layout->limMin = isModel ? header_.LIMMIN : header_.PLIMMIN;
    layout->limMax = isModel ? header_.LIMMAX : header_.PLIMMAX;
    layout->extMin = isModel ? header_.EXTMIN : header_.PEXTMIN;
    layout->extMax = isModel ? header_.EXTMAX : header_.PEXTMAX;
    record->setLayoutId(layouts->setAt(free, layout));
  }
}

OdDbObjectId OdDbDatabase::createLayout(const OdString& name) {
  OdDbDictionary* layouts = dictionaryNamed("ACAD_LAYOUT");
  // Refused before anything is made, so no stray layout or block is left behind. Further down,
  // layout and block each get the other's id: setCurrentLayout() goes from layout to block,
  // initialize() from block to layout.
  if (layouts->has(name)) throw OdError_DuplicateRecordName(name);
  OdSmartPtr<OdDbLayout> layout = odNew<OdDbLayout>();
  layout->setLayoutName(name);
  layout->setTabOrder(int(layouts->entries().size()));
  const OdDbObjectId id = layouts->setAt(name, layout);
  const OdDbObjectId block = recordNamed(OdDbFields::kBlocks, freePaperSpaceName());
  layout->setBlockTableRecordId(block);
  block.get<OdDbBlockTableRecord>()->setLayoutId(id);
  return id;
}

OdString OdDbDatabase::freePaperSpaceName() const {
  const OdDbSymbolTable* blocks = table(OdDbFields::kBlocks);
  OdString name = "*Paper_Space";
  // With *Paper_Space taken, *Paper_Space0 is tried next, then *Paper_Space1. The block table must
  // exist.
  for (int n = 0; blocks->has(name); ++n) name = QStringLiteral("*Paper_Space%1").arg(n);
  return name;
}

void OdDbDatabase::renameLayout(OdDbObjectId id, const OdString& name) {
  OdDbDictionary* layouts = dictionaryNamed("ACAD_LAYOUT");
  OdSmartPtr<OdDbLayout> layout = id.safeOpenObject();
  const OdDbObjectId taken = layouts->getAt(name);
  // Finding the layout itself under the new name is no clash.
  if (!taken.isNull() && taken != id) throw OdError_DuplicateRecordName(name);
  // The old entry has to go while the layout still knows its old name, which is the key to it.
  layouts->remove(layout->getLayoutName());
  layouts->setAt(name, id);
  layout->setLayoutName(name);
}

void OdDbDatabase::setCurrentLayout(OdDbObjectId id) {
  const OdSmartPtr<OdDbLayout> layout = id.safeOpenObject();
  auto* block = layout->getBlockTableRecordId().get<OdDbBlockTableRecord>();
  if (!block) throw OdError(eSetActiveLayoutFailed);
  header_.TILEMODE = block->objectId() == getModelSpaceId();
  if (header_.TILEMODE || block->objectId() == getPaperSpaceId()) return;
  const OdString name = block->getName();
  // The blocks swap names by way of a free third one, so the two never share a name. A sheet
  // called *Paper_Space0 becomes, say, *Paper_Space1, the former block takes *Paper_Space0, and
  // the sheet ends as *Paper_Space.
  if (auto* former = getPaperSpaceId().get<OdDbBlockTableRecord>()) {
    block->setName(freePaperSpaceName());
    former->setName(name);
  }
  block->setName("*Paper_Space");
}

// One stock object, made at the first call, serves every database that has no services set.
OdDbHostAppServices& OdDbDatabase::appServices() const {
  static OdStaticRxObject<OdDbHostAppServices> stock;
  return services_ ? *services_ : stock;
}

// --- file formats

namespace {
// A static inside a function exists from the first call on, so formats can be registered during
// start-up whatever the order in which libraries are initialized.
std::vector<OdDbFileFormat>& formats() {
  static std::vector<OdDbFileFormat> all;
  return all;
}
}  // namespace

void odDbAddFileFormat(const OdDbFileFormat& format) {
  // The read function identifies a format, so registering it again changes nothing.
  for (const OdDbFileFormat& f : formats())
    if (f.read == format.read) return;
  formats().push_back(format);
}

void OdDbDatabase::readFile(OdStreamBuf* stream, bool recover, OdCodePageId codePage) {
  forcedCodePage_ = codePage;
  codePage_ = codePageFor(codePage_);
  header_.INSUNITS = 0;  // of a file that names no unit
  stream->rewind();
  // The formats are shown at most 4096 bytes; a shorter file is shown whole, an empty one as no
  // bytes at all.
  std::vector<uint8_t> start(std::min<uint64_t>(stream->length(), 4096));
  if (!start.empty()) stream->getBytes(start.data(), start.size());
  stream->rewind();
  // The first format that recognizes the bytes decides; if its reader raises, no other is tried.
  // The two calls after the reader work on the database it has filled, so they can't come earlier.
  for (const OdDbFileFormat& f : formats())
    if (f.recognizes(OdByteReader(start))) {
      f.read(*this, stream, recover);
      odDbTakeLaterVariables(*this);
      odDbLoadDictionaryVars(*this, f.type);
      return;
    }
  throw OdError(eUnknownFileType);
}

// Other programs show a dimension's block, not its points.
void OdDbDatabase::drawMissingDimensions() {
  if (!hadAny(OdDbDimension::rxClass())) return;
  // The walk goes over a snapshot of ids, so blocks added on the way don't disturb it.
  for (OdDbObjectId id : allObjects())
    if (auto* d = id.get<OdDbDimension>(); d && !d->dimBlockId().get<OdDbBlockTableRecord>())
      // The usual place is known when another program drew the dimension before.
      d->drawBlock(d->isUsingDefaultTextPosition() && !d->textPosition().isEqualTo(OdGePoint3d()));
}

// Of a drawing that was in no file yet.
static void setDates(OdDbHeader& header) {
  // A creation date that is already there stops this, so dates that were read, or set by an
  // earlier write, stay.
  if (header.TDCREATE != 0) return;
  const QDateTime now = QDateTime::currentDateTimeUtc();
  const OdTimeStamp stamp{uint32_t(now.date().toJulianDay()),
                          uint32_t(now.time().msecsSinceStartOfDay())};
  header.TDCREATE = header.TDUPDATE = header.TDUCREATE = header.TDUUPDATE = stamp.toDays();
}

void OdDbDatabase::writeFile(OdStreamBuf* stream, OdDb::SaveType type, OdDb::DwgVersion version,
                             bool withThumbnail) {
  for (const OdDbFileFormat& f : formats())
    if (f.type == type && f.write) {
      odrxFireBeginSave(this, stream->fileName());
      // These two are named objects because they must live until f.write() has returned; as
      // temporaries they would be gone before the next line.
      const OdDbUnloadedXrefs pathsAlone(*this);
      const OdDbExplodedMPolygons inPieces(*this);
      // Runs before the format's writer, so that the blocks drawn here are part of what it writes.
      drawMissingDimensions();
      setDates(header_);
      odDbStoreDictionaryVars(*this, type);
      odDbStoreLaterVariables(*this, version);
      return f.write(*this, stream, version, withThumbnail);
    }
  throw OdError(eNotSupportedInApi);
}
