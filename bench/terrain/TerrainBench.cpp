// A terrain is saved, loaded and contoured in a time that grows with its points only.
#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "dgn/source/db/OdDgDatabase.h"
#include "tests/dgn/terrain/Terrains.h"
#include "tests/support/dgn.h"

static void saveLoadAndContour(benchmark::State& state) {
  const DgnModule module;
  const QTemporaryDir folder;
  const auto n = int(state.range(0));
  for (auto _ : state) {
    const OdDgDatabasePtr made = OdDgDatabase::createObject(),
                          loaded = OdDgDatabase::createObject();
    made->initializeNewDatabase(true);
    // Dividing by n stretches the same hills over any size: as x goes from 0 to n, the sine's
    // argument goes from 0 to 7, for 125 as for 500.
    const auto hills = [n](double x, double y) {
      return 20 * std::sin(7 * x / n) * std::cos(7 * y / n);
    };
    // The handle is what finds the terrain again in the loaded database, which shares no objects
    // with the one that was written.
    const uint64_t handle =
        addTerrain(*made->getActiveModelId().open<OdDgModel>(kOdDgForWrite), n, hills)
            ->elementId()
            .getHandle();
    made->writeFile(folder.filePath("terrain.dgn"));
    loaded->readFile(folder.filePath("terrain.dgn"));
    const auto control = loaded->getElementId(handle).open<OdDgTerrain>()->openControl();
    OdArray<uint8_t> depressions;
    state.counters["contours"] =
        control->getMajorContours(control->getVertexArray(), depressions, 1).size();
    state.SetItemsProcessed(control->getVertexArray().size());
  }
}
// One iteration each, which fits SetItemsProcessed: it is given the vertices of a single round.
BENCHMARK(saveLoadAndContour)
    ->Arg(125)
    ->Arg(250)
    ->Arg(500)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
