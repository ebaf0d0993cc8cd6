// What the host adds to an import: 400,000 mixed entities, as an importer hands them over. The
// baseline allocates the same number of objects of that size and does nothing with them.
#include <benchmark/benchmark.h>

#include "host/document/RLayer.h"
#include "host/entities/RShapeEntities.h"
#include "host/entities/RTextEntity.h"
#include "host/exchange/RImporter.h"

namespace {

constexpr int kEach = 100000;

// importFile makes the entities between startImport and endImport, and add gives each its layer,
// colour, block and handle before importObjectP gets it.
class Importer : public RFileImporter {
 public:
  explicit Importer(RDocument& document) : RFileImporter(document, nullptr, nullptr) {}

  template <class Entity, class Data>
  void add(Data&& data) {
    // Forwarding passes a polyline or text that the caller moved in on to the constructor as an
    // rvalue, so that its contents needn't be copied here.
    const QSharedPointer<REntity> entity(new Entity(&getDocument(), std::forward<Data>(data)));
    entity->setLayerId(layer_);
    entity->setColor(RColor(255, 0, 0));
    entity->setBlockId(getCurrentBlockId());
    // Handles run from 1 to 4 * kEach in the order of import, without gaps. findByIdHandleAndName
    // relies on that.
    getDocument().getStorage().setObjectHandle(*entity, ++handle_);
    importObjectP(entity);
  }

  bool importFile(const QString&, const QString&) override {
    startImport();
    layer_ = getDocument().getLayerId("0");
    for (int i = 0; i < kEach; ++i) {
      // Whole-number division makes rows of 1000: i = 1234 gives (234, 1).
      const RVector at(i % 1000, i / 1000);
      add<RLineEntity>(RLineData(at, at + RVector(1, 1)));
      add<RCircleEntity>(RCircleData(at, 2.5));
      RPolylineData polyline;
      polyline.reserve(10);
      for (int k = 0; k < 10; ++k) polyline.appendVertex(at + RVector(k, k % 3));
      add<RPolylineEntity>(std::move(polyline));
      RTextData text;
      text.setText(QStringLiteral("Text"));
      text.setAlignmentPoint(at);
      add<RTextEntity>(std::move(text));
    }
    endImport();
    return true;
  }

 private:
  RObject::Id layer_ = RObject::INVALID_ID;
  RObject::Handle handle_ = 0;
};

void allocateOnly(benchmark::State& state) {
  for (auto _ : state) {
    // The vector lives for one round, so freeing the objects is timed as well, just as the end of
    // the document is in importEntities.
    std::vector<std::unique_ptr<RLineEntity>> lines;
    for (int i = 0; i < 4 * kEach; ++i) {
      lines.emplace_back(new RLineEntity(nullptr, RLineData(RVector(), RVector())));
    }
    benchmark::DoNotOptimize(lines.data());
  }
}
BENCHMARK(allocateOnly)->Unit(benchmark::kMillisecond);

void importEntities(benchmark::State& state) {
  for (auto _ : state) {
    RDocument document;
    Importer(document).importFile({}, {});
    benchmark::DoNotOptimize(document.getStorage().countEntities());
  }
}
BENCHMARK(importEntities)->Unit(benchmark::kMillisecond);

void findByIdHandleAndName(benchmark::State& state) {
  RDocument document;
  // Imported once, ahead of the loop, so that only the lookups are timed.
  Importer(document).importFile({}, {});
  RObject::Handle handle = 0;
  for (auto _ : state) {
    // Goes through the handles 1 to 400,000 and starts over: 0 gives 1, and 400,000 gives 1 again.
    // It never asks for 0, which no entity got.
    handle = handle % (4 * kEach) + 1;
    const RObject::Id id = document.getStorage().getObjectId(handle);
    benchmark::DoNotOptimize(document.queryEntityDirect(id));
    benchmark::DoNotOptimize(document.getLayerId("0"));
  }
}
BENCHMARK(findByIdHandleAndName);

}  // namespace
