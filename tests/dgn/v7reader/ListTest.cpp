// What the reading loop, the record factory and the writer do beyond single elements.
#include <gmock/gmock.h>

#include <QTemporaryDir>
#include <ctime>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/isff/IsffCells.h"
#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/v7reader/IsffText.h"
#include "tests/support/samples.h"

using testing::ElementsAre;

static const QByteArray kEnd = "\xFF\xFF";
// A 2D line takes 52 bytes, 36 for the header and 16 for its two points. The tests below rely on
// that size.
static QByteArray line(int level) {
  return isffBytes("3/" + QByteArray::number(level) + " H L1 L2 L3 L4", false);
}

// "type/level" of each record, with those of its components in brackets.
static std::string outline(const CIsffRecordsList& list) {
  QStringList records;
  for (const auto& r : list) {
    OdString text = OdString("%1/%2").arg(r->getType()).arg(r->getLevel());
    if (const auto* components = r->getComponents())
      text += OdString::fromStdString("[" + outline(*components) + "]");
    records += text;
  }
  return records.join(' ').toStdString();
}
// Reads as the library does, without asking for a design header first, so that single elements and
// damaged pieces can be tried.
static std::string outline(const QByteArray& bytes) {
  CIsffInStream s{OdByteReader(bytes)};
  CIsffRecordsList list;
  readIsffRecords(s, list);
  return outline(list);
}

// The one record that these elements give; raises when it is lost.
template <class Record>
static std::unique_ptr<Record> only(const QByteArray& elements, bool is3d = false) {
  const QByteArray bytes = isffBytes(elements, is3d);
  CIsffInStream s{OdByteReader(bytes)};
  s.is3d = is3d;
  CIsffRecordsList list;
  readIsffRecords(s, list);
  // Anything but one record of the wanted type raises with the outline of what was read, so a
  // failing test shows what became of the elements.
  if (list.getCount() != 1 || !dynamic_cast<Record*>(list.getRecord(0)))
    throw std::runtime_error("read as: " + outline(list));
  // The type was checked above, so the plain cast holds. The record is released from the list and
  // belongs to the caller.
  return std::unique_ptr<Record>(static_cast<Record*>(list.take()[0].release()));
}

TEST(V7List, EndsAndSkipsWhereItShould) {
  // The word at byte 36 counts the words behind it up to the end of the components: 54 bytes of
  // the cell and two lines of 52 make 79.
  const QByteArray cell = isffBytes(
      "2/0 H W2 L0 w1 z8 L0 L0 L0 L0 L0 L0 L0 L0 L0 L0\n*3/5 H L1 L2 L3 L4\n*3/6 H L1 L2 L3 L4",
      false);
  QByteArray deleted = line(2);
  // The top bit of the type byte marks an element as deleted.
  deleted[1] = char(deleted[1] | 0x80);
  // The words up to the end of the components, and their number, are wrong here and there.
  const auto with = [](QByteArray bytes, int at, int value) {
    bytes[at] = char(value);
    return bytes;
  };
  // Five words too many reach into the line that follows. That line has no component mark, so it
  // must stay outside the cell.
  const QByteArray longer = with(cell, 36, cell[36] + 5);
  const QByteArray chain = isffBytes("12/0 H W2 C\n*3/5 H L1 L2 L3 L4\n*3/6 H L1 L2 L3 L4", false);
  // Behind the header of 36 bytes come the length, the count at 38 and the first component at 40.
  // The second one follows 52 bytes later.
  constexpr int kCount = 38, kFirst = 40, kSecond = kFirst + 52;
  // Writing the bare levels 5 and 6 clears the bit 0x80 that marks components. The count of the
  // chain must then be enough to gather them.
  const QByteArray unmarked = with(with(chain, kFirst, 5), kSecond, 6);
  const QByteArray image = isffBytes(
      "87/1 H W4 w72 b2 b1 w1 w1 f5 d1 d2 L1 L2 L3 w0\n*88/1 H w16 b2 b1 w3 w4 w2 xAABB", false);
  QByteArray longerImage = image;
  // The long at byte 36 has its low word at 38, so this adds 100 words to the length, more than
  // one line takes up.
  longerImage[38] = char(longerImage[38] + 100);
  // The header promises two poles, but no element with poles follows. The spline is lost and the
  // next line is read as usual.
  const QByteArray spline = isffBytes("27/1 H W4 w17 w2 w0", false);

  const QByteArray others = line(2) + line(3) + line(4);
  // Each case pairs raw bytes with the outline they must give. They cover where reading ends, how
  // it finds the next element after damage, which components a header takes in when its length or
  // count is wrong, and which repeated records are merged: two tables of named levels become one
  // record, two design headers stay two.
  const struct {
    QByteArray bytes;
    const char* records;
  } cases[] = {
      {kEnd, ""},
      {"", ""},
      {line(1) + line(2) + kEnd + line(3), "3/1 3/2"},
      {line(1) + line(2), "3/1 3/2"},     // no end word
      {line(1) + "\x01\x03\x02", "3/1"},  // nor a whole element
      {line(1) + kEnd + others, "3/1"},   // elements of former days
      {QByteArray("\x01\x38\x4E\0", 4) + others + "\x01\x7F\x05", "56/1"},  // data of a program
      {line(1) + "\x01\x7F" + others, "3/1 3/2 3/3 3/4"},                   // no end word
      {line(1) + "\x01\x03\xFF\xFF\x05" + others, "3/1 3/2 3/3 3/4"},       // and a byte is missing
      {line(1) + line(2).left(50), "3/1"},                                  // a truncated one
      {line(1) + deleted + line(3), "3/1 3/3"},
      {line(1) + QByteArray(512, 0) + line(3), "3/1 3/3"},
      {line(1) + isffBytes("4/2 H w100 L1 L2", false) + line(3),
       "3/1 3/3"},  // a count that can't be
      {cell + line(1), "2/0[3/5 3/6] 3/1"},
      {longer + line(1) + line(2), "2/0[3/5 3/6] 3/1 3/2"},
      {with(cell, 36, 0) + line(1), "2/0[3/5 3/6] 3/1"},
      {chain + line(1), "12/0[3/5 3/6] 3/1"},
      {with(chain, kCount, 0) + line(1), "12/0[3/5 3/6] 3/1"},
      {with(with(chain, 36, 9), kCount, 9) + line(1), "12/0[3/5 3/6] 3/1"},
      {with(chain, kFirst + 1, 0x83) + line(1), "12/0[3/6] 3/1"},  // counts a deleted one
      {unmarked + line(1), "12/0[3/5 3/6] 3/1"},
      {longerImage + line(1) + line(2), "87/1[88/1] 3/1 3/2"},  // an image takes in nothing else
      {isffBytes("88/1 H w16 b2 b1 w3 w4 w2 xAABB", false) + line(1), "88/1 3/1"},
      {spline + line(1), "27/1 3/1"},  // without its poles
      {isffBytes("66/6 H w0 w0 w0", false) + isffBytes("66/6 H w0 w0 w0", false), "66/6"},
      {isffBytes("9/8 R z1240", false) + isffBytes("9/8 R z1240", false), "9/8 9/8"},
  };
  for (const auto& c : cases) EXPECT_EQ(outline(c.bytes), c.records);
}

