/*
 * Brings models of a design into blocks of a drawing: one into model space, sheets into layouts of
 * their own. Both ways go through importWholeModel, which sets the look that the chosen view
 * gives, has importModelElements bring the contents in drawing order and then moves the new
 * entities by the global origin. The look and the record of arrived models live in
 * OdDgnImportContext, which therefore has to be current. tellModelsLeftOut reads that record, so
 * it belongs after the imports.
 */
#include "dgnimport/Models.h"

#include <algorithm>
#include <cmath>

#include "dgn/source/cells/OrderedReferences.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgNamedGroup.h"
#include "dgn/source/tables/OdDgViewGroup.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Units.h"
#include "dgnimport/references/ReferenceLook.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbLayout.h"

namespace TD_DGN_IMPORT {

namespace {

// The view that the option "ImportViewIndex" names; null when the model has none.
OdDgViewPtr chosenView(const OdDgModel& model) {
  for (const OdDgViewPtr& view : viewsOfModel(model))
    if (view->getIndex() == OdDgnImportContext::current().options().importViewIndex) return view;
  return nullptr;
}

ModelLook lookIn(const OdDgViewPtr& view) {
  ModelLook look;
  look.view = view;
  // Without a view there is no level mask either, so isLevelVisible lets all levels through.
  if (!view) return look;
  look.levelMask.emplace();
  view->database()->getLevelTable()->forEachRecord(
      kOdDgForRead, [&](const OdDgLevelTableRecord& level) {
        look.levelMask->emplace(level.getEntryId(), view->isLevelVisible(level));
      });
  return look;
}

// As its view shows it, with its global origin at the origin of the drawing.
void importWholeModel(const OdDgModel& model, OdDbBlockTableRecord& into) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  ModelLook seen = lookIn(chosenView(model));
  seen.pixelScale = pixelSizeOf(model) / context.pixelSize;
  const OdDgnTemporary look(context.look, seen);
  // Taken before anything arrives: entities with this handle or a higher one are moved below, and
  // what the block held before stays in place.
  const OdDbHandle before = into.database()->handseed();
  context.references.arrivedModels.insert(model.elementId());
  importModelElements(model, into);
  transformNewEntities(into, before,
                       OdGeMatrix3d::translation(-model.getGlobalOrigin().asVector()));
}

void importElements(const std::vector<OdDgElementId>& elements, OdDbBlockTableRecord& into) {
  for (OdDgElementId id : elements)
    if (const OdDgElementPtr element = id.openElement())
      OdDgnImportPE::importElement(*element, into);
}

void importReferences(const std::vector<OdDgOrderedReference>& references,
                      OdDbBlockTableRecord& into) {
  for (const OdDgOrderedReference& reference : references) {
    const OdDgnTemporary part(OdDgnImportContext::current().look.part, reference.part);
    importElements({reference.id}, into);
  }
}

}  // namespace

double pixelSizeOf(const OdDgModel& model) {
  constexpr double kUsualWindow = 1000;  // pixels, for designs that nobody has looked at
  const std::vector<OdDgViewPtr> views = viewsOfModel(model);
  if (views.empty()) return 1;
  const auto open = std::find_if(views.begin(), views.end(),
                                 [](const OdDgViewPtr& view) { return view->getVisibleFlag(); });
  const OdDgView& view = open == views.end() ? *views.front() : **open;
  const double width = view.getUseCameraFlag()
                           ? view.getCamera().extents.max.x - view.getCamera().extents.min.x
                           : view.getDelta().x;
  const OdDgView::Window window = view.getWindowRectangle();
  const double pixels = std::abs(window.right - window.left);
  // A view 500 units wide in a window of 1000 pixels gives 0.5. A width of about 0 counts as 1,
  // and a window without width as the usual one, so the result stays above 0, as the logarithm in
  // builtInLineStyleScale needs of a pixel scale.
  return (std::fabs(width) > kGeTol ? std::fabs(width) : 1) / (pixels > 0 ? pixels : kUsualWindow);
}

