// Each kind of element is read from its bytes as the format lays them out, and written back to
// them.
#include <gmock/gmock.h>

#include <QDir>
#include <functional>

#include "dgn/source/v7reader/isff/IsffRecords.h"
#include "dgn/source/v7reader/records/CIsffBSplineCurve.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffDimension.h"
#include "dgn/source/v7reader/records/CIsffMultiLine.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffSettings.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffSurface3D.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "dgn/source/v7reader/records/CIsffTag.h"
#include "dgn/source/v7reader/records/CIsffText.h"
#include "tests/dgn/v7reader/IsffText.h"

namespace {
// One row of the table. The elements text is turned into bytes once for 2D and once for 3D, so a
// row describes both layouts: what stands in braces goes into the 3D bytes and what stands in
// square brackets into the 2D bytes. Thus "L1 L2 {L3}" is a point of two coordinates in 2D and of
// three in 3D.
struct Case {
  const char* name;
  QByteArray elements;
  // Runs on the record after reading and before the same record is written back. It gets the
  // dimension because expected values may depend on it.
  std::function<void(CRecHeader&, bool is3d)> check;
};
// GoogleTest finds this by argument-dependent lookup when it prints a parameter, so it has to stay
// in the namespace of Case. Without it a failure would show the raw bytes of the struct.
void PrintTo(const Case& c, std::ostream* out) { *out << c.name; }

// Wraps a check for one record class into the general signature that Case holds. The class is
// named explicitly at each use because the checks are generic lambdas, from which Record can't be
// deduced. For the same reason r is a dependent type in them, and findAttribute needs the word
// "template" before it.
template <class Record>
std::function<void(CRecHeader&, bool)> is(std::function<void(Record&, bool is3d)> check) {
  return [check](CRecHeader& r, bool is3d) {
    auto* const record = dynamic_cast<Record*>(&r);
    // A record of another class fails here and ends the check, so the typed check never gets a
    // null pointer. ASSERT_ macros need a function returning void, which this lambda is.
    ASSERT_TRUE(record);
    check(*record, is3d);
  };
}

// The expected value for points whose z stands in braces: in 2D no z is stored and 0 is expected.
// Points that keep three coordinates in both dimensions are compared with a plain OdGePoint3d
// instead.
OdGePoint3d xyz(double x, double y, double z, bool is3d) { return {x, y, is3d ? z : 0}; }

// A line to put inside complex elements. The star marks it as a component and the newline ends it,
// so copies can follow each other directly. The first piece of such a sum has to be a QByteArray,
// since two char arrays can't be added.
const char kLine[] = "*3/5 H L1 L2 {L3} L4 L5 {L6}\n";
// A turn by a quarter; in 3D the quaternion's parts are the root of 1/2.
const char kQuarter[] = "[L32400000] {L1518500249 L0 L0 L1518500249}";
// The same turn for tags. The 2D form is padded to the size of the 3D one: an angle of 4 bytes and
// 12 zeros against four longs, 16 bytes either way.
const char kNativeQuarter[] = "[n32400000 z12] {n1518500249 n0 n0 n1518500249}";
// Twice the identity, so that a check of element (1, 1) can't be met by a default identity matrix.
// The 2D form has 4 doubles and 40 zero bytes, 72 bytes in all, as many as the 9 doubles in 3D.
const char kMatrix[] = "d2 d0 {d0} d0 d2 {d0 d0 d0 d2} [z40]";
// Angles are stored in units of 1/360000 degree, so the 32400000 in the strings above is 90
// degrees. The quaternion's 1518500249 / 2147483647 is 0.70710678, close enough for the tolerance
// of 1e-9 in the checks.
const OdGeMatrix3d kTurned2d = OdGeMatrix3d::rotation(kPi / 2, OdGeVector3d::kZAxis);
// Files keep the inverse of a 3D rotation.
OdGeMatrix3d turned(bool is3d) { return is3d ? kTurned2d.inverse() : kTurned2d; }

// A row may hold several elements, but they must form one top-level record with its components, as
// the test expects a single record in the list. Since the bytes are compared after writing,
// padding and values without a check of their own have to survive as well.
const Case kCases[] = {
    {"library cell",
     "1/5 R w9 w0 w1683 w6606 W2 w1 w2 w3 w4 w5 w6 w7 w1683 w0 w0 w0 w0 w0 w0 w0 w6606\n" +
         QByteArray(kLine),
     is<CIsffCellHeader>([](auto& r, bool) {
       // Names are packed three letters to a word in base 40, with A as 1: ABC is 1 * 1600 + 2 *
       // 40 + 3 = 1683 and DEF is 4 * 1600 + 5 * 40 + 6 = 6606. A zero word is three spaces, so
       // the seven zeros in the description give the 21 spaces between ABC and DEF.
       EXPECT_EQ(r.getName(), "ABCDEF");
       EXPECT_EQ(r.getDescription(), OdString("ABC").leftJustified(24) + "DEF");
       EXPECT_EQ(r.getComponents()->getCount(), 1);
     })},
    {"cell",
     "2/0 H W2 w1683 w6606 w1 x0500000000000080 L10 L20 {L30} L40 L50 {L60} L214748 L0 {L0} L0 "
     "L214748 {L0 L0 L0 "
     "L214748} L7 L8 {L9}\n" +
         QByteArray(kLine) + kLine,
     is<CIsffCellInst>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getName(), "ABCDEF");
       // The mask's eight bytes are stored lowest first: 05 at the start gives bits 0 and 2, and
       // 80 at the end gives bit 63.
       EXPECT_EQ(r.getLevelMask(), 0x8000000000000005u);
       EXPECT_EQ(r.getCellRange().max, xyz(40, 50, 60, is3d));
       // A cell's matrix holds fractions of 2^31 / 10000, which is 214748.36. The stored 214748
       // therefore reads as 0.9999983 and not as 1, hence the wide tolerance.
       EXPECT_TRUE(r.getTransformation().isIdentity(1e-5));
       EXPECT_EQ(r.getOrigin(), xyz(7, 8, 9, is3d));
       EXPECT_EQ(r.getComponents()->getCount(), 2);
     })},
    {"line", "3/63 H L70000 L-2 {L3} L4 L5 {L6}", is<CIsffLine>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getLevel(), 63);
       // The range, the graphic group and the symbology appear nowhere in the row: they come from
       // the header that H stands for. Its range has a z in 2D too, so xyz() is not used here.
       EXPECT_EQ(r.getRange().min, OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getRange().max, OdGePoint3d(4, 5, 6));
       EXPECT_EQ(r.getGraphicGroup(), 7);
       EXPECT_EQ(r.getSymbology(), 0x0A1B);
       EXPECT_EQ(r.getVertex(0), xyz(70000, -2, 3, is3d));
       EXPECT_EQ(r.getVertex(1), xyz(4, 5, 6, is3d));
     })},
    {"line with fractions",
     "3/1 H L1 L2 {L3} L4 L5 {L6} A [x0710 w20905 w4 w0 w16383 w0 w0 w-32767] "
     "{x0b10 w20905 w6 w0 w16383 w0 w0 w0 w-32767 w0 w0 w0}",
     is<CIsffLine>([](auto& r, bool is3d) {
       // The linkage adds fractions of 1/32767 to the whole coordinates, two for each vertex in 2D
       // and three in 3D. 16383 / 32767 is just under a half, so x becomes about 1.5 and needs a
       // tolerance. In the second vertex -32767 is exactly -1, and y becomes 5 - 1 = 4.
       EXPECT_TRUE(r.getVertex(0).isEqualTo(xyz(1.5, 2, 3, is3d), 1e-4));
       EXPECT_EQ(r.getVertex(1), xyz(4, 4, 6, is3d));
     })},
    {"shape", "6/1 H w3 L1 L2 {L3} L4 L5 {L6} L7 L8 {L9}", is<CIsffShape>([](auto& r, bool is3d) {
       ASSERT_EQ(r.getVertexCount(), 3);
       EXPECT_EQ(r.getVertex(2), xyz(7, 8, 9, is3d));
       // Three vertices have the indexes 0 to 2; the count itself is already out of range and has
       // to throw.
       EXPECT_THROW(r.getVertex(3), OdError_InvalidIndex);
     })},
    {"linkages",
     "4/1 H w0 A x0710 w65 w1 w2 w3 z6 x0310 w32047 n70000 x0000 w12 w1 w773 "
     "x0f10 w31225 f9 w9 w1 d2 d3 L4 z8 x0310 w45086 xAABBCCDD x0b10 w32980 w13 n1000 n36000000 "
     "n2000 z10",
     is<CIsffShape>([](auto& r, bool) {
       // Each linkage in the row must become an attribute of its own kind, and the order of the
       // linkages must be kept for the bytes to match again.
       EXPECT_EQ(r.getFillColor(), 3);
       EXPECT_EQ(r.getAssocId(), 70000u);
       const auto* row = r.template findAttribute<CDMRSAttrib>();
       ASSERT_TRUE(row);
       EXPECT_EQ(row->getLinkageId(), 12);
       EXPECT_EQ(row->words[1], 0x0305);
       const auto* style = r.template findAttribute<CCustStyleAttrib>();
       ASSERT_TRUE(style);
       EXPECT_EQ(style->getStyleNumber(), 9u);
       // The modifiers are two words, low one first: 9 + 1 * 65536 = 0x10009.
       EXPECT_EQ(style->getModifiers(), 0x10009u);
       EXPECT_EQ(style->getScale(), 2);
       EXPECT_EQ(style->getModifierValue3(), 3);
       const auto* other = r.template findAttribute<CUnknownAttrib>();
       ASSERT_TRUE(other);
       // A linkage of a kind that isn't recognised keeps its data, here the four bytes after its
       // two leading words, so that it can be written back.
       EXPECT_EQ(other->data, OdBinaryData({0xAA, 0xBB, 0xCC, 0xDD}));
       const auto* text = r.template findAttribute<CTextAttrib>();
       ASSERT_TRUE(text);
       // Text distances are stored in thousandths of 6 units: 1000 gives 6, and 2000 gives 12
       // below. The slant of 36000000 is 100 degrees, expected as the same direction less a full
       // turn, 100 - 360 = -260.
       EXPECT_DOUBLE_EQ(text->options.interCharacterSpacing, 6);
       EXPECT_DOUBLE_EQ(text->options.slantAngle, -260);
       EXPECT_DOUBLE_EQ(text->options.underlineSpacing, 12);
     })},
    {"pattern",
     "6/1 H w0 A x2b10 w32040 w15469 w6 d2 d3 d4 w1683 w6606 n5 {n2147483647 n0 n0 n0} "
     "[n2147483647 n0 n0 "
     "n2147483647] n1 n2 n3 w9 d10 w11 z2 z14",
     is<CIsffShape>([](auto& r, bool is3d) {
       const auto* p = r.template findAttribute<CPatternAttrib>();
       ASSERT_TRUE(p);
       // The row has three doubles here, 2, 3 and 4. They go to the two spacings and the second
       // angle, with no double in between for a first angle.
       EXPECT_EQ(p->getSpacing1(), 2);
       EXPECT_EQ(p->getSpacing2(), 3);
       EXPECT_EQ(p->getAngle2(), 4);
       EXPECT_EQ(p->getCellName(), "ABCDEF");
       EXPECT_EQ(p->getTolerance(), 5);
       EXPECT_EQ(p->getMatrix()(0, 0), 1);
       // In 2D the pattern stores a matrix of two by two, and the rest of the 3D matrix stays zero
       // instead of being completed to an identity.
       EXPECT_EQ(p->getMatrix()(2, 2), is3d ? 1 : 0);
       EXPECT_EQ(p->getOffset(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(p->getBit13Word(), 9);
       EXPECT_EQ(p->getSecondDouble(), 10);
       EXPECT_EQ(p->getSecondWord(), 11);
     })},
    {"colour table",
     "5/1 H w0 " + QByteArray("b1 b2 b3 ").repeated(256) + "w3 sabc" + QByteArray(61, '_'),
     is<CIsffColorMap>([](auto& r, bool) {
       EXPECT_EQ(r.getColorTable()[255].b, 3);
       // The text is 3 letters and 61 underscores. An underscore in a string of the notation
       // stands for a space, since a real space ends the item, so this is a field of 64
       // characters.
       EXPECT_EQ(r.getDescription(), OdString("abc").leftJustified(64));
     })},
    {"attached design",
     "5/9 H w5 sa.dgn z60 b4 w118 w2 z16 " + QByteArray("x0300000000000000 ").repeated(8) +
         "L1 L2 L3 " + kMatrix + " d0.5 L4 L5 L6 w2 sxy z20 w1 sz z41 w256 " +
         QByteArray("w7 ").repeated(63) + "L2147483647 w2 L1 L2 L3 L4",
     is<CIsffReference>([](auto& r, bool) {
       EXPECT_EQ(r.getFileSpecification(), "a.dgn");
       EXPECT_EQ(r.getReferenceNumber(), 4);
       EXPECT_TRUE(r.getWord1Bit1() && r.getDisplayed());
       // There is one mask of eight bytes for each of the eight views; 03 at the start sets bits 0
       // and 1.
       EXPECT_EQ(r.getLevelMask(7), 3u);
       EXPECT_EQ(r.getReferenceOrigin(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getTransformation()(1, 1), 2);
       EXPECT_EQ(r.getScale(), 0.5);
       EXPECT_EQ(r.getMasterOrigin(), OdGePoint3d(4, 5, 6));
       EXPECT_EQ(r.getLogicalName() + r.getDescription(), "xyz");
       EXPECT_TRUE(r.getSymbologyOverrideFlags().color);
       EXPECT_FALSE(r.getSymbologyOverrideFlags().weight);
       EXPECT_EQ(r.getLevelSymbology(62), 7);
       ASSERT_EQ(r.getClipPointCount(), 2);
       EXPECT_EQ(r.getClipPoint(1), OdGePoint2d(3, 4));
     })},
    {"text node",
     "7/1 H W2 C w8 b40 b6 b2 b3 L4 L5 L6 " + QByteArray(kQuarter) +
         " L1 L2 {L3}\n*17/1 H b0 b0 L1 L1 [L0] {L2147483647 L0 L0 L0} L0 L0 {L0} b2 b0 shi\n"
         "*17/1 H b0 b0 L1 L1 [L0] {L2147483647 L0 L0 L0} L0 L0 {L0} b6 b0 slonger",
     is<CIsffTextNode>([](auto& r, bool is3d) {
       // The two texts after the node belong to it and become its components. The 6 stored after
       // the maximum length of 40 agrees with the longer of them, "longer".
       EXPECT_EQ(r.getNodeNumber(), 8);
       EXPECT_EQ(r.getMaxLength(), 40);
       EXPECT_EQ(r.getFontNumber(), 2);
       EXPECT_EQ(r.getLineSpacing(), 4);
       EXPECT_EQ(r.getHeightMultiplier(), 6);
       EXPECT_EQ(r.getOrigin(), xyz(1, 2, 3, is3d));
       EXPECT_EQ(r.getComponents()->getCount(), 2);
     })},
    {"design header",
     "9/8 R w3 d2 L4 w5 b6 b7 " +
         QByteArray("w128 x0100000000000000 L1 L2 L3 L4 L5 L6 " + QByteArray(kMatrix) + " d3 L9 ")
             .repeated(9) +
         "L8 L12 L8000 sFT sIN d0 d0 d1 d1 d1 d1 L1 L1 L1 b100 b0 b0 b0 w2 b1 b2 b3 b4 d4 "
         "x0102030405060708 w1 w2 w3 "
         "L-1 L-2 L-3 L1 L2 L3 d1 d2 d3 z272",
     is<CIsffSettings>([](auto& r, bool) {
       // The bytes hold FT and the name is expected in small letters, yet writing must give FT
       // again.
       EXPECT_EQ(r.getWorkingUnits().masterUnitName, "ft");
       EXPECT_EQ(r.getWorkingUnits().subunitsPerMasterUnit, 12u);
       EXPECT_EQ(r.getWorkingUnits().uorsPerSubunit, 8000u);
       EXPECT_EQ(r.getGlobalOrigin(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getViewInfo(7).getFlags(), 128);
       EXPECT_EQ(r.getViewInfo(7).getDelta(), OdGePoint3d(4, 5, 6));
       EXPECT_EQ(r.getViewInfo(7).getRotation()(1, 1), 2);
       EXPECT_EQ(r.getDesignSettings().double7, 4);
     })},
    {"level symbology", "10/0 z20 f458752 " + QByteArray("w1 ").repeated(63) + "w2563",
     is<CIsffLevelSymbology>([](auto& r, bool) {
       EXPECT_TRUE(r.getUseOverrideColor() && r.getUseOverrideStyle() && !r.getUseOverrideWeight());
       // Level symbologies are counted from 1: the 63 ones belong to levels 1 to 63 and 2563 to
       // level 64, so 65 is the first index to throw.
       EXPECT_EQ(r.getSymbology(64), 2563);
       EXPECT_THROW(r.getSymbology(65), OdError_InvalidIndex);
     })},
    {"complex shape", "14/1 H W2 C A x0000 w0 w0 w0\n" + QByteArray(kLine) + kLine,
     is<CIsffComplexShape>([](auto& r, bool) { EXPECT_EQ(r.getComponents()->getCount(), 2); })},
    {"ellipse", "15/1 H d2 d1 " + QByteArray(kQuarter) + " d3 d4 {d10}",
     is<CIsffArc>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getPrimaryAxis(), 2);
       EXPECT_EQ(r.getSecondaryAxis(), 1);
       // The 2D angle is read as it is, while the 3D quaternion gives the inverse matrix; turned()
       // covers both.
       EXPECT_TRUE(r.getRotation().isEqualTo(turned(is3d), 1e-9));
       EXPECT_EQ(r.getOrigin(), xyz(3, 4, 10, is3d));
     })},
    {"arc", "16/1 H L32400000 L-2138483648 d2 d1 " + QByteArray(kQuarter) + " d3 d4 {d10}",
     is<CIsffArc>([](auto& r, bool) {
       EXPECT_DOUBLE_EQ(r.getStartAngle(), kPi / 2);
       // The sweep is a sign bit and a magnitude, not a two's complement number. 25 degrees are
       // 9000000 units, and with the top bit set these read as -2147483648 + 9000000 =
       // -2138483648.
       EXPECT_DOUBLE_EQ(r.getSweepAngle(), -25 * kPi / 180);
     })},
    {"text",
     "17/1 H b5 b6 L1000 L2000 " + QByteArray(kQuarter) + " L1 L2 {L3} b3 b1 xE46263 b1 b2 b3",
     is<CIsffText>([](auto& r, bool is3d) {
       // The text is 3 single bytes, where E4 is the letter ä. It is followed by its one enter
       // data field, given by the bytes 1, 2 and 3, of which the middle one is the length.
       EXPECT_EQ(r.getText(), QString::fromUtf8("äbc"));
       EXPECT_EQ(r.getHeightMultiplier(), 2000);
       EXPECT_TRUE(r.getRotation().isEqualTo(turned(is3d), 1e-9));
       EXPECT_EQ(r.getOrigin(), xyz(1, 2, 3, is3d));
       ASSERT_EQ(r.getEnterDataFieldCount(), 1);
       CIsffText::EnterDataField field;
       EXPECT_TRUE(r.getEnterDataField(0, field));
       EXPECT_EQ(field.length, 2);
       // Asking for a field past the last one returns false, unlike the vertex and symbology
       // getters, which throw.
       EXPECT_FALSE(r.getEnterDataField(1, field));
     })},
    {"wide text", "17/1 H b0 b0 L1 L1 [L0] {L2147483647 L0 L0 L0} L0 L0 {L0} b6 b0 xFFFE01044200",
     is<CIsffText>([](auto& r, bool) { EXPECT_EQ(r.getText(), QString::fromUtf8("ЁB")); })},
    {"text like a mark",
     "17/1 H b0 b0 L1 L1 [L0] {L2147483647 L0 L0 L0} L0 L0 {L0} b8 b0 xFFFEFF00FE004100",
     is<CIsffText>([](auto& r, bool) { EXPECT_EQ(r.getText(), QString::fromUtf8("ÿþA")); })},
    {"solid", "19/1 H W2 C b2 b1 A x0000 w0 w0 w0\n" + QByteArray(kLine),
     is<CIsffSurface3D>([](auto& r, bool) {
       EXPECT_EQ(r.getSurfaceType(), 2);
       EXPECT_EQ(r.getBoundaryElementCount(), 1);
       EXPECT_EQ(r.getComponents()->getCount(), 1);
     })},
    {"point string", "22/1 H w1 L1 L2 {L3} L0 L-2147483647 L0 L2147483647",
     [](CRecHeader& r, bool is3d) {
       // The two dimensions give different record classes, so is<>() can't be used. The casts to
       // references throw if the class is wrong.
       if (is3d) {
         const auto& string = dynamic_cast<CIsffPointString3d&>(r);
         EXPECT_EQ(string.points[0], OdGePoint3d(1, 2, 3));
         // Here w is the last part of the quaternion, while in the pattern case it is the first.
         // The numbers form no real rotation; they show which part lands where. In 2D the same
         // four longs are a matrix of two by two, row by row.
         EXPECT_EQ(string.orientations[0].w, 1);
         EXPECT_EQ(string.orientations[0].y, -1);
       } else {
         const auto& string = dynamic_cast<CIsffPointString2d&>(r);
         EXPECT_EQ(string.points[0], OdGePoint2d(1, 2));
         EXPECT_EQ(string.orientations[0].entry[0][1], -1);
       }
     }},
    {"cone", "23/1 H w-32767 " + QByteArray(kQuarter) + " d1 d2 {d3} d4 d10 d2 {d1} d0.5",
     is<CIsffCone3D>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getConeType(), 1);
       // -32767 is 0x8001: the type is in the low bits and the flag is bit 15.
       EXPECT_TRUE(r.getFlagBit15());
       EXPECT_EQ(r.getFirstCenter(), xyz(1, 2, 3, is3d));
       EXPECT_EQ(r.getFirstRadius(), 4);
       EXPECT_EQ(r.getSecondCenter(), xyz(10, 2, 1, is3d));
       EXPECT_EQ(r.getSecondRadius(), 0.5);
     })},
    {"B-spline surface",
     "24/1 H W4 w208 w2 w1 w5 w-32640 w2 w1 w6 w1\n*26/1 H L1073741823 L2147483647\n*25/1 H w1 w2 "
     "L0 L0 L2147483647 "
     "L0\n*21/1 H w2 L1 L2 {L3} L4 L5 {L6}\n*28/1 H L2147483647 L1073741823\n*21/1 H w2 L7 L8 {L9} "
     "L10 L11 {L12}\n"
     "*28/1 H L2147483647 L1",
     is<CIsffBSplineSurface>([](auto& r, bool is3d) {
       // The flags are put together from two stored words, 208 (0xD0) and -32640 (0x8080). The low
       // four bits of both are 0, which means order 2, as an order is stored less 2; the curve
       // below has 1 there and order 3. The two orders appear at bits 0 and 5.
       EXPECT_EQ(r.getFlags(), 2 | 2 << 5 | 1 << 10 | 1 << 12 | 1 << 13 | 1 << 14);
       EXPECT_EQ(r.getRuleLinesV(), 6);
       // The knot element lists the knots of U first and then those of V, one of each here, as
       // fractions of 2147483647.
       EXPECT_DOUBLE_EQ(r.getKnotU(0), 1073741823 / kIsffWhole);
       EXPECT_EQ(r.getKnotV(0), 1);
       EXPECT_EQ(r.getBoundaryVertex(0, 1), OdGePoint2d(1, 0));
       ASSERT_EQ(r.getPoleCounts().u, 2);
       ASSERT_EQ(r.getPoleCounts().v, 2);
       // Indexes are (u, v). Each pole element is a row along u, so the first pole of the second
       // row is (0, 1). The weights follow their row, and the second weight of the first row is
       // (1, 0).
       EXPECT_EQ(r.getPole(0, 1), xyz(7, 8, 9, is3d));
       EXPECT_NEAR(r.getWeight(1, 0), 0.5, 1e-9);
     })},
    {"B-spline curve",
     "27/1 H W4 w81 w2 w1\n*26/1 H L1073741823\n*21/1 H w2 L1 L2 {L3} L4 L5 {L6}\n*28/1 H "
     "L2147483647 L1",
     is<CIsffBSplineCurve>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getOrder(), 3);
       EXPECT_TRUE(r.isRational() && r.isCurveDisplayed() && !r.isClosed());
       EXPECT_EQ(r.getKnotCount(), 1);
       // This pole has a weight of 1 / 2147483647, yet it is expected as stored: poles are not
       // divided by their weights.
       EXPECT_EQ(r.getPole(1), xyz(4, 5, 6, is3d));
       EXPECT_EQ(r.getWeight(0), 1);
     })},
    {"dimension",
     "33/1 H d2 w1 b4 b5 b1 b3 w4 w7 sab n1 n2 b1 b2 b0 b0 b130 b131 w225 " +
         QByteArray("n1 n2 n3 n4 n5 n6 n7 n8 n9 f-1608515584 f38338560 L99 ") +
         "{n2147483647 n0 n0 n0} [n2147483647 n0 n0 n2147483647] "
         "n10 n20 n30 n5 w0 w1280 "                          // a plain point with texts 0 and 2
         "n70 x02000300 x040000 b1 n0 w-1 w129 "             // between two vertices of element 70
         "n71 n32400000 x000000 b3 n0 w-1 w129 "             // at a quarter of arc 71
         "x0203 x0102 x0405 xAAAA w1683 w6606 x0263 x0000 "  // blocks of kinds 3, 5 and one that
                                                             // nobody knows
         "x0a02 w16 xAABBCCDD w1683 w6606 x00000000 x00000000 sone z1 stwo z1",
     is<CIsffDimension>([](auto& r, bool) {
       EXPECT_EQ(r.getDimensionType(), 5);
       EXPECT_EQ(r.getDimensionName(), "ab");
       EXPECT_EQ(r.getGeometry()[8], 9);
       // The flags aren't returned as stored. The two longs are 0xA0200000 and 0x02490000, whose
       // upper words are 0xA020 and 0x0249. Bit 15 of the first is expected in the second, giving
       // 0x2020 and 0x8249, and writing has to move it back.
       EXPECT_THAT(r.getFlags(), testing::ElementsAre(0x2020, 0x8249));
       EXPECT_EQ(r.getAssocId(), 99u);
       ASSERT_EQ(r.getPointCount(), 3);
       EXPECT_EQ(r.getPoint(0).point, OdGePoint3d(10, 20, 30));
       EXPECT_EQ(r.getPointOffset(0), 5);
       // The texts stand at the very end of the element, after the option blocks. Which ones a
       // point has is told by the high byte of its last word: 1280 is 5 * 256, and 5 is bits 0 and
       // 2.
       EXPECT_EQ(r.getPointTexts(0)[0] + r.getPointTexts(0)[2], "onetwo");
       EXPECT_EQ(r.getPoint(1).assocId, 70u);
       EXPECT_EQ(r.getPoint(1).linearDivisor, 4);
       EXPECT_DOUBLE_EQ(r.getPoint(2).arcAngle, kPi / 2);
       const DimensionOptionData o = r.getOptions();
       // An option block starts with its length in words, itself included, and then its kind: 0a02
       // is ten words of kind 2. The length allows skipping the unknown kind 0x63, which must
       // still be written back in its place, as must the order 3, 5, 0x63, 2.
       EXPECT_EQ(o.flags, 0x010A);
       EXPECT_EQ(o.block3[1], 2);
       EXPECT_EQ(o.name5, "ABCDEF");
       EXPECT_EQ(o.terminators[0].bytes[3], 0xDD);
       EXPECT_EQ(o.terminators[1].cellName, "ABCDEF");
     })},
    {"shared cell",
     "34/1 H W2 L5 w1 x0500000000000000 n1 n2 n3 n4 n5 n6 " + QByteArray(kMatrix) +
         " n7 n8 n9 n10 sABCDEF sGHI z1\n" + kLine,
     is<CIsffSharedCellDef>([](auto& r, bool) {
       // A name is split: the first six characters have a fixed place, and the rest follows as a
       // string ended by a zero.
       EXPECT_EQ(r.getName() + r.getNameContinuation(), "ABCDEFGHI");
       EXPECT_EQ(r.getLevelMask(), 5u);
       EXPECT_EQ(r.getCellRange().max, OdGePoint3d(4, 5, 6));
       EXPECT_EQ(r.getTransformation()(1, 1), 2);
       EXPECT_EQ(r.getOrigin(), OdGePoint3d(7, 8, 9));
       EXPECT_EQ(r.getComponents()->getCount(), 1);
     })},
    {"shared cell instance",
     "35/1 H w8 L5 w2 x0500000000000000 L1 L2 L3 L4 L5 L6 " + QByteArray(kMatrix) +
         " n7 n8 n9 n10 sABC z3 z1",
     is<CIsffSharedCellInst>([](auto& r, bool) {
       EXPECT_EQ(r.getName(), "ABC");
       EXPECT_TRUE(r.getColorOverride());
       EXPECT_EQ(r.getClass(), 2);
       EXPECT_EQ(r.getOrigin().point, OdGePoint3d(7, 8, 9));
       EXPECT_EQ(r.getAssocId(), 10u);
     })},
    {"shared cell on an element",
     "35/1 H w64 L0 w1 z8 L0 L0 L0 L0 L0 L0 " + QByteArray(kMatrix) +
         " n70 n1073741823 x850000 b4 n0 sABC z3 z1",
     is<CIsffSharedCellInst>([](auto& r, bool) {
       ASSERT_TRUE(r.isOriginAssociative());
       // The twelve bytes of a plain origin's three longs are used differently here: the element's
       // id, a fraction of 2147483647, three bytes with the projection word, and the association
       // type in the highest byte, where a plain point has the top of its z.
       EXPECT_EQ(r.getOrigin().assocType, 4);
       EXPECT_EQ(r.getOrigin().assocId, 70u);
       EXPECT_EQ(r.getOrigin().projectionWord, 0x85);
       EXPECT_NEAR(r.getOrigin().projectionFraction, 0.5, 1e-9);
     })},
    {"multiline",
     "36/1 H d1 d2 x000002 b2 b2 b4 b0 b9 w3 z10 n1 n2 n3 z6 x0080 z8 L2147483647 n99 n-5 n256 n5 "
     "n512 "
     "n10 n20 n30 w0 b1 b1 n40 n50 n60 w0 b1 b0 "  // two points; the breaks of the second one come
                                                   // first
     "w1 w2 n3 n4 w5 w6 n7 n8 "                    //
     "x0801 w512 w1 w0 d3 x0402 w2 f77 x0803 w2 w1 w0 d2 x0404 w4 f78",
     is<CIsffMultiLine>([](auto& r, bool) {
       EXPECT_TRUE(r.isClosed());
       EXPECT_EQ(r.getFillColor(), 9);
       EXPECT_EQ(r.getEndCapAngle(), 2);
       EXPECT_EQ(r.getMiddleCapSymbology(), 3u);
       EXPECT_EQ(r.getAssocId(), 99u);
       EXPECT_EQ(r.getProfile(0).offset, -5);
       EXPECT_EQ(r.getProfile(1).symbology, 512u);
       EXPECT_EQ(r.getPoint(1).point, OdGePoint3d(40, 50, 60));
       ASSERT_EQ(r.getBreakCount(0), 1);
       // The last two bytes of a point are the number of its breaks and the index of the first in
       // a common list. Point 0 has 1 and 1, so its break is the second one, which starts with 5;
       // point 1 has 1 and 0.
       EXPECT_EQ(r.getBreak(0, 0).word1, 5);
       EXPECT_EQ(r.getBreak(1, 0).length, 4);
       ASSERT_EQ(r.getPatternCount(), 1);
       EXPECT_EQ(r.getPattern(0).getSpacing1(), 3);
       EXPECT_EQ(r.getPattern(0).getIdBytes()[0], 2);
       EXPECT_FALSE(r.getLineStyleAttribute(0));
       // The attribute is gathered from two blocks: one of kind 2 gives the style number 77, and
       // one of kind 3 gives the modifiers and the scale. As in dimensions, the first byte of a
       // block is its length in words.
       EXPECT_EQ(r.getLineStyleAttribute(1)->getStyleNumber(), 77u);
       EXPECT_EQ(r.getLineStyleAttribute(1)->getModifiers(), 1u);
       EXPECT_EQ(r.getLineStyleAttribute(1)->getScale(), 2);
       EXPECT_EQ(r.getLineStyleAttribute(17)->getStyleNumber(), 78u);
     })},
    {"tag",
     "37/1 H n6 w3 b15 b0 n10 n20 n30 n1 n2 n3 n99 w4 w1 z6 w4 d0 d1 d2 n1000 n2000 " +
         QByteArray(kNativeQuarter) + " z12 b5 b6 z4 b0 b0 w4 swall z1",
     is<CIsffTag>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getLeadingLong(), 6u);
       EXPECT_FALSE(r.isVisible());
       EXPECT_EQ(r.getOriginAssociation().point, OdGePoint3d(10, 20, 30));
       EXPECT_EQ(r.getOrigin(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getTagSetSignature(), 99u);
       EXPECT_EQ(r.getTagId(), 4);
       EXPECT_EQ(r.getTextAttributes().underlineSpacing, 2);
       // Tags use the same unit as the text linkage, 2000 * 6 / 1000 = 12, while a text element
       // returns its height multiplier as stored.
       EXPECT_DOUBLE_EQ(r.getTextHeight(), 12);
       EXPECT_TRUE(r.getRotation().isEqualTo(turned(is3d), 1e-9));
       EXPECT_EQ(r.getJustification(), 6);
       EXPECT_EQ(r.getStringValue(), "wall");
       // The word after the tag's id gives the type of its value, 1 for a string here and 5 for
       // bytes in the next case. A getter of another type throws instead of converting.
       EXPECT_THROW(r.getLongValue(), OdError);
     })},
    {"tag of bytes",
     "37/1 H z4 w3 b11 b0 n10 n20 n-30 n1 n2 n3 n99 w4 w5 z6 w0 d0 d0 d0 n0 n0 [z16] {n2147483647 "
     "z12} z12 b0 b0 z4 "
     "b3 b0 w3 xAABBCC",
     is<CIsffTag>([](auto& r, bool) {
       EXPECT_EQ(r.getOriginAssociation().point.z, -30);  // its high byte is no kind of association
       EXPECT_EQ(r.getBinaryValue(), OdBinaryData({0xAA, 0xBB, 0xCC}));
     })},
    {"stored data", "38/1 H n0 n4 n70 n71 n0 n8 n4 n1234 xAABBCCDD xEEFF",
     is<CIsffDgnStoreComponent>([](auto& r, bool) {
       EXPECT_EQ(r.getTypeTag(), 70u);
       EXPECT_EQ(r.getTotalSize(), 8u);
       EXPECT_EQ(r.getChecksum(), 1234u);
       // The stored data size of 4 ends the data; the bytes left in the element are kept apart as
       // extra data, so that nothing is lost on writing.
       EXPECT_EQ(r.getData(), OdBinaryData({0xAA, 0xBB, 0xCC, 0xDD}));
       EXPECT_EQ(r.getExtraData(), OdBinaryData({0xEE, 0xFF}));
     })},
    {"named levels",
     "66/6 H w0 w0 w2 w5 sWalls z11 z18 sOuter_ones z22 z34 w1 w6 sRoof z12 z18 z32 z34 w2",
     is<CIsffNamedLevel>([](auto& r, bool) {
       // Elements of type 66 are told apart by their level, here 6. Within this one the second
       // word chooses the content: 0 for levels, as here, and 1 for the groups in the next case.
       ASSERT_EQ(r.getLevelCount(), 2);
       EXPECT_EQ(r.getLevelNumber(0), 5);
       EXPECT_EQ(r.getLevelComment(0), "Outer ones");
       EXPECT_EQ(r.getLevelName(1), "Roof");
     })},
    {"level groups", "66/6 H w0 w1 w1 sHouse z11 z18 w1 w2", is<CIsffNamedLevel>([](auto& r, bool) {
       ASSERT_EQ(r.getGroupCount(), 1);
       EXPECT_EQ(r.getGroupName(0), "House");
       EXPECT_EQ(r.getGroupWord2(0), 2);
     })},
    {"view windows",
     "66/7 H z40 w1 w2 w3 w4 z24 " +
         QByteArray("w1 z10 w5 w6 w7 w8 w0 z10 w5 w6 w7 w8 ").repeated(4) + "z336",
     is<CIsffMicroStationViews>([](auto& r, bool) {
       EXPECT_THAT(r.getLayoutRect(), testing::ElementsAre(1, 2, 3, 4));
       EXPECT_THAT(r.getViewRect(6), testing::ElementsAre(5, 6, 7, 8));
       // The word before each rectangle tells whether it is in use. It is 0 for view 7, so zeros
       // are expected although 5, 6, 7, 8 are stored, and these still have to be written back.
       EXPECT_THAT(r.getViewRect(7), testing::Each(0));
     })},
    {"view cameras",
     "66/9 H d1 d2 " + QByteArray("f4194304 w1 w2 d0 d0.5 d10 d1 d2 d3 z64 ").repeated(8) +
         "f1 L1 d1 L2 L2 d2 d3 L3 L3 d4 L4 w1 w2 w3 w4 stext z46 w5 w6 xAABB",
     is<CIsffMicroStationTCB>([](auto& r, bool) {
       const TcbViewCamera& camera = r.getData().cameras[7];
       EXPECT_EQ(camera.flags, 1u << 22);
       EXPECT_EQ(camera.lensAngle, 0.5);
       EXPECT_EQ(camera.focalLength, 10);
       EXPECT_EQ(camera.position, OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getData().text, "text");
     })},
    {"line style names", "66/23 H L16 L1 sfence z1 L16777218 sx z1 L0 z1 z30",
     is<CIsffCustLineStyleDef>([](auto& r, bool) {
       // A number of 0 with an empty name ends the list and isn't counted as a style.
       ASSERT_EQ(r.getStyleCount(), 2);
       EXPECT_EQ(r.getStyle(0).name, "fence");
       EXPECT_EQ(r.getStyle(1).number, 0x1000002u);
     })},
    {"tag set",
     "66/24 H w1 w3969 w0 w0 w4 w3 sdoor z1 z1 swidth z1 w1 sHow_wide? z1 w4 z5 d2 scount z1 w2 z1 "
     "w2 z5 w-7 "
     "scode z1 w3 z1 w3 z5 L70000 sname z1 w4 z1 w1 z5 sfront z1",
     is<CIsffTagSet>([](auto& r, bool) {
       EXPECT_EQ(r.getName(), "door");
       ASSERT_EQ(r.getDefinitionCount(), 4);
       // Each definition is a name, an id, a prompt, a type and a default whose form depends on
       // the type: 1 string, 2 short, 3 long, 4 double. An empty prompt still takes its closing
       // zero byte.
       EXPECT_EQ(r.getDefinition(0).getPrompt(), "How wide?");
       EXPECT_EQ(r.getDefinition(0).getDoubleDefault(), 2);
       EXPECT_EQ(r.getDefinition(1).getShortDefault(), -7);
       EXPECT_EQ(r.getDefinition(2).getLongDefault(), 70000);
       EXPECT_EQ(r.getDefinition(3).getStringDefault(), "front");
       EXPECT_EQ(r.getDefinition(3).getId(), 4);
     })},
    {"reference order", "66/25 H scTxU z10 x0301000200FF",
     is<CIsffReferenceOrder>([](auto& r, bool) {
       ASSERT_EQ(r.getCount(), 4);
       EXPECT_EQ(r.getEntry(0), 3);
       EXPECT_EQ(r.getEntry(3), 2);
       EXPECT_EQ(r.getEntry(4), 0);
     })},
    {"image",
     "87/1 H W4 w72 b2 b1 w640 w480 f5 d1 d2 L1 L2 L3 w1 L4 L5 {L6}\n*88/1 H w16 b2 b1 w3 w4 w2 "
     "xAABB\n"
     "*88/1 H w72 b2 b1 w3 w4 w9 xAABBCCDD",
     is<CIsffRasterHeader>([](auto& r, bool is3d) {
       EXPECT_EQ(r.getWidth(), 640);
       EXPECT_EQ(r.getBackground(), 1);
       EXPECT_EQ(r.getScale(), 2);
       EXPECT_EQ(r.getOrigin(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getPoint(0), xyz(4, 5, 6, is3d));
       ASSERT_EQ(r.getComponents()->getCount(), 2);
       // The last word before the pixels can't be used as a byte count: it is 2 with two bytes
       // here, but 9 with four bytes in the second piece.
       EXPECT_EQ(dynamic_cast<CIsffRasterData&>(*r.getComponents()->getRecord(0)).getData().size(),
                 2);
       EXPECT_EQ(dynamic_cast<CIsffRasterData&>(*r.getComponents()->getRecord(1)).getData().size(),
                 4);
     })},
    {"attached image",
     "90/1 H W4 b1 b1 sa.tif z61 b2 b3 L4 d1 d2 d3 d4 d10 sA z23 sB z41 w-229 z8 x000000000000F03F "
     "x0000000000000040\n*90/1 H b1 b0 f5 f6 b7\n*90/1 H b2 b0 f8 b9",
     is<CIsffRasterReference>([](auto& r, bool) {
       EXPECT_EQ(r.getFileName(), "a.tif");
       EXPECT_EQ(r.getOrigin(), OdGePoint3d(1, 2, 3));
       EXPECT_EQ(r.getExtent2(), 10);
       EXPECT_EQ(r.getLogicalName() + r.getDescription(), "AB");
       // Unlike the doubles written with d, the two values at the end are given in hex, as IEEE
       // doubles with the low byte first: 3FF0... is 1 and 4000... is 2.
       EXPECT_EQ(r.getValue2(), 2);
       EXPECT_EQ(r.getKind(), 2);
       // The 8 comes from the last of the three elements: what the components hold is reached
       // through the header record.
       EXPECT_EQ(r.getComponentLong3(), 8u);
     })},
    {"unknown", "56/3 xAABBCCDD", is<CIsffUnknown>([](auto& r, bool) {
       EXPECT_EQ(r.getData(), OdBinaryData({0xAA, 0xBB, 0xCC, 0xDD}));
     })},
};