TEST(V7List, NestsOnlySoDeep) {
  QByteArray bytes;
  // The second word is the count, so each chain claims 60000 components and takes the next chain
  // as its own. Without a limit this would nest 5000 deep.
  for (int i = 0; i < 5000; ++i) bytes += isffBytes("12/0 H w9 w60000", false);
  CIsffInStream s{OdByteReader(bytes)};
  CIsffRecordsList list;
  readIsffRecords(s, list);
  int depth = 0;
  // Follows the first record of each list down and stops at an empty list or at a record that can
  // have no components.
  for (CIsffRecordsList* l = &list; l && l->getCount(); l = l->getRecord(0)->getComponents())
    ++depth;
  EXPECT_EQ(depth, OdDgLimits::kV7ElementDepth - 1);  // the last list would hold plain elements
}

TEST(V7List, MergesNamedLevels) {
  // Level 5 appears twice here, as Walls and then as Again, and a third time in the next record as
  // Outer. The last name wins, so two levels are left, Outer and Roof.
  const QByteArray first = isffBytes(
      "66/6 H w0 w0 w3 w5 sWalls z11 z18 z32 z34 w1 w5 sAgain z11 z18 z32 z34 w1 w6 sRoof z12 z18 "
      "z32 z34 w1",
      false);
  const QByteArray second =
      isffBytes("66/6 H w0 w0 w9 w5 sOuter z11 z18 z32 z34 w1", false);  // says 9, has 1
  // The second word is 1 instead of 0, which sets these entries apart from the levels. They join
  // the same record without adding to its levels, and must be written back unchanged at the end.
  const QByteArray groups = isffBytes("66/6 H w0 w1 w1 sHouse z11 z18 w1 w2", false);
  const QByteArray bytes = first + second + groups;
  CIsffInStream s{OdByteReader(bytes)};
  CIsffRecordsList list;
  readIsffRecords(s, list);
  ASSERT_EQ(list.getCount(), 1);
  const auto& levels = dynamic_cast<CIsffNamedLevel&>(*list.getRecord(0));
  ASSERT_EQ(levels.getLevelCount(), 2);
  EXPECT_EQ(levels.getLevelName(0), "Outer");
  EXPECT_EQ(levels.getLevelName(1), "Roof");

  CIsffOutStream out;
  writeIsffRecords(out, list);
  const QByteArray written(reinterpret_cast<const char*>(out.bytes.bytes.data()),
                           int(out.bytes.tell()));
  EXPECT_TRUE(written.contains("Outer") && written.contains("Roof") && written.endsWith(groups));
}

