// How fast drawings open and are saved: the same 100,000 entities as DXF and as DWG, and a real
// drawing. The baseline copies the bytes of the DWG file once.
#include <benchmark/benchmark.h>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "tests/support/samples.h"

namespace {

// Has to run before a database is made or read. drawing() calls it once, within its static;
// openSampleDwg doesn't use drawing() and calls it itself, since it may be the only benchmark
// chosen.
void start() {
  odDbInitialize();
  odDwgInitialize();
  dxfInitialize();
}

// Built on the first call and kept, so that the DXF and the DWG file come from the same database.
const OdDbDatabasePtr& drawing() {
  static const OdDbDatabasePtr db = [] {
    start();
    const OdDbDatabasePtr made = OdDbDatabase::create();
    auto* space = made->getModelSpaceId().get<OdDbBlockTableRecord>();
    for (int i = 0; i < 25000; ++i) {
      // Rows of 500: number 1234 lies at x = 234 * 1.1 = 257.4 and y = 2 * 1.7 = 3.4. The division
      // i / 500 has to stay one of whole numbers.
      const OdGePoint3d at(i % 500 * 1.1, i / 500 * 1.7, 0);
      OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
      line->setStartPoint(at);
      line->setEndPoint(at + OdGeVector3d(1, 0.3, 0));
      space->appendOdDbEntity(line);
      OdSmartPtr<OdDbCircle> circle = odNew<OdDbCircle>();
      circle->setCenter(at);
      circle->setRadius(0.7);
      space->appendOdDbEntity(circle);
      OdSmartPtr<OdDbPolyline> polyline = odNew<OdDbPolyline>();
      for (int k = 0; k < 10; ++k)
        polyline->addVertexAt(k, {at.x + k * 0.1, at.y + k % 3}, k == 4 ? 0.5 : 0);
      space->appendOdDbEntity(polyline);
      OdSmartPtr<OdDbText> text = odNew<OdDbText>();
      text->setPosition(at);
      text->setHeight(0.25);
      text->setTextString(QStringLiteral("Text %1").arg(i));
      space->appendOdDbEntity(text);
    }
    return made;
  }();
  return db;
}

// Each format is saved on its first use; an empty entry means that this is still to be done. The
// type serves as the index, so its two values must be 0 and 1.
const std::vector<uint8_t>& saved(OdDb::SaveType type) {
  static std::vector<uint8_t> files[2];
  if (files[type].empty()) {
    OdMemoryStream out;
    drawing()->writeFile(&out, type, OdDb::kR2018);
    files[type] = out.bytes();
  }
  return files[type];
}

// Every round reads into a new database. Setting up the stream and letting go of the database at
// the end of the body count in the time too.
void open(benchmark::State& state, const std::vector<uint8_t>& bytes) {
  for (auto _ : state) {
    OdMemoryStream file(bytes);
    const OdDbDatabasePtr db = odNew<OdDbDatabase>();
    db->readFile(&file);
    benchmark::DoNotOptimize(db.get());
  }
  state.SetBytesProcessed(state.iterations() * int64_t(bytes.size()));
}

void openDxf(benchmark::State& state) { open(state, saved(OdDb::kDxf)); }
void openDwg(benchmark::State& state) { open(state, saved(OdDb::kDwg)); }

void saveDwg(benchmark::State& state) {
  for (auto _ : state) {
    OdMemoryStream out;
    drawing()->writeFile(&out, OdDb::kDwg, OdDb::kR2018);
    benchmark::DoNotOptimize(out.bytes().data());
  }
}

void openSampleDwg(benchmark::State& state) {
  start();
  const QString path = samplePath("r2000.dwg");
  if (path.isEmpty()) return state.SkipWithError("no sample drawing; see KELMO_SAMPLES");
  const QByteArray bytes = readFile(path);
  // The braces make a temporary vector, which lives until open returns.
  open(state, {bytes.begin(), bytes.end()});
}

void copyOnly(benchmark::State& state) {
  for (auto _ : state) {
    const std::vector<uint8_t> copy = saved(OdDb::kDwg);
    benchmark::DoNotOptimize(copy.data());
  }
}

}  // namespace

// In a full run, openDxf and openDwg fill the caches of drawing() and saved() ahead of their
// loops. saveDwg and copyOnly call those functions inside their loops and then find the results
// ready.
BENCHMARK(openDxf)->Unit(benchmark::kMillisecond);
BENCHMARK(openDwg)->Unit(benchmark::kMillisecond);
BENCHMARK(saveDwg)->Unit(benchmark::kMillisecond);
BENCHMARK(openSampleDwg)->Unit(benchmark::kMillisecond);
BENCHMARK(copyOnly)->Unit(benchmark::kMillisecond);
