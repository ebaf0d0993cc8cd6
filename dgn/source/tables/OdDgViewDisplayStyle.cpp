// How a view is rendered: its display style, its light and what is behind everything.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgIdMapping.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"

static OdDgDisplayStyleTableRecordPtr openStyle(OdDgDatabase* database, uint32_t entryId) {
  const OdDgDisplayStyleTablePtr table = database ? database->getDisplayStyleTable() : nullptr;
  return table ? table->getAt(entryId).open<OdDgDisplayStyleTableRecord>() : nullptr;
}

uint32_t OdDgView::getDisplayStyleNumber() const {
  const auto x = findXAttribute<OdDgDisplayStyleNumberXAttribute>();
  return x && openStyle(database(), x->getDisplayStyleNumber()) ? x->getDisplayStyleNumber()
                                                                : kNoDisplayStyle;
}

void OdDgView::setDisplayStyle(uint32_t entryId) {
  prepareWrite();
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  const auto style = openStyle(database(), entryId);
  if (!style) return;
  OdDgDisplayStyleNumberXAttribute number;
  number.setDisplayStyleNumber(entryId);
  addXAttribute(&number);
  style->applyToView(this);
}

void OdDgView::remapXAttributeIds(OdDgIdMapping& mapping) {
  const auto original = mapping.findOriginal(elementId()).open<OdDgView>();
  if (!original || original->database() == database()) return;
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  const auto style = openStyle(original->database(), original->getDisplayStyleNumber());
  if (!style) return;
  const auto table = database()->getDisplayStyleTable(kOdDgForWrite);
  auto own = table->getAt(style->getName()).open<OdDgDisplayStyleTableRecord>();
  if (!own) {
    own = style->clone();
    table->add(own, false);
  }
  OdDgDisplayStyleNumberXAttribute translated;
  translated.setDisplayStyleNumber(own->getEntryId());
  addXAttribute(&translated);
}

uint32_t OdDgView::setAttributesOwn(OdGiSubEntityTraits& traits) const { return kIsContainer; }
