// What lies inside of closed elements, and what elements are made of.
#include <algorithm>

#include "dgn/source/db/OdDgMaterialLookup.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/OdDgGradientTriangulator.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgMaterialLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"

// The element type alone decides, and no geometry is looked at.
bool OdDgGraphicsElement::isClosedElement() const {
  const int type = getElementType();
  return type == OdDgType::kCell || type == OdDgType::kShape || type == OdDgType::kComplexShape ||
         type == OdDgType::kEllipse;
}

// The base answer is an empty boundary, whatever the arguments.
OdGePoint3dArray OdDgGraphicsElement::getAreaBoundary(double, OdDgMultilineRange) const {
  return {};
}

bool OdDgGraphicsElement::isClosedType() const {
  return getElementType() == OdDgType::kCell || isClosedElement();
}

// The first linkage of either exact class decides. Others under the same primary id are passed
// over, and an element that isn't closed reports no fill even if it carries such a linkage.
OdDgGraphicsElement::FillType OdDgGraphicsElement::getFillType() const {
  if (!isClosedType()) return kNoFill;
  for (const auto& linkage : peekLinkages(OdDgFillLinkage::kPrimaryId)) {
    if (linkage->isA() == OdDgGradientFillLinkage::rxClass()) return kGradientFill;
    if (linkage->isA() == OdDgFillColorLinkage::rxClass()) return kColorFill;
  }
  return kNoFill;
}

// Zero also stands for having no colour fill, so a caller that must tell this from a fill with
// index 0 has to ask getFillType().
uint32_t OdDgGraphicsElement::getClosedFillColorIndex() const {
  const auto fill = peekLinkage<OdDgFillColorLinkage>();
  return fill && isClosedType() ? fill->getColor() : 0;
}

OdDgGradientFill OdDgGraphicsElement::getGradientFill() const {
  const auto fill = peekLinkage<OdDgGradientFillLinkage>();
  return fill && isClosedType() ? fill->getGradient() : OdDgGradientFill();
}

// Both kinds of fill go in one call, because the setters below count on a clean start before they
// add their own.
void OdDgGraphicsElement::removeFill() {
  prepareWrite();
  replaceLinkages({OdDgFillColorLinkage::rxClass(), OdDgGradientFillLinkage::rxClass()},
                  OdDgFillLinkage::kPrimaryId, nullptr);
}

// The old fill goes before the conditions are tested. On a shape with a gradient, index 5 with
// `enable` true leaves only colour 5, while `enable` false leaves no fill at all.
void OdDgGraphicsElement::setFillColorLinkage(uint32_t index, bool enable) {
  removeFill();
  if (!enable || !isClosedType()) return;
  OdDgFillColorLinkage fill;
  fill.setColor(index);
  addLinkage(&fill);
}

void OdDgGraphicsElement::setGradientFillLinkage(const OdDgGradientFill& gradient, bool enable) {
  removeFill();
  if (!enable || !isClosedType()) return;
  OdDgGradientFillLinkage fill;
  fill.setGradient(gradient);
  addLinkage(&fill);
}

double OdDgGraphicsElement::getTransparency() const {
  const auto linkage = peekLinkage<OdDgTransparencyLinkage>();
  return linkage ? linkage->getTransparency() : 0;
}

void OdDgGraphicsElement::setTransparency(double transparency, bool withComponents) {
  prepareWrite();
  OdDgTransparencyLinkage linkage;
  linkage.setTransparency(transparency);
  // A value within kGeTol of zero is stored as no linkage, which getTransparency() reads back as
  // 0. The absolute value keeps negative settings from being taken for zero.
  replaceLinkage(std::fabs(transparency) > kGeTol ? &linkage : nullptr);
  if (components() && withComponents)
    components()->forEachOf<OdDgGraphicsElement>(
        kOdDgForWrite, [=](OdDgGraphicsElement& e) { e.setTransparency(transparency); });
}

// The stored number is checked on each reading. One that the database doesn't know reads as 0, as
// does any number on an element without a database, but the linkage stays in place.
uint32_t OdDgGraphicsElement::getDisplayStyleNumber() const {
  const auto linkage = peekLinkage<OdDgDisplayStyleLinkage>();
  const uint32_t number = linkage ? linkage->getDisplayStyleNumber() : 0;
  return database() && hasDisplayStyle(*database(), number) ? number : 0;
}

void OdDgGraphicsElement::setDisplayStyleNumber(uint32_t style) {
  OdDgDisplayStyleLinkage linkage;
  linkage.setDisplayStyleNumber(style);
  // Style 0 removes the linkage, which reads back as 0 too.
  replaceLinkage(style ? &linkage : nullptr);
}

// Both getMaterial() and setMaterial() ask this first, so a type missing from the list neither
// reports a material nor accepts one.
bool OdDgGraphicsElement::canHaveMaterial() const {
  static constexpr int kTypes[] = {0,
                                   OdDgType::kCell,
                                   OdDgType::kShape,
                                   OdDgType::kConic,
                                   OdDgType::kComplexShape,
                                   OdDgType::kEllipse,
                                   OdDgType::kText,
                                   OdDgType::kSurface,
                                   OdDgType::kSolid,
                                   OdDgType::kCone,
                                   OdDgType::kBSplineSurface,
                                   OdDgType::kBSplineCurve,
                                   OdDgType::kMesh};
  return std::find(std::begin(kTypes), std::end(kTypes), getElementType()) != std::end(kTypes);
}

