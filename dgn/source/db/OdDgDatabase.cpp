/*
 * Owns the elements of one design and finds them by handle, name or table key. Ids point to stubs,
 * which hold the element, its owner and its handle; byHandle_ leads from handles to stubs.
 * addElement makes an element resident, and addNonModelElement also lists it and enters it in
 * tables_, where openTable looks. readFile fills the database through one of two readers, and
 * writeFile saves it. Many settings are only passed on to the design file header, which has to be
 * there before they are asked for.
 */
#include "dgn/source/db/OdDgDatabase.h"

#include <QScopeGuard>
#include <algorithm>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgFileParts.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/db/OdDgn8File.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/linestyles/OdDgLineStyleIds.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/materials/OdDgMaterialAssignments.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"

ODRX_DEFINE(OdDgDatabase)
ODRX_DEFINE(OdDgDatabaseReactor)
ODRX_DEFINE(OdDgDatabaseRecoveryPE)
ODRX_DEFINE(OdDgn7IOModule)

OdDgDatabase::OdDgDatabase()
    : models_(odNew<OdDgModelTable>(this)),
      lineStyleIds_(std::make_unique<OdDgLineStyleIds>()),
      materialPalettes_(std::make_unique<OdDgMaterialPalettes>(*this)),
      workingUnit_(kMasterUnits),
      fileParts_(std::make_unique<OdDgFileParts>()),
      services_(odNew<OdDgHostAppServices>()) {
  // The model table gets a stub so that it has an id, but byHandle_ doesn't list it.
  addOutsideOfFile(models_);
  // This handle stands for the database itself, which is why addElement gives it to no element.
  ownStub_.handle = UINT64_MAX;
  ownStub_.database = this;
}

OdDgDatabase::~OdDgDatabase() {
  // Reactors are told first, while the elements can still be reached.
  notify(&OdDgDatabaseReactor::databaseClosing);
  *self_ = nullptr;
  releaseLevelMaskStaticArray(this);
  // Somebody may still hold an element: it lives on without a database.
  for (OdDgStub& s : stubs_)
    if (s.element) s.element->outliveDatabase();
}

// Finds the stub of a handle or makes one without an element. Ids and byHandle_ keep its address,
// so stubs_ must be a container that doesn't move its entries when it grows.
OdDgStub* OdDgDatabase::stub(uint64_t handle) {
  OdDgStub*& s = byHandle_[handle];
  if (!s) {
    s = &stubs_.emplace_back();
    s->handle = handle;
    s->database = this;
    reserveHandle(handle);
  }
  return s;
}

// New elements get higher handles. Not so after one that leaves too few: those are stepped over.
void OdDgDatabase::reserveHandle(uint64_t handle) {
  // Handle 100 raises nextHandle_ to 101 unless it is higher already. A handle in the topmost
  // 32-bit range leaves it alone.
  if (handle < UINT64_MAX - UINT32_MAX) nextHandle_ = std::max(nextHandle_, handle + 1);
  while (byHandle_.count(nextHandle_)) ++nextHandle_;
}

OdDgElementId OdDgDatabase::getElementId(uint64_t handle) const {
  const auto it = byHandle_.find(handle);
  // An unknown handle gives an empty id, and no stub is made for it.
  return OdDgElementId(it == byHandle_.end() ? nullptr : it->second);
}

OdDgElementId OdDgDatabase::getElementIdForHandle(uint64_t handle, bool create) {
  // With create, an id can be handed out before its element exists; addElement fills the same stub
  // later. Handle 0 means no element and never gets a stub.
  return create && handle ? OdDgElementId(stub(handle)) : getElementId(handle);
}