// Behind other elements they take as long as ahead of them. A search of the design for each would
// take a thousand times that; the speed and the load of the machine count on both sides.
TEST(V7List, MergesNamedLevelsWithoutSearchingTheDesign) {
  // The other elements are bare headers of four bytes, so the time goes into the handling of the
  // list and not into decoding fields.
  constexpr int kOthers = 60000;
  const QByteArray others = isffBytes("56/1", false).repeated(kOthers);
  const QByteArray levels = isffBytes("66/6 H w0 w0 w0", false).repeated(20000);
  const auto processorTime = [&](const QByteArray& bytes) {
    CIsffInStream s{OdByteReader(bytes)};
    CIsffRecordsList list;
    const std::clock_t start = std::clock();
    readIsffRecords(s, list);
    // All 20000 level records must have become one, whichever side of the others they are on.
    EXPECT_EQ(list.getCount(), kOthers + 1);
    return std::clock() - start;
  };
  const std::clock_t ahead = processorTime(levels + others);
  // The lower bound of a hundredth of a second keeps the limit above zero when the first run is
  // too short for the clock to measure.
  EXPECT_LT(processorTime(others + levels),
            30 * std::max<std::clock_t>(ahead, CLOCKS_PER_SEC / 100));
}

TEST(V7Tables, KeepTheirColoursWhateverTheirName) {
  // The stored length may be missing, may exceed the four characters that are there, or may cut
  // the name short: 3 of abcdef gives abc.
  const std::pair<QByteArray, OdString> names[] = {
      {"", ""}, {"w500 sabcd", "abcd"}, {"w3 sabcdef z58", "abc"}};
  for (const auto& [stored, name] : names) {
    const auto map =
        only<CIsffColorMap>("5/1 H w0 " + QByteArray("b1 b2 b3 ").repeated(256) + stored);
    // The last of the 256 colours shows that the whole table was read, whatever follows it.
    EXPECT_EQ(map->getColorTable()[255].b, 3);
    // The name comes back padded with blanks to 64 characters, even when it is empty.
    EXPECT_EQ(map->getDescription(), name.leftJustified(64));
  }
}

TEST(V7Tables, ThatEndTooEarlyKeepWhatIsWhole) {
  // 63 words of symbology are there, and level 63 must still find its 7.
  EXPECT_EQ(
      only<CIsffLevelSymbology>("10/0 z20 f0 " + QByteArray("w7 ").repeated(63))->getSymbology(63),
      7);
  // The second name has no closing zero, so only the first style counts as whole.
  EXPECT_EQ(only<CIsffCustLineStyleDef>("66/23 H L0 L1 sfence z1 L2 sopen")->getStyleCount(), 1);
  EXPECT_THAT(
      only<CIsffMicroStationViews>("66/7 H z40 w1 w2 w3 w4 z24 w1 z10 w5 w6 w7 w8")->getViewRect(0),
      ElementsAre(5, 6, 7, 8));
  EXPECT_EQ(only<CIsffMicroStationTCB>("66/9 H d1 d2 f0 w1 w2 d0 d0.5 d10 d1 d2 d3 z64")
                ->getData()
                .cameras[0]
                .focalLength,
            10);
  // The record claims 900 definitions and holds one. Reading must stop at the attribute data and
  // still find the association id in it.
  const auto set = only<CIsffTagSet>(
      "66/24 H z8 w900 w3 sdoor z1 z1 swidth z1 w1 z1 w4 z5 d2 A x0310 w32047 n70000");
  EXPECT_EQ(set->getDefinitionCount(), 1);
  EXPECT_EQ(set->getAssocId(), 70000u);
}

TEST(V7Tables, GiveTagsOfBytesAnEmptyDefault) {
  // The definition ends without any bytes for its default, which must give an empty value and no
  // error.
  const auto set = only<CIsffTagSet>("66/24 H z8 w1 w3 sdoor z1 z1 sphoto z1 w1 z1 w5 z5");
  EXPECT_TRUE(set->getDefinition(0).getBinaryDefault().isEmpty());
}

TEST(V7Splines, HaveAsManyPolesAsTheirHeaderSays) {
  // The header says two poles, while the pole element says 0 or 900. The four numbers make the
  // points (1, 2) and (3, 4), so the second pole shows that the header's number was used.
  for (const char* components : {"*21/1 H w0 L1 L2 L3 L4", "*21/1 H w900 L1 L2 L3 L4",
                                 "*26/1 H\n*21/1 H w2 L1 L2 L3 L4"}) {  // knots, but none in it
    const auto curve = only<CIsffBSplineCurve>("27/1 H W4 w16 w2 w0\n" + QByteArray(components));
    ASSERT_EQ(curve->getPoleCount(), 2) << components;
    EXPECT_EQ(curve->getPole(1), OdGePoint3d(3, 4, 0));
  }
}

