/*
 * Turns streams of element records into elements of a database, and elements back into streams. On
 * loading, an element block pairs each element chunk with the XAttribute chunk of the same name,
 * whose sets are read first, so that each element can take its own by handle. The nesting of
 * elements is stored flat: a complex record tells how many of the records behind it belong to it.
 * Writing keeps that order, starts a new pair of chunks when one is full, and packs the finished
 * ones. Damage costs single records or properties where possible, and is counted or told.
 */
#include "dgn/source/io/OdDgElementList.h"

#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"

ODRX_DEFINE(OdDgXAttributeChunk)
ODRX_DEFINE(OdDgElementChunk)
ODRX_DEFINE(OdDgXAttributeBlock)
ODRX_DEFINE(OdDgElementBlock)

namespace {

// The four numbers that beginChunk writes. They stay unpacked, so the count can be read without
// unpacking the rest.
constexpr uint64_t kChunkPlainSize = 16;
constexpr uint32_t kMaxChunkRecords = 999;
constexpr uint64_t kMaxChunkSize = 0x80000;

constexpr uint64_t kDimensionKindAt = 137, kRasterComponentKindAt = 36, kMeshKindAt = 112;

// The kind that selects the class within an element type.
int subTypeOf(const CDGDispHeader& h, const OdByteReader& record, uint32_t tableKind) {
  auto field = [&record](uint64_t at, int size) {
    OdByteReader r = record.slice(at, uint64_t(size));
    return size == 1 ? r.u8() : size == 2 ? r.u16() : int(r.u32() & 0xFF);
  };
  if (odDgFormsOf(h.type) == OdDgForms::kTwoClasses)
    return h.hasDisplay() && h.display.properties & DisplayBlock::k3d ? OdDgKind::k3d
                                                                      : OdDgKind::k2d;
  if (h.type == OdDgType::kTableRecord && !h.levelEntryId) return int(tableKind);
  if (odDgKeepsKindAsLevel(h.type)) return int(h.levelEntryId);
  switch (h.type) {
    case OdDgType::kDimension:
      return field(kDimensionKindAt, 1);
    case OdDgType::kRasterAttachmentComponent:
      return field(kRasterComponentKindAt, 2);
    case OdDgType::kMesh:
      return field(kMeshKindAt, 4);
    default:
      return 0;
  }
}

unsigned long long ull(uint64_t handle) { return handle; }

void warn(const OdDgWarning& warning, const OdString& text) {
  if (warning && !text.isEmpty()) warning(text);
}

OdDgElementPtr readElement(const CDGDispHeader& header, OdByteReader record, OdDgDatabase* database,
                           const OdDgXAttributeSet& xAttributes, uint32_t kind,
                           const OdDgWarning& warning) {
  auto make = [&](OdDgElementPtr element) {
    element->setDatabase(database);
    OdString mended;
    element->readFromFiler(header, record, OdDgFiler::kFile, database, &mended);
    element->loadXAttributes(xAttributes);
    warn(warning, mended);
    return element;
  };

  OdDgElementPtr element =
      ElementClassMap::createElement(header.type, subTypeOf(header, record, kind));
  // A type without a class is kept as a proxy. The complex flag decides which, since only records
  // with it announce components.
  if (!element)
    element = header.has(header.kComplex) ? OdDgElementPtr(odNew<OdDgComplexProxyElement>())
                                          : OdDgElementPtr(odNew<OdDgProxyElement>());
  element = make(element);
  // What an element holds may tell that it is something more special.
  const int special = element->getSpecialSubType();
  const OdDgElementPtr other =
      special < 0 ? nullptr : ElementClassMap::createElement(header.type, special);
  if (!other) return element;
  // The record is read a second time, into the more special class. If that fails, the element from
  // the first reading is still whole and is returned.
  try {
    return make(other);
  } catch (const OdError& e) {
    qWarning("OdDgElementBlock: Element %llX is kept as %s: %s", ull(header.elementId),
             qPrintable(element->isA()->name()), e.what());
    warn(warning, "A damaged element lacks some settings");
    return element;
  }
}

}  // namespace

// For a single record on its own: it gets no XAttributes, and errors and repairs aren't told
// through a warning; errors pass to the caller.
OdDgElementPtr readElementRecord(OdByteReader record, OdDgDatabase* database, uint32_t kind) {
  CDGDispHeader header;
  OdDgFiler f(record);
  header.fields(f);
  return readElement(header, record, database, {}, kind, {});
}