OdDgElementId OdDgDatabase::addElement(OdDgElement* element, OdDgElementId owner, uint64_t handle) {
  if (!element) return {};
  // An element that is already in this database is left alone and gives an empty id, not its own.
  // One of another database raises.
  if (element->isDatabaseResident()) {
    if (element->database() != this) throw OdError(eAlreadyInDb);
    return {};
  }
  if (const auto style = OdDgDisplayStyleTableRecord::cast(element)) {
    try {
      getDisplayStyleTable(kOdDgForWrite)->add(style);
    } catch (const OdError&) {  // it has got no id
    }
    return style->elementId();
  }
  // Asked before anything is changed, so that a refusal by the components leaves the database as
  // it was. They enter at the very end, when their parent has its id.
  if (element->components_) element->components_->checkCanEnter(*this);
  // A stub that waits for its element isn't taken.
  const OdDgStub* known = getElementId(handle).stub();
  // The wanted handle is kept only when it is free. 0, the database's own and one whose stub has
  // an element are replaced by the next new handle.
  if (!handle || handle == UINT64_MAX || (known && known->element)) handle = nextHandle_;
  // Elements that come in through a file controller skip this step.
  if (!fileController_) element->beforeAppend(*this);
  OdDgStub* s = stub(handle);
  s->element = element;
  s->erased = false;
  s->owner = owner.stub();
  element->id_ = OdDgElementId(s);
  element->database_ = nullptr;
  element->state_.isNew = !quiet_;
  element->header_.elementId = handle;
  // Quiet additions are neither marked as modified nor recorded, so undo doesn't know of them.
  if (!quiet_) {
    element->state_.modified = true;
    transactions_.recordAppend(*element);
  }
  // The element hears of its owner only now, when its id and handle are valid.
  if (const OdDgElementPtr e = owner.openElement()) element->onOwnerChanged(*e);
  if (element->components_) element->components_->enterDatabase();
  return element->id_;
}

uint32_t OdDgDatabase::takeTextNodeNumber() {
  // The header holds the number to be given next: with 5 stored, 5 is returned and 6 is kept.
  const uint32_t number = fileParts_->header.getNextTextNodeNumber();
  fileParts_->header.setNextTextNodeNumber(number + 1);
  return number;
}

// The stub isn't entered in byHandle_, so the element is reached by its id alone, even when a
// handle is given. Nothing is recorded for undo, and components aren't entered.
OdDgElementId OdDgDatabase::addOutsideOfFile(OdDgElement* element, uint64_t handle,
                                             OdDgElementId owner) {
  element->setDatabase(this);
  OdDgStub& s = stubs_.emplace_back();
  s.handle = handle;
  s.owner = owner.stub();
  s.element = element;
  s.database = this;
  return element->id_ = OdDgElementId(&s);
}

void OdDgDatabase::setHostAppServices(OdDgHostAppServices* services) { services_ = services; }

void OdDgDatabase::applyUndoRecord(OdDgUndoFiler& filer, const OdRxClass* type) {
  // The order of the tests matters, since reading moves the filer on: the code is read only from a
  // record of the database's own, and the mark follows it.
  if (type == rxClass() && filer.operation().u16() == filer.kTransactionMark)
    filer.setCurrentMark(int(filer.operation().u32()));
}

// --- files

OdSmartPtr<OdDgDatabaseRecoveryPE> getDatabaseRecoveryPE(const OdDgDatabase* database) {
  return OdDgDatabaseRecoveryPE::cast(database);
}

void OdDgDatabase::readFile(const OdString& path) {
  fileName_ = path;
  auto warning = [this](const OdString& text) { services_->warning(text); };
  // No file here means that the path is left to the V7 reader, a module that is loaded when first
  // needed.
  if (const OdDgFilePtr file = openDgnFile(path, warning)) {
    OdDgn8FileController(*this, warning).load(file);
  } else {
    OdRxModulePtr module = odrxFindModule(kV7Reader);
    if (!module) module = odrxLoadModule(kV7Reader);
    // The cast below is unchecked, so the kind of the module has to be tested first.
    if (!module->isKindOf(OdDgn7IOModule::rxClass())) throw OdError(eNotThatKindOfClass);
    static_cast<OdDgn7IOModule&>(*module).readDesignFile(*this, path);
    fileVersion_ = 7;
    // The V7 reader leaves this step to us. It must come after all elements are in, since onLoaded
    // may look at others.
    finishLoadedElements();
  }
  // Both ways of reading meet here, with the elements in place.
  loadMaterialAssignments(*this);
  if (const auto recovery = getDatabaseRecoveryPE(this)) recovery->databaseRead(this);
}

