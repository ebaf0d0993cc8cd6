/*
 * Turns the raster pictures of a stream into picture files and places them in the drawing as image
 * entities. A raster is encoded and gets a definition, whose file lies in the picture folder under
 * a name made from its content; later uses of the same identifier share that definition. The
 * encoded bytes also stay in memory with a reactor for the database. When the drawing is saved,
 * the reactor writes them beside it and points the definitions to the new files.
 */
#include "dwfimport/DwfImageTable.h"

#include <QBuffer>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QImageReader>
#include <QSaveFile>
#include <cstring>

#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbSymbolTable.h"
#include "kit/runtime/OdRxEvent.h"

namespace TD_DWF_IMPORT {

namespace {

// How a raster format is stored. A bytesPerPixel of -1 marks data that keeps its own compression
// and is not rewritten as a bitmap.
struct Form {
  const char* extension;
  bool transparent;
  int bytesPerPixel;  // of those that become bitmaps; 0: one bit
};

Form formOf(int format) {
  switch (format) {
    case WT_Raster::Bitonal_Mapped:
    case WT_Raster::Group3X_Mapped:
      return {".bmp", false, 0};
    case WT_Raster::RGB:
      return {".bmp", false, 3};
    case WT_Raster::RGBA:
      return {".bmp", true, 4};
    case WT_Raster::JPEG:
      return {".jpg", false, -1};
    case WT_Raster::PNG:
      return {".png", true, -1};
    case WT_Raster::Group4:
    case WT_Raster::Group4X_Mapped:
      return {".tif", true, -1};
    // Everything else is read as one byte for a pixel, an index into the colour map.
    default:
      return {".bmp", false, 1};
  }
}

// Facsimile group 4 as a file: one strip with a head of its own. Some streams bring that along.
std::vector<uint8_t> tiffOf(const WT_Raster& raster) {
  const std::vector<uint8_t>& data = raster.data;
  // Data that begins with the mark of either byte order is a whole TIFF file already. The size
  // test keeps the comparison inside the data.
  for (const char* head : {"II*", "MM"})
    if (data.size() > 4 && !std::memcmp(data.data(), head, std::strlen(head))) return data;
  enum : uint16_t { kShort = 3, kLong = 4, kGroup4 = 4 };
  // The second colour is that of the pixels that facsimile calls black.
  const auto& colors = raster.colorMap;
  const auto light = [](const WT_RGBA32& c) { return c.r + c.g + c.b; };
  // A map of black and then white has sums 0 and 765, so it is inverse and the field below gets 1.
  // A map that hasn't two colours counts as not inverse.
  const bool isInverse = colors.size() == 2 && light(colors[1]) > light(colors[0]);
  struct Field {
    uint16_t tag, type;
    uint32_t value;
  };
  const uint32_t rows = uint32_t(raster.rows);
  // TIFF wants the fields in ascending order of their tags. The strip follows the head of 8 bytes,
  // the count, nine fields of 12 bytes and the closing offset, thus at 122; another field would
  // change the 9 there.
  const Field fields[] = {
      {256, kLong, uint32_t(raster.columns)},  // width
      {257, kLong, rows},                      // height
      {258, kShort, 1},                        // bits of a pixel
      {259, kShort, kGroup4},                  // compression
      {262, kShort, isInverse},                // whether 0 is black
      {273, kLong, 8 + 2 + 12 * 9 + 4},        // where the strip begins
      {277, kShort, 1},                        // samples of a pixel
      {278, kLong, rows},                      // of the strip
      {279, kLong, uint32_t(data.size())},
  };
  OdByteWriter w;
  w.put("II*\0", 4);
  w.u32(8);
  w.u16(uint16_t(std::size(fields)));
  for (const Field& f : fields) {
    w.u16(f.tag);
    w.u16(f.type);
    w.u32(1);
    // In this byte order a short value written as four bytes has its digits in the first two,
    // where readers look for it.
    w.u32(f.value);
  }
  // No further directory follows.
  w.u32(0);
  w.put(data.data(), data.size());
  return w.bytes;
}

// QSaveFile replaces the target only on commit, so a write that fails halfway leaves an earlier
// file as it was.
bool save(const OdString& path, const std::vector<uint8_t>& bytes) {
  QSaveFile file(path);
  return file.open(QIODevice::WriteOnly) &&
         file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size())) ==
             qint64(bytes.size()) &&
         file.commit();
}

// The pictures of one drawing, written again beside it whenever it is saved.
class DwfEventReactor : public OdRxEventReactor {
 public:
  static DwfEventReactor& forDatabase(OdDbDatabase* database) {
    OdSmartPtr<DwfEventReactor>& reactor = all()[database];
    if (!reactor) {
      reactor = odNew<DwfEventReactor>();
      odrxAddReactor(reactor);
    }
    return *reactor;
  }
  void addImage(EmbeddedImageDef image) { images_.push_back(std::move(image)); }

