/*
 * Works out how an element looks under the governing view and gives that look to a drawing's
 * entity. copyEntityProperties is the centre: it first lets shownSymbology apply level overrides
 * and colour changes, then translates colour, weight and line style one by one. The functions read
 * the view's look, the options and the table of matching colours from the current
 * OdDgnImportContext, so one must be set up. Line styles are found through what the import has
 * recorded, and therefore must have arrived before the elements that use them.
 */
#include "dgnimport/Symbology.h"

#include <cmath>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/Layers.h"
#include "dgnimport/Materials.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Visibility.h"
#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbDgnLSDraw.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// Tries the special values first, then the background, then a matching index of the drawing, and
// last the colour itself. This function and entityColorToCmColor call each other, which ends as
// long as getColorByIndex doesn't answer with another design index.
OdCmColor dgnColorIndexToCmColor(const OdDgDatabase* design, uint32_t color) {
  if (color == kDgByLevel) return OdCmColor(OdCmColor::kByLayer);
  if (color == kDgByCell) return OdCmColor(OdCmColor::kByBlock);
  const OdDgnImportContext& context = OdDgnImportContext::current();
  constexpr uint32_t kBackground = 255;
  if (color == kBackground && context.background) return context.backgroundColor();
  // The test against 256 must come first, as it guards the access to the table. A 0 there means
  // that no index matches, and the colour goes on as red, green and blue.
  if (color < 256 && context.colorIndexes[color] &&
      !context.options().convertDgnColorIndicesToTrueColors)
    return OdCmColor::index(context.colorIndexes[color]);
  return entityColorToCmColor(getColorByIndex(design, color), design);
}

OdCmColor entityColorToCmColor(const OdCmColor& color, const OdDgDatabase* design) {
  if (color.method() == OdCmColor::kByDgnIndex)
    return dgnColorIndexToCmColor(design, color.value() & 0xFF);
  // By layer, by block and the drawing's own indexes pass unchanged; the view's colour changes
  // apply to true colours.
  if (color.method() != OdCmColor::kByColor) return color;
  const uint32_t rgb = OdDgnImportContext::current().look.colors.appliedTo(color.rgbValue());
  return OdCmColor::rgb(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb));
}

int dgnWeightToLineWeight(uint32_t weight) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  // The import can run without an importer; then the map in the options is asked directly.
  return context.importer ? context.importer->mapLineWeight(weight)
                          : context.options().lineWeightsMap->getLineWeightAt(weight);
}

OdDbObjectId lineStyleToLinetypeId(const OdDbDatabase& drawing, OdDgDatabase* design,
                                   uint32_t lineStyle) {
  OdDbObjectId id;
  if (lineStyle == kDgLineStyleByLevel)
    id = drawing.getLinetypeByLayerId();
  else if (lineStyle == kDgLineStyleByCell)
    id = drawing.getLinetypeByBlockId();
  else if (lineStyle > 0 && lineStyle < 8)
    id = drawing.table(OdDbFields::kLinetypes)->getAt(odFormat("DGN%u", lineStyle));
  else if (lineStyle && design)
    id = OdDgnImportContext::current().getImportedObjectId(design->getLineStyleId(lineStyle));
  // Style 0 ends here too, as do a style without a design and a name that the drawing lacks.
  return id.isNull() ? drawing.getLinetypeContinuousId() : id;
}

uint32_t getElementLevelLineStyle(const OdDgGraphicsElement& element) {
  const auto level = shownLevel(element.getLevelId()).open<OdDgLevelTableRecord>();
  return level ? level->getElementLineStyleEntryId() : kDgLineStyleByLevel;
}

void setEntityLineStyleModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers* modifiers,
                                 double scale, const OdDgModel* model) {
  // Works on a copy, so the element's own modifiers stay in UORs. Without modifiers the defaults
  // are stored, together with the scale.
  const auto stored = odNew<OdGiDgLineStyleModifiers>();
  if (modifiers) *stored = *modifiers;
  // In the other modes the shift isn't a distance, and converting it would spoil it.
  if (model && stored->shiftMode == stored->kDistance)
    stored->shift = model->convertUORsToWorkingUnits(stored->shift);
  OdDbDgnLSModifiersPE::cast(&entity)->setModifiers(entity, *stored, scale);
}

double usableLineStyleScale(double scale, OdDgDatabase* design) {
  // A scale of 0 with 2.5 in the design's header gives 2.5, with 0 there gives 1. Negative scales
  // are kept, as the test is on their size.
  if (std::fabs(scale) <= kGeTol && design)
    scale = design->openDesignFileHeader()->getLineStyleScale();
  return std::fabs(scale) <= kGeTol ? 1 : scale;
}

double getElementLineStyleScale(const OdDgGraphicsElement& element) {
  const OdDgModelPtr model = odDgModelOf(element);
  if (model && model->getIgnoreLineStyleScaleFlag()) return 1;
  // A scale set by the view goes before the model's own, and the model's flag above before both. A
  // 0 from either is replaced in the call below.
  const std::optional<double> given = OdDgnImportContext::current().look.lineStyleScale;
  return usableLineStyleScale(given.value_or(model ? model->getLineStyleScale() : 1),
                              element.database());
}

double lineStyleUnitAt(const OdDgElement& element) {
  // Elements in a model, or with no owner yet, need no factor.
  if (element.ownerId().isNull() || odDgModelOf(element)) return 1;
  // A shared definition lies in no model, so the default one tells how many UORs a master unit
  // has: with 1000 of them and a UOR 0.5 long, the result is 500.
  const auto model = element.database()->getDefaultModelId().open<OdDgModel>();
  return model ? lengthOfUorAt(element) * model->getUnitConversionFactor(kMasterUnits, kUors) : 1;
}

// The overrides come first, since they can make a colour by level or replace one; the colour that
// results decides whether the level's must be written out.
SymbologyRecord shownSymbology(const OdDgGraphicsElement& element, SymbologyRecord shown) {
  const ModelLook& look = OdDgnImportContext::current().look;
  if (look.shows(kLevelSymbology))
    applyLevelOverrideSymbology(shownLevel(element.getLevelId()), shown.color, shown.lineWeight,
                                shown.lineStyle);
  // The layer is that of all references to the design, and has the full colour.
  if (shown.color == kDgByLevel && look.colors.changesAnything())
    if (const auto level = shownLevel(element.getLevelId()).open<OdDgLevelTableRecord>())
      shown.color = level->getElementColorIndex();
  return shown;
}

static SymbologyRecord shownSymbology(const OdDgGraphicsElement& element) {
  SymbologyRecord own;
  own.color = element.getColorIndex();
  own.lineWeight = element.getLineWeight();
  own.lineStyle = element.getLineStyleEntryId();
  return shownSymbology(element, own);
}

namespace {

// What a layer and an element leave through together; by layer for an opaque element.
uint32_t transparencyOf(const OdDgGraphicsElement& element, const OdDbLayerTableRecord& layer) {
  const double opacity = std::clamp(1 - element.getTransparency(), 0.0, 1.0);
  if (opacity > 1 - kGeTol) return 0;
  // A 2 in the top byte marks an explicit value, with the opacity in the lowest byte. Any other
  // layer counts as opaque.
  const uint32_t ofLayer = layer.transparency() >> 24 == 2 ? layer.transparency() & 255 : 255;
  // An entity's own value replaces its layer's, so the two are multiplied here. Half transparent
  // on a layer with 128: int(127.5) is 127, and 127 / 255 * 128 gives 63.
  return 2u << 24 | uint32_t(int(opacity * 255) / 255.0 * ofLayer);
}

}  // namespace