int OdDgDatabase::getFileVersion(int* minor) const {
  // The minor version is given as 0 whatever was read.
  if (minor) *minor = 0;
  return fileVersion_;
}

// An element is finished before its components, down through all levels of nesting.
static void finish(OdDgElement& element) {
  element.onLoaded();
  if (element.components()) element.components()->forEach(kOdDgForWrite, finish);
}

void OdDgDatabase::finishLoadedElements() {
  // What onLoaded changes is part of loading and must not turn up as an edit to undo.
  const OdDgQuietChanges quiet(this);
  // Tables and other elements outside of models come first, before the models whose elements may
  // refer to them.
  forEachNonModelElement<OdDgElement>(kOdDgForWrite, finish);
  models_->forEach(kOdDgForWrite, [&](OdDgModel& m) { m.forEachElement(kOdDgForWrite, finish); });
}

OdDgDatabasePtr OdDgDatabase::openReferencedFile(const OdString& path) {
  return referencedFiles_.open(path);
}

void OdDgDatabase::writeFile(const OdString& path) {
  auto warning = [this](const OdString& text) { services_->warning(text); };
  OdStaticRxObject<OdDgFile> file(path);
  OdDgSharedCellDefinitionTable definitions(*this);
  // The scale is noted before it is reset for saving. The guard brings it back on every way out,
  // also when saving raises.
  const auto scaleAgain =
      qScopeGuard([&, scale = definitions.getScale()] { (void)definitions.scale(scale); });
  (void)definitions.resetScale();
  OdDgn8FileController(*this, warning).save(file);
  file.saveToFile({}, warning);
}

void OdDgDatabase::initializeNewDatabase(bool is3d) {
  // The header goes in first, because the steps below open it.
  addNonModelElement(OdDgDesignFileHeader::createObject());
  // The tables of line style definitions and of dictionaries are made when they are wanted.
  for (int kind :
       {OdDgKind::kLevels, OdDgKind::kFonts, OdDgKind::kTextStyles, OdDgKind::kLevelFilters,
        OdDgKind::kDimStyles, OdDgKind::kMultilineStyles, OdDgKind::kLineStyles, OdDgKind::kRegApps,
        OdDgKind::kMaterials, OdDgKind::kLevelMaskIndexes}) {
    const OdDgElementPtr table = ElementClassMap::createElement(OdDgType::kTable, kind);
    // Kinds that can't be created, or that have a table by now, are passed over.
    if (!table || !openTable(OdDgType::kTable, kind).isNull()) continue;
    // The table is made resident before it creates its records.
    addNonModelElement(table);
    static_cast<OdDgTable&>(*table).createDefaultRecords();
  }
  const OdDgModelPtr model = OdDgModel::createObject();
  model->setName("Model");
  model->setDescription("Default Model");
  model->set3dFlag(is3d);
  models_->add(model, true);
  const auto header = openDesignFileHeader(kOdDgForWrite);
  header->setActiveModelNumber(model->getEntryId());
  // Each view group overwrites the handle, so the last one becomes the active one. Without any the
  // header stays as it is.
  forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&header](OdDgViewGroup& group) {
    header->setActiveViewGroupHandle(group.elementId().getHandle());
  });
}

// --- what belongs to no model

void OdDgDatabase::addNonModelElement(OdDgElement* element) {
  if (!element) throw OdError(eNullObjectPointer);
  if (const auto style = OdDgDisplayStyleTableRecord::cast(element))
    return getDisplayStyleTable(kOdDgForWrite)->add(style);
  // An element that is resident already is only listed; the next test refuses one of another
  // database.
  if (!element->isDatabaseResident()) addElement(element);
  if (element->database() != this) throw OdError(eWrongDatabase);
  const OdDgElementId id = element->elementId();
  nonModelElements_.push_back(id);
  if (element->isKindOf(OdDgLevelTable::rxClass())) levelTables_.push_back(id);
  // Such tables are in the lists but must not take the place in tables_ that openTable finds by
  // kind.
  if (element->isKindOf(OdDgTable::rxClass()) && !element->isOneOfItsKind()) return;
  if (element->isKindOf(OdDgProxyElement::rxClass())) return;  // whatever its level seems to say
  // Of several display style tables the first one counts, of others the last one.
  const int type = element->getElementType(), key = type << 8 | element->getElementSubType();
  OdDgElementId& table = tables_[key];
  if (type != OdDgType::kExtendedData || table.isErased()) table = id;
}

