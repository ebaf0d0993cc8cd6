// What V7 designs show of other files, and hold of other programs.
#include <gmock/gmock.h>

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/v7reader/isff/I_dgLibraryImpl.h"
#include "dgn/source/v7reader/records/CIsffCellInst.h"
#include "dgn/source/v7reader/records/CIsffRasterHeader.h"
#include "dgn/source/v7reader/records/CIsffReference.h"
#include "dgn/source/v7reader/records/CIsffShape.h"
#include "dgn/source/v7reader/records/CIsffTables.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/dgn/v7convert/V7Convert.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Two attachments differ in name and number alone. Only plan.dgn is written, into the folder of
// the design, while its record names a path under c:\dgn, so the referenced model has to be found
// by the bare file name. The missing file still yields an attachment, but with an empty full name.
TEST_F(V7Convert, AttachedDesignsKeepPlaceAndLevels) {
  const auto attached = newDesign(false);
  add<CIsffLine>(*attached, 3).setVertex(1, {10000, 0, 0});
  I_dgLibraryImpl::writeToPath(folder.filePath("plan.dgn"), *attached);

  const auto design = newDesign(false);
  // Create makes the record from its two numbers; the cast to a reference throws if they stand for
  // another class.
  const auto attach = [&design](const char* file, int number) {
    auto& r = dynamic_cast<CIsffReference&>(*design->Create(5, 9));
    r.setFileSpecification(file);
    r.setReferenceNumber(uint8_t(number));
    // A master unit has 10 * 1000 = 10000 UORs, so the origin is x = 5. With scale 2 the attached
    // point (1, 0, 0) must land on 5 + 2 * 1 = 7.
    r.setMasterOrigin({50000, 0, 0});
    r.setScale(2);
    r.setLogicalName("PLAN");
    r.setClipPointCount(3);
    r.setClipPoint(1, {10000, 0});
    r.setClipPoint(2, {10000, 10000});
    // Bits 0 and 2 stand for levels 1 and 3. The first argument picks the second of eight masks,
    // which is the one looked at below.
    r.setLevelMask(1, 0x5);
    // Counted from zero: entry 4 is level 5. The high byte 0x0A is the colour, 10.
    r.setLevelSymbology(4, 0x0A1B);
    r.setSymbologyOverrideFlags({true, false, false});
  };
  auto order = std::make_unique<CIsffReferenceOrder>(uint16_t(66 << 8 | 25));
  // Each entry becomes the handle of the attachment with that number and keeps its position. 2 and
  // 1 are found; 0 and 9 belong to no attachment here and become 0 instead of being dropped.
  for (uint8_t number : {2, 0, 1, 9}) order->appendEntry(number);
  design->append(std::move(order));
  attach("c:\\dgn\\plan.dgn", 1);
  attach("missing.dgn", 2);
  open(*design);

  const auto found = all<OdDgReferenceAttachmentHeader>(*model);
  ASSERT_EQ(found.size(), 2u);
  const OdDgReferenceAttachmentHeader& plan = *found[0];
  EXPECT_EQ(plan.getFileName(), "plan.dgn");
  EXPECT_EQ(plan.getFullFileName(), "c:\\dgn\\plan.dgn");
  EXPECT_EQ(found[1]->getFullFileName(), "");
  EXPECT_EQ(plan.getLogicalName(), "PLAN");
  EXPECT_EQ(plan.getClipPointsCount(), 3);
  EXPECT_EQ(plan.getPlacement() * OdGePoint3d(1, 0, 0), OdGePoint3d(7, 0, 0));
  ASSERT_TRUE(plan.getReferencedModel());
  EXPECT_EQ(all<OdDgLine>(*plan.getReferencedModel()).size(), 1u);
  const auto levels = plan.getLevelTable();
  ASSERT_TRUE(levels);
  const auto level = levels->getLevelIdByNumber(5).open<OdDgLevelTableRecord>();
  ASSERT_TRUE(level);
  EXPECT_EQ(level->getOverrideColorIndex(), 10u);
  EXPECT_TRUE(level->getUseOverrideColorFlag());
  const auto masks = all<OdDgLevelMask>(plan);
  ASSERT_EQ(masks.size(), 8u);
  for (const auto& [number, visible] : {std::pair(1u, true), {2u, false}, {3u, true}})
    EXPECT_EQ(masks[1]->getLevelIsVisible(number), visible) << number;

  // Stays null if the model holds no such element, hence the assertion before it is used.
  OdSmartPtr<OdDgReferenceOrder> drawn;
  model->forEachElement(kOdDgForRead, [&drawn](OdDgElement& e) {
    if (e.isKindOf(OdDgReferenceOrder::rxClass())) drawn = static_cast<OdDgReferenceOrder*>(&e);
  });
  ASSERT_TRUE(drawn);
  EXPECT_THAT(drawn->getAttachments(), ElementsAre(found[1]->elementId().getHandle(), 0,
                                                   found[0]->elementId().getHandle(), 0));
}

