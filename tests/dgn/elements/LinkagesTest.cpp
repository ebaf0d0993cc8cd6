// Attribute data as files hold it: every kind both ways, and what is left of damaged ones.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgBoundaryClipLinkage.h"
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/elements/linkages/OdDgDBLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"
#include "dgn/source/elements/linkages/OdDgFillLinkage.h"
#include "dgn/source/elements/linkages/OdDgInfiniteLineLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"
#include "dgn/source/elements/linkages/OdDgNoteLinkage.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/elements/linkages/OdDgReferenceAttachPathLinkage.h"
#include "dgn/source/elements/linkages/OdDgSeedPointsLinkage.h"
#include "dgn/source/elements/linkages/OdDgSheetModelLinkage.h"
#include "dgn/source/elements/linkages/OdDgStringLinkage.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/dgn.h"

namespace {

struct Linkages : testing::Test {
  DgnModule module;
};

// Pairs an object set up through its setters with the bytes that it has to write. The payload
// leaves out the primary id, which goes to LinkageMap::insert() separately.
struct Case {
  OdDgAttributeLinkagePtr object;
  Bytes payload;
};

// The object is typed T while fill runs, so that a lambda with an auto parameter reaches the
// setters of T; only the result is held by the base class.
template <class T, class Fill>
OdDgAttributeLinkagePtr make(Fill fill) {
  const auto linkage = odNew<T>();
  fill(*linkage);
  return linkage;
}

// A dependency on one associated point; elements 7 and 8 with the attachments 9 and 10.
template <class T, class Fill>
Case point(int type, Fill fill, const Bytes& head, const Bytes& tail, bool twoElements = false) {
  // The first element and its attachment are the same for each type and are set after fill, so
  // fill can't change them. Types with two elements add the second pair themselves.
  const auto association = odNew<T>();
  fill(*association);
  association->setElementId(7);
  association->setRefAttachmentId(9);
  const auto linkage = odNew<OdDgDepLinkageAssocPoint>();
  linkage->appendRoot(association);
  Bytes b;
  // In order: application key, application value, flag word, number of roots, then the type byte
  // of the root. The type byte and the seven bytes of head make eight, ids and tail make 32, so a
  // root takes 40 bytes. The B-spline surface has four zeros more.
  b.u16({0, 0, 0x0900, 1}).u8({uint8_t(type)});
  b.insert(b.end(), head.begin(), head.end());
  // Both element ids come before both attachments, so the order is 7, 8, 9, 10 and not 7, 9, 8,
  // 10.
  if (twoElements)
    b.u64({7, 8, 9, 10});
  else
    b.u64({7, 9});
  b.insert(b.end(), tail.begin(), tail.end());
  return {linkage, b};
}

// The third word holds the copy option from bit 8 and the kind of root from bit 10. The copy
// option is 1 unless set, so plain ids (kind 0) give 0x0100, ids with a value (kind 1) give 1 <<
// 10 | 1 << 8 = 0x0500, and paths (kind 6) give 0x1900.
std::vector<Case> dependencies() {
  // Adds what point() doesn't set: the second element 8 and its attachment 10.
  const auto both = [](auto& a) { a.secondElementId = 8, a.secondRefAttachmentId = 10; };
  return {{make<OdDgDepLinkageElementId>([](auto& l) {
             l.setApplicationKey(10011), l.setApplicationValue(1);
             l.appendRoot(0x123456789A), l.appendRoot(5);
           }),
           Bytes().u16({10011, 1, 0x0100, 2}).u64({0x123456789A, 5})},
          {make<OdDgDepLinkageElementIdV>([](auto& l) {
             l.appendRoot({5, 2.5});
           }),
           Bytes().u16({0, 0, 0x0500, 1}).u64({5}).f64({2.5})},
          {make<OdDgDepLinkageAssocPointI>([](auto& l) {
             // An origin association refers to no element, so its ids stay 0: two single bytes,
             // the option and 36 zeros again make 40. The option is stored in 16 bits, where -1 is
             // 0xFFFF, and the two numbers after the association as signed 32-bit values.
             const auto origin = odNew<OdDgOriginAssociation>();
             origin->option = -1;
             l.appendRoot({origin, -2, 3});
           }),
           Bytes().u16({0, 0, 0x0D00, 1}).u8({7, 0}).u16({0xFFFF}).zeros(36).add<int32_t>({-2, 3})},
          {make<OdDgDepLinkageFarElementId>([](auto& l) {
             // Copy option 2 replaces the usual 1, so bit 8 is clear here: 2 << 8 | 4 << 10 | 1 <<
             // 1 | 1 << 2 | 1 << 15 = 0x9206.
             l.setCopyOption(2), l.setFlagBit1(true), l.setFlagBit2(true), l.setFlagBit15(true);
             l.appendRoot({5, 6});
           }),
           Bytes().u16({0, 0, 0x9206, 1}).u64({5, 6})},
          {make<OdDgDepLinkageFarElementIdV>([](auto& l) {
             l.appendRoot({5, 2.5, 6});
           }),
           Bytes().u16({0, 0, 0x1500, 1}).u64({5}).f64({2.5}).u64({6})},
          {make<OdDgDepLinkagePath>([](auto& l) {
             // The length of the path, 3, is written ahead of the value, and the ids come last.
             l.appendRoot({2.5, {5, 6, 7}});
           }),
           Bytes().u16({0, 0, 0x1900, 1}).u32({3, 0}).f64({2.5}).u64({5, 6, 7})},

          point<OdDgLinearAssociation>(
              1, [](auto& a) { a.vertex = 2, a.numerator = 3, a.divisor = 4, a.auxCount = 5; },
              Bytes().u8({0}).u16({2, 3, 4}), Bytes().u16({5}).zeros(14)),
          point<OdDgIntersectAssociation>(
              2, [&](auto& a) { a.index = 3, both(a); }, Bytes().u8({0, 3}).zeros(5), {}, true),
          point<OdDgArcAssociation>(
              3, [](auto& a) { a.arcMode = -1, a.arcValue = 1.5; },
              Bytes().u8({0}).u16({0xFFFF}).zeros(4), Bytes().f64({1.5}).zeros(8)),
          point<OdDgMultilineAssociation>(
              4,
              [](auto& a) {
                // The index byte and the flag share one word: 5 in the low byte and the flag as
                // 0x0100 give 0x0105.
                a.vertex = 2, a.indexByte = 5, a.flag1 = true, a.offset = .5, a.auxCount = 6;
              },
              Bytes().u8({0}).u16({2, 0x0105, 0}), Bytes().f64({.5}).u16({6}).zeros(6)),
          point<OdDgBSplineCurveAssociation>(
              5, [](auto& a) { a.parameter = .25; }, Bytes().zeros(7), Bytes().f64({.25}).zeros(8)),
          point<OdDgProjectionAssociation>(
              6, [](auto& a) { a.vertex = 2, a.auxValue = 3, a.parameter = .25; },
              Bytes().u8({0}).u16({2, 3, 0}), Bytes().f64({.25}).zeros(8)),
          point<OdDgIntersect2Association>(
              8,
              [&](auto& a) {
                // Three index bytes follow the type byte directly, without the 0 that several
                // other types have there.
                a.index0 = 1, a.index1 = 2, a.index2 = 3, a.value1 = 4, a.value2 = 5, both(a);
              },
              Bytes().u8({1, 2, 3}).u16({4, 5}), {}, true),
          point<OdDgMeshVertexAssociation>(
              10, [](auto& a) { a.vertexIndex = 70000, a.auxIndex = 3; },
              Bytes().zeros(3).u32({70000}), Bytes().zeros(8).u32({3, 0})),
          point<OdDgMeshEdgeAssociation>(
              11, [](auto& a) { a.edgeIndex = 70000, a.auxIndex = 3, a.parameter = .25; },
              Bytes().zeros(3).u32({70000}), Bytes().f64({.25}).u32({3, 0})),
          point<OdDgBSplineSurfaceAssociation>(
              13, [](auto& a) { a.uParameter = .25, a.vParameter = .75; }, Bytes().zeros(7),
              Bytes().f64({.25, .75}).zeros(4))};
}

// Numbers are stored low byte first, as the row id 0x561234 shows, which becomes 0x34, 0x12, 0x56.
// Values that no setter touches are written too, with their defaults, so the expected bytes also
// pin those down.
std::vector<Case> elementData() {
  return {
      {make<OdDgStringLinkage>([](auto& l) { l.setStringId(2), l.setString("ab"); }),
       Bytes().u32({2, 6}).u8({0xFF, 0xFD, 'a', 0, 'b', 0})},
      {make<OdDgBrepLinkage>([](auto& l) { l.setValue(1.5); }), Bytes().u16({4, 0}).f64({1.5})},
      {make<OdDgDoubleArrayLinkage>([](auto& l) { l.setArrayType(1), l.append(2.5), l.append(3); }),
       Bytes().u32({1, 2}).f64({2.5, 3}).u32({0})},
      {make<OdDgBitMaskLinkage>([](auto& l) {
         // 20 bits need two 16-bit words, which is the third number in the payload. The three mask
         // bytes are therefore followed by a 0 that fills the second word.
         l.setMaskType(1), l.setBitCount(20), l.setMask({1, 2, 3});
       }),
       Bytes().u32({1, 20, 2}).u8({1, 2, 3, 0})},
      {make<OdDgTextWhiteSpaceLinkage>([](auto& l) {
         // Each code takes two bits, from the low end up. Paragraph, line break and tab are stored
         // as 1, 2 and 0, and the unknown code 3 comes out as 0, so the first four give 0x09. The
         // fifth starts the next byte with 1. Ten bits fit into one word, hence the 10 and the 1.
         for (auto code : {l.kParagraph, l.kLineBreak, l.kTab, OdDgTextWhiteSpaceLinkage::Code(3),
                           l.kParagraph})
           l.append(code);
       }),
       Bytes().u32({6, 10, 1}).u8({0x09, 0x01})},
      {make<OdDgTextIndentationLinkage>([](auto& l) {
         // The 2 behind the indents counts the tab stops. With no stops, as in the next case, the
         // count is 0 and yet a single value of 1 follows.
         l.setFirstIndent(1), l.setSecondIndent(2), l.appendTabStop(2.5), l.appendTabStop(10);
       }),
       Bytes().u32({0}).f64({1, 2}).u32({2, 0}).f64({2.5, 10})},
      {make<OdDgTextIndentationLinkage>([](auto&) {}),
       Bytes().u32({0}).f64({0, 0}).u32({0, 0}).f64({1})},
      {make<OdDgThicknessLinkage>([](auto& l) { l.setThickness(2.5); }),
       Bytes().u32({0}).f64({2.5})},
      {make<OdDgInfiniteLineLinkage>([](auto&) {}), Bytes().u32({3})},
      {make<OdDgReferenceAttachPathLinkage>([](auto& l) {
         for (uint64_t id : {5, 6}) l.appendPathEntry(id);
       }),
       Bytes().u32({0, 1, 2}).u64({5, 6})},
      {make<OdDgDMRSLinkage>(
           [](auto& l) { l.setTableId(5), l.setLinkType(0x80), l.setRowId(0x561234); }),
       Bytes().u8({5, 0, 0x34, 0x12, 0x56, 0x80})},
      {make<OdDgDBLinkage>([](auto& l) { l = OdDgDBLinkage(8), l.setTableId(2), l.setRowId(3); }),
       Bytes().u16({0x0F81, 2}).u32({3, 0})},
      {make<OdDgMaterialLinkage>([](auto& l) { l.setMaterialName("Oak"), l.setMaterialValue(2); }),
       Bytes().u16({3}).text("Oak").zeros(27).u16({0, 2}).u32({0x4F5A1017, 0x0020EBA0})},
      {make<OdDgBoundaryClipLinkage>([](auto& l) {
         // The nine numbers before the origin are an identity matrix and the two 1e300 after it
         // are defaults as well. Then comes the number of points, 2, ahead of their coordinates.
         l.setOrigin({1, 2, 3}), l.appendPoint({4, 5}), l.appendPoint({6, 7});
       }),
       Bytes()
           .f64({1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 2, 3, 1e300, 1e300})
           .u32({0, 2})
           .f64({4, 5, 6, 7})},
      {make<OdDgOleLinkage>([](auto& l) { l.setDrawAspect(4), l.setWidth(30), l.setHeight(20); }),
       Bytes().u32({2, 0, 4, 30, 20, 3, 2}).zeros(40)},
      {make<OdDgSheetModelLinkage>([](auto& l) {
         // The margins lie at the end of the record, top first and right fourth, so the two that
         // aren't set leave zeros between 3 and 4.
         l.setOriginX(1), l.setRotation(.5), l.setTopMargin(3), l.setRightMargin(4);
         // The first two numbers of the unit share one value, 1 | 2 << 3 = 0x11, while 1000 and 1
         // are stored as doubles. The label is held in 16-bit characters and filled up with zeros
         // to a fixed length.
         l.setSheetUnits({1, 2, 1000, 1, "mm"});
       }),
       Bytes()
           .u32({0x00010001, 0})
           .f64({1, 0, .5, 2970, 2100})
           .u32({0xFFFFFF00, 0, 0x11, 0})
           .f64({1000, 1})
           .u16({'m', 'm', 0, 0})
           .zeros(184)
           .f64({3, 0, 0, 4, 1})},
      {make<OdDgSheetAnnotationScaleLinkage>([](auto& l) { l.setAnnotationScale(50); }),
       Bytes().f64({0, 1, 1, 50, 0})},
      {make<OdDgSheetModelExtensionLinkage>([](auto& l) { l.setSheetNumber(3); }),
       Bytes().u32({3, 0, 0xFFFF, 0xFFFF, 0})}};
}

std::vector<Case> symbology() {
  return {
      {make<OdDgLinearPatternLinkage>([](auto& l) { l.setLineStyle(3), l.setAuxFlag1(true); }),
       Bytes().u32({0x483}).f64({1, 0}).u32({3})},
      {make<OdDgCrossPatternLinkage>([](auto& l) {
         // Only the second spacing is set, but both pairs of spacing and angle are written: 1 and
         // 0 by default, then 3 and 1.57.
         l.setSpace2(3), l.setOffset({4, 5, 6}), l.setMultilineLines({1, 2}), l.setAuxWord1(7);
       }),
       Bytes().u32({0xB00F}).f64({1, 0, 3, 1.57, 4, 5, 6}).u32({1, 2}).u16({7})},
      {make<OdDgSymbolPatternLinkage>([](auto& l) {
         l.setScale(2), l.setRotation({.5, .5, .5, .5}), l.setAuxFlag2(true);
       }),
       Bytes().u32({0x8083F}).f64({1, 0, 1, 1.57, 2, .5, .5, .5, .5})},
      {make<OdDgDWGPatternLinkage>([](auto& l) {
         // The second hatch line is left empty on purpose. It still takes its five doubles, which
         // are the zeros behind the dash -6, and then a dash count of 0. Dash counts follow the
         // five doubles of their line, so the lines differ in size and can only be read one after
         // the other.
         OdHatchPatternLine line;
         line.angle = .5, line.basePoint = {1, 2}, line.offset = {3, 4}, line.dashes = {5, -6};
         l.setHatchLines({line, {}});
       }),
       Bytes()
           .u32({0x4000})
           .u16({2})
           .f64({.5, 1, 2, 3, 4})
           .u16({2})
           .f64({5, -6, 0, 0, 0, 0, 0})
           .u16({0})},
      {make<OdDgProxyPatternLinkage>([](auto& l) {
         // Asking for a rotation without giving one writes the quaternion 1, 0, 0, 0, which turns
         // nothing.
         l.setHasRotation(true), l.setOffset({1, 2, 3}), l.setAuxValue2(4), l.setAuxWord2(5);
       }),
       Bytes().u32({0x61800}).f64({1, 0, 0, 0, 1, 2, 3, 4}).u16({5})},
      {make<OdDgSeedPointsLinkage>([](auto& l) {
         l.addPoint({1, 2, 3});
       }),
       Bytes().u32({1}).f64({1, 2, 3})},
      {make<OdDgFillColorLinkage>([](auto& l) { l.setColor(5); }), Bytes().u16({8, 0}).u32({5, 0})},
      {make<OdDgGradientFillLinkage>([](auto& l) {
         // A tint of 7 is out of range and is stored as 1. The linkage starts out with two keys,
         // at 0 and 1, though none has been added here.
         l.setAngle(.5), l.setTint(7), l.setAuxFlag(true), l.setMode(l.kSphere);
         // The two upper of the three colour bytes change places in storage, so 0x332211 becomes
         // 0x223311. The lowest byte stays where it is.
         l.setKeyColor(0, 0x332211);
       }),
       Bytes()
           .u16({8, 1})
           .f64({.5, 1, 0})
           .u16({2, 4})
           .u32({2})
           .f64({0})
           .u32({0x223311, 0})
           .f64({1})
           .u32({0xFFFFFF, 0})},
      {make<OdDgTransparencyLinkage>([](auto& l) { l.setTransparency(.25); }),
       Bytes().u16({9, 1}).f64({.25})},
      {make<OdDgInternalMaterialLinkage>([](auto& l) { l.setMaterialId(5), l.setMaterialKind(1); }),
       Bytes().u16({13, 1}).u64({5})},
      {make<OdDgDisplayStyleLinkage>([](auto& l) { l.setDisplayStyleNumber(5); }),
       Bytes().u16({16, 1}).u32({5, 0})},
      {make<OdDgLineStyleModificationLinkage>([](auto& l) {
         // Scale, end width and fraction appear as doubles, with a 0 that no setter gave between
         // the first two. The shift and corner modes have no value of their own and show only in
         // the flag word.
         l.setScale(2), l.setEndWidth(.5), l.setShiftMode(2), l.setFraction(.25),
             l.setCornerMode(2);
         l.setHasMultilineTarget(true), l.setMultilineLines({1, 3});
       }),
       Bytes().u32({0x80001859}).f64({2, 0, .5, .25}).u32({10, 1})},
      {make<OdDgLineStyleModificationLinkage>(
           [](auto& l) { l.setHasMultilineTarget(true), l.setMultilineTarget(3); }),
       Bytes().u32({0x1800, 4, 2})}};
}

std::vector<Case> dimensions() {
  // Bit n of the mask says that value n is present. 0xE has the bits 1, 2 and 3: values 1 and 3
  // are set here, and value 2 is written without having been set, as a 16-bit 0 between two
  // doubles.
  return {{make<OdDgDimensionOverallLinkage>([](auto& l) { l.set(1, 2.5), l.set(3, .5); }),
           Bytes().u16({0, 0}).u32({0, 0xE}).f64({2.5}).u16({0}).f64({.5})},
          {make<OdDgDimensionSegmentLinkage>([](auto& l) { l.set(0, .5), l.set(1, 7); }),
           Bytes().u16({1, 0}).u32({0, 3}).f64({.5}).u32({7})},
          {make<OdDgDimensionPointLinkage>(
               [](auto& l) { l.setHas(2, false), l.setHas(3, false), l.set(1, 7), l.set(4, .5); }),
           Bytes().u16({2}).u32({0x12, 7}).f64({.5})},
          {make<OdDgDimensionSegmentFlagsLinkage>([](auto& l) { l.setFlags(0x24); }),
           Bytes().u16({3, 0}).u32({0x24})},
          {make<OdDgDimensionRefValueLinkage>([](auto& l) { l.setValue(2.5); }),
           Bytes().u16({4, 0}).u32({0, 1}).f64({2.5})},
          {make<OdDgDimensionTextItemLinkage>([](auto& l) {
             l.setSegmentNumber(1), l.setFontNumber(3), l.setPoint({4, 5}), l.setItemText("abc");
             // The justification is the last word of the payload, behind the nested linkage.
             l.setJustification(7);
             // The offset isn't kept among the item's own values but in a text attribute linkage
             // inside the payload. Its size, 32, is written before it: 4 bytes of header, 4 for
             // two words, 4 of flags, 8 for the offset, 8 of overrides and 4 zeros.
             l.setUnderlineOffset(.5);
           }),
           Bytes()
               .u16({5, 0})
               .u32({1, 0})
               .u16({24})
               .u32({3})
               .f64({4, 5, 0, 1, 1, 1})
               .text("abc")
               .u16({32})
               .u32({0x80D4300F})  // a whole linkage
               .u16({4, 0})
               .u32({0x40000})
               .f64({.5})
               .u64({1 << 13 | 1 << 7})
               .zeros(4)
               .u16({7})},
          {make<OdDgDimensionInfoLinkage>([](auto& l) {
             // The length takes two places, mask bits 4 and 5: the double 2.5 and a 16-bit 1. With
             // bit 1 for the value 3 and bit 10 for the word of choices the mask is 0x432. The 16
             // beside the leading 6 is the size of the values, 2 + 8 + 2 + 4.
             l.set(l.kLength, 2.5), l.set(1, 3), l.setChoice(l.kTextLocation, 2);
           }),
           Bytes().u16({6, 16}).u32({0, 0x432}).u16({3}).f64({2.5}).u16({1}).u32({0x100000})},
          {make<OdDgNoteLinkage>([](auto&) {}),
           Bytes().u32({4}).text("Note").u32({0, 0x0020F1A8, 0x501EDA79, 0x001EEC30, 0})},
          {make<OdDgDimensionTextStyleDataLinkage>([](auto& l) {
             // The four bits make 0x10000C01, and only the four values that belong to them are
             // written; the rest of the data leaves no gap.
             l.mask = 1 << 0 | 1 << 10 | 1 << 11 | 1 << 28;
             l.data.fontEntryId = 3, l.data.textOffset = {1, 2}, l.data.justification = 4;
             l.data.overrideFlags = 5;
           }),
           Bytes().u32({0, 0x10000C01, 0, 3}).f64({1, 2}).u16({4}).u64({5})}};
}

// The objects are built anew on each call, so no test sees what another has done to them.
std::vector<Case> all() {
  std::vector<Case> cases;
  for (const auto& part : {dependencies(), elementData(), symbology(), dimensions()})
    cases.insert(cases.end(), part.begin(), part.end());
  return cases;
}

std::string nameOf(const Case& c) { return c.object->isA()->name().toStdString(); }

TEST_F(Linkages, HaveTheirBytesAndComeBack) {
  for (const Case& c : all()) {
    SCOPED_TRACE(nameOf(c));
    // Compared with literal bytes first: a round trip alone would also pass if writing and reading
    // shared the same wrong layout.
    EXPECT_EQ(c.object->getData(), c.payload);
    LinkageMap map;
    map.insert(c.object->getPrimaryId(), c.payload);
    const auto again = LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
    EXPECT_EQ(again->isA(), c.object->isA());
    EXPECT_EQ(again->getData(), c.payload);
  }
}

// Copies the stored bytes, so the result stays valid when the map changes. It can be longer than
// what was inserted, because the map fills payloads up with zeros.
std::vector<uint8_t> payloadOf(const LinkageMap& map, size_t i) {
  const OdByteReader payload = map.all()[i].payload();
  return {payload.data(), payload.data() + payload.size()};
}

// Whatever a linkage has lost or claims, its neighbours arrive and its own bytes stay.
TEST_F(Linkages, DamagedOnesCostOnlyThemselves) {
  // Counts the linkages that came back as proxies. The check at the end shows that the damage
  // really led there and that the comparison inside the loop was reached often.
  int unreadable = 0;
  const auto check = [&unreadable](const Case& c, const Bytes& payload) {
    OdDgLine3d line;
    LinkageMap& map = line.editLinkages();
    map.insert(c.object->getPrimaryId(), payload);
    const std::vector<uint8_t> stored = payloadOf(map, 0);
    line.setThickness(3);
    const auto objects = line.getAllLinkages();
    // The damaged linkage and the thickness must both be there. A failing ASSERT leaves only the
    // lambda, so the remaining damages are still tried.
    ASSERT_GE(objects.size(), 2u);
    for (size_t i = 0; i < objects.size(); ++i) {
      if (objects[i]->isA() != OdDgProxyLinkage::rxClass()) continue;
      ++unreadable;
      // Objects and stored linkages are in the same order, so i means the same one in both.
      EXPECT_EQ(objects[i]->getData(), payloadOf(map, i));
    }
    // None of these steps may stumble over the damaged neighbour. The thickness stays 3 even
    // though the line is scaled by 2. What the filer writes isn't compared; it only has to get
    // through.
    line.convertTo(false);
    line.transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2)));
    EXPECT_EQ(line.getThickness(), 3);
    OdByteWriter out;
    line.writeToFiler(out, OdDgFiler::kFile);
  };
  for (const Case& c : all()) {
    // A damaged thickness linkage would share its id with the neighbour that setThickness() adds,
    // whose value is checked. Linkages without a primary id are left out too.
    if (c.object->isA() == OdDgThicknessLinkage::rxClass() || !c.object->getPrimaryId()) continue;
    // Goes through the payload by 16-bit words. For the 12 bytes of a B-rep linkage that is 0 to
    // 10: six cuts, from nothing to 10 bytes, and six spoilt words. The complete payload isn't
    // among the cuts, and at + 1 stays inside.
    for (size_t at = 0; at + 2 <= c.payload.size(); at += 2) {
      SCOPED_TRACE(nameOf(c) + " " + std::to_string(at));
      Bytes cut = c.payload, wrong = c.payload;
      cut.resize(at);
      // Turns a 16-bit count into 65535 and, at the upper end of a double, the value into a NaN.
      wrong[at] = wrong[at + 1] = 0xFF;
      check(c, cut);
      check(c, wrong);
    }
  }
  EXPECT_GT(unreadable, 100);
}

