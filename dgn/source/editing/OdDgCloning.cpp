// Copies of elements: first the records, with all that they refer to; then the places of the
// copies; and when everything is there, what they name.
#include "dgn/source/editing/OdDgCloning.h"

#include <QScopedValueRollback>
#include <algorithm>
#include <unordered_set>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgn/source/elements/linkages/OdDgPatternLinkage.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgViewGroup.h"

namespace {

OdDgElementId findDisplayStyle(OdDgDatabase& database, uint32_t entryId) {
  const auto table = database.getDisplayStyleTable();
  return table ? table->getAt(entryId) : OdDgElementId();
}

// Fed with the references of an original, it lists the elements behind them in the wanted list of
// the mapping, for copyWanted() to copy later. It leaves the references themselves as they are;
// translating them is the Translator's work.
class Collector : public OdDgReferenceVisitor {
 public:
  Collector(OdDgElement& of, std::vector<OdDgElementId>& into)
      : of_(of), from_(*of.database()), into_(into) {}
  // A part comes with its whole. What another model shows stays there.
  void element(uint64_t& handle) override {
    OdDgElementId id = from_.getElementId(handle);
    OdDgElementPtr owner = ownerOf(id);
    // Climbs until the owner is a model, a table, a view group or null. For a line in a cell in a
    // model, id goes from the line to the cell, and the cell is what gets added.
    for (; owner && !isCollection(*owner); owner = ownerOf(id)) id = owner->elementId();
    if (!OdDgModel::cast(owner) || owner == odDgModelOf(of_)) add(id);
  }
  void model(uint32_t&) override {}  // would bring along all that is in it
  void color(uint32_t&) override {}
  void displayStyle(uint32_t& entryId) override { add(findDisplayStyle(from_, entryId)); }

 private:
  void record(int tableKind, uint32_t& entryId) override {
    add(findRecordByEntryId(from_, tableKind, entryId));
  }
  void add(OdDgElementId id) {
    if (!id.isErased()) into_.push_back(id);
  }
  static OdDgElementPtr ownerOf(OdDgElementId id) {
    const OdDgElementPtr e = id.openElement();
    return e ? e->ownerId().openElement() : nullptr;
  }
  static bool isCollection(const OdDgElement& e) {
    return OdDgModel::cast(&e) || OdDgTable::cast(&e) || OdDgViewGroup::cast(&e);
  }
  OdDgElement& of_;
  OdDgDatabase& from_;
  std::vector<OdDgElementId>& into_;
};

// Rewrites references in place, from the ids of the originals to those of their copies. It needs a
// mapping that is complete, which is why finish() sets it to work only after the places have been
// given.
class Translator : public OdDgReferenceVisitor {
 public:
  explicit Translator(OdDgIdMapping& mapping) : mapping_(mapping) {}
  void element(uint64_t& handle) override { handle = translateHandleByIdMapping(handle, mapping_); }
  void color(uint32_t& index) override { index = translateColorIndexByIdMapping(index, mapping_); }
  void model(uint32_t& number) override { number = translateModelEntryId(number, mapping_); }
  void displayStyle(uint32_t& entryId) override {
    if (!mapping_.origDb()) return;
    // The copy still holds the number from the source, so the style is looked up there first, then
    // its copy, then the number which that copy has. Without a copy the number stays as it is.
    const OdDgElementId copy = mapping_.findCopy(findDisplayStyle(*mapping_.origDb(), entryId));
    if (const auto style = copy.open<OdDgDisplayStyleTableRecord>()) entryId = style->getEntryId();
  }

