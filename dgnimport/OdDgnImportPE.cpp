#include "dgnimport/OdDgnImportPE.h"

#include <map>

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
  if (OdDgElement::rxClass()->getX(OdDgnImportPE::rxClass())) return;
  attach<OdDgElement, OdDgnImportPE>();
#define DGN_CONVERTERS(Family) attachDgn##Family##Import(*this);
#include "dgnimport/converters.def"
#undef DGN_CONVERTERS
}

OdDgnImportPEs::~OdDgnImportPEs() {
  for (OdRxClass* elements : attached_) elements->delX(OdDgnImportPE::rxClass());
}

void OdDgnImportPEs::attach(OdRxClass* elements, const OdRxObjectPtr& converter) {
  elements->addX(OdDgnImportPE::rxClass(), converter);
  attached_.push_back(elements);
}

static const OdDgnImportPE& converterOf(const OdDgElement& element) {
  return static_cast<const OdDgnImportPE&>(*element.isA()->getX(OdDgnImportPE::rxClass()));
}

// What a person calls the elements of a type.
static OdString kindOf(const OdDgElement& element) {
  static const std::map<int, const char*> kNames = {
      {2, "cell"},     {17, "text"},      {18, "surface"},     {19, "solid"},
      {24, "surface"}, {33, "dimension"}, {35, "shared cell"}, {36, "multiline"},
      {37, "tag"},     {87, "image"},     {90, "image"},       {100, "reference to another file"},
      {105, "mesh"}};
  const auto it = kNames.find(element.getElementType());
  return it == kNames.end() ? odFormat("element of type %d", element.getElementType()) : it->second;
}

std::optional<int> OdDgnImportPE::getDrawingOrder(const OdDgElement& element) const {
  return element.getElementType() == OdDgType::kReferenceAttachment ? std::optional<int>(1)
                                                                    : std::nullopt;
}

std::optional<int> OdDgnImportPE::drawingOrder(const OdDgElement& element) {
  return converterOf(element).getDrawingOrder(element);
}

void OdDgnImportPE::importElement(const OdDgElement& element, OdDbBlockTableRecord& owner) {
  DgnImporter* importer = OdDgnImportContext::current().importer;
  if (importer && (element.isKindOf(OdDgProxyElement::rxClass()) ||
                   element.isKindOf(OdDgComplexProxyElement::rxClass()))) {
    importer->addMessage(kindOf(element) + " NOT imported");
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
      importer->addMessage(kindOf(element) + " NOT imported: " + e.description());
  }
}

bool OdDgnImportPE::allowImportElement(const OdDgElement& element) const {
  return OdDgnImportContext::current().importInvisible ||
         !element.isKindOf(OdDgGraphicsElement::rxClass()) ||
         isElementVisible(static_cast<const OdDgGraphicsElement&>(element));
}

void OdDgnImportPE::convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const {
  explodeElement(element, owner);
}

}  // namespace TD_DGN_IMPORT
