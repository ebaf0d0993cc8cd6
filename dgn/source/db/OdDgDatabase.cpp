#include "dgn/source/db/OdDgDatabase.h"

#include <QFileInfo>
#include <QScopedValueRollback>
#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdDgn7IOModule.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/io/OdDgUnreadParts.h"
#include "dgn/source/io/OdDgn8File.h"
#include "dgn/source/materials/OdDgMaterialAssignments.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgn/source/text/OdDgTextNode.h"

ODRX_DEFINE(OdDgDatabase)
ODRX_DEFINE(OdDgDatabaseReactor)
ODRX_DEFINE(OdDgDatabaseRecoveryPE)
ODRX_DEFINE(OdDgn7IOModule)

OdDgDatabase::OdDgDatabase()
    : models_(std::make_unique<OdDgModelTable>(*this)),
      materialPalettes_(std::make_unique<OdDgMaterialPalettes>(*this)),
      workingUnit_(kMasterUnits),
      fileHeader_(1596),
      settings_(208, 0xFF),
      modelFragment_(276),
      unreadParts_(std::make_unique<OdDgUnreadParts>()),
      services_(odNew<OdDgHostAppServices>()) {
  fileHeader_.setAll<uint16_t>({{0, 1}, {2, 4}});
  fileHeader_.setAll<uint32_t>(
      {{296, 8}, {300, 5}, {304, 2}, {308, UINT32_MAX}, {336, 1}, {808, 2}});
  modelFragment_[0] = 0x10;
  modelFragment_[1] = 1;
}

OdDgDatabase::~OdDgDatabase() {
  notify(&OdDgDatabaseReactor::databaseClosing);
  // Somebody may still hold an element: it lives on without a database.
  for (OdDgStub& s : stubs_)
    if (s.element) s.element->outliveDatabase();
}

void OdDgDatabase::removeReactor(OdDgDatabaseReactor* reactor) {
  const auto it = std::find(reactors_.begin(), reactors_.end(), reactor);
  if (it != reactors_.end()) reactors_.erase(it);
}

template <class... Args>
void OdDgDatabase::notify(void (OdDgDatabaseReactor::*notification)(OdDgDatabase*, Args...),
                          Args... args) {
  const auto snapshot = reactors_;
  for (const auto& r : snapshot)
    if (std::find(reactors_.begin(), reactors_.end(), r) != reactors_.end())
      (r.get()->*notification)(this, args...);
}
template void OdDgDatabase::notify(void (OdDgDatabaseReactor::*)(OdDgDatabase*, OdDgElement*),
                                   OdDgElement*);
template void OdDgDatabase::notify(void (OdDgDatabaseReactor::*)(OdDgDatabase*, OdDgElement*, bool),
                                   OdDgElement*, bool);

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
  if (handle < UINT64_MAX - UINT32_MAX) nextHandle_ = std::max(nextHandle_, handle + 1);
  while (byHandle_.count(nextHandle_)) ++nextHandle_;
}

OdDgElementId OdDgDatabase::getElementId(uint64_t handle, bool create) {
  if (!handle) return {};
  const auto it = byHandle_.find(handle);
  if (it != byHandle_.end()) return OdDgElementId(it->second);
  return create ? OdDgElementId(stub(handle)) : OdDgElementId();
}

OdDgElementId OdDgDatabase::addElement(OdDgElement* element, OdDgElementId owner, uint64_t handle) {
  if (!element) return {};
  if (element->isDatabaseResident()) {
    if (element->database() != this) throw OdError(eAlreadyInDb);
    return {};
  }
  // A stub that waits for its element isn't taken.
  const OdDgStub* known = getElementId(handle).stub();
  if (!handle || handle == UINT64_MAX || (known && known->element)) handle = nextHandle_;
  if (!fileController_ && element->isKindOf(OdDgTextNode::rxClass()))
    numberTextNode(static_cast<OdDgTextNode&>(*element));
  OdDgStub* s = stub(handle);
  s->element = element;
  s->erased = false;
  s->owner = owner.stub();
  element->id_ = OdDgElementId(s);
  element->database_ = nullptr;
  element->isNew_ = !quiet_;
  element->header_.elementId = handle;
  if (!quiet_) {
    element->modified_ = true;
    transactions_.recordAppend(*element);
  }
  if (const OdDgElementPtr e = owner.openElement()) element->onOwnerChanged(*e);
  if (element->components_) element->components_->enterDatabase();
  return element->id_;
}

void OdDgDatabase::numberTextNode(OdDgTextNode& node) {
  constexpr size_t kNextTextNode = 336;
  if (node.getTextNodeNumber()) return;
  const uint32_t number = fileHeader_.get<uint32_t>(kNextTextNode);
  node.setTextNodeNumber(number);
  fileHeader_.set(kNextTextNode, number + 1);
}

