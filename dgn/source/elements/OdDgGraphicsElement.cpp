/*
 * Keeps the symbology of a drawn element in its header and answers for its extents by drawing it.
 * Colour, line style, weight and graphic group are written through editDisplay, which raises
 * without a display block, while property bits go through setProperties, which then changes
 * nothing. A new level passes through storeLevel, so that the count of users in the level table
 * follows the element; countedLevel_ remembers where it was counted. Extents come from a simulated
 * drawing in a context of the element's database, for one view or for none.
 */
#include "dgn/source/elements/OdDgGraphicsElement.h"

#include <algorithm>

#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgThicknessLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiGeometrySimplifier.h"

ODRX_DEFINE(OdDgGraphicsElement)

void OdDgGraphicsElement::set3dElement(bool on) {
  setProperties(DisplayBlock::k3d, on ? DisplayBlock::k3d : 0);
  // Once the form is set, a later owner no longer changes it. As onOwnerChanged comes through here
  // too, the first model or graphics element that becomes the owner settles it.
  is3dAsOwner_ = false;
}

void OdDgGraphicsElement::onOwnerChanged(OdDgElement& owner) {
  if (!is3dAsOwner_) return;
  if (owner.isKindOf(OdDgModel::rxClass()))
    set3dElement(static_cast<OdDgModel&>(owner).is3d());
  else if (owner.isKindOf(rxClass()))
    set3dElement(static_cast<OdDgGraphicsElement&>(owner).is3dElement());
}

// The 2D form passes x and y alone and sets z to 0 in the caller's point, when writing as well as
// when reading: (1, 2, 3) is left as (1, 2, 0).
void OdDgGraphicsElement::point(OdDgFiler& f, OdGePoint3d& p) const {
  if (is3dForm()) return f.point3d(p);
  OdGePoint2d flat = p.convert2d();
  f.point2d(flat);
  p = OdGePoint3d(flat);
}

// --- symbology

void OdDgGraphicsElement::updateLevelUsage() {
  // An empty countedLevel_ equals no level, so an element that isn't counted yet goes on, even for
  // level 0. The same level again changes nothing, which keeps one element from counting twice.
  if (!database() || countedLevel_ == getLevelEntryId()) return;
  const OdDgLevelTablePtr levels = database()->getLevelTable();
  if (const auto former = countedLevel_ ? levels->openRecord(*countedLevel_) : nullptr)
    former->removeUser();
  // Emptied before the new level is looked up: if the table has no such level, the element counts
  // nowhere and the next call tries again.
  countedLevel_.reset();
  if (const auto level = levels->openRecord(getLevelEntryId())) {
    level->addUser();
    countedLevel_ = getLevelEntryId();
  }
}

// Changes this element alone; setLevelEntryId also descends into the components. The usage is
// updated last because it compares the new level with the counted one.
void OdDgGraphicsElement::storeLevel(uint32_t level) {
  prepareWrite();
  header_.levelEntryId = level;
  updateLevelUsage();
}

void OdDgGraphicsElement::setLevelEntryId(uint32_t level) {
  storeLevel(level);
  if (components())
    components()->forEachOf<OdDgGraphicsElement>(
        kOdDgForWrite, [=](OdDgGraphicsElement& e) { e.setLevelEntryId(level); });
}

DisplayBlock& OdDgGraphicsElement::editDisplay() {
  // Checked before prepareWrite, so a refused change doesn't open the element for writing.
  if (!header_.hasDisplay()) throw OdError(eInvalidInput);
  prepareWrite();
  return header_.display;
}

void OdDgGraphicsElement::setColorIndex(uint32_t index) { editDisplay().color = index; }

void OdDgGraphicsElement::setLineStyleEntryId(uint32_t style) { editDisplay().lineStyle = style; }

void OdDgGraphicsElement::setLineWeight(uint32_t weight) {
  // The gap between the real weights and the special values is refused: 31 passes, 32 raises, and
  // kDgByCell passes.
  if (weight > 31 && weight < kDgByCell) throw OdError(eInvalidInput);
  editDisplay().lineWeight = weight;
}