TEST(V7Splines, TakeTheirBoundariesInAnyOrder) {
  const QByteArray header = "24/1 H W4 w0 w1 w0 w0 w0 w1 w0 w0 w2\n", poles = "*21/1 H w1 L1 L2";
  // The first word of each boundary element is its number, counted from 1. Number 2 comes first
  // and again last, so its second vertex is added to the one already read. The largest long stands
  // for 1 in the parameter range.
  const auto surface = only<CIsffBSplineSurface>(
      header + "*25/1 H w2 w1 L0 L0\n*25/1 H w1 w1 L0 L0\n*25/1 H w2 w1 L0 L2147483647\n" + poles);
  ASSERT_EQ(surface->getBoundaryCount(), 2);
  EXPECT_EQ(surface->getBoundaryVertexCount(0), 1);
  EXPECT_EQ(surface->getBoundaryVertex(1, 1), OdGePoint2d(0, 1));
  // With a lone boundary numbered 3 the surface is lost, and just the pole element shows up in the
  // outline.
  EXPECT_EQ(outline(isffBytes(header + "*25/1 H w3 w1 L0 L0\n" + poles, false)), "21/1");
}

TEST(V7Texts, OfTwoBytesToACharacterHaveNoZeros) {
  // After the two leading bytes FF FD each character is a word with its low byte first. 41 00 is
  // A, and A0 82 is 0x82A0, one Japanese character in code page 932.
  const QByteArray bytes =
      isffBytes("17/1 H b0 b0 L1 L1 L0 L0 L0 b8 b0 xFFFD x4100 xA082 x4200", false);
  CIsffInStream s{OdByteReader(bytes)};
  // The code page has to be set before reading, as the text is decoded along the way.
  s.codePage = odCodePageFromWindows(932);
  CIsffRecordsList list;
  readIsffRecords(s, list);
  EXPECT_EQ(dynamic_cast<CIsffText&>(*list.getRecord(0)).getText(), QString::fromUtf8("AあB"));
}

TEST(V7Texts, EscapeWhatTheyHaveNoRoomFor) {
  const OdString sign(QChar(0x2205));
  // One text is short, the other has 201 characters, so the escaped sign must survive with room to
  // spare and also in a long text.
  for (const OdString& text : {sign + "20", sign + OdString(200, 'x')}) {
    CIsffDesign design;
    // The design header comes first because reading refuses a design without one. That makes the
    // text record 1.
    design.Create(9, 8);
    auto& written = dynamic_cast<CIsffText&>(*design.Create(17, 0));
    written.setValid(true);
    written.setText(text);
    const auto again =
        I_dgLibraryImpl::readBytes(OdByteReader(I_dgLibraryImpl::writeBytes(design)));
    EXPECT_EQ(dynamic_cast<CIsffText&>(*again->getRecord(1)).getText(), text);
  }
}

TEST(V7Fields, RefuseWhatTheyCantHold) {
  CIsffBSplineCurve curve(27 << 8);
  curve.setWeightCount(1);
  // Setting a weight of 2 must raise at once instead of storing some other value.
  EXPECT_THROW(curve.setWeight(0, 2), OdError);

  CIsffLine line(3 << 8);
  // A line needs two vertices, so measuring it with one must raise instead of reading past the
  // end.
  line.setVertexCount(1);
  EXPECT_THROW(I_dgLibraryImpl::countRecordLength(line, false), OdError_InvalidIndex);

  CIsffMicroStationViews views(66 << 8 | 7);
  // 65535 has to come back as it is and not as -1, so the coordinates of a view are unsigned.
  views.setViewRect(0, {0, 0, 65535, 65535});
  EXPECT_EQ(views.getViewRect(0)[2], 65535);
}

TEST(V7Fields, AMatrixOfUnitsTakesAsMuchRoomInAnyFile) {
  for (bool is3d : {false, true}) {
    CIsffOutStream s;
    s.is3d = is3d;
    OdGeMatrix3d m = OdGeMatrix3d::scaling(OdGeScale3d(7));
    s.unitsMatrix(m);
    ASSERT_EQ(s.bytes.bytes.size(), 36u);
    // The second diagonal entry is long number 4 in a 3x3 matrix and number 3 in a 2x2 one. Its
    // low word follows the high one, so the 7 is in the third byte: 18 in 3D and 14 in 2D. The
    // total stays at 36 bytes.
    EXPECT_EQ(s.bytes.bytes[(is3d ? 4 : 3) * 4 + 2], 7);
  }
}

