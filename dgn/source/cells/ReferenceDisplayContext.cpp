/*
 * Works out what one reference attachment shows when a chain of outer attachments leads to it. The
 * constructor settles the override once; the display flag, the level overrides and the masks are
 * then taken from it before the attachment itself is asked. The tests of nesting look only at
 * attachments, while model() may have to find the referenced design, so isReached() puts them
 * first. levels() joins the levels of the referenced design with overrides, mask and frozen
 * levels, and the line style scale is carried from the outermost model inwards.
 */
#include "dgn/source/cells/ReferenceDisplayContext.h"

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/tables/OdDgViewGroup.h"

namespace {

constexpr uint16_t kDesignApplication = 10000, kFrozenLevelsDependency = 6;
constexpr uint32_t kGroupNameString = 43;

bool showsOwnDesign(const OdDgReferenceAttachmentHeader& attachment) {
  return attachment.getReferencedDatabase().get() == attachment.database();
}

// The scale of the model that holds the attachment comes from the attachments further out.
double lineStyleScaleOf(const OdDgReferenceAttachmentHeader& attachment, double ofOwner) {
  const OdDgModelPtr shown = attachment.getReferencedModel();
  if (!shown) return ofOwner;
  double own = shown->getLineStyleScale();
  if (!attachment.getRefLineStyleScaleFlag()) {
    // The mode is the index, so it must lie between 0 and 3. With 2 in the shown model and 3 from
    // further out, the modes give 3, 1, 6 and 2.
    const double byMode[] = {ofOwner, 1, own * ofOwner, own};
    return byMode[attachment.getLineStyleScaleMode()];
  }
  const auto orOne = [](double value) { return std::fabs(value) > kGeTol ? value : 1; };
  if (std::fabs(own) <= kGeTol)
    own = shown->database()->openDesignFileHeader()->getLineStyleScale();
  // The scale from further out plays no part here. A model scale of 4 under an attachment scale of
  // 2 gives 2, and a scale of zero counts as 1 on either side.
  return orOne(own) / orOne(attachment.getScale());
}

}  // namespace

int ReferenceDisplayContext::viewIndexOf(const OdDgView* view) {
  return view && !view->getIsNamedFlag() ? view->getIndex() : kNoView;
}

ReferenceDisplayContext::ReferenceDisplayContext(const OdDgReferenceAttachmentHeader& attachment,
                                                 Attachments outer, int viewIndex)
    : attachment_(attachment), outer_(std::move(outer)), viewIndex_(viewIndex) {
  // With the outer attachments A and B and this one C, B is asked for the path {C}, then A for {B,
  // C}. The walk goes outwards and a later find replaces an earlier one, so the outermost override
  // wins.
  std::vector<uint64_t> path{attachment.elementId().getHandle()};
  for (auto above = outer_.rbegin(); above != outer_.rend(); ++above) {
    if (const auto found = (*above)->findOverride(path)) override_ = found;
    path.insert(path.begin(), (*above)->elementId().getHandle());
  }
}

const OdDgElement& ReferenceDisplayContext::settings() const {
  if (override_) return *override_;
  return attachment_;
}

bool ReferenceDisplayContext::isWithinNestDepth() const {
  return mayBeNested() && outer_.size() < OdDgLimits::kReferenceDepth;
}

bool ReferenceDisplayContext::isCutOff() const {
  return mayBeNested() && outer_.size() >= OdDgLimits::kReferenceDepth;
}

bool ReferenceDisplayContext::mayBeNested() const {
  if (outer_.empty()) return true;
  // Each outer attachment must allow for as many steps as the path still takes below it. With two
  // of them, the first needs a nest depth of at least 2 and the second of at least 1.
  for (size_t i = 0; i < outer_.size(); ++i)
    if (i + outer_[i]->getNestDepth() < outer_.size()) return false;
  return !attachment_.getHideWhenNestedFlag() || showsOwnDesign(*outer_.back());
}

bool ReferenceDisplayContext::isDisplayed() const {
  const bool own = attachment_.getDisplayFlag();
  // An override may leave the display undecided; then the attachment's own flag holds.
  return override_ ? override_->isDisplayed().value_or(own) : own;
}

OdDgModelPtr ReferenceDisplayContext::model() const {
  if (!model_) {
    // A null id is kept too, so that a failed search isn't repeated by later calls.
    const OdDgModelPtr found = attachment_.getReferencedModel();
    model_ = found ? found->elementId() : OdDgElementId();
  }
  return model_->open<OdDgModel>();
}

bool ReferenceDisplayContext::isReached() const {
  const OdDgModelPtr owner = odDgModelOf(attachment_);
  if (!owner || !isWithinNestDepth() || !model()) return false;
  // A model M that attaches itself is shown once, as there is no outer attachment yet. One step
  // further in, the owner, the shown model and the owner of the last outer attachment are all M,
  // and the recursion ends.
  return model() != owner || outer_.empty() || odDgModelOf(*outer_.back()) != owner;
}

