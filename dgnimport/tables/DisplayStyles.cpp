// Display styles become visual styles.
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMaterial.h"

namespace TD_DGN_IMPORT {

namespace {

// Optional parts of the source are written only where they are present, so a missing face colour
// or edge model leaves the value that the new style already has. Numbers and colours share one
// array, indexed by property.
void copyVisualStyle(const OdGiVisualStyle& from, OdDbVisualStyle& to) {
  using To = OdDbVisualStyle;
  constexpr int kOwnOpacity = 1, kOwnWidth = 4, kOwnColor = 8, kHiddenEdges = 4;
  const auto number = [&to](To::Property p) -> double& { return to.values[p].number; };
  // Flags are kept as doubles like the other numbers, hence the way through int. Only the given
  // bit changes, so several calls can build up one property.
  const auto setBit = [&number](To::Property p, int bit, bool on) {
    number(p) = on ? int(number(p)) | bit : int(number(p)) & ~bit;
  };
  number(To::kDisplayShadowType) = from.shadowType;
  number(To::kDisplaySettings) = from.displaySettings;
  if (from.faces) {
    number(To::kFaceLightingModel) = from.faces->lightingModel;
    number(To::kFaceLightingQuality) = from.faces->lightingQuality;
    number(To::kFaceColorMode) = from.faces->colorMode;
  }
  if (from.faceColor) to.values[To::kFaceMonoColor].color = *from.faceColor;
  if (from.faceOpacity) {
    setBit(To::kFaceModifiers, kOwnOpacity, true);
    number(To::kFaceOpacity) = *from.faceOpacity;
  }
  if (from.edgeModel) number(To::kEdgeModel) = *from.edgeModel;
  if (from.edgeColor) to.values[To::kEdgeColor].color = *from.edgeColor;
  if (from.edgeWidth) number(To::kEdgeWidth) = *from.edgeWidth;
  if (from.hiddenEdgeLinetype) number(To::kEdgeObscuredLinetype) = *from.hiddenEdgeLinetype;
  // These bits are cleared as well as set, so the modifiers agree with the optional edge values
  // whatever the style began with.
  setBit(To::kEdgeModifiers, kOwnColor, from.edgeColor.has_value());
  setBit(To::kEdgeModifiers, kOwnWidth, from.edgeWidth.has_value());
  setBit(To::kEdgeStyles, kHiddenEdges, from.showsHiddenEdges);
}

}  // namespace

void DgnImporter::importDisplayStyles(const DgnTables& t) {
  const auto table = t.design.getTable<OdDgDisplayStyleTable>();
  for (auto it = table->createIterator(); !it->done(); it->step()) {
    const auto from = it->item().open<OdDgDisplayStyleTableRecord>();
    OdDbDictionary& styles = *t.drawing().dictionaryNamed("ACAD_VISUALSTYLE");
    const OdString name = odDbValidName(from->getName());
    // A style that the drawing has already under this name stays untouched, and one whose name
    // comes out empty can't be stored.
    if (name.isEmpty() || styles.has(name)) continue;
    const auto style = odNew<OdDbVisualStyle>();
    style->internalUse = from->getHideInPickerFlag();
    copyVisualStyle(from->getVisualStyle(), *style);
    // applyView looks up a view's display style by this handle, so views find only what has been
    // entered before them.
    OdDgnImportContext::current().visualStyles[from->elementId().getHandle()] =
        styles.setAt(name, style);
  }
}

}  // namespace TD_DGN_IMPORT
