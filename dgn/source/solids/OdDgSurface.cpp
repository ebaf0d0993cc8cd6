#include "dgn/source/solids/OdDgSurface.h"

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/db/OdGiContextForDgDatabase.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/toFlatCell.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgSurfaceOrSolid)
ODRX_DEFINE(OdDgSurface)
ODRX_DEFINE(OdDgSolid)

// How many elements a component counts for in the number that the file holds.
static int countOf(const OdDgElement& e) {
  return 1 + (e.components() && e.getElementType() != OdDgType::kBSplineCurve
                  ? int(e.components()->countComponents())
                  : 0);
}

std::vector<OdDgGraphicsElementPtr> OdDgSurfaceOrSolid::graphicComponents() const {
  std::vector<OdDgGraphicsElementPtr> parts;
  components()->forEach(kOdDgForRead, [&parts](OdDgElement& e) {
    if (e.isKindOf(OdDgGraphicsElement::rxClass()))
      parts.push_back(static_cast<OdDgGraphicsElement*>(&e));
  });
  return parts;
}

int OdDgSurfaceOrSolid::boundaryCount() const {
  int leading = 0;
  for (const OdDgGraphicsElementPtr& e : graphicComponents()) {
    if (e->getElementClass() != 0 && e->getElementClass() != 2)
      return boundaryCount_ > 0 && leading % boundaryCount_ == 0 ? boundaryCount_
                                                                 : std::max(1, leading / 2);
    leading += countOf(*e);
  }
  return std::max(1, boundaryCount_);
}

void OdDgSurfaceOrSolid::fields(OdDgFiler& f) {
  int32_t others = f.reading() ? 0 : boundaryCount() - 1;
  f.i32(others);
  if (f.reading()) boundaryCount_ = others >= 0 && others < INT32_MAX ? others + 1 : 0;
  f.u16(type_);
  for (uint16_t& word : words_) f.u16(word);
}

std::vector<bool> OdDgSurfaceOrSolid::rules(
    const std::vector<OdDgGraphicsElementPtr>& parts) const {
  std::vector<bool> isRule;
  int perProfile = boundaryCount();
  for (const OdDgGraphicsElementPtr& e : parts) {
    const int c = e->getElementClass();
    if (c == 3 || c == 5 || c > 6) throw OdError(eIllegalEntityType);
    if (int(isRule.size()) < perProfile) perProfile -= countOf(*e) - 1;
    isRule.push_back(c > 2);
  }
  const int all = int(parts.size()), n = perProfile;
  if (all < 3) throw OdError(eInvalidInput);
  if (!isRule.front() && isRule.back()) return isRule;

  // The classes say nothing: a profile, then k times another one with its rules, all of the same
  // types.
  const auto sameTypes = [&parts](int a, int b, int count) {
    for (int i = 0; i < count; ++i)
      if (parts[size_t(a + i)]->getElementType() != parts[size_t(b + i)]->getElementType())
        return false;
    return true;
  };
  for (int k = 1; n > 0 && k <= (all - n) / (n + 1); ++k) {
    const int section = (all - n) / k;
    bool fits = (all - n) % k == 0 && section > n;
    for (int s = 0; fits && s < k; ++s)
      fits = sameTypes(0, n + s * section, n) && sameTypes(2 * n, 2 * n + s * section, section - n);
    if (!fits) continue;
    for (int i = 0; i < all; ++i) isRule[size_t(i)] = i >= n && (i - n) % section >= n;
    return isRule;
  }
  throw OdError(eInvalidInput);
}

// What stands before the first rule is two profiles, or as many as a rule goes through.
static std::vector<OdDgSurfaceOrSolid::BoundaryGroup> splitProfiles(
    std::vector<OdDgGraphicsElementPtr> boundaries, const OdDgGraphicsElement& firstRule) {
  size_t profiles = 2;
  if (const auto line = OdDgLineString::cast(&firstRule))
    profiles = std::max(2u, line->getVerticesCount());
  if (boundaries.size() % profiles) {
    profiles = 2;
    const size_t middle = boundaries.size() / 2;
    if (boundaries.size() % 2 && middle + 1 < boundaries.size()) {
      const OdDgGraphicsElementPtr shared = boundaries[middle + 1];
      boundaries.insert(boundaries.begin() + long(middle), shared);
    }
  }
  const size_t each = boundaries.size() / profiles;
  if (!each || boundaries.size() % profiles) throw OdError(eIllegalEntityType);
  std::vector<OdDgSurfaceOrSolid::BoundaryGroup> groups(profiles);
  for (size_t i = 0; i < boundaries.size(); ++i)
    groups[i / each].boundaries.push_back(boundaries[i]);
  return groups;
}

std::vector<OdDgSurfaceOrSolid::BoundaryGroup> OdDgSurfaceOrSolid::collectBoundaryGroups() const {
  const std::vector<OdDgGraphicsElementPtr> parts = graphicComponents();
  const std::vector<bool> isRule = rules(parts);
  std::vector<BoundaryGroup> groups;
  size_t open = 1;  // the first group that the rules to come lead to
  for (size_t i = 0; i < parts.size(); ++i) {
    if (isRule[i]) {
      if (groups.size() == 1) groups = splitProfiles(groups[0].boundaries, *parts[i]);
      for (size_t g = open; g < groups.size(); ++g) groups[g].rules.push_back(parts[i]);
      continue;
    }
    if (i && isRule[i - 1]) open = groups.size();
    if (groups.empty() || (i && isRule[i - 1])) groups.emplace_back();
    groups.back().boundaries.push_back(parts[i]);
  }
  return groups;
}

OdResult OdDgSurfaceOrSolid::explodeOwn(std::vector<OdDgElementPtr>& into) const {
  for (const OdDgGraphicsElementPtr& part : graphicComponents()) {
    const OdRxObjectPtr copy = part->clone();
    static_cast<OdDgGraphicsElement&>(*copy).setElementClass(getElementClass());
    into.push_back(static_cast<OdDgElement*>(copy.get()));
  }
  return eOk;
}

OdDgElementPtr OdDgSurfaceOrSolid::convertTo(bool is3d) const {
  return is3d ? OdDgElementPtr(this) : toFlatCell(*this);
}

uint32_t OdDgSolid::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const uint32_t flags = OdDgSurfaceOrSolid::setAttributesOwn(traits);
  const OdGiContextForDgDatabase* context = dgContextFromTraits(traits);
  if (!context || components()->ids().empty()) return flags;
  const auto first = components()->ids()[0].open<OdDgGraphicsElement>();
  const auto level = first ? first->getLevelId().open<OdDgLevelTableRecord>() : nullptr;
  OdCmColor color;
  if (level && context->resolveColor(first->getColorIndex(), color, level.get()))
    traits.set(&OdGiTraits::color, color);
  return flags;
}
