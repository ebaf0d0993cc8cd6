// DWG files of R11 and R12: a real one, and one whose bytes are written here as the format has
// them. What they hold is compared with the DXF file of the same drawing.
#include <gmock/gmock.h>

#include <array>
#include <regex>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbText.h"
#include "kit/dwg/OdDwgChecksums.h"
#include "kit/dwg/OdDwgR12File.h"
#include "tests/kit/dwg/SavedDrawing.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using Bytes = std::vector<uint8_t>;

// A Bytes or a std::string adds its contents, whereas other arguments go to the template below. A
// bare literal such as "AC1009" would land there too and add the bytes of its pointer, so callers
// wrap literals in std::string.
void append(Bytes& to, const Bytes& more) { to.insert(to.end(), more.begin(), more.end()); }
void append(Bytes& to, const std::string& text) { to.insert(to.end(), text.begin(), text.end()); }
// Copies the value as it lies in memory, so its type sets the width: 1 adds four bytes where int
// has four, Short(1) two and 1. eight. That is why callers cast whole numbers. The order of the
// bytes is that of the machine, and the format wants the low byte first.
template <class Number>
void append(Bytes& to, Number value) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(&value);
  to.insert(to.end(), bytes, bytes + sizeof value);
}

// The values one behind the other: a byte, a short or a real number, or bytes as they are.
using Byte = uint8_t;
using Short = uint16_t;
using Long = uint32_t;
// The fold with a comma appends from left to right, so the arguments stand in the order of the
// file. No padding comes between them, as it might in a struct.
template <class... Values>
Bytes bytes(Values... values) {
  Bytes all;
  (append(all, values), ...);
  return all;
}
// The length goes in front as a short, and no zero ends the text: "DOOR" takes 6 bytes.
Bytes text(const std::string& s) { return bytes(Short(s.size()), s); }

// The checksum covers what is in data so far and then goes behind it. Nothing may be changed or
// added afterwards, unless damage is what a test wants.
Bytes checked(Bytes data) {
  append(data, odDwgCrc16(kDwgCrcSeed, data.data(), data.size()));
  return data;
}

// The 10 bytes are type, flags, size, layer and options (1 + 1 + 2 + 2 + 2) and the checksum of 2,
// so the size counts the whole entity: a line with six real numbers has 10 + 48 = 58. The layer is
// number 1, which is WALLS in the table of R12Drawing. Flags tell what is in common, options what
// is in own; the caller must keep them in step.
Bytes entity(Byte type, Byte flags, Short options, const Bytes& common, const Bytes& own) {
  return checked(
      bytes(type, flags, Short(10 + common.size() + own.size()), Short(1), options, common, own));
}

// A byte of flags and a name filled up with zeros to 32 bytes make the 33; a longer name would be
// cut. With the short behind it and the checksum a record has 37 bytes besides rest, so a layer
// with two shorts has 41.
Bytes record(const std::string& name, const Bytes& rest, Byte flags = 0) {
  Bytes data = bytes(flags, name);
  data.resize(33);
  return checked(bytes(data, Short(0xFFFF), rest));
}

// Has a fixed length of 198 bytes whatever the name is, as records of one table must be equally
// long.
Bytes style(const std::string& name) {
  return record(name, bytes(0., 1., 0., Byte(0), .2, Bytes(128)));
}

// The pattern has room for 12 dashes and unused places stay zero, which keeps records equally
// long. The byte in front of .75 tells how many count, here 2 for DASHED. More than 12 would be
// cut while that byte still named them.
Bytes linetype(const std::string& name, const std::vector<double>& dashes) {
  Bytes pattern;
  for (const double dash : dashes) append(pattern, dash);
  pattern.resize(12 * sizeof(double));
  return record(name, bytes(Bytes(48), Byte('A'), Byte(dashes.size()), .75, pattern));
}

// The header's size includes its checksum in the last two bytes. A sentinel's 16 bytes stand in
// front of a region and again behind it; here they are zeros.
constexpr size_t kHeader = 0x6BF, kSentinel = 16;