// Each element is followed directly by its components, and each of those by its own, the order in
// which loadElements expects them.
std::vector<uint8_t> writeElementWithComponents(OdDgElement& element) {
  OdByteWriter out;
  element.writeToFiler(out, OdDgFiler::kFile);
  if (element.components())
    element.components()->forEach(kOdDgForRead, [&out](OdDgElement& child) {
      const std::vector<uint8_t> records = writeElementWithComponents(child);
      out.put(records.data(), records.size());
    });
  return std::move(out.bytes);
}

// --- streams. Both kinds begin with four numbers, of which the first and the last count what
// follows.

static void beginChunk(OdDgChunk& chunk, uint32_t third) {
  const uint32_t words[] = {0, 2, third, 0};
  chunk.writeBytesAt(0, words, sizeof words);
}

static void appendOne(std::vector<uint8_t>& bytes,
                      const std::function<void(OdByteWriter&)>& write) {
  OdByteWriter out;
  // The bytes are moved into the writer to avoid a copy, so the chunk is empty while write runs
  // and write must not look at it. The stream must already have its four numbers, as both counts
  // are patched in place, at bytes 0 and 12.
  out.bytes = std::move(bytes);
  write(out);
  const uint32_t count = OdByteReader(out.bytes).u32() + 1;
  out.patch(0, count);
  out.patch(12, count);
  bytes = std::move(out.bytes);
}

OdDgXAttributeChunk::OdDgXAttributeChunk(const OdString& name)
    : OdDgZipChunk(name, kChunkPlainSize) {}

void OdDgXAttributeChunk::addXAttributeSet(OdDgXAttributeSet set) {
  // The first set starts the stream, so a chunk that never gets one stays empty and needn't be
  // saved.
  if (!size()) beginChunk(*this, 0);
  appendOne(edit(), [&set](OdByteWriter& out) {
    OdDgFiler f(out);
    set.fields(f);
    // A number follows each set; loadXAttributeSets reads it after each one, damaged or not.
    out.u32(1);
  });
}

void OdDgXAttributeChunk::loadXAttributeSets(const OdDgWarning& warning) {
  // Takes the content out of the chunk. The memory is freed on return, and a second call finds
  // nothing to read.
  const std::vector<uint8_t> bytes = std::move(edit());
  if (bytes.empty()) return;
  OdDgFiler f{OdByteReader(bytes)};
  uint32_t count = 0, end = 0;
  f.u32(count);
  f.in().seek(std::min(kChunkPlainSize, uint64_t(bytes.size())));
  for (uint32_t i = 0; i < count; ++i) {
    OdDgXAttributeSet set;
    const uint64_t start = f.tell();
    try {
      set.fields(f);
      // Of several sets with one owner the last one stays.
      sets_[set.ownerId] = std::move(set);
    } catch (const OdError&) {
      warn(warning, "An element has damaged properties");
      // The stored length leaves out 24 bytes. For a set at 16 with length 40 this goes to 80, the
      // number behind the set is read there, and the next set starts at 84. An error raised here
      // ends the reading, but the sets found so far are kept.
      f.in().seek(start + 24 + f.in().slice(start + 4, 4).u32());  // where the next set begins
    }
    f.u32(end);
  }
}

OdDgXAttributeSet OdDgXAttributeChunk::takeXAttributeSet(uint64_t elementId) {
  // A set is given out once; a later element with the same handle gets an empty one.
  auto set = sets_.extract(elementId);
  return set ? std::move(set.mapped()) : OdDgXAttributeSet();
}

OdDgElementChunk::OdDgElementChunk(const OdString& name) : OdDgZipChunk(name, kChunkPlainSize) {}

uint32_t OdDgElementChunk::numElementRecords() const {
  return bytes_.size() < 4 ? 0 : OdByteReader(bytes_).u32();  // never packed
}