// The entity must already belong to a drawing, whose layers, linetypes and materials are looked up
// here.
void copyEntityProperties(const OdDgGraphicsElement& element, OdDbEntity& entity) {
  const OdDbDatabase& drawing = *entity.database();
  const SymbologyRecord shown = shownSymbology(element);

  const OdDbObjectId layer = layerOfLevel(element.getLevelId(), *entity.database());
  entity.setLayer(layer);
  entity.setColor(dgnColorIndexToCmColor(element.database(), shown.color));
  entity.setTransparency(transparencyOf(element, *layer.get<OdDbLayerTableRecord>()));
  applyElementVisibility(element, entity);
  if (const OdDbObjectId material = getOrImportMaterial(element.getMaterial(), *entity.database()))
    entity.editRare().material = material;

  const auto modification = element.getLineStyleModification();
  const double ownScale = modification ? modification->getScale() : 1;
  if (modification)
    setEntityLineStyleModifiers(entity, element.getLineStyleModifiers(), ownScale,
                                odDgModelOf(element));
  // Opened just for a style by level, to learn which style the level stands for: that decides how
  // the scale is made up.
  const OdDgLevelTableRecordPtr level =
      shown.lineStyle == kDgLineStyleByLevel
          ? shownLevel(element.getLevelId()).open<OdDgLevelTableRecord>()
          : nullptr;
  const uint32_t style = level ? level->getElementLineStyleEntryId() : shown.lineStyle;
  // Built-in styles leave out the scales of element, level and model. For others these multiply:
  // an own 2, a level's 1.5 and a model's 10 make 30.
  const double scale = style > 0 && style < 8
                           ? OdDgnImportContext::current().look.builtInLineStyleScale()
                           : ownScale * (level ? level->getElementLineStyleScale() : 1) *
                                 getElementLineStyleScale(element);
  entity.setLinetypeScale(scale * lineStyleUnitAt(element));
  entity.setLineWeight(dgnWeightToLineWeight(shown.lineWeight));
  // Takes the shown style, not the level's that was looked up for the scale, so that by level
  // stays by layer and follows later changes of the layer.
  entity.setLinetype(lineStyleToLinetypeId(drawing, element.database(), shown.lineStyle));
  // Vertices that are objects of their own copy the entity, so this must follow the last property
  // set above.
  if (const auto* sequence = dynamic_cast<const OdDbVertexSequence*>(&entity))
    sequence->forEachVertex<OdDbVertex>(
        [&entity](OdDbVertex& vertex) { vertex.setPropertiesFrom(&entity); });
}

OdCmColor getTextColor(const OdDgGraphicsElement& text) {
  return dgnColorIndexToCmColor(text.database(), shownSymbology(text).color);
}

void applyLevelOverrideSymbology(OdDgElementId levelId, uint32_t& color, uint32_t& weight,
                                 uint32_t& style) {
  const auto level = levelId.open<OdDgLevelTableRecord>();
  // Without a level the three values stay as the caller gave them; otherwise each flag decides
  // about its own value.
  if (!level) return;
  if (level->getUseOverrideColorFlag()) color = level->getOverrideColorIndex();
  if (level->getUseOverrideLineWeightFlag()) weight = level->getOverrideLineWeight();
  if (level->getUseOverrideLineStyleFlag()) style = level->getOverrideLineStyleEntryId();
}

OdDbObjectId appendImportedEntity(const OdDgGraphicsElement& element, const OdDbEntityPtr& entity,
                                  OdDbBlockTableRecord& owner) {
  // The defaults go first so that the element's properties overwrite them. Appending comes before
  // copying, which needs the entity's database.
  entity->setDatabaseDefaults(owner.database());
  const OdDbObjectId id = owner.appendOdDbEntity(entity);
  copyEntityProperties(element, *entity);
  OdDgnImportContext::current().registerImportedObjects(element.elementId(), {{id}, {}});
  return id;
}

}  // namespace TD_DGN_IMPORT