// Tests fill in the parts and file() lays them out. Entities refer to records by their index in a
// table, so the order here matters: layer 1 is WALLS, style 1 is NOTES and line type 0 is DASHED.
// A test that replaces a table changes what these numbers mean.
struct R12Drawing {
  // Of blocks, layers, text styles, line types and so on, as the header places them.
  std::array<std::vector<Bytes>, 9> tables = {
      {{},
       {record("0", bytes(Short(7), Short(0))), record("WALLS", bytes(Short(3), Short(0)))},
       {style("STANDARD"), style("NOTES")},
       {linetype("DASHED", {.5, -.25})}}};
  Bytes entities, blocks, extras;
  std::map<size_t, Bytes> variables;  // by their place in the header

  // 0x6BF + 16 = 0x6CF. This holds because file() places the entities before the other regions,
  // and it lets a test work out the target of a jump before the file is built.
  static size_t entitiesAt() { return kHeader + kSentinel; }
  Bytes file() const {
    // Where the header describes the tables, in the order of the member tables. A description has
    // 10 bytes: size of a record, number of records, a zero and the place. The first five follow
    // one another, the others lie scattered.
    constexpr size_t kTables[] = {0x2C, 0x36, 0x40, 0x4A, 0x54, 0x3EF, 0x500, 0x512, 0x522};
    // Two bytes short, as checked() adds the checksum at the end. What goes to rest lies directly
    // behind the header.
    Bytes header(kHeader - 2), rest;
    // Overwrites bytes of the header and doesn't make it grow, so at plus the length of what must
    // stay within it.
    const auto put = [&](size_t at, const Bytes& what) {
      std::copy(what.begin(), what.end(), header.begin() + long(at));
    };
    // Places count from the start of the file, and a region's place is that of its first byte
    // behind the sentinel. The first one gets 0x6BF + 16 = 0x6CF. As a call adds to rest, the
    // order of the calls is the order in the file.
    const auto region = [&](const Bytes& what) {  // its place
      rest.resize(rest.size() + kSentinel);
      const Long at = Long(kHeader + rest.size());
      append(rest, what);
      rest.resize(rest.size() + kSentinel);
      return at;
    };
    put(0, bytes(std::string("AC1009")));
    // Comes before the places are written, so a variable that overlapped one of them would lose.
    for (const auto& [at, value] : variables) put(at, value);
    const Long entitiesAt = region(entities);
    // Both the start and the end are places in the file, unlike blocks and extras below, which
    // have a start and a size.
    put(0x14, bytes(entitiesAt, Long(entitiesAt + entities.size())));
    for (size_t i = 0; i < tables.size(); ++i) {
      Bytes all;
      for (const Bytes& r : tables[i]) append(all, r);
      // The first record speaks for the whole table. An empty table has size 0 but still gets a
      // region, with nothing between its two sentinels.
      const size_t size = tables[i].empty() ? 0 : tables[i][0].size();
      put(kTables[i], bytes(Short(size), Short(tables[i].size()), Short(0), region(all)));
    }
    // The top bits mark which region is meant. The same marks are in the places that refer into
    // them: 0x40000000 in the records of blocks, 0x80000000 in jumps to the extras.
    put(0x1C, bytes(region(blocks), Long(0x40000000 | blocks.size())));
    put(0x24, bytes(region(extras), Long(0x80000000 | extras.size())));
    // The checksum has to come last, after the places of all regions are in the header.
    return bytes(checked(header), rest);
  }
};

class R12Files : public SavedDrawing {
 protected:
  // Makes a new database for a file, so messages and entities of an earlier one don't mix with
  // those expected now. With recover, damage to the header need not end the reading.
  void read(const Bytes& file, bool recover = false) {
    OdMemoryStream stream(file);
    db = odNew<OdDbDatabase>();
    db->readFile(&stream, recover);
  }
  // Line ends become bars and blanks vanish, also those inside texts: "<> m" is expected as "<>m".
  // Handles go because they depend on what else is in the drawing. The pattern takes a bar, 5, a
  // bar and hexadecimal digits wherever they stand. A real number such as 5.0 doesn't match, but a
  // whole value of 5 would vanish with the group code behind it.
  std::string asDxf() {
    OdMemoryStream out;
    db->writeFile(&out, OdDb::kDxf, OdDb::kR12);
    QByteArray text(reinterpret_cast<const char*>(out.bytes().data()), int(out.bytes().size()));
    text.replace("\r\n", "|").replace(' ', "");
    return std::regex_replace(text.toStdString(), std::regex("[|]5[|][0-9A-F]+"), "");  // handles
  }
};

}  // namespace

