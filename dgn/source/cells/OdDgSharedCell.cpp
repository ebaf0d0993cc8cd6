/*
 * Draws, explodes, converts and stores shared cells. A reference first resolves its definition
 * through findDefinition, which remembers the id. Drawing then pushes a placement and overrides
 * and lets the definition draw its elements, while exploding and converting copy the elements into
 * a new cell. These walks share the definition's busy_ flag, which stops the recursion when a
 * definition is reached again from inside itself. The table's scale multiplies the definitions and
 * getPlacement divides it out again, so rescaling leaves the references where they were.
 */
#include "dgn/source/cells/OdDgSharedCell.h"

#include <set>

#include "dgn/source/cells/OdDgCellHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "dgn/source/models/OdDgModel.h"

ODRX_DEFINE(OdDgSharedCellDefinitionTable)
ODRX_DEFINE(OdDgSharedCellDefinition)
ODRX_DEFINE(OdDgSharedCellReference)

namespace {

using Definitions = std::set<const OdDgSharedCellDefinition*>;

// Looks into each definition once.
uint16_t classMapOf(const OdDgGraphicsElement& element, Definitions& seen) {
  // The class is the number of the bit: class 0 gives 1, class 3 gives 8.
  uint16_t map = uint16_t(1u << element.getElementClass());
  // Nested cells and references are entered; other elements add just their own bit, even if they
  // have components.
  const auto add = [&](OdDgElement& e) {
    if (const auto part = OdDgGraphicsElement::cast(&e))
      map |= part->getElementType() == OdDgType::kCell ||
                     part->getElementType() == OdDgType::kSharedCellReference
                 ? classMapOf(*part, seen)
                 : uint16_t(1u << part->getElementClass());
  };
  if (const auto reference = OdDgSharedCellReference::cast(&element)) {
    const OdDgSharedCellDefinitionPtr definition = reference->findDefinition();
    // A definition met again adds nothing here. Its bits aren't lost, since the results of the
    // nested calls are all joined in the outermost map.
    if (definition && seen.insert(definition.get()).second) definition->forEachElement(add);
  } else if (element.components()) {
    element.components()->forEach(kOdDgForRead, add);
  }
  return map;
}

}  // namespace

uint16_t classMapOf(const OdDgGraphicsElement& element) {
  Definitions seen;
  return classMapOf(element, seen);
}

// --- the definition

OdDgSharedCellDefinition::OdDgSharedCellDefinition() {
  // add and forEachElement use components() without a check, so it has to exist from the start.
  makeComplex();
  header_.set(CDGDispHeader::kControl, true);
}

void OdDgSharedCellDefinition::setName(const OdString& name) {
  setStringLinkage(1, name);
  if (database()) database()->forgetNames();
}

void OdDgSharedCellDefinition::add(OdDgElement* element) {
  prepareWrite();
  components()->append(element);
}

// Fresh extents are worked out for files alone; other filing passes on the range as it last was.
void OdDgSharedCellDefinition::prepareRecordOwn(OdDgFiler::Kind kind) {
  if (kind == OdDgFiler::kFile) (void)getGeomExtents(range_);
}

void OdDgSharedCellDefinition::fields(OdDgFiler& f) {
  f.u8(byte1_);
  f.u8(byte2_);
  f.u16(word_);
  f.point3d(range_.min);
  f.point3d(range_.max);
  f.rotationMatrix3d(transformation_);
  f.point3d(origin_);
}

void OdDgSharedCellDefinition::scaleOwn(double factor) {
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
}

bool OdDgSharedCellDefinition::worldDrawOwn(OdGiWorldDraw& draw) const {
  drawElements(draw);
  return true;
}