OdDgElementId OdDgDatabase::addOutsideOfFile(OdDgElement* element) {
  element->setDatabase(this);
  OdDgStub& s = stubs_.emplace_back();
  s.element = element;
  s.database = this;
  return element->id_ = OdDgElementId(&s);
}

void OdDgDatabase::setHostAppServices(OdDgHostAppServices* services) { services_ = services; }

// --- files

OdSmartPtr<OdDgDatabaseRecoveryPE> getDatabaseRecoveryPE(const OdDgDatabase* database) {
  return OdDgDatabaseRecoveryPE::cast(database);
}

void OdDgDatabase::readFile(const OdString& path) {
  fileName_ = path;
  auto warning = [this](const OdString& text) { services_->warning(text); };
  if (const OdDgOle2StoragePtr root = openCompoundFile(path)) {
    OdDgn8FileController(*this, warning).load(*root);
  } else {
    OdRxModulePtr module = odrxFindModule(kV7Reader);
    if (!module) module = odrxLoadModule(kV7Reader);
    if (!module->isKindOf(OdDgn7IOModule::rxClass())) throw OdError(eNotThatKindOfClass);
    static_cast<OdDgn7IOModule&>(*module).readDesignFile(*this, path);
    fileVersion_ = 7;
    finishLoadedElements();
  }
  loadMaterialAssignments(*this);
  if (const auto recovery = getDatabaseRecoveryPE(this)) recovery->databaseRead(this);
}

void OdDgDatabase::finishLoadedElements() {
  const OdDgQuietChanges quiet(this);
  auto finish = [](OdDgElement& e) { e.onLoaded(); };
  forEachNonModelElement<OdDgElement>(kOdDgForWrite, finish);
  models_->forEach(kOdDgForWrite, [&](OdDgModel& m) { m.forEachElement(kOdDgForWrite, finish); });
}

struct OdDgDatabase::ReferencedFiles {
  OdDgDatabase* first;
  std::map<OdString, OdDgDatabasePtr> byPath;
  bool loading = false;
};

OdDgDatabasePtr OdDgDatabase::openReferencedFile(const OdString& given) {
  const OdString path = QFileInfo(given).canonicalFilePath();
  if (given.isEmpty() || path.isEmpty() || !services_->openReferences) return nullptr;
  std::shared_ptr<ReferencedFiles> files = sharedFiles_.lock();
  if (!files) {
    if (!ownFiles_) ownFiles_ = std::make_shared<ReferencedFiles>(ReferencedFiles{this, {}});
    files = ownFiles_;
  }
  for (OdDgDatabase* open : {this, files->first})
    if (path == QFileInfo(open->fileName_).canonicalFilePath()) return open;
  const auto known = files->byPath.find(path);
  if (known != files->byPath.end()) return known->second;
  if (files->loading) return nullptr;

  const QScopedValueRollback<bool> loading(files->loading, true);
  OdDgDatabasePtr database;
  try {
    database = services_->createDatabase();
    database->sharedFiles_ = files;
    database->readFile(path);
  } catch (const OdError& e) {
    services_->warning(odFormat("%s can't be read: %s", qUtf8Printable(path), e.what()));
    database = nullptr;
  }
  return files->byPath[path] = database;
}

void OdDgDatabase::writeFile(const OdString& path) {
  auto warning = [this](const OdString& text) { services_->warning(text); };
  const OdDgOle2StoragePtr root = createCompoundFile();
  OdDgn8FileController(*this, warning).save(*root);
  root->save(path);
}

void OdDgDatabase::createDefaultContent(bool is3d) {
  addNonModelElement(odNew<OdDgDesignFileHeader>());
  // Those of line style definitions (8) and of dictionaries (9) are made when they are wanted.
  for (int kind : {1, 2, 3, 4, 5, 6, 7, 10, 18, 19}) {
    const OdDgElementPtr table = ElementClassMap::createElement(96, kind);
    if (!table || !openTable(96, kind).isNull()) continue;
    addNonModelElement(table);
    static_cast<OdDgTable&>(*table).createDefaultRecords();
  }
  const OdDgModelPtr model = odNew<OdDgModel>();
  model->setName("Model");
  model->setDescription("Default Model");
  model->set3dFlag(is3d);
  models_->add(model, true);
  const auto header = getDesignFileHeader(kOdDgForWrite);
  header->setActiveModelNumber(model->getEntryId());
  forEachNonModelElement<OdDgViewGroup>(kOdDgForRead, [&header](OdDgViewGroup& group) {
    header->setActiveViewGroupHandle(group.elementId().getHandle());
  });
}

// --- what belongs to no model