TEST_F(Linkages, TellTheirClassByWhatTheyHold) {
  // The id alone doesn't settle the class. 0x7D28 occurs with a symbol pattern, a cross pattern
  // and one that can't be read, told apart by the flags and the length of what follows. Whatever
  // fits no class becomes a proxy, as does the unknown id 0x1234.
  const struct {
    uint16_t id;
    Bytes payload;
    OdRxClass* type;
  } cases[] = {
      {0x56D0, Bytes().u16({0, 0, 0x1D00, 0}), OdDgProxyLinkage::rxClass()},  // roots of kind 7
      {0x56D3, Bytes().u32({5, 0, 0}), OdDgBitMaskLinkage::rxClass()},
      {0x7D28, Bytes().u32({0x21}).f64({1}), OdDgSymbolPatternLinkage::rxClass()},
      {0x7D28, Bytes().u32({0x5}).f64({1, 2}), OdDgCrossPatternLinkage::rxClass()},
      {0x7D28, Bytes().u32({0x800}).f64({1, 0, 0, 0}), OdDgProxyLinkage::rxClass()},
      {0x0041, Bytes().u16({8, 0}), OdDgProxyLinkage::rxClass()},  // a colour needs more
      {0x0041, Bytes().u16({10, 0}).u64({0}), OdDgProxyLinkage::rxClass()},
      {0x56DE, Bytes().u16({0xFFFF}), OdDgProxyLinkage::rxClass()},
      {0x562E, Bytes().u32({4}).text("Note").zeros(24), OdDgProxyLinkage::rxClass()},
      {0x3948, Bytes().u16({0x0F80, 1}).u32({1, 0}), OdDgProxyLinkage::rxClass()},
      {0x3948, Bytes().u16({0x0F81, 1}).u32({0x80000000, 0}), OdDgProxyLinkage::rxClass()},
      {0x522E, Bytes().u16({1, 1}), OdDgBrepLinkage::rxClass()},
      {0x5751, Bytes().u16({1, 0}).u32({100}), OdDgProxyLinkage::rxClass()},
      {0x1234, Bytes().u32({1}), OdDgProxyLinkage::rxClass()}};
  for (const auto& c : cases) {
    LinkageMap map;
    map.insert(c.id, c.payload);
    const auto linkage = LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
    EXPECT_EQ(linkage->isA(), c.type) << linkage->isA()->name().toStdString();
    // Holds for proxies as well, which must go back to the file under the id they came with.
    EXPECT_EQ(linkage->getPrimaryId(), c.id);
  }
}

