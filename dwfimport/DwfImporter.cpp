/*
 * Tells from the first twelve bytes of the input whether it is a bare graphics stream or a
 * package, and brings its contents into the drawing. A bare stream is drawn into the space on
 * show. A package is walked section by section: a sheet gets its layout, then its raster overlays,
 * then its graphics, while models are handed to their own conversion. The sections share the
 * entity writer, the page mapper and the tables, so per-sheet state is reset between them. Losses
 * become messages in the drawing, and two flags, for something read and something lost, settle the
 * result at the end.
 */
#include "dwfimport/DwfImporter.h"

#include <algorithm>

#include "dwfimport/DwfSheet.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/dwf/DWFFont.h"
#include "kit/dwf/W2dInput.h"
#include "kit/runtime/OdRxSystemServices.h"

namespace TD_DWF_IMPORT {

namespace {

// Takes both kinds of slash: in "a/b\c.png" the later one is at 3, so the text from 4 on, "c.png",
// is left. Without a slash both searches give -1, and the whole path comes back.
OdString lastPart(const OdString& path) {
  return path.mid(std::max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

constexpr char kNothingLeft[] = "the file is damaged, and nothing of it can be read";

int resultOf(const DWFException& e) {
  switch (e.type()) {
    case DWFException::kInvalidPassword:
      return OdDwfImport::kInvalidPassword;
    case DWFException::kIO:
      return OdDwfImport::kCannotOpenFile;
    default:
      return OdDwfImport::kUnknownError;
  }
}

}  // namespace

void DwfImporter::addMessage(const OdString& text) {
  odTrace("DwfImporter: " + text);
  database().messages.push_back(text);
}

// The log gets the exact cause and the drawing a general text, save for an unknown packing, which
// is named. Several damaged parts of one sheet give one message, as a text that is already there
// isn't added again.
void DwfImporter::addDamage(const OdString& title, const OdString& why) {
  odTrace("DwfImporter: " + title + ": " + why);
  const OdString text = (title.isEmpty() ? "the drawing" : title) + ": " +
                        (why == kW2dUnknownPacking ? why : "damaged parts are missing");
  std::vector<OdString>& messages = database().messages;
  if (std::count(messages.begin(), messages.end(), text) == 0) messages.push_back(text);
}

int DwfImporter::import() {
  borrowedBlocks.clear();
  if (!properties_->database) return kInvalidFile;
  entityWriter.setDatabase(properties_->database);
  entityWriter.setColorRules(properties_->preserveColorIndices, properties_->dwgPalette);
  hideImageFrames();
  try {
    OdStreamBufPtr stream = properties_->stream;
    if (!stream) stream = odSystemServices()->createFile(properties_->dwfPath);
    // Blocks made by this import get handles from this seed upwards, which tells them from those
    // that the drawing had before.
    const OdDbHandle before = database().handseed();
    const int result = importInput(*stream);
    // Viewports and parts of models: none is a definition that somebody would insert.
    database()
        .table(OdDbFields::kBlocks)
        ->forEach<OdDbBlockTableRecord>([&](const OdDbBlockTableRecord& block) {
          if (block.handle() >= before && block.getLayoutId().isNull())
            borrowedBlocks.push_back(block.handle());
        });
    return result;
  } catch (const DWFException& e) {
    odTrace("DwfImporter: " + e.description());
    addMessage(e.type() == DWFException::kInvalidPassword ? e.description() : kNothingLeft);
    return resultOf(e);
  } catch (const OdError_FileException& e) {
    addMessage(e.description());
    return kCannotOpenFile;
  }
}

// The setting belongs to the whole drawing, in one object of its named dictionary, which is made
// here if it is missing.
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
  // The kind is found by looking ahead: the readers below need the stream where it stood, which
  // needn't be at 0.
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
    // The measuring pass has to be over before setupPage and fitToPaper, which use what it
    // collects in the page mapper. The stream is then wound back for the pass that draws.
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
  return resultOfReading();
}

int DwfImporter::importPackage(OdStreamBuf& stream) {
  DWFPackageReader reader(stream.readAll(), properties_->password);
  std::vector<DWFSection> sections = reader.manifestSections();
  if (!reader.damage().isEmpty()) {
    odTrace("DwfImporter: " + reader.damage());
    addMessage("The table of contents of the file is damaged");
  }
  int count = 0;
  for (const DWFSection& s : sections)
    count += s.type == kDwfPlotSection || s.type == kDwfModelSection;
  const int wanted = properties_->layoutNumber;
  if (wanted > count) return kUnknownError;
  // Each sheet or model takes its share of the progress: with four of them a quarter, with a
  // single chosen layout the whole.
  const int layoutCount = wanted == -1 ? count : 1;

  ProgressScope progress(database());
  int plots = 0, failure = kSuccess;
  for (DWFSection& section : sections) {
    int result = kSuccess;
    if (section.type == kDwfPlotSection) {
      // Plot sections are counted from 0, so a wanted number of 1 takes the second one, whatever
      // other sections lie between. With -1 the count isn't used.
      if (wanted == -1 || plots++ == wanted)
        result = importPlotSection(reader, section, progress, layoutCount);
    } else if (section.type == kDwfModelSection && properties_->importW3d) {
      result = importW3dSection(reader, section, progress, layoutCount);
    }
    if (result == kSuccess) continue;
    addMessage(section.title + ": left out, " +
               (result == kDecryptionError ? "as it is encrypted" : "as it has no graphics"));
    // The first failure is kept. It becomes the result if no section gave anything readable;
    // otherwise the messages alone tell of it.
    if (failure == kSuccess) failure = result;
  }
  // Sheets have layouts and models the model space, which the units are those of.
  if (modelUnits_) database().set(&OdDbHeader::INSUNITS, modelUnits_);
  return failure == kSuccess || readSomething_ ? resultOfReading() : failure;
}

int DwfImporter::resultOfReading() {
  // Nothing read and nothing lost is an empty drawing, and a success. Losses change the result
  // only where nothing at all was read.
  if (readSomething_ || !lostSomething_) return kSuccess;
  if (!database().messages.back().endsWith(kW2dUnknownPacking)) addMessage(kNothingLeft);
  return kUnknownError;
}

int DwfImporter::importPlotSection(DWFPackageReader& reader, DWFSection& section,
                                   ProgressScope& progress, int layoutCount) {
  readDescriptor(reader, section);
  properties_->background = swapRedBlue(section.paper().color);
  // Has to come before the overlays, which are appended to the writer's current block.
  makeSectionLayout(sectionLayoutName(section));
  const Images overlays = importRasterOverlays(reader, section);
  const int result = importSheet({reader, section, progress, layoutCount, "", true}, overlays);
  resetState();
  return result;
}

// A section is imported with what it has.
void DwfImporter::readDescriptor(DWFPackageReader& reader, DWFSection& section) {
  try {
    section.readDescriptor(reader);
  } catch (const DWFException& e) {
    // A wrong password is no damage of one section: it goes up to import() and ends the whole
    // import.
    if (resultOf(e) == kInvalidPassword) throw;
    addDamage(section.title, e.description());
  }
}

// --- what a section brings along

OdString DwfImporter::sectionLayoutName(const DWFSection& section) const {
  // Ignores case, so "Plan" and "PLAN" count as one name.
  const auto isUsed = [this](const OdString& name) {
    return std::any_of(usedLayoutNames_.begin(), usedLayoutNames_.end(),
                       [&name](const OdString& used) { return odEqualNoCase(used, name); });
  };
  const DWFProperty* property = section.property("Layout Name", "");
  if (!property) property = section.property("Layout Name", "AutoCAD Drawing");
  if (!property) return {};
  OdString name = odDbValidName(property->value.isEmpty() ? section.title : property->value);
  // Two sheets may state the same layout name. The second then takes the name of its section, and
  // if that is used too, an empty one, for which makeSectionLayout finds a number.
  if (isUsed(name)) name = odDbValidName(section.name);
  return isUsed(name) ? OdString() : name;
}

void DwfImporter::makeSectionLayout(OdString name) {
  // Static, so it counts on through later imports. The loop below passes over numbers whose
  // layouts exist.
  static int counter = 1;
  OdDbDictionary* layouts = database().dictionaryNamed("ACAD_LAYOUT");
  const OdDbObjectId present = name.isEmpty() ? OdDbObjectId() : layouts->getAt(name);
  // A layout that the drawing already has under this name is drawn into, not doubled.
  if (present.get<OdDbLayout>()) {
    entityWriter.setCurrentLayout(present);
  } else {
    while (name.isEmpty() || layouts->has(name)) name = odFormat("Layout%d", counter++);
    entityWriter.setCurrentLayout(database().createLayout(name));
  }
  usedLayoutNames_.push_back(name);
}

DwfImporter::Images DwfImporter::importRasterOverlays(DWFPackageReader& reader,
                                                      const DWFSection& section) {
  Images images;
  for (const DWFResource* r : section.resourcesByRole("raster overlay")) {
    if (r->kind != DWFResource::kImage) continue;
    try {
      const double width = std::fabs(r->extents[2] - r->extents[0]);
      const double height = std::fabs(r->extents[3] - r->extents[1]);
      EmbeddedImageDef image;
      image.bytes = dwfReadAll(*reader.open(r->href));
      image.stableName = lastPart(r->href);
      // Held to 1e9, as a double beyond the range of int can't be converted to one.
      image.columns = int(std::min(width, 1e9));
      image.rows = int(std::min(height, 1e9));
      const OdSmartPtr<OdDbRasterImage> entity = odNew<OdDbRasterImage>();
      entityWriter.currentBlock().appendOdDbEntity(entity);
      const OdGeMatrix3d place = matrixFromRows(r->transform);
      // The transformed origin is a corner of the picture, and the axes are stretched to its full
      // size: with extents from 10 to 110 across, u is the first axis times 100.
      imageTable.setImage(*entity, imageTable.createEmbeddedImageDef(std::move(image)),
                          place * OdGePoint3d(), place.axis(0) * width, place.axis(1) * height,
                          false);
      images.push_back(entity);
    } catch (const OdError& e) {
      // Costs this one picture; the loop goes on with the next.
      addDamage(section.title, e.description());
    }
  }
  return images;
}

void DwfImporter::loadEmbeddedFonts(DWFPackageReader& reader, const DWFSection& section) {
  for (const DWFResource* r : section.resourcesByRole("font")) {
    if (r->kind != DWFResource::kFont) continue;
    try {
      const OdString family = dwfFontFace(dwfReadAll(*reader.open(r->href))).family;
      // Maps the name that the section gives the font to the family found inside the font file.
      if (!family.isEmpty()) fontTable.embeddedFontNames[r->logfontName] = family;
    } catch (const OdError& e) {
      addDamage(section.title, e.description());
    }
  }
}

void DwfImporter::processW2dStream(WT_File& file, bool measuringPass, const OdString& name) {
  DwfSheet sheet(*this, file, name);
  // Returns before the flags, so that a sheet counts as read or lost by its drawing pass alone.
  if (measuringPass) return sheet.measure();
  readSomething_ |= sheet.draw();
  lostSomething_ |= !file.error().isEmpty();
}

void DwfImporter::resetState() {
  pageMapper = {};
  fontTable.reset();
}

}  // namespace TD_DWF_IMPORT