// Pi as an angle in a file, and 180 in a DXF file.
constexpr double kHalfTurn = 3.14159265358979323846;

// The cases go into one drawing that is read once, and then the groups of a case must be found in
// one piece. So a group that is missing, added or in another order shows.
TEST_F(R12Files, holdAllKindsOfEntities) {
  const Bytes up = bytes(0., 0., -1.);
  // Flag 4 brings the elevation, 8 the thickness: the circle has 9 and 7 in common and gets groups
  // 30 and 39. For a line flag 4 means instead that no heights follow. Flag 1 brings a colour as a
  // byte and 2 a line type as a short, where 0 is DASHED and 32767 gives no group 6. Optional
  // values of an entity come in the order of their option bits: the first text has angle (1),
  // style (8), alignment (32), second point (64) and vertical alignment (256).
  const struct {
    Bytes entity;
    std::string groups;
  } cases[] = {
      {entity(1, 0, 1, {}, bytes(1., 2., 3., 4., 5., 6., up)),
       "LINE|8|WALLS|10|1.0|20|2.0|30|3.0|11|4.0|21|5.0|31|6.0|210|0.0|220|0.0|230|-1.0|"},
      {entity(1, 4, 0, {}, bytes(1., 2., 4., 5.)),
       "LINE|8|WALLS|10|1.0|20|2.0|30|0.0|11|4.0|21|5.0|31|0.0|"},
      {entity(2, 0, 2, {}, bytes(1., 2., 3., kHalfTurn)),
       "POINT|8|WALLS|10|1.0|20|2.0|30|3.0|50|180.0|"},
      {entity(3, 4 | 8, 0, bytes(9., 7.), bytes(1., 2., 5.)),
       "CIRCLE|8|WALLS|10|1.0|20|2.0|30|9.0|40|5.0|39|7.0|"},
      {entity(8, 0, 0, {}, bytes(1., 2., 5., 0., kHalfTurn)),
       "ARC|8|WALLS|10|1.0|20|2.0|30|0.0|40|5.0|50|0.0|51|180.0|"},
      {entity(9, 0, 0, {}, bytes(1., 2., 3., 4., 5., 6., 7., 8.)),
       "TRACE|8|WALLS|10|1.0|20|2.0|30|0.0|11|3.0|21|4.0|31|0.0|12|5.0|22|6.0|32|0.0|13|7.0|23|8."
       "0"},
      {entity(11, 1, 0, bytes(Byte(4)), bytes(1., 2., 3., 4., 5., 6., 7., 8.)),
       "SOLID|8|WALLS|62|4|10|1.0|20|2.0|30|0.0|11|3.0|21|4.0|31|0.0|12|5.0|22|6.0|32|0.0|13|7.0"},
      {entity(22, 2, 1, bytes(Short(0)),
              bytes(1., 2., 3., 4., 5., 6., 7., 8., 9., 7., 8., 9., Short(2))),
       "3DFACE|8|WALLS|6|DASHED|10|1.0|20|2.0|30|3.0|11|4.0|21|5.0|31|6.0|12|7.0|22|8.0|32|9.0|13|"
       "7.0"
       "|23|8.0|33|9.0|70|2|"},
      {entity(7, 2 | 4, 1 | 8 | 32 | 64 | 256, bytes(Short(32767), 9.),
              bytes(1., 2., .5, text("5^Hall"), kHalfTurn, Short(1), Byte(4), 3., 4., Byte(2))),
       "TEXT|8|WALLS|10|1.0|20|2.0|30|9.0|40|0.5|1|5^Hall|50|180.0|7|NOTES|72|4|11|3.0|21|4.0|31|9."
       "0|73|2|"},
      // Of a program that numbers styles with a byte.
      {entity(7, 0, 8 | 32 | 64, {}, bytes(1., 2., .5, text("Door"), Byte(1), Byte(2), 3., 4.)),
       "TEXT|8|WALLS|10|1.0|20|2.0|30|0.0|40|0.5|1|Door|7|NOTES|72|2|11|3.0|21|4.0|31|0.0|"},
      {entity(15, 0, 1, {},
              bytes(1., 2., .5, text("12"), text("Room?"), text("ROOM"), Byte(8), Short(3))),
       "ATTDEF|8|WALLS|10|1.0|20|2.0|30|0.0|40|0.5|1|12|3|Room?|2|ROOM|70|8|73|3|"},
  };
  R12Drawing d;
  for (const auto& c : cases) append(d.entities, c.entity);
  read(d.file());
  // Groups could be right although a checksum or a length was not, so silence is tested as well.
  EXPECT_EQ(db->messages, std::vector<OdString>());
  const std::string dxf = asDxf();
  for (const auto& c : cases) EXPECT_THAT(dxf, HasSubstr(c.groups));
}