// Associations of unknown types go back with everything that they hold, as do single odd values.
TEST_F(Linkages, CarryWhatTheyDontUnderstand) {
  Bytes b;
  // One root of 40 bytes in the usual layout, but of type 9, which none of the association classes
  // above has.
  b.u16({0, 0, 0x0900, 1}).u8({9, 1, 2, 3, 4, 5, 6, 7}).u64({7, 8}).f64({1.5, 2.5});
  LinkageMap map;
  map.insert(0x56D0, b);
  const OdSmartPtr<OdDgDepLinkageAssocPoint> link =
      LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
  // An unknown type is reported as 0, although the 9 is kept for writing.
  EXPECT_EQ(link->getRoot(0)->getType(), 0);
  // Only the first id counts as an element. The 8 lies where associations with one element have
  // their attachment.
  EXPECT_EQ(link->getElementIds(), std::vector<uint64_t>{7});
  EXPECT_EQ(link->getData(), b);
  // There is one root, so index 1 is past the end and has to throw.
  EXPECT_THROW(link->getRoot(1), OdError);

  // A divisor of 0 can't be meant.
  map.clear();
  // The type byte and 39 zeros are exactly one root of type 1, with numerator and divisor both 0.
  // The divisor is read as 1, which keeps the fraction defined.
  map.insert(0x56D0, Bytes().u16({0, 0, 0x0900, 1}).u8({1}).zeros(39));
  const auto linear = LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
  EXPECT_EQ(
      OdDgLinearAssociation::cast(OdDgDepLinkageAssocPoint::cast(linear)->getRoot(0))->divisor, 1);
}

