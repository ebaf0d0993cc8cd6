#include "dgn/source/itemtypes/OdDgApplicationData.h"

#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/itemtypes/OdDgColorBook.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgLinkSet.h"
#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

ODRX_DEFINE(OdDgApplicationData)

void registerDgApplicationData() {
  registerDgElement<OdDgApplicationData>("OdDgApplicationData");
  registerDgElement<OdDgElementTemplate>("OdDgElementTemplate");
  registerDgElement<OdDgLinkSet>("OdDgLinkSet");
  registerDgElement<OdDgColorBook>("OdDgColorBook");
}

int OdDgApplicationData::getSpecialSubType() const {
  using namespace OdDgKind;
  switch (signature_) {
    case 0x583B:
      return getXAttributes(0x583B0001).empty() ? -1 : kElementTemplate;
    case 0x5842:
      return getXAttributes(0x56F50000).empty() ? -1 : kLinkSet;
    case 0x56E6:
      return findLinkage<OdDgDepLinkagePath>() ? kElementIdPath : -1;
    default:
      return -1;
  }
}
