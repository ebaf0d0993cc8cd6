// The packed settings of display styles, and packed XML from files that mean harm.
#include <gtest/gtest.h>

#include "dgn/source/io/DgZlib.h"
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"
#include "dgn/source/xattributes/OdDgHandlerNames.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/dgn.h"

namespace {

using Filter = OdDgDisplayStyleTypeFilterXAttribute;
using Legend = OdDgDisplayStyleLegendXAttribute;
using Light = OdDgDisplayStyleAzimuthAltitudeXAttribute;

// Takes packed XAttributes apart and puts them together again, and feeds the XML reader with text
// that is hard to judge. Handmade content is compressed behind a short head and turned into an
// object by the class map; writing that object and unpacking the result must give the expected
// bytes. Content that can't be understood must survive unchanged, either inside the typed object
// or in a proxy. The XML tests need no module and check how deep nesting is refused and where
// numbers in a text end.
struct PackedXAttributes : testing::Test {
  DgnModule module;
};

// Builds an entry as a file would hold it: two 32-bit words, the second being the unpacked size,
// followed by the compressed content. The class map then picks the class by handler id.
OdDgXAttributePtr read(uint32_t handlerId, const std::vector<uint8_t>& content) {
  XAttributeSetEntry entry;
  entry.handlerId = handlerId;
  const Bytes head = Bytes().u32({3, uint32_t(content.size())});
  for (uint8_t b : head) entry.payload.append(b);
  for (uint8_t b : compressToString(content.data(), content.size())) entry.payload.append(b);
  return XAttributeClassMap::createXAttribute(entry, nullptr);
}

template <class T>
OdSmartPtr<T> read(const Bytes& content) {
  return read(T::kHandlerId, content);
}

// The reverse of read: skips the 8 bytes of the head and unpacks the rest, so results compare with
// plain content.
std::vector<uint8_t> contentOf(OdDgXAttribute& x) {
  OdByteWriter out;
  x.writeData(out);
  return uncompressToString(OdByteReader(out.bytes).slice(8, out.tell() - 8), UINT64_MAX);
}

// Appends one record for each name. The size counts itself, the tag and the closing zero, 2 + 2 +
// 1 bytes besides the name, so "Pipe" gives 9.
Bytes withNames(Bytes b, const std::vector<std::string_view>& names) {
  for (std::string_view name : names)
    b.u16({uint16_t(name.size() + 5), 1}).text(std::string(name).c_str()).u8({0});
  return b;
}

TEST(HandlerNames, AreToldByTheirExactBytes) {
  // Coming back to the same code also proves that no two of the 48 names are equal.
  for (int code = 0; code < 48; ++code)
    EXPECT_EQ(handlerCodeFromName(handlerNameFromCode(code)), code);
  EXPECT_EQ(handlerNameFromCode(18).size(), 45u);
  EXPECT_EQ(handlerNameFromCode(30).size(), 42u);
  // One blank more and the name is unknown; nothing is trimmed before comparing.
  EXPECT_EQ(handlerCodeFromName(std::string(handlerNameFromCode(30)) + ' '), -1);
  EXPECT_EQ(handlerNameFromCode(48), "");
  EXPECT_EQ(handlerNameFromCode(-1), "");
}

TEST_F(PackedXAttributes, FiltersHoldEachKindOnceAndKeepForeignOnes) {
  const Bytes head = Bytes().u16({0, 2056}).u32({0, 0});
  const std::string_view ellipse = handlerNameFromCode(18), line = handlerNameFromCode(30);
  Filter made;
  EXPECT_EQ(contentOf(made), head);
  // The second 18 is a repetition and 99 has no name, so neither is added. Setting entry 0 to 30
  // would hold the line twice and is refused as well.
  for (int code : {18, 30, 18, 99}) made.addHandlerCode(code);
  made.setHandlerCode(0, 30);
  EXPECT_EQ(contentOf(made), withNames(head, {ellipse, line}));

  // The repeated line and the foreign "Pipe" aren't counted, which leaves two codes: 30 at index 0
  // and 18 at index 1.
  const Bytes stored = withNames(Bytes().u16({7, 5}).u32({6, 7}), {line, "Pipe", line, ellipse});
  const auto filter = read<Filter>(stored);
  EXPECT_EQ(filter->getHandlerCodeCount(), 2u);
  EXPECT_EQ(filter->getHandlerCode(1), 18);
  EXPECT_EQ(filter->getHandlerCode(2), -1);
  // Adding what is already there is no change, so even the repetition is written back as it was.
  filter->addHandlerCode(30);
  EXPECT_EQ(contentOf(*filter), stored);
  // A real change writes the list anew: both records of the line go, the known names come first
  // and the foreign one follows. Of the four leading numbers only the 5 stays as it was.
  filter->removeHandlerCode(0);
  EXPECT_EQ(contentOf(*filter), withNames(Bytes().u16({0, 5}).u32({2, 0}), {ellipse, "Pipe"}));

  // Too small, too large, without an end.
  for (uint16_t size : std::initializer_list<uint16_t>{0, 3, 999, 6}) {
    // Sizes 0 and 3 can't even cover size and tag, 999 runs past the end, and 6 fits "ab" but
    // leaves no room for the closing zero. Reading stops there, so the ellipse behind it isn't
    // counted, yet all bytes are kept.
    const Bytes damaged = withNames(withNames(head, {line}).u16({size, 1}).text("ab"), {ellipse});
    EXPECT_EQ(read<Filter>(damaged)->getHandlerCodeCount(), 1u) << size;
    EXPECT_EQ(contentOf(*read<Filter>(damaged)), damaged);
  }
}

TEST_F(PackedXAttributes, LegendsChangeOnlyWhatIsSet) {
  Legend made;
  EXPECT_EQ(contentOf(made),
            Bytes().zeros(40).u32({0x60008, 0x3F3F3F, 0x70008, 0, 0x8000C}).f64({0}));

  // Completes the fixed part of 40 bytes and adds one primary and one secondary entry. The low
  // half of a record's first word is its size with that word, as in 0x14 = 4 + 8 + 4 + 4, and the
  // high half its kind.
  const auto withEntries = [](Bytes b) {
    b.f64({1, 2}).u32({0x20014}).f64({.5}).u32({0xABCDEF, 1});
    return b.u32({0x30014}).f64({.75}).u32({5, 0});
  };
  // The content of the unknown record looks like a known one.
  const Bytes stored = withEntries(Bytes().u32({9, 0x11}).u16({3, 8}).u32({0x80028015, 0x201, 7}))
                           .u32({0x70008, 4, 0x8000C})
                           .f64({3})
                           .u32({0x9000C, 0x60008, 1});
  const auto legend = read<Legend>(stored);
  EXPECT_EQ(legend->getModeState(), 1);
  EXPECT_EQ(legend->getColorScheme(), 3);
  // Bits 2 to 4 of 0x80028015 are 101, which is 5, and bit 17 alone is set of the next pair, which
  // is 1.
  EXPECT_EQ(legend->getWordAField2To4(), 5);
  EXPECT_EQ(legend->getWordABits17And18(), 1);
  EXPECT_TRUE(legend->getWordABit15() && legend->getWordBBit9() && !legend->getWordABit0Clear());
  EXPECT_FALSE(legend->getPrimaryEntry(0).visible);
  EXPECT_EQ(legend->getSecondaryEntry(0).value, .75);
  EXPECT_EQ(contentOf(*legend), stored);

  legend->setModeState(0);
  legend->setColorScheme(7);
  legend->setWordABits17And18(2);
  // Only three bits are there for it, so 10 is stored as 2.
  legend->setWordAField2To4(10);
  legend->setWordABit0Clear(true);
  legend->setWordBBit8(true);
  // Mode state 0 is stored as 2 and scheme 7 as 0xFFFF. The 0x60008 record is new, since the one
  // inside the unknown record doesn't count; other bits and records stay.
  EXPECT_EQ(contentOf(*legend),
            withEntries(Bytes().u32({9, 0x12}).u16({0xFFFF, 8}).u32({0x80048008, 0x301, 7}))
                .u32({0x60008, 0x3F3F3F, 0x70008, 4, 0x8000C})
                .f64({3})
                .u32({0x9000C, 0x60008, 1}));
  // This scheme brings two primary entries of its own in place of the one stored.
  legend->setColorScheme(2);
  ASSERT_EQ(legend->getPrimaryEntryCount(), 2u);
  EXPECT_EQ(legend->getPrimaryEntry(1).color, 0xFFFFFFu);

  // Cuts the content at every length. Below the 40 bytes of the fixed part there is no legend,
  // only a proxy; from there on a legend is made, and it still gives back the incomplete rest.
  for (size_t size = 0; size < stored.size(); ++size) {
    const std::vector<uint8_t> cut(stored.begin(), stored.begin() + long(size));
    const OdDgXAttributePtr x = read(Legend::kHandlerId, cut);
    EXPECT_EQ(x->isA(), size < 40 ? OdDgProxyXAttribute::rxClass() : Legend::rxClass()) << size;
    EXPECT_EQ(contentOf(*x), cut) << size;
  }
}

TEST_F(PackedXAttributes, LightComesFromTheNorthWest) {
  Light made;
  EXPECT_EQ(contentOf(made), Bytes().f64({315, 45}));
  EXPECT_EQ(read<Light>(Bytes().f64({10, 20}))->getAltitude(), 20);
}

TEST_F(PackedXAttributes, WhatIsNoTextOrGrowsWithoutEndStaysPacked) {
  // A single zero byte is no text, and 65 MiB of zeros pack into very little, so the packed size
  // gives no warning.
  for (size_t size : {size_t(1), size_t(65) << 20})
    EXPECT_EQ(read(OdDgMaterialXAttribute::kHandlerId, std::vector<uint8_t>(size))->isA(),
              OdDgProxyXAttribute::rxClass());
}

TEST(XmlPropertyList, DeepNestingCantHide) {
  // Each level stays open but contains something that looks like its end, in an attribute, text, a
  // comment, CDATA or a broken character reference. Counting such ends would make the depth seem
  // harmless.
  for (const char* level :
       {"<a b='/>'>", "<a>/>", "<a><!--</a></a>-->", "<a><![CDATA[</a></a>]]>", "<a>&#x</a>x41;"})
    EXPECT_TRUE(readXmlPropertyList(OdString(level).repeated(200000)).items.empty()) << level;
  const OdString deep = OdString("<a>").repeated(200000);
  // End tags in front would offset the opening ones in a plain sum. In the other two the depth
  // sits inside an instruction or an entity, before a harmless root.
  for (const OdString& xml : {OdString("</a>").repeated(200000) + deep, "<?a >" + deep + "?><a/>",
                              "<!DOCTYPE a [<!ENTITY b '>" + deep + "'>]><a/>"})
    EXPECT_TRUE(readXmlPropertyList(xml).items.empty());

  // The counterpart: many siblings are no depth and must all be read, in spite of the byte order
  // mark, the prefix, and the null character with text behind it.
  const OdString wide =
      QChar(QChar::ByteOrderMark) + OdString("<?xml version='1.0' encoding='utf-16'?><a>") +
      OdString("<x:b><![CDATA[c]]></x:b><!-- -->").repeated(2000) + "</a>\r\n" + QChar() + "rest";
  EXPECT_EQ(readXmlPropertyList(wide).items.size(), 2000u);
}

TEST(XmlPropertyList, NumbersEndWhereTheyStopBeingOne) {
  // The double expected is the x of the point. A sign starts a new number, so "12-3" is 12 and -3;
  // the integer of "+1.5e1" ends at the dot while the double is 15; too large an integer is held
  // at INT_MAX.
  const struct {
    OdString text;
    int integer;
    OdGePoint2d point;
  } cases[] = {{"12-3", 12, {12, -3}},
               {" +1.5e1x", 1, {15, 0}},
               {"-2,, 4", -2, {-2, 4}},
               {"abc", 0, {0, 0}},
               {"nan", 0, {0, 0}},
               {"9999999999", INT_MAX, {9999999999, 0}},
               {OdString("1-").repeated(1000000), 1, {1, -1}}};
  for (const auto& c : cases) {
    // Shortened because the last text has two million characters.
    SCOPED_TRACE(c.text.left(20).toStdString());
    const OdDgXmlProperty p("a", c.text);
    EXPECT_EQ(p.getIntValue(), c.integer);
    EXPECT_EQ(p.getDoubleValue(), c.point.x);
    EXPECT_EQ(p.getPoint2dValue(), c.point);
  }
}

}  // namespace
