/*
 * Keeps a typed value in an element of its own and draws it as text near a host element, which is
 * found through dependency linkages. A reactor on the host reports its changes: beforeHostChanges
 * notes where the host stood, keepToHost shifts the tag by the difference, and followHost applies
 * a whole matrix. While tags follow their hosts, a transform of the tag alone leaves the origin on
 * the host and goes into the offset. Inside a transaction moves_ and skipNextMove_ remember who
 * moved first, so that a tag transformed together with its host moves once; a transaction reactor
 * clears them.
 */
#include "dgn/source/cells/OdDgTagElement.h"

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgFontTable.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"
#include "dgn/source/text/OdDgText.h"
#include "kit/graphics/OdFont.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdDgTagElement)

namespace {

constexpr uint16_t kHostKey = 10000, kSetKey = 10007;
constexpr uint16_t kHasJustification = 0x8;
constexpr uint32_t kLineAbove = 0x1, kBold = 0x8000;  // of the text word

// Runs from the last linkage to the first, so that an erased entry doesn't shift those still to be
// looked at. The payload must have two bytes left before its key can be read.
void removeDependencies(OdDgElement& e, uint16_t applicationKey) {
  for (size_t i = e.linkages().all().size(); i-- > 0;) {
    const LinkageMap::Linkage& l = e.linkages().all()[i];
    if (l.id == OdDgDependencyLinkage::kPrimaryId && l.payload().left() >= 2 &&
        l.payload().u16() == applicationKey)
      e.editLinkages().erase(i, i + 1);
  }
}

}  // namespace

// Sits on the host.
class OdDgTagAssociationReactor : public OdDgElementReactor {
  ODRX_DECLARE(OdDgTagAssociationReactor, OdDgElementReactor)
  explicit OdDgTagAssociationReactor(OdDgElementId tagId = {}) : tag(tagId) {}
  const OdDgElementId tag;
  void openedForModify(OdDgElement* host) override {
    if (const OdDgTagElementPtr e = openTagOf(*host)) e->beforeHostChanges();
  }
  void elementModified(OdDgElement* host) override {
    if (const OdDgTagElementPtr e = openTagOf(*host)) e->keepToHost();
  }
  // A matrix carries rotation and scale, which the plain shift in keepToHost can't. Renewing
  // hostPoint_ afterwards makes keepToHost find no difference, so the same move isn't applied a
  // second time.
  void transformed(OdDgElement* host, const OdGeMatrix3d& m) override {
    const OdDgTagElementPtr e = openTagOf(*host);
    if (!e) return;
    e->followHost(m);
    e->hostPoint_ = e->hostPoint();
  }

 private:
  // Null when the tag has left, and for a host in another model or a shared cell, which have other
  // coordinates.
  OdDgTagElementPtr openTagOf(const OdDgElement& host) const {
    const auto e = tag.open<OdDgTagElement>(kOdDgForWrite);
    const bool isOurs = e && e->getAssociatedElementId() == host.elementId() &&
                        odDgModelOf(*e) == odDgModelOf(host);
    return isOurs ? e : nullptr;
  }
};
ODRX_DEFINE(OdDgTagAssociationReactor)

class OdDgTagTransactionReactor : public OdDgTransactionReactor {
  ODRX_DECLARE(OdDgTagTransactionReactor, OdDgTransactionReactor)
  explicit OdDgTagTransactionReactor(OdDgElementId tagId = {}) : tag_(tagId) {}
  void afterEnd(OdDgDatabase* database) override { finish(*database); }
  void afterAbort(OdDgDatabase* database) override { finish(*database); }

 private:
  void finish(OdDgDatabase& database) {
    // Holds a reference to this reactor for the rest of the function, because removal from the
    // database and endMoves both let go of it while tag_ is still needed.
    const OdRxObjectPtr self = this;
    database.removeTransactionReactor(this);
    if (const auto tag = tag_.open<OdDgTagElement>(kOdDgForRead, true)) tag->endMoves();
  }
  OdDgElementId tag_;
};
ODRX_DEFINE(OdDgTagTransactionReactor)

