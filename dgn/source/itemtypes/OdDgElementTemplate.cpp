/*
 * Links templates into a tree by the parent handle in each one's header; a group keeps no list of
 * its children, so lookups scan the design's non-model elements. getGroupId() decides where a
 * template belongs, and iterateGroup(), nextTemplateId() and findBelow() rely on it. Parameters
 * are edited in memory and stored as a binary XML document when the record is prepared, while
 * header changes go into the XAttribute at once. The table's add() hands a template that names a
 * group to addChild(), which checks, numbers and stores it.
 */
#include "dgn/source/itemtypes/OdDgElementTemplate.h"

#include <algorithm>
#include <map>

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgElementTemplateTable)
ODRX_DEFINE(OdDgElementTemplate)

namespace {

using Template = OdDgElementTemplate;

constexpr char kParameters[] = "Ustn_ElementParams";

// Null when the handle is 0 or names anything but a group. For an erased template an erased group
// is opened too, so its place can still be found.
OdSmartPtr<Template> openNamedGroup(const Template& child) {
  if (!child.database() || !child.getParentHandle()) return nullptr;
  const auto group = child.database()
                         ->getElementId(child.getParentHandle())
                         .open<Template>(kOdDgForRead, child.isErased());
  return group && group->isGroup() ? group : nullptr;
}

// A null group stands for the top.
OdDgElementIteratorPtr iterateGroup(const OdDgDatabase& database, OdDgElementId group,
                                    bool atBeginning = true, bool skipErased = true) {
  return odNew<OdDgElementIterator>(database.nonModelElements(), nullptr, atBeginning, skipErased,
                                    [group](OdDgElementId id) {
                                      // Opens erased templates too, or skipErased = false could
                                      // not show them.
                                      const auto t = id.open<Template>(kOdDgForRead, true);
                                      return t && t->getGroupId() == group;
                                    });
}

// One past the highest number among the siblings, so gaps stay: 1, 2 and 5 give 6, and an empty
// group gives 1.
uint32_t nextTemplateId(const OdDgDatabase& database, OdDgElementId group) {
  uint32_t highest = 0;
  database.forEachNonModelElement<Template>(kOdDgForRead, [&](const Template& t) {
    if (t.getGroupId() == group) highest = std::max(highest, t.getTemplateId());
  });
  return highest + 1;
}

// Walks the tree depth first with a stack. With A holding A1 and A2, and B beside A, waiting
// starts as B, A; A is popped and A2, A1 go on top, so the order of visits is A, A1, A2, B.
OdDgElementId findBelow(const OdDgDatabase& database, OdDgElementId group, const OdString& name) {
  std::map<uint64_t, std::vector<OdSmartPtr<Template>>> children;
  database.forEachNonModelElement<Template>(
      kOdDgForRead, [&](Template& t) { children[t.getGroupId().getHandle()].emplace_back(&t); });
  std::vector<OdSmartPtr<Template>> waiting;
  for (OdDgElementId id = group;;) {
    // Taking the list out means that a group is expanded once at most.
    const auto below = std::exchange(children[id.getHandle()], {});
    // Reversed, as the next one to visit is taken from the back.
    waiting.insert(waiting.end(), below.rbegin(), below.rend());
    if (waiting.empty()) return {};
    id = waiting.back()->elementId();
    if (waiting.back()->getName() == name) return id;
    waiting.pop_back();
  }
}

// The handler id alone doesn't tell a parameter document from other binary XML, so the name
// decides.
const OdDgBinXMLXAttribute* asParameters(const OdDgXAttribute& x) {
  const auto* const document = dynamic_cast<const OdDgBinXMLXAttribute*>(&x);
  return document && odEqualNoCase(document->getName(), kParameters) ? document : nullptr;
}

const OdDgTemplateParameter& checked(const OdDgTemplateParameter& parameter) {
  if (!parameter.getPathLength()) throw OdError(eInvalidInput);
  return parameter;
}

}  // namespace

// --- its header

OdSmartPtr<const Template::Header> Template::templateHeader() const {
  if (const auto stored = peekXAttribute<Header>()) return stored;
  const auto unnumbered = Header::createObject();
  // With 0, addChild() and the table's add() know that it needs a number.
  unnumbered->setTemplateId(0);
  return unnumbered.get();
}

template <class Change>
void Template::changeHeader(Change change) {
  // The stored header is const, so a changed copy takes its place; where none was stored, the
  // first change creates it.
  Header header = *templateHeader();
  change(header);
  removeXAttributes(Header::kHandlerId);
  addXAttribute(&header);
}

void Template::setName(const OdString& name) {
  changeHeader([&](Header& h) { h.setTemplateName(name); });
}

void Template::setTemplateId(uint32_t id) {
  changeHeader([=](Header& h) { h.setTemplateId(id); });
}

void Template::setParentHandle(uint64_t group) {
  changeHeader([=](Header& h) { h.setTemplateElementId(group); });
}

void Template::setGroup(bool on) {
  changeHeader([=](Header& h) { h.setGroupValue(on); });
}

// --- parameters

size_t Template::checkedPlace(size_t index) const {
  if (isGroup()) throw OdError(eWrongObjectType);
  if (index >= parameters_.size()) throw OdError(eInvalidIndex);
  return index;
}

const OdDgTemplateParameter& Template::getParameter(size_t index) const {
  return parameters_[checkedPlace(index)];
}

void Template::setParameter(size_t index, const OdDgTemplateParameter& parameter) {
  prepareWrite();
  parameters_[checkedPlace(index)] = checked(parameter);
  parametersChanged_ = true;
}

