/*
 * Tests the reading of DWF packages, from their first twelve bytes to the objects on their sheets.
 * The reader takes a whole file as bytes, with a password; manifestSections gives the sections,
 * readDescriptor fills a section with its properties, paper and resources, and open turns the href
 * of a resource into a stream for WT_File. Apart from the sample drawing, packages are built in
 * memory by packDwf, and some are damaged at chosen bytes to see which exception follows and what
 * can still be read.
 */
#include "kit/dwf/DWFPackage.h"

#include <gmock/gmock.h>

#include <map>

#include "kit/dwf/DWFFont.h"
#include "kit/dwf/W2dFile.h"
#include "tests/kit/dwf/PackageBuilder.h"
#include "tests/support/samples.h"

namespace {

using testing::ElementsAre;
using testing::IsSupersetOf;
using testing::Pair;

std::vector<uint8_t> bytesOf(const QString& path) {
  const QByteArray file = readFile(path);
  return {file.begin(), file.end()};
}

TEST(DWFPackage, KindByTheFirstTwelveBytes) {
  const auto info = [](const char* text) {
    std::array<uint8_t, 12> head;
    // Copies twelve characters whatever the text is, so a shorter one has to be filled up, as
    // "(DWF V6.00) " is with a blank.
    std::copy(text, text + 12, head.begin());
    return std::pair(int(DWFPackageInfo::of(head).kind), DWFPackageInfo::of(head).version);
  };
  // The version is the number without its point: 06.00 gives 600.
  EXPECT_THAT(info("(DWF V06.00)"), Pair(0, 600));
  EXPECT_THAT(info("(W2D V06.01)"), Pair(2, 601));
  EXPECT_THAT(info("(DWF V05.50)"), Pair(3, 550));
  EXPECT_THAT(info("(W2D V05.00)"), Pair(5, 500));
  // A head that doesn't match to the letter has no version, while the W2D 05.00 above is of the
  // same kind 5 but keeps its 500.
  EXPECT_THAT(info("(DWF V6.00) "), Pair(5, 0));
  EXPECT_THAT(info("(dwf V06.00)"), Pair(5, 0));
  EXPECT_THAT(info("PK\3\4________"), Pair(4, 0));
}

TEST(DWFPackage, BothSheetsDownToTheEndMark) {
  REQUIRE_SAMPLE(path, "two-sheets.dwf");
  DWFPackageReader reader(bytesOf(path), {});
  std::vector<DWFSection> sections = reader.manifestSections();
  ASSERT_EQ(sections.size(), 3u);
  const struct {
    const char *layout, *title;
    double width, height;
    DWFPaper::Units units;
    std::vector<std::pair<const std::string, int>> objects;
    int markups;
  } expected[] = {
      {"D-size Plot",
       "Blocks and Tables - Imperial",
       36,
       24,
       DWFPaper::kInches,
       {{"Polyline", 4253},
        {"Outline_Ellipse", 422},
        {"Text", 190},
        {"Polytriangle", 8},
        {"Layer", 54},
        {"Viewport", 3},
        {"Font", 12},
        {"Units", 1}},
       52},
      {"ISO A1",
       "Blocks and Tables - Metric",
       841,
       594,
       DWFPaper::kMillimeters,
       {{"Polyline", 4253},
        {"Outline_Ellipse", 460},
        {"Text", 176},
        {"Polytriangle", 8},
        {"Layer", 59},
        {"Viewport", 3},
        {"Font", 12},
        {"Units", 1}},
       46},
  };
  for (int i = 0; i < 2; ++i) {
    DWFSection& s = sections[size_t(i)];
    const auto& e = expected[i];
    EXPECT_EQ(s.type, "com.autodesk.dwf.ePlot");
    EXPECT_EQ(s.title, e.title);
    // Type and title are there from the manifest; the properties, paper and resources checked
    // below come from the descriptor, so it has to be read first.
    s.readDescriptor(reader);
    ASSERT_TRUE(s.property("Layout Name", "AutoCAD Drawing"));
    EXPECT_EQ(s.property("Layout Name", "AutoCAD Drawing")->value, e.layout);
    EXPECT_NEAR(s.paper().width, e.width, 1e-5);
    EXPECT_NEAR(s.paper().height, e.height, 1e-5);
    EXPECT_EQ(s.paper().units, e.units);
    ASSERT_EQ(s.resourcesByRole("font").size(), 1u);
    EXPECT_EQ(s.resourcesByRole("font")[0]->logfontName, "CityBlueprint");

    const auto read = [&](const char* role) {
      std::map<std::string, int> counts;
      const auto resources = s.resourcesByRole(role);
      EXPECT_EQ(resources.size(), 1u);
      const DWFInputStreamPtr stream = reader.open(resources.at(0)->href);
      WT_File file(*stream);
      for (int id = 0; id < int(WT_ID::Count); ++id)
        file.onAny(WT_ID(id), [&](const WT_Object& o) {
          // Counts the object and then hands it on, so that attributes still take effect on what
          // follows although every class has a handler here.
          ++counts[w2dName(o.id())];
          file.applyDefault(o);
        });
      while (file.processNext()) {
      }
      EXPECT_EQ(file.error(), "");
      return counts;
    };
    // Only the listed classes have to match; others may occur in the stream too.
    EXPECT_THAT(read("2d streaming graphics"), IsSupersetOf(e.objects));
    // Packed as a whole, with the dictionary of the format.
    int drawn = 0;
    for (const auto& [name, n] : read("2d vector markup"))
      if (name == "Polyline" || name == "Polygon" || name == "Outline_Ellipse" || name == "Text")
        drawn += n;
    EXPECT_EQ(drawn, e.markups);
  }
}

// The href has a backslash, while the tests pack the part as s1/descriptor.xml: the reader has to
// find it all the same.
const char kManifest[] =
    "<dwf:Manifest xmlns:dwf='DWF-Manifest:6.0'><dwf:Sections>"
    "<dwf:Section type='com.autodesk.dwf.ePlot' name='s1' title='Plan'><dwf:Toc>"
    "<dwf:Resource dwf:role='descriptor' dwf:href='s1\\descriptor.xml'/></dwf:Toc></dwf:Section>"
    "</dwf:Sections></dwf:Manifest>";

// What reading the first section's descriptor ends with.
std::string outcome(const std::vector<uint8_t>& file, const char* password = "") {
  try {
    DWFPackageReader reader(file, password);
    reader.manifestSections().at(0).readDescriptor(reader);
    return "read";
  } catch (const DWFException& e) {
    // The type of the exception is the index here, so the names must stay in the order of its
    // values.
    return std::array{"DWFIOException", "DWFInvalidPasswordException",
                      "DWFUnexpectedException"}[e.type()];
  }
}

TEST(DWFPackage, RefusesWhatItCannotRead) {
  const std::vector<PackagePart> parts = {{"manifest.xml", kManifest},
                                          {"s1/descriptor.xml", "<Page/>"}};
  EXPECT_EQ(outcome(packDwf(parts)), "read");
  EXPECT_EQ(outcome(packDwf(parts, "open sesame"), "open sesame"), "read");
  EXPECT_EQ(outcome(packDwf(parts, "open sesame"), "guess"), "DWFInvalidPasswordException");
  EXPECT_EQ(outcome(packDwf(parts, "open sesame")), "DWFInvalidPasswordException");
  // A missing descriptor and a missing manifest are told apart: the first is an IO error, the
  // second an unexpected one.
  EXPECT_EQ(outcome(packDwf({{"manifest.xml", kManifest}})), "DWFIOException");
  EXPECT_EQ(outcome(packDwf({{"other.xml", ""}})), "DWFUnexpectedException");
  std::vector<uint8_t> cut = packDwf(parts);
  // Takes off the 22 bytes of the ZIP end record and 8 bytes of the last directory entry; the
  // parts themselves stay whole.
  cut.resize(cut.size() - 30);
  EXPECT_EQ(outcome(cut), "read");  // only the directory of its parts is gone
  // Leaves the 12 bytes of the DWF head and 8 of the first part's header, so no part can be found.
  cut.resize(20);
  EXPECT_EQ(outcome(cut), "DWFIOException");
  // A part that says it unpacks to four gigabytes.
  std::vector<uint8_t> bomb = packDwf(parts);
  // The signature of an entry in the central directory of a ZIP file. The second entry is that of
  // the descriptor, as parts are listed in the order of packing.
  const uint8_t entry[] = {'P', 'K', 1, 2};
  const auto second = std::search(std::search(bomb.begin(), bomb.end(), entry, entry + 4) + 4,
                                  bomb.end(), entry, entry + 4);
  // The unpacked size is at offset 24 of the entry; four bytes of 0xF0 make it 4042322160.
  std::fill_n(second + 24, 4, uint8_t(0xF0));
  EXPECT_EQ(outcome(bomb), "DWFIOException");
}

TEST(DWFPackage, ADamagedPartGivesWhatComesBeforeTheDamage) {
  std::string content;
  // The multiplication scatters the numbers, so that the packed part stays long and its middle is
  // well inside the data.
  for (int i = 0; i < 20000; ++i) content += std::to_string(i * 7919 % 10007) + ' ';
  std::vector<uint8_t> file = packDwf({{"a.w2d", content}});
  file[file.size() / 2] ^= 0x55;
  DWFPackageReader reader(file, {});
  const DWFInputStreamPtr part = reader.open("a.w2d");
  // What is available ends where unpacking fails, so this much can be read without an exception.
  std::string sound(part->available(), ' ');
  EXPECT_GT(sound.size(), content.size() / 4);
  part->read(sound.data(), sound.size());
  // Compares only the first quarter, well before the damage: bytes unpacked between the changed
  // byte and the point where it is noticed may be wrong.
  EXPECT_EQ(sound.substr(0, content.size() / 4), content.substr(0, content.size() / 4));
  char more;
  EXPECT_THROW(part->read(&more, 1), DWFException);
}

TEST(DWFPackage, ADamagedDescriptorLeavesWhatCameBefore) {
  const auto file =
      packDwf({{"manifest.xml", kManifest},
               {"s1/descriptor.xml",
                "<Page><Properties><Property name='Layout Name' value='Sheet'/></Properties>"
                "<Paper units='in' width='36' height='24' color='1 2 255'/><Resources>"
                "<GraphicResource role='r' href='a.w2d' transform='2 0 0 0 0 2'/><Broken"}});
  DWFPackageReader reader(file, {});
  DWFSection section = reader.manifestSections().at(0);
  // The width before any descriptor is read. It comes from a float, so the plain double 215.9
  // would not be equal to it.
  EXPECT_EQ(section.paper().width, double(215.9f));
  // The text breaks off inside a tag. Everything in front of it has been taken over by then, as
  // the checks below show.
  EXPECT_THROW(section.readDescriptor(reader), DWFException);
  EXPECT_EQ(section.property("Layout Name", "")->value, "Sheet");
  EXPECT_EQ(section.paper().width, 36);
  // The three decimal numbers 1 2 255 become the bytes 01, 02 and FF, red on top.
  EXPECT_EQ(section.paper().color, 0x0102FFu);
  EXPECT_EQ(section.resourcesByRole("r").at(0)->transform[5], 2);
}

TEST(DWFPackage, AnEmbeddedFontEndsItsNameWithAZero) {
  // The head of an embedded font, with its mark LP at offset 34; the length of the family name
  // follows directly at offset 82.
  std::vector<uint8_t> font(82);
  font[34] = 'L';
  font[35] = 'P';
  // The length 6 is in bytes and includes the closing zero: two for A, two for b, two for the
  // zero, which must not end up in the name.
  for (uint8_t byte : {6, 0, 0x41, 0, 0x62, 0, 0, 0}) font.push_back(byte);
  EXPECT_EQ(dwfFontFace(font).family, "Ab");
}

}  // namespace