// --- the record

void OdDgTagElement::fields(OdDgFiler& f) {
  // The same calls read and write, so their order is the layout of the record. A member that is
  // moved or added here shifts what follows it.
  f.point3d(point1_);
  f.point3d(point2_);
  f.u16(word1_);
  f.u16(flags_);
  f.u32(word2_);
  f.point3d(origin_);
  f.vector3d(offset_);
  f.u16(definitionId_);
  // The type precedes the value's bytes by many fields. On reading, an empty value of that type is
  // made at once, so that value_.fields below knows what to read.
  int type = value_.getType();
  f.u16(type);
  if (f.reading()) value_ = OdDgTagValue(type);
  f.u16(word3_);
  f.u16(textFlags_);
  for (double* v : {&slant_, &spacing_, &lineBelowOffset_, &width_, &height_}) f.real(*v);
  orientation_.fields(f, is3dForm());
  // The angle of the 2D form has the room of a quaternion.
  double nothing = 0;
  for (int i = 0; i < 3 && !f.holds3d(is3dForm()); ++i) f.real(nothing);
  for (uint32_t* v : {&textWord_, &textStyleEntryId_, &secondFontEntryId_, &fontEntryId_})
    f.u32(*v);
  f.u16(justification_);
  f.u8(byte1_);
  f.u8(byte2_);
  f.u32(hidden_);
  // On reading this starts at 0 and is filled by the next call; on writing it is the length that
  // the value is going to take.
  uint64_t size = f.reading() ? 0 : value_.size();
  f.u16(size);
  f.u16(word4_);
  f.u32(word5_);
  value_.fields(f, size);
  // The point of the host belongs to a change in progress, not to the stored record, so it goes to
  // the undo filer alone. Without a point a zero one is written after the flag, which keeps the
  // length of the data the same.
  if (f.filerKind() != OdDgFiler::kUndo) return;
  bool isHostChanging = hostPoint_.has_value();
  OdGePoint3d at = hostPoint_.value_or(OdGePoint3d());
  f.u8(isHostChanging);
  f.point3d(at);
  hostPoint_ = isHostChanging ? std::optional(at) : std::nullopt;
}

void OdDgTagElement::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgGraphicsElement::copySymbologyTo(v);
  // The cast rules out 0 and ids with the top bit set, which aren't entries of the text style
  // table to be visited.
  if (int32_t(textStyleEntryId_) > 0 && textStyleEntryId_ < kDgLineStyleByCell)
    v.textStyle(textStyleEntryId_);
  if (secondFontEntryId_) v.font(secondFontEntryId_);
  v.font(fontEntryId_);
}

// --- what it says

void OdDgTagElement::setValueType(int type) {
  prepareWrite();
  if (type != value_.getType()) value_ = OdDgTagValue(type);
}

void OdDgTagElement::setTagDefinitionId(OdDgElementId id, uint16_t definitionId) {
  prepareWrite();
  const OdDgElementPtr e = id.openElementOrThrow();
  const auto set = OdDgTagDefinitionSet::cast(e.get());
  if (!set) throw OdError_NotThatKindOfClass(e->isA(), OdDgTagDefinitionSet::rxClass());
  // The set and the definition are looked up before a member is changed, so a wrong id throws with
  // the old definition and value still in place.
  const OdDgTagDefinition* definition = set->getDefinitionById(definitionId);
  if (!definition) throw OdError(eInvalidIndex);
  definitionId_ = definitionId;
  // This discards the former value, so a caller sets the definition first and the value after it.
  value_ = definition->defaultValue();
  OdDgDepLinkageElementId link;
  link.setApplicationKey(kSetKey);
  link.setCopyOption(2);
  link.appendRoot(id.getHandle());
  link.storeInMap(editLinkages());
}

OdSmartPtr<OdDgTagDefinitionSet> OdDgTagElement::getTagDefinitionSet() const {
  const auto link = findDependencyLinkage<OdDgDepLinkageElementId>(*this, kSetKey);
  return link && link->getRootCount() && database()
             ? database()->getElementId(link->getRoot(0)).open<OdDgTagDefinitionSet>()
             : nullptr;
}

