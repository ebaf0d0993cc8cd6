// Binary XML and trees of links: their bytes, bad ones, and those of real files.
#include <QStringList>
#include <algorithm>
#include <tuple>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"
#include "dgn/source/xattributes/OdDgLinkTree.h"
#include "dgn/source/xattributes/OdDgMatProjectionXAttribute.h"
#include "dgn/source/xattributes/OdDgRasterClipXAttribute.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheXAttribute.h"
#include "dgn/source/xattributes/cache/OdDgShapeCacheActions.h"
#include "tests/dgn/elements/Bytes.h"
#include "tests/support/newDesign.h"
#include "tests/support/samples.h"

namespace {

using Payloads = NewDesign;

// Puts the value alone into a root node, where it is item 0. The rest of the document is the same
// for all values, so two documents differ only if their values do.
std::vector<uint8_t> documentOf(const OdDgBECXMLVariant& value) {
  OdDgBinXMLNode root("Door");
  root.addValue(OdDgBinXMLValue("Width", value));
  OdDgBinXMLData data;
  data.setRootNode(root);
  OdByteWriter out;
  data.writeBinary(out);
  return out.bytes;
}

TEST_F(Payloads, ValuesOfBinaryXmlHaveTheirBytesAndComeBack) {
  // The time counts steps of 100 ns: the 43,200,000 ms since midnight become 432,000,000,000 on
  // top of the number for the day. The color has its lowest byte first, 0x11 of 0x332211. A list
  // of numbers has the type code of its items and their count, and a text has its length before
  // it, so the 2 ahead of "cd" is the length of "cd".
  const std::pair<OdDgBECXMLVariant, Bytes> cases[] = {
      {int16_t(-2), Bytes().u8({0x10, 0xF2}).u16({0xFFFE})},
      {int32_t(70000), Bytes().u8({0x10, 0xF3}).u32({70000})},
      {int64_t(1) << 40, Bytes().u8({0x10, 0xF4}).u64({uint64_t(1) << 40})},
      {0.9, Bytes().u8({0x10, 0xF7}).f64({0.9})},
      {OdGePoint3d(1, 2, 3), Bytes().u8({0x10, 0xF9}).f64({1, 2, 3})},
      // Noon of 1 January 1970.
      {OdTimeStamp{2440588, 43200000}, Bytes().u64({621355968000000000 + 432000000000})},
      {OdDgBECXMLColor{OdDgBECXMLColor::kRgb, 0x332211, 0, 0, {}, 0, 0, {}, {}},
       Bytes().u8({0, 0x11, 0x22, 0x33}).zeros(8)},
      {std::vector<int16_t>{1, -2}, Bytes().u8({0xF2, 2}).u16({1, 0xFFFE})},
      {std::vector<OdString>{"ab", "cd"}, Bytes().u8({2}).text("cd")}};
  for (const auto& [value, bytes] : cases) {
    const std::vector<uint8_t> document = documentOf(value);
    // The bytes are looked for anywhere in the document, so the cases needn't spell out the header
    // and the names around the value.
    EXPECT_NE(std::search(document.begin(), document.end(), bytes.begin(), bytes.end()),
              document.end())
        << value.getKind();
    OdDgBinXMLData again;
    again.readBinary(OdByteReader(document));
    const auto& read = again.getRootNode()->getItem(0)->asValue()->getValue();
    EXPECT_EQ(read.getKind(), value.getKind());
    // Writing the value again compares its content too, where the kind alone would let a wrong
    // number pass.
    EXPECT_EQ(documentOf(read), document);
  }
}

TEST_F(Payloads, TextsOfAnyScriptAndLengthSurvive) {
  // The texts are one within Latin-1, one beyond it, and one whose length of 40,000 fits neither a
  // byte nor a signed 16-bit number.
  for (const OdString& text : {OdString("Tür"), OdString("Дверь 門"), OdString(40000, 'x')}) {
    const std::vector<uint8_t> document = documentOf(text);
    OdDgBinXMLData again;
    again.readBinary(OdByteReader(document));
    EXPECT_EQ(*again.getRootNode()->getItem(0)->asValue()->getValue().get<OdString>(), text);
  }
}

TEST_F(Payloads, BinaryXmlThatIsCutOrTooDeepIsRefused) {
  std::vector<uint8_t> document = documentOf(0.9);
  const Bytes value = Bytes().u8({0x10, 0xF7});
  // Drops everything from the type of the value on, so the document ends where a value is due.
  // Both bad documents go on from here.
  document.erase(std::search(document.begin(), document.end(), value.begin(), value.end()),
                 document.end());
  OdDgBinXMLData data;
  // A copy, since document itself is extended below. It announces a double but has one of its
  // eight bytes.
  const std::vector<uint8_t> cut = [&] {
    std::vector<uint8_t> bytes = document;
    bytes.insert(bytes.end(), {0x10, 0xF7, 0});
    return bytes;
  }();
  EXPECT_THROW(data.readBinary(OdByteReader(cut)), OdError);
  // The pair goes in 100,000 times to make the depth that has to be refused. It must end in an
  // OdError, where plain recursion could use up the stack.
  for (int i = 0; i < 100000; ++i) document.insert(document.end(), {0x02, 0});
  EXPECT_THROW(data.readBinary(OdByteReader(document)), OdError);
  // Neither refused document may leave a half-read tree behind.
  EXPECT_FALSE(data.getRootNode());
}

TEST_F(Payloads, ATreeOfLinksComesBackInEitherNumbering) {
  const auto url = std::make_shared<OdDgURLLinkNode>();
  // The name and the address hold characters that XML must escape, so a slip in escaping shows up
  // in the comparison below.
  url->setName("A & B <1>");
  url->setUrl("https://example.org/?a=1&b=2");
  const auto inner = std::make_shared<OdDgFolderLinkNode>("Inner");
  inner->addChild(url);
  OdDgFolderLinkNode root("Root");
  root.addChild(inner);
  // A clone, so that the same node doesn't hang in two folders.
  root.addChild(url->clone());
  for (const auto numbering : {OdDgLinkTree::kDepthFirst, OdDgLinkTree::kBreadthFirst}) {
    const auto line = odNewInForm<OdDgLine>(false);
    OdDgLinkTree::store(*line, root, numbering);
    const OdDgLinkTree tree(*line);
    EXPECT_TRUE(root.isEqual(tree.loadTopmost()));
    // Link 1 is the root, and its second child is the clone. Depth first the numbers are root 1,
    // Inner 2, its link 3 and the clone 4. Breadth first the clone comes before the link within
    // Inner and gets 3.
    EXPECT_EQ(tree.find(1)->getChildId(1), numbering == OdDgLinkTree::kDepthFirst ? 4u : 3u);
  }
}

// Gives a new attribute that knows only what writeData put into the bytes, so whatever isn't
// written is missing from it.
OdSmartPtr<OdDgDgnLinkNodeXAttribute> throughBytes(OdDgDgnLinkNodeXAttribute& link) {
  OdByteWriter out;
  link.writeData(out);
  const auto again = odNew<OdDgDgnLinkNodeXAttribute>();
  again->readData(OdByteReader(out.bytes), nullptr);
  return again;
}

TEST_F(Payloads, AnEditedLinkKeepsWhatWeDontKnowOfIt) {
  const OdString file =
      "<Moniker>&lt;MSDocMoniker&gt;&lt;FileName isRelative=&quot;true&quot;&gt;a.pdf"
      "&lt;/FileName&gt;&lt;/MSDocMoniker&gt;</Moniker>";
  // In each target below "Old" occurs once, and "First" occurs once in the document around it. The
  // replacements further down count on that, so new cases mustn't use these words elsewhere.
  const OdString region = "<RegionName>Old</RegionName><RegionType>Bookmark</RegionType>";
  // Type, handler, name of the element and its content. The handler decides the type: RegionLink,
  // ExcelSheet and WordRegion share the element RegionLink and still give three types.
  const std::tuple<OdDgLinkNode::Type, OdString, OdString, OdString> cases[] = {
      {OdDgLinkNode::kUnknown, "Drawing", "DrawingRegionLink", region},
      {OdDgLinkNode::kUrl, "URLLink", "URLLink", "<URL>Old</URL>"},
      {OdDgLinkNode::kFile, "FileLink", "FileLink", OdString(file).replace("a.pdf", "Old")},
      {OdDgLinkNode::kModel, "ModelLink", "ModelLink",
       "<ModelName>Old</ModelName><ModelType>Sheet</ModelType>"},
      {OdDgLinkNode::kRegion, "RegionLink", "RegionLink", "<ModelName>M</ModelName>" + region},
      {OdDgLinkNode::kExcelSheet, "ExcelSheet", "RegionLink", file + "<ModelName>Old</ModelName>"},
      {OdDgLinkNode::kWordRegion, "WordRegion", "RegionLink", file + region},
      {OdDgLinkNode::kPdfRegion, "PDFRegion", "PDFRegionLink",
       file + "<PDFRegionInfoArray><PDFRegionInfo>" + region +
           "</PDFRegionInfo></PDFRegionInfoArray>"},
      {OdDgLinkNode::kWordHeading, "WordHeading", "WordHeadingLink",
       file + "<WordHeadingInfoArray><WordHeadingInfo>" + region +
           "</WordHeadingInfo></WordHeadingInfoArray>"}};
  for (const auto& [type, handler, element, target] : cases) {
    SCOPED_TRACE(handler.toStdString());
    // The namespace, the Later element and the user data stand for content that a link node has no
    // fields for. They have to survive an edit of the name.
    const OdString xml =
        "<DgnLinkNode><NodeData><Name>First</Name><NodeType>Leaf</NodeType><Handler>" + handler +
        "</Handler><ParentAttrID>1</ParentAttrID><LastModified>17</LastModified></NodeData>"
        "<HandlerData><" +
        element + " xmlns=\"Links.01.02\">" + target + "<Later>1</Later></" + element +
        "></HandlerData><UserDataList><UserData><HandlerData><Tag>2</Tag></HandlerData></UserData>"
        "</UserDataList></DgnLinkNode>";
    OdDgDgnLinkNodeXAttribute link, other;
    ASSERT_TRUE(link.setXmlString(xml));
    EXPECT_EQ(link.getLinkNode()->getType(), type);
    // An untouched link must come back to the letter. After the edit below, white space at the
    // ends may differ, hence trimmed there.
    EXPECT_EQ(throughBytes(link)->getXmlString(), xml);
    // The node is the attribute's own and not a copy, so the change reaches what throughBytes
    // writes.
    link.getLinkNode()->setName("Second");
    EXPECT_EQ(throughBytes(link)->getXmlString().trimmed(),
              OdString(xml).replace("First", "Second"));

    // Another target, in this document and in a new one.
    ASSERT_TRUE(other.setXmlString(OdString(xml).replace("Old", "New").replace("First", "Second")));
    const SharedLinkNode node = other.getLinkNode();
    // Both names are "Second" by now, so only the target can make the two differ.
    EXPECT_FALSE(node->isEqual(link.getLinkNode()));
    // With xml as its source the node writes its new name and target into the old document. With
    // an empty one it has to build a document from its own fields.
    for (const OdString& source : {xml, OdString()}) {
      node->setSource(source);
      const auto again = throughBytes(other);
      EXPECT_TRUE(node->isEqual(again->getLinkNode()));
      // Later comes from the source, so it is gone from a document built anew. A link of unknown
      // type must keep it even then.
      EXPECT_EQ(again->getXmlString().contains("<Later>1</Later>"),
                !source.isEmpty() || type == OdDgLinkNode::kUnknown);
    }
  }
}

// The names stand in a document within the text of another one.
TEST_F(Payloads, LinkedFilesMayHaveAnyName) {
  OdDgDgnLinkNodeXAttribute link;
  // The file name stands in an XML document that is itself text in the outer one, so it is escaped
  // twice: & becomes &amp; inside and &amp;amp; outside.
  ASSERT_TRUE(link.setXmlString(
      "<DgnLinkNode><NodeData><Name>Pipes</Name><Handler>FileLink</Handler><ParentAttrID>1"
      "</ParentAttrID></NodeData><HandlerData><FileLink><Moniker>&lt;MSDocMoniker&gt;&lt;FileName"
      "&gt;Pipe&amp;amp;Support.dgn&lt;/FileName&gt;&lt;/MSDocMoniker&gt;</Moniker></FileLink>"
      "</HandlerData></DgnLinkNode>"));
  // The cast is unchecked and relies on the handler FileLink giving a file link. The reference
  // points into link, so changes to file are changes to link.
  auto& file = static_cast<OdDgFileLinkNode&>(*link.getLinkNode());
  EXPECT_EQ(file.getFileName(), "Pipe&Support.dgn");
  file.setFullPath("C:/<A & B>/Pipe&Support.dgn");
  const auto again = throughBytes(link);
  // Escaped only once, the name would put a bare & into the inner document, which is not valid
  // XML.
  EXPECT_TRUE(again->getXmlString().contains("Pipe&amp;amp;Support.dgn"));
  EXPECT_TRUE(file.isEqual(again->getLinkNode()));
}

TEST_F(Payloads, RealTreesOfLinksAreStoredAgainWithoutLoss) {
  REQUIRE_SAMPLE(path, "dgn/section-plan.dgn");
  const OdDgDatabasePtr design = odNew<OdDgDatabase>();
  design->readFile(path);
  // Keeps the order of the attributes, so the comparison below also finds documents that were
  // swapped.
  const auto documentsOf = [](const OdDgElement& e) {
    QStringList all;
    for (const OdDgXAttributePtr& x : e.getXAttributes(OdDgDgnLinkNodeXAttribute::kHandlerId))
      all << OdDgXmlXAttribute::cast(x)->getXmlString();
    return all;
  };
  int count = 0;
  for (uint64_t handle = 1; handle < design->getNextHandle(); ++handle) {
    const OdDgElementPtr element = design->getElementId(handle).openElement();
    // Not every number up to the next handle needs to have an element, and not every element has
    // links. Both end in a null root here.
    const auto root = element ? OdDgLinkTree(*element).loadTopmost() : nullptr;
    if (!root) continue;
    const auto line = odNewInForm<OdDgLine>(false);
    // The documents name their parent by number, so they can only match if the links are numbered
    // as in the sample, which is depth first.
    OdDgLinkTree::store(*line, *root, OdDgLinkTree::kDepthFirst);
    EXPECT_EQ(documentsOf(*line), documentsOf(*element)) << handle;
    ++count;
  }
  // Without this the test would pass on a sample in which no tree was found.
  EXPECT_GT(count, 0);
}

TEST_F(Payloads, AProjectionHasAsManyValuesAsItsSizeCovers) {
  // The size counts what follows the first two numbers, so the payload has 8 + size bytes. 24
  // bytes come before the vectors: size 40 leaves 48 - 24 = 24 bytes for one vector, and size 88
  // leaves 72 for three.
  const auto payloadOf = [](uint32_t size) {
    Bytes all = Bytes().u32({1, size, 0}).u16({0xFFFE, 0}).u32({1, 0});
    all.f64({1, 2, 3, 4, 5, 6, 7, 8, 9}).resize(8 + size);
    return all;
  };
  // At size 40 the second vector isn't in the bytes and has to come out as (1, 1, 1).
  const std::pair<uint32_t, OdGeVector3d> cases[] = {{40, {1, 1, 1}}, {88, {4, 5, 6}}};
  for (const auto& [size, second] : cases) {
    OdDgMatProjectionXAttribute projection;
    projection.readData(OdByteReader(payloadOf(size)), nullptr);
    // The mode is a signed 16-bit number, so 0xFFFE reads as -2.
    EXPECT_EQ(projection.getProjectionMode(), -2);
    EXPECT_TRUE(projection.getProjectionFlag());
    EXPECT_EQ(projection.getProjectionVector1(), OdGeVector3d(1, 2, 3));
    EXPECT_EQ(projection.getProjectionVector2(), second);
    // These are the values the long payload holds. So the short one must grow to size 88 when
    // written, and the long one must come out as it was.
    projection.setProjectionVector2({4, 5, 6});
    projection.setProjectionVector3({7, 8, 9});
    OdByteWriter out;
    projection.writeData(out);
    EXPECT_EQ(out.bytes, payloadOf(88));
  }
}

TEST_F(Payloads, FoldersThatHoldEachOtherEnd) {
  const auto line = odNewInForm<OdDgLine>(false);
  for (const uint32_t id : {1, 2}) {
    OdDgDgnLinkNodeXAttribute folder;
    folder.setLinkNode(std::make_shared<OdDgFolderLinkNode>("Folder"));
    folder.setXAttributeId(id);
    folder.setParentId(id - 1);
    // Each folder lists both folders, number 2 twice, and 99, which doesn't exist. Followed
    // blindly, 1 and 2 would lead to each other without end.
    for (const uint32_t child : {1, 2, 2, 99}) folder.addChildId(child);
    line->addXAttribute(&folder);
  }
  const auto root = OdDgLinkTree(*line).loadTopmost();
  // Folder 1 keeps only folder 2, once: itself, the repeated 2 and the 99 are dropped. Folder 2
  // keeps none, as 1 and 2 already have their place in the tree.
  ASSERT_EQ(root->getChildCount(), 1u);
  EXPECT_EQ(static_cast<OdDgFolderLinkNode&>(*root->getChild(0)).getChildCount(), 0u);
}

TEST_F(Payloads, ACacheKeepsActionsThatAreUnknownOrCountBeyondTheirBytes) {
  Bytes payload = Bytes().u16({1});
  // An action is its type, its size and its data, and the size counts its own four bytes: 4 + 4
  // for the count + 24 for one point = 32. The unknown action below has 4 + 2 = 6.
  payload.u16({1}).u32({32, 1}).f64({1, 2, 3});           // a polyline
  payload.u16({1}).u32({32, 0xFFFFFFFF}).f64({1, 2, 3});  // one that claims too much
  payload.u16({999}).u32({6}).u8({7, 8});
  OdDgGeometryCacheXAttribute cache;
  cache.readData(OdByteReader(payload), nullptr);
  // The count of points in the second action is wrong but its size is right, so the third is still
  // found. The count has to be checked against the bytes before room is made for some 4 billion
  // points.
  ASSERT_EQ(cache.getActionCount(), 3u);
  EXPECT_EQ(OdDgPolyline3dGeometryCacheAction::cast(cache.getAction(0))->getPoint(0),
            OdGePoint3d(1, 2, 3));
  EXPECT_FALSE(cache.getAction(0)->isCorrupted());
  EXPECT_TRUE(cache.getAction(1)->isCorrupted());
  EXPECT_EQ(cache.getAction(2)->getType(), 999u);
  OdByteWriter out;
  cache.writeData(out);
  // The unreadable and the unknown action are written from the bytes they came with, so nothing of
  // the payload is lost.
  EXPECT_EQ(out.bytes, payload);
}

TEST_F(Payloads, ClipsOfARasterComeBackAsElements) {
  OdDgRasterClipXAttribute clips, again;
  clips.addClipFrom2dPoints({{0, 0}, {9, 0}, {9, 9}, {0, 0}}, false);
  clips.addClipFrom2dPoints({{1, 1}, {2, 1}, {2, 2}, {1, 1}}, true);
  OdByteWriter out;
  clips.writeData(out);
  again.readData(OdByteReader(out.bytes), nullptr);
  ASSERT_EQ(again.getClipCount(), 2u);
  EXPECT_FALSE(again.getClip(0).isMask);
  EXPECT_TRUE(again.getClip(1).isMask);
  ASSERT_TRUE(again.getClip(1).clipElement);
  OdGeExtents3d extents;
  // The mask reaches from (1, 1) to (2, 2), the other clip to (9, 9), so the extents also show
  // that the two weren't mixed up.
  again.getClip(1).clipElement->getGeomExtents(extents);
  EXPECT_EQ(extents.max, OdGePoint3d(2, 2, 0));

  // One without an element, as it stands in files.
  const Bytes empty = Bytes().u32({1, 1, 1, 0, 1, 1, 1, 0, 0, 0});
  // Reading replaces the two clips from before, or the bytes written below would hold more than
  // this one.
  again.readData(OdByteReader(empty), nullptr);
  EXPECT_FALSE(again.getClip(0).clipElement);
  // The writer appends, so it has to be emptied before it is used again.
  out.bytes.clear();
  again.writeData(out);
  EXPECT_EQ(out.bytes, empty);

  // It may be given one.
  RasterClipEntry clip = again.getClip(0);
  // The entry is a copy, so the new element reaches the attribute only through setClip.
  clip.clipElement = clips.getClip(0).clipElement;
  again.setClip(0, clip);
  out.bytes.clear();
  again.writeData(out);
  again.readData(OdByteReader(out.bytes), nullptr);
  EXPECT_TRUE(again.getClip(0).clipElement);
}

// What they write themselves, not what they keep of the file.
TEST_F(Payloads, ThoseOfRealFilesAreUnderstoodAndWrittenAsTheyWere) {
  REQUIRE_SAMPLE(path, "dgn/item-types.dgn");
  const OdDgDatabasePtr design = odNew<OdDgDatabase>();
  design->readFile(path);
  int count = 0;
  for (uint64_t handle = 1; handle < design->getNextHandle(); ++handle) {
    const OdDgElementPtr element = design->getElementId(handle).openElement();
    if (!element || !element->xAttributes()) continue;
    for (const XAttributeSetEntry& entry : element->xAttributes()->entries()) {
      if (entry.handlerId != OdDgItemTypeXAttribute::kHandlerId &&
          entry.handlerId != OdDgGeometryCacheXAttribute::kHandlerId)
        continue;
      const OdDgXAttributePtr object = XAttributeClassMap::createXAttribute(entry, design);
      // A proxy would mean that no class was found for the handler, and the comparison of bytes
      // would then say nothing about these two classes.
      EXPECT_FALSE(OdDgProxyXAttribute::cast(object.get())) << handle;
      OdByteWriter out;
      // Called on the object that was just read, so the bytes come from what it understood of the
      // payload.
      object->writeData(out);
      EXPECT_EQ(out.bytes, std::vector<uint8_t>(entry.payload.begin(), entry.payload.end()))
          << handle;
      ++count;
    }
  }
  // Guards against a sample without such attributes, where the loop would compare nothing.
  EXPECT_GT(count, 0);
}

}  // namespace
