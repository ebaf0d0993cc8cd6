// How a design lies in a V8 file: the storages and streams below its root.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/io/OdDgElementList.h"

class OdDgModel;

class OdDgn8FileController {
 public:
  OdDgn8FileController(OdDgDatabase& database, OdDgWarning warning)
      : database_(database), parts_(database.fileParts()), warning_(std::move(warning)) {}

  // Into an empty database, which is in master units afterwards. What can't be read is left out
  // and told; without its header records a file isn't read at all (eInvalidInput), nor when it is
  // enciphered (eEncryptingError). The database keeps the file for what else is in it.
  void load(const OdDgFilePtr& file);
  // Into an empty file. What the loaded one held beside the design is in it again. eInvalidInput
  // for two models of one number.
  void save(OdDgFile& file);

  // For elements that depend on others which come later in the file: the action runs when all are
  // there, the last one added first. While a file is being loaded, OdDgDatabase::fileController()
  // answers the controller.
  void addPostLoadAction(std::function<void()> action) { actions_.push_back(std::move(action)); }

 private:
  void runPostLoadActions();
  void loadSummaries(OdDgFile& file);
  std::vector<OdDgElementPtr> loadList(OdDgBlock& from, const OdString& name, OdDgElementId owner);
  void loadModels(OdDgFile& file);
  void loadModel(const OdDgBlockPtr& block, OdDgModel& model);

  OdDgDatabase& database_;
  OdDgFileParts& parts_;
  OdDgWarning warning_;
  uint64_t lostElements_ = 0;
  std::vector<std::function<void()>> actions_;
};
