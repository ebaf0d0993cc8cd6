// XAttributes as files hold them, and the XML that many are made of.
#include <gtest/gtest.h>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/detailing/OdDgDetailingSymbol.h"
#include "dgn/source/itemtypes/OdDgColorBook.h"
#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"
#include "dgn/source/xattributes/OdDgDetailingSymbolXAttribute.h"
#include "dgn/source/xattributes/OdDgSectionClipXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/dgn.h"

namespace {

struct XAttributes : testing::Test {
  DgnModule module;
};

std::vector<uint8_t> written(OdDgXAttribute& x) {
  OdByteWriter out;
  x.writeData(out);
  return out.bytes;
}

// Goes the way of a file entry: the class map picks a class by handler id. Both ids must survive,
// even when the payload can't be read and a proxy takes its place.
OdDgXAttributePtr read(uint32_t handlerId, const std::vector<uint8_t>& payload) {
  XAttributeSetEntry entry;
  entry.handlerId = handlerId;
  entry.xAttributeId = 5;
  for (uint8_t b : payload) entry.payload.append(b);
  const auto x = XAttributeClassMap::createXAttribute(entry, nullptr);
  EXPECT_EQ(x->getHandlerId(), handlerId);
  EXPECT_EQ(x->getXAttributeId(), 5u);
  return x;
}

template <class T, class Fill>
OdDgXAttributePtr make(Fill fill) {
  const auto x = odNew<T>();
  fill(*x);
  return x;
}

TEST_F(XAttributes, HaveTheirBytesAndComeBack) {
  // The 8 is the length of the text in bytes: three letters and the closing zero, at two bytes
  // each.
  const Bytes abc = Bytes().u32({1, 8}).u16({'a', 'b', 'c', 0});
  const struct {
    OdDgXAttributePtr object;
    Bytes payload;
  } cases[] = {{make<OdDgExtendedElementTypeXAttribute>(
                    [](auto& x) { x.setElementHandlerId(2), x.setElementHandlerData(3); }),
                Bytes().u32({2, 3})},
               {make<OdDgTextFieldXAttribute>([](auto& x) {
                  x.setData({1, 2, 3});
                }),
                Bytes().u8({1, 2, 3})},
               {make<OdDgItemLibNameXAttribute>([](auto& x) { x.setString("abc"); }), abc},
               {make<OdDgItemLibVersionXAttribute>([](auto& x) { x.setString("abc"); }), abc},
               {make<OdDgItemLibProviderXAttribute>([](auto& x) { x.setString("abc"); }), abc},
               {make<OdDgSectionClipDataExtXAttribute>([](auto& x) {
                  x.setVector1({1, 2, 3});
                }),
                Bytes().f64({1, 2, 3, 1, 0, 0})},
               {make<OdDgClipVolumeSettingsXAttribute>([](auto& x) { x.setStyleValue(1, 4); }),
                Bytes().add<int32_t>({0, 1, -1, 1, 4, 0, -1, 6, -1})}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.object->isA()->name().toStdString());
    EXPECT_EQ(written(*c.object), c.payload);
    const auto again = read(c.object->getHandlerId(), c.payload);
    EXPECT_EQ(again->isA(), c.object->isA());
    EXPECT_EQ(written(*again), c.payload);
    // Cut short, its bytes stay.
    for (size_t size = 0; size < c.payload.size(); ++size) {
      // Tries each shorter length, down to no bytes at all. A payload of three bytes is read with
      // 0, 1 and 2 of them, and writing must give back just those.
      const std::vector<uint8_t> cut(c.payload.begin(), c.payload.begin() + long(size));
      EXPECT_EQ(written(*read(c.object->getHandlerId(), cut)), cut) << size;
    }
  }
}

TEST_F(XAttributes, AnElementKeepsItsOwnBesideThoseItCopies) {
  // Each triple is a handler id, a number and one byte of content. Proxies carry them, so these
  // small handler ids need no class of their own.
  const auto lineWith = [](std::initializer_list<std::array<uint8_t, 3>> kindNumberAndContent) {
    const auto line = OdDgLine3d::createObject();
    for (const auto& [kind, number, content] : kindNumberAndContent) {
      OdDgProxyXAttribute x(kind);
      x.setXAttributeId(number);
      x.setData({content});
      line->addXAttribute(&x);
    }
    return line;
  };
  const auto source = lineWith({{1, 1, 'a'}, {2, 1, 'b'}}),
             target = lineWith({{1, 1, 'c'}, {1, 2, 'd'}, {2, 1, 'b'}, {3, 1, 'e'}});
  for (int again = 0; again < 2; ++again) {
    // The copied 1.1=a displaces the target's 1.1=c, which moves to the next number of its kind,
    // 3, after 1.2. 2.1=b is the same on both sides and is held once. The second round must change
    // nothing, since 1.1 then agrees with the source.
    target->copyFrom(source);
    QStringList held;
    for (const XAttributeSetEntry& e : target->xAttributes()->entries())
      held << odFormat("%u.%u=%c", e.handlerId, e.xAttributeId, e.payload[0]);
    EXPECT_EQ(held.join(' '), "1.1=a 2.1=b 1.2=d 3.1=e 1.3=c");
  }
  EXPECT_EQ(source->getAllXAttributes().size(), 2u);
}

