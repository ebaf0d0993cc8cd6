/*
 * Keeps the members of a named group, files them and draws them. Members are loaded from the
 * dependency linkages of the components on first use and edited in memory; for a file,
 * prepareRecordOwn turns a changed list back into components. Edits go through changeMembers,
 * which sets areMembersChanged_, the flag that saving and copying depend on. Drawing and extents
 * share drawnMembers and the busy_ guard against groups that contain themselves.
 */
#include "dgn/source/tables/OdDgNamedGroup.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <cmath>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgDisplayArray.h"
#include "kit/runtime/OdEdCommand.h"

ODRX_DEFINE(OdDgNamedGroupComponent)
ODRX_DEFINE(OdDgNamedGroupHeader)

void OdDgNamedGroupHeader::fields(OdDgFiler& f) {
  uint32_t unused = 0;
  // The first word isn't kept: what is read is dropped, and 0 is written.
  for (uint32_t* word : {&unused, &flags_, &options_}) f.u32(*word);
  for (uint16_t& word : switches_) f.u16(word);
  for (uint32_t& word : reserved_) f.u32(word);
  if (f.filerKind() != OdDgFiler::kFile) memberFields(f);
}

// Copies and undo get the members that the components don't have yet, or may lose meanwhile.
void OdDgNamedGroupHeader::memberFields(OdDgFiler& f) {
  // Undo gets any list that is loaded, a copy only a changed one. When reading, the filed value
  // replaces this one.
  bool hasList = members_ && (areMembersChanged_ || f.filerKind() == OdDgFiler::kUndo);
  f.u16(hasList);
  if (f.reading()) {
    // A list that was read counts as changed, so the next save to a file rebuilds the components
    // from it. Without one, members_ is emptied and the next use loads it from the components.
    areMembersChanged_ = hasList;
    members_ = hasList ? std::optional(Members()) : std::nullopt;
  }
  if (!hasList) return;
  size_t count = members_->size();
  f.u32(count);
  f.list(*members_, count, sizeof(uint64_t), [&f](OdDgNamedGroupItem& item) {
    size_t length = item.path.size();
    f.u32(length);
    f.list(item.path, length, sizeof(uint64_t), [&f](uint64_t& handle) { f.u64(handle); });
    f.u32(item.value);
    for (bool* on : {&item.switchA, &item.switchB, &item.switchC}) f.u16(*on);
  });
}

void OdDgNamedGroupHeader::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  if (!areMembersChanged_) return;
  for (OdDgNamedGroupItem& item : *members_)
    for (uint64_t& handle : item.path) v.element(handle);
}

void OdDgNamedGroupHeader::setOption(int number, int value) {
  prepareWrite();
  // Two bits for each option: number 2 with value 1 clears bits 4 and 5 and then adds 16.
  options_ = (options_ & ~(3u << 2 * number)) | uint32_t(value & 3) << 2 * number;
}

// --- members. Components hold them as dependencies, those of one length of path together.

OdDgNamedGroupHeader::Members& OdDgNamedGroupHeader::members() const {
  if (!members_) members_ = loadMembers();
  return *members_;
}