 private:
  void record(int tableKind, uint32_t& entryId) override {
    entryId = translateEntryId(tableKind, entryId, mapping_);
  }
  OdDgIdMapping& mapping_;
};

bool isTablePrototype(const OdDgElement& e) {
  return e.getElementType() == OdDgType::kExtendedData &&
         e.getElementSubType() == OdDgKind::kTablePrototype;
}

// By what lengths in UORs have to change when an element is copied with the same coordinates.
// Outside of models the coordinates are UORs as well.
double unitChange(const OdDgModelPtr& from, const OdDgModelPtr& to) {
  // Where a UOR is 0.001 working units in the source and 0.0001 in the destination, the result is
  // 10: a length of 5 UORs, which is 0.005 units, has to become 50.
  return (from ? from->convertUORsToWorkingUnits(1) : 1) /
         (to ? to->convertUORsToWorkingUnits(1) : 1);
}

// The same for the scale of a line style that is an element of its design: its lengths are UORs of
// the design's default model, and they come to be seen in the units of a model in any case.
double lineStyleChange(OdDgDatabase& from, const OdDgModelPtr& fromModel, OdDgDatabase& to,
                       const OdDgModelPtr& toModel) {
  const auto uors = [](OdDgDatabase& database) {
    const auto model = database.getDefaultModelId().open<OdDgModel>();
    return model ? model->getUnitConversionFactor(kMasterUnits, kUors) : 1;
  };
  const double designs = &from == &to ? 1 : uors(to) / uors(from);
  // With models on both sides, or on neither, the ratio of the designs is enough. With a model on
  // one side only, the step between UORs and its working units comes in as well.
  return !fromModel == !toModel ? designs : designs * unitChange(fromModel, toModel);
}

// Every dependency says so, even one of a kind that we don't know.
bool isCopiedWithElement(OdByteReader dependency) {
  constexpr uint64_t kFlagsAt = 4;
  constexpr uint16_t kCopyOption = 0x300;
  if (dependency.size() < kFlagsAt + 2) return true;
  dependency.seek(kFlagsAt);
  // Either bit of the mask is enough: 0x0100 keeps the dependency, 0x00FF does not.
  return dependency.u16() & kCopyOption;
}

}  // namespace

OdDgCloning::OdDgCloning(OdDgIdMapping& mapping, OdDgDatabase& from, bool bringsAlong,
                         int duplicates)
    : m_(mapping), to_(*mapping.destDb()), bringsAlong_(bringsAlong) {
  if (m_.from_ && m_.from_ != &from) throw OdError(eWrongDatabase);
  // Only the first object on a mapping decides about duplicates. A nested copyOwn() comes with the
  // default of 1 and must not override what cloneElementsToOwner was told.
  if (!m_.from_) m_.duplicates_ = duplicates;
  m_.from_ = &from;
  if (&from != &to_ && m_.context_ == m_.kCopies) m_.context_ = m_.kCopiesIntoAnotherDesign;
}

// The copy of the original's owner, or what has its part in the other design.
OdDgElementPtr OdDgCloning::openOwner(const OdDgElement& original, OdDgOpenMode mode) const {
  // This also finds owners that cloneElementsToOwner has mapped onto the new one, so what is
  // brought along from the same model lands beside the listed elements.
  const OdDgElementId copy = m_.findCopy(original.ownerId());
  if (!copy.isNull()) return copy.openElement(mode);
  const OdDgElementPtr theirs = original.ownerId().openElement();
  if (!OdDgTable::cast(theirs)) return to_.getActiveModelId().openElement(mode);
  const int type = theirs->getElementType(), kind = theirs->getElementSubType();
  if (const OdDgElementPtr table = to_.openTable(type, kind, mode)) return table;
  if (mode == kOdDgForRead) return nullptr;
  const OdDgElementPtr made = theirs->isA()->create();
  to_.addNonModelElement(made);
  return made;
}

OdDgElementPtr OdDgCloning::copy(OdDgElement& original, const OdDgElementPtr& owner) {
  // While the flag is set, a copyOwn() that the clone call ends up in leaves the wanted elements
  // alone. They wait for the copyWanted() of the outermost caller instead of being copied by
  // recursion.
  const QScopedValueRollback<bool> copying(m_.isCopying_, true);
  // The next entry will be that of the copy itself, since copyWithComponents enters an element
  // before its components. It alone gets the owner; the components have theirs.
  const size_t first = m_.unfinished_.size();
  const OdDgElementPtr copy = bringsAlong_ ? original.wblockClone(m_) : original.deepClone(m_);
  if (copy.get() == &original) return copy;  // it is shared, and stays where it is
  // copyWithComponents adds to the list, so an unchanged length means that the copy was made in
  // another way, by an overrule for instance, and has to be registered here.
  if (copy && m_.unfinished_.size() == first)
    replaceCopy(original, *copy, owner);  // somebody else has made it
  else if (copy)
    m_.unfinished_[first].owner = owner;
  return copy;
}

