// Opens and saves a DXF file of 400,000 mixed entities. The measure is what any reader must do:
// read the file, split it into groups and convert every number. Fails where opening takes more than
// five times as long, saving longer than opening, or memory more than ten times the file.
#include <QFile>
#include <QTemporaryDir>
#include <charconv>
#include <cstdio>
#include <ctime>

#include "export/RDwgExporter.h"
#include "kit/runtime/OdBytes.h"
#include "plugin/RDwgImporter.h"
#include "tests/support/samples.h"

namespace {

constexpr int kEach = 100000, kRounds = 4;

class Groups {
 public:
  explicit Groups(const QString& path) : file_(path) { file_.open(QIODevice::WriteOnly); }
  ~Groups() { flush(); }
  Groups& put(int code, const char* value) {
    char line[64];
    out_.append(line, std::snprintf(line, sizeof line, "%3d\r\n%s\r\n", code, value));
    if (out_.size() > 1 << 20) flush();
    return *this;
  }
  Groups& put(int code, double value) {
    char number[40];
    std::snprintf(number, sizeof number, "%.9g", value);
    return put(code, number);
  }
  Groups& point(int code, double x, double y) {
    return put(code, x).put(code + 10, y).put(code + 20, 0.0);
  }
  void entity(const char* name, const char* marker) {
    char handle[20];
    std::snprintf(handle, sizeof handle, "%X", ++handle_);
    put(0, name).put(5, handle).put(100, "AcDbEntity").put(8, "0").put(62, "     3");
    put(100, marker);
  }

 private:
  void flush() {
    file_.write(out_);
    out_.clear();
  }
  QFile file_;
  QByteArray out_;
  unsigned handle_ = 0x100;
};

void generate(const QString& path) {
  Groups out(path);
  out.put(0, "SECTION").put(2, "HEADER").put(9, "$ACADVER").put(1, "AC1015").put(0, "ENDSEC");
  out.put(0, "SECTION").put(2, "ENTITIES");
  for (int i = 0; i < kEach; ++i) {
    const double x = i % 1000 + i * 1.000123e-4, y = i / 1000 + i * 3.14159e-5;
    out.entity("LINE", "AcDbLine");
    out.point(10, x, y).point(11, x + 0.5123, y + 0.7321);
    out.entity("CIRCLE", "AcDbCircle");
    out.point(10, x, y).put(40, 0.25 + x / 3e4);
    out.entity("LWPOLYLINE", "AcDbPolyline");
    out.put(90, "       10").put(70, "     0").put(43, 0.0);
    for (int k = 0; k < 10; ++k) out.put(10, x + k / 7.0).put(20, y + k % 3 / 9.0);
    out.entity("TEXT", "AcDbText");
    out.point(10, x, y).put(40, 0.2).put(1, "A text of some length").put(100, "AcDbText");
  }
  out.put(0, "ENDSEC").put(0, "EOF");
}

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

// In bytes, as the system counts it; 0 where it doesn't.
int64_t peakMemory() {
  QFile status("/proc/self/status");
  if (!status.open(QIODevice::ReadOnly)) return 0;
  for (const QByteArray& line : status.readAll().split('\n'))
    if (line.startsWith("VmHWM:")) return line.mid(6).trimmed().split(' ')[0].toLongLong() * 1024;
  return 0;
}

// Of the processor: all of it is one thread's work, and other programs don't count.
template <class Work>
double secondsOf(Work work) {
  const std::clock_t start = std::clock();
  work();
  return double(std::clock() - start) / CLOCKS_PER_SEC;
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
  std::printf("Design of meshes: open %.2f s (%.1f times the large file)\n", open, open / large);
  return ok && open <= 3 * large;
}

}  // namespace

int main() {
  QTemporaryDir folder;
  const QString path = folder.filePath("large.dxf"), saved = folder.filePath("saved.dxf");
  generate(path);
  const double size = double(QFile(path).size());

  double read = 0, open = 0, save = 0, sum = 0, memory = 0;
  bool ok = true;
  for (int round = 0; round < kRounds; ++round) {
    read += secondsOf([&] { sum += baseline(path); }) / kRounds;
    RDocument document;
    open += secondsOf(
                [&] { ok = RDwgImporter(document, nullptr, nullptr).importFile(path, {}) && ok; }) /
            kRounds;
    if (round == 0) memory = double(peakMemory());
    ok = ok && document.queryBlockEntities(document.getModelSpaceBlockId()).size() == 4 * kEach;
    save += secondsOf([&] {
              RDwgExporter exporter(document, nullptr, nullptr);
              ok = exporter.exportFile(saved, "R15 [2000/LT2000] DXF Drawing", false) && ok;
            }) /
            kRounds;
  }
  std::printf(
      "%.0f MB; read and convert %.2f s, open %.2f s (%.1f times), save %.2f s, memory %.1f "
      "times\n",
      size / 1e6, read, open, open / read, save, memory / size);
  if (!ok || sum == 0) std::printf("The drawing did not arrive whole\n");
  ok = opensMeshesInTime(open) && ok;
  return ok && open <= 5 * read && save <= open && memory <= 10 * size ? 0 : 1;
}
