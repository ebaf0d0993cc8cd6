/*
 * Turns the groups of an R12 DXF file into the bytes of a DWG file. A first pass numbers the
 * blocks, then a second fills byte buffers with table records, entities outside blocks and
 * entities inside them. Once these are complete they are framed by sentinels, which settles the
 * addresses that the header and the closing list of places repeat. Entities share a flag for being
 * inside a block and the address of the last one that isn't a part, so they must come in file
 * order. Nothing is reset, so a Writer serves one call of write().
 */
#include "kit/dwg/OdDwgR12Writer.h"

#include <algorithm>

#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dxf/DxfFile.h"
#include "kit/runtime/OdCounted.h"

namespace {

using F = OdDwgR12Field;
using File = OdDwgR12File;

// The entities follow the header and one sentinel, so the first stands at 0x6BF + 16 = 0x6CF.
// Addresses are reckoned from this before the file is put together.
constexpr size_t kSentinel = 16, kHeaderSize = 0x6BF, kEntitiesAt = kHeaderSize + kSentinel;
constexpr size_t kRegionsAt = 0x14;
// These bits mark an address as an offset within that region, not within the file.
constexpr uint32_t kInBlocks = 0x40000000, kInExtras = 0x80000000;

constexpr OdDwgSentinel kEntitiesStart = {0xC4, 0x6E, 0x68, 0x54, 0xF8, 0x6E, 0x33, 0x30,
                                          0x63, 0x3E, 0xC1, 0x85, 0x2A, 0xDC, 0x94, 0x01},
                        kBlocksStart = {0x72, 0x2B, 0x7D, 0xEC, 0x3E, 0x8C, 0x88, 0x6C,
                                        0x7A, 0x72, 0x0A, 0xFD, 0xC8, 0x6C, 0x84, 0x26},
                        kExtrasStart = {0xD5, 0xF9, 0xD3, 0xBB, 0x0A, 0xA9, 0x69, 0xA6,
                                        0xCD, 0x1C, 0x87, 0xC7, 0xEE, 0x80, 0x4B, 0x17};

// What the header always says beside its variables.
constexpr struct {
  uint16_t at, value;
} kConstants[] = {{0x00C, 0x0301}, {0x00E, 0x0500}, {0x010, 0xCD00}, {0x130, 2},
                  {0x14C, 15},     {0x158, 3020},   {0x317, 100},    {0x341, 1},
                  {0x3D9, 1},      {0x510, 0xFFFF}, {0x51E, 5},      {0x520, 1},
                  {0x541, 28},     {0x543, 0xFD7E}, {0x545, 0x4257}, {0x54D, 0x3FF0},
                  {0x555, 0x3FF0}, {0x55D, 0x3FF0}, {0x55F, 109},    {0x625, 0x3FF0},
                  {0x62F, 0xFFFF}};

class Writer {
 public:
  // The bytes of a DXF file of R12, whose groups these are.
  explicit Writer(const std::vector<uint8_t>& dxf)
      : in_(reinterpret_cast<const char*>(dxf.data()), dxf.size()) {}
  std::vector<uint8_t> write(std::vector<OdString>& messages);

 private:
  using Groups = std::vector<DxfGroup>;
  void findBlocks();
  void readSection();
  void record(std::string_view name);
  void blockRecord();
  void entity(std::string_view name);
  void viewportHeader(uint32_t address);
  void putVariables(OdByteWriter& header) const;