// Falls back to the value when the tag forces it, when it is drawn in a shared cell, when the set
// or the definition can't be found, and when the definition's name is empty.
OdString OdDgTagElement::getDisplayText(bool inSharedCell) const {
  OdString text;
  if (!getForceValueFlag() && !inSharedCell)
    if (const auto set = getTagDefinitionSet())
      if (const OdDgTagDefinition* definition = set->getDefinitionById(definitionId_))
        text = definition->getName();
  return text.isEmpty() ? value_.toString() : text;
}

// In a shared cell the hide flag alone decides, even if that cell is seen through a reference.
// Elsewhere a tag that doesn't force its value disappears in references.
bool OdDgTagElement::isShown(bool inSharedCell, bool inReference) const {
  if (hidden_) return false;
  return inSharedCell ? !getHideInSharedCellFlag() : getForceValueFlag() || !inReference;
}

int OdDgTagElement::getShownJustification() const {
  constexpr int kLeftOnBaseline = 2;
  return flags_ & kHasJustification ? getJustification() : kLeftOnBaseline;
}

void OdDgTagElement::setJustification(int code) {
  prepareWrite();
  if (code < 0 || code >= 15) throw OdError(eInvalidInput);
  // The code takes the low five bits and the higher ones are kept: 101 with code 6 becomes 96 | 6
  // = 102. The flag makes getShownJustification use the code from now on.
  justification_ = uint16_t((justification_ & ~31) | code);
  flags_ |= kHasJustification;
}

// Sizes are stored as multiples of kMultiplierUnit: a height of 3 is stored as 3 / 0.006 = 500,
// and getHeight gives 3 again. Zero is refused, but negative sizes pass, and drawing takes their
// absolute value.
void OdDgTagElement::setSize(double& member, double value) {
  prepareWrite();
  if (!value) throw OdError(eInvalidInput);
  member = value / kMultiplierUnit;
}

void OdDgTagElement::setFontEntryId(uint32_t font) {
  prepareWrite();
  // Without a database there is no table to ask, and the id is taken over unchecked.
  if (!database() || database()->getFontTable()->getFontByNumber(font)) fontEntryId_ = font;
}

// --- the host

OdDgElementId OdDgTagElement::getAssociatedElementId() const {
  OdDgElementId host;
  if (!database()) return host;
  // Roots that don't open and those of type kDgnStoreHeader are passed over. Of several linkages
  // with a usable root the last one wins; within a linkage of points it is the first usable root,
  // within one of element ids the last.
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto link = OdDgDependencyLinkage::cast(l.get());
    if (!link) continue;
    const bool points =
        link->getRootKind() == link->kAssocPoint || link->getRootKind() == link->kAssocPointI;
    if (!points && link->getRootKind() != link->kElementId) continue;
    for (uint64_t root : link->getElementIds()) {
      const OdDgElementId id = database()->getElementId(root);
      const OdDgElementPtr e = id.openElement();
      if (!e || e->getElementType() == OdDgType::kDgnStoreHeader) continue;
      host = id;
      if (points) break;
    }
  }
  return host;
}

void OdDgTagElement::setAssociatedElement(OdDgElementId host, bool anchor) {
  prepareWrite();
  // The old tie goes first, so that a new host replaces it and a null id merely detaches the tag,
  // with origin and offset left as they are.
  removeDependencies(*this, kHostKey);
  if (host.isNull()) return;
  OdDgDepLinkageAssocPoint link;
  link.setApplicationKey(kHostKey);
  link.setApplicationValue(1);
  link.setFlagBit1(true);
  const auto point = odNew<OdDgOriginAssociation>();
  point->setElementId(host.getHandle());
  link.appendRoot(point);
  addLinkage(&link);
  // Has to come after addLinkage, because watchHost finds the host through the linkage.
  watchHost();
  if (anchor) moveOnto(host, getUseOffsetFlag() ? offset_ : OdGeVector3d());
  hostPoint_ = hostPoint();
}

