// Display styles become visual styles.
#include "dgn/source/materials/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgnimport/Tables.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMaterial.h"

namespace TD_DGN_IMPORT {

namespace {

class Conversion {
 public:
  Conversion(const OdDgDatabase& design, const OdDgDisplayStyleTableRecord& from,
             OdDbVisualStyle& to)
      : design_(design), from_(from), to_(to) {}

  void run() {
    const int mode = int(from_.getOverride("DisplayMode"));
    const bool isSmooth = mode == kSmooth, ignoresLights = from_.getFlag("SmoothIgnoreLights");
    number(To::kDisplayShadowType) = from_.getFlag("DisplayShadows") ? 2 : 0;
    number(To::kDisplaySettings) = (from_.getFlag("BackgroundColor") ? kBackground : 0) |
                                   (ignoresLights ? 0 : kLights) | (isSmooth ? kMaterials : 0) |
                                   (from_.getFlag("IgnoreImageMaps") ? 0 : kTextures);
    if (mode == kWireframe) {
      setFaces(0, 0, 0);
    } else if (mode == kHiddenLine) {
      setFaces(1, 0, 2);
    } else if (mode == kFilledHiddenLine || isSmooth) {
      const bool isLit = isSmooth && !ignoresLights, isMono = from_.getFlag("FillColor");
      setFaces(isLit ? 2 : 1, isLit ? 2 : 0, isMono ? 3 : isSmooth ? 0 : 1);
      if (isMono) setColor(To::kFaceMonoColor, "FillColor");
    }
    if (isSmooth) number(To::kEdgeModel) = from_.getFlag("DisplayVisibleEdges");
    if (from_.getFlag("Transparency")) {
      setBit(To::kFaceModifiers, 1, true);
      number(To::kFaceOpacity) = 1 - from_.getOverride("Transparency");
    }
    setEdges();
    to_.internalUse = from_.getFlag("HideInPicker");
  }

 private:
  using To = OdDbVisualStyle;
  enum DisplayMode { kWireframe = 0, kHiddenLine = 3, kFilledHiddenLine = 4, kSmooth = 6 };
  enum DisplaySetting { kBackground = 1, kLights = 2, kMaterials = 4, kTextures = 8 };

  double& number(To::Property p) { return to_.values[p].number; }
  void setBit(To::Property p, int bit, bool on) {
    number(p) = on ? int(number(p)) | bit : int(number(p)) & ~bit;
  }
  void setColor(To::Property p, const char* key) {
    to_.values[p].color = getColorByIndex(&design_, uint32_t(from_.getOverride(key)));
  }
  void setFaces(int lightingModel, int lightingQuality, int colorMode) {
    number(To::kFaceLightingModel) = lightingModel;
    number(To::kFaceLightingQuality) = lightingQuality;
    number(To::kFaceColorMode) = colorMode;
    number(To::kEdgeModel) = 1;
  }
  // The first of two overrides that is on; null when neither is.
  const char* eitherOf(const char* first, const char* second) const {
    return from_.getFlag(first) ? first : from_.getFlag(second) ? second : nullptr;
  }
  void setEdges() {
    const char* color = eitherOf("VisibleEdgeColor", "FillColor");
    if (color) setColor(To::kEdgeColor, color);
    setBit(To::kEdgeModifiers, 8, color);
    const char* width = eitherOf("VisibleEdgeWeight", "LineWeight");
    if (width) number(To::kEdgeWidth) = from_.getOverride(width);
    setBit(To::kEdgeModifiers, 4, width);
    if (from_.getFlag("HiddenEdgeLineStyle")) {
      static constexpr int kLinetypes[] = {3, 3, 2, 6, 10, 4, 10, 10};
      const double style = from_.getOverride("HiddenEdgeLineStyle");
      number(To::kEdgeObscuredLinetype) = kLinetypes[style > 0 && style < 8 ? int(style) : 0];
    }
    setBit(To::kEdgeStyles, 4, from_.getFlag("DisplayHiddenEdges"));
  }

  const OdDgDatabase& design_;
  const OdDgDisplayStyleTableRecord& from_;
  OdDbVisualStyle& to_;
};

}  // namespace

void DgnImporter::importDisplayStyles(const DgnTables& t) {
  for (const OdDgDisplayStyleTableRecord& from :
       t.design.getTable<OdDgDisplayStyleTable>()->getRecords()) {
    OdDbDictionary& styles = *t.drawing().dictionaryNamed("ACAD_VISUALSTYLE");
    const OdString name = odDbValidName(from.getName());
    if (name.isEmpty() || styles.has(name)) continue;
    const auto style = odNew<OdDbVisualStyle>();
    style->description = name;
    Conversion(t.design, from, *style).run();
    OdDgnImportContext::current().visualStyles[from.entryId] = styles.setAt(name, style);
  }
}

}  // namespace TD_DGN_IMPORT