// A polyline is followed by its vertices up to an entity of type 17. Option bits mean something
// else for a polyline than for a vertex: widths are 2 and 4 in the first, 1 and 2 in the second.
TEST_F(R12Files, holdPolylinesOfAllKinds) {
  const Bytes end = entity(17, 0, 0, {}, bytes(Long(0)));
  R12Drawing d;
  // The first vertex has no widths and comes out with the .5 of its polyline, while the second has
  // its own .25 and .75. For a vertex in space the elevation in common is its height. Bit 0x4000
  // says that no place follows, so the face starts with its flags and then names corners 1, 2 and
  // 3; the fourth is absent and becomes 0.
  d.entities = bytes(
      // Flat and closed, with widths and an arc.
      entity(19, 4, 1 | 2 | 4, bytes(6.), bytes(Byte(1), .5, .5)),
      entity(20, 4, 0, bytes(6.), bytes(1., 2.)),
      entity(20, 4, 1 | 2 | 4, bytes(6.), bytes(3., 4., .25, .75, 1.)), end,
      // In space.
      entity(19, 0, 1, {}, bytes(Byte(8))), entity(20, 4, 8, bytes(3.), bytes(1., 2., Byte(32))),
      end,
      // Faces: a corner, then one that joins corners and has no place.
      entity(19, 0, 1 | 16 | 32, {}, bytes(Byte(64), Short(1), Short(1))),
      entity(20, 4, 8, bytes(3.), bytes(1., 2., Byte(192))),
      entity(20, 0, 0x4000 | 8 | 32 | 64 | 128, {}, bytes(Byte(128), Short(1), Short(2), Short(3))),
      end);
  read(d.file());
  EXPECT_EQ(db->messages, std::vector<OdString>());
  const std::string dxf = asDxf();
  for (const char* groups :
       {"POLYLINE|8|WALLS|66|1|10|0.0|20|0.0|30|6.0|70|1|40|0.5|41|0.5|"
        "0|VERTEX|8|WALLS|10|1.0|20|2.0|30|6.0|40|0.5|41|0.5|"
        "0|VERTEX|8|WALLS|10|3.0|20|4.0|30|6.0|40|0.25|41|0.75|42|1.0|0|SEQEND|",
        "POLYLINE|8|WALLS|66|1|10|0.0|20|0.0|30|0.0|70|8|"
        "0|VERTEX|8|WALLS|10|1.0|20|2.0|30|3.0|70|32|0|SEQEND|",
        "|70|64|71|1|72|1|0|VERTEX|8|WALLS|10|1.0|20|2.0|30|3.0|70|192|"
        "0|VERTEX|8|WALLS|10|0.0|20|0.0|30|0.0|70|128|71|1|72|2|73|3|74|0|0|SEQEND|"})
    EXPECT_THAT(dxf, HasSubstr(groups));
}