// Decodes a payload the way stored data is decoded. Where several classes share an id, as the
// patterns do, the payload has to be one that selects T.
template <class T>
OdSmartPtr<T> read(const Bytes& payload) {
  LinkageMap map;
  map.insert(T::kPrimaryId, payload);
  return LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
}

TEST_F(Linkages, StringsHaveSeveralForms) {
  // Without a mark each byte is a character. After FF FD, FF FE or FF F1 there are two bytes for
  // each, unless FF FE is followed by 1, 0, which announces single bytes again. FF F0 is no mark,
  // so it is text itself: ÿ and ð.
  const std::pair<Bytes, const char*> cases[] = {{Bytes(), ""},
                                                 {Bytes().u8({0xFF, 0xFD}), ""},
                                                 {Bytes().text("AB"), "AB"},
                                                 {Bytes().u8({0xFF, 0xFE, 'A', 0, 'B', 0}), "AB"},
                                                 {Bytes().u8({0xFF, 0xF1, 'A', 0, 'B', 0}), "AB"},
                                                 {Bytes().u8({0xFF, 0xFE, 1, 0, 'A', 'B'}), "AB"},
                                                 {Bytes().u8({0xFF, 0xF0}), "ÿð"}};
  for (const auto& [stored, text] : cases) {
    // The string id 1 and the number of bytes, marks included, precede the text.
    Bytes payload = Bytes().u32({1, uint32_t(stored.size())});
    payload.insert(payload.end(), stored.begin(), stored.end());
    EXPECT_EQ(read<OdDgStringLinkage>(payload)->getString(), OdString::fromUtf8(text));
  }
}