  DxfGroups in_;
  OdDwgR12Values values_;
  Groups groups_, variables_, view_;
  // Indexed by the table's number, as kDwgR12Places is; the two must agree.
  OdByteWriter tables_[std::size(kDwgR12Places)];
  OdByteWriter entities_, blocks_;
  uint32_t parent_ = 0;  // the address of the entity whose parts follow
  bool inBlock_ = false;
  std::map<std::string, int> lost_;
};

// References to blocks may stand before them.
void Writer::findBlocks() {
  // Scans on its own, so that in_ still stands at the start for the main pass. Blocks are numbered
  // in file order, the same order in which blockRecord() adds their records later.
  DxfGroups all = in_.fromStart();
  for (DxfGroup g; all.next(g);) {
    if (g.code != 0 || !g.is("BLOCK")) continue;
    all.object(groups_);
    for (const DxfGroup& name : groups_)
      if (name.code == 2) values_.addRecord(File::kBlocks, name.view());
  }
}

void Writer::readSection() {
  DxfGroup g;
  in_.next(g);  // its name
  const std::string_view section = g.view();
  // The variables begin with groups of code 9, not 0, so the whole section reads as one object and
  // the loop then meets ENDSEC.
  if (section == "HEADER") in_.object(variables_);
  while (in_.next(g) && !g.is("ENDSEC")) {
    const std::string_view name = g.view();
    in_.object(groups_);
    if (section == "TABLES")
      record(name);
    else
      entity(name);
  }
}

void Writer::record(std::string_view name) {
  const auto layout = std::find_if(kDwgR12Records.begin(), kDwgR12Records.end(),
                                   [name](const OdDwgR12Record& r) { return name == r.name; });
  if (layout == kDwgR12Records.end()) return;
  // Where their records have the direction, among others, no real file has shown yet.
  if (layout->table == File::kViews) {
    ++lost_["named view(|s)"];
    return;
  }
  for (const DxfGroup& g : groups_) {
    if (g.code != 2) continue;
    const QString text = QString::fromLatin1(g.text, int(g.length));
    const bool isNoRecord = layout->table == File::kLinetypes &&
                            (odEqualNoCase(text, "ByLayer") || odEqualNoCase(text, "ByBlock"));
    // Leaves before both the number and the bytes are added: a record with one but not the other
    // would shift the numbers of those after it.
    if (isNoRecord) return;
    values_.addRecord(layout->table, g.view());
  }
  // The first viewport record also supplies the view in the header, see putVariables().
  if (layout->table == File::kViewports && view_.empty()) view_ = groups_;
  const std::vector<uint8_t> bytes = values_.record(*layout, groups_);
  tables_[layout->table].put(bytes.data(), bytes.size());
}

void Writer::blockRecord() {
  static const OdDwgR12Record kBlock = {File::kBlocks, "BLOCK", {}};
  // Only the common start of this record is kept. Its checksum is dropped and reckoned again
  // below, once the address is in.
  std::vector<uint8_t> begin = values_.record(kBlock, groups_);
  OdByteWriter record;
  record.put(begin.data(), kDwgR12RecordStart);
  // Nothing of the block is written yet, so this is the offset of its BLOCK entity.
  record.u32(kInBlocks | uint32_t(blocks_.tell()));
  record.u32(0);
  record.u16(odDwgCrc16(kDwgCrcSeed, record.bytes.data(), record.bytes.size()));
  tables_[File::kBlocks].put(record.bytes.data(), record.bytes.size());
}

void Writer::entity(std::string_view name) {
  const bool beginsBlock = name == "BLOCK";
  if (beginsBlock) blockRecord();
  inBlock_ = inBlock_ || beginsBlock;
  OdByteWriter& to = inBlock_ ? blocks_ : entities_;
  // Taken before the entity is appended, so it is where the entity begins. With 0x50 bytes of
  // entities so far it is 0x6CF + 0x50 = 0x71F, or 0x40000050 for as many bytes in blocks.
  const uint32_t address =
      inBlock_ ? kInBlocks | uint32_t(blocks_.tell()) : uint32_t(kEntitiesAt + entities_.tell());
  try {
    // Throws before anything is appended, so an entity that can't be held leaves no partial bytes,
    // just a count.
    const std::vector<uint8_t> bytes = values_.entity(name, groups_, parent_);
    to.put(bytes.data(), bytes.size());
  } catch (const OdError&) {
    ++lost_[std::string(name)];
  }
  if (name == "VIEWPORT") viewportHeader(address);
  const bool isPart = name == "VERTEX" || name == "ATTRIB";
  // Parts leave the address alone, so what ends a run of vertices or attributes still gets that of
  // the entity they belong to.
  if (!isPart) parent_ = address;
  // Cleared last, as ENDBLK itself still belongs among the blocks.
  inBlock_ = inBlock_ && name != "ENDBLK";
}

// Viewports of a sheet are listed with their places; the first record stands for none.
void Writer::viewportHeader(uint32_t address) {
  constexpr uint32_t kNone = 0xFFFFFFFF;
  OdByteWriter& all = tables_[kDwgR12ViewportHeaders];
  for (const uint32_t place : {kNone, address}) {
    if (place == kNone && all.tell()) continue;
    // The index of the new record. Each stores the index of the one before it: record 3 stores 2,
    // while records 0 and 1 both store 0. The record size in the table of places must match what
    // is appended here.
    const uint64_t start = all.tell(),
                   before = start / kDwgR12Places[kDwgR12ViewportHeaders].recordSize;
    all.zeros(kDwgR12RecordStart - 2);
    all.u16(0xFFFF);
    all.u32(place);
    all.u16(uint16_t(before ? before - 1 : 0));
    all.u16(odDwgCrc16(kDwgCrcSeed, all.bytes.data() + start, all.tell() - start));
  }
}

void Writer::putVariables(OdByteWriter& header) const {
  // Encodes the value apart and lays it over the header at a fixed offset, so the header must have
  // its full length already and never grows here.
  const auto put = [&](uint16_t at, const F& f, const Groups& from) {
    OdByteWriter value;
    values_.field(f, from, value);
    std::copy(value.bytes.begin(), value.bytes.end(), header.bytes.begin() + at);
  };
  for (size_t i = 0; i < variables_.size(); ++i) {
    if (variables_[i].code != 9) continue;
    // A value is all that stands between two names: a point gives its groups 10, 20 and 30.
    size_t end = i + 1;
    while (end < variables_.size() && variables_[end].code != 9) ++end;
    const Groups value(variables_.begin() + long(i) + 1, variables_.begin() + long(end));
    // DXF names begin with a dollar sign, which is cut off to compare. The search goes on after a
    // match, so one variable may fill several places.
    for (const OdDwgR12Variable& v : kDwgR12Variables)
      if (variables_[i].view().substr(1) == v.name) put(v.at, v.value, value);
  }
  for (const OdDwgR12ViewValue& v : kDwgR12View) put(v.at, v.value, view_);
}

std::vector<uint8_t> Writer::write(std::vector<OdString>& messages) {
  findBlocks();
  for (DxfGroup g; in_.next(g);)
    if (g.code == 0 && g.is("SECTION")) readSection();
  for (const auto& [name, count] : lost_)
    messages.push_back(odCounted(count, name.c_str()) + " NOT saved in this release");

  OdByteWriter file;
  // Holds the room of the header, which needs addresses that are known only after the rest is
  // written.
  file.zeros(kHeaderSize);
  // Returns the address of the data themselves, behind the start sentinel. Calls append to the
  // file, so their order is the order of the regions.
  const auto frame = [&](const OdDwgSentinel& start, const OdByteWriter& what) {
    file.put(start.data(), kSentinel);
    const auto at = uint32_t(file.tell());
    file.put(what.bytes.data(), what.bytes.size());
    file.put(odDwgSentinelEnd(start).data(), kSentinel);
    return at;
  };
  OdByteWriter places;  // once more at the end
  places.u16(0x10);
  // 32 bytes up to the number of tables, 10 for each table and 6 for the closing address and
  // checksum: 138 = 0x8A with ten tables. It must change along with their number.
  places.u16(0x8A);  // their size with the checksum
  places.u32(frame(kEntitiesStart, entities_));
  places.u32(uint32_t(kEntitiesAt + entities_.tell()));
  uint32_t tables[std::size(kDwgR12Places)];
  for (size_t i = 0; i < std::size(tables); ++i)
    tables[i] = frame(kDwgR12Places[i].start, tables_[i]);
  const uint32_t blocks = frame(kBlocksStart, blocks_), extras = frame(kExtrasStart, {});
  places.u32(blocks);
  places.u32(extras);
  places.zeros(10);
  places.u16(uint16_t(std::size(tables)));

  OdByteWriter header;
  // Two bytes short, as the checksum appended at the end completes the size.
  header.zeros(kHeaderSize - sizeof(uint16_t));
  // Constants go in before the variables, so a variable at the same place wins.
  for (const auto& [at, value] : kConstants) header.patch(at, value);
  putVariables(header);
  std::copy_n("AC1009", 6, header.bytes.begin());
  header.patch(kRegionsAt, uint32_t(kEntitiesAt));
  header.patch(kRegionsAt + 4, uint32_t(kEntitiesAt + entities_.tell()));
  header.patch(kRegionsAt + 8, blocks);
  // The end of the blocks is given as their size with the region's bit: 0x120 bytes give
  // 0x40000120. The extras are empty, so theirs is the bare bit.
  header.patch(kRegionsAt + 12, uint32_t(kInBlocks | blocks_.tell()));
  header.patch(kRegionsAt + 16, extras);
  header.patch(kRegionsAt + 20, kInExtras);
  for (size_t i = 0; i < std::size(tables); ++i) {
    const OdDwgR12Place& place = kDwgR12Places[i];
    // Right only if every record in the buffer has exactly the size that the table of places
    // states.
    const auto count = uint16_t(tables_[i].tell() / place.recordSize);
    header.patch(place.at, place.recordSize);
    header.patch(place.at + 2u, count);
    header.patch(place.at + 6u, tables[i]);
    places.u16(place.number);
    places.u16(place.recordSize);
    places.u16(count);
    places.u32(tables[i]);
  }
  // Covers the finished header, so nothing may be patched after it.
  header.u16(odDwgCrc16(kDwgCrcSeed, header.bytes.data(), header.bytes.size()));
  std::copy(header.bytes.begin(), header.bytes.end(), file.bytes.begin());
  // The address of the sentinel before this list, since the list is framed only afterwards.
  places.u32(uint32_t(file.tell()));
  places.u16(odDwgCrc16(kDwgCrcSeed, places.bytes.data(), places.bytes.size()));
  frame(kDwgR12PlacesStart, places);
  // A member isn't moved implicitly on return, so without this the whole file would be copied.
  return std::move(file.bytes);
}

}  // namespace

std::vector<uint8_t> odDwgR12OfDxf(const std::vector<uint8_t>& dxf,
                                   std::vector<OdString>& messages) {
  return Writer(dxf).write(messages);
}

// Goes through a binary DXF file in memory, so whatever R12 DXF drops is dropped here too.
// Entities and views that can't be held are told in the messages of the database.
std::vector<uint8_t> odWriteDwgR12(OdDbDatabase& db) {
  OdMemoryStream dxf;
  dxfWriteBinary(db, &dxf, OdDb::kR12);
  return odDwgR12OfDxf(dxf.bytes(), db.messages);
}
