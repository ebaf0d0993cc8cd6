/*
 * Separates the elements outside the models into those that a table accounts for and the rest,
 * which this collection iterates. The iterator walks the design's whole list of such elements and
 * applies isListedByATable to each candidate.
 */
#include "dgn/source/db/OdDgNonModelElementCollection.h"

#include "dgn/source/elements/OdDgProxyElement.h"

ODRX_DEFINE(OdDgNonModelElementCollection)

bool isListedByATable(const OdDgElement& element) {
  if (element.isOneOfItsKind()) return true;
  // Has to come before the switch: a proxy stays in this collection even if its type and subtype
  // are those of a table's entries.
  if (element.isKindOf(OdDgProxyElement::rxClass())) return false;
  using namespace OdDgKind;
  const int kind = element.getElementSubType();
  switch (element.getElementType()) {
    case OdDgType::kSharedCellDefinition:
    case OdDgType::kViewGroup:
    case OdDgType::kView:
      return true;
    case OdDgType::kDgnStoreHeader:
      return odDgIsOneOf(kind, {kTagDefinitionSet, kXmlSchemaContainer, kItemTypeLibrary});
    case OdDgType::kApplicationData:
      return odDgIsOneOf(kind, {kColorBook, kLinkSet, kElementTemplate});
    case OdDgType::kExtendedData:
      return odDgIsOneOf(kind, {kEnvironmentMaps, kDisplayStyles, kTablePrototype});
    // Whatever no case names falls to the collection, so a type that a new table lists needs a
    // case here, or it turns up in both.
    default:
      return false;
  }
}

OdDgElementIteratorPtr OdDgNonModelElementCollection::createIterator(bool atBeginning,
                                                                     bool skipErased) const {
  const auto isMember = [](OdDgElementId id) {
    const OdDgElementPtr element = id.openElement(kOdDgForRead, true);
    return element && !isListedByATable(*element);
  };
  return odNew<OdDgElementIterator>(design().nonModelElements(), nullptr, atBeginning, skipErased,
                                    isMember);
}