// Moves the origin to the host's point and puts the difference into the offset. From origin (5,0)
// with offset (1,0) to a host at (2,0), the offset becomes 1 + (5 - 2) = 4, and the text stays at
// 6. For a host without a point the origin doesn't change.
void OdDgTagElement::moveOnto(OdDgElementId host, const OdGeVector3d& offset) {
  const OdGePoint3d before = origin_;
  origin_ = getTargetReferencePoint(host.openElement().get(), origin_);
  offset_ = offset + (before - origin_);
  setUseOffsetFlag(true);
}

void OdDgTagElement::onOwnerChanged(OdDgElement& owner) {
  OdDgGraphicsElement::onOwnerChanged(owner);
  // A tag that isn't in a database yet can't watch its host, so this is tried again when it gets
  // an owner.
  watchHost();
}

void OdDgTagElement::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgGraphicsElement::remapLinkageIds(mapping);
  // The linkages may name another host after the mapping, and that one needs the reactor.
  watchHost();
}

std::optional<OdGePoint3d> OdDgTagElement::hostPoint() const {
  const OdDgElementPtr host = getAssociatedElementId().openElement();
  return host ? host->referencePoint() : std::nullopt;
}

// A reactor of a former host finds out that the tag has left.
void OdDgTagElement::watchHost() {
  const OdDgElementPtr host = getAssociatedElementId().openElement();
  if (!host || !isDatabaseResident()) return;
  // Loading, a new owner and remapping all lead here, so a reactor for this tag may already be
  // present. A second one would report a transform twice, and the tag would move twice.
  for (const OdSmartPtr<OdDgElementReactor>& r : host->getReactors())
    if (const auto* const known = dynamic_cast<const OdDgTagAssociationReactor*>(r.get());
        known && known->tag == elementId())
      return;
  host->addReactor(odNew<OdDgTagAssociationReactor>(elementId()));
}

void OdDgTagElement::setOrigin(const OdGePoint3d& origin) {
  prepareWrite();
  origin_ = origin;
  // During a change of the host, the new origin already counts for where the host stands now. If
  // the host went from 0 to 4 and the origin is then set to 10, keepToHost finds no difference and
  // leaves it at 10.
  if (hostPoint_) hostPoint_ = hostPoint();
}

void OdDgTagElement::beforeHostChanges() {
  // The earliest point is kept when the host is opened again before the change is finished, so the
  // whole way is measured.
  if (!hostPoint_) hostPoint_ = hostPoint();
}

void OdDgTagElement::keepToHost() {
  const std::optional<OdGePoint3d> before = hostPoint_, now = hostPoint();
  // With a host that went from (0,0) to (3,1), an origin at (5,5) goes to (8,6). Nothing happens
  // if the host had no point before or has none now.
  if (before && now && *before != *now && followsHosts()) setOrigin(origin_ + (*now - *before));
  hostPoint_.reset();
}

bool OdDgTagElement::followsHosts() const {
  return isDatabaseResident() && database()->getHostAppServices().getTagAssociationFlag();
}

// Needs a database: callers ask followsHosts first, directly or through movesWithHost.
bool OdDgTagElement::isInTransaction() const { return database()->numActiveTransactions(); }

// Only a transaction tells what belongs to one move. Outside of one, a tag is moved by the cell
// that holds it, where that is moving.
bool OdDgTagElement::movesWithHost() const {
  if (!followsHosts()) return false;
  if (isInTransaction()) return true;
  // Climbs the owners until one is moving or none is left. If one is moving, it takes the tag
  // along, and following the host too would move the tag twice.
  OdDgElementPtr owner = ownerId().openElement();
  while (owner && !owner->isMoving()) owner = owner->ownerId().openElement();
  return !owner;
}

OdResult OdDgTagElement::transformByOwn(const OdGeMatrix3d& m) {
  const bool hasHost = movesWithHost() && !getAssociatedElementId().isNull();
  if (hasHost && isInTransaction()) {
    // The host has moved first and has taken the tag along, so the tag's own move is dropped,
    // once.
    if (std::exchange(skipNextMove_, false)) return eOk;
    beginMove();
    // Stores the state before the move, which followHost needs if the host is moved later in this
    // transaction.
    moves_.push_back({m, origin_, offset_, flags_});
  }
  move(m, !hasHost);
  return eOk;
}

