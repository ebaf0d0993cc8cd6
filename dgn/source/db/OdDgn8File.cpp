/*
 * Moves a design between a database and the blocks and chunks of a file. load() takes out of the
 * file what it reads and keeps the remainder in parts_, from which save() adds it to the new file.
 * Both use the same lists: graphic and control elements for each model, and the elements of no
 * model. Damage to titles, the index or a model's header becomes a warning, while a missing
 * header, settings, fragment or non-model list raises eInvalidInput. Actions collected in actions_
 * run near the end of load().
 */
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
#include "kit/runtime/OdCounted.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace {

constexpr char kHeader[] = "Dgn~H", kSettings[] = "Dgn~S", kFragment[] = "Dgn~Mf",
               kEnciphered[] = "Dgn~ULC", kIndexStorage[] = "Dgn^Ix", kIndex[] = "Dgn~Mix",
               kModels[] = "Dgn-Md", kModelHeader[] = "Dgn~Mh", kGraphic[] = "Dgn^G",
               kControl[] = "Dgn^C", kNonModel[] = "Dgn^Nm";

void put(OdDgBlock& into, const OdString& name, const std::vector<uint8_t>& bytes) {
  const OdDgChunkPtr chunk = OdDgChunk::createByName(name);
  chunk->writeBytesAt(0, bytes.data(), bytes.size());
  into.addChunk(chunk);
}

// Out of the block; eInvalidInput for one that is missing or too short.
std::vector<uint8_t> take(OdDgBlock& from, const char* name, uint64_t minimum = 0) {
  const OdDgChunkPtr chunk = from.takeChunk(name);
  if (!chunk || chunk->size() < minimum) throw OdError(eInvalidInput);
  return chunk->data();
}

// The XAttributes go to a second block with an A after the name, so "Dgn^G" is joined by "Dgn^GA";
// loadList() looks for the same pair. The two are linked before the elements are written, and the
// second is added only if it has received chunks.
void saveList(OdDgBlock& into, const OdString& name, const std::vector<OdDgElementId>& ids,
              OdDbHostAppProgressMeter& meter) {
  const auto list = odNew<OdDgElementBlock>(name);
  const auto xAttributes = odNew<OdDgXAttributeBlock>(name + 'A');
  list->setXAttributeBlock(xAttributes);
  OdDgElementIterator elements(ids, nullptr);
  list->writeElements(elements, &meter);
  into.addBlock(list);
  if (xAttributes->numChunks()) into.addBlock(xAttributes);
}

