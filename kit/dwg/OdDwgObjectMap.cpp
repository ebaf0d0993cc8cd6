/*
 * Turns the table that leads from handles to record offsets into entries and back, and does the
 * same for the records it points at. An offset from the map goes to odReadDwgRecord(), and the
 * record's data then go to odReadDwgIdentity(), which since R2010 also needs the record's count of
 * handle bits. Reading a record doesn't test its checksum: the caller asks isSound(). Without a
 * map, odFindDwgRecords() takes the same steps wherever a record may begin, and gives entries of
 * the same kind.
 */
#include "kit/dwg/OdDwgObjectMap.h"

#include <QtEndian>

#include "kit/dwg/OdDwgChecksums.h"

// The map comes in parts of at most 2032 bytes: size, differences to the entry before, checksum.
// Size and checksum have their high byte first. An empty part ends it.

std::vector<OdDwgMapEntry> odReadDwgObjectMap(const OdByteReader& section, OdDwgFaults& faults) {
  std::vector<OdDwgMapEntry> entries;
  OdByteReader in = section;
  const auto readPart = [&](OdDwgBitReader bits) {
    // Sums start at zero in each part, so a damaged part can't shift the entries of the next.
    OdDwgMapEntry entry{0, 0};
    while (bits.left()) {
      entry.handle += bits.mc();
      entry.offset += uint64_t(bits.mcs());
      entries.push_back(entry);
    }
  };
  try {
    while (!in.atEnd()) {
      const uint64_t start = in.tell();
      const unsigned size = qbswap(quint16(in.u16()));
      constexpr uint64_t kPadding = 32;  // which some programs may leave behind the last part
      if (size < 2 && in.left() > kPadding) throw OdError(eDwgObjectImproperlyRead);
      if (size <= 2) break;
      const OdDwgBitReader bits(in.part(size - 2));
      // The size counts its own two bytes but not the checksum, and the sum covers both size and
      // entries.
      const uint16_t crc = odDwgCrc16(kDwgCrcSeed, section.data() + start, size);
      if (qbswap(quint16(in.u16())) == crc) {
        readPart(bits);
        continue;
      }
      faults.damageSection(OdDwgSection::kHandles);
      try {
        // Entries read before an error stay in the list.
        readPart(bits);
      } catch (const OdError&) {
      }
    }
  } catch (const OdError& e) {
    if (!faults.recovering()) throw;
    faults.damageSection(OdDwgSection::kHandles);
  }
  return entries;
}

std::vector<uint8_t> odWriteDwgObjectMap(const std::vector<OdDwgMapEntry>& entries) {
  constexpr size_t kLargest = 2032;
  OdByteWriter out;
  OdDwgBitWriter part, pair;
  const auto endPart = [&] {
    const size_t start = out.tell(), size = part.bytes().size() + 2;
    out.u8(uint8_t(size >> 8)), out.u8(uint8_t(size));
    out.put(part.bytes().data(), part.bytes().size());
    const uint16_t crc = odDwgCrc16(kDwgCrcSeed, out.bytes.data() + start, size);
    out.u8(uint8_t(crc >> 8)), out.u8(uint8_t(crc));
    part.clear();
  };
  OdDwgMapEntry last{0, 0};
  for (const OdDwgMapEntry& entry : entries) {
    const auto encode = [&] {
      pair.clear();
      pair.mc(entry.handle - last.handle);
      pair.mcs(int64_t(entry.offset - last.offset));
    };
    encode();
    if (part.bytes().size() + pair.bytes().size() + 2 > kLargest) {
      endPart();
      // The new part counts from zero, so the pair, encoded against the entry before, has to be
      // encoded again.
      last = {0, 0};
      encode();
    }
    part.append(pair);
    last = entry;
  }
  if (part.tell()) endPart();
  // The empty part that ends the map: its size is 2, where the reader stops.
  endPart();
  return std::move(out.bytes);
}

OdDwgRecord odReadDwgRecord(const OdByteReader& objects, uint64_t at, OdDb::DwgVersion version) {
  OdByteReader in = objects;
  in.seek(at);
  uint64_t size = 0;
  // 15 bits a word, lowest first, the high bit telling that more follow: 0x8005, 0x0001 give 5 +
  // (1 << 15) = 32773. A third word must be the last.
  for (unsigned shift = 0;; shift += 15) {
    const uint16_t word = in.u16();
    size |= uint64_t(word & 0x7FFF) << shift;
    if (!(word & 0x8000)) break;
    if (shift > 15) throw OdError(eDwgObjectImproperlyRead);
  }
  OdDwgRecord record;
  if (version >= OdDb::kR2010) {
    for (unsigned shift = 0;; shift += 7) {
      const uint8_t byte = in.u8();
      record.handleBits |= uint64_t(byte & 0x7F) << shift;
      if (!(byte & 0x80)) break;
      if (shift > 28) throw OdError(eDwgObjectImproperlyRead);
    }
    // Keeps the subtraction in odReadDwgIdentity() from wrapping below zero.
    if (record.handleBits > size * 8) throw OdError(eDwgObjectImproperlyRead);
  }
  record.data = in.part(size);
  const uint64_t end = in.tell();
  // From the size fields to the end of the data, so the checksum stands at this offset plus
  // summed.size().
  record.summed = objects.slice(at, end - at);
  record.checksum = in.u16();
  return record;
}

