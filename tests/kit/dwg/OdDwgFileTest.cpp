/*
 * Reads sample drawings of five releases, writes the sections of each in all eight releases and
 * reads them again, to show that the packing may change while the bytes inside stay the same.
 */
#include "kit/dwg/OdDwgFile.h"

#include <gmock/gmock.h>

#include "tests/support/samples.h"

namespace {

constexpr OdDb::DwgVersion kReleases[] = {OdDb::kR13,   OdDb::kR14,   OdDb::kR2000, OdDb::kR2004,
                                          OdDb::kR2007, OdDb::kR2010, OdDb::kR2013, OdDb::kR2018};

// Readers only point at bytes; vectors compare by content.
std::vector<uint8_t> copy(const OdByteReader& r) { return {r.data(), r.data() + r.size()}; }

}  // namespace

// A plain read verifies every checksum on its way.
TEST(OdDwgFile, sectionsOfAnyDrawingPackIntoEveryRelease) {
  for (const char* name : {"r2000.dwg", "r2004.dwg", "r2007.dwg", "r2013.dwg", "r2018.dwg"}) {
    REQUIRE_SAMPLE(path, name);
    const QByteArray bytes = readFile(path);
    OdDwgFaults faults(false);
    OdDwgFile original = odReadDwgFile(OdByteReader(bytes), faults);
    // Shorter lists are filled up to 14 handles, longer ones cut.
    original.rootHandles.resize(14, 0x1F);
    for (OdDb::DwgVersion release : kReleases) {
      SCOPED_TRACE(std::string(name) + " as " + odDwgReleaseTag(release));
      // Only the release changes between passes; the sections remain those that were read.
      original.release = release;
      const std::vector<uint8_t> written = odWriteDwgFile(original);
      const OdDwgFile again = odReadDwgFile(OdByteReader(written), faults);
      EXPECT_EQ(again.release, release);
      for (const char* section :
           {OdDwgSection::kHeader, OdDwgSection::kClasses, OdDwgSection::kHandles})
        EXPECT_EQ(copy(again.section(section)), copy(original.section(section))) << section;
      const OdByteReader objects = original.section(OdDwgSection::kObjects);
      // The written section may hold more around the objects, so only their stretch is compared.
      EXPECT_EQ(copy(again.section(OdDwgSection::kObjects)
                         .slice(odDwgObjectsStart(original), objects.size())),
                copy(objects));
    }
  }
}