OdDgNamedGroupHeader::Members OdDgNamedGroupHeader::loadMembers() const {
  Members members;
  const auto add = [&members](std::vector<uint64_t> path, double value) {
    constexpr double kBeyondIntegers = 0x1p63;
    // Going through int64_t keeps the low 32 bits of negative values: -1 becomes 0xFFFFFFFF.
    // Converting a double beyond that range is undefined, so such values, and NaN, become 0.
    const uint32_t flags = std::fabs(value) < kBeyondIntegers ? uint32_t(int64_t(value)) : 0;
    members.push_back({std::move(path), flags});
  };
  components()->forEach(kOdDgForRead, [&](OdDgElement& component) {
    for (const auto& l : component.getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
      if (const auto own = OdDgDepLinkageElementIdV::cast(l))
        for (size_t i = 0; i < own->getRootCount(); ++i)
          add({own->getRoot(i).elementId}, own->getRoot(i).value);
      if (const auto far = OdDgDepLinkageFarElementIdV::cast(l))
        for (size_t i = 0; i < far->getRootCount(); ++i)
          add({far->getRoot(i).elementId, far->getRoot(i).refAttachmentId}, far->getRoot(i).value);
      if (const auto path = OdDgDepLinkagePath::cast(l))
        for (size_t i = 0; i < path->getRootCount(); ++i)
          add(path->getRoot(i).elementIds, path->getRoot(i).value);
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
    linkage->setCopyOption(2);
    component->addLinkage(linkage);
  }
  // Happens when no member has a path longer than two, as the last call of prepareRecordOwn then
  // passes no linkages.
  if (component->linkages().isEmpty()) return;
  group.components()->append(component);
}

// A component that has dependencies of other kinds stays, with those alone.
static void removeMembers(OdDgNamedGroupHeader& group) {
  const auto holdsMembers = [](const OdDgAttributeLinkagePtr& l) {
    return OdDgDepLinkageElementIdV::cast(l) || OdDgDepLinkageFarElementIdV::cast(l) ||
           OdDgDepLinkagePath::cast(l);
  };
  // A copy of the ids, because remove changes the list while the loop runs.
  for (OdDgElementId id : std::vector<OdDgElementId>(group.components()->ids())) {
    const auto component = id.open<OdDgNamedGroupComponent>(kOdDgForWrite);
    if (!component) continue;
    auto others = component->getLinkages(OdDgDependencyLinkage::kPrimaryId);
    others.erase(std::remove_if(others.begin(), others.end(), holdsMembers), others.end());
    component->setLinkages(OdDgDependencyLinkage::kPrimaryId, others);
    if (!others.empty()) continue;
    group.components()->remove(id);
    component->erase();
  }
}

void OdDgNamedGroupHeader::prepareRecordOwn(OdDgFiler::Kind kind) {
  // Clearing the flag here makes further saves leave the components alone until the next edit.
  if (kind != OdDgFiler::kFile || !std::exchange(areMembersChanged_, false)) return;
  removeMembers(*this);
  OdDgDepLinkageElementIdV own;
  OdDgDepLinkageFarElementIdV far;
  std::vector<OdSmartPtr<OdDgDepLinkagePath>> paths;
  for (const OdDgNamedGroupItem& m : *members_) {
    // A double holds every uint32_t exactly, so loadMembers gets the same value back.
    const double value = m.value;
    if (m.path.size() == 1) {
      // A full linkage goes into a component of its own and a new one is begun.
      if (own.getRootCount() == own.kMaxRoots) {
        addMembers(*this, {&own});
        own = {};
      }
      own.appendRoot({m.path[0], value});
    } else if (m.path.size() == 2) {
      if (far.getRootCount() == far.kMaxRoots) {
        addMembers(*this, {&far});
        far = {};
      }
      far.appendRoot({m.path[0], value, m.path[1]});
    } else if (!m.path.empty()) {
      // Longer paths get a linkage each, and all of these share one component.
      paths.push_back(odNew<OdDgDepLinkagePath>());
      paths.back()->appendRoot({value, m.path});
    }
  }
  if (own.getRootCount()) addMembers(*this, {&own});
  if (far.getRootCount()) addMembers(*this, {&far});
  addMembers(*this, {paths.begin(), paths.end()});
}

OdDgNamedGroupItem OdDgNamedGroupHeader::getMember(size_t index) const {
  return index < getMemberCount() ? members()[index] : OdDgNamedGroupItem();
}

OdDgNamedGroupHeader::Members& OdDgNamedGroupHeader::changeMembers() {
  Members& all = members();  // before undo keeps them
  prepareWrite();
  areMembersChanged_ = true;
  return all;
}

// The place is the index that the item will have. It is left out of the search so that a member
// can be set to its own path again. Duplicates are judged by path alone: the same path with
// another value is refused unless duplicates are allowed.
bool OdDgNamedGroupHeader::allows(const OdDgNamedGroupItem& item, size_t place) const {
  if (item.path.empty() || (item.path.size() > 1 && !getAllowNestedPathsFlag())) return false;
  if (getAllowDuplicatesFlag()) return true;
  const Members& all = members();
  for (size_t i = 0; i < all.size(); ++i)
    if (i != place && all[i].path == item.path) return false;
  return true;
}

bool OdDgNamedGroupHeader::addMember(const OdDgNamedGroupItem& item) {
  // The count as place matches no member, so the search leaves none out.
  if (!allows(item, getMemberCount())) return false;
  changeMembers().push_back(item);
  return true;
}

bool OdDgNamedGroupHeader::setMember(size_t index, const OdDgNamedGroupItem& item) {
  if (index >= getMemberCount() || !allows(item, index)) return false;
  changeMembers()[index] = item;
  return true;
}

bool OdDgNamedGroupHeader::removeMember(size_t index) {
  if (index >= getMemberCount()) return false;
  Members& all = changeMembers();
  all.erase(all.begin() + long(index));
  return true;
}

// --- drawing

std::vector<OdDgElementPtr> OdDgNamedGroupHeader::drawnMembers() const {
  if (!database()) return {};
  OdDgDisplayArray items;
  for (const OdDgNamedGroupItem& m : members()) {
    // Longer paths are left out of drawing and extents.
    if (m.path.size() != 1) continue;
    const OdDgElementPtr e = database()->getElementId(m.path[0]).openElement();
    if (!e) continue;
    const auto graphics = OdDgGraphicsElement::cast(e);
    items.push_back({e->elementId(), graphics ? graphics->getDisplayPriority() : 0,
                     odDgIsTextLike(e->getElementType())});
  }
  sortDisplayArrayByPriority(items);
  std::vector<OdDgElementPtr> drawn;
  // The sorted items carry ids, not elements, so each element is opened again in its new order.
  for (const OdDgDisplayArrayItem& item : items) drawn.push_back(item.id.openElement());
  return drawn;
}

bool OdDgNamedGroupHeader::worldDrawOwn(OdGiWorldDraw& draw) const {
  // Reached again through one of its own members, the group draws nothing, which ends the
  // recursion.
  if (busy_) return true;
  // Resets the flag on every way out, also after a cancel or an exception.
  const QScopedValueRollback<bool> busy(busy_, true);
  for (const OdDgElementPtr& e : drawnMembers()) {
    try {
      draw.geometry().draw(e.get());
    } catch (const OdEdCancel&) {
      return false;
    } catch (const OdError&) {  // costs that member
    }
  }
  return true;
}

OdResult OdDgNamedGroupHeader::getGeomExtentsOwn(OdGeExtents3d& extents) const {
  if (busy_) return eOk;
  const QScopedValueRollback<bool> busy(busy_, true);
  for (const OdDgElementPtr& e : drawnMembers()) {
    OdGeExtents3d box;
    // A member without valid extents adds nothing; if none has any, the caller's box stays as it
    // was and the answer is still eOk.
    if (e->getGeomExtents(box) == eOk && box.isValidExtents()) extents.addExt(box);
  }
  return eOk;
}
