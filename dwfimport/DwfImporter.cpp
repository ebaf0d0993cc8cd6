#include "dwfimport/DwfImporter.h"

#include <cstring>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/dwf/DWFFont.h"
#include "kit/dwf/XamlFile.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace TD_DWF_IMPORT {

namespace {

const char kPlot[] = "com.autodesk.dwf.ePlot";
const char kModel[] = "com.autodesk.dwf.eModel";
const char kGraphics[] = "2d streaming graphics";
const char kOverlay[] = "2d vector overlay";
const char kMarkup[] = "2d vector markup";
const char kSecuredW2d[] = "application/x-w2d-s";

OdString lastPart(const OdString& path) {
  return path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

// Gives pages the parts that their section lists.
class Access : public WT_OpcResourceMaterializer {
 public:
  Access(DWFPackageReader& reader, const DWFSection& section)
      : reader_(reader), section_(section) {}
  Result getPartInputStream(const OdString& path, DWFInputStreamPtr* stream) override {
    if (!stream) return kNoPlace;
    if (!path.startsWith("./") && path.contains('/')) return kBadPath;
    const OdString name = path.startsWith("./") ? path.mid(2) : path;
    const DWFResource* part = section_.resourceByHref(name);
    if (!part && !section_.resources.empty()) {
      const OdString& first = section_.resources[0].href;
      part = section_.resourceByHref(first.left(first.lastIndexOf('/') + 1) + name);
    }
    if (!part) return kNoSuchPart;
    try {
      *stream = reader_.open(part->href);
    } catch (const DWFException&) {
      return kCannotOpen;
    }
    return kSuccess;
  }

 private:
  DWFPackageReader& reader_;
  const DWFSection& section_;
};

int resultOf(const DWFException& e) {
  if (!std::strcmp(e.type(), "DWFInvalidPasswordException")) return OdImporter::kInvalidPassword;
  return std::strcmp(e.type(), "DWFIOException") ? OdImporter::kUnknownError
                                                 : OdImporter::kCannotOpenFile;
}

}  // namespace

void DwfImporter::addMessage(const OdString& text) {
  odTrace("DwfImporter: " + text);
  database().messages.push_back(text);
}

int DwfImporter::import() {
  if (!properties_->database) return kInvalidFile;
  entityWriter.setDatabase(properties_->database);
  entityWriter.setColorRules(properties_->preserveColorIndices, properties_->dwgPalette);
  hideImageFrames();
  try {
    OdStreamBufPtr stream = properties_->stream;
    if (!stream) stream = odSystemServices()->createFile(properties_->dwfPath);
    return importInput(*stream);
  } catch (const DWFException& e) {
    addMessage(e.description());
    return resultOf(e);
  } catch (const OdError_FileException& e) {
    addMessage(e.description());
    return kCannotOpenFile;
  }
}

void DwfImporter::hideImageFrames() {
  constexpr char kName[] = "ACAD_IMAGE_VARS";
  OdDbDictionary* all = database().namedObjectsDictionary();
  auto* variables = all->getAt(kName).get<OdDbRasterVariables>();
  if (!variables)
    variables = all->setAt(kName, odNew<OdDbRasterVariables>()).get<OdDbRasterVariables>();
  variables->imageFrame = 0;
}

int DwfImporter::importInput(OdStreamBuf& stream) {
  std::array<uint8_t, 12> head;
  if (stream.length() - stream.tell() < head.size()) return kCannotOpenFile;
  stream.getBytes(head.data(), head.size());
  stream.seek(-int64_t(head.size()), OdStreamBuf::kSeekFromCurrent);
  switch (DWFPackageInfo::of(head).kind) {
    case DWFPackageInfo::kW2dStream:
    case DWFPackageInfo::kOldStream:
      return importStream(stream);
    case DWFPackageInfo::kZip:
      xamlInput = true;
      return importPackage(stream);
    case DWFPackageInfo::kPackage:
      return importPackage(stream);
    default:
      return kCannotOpenFile;
  }
}

// A stream without a package goes into the space that the drawing shows.
int DwfImporter::importStream(OdStreamBuf& stream) {
  const OdDbObjectId block =
      database().header().TILEMODE ? database().getModelSpaceId() : database().getPaperSpaceId();
  entityWriter.setCurrentLayout(
      OdSmartPtr<OdDbBlockTableRecord>(block.safeOpenObject())->getLayoutId());
  const uint64_t start = stream.tell();
  {
    DWFInputStreamWrapper source(stream);
    WT_File file(source);
    processW2dStream(file, true, {});
  }
  stream.seek(int64_t(start), OdStreamBuf::kSeekFromStart);
  ProgressScope progress(database());
  ProgressMonitor monitor(progress, stream.length() - start, 100);
  DWFMonitoredInputStream source(std::make_unique<DWFInputStreamWrapper>(stream), monitor);
  OdDbLayout& layout = entityWriter.currentLayout();
  pageMapper.setupPage(database(), layout, properties_->paperWidth, properties_->paperHeight,
                       DwfPageMapper::kMillimeters);
  pageMapper.fitToPaper(database(), layout);
  WT_File file(source);
  processW2dStream(file, false, "the drawing");
  resetState();
  return readSomething_ || !lostSomething_ ? kSuccess : kUnknownError;
}

int DwfImporter::importPackage(OdStreamBuf& stream) {
  DWFPackageReader reader(stream.readAll(), properties_->password);
  std::vector<DWFSection> sections = reader.manifestSections();
  if (!reader.damage().isEmpty()) addMessage(reader.damage());
  int count = 0;
  for (const DWFSection& s : sections) count += s.type == kPlot || s.type == kModel;
  const int wanted = properties_->layoutNumber;
  if (wanted > count) return kUnknownError;
  const int layoutCount = wanted == -1 ? count : 1;

  ProgressScope progress(database());
  int plots = 0;
  for (DWFSection& section : sections) {
    int result = kSuccess;
    if (section.type == kPlot) {
      if (wanted == -1 || plots++ == wanted)
        result = importPlotSection(reader, section, progress, layoutCount);
    } else if (section.type == kModel && properties_->importW3d) {
      result = importW3dSection(reader, section, progress, layoutCount);
    }
    if (result != kSuccess) return result;
  }
  return readSomething_ || !lostSomething_ ? kSuccess : kUnknownError;
}

int DwfImporter::importPlotSection(DWFPackageReader& reader, DWFSection& section,
                                   ProgressScope& progress, int layoutCount) {
  try {
    section.readDescriptor(reader);
  } catch (const DWFException& e) {
    if (resultOf(e) == kInvalidPassword) throw;
    addMessage(section.title + ": " + e.description());
  }
  const DWFPaper& paper = section.paper();
  const auto units = DwfPageMapper::Units(paper.units);
  properties_->background =
      int32_t((paper.color & 0xFF) << 16 | (paper.color & 0xFF00) | (paper.color >> 16 & 0xFF));
  makeSectionLayout(sectionLayoutName(section));
  const auto overlays = importRasterOverlays(reader, section);
  OdDbLayout& layout = entityWriter.currentLayout();

  ResourcePass pass{reader, section, progress, layoutCount, kGraphics, true};

  if (xamlInput) {
    for (pass.measuringPass = true;; pass.measuringPass = false) {
      for (const char* role : {kGraphics, kOverlay}) {
        pass.role = role;
        importXamlResources(pass);
      }
      if (!pass.measuringPass) break;
      pageMapper.setupPage(database(), layout, paper.width, paper.height, units);
      pageMapper.fitToPaper(database(), layout);
    }
    resetState();
    return kSuccess;
  }

  loadEmbeddedFonts(reader, section);
  int result = measureStreamingGraphics(reader, section);
  // Pictures are placed on the paper; the graphics may have another origin.
  if (pageMapper.isMatrixActive())
    for (const auto& image : overlays) image->transformBy(pageMapper.pageMatrix());
  pass.role = kOverlay;
  if (result == kSuccess) result = importW2dResources(pass);
  if (result != kSuccess) return result;
  pageMapper.setupPage(database(), layout, paper.width, paper.height, units);
  pass.measuringPass = false;
  for (const char* role : {kGraphics, kOverlay, kMarkup}) {
    pass.role = role;
    result = importW2dResources(pass);
    if (result != kSuccess) return result;
  }
  resetState();
  return kSuccess;
}

// --- what a section brings along

OdString DwfImporter::sectionLayoutName(const DWFSection& section) const {
  const auto isUsed = [this](const OdString& name) {
    return std::find(usedLayoutNames_.begin(), usedLayoutNames_.end(), name) !=
           usedLayoutNames_.end();
  };
  const DWFProperty* property = section.property("Layout Name", "");
  if (!property) property = section.property("Layout Name", "AutoCAD Drawing");
  if (!property) return {};
  OdString name = odDbValidName(property->value.isEmpty() ? section.title : property->value);
  if (isUsed(name)) name = odDbValidName(section.name);
  return isUsed(name) ? OdString() : name;
}

void DwfImporter::makeSectionLayout(OdString name) {
  static int counter = 1;
  OdDbDictionary* layouts = database().dictionaryNamed("ACAD_LAYOUT");
  const OdDbObjectId present = name.isEmpty() ? OdDbObjectId() : layouts->getAt(name);
  if (present.get<OdDbLayout>()) {
    entityWriter.setCurrentLayout(present);
  } else {
    while (name.isEmpty() || layouts->has(name)) name = odFormat("Layout%d", counter++);
    entityWriter.setCurrentLayout(database().createLayout(name));
  }
  usedLayoutNames_.push_back(name);
}

std::vector<OdSmartPtr<OdDbRasterImage>> DwfImporter::importRasterOverlays(
    DWFPackageReader& reader, const DWFSection& section) {
  std::vector<OdSmartPtr<OdDbRasterImage>> images;
  for (const DWFResource* r : section.resourcesByRole("raster overlay")) {
    if (r->kind != DWFResource::kImage) continue;
    try {
      const double width = std::fabs(r->extents[2] - r->extents[0]);
      const double height = std::fabs(r->extents[3] - r->extents[1]);
      EmbeddedImageDef image;
      image.bytes = dwfReadAll(*reader.open(r->href));
      image.stableName = lastPart(r->href);
      image.columns = int(std::min(width, 1e9));
      image.rows = int(std::min(height, 1e9));
      const OdSmartPtr<OdDbRasterImage> entity = odNew<OdDbRasterImage>();
      entityWriter.currentBlock().appendOdDbEntity(entity);
      const OdGeMatrix3d place = matrixFromRows(r->transform);
      imageTable.setImage(*entity, imageTable.createEmbeddedImageDef(std::move(image)),
                          place * OdGePoint3d(), place.axis(0) * width, place.axis(1) * height,
                          false);
      images.push_back(entity);
    } catch (const OdError& e) {
      addMessage(section.title + ": " + e.description());
    }
  }
  return images;
}

void DwfImporter::loadEmbeddedFonts(DWFPackageReader& reader, const DWFSection& section) {
  for (const DWFResource* r : section.resourcesByRole("font")) {
    if (r->kind != DWFResource::kFont) continue;
    try {
      fontTable.embeddedFontNames[r->logfontName] =
          dwfFontFamily(dwfReadAll(*reader.open(r->href)));
    } catch (const OdError& e) {
      addMessage(section.title + ": " + e.description());
    }
  }
}

// --- its graphics

int DwfImporter::measureStreamingGraphics(DWFPackageReader& reader, const DWFSection& section) {
  const auto resources = section.resourcesByRole(kGraphics);
  if (resources.empty()) return kSuccess;
  const DWFResource& main = *resources[0];
  if (main.mime == kSecuredW2d) return kDecryptionError;
  try {
    const DWFInputStreamPtr stream = reader.open(main.href);
    WT_File file(*stream);
    processW2dStream(file, true, {});
  } catch (const DWFException&) {
    // Told when it is drawn.
  }
  pageMapper.placeMainResource(matrixFromRows(main.transform));
  return kSuccess;
}

int DwfImporter::importW2dResources(const ResourcePass& pass) {
  for (const DWFResource* r : pass.section.resourcesByRole(pass.role)) {
    if (r->mime == kSecuredW2d) return kDecryptionError;
    pageMapper.placeResource(matrixFromRows(r->transform));
    const OdString name = pass.section.title + ", " + pass.role;
    try {
      DWFInputStreamPtr stream = pass.reader.open(r->href);
      const double share = pass.measuringPass ? 0 : 100.0 / pass.layoutCount;
      ProgressMonitor monitor(pass.progress, stream->available(), share);
      DWFMonitoredInputStream source(std::move(stream), monitor);
      if (!pass.measuringPass) pageMapper.fitToPaper(database(), entityWriter.currentLayout());
      WT_File file(source);
      processW2dStream(file, pass.measuringPass, name);
    } catch (const DWFException& e) {
      loseResource(pass, name, e);
    }
  }
  return kSuccess;
}

void DwfImporter::importXamlResources(const ResourcePass& pass) {
  const DWFPaper& paper = pass.section.paper();
  for (const DWFResource* r : pass.section.resourcesByRole(pass.role)) {
    WT_XAML_Page sheet;
    sheet.paperWidth = paper.width;
    sheet.paperHeight = paper.height;
    sheet.logicalPerUnit = paper.units == DWFPaper::kInches ? 96000 : 4000;
    const double* t = r->transform.data();
    for (int i = 0; i < 2; ++i) {
      sheet.transform.entry[i][0] = t[i];
      sheet.transform.entry[i][1] = t[4 + i];
      sheet.transform.entry[i][2] = t[12 + i];
    }
    const OdString name = pass.section.title + ", " + pass.role;
    try {
      const DWFInputStreamPtr stream = pass.reader.open(r->href);
      Access parts(pass.reader, pass.section);
      WT_XAML_File file(*stream, sheet, parts);
      processW2dStream(file, pass.measuringPass, name);
    } catch (const DWFException& e) {
      loseResource(pass, name, e);
    }
  }
}

// Told once, when it should be drawn.
void DwfImporter::loseResource(const ResourcePass& pass, const OdString& name,
                               const DWFException& why) {
  if (pass.measuringPass) return;
  addMessage(name + ": " + why.description());
  lostSomething_ = true;
}

void DwfImporter::resetState() {
  pageMapper = {};
  fontTable.reset();
  imageTable.reset();
  entityWriter.startStream();
}

}  // namespace TD_DWF_IMPORT