OdDgElementId OdDgDatabase::findNonModelElement(int type, const OdString& name,
                                                const OdRxClass* of) {
  // The exchange stores the current count and returns the one before. When they differ, a
  // transaction was aborted since the last search, and the remembered names may no longer hold.
  if (std::exchange(abortsOfNames_, transactions_.abortCount()) != transactions_.abortCount())
    forgetNames();
  return names_.find(nonModelElements_, type, name, of);
}

OdDgElementPtr OdDgDatabase::openTable(int type, int kind, OdDgOpenMode mode) const {
  // Looks without inserting, so a kind that was never added gives null and leaves no entry behind.
  const auto it = tables_.find(type << 8 | kind);
  return it == tables_.end() ? nullptr : it->second.openElement(mode);
}

OdDgLevelTablePtr OdDgDatabase::findReferenceLevelTable(OdDgElementId attachment) const {
  if (!attachment.getHandle()) return nullptr;
  for (OdDgElementId id : levelTables_) {
    const auto table = id.open<OdDgLevelTable>();
    // Ids of level tables stay in the list after erasure; those that don't open are stepped over.
    if (!table) continue;
    // Where the handle leads nowhere, a path may.
    uint64_t handle = table->getReferenceAttachmentHandle();
    if (!byHandle_.count(handle)) handle = table->getAttachmentValueFromPathLinkage();
    if (handle == attachment.getHandle()) return table;
  }
  return nullptr;
}

OdDgLevelTablePtr OdDgDatabase::getReferenceLevelTable(OdDgElementId attachment,
                                                       OdDgLevelTable* given) {
  if (attachment.database() != this) throw OdError(eWrongDatabase);
  // A known table wins and the given one is then ignored. It is opened once more by its id, as the
  // search didn't open it for writing.
  if (const OdDgLevelTablePtr known = findReferenceLevelTable(attachment))
    return known->elementId().open<OdDgLevelTable>(kOdDgForWrite);
  const OdDgLevelTablePtr table = given ? OdDgLevelTablePtr(given) : OdDgLevelTable::createObject();
  table->setReferenceAttachmentHandle(attachment.getHandle());
  addNonModelElement(table);
  return table;
}

OdDgDesignFileHeaderPtr OdDgDatabase::openDesignFileHeader(OdDgOpenMode mode) {
  return getTable<OdDgDesignFileHeader>(mode);
}

// --- line styles

OdDgElementId OdDgDatabase::getLineStyleId(uint32_t entryId) {
  return getLineStyleTable()->getRecordIdByEntryId(entryId);
}

OdDgElementId OdDgDatabase::getLineStyleIdForDrawing(uint32_t entryId) {
  return getLineStyleTable()->getRecordIdForDrawing(entryId);
}

// --- models

void OdDgDatabase::setWorkingUnitKindForAllModels(OdDgModelUnitKind kind) {
  // Collected once and shared, so that it isn't gathered again for each model.
  const OdDgModel::Views views = OdDgModel::viewsOf(*this);
  models_->forEach(kOdDgForWrite, [&](OdDgModel& model) { model.setWorkingUnit(kind, &views); });
  // The undo step captures the old unit by value, so it has to be recorded before the assignment
  // below.
  if (!quiet_)
    transactions_.record(*openDesignFileHeader(),
                         [this, was = workingUnit_] { workingUnit_ = was; });
  workingUnit_ = kind;
}

