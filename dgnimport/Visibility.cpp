#include "dgnimport/Visibility.h"

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgnimport/OdDgnImportContext.h"
#include "kit/database/OdDbEntity.h"

namespace TD_DGN_IMPORT {

namespace {

// Of the first part that is drawn and is no cell itself.
std::optional<uint32_t> levelOfFirstPart(const OdDgElement& element, int depth = 0) {
  constexpr int kMaxDepth = 256;
  if (!element.components() || depth > kMaxDepth) return {};
  for (OdDgElementId id : element.components()->ids()) {
    const auto part = id.open<OdDgGraphicsElement>();
    if (!part) continue;
    if (part->getElementType() != OdDgType::kCell) return part->getLevelEntryId();
    if (const auto inner = levelOfFirstPart(*part, depth + 1)) return inner;
  }
  return {};
}

// What is one thing made of parts lies on the level of its first part; the parts of other cells are
// asked one by one.
std::optional<uint32_t> decidingLevel(const OdDgGraphicsElement& element) {
  const int type = element.getElementType();
  if (type != OdDgType::kCell && type != OdDgType::kSurface && type != OdDgType::kSolid)
    return element.getLevelEntryId();
  if (type == OdDgType::kCell && !element.isClosedElement()) return {};
  return levelOfFirstPart(element).value_or(element.getLevelEntryId());
}

bool isHiddenByView(const OdDgGraphicsElement& element) {
  const OdDgView* view = OdDgnImportContext::current().activeView;
  if (!view) return false;
  const int type = element.getElementType();
  return (element.getElementClass() == OdDgGraphicsElement::kConstruction &&
          !view->getShowConstructionsFlag()) ||
         (type == OdDgType::kDimension && !view->getShowDimensionsFlag()) ||
         (type == OdDgType::kTag && !view->getShowTagsFlag()) ||
         ((type == OdDgType::kText || type == OdDgType::kTextNode) && view->getHideTextFlag());
}

}  // namespace

bool isElementVisible(const OdDgGraphicsElement& element) {
  const std::optional<uint32_t> level = decidingLevel(element);
  if (!level) return true;
  if (element.isInvisibleOverridable()) return false;
  if (element.database())
    if (const auto record = element.database()->getLevelTable()->openRecord(*level))
      if (!record->isVisible()) return false;
  return OdDgnImportContext::current().isLevelVisible(*level) && !isHiddenByView(element);
}

void applyElementVisibility(const OdDgGraphicsElement& element, OdDbEntity& entity) {
  const OdDgnImportContext& context = OdDgnImportContext::current();
  const std::optional<uint32_t> level =
      context.levelMask ? decidingLevel(element) : std::optional<uint32_t>();
  entity.setVisible(!element.isInvisibleOverridable() &&
                    (!level || context.isLevelVisible(*level)) && !isHiddenByView(element));
}

}  // namespace TD_DGN_IMPORT
