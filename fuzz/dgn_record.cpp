// An element record, with those of its components behind it: read, drawn, taken apart, and written
// back as it was.
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/OdDgElementList.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"

static std::vector<uint8_t> write(OdDgElement& e) {
  OdByteWriter out;
  e.writeRecord(out, OdDgFiler::kFile);
  return out.bytes;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  OdByteReader in(data, size);
  const auto next = [&in]() -> OdDgElementPtr {
    const uint64_t length = 4 + 2 * uint64_t(in.slice(in.tell() + 8, 4).u32());
    return readElementRecord(in.part(std::min(length, in.left())), nullptr);
  };
  try {
    const OdDgElementPtr e = next();
    for (const OdDgAttributeLinkagePtr& l : e->getAllLinkages()) l->getData();
    try {
      while (e->components() && in.left()) e->components()->append(next());
    } catch (const OdError&) {
    }
    const std::vector<uint8_t> record = write(*e);
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
    if (!e->components() && write(*again) != record) __builtin_trap();

    OdGiGeometrySimplifier sink;
    OdGiBaseVectorizer(sink).draw(*e);
    std::vector<OdDgElementPtr> parts;
    e->explode(parts);
    e->transformBy(OdGeMatrix3d::rotation(1, {1, 2, 3}));
    e->convertTo(false);
  } catch (const OdError&) {
  }
  return 0;
}
