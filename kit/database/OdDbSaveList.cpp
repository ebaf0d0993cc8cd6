#include "kit/database/OdDbSaveList.h"

#include <algorithm>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbLaterVariables.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbTable.h"
#include "kit/database/OdDbTableStyle.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbViewport.h"

namespace {

constexpr int kOwners = 20;  // one above the other; a damaged drawing may have a ring of them

// The first release that knows an entity. From 2000 on every kind has its place, known or not.
OdDb::DwgVersion firstRelease(const OdString& dxfName) {
  static const std::unordered_map<OdString, OdDb::DwgVersion> known = {
      {"LINE", OdDb::kR9},        {"POINT", OdDb::kR9},    {"CIRCLE", OdDb::kR9},
      {"ARC", OdDb::kR9},         {"TRACE", OdDb::kR9},    {"SOLID", OdDb::kR9},
      {"TEXT", OdDb::kR9},        {"SHAPE", OdDb::kR9},    {"INSERT", OdDb::kR9},
      {"ATTDEF", OdDb::kR9},      {"ATTRIB", OdDb::kR9},   {"POLYLINE", OdDb::kR9},
      {"VERTEX", OdDb::kR9},      {"SEQEND", OdDb::kR9},   {"DIMENSION", OdDb::kR9},
      {"3DFACE", OdDb::kR9},      {"BLOCK", OdDb::kR9},    {"ENDBLK", OdDb::kR9},
      {"VIEWPORT", OdDb::kR12},   {"ELLIPSE", OdDb::kR13}, {"SPLINE", OdDb::kR13},
      {"MTEXT", OdDb::kR13},      {"LEADER", OdDb::kR13},  {"TOLERANCE", OdDb::kR13},
      {"RAY", OdDb::kR13},        {"XLINE", OdDb::kR13},   {"3DSOLID", OdDb::kR13},
      {"REGION", OdDb::kR13},     {"BODY", OdDb::kR13},    {"MLINE", OdDb::kR13},
      {"LWPOLYLINE", OdDb::kR14}, {"HATCH", OdDb::kR14},   {"IMAGE", OdDb::kR14},
      {"OLE2FRAME", OdDb::kR14}};
  // An entity whose name isn't listed counts from 2000 on: an R14 file takes a HATCH, while a
  // WIPEOUT has to be simplified.
  const auto at = known.find(dxfName);
  return at == known.end() ? OdDb::kR2000 : at->second;
}

// The objects that R13 and R14 know, and layouts: newer programs find them in such files.
bool isOldObject(const OdString& className) {
  for (const char* known :
       {"AcDbDictionary", "AcDbGroup", "AcDbMlineStyle", "AcDbXrecord", "AcDbLayout",
        "AcDbDictionaryVar", "AcDbRasterImageDef", "AcDbRasterImageDefReactor",
        "AcDbRasterVariables", "AcDbSortentsTable", "AcDbSpatialFilter", "AcDbIdBuffer",
        "AcDbLayerIndex", "AcDbSpatialIndex"})
    if (className == QLatin1String(known)) return true;
  return false;
}

OdString nameOf(const OdDbObject& o) {
  return o.foreign() ? o.foreign()->className : o.isA()->name();
}

// Nobody misses what every drawing has by itself: headers of viewports, styles of views and tables,
// and a list of plot styles that holds only the usual one.
bool isMissed(const OdDbObject& o) {
  // Clearing the lowest bit catches two types at once, since 0x47 & ~1 is 0x46 as well.
  constexpr int kViewportHeaders = 0x46;
  if (o.isKindOf(OdDbVisualStyle::rxClass()) || o.isKindOf(OdDbTableStyle::rxClass())) return false;
  if (o.foreign()) return (o.foreign()->dwgType & ~1) != kViewportHeaders;
  // An object is judged by the list that it is or that owns it, so a list with a single entry goes
  // untold, and so does that entry.
  const auto* list = dynamic_cast<const OdDbDictionaryWithDefault*>(&o);
  if (!list) list = o.ownerId().get<OdDbDictionaryWithDefault>();
  return !list || list->entries().size() > 1;
}

bool isSheetItself(const OdDbEntity& e) {
  const auto* viewport = dynamic_cast<const OdDbViewport*>(&e);
  return viewport && viewport->number() == 1;
}

// Objects know those that want to hear of their changes.
void completeReactors(const OdDbObject& o) {
  const auto tell = [&](OdDbObjectId id) {
    if (auto* object = id.get<OdDbObject>()) object->addPersistentReactor(o.objectId());
  };
  if (const auto* dictionary = o.objectId().get<OdDbDictionary>()) {
    for (const OdDbDictionary::Entry& e : dictionary->entries())
      if (const auto* entry = e.id.get<OdDbObject>(); entry && entry->ownerId() == o.objectId())
        tell(e.id);
  } else if (const auto* leader = o.objectId().get<OdDbMLeader>()) {
    tell(leader->style);
  } else if (const auto* hatch = o.objectId().get<OdDbHatch>(); hatch && hatch->associative()) {
    for (int i = 0; i < hatch->numLoops(); ++i)
      for (OdDbObjectId source : hatch->getLoopAt(i).sources) tell(source);
  }
}

// What belongs to something that isn't in the file goes with it.
bool isOrphan(const OdDbObject& o) {
  // Climbs from the owner, not from the object itself, and stops at the first erased one. The
  // count ends the climb in a ring of owners, which then passes as no orphan.
  OdDbObjectId owner = o.ownerId();
  for (int i = 0; i < kOwners && owner.isValid() && !owner.isErased(); ++i)
    owner = owner.stub()->object->ownerId();
  return owner.isErased();
}

// A dictionary that has lost all of its entries.
bool isEmptied(const OdDbObject& o) {
  // A dictionary that had no entries to begin with stays; just one whose entries have all gone is
  // given up.
  const auto* dictionary = o.objectId().get<OdDbDictionary>();
  if (!dictionary || dictionary->entries().empty()) return false;
  const auto isLost = [](const OdDbDictionary::Entry& e) { return !e.id.get<OdDbObject>(); };
  return std::all_of(dictionary->entries().begin(), dictionary->entries().end(), isLost);
}

void completeFlags(OdDbBlockTableRecord& block, bool hasAttributes) {
  int flags = block.blockFlags() &
              ~(OdDbBlockTableRecord::kAnonymous | OdDbBlockTableRecord::kHasAttributes);
  // A block such as *U12 is anonymous, as two characters are left without the number, while
  // *Model_Space leaves more and isn't.
  if (block.getName().startsWith('*') && odDbUnnumbered(block.getName()).size() == 2)
    flags |= OdDbBlockTableRecord::kAnonymous;
  if (hasAttributes) flags |= OdDbBlockTableRecord::kHasAttributes;
  block.setBlockFlags(flags);
}

}  // namespace

