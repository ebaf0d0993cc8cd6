#include "kit/dwg/OdDwgR12File.h"

#include <utility>

#include "kit/dwg/OdDwgR12Layouts.h"
#include "kit/dwg/OdDwgSentinels.h"
#include "kit/runtime/OdCounted.h"

// The header comes first. It places the entities, those of the blocks, further ones that found no
// room among either, and the tables; the header variables stand between, each at its place. Then
// come the regions that it places, between sentinels. The header, each record of a table and each
// entity end with a checksum.
//
// All records of a table have one size, which the table's place tells with their number. An entity
// begins with its type, a byte of flags and its size; the next one follows behind it, unless it is
// a jump to where they go on.

namespace {

constexpr uint64_t kRegionsAt = 0x14;
constexpr const char* kTableNames[] = {
    "block(|s)",       "layer(|s)",    "text style(|s)",       "line type(|s)",      "view(|s)",
    "user system(|s)", "viewport(|s)", "application name(|s)", "dimension style(|s)"};
constexpr uint64_t kSentinel = 16, kChecksum = 2;
constexpr uint64_t kEntityStart = 8;  // type, flags, size, layer, options

// The two highest bits of an address say which region it counts from.
constexpr uint32_t kInBlocks = 0x40000000, kInExtras = 0x80000000, kAddress = 0x3FFFFFFF;

constexpr uint8_t kDeleted = 0x80;  // in the flags of a record, and in the type of an entity

constexpr uint64_t kBlockAddressAt = 35;  // in the record

}  // namespace

OdByteReader OdDwgR12File::checked(uint64_t place, uint64_t size) const {
  if (size <= kChecksum) return {};
  const OdByteReader data = bytes_.slice(place, size - kChecksum);
#ifndef KELMO_NO_CHECKSUMS
  if (hasChecksums_ && bytes_.slice(place + data.size(), kChecksum).u16() !=
                           sums_.sum(kDwgCrcSeed, place, place + data.size()))
    return {};
#endif
  return data;
}

OdDwgR12File::OdDwgR12File(const OdByteReader& bytes, OdDwgFaults& faults)
    : bytes_(bytes), sums_(bytes.data(), bytes.size()), faults_(faults), handedOut_(bytes.size()) {
  readPlaces();
  if (!findHeader()) {
    faults.damageSection(OdDwgSection::kHeader);
    // Without a sound copy either, the program that wrote the file may sum up otherwise.
    hasChecksums_ = readPlacesAgain();
    header_ = bytes.slice(0, std::max(entities_.start, kSentinel) - kSentinel);
  }
  for (Region* region : {&entities_, &blocks_, &extras_})
    if (region->end > bytes.size() || region->start > region->end) {
      faults.damage("The file lacks its end: it may have been cut short");
      region->end = bytes.size();
      region->start = std::min(region->start, region->end);
    }
  for (int table = 0; table < 9; ++table) readTable(Table(table));
  findBlocks();
}

void OdDwgR12File::readPlaces() {
  OdByteReader in = bytes_;
  in.seek(kRegionsAt);
  entities_.start = in.u32();
  entities_.end = in.u32();
  for (Region* region : {&blocks_, &extras_}) {
    region->start = in.u32();
    region->end = region->start + (in.u32() & kAddress);
  }
  for (int table = 0; table < 9; ++table) {
    in.seek(kDwgR12Places[table].at);
    TablePlace& place = tablePlaces_[table];
    place.size = in.u16();
    place.count = in.u16();
    in.skip(2);
    place.start = in.u32();
  }
}

bool OdDwgR12File::findHeader() {
  if (entities_.start < kSentinel || entities_.start > bytes_.size()) return false;
  header_ = checked(0, entities_.start - kSentinel);
  return header_.size();
}

// The same places stand at the end of the file once more.
bool OdDwgR12File::readPlacesAgain() {
  const uint64_t start = odFindLastDwgSentinel(bytes_, kDwgR12PlacesStart);
  if (start == bytes_.size()) return false;
  OdByteReader in = bytes_;
  in.seek(start + kSentinel + 2);
  const uint64_t size = in.u16();
  if (in.left() < size || !checked(start + kSentinel, size).size()) return false;
  entities_.start = in.u32();
  entities_.end = in.u32();
  blocks_.start = in.u32();
  extras_.start = in.u32();
  blocks_.end = extras_.start - 2 * kSentinel;
  extras_.end = start - kSentinel;
  in.skip(12);
  for (TablePlace& place : tablePlaces_) {
    in.skip(2);  // its number
    place.size = in.u16();
    place.count = in.u16();
    place.start = in.u32();
  }
  return true;
}

