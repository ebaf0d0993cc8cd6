#include "dgn/source/db/OdDgn8File.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <climits>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/io/OdDgUnreadParts.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

namespace {

constexpr char kHeader[] = "Dgn~H", kSettings[] = "Dgn~S", kFragment[] = "Dgn~Mf",
               kEnciphered[] = "Dgn~ULC", kIndexStorage[] = "Dgn^Ix", kIndex[] = "Dgn~Mix",
               kModels[] = "Dgn-Md", kModelHeader[] = "Dgn~Mh", kGraphic[] = "Dgn^G",
               kControl[] = "Dgn^C", kNonModel[] = "Dgn^Nm";
constexpr uint64_t kHeaderPlainSize = 20, kShortHeaderSize = 824;
constexpr size_t kHighestElementId = 316, kTime = 324;

void put(OdDgOle2Storage& into, const OdString& name, const std::vector<uint8_t>& bytes) {
  into.createStream(name)->write(bytes.data(), bytes.size());
}

// What loading takes of a part of the file, whose storage it has looked into.
OdDgUnreadParts::Use useOf(const QStringList& path, const std::set<OdString>& modelStorages) {
  using Parts = OdDgUnreadParts;
  const OdString& name = path.last();
  auto is = [&name](const QStringList& names) { return names.contains(name, Qt::CaseInsensitive); };
  auto isList = [&is](const OdString& list) { return is({list, list + 'A'}); };
  if (path.size() == 1) {
    if (isList(kNonModel) || is({kIndexStorage, kModels})) return Parts::kContainer;
    return is({kHeader, kSettings, kFragment, OdDgSummaryInformation::kStreamName,
               OdDgDocumentSummaryInformation::kStreamName})
               ? Parts::kRead
               : Parts::kUnread;
  }
  if (odEqualNoCase(path[0], kIndexStorage)) return is({kIndex}) ? Parts::kRead : Parts::kUnread;
  if (odEqualNoCase(path[0], kModels) && path.size() == 2)
    return modelStorages.count(name.toUpper()) ? Parts::kOptional : Parts::kUnread;
  if (odEqualNoCase(path[0], kModels) && path.size() == 3) {
    if (isList(kGraphic) || isList(kControl)) return Parts::kContainer;
    return is({kModelHeader}) ? Parts::kRead : Parts::kUnread;
  }
  return name.startsWith('$') ? Parts::kRead : Parts::kUnread;  // in a list
}

}  // namespace

std::vector<uint8_t> OdDgn8FileController::record(const OdDgOle2Storage& root, const char* name,
                                                  uint64_t plainSize, uint64_t minimum) const {
  const OdDgOle2StreamPtr stream = root.openStream(name);
  if (!stream) throw OdError(eInvalidInput);
  const std::vector<uint8_t> bytes = unpackStream(stream->bytes(), plainSize);
  if (bytes.size() < minimum) throw OdError(eInvalidInput);
  return bytes;
}

static uint64_t numElementRecords(const OdDgOle2Storage& root) {
  uint64_t count = numElementRecords(root, kNonModel);
  if (const OdDgOle2StoragePtr models = root.openStorage(kModels))
    for (const OdDgOle2Storage::Child& child : models->children())
      if (const OdDgOle2StoragePtr model = models->openStorage(child))
        count += numElementRecords(*model, kGraphic) + numElementRecords(*model, kControl);
  return count;
}

// As long as it lives, the controller is the database's current one and the meter runs.
struct OdDgn8FileController::Loading {
  Loading(OdDgn8FileController& controller, const OdDgOle2Storage& root)
      : current(controller.database_.fileController_, &controller),
        meter(controller.database_.getHostAppServices().progressMeter()) {
    meter.start(OdDgHostAppServices::getMessageText(OdDgHostAppServices::kLoading));
    meter.setLimit(int(std::min<uint64_t>(numElementRecords(root), INT_MAX)));
  }
  ~Loading() { meter.stop(); }
  const QScopedValueRollback<OdDgn8FileController*> current;
  OdDbHostAppProgressMeter& meter;
};

void OdDgn8FileController::runPostLoadActions() {
  while (!actions_.empty()) {
    const std::function<void()> action = std::move(actions_.back());
    actions_.pop_back();  // first: it may add others
    try {
      action();
    } catch (const OdError& e) {
      warning_("An element can't be completed: " + e.description());
    }
  }
}

