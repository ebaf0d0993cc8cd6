#include "dgnimport/references/ReferenceLook.h"

#include <QFileInfo>
#include <cmath>

#include "dgn/source/cells/OdDgSharedCell.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/elements/linkages/OdDgByteArrayLinkage.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgnimport/references/DrawingReferences.h"

namespace TD_DGN_IMPORT {

namespace {

using Attachment = OdDgReferenceAttachmentHeader;

// File and model.
OdString keyOf(const OdDgModel& model) {
  const QFileInfo file(model.database()->getFilename());
  return file.canonicalFilePath() + odFormat("%08llX", (unsigned long long)model.elementId().getHandle());
}

// What the references around an attachment say of it, the outermost first.
std::vector<OdSmartPtr<OdDgReferenceOverride>> overridesOf(const Attachment& attachment) {
  std::vector<OdSmartPtr<OdDgReferenceOverride>> overrides;
  std::vector<uint64_t> path{attachment.elementId().getHandle()};
  const std::vector<OdDgElementId>& outer = OdDgnReferenceChain::attachments();
  for (auto id = outer.rbegin(); id != outer.rend(); ++id) {
    if (const auto found = findReferenceOverrideByPath(path, *id->open<Attachment>()))
      overrides.insert(overrides.begin(), found);
    path.insert(path.begin(), id->getHandle());
  }
  return overrides;
}

ColorAdjustment colorAdjustmentOf(const Attachment& attachment) {
  constexpr uint32_t kColorAdjustment = 9;
  const auto isPercentage = [](double value) { return value >= 0 && value < 101; };
  for (const OdDgAttributeLinkagePtr& linkage : attachment.getLinkages(OdDgDoubleArrayLinkage::kPrimaryId)) {
    const auto array = OdDgDoubleArrayLinkage::cast(linkage.get());
    if (!array || array->arrayType != kColorAdjustment || array->values.size() != 2) continue;
    if (!isPercentage(array->values[0]) || !isPercentage(array->values[1])) break;
    return {int(array->values[0]), int(array->values[1])};
  }
  return {};
}

double lineStyleScaleOf(const Attachment& attachment, const OdDgModel& shown) {
  double inner = shown.getLineStyleScale();
  if (attachment.getRefLineStyleScaleFlag()) {
    if (std::fabs(inner) <= kGeTol) inner = shown.database()->openDesignFileHeader()->getLineStyleScale();
    const double scale = attachment.getScale();
    return (std::fabs(inner) > kGeTol ? inner : 1) / (std::fabs(scale) > kGeTol ? scale : 1);
  }
  const OdDgModelPtr owner = odDgModelOf(attachment);
  const double outer = OdDgnImportContext::current().lineStyleScale.value_or(owner ? owner->getLineStyleScale() : 1);
  const double byMode[] = {outer, 1, inner * outer, inner};
  return byMode[attachment.getLineStyleScaleMode()];
}

// The governing view, unless the attachment has settings of its own.
OdDgViewPtr viewThrough(const Attachment& attachment) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  if (!attachment.getApplyViewFlagsFlag()) return context.activeView;
  const Attachment::ViewFlagSet flags = attachment.getViewFlags(std::max<int>(context.options().importViewIndex, 0));
  const OdDgViewPtr view = OdDgView::createObject();
  view->setFlags1(flags.flags1);
  view->setFlags2(flags.flags2);
  return view;
}

void noteUse(const OdDgElement& element, ModelUse& use, int depth = 0) {
  constexpr int kMaxDepth = 256;
  if (!element.isKindOf(OdDgGraphicsElement::rxClass()) || depth > kMaxDepth) return;
  const auto& graphics = static_cast<const OdDgGraphicsElement&>(element);
  const uint32_t style = graphics.getLineStyleEntryId();
  use.levels[graphics.getLevelEntryId()] |= style == kDgLineStyleByLevel;
  use.hasLineStyles |= style && style != kDgLineStyleByLevel && style != kDgLineStyleByCell;
  use.hasConstructions |= graphics.getElementClass() == OdDgGraphicsElement::kConstruction;

  const auto notePart = [&](const OdDgElement& part) { noteUse(part, use, depth + 1); };
  if (element.components()) element.components()->forEach(kOdDgForRead, notePart);
  if (const auto cell = OdDgSharedCellReference::cast(&element))
    if (const OdDgSharedCellDefinitionPtr definition = cell->findDefinition())
      if (use.definitions.insert(definition->elementId()).second) definition->forEachElement(notePart);
}

const ModelUse& useOf(const OdDgModel& model) {
  const auto [known, isNew] = OdDgnImportContext::current().references.modelUses.try_emplace(model.elementId());
  ModelUse& use = known->second;
  if (!isNew) return use;
  for (const auto* list : {&model.graphicElements(), &model.controlElements()})
    for (OdDgElementId id : *list)
      if (const OdDgElementPtr element = id.openElement()) noteUse(*element, use);
  for (const auto& [entryId, givesStyle] : use.levels)
    if (const auto level = model.database()->getLevelTable()->openRecord(entryId))
      use.hasLineStyles |= (givesStyle && level->getElementLineStyleEntryId()) ||
                           (level->getUseOverrideLineStyleFlag() && level->getOverrideLineStyleEntryId());
  return use;
}

}  // namespace