// The readers look into the bytes of this chunk, so they hold only until it is changed or packed.
std::vector<OdByteReader> OdDgElementChunk::records() {
  OdByteReader in(data());
  in.seek(std::min(kChunkPlainSize, in.size()));
  std::vector<OdByteReader> records;
  while (records.size() < numElementRecords() && in.left() >= CDGDispHeader::kSize) {
    OdByteReader start = in.slice(in.tell(), 12);
    const uint32_t first = start.u32();
    start.skip(4);
    // The size is stored in 16-bit words without the first 4 bytes: 62 stands for 128 bytes. It is
    // widened first so that doubling can't overflow.
    const uint64_t size = 4 + 2 * uint64_t(start.u32());
    // The last one is taken as it is.
    const bool isLast = records.size() + 1 == numElementRecords();
    // Without a believable size the next record can't be found, so the rest is given up;
    // loadElements counts it as lost.
    if ((first && !isLast) || size < CDGDispHeader::kSize || size > in.left()) break;
    records.push_back(in.part(size));
  }
  return records;
}

uint32_t OdDgElementChunk::loadElements(OdDgDatabase& database, OdDgElementId owner,
                                        std::vector<OdDgElementPtr>& top,
                                        const OdDgWarning& warning) {
  const std::vector<OdByteReader> records = this->records();
  uint32_t lost = numElementRecords() - uint32_t(records.size());
  struct Open {
    OdDgElementPtr element;  // null: its components go with it
    size_t end;
  };
  // The complex elements around the current record, outermost first. Say record 0 announces 3
  // components and record 1 announces 1: their ends are 4 and 3, so record 2 belongs to 1, record
  // 3 to 0, and record 4 is at the top.
  std::vector<Open> open;
  uint32_t tableKind = 0;
  OdDbHostAppProgressMeter& meter = database.getHostAppServices().getProgressMeter();
  for (size_t i = 0; i < records.size(); ++i, meter.meterProgress()) {
    while (!open.empty() && open.back().end <= i) open.pop_back();
    CDGDispHeader header;
    OdDgElementPtr element;
    try {
      OdDgFiler f(records[i]);
      header.fields(f);
      // Table records don't tell their kind themselves, so it is carried over from the table until
      // a record of another type comes.
      if (header.type == OdDgType::kTable)
        tableKind = header.levelEntryId;
      else if (header.type != OdDgType::kTableRecord)
        tableKind = 0;
      // Records within an element that was left out are passed over, but their headers are still
      // read, so that the ranges in open stay right.
      const bool lost = !open.empty() && !open.back().element;
      if (!lost) {
        // Of several records with one handle, the first keeps it, and what belongs to it.
        element = readElement(
            header, records[i], &database,
            linkedChunk ? linkedChunk->takeXAttributeSet(header.elementId) : OdDgXAttributeSet(),
            tableKind, warning);
        if (!open.empty() && !open.back().element->isAllowedChild(element->isA()))
          throw OdError_NotThatKindOfClass(element->isA(), open.back().element->isA());
      }
    } catch (const OdError& e) {
      element = nullptr;
      qWarning("OdDgElementBlock: Element %llX of type %d is left out: %s", ull(header.elementId),
               int(header.type), e.what());
      ++lost;
    }

    if (element) {
      // An element got this far only if the one around it exists, so open.back().element isn't
      // null here.
      database.addElement(element, open.empty() ? owner : open.back().element->elementId(),
                          header.elementId);
      if (open.empty())
        top.push_back(element);
      else
        open.back().element->components()->append(element);
    }
    if (!header.has(CDGDispHeader::kComplex) || records[i].size() < header.headerEnd() + 4)
      continue;
    const uint64_t components = records[i].slice(header.headerEnd(), 4).u32();
    const size_t limit = open.empty() ? records.size() : open.back().end;
    // Ranges that have ended were removed above, so limit is greater than i and this can't wrap.
    // With 10 records, record 7 announcing 5 has only 2 behind it; its range is cut to end at 10.
    if (components > limit - i - 1) warn(warning, "An element lacks some of its parts");
    if (int(open.size()) >= OdDgLimits::kElementDepth && element) {
      warn(warning, "An element is left out: it lies within too many others");
      // With null in open, the records in its range are skipped.
      element = nullptr;
    }
    open.push_back({element, size_t(std::min<uint64_t>(limit, i + 1 + components))});
  }
  return lost;
}