void OdDgSharedCellDefinition::drawElements(OdGiCommonDraw& draw) const {
  const auto drawOne = [&draw](OdDgElement& e) {
    if (!draw.regenAbort()) draw.geometry().draw(&e);
  };
  // 3D elements are drawn in file order. A definition that is busy already takes this way too, and
  // forEachElement then returns without drawing.
  if (is3dElement() || busy_) return forEachElement(drawOne);
  // The count catches added elements: with an order made for 5 and 6 ids present, it is built
  // anew. Changes to an element drop the order in onChildClosed.
  if (!display_ || displayedCount_ != components()->ids().size()) {
    display_ = std::make_shared<OdDgModelDisplay>(buildComponentDisplayArray(*this));
    displayedCount_ = components()->ids().size();
  }
  // A copy of the pointer keeps the items alive if onChildClosed resets display_ during the loop.
  const std::shared_ptr<const OdDgModelDisplay> display = display_;
  if (display->isInFileOrder) return forEachElement(drawOne);
  // Set only now, because forEachElement sets the flag itself and would draw nothing if it were
  // set before the line above.
  const Busy busy(busy_);
  for (const OdDgDisplayArrayItem& item : display->items)
    if (const OdDgElementPtr e = item.id.openElement()) drawOne(*e);
}

// Leaves out what isn't a graphics element. The elements stay in definition coordinates, as no
// placement is applied.
OdResult OdDgSharedCellDefinition::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  forEachElement([&into](OdDgElement& e) {
    if (e.isKindOf(OdDgGraphicsElement::rxClass())) into.push_back(e.clone());
  });
  return eOk;
}

// --- the reference

void OdDgSharedCellReference::prepareRecordOwn(OdDgFiler::Kind kind) {
  const auto definition = kind == OdDgFiler::kFile ? findDefinition() : nullptr;
  // Without a definition the class map and range stay as they were read or set.
  if (!definition) return;
  classMap_ = classMapOf(*this);
  (void)definition->getGeomExtents(range_);
}

void OdDgSharedCellReference::fields(OdDgFiler& f) {
  f.u32(word_);
  f.u16(flags_);
  f.u16(classMap_);
  f.point3d(range_.min);
  f.point3d(range_.max);
  f.rotationMatrix3d(transformation_);
  f.point3d(origin_);
}

void OdDgSharedCellReference::setDefinitionName(const OdString& name) {
  setStringLinkage(1, name);
  // findDefinition tries this id first and would go on returning the former definition.
  definition_ = {};
}

void OdDgSharedCellReference::setDefinition(const OdDgSharedCellDefinition& definition) {
  setDefinitionName(definition.getName());
  // Has to follow the name, because setDefinitionName clears the id.
  definition_ = definition.elementId();
}

// Tries the remembered id, then the first root of each dependency linkage, then the name. A
// linkage whose root doesn't open as a definition is passed over. The id found last is kept, even
// in a const reference.
OdDgSharedCellDefinitionPtr OdDgSharedCellReference::findDefinition() const {
  if (const auto known = definition_.open<OdDgSharedCellDefinition>()) return known;
  if (!database()) return nullptr;
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDependencyLinkage::cast(l.get());
    if (!link || !link->getRootCount()) continue;
    definition_ = database()->getElementId(link->getElementIds()[0]);
    if (const auto linked = definition_.open<OdDgSharedCellDefinition>()) return linked;
  }
  const OdString name = getDefinitionName();
  definition_ = name.isEmpty()
                    ? OdDgElementId()
                    : database()->findNonModelElement(OdDgType::kSharedCellDefinition, name);
  return definition_.open<OdDgSharedCellDefinition>();
}

void OdDgSharedCellReference::setTransformation(const OdGeMatrix3d& m) {
  prepareWrite();
  transformation_ = m;
  // The position lives in origin_ alone. A translation of 5 left in here would be added to an
  // origin at 10 and draw the cell at 15.
  for (int row = 0; row < 3; ++row) transformation_(row, 3) = 0;
}

static OdGeMatrix3d definitionsToUors(OdDgDatabase* database) {
  const double scale = database ? OdDgSharedCellDefinitionTable(*database).getScale() : 1;
  return scale == 1 ? OdGeMatrix3d() : OdGeMatrix3d::scaling(OdGeScale3d(1 / scale));
}

// Works from right to left: undo the table's scale, turn and size, then move to the origin. With a
// scale of 2, an identity transformation and the origin at x = 10, an element point at x = 6 goes
// to 3 and then to 13.
OdGeMatrix3d OdDgSharedCellReference::getPlacement() const {
  return OdGeMatrix3d::translation(origin_.asVector()) * transformation_ *
         definitionsToUors(database());
}