// When this constructor has ended, the object counts as built for the language, so the destructor
// runs even if the public constructor throws later.
OdDbSaveList::OdDbSaveList(OdDbFields& file, std::function<bool(const OdRxClass&)> isBuiltIn, Empty)
    : file_(file), drawing_(*file.database()), isBuiltIn_(std::move(isBuiltIn)) {}

// Once the empty list is there, an exception leaves the drawing as it was.
OdDbSaveList::OdDbSaveList(OdDbFields& file, std::function<bool(const OdRxClass&)> isBuiltIn)
    : OdDbSaveList(file, std::move(isBuiltIn), Empty()) {
  drawing_.initialize();
  simplify();
  ofMeshes_.emplace(drawing_);
  // Comes before list(), which has to find the marks that are added here.
  complete();
  list();
  report();
}

OdDbSaveList::~OdDbSaveList() {
  ofMeshes_.reset();
  for (auto& [block, own] : ownLists_) block->swapEntities(own);
  for (OdDbObject* o : hidden_) o->erase(false);
  // Reviving an owner can revive its parts, so those that were erased before hiding are erased
  // again, and this has to come after the line above.
  for (OdDbObject* part : erasedParts_) part->erase();
  for (OdDbObjectId id : standIns_) drawing_.removeObject(id);
}

bool OdDbSaveList::hasEnd(const OdDbObject& o) {
  const auto* reference = dynamic_cast<const OdDbBlockReference*>(&o);
  return !reference || !reference->attributes().empty();
}

// The parts that are erased already have to be noted before the owner is erased, since afterwards
// they look like those that went with it.
void OdDbSaveList::hide(OdDbObject& o) {
  if (const OdDbSubObjects* parts = o.subObjects())
    for (OdDbObjectId id : parts->ids)
      if (id.isErased()) erasedParts_.push_back(id.stub()->object);
  o.erase();
  hidden_.push_back(&o);
}

// --- what the file knows

bool OdDbSaveList::knowsForeign(const OdDbObject& o) const {
  // A DWG file takes foreign data if they come from its own version, or from 2000 on if they have
  // no type number and countClass() can give them an entry. In DXF, bare groups from a 2010
  // drawing need a file of 2010 or later, and those from R12 one of R13.
  const OdDbForeignData& foreign = *o.foreign();
  if (file_.dwg())
    return foreign.version == file_.version() || (!foreign.dwgType && file_.since(OdDb::kR2000));
  // Data of a DWG file travel as a proxy's; groups only fit where they came from.
  return file_.since(foreign.data.empty() ? std::max(OdDb::kR13, drawing_.originalVersion())
                                          : OdDb::kR14);
}