TEST_F(Linkages, GradientsGetKeysAtBothEnds) {
  using Keys = std::vector<std::pair<double, uint32_t>>;
  // Without keys there are black at 0 and white at 1. A single key at 0 gets a partner at 1 made
  // from the tint, .5 * 255 = 127 or 0x7F for each channel. Otherwise a missing end copies its
  // nearest key. A position beyond 1, as in the last case, discards all stored keys in favour of
  // the default pair.
  const std::pair<Keys, Keys> cases[] = {
      {{}, {{0, 0}, {1, 0xFFFFFF}}},
      {{{0, 0xFF}}, {{0, 0xFF}, {1, 0x7F7F7F}}},  // fades to its tint
      {{{.5, 0xFF}}, {{0, 0xFF}, {.5, 0xFF}, {1, 0xFF}}},
      {{{.25, 1}, {.75, 2}}, {{0, 1}, {.25, 1}, {.75, 2}, {1, 2}}},
      {{{0, 1}, {1.5, 2}}, {{0, 0}, {1, 0xFFFFFF}}}};
  for (const auto& [stored, expected] : cases) {
    Bytes payload = Bytes().u16({8, 1}).f64({0, .5, 0}).u16({uint16_t(stored.size()), 1}).u32({0});
    // These colours use the lowest byte only, which storage leaves in place, so they can be
    // written unswapped.
    for (const auto& [position, color] : stored) payload.f64({position}).u32({color, 0});
    const auto linkage = read<OdDgGradientFillLinkage>(payload);
    Keys keys;
    for (const auto& k : linkage->keys()) keys.push_back({k.position, k.color});
    EXPECT_EQ(keys, expected);
    // Only the cases with one key go on, since reading has added keys to them.
    if (stored.size() != 1) continue;
    // What was read, and what is changed, lasts.
    const auto again = [&linkage] {
      return read<OdDgGradientFillLinkage>(Bytes{linkage->getData()})->keys();
    };
    EXPECT_EQ(again().size(), expected.size());
    // Key 1 is the added one in the first of these cases and the stored one at .5 in the second;
    // both have to take a new colour.
    linkage->setKeyColor(1, 0x123456);
    EXPECT_EQ(again().at(1).color, 0x123456u);
  }
}