void OdDwgR12File::readTable(Table table) {
  const TablePlace& place = tablePlaces_[table];
  unsigned lost = 0;
  for (unsigned i = 0; i < place.count; ++i) {
    OdByteReader record;
    const uint64_t at = place.start + uint64_t(i) * place.size;
    if (at + place.size <= bytes_.size()) record = checked(at, place.size);
    if (!record.size())
      ++lost;
    else if (record.data()[0] & kDeleted)
      record = {};
    tables_[table].push_back(record);
  }
  if (lost)
    faults_.damage(odCounted(
        int(lost), OdString(kTableNames[table]) + " (is|are) damaged and (was|were) left out"));
}

const OdDwgR12File::Region* OdDwgR12File::regionAt(uint64_t place) const {
  for (const Region* region : {&entities_, &blocks_, &extras_})
    if (place >= region->start && place < region->end) return region;
  return nullptr;
}

uint64_t OdDwgR12File::sizeAt(uint64_t place) const {
  const Region* region = regionAt(place);
  if (!region || region->end - place < kEntityStart + kChecksum) return 0;
  const uint64_t size = bytes_.slice(place + 2, 2).u16();
  return size >= kEntityStart + kChecksum && size <= region->end - place ? size : 0;
}

bool OdDwgR12File::isSound(uint64_t place) const {
  const uint64_t size = sizeAt(place);
  return size && checked(place, size).size();
}

// An address within blocks and further entities counts from the start of their region.
uint64_t OdDwgR12File::placeOf(uint32_t address) const {
  const uint64_t start = address & kInExtras   ? extras_.start
                         : address & kInBlocks ? blocks_.start
                                               : 0;
  for (uint64_t place : {start + (address & kAddress), uint64_t(address & kAddress)})
    if (isSound(place)) return place;
  return 0;
}

void OdDwgR12File::findBlocks() {
  std::vector<uint64_t> starts;
  uint64_t at = blocks_.start;
  while (const uint64_t size = sizeAt(at)) {
    if (bytes_.data()[at] == Entity::kBlock) starts.push_back(at);
    at += size;
  }
  size_t number = 0;
  for (const OdByteReader& record : records(kBlocks)) {
    // Behind name and use stands, among others, where the block begins.
    uint64_t place = 0;
    for (uint64_t from = kBlockAddressAt; !place && from + 4 <= record.size(); ++from) {
      place = placeOf(record.slice(from, 4).u32());
      if (place && bytes_.data()[place] != Entity::kBlock) place = 0;
    }
    // Where nothing does, the blocks have the order of their table.
    if (!place && record.size() && number < starts.size()) place = starts[number];
    number += record.size() != 0;
    blockPlaces_.push_back(place);
  }
}

// The next place where a sound entity begins.
uint64_t OdDwgR12File::behindDamage(uint64_t place) const {
  while (regionAt(++place)) {
    const uint8_t type = bytes_.data()[place] & ~kDeleted;
    if (type && type <= Entity::kViewport && isSound(place)) break;
  }
  return place;
}

std::vector<OdDwgR12File::Entity> OdDwgR12File::chain(uint64_t place, bool toBlockEnd) {
  std::vector<Entity> all;
  uint64_t behindJump = 0;  // of one to the further entities
  while (true) {
    // A chain that ends among those goes on where it left.
    if (!regionAt(place)) place = std::exchange(behindJump, 0);
    if (!regionAt(place) || handedOut_[place]) break;
    handedOut_[place] = true;
    const uint64_t size = sizeAt(place);
    const OdByteReader data = size ? checked(place, size) : OdByteReader();
    if (!data.size()) {
      ++lostEntities_;
      place = behindDamage(place);
      continue;
    }
    place += size;
    const uint8_t type = data.data()[0];
    if (type == Entity::kJump) {
      const uint64_t target = placeOf(data.slice(data.size() - 4, 4).u32());
      lostEntities_ += !target;
      if (!target) continue;
      behindJump = regionAt(target) == &extras_ ? place : 0;
      place = target;
      continue;
    }
    if (type & kDeleted) continue;
    if (toBlockEnd && type == Entity::kBlock && !all.empty()) break;  // this one lacks its end
    all.push_back({type, data});
    if (toBlockEnd && type == Entity::kBlockEnd) break;
  }
  return all;
}
