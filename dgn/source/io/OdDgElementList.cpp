#include "dgn/source/io/OdDgElementList.h"

#include <algorithm>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/io/DgZlib.h"

namespace {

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

}  // namespace

std::vector<uint8_t> unpackStream(const std::vector<uint8_t>& stored, uint64_t plainSize) {
  if (stored.size() <= plainSize) return stored;
  const OdByteReader all(stored);
  const std::vector<uint8_t> rest =
      uncompressToString(all.slice(plainSize, all.size() - plainSize), OdDgLimits::kUnpackedStream);
  std::vector<uint8_t> content(stored.begin(), stored.begin() + long(plainSize));
  content.insert(content.end(), rest.begin(), rest.end());
  return content;
}

std::vector<uint8_t> packStream(const std::vector<uint8_t>& content, uint64_t plainSize) {
  std::vector<uint8_t> stored(
      content.begin(), content.begin() + long(std::min<uint64_t>(plainSize, content.size())));
  if (content.size() > plainSize) {
    const std::vector<uint8_t> rest =
        compressToString(content.data() + plainSize, content.size() - plainSize);
    stored.insert(stored.end(), rest.begin(), rest.end());
  }
  return stored;
}

OdDgElementPtr readElementRecord(OdByteReader record, OdDgDatabase* database,
                                 OdDgXAttributeSet xAttributes, uint32_t kind,
                                 const OdDgWarning& warning) {
  CDGDispHeader header;
  OdDgFiler f(record);
  header.fields(f);
  auto make = [&](OdDgElementPtr element) {
    element->setDatabase(database);
    OdString mended;
    element->readFromFiler(record, OdDgFiler::kFile, database, &mended);
    element->loadXAttributes(xAttributes);
    warn(warning, mended);
    return element;
  };

  OdDgElementPtr element =
      ElementClassMap::createElement(header.type, subTypeOf(header, record, kind));
  if (!element)
    element = header.has(header.kComplex) ? OdDgElementPtr(odNew<OdDgComplexProxyElement>())
                                          : OdDgElementPtr(odNew<OdDgProxyElement>());
  element = make(element);
  // What an element holds may tell that it is something more special.
  const int special = element->getSpecialSubType();
  const OdDgElementPtr other =
      special < 0 ? nullptr : ElementClassMap::createElement(header.type, special);
  if (!other) return element;
  try {
    return make(other);
  } catch (const OdError& e) {
    warn(warning, odFormat("Element %llX is kept as %s: ", ull(header.elementId),
                           qPrintable(element->isA()->name())) +
                      e.description());
    return element;
  }
}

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

uint64_t numElementRecords(const OdDgOle2Storage& parent, const OdString& name) {
  uint64_t count = 0;
  if (const OdDgOle2StoragePtr list = parent.openStorage(name))
    for (const OdDgOle2Storage::Child& child : list->children())
      if (const OdDgOle2StreamPtr stream = list->openStream(child);
          stream && child.name.startsWith('$') && stream->size() >= 4)
        count += OdByteReader(stream->bytes()).u32();
  return count;
}

std::vector<OdByteReader> OdDgElementListReader::splitRecords(const std::vector<uint8_t>& chunk) {
  OdByteReader in(chunk);
  const uint32_t announced = in.u32();
  in.seek(std::min(kChunkPlainSize, in.size()));
  std::vector<OdByteReader> records;
  while (records.size() < announced && in.left() >= CDGDispHeader::kSize) {
    OdByteReader start = in.slice(in.tell(), 12);
    const uint32_t first = start.u32();
    start.skip(4);
    const uint64_t size = 4 + 2 * uint64_t(start.u32());
    if (first || size < CDGDispHeader::kSize || size > in.left()) break;
    records.push_back(in.part(size));
  }
  return records;
}

void OdDgElementListReader::readXAttributes(const std::vector<uint8_t>& chunk, XAttributes& sets) {
  OdDgFiler f{OdByteReader(chunk)};
  uint32_t count = 0, end = 0;
  f.u32(count);
  f.in().seek(std::min(kChunkPlainSize, uint64_t(chunk.size())));
  for (uint32_t i = 0; i < count; ++i) {
    OdDgXAttributeSet set;
    const uint64_t start = f.tell();
    try {
      set.fields(f);
      sets[set.ownerId] = std::move(set);
    } catch (const OdError&) {
      warn(warning_, odFormat("The XAttributes of element %llX are damaged", ull(set.ownerId)));
      f.in().seek(start + 24 + f.in().slice(start + 4, 4).u32());  // where the next set begins
    }
    f.u32(end);
  }
}