void transformNewEntities(OdDbBlockTableRecord& block, OdDbHandle since, const OdGeMatrix3d& m) {
  if (m.isIdentity()) return;
  for (OdDbObjectId id : block.entities()) {
    // Handles are given out in rising order, so those from the mark on belong to the newcomers.
    auto* entity = id.handle() >= since ? id.get<OdDbEntity>() : nullptr;
    if (!entity) continue;
    entity->transformBy(m);
    const double scale = m.scale();
    entity->setLinetypeScale(entity->linetypeScale() * scale);
    auto* dimension = id.get<OdDbDimension>();
    if (!dimension) continue;
    dimension->settleBlock();
    // DIMSCALE lets text and arrows grow with the rest, while DIMLFAC keeps the number: a length
    // of 10 scaled by 2 measures 20, and a factor that goes from 1 to 0.5 makes it read 10 again.
    if (std::fabs(scale - 1) <= kGeTol) continue;
    const OdDbDimVars vars = dimension->dimVars();
    dimension->setDimVar(&OdDbDimVars::DIMSCALE, vars.DIMSCALE * scale);
    dimension->setDimVar(&OdDbDimVars::DIMLFAC, vars.DIMLFAC / scale);
  }
}

void importModelElements(const OdDgModel& model, OdDbBlockTableRecord& into) {
  // A referenced model mustn't replace the background of the one that refers to it, so only the
  // outermost sets it.
  if (OdDgnReferenceChain::attachments().empty())
    OdDgnImportContext::current().background = model.getBackgroundColor();
  // Sorted by drawing order; images of equal order stay as the model lists them.
  std::multimap<int, OdDgElementId> images;
  for (OdDgElementId id : model.controlElements())
    if (const OdDgElementPtr element = id.openElement())
      if (const std::optional<int> order = OdDgnImportPE::drawingOrder(*element))
        images.emplace(*order, id);
  std::vector<OdDgElementId> below, above;
  for (const auto& [order, id] : images) (order < 0 ? below : above).push_back(id);
  const OdDgReferencePath path = referencePath();
  // Other drawings can't hold a part of what a reference shows.
  const bool isWhole =
      OdDgnImportContext::current().options().xRefImportMode != DgnProperties::kAsBlocks;
  const OdDgOrderedReferences references = orderReferences(model, isWhole ? nullptr : &path);
  // The model's own elements come when no part is asked for, or part 0; for any other part only
  // references are imported.
  const bool hasElements = !path.part.value_or(0);

  // The order of these steps is the drawing order, as later entities cover earlier ones: images
  // with an order below 0 come first and the others last, with references before, between and
  // behind the two groups of elements.
  if (hasElements) importElements(below, into);
  importReferences(references.before, into);
  const OdDgOrderedElements elements = hasElements ? orderElements(model) : OdDgOrderedElements();
  importElements(elements.belowReferences, into);
  importReferences(references.among, into);
  importElements(elements.aboveReferences, into);
  importReferences(references.after, into);
  if (hasElements) importElements(above, into);
}

void importNamedGroupElements(const OdDgModel& model, const OdString& name,
                              OdDbBlockTableRecord& into) {
  for (OdDgElementId id : model.controlElements()) {
    const auto group = id.open<OdDgNamedGroupHeader>();
    if (!group || group->getName() != name) continue;
    std::vector<OdDgElementId> members;
    for (uint32_t i = 0; i < group->getMemberCount(); ++i)
      if (const OdDgNamedGroupItem member = group->getMember(i); member.path.size() == 1)
        members.push_back(model.database()->getElementId(member.path.front()));
    // The first group of that name decides, even if none of its members can be used; only without
    // such a group does the whole model come.
    return importElements(members, into);
  }
  importModelElements(model, into);
}

void importModelToModelSpace(const OdDgModel& model) {
  DgnImporter& importer = *OdDgnImportContext::current().importer;
  OdDbDatabase& drawing = importer.drawing();
  auto& block = *drawing.getModelSpaceId().get<OdDbBlockTableRecord>();
  importer.setImportedObjects(model.elementId(), {{block.getLayoutId()}, {}});
  if (const OdDgViewPtr view = chosenView(model))
    drawing.set(&OdDbHeader::LWDISPLAY, view->getShowLineWeightsFlag());
  importWholeModel(model, block);
}

