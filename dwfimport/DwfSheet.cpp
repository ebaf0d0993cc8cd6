/*
 * Reads a W2D stream through callbacks: handlers are registered on the WT_File, then processNext
 * runs them until it returns false. The measuring pass feeds extents, paper and units to the
 * importer's page mapper and makes no entities; the drawing pass relies on that mapper to place
 * entities, views and viewport outlines. Results land in state shared through the importer, such
 * as its entity writer, font table and database. So measuring comes before drawing, and handlers
 * must be in place before the first processNext.
 */
#include "dwfimport/DwfSheet.h"

#include <QStringList>

#include "dwfimport/DwfGraphics.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbViewport.h"

namespace TD_DWF_IMPORT {

namespace {

// At file scope, not in DwfSheet: sheets are made per stream, but the names of their blocks share
// one symbol table.
int viewportCounter = 1;

// A box of the stream in drawing units. Both corners are mapped first and the sizes taken as
// absolute differences, so a mapping that flips an axis does no harm: min at (10, 40) and max at
// (30, 20) give the centre (20, 30), width 20 and height 20.
struct Window {
  OdGePoint3d center;
  double width, height;
  Window(const DwfPageMapper& page, const WT_Logical_Box& box) {
    const OdGePoint3d p = page.toDrawingPoint(box.max), q = page.toDrawingPoint(box.min);
    center = q + (p - q) / 2;
    width = std::fabs(p.x - q.x);
    height = std::fabs(p.y - q.y);
  }
  void show(OdDbAbstractViewTableRecord& view) const {
    view.centerPoint = center.convert2d();
    view.width = width;
    view.height = height;
  }
};

// The position in the list is the value stored in INSUNITS, so the order must not change: "Feet"
// gives 2, "Millimeters" 4. The match is exact, and a name that isn't listed gives -1, which
// becomes 0, unitless.
int unitsNamed(const OdString& name) {
  static const QStringList kNames = {"",
                                     "Inches",
                                     "Feet",
                                     "Miles",
                                     "Millimeters",
                                     "Centimeters",
                                     "Meters",
                                     "Kilometers",
                                     "Microinches",
                                     "Mils",
                                     "Yards",
                                     "Angstroms",
                                     "Nanometers",
                                     "Microns",
                                     "Decimeters",
                                     "Decameters",
                                     "Hectometers",
                                     "Gigameters",
                                     "Astronomical Units",
                                     "Light Years",
                                     "Parsecs"};
  return std::max(0, kNames.indexOf(name));
}

// Strict on both axes, so a point, a line or an inverted box is no area.
bool isArea(const WT_Logical_Box& box) { return box.min.x < box.max.x && box.min.y < box.max.y; }

// The viewport that is the sheet itself.
OdDbViewport& overallViewport(OdDbLayout& layout) {
  // The first id that opens as a viewport wins; a layout without one gets a new viewport with
  // number 1 in its own block.
  for (OdDbObjectId id : layout.viewports())
    if (auto* v = id.get<OdDbViewport>()) return *v;
  const OdSmartPtr<OdDbViewport> viewport = odNew<OdDbViewport>();
  viewport->setNumber(1);
  layout.getBlockTableRecordId().get<OdDbBlockTableRecord>()->appendOdDbEntity(viewport);
  return *viewport;
}

}  // namespace

template <class Action>
void DwfSheet::onDrawables(Action action) {
  // The empty objects serve just to carry their types: the fold registers the action once for each
  // of them. The action must therefore accept every listed type, by a common base as in measure()
  // or as a generic lambda as in draw().
  const auto on = [&](auto... kind) { (file_.on<decltype(kind)>(action), ...); };
  on(WT_Polyline(), WT_Polygon(), WT_Polymarker(), WT_Polytriangle(), WT_Contour_Set(),
     WT_Outline_Ellipse(), WT_Filled_Ellipse(), WT_Gouraud_Polyline(), WT_Gouraud_Polytriangle(),
     WT_Text(), WT_Image(), WT_PNG_Group4_Image());
}

void DwfSheet::measure() {
  DwfPageMapper& page = importer_.pageMapper;
  onDrawables([&](const WT_Drawable& o) { page.updateExtents(o, file_.rendition()); });
  file_.on<WT_Units>([&](const WT_Units& o) { page.setUnits(o); });
  file_.on<WT_Plot_Info>([&](const WT_Plot_Info& o) {
    page.setPaper(o.width, o.height,
                  o.millimeters ? DwfPageMapper::kMillimeters : DwfPageMapper::kInches);
  });
  file_.on<WT_Viewport>([&](const WT_Viewport& o) {
    file_.applyDefault(o);
    if (!o.contour) return;
    page.updateExtents(*o.contour, file_.rendition());
    page.setClipBox(o.contour->bounds());
  });
  // The body is empty because the handlers do the work inside processNext.
  while (file_.processNext()) {
  }
  // The mapper outlives this pass, so the outline of the last viewport must not go on clipping
  // what is measured next.
  page.setClipBox({});
}

bool DwfSheet::draw() {
  // The handlers refer to this object and to hasGraphics, so the stream has to be read before
  // draw() returns.
  DwfGraphics graphics(importer_, file_);
  bool hasGraphics = false;
  // One object that can't be converted costs that object.
  onDrawables([&](const auto& o) {
    // Set before the attempt, so an object that fails still counts as something to draw.
    hasGraphics = true;
    importer_.entityWriter.setOnWhite(graphics.isOnWhite(o));
    try {
      graphics.draw(o);
    } catch (const OdError& e) {
      importer_.addDamage(name_, OdString(w2dName(o.id())) + ": " + e.description());
    }
  });
  followAttributes();
  followViews();
  followInformation();
  importer_.entityWriter.startStream();
  importer_.imageTable.startStream();
  while (file_.processNext()) {
  }
  // Losses and the error are known once the stream has been read. Losses become plain messages, an
  // error counts as damage; entities made before it stay.
  for (const OdString& loss : file_.losses()) importer_.addMessage(name_ + ": " + loss);
  if (!file_.error().isEmpty()) importer_.addDamage(name_, file_.error());
  return hasGraphics;
}

void DwfSheet::followAttributes() {
  file_.on<WT_Units>([&](const WT_Units& o) {
    // Set again although measure() did so, as the mapper is shared and this stream's units must
    // hold while it is drawn.
    importer_.pageMapper.setUnits(o);
    importer_.database().set(&OdDbHeader::INSUNITS, unitsNamed(o.name));
  });
  file_.on<WT_Layer>([&](const WT_Layer& o) {
    file_.applyDefault(o);
    importer_.entityWriter.setCurrentLayer(o);
  });
  file_.on<WT_Object_Node>([&](const WT_Object_Node& o) {
    file_.applyDefault(o);
    importer_.entityWriter.setCurrentNode(o.number, o.name);
  });
  file_.on<WT_Font>([&](const WT_Font& o) {
    // A text takes its font from the file's rendition but its style from TEXTSTYLE, which the font
    // table sets, so a font has to reach both.
    file_.applyDefault(o);
    importer_.fontTable.setCurrentFont(o);
  });
}

void DwfSheet::showInitialView(const WT_View& o) {
  // Without measured extents or with a flat box there is nothing sensible to show, and the view
  // stays as it was.
  if (!isArea(importer_.pageMapper.extents()) || !isArea(o.box)) return;
  const Window window(importer_.pageMapper, o.box);
  OdDbLayout& layout = importer_.entityWriter.currentLayout();
  // Model space keeps its view in the active record of the viewport table, a paper layout in its
  // overall viewport.
  if (layout.getBlockTableRecordId() == importer_.database().getModelSpaceId()) {
    const OdDbObjectId active = importer_.database().recordNamed(OdDbFields::kViewports, "*Active");
    window.show(*active.get<OdDbViewportTableRecord>());
    return;
  }
  OdDbViewport& sheet = overallViewport(layout);
  sheet.setCenterPoint(window.center);
  sheet.setWidth(window.width);
  sheet.setHeight(window.height);
  // The view is as high as the viewport itself, which makes the scale 1:1: a sheet 200 high shows
  // 200 units.
  sheet.setViewHeight(window.height);
  sheet.setViewCenter(window.center.convert2d());
  layout.lastActiveViewport = sheet.objectId();
}

void DwfSheet::addNamedView(const WT_Named_View& o) {
  const OdString name = odDbValidName(o.name);
  // The name is checked after it was made valid, as that may leave nothing of it.
  if (name.isEmpty() || !isArea(o.box)) return;
  auto& view =
      *importer_.database().recordNamed(OdDbFields::kViews, name).get<OdDbViewTableRecord>();
  Window(importer_.pageMapper, o.box).show(view);
  // With the origin as target and a view straight down the z axis, the centre set by show() counts
  // in the drawing's own x and y.
  view.target = {};
  view.lensLength = 50;
  view.viewDirection = OdGeVector3d::kZAxis;
  view.isPaperspaceView = true;
}

// Everything up to the next viewport lies in a block that is cut off at the viewport's outline.
void DwfSheet::startViewport(const WT_Viewport& o) {
  const WT_Rendition& rendition = file_.rendition();
  // Back to the layout first: the new reference must not end up inside the previous viewport's
  // block, and after a viewport without a usable outline objects go straight to the layout.
  importer_.entityWriter.setCurrentBlock(
      importer_.entityWriter.currentLayout().getBlockTableRecordId());
  importer_.entityWriter.setCurrentNode(-1, {});
  if (!o.contour || o.contour->contours.empty()) return;
  WT_Point_Set outline = o.contour->contours[0];
  // A closed outline repeats its first point: five points of a rectangle become four. Two points
  // are still enough, since a spatial filter takes them as opposite corners of a rectangle.
  if (outline.size() > 2 && outline.front() == outline.back()) outline.pop_back();
  if (outline.size() < 2) return;

  OdDbSymbolTable& blocks = *importer_.database().table(OdDbFields::kBlocks);
  const OdDbObjectId block = importer_.database().recordNamed(
      OdDbFields::kBlocks, uniqueSymbolName("Viewport", blocks, viewportCounter));
  const OdSmartPtr<OdDbBlockReference> reference = odNew<OdDbBlockReference>();
  // Visibility can be switched on later within the viewport, and a hidden reference would hide
  // that content too.
  WT_Rendition visible = rendition;
  visible.visibility.on = true;
  // Done while the layout's block is still current; the switch to the new block follows below. The
  // reference gets no position or scale, so its contents keep their page coordinates.
  importer_.entityWriter.setEntityProperties(*reference, visible,
                                             importer_.linetypeTable.linetypeFor(rendition));
  reference->setColor(OdCmColor::index(7));
  reference->setBlockTableRecord(block);
  importer_.entityWriter.setCurrentBlock(block);

  OdDbSpatialFilter& filter = *OdDbSpatialFilter::of(reference, true);
  filter.boundary.clear();
  for (const WT_Logical_Point& p : outline)
    filter.boundary.append(importer_.pageMapper.toDrawingPoint2d(p));
}

void DwfSheet::followViews() {
  // Each usable view replaces the one before, so the last in the stream stands.
  file_.on<WT_View>([&](const WT_View& o) { showInitialView(o); });
  file_.on<WT_Named_View>([&](const WT_Named_View& o) { addNamedView(o); });
  file_.on<WT_Viewport>([&](const WT_Viewport& o) {
    file_.applyDefault(o);
    startViewport(o);
  });
}

void DwfSheet::followInformation() {
  file_.on<WT_Background>([&](const WT_Background& o) {
    // The options hold red and blue in the opposite order.
    importer_.options().background = swapRedBlue(o.color.value());
  });

  OdDbSummaryInfo& info = importer_.database().summaryInfo;
  // The empty object passes its type alone. The target lies in the database's summary, so it
  // outlives this function, as the handlers run later; a repeated object overwrites the text.
  const auto onText = [&](auto type, OdString& target) {
    using T = decltype(type);
    file_.on<T>([&target](const T& o) { target = o.text; });
  };
  onText(WT_Title(), info.title);
  onText(WT_Subject(), info.subject);
  onText(WT_Author(), info.author);
  onText(WT_Keywords(), info.keywords);
  onText(WT_Comments(), info.comments);
  onText(WT_Creator(), info.lastSavedBy);
  // These have no field of their own in the summary and are appended as custom pairs, in the order
  // in which the stream brings them.
  const auto onProperty = [&](auto type, const char* key) {
    using T = decltype(type);
    file_.on<T>([&info, key](const T& o) { info.custom.push_back({key, o.text}); });
  };
  onProperty(WT_Modification_Time(), "Modification time");
  onProperty(WT_Description(), "Description");
  onProperty(WT_Source_Filename(), "Source file name");
  onProperty(WT_Source_Creation_Time(), "Source creation time");
  onProperty(WT_Source_Modification_Time(), "Source modification time");
  onProperty(WT_Copyright(), "Copyright");
  onProperty(WT_Creation_Time(), "Creation time");
}

}  // namespace TD_DWF_IMPORT
