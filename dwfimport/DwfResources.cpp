// The passes over the graphics of a sheet: first to measure them, then to draw them.
#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/dwf/XamlFile.h"

namespace TD_DWF_IMPORT {

namespace {

const char kGraphics[] = "2d streaming graphics";
const char kOverlay[] = "2d vector overlay";
const char kMarkup[] = "2d vector markup";
const char kSecuredW2d[] = "application/x-w2d-s";
const char kExtension[] = "/dwfx/2007/relationships/graphics2dextensionresource";

// Gives pages the parts that their section lists.
class Access : public WT_OpcResourceMaterializer {
 public:
  Access(DWFPackageReader& reader, const DWFSection& section)
      : reader_(reader), section_(section) {}
  Result getPartInputStream(const OdString& path, DWFInputStreamPtr* stream) override {
    if (!stream) return kNoPlace;
    // Accepted are names without a slash and paths that begin with "./".
    if (!path.startsWith("./") && path.contains('/')) return kBadPath;
    const OdString name = path.startsWith("./") ? path.mid(2) : path;
    const DWFResource* part = section_.resourceByHref(name);
    if (!part && !section_.resources.empty()) {
      const OdString& first = section_.resources[0].href;
      // A name not found as it stands is looked for beside the section's first resource: with
      // "a/b/page.x" first, "font" becomes "a/b/font".
      part = section_.resourceByHref(first.left(first.lastIndexOf('/') + 1) + name);
    }
    if (!part) return kNoSuchPart;
    try {
      *stream = reader_.open(part->href);
    } catch (const DWFException&) {
      // The failure is passed on as a result code, so a DWFException from opening the part doesn't
      // leave this method.
      return kCannotOpen;
    }
    return kSuccess;
  }

