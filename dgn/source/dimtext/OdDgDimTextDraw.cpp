#include "dgn/source/dimtext/OdDgDimTextDraw.h"

#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"

void resolveTextSymbology(const OdGiCommonDraw& draw, const OdDgDimension& dimension,
                          std::optional<uint32_t> color, std::optional<uint32_t> lineWeight,
                          std::optional<uint32_t> lineStyle) {
  OdGiSubEntityTraits& subEntityTraits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(subEntityTraits);
  if (!context || !dimension.database()) return;
  const OdDgLevelTableRecordPtr level = dimension.openLevelIn(context);
  const OdDgViewPtr view = context->openView();
  OdGiTraits traits = subEntityTraits.get();
  uint32_t resolved = 0;
  if (color) context->resolveColor(*color, level.get(), traits.color);
  if (lineWeight && (!view || view->getShowLineWeightsFlag()) &&
      context->resolveLineWeight(*lineWeight, level.get(), resolved))
    traits.lineWeight = dgnWeightToLineWeight(resolved);
  if (lineStyle && context->resolveLineStyle(*lineStyle, level.get(), resolved))
    traits.linetype = dimension.database()->getLineStyleId(resolved);
  subEntityTraits.setAll(traits);
}