// Both records are alike but for the top bit of the flag word. With it the image is expected in
// view 1 and not in view 2; without it, in both, and flag 22 is set.
TEST_F(V7Convert, AttachedImagesKeepPlaceAndViews) {
  const auto design = newDesign(false);
  for (uint16_t flags : {0x8001, 0x0001}) {
    auto& r = dynamic_cast<CIsffRasterReference&>(*design->Create(90, 0));
    r.setOrigin({10000, 20000, 0});
    r.setExtent1(40000);
    r.setExtent2(30000);
    r.setFileName("map.tif");
    r.setLogicalName("MAP");
    r.setFlagWord(flags);
    r.setComponentColor(3);
    r.setByte3(5);
  }
  open(*design);
  EXPECT_THAT(services.warnings, IsEmpty());
  const auto found = all<OdDgRasterAttachmentHeader>(*model);
  ASSERT_EQ(found.size(), 2u);
  for (const auto& e : found) {
    // Relies on attachments arriving in the order of their records: the second one was made with
    // 0x0001.
    const bool isEverywhere = e == found[1];
    OdGePoint3d origin;
    OdGeVector3d u, v;
    e->getOrientation(origin, u, v);
    EXPECT_EQ(origin, OdGePoint3d(1, 2, 0));
    EXPECT_EQ(e->getExtent(), OdGePoint2d(4, 3));
    EXPECT_EQ(e->getFileName(), "map.tif");
    EXPECT_EQ(e->getAttachmentName(), "MAP");
    EXPECT_TRUE(e->getViewFlag(1));
    EXPECT_EQ(e->getViewFlag(2), isEverywhere);
    EXPECT_EQ(e->getFlag22(), isEverywhere);
    // The rendering holds plain colours, not indices, so the index is looked up in this database
    // and packed with red in the lowest byte: pure red gives 0x0000FF.
    const auto rgb = [this](uint32_t index) {
      const OdCmColor c = getColorByIndex(database, index);
      return uint32_t(c.red() | c.green() << 8 | c.blue() << 16);
    };
    EXPECT_EQ(e->render()->getForegroundColor(), rgb(2));
    EXPECT_EQ(e->render()->getBackgroundColor(), rgb(5));
  }
}

