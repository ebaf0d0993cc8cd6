/*
 * Stores a group's members as dependency linkages on component elements, and draws and measures
 * those that are elements of the design. Each change reads the whole list, checks and edits this
 * copy, then replaces all components. Drawing and extents share one sorted list of opened
 * elements, and a busy flag stops a group that contains itself.
 */
#include "dgn/source/itemtypes/OdDgNamedGroup.h"

#include <QScopedValueRollback>
#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"

ODRX_DEFINE(OdDgNamedGroupComponent)
ODRX_DEFINE(OdDgNamedGroupHeader)

void OdDgNamedGroupHeader::fields(OdDgFiler& f) {
  // The first word has no field of its own: it starts at zero, and what is read into it is
  // dropped.
  uint32_t unused = 0;
  for (uint32_t* word : {&unused, &flags_, &options_}) f.u32(*word);
  for (uint16_t& word : switches_) f.u16(word);
  for (uint32_t& word : reserved_) f.u32(word);
}

void OdDgNamedGroupHeader::setOption(int number, int value) {
  prepareWrite();
  // Each option has two bits. Setting option 1 to 2 clears the mask 0xC and puts in 0x8; higher
  // bits of the value are cut off, so 5 is stored as 1.
  options_ = (options_ & ~(3u << 2 * number)) | uint32_t(value & 3) << 2 * number;
}

// --- members. Components hold them as dependencies, those of one length of path together.

std::vector<OdDgNamedGroupItem> OdDgNamedGroupHeader::getMembers() const {
  std::vector<OdDgNamedGroupItem> members;
  const auto add = [&members](std::vector<uint64_t> path, double value) {
    // Linkages hold the value as a double. It is clamped before the cast, since converting one out
    // of range is undefined: -1 becomes 0.
    members.push_back({std::move(path), uint32_t(std::clamp(value, 0.0, double(UINT32_MAX)))});
  };
  components()->forEach(kOdDgForRead, [&](OdDgElement& component) {
    for (const auto& l : component.getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
      if (const auto own = OdDgDepLinkageElementIdV::cast(l))
        for (size_t i = 0; i < own->getCount(); ++i)
          add({own->getAt(i).elementId}, own->getAt(i).value);
      if (const auto far = OdDgDepLinkageFarElementIdV::cast(l))
        for (size_t i = 0; i < far->getCount(); ++i)
          add({far->getAt(i).elementId, far->getAt(i).refAttachmentId}, far->getAt(i).value);
      if (const auto path = OdDgDepLinkagePath::cast(l))
        for (size_t i = 0; i < path->getCount(); ++i)
          add(path->getAt(i).elementIds, path->getAt(i).value);
    }
  });
  return members;
}

static void addMembers(OdDgNamedGroupHeader& group,
                       const std::vector<OdDgDependencyLinkage*>& linkages) {
  constexpr uint16_t kNamedGroups = 9998;
  const auto component = OdDgNamedGroupComponent::createObject();
  for (OdDgDependencyLinkage* linkage : linkages) {
    linkage->setApplicationKey(kNamedGroups);
    linkage->copyOption = 2;
    component->addLinkage(linkage);
  }
  // Keeps storeMembers from adding an empty component when there are no longer paths.
  if (component->linkages().isEmpty()) return;
  group.components()->append(component);
}