// A record names a block and tells where it begins, an insert names the record by its index, and
// flag 0x80 on an insert says that attributes follow up to the entity of type 17.
TEST_F(R12Files, holdBlocksWithAttributes) {
  const Bytes end = entity(13, 0, 0, {}, {});
  const Bytes door = bytes(entity(12, 0, 4, {}, bytes(1., 2., text("DOOR"))),
                           entity(1, 0, 0, {}, bytes(0., 0., 0., 1., 0., 0.)), end);
  R12Drawing d;
  // DOOR has to come first, since the record of TITLE has door.size() as its place. Option 2
  // brings the path that comes out in group 1.
  d.blocks = bytes(door, entity(12, 0, 2, {}, bytes(0., 0., text("frame.dwg"))), end);
  d.tables[0] = {record("DOOR", bytes(Long(0x40000000), Long(0))),
                 record("TITLE", bytes(Long(0x40000000 + door.size()), Long(0)), 4)};
  // The options 1, 4, 16 and 64 bring scale 2, the angle, 3 columns and their distance 10. The
  // second insert has none of them and only names block 1, TITLE.
  d.entities = bytes(
      entity(14, 0x80, 1 | 4 | 16 | 64, {}, bytes(Short(0), 5., 6., 2., kHalfTurn, Short(3), 10.)),
      entity(16, 0, 0, {}, bytes(5., 6., .5, text("12"), text("ROOM"), Byte(0))),
      entity(17, 0, 0, {}, bytes(Long(0))), entity(14, 0, 0, {}, bytes(Short(1), 0., 0.)));
  read(d.file());
  EXPECT_EQ(db->messages, std::vector<OdString>());
  const std::string dxf = asDxf();
  for (const char* groups :
       {"BLOCK|8|WALLS|2|DOOR|70|0|10|1.0|20|2.0|30|0.0|3|DOOR|1||0|LINE|",
        "BLOCK|8|WALLS|2|TITLE|70|4|10|0.0|20|0.0|30|0.0|3|TITLE|1|frame.dwg|0|ENDBLK|",
        "INSERT|8|WALLS|66|1|2|DOOR|10|5.0|20|6.0|30|0.0|41|2.0|50|180.0|70|3|44|10.0|"
        "0|ATTRIB|8|WALLS|10|5.0|20|6.0|30|0.0|40|0.5|1|12|2|ROOM|70|0|0|SEQEND|",
        "INSERT|8|WALLS|2|TITLE|10|0.0|20|0.0|30|0.0|0|ENDSEC|"})
    EXPECT_THAT(dxf, HasSubstr(groups));
}

TEST_F(R12Files, holdDimensionsAndSheets) {
  // The byte in front of a value is its group less 1000: 1 is followed by the index of a program,
  // 0 by a length and a text, 2 by 0 or 1 for an opening or closing brace, 70 by a short and 10 by
  // a point. So 70 with 16 becomes 1070|16.
  const Bytes view = bytes(Byte(1), Short(0), Byte(0), Byte(5), std::string("MVIEW"), Byte(2),
                           Byte(0), Byte(70), Short(16), Byte(10), 1., 2., 3., Byte(2), Byte(1));
  R12Drawing d;
  d.tables[0] = {record("*D7", bytes(Long(0x40000000), Long(0)), 1)};
  // Index 0, which the data of the viewport names. Without this record there would be no ACAD to
  // print in group 1001.
  d.tables[7] = {record("ACAD", {})};
  // 15 numbers, 14 switches, 5 texts, 3 colours, 2 numbers.
  d.tables[8] = {record("FINE", bytes(5., Bytes(14 * 8 + 14 + 131 + 6), 1., .3))};
  d.blocks = bytes(entity(12, 0, 0, {}, bytes(0., 0.)), entity(13, 0, 0, {}, {}));
  // The first dimension has no style, the second names style 0, FINE, by option 8192. Flag 0x40
  // brings one more byte: its bit 2 announces extra data with their size, bit 4 puts the entity on
  // the sheet, which is group 67.
  d.entities = bytes(entity(23, 0, 2 | 4 | 8 | 16 | 256, {},
                            bytes(Short(0), 1., 2., 3., 4., 5., Byte(0), text("<> m"), 6., 7., 8.,
                                  9., 10., 11., kHalfTurn)),
                     entity(23, 0, 8192, {}, bytes(Short(0), 1., 2., 3., 4., 5., Short(0))),
                     entity(24, 0x40, 0, bytes(Byte(2 | 4), Short(view.size()), view, Short(1)),
                            bytes(5., 6., 0., 12., 9., Short(1))),
                     entity(1, 0x40, 0, bytes(Byte(4), Short(1)), bytes(0., 0., 0., 1., 0., 0.)));
  // The scale of dimensions in the header. It differs from the 5 in FINE so that the source of a
  // value can be told.
  d.variables[0x1A3] = bytes(30.);
  read(d.file());
  EXPECT_EQ(db->messages, std::vector<OdString>());
  const std::string dxf = asDxf();
  for (const char* groups :
       {"DIMENSION|8|WALLS|2|*D7|10|1.0|20|2.0|30|3.0|11|4.0|21|5.0|31|0.0|70|0|1|<>m|3|Standard|"
        "13|6.0|23|7.0|33|8.0|14|9.0|24|10.0|34|11.0|50|180.0|",
        "VIEWPORT|67|1|8|WALLS|10|5.0|20|6.0|30|0.0|40|12.0|41|9.0|68|1|69|1|"
        "1001|ACAD|1000|MVIEW|1002|{|1070|16|1010|1.0|1020|2.0|1030|3.0|",
        "LINE|67|1|8|WALLS|10|0.0|"})
    EXPECT_THAT(dxf, HasSubstr(groups));
  // Without a style it has the drawing's variables.
  const std::vector<OdDbDimension*> dimensions = all<OdDbDimension>(*db);
  // Stops here if one is missing, as the lines below would reach beyond the end.
  ASSERT_EQ(dimensions.size(), 2u);
  EXPECT_EQ(dimensions[0]->dimVars().DIMSCALE, 30);
  // The first and the last number of the record. Both are right only if what lies between them is
  // passed over with its exact length.
  EXPECT_EQ(dimensions[1]->dimVars().DIMSCALE, 5);
  EXPECT_EQ(dimensions[1]->dimVars().DIMGAP, .3);
}