void importSheetModelAsLayout(const OdDgSheetModel& model) {
  DgnImporter& importer = *OdDgnImportContext::current().importer;
  OdDbDatabase& drawing = importer.drawing();
  const OdString name = odDbValidName(model.getName());
  const OdDbObjectId id = drawing.createLayout(
      freeName(*drawing.dictionaryNamed("ACAD_LAYOUT"), name.isEmpty() ? "Sheet" : name));
  importer.setImportedObjects(model.elementId(), {{id}, {}});

  OdDbLayout& layout = *id.get<OdDbLayout>();
  const double toMillimeters =
      1000 * model.getUnitConversionFactor(model.getWorkingUnit(), kMeters);
  // Expects the four corners in order round the sheet: 1 and 3 are the neighbours of 0, so these
  // are the two edges that meet there.
  const OdGePoint3dArray corners = model.getSheetBoundary();
  const OdGeVector3d width = corners[1] - corners[0], height = corners[3] - corners[0];
  // If the first edge runs less across than the other, the sheet is turned, so width and height
  // change places before a paper is looked for.
  const bool isOnItsSide = std::fabs(width.x) < std::fabs(height.x);
  double across = model.getSheetWidth(), up = model.getSheetHeight();
  if (isOnItsSide) std::swap(across, up);
  const PaperSize paper = closestPaperSize(across * toMillimeters, up * toMillimeters);
  layout.paperSizeName = paper.name;
  layout.paperWidth = paper.width;
  layout.paperHeight = paper.height;
  layout.plotPaperUnits = 1;
  // The limits leave out the global origin, since importWholeModel moves the entities by the same
  // amount.
  OdGeExtents3d box;
  for (const OdGePoint3d& corner : corners)
    box.addPoint(corner - model.getGlobalOrigin().asVector());
  layout.limMin = box.min.convert2d();
  layout.limMax = box.max.convert2d();
  // With this flag set, a standard scale would hold in place of the ratio below.
  layout.plotFlags &= ~OdDbPlotSettings::kUseStandardScale;
  layout.scaleNumerator = paper.width;
  layout.scaleDenominator = (isOnItsSide ? height : width).length();
  // The corner of the sheet comes to lie in that of the paper.
  const double scale = layout.scaleNumerator / layout.scaleDenominator;
  // A paper 420 wide for a sheet of 42 units gives a scale of 10; lower limits of 3 and 2 then put
  // the plot origin at -30, -20.
  layout.plotOrigin = {-layout.limMin.x * scale, -layout.limMin.y * scale};
  importWholeModel(model, *layout.getBlockTableRecordId().get<OdDbBlockTableRecord>());
}

bool showsAnything(const OdDgModel& model) {
  const auto& controls = model.controlElements();
  // References and raster images are control elements, so a model may show something without any
  // graphic element of its own.
  return !model.graphicElements().empty() ||
         std::any_of(controls.begin(), controls.end(), [](OdDgElementId id) {
           const OdDgElementPtr element = id.openElement();
           return element && odDgIsOneOf(element->getElementType(), {OdDgType::kReferenceAttachment,
                                                                     OdDgType::kRasterAttachment});
         });
}

// Relies on arrivedModels being complete: called too early, it would name models that are still to
// come.
void tellModelsLeftOut(OdDgDatabase& design) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  QStringList names;
  design.getModelTable()->forEach(kOdDgForRead, [&](const OdDgModel& model) {
    if (!model.isKindOf(OdDgSheetModel::rxClass()) && !model.getHiddenFlag() &&
        !context.references.arrivedModels.count(model.elementId()) && showsAnything(model))
      names << '"' + model.getName() + '"';
  });
  if (names.isEmpty()) return;
  context.importer->addMessage((names.size() == 1 ? "design model " : "design models ") +
                               odDbSomeOf(names) + " NOT imported: a drawing holds only one model");
}

}  // namespace TD_DGN_IMPORT