  void beginSave(OdDbDatabase* database, const OdString& fileName) override {
    const auto own = all().find(database);
    // Each reactor hears of the events of all databases and acts only on its own.
    if (own == all().end() || own->second != this || fileName.isEmpty()) return;
    for (const EmbeddedImageDef& image : images_)
      if (auto* definition = image.definition.get<OdDbRasterImageDef>())
        image.writeImageFile(fileName, *definition);
  }
  void databaseToBeDestroyed(OdDbDatabase* database) override {
    const auto own = all().find(database);
    if (own == all().end() || own->second != this) return;
    // The map may hold the last reference. This one keeps the object alive until the method ends,
    // since it still removes itself after the entry is gone.
    const OdSmartPtr<DwfEventReactor> last = own->second;
    // Otherwise a new database at the same address would be given these pictures.
    all().erase(own);
    odrxRemoveReactor(this);
  }

 private:
  static std::map<OdDbDatabase*, OdSmartPtr<DwfEventReactor>>& all() {
    static std::map<OdDbDatabase*, OdSmartPtr<DwfEventReactor>> reactors;
    return reactors;
  }
  std::vector<EmbeddedImageDef> images_;
};

}  // namespace

std::vector<uint8_t> encodeImageStream(const WT_Raster& raster) {
  if (raster.format == WT_Raster::Group4 || raster.format == WT_Raster::Group4X_Mapped)
    return tiffOf(raster);
  const int bytesPerPixel = formOf(raster.format).bytesPerPixel;
  if (bytesPerPixel < 0) return raster.data;
  const uint64_t columns = uint64_t(std::max(raster.columns, 0)),
                 rows = uint64_t(std::max(raster.rows, 0));
  // A row of one-bit pixels is rounded up to whole bytes: 10 columns take 2 bytes, or 30 with
  // three bytes for each pixel.
  const uint64_t rowSize = bytesPerPixel ? columns * uint64_t(bytesPerPixel) : (columns + 7) / 8;
  // Negative sizes were made 0 above and end here too. The product can't overflow: even 4 bytes
  // times the largest 32-bit columns and rows fits into 64 bits. Past this test the loops below
  // stay inside the data.
  if (columns == 0 || rows == 0 || rowSize * rows > raster.data.size())
    throw OdError("a picture with less pixels than it should have");
  // Rows of a bitmap end on a multiple of four bytes: 30 needs 2 more. The outer remainder makes
  // it 0 instead of 4 for a row of 32.
  const uint64_t padding = (4 - rowSize % 4) % 4;
  std::vector<WT_RGBA32> colors = raster.colorMap;
  // One-bit pixels need exactly two colours; without them 0 is black and 1 is white. Pixels of
  // three or four bytes carry their colour themselves, so their file gets no table.
  if (!bytesPerPixel && colors.size() != 2) colors = {{0, 0, 0}, {255, 255, 255}};
  if (bytesPerPixel > 1) colors.clear();
  // The two heads take 14 and 40 bytes and each colour 4, so two colours put the pixels at 62.
  const uint32_t pixelsAt = uint32_t(54 + 4 * colors.size());

  OdByteWriter w;
  w.put("BM", 2);
  w.u32(uint32_t(pixelsAt + rows * (rowSize + padding)));
  w.u32(0);
  w.u32(pixelsAt);
  w.u32(40);
  w.u32(uint32_t(columns));
  w.u32(uint32_t(rows));
  w.u16(1);
  w.u16(uint16_t(bytesPerPixel ? 8 * bytesPerPixel : 1));
  // No compression, and no statement of picture size or resolution.
  w.zeros(16);
  w.u32(uint32_t(colors.size()));
  w.u32(0);
  for (const WT_RGBA32& c : colors) w.u32(c.value());
  // A bitmap with a positive height begins with its bottom row.
  for (uint64_t row = rows; row-- > 0;) {
    const uint8_t* p = raster.data.data() + row * rowSize;
    if (bytesPerPixel <= 1) {
      w.put(p, rowSize);
    } else {
      for (uint64_t i = 0; i < columns; ++i, p += bytesPerPixel) {
        // Bitmaps store blue first, so 1, 2, 3 is written as 3, 2, 1. The fourth byte is written
        // only for pixels that have one.
        const uint8_t pixel[] = {p[2], p[1], p[0], bytesPerPixel == 4 ? p[3] : uint8_t(0)};
        w.put(pixel, size_t(bytesPerPixel));
      }
    }
    w.zeros(padding);
  }
  return w.bytes;
}

void EmbeddedImageDef::writeImageFile(const OdString& drawing, OdDbRasterImageDef& target) const {
  const QFileInfo file(drawing);
  const QDir folder = file.absoluteDir();
  OdString path;
  // With a stable name each save writes the same file again: plan.dwg and Image1 with .jpg give
  // plan_Image1.jpg. Without one, the first free number is taken, so existing files stay and each
  // save adds another.
  if (!stableName.isEmpty()) {
    path = folder.filePath(file.completeBaseName() + '_' + stableName + extension);
  } else {
    int n = 0;
    do {
      path = folder.filePath(odFormat("image%d", n++) + extension);
    } while (QFileInfo::exists(path));
  }
  // If writing fails, the definition keeps the file it had.
  if (save(path, bytes)) target.setSourceFileName(path);
}

