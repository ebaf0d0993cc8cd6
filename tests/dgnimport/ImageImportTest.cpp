// Attached images of designs in drawings.
#include <QFile>
#include <QImage>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/ole/OdDgOle2Frame.h"
#include "dgn/source/raster/OdDgRaster.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"
#include "dgn/source/xattributes/OdDgRasterClipXAttribute.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/runtime/OdStreamBuf.h"
#include "tests/dgnimport/DgnImported.h"

namespace {

// Images are attached to a design, with their files in a folder of the test, and the imported
// drawing is checked for place, clip, visibility and source file. attach() puts the attachment
// into the model and picture() writes a file of the same size in pixels, independently of each
// other, so a test can do without the file. Further elements such as a frame are linked by their
// id afterwards, before the import runs.
class ImageImport : public DgnImport {
 protected:
  // 8 x 4 pixels of 2 x 2 units, turned to the left.
  OdDgRasterAttachmentHeaderPtr attach(const char* file) {
    const auto e = OdDgRasterAttachmentHeader::createObject();
    e->setFileName(file);
    // One pixel along the picture goes 2 up and one across it 2 to the left. From (10, 20) the 8
    // by 4 pixels therefore cover x from 2 to 10 and y from 20 to 36.
    e->setOrientation({10, 20, 0}, {0, 2, 0}, {-2, 0, 0});
    e->setExtent({16, 8});
    model->addElement(e);
    return e;
  }
  OdString picture(const char* name) {
    QImage image(8, 4, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(folder.filePath(name));
    return folder.filePath(name);
  }
};

MATCHER_P(Near, p, "") { return arg.isEqualTo(p, 1e-6); }

TEST_F(ImageImport, ArriveWhereTheyLayWithClipAndBrightness) {
  const OdString file = picture("photo.png");
  addLine({0, 0, 0}, {1, 0, 0});
  const auto attachment = attach("photo.png");
  attachment->setRenderPlane(1);
  const auto clip = OdDgRasterAttachmentComponentClip::createObject();
  // The clip counts in pixels: 4 along the picture are 8 units, so y ends at 28. Its 9 across
  // reach past the 4 pixels that there are and are cut to them, which gives x = 2.
  clip->setPoints({{0, 0}, {4, 0}, {4, 9}, {0, 9}});
  attachment->components()->append(clip);
  attachment->setClipFlag(true);
  const auto frame = OdDgRasterFrame::createObject();
  frame->setLevelEntryId(kDgDefaultLevel);
  frame->setBrightness(0.5);
  frame->setContrast(-1);
  model->addElement(frame);
  attachment->setRasterFrameId(frame->elementId());

  const OdGePoint3d seen[] = {{10, 20, 0}, {10, 28, 0}, {2, 28, 0}, {2, 20, 0}};
  // Called after the import, after a round trip through DWG, and for a damaged and a missing file.
  // It captures by reference, so it reads whichever drawing is current.
  const auto check = [&] {
    ASSERT_EQ(all<OdDbEntity>().size(), 2u);
    ASSERT_TRUE(all<OdDbEntity>()[0]->isKindOf(OdDbRasterImage::rxClass()));  // below the line
    const OdDbRasterImage& image = *all<OdDbRasterImage>()[0];
    for (const OdGePoint3d& p : seen) EXPECT_THAT(image.getVertices(), testing::Contains(Near(p)));
    EXPECT_EQ(image.clipBoundary().size(), 5);
    // The range from -1 to 1 becomes 0 to 100: (0.5 + 1) * 50 = 75, and a contrast of -1 gives 0.
    EXPECT_EQ(image.brightness(), 75);
    EXPECT_EQ(image.contrast(), 0);
    const auto& definition = *image.imageDefId().get<OdDbRasterImageDef>();
    EXPECT_EQ(definition.sourceFileName(), "photo.png");
    // This must hold without a readable file too, where the size still follows from the
    // attachment: 16 / 2 = 8 and 8 / 2 = 4.
    EXPECT_EQ(definition.size(), OdGePoint2d(8, 4));
  };
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());
  check();

  odDwgInitialize();
  const auto saved = odNew<OdMemoryStream>();
  drawing->writeFile(saved, OdDb::kDwg, OdDb::kR2018);
  saved->rewind();
  drawing = odNew<OdDbDatabase>();
  drawing->readFile(saved);
  check();