int OdDgDatabase::getModelCount() const {
  const std::vector<OdDgElementId>& ids = models_->ids();
  // The table keeps the ids of erased models, so its size alone would count too many.
  return int(
      std::count_if(ids.begin(), ids.end(), [](OdDgElementId id) { return !id.isErased(); }));
}

// The last and the default model number are kept in the header of fileParts_, the active one in
// the design file header element.
uint32_t OdDgDatabase::getLastModelNumber() const {
  return fileParts_->header.getLastModelNumber();
}

void OdDgDatabase::setLastModelNumber(uint32_t number) {
  fileParts_->header.setLastModelNumber(number);
}

uint32_t OdDgDatabase::getDefaultModelNumber() const {
  return fileParts_->header.getDefaultModelNumber();
}

void OdDgDatabase::setDefaultModelNumber(uint32_t number) {
  fileParts_->header.setDefaultModelNumber(number);
}

OdDgElementId OdDgDatabase::getDefaultModelId() {
  OdDgElementId id = models_->getAt(getDefaultModelNumber());
  // Where the default number leads to no model, the first one found takes its place, and its
  // number is stored for the next time. So this getter can change the file's header. Without
  // models the id stays empty and nothing is stored.
  if (id.isNull())
    models_->forEach(kOdDgForRead, [&id](OdDgModel& model) {
      if (id.isNull()) id = model.elementId();
    });
  if (const auto model = id.open<OdDgModel>()) setDefaultModelNumber(model->getEntryId());
  return id;
}

OdDgElementId OdDgDatabase::getActiveModelId() {
  return models_->getAt(openDesignFileHeader()->getActiveModelNumber());
}

void OdDgDatabase::setActiveModelId(OdDgElementId id) {
  const auto model = id.open<OdDgModel>();
  // An empty id is allowed and stores 0 for no active model. Any other id must open as a model,
  // which is checked before the header is touched.
  if (!model && !id.isNull()) throw OdError(eInvalidInput);
  openDesignFileHeader(kOdDgForWrite)->setActiveModelNumber(model ? model->getEntryId() : 0);
}

OdDgElementId OdDgDatabase::getActiveViewGroupId() {
  // A handle that leads nowhere gives an empty id.
  return getElementId(openDesignFileHeader()->getActiveViewGroupHandle());
}

OdDgElementId OdDgDatabase::getViewGroupIdOfActiveModel() {
  // Searches by the active model's number and doesn't look at the active view group of the header,
  // so the two answers may differ.
  const auto model = getActiveModelId().open<OdDgModel>();
  return model ? OdDgViewGroupTable(*this).getViewGroupOfModel(model->getEntryId())
               : OdDgElementId();
}

// --- of the design file header

uint32_t OdDgDatabase::getActiveLevelEntryId() {
  return openDesignFileHeader()->getActiveLevelEntryId();
}

double OdDgDatabase::getLineStyleScale() { return openDesignFileHeader()->getLineStyleScale(); }

bool OdDgDatabase::hasAmbientLight() { return openDesignFileHeader()->getAmbientLightFlag(); }

bool OdDgDatabase::hasSunlight() { return openDesignFileHeader()->getSolarLightFlag(); }

OdGePoint3d OdDgDatabase::getSunDirection() { return openDesignFileHeader()->getSolarDirection(); }

int OdDgDatabase::getHeaderSmallCount() { return openDesignFileHeader()->getValueAt9692(); }

void OdDgDatabase::setDesignPoint1(const OdGePoint3d& point) {
  openDesignFileHeader(kOdDgForWrite)->setDesignPoint1(point);
}

void OdDgDatabase::setDesignPoint2(const OdGePoint3d& point) {
  openDesignFileHeader(kOdDgForWrite)->setDesignPoint2(point);
}

// The values come as stored, whether or not hasAmbientLight says that the light is on.
void OdDgDatabase::getAmbientColor(double& red, double& green, double& blue, double& intensity) {
  const OdDgDesignFileHeader::Light light = openDesignFileHeader()->getAmbientColor();
  red = light.red;
  green = light.green;
  blue = light.blue;
  intensity = light.intensity;
}