bool OdDwgRecord::isSound() const {
  return isSound(odDwgCrc16(kDwgCrcSeed, summed.data(), summed.size()));
}

bool OdDwgRecord::isSound([[maybe_unused]] uint16_t sum) const {
#ifdef KELMO_NO_CHECKSUMS
  return true;
#endif
  return sum == checksum;
}

void odWriteDwgRecord(OdByteWriter& out, const OdByteReader& data, uint64_t handleBits,
                      OdDb::DwgVersion version) {
  const size_t start = out.tell();
  OdDwgBitWriter sizes;
  sizes.ms(uint32_t(data.size()));
  if (version >= OdDb::kR2010) sizes.mc(handleBits);
  out.put(sizes.bytes().data(), sizes.bytes().size());
  out.put(data.data(), data.size());
  out.u16(odDwgCrc16(kDwgCrcSeed, out.bytes.data() + start, out.tell() - start));
}

OdDwgIdentity odReadDwgIdentity(OdDwgBitReader& in, const OdDwgRecord& record,
                                OdDb::DwgVersion version) {
  OdDwgIdentity identity;
  if (version >= OdDb::kR2010) {
    const unsigned kind = in.bb();
    // Kind 1 moves the byte up: 5 becomes 0x1F5.
    identity.type = kind == 0 ? in.rc() : kind == 1 ? in.rc() + 0x1F0 : in.rs();
    // The references fill the last bits: with 800 bits of data and 96 of handles they begin at bit
    // 704.
    identity.handlesAt = in.end() - record.handleBits;
  } else {
    identity.type = uint16_t(in.bs());
    if (version >= OdDb::kR2000) identity.handlesAt = in.rl();
  }
  identity.handle = in.h().value;
  if (identity.handlesAt > in.end()) throw OdError(eDwgObjectImproperlyRead);
  return identity;
}

// Tells most places where no record begins, without the cost of an exception.
static bool mayBeRecord(const OdByteReader& objects, uint64_t at, OdDb::DwgVersion version) {
  OdByteReader in = objects.slice(at, objects.size() - at);
  uint64_t size = in.u16();
  if (size & 0x8000) size = (size & 0x7FFF) | uint64_t(in.u16()) << 15;
  if (version >= OdDb::kR2010)
    for (int i = 0; in.u8() & 0x80;)
      if (++i > 4) return false;
  // A checksum follows. What is read below takes 8 bytes at most.
  if (size < 6 || size + 2 > in.left()) return false;
  OdDwgBitReader bits(in.part(in.left()));
  if (version >= OdDb::kR2010) {
    const unsigned kind = bits.bb();
    bits.skip(kind < 2 ? 8 : 16);
  } else {
    if (!bits.bs()) return false;
    if (version >= OdDb::kR2000 && bits.rl() > size * 8) return false;
  }
  // Four bits of code, then four of length: 1 to 8 mean code 0 with as many bytes of handle. 0x52,
  // with code 5, is refused.
  const uint32_t code = bits.bits(8);
  return code >= 1 && code <= 8;
}

// Entries come in file order and may repeat a handle, so they need sorting before
// odWriteDwgObjectMap() can take them.
std::vector<OdDwgMapEntry> odFindDwgRecords(const OdByteReader& objects, OdDb::DwgVersion version) {
  std::vector<OdDwgMapEntry> found;
  const OdDwgPartSums sums(objects.data(), objects.size());
  // Also covers the longest size fields that mayBeRecord() reads before it checks what is left:
  // two words and six bytes.
  constexpr uint64_t kSmallest = 10;
  for (uint64_t at = 0; at + kSmallest <= objects.size();) {
    uint64_t next = at + 1;
    if (mayBeRecord(objects, at, version)) try {
        const OdDwgRecord record = odReadDwgRecord(objects, at, version);
        OdDwgBitReader bits(record.data);
        const OdDwgIdentity identity = odReadDwgIdentity(bits, record, version);
        const uint64_t end = at + record.summed.size();
        if (identity.handle && identity.type && record.isSound(sums.sum(kDwgCrcSeed, at, end))) {
          found.push_back({identity.handle, at});
          // Goes on behind the checksum: a record at 100 with 2 bytes of size and 50 of data ends
          // at 152, and the search resumes at 154. After a failure it moves by one byte only.
          next = end + 2;
        }
      } catch (const OdError&) {
      }
    at = next;
  }
  return found;
}