// A class without a DXF name passes just as a symbol table. Objects other than entities pass
// before R13 too, because list() doesn't sort them out there; R13 and R14 hold records and the few
// that isOldObject() names.
bool OdDbSaveList::isKnown(const OdDbObject& o, const OdRxClass& savedAs) const {
  if (savedAs.dxfName.isEmpty()) return o.isKindOf(OdDbSymbolTable::rxClass());
  // Binary shapes of solids have had their place in DXF files since 2013.
  const auto* solid = dynamic_cast<const OdDbModelerGeometry*>(&o);
  if (file_.dxf() && solid && solid->isBinary() && !file_.since(OdDb::kR2013)) return false;
  if (o.isKindOf(OdDbEntity::rxClass())) return file_.since(firstRelease(savedAs.dxfName));
  return o.isKindOf(OdDbSymbolTableRecord::rxClass()) || file_.since(OdDb::kR2000) ||
         !file_.since(OdDb::kR13) || isOldObject(savedAs.name());
}

// Works out a class's traits from the first of its objects that comes along, so what goes in here
// must hold for the rest. The reference stays good while more classes come, because an
// unordered_map doesn't move its elements.
const OdDbSaveList::Kind& OdDbSaveList::kindOf(const OdDbObject& o) {
  if (lastKind_.first == o.isA()) return *lastKind_.second;
  const auto [at, isNew] = kinds_.try_emplace(o.isA());
  lastKind_ = {at->first, &at->second};
  if (!isNew) return at->second;
  Kind& kind = at->second;
  kind.isEntity = o.isKindOf(OdDbEntity::rxClass());
  kind.isRecord =
      o.isKindOf(OdDbSymbolTable::rxClass()) || o.isKindOf(OdDbSymbolTableRecord::rxClass());
  // complete() passes over such objects, so a class that completeReactors(), completeParts() or
  // complete() itself learns to handle must be kept out here.
  kind.isAlone = !o.subObjects() && !o.isKindOf(OdDbBlockTableRecord::rxClass()) &&
                 !o.isKindOf(OdDbDictionary::rxClass()) && !o.isKindOf(OdDbMLeader::rxClass()) &&
                 !o.isKindOf(OdDbHatch::rxClass()) &&
                 !o.isKindOf(OdDbAttributeDefinition::rxClass());
  // One solid may be binary and the next not, so solids, tables and foreign objects are asked one
  // by one.
  kind.isUniform = !o.foreign() && !o.isKindOf(OdDbModelerGeometry::rxClass()) &&
                   !o.isKindOf(OdDbTable::rxClass());
  // isKnown, isBuiltIn and dxfName keep their empty values then and mustn't be read.
  if (!kind.isUniform) return kind;
  const OdRxClass& savedAs = *o.saveAs(file_);
  kind.isKnown = isKnown(o, savedAs);
  kind.isBuiltIn = isBuiltIn_(savedAs);
  kind.dxfName = savedAs.dxfName.toLatin1();
  return kind;
}

bool OdDbSaveList::knows(const OdDbObject& o) {
  const Kind& kind = kindOf(o);
  return kind.isUniform ? kind.isKnown
         : o.foreign()  ? knowsForeign(o)
                        : isKnown(o, *o.saveAs(file_));
}

QByteArray OdDbSaveList::dxfNameOf(const OdDbObject& o) {
  const Kind& kind = kindOf(o);
  if (kind.isUniform) return kind.dxfName;
  const OdDbForeignData* foreign = o.foreign();
  if (foreign && !foreign->data.empty())
    return kind.isEntity ? "ACAD_PROXY_ENTITY" : "ACAD_PROXY_OBJECT";
  if (foreign && !foreign->dxfName.isEmpty()) return foreign->dxfName.toLatin1();
  return o.saveAs(file_)->dxfName.toLatin1();
}

// --- simpler entities