OdResult OdDgSharedCellReference::transformByOwn(const OdGeMatrix3d& m) {
  // The origin takes up the translation of m; setTransformation strips it from the product, so it
  // counts once.
  origin_ = m * origin_;
  setTransformation(m * transformation_);
  return eOk;
}

void OdDgSharedCellReference::scaleOwn(double factor) {
  transformByOwn(OdGeMatrix3d::scaling(OdGeScale3d(factor)));
}

void OdDgSharedCellReference::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  // The name leads to the copy of the definition.
  if (const OdDgSharedCellDefinitionPtr definition = findDefinition()) {
    uint64_t handle = definition->elementId().getHandle();
    v.element(handle);
  }
  // A remembered id would win over the name and lead back to the definition found before.
  definition_ = {};
}

bool OdDgSharedCellReference::getClipBoundary(OdGiClipBoundary& boundary) const {
  return getLinkedClipBoundary(
      *this, 1, OdGeMatrix3d::translation(origin_.asVector()) * transformation_, boundary);
}

bool OdDgSharedCellReference::worldDrawOwn(OdGiWorldDraw& draw) const {
  if (getFacesViewer()) return false;  // it faces each viewer
  OdGiClipBoundary boundary;
  // Pushed outside the placement, because getClipBoundary has applied the origin and
  // transformation already.
  const OdGiPushedClip clip(draw.geometry(), getClipBoundary(boundary) ? &boundary : nullptr);
  drawDefinition(draw, getPlacement());
  return true;
}

// The view's rotation stands between translation and transformation, so the cell turns about its
// own origin to face the viewer.
void OdDgSharedCellReference::viewportDrawOwn(OdGiViewportDraw& draw) const {
  const OdGeMatrix3d view = draw.getEyeToWorldTransform();
  drawDefinition(draw, OdGeMatrix3d::translation(origin_.asVector()) *
                           rotationFromAxes(view.axis(0), view.axis(1)) * transformation_ *
                           definitionsToUors(database()));
}

void OdDgSharedCellReference::drawDefinition(OdGiCommonDraw& draw,
                                             const OdGeMatrix3d& placement) const {
  const OdDgSharedCellDefinitionPtr definition = findDefinition();
  if (!definition) return;
  const OdDgContextSymbologyFix fix(draw.subEntityTraits());
  const OdGiPushedTransform placed(draw.geometry(), placement);
  OdGiContextForDgDatabase* context = dgContextFromTraits(draw.subEntityTraits());
  if (!context) return definition->drawElements(draw);
  if (!context->mayDrawNested(false)) return;

  const OdDgLook look = lookIn(context);
  OdDgInstanceOverrides own;
  // If the outer reference overrides the color and this one the weight, own holds the color alone:
  // the override bits of a nested reference aren't looked at.
  if (context->instance()) {
    own = *context->instance();  // the outer reference decides for all that is in it
  } else {
    if (getLevelOverride()) own.level = look.level;
    if (getColorOverride()) own.color = look.color;
    if (getStyleOverride()) own.lineStyle = look.lineStyle;
    if (getWeightOverride()) own.lineWeight = look.lineWeight;
    if (getClassOverride()) own.elementClass = look.elementClass;
    if (const OdDgModelPtr model = odDgModelOf(*this)) own.model = model->elementId();
  }
  own.defaultLevel = look.level;
  // Both objects must outlive drawElements, as they hold the look and the overrides in the context
  // meanwhile.
  const OdGiContextForDgDatabase::Cell cell(*context, look);
  const OdGiContextForDgDatabase::Instance instance(*context, own);
  definition->drawElements(draw);
}

// Color, style and weight are replaced if overridden or by cell: a copy of color 3 keeps it unless
// ColorOverride is set. Level and class follow their bits only.
void OdDgSharedCellReference::applyOverridesTo(OdDgGraphicsElement& copy) const {
  if (getColorOverride() || copy.getColorIndex() == kDgByCell) copy.setColorIndex(getColorIndex());
  if (getStyleOverride() || copy.getLineStyleEntryId() == kDgLineStyleByCell)
    copy.setLineStyleEntryId(getLineStyleEntryId());
  if (getWeightOverride() || copy.getLineWeight() == kDgByCell) copy.setLineWeight(getLineWeight());
  if (getLevelOverride()) copy.setLevelEntryId(getLevelEntryId());
  if (getClassOverride()) copy.setElementClass(getElementClass());
}