// The header is the same in these files, so the letters of the text alone can decide. 0x81 is a
// letter with two dots in the DOS page and 0xFC is the same letter in the Windows page; the last
// two do this for Cyrillic.
TEST_F(R12Files, tellTheirCodePageByTheirLetters) {
  for (const auto& [bytesOfText, expected] :
       {std::pair("T\x81r", "T\u00fcr"), std::pair("T\xFCr", "T\u00fcr"),  // DOS, and Windows
        std::pair("\x8F\xAB\xA0\xAD", "\u041f\u043b\u0430\u043d"),
        std::pair("\xCF\xEB\xE0\xED", "\u041f\u043b\u0430\u043d")}) {
    // A new drawing for a text, so that the letters of one can't sway the choice for another.
    R12Drawing d;
    d.entities = entity(7, 0, 0, {}, bytes(1., 2., .5, text(bytesOfText)));
    read(d.file());
    EXPECT_EQ(all<OdDbText>(*db).front()->textString(), QString::fromUtf8(expected));
  }
}

TEST_F(R12Files, showADimensionOfUnknownLayoutAsItWasDrawn) {
  R12Drawing d;
  d.tables[0] = {record("*D7", bytes(Long(0x40000000), Long(0)), 1)};
  d.blocks = bytes(entity(12, 0, 0, {}, bytes(0., 0.)), entity(13, 0, 0, {}, {}));
  // No option is set, yet three bytes follow the two points. As they can't be explained, the block
  // *D7 with the drawn lines is inserted at the origin instead, and a message tells of it.
  d.entities = entity(23, 0, 0, {}, bytes(Short(0), 1., 2., 3., 4., 5., Short(0), Byte(0)));
  read(d.file());
  EXPECT_THAT(asDxf(), HasSubstr("INSERT|8|WALLS|2|*D7|10|0.0|20|0.0|30|0.0|"));
  EXPECT_THAT(db->messages, ElementsAre("1 entity lacks some settings"));
}

// A jump leads to entities that found no room among the others, another one back.
TEST_F(R12Files, mayContinueElsewhere) {
  // The x of a line tells later in which order it was read.
  const auto line = [](double x) { return entity(1, 0, 0, {}, bytes(x, 0., 0., x, 1., 0.)); };
  R12Drawing d;
  // The top bit makes the target count from the start of the extras, here 0.
  d.entities = bytes(line(1), entity(18, 0, 0, {}, bytes(Long(0x80000000))), line(3));
  // Without the top bit the target is a place in the file. A line has 58 bytes and a jump 14, so
  // this is 0x6CF + 72 = 0x717, where line(3) begins.
  const Long back = Long(d.entitiesAt() + d.entities.size() - line(3).size());
  d.extras = bytes(line(2), entity(18, 0, 0, {}, bytes(back)));
  read(d.file());
  EXPECT_EQ(db->messages, std::vector<OdString>());
  std::vector<double> places;
  for (const OdDbLine* found : all<OdDbLine>(*db)) places.push_back(found->startPoint().x);
  EXPECT_THAT(places, ElementsAre(1, 2, 3));
}