OdDgElementId OdDgGraphicsElement::getMaterial() const {
  if (!canHaveMaterial() || !database()) return {};
  // The linkage that holds an id goes before those that hold names. If its id doesn't lead to a
  // material, the names still get their turn.
  if (const auto linkage = peekLinkage<OdDgInternalMaterialLinkage>()) {
    const OdDgElementId id = database()->getElementId(linkage->getMaterialId());
    if (isMaterial(id)) return id;
  }
  // The first name that can be found wins. An empty or unknown name doesn't end the search, so
  // with the names "", "A" and "B", where only B is known, the result is B.
  for (const auto& l : peekLinkages(OdDgMaterialLinkage::kPrimaryId))
    if (l->isA() == OdDgMaterialLinkage::rxClass()) {
      const OdString& name = static_cast<const OdDgMaterialLinkage&>(*l).getMaterialName();
      if (name.isEmpty()) continue;
      const OdDgElementId id = findMaterial(*database(), name);
      if (!id.isNull()) return id;
    }
  return {};
}

void OdDgGraphicsElement::setMaterial(OdDgElementId id) {
  if (!canHaveMaterial()) return;
  // A null id gives no linkage, and then the call only removes the material the element had.
  const OdDgAttributeLinkagePtr linkage =
      id.isNull() ? nullptr : createMaterialLinkage(id, database());
  removeMaterial();
  if (linkage) addLinkage(linkage);
}

// Both forms have to go, since getMaterial() looks at both and one left behind would bring the old
// material back.
void OdDgGraphicsElement::removeMaterial() {
  prepareWrite();
  removeLinkages(OdDgMaterialLinkage::kPrimaryId);
  replaceLinkage<OdDgInternalMaterialLinkage>(nullptr);
}

// If the lookup gives a null id, setMaterial() takes the present material away. Without a database
// nothing changes.
void OdDgGraphicsElement::setMaterialByEntryId(uint32_t entryId) {
  if (database()) setMaterial(findMaterial(*database(), entryId));
}

// True means that the gradient has been drawn. `isOutlined` is set on every path, and can only be
// true together with that result.
bool OdDgGraphicsElement::drawGradientFill(const OdGiCommonDraw& draw, bool& isOutlined) const {
  isOutlined = false;
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  if (!dgContextFromTraits(traits) || !queryContextDisplayFlag(draw) || !isClosedElement())
    return false;
  // A cell is filled like its outline, unless it has a fill of its own.
  auto fills = peekLinkages(OdDgFillLinkage::kPrimaryId);
  if (getElementType() == OdDgType::kCell)
    components()->forEach(kOdDgForRead, [&fills](OdDgElement& e) {
      // Holes are passed over, and the first other component with a fill settles the matter,
      // because `fills` is then no longer empty.
      const auto part = OdDgGraphicsElement::cast(&e);
      if (fills.empty() && part && !part->getIsHole())
        fills = part->peekLinkages(OdDgFillLinkage::kPrimaryId);
    });
  const auto it = std::find_if(fills.begin(), fills.end(), [](const auto& linkage) {
    return linkage->isA() == OdDgGradientFillLinkage::rxClass();
  });
  // A plain colour fill ends here as well, as only gradients are drawn by this method.
  if (it == fills.end()) return false;
  const auto& gradient = static_cast<const OdDgGradientFillLinkage&>(**it);

  // Colours change more slowly than curves bend.
  const double deviation = scaledDrawDeviation(draw, kOdGiCurveDeviation, {});
  OdDgGradientShell shell;
  // With a deviation of 0.02, the last tolerance is 1. No trait has been changed yet, so giving up
  // here leaves the drawing state alone.
  if (!buildGradientShell(gradient, *this, deviation, 50 * deviation, shell)) return false;
  isOutlined = gradient.getAuxFlag();
  // Has to be made before the two settings below, while the traits still hold the caller's values.
  const OdGiSavedTraits saved(traits);
  traits.set(&OdGiTraits::fillType, kOdGiFillAlways);
  traits.set(&OdGiTraits::drawFlags, traits.get().drawFlags | OdGiTraits::kGradientShell);
  OdGiEdgeData edges;
  // Each triangle takes four entries in the face list, a count and three vertex indices, and needs
  // three edge flags. Two triangles make 8 entries and 8 / 4 * 3 = 6 zeros, which keep the inner
  // edges from showing.
  edges.visibilities.assign(shell.faces.size() / 4 * 3, 0);
  OdGiVertexData vertices;
  vertices.trueColors = shell.colors;
  draw.geometry().shell(shell.vertices.size(), shell.vertices.getPtr(), int(shell.faces.size()),
                        shell.faces.data(), &edges, nullptr, &vertices);
  return true;
}