TEST_F(XAttributes, SectionClipsAreStoredTurned) {
  // The first number has bit 4 set (0x10), which getFlag(4) finds. The last nine values are a
  // quarter turn about the x axis, yet the rotation is read as the identity: reading takes this
  // turn out, and writing has to put it back for the second read to agree.
  const Bytes payload = Bytes().u32({0x10, 2}).f64({1, 2, 3, 4, 1, 0, 0, 0, 0, 1, 0, -1, 0});
  const OdSmartPtr<OdDgSectionClipDataXAttribute> clip = read(0x006D0000, payload);
  EXPECT_TRUE(clip->getFlag(4));
  EXPECT_EQ(clip->getClipDistance3(), 3);
  EXPECT_TRUE(clip->getRotation().isEqualTo(OdGeMatrix3d(), 1e-12));
  const OdSmartPtr<OdDgSectionClipDataXAttribute> again = read(0x006D0000, written(*clip));
  EXPECT_TRUE(again->getRotation().isEqualTo(OdGeMatrix3d(), 1e-12));
}

TEST_F(XAttributes, DetailingSymbolsHoldOneOfTwoSets) {
  OdDgDetailingSymbolXAttribute symbol;
  EXPECT_EQ(written(symbol), Bytes().u32({1}).u16({1}));
  symbol.setSymbolFlag(4, true);
  symbol.setSymbolWord(1, 7);
  symbol.setSymbolWord(0, 8);
  symbol.setSymbolValue(2.5);
  // The mask 0x17 is the 1 of a new symbol plus 0x02, 0x04 and 0x10 for the two words and the
  // value. Flag 4 goes into the second number, 1 + 0x10. The order of writing is fixed: word 1,
  // value, word 0, although word 0 was set before the value.
  EXPECT_EQ(written(symbol), Bytes().u32({0x17}).u16({0x11}).u32({7}).f64({2.5}).u32({8}));
  symbol.setDataKind(symbol.kViewData);
  symbol.setAnnotationScale(1);
  // Changing the kind drops the first set with its bits and flag 4. The other set brings 0x08,
  // 0x20 and 0x40, which with the remaining 1 make 0x69.
  EXPECT_EQ(written(symbol), Bytes().u32({0x69}).u16({1}).f64({5000}).u16({15}).f64({-1}));
}

TEST_F(XAttributes, PackedTextAndWhatCantBeUnpacked) {
  const Bytes stored = Bytes().u32({2, 8}).u16({'<', 'a', '/', '>'});
  const OdSmartPtr<OdDgMaterialXAttribute> material = read(0x57080000, stored);
  EXPECT_EQ(material->getXmlString(), "<a/>");
  const std::vector<uint8_t> packed = written(*material);
  // Text that came in plain, marked 2, goes out packed and marked 3. Both forms must give the same
  // string.
  EXPECT_EQ(OdByteReader(packed).u32(), 3u);
  EXPECT_EQ(OdSmartPtr<OdDgMaterialXAttribute>(read(0x57080000, packed))->getXmlString(), "<a/>");

  Bytes damaged = stored;
  // The length now claims 9 bytes where 8 follow. A proxy then holds the payload, so that it can
  // be written back unchanged.
  damaged[4] = 9;
  const OdDgXAttributePtr proxy = read(0x57080000, damaged);
  EXPECT_EQ(proxy->isA(), OdDgProxyXAttribute::rxClass());
  EXPECT_EQ(written(*proxy), damaged);
  EXPECT_EQ(read(0x58660000, stored)->isA(), OdDgDisplayStyleExtXAttribute::rxClass());
}