// As long as it lives, the host's meter runs.
class Progress {
 public:
  Progress(OdDgHostAppServices& services, const OdString& text, uint64_t steps)
      : services_(services), meter_(services.getProgressMeter()) {
    meter_.start(text);
    // The meter counts in int, so a larger number of steps is cut to INT_MAX.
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

// Gives the limit of the meter in save(). An element counts as one, plus what countComponents()
// gives for its components: with 3 of them it makes 4.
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

// Takes actions from the end, so one that an action adds runs before the older ones. An OdError
// costs only that action and a warning; other exceptions leave the loop.
void OdDgn8FileController::runPostLoadActions() {
  while (!actions_.empty()) {
    const std::function<void()> action = std::move(actions_.back());
    actions_.pop_back();  // first: it may add others
    try {
      action();
    } catch (const OdError& e) {
      odTrace("OdDgn8FileController: " + e.description());
      warning_("An element is incomplete");
    }
  }
}

void OdDgn8FileController::load(const OdDgFilePtr& file) {
  if (!file) throw OdError(eNullObjectPointer);
  const OdDgQuietChanges quiet(&database_);
  // The database knows this controller only during the load; the former pointer comes back on an
  // exception too.
  const QScopedValueRollback<OdDgn8FileController*> current(database_.fileController_, this);
  OdDgHostAppServices& services = database_.getHostAppServices();
  const Progress progress(services, services.getMessageText(services.kLoading),
                          file->numElementRecords());
  // Comes before anything is taken out of the file, so that a protected one gets this message and
  // not eInvalidInput for a missing part.
  if (file->getBlock(kEnciphered))
    throw OdError(odErrorText(eEncryptingError) +
                      ": the file is protected. It opens only in the program that made it, with "
                      "its password or licence; save a copy without protection there",
                  eEncryptingError);
  parts_.header.read(take(*file, kHeader, parts_.header.kShortSize));
  // Done before any element is loaded. save() stores the highest handle given out, and this is
  // where it comes back.
  database_.reserveHandle(parts_.header.getHighestHandle());
  parts_.settings = take(*file, kSettings);
  // Nothing here needs it: it stays in the file as it is, packed and perhaps damaged.
  if (!file->getChunk(kFragment)) throw OdError(eInvalidInput);
  // An empty fragment tells save() to write none of its own, so the chunk is left to parts_.rest.
  parts_.modelFragment.clear();

  loadSummaries(*file);
  loadModels(*file);
  if (!file->getBlock(kNonModel)) throw OdError(eInvalidInput);
  for (const OdDgElementPtr& e : loadList(*file, kNonModel, {})) database_.addNonModelElement(e);
  // What take() has removed is gone from the file by now; save() passes on the rest.
  parts_.rest = file;
  if (lostElements_)
    warning_("The design is damaged: " + odCounted(int(std::min<uint64_t>(lostElements_, INT_MAX)),
                                                   "element(|s) (is|are) lost"));

  const auto design = database_.openDesignFileHeader(kOdDgForWrite);
  if (const auto colors = design->findXAttribute<OdDgTrueColorXAttribute>())
    for (const OdCmColor& c : colors->getColors()) database_.appendExtendedColor(c);
  // The post-load actions come after this and so find the models in master units.
  database_.setWorkingUnitKindForAllModels(kMasterUnits);
  runPostLoadActions();
  database_.finishLoadedElements();
}

// The elements of a list and their XAttributes, out of the block.
std::vector<OdDgElementPtr> OdDgn8FileController::loadList(OdDgBlock& from, const OdString& name,
                                                           OdDgElementId owner) {
  // A missing list counts as empty. For the non-model list load() checks the block itself, since
  // here its absence would go unnoticed.
  const auto list = OdDgElementBlock::cast(from.getBlock(name));
  if (!list) return {};
  list->setXAttributeBlock(from.getBlock(name + 'A'));
  const std::vector<OdDgElementPtr> top = list->loadElements(database_, owner, warning_);
  // Summed over the lists, so that load() gives one warning with the total.
  lostElements_ += list->lostElements;
  return top;
}

void OdDgn8FileController::loadSummaries(OdDgFile& file) {
  auto read = [&](auto& set) {
    const OdDgChunkPtr stream = file.takeChunk(set.kStreamName);
    // Without a stream the set keeps the defaults of its constructor.
    if (!stream) return;
    try {
      // The bytes are stored before they are parsed. If parsing fails they are still there, and
      // save() writes them back as they were unless the set has been modified.
      set.read(OdByteReader(parts_.propertySets[set.kStreamName] = stream->data()));
    } catch (const OdError&) {
      warning_("Title and author are damaged");
    }
  };
  read(database_.getSummaryInformation());
  read(database_.getDocumentSummaryInformation());
}

// Matches the models of the index with the storages, then deals with the storages left over.
// isWhole is true only if the index was read without an error and names at least one model; only
// then are leftover storages kept as they are instead of being loaded as models.
void OdDgn8FileController::loadModels(OdDgFile& file) {
  OdDgModelTable& table = *database_.getModelTable();
  std::vector<OdDgModelPtr> models;
  bool isWhole = false;
  try {
    if (const OdDgBlockPtr index = file.getBlock(kIndexStorage); index && index->getChunk(kIndex)) {
      table.readIndex(OdByteReader(take(*index, kIndex)), models);
      isWhole = !models.empty();
    }
  } catch (const OdError&) {
    warning_("The list of models is damaged");
  }
  const OdDgBlockPtr all = file.getBlock(kModels);
  std::map<uint32_t, OdDgBlockPtr> numbered;
  std::vector<OdDgBlockPtr> others;
  if (all)
    for (const OdDgBlockPtr& block : all->takeBlocks()) {
      uint32_t number = 0;
      // A second storage with the same number fails in emplace() and goes to the others, like one
      // whose name has no number.
      if (!getModelNumberOfStorage(block->getName(), number) ||
          !numbered.emplace(number, block).second)
        others.push_back(block);
    }
  uint32_t highest = 0;
  for (const OdDgModelPtr& model : models) {
    // extract() takes the storage out of the map, so that afterwards it holds only those the index
    // doesn't name.
    if (const auto block = numbered.extract(model->getEntryId()))
      loadModel(block.mapped(), *model);
    else
      warning_("The model \"" + model->getName() + "\" is missing");
    highest = std::max(highest, model->getEntryId());
  }

  // Without an index every storage is a model. Those whose name tells no number, or that of another
  // one, get one that is left.
  const auto load = [&](const OdDgBlockPtr& block, uint32_t number) {
    const OdDgModelPtr model = OdDgModel::createObject();
    // These settings serve a storage whose header chunk is missing or can't be read, as
    // loadModel() goes on without it.
    model->set3dFlag(false);
    model->setName("Model");
    model->setEntryId(number);
    loadModel(block, *model);
    highest = std::max(highest, number);
  };
  // A storage put back here stays part of the file that load() keeps as parts_.rest.
  for (const auto& [number, block] : numbered) isWhole ? all->addBlock(block) : load(block, number);
  for (const OdDgBlockPtr& block : others) {
    // The first model in an empty table gets 0; after 0, 1 and 5 the next one gets 6. After the
    // highest uint32_t the sum wraps to 0, and the look into the table below keeps a number in use
    // from being given twice.
    const uint32_t next = table.ids().empty() ? 0 : highest + 1;
    if (isWhole || !block->getChunk(kModelHeader) || !table.getAt(next).isNull())
      all->addBlock(block);
    else
      load(block, next);
  }
}

// A damaged header costs only the settings: the model is still added to the table and its elements
// are loaded. It is added before the lists, whose elements get its elementId() as owner.
void OdDgn8FileController::loadModel(const OdDgBlockPtr& block, OdDgModel& model) {
  try {
    if (block->getChunk(kModelHeader))
      model.readHeaderChunk(take(*block, kModelHeader), &database_);
  } catch (const OdError&) {
    warning_("The settings of the model \"" + model.getName() + "\" are damaged");
  }
  database_.getModelTable()->addLoaded(&model);
  for (const char* list : {kGraphic, kControl})
    for (const OdDgElementPtr& e : loadList(*block, list, model.elementId()))
      model.appendElementId(e->elementId(), list == kControl);
  // save() finds this under the same entry id and adds what is left of it to the model's new
  // block.
  parts_.restOfModels[model.getEntryId()] = block;
}

void OdDgn8FileController::save(OdDgFile& file) {
  OdDgHostAppServices& services = database_.getHostAppServices();
  const Progress progress(
      services, services.getMessageText(services.kSaving, qUtf16Printable(file.getName())),
      numElementRecords(database_));
  const OdDgQuietChanges quiet(&database_);
  // Files hold UORs. Afterwards each model has its own working unit again.
  std::vector<std::pair<OdDgModelPtr, OdDgModelUnitKind>> units;
  database_.getModelTable()->forEach(
      kOdDgForWrite, [&](OdDgModel& m) { units.emplace_back(&m, m.getWorkingUnit()); });
  // Runs when save() is left by an exception as well. It is declared after units and quiet, so
  // both still exist when it puts the units back.
  const auto back = qScopeGuard([&] {
    const OdDgModel::Views views = OdDgModel::viewsOf(database_);
    for (const auto& [model, unit] : units) model->setWorkingUnit(unit, &views);
  });
  // Declared after the guard and therefore undone first: the database has its own unit again
  // before the models get theirs.
  const QScopedValueRollback<OdDgModelUnitKind> unitOfAll(database_.workingUnit_);
  database_.setWorkingUnitKindForAllModels(kUors);

  // Colours are only ever added; a list that has all of them stays as it is.
  const auto known = database_.openDesignFileHeader()->findXAttribute<OdDgTrueColorXAttribute>();
  // Comparing the sizes is enough because the list only grows: with 4 colours here and 3 in the
  // XAttribute it is replaced, with 3 and 3 it stays.
  if (database_.extendedColors().size() > (known ? known->getColors().size() : 0)) {
    OdDgTrueColorXAttribute colors;
    colors.setColors(database_.extendedColors());
    const auto design = database_.openDesignFileHeader(kOdDgForWrite);
    design->removeXAttributes(colors.kHandlerId);
    design->addXAttribute(&colors);
  }

  const auto models = odNew<OdDgBlock>(kModels), index = odNew<OdDgBlock>(kIndexStorage);
  file.addBlock(models);
  database_.getModelTable()->forEach(kOdDgForWrite, [&](OdDgModel& model) {
    const OdString name = getModelStorageName(model.getEntryId());
    // Two models with the same storage name would end up in one place, so the save stops.
    if (models->getBlock(name)) throw OdError(eInvalidInput);
    const auto block = odNew<OdDgModelBlock>(name);
    put(*block, kModelHeader, model.writeHeaderChunk());
    saveList(*block, kGraphic, model.graphicElements(), progress.meter());
    saveList(*block, kControl, model.controlElements(), progress.meter());
    const auto rest = parts_.restOfModels.find(model.getEntryId());
    if (rest != parts_.restOfModels.end()) block->addRestOf(*rest->second);
    models->addBlock(block);
  });
  put(*index, kIndex, database_.getModelTable()->writeIndex());
  file.addBlock(index);
  saveList(file, kNonModel, database_.nonModelElements(), progress.meter());

  // The next free handle less one is the last one given out: 501 is stored as 500.
  parts_.header.setHighestHandle(database_.getNextHandle() - 1);
  parts_.header.setSaveTime(currentTimeStampMs());
  put(file, kHeader, parts_.header.bytes());
  // A stream that came with the file is written back byte for byte unless its set was modified.
  // One that is empty, as for a new design, is made from the set.
  auto refresh = [&](const auto& set) {
    std::vector<uint8_t>& stream = parts_.propertySets[set.kStreamName];
    if (stream.empty() || set.isModified()) stream = set.write();
  };
  refresh(database_.getSummaryInformation());
  refresh(database_.getDocumentSummaryInformation());
  for (const auto& [name, stream] : parts_.propertySets) put(file, name, stream);
  put(file, kSettings, parts_.settings);
  if (!parts_.modelFragment.empty()) put(file, kFragment, parts_.modelFragment);
  if (parts_.rest) file.addRestOf(*parts_.rest);
}
