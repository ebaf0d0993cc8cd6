/*
 * Recognises the release of a DWG file by its leading tag and hands the bytes to one of three
 * container readers or writers: one for releases before 2004, one for 2007, one for 2004 and for
 * 2010 onwards. Reading yields an OdDwgFile whose sections are views, of the bytes passed in or of
 * buffers it keeps itself. OdDwgFaults travels along and decides whether damage ends the read or
 * is noted. The last two functions deal with what holds places in the file: the fixed first 0x80
 * bytes and the table of the preview.
 */
#include "kit/dwg/OdDwgFile.h"

#include <algorithm>

#include "kit/dwg/OdDwgContainer.h"
#include "kit/runtime/OdLimits.h"

namespace {

struct Release {
  const char* tag;
  int number;  // 0: not read
  const char* name;
  uint8_t maintenance = 0;  // of the layout that we write: that of the release as it shipped last
};

// The order matters: odDwgReleaseTag and odDwgMaintenance take the first row with a matching
// number. The final tags of R13 and R14 must therefore stand before the early ones, so that kR13
// gives AC1012 and not AC1010.
constexpr Release kReleases[] = {
    {"AC1012", OdDb::kR13, "R13"},
    {"AC1014", OdDb::kR14, "R14"},
    {"AC1015", OdDb::kR2000, "R15 (2000)", 15},
    {"AC1018", OdDb::kR2004, "R18 (2004)", 104},
    {"AC1021", OdDb::kR2007, "R21 (2007)", 50},
    {"AC1024", OdDb::kR2010, "R24 (2010)", 6},
    {"AC1027", OdDb::kR2013, "R27 (2013)", 57},
    {"AC1032", OdDb::kR2018, "R32 (2018)"},
    {"AC1009", OdDb::kR12, "R11/R12"},
    // R13 and R14 before their final form.
    {"AC1010", OdDb::kR13, "R13"},
    {"AC1011", OdDb::kR13, "R13"},
    {"AC1013", OdDb::kR14, "R14 Beta"},
    {"AC1006", 0, "R10"},
    {"AC1004", 0, "R9"},
    {"AC1003", 0, "R2.6"},
    {"AC1002", 0, "R2.5"},
    {"AC1001", 0, "R2.2"},
    {"AC2.22", 0, "R2.2"},
    {"AC2.21", 0, "R2.2"},
    {"AC2.10", 0, "R2.1"},
    {"AC1.50", 0, "R2.0"},
    {"AC1.40", 0, "R1.4"},
    {"AC1.2", 0, "R1.2"},
    {"MC0.0", 0, "R1.0"},
};

}  // namespace

OdDb::DwgVersion odDwgReleaseOf(const OdByteReader& file) {
  // Tags have up to six letters, and memcmp reads as many bytes as the tag has; shorter files must
  // not get that far.
  if (file.size() >= 6) {
    for (const Release& r : kReleases) {
      if (std::memcmp(file.data(), r.tag, strlen(r.tag)) != 0) continue;
      if (r.number) return OdDb::DwgVersion(r.number);
      throw OdError(
          QStringLiteral("DWG files of release %1 can't be read; save the drawing as DXF, "
                         "or as DWG of R11/R12 or a later release")
              .arg(r.name),
          eUnknownFileType);
    }
  }
  throw OdError(eUnknownFileType);
}

const char* odDwgReleaseTag(int release) {
  // The table has a row for R11/R12, which can be read but not written, so the lower bound is
  // needed besides the match.
  for (const Release& r : kReleases)
    if (release >= OdDb::kR13 && r.number == release) return r.tag;
  return nullptr;
}

uint8_t odDwgMaintenance(int release) {
  for (const Release& r : kReleases)
    if (r.number && r.number == release) return r.maintenance;
  return 0;
}

void OdDwgFaults::note(const OdString& text) {
  const bool isKnown = std::count(texts_.begin(), texts_.end(), text) != 0;
  // Beyond the limit new texts are dropped silently, so a badly damaged file can't make the list
  // grow without end.
  if (!isKnown && texts_.size() < OdLimits::kDwgFaultTexts) texts_.push_back(text);
}

void OdDwgFaults::damage(const OdString& text) {
  if (!recovering_) throw OdError(text, eDwgObjectImproperlyRead);
  note(text);
}

void OdDwgFaults::damageSection(const std::string& name) {
  using namespace OdDwgSection;
  static constexpr const char* kWords[][2] = {
      {kHeader, "The settings of the drawing are damaged"},
      {kClasses, "The list of classes is damaged"},
      {kHandles, "The list of objects is damaged: some may be missing"},
      {kObjects, "Objects are damaged"},
      {kSummaryInfo, "Title and author are damaged"}};
  // Recorded before the return and the possible throw below, so that isDamaged also knows of
  // sections for which there are no words. Those raise nothing, even in a plain read.
  damagedSections_.insert(name);
  // It is told how many objects are lost.
  if (recovering_ && (name == kObjects || name == kClasses)) return;
  for (const auto& [section, words] : kWords)
    if (name == section) damage(words);
}