TEST_F(XAttributes, ColorsHaveNames) {
  OdDgColorBookXAttribute book;
  book.addEntry({OdString::fromUtf8("Rosé"), 0x332211});
  book.addEntry({"Ink", 0});
  const OdSmartPtr<OdDgColorBookXAttribute> again = read(0x57040000, written(book));
  ASSERT_EQ(again->getEntryCount(), 2u);
  EXPECT_EQ(again->getEntry(0).name, OdString::fromUtf8("Rosé"));
  EXPECT_EQ(again->getEntry(0).color, 0x332211u);

  OdDgTrueColorXAttribute colors;
  // The entry with two numbers is skipped, and one good colour is enough for success. Text without
  // a colour fails below and leaves the earlier list alone.
  EXPECT_TRUE(
      colors.setXmlString("<ExtendedColors><Entry Color=\"(1,2,3)\"/><Entry Color=\"(1,2)\"/>"
                          "</ExtendedColors>"));
  EXPECT_FALSE(colors.setXmlString("<ExtendedColors/>"));
  EXPECT_EQ(colors.getColors(), std::vector<OdCmColor>{OdCmColor::rgb(1, 2, 3)});
}

TEST_F(XAttributes, NewOnesGetTheNextNumberOfTheirKind) {
  OdDgXAttributeSet set;
  const auto add = [&set](uint32_t handlerId, uint32_t number) {
    XAttributeSetEntry e;
    e.handlerId = handlerId;
    e.xAttributeId = number;
    set.addEntry(e);
    return set.entries().back().xAttributeId;
  };
  EXPECT_EQ(add(1, 0), 0u);
  EXPECT_EQ(add(1, 0), 1u);
  EXPECT_EQ(add(1, 5), 5u);
  EXPECT_EQ(add(2, 0), 0u);
  // A taken number is replaced by the highest of its kind plus one: after 0, 1 and 5 comes 6, and
  // the gap from 2 to 4 stays open.
  EXPECT_EQ(add(1, 0), 6u);
  set.removeEntries(1);
  EXPECT_EQ(set.entries().size(), 1u);
  EXPECT_EQ(add(1, 0), 0u);
}

TEST(XmlPropertyList, KeepsWhatAnElementHolds) {
  const OdString xml = OdString::fromUtf8(
      "<Root Size=\"1.5\"><Flag>On</Flag><Box Kind=\"ä&lt;\">text</Box><Empty /></Root>\r\n");
  OdDgXmlPropertyList list = readXmlPropertyList(xml);
  EXPECT_EQ(writeXmlPropertyList(list), xml);
  EXPECT_EQ(list.name, "Root");
  EXPECT_EQ(list.findProperty("Size")->getDoubleValue(), 1.5);
  EXPECT_EQ(list.findProperty("Size")->getIntValue(), 1);
  const OdDgXmlProperty& flag = *list.findProperty("Flag");
  EXPECT_TRUE(flag.getBoolValue("on", "off"));
  // With true as the third argument case matters, and "On" no longer passes for "on".
  EXPECT_FALSE(flag.getBoolValue("on", "off", true));
  // "On" fits both words when case is ignored, and the word for false wins.
  EXPECT_FALSE(flag.getBoolValue("on", "On"));
  EXPECT_EQ(list.findProperty("Box")->getList().getValue(list.kText), "text");

  // The third argument takes the property out of the list, so the next call finds no Size and
  // answers with its default.
  EXPECT_EQ(list.getProperty("Size", "3", true).getValue(), "1.5");
  EXPECT_EQ(list.getProperty("Size", "3").getValue(), "3");
  list.insertProperty({"Place", OdGePoint2d(1.5, -2)}, 0);
  EXPECT_EQ(list.getAt(0).getValue(), "1.500000, -2.000000");
  EXPECT_EQ(list.getAt(0).getPoint2dValue(), OdGePoint2d(1.5, -2));
  // A value equal to the default is not stored, and the property that was there is removed.
  list.setPropertyUnlessDefault({"Place", "usual"}, "usual");
  EXPECT_FALSE(list.hasProperty("Place"));
  // With Size and Place gone, Flag, Box and Empty remain at 0 to 2.
  EXPECT_THROW(list.getAt(3), OdError);

  list.mergeProperty(OdDgXmlProperty(readXmlPropertyList("<Box Kind=\"b\" Size=\"2\"/>")));
  EXPECT_EQ(writeXmlPropertyList(list.findProperty("Box")->getList()),
            "<Box Kind=\"b\" Size=\"2\">text</Box>\r\n");
  EXPECT_TRUE(readXmlPropertyList("<a><b></a>").items.empty());
  // Nesting this deep must end in an empty list; a reader that called itself for each level could
  // run out of stack.
  EXPECT_TRUE(readXmlPropertyList(OdString("<a>").repeated(100000)).items.empty());
}

}  // namespace
