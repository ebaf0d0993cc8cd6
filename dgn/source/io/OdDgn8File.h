// How a design lies in a V8 file: the storages and streams below its root.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/io/OdDgElementList.h"

class OdDgModel;

class OdDgn8FileController {
 public:
  OdDgn8FileController(OdDgDatabase& database, OdDgWarning warning)
      : database_(database), warning_(std::move(warning)) {}

  // Into an empty database, which is in master units afterwards. What can't be read is left out
  // and told; without its header records a file isn't read at all (5), nor when it is enciphered
  // (428).
  void load(const OdDgOle2Storage& root);
  void save(OdDgOle2Storage& root);

 private:
  std::vector<uint8_t> record(const OdDgOle2Storage& root, const char* name, uint64_t plainSize,
                              uint64_t minimum) const;
  void loadModels(const OdDgOle2Storage& root);
  void loadModel(const OdDgOle2Storage& storage, OdDgModel& model);

  OdDgDatabase& database_;
  OdDgWarning warning_;
};