OdDgElementPtr OdDgCloning::copyOwn(OdDgElement& original, OdDgIdMapping& mapping,
                                    bool bringsAlong) {
  if (!mapping.destDb() || !original.database()) throw OdError(eNoDatabase);
  OdDgCloning cloning(mapping, *original.database(), bringsAlong);
  const OdDgElementPtr copy = cloning.copyOrFind(original);
  // When copy() is at work the flag is set and its caller does this. Called directly, what the
  // copy refers to is copied now, but finish() is left to whoever holds the mapping.
  if (!mapping.isCopying_) cloning.copyWanted();
  return copy;
}

OdDgElementPtr OdDgCloning::copyOrFind(OdDgElement& original) {
  if (!m_.findCopy(original.elementId()).isNull()) return nullptr;
  // The owner is opened for reading, so that a mere search creates no table in the destination.
  const OdDgElementId existing = original.findSameIn(to_, openOwner(original, kOdDgForRead));
  const bool replaces = m_.duplicates_ == kOdDgReplaceExisting && bringsAlong_ &&
                        !original.isOneOfItsKind() && !isTablePrototype(original);
  if (existing.isNull() || replaces) return copyWithComponents(original, existing);
  m_.assign({original.elementId(), existing, false, true});
  if (bringsAlong_) want(original.belongings());
  return nullptr;
}

OdDgElementPtr OdDgCloning::copyWithComponents(OdDgElement& original, OdDgElementId replaced,
                                               bool isComponent) {
  if (bringsAlong_) {
    Collector collector(original, m_.wanted_);
    original.copySymbologyTo(collector);
    original.collectLinkageReferences(collector);
    original.collectXAttributeReferences(collector);
  }
  OdByteWriter record;
  // The copy is made by writing the record of the original and reading it back under the
  // destination database, which is set beforehand. The ids in it remain those of the source until
  // finish().
  original.writeToFiler(record, OdDgFiler::kWblockClone);
  const OdDgElementPtr copy = original.isA()->create();
  copy->setDatabase(&to_);
  copy->readFromFiler(OdByteReader(record.bytes), OdDgFiler::kWblockClone, &to_);
  copy->loadXAttributes(original.xAttributes() ? *original.xAttributes() : OdDgXAttributeSet());
  if (const OdDgElementPtr former = replaced.openElement(kOdDgForWrite)) {
    // Number and id pass to the copy while it is still outside the database, as handOverTo refuses
    // a successor that is resident. References to the former element within the destination then
    // lead to the copy.
    copy->takeNumberOf(*former);
    former->handOverTo(copy);
  } else if (const auto style = OdDgDisplayStyleTableRecord::cast(copy)) {
    to_.getDisplayStyleTable(kOdDgForWrite)->add(style, false);
  } else {
    to_.addElement(copy);
  }
  const bool hasItsPlace = isComponent || replaced.isValid() || !copy->ownerId().isNull();
  m_.assign({original.elementId(), copy->elementId(), true, hasItsPlace});
  // This must come ahead of the components: copy() takes the first new entry for the element
  // itself, and the last loop of finish() runs backwards in order to reach components first.
  m_.unfinished_.push_back({&original, copy, nullptr});

  want(original.belongings());
  if (original.components())
    original.components()->forEach(kOdDgForRead, [&](OdDgElement& component) {
      // One that something has referred to may be there already, alone.
      OdDgIdPair early{component.elementId(), {}};
      // A separate copy that has no place yet is taken in here instead of being made twice, and is
      // marked so that place() won't move it elsewhere.
      if (m_.compute(early) && early.isCloned && !early.isOwnerTranslated) {
        copy->components()->append(early.value.openElement(kOdDgForWrite));
        early.isOwnerTranslated = true;
        m_.assign(early);
      } else {
        copy->components()->append(copyWithComponents(component, {}, true));
      }
    });
  return copy;
}

void OdDgCloning::replaceCopy(OdDgElement& original, OdDgElement& by, const OdDgElementPtr& owner) {
  to_.addElement(&by);
  m_.assign({original.elementId(), by.elementId(), true, false});
  m_.unfinished_.push_back({&original, &by, owner});
}

void OdDgCloning::wantSymbology(OdDgElement& of) {
  if (!bringsAlong_) return;
  Collector collector(of, m_.wanted_);
  // The qualified call keeps to the share of the base class, whatever a derived class overrides.
  of.OdDgElement::copySymbologyTo(collector);
}

