// Opens the sheets of a metro station, which show a dozen designs some two hundred times. The
// measure is the DXF file of 400,000 entities. Fails where the sheets take more than five times as
// long, or more than 400 MB.
#include <QTemporaryDir>
#include <algorithm>

#include "bench/dxf/LargeDxf.h"
#include "plugin/RDwgImporter.h"
#include "tests/support/samples.h"

namespace {

constexpr int kRounds = 3;

// Below 0 when it doesn't open.
double secondsToOpen(const QString& path) {
  double seconds = 1e9;  // of the quickest round
  bool ok = true;
  for (int round = 0; round < kRounds; ++round) {
    RDocument document;
    seconds = std::min(seconds, secondsOf([&] {
                         ok = RDwgImporter(document, nullptr, nullptr).importFile(path, {}) && ok;
                       }));
  }
  return ok ? seconds : -1;
}

}  // namespace

int main() {
  const QString sheets = samplePath("dgn/station/ArchitecturalSheets.dgn");
  if (sheets.isEmpty()) {
    std::printf("no sample design; see KELMO_SAMPLES\n");
    return 0;
  }
  const double station = secondsToOpen(sheets);
  const double megabytes = double(peakMemory()) / 1e6;

  const QTemporaryDir folder;
  generateLargeDxf(folder.filePath("large.dxf"));
  const double dxf = secondsToOpen(folder.filePath("large.dxf"));
  std::printf("DXF %.2f s; station %.2f s (%.1f times), %.0f MB\n", dxf, station, station / dxf,
              megabytes);
  return station > 0 && station <= 5 * dxf && megabytes < 400 ? 0 : 1;
}