TEST(V7Linkages, OfFractionsStayAsTheyAreWhenMeasured) {
  const auto line = only<CIsffLine>(
      "3/1 H L1 L2 L3 L4 L5 L6 A x0b10 w20905 w6 w0 w0 w0 w0 w-16383 w0 w0 w0 w0", true);
  auto& fractions = *line->findAttribute<CVertexAttrib>();
  // Called for its side effects alone: measuring must leave the fractions as they were read.
  fractions.getSizeInWords();
  EXPECT_EQ(fractions.fractions(2).size(), 2);
}

TEST(V7List, MakesNewRecords) {
  CIsffRecordsList list;
  // Some levels are replaced by 1, as in 2/7, while 66/24 keeps its own, since the level there
  // tells what kind of record it is. Type 200 loses its top bit and becomes 72. Some types start
  // out deleted.
  const struct {
    int type, level, madeType, madeLevel;
    bool deleted;
  } cases[] = {{10, 0, 10, 0, false},  {2, 7, 2, 1, true},     {22, 0, 22, 0, false},
               {200, 3, 72, 3, false}, {5, 1, 5, 1, true},     {38, 12, 38, 1, false},
               {33, 9, 33, 1, false},  {66, 24, 66, 24, false}};
  for (const auto& c : cases) {
    const CRecHeader& r = *list.Create(c.type, c.level);
    EXPECT_EQ(r.getType(), c.madeType);
    EXPECT_EQ(r.getLevel(), c.madeLevel);
    EXPECT_EQ(r.isDeleted(), c.deleted) << c.type;
  }
  EXPECT_TRUE(dynamic_cast<CIsffUnknown*>(list.getRecord(2)));
  // Eight records were made, so index 8 is just past the end and gives null instead of raising.
  EXPECT_EQ(list.getRecord(8), nullptr);
  EXPECT_EQ(list.getLevelSymbology(), list.getRecord(0));

  // Each new record can be written once it is valid, and read again.
  for (int type :
       {1, 2, 3, 4, 7, 9, 10, 12, 15, 16, 17, 18, 23, 24, 27, 33, 34, 35, 36, 37, 38, 87, 88, 90}) {
    CIsffRecordsList one;
    // The level asked for may be changed on creation, so the check compares outlines before and
    // after instead of expecting level 8.
    one.Create(type, 8)->setValid(true);
    CIsffOutStream s;
    writeIsffRecords(s, one);
    EXPECT_EQ(outline(QByteArray(reinterpret_cast<const char*>(s.bytes.bytes.data()),
                                 int(s.bytes.tell()))),
              outline(one));
  }
}

TEST(V7List, FindsRecordsByAssociation) {
  CIsffRecordsList list;
  CIsffCellInst& cell = dynamic_cast<CIsffCellInst&>(*list.Create(2, 0));
  auto& inside = dynamic_cast<CIsffLine&>(*cell.getComponents()->Create(3, 0));
  inside.setAssocId(7);
  dynamic_cast<CDispHeader&>(*list.Create(33, 0)).setAssocId(8);
  // The search goes into components too: the line inside the cell is found from the outer list.
  EXPECT_EQ(list.findByAssociationId(7), &inside);
  EXPECT_EQ(list.findByAssociationId(8), list.getRecord(1));
  EXPECT_EQ(list.findByAssociationId(9), nullptr);
  // Without the third argument only the list itself is searched, and the line lies inside the
  // cell.
  EXPECT_EQ(list.findRecord(3, 1), nullptr);
  EXPECT_EQ(list.findRecord(3, 1, true), &inside);
}

TEST(V7Design, IsToldFromOtherFiles) {
  // None of these may pass as a design: nothing at all, an end word alone, a line without a
  // header, another format, and a header too short to be one.
  for (const QByteArray& bytes : {QByteArray(), kEnd, line(1), QByteArray("AC1015 and more"),
                                  isffBytes("9/8 R w0", false) + line(1)})
    EXPECT_THROW(I_dgLibraryImpl::readBytes(OdByteReader(bytes)), OdError)
        << bytes.toHex().constData();
  EXPECT_THROW(I_dgLibraryImpl::readFile("/no/such.dgn"), OdError);

  // A cell library has no header of its own.
  const QByteArray library = isffBytes("5/8 w1 w2", false) + line(1) + kEnd;
  const auto design = I_dgLibraryImpl::readBytes(OdByteReader(library));
  // A header record is made up and put first, so callers find one in a cell library as well.
  EXPECT_EQ(outline(*design), "9/8 3/1");
  EXPECT_EQ(design->getDesignHeader()->getWorkingUnits().uorsPerSubunit, 1u);

  const QByteArray library3d =
      isffBytes("5/136 w1 w2", true) + isffBytes("3/1 H L1 L2 L3 L4 L5 L6", true) + kEnd;
  const auto design3d = I_dgLibraryImpl::readBytes(OdByteReader(library3d));
  EXPECT_TRUE(design3d->getDesignHeader()->is3D());
  EXPECT_EQ(dynamic_cast<CIsffLine&>(*design3d->getRecord(1)).getVertex(1), OdGePoint3d(4, 5, 6));
}

