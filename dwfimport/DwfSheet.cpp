// What W2D streams say of a sheet beside its graphics: views, windows, background and authorship.
#include "dwfimport/DwfImporter.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbViewport.h"

namespace TD_DWF_IMPORT {

namespace {

int viewportCounter = 1;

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

bool isArea(const WT_Logical_Box& box) { return box.min.x < box.max.x && box.min.y < box.max.y; }

// The viewport that is the sheet itself.
OdDbViewport& overallViewport(OdDbLayout& layout) {
  for (OdDbObjectId id : layout.viewports())
    if (auto* v = id.get<OdDbViewport>()) return *v;
  const OdSmartPtr<OdDbViewport> viewport = odNew<OdDbViewport>();
  viewport->setNumber(1);
  layout.getBlockTableRecordId().get<OdDbBlockTableRecord>()->appendOdDbEntity(viewport);
  return *viewport;
}

}  // namespace

void DwfImporter::showInitialView(const WT_View& o) {
  if (!isArea(pageMapper.extents()) || !isArea(o.box)) return;
  const Window window(pageMapper, o.box);
  OdDbLayout& layout = entityWriter.currentLayout();
  if (layout.getBlockTableRecordId() == database().getModelSpaceId()) {
    const OdDbObjectId active = database().recordNamed(OdDbFields::kViewports, "*Active");
    window.show(*active.get<OdDbViewportTableRecord>());
    return;
  }
  OdDbViewport& sheet = overallViewport(layout);
  sheet.setCenterPoint(window.center);
  sheet.setWidth(window.width);
  sheet.setHeight(window.height);
  sheet.setViewHeight(window.height);
  sheet.setViewCenter(window.center.convert2d());
  layout.lastActiveViewport = sheet.objectId();
}

void DwfImporter::addNamedView(const WT_Named_View& o) {
  const OdString name = odDbValidName(o.name);
  if (name.isEmpty() || !isArea(o.box)) return;
  auto& view = *database().recordNamed(OdDbFields::kViews, name).get<OdDbViewTableRecord>();
  Window(pageMapper, o.box).show(view);
  view.target = {};
  view.lensLength = 50;
  view.viewDirection = OdGeVector3d::kZAxis;
  view.isPaperspaceView = true;
}

// Everything up to the next viewport lies in a block that is cut off at the viewport's outline.
void DwfImporter::startViewport(const WT_Viewport& o, const WT_Rendition& rendition) {
  entityWriter.setCurrentBlock(entityWriter.currentLayout().getBlockTableRecordId());
  entityWriter.setCurrentNode(-1, {});
  if (!o.contour || o.contour->contours.empty()) return;
  WT_Point_Set outline = o.contour->contours[0];
  if (outline.size() > 2 && outline.front() == outline.back()) outline.pop_back();
  if (outline.size() < 2) return;

  OdDbSymbolTable& blocks = *database().table(OdDbFields::kBlocks);
  const OdDbObjectId block = database().recordNamed(
      OdDbFields::kBlocks, uniqueSymbolName("Viewport", blocks, viewportCounter));
  const OdSmartPtr<OdDbBlockReference> reference = odNew<OdDbBlockReference>();
  WT_Rendition visible = rendition;
  visible.visibility.on = true;
  entityWriter.setEntityProperties(*reference, visible, linetypeTable.linetypeFor(rendition));
  reference->setColor(OdCmColor::index(7));
  reference->setBlockTableRecord(block);
  entityWriter.setCurrentBlock(block);

  OdDbSpatialFilter& filter = *OdDbSpatialFilter::of(reference, true);
  filter.boundary.clear();
  for (const WT_Logical_Point& p : outline) filter.boundary.append(pageMapper.toDrawingPoint2d(p));
}

void DwfImporter::describeSheet(WT_File& file) {
  file.on<WT_View>([&](const WT_View& o) { showInitialView(o); });
  file.on<WT_Named_View>([&](const WT_Named_View& o) { addNamedView(o); });
  file.on<WT_Viewport>([&](const WT_Viewport& o) {
    file.applyDefault(o);
    startViewport(o, file.rendition());
  });
  file.on<WT_Background>([&](const WT_Background& o) {
    options().background = int32_t(o.color.b) << 16 | o.color.g << 8 | o.color.r;
  });

  OdDbSummaryInfo& info = database().summaryInfo;
  const auto onText = [&](auto type, OdString& target) {
    using T = decltype(type);
    file.on<T>([&target](const T& o) { target = o.text; });
  };
  onText(WT_Title(), info.title);
  onText(WT_Subject(), info.subject);
  onText(WT_Author(), info.author);
  onText(WT_Keywords(), info.keywords);
  onText(WT_Comments(), info.comments);
  onText(WT_Creator(), info.lastSavedBy);
  const auto onProperty = [&](auto type, const char* key) {
    using T = decltype(type);
    file.on<T>([&info, key](const T& o) { info.custom.push_back({key, o.text}); });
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