OdByteReader OdDwgFile::section(const char* name) const {
  const auto at = sections.find(name);
  return at == sections.end() ? OdByteReader() : at->second;
}

void OdDwgFile::add(const char* name, std::vector<uint8_t> bytes) {
  unpacked.push_back(std::move(bytes));
  // The view is made of the buffer in its final place, after the move. Adding a name again
  // replaces the view, while the earlier buffer stays in `unpacked`.
  sections[name] = OdByteReader(unpacked.back());
}

OdDwgFile odReadDwgFile(const OdByteReader& bytes, OdDwgFaults& faults) {
  OdDwgFile file;
  file.release = odDwgReleaseOf(bytes);
  OdByteReader in = bytes;
  // These offsets are those at which odWriteDwgFileStart puts the same fields.
  in.seek(0x0B);
  file.maintenance = in.u8();
  in.seek(0x13);
  file.codePage = in.u16();
  if (file.release >= OdDb::kR2004) {
    in.seek(0x18);
    // Tested before a container reader sees the file, as encrypted contents would look like damage
    // to it.
    if (in.u32() & 1) throw OdError("The drawing is encrypted", eEncryptingError);
  }
  if (file.release < OdDb::kR2004) {
    odReadDwgContainer15(bytes, file, faults);
  } else if (file.release == OdDb::kR2007) {
    odReadDwgContainer21(bytes, file, faults);
  } else {
    odReadDwgContainer18(bytes, file, faults);
  }
  return file;
}

std::vector<uint8_t> odWriteDwgFile(const OdDwgFile& file) {
  if (file.release < OdDb::kR2004) return odWriteDwgContainer15(file);
  return file.release == OdDb::kR2007 ? odWriteDwgContainer21(file) : odWriteDwgContainer18(file);
}

std::vector<uint8_t> odWriteDwgFileStart(const OdDwgFile& file,
                                         const std::map<std::string, uint32_t>& places) {
  // A section without a place is written as 0.
  const auto placeOf = [&](const char* name) {
    const auto at = places.find(name);
    return at == places.end() ? 0 : at->second;
  };
  OdByteWriter out;
  // The release must have a tag, for six bytes are copied from it. With the five zeros they fill
  // 0x00 to 0x0A, so the maintenance number lands at 0x0B, the code page at 0x13 and the
  // encryption flags at 0x18, where odReadDwgFile looks for them.
  out.put(odDwgReleaseTag(file.release), 6);
  out.zeros(5);
  out.u8(file.maintenance);
  out.u8(3);
  out.u32(placeOf(OdDwgSection::kPreview));
  out.u8(uint8_t(file.release));
  out.u8(file.maintenance);
  out.u16(uint16_t(file.codePage));
  const bool isRepeated = file.release < OdDb::kR2018;
  out.u8(0);
  out.u8(isRepeated ? uint8_t(file.release) : 0);
  out.u8(isRepeated ? file.maintenance : 0);
  out.u32(0);  // encryption
  out.u32(0);
  out.u32(placeOf(OdDwgSection::kSummaryInfo));
  out.u32(0);  // macros
  out.u32(0x80);
  out.u32(placeOf(OdDwgSection::kAppInfo));
  out.u32(placeOf(OdDwgSection::kAppInfoHistory));
  if (file.release >= OdDb::kR2013) out.u32(2);  // of the program's build
  // The fields end at 0x34, or at 0x38 since 2013; zeros fill the rest up to 0x80.
  out.zeros(0x80 - out.tell());
  return std::move(out.bytes);
}

std::vector<uint8_t> odPlaceDwgPreview(const OdByteReader& section, uint64_t at) {
  OdByteWriter out;
  out.put(section.data(), section.size());
  if (section.size() < 21) return std::move(out.bytes);
  const unsigned count = section.data()[20];
  uint32_t first = 0;
  // Entry i takes nine bytes from 21 + 9 * i, a kind, a start and a size, and so ends at 30 + 9 *
  // i. A count too large for the section stops there.
  for (unsigned i = 0; i < count && 30 + 9 * i <= section.size(); ++i) {
    const uint32_t start = section.slice(22 + 9 * i, 4).u32();
    if (!i) first = start;
    // Only the distance from the first start is kept. For two pictures with starts 39 and 119 and
    // a section placed at 1000, the new starts are 1000 + 21 + 18 = 1039 and 1119.
    out.patch(22 + 9 * i, uint32_t(at + 21 + 9 * count + (start - first)));
  }
  return std::move(out.bytes);
}
