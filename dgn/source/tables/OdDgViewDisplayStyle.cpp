// How a view is rendered: its display style, its light and what is behind everything.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgIdMapping.h"
#include "dgn/source/materials/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"

uint32_t OdDgView::getDisplayStyleNumber() const {
  const auto x = findXAttribute<OdDgDisplayStyleNumberXAttribute>();
  return x && database() &&
                 database()->getTable<OdDgDisplayStyleTable>()->getAt(x->getDisplayStyleNumber())
             ? x->getDisplayStyleNumber()
             : kNoDisplayStyle;
}

void OdDgView::setDisplayStyle(uint32_t entryId) {
  prepareWrite();
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  if (!database()) return;
  const auto style = database()->getTable<OdDgDisplayStyleTable>()->getAt(entryId);
  if (!style) return;
  OdDgDisplayStyleNumberXAttribute number;
  number.setDisplayStyleNumber(entryId);
  addXAttribute(&number);
  setShowVisibleEdgesFlag(style->getFlag("DisplayVisibleEdges"));
  setShowHiddenEdgesFlag(style->getFlag("DisplayHiddenEdges"));
  setShowShadowsFlag(style->getFlag("DisplayShadows"));
  setShowImageMapsFlag(!style->getFlag("IgnoreImageMaps"));
  setUseBackgroundColorFlag(style->getFlag("BackgroundColor"));
  if (getUseBackgroundColorFlag()) {
    const OdCmColor c =
        getColorByIndex(database(), uint32_t(style->getOverride("BackgroundColor")));
    backgroundColor_ = uint32_t(c.red() | c.green() << 8 | c.blue() << 16);
  }
  const int mode = int(style->getOverride("DisplayMode"));
  setDisplayMode(mode == 3 || mode == 4 || mode == 6 ? mode : 0);
}

void OdDgView::remapXAttributeIds(OdDgIdMapping& mapping) {
  const auto original = mapping.findOriginal(elementId()).open<OdDgView>();
  const uint32_t number = original ? original->getDisplayStyleNumber() : kNoDisplayStyle;
  if (original && original->database() != database()) {
    removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
    if (number == kNoDisplayStyle) return;
    const auto table = database()->getTable<OdDgDisplayStyleTable>(kOdDgForWrite);
    const auto style = original->database()->getTable<OdDgDisplayStyleTable>()->getAt(number);
    const auto own = table->getAt(style->getName());
    OdDgDisplayStyleNumberXAttribute translated;
    translated.setDisplayStyleNumber(own ? own->entryId : table->add(*style));
    addXAttribute(&translated);
  }
}

uint32_t OdDgView::setAttributesOwn(OdGiSubEntityTraits& traits) const { return kIsContainer; }
