/*
 * Moves a whole design between an OLE2 root storage and the database. load takes in the file
 * header, settings, property sets, models and non-model elements in that order, and then runs the
 * actions waiting in actions_; save writes the same parts from the database. A missing header,
 * settings stream, model fragment or non-model storage ends loading with an error, while a damaged
 * model index, model header or summary costs only a warning.
 */
#include "dgn/source/io/OdDgn8File.h"

#include <QScopedValueRollback>
#include <climits>
#include <set>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/models/OdDgSheetModel.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

namespace {

constexpr char kHeader[] = "Dgn~H", kSettings[] = "Dgn~S", kFragment[] = "Dgn~Mf",
               kEnciphered[] = "Dgn~ULC", kIndexStorage[] = "Dgn^Ix", kIndex[] = "Dgn~Mix",
               kModels[] = "Dgn-Md", kModelHeader[] = "Dgn~Mh", kGraphic[] = "Dgn^G",
               kControl[] = "Dgn^C", kNonModel[] = "Dgn^Nm";
constexpr QChar kPropertySet(5);
// record and packStream must get the same plain size for a stream, or it can't be unpacked again.
constexpr uint64_t kHeaderPlainSize = 20, kShortHeaderSize = 824;
constexpr size_t kHighestElementId = 316, kTime = 324;

void put(OdDgOle2Storage& into, const OdString& name, const std::vector<uint8_t>& bytes) {
  into.createStream(name)->write(bytes.data(), bytes.size());
}

}  // namespace

std::vector<uint8_t> OdDgn8FileController::record(const OdDgOle2Storage& root, const char* name,
                                                  uint64_t plainSize, uint64_t minimum) const {
  const OdDgOle2StreamPtr stream = root.openStream(name);
  if (!stream) throw OdError(eInvalidInput);
  const std::vector<uint8_t> bytes = unpackStream(stream->bytes(), plainSize);
  // The minimum applies to the unpacked size. The error ends the load, except where loadModels and
  // loadModel catch it and warn.
  if (bytes.size() < minimum) throw OdError(eInvalidInput);
  return bytes;
}

// The sum of what the lists announce: 3 non-model records and one model with 10 graphic and 5
// control ones give 18.
static uint64_t numElementRecords(const OdDgOle2Storage& root) {
  uint64_t count = numElementRecords(root, kNonModel);
  if (const OdDgOle2StoragePtr models = root.openStorage(kModels))
    for (const OdDgOle2Storage::Child& child : models->children())
      if (const OdDgOle2StoragePtr model = models->openStorage(child.name))
        count += numElementRecords(*model, kGraphic) + numElementRecords(*model, kControl);
  return count;
}

// As long as it lives, the controller is the database's current one and the meter runs.
struct OdDgn8FileController::Loading {
  Loading(OdDgn8FileController& controller, const OdDgOle2Storage& root)
      : current(controller.database_.fileController_, &controller),
        meter(controller.database_.hostAppServices().progressMeter()) {
    meter.start(OdDgHostAppServices::getMessageText(OdDgHostAppServices::kLoading));
    // The meter takes an int, so a larger count is cut to INT_MAX before the cast.
    meter.setLimit(int(std::min<uint64_t>(numElementRecords(root), INT_MAX)));
  }
  ~Loading() { meter.stop(); }
  // Puts the previous controller back even when loading raises.
  const QScopedValueRollback<OdDgn8FileController*> current;
  OdDbHostAppProgressMeter& meter;
};