void OdDgn8FileController::load(const OdDgOle2Storage& root) {
  const OdDgQuietChanges quiet(&database_);
  const Loading loading(*this, root);
  if (root.openStorage(kEnciphered)) throw OdError(eEncryptingError);
  for (const OdString& name : root.lostEntries())
    warning_("Part " + name + " of the file is damaged and left out");
  const auto header = record(root, kHeader, kHeaderPlainSize, kShortHeaderSize);
  std::vector<uint8_t>& into = database_.fileHeader_.bytes;
  std::copy_n(header.begin(), header.size() < into.size() ? kShortHeaderSize : into.size(),
              into.begin());
  database_.reserveHandle(database_.fileHeader_.get<uint64_t>(kHighestElementId));
  const OdDgOle2StreamPtr settings = root.openStream(kSettings);
  if (!settings) throw OdError(eInvalidInput);
  database_.settings_ = settings->bytes();
  database_.modelFragment_ = record(root, kFragment, 0, 0);

  loadSummaries(root);
  loadModels(root);
  if (!root.openStorage(kNonModel)) throw OdError(eInvalidInput);
  for (const OdDgElementPtr& e : OdDgElementListReader(database_, warning_).read(root, kNonModel))
    database_.addNonModelElement(e);
  database_.unreadParts_->keep(
      root, [this](const QStringList& path) { return useOf(path, modelStorages_); }, warning_);

  const auto design = database_.openDesignFileHeader(kOdDgForWrite);
  if (const auto colors = design->findXAttribute<OdDgTrueColorXAttribute>())
    for (const OdCmColor& c : colors->getColors()) database_.appendExtendedColor(c);
  database_.setWorkingUnitKindForAllModels(kMasterUnits);
  runPostLoadActions();
  database_.finishLoadedElements();
}

void OdDgn8FileController::loadSummaries(const OdDgOle2Storage& root) {
  auto read = [&](auto& set) {
    try {
      if (!root.has(set.kStreamName)) return;
      const OdDgOle2StreamPtr stream = root.openStream(set.kStreamName);
      if (!stream) throw OdError(eEndOfFile);
      set.read(OdByteReader(database_.propertySets_[set.kStreamName] = stream->bytes()));
    } catch (const OdError& e) {
      warning_("The summary of the design is damaged: " + e.description());
    }
  };
  read(database_.summary_);
  read(database_.documentSummary_);
}

void OdDgn8FileController::loadModels(const OdDgOle2Storage& root) {
  std::vector<OdDgModelPtr> models;
  bool isWhole = false;
  try {
    if (const auto index = root.openStorage(kIndexStorage); index && index->has(kIndex)) {
      database_.getModelTable()->readIndex(OdByteReader(record(*index, kIndex, 0, 0)), models);
      isWhole = !models.empty();
    }
  } catch (const OdError& e) {
    warning_("The model index is damaged: " + e.description());
  }
  const OdDgOle2StoragePtr all = root.openStorage(kModels);
  uint32_t highest = 0;
  for (const OdDgModelPtr& model : models) {
    const uint32_t number = model->getEntryId();
    const OdDgOle2StoragePtr storage =
        all ? all->openStorage(getModelStorageName(number)) : nullptr;
    if (storage && database_.getModelTable()->getAt(number).isNull())
      loadModel(*storage, *model);
    else
      warning_("Model " + model->getName() + " is missing");
    highest = std::max(highest, number);
  }
  if (isWhole || !all) return;

  // Every storage is a model then. Those whose name tells no number get one that is left.
  std::vector<OdDgOle2StoragePtr> unnumbered;
  auto load = [&](const OdDgOle2Storage& storage, uint32_t number) {
    if (!database_.getModelTable()->getAt(number).isNull()) return;
    const OdDgModelPtr model = OdDgModel::createObject();
    model->set3dFlag(false);
    model->setName("Model");
    model->setEntryId(number);
    loadModel(storage, *model);
    highest = std::max(highest, number);
  };
  for (const OdDgOle2Storage::Child& child : all->children()) {
    OdDgOle2StoragePtr storage = all->openStorage(child);
    if (!storage) continue;
    if (uint32_t number = 0; getModelNumberOfStorage(child.name, number))
      load(*storage, number);
    else if (storage->has(kModelHeader))
      unnumbered.push_back(std::move(storage));
  }
  for (const OdDgOle2StoragePtr& storage : unnumbered)
    load(*storage, database_.getModelTable()->ids().empty() ? 0 : highest + 1);
}