static void scaleLineWidths(OdDgElement& element, double factor) {
  const auto linkages = element.getLinkages(OdDgLineStyleModificationLinkage::kPrimaryId);
  if (linkages.empty()) return;
  for (const OdDgAttributeLinkagePtr& l : linkages)
    if (const auto changes = OdDgLineStyleModificationLinkage::cast(l)) {
      changes->setStartWidth(changes->getStartWidth() * factor);
      changes->setEndWidth(changes->getEndWidth() * factor);
    }
  element.setLinkages(OdDgLineStyleModificationLinkage::kPrimaryId, linkages);
}

static OdDgCellHeaderPtr emptyCellLike(const OdDgSharedCellReference& reference, bool is3d) {
  const OdDgCellHeaderPtr cell = odNewInForm<OdDgCellHeader>(is3d);
  cell->copySymbologyFrom(reference);
  cell->setElementClass(reference.getElementClass());
  return cell;
}

OdResult OdDgSharedCellReference::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  const OdDgSharedCellDefinitionPtr definition = findDefinition();
  if (!definition) return eOk;
  const OdDgCellHeaderPtr cell = emptyCellLike(*this, is3dElement());
  // Widths have one factor for all directions, so the longest axis counts: lengths 2 and 3 give 3.
  // In 2D the z axis is left out.
  const double scale = std::max({transformation_.axis(0).length(), transformation_.axis(1).length(),
                                 is3dElement() ? transformation_.axis(2).length() : 0});
  definition->forEachElement([&](OdDgElement& e) {
    const OdDgElementPtr copy = e.clone();
    if (const auto part = OdDgGraphicsElement::cast(copy)) {
      applyOverridesTo(*part);
      scaleLineWidths(*part, scale);
    }
    cell->add(copy);
  });
  // Comes after all parts are added, so that cell and parts are placed in one step.
  cell->transformBy(getPlacement());
  into.push_back(cell);
  return eOk;
}

OdDgElementPtr OdDgSharedCellReference::convertTo(bool is3d) const {
  const OdDgCellHeaderPtr cell = emptyCellLike(*this, is3d);
  const OdDgSharedCellDefinitionPtr definition = findDefinition();
  if (!definition || definition->busy_) return cell;
  // The new origin is the middle of the extents: a box from (0, 0, 2) to (10, 4, 6) gives (5, 2,
  // 4), in 2D (5, 2).
  if (OdGeExtents3d box; getGeomExtents(box) == eOk && box.isValidExtents()) {
    const OdGePoint3d center = box.min + (box.max - box.min) / 2;
    cell->setOrigin(is3d ? center : OdGePoint3d(center.convert2d()));
  }
  std::vector<OdDgElementPtr> parts;
  explode(parts);
  // explode walks the definition and would find nothing with the flag set, so it runs first. The
  // flag then guards the conversion of the parts, which may lead back to this definition.
  const OdDgSharedCellDefinition::Busy busy(definition->busy_);
  for (const OdDgElementPtr& part : parts) cell->add(part->convertTo(is3d));
  return cell;
}

// --- the table

OdResult OdDgSharedCellDefinitionTable::setScale(double scale) {
  // Written this way round, the test refuses NaN as well as zero and negative numbers.
  if (!(scale > 0)) return eInvalidInput;
  design().definitionsScale_ = scale;
  return eOk;
}

OdResult OdDgSharedCellDefinitionTable::scaleTo(double scale) {
  // Taken before setScale replaces the old value: going from 2 to 10 multiplies the definitions by
  // 5.
  const double factor = scale / getScale();
  if (const OdResult refused = setScale(scale); refused != eOk || factor == 1) return refused;
  const OdDgQuietChanges quiet(&design());
  forEach(kOdDgForWrite, [factor](OdDgElement& definition) { definition.scale(factor); });
  return eOk;
}

OdResult OdDgSharedCellDefinitionTable::scale(double factor) {
  return scaleTo(getScale() * factor);
}

OdResult OdDgSharedCellDefinitionTable::scaleToModelUnits(const OdDgModel* model) {
  return model ? scaleTo(model->getUnitConversionFactor(kUors, model->getWorkingUnit()))
               : eInvalidInput;
}
