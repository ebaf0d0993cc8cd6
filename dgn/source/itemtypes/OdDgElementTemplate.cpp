#include "dgn/source/itemtypes/OdDgElementTemplate.h"

#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

#include <algorithm>

ODRX_DEFINE(OdDgElementTemplateTable)
ODRX_DEFINE(OdDgElementTemplate)

OdSmartPtr<OdDgTemplateHeaderXAttribute> OdDgElementTemplate::templateHeader() const {
  const auto header = findXAttribute<OdDgTemplateHeaderXAttribute>();
  return header ? header : OdDgTemplateHeaderXAttribute::createObject();
}

void OdDgElementTemplateTable::add(OdDgElementTemplate* element) {
  if (element && !element->getTemplateId()) {
    uint32_t highest = 0;
    forEachChild(element->getParentHandle(), [&highest](OdDgElementTemplate& t) {
      highest = std::max(highest, t.getTemplateId());
    });
    element->setTemplateId(highest + 1);
  }
  OdDgNonDBROCollection::add(element);
}