// Shaped as other programs write them.
TEST_F(Linkages, AreWrittenAnewWithAllThatTheyHeld) {
  // Each payload holds something that the cases above don't produce: a thickness that begins with
  // 2 instead of 0, a 7 behind the doubles where a new array has 0, other pattern flags, and a
  // dimension value under mask bit 7.
  const std::pair<uint16_t, Bytes> cases[] = {
      {OdDgThicknessLinkage::kPrimaryId, Bytes().u32({2}).f64({1.5})},
      {OdDgDoubleArrayLinkage::kPrimaryId, Bytes().u32({1, 1}).f64({2.5}).u32({7})},
      {OdDgPatternLinkage::kPrimaryId, Bytes().u32({0x500003}).f64({1, .5, 3})},
      {OdDgDimensionLinkage::kPrimaryId,
       Bytes().u16({1, 0}).u32({0, 0x83}).f64({1}).u32({2}).f64({3})}};
  for (const auto& [id, payload] : cases) {
    LinkageMap map;
    map.insert(id, payload);
    const auto linkage = LinkageFactoryMap::createLinkage(map.all()[0], nullptr);
    // A proxy would hand back its bytes unchanged and make the comparison below meaningless.
    EXPECT_FALSE(OdDgProxyLinkage::cast(linkage)) << id;
    std::vector<uint8_t> written = linkage->getData();
    written.resize(payloadOf(map, 0).size());  // with the zeros that fill it up
    EXPECT_EQ(written, payloadOf(map, 0)) << id;
  }
}