TEST(V7Design, IsSavedWholeOrNotAtAll) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("a.dgn");
  CIsffDesign design;
  design.Create(9, 8);
  I_dgLibraryImpl::writeToPath(path, design);
  const QByteArray before = readFile(path);
  // A design with nothing but its header still fills 2048 bytes.
  EXPECT_EQ(before.size(), 2048);

  auto& line = dynamic_cast<CIsffLine&>(*design.Create(3, 0));
  // 3e9 is more than a signed 32-bit number can hold, at most 2147483647, so writing must fail.
  // The file on disk must then be the one from before.
  line.setVertex(0, {3e9, 0, 0});
  EXPECT_THROW(I_dgLibraryImpl::writeToPath(path, design), OdError);
  EXPECT_EQ(readFile(path), before);
}

TEST(V7Design, PutsLongCellsIntoSharedCells) {
  CIsffDesign design;
  design.Create(9, 8);
  auto& cell = dynamic_cast<CIsffCellInst&>(*design.Create(2, 0));
  cell.setValid(true);
  cell.setName("HOUSE");
  // 5000 lines of 26 words make 130000 words, more than the 65535 that a cell's length word can
  // say.
  for (int i = 0; i < 5000; ++i) {  // of 52 bytes each
    auto& line = dynamic_cast<CIsffLine&>(*cell.getComponents()->Create(3, 0));
    line.setLevel(1 + i % 3);
    line.setRange({{0, 0, 0}, {double(i), 1, 0}});
  }
  const std::vector<uint8_t> bytes = I_dgLibraryImpl::writeBytes(design);
  // Splitting happens on the way out only; the design in memory keeps its cell as it was.
  EXPECT_EQ(cell.getComponents()->getCount(), 5000);

  const auto again = I_dgLibraryImpl::readBytes(OdByteReader(bytes));
  // Header, cell and three shared definitions. The cell now holds one instance for each
  // definition.
  ASSERT_EQ(again->getCount(), 5);
  EXPECT_EQ(outline(*again->getRecord(1)->getComponents()), "35/1 35/1 35/1");
  int lines = 0;
  for (int i = 0; i < 3; ++i) {
    auto& definition = dynamic_cast<CIsffSharedCellDef&>(*again->getRecord(2 + i));
    const auto& instance =
        dynamic_cast<CIsffSharedCellInst&>(*again->getRecord(1)->getComponents()->getRecord(i));
    EXPECT_EQ(definition.getName(), OdString("HOUSE%1").arg(i));
    EXPECT_EQ(instance.getName(), definition.getName());
    // Levels 1 to 3 take turns, so each part contains all of them: 1 | 2 | 4 = 7.
    EXPECT_EQ(instance.getLevelMask(), 7u);
    lines += definition.getComponents()->getCount();
  }
  EXPECT_EQ(lines, 5000);
}

// Their length has no room for it; they have a count as well.
TEST(V7Design, HoldsLongChainsWhole) {
  // 3000 lines of 26 words are 78000 words, too many for a length word, while the count of 3000
  // fits.
  const auto addChain = [](CIsffRecordsList& list) {
    CRecHeader& chain = *list.Create(12, 0);
    chain.setValid(true);
    for (int i = 0; i < 3000; ++i)
      chain.getComponents()->Create(3, 1)->setValid(true);  // 26 words each
  };
  CIsffDesign design;
  design.Create(9, 8);
  addChain(design);
  const auto again = I_dgLibraryImpl::readBytes(OdByteReader(I_dgLibraryImpl::writeBytes(design)));
  ASSERT_EQ(again->getCount(), 2);
  EXPECT_EQ(again->getRecord(1)->getComponents()->getCount(), 3000);

  CRecHeader& cell = *design.Create(2, 0);
  addChain(*cell.getComponents());
  addChain(*cell.getComponents());
  // Two chains in a row show where the first one ends: had it taken in too much, the second would
  // be missing or short.
  const CIsffRecordsList& copies = *design.createSharedCellDef(cell)->getComponents();
  ASSERT_EQ(copies.getCount(), 2);
  EXPECT_EQ(copies.getRecord(1)->getComponents()->getCount(), 3000);
}