void OdDgn8FileController::loadModel(const OdDgOle2Storage& storage, OdDgModel& model) {
  try {
    if (storage.has(kModelHeader))
      model.readHeaderChunk(record(storage, kModelHeader, 0, 0), &database_);
  } catch (const OdError& e) {
    warning_("The settings of model " + model.getName() + " are damaged: " + e.description());
  }
  database_.getModelTable()->addLoaded(&model);
  modelStorages_.insert(storage.getName().toUpper());
  OdDgElementListReader reader(database_, warning_);
  for (const char* list : {kGraphic, kControl})
    for (const OdDgElementPtr& e : reader.read(storage, list, model.elementId()))
      model.appendElementId(e->elementId(), list == kControl);
}

void OdDgn8FileController::save(OdDgOle2Storage& root) {
  const OdDgQuietChanges quiet(&database_);
  // Files hold UORs. Afterwards each model has its own working unit again.
  std::vector<std::pair<OdDgModelPtr, OdDgModelUnitKind>> units;
  database_.getModelTable()->forEach(
      kOdDgForWrite, [&](OdDgModel& m) { units.emplace_back(&m, m.getWorkingUnit()); });
  const auto back = qScopeGuard([&] {
    const OdDgModel::Views views = OdDgModel::viewsOf(database_);
    for (const auto& [model, unit] : units) model->setWorkingUnit(unit, &views);
  });
  const QScopedValueRollback<OdDgModelUnitKind> unitOfAll(database_.workingUnit_);
  database_.setWorkingUnitKindForAllModels(kUors);

  // Colours are only ever added; a list that has all of them stays as it is.
  const auto known = database_.openDesignFileHeader()->findXAttribute<OdDgTrueColorXAttribute>();
  if (database_.extendedColors().size() > (known ? known->getColors().size() : 0)) {
    OdDgTrueColorXAttribute colors;
    colors.setColors(database_.extendedColors());
    const auto design = database_.openDesignFileHeader(kOdDgForWrite);
    design->removeXAttributes(colors.kHandlerId);
    design->addXAttribute(&colors);
  }

  const OdDgOle2StoragePtr models = root.createStorage(kModels);
  database_.getModelTable()->forEach(kOdDgForWrite, [&](OdDgModel& model) {
    const auto storage = models->createStorage(getModelStorageName(model.getEntryId()));
    if (!storage) throw OdError(eInvalidInput);
    put(*storage, kModelHeader, packStream(model.writeHeaderChunk(), 0));
    auto write = [&](const std::vector<OdDgElementId>& ids, const char* name) {
      OdDgElementListWriter writer;
      for (OdDgElementId id : ids)
        if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
      writer.write(*storage, name);
    };
    write(model.graphicElements(), kGraphic);
    write(model.controlElements(), kControl);
  });
  put(*root.createStorage(kIndexStorage), kIndex,
      packStream(database_.getModelTable()->writeIndex(), 0));

  OdDgElementListWriter writer;
  for (OdDgElementId id : database_.nonModelElements())
    if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
  writer.write(root, kNonModel);

  database_.fileHeader_.set(kHighestElementId, database_.getNextHandle() - 1);
  database_.fileHeader_.set(kTime, currentTimeStampMs());
  put(root, kHeader, packStream(database_.fileHeader_.bytes, kHeaderPlainSize));
  auto refresh = [&](const auto& set) {
    std::vector<uint8_t>& stream = database_.propertySets_[set.kStreamName];
    if (stream.empty() || set.isModified()) stream = set.write();
  };
  refresh(database_.summary_);
  refresh(database_.documentSummary_);
  for (const auto& [name, stream] : database_.propertySets_) put(root, name, stream);
  put(root, kSettings, database_.settings_);
  put(root, kFragment, packStream(database_.modelFragment_, 0));
  database_.unreadParts_->restore(root, warning_);
}