TEST_F(Linkages, TheSlantOfADimensionLiesBetweenItsOtherValues) {
  const auto with = [](double slant) {
    // Mask 0x1F announces five values: 7 and 1 as doubles, a 16-bit 2, the slant, and 9.
    return Bytes().u16({0, 0}).u32({0, 0x1F}).f64({7, 1}).u16({2}).f64({slant, 9});
  };
  const auto overall = read<OdDgDimensionOverallLinkage>(with(.5));
  EXPECT_EQ(overall->get(overall->kSlantAngle), .5);
  // Only the eight bytes of the slant may change; the values on both sides have to stay where they
  // are.
  overall->set(overall->kSlantAngle, .25);
  EXPECT_EQ(overall->getData(), with(.25));
}

TEST_F(Linkages, MoreRootsThanOneCanCountAreNotLost) {
  OdDgDepLinkageElementIdV full;
  // The roots are counted in a 16-bit word, and this fills the linkage to its limit. The loop
  // variable is wider than that word, so it can pass the limit and end the loop.
  for (uint64_t id = 1; id <= full.kMaxRoots; ++id) full.appendRoot({id, 0});
  const auto component = OdDgNamedGroupComponent::createObject();
  // Has to come before the next root is appended, while the linkage can still be written.
  component->addLinkage(&full);
  full.appendRoot({70000, 0});
  // With one root too many, writing throws instead of storing a count that has wrapped round.
  EXPECT_THROW(full.getData(), OdError);

  OdDgNamedGroupHeader group;
  group.components()->append(component);
  // The group's only component is full, and yet the new member is accepted and counted, without
  // the error that the single linkage gave.
  EXPECT_TRUE(group.addMember({{70000}}));
  EXPECT_EQ(group.getMemberCount(), full.kMaxRoots + 1);
}

// Needs no fixture: the record and the map are used on their own. Nearly every field gets a
// different value, so that two swapped ones would show.
TEST(TextAttributes, LieInTheirOrder) {
  TextExtendedPropertiesData t;
  t.flags = 0x8F0D, t.secondWord = 7, t.extFlags = 0x6F0001;
  t.characterSpacing = 1, t.slant = .5, t.underlineOffset = 2, t.offset = {3, 4}, t.codePage = 1251;
  // Of such a triple the last member is stored first: {6, 7, 8} lies in the record as 8, 6, 7. The
  // same goes for the underline and the overline.
  t.bigFont = 5, t.backgroundBorder = {6, 7, 8}, t.backgroundPaddingX = 9,
  t.backgroundPaddingY = 10;
  t.backgroundFillColor = 11, t.overlineOffset = 12, t.textStyleId = 13, t.underline = {14, 15, 16};
  // The 64-bit overrides are written with the low half first, as 1 and then 2.
  t.overline = {17, 18, 19}, t.extLength = 20, t.styleOverrides = 0x200000001, t.color = 21;
  const Bytes expected = Bytes()
                             .u16({0x8F0D, 7})
                             .u32({0x6F0001})
                             .f64({1, .5, 2, 3, 4})
                             .u32({1251, 5, 8, 6, 7})
                             .f64({9, 10})
                             .u32({11})
                             .f64({12})
                             .u32({13, 16, 14, 15, 19, 17, 18})
                             .f64({20})
                             .u32({1, 2, 21});
  LinkageMap map;
  t.save(map);
  std::vector<uint8_t> stored = payloadOf(map, 0);
  // Drops the zeros that the map may have added at the end.
  stored.resize(expected.size());
  EXPECT_EQ(stored, expected);

  // Of a record that ends too early, the flags and the values before its end count.
  for (size_t size = 0; size < expected.size(); size += 4) {
    TextExtendedPropertiesData cut;
    // The flags lie in the first 4 bytes, so only the empty record lacks them. The code page
    // begins at 4 + 4 + 5 * 8 = 48 and ends at 52; a shorter record leaves it at 0, although its
    // flag may have been read.
    cut.read(OdByteReader(expected.data(), size));
    EXPECT_EQ(cut.has(cut.kUnderline), size >= 4) << size;
    EXPECT_EQ(cut.codePage, size >= 52 ? 1251u : 0u) << size;
  }

  // Nothing to say, no linkage.
  TextExtendedPropertiesData().save(map);
  // The map still held the linkage saved above, so saving empty data has to remove it, not merely
  // add nothing.
  EXPECT_TRUE(map.isEmpty());
}

TEST_F(Linkages, DimensionSettingsKeepEachOtherInStep) {
  using Info = OdDgDimensionInfoLinkage;
  // The usual value isn't 0 for each choice: a note terminator starts at 1 and a note orientation
  // at 2, so the stored bits differ from the value that is returned.
  const struct {
    Info::Choice choice;
    std::vector<int> values;  // the first one is usual
  } choices[] = {{Info::kLabelLineMode, {0, 1, 2, 3, 4, 5, 6, 7}},
                 {Info::kNoteFrame, {0, 1, 2, 3}},
                 {Info::kNoteTerminator, {1, 0, 2, 3, 4}},
                 {Info::kNoteOrientation, {2, 0, 1}},
                 {Info::kBAlign, {0, 1, 2}},
                 {Info::kNoteLeftAttachment, {1, 0, 2, 3, 4, 5, 6, 7}},
                 {Info::kNoteRightAttachment, {1, 0, 2, 3, 4, 5, 6, 7}},
                 {Info::kTextLocation, {1, 2, 3}},
                 {Info::kBRange, {0, 4, 5, 6, 7, 8, 9, 10}},
                 {Info::kFitMode, {0, 1, 7}}};
  for (const auto& c : choices)
    for (int value : c.values) {
      Info info;
      EXPECT_EQ(info.getChoice(c.choice), c.values[0]) << c.choice;
      // A bit that belongs to none of these choices; it has to survive setChoice().
      info.setFlag(Info::kWordB, 15, true);
      info.setChoice(c.choice, value);
      EXPECT_EQ(info.getChoice(c.choice), value) << c.choice;
      EXPECT_TRUE(info.getFlag(Info::kWordB, 15));
    }

  // Mask 0x2800 has the bits 11 and 13: a 32-bit 7 and then the scale, 12 bytes together. The 7
  // must be passed over correctly for the scale to be found.
  const auto scaled = read<Info>(Bytes().u16({6, 12}).u32({0, 0x2800, 7}).f64({2.5}));
  EXPECT_EQ(scaled->get(Info::kScale), 2.5);

  // Both bits of a choice at once.
  const auto both = read<Info>(Bytes().u16({6, 4}).u32({0, 0x400, 3 << 3 | 3 << 20}));
  // Note orientation has the bits 3 and 4, text location 20 and 21. With both set the first reads
  // as 0, and the second as 2, the same as bit 20 alone.
  EXPECT_EQ(both->getChoice(Info::kNoteOrientation), 0);
  EXPECT_EQ(both->getChoice(Info::kTextLocation), 2);

  Info info, copy;
  EXPECT_TRUE(info.isEmpty());
  info.set(Info::kLength, 2.5);
  info.set(Info::kScale, 3);
  // The length gives bits 4 and 5 and the scale bit 13. Bit 10 is there as well, because setting
  // the scale also touches the word of flags and choices.
  EXPECT_EQ(info.getMask(), 0x2430u);
  copy.copyFrom(&info);
  EXPECT_EQ(copy.getData(), info.getData());
  // A length of 0 counts as no length and takes both of its bits away. The scale is removed by
  // setHas() instead, and the flag word has to go with it for the linkage to be empty.
  info.set(Info::kLength, 0);
  info.setHas(Info::kScale, false);
  EXPECT_TRUE(info.isEmpty());
  // Settings can only be copied from the same class of dimension linkage; another one throws.
  EXPECT_THROW(info.copyFrom(odNew<OdDgDimensionOverallLinkage>().get()), OdError);
}