TEST_F(R12Files, loseADamagedEntityAlone) {
  const Bytes line = entity(1, 0, 0, {}, bytes(1., 0., 0., 2., 0., 0.));
  // The top bit of the type marks a deleted entity. It is passed over without a message, so it is
  // not among the two lines expected.
  const Bytes deleted = entity(0x81, 0, 0, {}, bytes(1., 0., 0., 2., 0., 0.));
  for (const size_t damaged : {2, 20}) {  // in its size, and in a number
    SCOPED_TRACE(damaged);
    R12Drawing d;
    d.entities = bytes(line, deleted, line, line);
    // Hits the third of four entities. Byte 2 is the low byte of the size and turns 58 into 43, so
    // going on by that size would miss the last line. Byte 20 lies in the second number, where
    // only the checksum can tell.
    d.entities[line.size() + deleted.size() + damaged] ^= 0x11;
    read(d.file());
    EXPECT_EQ(all<OdDbLine>(*db).size(), 2u);
    EXPECT_THAT(db->messages, ElementsAre("1 entity is damaged and was left out"));
  }
}

TEST_F(R12Files, areReadToTheLastByte) {
  REQUIRE_SAMPLE(path, "dwg/r12.dwg");
  const QByteArray content = readFile(path);
  OdDwgFaults faults(false);
  OdDwgR12File file(OdByteReader(content), faults);
  size_t size = 0;
  // The data are without their checksum, hence the 2. The sum must fill the region from 0x6CF to
  // 0x786, 183 bytes, so nothing between entities was skipped.
  for (const auto& e : file.entities()) size += e.data.size() + 2;
  EXPECT_EQ(size, 0x786u - 0x6CF);

  db = open(path);
  EXPECT_EQ(db->messages, std::vector<OdString>());
  OdGeExtents3d extents;
  // The program stored its own extents in the header. That ours are equal checks the coordinates
  // without a list of them here.
  ASSERT_EQ(modelOf(*db).getGeomExtents(extents), eOk);
  const OdDbHeader& header = db->header();
  EXPECT_EQ(extents.minPoint(), header.EXTMIN);
  EXPECT_EQ(extents.maxPoint(), header.EXTMAX);
  EXPECT_EQ(header.LTSCALE, 30);
  EXPECT_EQ(header.DIMLFAC, 1);
  EXPECT_EQ(header.VISRETAIN, true);
  const auto* view = all<OdDbViewportTableRecord>(*db).front();
  EXPECT_EQ(view->target.x, header.LIMMIN.x);  // where the program left both
  EXPECT_NEAR(view->height, 8.418, 1e-3);
  // The file has radians: 1.5 times pi is 270 degrees.
  EXPECT_NEAR(view->viewTwist, 1.5 * kHalfTurn, 1e-12);
}

TEST_F(R12Files, holdTheColorsOfDimensions) {
  REQUIRE_SAMPLE(path, "dwg/r12/block-3.dwg");
  const OdDbDatabasePtr db = open(path);
  const OdDbHeader& header = db->header();
  EXPECT_EQ(header.DIMCLRD.colorIndex(), 11);
  EXPECT_EQ(header.DIMCLRE.colorIndex(), 7);
  EXPECT_TRUE(header.DIMCLRT.isByLayer());
}

TEST_F(R12Files, haveTheirPlacesTwice) {
  REQUIRE_SAMPLE(path, "dwg/r12.dwg");
  const QByteArray content = readFile(path);
  Bytes file(content.begin(), content.end());
  // Spoils 0x14 to 0x53: the places of entities, blocks and extras and the descriptions of the
  // first four tables. The checksum of the header no longer fits either.
  std::fill_n(file.begin() + 0x14, 0x40, uint8_t(0xEE));
  // Without recovery the file is refused; with it the second copy of the places leads to the
  // polyline and both layers.
  EXPECT_THROW(read(file), OdError);
  read(file, true);
  EXPECT_THAT(db->messages, ElementsAre("The settings of the drawing are damaged"));
  EXPECT_EQ(all<OdDb2dPolyline>(*db).size(), 1u);
  EXPECT_EQ(db->table(OdDbFields::kLayers)->records().size(), 2u);
}
