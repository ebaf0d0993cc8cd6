// Opens and saves a DXF file of 400,000 mixed entities. The measure is what any reader must do:
// read the file, split it into groups and convert every number. Fails where opening takes more than
// six times as long, saving more than twelve times, or memory more than five times the file.
#include <QFile>
#include <QTemporaryDir>
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

#include "bench/dxf/LargeDxf.h"
#include "export/RDwgExporter.h"
#include "kit/runtime/OdBytes.h"
#include "plugin/RDwgImporter.h"
#include "tests/support/samples.h"

namespace {

constexpr int kRounds = 4;

double baseline(const QString& path) {
  QFile file(path);
  file.open(QIODevice::ReadOnly);
  const QByteArray bytes = file.readAll();
  double sum = 0;
  const char *p = bytes.constData(), *const end = p + bytes.size();
  const auto line = [&] {
    const char* start = p;
    const void* stop = std::memchr(p, '\n', size_t(end - p));
    p = stop ? static_cast<const char*>(stop) + 1 : end;
    while (start < p && *start == ' ') ++start;
    return start;
  };
  while (p < end) {
    int code = 0;
    const char* at = line();
    std::from_chars(at, p, code);
    at = line();
    double real = 0;
    int64_t integer = 0;
    if ((code >= 10 && code < 60) || (code >= 110 && code < 150) || (code >= 210 && code < 240)) {
      std::from_chars(at, p, real);
      sum += real;
    } else if (code >= 60 && code < 100) {
      std::from_chars(at, p, integer);
      sum += double(integer);
    }
  }
  return sum;
}

// A small design of very many faces may take three times as long as the large file.
bool opensMeshesInTime(double large) {
  const QString path = samplePath("dgn/meshes.dgn");
  if (path.isEmpty()) {
    std::printf("No design of meshes; see KELMO_SAMPLES\n");
    return true;
  }
  RDocument document;
  bool ok = false;
  const double open =
      secondsOf([&] { ok = RDwgImporter(document, nullptr, nullptr).importFile(path, {}); });
  const int arrived = document.queryBlockEntities(document.getModelSpaceBlockId()).size();
  std::printf("Design of meshes: %d entities, open %.2f s (%.2f times the large file)\n", arrived,
              open, open / large);
  return ok && arrived >= 100 && open <= 3 * large;
}

}  // namespace

int main() {
  QTemporaryDir folder;
  const QString path = folder.filePath("large.dxf"), saved = folder.filePath("saved.dxf");
  generateLargeDxf(path);
  const double size = double(QFile(path).size());

  double read = 1e9, open = read, save = read, sum = 0, memory = 0;
  bool ok = true;
  for (int round = 0; round < kRounds; ++round) {
    // The quickest counts: other programs slow the rest down.
    read = std::min(read, secondsOf([&] { sum += baseline(path); }));
    RDocument document;
    open = std::min(open, secondsOf([&] {
                      ok = RDwgImporter(document, nullptr, nullptr).importFile(path, {}) && ok;
                    }));
    if (round == 0) memory = double(peakMemory());
    ok = ok && document.queryBlockEntities(document.getModelSpaceBlockId()).size() == 4 * kEach;
    save = std::min(save, secondsOf([&] {
                      RDwgExporter exporter(document, nullptr, nullptr);
                      ok = exporter.exportFile(saved, "R15 [2000/LT2000] DXF Drawing", false) && ok;
                    }));
  }
  std::printf(
      "%.0f MB; read and convert %.2f s, open %.2f s (%.1f times), save %.2f s, memory %.1f "
      "times\n",
      size / 1e6, read, open, open / read, save, memory / size);
  if (!ok || sum == 0) std::printf("The drawing did not arrive whole\n");
  ok = opensMeshesInTime(open) && ok;
  return ok && open <= 6 * read && save <= 12 * read && memory <= 5 * size ? 0 : 1;
}
