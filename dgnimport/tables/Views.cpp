// How the design was last seen.
#include "dgn/source/tables/OdDgView.h"
#include "dgnimport/Models.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// The model's global origin becomes the origin of the drawing.
static void applyView(const OdDgView& view, const OdGePoint3d& globalOrigin,
                      OdDbAbstractViewTableRecord& record) {
  const OdGeMatrix3d toWorld = view.getRotation().transpose();
  const OdGeVector3d across = toWorld * OdGeVector3d::kXAxis;
  record.viewDirection = toWorld * OdGeVector3d::kZAxis;
  record.viewTwist = across.angleTo(record.viewDirection.perpVector(), record.viewDirection);
  record.viewMode = 0;
  if (view.getUseCameraFlag()) {
    const OdDgView::Camera camera = view.getCamera();
    record.viewMode = 1;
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
    record.frontClipDistance = camera.frontClip;
    record.backClipDistance = camera.backClip;
  } else {
    const OdGeExtents3d box = view.getExtents();
    record.target = {};
    record.centerPoint = (box.center() - view.getRotation() * globalOrigin.asVector()).convert2d();
    record.width = std::fabs(box.max.x - box.min.x);
    record.height = std::fabs(box.max.y - box.min.y);
  }
}

void importDgnActiveView(const DgnTables& t) {
  const std::vector<OdDgViewPtr> views =
      t.model ? viewsOfModel(*t.model) : std::vector<OdDgViewPtr>();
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
  applyView(view, t.model->getGlobalOrigin(), *active.get<OdDbViewportTableRecord>());
}

}  // namespace TD_DGN_IMPORT
