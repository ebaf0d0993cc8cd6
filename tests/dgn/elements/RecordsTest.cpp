// The element records of a real design: split, understood, and given back as they were.
#include <gtest/gtest.h>

#include <map>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDimensionLinkage.h"
#include "dgn/source/elements/linkages/OdDgFilterMemberLinkage.h"
#include "dgn/source/elements/linkages/OdDgLevelIndexBitsLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgStringLinkage.h"
#include "dgn/source/io/OdDgElementList.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "tests/support/dgn.h"
#include "tests/support/samples.h"

namespace {

// Reads element lists, XAttributes and single records, writes them again and compares the bytes.
// Some tests use a sample design, others build records by hand to reach odd or damaged cases. A
// list keeps its records in a chunk behind 16 bytes of counts; the helpers cut these off and split
// the rest into records, so that whole lists and single records can both be checked. Loading a
// list into a database gives its top elements, and writing goes through their ids.
struct Records : testing::Test {
  DgnModule module;
};

// The first one of a list.
std::vector<uint8_t> chunk(const OdDgBlock& list) { return list.getChunk("$1")->data(); }

// Without the counts before them.
std::vector<uint8_t> records(const OdDgBlock& list) {
  const std::vector<uint8_t> all = chunk(list);
  return {all.begin() + 16, all.end()};
}

// Top elements are enough for writing: their components are written along with them.
std::vector<OdDgElementId> idsOf(const std::vector<OdDgElementPtr>& elements) {
  std::vector<OdDgElementId> ids;
  for (const OdDgElementPtr& e : elements) ids.push_back(e->elementId());
  return ids;
}

// The word at offset 8 counts the 16-bit units behind the first 4 bytes, so 18 means 4 + 2 * 18 =
// 40 bytes. It is widened before the sum, which a large count would otherwise overflow.
std::vector<OdByteReader> split(const std::vector<uint8_t>& chunk) {
  std::vector<OdByteReader> out;
  for (OdByteReader in(chunk.data() + 16, chunk.size() - 16); !in.atEnd();)
    out.push_back(in.part(4 + 2 * uint64_t(in.slice(in.tell() + 8, 4).u32())));
  return out;
}

std::vector<uint8_t> bytes(const OdByteReader& r) { return {r.data(), r.data() + r.size()}; }

// A linkage's payload without the zeros that fill it up.
std::vector<uint8_t> trimmed(std::vector<uint8_t> v) {
  while (!v.empty() && !v.back()) v.pop_back();
  return v;
}

TEST_F(Records, OfARealFileComeBack) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  const OdDgFilePtr file = openDgnFile(path);
  const OdSmartPtr<OdDgElementBlock> list = file->getBlock("Dgn^Nm");
  const OdDgBlockPtr beside = file->getBlock("Dgn^NmA");
  // Copied before anything is written, because writeElements replaces the chunks and the
  // comparison would then be of the new bytes with themselves.
  const std::vector<uint8_t> content = chunk(*list), stored = records(*list),
                             xAttributes = records(*beside);
  ASSERT_EQ(split(content).size(), 34u);

  // As a whole, with the XAttributes beside them.
  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  // Must come before loading, so that the elements get their XAttributes and writing fills this
  // block too.
  list->setXAttributeBlock(beside);
  const std::vector<OdDgElementId> ids = idsOf(list->loadElements(*database));
  OdDgElementIterator elements(ids, nullptr);
  list->writeElements(elements);
  EXPECT_EQ(records(*list), stored);
  EXPECT_EQ(records(*beside), xAttributes);

