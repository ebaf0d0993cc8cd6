/*
 * Keeps level filters and the list of members that they can filter by. The table's linkages define
 * each member with an id, a name and a type, while a filter's own linkages hold an id and an
 * expression. A filter therefore finds a member through its owner, by position or name, and then
 * looks for its own expression by the id. Changes to the list rewrite the table's member linkages,
 * and removing a member also takes its expression out of the filters.
 */
#include "dgn/source/tables/OdDgLevelFilterTable.h"

#include <algorithm>

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgFilterMemberLinkage.h"

ODRX_DEFINE(OdDgLevelFilterTableRecord)
ODRX_DEFINE(OdDgLevelFilterTable)

// --- filters

void OdDgLevelFilterTableRecord::fields(OdDgFiler& f) {
  uint16_t reserved = 0;
  f.u32(entryId_);
  f.u32(parent_);
  // The order is that of the stored words. The last one is dropped on reading and written as 0.
  for (uint16_t* v : {&carried_, &kind_, &flags_, &reserved}) f.u16(*v);
}

void OdDgLevelFilterTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  // A filter without a parent has no reference to pass on.
  if (parent_ != kNoFilter) v.levelFilter(parent_);
}

void OdDgLevelFilterTableRecord::setFilterKind(uint16_t kind) {
  prepareWrite();
  kind_ = kind;
}

using MemberPtr = OdSmartPtr<const OdDgFilterMemberLinkage>;

static std::vector<MemberPtr> membersOf(const OdDgElement& element) {
  std::vector<MemberPtr> all;
  // Serves the table and the filters alike. The order of the linkages is the order of the members,
  // and one that isn't a member linkage is left out and takes no index.
  for (const auto& linkage : element.peekLinkages(OdDgFilterMemberLinkage::kPrimaryId))
    if (const auto member = OdDgFilterMemberLinkage::cast(linkage)) all.push_back(member.get());
  return all;
}

int OdDgLevelFilterTableRecord::getMemberCount() const {
  const auto table = ownerId().open<OdDgLevelFilterTable>();
  // A filter whose owner can't be opened as a level filter table has no members, so every index is
  // refused for it.
  return table ? table->getFilterMemberCount() : 0;
}

MemberPtr OdDgLevelFilterTableRecord::member(int index) const {
  // The index is a position in the table's list, not among the filter's own linkages. The count is
  // above 0 only if the owner could be opened, which is why the next line can use it without a
  // test.
  if (index < 0 || index >= getMemberCount()) return nullptr;
  return membersOf(*ownerId().openElement())[size_t(index)];
}

int OdDgLevelFilterTableRecord::indexOf(const OdString& memberName) const {
  const auto table = ownerId().open<OdDgLevelFilterTable>();
  return table ? table->indexOf(memberName) : -1;
}

OdString OdDgLevelFilterTableRecord::getMemberName(int index) const {
  const MemberPtr asked = member(index);
  return asked ? asked->getMemberName() : OdString();
}

int OdDgLevelFilterTableRecord::getMemberType(int index) const {
  const MemberPtr asked = member(index);
  return asked ? asked->getMemberType() : 0;
}

OdString OdDgLevelFilterTableRecord::getMemberExpression(int index) const {
  const MemberPtr asked = member(index);
  if (!asked) return {};
  // Compared by id, because a filter has linkages only for members with an expression of their
  // own, and positions differ from the table's. An empty or absent expression falls back to the
  // one in the table.
  for (const MemberPtr& own : membersOf(*this))
    if (own->getMemberId() == asked->getMemberId() && !own->getSecondString().isEmpty())
      return own->getSecondString();
  return asked->getSecondString();
}

OdString OdDgLevelFilterTableRecord::getMemberExpression(const OdString& memberName) const {
  // An unknown name becomes -1, which member() refuses, so the answer is an empty string.
  return getMemberExpression(indexOf(memberName));
}

bool OdDgLevelFilterTableRecord::setMemberExpression(int index, const OdString& expression) {
  const MemberPtr asked = member(index);
  // Only the id is handed on, so a later change of the member's name or position doesn't separate
  // it from the expression.
  if (asked) store(asked->getMemberId(), expression);
  return asked;
}