bool isReferenceFollowed(const Attachment& attachment, const OdDgModel* shown) {
  if (!OdDgnReferenceChain::attachments().empty() && attachment.getHideWhenNestedFlag()) return false;
  return OdDgnReferenceChain::allows(shown ? keyOf(*shown) : OdString());
}

bool isReferenceDisplayed(const Attachment& attachment) {
  for (const auto& settings : overridesOf(attachment))
    if (const std::optional<bool> displayed = settings->isDisplayed()) return *displayed;
  return attachment.getDisplayFlag();
}

OdSmartPtr<OdDgLevelMask> findReferenceLevelMask(const Attachment& attachment, int viewIndex) {
  const auto overrides = overridesOf(attachment);
  const OdDgElement& holder = overrides.empty() ? static_cast<const OdDgElement&>(attachment) : *overrides.front();
  for (OdDgElementId id : holder.components()->ids())
    if (const auto mask = id.open<OdDgLevelMask>(); mask && mask->getViewIndex() == viewIndex) return mask;
  return nullptr;
}

OdDgPalette buildReferenceColorTable(const Attachment& attachment, const OdDgDatabase& shown) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  OdDgPalette palette = getColorPalette(&shown);
  if (palette.back() == kWhite) std::replace(palette.begin(), palette.end() - 1, kWhite, 0u);
  const ColorAdjustment adjustment = colorAdjustmentOf(attachment);
  for (uint32_t& color : palette) color = adjustment.appliedTo(color);
  return palette;
}

ShownReference::ShownReference(const Attachment& attachment, const OdDgModel& shown)
    : attachment_(attachment),
      shown_(shown),
      levels_(context_.levelMask, readLevelMask(findReferenceLevelMask(attachment, context_.options().importViewIndex),
                                                *shown.database()->getLevelTable())),
      view_(context_.activeView, viewThrough(attachment)),
      lineStyleScale_(context_.lineStyleScale, lineStyleScaleOf(attachment, shown)),
      colors_(context_.colorAdjustment, colorAdjustmentOf(attachment)),
      chain_(keyOf(shown), attachment.elementId(), attachment.getNestDepth()) {}

OdString ShownReference::describeOwnElements() const {
  const ModelUse& use = useOf(shown_);
  QStringList look{keyOf(shown_), attachment_.getNamedGroupName()};
  OdString levels;
  for (const auto& level : use.levels) levels += context_.isLevelVisible(level.first) ? '1' : '0';
  look << levels << odFormat("%d %d", context_.colorAdjustment.value, context_.colorAdjustment.saturation);
  if (use.hasLineStyles) look << OdString::number(*context_.lineStyleScale, 'g', 6);
  if (const OdDgView* view = context_.activeView)
    for (bool on : {use.hasConstructions && view->getShowConstructionsFlag(), view->getShowDimensionsFlag(),
                    view->getShowTagsFlag(), view->getHideTextFlag(), view->getLevelSymbologyFlag(),
                    view->getShowFillsFlag()})
      look << (on ? "1" : "0");
  return look.join('\n');
}

std::optional<size_t> ShownReference::lookNumber() const {
  constexpr size_t kMaxPaths = 20000;
  ImportedReferences& known = context_.references;
  const std::vector<OdDgElementId>& chain = OdDgnReferenceChain::attachments();
  const std::vector<OdGiId> path(chain.begin(), chain.end());
  if (const auto it = known.looksByPath.find(path); it != known.looksByPath.end()) return it->second;
  if (known.looksByPath.size() >= kMaxPaths) return std::nullopt;

  OdString look = describeOwnElements();
  for (OdDgElementId id : shown_.controlElements()) {
    const auto inner = id.open<Attachment>();
    if (!inner) continue;
    const OdDgModelPtr model = findReferencedDrawing(*inner).isEmpty() ? inner->getReferencedModel() : nullptr;
    look += '\n';
    if (!isReferenceFollowed(*inner, model)) continue;
    look += isReferenceDisplayed(*inner) ? '+' : '-';
    if (const std::optional<size_t> number = model ? ShownReference(*inner, *model).lookNumber() : std::nullopt)
      look += OdString::number(*number);
  }
  return known.looksByPath[path] = known.looks.try_emplace(look, known.looks.size()).first->second;
}

}  // namespace TD_DGN_IMPORT