  std::map<std::string, int> kinds;
  for (const OdByteReader& record : split(content)) {
    const OdDgElementPtr e = readElementRecord(record, nullptr);
    // The typed linkages and the raw ones stand in the same order, so one index serves both.
    for (size_t i = 0; i < e->linkages().all().size(); ++i) {
      const OdDgAttributeLinkagePtr l = e->getAllLinkages()[i];
      ++kinds[l->isA()->name().toStdString()];
      // Our strings are always UTF-16; everything else has the same bytes again.
      if (l->isA() == OdDgStringLinkage::rxClass()) continue;
      // Both sides lose their trailing zeros, as the filling may differ in length without a
      // difference in content.
      EXPECT_EQ(trimmed(l->getData()), trimmed(bytes(e->linkages().all()[i].payload())))
          << l->isA()->name().toStdString();
    }
    if (const auto info = e->findLinkage<OdDgDimensionInfoLinkage>()) {
      // 0x780 has bits 7 to 10 set; three of the values are read by these numbers.
      EXPECT_EQ(info->getMask(), 0x780u);
      EXPECT_EQ(info->get(7), 2.0);
      EXPECT_EQ(info->get(8), 0.5);
      EXPECT_EQ(info->get(9), 5.0);
    }
    if (e->getElementType() == OdDgType::kTable && e->getElementSubType() == 4) {
      EXPECT_EQ(e->findLinkage<OdDgFilterMemberLinkage>()->getMemberName(), "filter-compose");
    }
    if (const auto style = e->findLinkage<OdDgLineStyleModificationLinkage>()) {
      EXPECT_TRUE(style->hasMultilineTarget());
      EXPECT_EQ(style->getMultilineTarget(), 0u);
      EXPECT_EQ(style->getMultilineLines(), std::vector<uint32_t>{0});
    }
  }
  // The checks above are skipped without a word when a linkage isn't found; these counts prove
  // that each kind was met.
  const std::map<std::string, int> expected = {{"OdDgStringLinkage", 9},
                                               {"OdDgFilterMemberLinkage", 31},
                                               {"OdDgByteArrayLinkage", 1},
                                               {"OdDgDimensionInfoLinkage", 1},
                                               {"OdDgLineStyleModificationLinkage", 1},
                                               {"OdDgLevelIndexBitsLinkage", 8}};
  EXPECT_EQ(kinds, expected);
}

TEST_F(Records, XAttributesOfARealFileComeBack) {
  REQUIRE_SAMPLE(path, "v8.dgn");
  // The chunk is returned as a copy and so outlives the file, which is a temporary here.
  const std::vector<uint8_t> content = chunk(*openDgnFile(path)->getBlock("Dgn^NmA"));
  OdDgFiler in(OdByteReader(content.data() + 16, content.size() - 16));
  OdByteWriter written;
  OdDgFiler out(written);
  std::vector<uint64_t> owners;
  int trueColors = 0, proxies = 0;
  while (in.left()) {
    OdDgXAttributeSet set;
    // The same method reads or writes, depending on the filer it is given; further down it puts
    // the set into the output.
    set.fields(in);
    uint32_t end = 0;
    in.u32(end);
    owners.push_back(set.ownerId);
    // Entries are turned into objects only to count their classes. The bytes compared at the end
    // come from the set itself.
    for (const XAttributeSetEntry& e : set.entries()) {
      const OdDgXAttributePtr x = XAttributeClassMap::createXAttribute(e, nullptr);
      trueColors += x->isA() == OdDgTrueColorXAttribute::rxClass();
      proxies += x->isA() == OdDgProxyXAttribute::rxClass();
    }
    set.fields(out);
    out.u32(end);
  }
  // The order of the file, which isn't sorted by id, must be kept.
  EXPECT_EQ(owners, (std::vector<uint64_t>{113, 139, 96, 99}));
  EXPECT_EQ(trueColors, 1);
  EXPECT_EQ(proxies, 3);
  EXPECT_EQ(written.bytes, std::vector<uint8_t>(content.begin() + 16, content.end()));
}

TEST_F(Records, OfOddHeaders) {
  const auto line = OdDgLine2d::createObject();
  line->setStringLinkage(1, "name");
  std::vector<uint8_t> record = writeElementWithComponents(*line);
  // Holds the record by reference, so each call reads the bytes as they are at that moment.
  const auto read = [&record] { return readElementRecord(OdByteReader(record), nullptr); };
  // Files don't mark linkages as changed.
  EXPECT_FALSE(read()->linkages().all()[0].header().isModified());
  // Byte 8 begins the length of the record and byte 12 the place where its linkages start, both in
  // 16-bit units. The element itself must still be read, only without linkages.
  record[12] = uint8_t(record[8] + 1);  // the linkages begin behind the end
  EXPECT_TRUE(read()->isKindOf(OdDgLine2d::rxClass()));
  EXPECT_TRUE(read()->linkages().isEmpty());

  // Without a display block the level decides.
  line->editHeader().set(CDGDispHeader::kHasDisplay, false);
  record = writeElementWithComponents(*line);
  const OdDgGraphicsElementPtr plain = read();
  EXPECT_EQ(plain->getColorIndex(), kDgByLevel);
  EXPECT_EQ(plain->getLineWeight(), kDgByLevel);
  EXPECT_EQ(plain->getLineStyleEntryId(), 0x7FFFFFFFu);

  // A cell that came without a count of components needs one as soon as it has any.
  const auto cell = OdDgCellHeader2d::createObject();
  // The flag is taken away before the line is added, so it can only come back through the adding
  // or the writing.
  cell->editHeader().set(CDGDispHeader::kComplex, false);
  cell->add(line);
  record = writeElementWithComponents(*cell);
  EXPECT_TRUE(read()->header().has(CDGDispHeader::kComplex));

  // Nobody knows where the points of an unknown dimension lie.
  line->editHeader().createDisplayBlock();
  line->editHeader().type = 33;
  record = writeElementWithComponents(*line);
  const OdDgElementPtr unknown = read();
  // The conversion gives back the very same element instead of moving coordinates it can't find.
  EXPECT_EQ(unknown->convertTo3d(), unknown);
}