TEST(V7Design, CopiesACellIntoASharedOne) {
  CIsffDesign design;
  auto& cell = dynamic_cast<CIsffCellInst&>(*design.Create(2, 0));
  cell.setName("DOOR");
  auto& line = dynamic_cast<CIsffLine&>(*cell.getComponents()->Create(3, 0));
  line.setLevel(5);
  line.setVertex(1, {40, 50, 0});
  line.setRange({{0, 0, 0}, {40, 50, 0}});
  const CIsffSharedCellDef& definition = *design.createSharedCellDef(cell);
  EXPECT_EQ(definition.getName(), "DOOR");
  // Level 5 is bit 4 and level 1 is bit 0, which makes 17.
  EXPECT_EQ(definition.getLevelMask(), 1u << 4 | 1);  // the cell's own level too
  EXPECT_EQ(definition.getCellRange().max, OdGePoint3d(40, 50, 0));
  // The definition is added to the design behind the cell, and the cell keeps its own components.
  EXPECT_EQ(outline(design), "2/1[3/5] 34/0[3/5]");
  // Only a cell can be turned into a definition; any other record gives null. A cell without a
  // name still gets one, as checked below.
  EXPECT_EQ(design.createSharedCellDef(line), nullptr);
  cell.setName("");
  EXPECT_NE(design.createSharedCellDef(cell), nullptr);
}

TEST(V7Design, BeginsWithASeedFile) {
  const QTemporaryDir folder;
  const QString before = QDir::currentPath();
  // The seed is looked up by a relative name, so the test works inside its own folder and goes
  // back at the end, before the folder is removed.
  QDir::setCurrent(folder.path());
  CIsffDesign seed;
  static_cast<CIsffSettings&>(*seed.Create(9, 8)).set3D(true);
  I_dgLibraryImpl::writeToPath("seed3d.dgn", seed);
  EXPECT_TRUE(I_dgLibraryImpl::readSeedFile(true)->getDesignHeader()->is3D());
  // Only a 3D seed was written, and it must not stand in for the missing 2D one.
  EXPECT_THROW(I_dgLibraryImpl::readSeedFile(false), OdError);
  QDir::setCurrent(before);
}

TEST(V7Settings, RebuildTheirEightBytes) {
  CIsffSettings header(9 << 8 | 8);
  IsffDesignSettings settings;
  // Of these bytes 1 to 3 come back. Byte 0 is replaced by firstByte, here 0x99, and the last four
  // are expected as zero.
  settings.eightBytes = {0x88, 0x77, 0x66, 0x55, 0x44, 0x33, 0x22, 0x11};
  settings.firstByte = 0x99;
  settings.lastByte = -2;
  header.setDesignSettings(settings);
  EXPECT_THAT(header.getDesignSettings().eightBytes,
              ElementsAre(0x99, 0x77, 0x66, 0x55, 0, 0, 0, 0));
  EXPECT_EQ(header.getDesignSettings().lastByte, -2);
}

TEST(V7Linkages, KnowTheirSize) {
  // Takes the linkage by value, so each call measures a fresh copy after filling it.
  const auto size = [](auto attrib, auto fill) {
    fill(attrib);
    return attrib.getSizeInWords();
  };
  const auto pattern = [&](uint16_t options) {
    return size(CPatternAttrib(), [=](auto& a) { a.setOptions(options); });
  };
  const auto text = [&](uint16_t flags) {
    return size(CTextAttrib(), [=](auto& a) { a.options.flags = flags; });
  };
  const auto style = [&](uint32_t modifiers) {
    return size(CCustStyleAttrib(), [=](auto& a) { a.setModifiers(modifiers); });
  };
  // The sizes follow from the options set: a text linkage with flags 0x0D takes 9 words, and
  // adding the bit 0x10 brings it down to 7.
  EXPECT_THAT((std::vector{CDMRSAttrib().getSizeInWords(), CFillAttrib().getSizeInWords(),
                           CAssocAttrib().getSizeInWords(), pattern(0x23), pattern(0x1800),
                           text(0x0D), text(0x1D), style(0), style(0x61)}),
              ElementsAre(4, 5, 4, 14, 18, 9, 7, 4, 14));
}

TEST(V7Images, AreAsTheirLastComponentSays) {
  CIsffRasterReference image(90 << 8 | 1);
  image.setByte3(5);
  image.setComponentColor(7);
  image.setKind(2);
  // The image has a component from the start, and values set on the image are stored there.
  auto& component = static_cast<CIsffRasterReference&>(*image.getComponents()->getRecord(0));
  // Numbers are kept with the sign bit turned over, so 5 becomes 0x80000005.
  EXPECT_EQ(component.getComponentLong1(), 0x80000005);
  EXPECT_EQ(component.getComponentLong2(), 0x80000007);
  EXPECT_EQ(component.getKind(), 2);
}

