// How the design was last seen, and the views that it keeps under a name.
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Models.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

enum ViewMode { kPerspective = 1, kClipsFront = 2, kClipsBack = 4, kFrontIsNotAtEye = 16 };

// How far along a line the middle of its part in a box lies, or the place nearest to the box's
// middle if it misses the box. 0 for a model that holds nothing.
static double middleInBox(const OdGePoint3d& from, const OdGeVector3d& along,
                          const OdGeExtents3d& box) {
  if (!box.isValidExtents()) return 0;
  const OdGePoint3d step = OdGePoint3d() + along;
  const double nearest = (box.center() - from).dot(along);
  double first = -1e300, last = 1e300;
  for (double OdGePoint3d::*axis : {&OdGePoint3d::x, &OdGePoint3d::y, &OdGePoint3d::z}) {
    const double low = box.min.*axis - from.*axis, high = box.max.*axis - from.*axis;
    const double speed = step.*axis;
    if (std::fabs(speed) <= kGeTol && (low > 0 || high < 0)) return nearest;
    if (std::fabs(speed) <= kGeTol) continue;
    first = std::max(first, std::min(low / speed, high / speed));
    last = std::min(last, std::max(low / speed, high / speed));
  }
  return first <= last ? (first + last) / 2 : nearest;
}

// Where the model holds something. One that shows nothing but references has no range of its own:
// it holds what has arrived of it. That takes long to measure, and from above no depth matters.
static OdGeExtents3d boxOf(const OdDgModel& model, const OdGeVector3d& viewDirection,
                           const DgnTables& t) {
  const OdGeExtents3d own = model.getStoredRange();
  const bool isEmpty = !own.isValidExtents() || own.min.isEqualTo(own.max);
  const auto* layout = t.importer.lookupObjectId(model.elementId()).get<OdDbLayout>();
  if (!isEmpty || !layout || viewDirection.isParallelTo(OdGeVector3d::kZAxis)) return own;
  const auto [known, isNew] = t.arrivedBoxes.try_emplace(layout);
  OdGeExtents3d& box = known->second;
  const OdGeVector3d origin = model.getGlobalOrigin().asVector();
  const auto* block = layout->getBlockTableRecordId().get<OdDbBlockTableRecord>();
  if (isNew && block && block->getGeomExtents(box) == eOk)
    box = {box.min + origin, box.max + origin};
  return box;
}

