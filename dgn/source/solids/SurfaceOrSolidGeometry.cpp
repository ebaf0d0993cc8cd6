/*
 * Sorts the flat list of components of a surface or solid into profiles and the rules between
 * them. setElement has to come first, for the other methods read only the parts and the boundary
 * count that it keeps. computeChildRoles gives each part a role, and collectBoundaryGroups walks
 * through the roles and opens a group wherever a boundary follows a rule.
 */
#include "dgn/source/solids/SurfaceOrSolidGeometry.h"

#include "dgn/source/curves/OdDgMultiVertex.h"

void SurfaceOrSolidGeometry::setElement(const OdDgElement& element) {
  const auto solid = OdDgSurfaceOrSolid::cast(&element);
  if (!solid) throw OdError(eInvalidInput);
  parts_ = solid->graphicComponents();
  boundaryElementCount_ = solid->getBoundaryElementCount();
}

std::vector<SurfaceOrSolidGeometry::Role> SurfaceOrSolidGeometry::computeChildRoles() const {
  std::vector<Role> roles;
  int perProfile = boundaryElementCount_;
  for (const OdDgGraphicsElementPtr& e : parts_) {
    const int c = e->getElementClass();
    if (c == 3 || c == 5 || c > 6) throw OdError(eIllegalEntityType);
    // The count is in elements, perProfile in components. With a count of 5, a first part that
    // counts for 3 leaves 3 components to a profile.
    if (int(roles.size()) < perProfile) perProfile -= OdDgSurfaceOrSolid::countOf(*e) - 1;
    roles.push_back(c > 2 ? kRule : kBoundary);
  }
  const int all = int(parts_.size()), n = perProfile;
  if (all < 3) throw OdError(eInvalidInput);
  if (roles.front() == kBoundary && roles.back() == kRule) return roles;

  // The classes say nothing: a profile, then k times another one with its rules, all of the same
  // types.
  const auto sameTypes = [this](int a, int b, int count) {
    for (int i = 0; i < count; ++i)
      if (parts_[size_t(a + i)]->getElementType() != parts_[size_t(b + i)]->getElementType())
        return false;
    return true;
  };
  for (int k = 1; n > 0 && k <= (all - n) / (n + 1); ++k) {
    const int section = (all - n) / k;
    bool fits = (all - n) % k == 0 && section > n;
    for (int s = 0; fits && s < k; ++s)
      fits = sameTypes(0, n + s * section, n) && sameTypes(2 * n, 2 * n + s * section, section - n);
    if (!fits) continue;
    // With a profile of 2 and 6 parts in one section of 4, parts 0 to 3 are boundaries, and 4 and
    // 5 are rules.
    for (int i = 0; i < all; ++i)
      roles[size_t(i)] = i >= n && (i - n) % section >= n ? kRule : kBoundary;
    return roles;
  }
  throw OdError(eInvalidInput);
}

// What stands before the first rule is two profiles, or as many as a rule goes through.
static std::vector<BoundaryGroup> splitProfiles(std::vector<OdDgGraphicsElementPtr> boundaries,
                                                const OdDgGraphicsElement& firstRule) {
  size_t profiles = 2;
  if (const auto line = OdDgLineString::cast(&firstRule))
    profiles = std::max(2u, line->getVerticesCount());
  if (boundaries.size() % profiles) {
    profiles = 2;
    const size_t middle = boundaries.size() / 2;
    // An odd number shares one boundary between both profiles. Of b0 to b4, b3 is put in before
    // b2, which gives b0 b1 b3 and b2 b3 b4.
    if (boundaries.size() % 2 && middle + 1 < boundaries.size()) {
      const OdDgGraphicsElementPtr shared = boundaries[middle + 1];
      boundaries.insert(boundaries.begin() + long(middle), shared);
    }
  }
  const size_t each = boundaries.size() / profiles;
  if (!each || boundaries.size() % profiles) throw OdError(eIllegalEntityType);
  std::vector<BoundaryGroup> groups(profiles);
  for (size_t i = 0; i < boundaries.size(); ++i)
    groups[i / each].boundaries.push_back(boundaries[i]);
  return groups;
}

std::vector<BoundaryGroup> SurfaceOrSolidGeometry::collectBoundaryGroups() const {
  const std::vector<Role> roles = computeChildRoles();
  std::vector<BoundaryGroup> groups;
  size_t open = 1;  // the first group that the rules to come lead to
  for (size_t i = 0; i < parts_.size(); ++i) {
    if (roles[i] == kRule) {
      // Boundaries before the first rule all land in one group, which can only be split now that a
      // rule tells the number of profiles.
      if (groups.size() == 1) groups = splitProfiles(groups[0].boundaries, *parts_[i]);
      for (size_t g = open; g < groups.size(); ++g) groups[g].rules.push_back(parts_[i]);
      continue;
    }
    // Read before the new group is added, so it is the index of that group, and later rules no
    // longer go to the earlier ones.
    if (i && roles[i - 1] == kRule) open = groups.size();
    if (groups.empty() || (i && roles[i - 1] == kRule)) groups.emplace_back();
    groups.back().boundaries.push_back(parts_[i]);
  }
  return groups;
}