  // Without the picture its place stays, and the drawing says that it is missing.
  for (bool isThere : {true, false}) {
    QFile::remove(file);
    if (isThere) {
      QFile damaged(file);
      ASSERT_TRUE(damaged.open(QIODevice::WriteOnly) && damaged.write("\x89PNG damaged") > 0);
    }
    importer->properties()->putAt("Database", nullptr);
    ASSERT_EQ(import(), OdImporter::kSuccess);
    const OdDbObjectId definition = all<OdDbRasterImage>().at(0)->imageDefId();
    EXPECT_FALSE(definition.get<OdDbRasterImageDef>()->isLoaded());
    check();
  }
}

// The attachment counts in metres, the design in millimetres.
TEST_F(ImageImport, LieWhereTheirFramesDo) {
  const TD_DGN_IMPORT::OdDgnImportPEs converters;
  const auto attachment = attach("photo.png");
  const auto frame = OdDgRasterFrame::createObject();
  model->addElement(frame);
  attachment->setRasterFrameId(frame->elementId());
  const double mm = model->convertWorkingUnitsToUORs(1);
  // The range of the frame decides, not the place of the attachment. Its lower right corner is the
  // (10, 20) of the attachment times 1000, and 100 by 200 keeps the proportions of the turned
  // picture.
  frame->editHeader().display.setRange({{9900 * mm, 20000 * mm, 0}, {10000 * mm, 20200 * mm, 0}});
  drawing = OdDbDatabase::create();
  TD_DGN_IMPORT::OdDgnImportPE::importElement(
      *attachment, *drawing->getModelSpaceId().get<OdDbBlockTableRecord>());
  OdGeExtents3d place;
  all<OdDbRasterImage>().at(0)->getGeomExtents(place);
  EXPECT_THAT(place.min, Near(OdGePoint3d(9900, 20000, 0)));
  EXPECT_THAT(place.max, Near(OdGePoint3d(10000, 20200, 0)));
}

TEST_F(ImageImport, MayBeClippedByTheirFramesAlone) {
  picture("photo.png");
  const auto attachment = attach("photo.png");
  attachment->setClipFlag(true);
  const auto frame = OdDgRasterFrame::createObject();
  frame->setLevelEntryId(kDgDefaultLevel);
  model->addElement(frame);
  attachment->setRasterFrameId(frame->elementId());
  const double mm = model->convertWorkingUnitsToUORs(1);
  const auto clips = odNew<OdDgRasterClipXAttribute>();
  // These points are in the coordinates of the design. x from 6 and y up to 30 cut the picture,
  // which covers 2 to 10 and 20 to 36, down to 6 to 10 and 20 to 30.
  clips->addClipFrom2dPoints(
      {{6 * mm, 0}, {99 * mm, 0}, {99 * mm, 30 * mm}, {6 * mm, 30 * mm}, {6 * mm, 0}}, false);
  frame->addXAttribute(clips);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  const OdDbRasterImage& image = *all<OdDbRasterImage>().at(0);
  for (const OdGePoint3d& p : {OdGePoint3d(10, 20, 0), {10, 30, 0}, {6, 30, 0}, {6, 20, 0}})
    EXPECT_THAT(image.getVertices(), testing::Contains(Near(p)));
}

TEST_F(ImageImport, ThatTheViewDoesNotShowIsHidden) {
  picture("photo.png");
  // View flags count from 1 and the view index from 0, so flag 2 hides the image in view 1.
  attach("photo.png")->setViewFlag(2, false);
  for (const int view : {0, 1}) {
    importer->properties()->putAt("Database", nullptr);
    importer->properties()->put("ImportViewIndex", int8_t(view));
    ASSERT_EQ(import(), OdImporter::kSuccess);
    EXPECT_EQ(all<OdDbRasterImage>().at(0)->isVisible(), view == 0) << view;
  }
  importer->properties()->putAt("Database", nullptr);
  // The view index is still 1 from the last round, so the image is hidden and now left out
  // altogether.
  importer->properties()->put("DontImportInvisibleElements", true);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  EXPECT_TRUE(all<OdDbRasterImage>().empty());
}

TEST_F(ImageImport, EachHasADefinitionOfItsOwn) {
  const OdString file = picture("plan.tif.png");
  // The first two end in the same file name, so the second entry gets "_0". The key loses ".png"
  // but keeps ".jpeg", and an empty name is filed under "Image".
  for (const char* name : {"file://C:\\maps\\plan.tif.png", "plan.tif.png", "plan.jpeg", ""})
    attach(name);
  ASSERT_EQ(import(), OdImporter::kSuccess);
  std::vector<std::pair<OdString, OdString>> definitions;
  const auto& dictionary =
      *OdDbRasterImageDef::createImageDictionary(drawing).get<OdDbDictionary>();
  for (const OdDbDictionary::Entry& e : dictionary.entries())
    definitions.emplace_back(e.name, e.id.get<OdDbRasterImageDef>()->sourceFileName());
  using Named = std::pair<OdString, OdString>;
  // A folder that isn't there is replaced by the one where the file was found.
  EXPECT_THAT(definitions,
              testing::ElementsAre(Named("plan.tif", file), Named("plan.tif_0", "plan.tif.png"),
                                   Named("plan.jpeg", "plan.jpeg"), Named("Image", "")));
}

TEST_F(ImageImport, AStoredPictureGetsAFile) {
  const auto header = odNew<OdDgRasterHeader3d>();
  header->setFormat(OdDgRaster::kBytes);
  header->setHorizontalData(true);
  header->setWidth(2);
  header->setHeight(2);
  // 2 pixels of 5 units make 10 by 10, and with the origin at the upper left the box runs from
  // (10, 10) to (20, 20).
  header->setScale(5);
  header->setOrigin({10, 20, 0});  // its upper left corner
  const auto lines = odNew<OdDgRasterComponent>();
  const uint8_t redBlueGreenRed[] = {4, 2, 3, 4};
  lines->setNumberOfPixels(4);
  lines->setData(redBlueGreenRed, 4);
  header->addComponent(lines.get());
  model->addElement(header);
  EXPECT_EQ(import(), 0);
  EXPECT_THAT(drawing->messages, testing::IsEmpty());

  const OdDbRasterImage& image = *all<OdDbRasterImage>().at(0);
  OdGeExtents3d box;
  image.getGeomExtents(box);
  EXPECT_TRUE(box.min.isEqualTo({10, 10, 0}) && box.max.isEqualTo({20, 20, 0}));
  const QImage picture(image.imageDefId().get<OdDbRasterImageDef>()->sourceFileName());
  ASSERT_EQ(picture.size(), QSize(2, 2));
  EXPECT_EQ(picture.pixel(1, 0), qRgb(0, 0, 255));
  EXPECT_EQ(picture.pixel(0, 1), qRgb(0, 255, 0));
}

TEST_F(ImageImport, AnEmbeddedDocumentKeepsItsBytesAndItsCorners) {
  const auto frame = odNew<OdDgOle2Frame3d>();
  model->addElement(frame);
  OdMemoryStream document({1, 2, 3, 4, 5});
  frame->setOleData(5, document);
  frame->setHandlerDisplayMode(OdDbOle2Frame::kIcon);
  frame->setObjectWidth(4);
  frame->setObjectHeight(3);
  frame->setScales(2, 1);
  frame->setFrameCorner({10, 20, 5});
  // The width of 4 * 2 = 8, turned by -90 degrees, points down from (10, 20) to (10, 12), the
  // lower right corner. The height of 3 then points to the right, which puts the upper left corner
  // at (13, 20).
  frame->setFrameAngle(-kPi / 2);
  EXPECT_EQ(import(), 0);

  const OdDbOle2Frame& arrived = *all<OdDbOle2Frame>().at(0);
  EXPECT_THAT(arrived.compoundDocument, testing::ElementsAre(1, 2, 3, 4, 5));
  EXPECT_EQ(arrived.drawAspect, OdDbOle2Frame::kIcon);
  EXPECT_LT(arrived.position.lowerRight.distanceTo({10, 12, 5}), 1e-6);
  EXPECT_LT(arrived.position.upperLeft.distanceTo({13, 20, 5}), 1e-6);
}

}  // namespace