OdCmColor OdDgGraphicsElement::getColor() const {
  if (!database() || !isValidColorIndex(database(), getColorIndex())) throw OdError(eNotApplicable);
  return getColorByIndex(database(), getColorIndex());
}

void OdDgGraphicsElement::setColor(const OdCmColor& color) {
  if (!database()) throw OdError(eOwnerNotSet);
  setColorIndex(getColorIndexByRgb(database(), color));
}

void OdDgGraphicsElement::setColorFromColorObject(const OdCmColor& color) {
  if (!database()) throw OdError(eOwnerNotSet);
  // An indexed colour keeps its index, of which the low 16 bits count: 0x10005 gives 5. By layer
  // and by block become the design's by level and by cell, and other colours are looked up by
  // their red, green and blue.
  switch (color.method()) {
    case OdCmColor::kByDgnIndex:
      return setColorIndex(color.value() & 0xFFFF);
    case OdCmColor::kByLayer:
      return setColorIndex(kDgByLevel);
    case OdCmColor::kByBlock:
      return setColorIndex(kDgByCell);
    default:
      return setColor(color);
  }
}

OdDgElementId OdDgGraphicsElement::getLevelId() const {
  return database() ? database()->getLevelTable()->getRecordIdByEntryId(getLevelEntryId())
                    : OdDgElementId();
}

void OdDgGraphicsElement::setLevelId(OdDgElementId id) {
  const auto level = id.open<OdDgLevelTableRecord>();
  // A null id is allowed and stores UINT32_MAX as the level; an id that isn't null but opens no
  // level raises.
  if (!level && !id.isNull()) throw OdError(eNotThatKindOfClass);
  setLevelEntryId(level ? level->getEntryId() : UINT32_MAX);
}

void OdDgGraphicsElement::setLevelByEntryId(uint32_t level) {
  if (!database()) throw OdError(eNoDatabase);
  if (database()->getLevelTable()->getRecordIdByEntryId(level).isNull())
    throw OdError(eKeyNotFound);
  setLevelEntryId(level);
}

OdDgElementId OdDgGraphicsElement::getLineStyleId() const {
  return database() ? database()->getLineStyleId(getLineStyleEntryId()) : OdDgElementId();
}

void OdDgGraphicsElement::setLineStyleId(OdDgElementId id) {
  const auto style = OdDgTableRecord::cast(id.openElementOrThrow());
  // The cast accepts records of other tables too, so the subtype has to tell that this one is a
  // line style.
  if (!style || style->getElementSubType() != OdDgKind::kLineStyles)
    throw OdError(eNotThatKindOfClass);
  setLineStyleEntryId(style->getEntryId());
}

void OdDgGraphicsElement::setGraphicGroup(uint32_t group) {
  if (group > 0xFFFF) throw OdError(eInvalidInput);
  editDisplay().graphicGroup = group;
}

void OdDgGraphicsElement::setProperties(uint16_t mask, int bits) {
  prepareWrite();
  uint16_t& p = header_.display.properties;
  // Bits outside the mask keep their value, and given bits outside it are dropped: 0x0105 with
  // mask 0x000F and bits 0x0012 becomes 0x0102.
  if (header_.hasDisplay()) p = uint16_t((p & ~mask) | (bits & mask));
}

void OdDgGraphicsElement::setElementClass(int elementClass) {
  setProperties(DisplayBlock::kClassMask, elementClass);
}

int OdDgGraphicsElement::getDisplayPriority() const {
  constexpr int kHighest = 10000000;
  const int priority = header_.display.displayPriority;
  // A stored priority beyond ten million either way reads as 0, not as the nearest limit: 10000001
  // gives 0. The record itself keeps its value, as the setter doesn't check the range.
  return priority >= -kHighest && priority <= kHighest ? priority : 0;
}

void OdDgGraphicsElement::setDisplayPriority(int priority) {
  prepareWrite();
  if (header_.hasDisplay()) header_.display.displayPriority = priority;
}

double OdDgGraphicsElement::getThickness() const {
  const auto linkage = peekLinkage<OdDgThicknessLinkage>();
  return linkage ? linkage->getThickness() : 0;
}

