#include "dgnimport/OdDgnImportPE.h"

#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Visibility.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"

namespace TD_DGN_IMPORT {

ODRX_DEFINE(OdDgnImportPE)

#define DGN_CONVERTERS(Family) void attachDgn##Family##Import(OdDgnImportPEs& all);
#include "dgnimport/converters.def"
#undef DGN_CONVERTERS

OdDgnImportPEs::OdDgnImportPEs() {
  if (OdDgElement::desc()->getX(OdDgnImportPE::desc())) return;
  attach<OdDgElement, OdDgnImportPE>();
#define DGN_CONVERTERS(Family) attachDgn##Family##Import(*this);
#include "dgnimport/converters.def"
#undef DGN_CONVERTERS
}

OdDgnImportPEs::~OdDgnImportPEs() {
  for (OdRxClass* elements : attached_) elements->delX(OdDgnImportPE::desc());
}

void OdDgnImportPEs::attach(OdRxClass* elements, const OdRxObjectPtr& converter) {
  elements->addX(OdDgnImportPE::desc(), converter);
  attached_.push_back(elements);
}

static const OdDgnImportPE& converterOf(const OdDgElement& element) {
  return static_cast<const OdDgnImportPE&>(*element.isA()->getX(OdDgnImportPE::desc()));
}

std::optional<int> OdDgnImportPE::drawingOrder(const OdDgElement& element) {
  return converterOf(element).getDrawingOrder(element);
}

void OdDgnImportPE::importElement(const OdDgElement& element, OdDbBlockTableRecord& owner) {
  DgnImporter* importer = OdDgnImportContext::current().importer;
  const int type = element.getElementType();
  if (importer && (element.isKindOf(OdDgProxyElement::desc()) ||
                   element.isKindOf(OdDgComplexProxyElement::desc()))) {
    importer->addMessage(odFormat("Elements of type %d can't be shown", type));
    return;
  }
  const OdDgnImportPE& converter = converterOf(element);
  const OdDbHandle before = owner.database()->handseed();
  try {
    if (converter.allowImportElement(element)) converter.convertElement(element, owner);
  } catch (const OdError& e) {
    // What is half done goes, and the element is drawn instead.
    for (OdDbObjectId id : owner.entities())
      if (id.handle() >= before) id.openObject()->erase();
    if (!explodeElement(element, owner) && importer)
      importer->addMessage(odFormat("An element of type %d was lost: ", type) + e.description());
  }
}

bool OdDgnImportPE::allowImportElement(const OdDgElement& element) const {
  return OdDgnImportContext::current().importInvisible ||
         !element.isKindOf(OdDgGraphicsElement::desc()) ||
         isElementVisible(static_cast<const OdDgGraphicsElement&>(element));
}

void OdDgnImportPE::convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const {
  explodeElement(element, owner);
}

}  // namespace TD_DGN_IMPORT