 private:
  DWFPackageReader& reader_;
  const DWFSection& section_;
};

WT_XAML_Page pageOf(const DWFSection& section, const DWFResource& resource) {
  WT_XAML_Page page;
  page.paperWidth = section.paper().width;
  page.paperHeight = section.paper().height;
  // What follows the question mark of the reference selects the canvas: "page?c1" gives "c1".
  page.canvas = resource.href.section('?', 1);
  page.isSheetItself = resource.role == kGraphics;
  // The resource's sixteen numbers are stored by rows, so x takes entries 0, 4 and 12 and y takes
  // 1, 5 and 13; the last of each is the translation.
  for (size_t i = 0; i < 2; ++i) {
    page.transform.entry[i][0] = resource.transform[i];
    page.transform.entry[i][1] = resource.transform[4 + i];
    page.transform.entry[i][2] = resource.transform[12 + i];
  }
  return page;
}

OdGeMatrix3d placeOf(const WT_XAML_Page& page) {
  const OdGeMatrix2d flat = page.logicalToPaper();
  OdGeMatrix3d place;
  for (int i = 0; i < 2; ++i) {
    place(i, 0) = flat.entry[i][0];
    place(i, 1) = flat.entry[i][1];
    // The flat translation sits in column 2 and moves to column 3; z stays untouched.
    place(i, 3) = flat.entry[i][2];
  }
  return place;
}

const DWFResource* extensionOf(const DWFSection& section, const DWFResource& resource) {
  for (const DWFResourceRelationship& r : resource.relationships)
    if (r.type.endsWith(kExtension)) return section.resourceById(r.resourceId);
  return nullptr;
}

}  // namespace

// This belongs between measuring and drawing: it needs the matrix that measuring settled, and
// fitToPaper needs the paper that is set here.
void DwfImporter::setupSheet(const DWFPaper& paper, const Images& overlays) {
  // Pictures are placed on the paper; the graphics may have another origin.
  if (pageMapper.isMatrixActive())
    for (const auto& image : overlays) image->transformBy(pageMapper.paperToDrawing());
  pageMapper.setupPage(database(), entityWriter.currentLayout(), paper.width, paper.height,
                       DwfPageMapper::Units(paper.units));
}

// Told once, when it should be drawn.
void DwfImporter::loseResource(const ResourcePass& pass, const DWFException& why) {
  // A resource that fails while it is measured is opened again for drawing, and reporting both
  // would tell it twice.
  if (pass.measuringPass) return;
  addDamage(pass.section.title, why.description());
  lostSomething_ = true;
}

int DwfImporter::importSheet(const ResourcePass& pass, const Images& overlays) {
  // Packages of either kind lose and gain the twelve bytes before the archive.
  for (const DWFResource* r : pass.section.resourcesByRole(kGraphics)) xamlInput = r->isPage();
  return xamlInput ? importXamlSheet(pass, overlays) : importW2dSheet(pass, overlays);
}

// --- W2D streams

int DwfImporter::importW2dSheet(ResourcePass pass, const Images& overlays) {
  // The pass is a copy, so role and measuringPass can change without the caller noticing. Graphics
  // and overlays are measured first, then the sheet is set up, and then everything is drawn, with
  // overlays and markup after the graphics.
  loadEmbeddedFonts(pass.reader, pass.section);
  if (const int result = measureStreamingGraphics(pass.reader, pass.section)) return result;
  pass.role = kOverlay;
  if (const int result = importW2dResources(pass)) return result;
  setupSheet(pass.section.paper(), overlays);
  pass.measuringPass = false;
  for (const char* role : {kGraphics, kOverlay, kMarkup}) {
    pass.role = role;
    if (const int result = importW2dResources(pass)) return result;
  }
  return kSuccess;
}

int DwfImporter::measureStreamingGraphics(DWFPackageReader& reader, const DWFSection& section) {
  const auto resources = section.resourcesByRole(kGraphics);
  if (resources.empty()) return kSuccess;
  const DWFResource& main = *resources[0];
  // Checked before opening, as a secured stream ends the import of the sheet with an error instead
  // of counting as damage.
  if (main.mime == kSecuredW2d) return kDecryptionError;
  try {
    const DWFInputStreamPtr stream = reader.open(main.href);
    WT_File file(*stream);
    processW2dStream(file, true, {});
  } catch (const DWFException&) {
    // Told when it is drawn.
  }
  const OdGeMatrix3d place = matrixFromRows(main.transform);
  // Without units in the stream, the resource's own transform is believed if it lays the measured
  // extents on the paper. If it doesn't, placeMainResource returns at once and fitToPaper scales
  // the drawing later.
  if (!pageMapper.isMatrixActive() &&
      pageMapper.isOnPaper(place, section.paper().width, section.paper().height))
    pageMapper.usePaperUnits();
  else
    pageMapper.placeMainResource(place);
  return kSuccess;
}

int DwfImporter::importW2dResources(const ResourcePass& pass) {
  for (const DWFResource* r : pass.section.resourcesByRole(pass.role)) {
    if (r->mime == kSecuredW2d) return kDecryptionError;
    // Has to come before the stream is processed, because points are converted with the matrix set
    // here.
    pageMapper.placeResource(matrixFromRows(r->transform));
    try {
      DWFInputStreamPtr stream = pass.reader.open(r->href);
      // Measuring doesn't move the meter. With four layouts, drawing a resource moves it by up to
      // 25 steps.
      const double share = pass.measuringPass ? 0 : 100.0 / pass.layoutCount;
      // The length is asked for before the stream is moved into source. The monitor is declared
      // first so that it outlives the source that reports to it.
      ProgressMonitor monitor(pass.progress, stream->available(), share);
      DWFMonitoredInputStream source(std::move(stream), monitor);
      // Fitting relies on the finished extents and on the layout's paper, which exist only after
      // measuring.
      if (!pass.measuringPass) pageMapper.fitToPaper(database(), entityWriter.currentLayout());
      WT_File file(source);
      processW2dStream(file, pass.measuringPass, pass.section.title);
    } catch (const DWFException& e) {
      loseResource(pass, e);
    }
  }
  return kSuccess;
}

// --- pages of markup

int DwfImporter::importXamlSheet(ResourcePass pass, const Images& overlays) {
  pass.role = kGraphics;
  // The graphics are measured before the test below, since reading them is what can make the
  // matrix active.
  importXamlResources(pass);
  // A page that states no units of its drawing arrives as it lies on the paper.
  const auto graphics = pass.section.resourcesByRole(kGraphics);
  if (!graphics.empty() && pageMapper.isMatrixActive())
    pageMapper.placeMainResource(placeOf(pageOf(pass.section, *graphics[0])));
  else
    pageMapper.usePaperUnits();
  pass.role = kOverlay;
  importXamlResources(pass);

  setupSheet(pass.section.paper(), overlays);
  pass.measuringPass = false;
  // Markup is drawn but was not measured, so it has no influence on the fit.
  for (const char* role : {kGraphics, kOverlay, kMarkup}) {
    pass.role = role;
    importXamlResources(pass);
  }
  return kSuccess;
}

void DwfImporter::importXamlResources(const ResourcePass& pass) {
  for (const DWFResource* r : pass.section.resourcesByRole(pass.role)) {
    // Each resource has its own try, so one that can't be read doesn't keep the others from being
    // imported.
    try {
      readXamlResource(pass, *r);
    } catch (const DWFException& e) {
      loseResource(pass, e);
    }
  }
}

void DwfImporter::readXamlResource(const ResourcePass& pass, const DWFResource& resource) {
  const WT_XAML_Page page = pageOf(pass.section, resource);
  // While measuring, the resource is not placed: the main transform is settled only after the
  // graphics have been read.
  if (!pass.measuringPass) {
    pageMapper.placeResource(placeOf(page));
    pageMapper.fitToPaper(database(), entityWriter.currentLayout());
  }
  const DWFInputStreamPtr stream = pass.reader.open(resource.href);
  DWFInputStreamPtr extension;
  // A failing extension is reported by itself, and the page is still read, with a null pointer in
  // its place.
  try {
    if (const DWFResource* part = extensionOf(pass.section, resource))
      extension = pass.reader.open(part->href);
  } catch (const DWFException& e) {
    loseResource(pass, e);
  }
  // Declared before the file that uses it, so that it is still there while the page is processed.
  Access parts(pass.reader, pass.section);
  WT_XAML_File file(*stream, page, parts, extension.get());
  processW2dStream(file, pass.measuringPass, pass.section.title);
}

}  // namespace TD_DWF_IMPORT