void OdDgn8FileController::runPostLoadActions() {
  // The action added last runs first, and one that is added by a running action comes next. An
  // OdError costs only that action; the others still run.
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
  // Raised before anything of the file has gone into the database.
  if (root.openStorage(kEnciphered)) throw OdError(eEncryptingError);
  for (const OdString& name : root.lostEntries())
    warning_("Part " + name + " of the file is damaged and left out");
  const auto header = record(root, kHeader, kHeaderPlainSize, kShortHeaderSize);
  std::vector<uint8_t>& into = database_.fileHeader_.bytes;
  // A stored header shorter than the record in memory gives just its first 824 bytes, and the
  // bytes behind them keep their present values. A longer one is cut to the record's size.
  std::copy_n(header.begin(), header.size() < into.size() ? kShortHeaderSize : into.size(),
              into.begin());
  const uint64_t highest = database_.fileHeader_.get<uint64_t>(kHighestElementId);
  // A highest id of 41 makes 42 the next handle, unless the database is already further on.
  // UINT64_MAX has no successor and is passed over.
  if (highest != UINT64_MAX) database_.nextHandle_ = std::max(database_.nextHandle_, highest + 1);
  const OdDgOle2StreamPtr settings = root.openStream(kSettings);
  if (!settings) throw OdError(eInvalidInput);
  database_.settings_ = settings->bytes();
  database_.modelFragment_ = record(root, kFragment, 0, 0);

  // All property sets are taken as bytes, also those that nothing here interprets, so that save
  // can put them back.
  for (const OdDgOle2Storage::Child& child : root.children())
    if (!child.isStorage && child.name.startsWith(kPropertySet))
      if (const OdDgOle2StreamPtr stream = root.openStream(child.name))
        database_.propertySets_[child.name] = stream->bytes();
  auto read = [&](auto& set) {
    try {
      // The index operator makes an empty entry for a set that the file lacks; save fills it.
      set.read(OdByteReader(database_.propertySets_[set.kStreamName]));
    } catch (const OdError& e) {
      warning_("The summary of the design is damaged: " + e.description());
    }
  };
  read(database_.summary_);
  read(database_.documentSummary_);

  loadModels(root);
  if (!root.openStorage(kNonModel)) throw OdError(eInvalidInput);
  for (const OdDgElementPtr& e : OdDgElementListReader(database_, warning_).read(root, kNonModel))
    database_.addNonModelElement(e);

  const auto design = database_.getDesignFileHeader(kOdDgForWrite);
  if (const auto colors = design->findXAttribute<OdDgTrueColorXAttribute>())
    for (const OdCmColor& c : colors->getColors()) database_.appendExtendedColor(c);
  database_.setWorkingUnit(kMasterUnits);
  // Only now, with the models and the non-model elements loaded, can an action count on finding
  // elements from any list.
  runPostLoadActions();
  database_.finishLoadedElements();
}

void OdDgn8FileController::loadModels(const OdDgOle2Storage& root) {
  std::vector<OdDgModelPtr> models;
  bool isWhole = false;
  try {
    if (const auto index = root.openStorage(kIndexStorage); index && index->has(kIndex)) {
      database_.models().readIndex(OdByteReader(record(*index, kIndex, 0, 0)), models);
      // Stays false if readIndex raises. Models it had delivered by then are kept, and the
      // storages supply the others: with 0 and 1 delivered and storages 0 to 3, numbers 2 and 3
      // are added below.
      isWhole = !models.empty();
    }
  } catch (const OdError& e) {
    warning_("The model index is damaged: " + e.description());
  }
  const OdDgOle2StoragePtr all = root.openStorage(kModels);
  if (!all) return;
  std::set<uint32_t> listed;
  for (const OdDgModelPtr& model : models) listed.insert(model->getEntryId());
  if (!isWhole)
    for (const OdDgOle2Storage::Child& child : all->children()) {
      uint32_t number = 0;
      if (!child.isStorage || !getModelNumberOfStorage(child.name, number) || listed.count(number))
        continue;
      models.push_back(odNew<OdDgModel>());
      // Provisional values, which stand if the model's own header is absent or can't be read.
      models.back()->set3dFlag(false);
      models.back()->setName("Model");
      models.back()->setEntryId(number);
    }
  for (const OdDgModelPtr& model : models) {
    const OdDgOle2StoragePtr storage = all->openStorage(getModelStorageName(model->getEntryId()));
    // A number that is already in the table, as when the index lists it twice, isn't loaded again,
    // so its elements don't come in twice.
    if (storage && database_.models().getAt(model->getEntryId()).isNull())
      loadModel(*storage, *model);
    else
      warning_("Model " + model->getName() + " is missing");
  }
}