TEST_F(Linkages, DimensionsCarryTheirTextStyle) {
  OdDgTextStyleTableRecord style;
  style.setFontEntryId(3);
  style.setHeight(20);
  style.setUnderlineOffset(.5);
  style.setBold(true);
  style.setUnderline(true);

  OdDgDimensionTextStyleDataLinkage linkage;
  // With false the whole style is taken over, height and underline included.
  linkage.setFromTextStyle(style, false);
  const auto whole = linkage.createTextStyle(nullptr);
  EXPECT_EQ(whole->getName(), "DimensionTextStyle");
  EXPECT_EQ(whole->getFontEntryId(), 3u);
  EXPECT_EQ(whole->getHeight(), 20);
  EXPECT_TRUE(whole->getUnderline());

  // With true the height and the underline are left out, while the underline offset and bold
  // remain. The same linkage is used again, so this also shows that the values of the first call
  // are dropped.
  linkage.setFromTextStyle(style, true);
  const auto rest = linkage.createTextStyle(nullptr);
  EXPECT_EQ(rest->getHeight(), 0);
  EXPECT_EQ(rest->getUnderlineOffset(), .5);
  EXPECT_TRUE(rest->getBold());
  EXPECT_FALSE(rest->getUnderline());
}

TEST_F(Linkages, TheTextStyleOfADimensionFollowsItIntoAnotherDesign) {
  // Shifts each kind of reference by its own amount, so that the result tells how a value was
  // treated: colours by 100, table entries by 1000 times the number of the table.
  struct : OdDgReferenceVisitor {
    void element(uint64_t&) override {}
    void model(uint32_t&) override {}
    void color(uint32_t& index) override { index += 100; }
    void record(int table, uint32_t& entryId) override { entryId += 1000 * uint32_t(table); }
  } translate;
  OdDgDimensionTextStyleDataLinkage linkage;
  TextStyleData& d = linkage.data;
  linkage.mask = 0x2BF78002;
  // There is no flag for the overline here, so its values 30, 31 and 32 must stay as they are.
  d.textFlags = d.kBackground | d.kUnderlineSymbology | d.kColorFlag;
  d.bigFontEntryId = 1, d.backgroundFillColor = 2, d.color = 3;
  d.backgroundBorder = {10, 11, 12}, d.underline = {20, 21, 22}, d.overline = {30, 31, 32};
  OdDgLine3d owner;
  owner.addLinkage(&linkage);
  // Must run before the data below is changed. That data belongs to the local linkage, which then
  // serves as the expected result for the one held by the line.
  owner.collectLinkageReferences(translate);

  // The big font is an entry of table 2, so 1 becomes 2001. Both colours move by 100.
  d.bigFontEntryId = 2001, d.backgroundFillColor = 102, d.color = 103;
  // In a triple the first member is an entry of table 7 and the last a colour, so 10 becomes 7010
  // and 12 becomes 112. The middle one refers to nothing and stays.
  d.backgroundBorder = {7010, 11, 112}, d.underline = {7020, 21, 122};
  EXPECT_EQ(owner.getAllLinkages()[0]->getData(), linkage.getData());
}

TEST_F(Linkages, TextsOfDimensionsGoWithoutAColorOrStyleOfTheirOwn) {
  const auto item = odNew<OdDgDimensionTextItemLinkage>();
  item->setTextStyleId(4), item->setTextColor(5);
  // Setting the values has switched on the flags that make them count.
  EXPECT_TRUE(item->getTextStyleFlag() && item->getColorFlagOverride());
  EXPECT_EQ(item->getTextColor(), 5u);
  // A style id of 0 clears its flag by itself. The colour is given up through its flag, after
  // which it reads as 0.
  item->setTextStyleId(0), item->setColorFlag(false);
  EXPECT_FALSE(item->getTextStyleFlag());
  EXPECT_EQ(item->getTextColor(), 0u);
}

TEST_F(Linkages, TextsOfDimensionsAreCopiedWhole) {
  const auto item = odNew<OdDgDimensionTextItemLinkage>(),
             copy = odNew<OdDgDimensionTextItemLinkage>();
  // The underline offset lives in the nested linkage, so comparing the bytes shows that this part
  // is copied along with the item's own values.
  item->setItemText("abc"), item->setSegmentNumber(2), item->setUnderlineOffset(.5);
  copy->copyFrom(item.get());
  EXPECT_EQ(copy->getData(), item->getData());
}

}  // namespace
