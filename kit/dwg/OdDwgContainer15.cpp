#include "kit/dwg/OdDwgBits.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgContainer.h"
#include "kit/dwg/OdDwgSentinels.h"
#include "kit/runtime/OdLimits.h"

namespace {

// By locator number. R13 has the first three, R14 five.
constexpr const char* kLocated[] = {OdDwgSection::kHeader,   OdDwgSection::kClasses,
                                    OdDwgSection::kHandles,  OdDwgSection::kObjFreeSpace,
                                    OdDwgSection::kTemplate, OdDwgSection::kAuxHeader};

uint64_t headerSize(unsigned locators) { return 0x15 + 4 + 9 * locators + 2 + 16; }
unsigned locatorsOf(int release) {
  return release == OdDb::kR13 ? 3 : release == OdDb::kR14 ? 5 : 6;
}

using Locators = std::map<unsigned, std::pair<uint32_t, uint32_t>>;

Locators readLocators(const OdByteReader& bytes, bool evenDamaged = false) {
  Locators found;
  OdByteReader in = bytes;
  in.seek(0x15);
  const uint32_t count = in.u32();
  if (count > OdLimits::kDwgLocators) throw OdError(eDwgObjectImproperlyRead);
  for (uint32_t i = 0; i < count; ++i) {
    const unsigned number = in.u8();
    found[number].first = in.u32();
    found[number].second = in.u32();
  }
  const uint16_t crc = odDwgCrc16(kDwgCrcSeed, bytes.data(), in.tell());
  if (in.u16() != crc && !evenDamaged) throw OdError(eDwgObjectImproperlyRead);
  return found;
}

// The same locators once more, near the end of the file.
Locators readSecondHeader(const OdByteReader& bytes) {
  Locators found;
  OdByteReader in = bytes;
  in.seek(odFindLastDwgSentinel(bytes, kDwgSecondHeaderStart));
  in.skip(16);
  const uint64_t start = in.tell();
  OdDwgBitReader bits(in.slice(start, in.u32()));
  bits.skip(32);
  bits.bl();
  bits.skip(13 * 8);
  bits.bs(), bits.rs();
  const uint32_t count = uint32_t(bits.bl());
  if (count > OdLimits::kDwgLocators) throw OdError(eDwgObjectImproperlyRead);
  for (uint32_t i = 0; i < count; ++i) {
    const unsigned number = bits.rc();
    found[number].first = uint32_t(bits.bl());
    found[number].second = uint32_t(bits.bl());
  }
  return found;
}

// A part between two sentinels that tells its size itself.
OdByteReader framed(const OdByteReader& bytes, uint64_t at, const OdDwgSentinel& start) {
  OdByteReader in = bytes;
  in.seek(at);
  if (std::memcmp(in.take(16), start.data(), 16) != 0) throw OdError(eDwgObjectImproperlyRead);
  const uint64_t size = in.u32();
  return bytes.slice(at, size + 20 + (start == kDwgPreviewStart ? 16 : 18));
}

// Begins with a copy of the file's first bytes; those must stand already.
void writeSecondHeader(OdByteWriter& out, const Locators& places,
                       const std::vector<uint64_t>& roots) {
  const OdByteReader start(out.bytes);
  OdDwgBitWriter bits;
  bits.rl(0);  // the size
  bits.bl(int32_t(out.tell()));
  bits.bytes(start.data(), 13);
  bits.bb(0), bits.bytes(start.data() + 0x11, 4);
  bits.bl(int32_t(places.size()));
  for (const auto& [number, place] : places) {
    bits.rc(uint8_t(number));
    bits.bl(int32_t(place.first));
    bits.bl(int32_t(place.second));
  }
  bits.bl(int32_t(roots.size()));
  for (size_t i = 0; i < roots.size(); ++i) {
    unsigned n = 1;
    while (n < 8 && roots[i] >> 8 * n) ++n;
    bits.rc(uint8_t(n));
    bits.rc(uint8_t(i));
    while (n--) bits.rc(uint8_t(roots[i] >> 8 * n));
  }
  bits.alignToByte();
  constexpr unsigned kFiller = 8;
  bits.patchRl(0, uint32_t(bits.bytes().size() + 2 + kFiller));
  out.put(kDwgSecondHeaderStart.data(), 16);
  out.put(bits.bytes().data(), bits.bytes().size());
  out.u16(odDwgCrc16(kDwgCrcSeed, bits.bytes().data(), bits.bytes().size()));
  out.zeros(kFiller);
  out.put(odDwgSentinelEnd(kDwgSecondHeaderStart).data(), 16);
}

}  // namespace