bool OdDgLevelFilterTableRecord::setMemberExpression(const OdString& memberName,
                                                     const OdString& expression) {
  return setMemberExpression(indexOf(memberName), expression);
}

void OdDgLevelFilterTableRecord::store(uint32_t memberId, const OdString& expression) {
  // The linkages are taken out first, and all but the old one for this member are put back. Those
  // under the same id that aren't member linkages are kept too. The new expression goes to the
  // end, which does no harm as it is found by its id.
  const auto all = getLinkages(OdDgFilterMemberLinkage::kPrimaryId);
  removeLinkages(OdDgFilterMemberLinkage::kPrimaryId);
  for (const OdDgAttributeLinkagePtr& l : all) {
    const auto member = OdDgFilterMemberLinkage::cast(l);
    if (!member || member->getMemberId() != memberId) addLinkage(l);
  }
  // An empty expression only removes the old one, and the table's own applies again.
  // removeFilterMember relies on this.
  if (expression.isEmpty()) return;
  OdDgFilterMemberLinkage linkage;
  linkage.setMemberId(memberId);
  linkage.setSecondString(expression);
  addLinkage(&linkage);
}

// --- the table

OdDgLevelFilterTable::OdDgLevelFilterTable() {
  header_.flags |= CDGDispHeader::kControl | CDGDispHeader::kComponent;
  setStringLinkage(1, "level-filter");
  // Ids are given in this order. A name put in the middle would give the later members other ids
  // than they have in tables already stored, so add new ones at the end.
  static const Member kMembers[] = {{"filter-compose", kText},
                                    {"level-id", kNumber},
                                    {"level-name", kText},
                                    {"level-description", kText},
                                    {"level-attachment-name", kText},
                                    {"level-attachment-logical", kText},
                                    {"level-color", kNumber},
                                    {"level-style", kNumber},
                                    {"level-weight", kNumber},
                                    {"level-fill-color", kNumber},
                                    {"level-element-color", kNumber},
                                    {"level-element-style", kNumber},
                                    {"level-element-weight", kNumber},
                                    {"level-element-fill-color", kNumber},
                                    {"level-color-override", kSwitch},
                                    {"level-style-override", kSwitch},
                                    {"level-weight-override", kSwitch},
                                    {"level-fill-color-override", kSwitch},
                                    {"level-display", kSwitch},
                                    {"level-plot", kSwitch},
                                    {"level-external", kSwitch},
                                    {"level-bycell", kSwitch},
                                    {"level-snap", kSwitch},
                                    {"level-readonly", kSwitch},
                                    {"level-hidden", kSwitch},
                                    {"level-element-access", kNumber},
                                    {"level-frozen", kSwitch},
                                    {"level-used", kSwitch},
                                    {"level-code", kNumber},
                                    {"level-used-count", kNumber},
                                    {"level-group", kText},
                                    {"level-style-name", kLineStyle},
                                    {"level-element-style-name", kLineStyle},
                                    {"level-outofsync", kSwitch},
                                    {"level-priority", kNumber},
                                    {"level-transparency", kNumber},
                                    {"level-material", kText},
                                    {"level-element-material", kText},
                                    {"level-locate", kSwitch}};
  // The names in the list differ, so the search for duplicates in addFilterMember isn't needed.
  for (const Member& member : kMembers) addMember(member.name, member.type);
}

void OdDgLevelFilterTable::fields(OdDgFiler& f) {
  uint16_t reserved = 0;
  uint32_t reservedWord = 0;
  f.u16(carried_);
  f.u16(reserved);
  // The element may end before this number. Without the reset, a short one would leave the filter
  // that was active before. Writing always stores both words.
  if (f.reading()) activeFilter_ = Record::kNoFilter;
  if (!f.reading() || f.left() >= 4) f.u32(activeFilter_);
  if (!f.reading() || f.left() >= 4) f.u32(reservedWord);
}

void OdDgLevelFilterTable::attachedDataLoaded() {
  // Counts on from the highest id in use: 1, 2 and 7 give 8, and the gap isn't filled. Starting at
  // 1 leaves 0 free as the answer of getMemberId for an unknown name.
  nextMemberId_ = 1;
  for (const Linkage& member : members())
    nextMemberId_ = std::max(nextMemberId_, member->getMemberId() + 1);
}