// A list with a nested complex element and a damaged record, through a file of our own.
TEST_F(Records, ListsKeepComponentsAndLoseOnlyWhatIsDamaged) {
  // Writes a bare record of 40 bytes, or 44 when flag 0x2000 adds a count of components at offset
  // 36. The tail equals the length in words, so there are no linkages.
  auto record = [](uint64_t id, uint16_t type, uint16_t flags, uint32_t components, uint16_t tail) {
    OdByteWriter w;
    w.u32(0), w.u16(type), w.u16(flags);
    const bool complex = flags & 0x2000;
    const uint32_t words = complex ? 20 : 18;
    w.u32(words), w.u32(tail), w.u32(0), w.u64(id), w.f64(0);
    if (complex) w.u32(components);
    w.u32(0);
    return w.bytes;
  };
  OdByteWriter out;
  for (uint32_t word : {6u, 2u, 1u, 6u}) out.u32(word);
  // The count of a complex element includes nested ones: 10 has 3, which are 11, 12 and the 13
  // inside 12. Element 14 claims a million but only 15 follows.
  for (const auto& r :
       {record(10, 200, 0x2000, 3, 20), record(11, 201, 0, 0, 18), record(12, 202, 0x2000, 1, 20),
        record(13, 203, 0, 0, 18), record(14, 204, 0x2000, 1000000, 20), record(15, 205, 0, 0, 18)})
    out.put(r.data(), r.size());
  const std::vector<uint8_t> stored = packStream(out.bytes, 16);
  const OdDgOle2StoragePtr file = createCompoundFile();
  file->createStream("$1")->write(stored.data(), stored.size());
  // The length is given because the zeros in the text would end it early. This chunk can't be
  // unpacked, while the one before it must still load.
  file->createStream("$2")->write("\1\0\0\0damaged for good......", 26);

  const OdDgDatabasePtr database = OdDgDatabase::createObject();
  QStringList warnings;
  OdStaticRxObject<OdDgElementBlock> list;
  list.load(*file);
  const std::vector<OdDgElementPtr> top =
      list.loadElements(*database, {}, [&warnings](const OdString& w) { warnings << w; });
  // Only 10 and 14 are on top; the other four records became components.
  ASSERT_EQ(top.size(), 2u);
  EXPECT_EQ(warnings.size(), 1) << warnings.join("\n").toStdString();
  EXPECT_EQ(list.lostElements, 1u);
  // The owner is the nearest complex element, so 13 belongs to 12 and not to 10.
  EXPECT_EQ(database->getElementId(13).openElement()->ownerId().getHandle(), 12u);
  EXPECT_EQ(database->getElementId(12).openElement()->ownerId().getHandle(), 10u);
  EXPECT_EQ(database->getElementId(15).openElement()->ownerId().getHandle(), 14u);

  const std::vector<OdDgElementId> ids = idsOf(top);
  OdDgElementIterator elements(ids, nullptr);
  list.writeElements(elements);
  const std::vector<uint8_t> again = chunk(list);
  // Nothing but the count that was wrong has changed, and the flag of components.
  ASSERT_EQ(again.size(), out.bytes.size());
  // Record 14 now tells the one component it really has, while the nested count of record 10 is
  // still 3.
  EXPECT_EQ(split(again)[4].slice(36, 4).u32(), 1u);
  EXPECT_EQ(split(again)[0].slice(36, 4).u32(), 3u);
}

}  // namespace