void OdDgElementListReader::readChunk(const std::vector<uint8_t>& chunk, XAttributes& xAttributes,
                                      OdDgElementId owner, std::vector<OdDgElementPtr>& top) {
  const std::vector<OdByteReader> records = splitRecords(chunk);
  const uint32_t announced = OdByteReader(chunk).u32();
  if (records.size() < announced)
    warn(warning_,
         odFormat("%u element records can't be found", unsigned(announced - records.size())));

  struct Open {
    OdDgElementPtr element;  // null: its components go with it
    size_t end;
  };
  std::vector<Open> open;
  uint32_t tableKind = 0;
  OdDbHostAppProgressMeter& meter = database_.getHostAppServices().getProgressMeter();
  for (size_t i = 0; i < records.size(); ++i, meter.meterProgress()) {
    while (!open.empty() && open.back().end <= i) open.pop_back();
    CDGDispHeader header;
    OdDgElementPtr element;
    try {
      OdDgFiler f(records[i]);
      header.fields(f);
      if (header.type == OdDgType::kTable)
        tableKind = header.levelEntryId;
      else if (header.type != OdDgType::kTableRecord)
        tableKind = 0;
      const bool lost = !open.empty() && !open.back().element;
      if (!lost) {
        // Of several records with one handle, the first keeps it, and what belongs to it.
        auto set = xAttributes.extract(header.elementId);
        element = readElementRecord(records[i], &database_,
                                    set ? std::move(set.mapped()) : OdDgXAttributeSet(), tableKind,
                                    warning_);
        if (!open.empty() && !open.back().element->isAllowedChild(element->isA()))
          throw OdError_NotThatKindOfClass(element->isA(), open.back().element->isA());
      }
    } catch (const OdError& e) {
      element = nullptr;
      warn(warning_, odFormat("Element %llX of type %d is left out: ", ull(header.elementId),
                              int(header.type)) +
                         e.description());
    }

    if (element) {
      database_.addElement(element, open.empty() ? owner : open.back().element->elementId(),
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
    if (components > limit - i - 1)
      warn(warning_, odFormat("Element %llX announces more components than there are",
                              ull(header.elementId)));
    if (int(open.size()) >= OdDgLimits::kElementDepth && element) {
      warn(warning_, odFormat("Element %llX loses its components: they are nested too deeply",
                              ull(header.elementId)));
      element = nullptr;
    }
    open.push_back({element, size_t(std::min<uint64_t>(limit, i + 1 + components))});
  }
}

std::vector<OdDgElementPtr> OdDgElementListReader::read(const OdDgOle2Storage& parent,
                                                        const OdString& name, OdDgElementId owner) {
  std::vector<OdDgElementPtr> top;
  const OdDgOle2StoragePtr list = parent.openStorage(name), beside = parent.openStorage(name + "A");
  if (!list) return top;
  auto unpacked = [this](const OdDgOle2StreamPtr& stream,
                         const OdString& streamName) -> std::vector<uint8_t> {
    try {
      if (stream) return unpackStream(stream->bytes(), kChunkPlainSize);
      warn(warning_, "Stream " + streamName + " can't be read");
    } catch (const OdError& e) {
      warn(warning_, "Stream " + streamName + " can't be unpacked: " + e.description());
    }
    return {};
  };
  XAttributes xAttributes;
  OdString before;
  for (const OdDgOle2Storage::Child& child : list->children()) {
    if (child.isStorage || !child.name.startsWith('$')) continue;
    const std::vector<uint8_t> chunk = unpacked(list->openStream(child), child.name);
    // A damaged file may have many streams of one name: what is beside them is unpacked once.
    const bool isNew = !odEqualNoCase(std::exchange(before, child.name), child.name);
    if (isNew) xAttributes.clear();
    try {
      if (isNew && beside && beside->has(child.name))
        if (const auto sets = unpacked(beside->openStream(child.name), child.name); !sets.empty())
          readXAttributes(sets, xAttributes);
    } catch (const OdError& e) {
      warn(warning_, "XAttributes of " + child.name + " are lost: " + e.description());
    }
    if (chunk.size() >= 4) readChunk(chunk, xAttributes, owner, top);
  }
  return top;
}

void OdDgElementListWriter::addRecord(Chunk& chunk, OdDgElement& element) {
  element.writeToFiler(chunk.records, OdDgFiler::kFile);
  ++chunk.recordCount;
  if (meter_) meter_->meterProgress();
  if (const OdDgXAttributeSet* set = element.xAttributes()) {
    OdDgXAttributeSet copy = *set;
    copy.ownerId = element.elementId().getHandle();
    OdDgFiler f(chunk.xAttributes);
    copy.fields(f);
    chunk.xAttributes.u32(1);
    ++chunk.setCount;
  }
  if (element.components())
    element.components()->forEach(kOdDgForRead,
                                  [&](OdDgElement& child) { addRecord(chunk, child); });
}

void OdDgElementListWriter::add(OdDgElement& element) {
  const uint32_t records = 1 + (element.components() ? element.components()->countComponents() : 0);
  if (chunks_.empty() || chunks_.back().recordCount + records > kMaxChunkRecords ||
      chunks_.back().records.tell() >= kMaxChunkSize)
    chunks_.emplace_back();
  addRecord(chunks_.back(), element);
}

void OdDgElementListWriter::write(OdDgOle2Storage& parent, const OdString& name) {
  auto put = [](OdDgOle2Storage& into, size_t number, uint32_t count, uint32_t third,
                const OdByteWriter& content) {
    OdByteWriter out;
    for (uint32_t word : {count, 2u, third, count}) out.u32(word);
    out.put(content.bytes.data(), content.bytes.size());
    const std::vector<uint8_t> stored = packStream(out.bytes, kChunkPlainSize);
    into.createStream(OdString("$%1").arg(number))->write(stored.data(), stored.size());
  };
  if (chunks_.empty()) chunks_.emplace_back();
  const OdDgOle2StoragePtr list = parent.createStorage(name);
  OdDgOle2StoragePtr beside;
  for (size_t i = 0; i < chunks_.size(); ++i) {
    const Chunk& c = chunks_[i];
    put(*list, i + 1, c.recordCount, uint32_t(i + 1), c.records);
    if (!c.setCount) continue;
    if (!beside) beside = parent.createStorage(name + "A");
    put(*beside, i + 1, c.setCount, 0, c.xAttributes);
  }
}
