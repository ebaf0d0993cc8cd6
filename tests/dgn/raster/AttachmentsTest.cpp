// Attached images: what files tell of them, where they lie, and what is seen of them.
#include <gmock/gmock.h>

#include <QImage>
#include <QTemporaryDir>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/raster/OdDgRasterAttachmentHeader.h"
#include "dgn/source/raster/OdDgRasterFrame.h"
#include "tests/dgn/curves/Drawn.h"
#include "tests/support/dgn.h"

namespace {

using Render = OdDgRasterAttachmentComponentRender;
using Clip = OdDgRasterAttachmentComponentClip;
using testing::ElementsAre;

const OdGePoint3d kCorner{10, 20, 0};
// Both are the step of one pixel: 8 by 4 pixels at 2 units each cover the 16 by 8 units of the
// extent.
const OdGeVector3d kUp{0, 2, 0}, kLeft{-2, 0, 0};  // an image that is turned

struct Attachments : testing::Test {
  Attachments() {
    picture("photo.png", 8, 4, QImage::Format_RGB32);
    database->initializeNewDatabase(true);
    database->writeFile(folder.filePath("design.dgn"));  // images lie beside it
    // Reading the design back gives the database a place on disk, from which the bare name
    // photo.png can be found.
    database = open("design.dgn");
    model = modelOf(*database);
    attachment->setFileName("FILE://photo.png");
    attachment->setOrientation(kCorner, kUp, kLeft);
    attachment->setExtent({16, 8});
    model->addElement(attachment);
  }
  static OdDgModelPtr modelOf(OdDgDatabase& database) {
    return database.getActiveModelId().open<OdDgModel>(kOdDgForWrite);
  }
  OdDgDatabasePtr open(const char* name) {
    const OdDgDatabasePtr read = OdDgDatabase::createObject();
    read->readFile(folder.filePath(name));
    return read;
  }
  // Filling with 1 means the second entry of the colour table for a Mono image, and the plain
  // pixel value 1 for a 32-bit one.
  void picture(const char* name, int width, int height, QImage::Format format) {
    QImage image(width, height, format);
    if (format == QImage::Format_Mono) image.setColorTable({qRgb(1, 2, 3), qRgb(4, 5, 6)});
    image.fill(1);
    image.save(folder.filePath(name));
  }
  // The frame joins the model first, since the attachment refers to it by its id. Each call links
  // the attachment to the newest frame.
  OdDgRasterFramePtr addFrame() {
    const auto frame = OdDgRasterFrame::createObject();
    model->addElement(frame);
    attachment->setRasterFrameId(frame->elementId());
    return frame;
  }
  // Clips are appended as components, and their order matters: the last boundary is the one that
  // counts.
  void addClip(const OdGePoint2dArray& points, bool isMask) {
    const auto clip = odNew<Clip>();
    clip->setPoints(points);
    clip->setMask(isMask);
    attachment->components()->append(clip);
  }
  // Returns the two vectors as points measured from zero, so that one isNear() compares the whole
  // placement.
  Points placement() {
    OdGePoint3d origin;
    OdGeVector3d u, v;
    attachment->getOrientation(origin, u, v);
    return {origin, OdGePoint3d() + u, OdGePoint3d() + v};
  }