// The parameter is a row of the table and whether it is laid out in 3D.
class V7Records : public testing::TestWithParam<std::tuple<Case, bool>> {};
}  // namespace

// Reads the bytes of a row, checks the record and compares what is written with what was read. The
// values are checked as well because a reader and a writer with the same mistake would still
// reproduce the bytes.
TEST_P(V7Records, AreReadAndWrittenAsLaidOut) {
  const auto& [c, is3d] = GetParam();
  const QByteArray bytes = isffBytes(c.elements, is3d);
  CIsffInStream in{OdByteReader(bytes)};
  // The dimension is set by hand on both streams before they are used, and must be the one the
  // bytes were built with, or coordinates and rotations would be taken with the wrong size.
  in.is3d = is3d;
  CIsffRecordsList list;
  readIsffRecords(in, list);
  // Components must have gone into their header's record and not into this list. A failure stops
  // here, before the first record is asked for.
  ASSERT_EQ(list.getCount(), 1);
  c.check(*list.getRecord(0), is3d);

  CIsffOutStream out;
  out.is3d = is3d;
  writeIsffRecords(out, list);
  const std::string written(out.bytes.bytes.begin(), out.bytes.bytes.end()),
      wanted = bytes.toStdString();
  // The form with both ends copes with different lengths: if one string is the start of the other,
  // the result is the length of the shorter one.
  const auto differ =
      std::mismatch(written.begin(), written.end(), wanted.begin(), wanted.end()).first;
  EXPECT_EQ(written, wanted) << "from byte " << differ - written.begin();
}

INSTANTIATE_TEST_SUITE_P(, V7Records, testing::Combine(testing::ValuesIn(kCases), testing::Bool()),
                         [](const auto& info) {
                           // Test names may hold letters, digits and underscores, so "B-spline
                           // curve" becomes B_spline_curve_3D. Other signs in a case name would
                           // need a replacement here too. Names must also differ, which the suffix
                           // ensures for the two runs of a row.
                           return QString(std::get<0>(info.param).name)
                                      .replace(' ', '_')
                                      .replace('-', '_')
                                      .toStdString() +
                                  (std::get<1>(info.param) ? "_3D" : "_2D");
                         });
