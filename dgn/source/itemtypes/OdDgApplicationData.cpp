/*
 * Decides which special kind an application data element is. The signature names a candidate, and
 * getSpecialSubType() confirms it by the data that this kind carries. The registration function
 * makes this class and the related item types known by name.
 */
#include "dgn/source/itemtypes/OdDgApplicationData.h"

#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/itemtypes/OdDgColorBook.h"
#include "dgn/source/itemtypes/OdDgElementIdPath.h"
#include "dgn/source/itemtypes/OdDgElementTemplate.h"
#include "dgn/source/itemtypes/OdDgLinkSet.h"
#include "dgn/source/xattributes/OdDgDgnLinkNodeXAttribute.h"
#include "dgn/source/xattributes/OdDgTemplateXAttribute.h"

ODRX_DEFINE(OdDgApplicationData)

void registerDgApplicationData() {
  registerDgElement<OdDgApplicationData>("OdDgApplicationData");
  registerDgElement<OdDgElementIdPath>("OdDgElementIdPath");
  registerDgElement<OdDgElementTemplate>("OdDgElementTemplate");
  registerDgElement<OdDgLinkSet>("OdDgLinkSet");
  registerDgElement<OdDgColorBook>("OdDgColorBook");
}

void OdDgApplicationData::setSignature(uint16_t signature) {
  prepareWrite();
  signature_ = signature;
}

int OdDgApplicationData::getSpecialSubType() const {
  using namespace OdDgKind;
  // The signature alone isn't enough: an element with OdDgLinkSet::kSignature but no link node
  // XAttribute gives -1, just as an unknown signature does. Element id paths are confirmed by a
  // dependency linkage instead of an XAttribute.
  switch (signature_) {
    case OdDgElementTemplate::kSignature:
      return peekXAttributes(OdDgTemplateHeaderXAttribute::kHandlerId).empty() ? -1
                                                                               : kElementTemplate;
    case OdDgLinkSet::kSignature:
      return peekXAttributes(OdDgDgnLinkNodeXAttribute::kHandlerId).empty() ? -1 : kLinkSet;
    case OdDgElementIdPath::kSignature:
      return findLinkage<OdDgDepLinkagePath>() ? kElementIdPath : -1;
    default:
      return -1;
  }
}