OdDgElementId ReferenceDisplayContext::namedGroup() const {
  const OdString name = attachment_.getNamedGroupName();
  const OdDgModelPtr shown = model();
  if (name.isEmpty() || !attachment_.getPreferredModelName().isEmpty() || !shown) return {};
  for (OdDgElementId id : shown->controlElements()) {
    const OdDgElementPtr e = id.openElement();
    if (e && e->getElementType() == OdDgType::kNamedGroupHeader &&
        e->getStringLinkage(kGroupNameString) == name)
      return id;
  }
  return {};
}

// --- levels

OdDgLevelTablePtr ReferenceDisplayContext::findLevelOverrides() const {
  if (override_ && override_->database())
    if (const auto table = override_->database()->findReferenceLevelTable(override_->elementId()))
      return table;
  return attachment_.findLevelTable();
}

OdDgElementPtr ReferenceDisplayContext::findLevelMask() const {
  // Views may keep masks for the references of their model, and these come first.
  const OdDgModelPtr owner = outer_.empty() ? odDgModelOf(attachment_) : nullptr;
  // Nested attachments skip the views and go straight to the masks among their settings.
  if (owner)
    for (const OdDgViewPtr& view : viewsOfModel(*owner))
      if (view->getIndex() == viewIndex_)
        if (const auto mask = view->findLevelMask(attachment_.elementId())) return mask;
  for (OdDgElementId id : settings().components()->ids())
    if (const auto mask = id.open<OdDgLevelMask>(); mask && mask->getViewIndex() == viewIndex_)
      return mask;
  return nullptr;
}

// As the viewports of drawings do, a reference to its own design may freeze levels for itself.
void ReferenceDisplayContext::freezeDependentLevels(const OdDgLevelTable& table,
                                                    OdDgShownLevels& levels) const {
  const auto frozen =
      findDependencyLinkage(settings(), kDesignApplication, kFrozenLevelsDependency);
  if (!frozen) return;
  for (uint64_t handle : frozen->getElementIds()) {
    auto level = attachment_.database()->getElementId(handle).open<OdDgLevelTableRecord>();
    // Levels needn't have numbers; only those of other tables are looked up by theirs.
    if (level && level->ownerId() != table.elementId())
      level = table.getLevelIdByNumber(level->getLevelNumber()).open<OdDgLevelTableRecord>();
    if (level) levels[level->getEntryId()].isVisible = false;
  }
}

OdDgShownLevels ReferenceDisplayContext::levels() const {
  OdDgShownLevels levels;
  const OdDgModelPtr shown = model();
  if (!shown) return levels;
  const OdDgLevelTablePtr table = shown->database()->getLevelTable();
  const OdDgLevelTablePtr overrides = findLevelOverrides();
  const auto mask = OdDgLevelMask::cast(findLevelMask());
  table->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& own) {
    // The name counts: the file may have been replaced by one that numbers its levels otherwise.
    OdDgLevelTableRecordPtr level;
    if (overrides) level = overrides->getAt(own.getName()).open<OdDgLevelTableRecord>();
    if (overrides && !level) {
      level = overrides->openRecord(own.getEntryId());
      // The same entry id under two different names means two different levels. The id decides
      // only where one of them has no name.
      if (level && !level->getName().isEmpty() && !own.getName().isEmpty()) level = nullptr;
    }
    if (!level) level = &own;
    const bool isMasked =
        mask && !mask->isLevelVisibleByEntryAndName(own.getEntryId(), own.getName());
    // The key is the entry id in the referenced design, even where the record comes from the
    // override table.
    levels[own.getEntryId()] = {level->elementId(), level->isVisible() && !isMasked};
  });
  // This has to follow the loop, which writes the visibility of each level and would undo the
  // freezing.
  if (outer_.empty() && shown->database() == attachment_.database())
    freezeDependentLevels(*table, levels);
  return levels;
}

// --- the view

std::optional<ViewFlagSet> ReferenceDisplayContext::viewFlags() const {
  if (!attachment_.getApplyViewFlagsFlag()) return {};
  // Without a view, kNoView being -1, the flags kept for view 0 serve.
  return attachment_.getViewFlags(std::max(viewIndex_, 0));
}

OdDgViewPtr ReferenceDisplayContext::applyViewFlags(const OdDgView& view) const {
  const std::optional<ViewFlagSet> flags = viewFlags();
  // Here the view itself comes back and not a copy, so a change to the result would change the
  // view.
  if (!flags) return &view;
  const OdDgViewPtr copy = view.clone();
  flags->applyTo(*copy);
  return copy;
}

double ReferenceDisplayContext::lineStyleScale() const {
  const OdDgModelPtr outermost = odDgModelOf(outer_.empty() ? attachment_ : *outer_.front());
  double scale = outermost ? outermost->getLineStyleScale() : 1;
  // Each step takes the scale reached so far as that of the owner, so the outermost has to come
  // first.
  for (const OdDgReferenceAttachmentHeader* above : outer_) scale = lineStyleScaleOf(*above, scale);
  return lineStyleScaleOf(attachment_, scale);
}
