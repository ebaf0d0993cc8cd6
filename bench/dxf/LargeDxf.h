// A DXF file of 400,000 mixed entities, and the measures of opening one.
#pragma once

#include <QFile>
#include <cstdio>
#include <ctime>

constexpr int kEach = 100000;  // of four kinds

// Text gathers in out_ and reaches the file in pieces of about 1 MiB; the destructor writes the
// rest. The file is therefore complete only once the object is gone, as it is when
// generateLargeDxf returns.
class Groups {
 public:
  explicit Groups(const QString& path) : file_(path) { file_.open(QIODevice::WriteOnly); }
  ~Groups() { flush(); }
  Groups& put(int code, const char* value) {
    char line[64];
    // snprintf returns the length it needed, even where it cut the text. With a code of up to
    // three digits, a value must not exceed 56 characters, so that line holds all that append
    // copies.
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
    // 0.0 and not 0, which would fit both overloads of put equally well.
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

inline void generateLargeDxf(const QString& path) {
  Groups out(path);
  out.put(0, "SECTION").put(2, "HEADER").put(9, "$ACADVER").put(1, "AC1015").put(0, "ENDSEC");
  out.put(0, "SECTION").put(2, "ENTITIES");
  for (int i = 0; i < kEach; ++i) {
    // A grid 1000 wide, with small additions that give the numbers more digits to convert: round
    // 1234 has x = 234.1234152 and y = 1.0387672.
    const double x = i % 1000 + i * 1.000123e-4, y = i / 1000 + i * 3.14159e-5;
    out.entity("LINE", "AcDbLine");
    out.point(10, x, y).point(11, x + 0.5123, y + 0.7321);
    out.entity("CIRCLE", "AcDbCircle");
    out.point(10, x, y).put(40, 0.25 + x / 3e4);
    out.entity("LWPOLYLINE", "AcDbPolyline");
    out.put(90, "       10").put(70, "     0").put(43, 0.0);
    // Ten vertices, as group 90 has announced.
    for (int k = 0; k < 10; ++k) out.put(10, x + k / 7.0).put(20, y + k % 3 / 9.0);
    out.entity("TEXT", "AcDbText");
    out.point(10, x, y).put(40, 0.2).put(1, "A text of some length").put(100, "AcDbText");
  }
  out.put(0, "ENDSEC").put(0, "EOF");
}

// In bytes, as the system counts it; 0 where it doesn't.
inline int64_t peakMemory() {
  QFile status("/proc/self/status");
  if (!status.open(QIODevice::ReadOnly)) return 0;
  // A line of "VmHWM: 2048 kB" gives 2048 * 1024 = 2,097,152 bytes. The figure is the highest
  // since the process began and doesn't fall when memory is freed, so callers take it before they
  // start other work.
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
