// An element record, with those of its components behind it: read, drawn, taken apart, and written
// back as it was.
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/text/OdDgTextNode.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"
#include "tests/support/dgn.h"

static OdDgElementPtr read(OdByteReader& in, OdDgDatabase* database, int depth = 0) {
  // The number at byte 8 counts 16-bit words behind the first four bytes: 10 gives 4 + 2 * 10 = 24
  // bytes. It is widened before doubling, as a large count would wrap in 32 bits.
  const uint64_t length = 4 + 2 * uint64_t(in.slice(in.tell() + 8, 4).u32());
  const OdByteReader record = in.part(std::min(length, in.left()));
  const OdDgElementPtr e = readElementRecord(record, database);
  // The depth limit bounds the recursion on nested input: an element at depth 6 is returned
  // without reading its components.
  if (!e->components() || depth > 5) return e;
  const uint32_t count = record.slice(e->header().headerEnd(), 4).u32();
  // The count comes from the input and may be far too high, so the loop also ends when no bytes
  // are left.
  while (in.left() && e->components()->countComponents() < count)
    e->components()->append(read(in, database, depth + 1));
  return e;
}

static std::vector<uint8_t> write(OdDgElement& e) {
  OdByteWriter out;
  e.writeToFiler(out, OdDgFiler::kFile);
  return out.bytes;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const DgnModule module;
  static const OdDgDatabasePtr database = [] {
    const OdDgDatabasePtr made = OdDgDatabase::createObject();
    made->initializeNewDatabase(true);
    return made;
  }();
  try {
    OdByteReader in(data, size);
    const OdDgElementPtr e = read(in, database);
    for (const OdDgAttributeLinkagePtr& l : e->getAllLinkages()) l->getData();
    const std::vector<uint8_t> record = write(*e);
    // The first writing is compared with a second one, not with the input. Elements with
    // components are left out, because readElementRecord gets a single record and read() is what
    // appends components.
    if (!e->components() && write(*readElementRecord(OdByteReader(record), database)) != record)
      __builtin_trap();

    OdGiGeometrySimplifier sink;
    OdGiContextForDgDatabase context(database);
    OdGiBaseVectorizer(sink, &context).draw(*e);
    if (const auto node = OdDgTextNode::cast(e.get())) node->layoutLines(7, 5);
    std::vector<OdDgElementPtr> parts;
    e->explode(parts);
    // The element itself is changed from here on, so this follows the comparison and the drawing.
    e->transformBy(OdGeMatrix3d::rotation(1, {1, 2, 3}));
    e->convertTo2d();
  } catch (const OdError&) {
  }
  return 0;
}
