/*
 * Keeps ids in list order under their type and case-folded name. Each lookup first enters the ids
 * appended since the last one, then searches the map.
 */
#include "dgn/source/db/OdDgNameIndex.h"

#include "dgn/source/elements/OdDgElement.h"

OdDgElementId OdDgNameIndex::find(const std::vector<OdDgElementId>& list, int type,
                                  const OdString& name, const OdRxClass* of) {
  for (; entered_ < list.size(); ++entered_) {
    const OdDgElementId id = list[entered_];
    const OdDgElementPtr e = id.openElement(kOdDgForRead, true);
    const OdString own = e ? e->getLookupName() : OdString();
    if (!own.isEmpty()) named_[{e->getElementType(), own.toCaseFolded()}].push_back(id);
  }
  const auto it = named_.find({type, name.toCaseFolded()});
  // Erasure is asked at each lookup and not kept in the index. The class has to match exactly; a
  // derived one is passed over.
  if (it != named_.end())
    for (OdDgElementId id : it->second)
      if (!id.isErased() && (!of || id.openElement()->isA() == of)) return id;
  return {};
}