void OdDgCloning::copyWanted() {
  // Copying adds to the list while it is being walked, so the loop goes by index and asks for the
  // size anew; iterators could become invalid. References in a circle come to an end because
  // copyOrFind returns null for what is mapped already.
  for (size_t i = 0; i < m_.wanted_.size(); ++i)
    if (const OdDgElementPtr original = m_.wanted_[i].openElement()) copy(*original);
  m_.wanted_.clear();
}

// --- places

void OdDgCloning::place(const Copy& c) {
  OdDgIdPair pair{c.original->elementId(), {}};
  if (!m_.compute(pair) || pair.isOwnerTranslated) return;
  pair.isOwnerTranslated = true;
  try {
    OdDgElementPtr owner;
    // An original without an owner gives a copy without one, even if c.owner is set:
    // placeIn(nullptr) puts it among the non-model elements.
    if (!c.original->ownerId().isNull()) {
      owner = c.owner ? c.owner : openOwner(*c.original, kOdDgForWrite);
      if (!owner) throw OdError(eInvalidOwnerObject);
      owner->reopenForWrite();
    }
    c.copy->placeIn(owner);
  } catch (const OdError& e) {
    // One copy that can't be placed doesn't stop the others. It is erased and its original is
    // mapped to null, so that translation finds no copy for it.
    c.copy->elementId().markErasedAndUnload();
    to_.getHostAppServices().warning(
        odFormat("Element %llX can't be copied: ",
                 static_cast<unsigned long long>(c.original->elementId().getHandle())) +
        e.description());
    pair = {pair.key, {}, false, true};
  }
  m_.assign(pair);
}

void OdDgCloning::finish() {
  const std::vector<Copy> copies = std::move(m_.unfinished_);
  m_.unfinished_.clear();
  // Models come last: in the table they take the database's units, with all that is in them.
  for (const Copy& c : copies)
    if (!c.copy->isKindOf(OdDgModel::rxClass())) place(c);
  for (const Copy& c : copies)
    if (const auto model = OdDgModel::cast(c.copy)) {
      place(c);
      model->setWorkingUnit(to_.getWorkingUnitKind());  // also one that replaces another
    }
  // Symbology is done for all copies before any linkages: translateLinkages looks up the line
  // style of a copy in the destination's table and so needs the translated number. Places come
  // before both, as it also asks for the copy's model.
  for (const auto step : {&OdDgElement::remapSymbologyIds, &OdDgElement::remapLinkageIds})
    for (const Copy& c : copies)
      if (c.copy->isDatabaseResident()) (c.copy.get()->*step)(m_);
  // Components are closed ahead of their elements' last step, which may then know that it was no
  // change that they have told of.
  for (auto c = copies.rbegin(); c != copies.rend(); ++c) {
    if (!c->copy->isDatabaseResident()) continue;
    c->copy->remapXAttributeIds(m_);
    const OdDgElementPtr owner = c->copy->ownerId().openElement();
    if (owner && owner->components() && owner->header().hasDisplay()) c->copy->downgradeToRead();
  }
}

// --- the public operations

void OdDgDatabase::cloneElementsToOwner(const std::vector<OdDgElementId>& ids, OdDgElement* owner,
                                        OdDgIdMapping& mapping, int duplicates,
                                        bool deferTranslation) {
  if (!owner) throw OdError(eOwnerNotSet);
  if (!mapping.destDb()) mapping.setDestDb(owner->database());
  if (!mapping.destDb()) throw OdError(eNoDatabase);
  if (owner->database() != mapping.destDb()) throw OdError(eWrongDatabase);
  if (duplicates < 1 || duplicates == 3 || duplicates > 5) throw OdError(eInvalidInput);
  if (!owner->components() && !OdDgModel::cast(owner) && !dynamic_cast<OdDgCollection*>(owner))
    throw OdError(eInvalidOwnerObject);

  OdDgCloning cloning(mapping, *this, mapping.destDb() != this, duplicates);
  cloning.rememberOwner(owner->elementId());
  std::unordered_set<OdGiId> listed(ids.begin(), ids.end());
  for (OdDgElementId id : ids) {
    const OdDgElementPtr original = id.openElementOrThrow();
    const OdDgElementId theirs = original->ownerId();
    // When a line of model A is copied to model B, A is mapped to B, and openOwner then leads
    // further elements of A there. If A is listed itself, it gets a copy of its own and must not
    // be mapped here.
    if (owner->isDatabaseResident() && !theirs.isNull() && !listed.count(theirs) &&
        mapping.findCopy(theirs).isNull())
      mapping.assign({theirs, owner->elementId(), false, true});
    cloning.copy(*original, owner);
  }
  cloning.copyWanted();
  // Deferred copies stay in the mapping until a later call with the same mapping finishes them, so
  // the copies of several calls can come to refer to each other.
  if (!deferTranslation) cloning.finish();
}

