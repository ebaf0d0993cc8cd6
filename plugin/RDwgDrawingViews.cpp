// What a program has drawn of a solid lies in model space, far from everything else, and is seen
// through one viewport of a sheet only. The host would show it there too, in every viewport.
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbViewport.h"
#include "plugin/RDwgImporter.h"

// Such a view takes the place of its viewport.
void RDwgImporter::moveDrawingViews(OdDbDatabase& database) {
  if (!database.hadAny(OdDbDrawingView::rxClass())) return;
  auto* model = database.getModelSpaceId().get<OdDbBlockTableRecord>();
  if (!model) return;
  std::vector<OdDbObjectId> others;
  std::vector<OdDbViewport*> replaced;  // one may show several
  for (const OdDbObjectId id : model->listedEntities()) {
    auto* view = id.get<OdDbDrawingView>();
    auto* viewport = view ? view->viewport().get<OdDbViewport>() : nullptr;
    auto* sheet = viewport ? viewport->ownerId().get<OdDbBlockTableRecord>() : nullptr;
    if (!sheet || view->transformBy(viewport->modelToPaper()) != eOk) {
      others.push_back(id);
      continue;
    }
    sheet->append(id);
    view->setOwnerId(sheet->objectId());
    replaced.push_back(viewport);
  }
  for (OdDbViewport* viewport : replaced) viewport->erase();
  model->swapEntities(others);
}