void OdDbSaveList::simplify() {
  int sheets = 0;
  drawing_.table(OdDbFields::kBlocks)->forEach<OdDbBlockTableRecord>([&](auto& block) {
    // R12 holds the model and the sheet that getPaperSpaceId() gives, R9 the model alone. Of three
    // filled sheets with that one among them, two are counted for R12 and three for R9.
    const bool isHeld = block.objectId() == drawing_.getModelSpaceId() ||
                        (block.objectId() == drawing_.getPaperSpaceId() && file_.since(OdDb::kR12));
    if (isHeld || !block.isLayout() || file_.since(OdDb::kR13)) return simplifyIn(block);
    bool isEmpty = true;
    block.forEachEntity([&](const OdDbEntity& e) { isEmpty = isEmpty && isSheetItself(e); });
    sheets += !isEmpty;
  });
  if (sheets)
    drawing_.messages.push_back(odCounted(sheets, "sheet(|s) NOT saved: this release has ") +
                                (file_.since(OdDb::kR12) ? "but one" : "none"));
  if (invisible_)
    drawing_.messages.push_back(
        odCounted(invisible_, "hidden entit(y|ies) NOT saved: this release shows everything"));
  simplifier_.report(drawing_);
}

void OdDbSaveList::simplifyIn(OdDbBlockTableRecord& block) {
  std::vector<OdDbObjectId> saved;
  const size_t hiddenBefore = hidden_.size();
  for (OdDbObjectId id : block.entities()) {
    auto* e = id.get<OdDbEntity>();
    if (!e) continue;
    const bool isShown = file_.since(OdDb::kR13) || e->isVisible() || isSheetItself(*e);
    if (isShown && knows(*e)) {
      saved.push_back(id);
      continue;
    }
    if (isShown)
      for (const OdDbEntityPtr& piece : simplifier_(*e)) {
        // Noted at once, so that the destructor removes the piece even if a later step throws.
        standIns_.push_back(drawing_.addObject(piece, block.objectId()));
        saved.push_back(standIns_.back());
        odDbStoreLaterLook(*piece, file_.version());
        // Storing the later look may have given the piece a dictionary of its own, which has to
        // leave with the piece, together with its entries.
        const auto* dictionary = piece->extensionDictionary().get<OdDbDictionary>();
        if (!dictionary) continue;
        for (const OdDbDictionary::Entry& e : dictionary->entries()) standIns_.push_back(e.id);
        standIns_.push_back(dictionary->objectId());
      }
    invisible_ += !isShown;
    hide(*e);
  }
  if (hidden_.size() == hiddenBefore) return;
  // After the swap, saved holds the block's former list, which is kept for the destructor.
  block.swapEntities(saved);
  ownLists_.emplace_back(&block, std::move(saved));
}

// --- what a file states although it follows from the objects

// Marks at either end of a block and behind the parts of an entity, the references to a block and
// its flags, who listens to whom, and the applications that extended data name.
void OdDbSaveList::complete() {
  struct Use {
    std::vector<OdDbObjectId> references;
    bool hasAttributes = false;
  };
  std::unordered_map<OdDbStub*, Use> uses;  // of blocks
  for (OdDbObjectId id : drawing_.allObjects()) {
    OdDbObject& o = *id.stub()->object;
    if (o.isErased()) continue;
    // Group 1001 names an application. Objects of whatever kind can carry extended data, so this
    // comes before the lone ones are skipped.
    for (OdResBufPtr item = o.xDataToSave(file_.version()); item; item = item->next())
      if (item->restype() == 1001) drawing_.getRegisteredApp(item->getString());
    if (kindOf(o).isAlone) continue;
    if (file_.since(OdDb::kR13)) completeReactors(o);
    completeParts(o);
    if (auto* reference = id.get<OdDbBlockReference>())
      uses[reference->blockTableRecord().stub()].references.push_back(id);
    if (id.get<OdDbAttributeDefinition>()) uses[o.ownerId().stub()].hasAttributes = true;
  }
  drawing_.table(OdDbFields::kBlocks)->forEach<OdDbBlockTableRecord>([&](auto& block) {
    // A block that nobody refers to gets an empty Use here, which clears references left from
    // before.
    Use& use = uses[block.objectId().stub()];
    block.references = std::move(use.references);
    completeFlags(block, use.hasAttributes);
  });
}

void OdDbSaveList::completeParts(OdDbObject& o) {
  if (auto* block = o.objectId().get<OdDbBlockTableRecord>()) {
    if (!block->beginId.get<OdDbBlockBegin>())
      block->beginId = drawing_.addObject(odNew<OdDbBlockBegin>(), o.objectId());
    if (!block->endId.get<OdDbBlockEnd>())
      block->endId = drawing_.addObject(odNew<OdDbBlockEnd>(), o.objectId());
  } else if (OdDbSubObjects* parts = o.subObjects();
             parts && !parts->end.get<OdDbSequenceEnd>() && hasEnd(o)) {
    const auto end = odNew<OdDbSequenceEnd>();
    end->setPropertiesFrom(static_cast<OdDbEntity*>(&o));
    parts->end = drawing_.addObject(end, o.objectId());
  }
}