void OdDgDatabase::addNonModelElement(OdDgElement* element) {
  if (!element) throw OdError(eNullObjectPointer);
  if (!element->isDatabaseResident()) addElement(element);
  if (element->database() != this) throw OdError(eWrongDatabase);
  const OdDgElementId id = element->elementId();
  nonModelElements_.push_back(id);
  if (element->isKindOf(OdDgLevelTable::rxClass())) levelTables_.push_back(id);
  if (element->isKindOf(OdDgTable::rxClass()) && !static_cast<OdDgTable*>(element)->isMainTable())
    return;
  if (element->isKindOf(OdDgProxyElement::rxClass())) return;  // whatever its level seems to say
  // Of several display style tables the first one counts, of others the last one.
  const int type = element->getElementType(), key = type << 8 | element->getElementSubType();
  OdDgElementId& table = tables_[key];
  if (type != 107 || table.isErased()) table = id;
}

OdDgElementId OdDgDatabase::findNonModelElement(int type, const OdString& name,
                                                const OdRxClass* of) {
  if (namedAborts_ != transactions_.abortCount()) forgetNames();
  namedAborts_ = transactions_.abortCount();
  for (; namedCount_ < nonModelElements_.size(); ++namedCount_) {
    const OdDgElementId id = nonModelElements_[namedCount_];
    const OdDgElementPtr e = id.openElement(kOdDgForRead, true);
    const OdString own = e ? e->getStringLinkage(1) : OdString();
    if (!own.isEmpty()) named_[{e->getElementType(), own.toCaseFolded()}].push_back(id);
  }
  const auto it = named_.find({type, name.toCaseFolded()});
  if (it != named_.end())
    for (OdDgElementId id : it->second)
      if (!id.isErased() && (!of || id.openElement()->isA() == of)) return id;
  return {};
}

OdDgElementPtr OdDgDatabase::openTable(int type, int kind, OdDgOpenMode mode) const {
  const auto it = tables_.find(type << 8 | kind);
  return it == tables_.end() ? nullptr : it->second.openElement(mode);
}

OdDgLevelTablePtr OdDgDatabase::findReferenceLevelTable(OdDgElementId attachment) const {
  if (!attachment.getHandle()) return nullptr;
  for (OdDgElementId id : levelTables_) {
    const auto table = id.open<OdDgLevelTable>();
    if (!table) continue;
    // Where the handle leads nowhere, a path may.
    uint64_t handle = table->getReferenceAttachmentHandle();
    if (!byHandle_.count(handle)) handle = table->getAttachmentValueFromPathLinkage();
    if (handle == attachment.getHandle()) return table;
  }
  return nullptr;
}

OdDgDesignFileHeaderPtr OdDgDatabase::getDesignFileHeader(OdDgOpenMode mode) {
  return getTable<OdDgDesignFileHeader>(mode);
}

// --- models

void OdDgDatabase::setWorkingUnit(OdDgModelUnitKind kind) {
  const OdDgModel::Views views = OdDgModel::viewsOf(*this);
  models_->forEach(kOdDgForWrite, [&](OdDgModel& model) { model.setWorkingUnit(kind, &views); });
  if (!quiet_)
    transactions_.record(*getDesignFileHeader(),
                         [this, was = workingUnit_] { workingUnit_ = was; });
  workingUnit_ = kind;
}

OdDgElementId OdDgDatabase::getDefaultModelId() {
  constexpr size_t kDefaultModel = 312;
  OdDgElementId id = models_->getAt(fileHeader_.get<uint32_t>(kDefaultModel));
  if (id.isNull())
    models_->forEach(kOdDgForRead, [&id](OdDgModel& model) {
      if (id.isNull()) id = model.elementId();
    });
  if (const auto model = id.open<OdDgModel>()) fileHeader_.set(kDefaultModel, model->getEntryId());
  return id;
}

OdDgElementId OdDgDatabase::getActiveModelId() {
  return models_->getAt(getDesignFileHeader()->getActiveModelNumber());
}

void OdDgDatabase::setActiveModelId(OdDgElementId id) {
  const auto model = id.open<OdDgModel>();
  if (!model && !id.isNull()) throw OdError(eInvalidInput);
  getDesignFileHeader(kOdDgForWrite)->setActiveModelNumber(model ? model->getEntryId() : 0);
}

OdDgElementId OdDgDatabase::getActiveViewGroupId() {
  return getElementId(getDesignFileHeader()->getActiveViewGroupHandle());
}

OdDgElementId OdDgDatabase::getViewGroupIdOfActiveModel() {
  const auto model = getActiveModelId().open<OdDgModel>();
  return model ? OdDgViewGroupTable(*this).getViewGroupOfModel(model->getEntryId())
               : OdDgElementId();
}

// --- colours beyond the palette

uint32_t OdDgDatabase::appendExtendedColor(const OdCmColor& color) {
  const uint32_t place = uint32_t(extendedColors_.size());
  extendedColors_.push_back(color);
  extendedColorPlaces_[color.value()] = place;
  return place;
}

uint32_t OdDgDatabase::addExtendedColor(const OdCmColor& color) {
  const auto it = extendedColorPlaces_.find(color.value());
  return it == extendedColorPlaces_.end() ? appendExtendedColor(color) : it->second;
}