void odReadDwgContainer15(const OdByteReader& bytes, OdDwgFile& file, OdDwgFaults& faults) {
  file.sections[OdDwgSection::kObjects] = bytes;
  Locators locators;
  try {
    locators = readLocators(bytes);
  } catch (const OdError&) {
    faults.damage(kDwgContentsDamaged);
    try {
      locators = readSecondHeader(bytes);
    } catch (const OdError&) {
      try {
        locators = readLocators(bytes, true);
      } catch (const OdError&) {
      }
    }
  }
  for (const auto& [number, place] : locators) {
    if (number >= std::size(kLocated) || !place.second) continue;
    try {
      file.sections[kLocated[number]] = bytes.slice(place.first, place.second);
    } catch (const OdError&) {
      faults.damageSection(kLocated[number]);
    }
  }
  const std::pair<const char*, OdDwgSentinel> marked[] = {
      {OdDwgSection::kHeader, kDwgVariablesStart}, {OdDwgSection::kClasses, kDwgClassesStart}};
  for (const auto& [name, start] : marked) {
    if (!faults.recovering() || file.sections.count(name)) continue;
    try {
      file.sections[name] = framed(bytes, odFindLastDwgSentinel(bytes, start), start);
    } catch (const OdError&) {
      faults.damageSection(name);
    }
  }
  OdByteReader in = bytes;
  in.seek(0x0D);
  if (const uint32_t preview = in.u32()) {
    try {
      file.sections[OdDwgSection::kPreview] = framed(bytes, preview, kDwgPreviewStart);
    } catch (const OdError&) {
      faults.note("The preview is damaged");
    }
  }
}

uint64_t odDwgObjectsStart(const OdDwgFile& file) {
  if (file.release >= OdDb::kR2004) return 0;
  uint64_t at = headerSize(locatorsOf(file.release));
  for (const char* name : {OdDwgSection::kAuxHeader, OdDwgSection::kPreview, OdDwgSection::kHeader,
                           OdDwgSection::kClasses})
    at += file.section(name).size();
  return at;
}

std::vector<uint8_t> odWriteDwgContainer15(const OdDwgFile& file) {
  const unsigned locators = locatorsOf(file.release);
  OdByteWriter out;
  out.put(odDwgReleaseTag(file.release), 6);
  out.zeros(5);
  out.u8(file.maintenance);
  out.u8(1);
  out.u32(0);  // the preview's place
  out.u8(uint8_t(file.release));
  out.u8(file.maintenance);
  out.u16(uint16_t(file.codePage));
  out.u32(locators);
  out.zeros(headerSize(locators) - out.tell());

  Locators places;
  for (unsigned i = 0; i < locators; ++i) places[i] = {};
  const std::vector<uint8_t> preview =
      odPlaceDwgPreview(file.section(OdDwgSection::kPreview),
                        out.tell() + file.section(OdDwgSection::kAuxHeader).size());
  const auto put = [&](const char* name) {
    const OdByteReader section =
        name == OdDwgSection::kPreview ? OdByteReader(preview) : file.section(name);
    for (unsigned i = 0; i < locators; ++i)
      if (section.size() && !strcmp(kLocated[i], name))
        places[i] = {uint32_t(out.tell()), uint32_t(section.size())};
    out.put(section.data(), section.size());
  };
  put(OdDwgSection::kAuxHeader);
  if (file.section(OdDwgSection::kPreview).size()) out.patch(0x0D, uint32_t(out.tell()));
  put(OdDwgSection::kPreview);
  put(OdDwgSection::kHeader);
  put(OdDwgSection::kClasses);
  put(OdDwgSection::kObjects);
  put(OdDwgSection::kHandles);
  writeSecondHeader(out, places, file.rootHandles);
  put(OdDwgSection::kTemplate);
  if (out.tell() > 0x7FFFFFFF) throw OdError(eOutOfRange);

  uint64_t at = 0x19;
  for (const auto& [number, place] : places) {
    out.patch(at, uint8_t(number));
    out.patch(at + 1, place.first);
    out.patch(at + 5, place.second);
    at += 9;
  }
  out.patch(at, odDwgCrc16(kDwgCrcSeed, out.bytes.data(), at));
  out.patch(at + 2, kDwgFileHeaderEnd);
  return std::move(out.bytes);
}