void OdDgTagElement::move(const OdGeMatrix3d& m, bool withHost) {
  OdGeVector3d x = m * getAxes().axis(0), y = m * getAxes().axis(1);
  offset_ = m * offset_;
  if (!is3dForm()) x.z = y.z = 0;
  // A 3D tag stretches its two directions separately, a 2D one takes the larger length for both.
  // Scaled by 2 along x and 3 along y, an unturned tag grows to 2 times the width and 3 times the
  // height in 3D, and to 3 times both in 2D.
  const double along = is3dForm() ? x.length() : std::max(x.length(), y.length()),
               across = is3dForm() ? y.length() : along;
  width_ *= along;
  spacing_ *= along;
  height_ *= across;
  lineBelowOffset_ *= across;
  // In 2D the second axis is the first one turned by a quarter, since a single angle can't express
  // a mirrored text.
  orientation_.setAxes(rotationFromAxes(x, is3dForm() ? y : OdGeVector3d(-x.y, x.x, 0)),
                       is3dForm());
  const OdGePoint3d moved = m * origin_;
  if (withHost) {
    origin_ = moved;
    return;
  }
  // The origin stays on the host.
  const OdGeVector3d way = moved - origin_;
  // Either way the text ends where the matrix puts it. With origin 2, offset 3 and a shift of 10,
  // the origin stays 2 and the offset becomes 13. A tag without an offset in use gets one here,
  // measured from the host's point.
  if (getUseOffsetFlag())
    offset_ += way;
  else
    moveOnto(getAssociatedElementId(), way);
}

void OdDgTagElement::followHost(const OdGeMatrix3d& m) {
  if (!movesWithHost()) return;
  prepareWrite();
  OdGeMatrix3d back;
  // The tag has moved on its own before the host did. That move is taken back, so that the host's
  // matrix isn't added to it: the inverse restores sizes and rotation, and the stored copies
  // restore origin, offset and flags without rounding.
  if (!moves_.empty() && moves_.back().m.inverse(back)) {
    const Move own = moves_.back();
    move(back, true);
    origin_ = own.origin;
    offset_ = own.offset;
    flags_ = own.flags;
  }
  if (!moves_.empty()) moves_.pop_back();
  move(m, true);
  if (!isInTransaction()) return;
  // Registers the reactor that resets skipNextMove_. Outside a transaction nothing would reset it,
  // and a later move of the tag would be lost, hence the return above.
  beginMove();
  skipNextMove_ = true;
}

void OdDgTagElement::beginMove() {
  // A reactor that is set means that this transaction is already being watched.
  if (transactionReactor_) return;
  const auto reactor = odNew<OdDgTagTransactionReactor>(elementId());
  transactionReactor_ = reactor;
  database()->addTransactionReactor(reactor);
}

void OdDgTagElement::endMoves() {
  moves_.clear();
  skipNextMove_ = false;
  transactionReactor_ = nullptr;
}

// Laid flat, a tilted text is as large as it looks from above.
OdDgElementPtr OdDgTagElement::convertTo(bool is3d) const {
  const OdSmartPtr<OdDgTagElement> other = OdDgGraphicsElement::convertTo(is3d);
  // The length of the text's upward axis seen from above. Tilted by 60 degrees about its base line
  // it is 0.5, and a height of 4 becomes 2. A text seen edge-on keeps its sizes, because a height
  // of 0 wouldn't be drawn.
  const double seen = getAxes().axis(1).convert2d().length();
  if (is3d || other.get() == this) return other;
  other->origin_.z = other->offset_.z = 0;
  if (seen > kGeTol) {
    other->width_ *= seen;
    other->height_ *= seen;
  }
  return other;
}

void OdDgTagElement::scaleOwn(double factor) {
  origin_ = {origin_.x * factor, origin_.y * factor, origin_.z * factor};
  offset_ = offset_ * factor;
  // A point kept from before would make keepToHost take the scaling for a move of the host.
  hostPoint_.reset();  // the host is scaled as well, and nobody is told
  for (double* v : {&width_, &height_, &lineBelowOffset_, &spacing_}) *v *= factor;
}