// Sorts members by path length, so their order can change: {1,2,3} followed by {4} is stored as
// {4}, then {1,2,3}. An index from before a change may therefore mean another member afterwards.
void OdDgNamedGroupHeader::storeMembers(const std::vector<OdDgNamedGroupItem>& members) {
  prepareWrite();
  components()->eraseAll(OdDgNamedGroupComponent::rxClass());
  OdDgDepLinkageElementIdV own;
  OdDgDepLinkageFarElementIdV far;
  std::vector<OdSmartPtr<OdDgDepLinkagePath>> paths;
  for (const OdDgNamedGroupItem& m : members) {
    const double value = m.value;
    if (m.path.size() == 1) {
      // A full linkage goes out in a component of its own and a new one is begun, so kMaxRoots + 1
      // such members need two components.
      if (own.getCount() == own.kMaxRoots) addMembers(*this, {&own}), own = {};
      own.add({m.path[0], value});
    } else if (m.path.size() == 2) {
      if (far.getCount() == far.kMaxRoots) addMembers(*this, {&far}), far = {};
      far.add({m.path[0], value, m.path[1]});
    } else if (!m.path.empty()) {
      paths.push_back(odNew<OdDgDepLinkagePath>());
      paths.back()->add({value, m.path});
    }
  }
  if (own.getCount()) addMembers(*this, {&own});
  if (far.getCount()) addMembers(*this, {&far});
  addMembers(*this, {paths.begin(), paths.end()});
}

// Compares paths only, so the same path with another value is still a duplicate. The member at
// place is skipped, since it is about to be replaced; addMember passes the count, which skips
// none.
bool OdDgNamedGroupHeader::allows(const OdDgNamedGroupItem& item, size_t place) const {
  if (item.path.size() > 1 && !getAllowNestedPathsFlag()) return false;
  const std::vector<OdDgNamedGroupItem> members = getMembers();
  for (size_t i = 0; i < members.size(); ++i)
    if (i != place && members[i].path == item.path && !getAllowDuplicatesFlag()) return false;
  return true;
}

bool OdDgNamedGroupHeader::addMember(const OdDgNamedGroupItem& item) {
  std::vector<OdDgNamedGroupItem> members = getMembers();
  if (!allows(item, members.size())) return false;
  members.push_back(item);
  storeMembers(members);
  return true;
}

bool OdDgNamedGroupHeader::setMember(size_t index, const OdDgNamedGroupItem& item) {
  std::vector<OdDgNamedGroupItem> members = getMembers();
  if (index >= members.size() || !allows(item, index)) return false;
  members[index] = item;
  storeMembers(members);
  return true;
}

bool OdDgNamedGroupHeader::removeMember(size_t index) {
  std::vector<OdDgNamedGroupItem> members = getMembers();
  if (index >= members.size()) return false;
  members.erase(members.begin() + long(index));
  storeMembers(members);
  return true;
}

// --- drawing

std::vector<OdDgElementPtr> OdDgNamedGroupHeader::drawnMembers() const {
  std::vector<OdDgElementPtr> drawn;
  if (!database()) return drawn;
  // Members reached through attachments and elements that can't be opened are left out.
  for (const OdDgNamedGroupItem& m : getMembers())
    if (m.path.size() == 1)
      if (const OdDgElementPtr e = database()->getElementId(m.path[0]).openElement())
        drawn.push_back(e);
  const auto priorityOf = [](const OdDgElementPtr& e) {
    const auto graphics = OdDgGraphicsElement::cast(e);
    return graphics ? graphics->getDisplayPriority() : 0;
  };
  // Lower priorities are drawn first. The sort is stable, so members of equal priority keep their
  // order in the group; anything but a graphics element counts as 0.
  std::stable_sort(drawn.begin(), drawn.end(),
                   [&](const auto& a, const auto& b) { return priorityOf(a) < priorityOf(b); });
  return drawn;
}

bool OdDgNamedGroupHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  // Reached again when drawing a member leads back to this object; returning here ends the
  // recursion. The rollback clears the flag on every way out, exceptions included.
  if (busy_) return true;
  const QScopedValueRollback<bool> busy(busy_, true);
  for (const OdDgElementPtr& e : drawnMembers()) draw.geometry().draw(e.get());
  return true;
}

OdResult OdDgNamedGroupHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  if (busy_) return eOk;
  const QScopedValueRollback<bool> busy(busy_, true);
  for (const OdDgElementPtr& e : drawnMembers()) {
    OdGeExtents3d box;
    // A member without valid extents is passed over, so it neither fails the group nor spoils the
    // box. Extents are added to what the caller passed in.
    if (e->getGeomExtents(box) == eOk && box.isValidExtents()) extents.addExt(box);
  }
  return eOk;
}