void DwfImageTable::importImage(const WT_Raster& raster, const WT_Rendition& rendition) {
  if (rendition.blockRef.format == "Thumbnail") return;
  const Form form = formOf(raster.format);
  // The entry stays null if encoding throws, so the next use of the identifier tries again.
  OdDbObjectId& definition = definitions_[raster.identifier];
  if (definition.isNull() || raster.identifier == 0) {  // 0 identifies nothing
    EmbeddedImageDef image;
    image.bytes = encodeImageStream(raster);
    image.extension = form.extension;
    image.columns = raster.columns;
    image.rows = raster.rows;
    definition = createEmbeddedImageDef(std::move(image));
  }
  const OdSmartPtr<OdDbRasterImage> entity = odNew<OdDbRasterImage>();
  importer_.entityWriter.setEntityProperties(*entity, rendition,
                                             importer_.linetypeTable.linetypeFor(rendition));
  const DwfPageMapper& page = importer_.pageMapper;
  // The corners are the origin, the end of the width and the end of the height. Their differences
  // give the two sides: from 10, 20 to 50, 40 these are 40, 0 and 0, 20 before mapping.
  const std::array<WT_Logical_Point, 3> upright = {
      raster.min, {raster.max.x, raster.min.y}, {raster.min.x, raster.max.y}};
  const auto& corners = raster.turned ? *raster.turned : upright;
  const OdGePoint3d origin = page.toDrawingPoint(corners[0]);
  setImage(*entity, definition, origin, page.toDrawingPoint(corners[1]) - origin,
           page.toDrawingPoint(corners[2]) - origin, form.transparent);
}

OdDbObjectId DwfImageTable::createEmbeddedImageDef(EmbeddedImageDef image) {
  OdDbDatabase& database = importer_.database();
  auto* dictionary = OdDbRasterImageDef::createImageDictionary(&database).get<OdDbDictionary>();
  // Counts on through all drawings of the process; the loop below passes over keys that this
  // dictionary has already.
  static int counter = 1;
  OdString key;
  do {
    key = odFormat("Image%d", counter++);
  } while (dictionary->has(key));
  if (image.stableName.isEmpty() && importer_.options().useStableImageNames) image.stableName = key;
  // The name may come out of the file.
  image.stableName = odDbValidName(image.stableName);
  if (image.stableName == "." || image.stableName == "..") image.stableName = key;

  const OdSmartPtr<OdDbRasterImageDef> definition = odNew<OdDbRasterImageDef>();
  // Shares the bytes of the image without a copy, so these must stay in place while the data is
  // read; the image is moved away only at the end.
  QByteArray data = QByteArray::fromRawData(reinterpret_cast<const char*>(image.bytes.data()),
                                            int(image.bytes.size()));
  QBuffer buffer(&data);
  // Read from the head of the encoded picture. Where Qt can't tell the size, that of the raster
  // serves.
  const QSize size = QImageReader(&buffer).size();
  definition->setSize(size.isValid() ? OdGePoint2d(size.width(), size.height())
                                     : OdGePoint2d(image.columns, image.rows));
  // Named by its content: opening the file again writes nothing new.
  const QDir folder(database.appServices().pictureFolder());
  const OdString extension =
      image.extension.isEmpty() ? '.' + QFileInfo(image.stableName).suffix() : image.extension;
  // Sixteen hexadecimal digits of the hash make the name, so equal pictures with the same
  // extension share one file.
  const OdString path = folder.filePath(
      QCryptographicHash::hash(data, QCryptographicHash::Sha1).toHex().left(16) + extension);
  // A failure costs only this file and a message: the definition is still made, and the bytes are
  // kept for the next save of the drawing.
  if (folder.mkpath(".") && (QFileInfo::exists(path) || save(path, image.bytes)))
    definition->setSourceFileName(path);
  else
    importer_.addMessage("a picture can't be written to " + path);
  // The image needs this id before it goes to the reactor, which finds the definition by it when
  // saving.
  image.definition = dictionary->setAt(key, definition);
  const OdDbObjectId id = image.definition;
  DwfEventReactor::forDatabase(&database).addImage(std::move(image));
  return id;
}

void DwfImageTable::setImage(OdDbRasterImage& entity, OdDbObjectId definition,
                             const OdGePoint3d& origin, const OdGeVector3d& u,
                             const OdGeVector3d& v, bool transparent) const {
  entity.setImageDefId(definition);
  entity.setOrientation(origin, u, v);
  entity.setDisplayOpt(OdDbRasterImage::kShow, true);
  // Lets the picture show also where it is turned against the screen.
  entity.setDisplayOpt(OdDbRasterImage::kShowUnAligned, true);
  entity.setDisplayOpt(OdDbRasterImage::kTransparent, transparent);
  // The middle of the range from 0 to 100, which leaves the picture unchanged.
  entity.setBrightness(50);
  entity.setContrast(50);
  // The boundary is in pixels of the definition, so this one shows the whole picture. The
  // definition must have its size by now.
  const OdGePoint2d size = definition.get<OdDbRasterImageDef>()->size();
  entity.setClipBoundary({{0, 0}, size});
}

}  // namespace TD_DWF_IMPORT
