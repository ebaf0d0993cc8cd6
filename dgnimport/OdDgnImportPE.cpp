/*
 * Turns elements into entities of a block, each through the converter that is attached to its
 * class. An OdDgnImportPEs must be alive meanwhile, because converterOf uses what it looks up
 * without a check. importElement first drops what is cut away or not to be seen, then tests the
 * size, then converts. If that raises an OdError, it erases the half-made entities and draws the
 * element; if drawing fails too, it tries the parts of a chain or leaves a message.
 */
#include "dgnimport/OdDgnImportPE.h"

#include <cmath>
#include <map>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgProxyElement.h"
#include "dgn/source/models/OdDgModel.h"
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
  // The attached base converter serves as the mark that an outer object is at work. An inner one
  // leaves attached_ empty, so its destructor detaches nothing; the outer one has to live longer.
  if (OdDgElement::rxClass()->getX(OdDgnImportPE::rxClass())) return;
  // Serves the classes that get no converter of their own: its convertElement just draws the
  // element.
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

double lengthOfUorAt(const OdDgElement& element) {
  const OdDgModelPtr model = odDgModelOf(element);
  // An element without a model is taken for a part of a shared cell definition, and the table of
  // these definitions has the scale.
  return model ? model->convertUORsToWorkingUnits(1)
               : OdDgSharedCellDefinitionTable(*element.database()).getScale();
}

// The names are singular because messages add the plural ending themselves, as in "%n damaged
// line(|s) NOT imported". Types that look alike share a name, and unlisted ones are an "element".
OdString kindOfElement(const OdDgElement& element) {
  using namespace OdDgType;
  static const std::map<int, const char*> kNames = {{kCell, "cell"},
                                                    {kLine, "line"},
                                                    {kLineString, "line string"},
                                                    {kShape, "shape"},
                                                    {kTextNode, "text"},
                                                    {kCurve, "curve"},
                                                    {kComplexString, "complex chain"},
                                                    {kConic, "curve"},
                                                    {kComplexShape, "complex shape"},
                                                    {kEllipse, "ellipse"},
                                                    {kArc, "arc"},
                                                    {kText, "text"},
                                                    {kSurface, "surface"},
                                                    {kSolid, "solid"},
                                                    {kPointString, "point string"},
                                                    {kCone, "cone"},
                                                    {kBSplineSurface, "surface"},
                                                    {kBSplineCurve, "curve"},
                                                    {kDimension, "dimension"},
                                                    {kSharedCellReference, "shared cell"},
                                                    {kMultiline, "multiline"},
                                                    {kTag, "tag"},
                                                    {kRasterHeader, "image"},
                                                    {kRasterAttachment, "image"},
                                                    {kRasterFrame, "image"},
                                                    {kReferenceAttachment, "reference"},
                                                    {kMesh, "surface"}};
  // The subtype of an element without a class is only its level.
  if (element.getElementType() == kExtendedGraphics &&
      !element.isKindOf(OdDgProxyElement::rxClass())) {
    if (element.getElementSubType() == OdDgKind::kTerrain) return "terrain";
    if (element.getElementSubType() == OdDgKind::kTableElement) return "table";
  }
  const auto it = kNames.find(element.getElementType());
  if (it != kNames.end()) return it->second;
  return "element";
}

std::optional<int> OdDgnImportPE::drawingOrder(const OdDgElement& element) {
  return converterOf(element).getDrawingOrder(element);
}

// Coordinates that no design can hold come from damaged elements, and would leave the rest of the
// drawing a dot. Their own program finds no box for such elements either.
static bool fitsIntoDesign(const OdDgElement& element) {
  const OdGeExtents3d stored = element.header().display.range();
  // A box whose corners coincide counts as not stored, and the geometry is measured instead.
  const bool isBoxed = stored.isValidExtents() && stored.min != stored.max;
  if (isBoxed || element.getElementType() == OdDgType::kReferenceAttachment) return true;
  OdGeExtents3d box;
  element.getGeomExtents(box);
  // Positions in a design are whole numbers of 64 bits with a sign, so they end at 2^63 units of
  // resolution. If one such unit is 0.001 long in the drawing, the limit is about 9.2e15. Elements
  // without a valid box pass, as there is nothing to measure.
  const double limit = std::ldexp(lengthOfUorAt(element), 63);
  return !box.isValidExtents() ||
         (box.min.asVector().length() <= limit && box.max.asVector().length() <= limit);
}

void OdDgnImportPE::importElement(const OdDgElement& element, OdDbBlockTableRecord& owner) {
  if (OdDgnImportContext::current().look.isCutAway(element)) return;
  DgnImporter* importer = OdDgnImportContext::current().importer;
  const OdDgnImportPE& converter = converterOf(element);
  // The next handle that the drawing will give out. Entities with this handle or a higher one were
  // made during this call, which tells them from what the block held before.
  const OdDbHandle before = owner.database()->handseed();
  try {
    if (!converter.allowImportElement(element)) return;
    if (fitsIntoDesign(element))
      converter.convertElement(element, owner);
    else if (importer)
      importer->addMessage("%n " + kindOfElement(element) +
                           "(|s) outside of any design NOT imported");
  } catch (const OdError& e) {
    // What is half done goes, and the element is drawn instead.
    for (OdDbObjectId id : owner.entities())
      if (id.handle() >= before) id.openObject()->erase();
    std::vector<OdString>& messages = owner.database()->messages;
    // A failed drawing must not leave its own messages behind. If there were 4 and it added 2, the
    // list goes back to 4 before the loss is told below.
    const size_t told = messages.size();
    if (explodeElement(element, owner)) return;
    messages.resize(told);
    // A damaged curve of a chain costs that curve.
    if (odDgIsOneOf(element.getElementType(), {OdDgType::kComplexShape, OdDgType::kComplexString}))
      element.components()->forEach(
          kOdDgForRead, [&owner](const OdDgElement& part) { importElement(part, owner); });
    else if (importer)
      importer->addMessage("%n damaged " + kindOfElement(element) + "(|s) NOT imported");
  }
}

// Only graphics elements have a visibility to test, so others pass; the class test must come
// before the cast.
bool OdDgnImportPE::allowImportElement(const OdDgElement& element) const {
  return OdDgnImportContext::current().importInvisible ||
         !element.isKindOf(OdDgGraphicsElement::rxClass()) ||
         isElementVisible(static_cast<const OdDgGraphicsElement&>(element));
}

// Overrides may raise an OdError halfway through, since importElement clears up after them.
void OdDgnImportPE::convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const {
  explodeElement(element, owner);
}

}  // namespace TD_DGN_IMPORT