void Template::addParameter(const OdDgTemplateParameter& parameter) {
  prepareWrite();
  if (isGroup()) throw OdError(eWrongObjectType);
  parameters_.push_back(checked(parameter));
  parametersChanged_ = true;
}

void Template::removeParameter(size_t index) {
  prepareWrite();
  parameters_.erase(parameters_.begin() + long(checkedPlace(index)));
  parametersChanged_ = true;
}

void Template::attachedDataLoaded() {
  parameters_.clear();
  parametersChanged_ = false;
  // Stops at the first parameter document; without one the list stays empty.
  for (const auto& x : peekXAttributes(OdDgBinXMLXAttribute::kHandlerId))
    if (const OdDgBinXMLXAttribute* stored = asParameters(*x))
      return readTemplateParameters(*stored->getRootNode(), parameters_);
}

void Template::prepareRecordOwn(OdDgFiler::Kind) {
  if (!parametersChanged_ || isGroup()) return;
  OdDgBinXMLXAttribute document;
  document.setName(kParameters);
  writeTemplateParameters(parameters_, document);
  for (const auto& x : peekXAttributes(document.kHandlerId)) {
    if (!asParameters(*x)) continue;
    // Under the same id the new document replaces that one and leaves its neighbours alone.
    document.setXAttributeId(x->getXAttributeId());
    return replaceXAttribute(&document);
  }
  addXAttribute(&document);
}

// --- groups

bool Template::liesWithin(OdDgElementId group) const {
  OdSmartPtr<Template> above = openNamedGroup(*this);
  // The limit ends the walk where groups name each other in a ring that doesn't pass through the
  // group sought.
  for (int depth = 0; above && depth < OdDgLimits::kTemplateGroupDepth; ++depth) {
    if (above->elementId() == group) return true;
    above = openNamedGroup(*above);
  }
  return false;
}

OdDgElementId Template::getGroupId() const {
  const OdSmartPtr<Template> group = openNamedGroup(*this);
  // A template that lies within itself counts as being at the top. If A names B and B names A,
  // both get a null group here, so a walk from the top still reaches them.
  return group && !liesWithin(elementId()) ? group->elementId() : OdDgElementId();
}

void Template::addChild(OdDgElement* element) {
  prepareWrite();
  const OdSmartPtr<Template> child = cast(element);
  if (!isGroup() || !child) throw OdError(eWrongObjectType);
  if (!isDatabaseResident()) throw OdError(eNoDatabase);
  if (child->isDatabaseResident()) {
    if (child->database() != database()) throw OdError(eWrongDatabase);
    const bool hasOtherOwner = !child->ownerId().isNull() && child->ownerId() != elementId();
    // The last two tests prevent a ring: a group can't go into itself or into one that it holds.
    if (hasOtherOwner || child.get() == this || liesWithin(child->elementId()))
      throw OdError(eInvalidOwnerObject);
  }
  if (!child->getTemplateId()) child->setTemplateId(nextTemplateId(*database(), elementId()));
  child->setParentHandle(elementId().getHandle());
  // A child that is already in the design only changes its parent. A new one goes straight to the
  // database: the table's add() would see the handle just set and call addChild() again.
  if (!OdDgElementTemplateTable(*database()).has(child->elementId()))
    database()->addNonModelElement(child);
}

OdDgElementIteratorPtr Template::createChildIterator() const {
  if (!isGroup()) return nullptr;
  return isDatabaseResident() ? iterateGroup(*database(), elementId())
                              : OdDgElement::createChildIterator();
}

OdDgElementId Template::findChildByName(const OdString& name) const {
  return isDatabaseResident() ? findBelow(*database(), elementId(), name) : OdDgElementId();
}

// A group takes its children along to another design; there they name its copy.
void Template::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgApplicationData::copySymbologyTo(v);
  for (auto children = createChildIterator(); children && !children->done(); children->step()) {
    // A local copy, as the group has no stored handle of a child that the visitor could update.
    uint64_t handle = children->item().getHandle();
    v.element(handle);
  }
}

OdDgElementId Template::findSameIn(OdDgDatabase& design, const OdDgElementPtr&) const {
  // The name decides, at any depth, so a template of that name in a different group is taken as
  // the same.
  return OdDgElementTemplateTable(design).getAt(getName());
}

// In another design the handle of a group that hasn't come along names anything but that.
void Template::remapXAttributeIds(OdDgIdMapping& mapping) {
  // Worked out before the base class remaps, while the parent handle is still that of the source
  // design.
  const bool isAlone = mapping.origDb() != mapping.destDb() &&
                       !translateHandleByIdMapping(getParentHandle(), mapping, true);
  OdDgApplicationData::remapXAttributeIds(mapping);
  if (isAlone && getParentHandle()) setParentHandle(0);
}

// --- the table

void OdDgElementTemplateTable::add(OdDgElement* element) {
  const OdSmartPtr<Template> added = Template::cast(element);
  if (!added) return;
  const uint64_t parent = added->getParentHandle();
  // Opened for writing because addChild() prepares a write on the group.
  const auto group = parent ? design().getElementId(parent).open<Template>(kOdDgForWrite) : nullptr;
  if (group && group->isGroup()) return group->addChild(added);
  if (!parent && !added->getTemplateId()) added->setTemplateId(nextTemplateId(design(), {}));
  OdDgNonDBROCollection::add(added);
}

OdDgElementIteratorPtr OdDgElementTemplateTable::createIterator(bool atBeginning,
                                                                bool skipErased) const {
  return iterateGroup(design(), {}, atBeginning, skipErased);
}

// Searches the whole tree, whereas createIterator() goes over the top level.
OdDgElementId OdDgElementTemplateTable::getAt(const OdString& name) const {
  return findBelow(design(), {}, name);
}
