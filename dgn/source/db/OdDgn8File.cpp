#include "dgn/source/db/OdDgn8File.h"

#include <QScopeGuard>
#include <QScopedValueRollback>
#include <climits>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgFileParts.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

namespace {

constexpr char kHeader[] = "Dgn~H", kSettings[] = "Dgn~S", kFragment[] = "Dgn~Mf",
               kEnciphered[] = "Dgn~ULC", kIndexStorage[] = "Dgn^Ix", kIndex[] = "Dgn~Mix",
               kModels[] = "Dgn-Md", kModelHeader[] = "Dgn~Mh", kGraphic[] = "Dgn^G",
               kControl[] = "Dgn^C", kNonModel[] = "Dgn^Nm";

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

namespace {

// As long as it lives, the host's meter runs.
class Progress {
 public:
  Progress(OdDgHostAppServices& services, const OdString& text, uint64_t steps)
      : services_(services), meter_(services.getProgressMeter()) {
    meter_.start(text);
    meter_.setLimit(int(std::min<uint64_t>(steps, INT_MAX)));
  }
  ~Progress() {
    meter_.stop();
    services_.releaseProgressMeter(meter_);
  }
  Progress(const Progress&) = delete;
  OdDbHostAppProgressMeter& meter() const { return meter_; }

 private:
  OdDgHostAppServices& services_;
  OdDbHostAppProgressMeter& meter_;
};

uint64_t numElementRecords(OdDgDatabase& database) {
  uint64_t count = 0;
  const auto add = [&count](const OdDgElement& e) {
    count += 1 + (e.components() ? e.components()->countComponents() : 0);
  };
  database.forEachNonModelElement<OdDgElement>(kOdDgForRead, add);
  database.getModelTable()->forEach(kOdDgForRead,
                                    [&](OdDgModel& m) { m.forEachElement(kOdDgForRead, add); });
  return count;
}

}  // namespace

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
  const QScopedValueRollback<OdDgn8FileController*> current(database_.fileController_, this);
  OdDgHostAppServices& services = database_.getHostAppServices();
  const Progress progress(services, services.getMessageText(services.kLoading),
                          numElementRecords(root));
  if (root.openStorage(kEnciphered))
    throw OdError(odErrorText(eEncryptingError) +
                      ": the file is protected. It opens only in the program that made it, with "
                      "its password or licence; save a copy without protection there",
                  eEncryptingError);
  for (const OdString& name : root.lostEntries())
    warning_("Part " + name + " of the file is damaged and left out");
  parts_.header.read(record(root, kHeader, parts_.header.kPlainSize, parts_.header.kShortSize));
  database_.reserveHandle(parts_.header.getHighestHandle());
  const OdDgOle2StreamPtr settings = root.openStream(kSettings);
  if (!settings) throw OdError(eInvalidInput);
  parts_.settings = settings->bytes();
  parts_.modelFragment = record(root, kFragment, 0, 0);

  loadSummaries(root);
  loadModels(root);
  if (!root.openStorage(kNonModel)) throw OdError(eInvalidInput);
  for (const OdDgElementPtr& e : OdDgElementListReader(database_, warning_).read(root, kNonModel))
    database_.addNonModelElement(e);
  parts_.unread.keep(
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
      set.read(OdByteReader(parts_.propertySets[set.kStreamName] = stream->bytes()));
    } catch (const OdError& e) {
      warning_("The summary of the design is damaged: " + e.description());
    }
  };
  read(database_.getSummaryInformation());
  read(database_.getDocumentSummaryInformation());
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

void OdDgn8FileController::save(OdDgOle2Storage& root, const OdString& path) {
  OdDgHostAppServices& services = database_.getHostAppServices();
  const Progress progress(services,
                          services.getMessageText(services.kSaving, qUtf16Printable(path)),
                          numElementRecords(database_));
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
      OdDgElementListWriter writer(&progress.meter());
      for (OdDgElementId id : ids)
        if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
      writer.write(*storage, name);
    };
    write(model.graphicElements(), kGraphic);
    write(model.controlElements(), kControl);
  });
  put(*root.createStorage(kIndexStorage), kIndex,
      packStream(database_.getModelTable()->writeIndex(), 0));

  OdDgElementListWriter writer(&progress.meter());
  for (OdDgElementId id : database_.nonModelElements())
    if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
  writer.write(root, kNonModel);

  parts_.header.setHighestHandle(database_.getNextHandle() - 1);
  parts_.header.setSaveTime(currentTimeStampMs());
  put(root, kHeader, packStream(parts_.header.bytes(), parts_.header.kPlainSize));
  auto refresh = [&](const auto& set) {
    std::vector<uint8_t>& stream = parts_.propertySets[set.kStreamName];
    if (stream.empty() || set.isModified()) stream = set.write();
  };
  refresh(database_.getSummaryInformation());
  refresh(database_.getDocumentSummaryInformation());
  for (const auto& [name, stream] : parts_.propertySets) put(root, name, stream);
  put(root, kSettings, parts_.settings);
  put(root, kFragment, packStream(parts_.modelFragment, 0));
  parts_.unread.restore(root, warning_);
}