// The model's global origin becomes the origin of the drawing. It may be null.
static void applyView(const DgnTables& t, const OdDgView& view, const OdDgModel* model,
                      OdDbAbstractViewTableRecord& record) {
  const OdGePoint3d globalOrigin = model ? model->getGlobalOrigin() : OdGePoint3d();
  const OdGeMatrix3d toWorld = view.getRotation().transpose();
  const OdGeVector3d across = toWorld * OdGeVector3d::kXAxis;
  record.viewDirection = toWorld * OdGeVector3d::kZAxis;
  record.viewTwist = across.angleTo(record.viewDirection.perpVector(), record.viewDirection);
  record.viewMode = 0;
  const auto& styles = OdDgnImportContext::current().visualStyles;
  if (const auto style = styles.find(view.getDisplayStyleId().getHandle()); style != styles.end()) {
    record.renderMode = 1;
    record.visualStyle = style->second;
  }
  // From the target towards the viewer.
  double front, back;
  if (view.getUseCameraFlag()) {
    const OdDgView::Camera camera = view.getCamera();
    record.viewMode = kPerspective;
    record.target =
        camera.position - globalOrigin.asVector() - record.viewDirection * camera.focalLength;
    record.viewDirection *= camera.focalLength;
    const OdGeExtents2d& window = camera.extents;
    record.centerPoint = window.min + (window.max - window.min) / 2;
    record.width = window.max.x - window.min.x;
    record.height = window.max.y - window.min.y;
    // Of a film of 36 by 24 mm.
    const double halfWidth = std::max(std::fabs(window.min.x), std::fabs(window.max.x)),
                 halfHeight = std::max(std::fabs(window.min.y), std::fabs(window.max.y));
    if (halfWidth > 0 && halfHeight > 0)
      record.lensLength =
          std::min(camera.focalLength * 12 / halfHeight, camera.focalLength * 18 / halfWidth);
    front = camera.focalLength - camera.frontClip;
    back = camera.focalLength - camera.backClip;
  } else {
    const OdGeExtents3d box = view.getExtents();
    // Programs that show all from above turn to the target, which had better be something seen.
    OdGePoint3d seen = box.center();
    if (model)
      seen.z +=
          middleInBox(toWorld * seen, record.viewDirection, boxOf(*model, record.viewDirection, t));
    if (view.getUseFrontClippingFlag()) seen.z = std::min(seen.z, box.max.z);
    if (view.getUseBackClippingFlag()) seen.z = std::max(seen.z, box.min.z);
    const OdGePoint3d middle = seen - view.getRotation() * globalOrigin.asVector();
    record.target = OdGePoint3d() + record.viewDirection * middle.z;
    record.centerPoint = middle.convert2d();
    record.width = std::fabs(box.max.x - box.min.x);
    record.height = std::fabs(box.max.y - box.min.y);
    front = box.max.z - seen.z;
    back = box.min.z - seen.z;
  }
  if (front - back <= kGeTol) return;  // nothing would be left
  record.frontClipDistance = front;
  record.backClipDistance = back;
  if (view.getUseFrontClippingFlag()) record.viewMode |= kClipsFront | kFrontIsNotAtEye;
  if (view.getUseBackClippingFlag()) record.viewMode |= kClipsBack;
}

void DgnImporter::importActiveView(const DgnTables& t) {
  std::vector<OdDgViewPtr> views;
  if (t.model)
    views = viewsOfModel(*t.model);
  else if (const auto group = t.design.getActiveViewGroupId().open<OdDgViewGroup>())
    group->forEachView(kOdDgForRead, [&views](OdDgView& view) { views.push_back(&view); });
  if (views.empty()) return;
  int8_t& index = t.importer.options().importViewIndex;
  const bool isChosen = index >= 0 && index < 8;
  const auto wanted = std::find_if(views.begin(), views.end(), [&](const OdDgViewPtr& view) {
    return isChosen ? view->getIndex() == index : view->getVisibleFlag();
  });
  const OdDgView& view = wanted == views.end() ? *views.front() : **wanted;
  // From here on this view decides what is seen.
  if (!isChosen) index = int8_t(view.getIndex());
  const OdDbObjectId active = t.drawing().recordNamed(OdDbFields::kViewports, "*Active");
  applyView(t, view, t.model.get(), *active.get<OdDbViewportTableRecord>());
}

void DgnImporter::importNamedViews(const DgnTables& t) {
  OdDbSymbolTable& views = *t.drawing().table(OdDbFields::kViews);
  OdDgNamedViewTable(t.design).forEach(kOdDgForRead, [&](const OdDgView& view) {
    const OdString own = view.getName(), name = odDbValidName(own);
    const auto* layout = t.importer.lookupObjectId(view.getModelId()).get<OdDbLayout>();
    // Of a model that the drawing doesn't hold there is nothing to look at.
    if (name.isEmpty() || views.has(own) || !layout) return;
    t.importer.guard(odFormat("View \"%ls\"", qUtf16Printable(own)), [&] {
      const auto record = odNew<OdDbViewTableRecord>();
      const auto model = view.getModelId().open<OdDgModel>();
      applyView(t, view, model.get(), *record);
      record->isPaperspaceView = layout->getBlockTableRecordId() != t.drawing().getModelSpaceId();
      if (record->isPaperspaceView) record->layout = layout->objectId();
      // Another view may have the same name but for what drawings don't allow in it.
      record->setName(freeName(views, name));
      views.add(record, t.freeHandle(view));
    });
  });
}

}  // namespace TD_DGN_IMPORT