void OdDgn8FileController::loadModel(const OdDgOle2Storage& storage, OdDgModel& model) {
  try {
    if (storage.has(kModelHeader))
      model.readHeaderChunk(record(storage, kModelHeader, 0, 0), &database_);
  } catch (const OdError& e) {
    warning_("The settings of model " + model.getName() + " are damaged: " + e.description());
  }
  // The model enters the table before its elements are read, as they get its element id as owner.
  database_.models().addLoaded(&model);
  OdDgElementListReader reader(database_, warning_);
  for (const char* list : {kGraphic, kControl})
    for (const OdDgElementPtr& e : reader.read(storage, list, model.elementId()))
      model.appendElementId(e->elementId(), list == kControl);
}

void OdDgn8FileController::save(OdDgOle2Storage& root) {
  const OdDgQuietChanges quiet(&database_);
  struct InUors {  // while the file is written
    OdDgDatabase& database;
    // Initialised from the member above, so the two must keep their order. The destructor restores
    // the unit also when saving raises.
    const OdDgModelUnitKind before = database.getWorkingUnit();
    explicit InUors(OdDgDatabase& d) : database(d) { database.setWorkingUnit(kUors); }
    ~InUors() { database.setWorkingUnit(before); }
  } const inUors(database_);

  // Done ahead of the element lists, so that the header element carries the current colours when
  // it is written.
  if (!database_.extendedColors().empty()) {
    OdDgTrueColorXAttribute colors;
    colors.setColors(database_.extendedColors());
    const auto design = database_.getDesignFileHeader(kOdDgForWrite);
    const auto known = design->findXAttribute<OdDgTrueColorXAttribute>();
    // Equal XML leaves the stored XAttribute untouched.
    if (!known || known->getXmlString() != colors.getXmlString()) {
      design->removeXAttributes(colors.kHandlerId);
      design->addXAttribute(&colors);
    }
  }

  const OdDgOle2StoragePtr models = root.createStorage(kModels);
  database_.models().forEach(kOdDgForWrite, [&](OdDgModel& model) {
    const auto storage = models->createStorage(getModelStorageName(model.getEntryId()));
    put(*storage, kModelHeader, packStream(model.writeHeaderChunk(), 0));
    auto write = [&](const std::vector<OdDgElementId>& ids, const char* name) {
      OdDgElementListWriter writer;
      // An id whose element can't be opened is left out of the list.
      for (OdDgElementId id : ids)
        if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
      writer.write(*storage, name);
    };
    write(model.graphicElements(), kGraphic);
    write(model.controlElements(), kControl);
  });
  put(*root.createStorage(kIndexStorage), kIndex, packStream(database_.models().writeIndex(), 0));

  OdDgElementListWriter writer;
  for (OdDgElementId id : database_.nonModelElements())
    if (const OdDgElementPtr e = id.openElement(kOdDgForWrite)) writer.add(*e);
  writer.write(root, kNonModel);

  // load adds the 1 again. Set after the lists are written, so that handles given out meanwhile
  // are counted.
  database_.fileHeader_.set(kHighestElementId, database_.getNextHandle() - 1);
  database_.fileHeader_.set(kTime, currentTimeStampMs());
  put(root, kHeader, packStream(database_.fileHeader_.bytes, kHeaderPlainSize));
  auto refresh = [&](const auto& set) {
    std::vector<uint8_t>& stream = database_.propertySets_[set.kStreamName];
    // An unmodified set keeps the bytes it was loaded from; only an empty or changed one is
    // written anew.
    if (stream.empty() || set.isModified()) stream = set.write();
  };
  refresh(database_.summary_);
  refresh(database_.documentSummary_);
  for (const auto& [name, stream] : database_.propertySets_) put(root, name, stream);
  // Goes out without packing, as load takes this stream's bytes directly.
  put(root, kSettings, database_.settings_);
  put(root, kFragment, packStream(database_.modelFragment_, 0));
}