TEST_P(V7Elements, StoredPicturesAndEmbeddedDocumentsArrive) {
  const auto design = newDesign(GetParam());
  // 4 | 16 = 20. The header and its data carry the same word, here and for the bits below.
  constexpr uint16_t kLinesOfBytes = 4 | 2 << 3;
  auto& header = add<CIsffRasterHeader>(*design, 87);
  header.setFlagWord(kLinesOfBytes);
  header.setForeground(3);
  header.setWidth(2);
  header.setHeight(1);
  // One pixel is 10000 UORs, thus one metre. The origin (5, 6) is the upper left corner: two
  // pixels reach right to x = 7, and one row reaches down to y = 5.
  header.setScale(10000);
  header.setOrigin({50000, 60000, 0});
  auto& pixels = add<CIsffRasterData>(*header.getComponents(), 88);
  pixels.setFlagWord(kLinesOfBytes);
  pixels.setDataLength(2);
  pixels.setData({7, 9});

  constexpr uint16_t kLinesOfBits = 4 | 1 << 3;
  auto& scan = add<CIsffRasterHeader>(*design, 87);
  scan.setFlagWord(kLinesOfBits);
  scan.setWidth(9);
  scan.setHeight(1);
  auto& bits = add<CIsffRasterData>(*scan.getComponents(), 88);
  bits.setFlagWord(kLinesOfBits);
  // Counts pixels, not bytes: nine pixels of one bit each need two bytes, whereas above two pixels
  // took two bytes.
  bits.setDataLength(9);
  bits.setData({0x81, 1});

  // A cell with this attribute, an outline and a stored document must arrive as an OLE frame. The
  // same attribute number with four bytes, on a shape, stays a plain linkage in
  // AttributeDataGoAlong.
  auto& cell = add<CIsffCellInst>(*design, 2);
  auto settings = std::make_unique<CUnknownAttrib>(0xB01E);
  settings->data.resize(68);
  cell.setProperties(cell.kHasAttributes);
  cell.getAttributes().push_back(std::move(settings));
  auto& outline = add<CIsffShape>(*cell.getComponents(), 6);
  const OdGePoint3d corners[] = {
      {10000, 0, 0}, {30000, 0, 0}, {30000, 10000, 0}, {10000, 10000, 0}};
  outline.setVertexCount(5);
  // The fifth vertex repeats the first, as 4 % 4 = 0, and closes the outline.
  for (int i = 0; i < 5; ++i) outline.setVertex(i, corners[i % 4]);
  auto& piece = static_cast<CIsffDgnStoreComponent&>(*cell.getComponents()->Create(38, 0));
  // Piece and total are equal, so the document is complete in this one component.
  piece.setPieceSize(4);
  piece.setTotalSize(4);
  piece.setFirstPieceSize(0xFFFFFFFF);  // only a number
  piece.setChecksum(77);
  piece.setData({1, 2, 3, 4});
  open(*design);

  EXPECT_THAT(services.warnings, IsEmpty());
  // at() throws when nothing arrived, so a lost element ends the test instead of reading past the
  // list.
  const auto picture = all<OdDgRasterHeader>(*model).at(0);
  EXPECT_EQ(picture->getForegroundColor(), 3);
  EXPECT_TRUE(picture->getPicture(false));
  EXPECT_THAT(all<OdDgRasterComponent>(*picture).at(0)->data(), ElementsAre(7, 9));
  EXPECT_THAT(all<OdDgRasterComponent>(*all<OdDgRasterHeader>(*model).at(1)).at(0)->data(),
              ElementsAre(0x81, 1));
  OdGeExtents3d extents;
  picture->getGeomExtents(extents);
  EXPECT_TRUE(extents.min.isEqualTo({5, 5, 0}) && extents.max.isEqualTo({7, 6, 0}));

  const auto frame = all<OdDgOle2Frame>(*model).at(0);
  EXPECT_EQ(frame->getOleDataSize(), 4u);
  EXPECT_EQ(all<OdDgDgnStoreComponent>(*frame).at(0)->getChecksum(), 77u);
  // Reuses the box of the picture: it must be overwritten. Were it only widened, its maximum would
  // stay at (7, 6).
  frame->getGeomExtents(extents);
  EXPECT_TRUE(extents.min.isEqualTo({1, 0, 0}) && extents.max.isEqualTo({3, 1, 0}));
}

// Each file attaches itself and then the other, so following attachments without a limit would
// never end. Only the two of a.dgn itself are counted.
TEST_F(V7Convert, DesignsMayBeAttachedToEachOther) {
  for (const auto& [name, other] : {std::pair("a.dgn", "b.dgn"), {"b.dgn", "a.dgn"}}) {
    const auto design = newDesign(false);
    for (const char* file : {name, other})
      dynamic_cast<CIsffReference&>(*design->Create(5, 9)).setFileSpecification(file);
    I_dgLibraryImpl::writeToPath(folder.filePath(name), *design);
  }
  // Opened after the loop, when both names lead to files.
  open(folder.filePath("a.dgn"));
  EXPECT_EQ(all<OdDgReferenceAttachmentHeader>(*model).size(), 2u);
}

}  // namespace