void OdDgDatabase::cloneElementsToOwnerId(const std::vector<OdDgElementId>& ids,
                                          OdDgElementId owner, OdDgIdMapping& mapping,
                                          int duplicates, bool deferTranslation) {
  if (owner.isNull()) throw OdError(eOwnerNotSet);
  cloneElementsToOwner(ids, owner.openElementOrThrow(kOdDgForWrite), mapping, duplicates,
                       deferTranslation);
}

void OdDgDatabase::cloneElementsWithinDatabase(const std::vector<OdDgElementId>& ids,
                                               OdDgElementId owner, OdDgIdMapping& mapping,
                                               bool deferTranslation) {
  if (!owner.isNull() && owner.database() != this) throw OdError(eWrongDatabase);
  cloneElementsToOwnerId(ids, owner, mapping, kOdDgKeepExisting, deferTranslation);
}

// --- what copies refer to

std::unique_ptr<OdDgReferenceVisitor> OdDgCloning::createTranslator(OdDgIdMapping& mapping) {
  return std::make_unique<Translator>(mapping);
}

void OdDgCloning::translateLinkages(OdDgElement& copy, OdDgIdMapping& mapping) {
  LinkageMap& linkages = copy.editLinkages();
  const auto [first, last] = linkages.equalRange(OdDgDependencyLinkage::kPrimaryId);
  // Goes from the back, since erasing shifts the linkages that follow.
  for (size_t i = last; i-- > first;)
    if (!isCopiedWithElement(linkages.all()[i].payload())) linkages.erase(i, i + 1);
  Translator translator(mapping);
  copy.collectLinkageReferences(translator);

  const auto scale = [&](uint16_t id, double factor) {
    const OdGeMatrix3d scaling = OdGeMatrix3d::scaling(OdGeScale3d(factor));
    for (auto [i, last] = linkages.equalRange(id); i < last; ++i) {
      const auto linkage = LinkageFactoryMap::createLinkage(linkages.all()[i], copy.database());
      if (linkage->transformBy(scaling, nullptr)) linkages.replace(i, linkage->getData());
    }
  };
  const bool hasPattern = !copy.getLinkages(OdDgPatternLinkage::kPrimaryId).empty();
  const auto style =
      copy.header().hasDisplay() && odDgIsCustomLineStyle(copy.header().display.lineStyle)
          ? copy.database()->getLineStyleTable()->openRecord(copy.header().display.lineStyle)
          : nullptr;
  const bool hasStyle = style && style->getRefersToElementFlag();
  const OdDgElementPtr original = mapping.findOriginal(copy.elementId()).openElement();
  if (!original || (!hasPattern && !hasStyle)) return;
  const OdDgModelPtr from = odDgModelOf(*original), to = odDgModelOf(copy);
  if (hasPattern) scale(OdDgPatternLinkage::kPrimaryId, unitChange(from, to));
  if (!hasStyle) return;
  const double factor = lineStyleChange(*mapping.origDb(), from, *mapping.destDb(), to);
  const bool isAbroad = mapping.origDb() != mapping.destDb();
  // scale() changes only linkages that exist, so where the style needs a factor, a linkage with a
  // scale is added first. Between designs that happens even for a factor of 1.
  if ((isAbroad || std::fabs(factor - 1) > kGeTol) &&
      !copy.findLinkage<OdDgLineStyleModificationLinkage>()) {
    OdDgLineStyleModificationLinkage changes;
    changes.setHasScale(true);
    copy.addLinkage(&changes);
  }
  scale(OdDgLineStyleModificationLinkage::kPrimaryId, factor);
}