OdGePoint3d getTargetReferencePoint(const OdDgElement* target, const OdGePoint3d& otherwise) {
  return target ? target->referencePoint().value_or(otherwise) : otherwise;
}

// --- drawing

bool OdDgTagElement::worldDrawOwn(OdGiWorldDraw& draw) const {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  const bool inSharedCell = context && context->instance();
  const bool inReference = context && !context->attachments().empty();
  // The test of the height also protects the division by height_ below.
  if (!database() || std::fabs(height_) <= kGeTol || !isShown(inSharedCell, inReference))
    return true;
  const OdString text = odDgPlottedText(traits, getDisplayText(inSharedCell));

  // With a slant angle the letters are inclined by it; with the flag but no angle, getGiTextStyle
  // is asked for a slanted style instead.
  const bool leans = getSlantFlag() && std::fabs(slant_) > kGeTol;
  OdGiTextStyle style = database()->getTextStyleTable()->getGiTextStyle(
      textStyleEntryId_ < kDgLineStyleByCell ? textStyleEntryId_ : 0, fontEntryId_,
      textWord_ & kBold, getSlantFlag() && !leans);
  style.textSize = std::fabs(getHeight());
  style.widthFactor = std::fabs(width_ / height_);
  style.tracking = 1;
  style.obliquingAngle = leans ? slant_ : 0;
  style.characterSpacing = getSpacingFlag() ? spacing_ : 0;
  style.fixedWidth = getSpacingFlag() && getFixedWidthSpacingFlag();
  style.vertical = getVerticalFlag() && style.typeface.isEmpty();
  style.backwards = style.upsideDown = style.underlined = style.overlined = false;

  const OdGeExtents2d box = OdFont::textExtents(text, style).ink;
  double width = box.max.x, height = style.textSize;
  const OdGeMatrix3d axes = getAxes();
  const OdGeVector3d x = axes.axis(0), y = axes.axis(1);
  const OdDgTextAnchor anchor(getShownJustification());
  // Goes back from the origin by the anchor's share of the width and height: for a share of 0.5
  // and a width of 8, the text starts 4 before the origin. The height is the text size, not that
  // of the ink.
  OdGePoint3d at = origin_ - x * (anchor.along * width) - y * (anchor.level() * height);
  if (getUseOffsetFlag()) at += offset_;
  if (getSubscriptFlag() || getSuperscriptFlag()) {
    // The rise is measured with the full height, so it has to be added before the sizes shrink.
    // Width and height shrink with the text, so that the lines drawn below still fit it. If both
    // flags are set, subscript wins.
    at += y * height * (getSubscriptFlag() ? OdDgText::kSubscriptRise : OdDgText::kSuperscriptRise);
    for (double* size : {&style.textSize, &width, &height}) *size *= OdDgText::kScriptSize;
  }
  // Line levels are divided by the cosine of the slant: at 60 degrees a level of 2 lies 4 from the
  // base line. Near a right angle 1 is used, to avoid dividing by almost nothing.
  const double lean = leans && std::fabs(std::cos(slant_)) > kGeTol ? std::cos(slant_) : 1;
  const auto line = [&](double level) {
    const OdGePoint3d from = at + y * (level / lean), points[] = {from, from + x * width};
    draw.geometry().polyline(2, points);
  };
  // On no level of its own, it lies on that of the shared cell that it belongs to.
  const auto host = getAssociatedElementId().open<OdDgSharedCellReference>();
  const OdGiSavedTraits saved(traits);
  if (host && getLevelEntryId() == kDgDefaultLevel)
    traits.set(&OdGiTraits::layer, OdGiId(host->getLevelId()));
  if (getLineBelowFlag()) line(-std::fabs(lineBelowOffset_));
  if (textWord_ & kLineAbove) line(height);
  draw.geometry().text(at, axes.axis(2), x, text, true, &style);
  return true;
}