TEST(V7Codes, HoldNumbersAndNames) {
  uint8_t bytes[8];
  for (double v : {0.0, 1.0, -1.0, 2.0, 0.1, -12345.678, 1e30}) {
    encodeVaxDouble(v, bytes);
    // Exact equality is meant: the VAX format has more bits of mantissa than an IEEE double, so
    // nothing is rounded.
    EXPECT_EQ(decodeVaxDouble(bytes), v);
  }
  // A value this close to zero is written as plain zero, without its sign.
  encodeVaxDouble(-5e-8, bytes);
  EXPECT_THAT(bytes, testing::Each(0));
  // The largest VAX double is about 1.7e38, so 1e39 must raise.
  EXPECT_THROW(encodeVaxDouble(1e39, bytes), OdError);

  // Starts as 5 to show that the unused low word is cleared and not left over.
  uint32_t pair = 5;
  EXPECT_TRUE(encodeRadix50("ab", pair));
  // Lower case counts as upper case, A is 1 and B is 2: (1 * 40 + 2) * 40 = 1680. The first three
  // characters go into the high word.
  EXPECT_EQ(pair, 1680u << 16);
  EXPECT_TRUE(encodeRadix50("A_1.$9", pair));
  EXPECT_EQ(decodeRadix50(pair), "A_1.$9");
  // Two words hold three characters each, so a seventh one does not fit.
  EXPECT_FALSE(encodeRadix50("SEVENTH", pair));

  const OdGeMatrix3d turn = OdGeMatrix3d::rotation(2, OdGeVector3d(1, 2, 3).normal());
  EXPECT_TRUE(quaternionToMatrix(matrixToIsffQuaternion(turn)).isEqualTo(turn, 1e-9));
  // A quaternion of zeros describes no rotation and must give the identity instead of a division
  // by zero.
  EXPECT_TRUE(quaternionToMatrix({}) == OdGeMatrix3d());
}

// Writes the fixed part of a dimension up to its points; the rest must start with the first point
// and may end in attribute data.
static QByteArray dimension(int points, const QByteArray& rest) {
  return "33/1 H d1 w0 b4 b1 b1 b" + QByteArray::number(points) + " z86 " + rest;
}

TEST(V7Dimension, HasTextsAsFarAsTheyGo) {
  // The word before 256 says where the text starts. Start 0 finds what is there, while 9 lies past
  // the end and gives an empty text.
  for (const auto& [rest, text] :
       {std::pair("w0 w256", ""), std::pair("w0 w256 sab", "ab"), std::pair("w9 w256 sab", "")})
    EXPECT_EQ(
        only<CIsffDimension>(dimension(1, QByteArray("n1 n2 n3 n0 ") + rest))->getPointTexts(0)[0],
        text);
}

TEST(V7Dimension, RefinesThePointsThatHaveFractions) {
  const QByteArray points = "n10 n20 n0 n0 w-1 w0 n30 n40 n0 n0 w-1 w2 A x0f10 w20905 ";
  // 32767 adds one whole unit. Fractions apply to absolute positions: the second point lies at
  // (40, 60), becomes (40, 61), and relative to the refined first point (11, 20) that is (29, 41).
  // With too few fractions the second point stays as stored.
  const struct {
    const char* fractions;
    OdGePoint3d first, second;  // the second one is relative to the first
  } cases[] = {
      {"w2 w0 w32767 w0 z20", {11, 20, 0}, {30, 40, 0}},                        // too few
      {"w10 w0 w32767 w0 w0 w32767 z16", {11, 20, 0}, {29, 41, 0}},             // too many
      {"w6 w0 w32767 w0 w32767 w0 w32767 w0 z12", {11, 20, 1}, {29, 41, -1}}};  // three to a point
  for (const auto& c : cases) {
    const auto d = only<CIsffDimension>(dimension(2, points + c.fractions));
    EXPECT_EQ(d->getPoint(0).point, c.first) << c.fractions;
    EXPECT_EQ(d->getPoint(1).point, c.second) << c.fractions;
  }
}

TEST(V7Dimension, KeepsTextsAndOptionsThatItsFlagsName) {
  CIsffDimension d(33 << 8);
  d.setPointCount(1);
  // The high byte 0x13 has bits 0, 1 and 4 set, so texts 0, 1 and 4 are kept and the others come
  // back empty.
  d.setPoint(0, {}, 0x13 << 8);
  d.setPointTexts(0, {"a", "b", "c", "d", "e", "f"});
  EXPECT_THAT(d.getPointTexts(0), ElementsAre("a", "b", "", "", "e", ""));

  DimensionOptionData options;
  // All ten low bits are set, so the values filled in below are not dropped for want of a flag.
  options.flags = 0x03FF;
  options.values[5] = 6;
  options.name6 = "CELL";
  options.unitNames[1] = "in";
  d.setOptions(options);
  EXPECT_EQ(d.getOptions().flags, 0x03FF);
  EXPECT_EQ(d.getOptions().values[5], 6);
  // Trimmed because the stored name may come back padded.
  EXPECT_EQ(d.getOptions().name6.trimmed(), "CELL");
  EXPECT_EQ(d.getOptions().unitNames[1], "in");
}