void OdDgElementChunk::writeElements(OdDgElement& element, OdDbHostAppProgressMeter* meter) {
  // The record goes in before its components, so that they follow it in the stream.
  appendOne(edit(), [&element](OdByteWriter& out) { element.writeToFiler(out, OdDgFiler::kFile); });
  if (meter) meter->meterProgress();
  if (const OdDgXAttributeSet* set = element.xAttributes()) {
    OdDgXAttributeSet stored = *set;
    // The handle ties the set to its element: on loading, sets are looked up by it.
    stored.ownerId = element.elementId().getHandle();
    linkedChunk->addXAttributeSet(std::move(stored));
  }
  if (element.components())
    element.components()->forEach(
        kOdDgForRead, [this, meter](OdDgElement& child) { writeElements(child, meter); });
}

// --- storages

void OdDgXAttributeBlock::readChunk(const OdDgOle2Stream& from) {
  // Elsewhere a name with $ stands for a list of elements, and createByName would make the wrong
  // class here.
  if (!from.getName().startsWith('$')) return OdDgBlock::readChunk(from);
  const auto chunk = odNew<OdDgXAttributeChunk>(from.getName());
  chunk->readChunk(from);
  addChunk(chunk);
}

std::vector<OdDgElementPtr> OdDgElementBlock::loadElements(OdDgDatabase& database,
                                                           OdDgElementId owner,
                                                           const OdDgWarning& warning) {
  std::map<OdString, OdDgXAttributeChunkPtr> sets;
  if (xAttributes_)
    for (const OdDgXAttributeChunkPtr& chunk : xAttributes_->takeChunksOf<OdDgXAttributeChunk>())
      sets.emplace(chunk->getName().toUpper(), chunk);
  std::vector<OdDgElementPtr> top;
  for (OdDgElementChunkPtr& chunk : takeChunksOf<OdDgElementChunk>()) {
    const OdString name = chunk->getName();
    if (const auto beside = sets.find(name.toUpper()); beside != sets.end()) {
      chunk->linkedChunk = beside->second;
      // Failing here costs only properties; the elements are still loaded.
      try {
        chunk->linkedChunk->loadXAttributeSets(warning);
      } catch (const OdError& e) {
        qWarning("OdDgElementBlock: %s", e.what());
        warn(warning, "An element has damaged properties");
      }
    }
    try {
      lostElements += chunk->loadElements(database, owner, top, warning);
    } catch (const OdError& e) {
      qWarning("OdDgElementBlock: %s", e.what());
      // The count is readable even when the packed part isn't, so all records of the chunk can be
      // counted as lost.
      lostElements += chunk->numElementRecords();
    }
    chunk = nullptr;  // the next one needs the memory
  }
  return top;
}

OdDgElementChunkPtr OdDgElementBlock::newElementChunk() {
  // Chunks are named $1, $2 and so on. The XAttribute chunk gets the same name, by which
  // loadElements pairs them again.
  const auto number = uint32_t(numChunks() + 1);
  const auto chunk = odNew<OdDgElementChunk>(OdString("$%1").arg(number));
  beginChunk(*chunk, number);
  chunk->linkedChunk = odNew<OdDgXAttributeChunk>(chunk->getName());
  addChunk(chunk);
  return chunk;
}

void OdDgElementBlock::writeElements(OdDgElementIterator& elements,
                                     OdDbHostAppProgressMeter* meter) {
  OdDgElementChunkPtr chunk = newElementChunk();
  const auto finish = [this, &chunk] {
    chunk->pack();
    // Without sets no XAttribute stream is made. With them xAttributes_ must be there.
    if (!chunk->linkedChunk->size()) return;
    chunk->linkedChunk->pack();
    xAttributes_->addChunk(chunk->linkedChunk);
  };
  for (; !elements.done(); elements.step()) {
    const OdDgElementPtr element = elements.item().openElement(kOdDgForWrite);
    if (!element) continue;
    const uint32_t records =
        1 + (element->components() ? element->components()->countComponents() : 0);
    const uint32_t before = chunk->numElementRecords();
    // An element is never split from its components, since their count reaches only within one
    // stream. After 990 records one with 9 components would make 1000 and starts a new chunk. An
    // empty chunk takes an element of any size, and the last one added may carry a chunk past
    // kMaxChunkSize.
    if (before && (before + records > kMaxChunkRecords || chunk->size() >= kMaxChunkSize)) {
      finish();
      chunk = newElementChunk();
    }
    chunk->writeElements(*element, meter);
  }
  // Closes the last chunk, which exists even when there were no elements.
  finish();
}
