// Levels become layers.
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Layers.h"
#include "dgnimport/Materials.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// Serves both the layer that a level gets in importLevels and the further layers that layerOfLevel
// makes for references. The design is needed to resolve colour indexes and line styles, which mean
// nothing without it.
static void applyLevelToLayer(const OdDgLevelTableRecord& level, OdDgDatabase* design,
                              OdDbLayerTableRecord& layer) {
  // A layer has no other one to take its symbology from.
  const uint32_t color = level.getElementColorIndex(), style = level.getElementLineStyleEntryId();
  // Real colour indexes lie below kDgByCell; the special values from there on become colour 7.
  layer.setColor(color < kDgByCell ? dgnColorIndexToCmColor(design, color) : OdCmColor::index(7));
  const int weight = dgnWeightToLineWeight(level.getElementLineWeight());
  layer.setLineWeight(weight < 0 ? OdDb::kLnWtByDefault : weight);
  // By level and by cell both become style 0 here, as neither has anything to refer to on a layer.
  layer.setLinetypeObjectId(lineStyleToLinetypeId(
      *layer.database(), design,
      style == kDgLineStyleByLevel || style == kDgLineStyleByCell ? 0 : style));
  layer.setIsFrozen(level.getIsFrozenFlag());
  layer.setIsOff(!level.getIsDisplayedFlag());
  layer.setIsLocked(level.getAccess() == 1);
  layer.setIsPlottable(level.getIsPlotFlag());
  // A layer that leaves nothing to be seen would hide what the level shows.
  const double opacity = 1 - level.getTransparencyFraction();
  // The fraction is turned round into opacity in the low byte: a transparency of 0.25 gives 0.75 *
  // 255, cut to 191, and the value 0x020000BF. For an opaque level nothing is set, so a layer that
  // was there before keeps its transparency.
  if (opacity > 0 && opacity < 1) layer.setTransparency(2u << 24 | uint32_t(opacity * 255));
  if (!level.getDescription().isEmpty()) layer.setDescription(level.getDescription());
  const OdDgElementId material = level.getFirstMaterialId();
  // This may import the material on the spot. Without one the layer keeps the material it has.
  if (const OdDbObjectId id = getOrImportMaterial(material, *layer.database()))
    layer.setMaterialId(id);
}

// A level whose name the drawing has already shares that layer and overwrites its settings; levels
// of references get a free name first. The default level turns into layer 0 before that step, so
// in a reference it is given a free name like the others.
void DgnImporter::importLevels(const DgnTables& t) {
  OdDbSymbolTable& layers = *t.drawing().table(OdDbFields::kLayers);
  forEachDgnRecord<OdDgLevelTable>(t, "Level", [&](const OdDgLevelTableRecord& level) {
    OdString name = odDbValidName(level.getName());
    if (name.isEmpty()) return;
    if (odEqualNoCase(name, "default")) name = "0";
    if (t.isReference) name = freeName(layers, name);
    // Must be asked before recordNamed, which makes the layer if it is missing.
    const bool isNew = !layers.has(name);
    const OdDbObjectId id = t.drawing().recordNamed(OdDbFields::kLayers, name);
    registerDgnRecord(t, level, id, isNew);
    applyLevelToLayer(level, &t.design, *id.get<OdDbLayerTableRecord>());
  });
}

// Looks up by entry id what the current reference has in place of the level, and gives back the
// level itself if there is nothing. Without own levels the record isn't even opened.
OdDgElementId shownLevel(OdDgElementId level) {
  const OdDgShownLevels& own = OdDgnImportContext::current().look.ownLevels;
  const auto record = own.empty() ? nullptr : level.open<OdDgLevelTableRecord>();
  const auto found = record ? own.find(record->getEntryId()) : own.end();
  return found == own.end() ? level : found->second.record;
}

// The text is part of the key in layerOfLevel, so whatever makes a level look different has to go
// into it. A visible level with colour 3, weight 2 and style 0 gives "1 3 2 0", followed by three
// more numbers where level symbology is shown.
OdString describeLevel(const OdDgLevelTableRecord& level) {
  OdString look = odFormat("%d %u %u %u", level.isVisible(), level.getElementColorIndex(),
                           level.getElementLineWeight(), level.getElementLineStyleEntryId());
  if (!OdDgnImportContext::current().look.shows(kLevelSymbology)) return look;
  uint32_t color = kDgByLevel, weight = kDgByLevel, style = kDgLineStyleByLevel;
  applyLevelOverrideSymbology(level.elementId(), color, weight, style);
  return look + odFormat(" %u %u %u", color, weight, style);
}

// A level that was never imported falls back to layer 0, and one that the reference doesn't change
// keeps its imported layer. Otherwise there is one further layer for each look of the level,
// shared by the references that show it so.
OdDbObjectId layerOfLevel(OdDgElementId level, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  const auto* layer = context.getImportedObjectId(level).get<OdDbLayerTableRecord>();
  if (!layer) return drawing.getLayerZeroId();
  const OdDgElementId shown = shownLevel(level);
  if (shown == level) return layer->objectId();

  const auto own = shown.open<OdDgLevelTableRecord>();
  // A reference into the map: a new key starts with a null id, and filling it below is what lets
  // the next call find the layer.
  OdDbObjectId& further = context.references.layers[{level, describeLevel(*own)}];
  if (further.isNull()) {
    further = drawing.recordNamed(OdDbFields::kLayers,
                                  freeName(*drawing.table(OdDbFields::kLayers), layer->getName()));
    // As all layers it has the full colour, however pale this reference is.
    const OdDgnTemporary adjustment(context.look.colors, {});
    // Keeps the present indexes, since the palette of the level's own design is set for this block
    // only.
    const OdDgnTemporary indexes(context.colorIndexes, context.colorIndexes);
    context.setColorPalette(getColorPalette(level.database()));
    applyLevelToLayer(*own, level.database(), *further.get<OdDbLayerTableRecord>());
  }
  return further;
}

}  // namespace TD_DGN_IMPORT