void OdDgGraphicsElement::setThickness(double thickness) {
  OdDgThicknessLinkage linkage;
  linkage.setThickness(thickness);
  // A thickness within kGeTol of zero is passed on as null instead of a linkage. Negative ones
  // beyond it are kept with their sign.
  replaceLinkage(std::fabs(thickness) > kGeTol ? &linkage : nullptr);
}

void OdDgGraphicsElement::copySymbologyFrom(const OdDgElement& source, bool withComponents) {
  OdDgElement::copySymbologyFrom(source, withComponents);
  if (!source.isKindOf(OdDgGraphicsElement::rxClass())) return;
  const auto& other = static_cast<const OdDgGraphicsElement&>(source);
  // setLevelEntryId would reach the components, so a copy without them has to store the level
  // directly.
  if (withComponents)
    setLevelEntryId(other.getLevelEntryId());
  else
    storeLevel(other.getLevelEntryId());
  setColorIndex(other.getColorIndex());
  setLineWeight(other.getLineWeight());
  setLineStyleEntryId(other.getLineStyleEntryId());
  const auto changes = other.findLinkage<OdDgLineStyleModificationLinkage>();
  // Tested after the style was copied, so it is the new style that counts: with style 3 the
  // changes stay behind, with style 12 they come along. Changes to single lines of a multiline are
  // not taken over.
  if (changes && !changes->hasMultilineTarget() && getLineStyleEntryId() > 7)
    replaceLinkage(changes.get());
  if (components() && withComponents)
    components()->forEachOf<OdDgGraphicsElement>(kOdDgForWrite, [&](OdDgGraphicsElement& e) {
      // Components that reside in the database are passed over here, though the level has already
      // reached them through setLevelEntryId.
      if (!e.isDatabaseResident()) e.copySymbologyFrom(other);
    });
}

void OdDgGraphicsElement::remapSymbologyIds(OdDgIdMapping& mapping) {
  OdDgElement::remapSymbologyIds(mapping);
  // The mapping may have changed the level entry, so the count has to move with it.
  updateLevelUsage();
}

void OdDgGraphicsElement::applyDatabaseDefaults(OdDgDatabase* target, bool withComponents) {
  prepareWrite();
  if (!database() && !target) throw OdError(eNoDatabase);
  // A target may supply a missing database or repeat the present one, but not replace it by
  // another.
  if (target && database() && target != database()) throw OdError(eWrongDatabase);
  if (isDatabaseResident()) throw OdError(eAlreadyInDb);
  // The database has to be set first: the active level is read from its header, and storeLevel
  // counts users in its level table.
  setDatabase(target ? target : database(), withComponents);
  storeLevel(database()->openDesignFileHeader()->getActiveLevelEntryId());
  applyDatabaseDefaultsToChildren(*database(), withComponents);
}

// --- drawing

OdResult OdDgGraphicsElement::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  OdGiContextForDgDatabase context(database());
  return odgiDrawnExtents(*this, extents, &context);
}

OdResult OdDgGraphicsElement::getGeomExtentsInPlaneOwn(OdDgElementId viewId,
                                                       OdGeExtents3d& extents) const {
  const OdDgViewPtr view = viewId.open<OdDgView>();
  OdGiContextForDgDatabase context(database(), viewId);
  if (!hasSize()) return eInvalidExtents;
  if (view && (!isVisible(view) || !isDisplayedInView(&context))) return eInvalidExtents;
  // Only an element that looks different from view to view is measured again, with the inverse of
  // the view's rotation; for others, or if the view can't be opened, the general extents do.
  return view && looksDifferentInViews()
             ? odgiDrawnExtents(*this, extents, &context, view->getRotation().inverse())
             : getGeomExtentsOwn(extents);
}

double scaledDrawDeviation(const OdGiCommonDraw& draw, OdGiDeviationType type,
                           const OdGePoint3d& at) {
  // Dividing by the scale of the model transform brings the deviation into the units of the curve:
  // 0.5 under a scale of 10 becomes 0.05. The lower bound prevents a division by zero, and a
  // deviation of 0 stays 0.
  return draw.deviation(type, at) /
         std::max(draw.geometry().getModelToWorldTransform().scale(), 1e-100);
}