  // Members are built in this order and destroyed in reverse, so the module is there before any
  // database object and outlives them, and the folder outlives the database that was read from it.
  DgnModule module;
  QTemporaryDir folder;
  OdDgDatabasePtr database = OdDgDatabase::createObject();
  OdDgModelPtr model;
  OdDgRasterAttachmentHeaderPtr attachment = OdDgRasterAttachmentHeader::createObject();
};

TEST_F(Attachments, EveryFieldComesBack) {
  // The sizes of their fields, and where a count or a version stands that has to stay.
  const struct {
    int type, kind;
    // Here 0 means that nothing has to stay; otherwise it is the offset of a two-byte number, such
    // as bytes 10 and 11 for kind 4.
    size_t size, kept;
  } cases[] = {{90, 0, 84, 0}, {94, 0, 920, 0}, {91, 1, 8, 0},    {91, 2, 8, 0},
               {91, 3, 8, 0},  {91, 4, 16, 10}, {91, 5, 8, 0},    {91, 7, 152, 0},
               {91, 8, 64, 0}, {91, 9, 528, 0}, {91, 10, 240, 0}, {91, 11, 8, 0}};
  for (const auto& c : cases) {
    // Type and kind make one number in the message of a failure, 9104 for type 91 and kind 4.
    SCOPED_TRACE(c.type * 100 + c.kind);
    const OdDgElementPtr e = ElementClassMap::createElement(c.type, c.kind);
    std::vector<uint8_t> record = recordOf(*e);
    // Elements that can have components hold four more bytes between the header and their fields.
    const size_t from = size_t(e->header().headerEnd()) + (e->components() ? 4 : 0);
    // Stops here if the size is wrong, since the loop below writes by these offsets.
    ASSERT_EQ(record.size(), from + c.size);
    // Behind the kind, which selects the class.
    for (size_t i = 2; i < c.size; ++i)
      if (!c.kept || i < c.kept || i > c.kept + 1) record[from + i] = 0x3F;
    const OdDgElementPtr again = readElementRecord(OdByteReader(record), nullptr);
    ASSERT_EQ(again->isA(), e->isA());
    EXPECT_EQ(recordOf(*again), record);
  }
}

TEST_F(Attachments, OldFilesTellItAllInTheHeader) {
  constexpr size_t kFields = 40;
  std::vector<uint8_t> record = recordOf(*OdDgRasterAttachmentHeader::createObject());
  record[kFields] = 0;  // the version that has flags at the end
  const double extent = 30;
  std::memcpy(record.data() + kFields + 52, &extent, sizeof extent);
  record.insert(record.end(), {0, 0x40, 0, 0, 0, 0, 0, 0});
  // The eight appended bytes are four words of two bytes, and both lengths in the header count
  // such words.
  for (size_t at : {8, 12}) record[at] = uint8_t(record[at] + 4);
  const OdDgElementPtr old = readElementRecord(OdByteReader(record), database);
  auto& e = static_cast<OdDgRasterAttachmentHeader&>(*old);
  model->addElement(&e);
  // The first round reads the old form, which has no components. The setters at its end make two
  // components, and the second round must find the same values through them.
  for (bool isChanged : {false, true}) {
    EXPECT_EQ(e.components()->countComponents(), isChanged ? 2u : 0u);
    EXPECT_EQ(e.getExtent(), OdGePoint2d(30, 0.01));
    EXPECT_EQ(e.getRenderPlane(), 1);
    EXPECT_FALSE(e.getViewFlag(1));
    e.setRenderScalar1(5);
    e.setExtent(e.getExtent());
  }
}

TEST_F(Attachments, OrientationIsCompletedAndTellsWhetherItIsTurned) {
  const OdGeVector3d none;
  // A missing vector is completed at a right angle to the other, in the ratio of the pixel sizes,
  // 16 / 8 = 2 to 16 / 4 = 4. A v of length 0.5 thus gives a u of 0.25, and a u of length 1 a v of
  // 2. Only two given vectors along positive x and y count as not turned.
  const struct {
    OdGeVector3d u, v;
    bool isTurned;
    OdGeVector3d wholeU, wholeV;
  } cases[] = {{{2, 0, 0}, {0, 3, 0}, false, {2, 0, 0}, {0, 3, 0}},
               {{2, 0, 0}, {0, -3, 0}, true, {2, 0, 0}, {0, -3, 0}},
               {none, none, true, {2, 0, 0}, {0, 4, 0}},  // 16 x 16 units, 8 x 4 pixels
               {none, {0, 0.5, 0}, true, {0.25, 0, 0}, {0, 0.5, 0}},
               {{0, 1, 0}, none, true, {0, 1, 0}, {-2, 0, 0}}};
  // Set once for all cases: setOrientation() has to leave the extent alone, or the later ones
  // would be completed from other pixel sizes.
  attachment->setExtent({16, 16});
  for (const auto& c : cases) {
    attachment->setOrientation(kCorner, c.u, c.v);
    EXPECT_EQ(attachment->getTransformedFlag(), c.isTurned);
    EXPECT_TRUE(isNear(placement(), {kCorner, OdGePoint3d() + c.wholeU, OdGePoint3d() + c.wholeV}));
  }
}

TEST_F(Attachments, NeitherRenamingNorUndoMovesThem) {
  const Points before = placement();
  ASSERT_TRUE(attachment->getImage());
  // There is no such file, so the image is gone, but the placement must not depend on its pixels
  // any more.
  attachment->setFileName("other.png");
  EXPECT_FALSE(attachment->getImage());
  EXPECT_TRUE(isNear(placement(), before));
  picture("late.png", 2, 2, QImage::Format_RGB32);
  // The alternate name is used when the first one leads to no image. A width of 2 tells late.png
  // from photo.png.
  attachment->setAlternateFileName("file://late.png");
  ASSERT_TRUE(attachment->getImage());
  EXPECT_EQ(attachment->getImage()->pixelWidth(), 2);

  const OdDgElementId id = attachment->elementId();
  // Both pointers are let go so that the objects close. The attachment is then opened inside the
  // transaction, where its changes can be undone.
  attachment = nullptr;
  model = nullptr;
  database->startTransaction();
  attachment = id.open<OdDgRasterAttachmentHeader>(kOdDgForWrite);
  attachment->transformBy(OdGeMatrix3d::scaling(OdGeScale3d(2, 3, 1)));
  // The corner and both steps are scaled by 2 in x and 3 in y, so (0, 2) becomes (0, 6).
  EXPECT_TRUE(isNear(placement(), {{20, 60, 0}, {0, 6, 0}, {-4, 0, 0}}));
  // The extent grows by the factor of x in both directions, 16 to 32 and 8 to 16.
  EXPECT_EQ(attachment->getExtent(), OdGePoint2d(32, 16));
  attachment->setFileName("third.png");
  // Closes the attachment before the transaction is undone, so that it is opened afresh
  // afterwards.
  attachment = nullptr;
  database->abortTransaction();
  attachment = id.open<OdDgRasterAttachmentHeader>();
  EXPECT_TRUE(isNear(placement(), before));
  EXPECT_EQ(attachment->getFileName(), "other.png");
}

TEST_F(Attachments, ComeBackFromAFileAndInCopies) {
  const auto frame = addFrame();
  frame->setBrightness(0.5);
  addClip({{0, 0}, {4, 0}, {4, 4}}, false);
  attachment->setClipFlag(true);
  // Planes end at 3, which is what 7 is read as below.
  attachment->setRenderPlane(7);
  attachment->setViewFlag(2, false);
  // A number past the eight views must change nothing; views 1 and 8 are checked for that.
  attachment->setViewFlag(9, false);
  attachment->setDisplayPriority(-5);
  attachment->editRender()->setForegroundColor(0x123456);
  const std::vector<uint8_t> settings = recordOf(*attachment->render(), OdDgFiler::kUndo);
  const OdDgElementPtr copy = attachment->clone();
  database->writeFile(folder.filePath("again.dgn"));

  const OdDgDatabasePtr read = open("again.dgn");
  const auto again =
      read->getElementId(attachment->elementId().getHandle()).open<OdDgRasterAttachmentHeader>();
  // The element read from the file and the copy in memory must pass the same checks. The member is
  // replaced because placement() reads from it.
  for (const OdDgRasterAttachmentHeaderPtr& e : {again, OdDgRasterAttachmentHeaderPtr(copy)}) {
    attachment = e;
    EXPECT_TRUE(isNear(placement(), {kCorner, OdGePoint3d() + kUp, OdGePoint3d() + kLeft}));
    EXPECT_EQ(e->getRenderPlane(), 3);
    EXPECT_EQ(e->getDisplayPriority(), -5);
    EXPECT_FALSE(e->getViewFlag(2));
    EXPECT_TRUE(e->getViewFlag(1) && e->getViewFlag(8) && e->getClipFlag());
    EXPECT_EQ(e->render()->getForegroundColor(), 0x123456u);
    EXPECT_EQ(recordOf(*e->render(), OdDgFiler::kUndo).size(), settings.size());
    OdGePoint2dArray points;
    EXPECT_FALSE(e->getClipBoundary(1, points));
    EXPECT_TRUE(e->getClipBoundary(0, points));
    EXPECT_THAT(points, ElementsAre(OdGePoint2d(0, 0), OdGePoint2d(4, 0), OdGePoint2d(4, 4)));
  }
  const auto readFrame = again->getRasterFrameId().open<OdDgRasterFrame>();
  ASSERT_TRUE(readFrame);
  // The brightness may come back slightly rounded, hence the tolerance.
  EXPECT_NEAR(readFrame->getBrightness(), 0.5, 0.01);
  EXPECT_EQ(readFrame->getRasterReferenceId(), again->elementId());
}

// The images that are drawn.
struct Images : OdGiGeometrySimplifier {
  struct Image {
    Points corners;
    OdGiImageDisplay display;
    std::vector<uint32_t> palette;
    OdGiTraits traits;
  };
  std::vector<Image> all;
  // The vectors span whole edges of the image, not single pixels. Palette and traits are copied at
  // once, since they belong to the moment of the call.
  void image(const OdGiRasterImage& image, const OdGePoint3d& origin, const OdGeVector3d& u,
             const OdGeVector3d& v, const OdGiImageDisplay& display) override {
    all.push_back({{origin, origin + u, origin + v}, display, image.palette(), traits()});
  }
};

// Draws into a fresh collector and returns what it was given, with an optional view for the
// context.
std::vector<Images::Image> imagesOf(const OdGiDrawable& drawable, OdDgDatabase* database,
                                    OdDgElementId view = {}) {
  Images images;
  OdGiContextForDgDatabase context(database, view);
  OdGiBaseVectorizer(images, &context).draw(drawable);
  return images.all;
}

TEST_F(Attachments, AreDrawnOnceAlsoByTheirFrame) {
  // The corners are (10, 20), (10, 36) and (2, 20), which is also where the box from (2, 20) to
  // (10, 36) comes from.
  const Points corners = {kCorner, kCorner + kUp * 8, kCorner + kLeft * 4};
  const auto check = [&] {
    const auto seen = imagesOf(*model, database);
    ASSERT_EQ(seen.size(), 1u);
    EXPECT_TRUE(isNear(seen[0].corners, corners));
  };
  check();
  const auto frame = addFrame();
  addFrame();
  // The second addFrame() had linked the attachment to the new frame, and this links it back. The
  // old link must be replaced, so one linkage is left, and the frame without an image draws
  // nothing.
  attachment->setRasterFrameId(frame->elementId());
  EXPECT_EQ(attachment->getLinkages(0x56D0).size(), 1u);
  check();
  OdGeExtents3d box;
  EXPECT_EQ(frame->getGeomExtents(box), eOk);
  EXPECT_TRUE(isNear({box.min, box.max}, {{2, 20, 0}, {10, 36, 0}}));

  const OdDgElementId frameId = frame->elementId();
  OdDgIdMapping mapping;
  database->startTransaction();
  database->cloneElementsWithinDatabase({attachment->elementId()}, model->elementId(), mapping);
  // Undoing the copy must not take the frame of the original with it.
  database->abortTransaction();
  EXPECT_FALSE(frameId.isErased());
  attachment->reopenForWrite();
  attachment->erase();
  // Erasing the attachment itself does erase its frame, so nothing is left to draw.
  EXPECT_TRUE(frameId.isErased());
  EXPECT_TRUE(imagesOf(*model, database).empty());
}

TEST_F(Attachments, ShowWhatTheirClipsLeave) {
  const auto boundary = [this] {
    const auto seen = imagesOf(*attachment, database);
    return seen.empty() ? OdGePoint2dArray() : seen[0].display.boundary;
  };
  // The sum runs over neighbouring points only, so the line has to end at its first point. The
  // absolute value makes the direction irrelevant.
  const auto areaOf = [](const OdGePoint2dArray& line) {
    double sum = 0;
    for (int i = 0; i + 1 < line.size(); ++i)
      sum += line[i].x * line[i + 1].y - line[i + 1].x * line[i].y;
    return std::fabs(sum) / 2;
  };
  attachment->setClipFlag(true);
  addClip({{1, 1}, {2, 1}, {2, 2}, {1, 2}}, true);
  EXPECT_TRUE(boundary().isEmpty());  // masks cut something out of a boundary
  addClip({{100, 0}, {104, 0}, {104, 4}}, false);
  addClip({{-9, 0}, {4, 0}, {4, 1}, {-9, 1}}, false);  // the last one counts
  const OdGePoint2dArray line = boundary();
  // The boundary is cut to the image, x from 0 to 4 and y from 0 to 1, which leaves 4 pixels. The
  // mask starts at y = 1 and takes nothing away. In an image 4 pixels high, turning y over puts
  // the strip between 3 and 4.
  EXPECT_DOUBLE_EQ(areaOf(line), 4);
  for (const OdGePoint2d& p : line) EXPECT_GE(p.y, 3);  // counted from above
  attachment->setClipFlag(false);
  EXPECT_TRUE(boundary().isEmpty());
}

TEST_F(Attachments, OfTwoColoursTakeThoseOfTheirSettings) {
  picture("scan.png", 8, 4, QImage::Format_Mono);
  attachment->setFileName("scan.png");
  // Red is in the lowest byte, so 0x0000FF is pure red; the palettes below are written the same
  // way.
  attachment->editRender()->setBackgroundColor(0x0000FF);
  const auto look = [this] { return imagesOf(*attachment, database).at(0); };
  // The entry (1, 2, 3) that picture() puts first comes second here, and inverting swaps the pair.
  EXPECT_THAT(look().palette, ElementsAre(0x060504, 0x030201));
  EXPECT_EQ(look().traits.secondaryColor, OdCmColor::rgb(255, 0, 0));
  attachment->setInvertFlag(true);
  EXPECT_THAT(look().palette, ElementsAre(0x030201, 0x060504));
  attachment->setTransparentBackground(true);
  attachment->editRender()->setForegroundColor(0);
  EXPECT_TRUE(look().display.isTransparent);
  // A foreground of black would vanish on a black background and is drawn white.
  EXPECT_EQ(look().traits.color, OdCmColor::rgb(255, 255, 255));  // on black
}

TEST_F(Attachments, TellTransparenciesIn255ths) {
  // Builds the fields with the second entry filled in. The length of the list is the size of an
  // entry, so the entry starts at 12 plus that length, and the count of 2 stands four bytes before
  // the end.
  const auto read = [](OdDgElement& e, size_t size, std::initializer_list<uint8_t> second) {
    constexpr size_t kEntries = 12;
    std::vector<uint8_t> bytes(size);
    std::copy(second.begin(), second.end(), &bytes[kEntries + second.size()]);
    bytes[size - 4] = 2;
    OdDgFiler filer{OdByteReader(bytes)};
    e.readFieldsOnly(filer);
  };
  const auto indexed = OdDgRasterAttachmentComponentTransparency::createObject();
  read(*indexed, 528, {7, 51});
  EXPECT_EQ(indexed->getEntryCount(), 2u);
  EXPECT_EQ(indexed->getEntries()[1].colorIndex, 7);
  // 51 / 255 is 0.2.
  EXPECT_DOUBLE_EQ(indexed->getEntries()[1].transparency, 0.2);

  const auto ranges = OdDgRasterAttachmentComponentRGBTransparency::createObject();
  read(*ranges, 240, {1, 2, 3, 4, 5, 6, 255});
  EXPECT_EQ(ranges->getEntryCount(), 2u);
  auto entries = ranges->getEntries();
  EXPECT_EQ(entries[1].firstColor, 0x030201u);
  EXPECT_EQ(entries[1].secondColor, 0x060504u);
  EXPECT_EQ(entries[1].transparency, 1);
  // The array holds more than the two counted entries: back() is its last slot, not the entry read
  // above.
  entries.back().transparency = 0.5;
  ranges->setEntries(entries);
  const std::vector<uint8_t> record = recordOf(*ranges);
  // Twelve bytes and 32 entries of 7 make 236, followed by 4 for the count, so the last
  // transparency is the fifth byte from the end. 0.5 * 255 = 127.5 is rounded to 128.
  EXPECT_EQ(record[record.size() - 5], 128);
}

TEST_F(Attachments, TellMasksFromBoundariesAndHaveExtents) {
  addClip({{0, 0}, {4, 0}, {4, 4}}, false);
  addClip({{1, 1}, {2, 1}, {2, 2}}, true);
  OdGePoint2dArray points;
  EXPECT_EQ(attachment->getMaskCount(), 1u);
  // Masks are counted apart from boundaries, so the second clip is mask 0 and there is no mask 1.
  EXPECT_FALSE(attachment->getMaskBoundary(1, points));
  ASSERT_TRUE(attachment->getMaskBoundary(0, points));
  EXPECT_EQ(points.at(0), OdGePoint2d(1, 1));
  OdGeExtents3d box;
  // The clips do not shrink the extents, which are still those of the whole image.
  EXPECT_EQ(attachment->getGeomExtents(box), eOk);
  EXPECT_TRUE(isNear({box.min, box.max}, {{2, 20, 0}, {10, 36, 0}}));
}

}  // namespace