std::vector<OdDgLevelFilterTable::Linkage> OdDgLevelFilterTable::members() const {
  return membersOf(*this);
}

void OdDgLevelFilterTable::storeMembers(const std::vector<Linkage>& members) {
  // The caller's list holds pointers to the old linkages, so they outlive their removal. They are
  // const, hence the copies that are added. The order of the list becomes the order of the
  // indexes.
  removeLinkages(OdDgFilterMemberLinkage::kPrimaryId);
  for (const Linkage& member : members) addLinkage(odNew<OdDgFilterMemberLinkage>(*member));
}

int OdDgLevelFilterTable::indexOf(const OdString& name) const {
  const std::vector<Linkage> all = members();
  // Of members with the same name, the first one is found.
  const auto it = std::find_if(all.begin(), all.end(), [&](const Linkage& member) {
    return member->getMemberName() == name;
  });
  return it == all.end() ? -1 : int(it - all.begin());
}

uint32_t OdDgLevelFilterTable::getMemberId(const OdString& name) const {
  const int index = indexOf(name);
  return index < 0 ? 0 : members()[size_t(index)]->getMemberId();
}

bool OdDgLevelFilterTable::getFilterMember(int index, Member& member) const {
  const std::vector<Linkage> all = members();
  if (index < 0 || size_t(index) >= all.size()) return false;
  member = {all[size_t(index)]->getMemberName(), all[size_t(index)]->getMemberType()};
  return true;
}

bool OdDgLevelFilterTable::getFilterMemberType(const OdString& name, int& type) const {
  Member member;
  // An unknown name gives -1, which is refused, and type keeps the value that the caller had in
  // it.
  const bool there = getFilterMember(indexOf(name), member);
  if (there) type = member.type;
  return there;
}

template <class Change>
bool OdDgLevelFilterTable::changeMember(int index, Change change) {
  std::vector<Linkage> all = members();
  if (index < 0 || size_t(index) >= all.size()) return false;
  // The change is made in a copy, which keeps the id and takes the same place in the list.
  // Expressions in the filters and the indexes of other members stay valid.
  const auto changed = odNew<OdDgFilterMemberLinkage>(*all[size_t(index)]);
  change(*changed);
  all[size_t(index)] = changed.get();
  storeMembers(all);
  return true;
}

bool OdDgLevelFilterTable::setFilterMember(int index, const Member& member) {
  return changeMember(index, [&member](OdDgFilterMemberLinkage& linkage) {
    linkage.setMemberName(member.name);
    linkage.setMemberType(member.type);
  });
}

bool OdDgLevelFilterTable::setFilterMemberType(const OdString& name, int type) {
  return changeMember(indexOf(name),
                      [type](OdDgFilterMemberLinkage& linkage) { linkage.setMemberType(type); });
}

bool OdDgLevelFilterTable::addFilterMember(const OdString& name, int type) {
  // Members are looked up by name, so a second one of the same name could not be reached that way.
  if (indexOf(name) >= 0) return false;
  addMember(name, type);
  return true;
}

void OdDgLevelFilterTable::addMember(const OdString& name, int type) {
  OdDgFilterMemberLinkage linkage;
  // The id is used up at once, so two members added one after the other can't share it.
  linkage.setMemberId(nextMemberId_++);
  linkage.setMemberName(name);
  linkage.setMemberType(type);
  addLinkage(&linkage);
}

bool OdDgLevelFilterTable::removeFilterMember(const OdString& name) {
  std::vector<Linkage> all = members();
  const int index = indexOf(name);
  if (index < 0) return false;
  const uint32_t id = all[size_t(index)]->getMemberId();
  // The members behind it move down by one, so an index kept from before may now mean another
  // member. Ids don't change.
  all.erase(all.begin() + index);
  storeMembers(all);
  // The id was saved above because the table no longer knows the member. Without this step, the
  // filters would keep expressions for an id that nothing defines.
  forEachRecord(kOdDgForWrite, [id](OdDgLevelFilterTableRecord& filter) { filter.store(id, {}); });
  return true;
}