// --- the list

void OdDbSaveList::list() {
  const std::vector<OdDbObjectId> ids = drawing_.allObjects();
  std::vector<OdDbObject*> listed, unknown;  // those whose classes are
  all_.reserve(ids.size());
  for (OdDbObjectId id : ids) {
    OdDbObject& o = *id.stub()->object;
    if (o.isErased()) continue;
    const Kind& kind = kindOf(o);
    if (file_.since(OdDb::kR13) && !knows(o)) {
      if (!kind.isEntity && isMissed(o)) ++lost_[nameOf(o)];
      unknown.push_back(&o);
      continue;
    }
    all_.push_back(&o);
    if (!kind.isEntity && !kind.isRecord) objects_.push_back(&o);
    if (!kind.isUniform || !kind.isBuiltIn) listed.push_back(&o);
  }
  // Erased after the loop, as erasing one may take others along that would then be skipped instead
  // of counted.
  for (OdDbObject* o : unknown) hide(*o);
  // Both tests look for erased objects, so they come after the unknown ones are gone.
  for (OdDbObject* o : objects_)
    if (isOrphan(*o) || isEmptied(*o)) hide(*o);
  // Hiding can also erase parts that aren't in hidden_, so the lists are sifted by state. The
  // order by handle stays, as remove_if keeps it.
  const auto isHidden = [](const OdDbObject* o) { return o->isErased(); };
  for (std::vector<OdDbObject*>* some : {&all_, &objects_, &listed})
    if (!hidden_.empty())
      some->erase(std::remove_if(some->begin(), some->end(), isHidden), some->end());

  // Places are kept as indices because the vector may grow in countClass(). If two entries share a
  // name, emplace() keeps the first.
  for (OdDbClassEntry& c : drawing_.classes) {
    c.instances = 0;
    classes_.emplace(c.cppName, size_t(&c - drawing_.classes.data()));
  }
  for (const OdDbObject* o : listed) countClass(*o, kindOf(*o).isEntity);
}

void OdDbSaveList::countClass(const OdDbObject& o, bool isEntity) {
  const OdDbForeignData* foreign = o.foreign();
  const OdRxClass& type = *o.saveAs(file_);
  if (&type != o.isA() && isEntity) ++saved_[o.isA()->dxfName + " saved as " + type.dxfName];
  if (foreign ? foreign->dwgType != 0 : isBuiltIn_(type)) return;
  std::vector<OdDbClassEntry>& all = drawing_.classes;
  const auto [at, isNew] = classes_.try_emplace(classNameOf(o), all.size());
  if (isNew) {
    OdDbClassEntry c;
    c.cppName = at->first;
    c.dxfName = foreign && !foreign->dxfName.isEmpty() ? foreign->dxfName : type.dxfName;
    c.appName = foreign || type.appName.isEmpty() ? "ObjectDBX Classes" : type.appName;
    c.proxyFlags = type.proxyFlags;
    c.dwgVersion = type.dwgVersion ? type.dwgVersion : OdDb::kR2000 - 1;
    c.maintenanceVersion = type.maintenanceVersion;
    c.isEntity = isEntity;
    c.number = 500;
    // Numbers start at 500 and go on past the highest: after 500 to 503 comes 504.
    for (const OdDbClassEntry& other : all) c.number = std::max(c.number, other.number + 1);
    all.push_back(c);
  }
  ++all[at->second].instances;
}

// countClass() files entries under this name and classNumber() looks them up by it, so the two
// must go on sharing it.
OdString OdDbSaveList::classNameOf(const OdDbObject& o) const {
  const OdDbForeignData* foreign = o.foreign();
  return foreign && !foreign->className.isEmpty() ? foreign->className : o.saveAs(file_)->name();
}

int OdDbSaveList::classNumber(const OdDbObject& o) const {
  const auto at = classes_.find(classNameOf(o));
  return at == classes_.end() ? 0 : drawing_.classes[at->second].number;
}

void OdDbSaveList::report() {
  for (const auto& [text, count] : saved_)
    drawing_.messages.push_back(QString::number(count) + ' ' + text);
  if (lost_.empty()) return;
  QStringList names;
  // Gives parts such as "2 AcDbMaterial", in the order of names, since the map is sorted.
  for (const auto& [name, count] : lost_) names << QStringLiteral("%1 %2").arg(count).arg(name);
  drawing_.messages.push_back("This release can't hold, so they were left out: " +
                              names.join(", "));
}
