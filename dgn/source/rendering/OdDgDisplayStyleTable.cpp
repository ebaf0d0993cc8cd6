/*
 * Turns the XAttributes of the table into style records and back. Nothing is decoded until
 * records() is first called; lookups, the iterator and add() all go through it. When the table is
 * written, prepareRecordOwn gathers the XAttributes of the records again and keeps those that gave
 * no record. Loading new XAttributes clears isLoaded_, and the next call of records() matches them
 * with the records that exist. Elements refer to a style by its entry id, which the protocol
 * extension at the end looks up or sets.
 */
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"

#include <algorithm>
#include <map>
#include <set>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgDisplayStyleTable)
ODRX_DEFINE(OdDgDisplayStyleGraphicsElementPE)

namespace {

using Record = OdDgDisplayStyleTableRecord;

// A record's handle is this plus its entry id, so entry 5 gets 0xF00005. The entry id must
// therefore be settled before enrol() is called.
constexpr uint64_t kFirstHandle = 0xF00000;
constexpr uint32_t kSettings = OdDgDisplayStyleExtXAttribute::kHandlerId;
// The XAttributes that belong to the style whose entry id they have as their number.
constexpr uint32_t kPerStyle[] = {kSettings, OdDgDisplayStyleTypeFilterXAttribute::kHandlerId,
                                  OdDgDisplayStyleLegendXAttribute::kHandlerId,
                                  OdDgDisplayStyleAzimuthAltitudeXAttribute::kHandlerId};

bool isPerStyle(uint32_t handlerId) {
  return std::find(std::begin(kPerStyle), std::end(kPerStyle), handlerId) != std::end(kPerStyle);
}

}  // namespace

OdDgElementId Record::findSameIn(OdDgDatabase& design, const OdDgElementPtr&) const {
  const auto table = design.getDisplayStyleTable();
  // Styles of two designs are matched by name, since entry ids are given out per table. A style
  // without a name matches nothing.
  return table && !getName().isEmpty() ? table->getAt(getName()) : OdDgElementId();
}

OdDgElementId OdDgDisplayStyleTable::enrol(Record* record) const {
  return database()->addOutsideOfFile(record, kFirstHandle + record->getEntryId(), elementId());
}

// They are made when they are first asked for. A style that was there before keeps its id.
const std::vector<OdDgElementId>& OdDgDisplayStyleTable::records() const {
  if (isLoaded_ || !database()) return records_;
  // Set ahead of the work, so that a call that comes back here meanwhile gets the list as it
  // stands instead of starting over.
  isLoaded_ = true;
  std::map<uint32_t, OdDgElementId> former;
  for (OdDgElementId id : std::exchange(records_, {}))
    if (const auto record = id.open<Record>()) former.emplace(record->getEntryId(), id);
  storedIds_.clear();
  if (!xAttributes()) return records_;

  // Settings, type filter, legend and azimuth of one style share a number. Grouping them by it
  // lets a record receive its whole set at once.
  std::map<uint32_t, OdDgXAttributeSet> byNumber;
  for (const XAttributeSetEntry& entry : xAttributes()->entries())
    if (isPerStyle(entry.handlerId)) byNumber[entry.xAttributeId].addEntry(entry);
  for (const auto& settings : peekXAttributes(kSettings)) {
    // Extracting uses the group up, so a second settings XAttribute with the same number finds
    // none and makes no second record.
    auto own = byNumber.extract(settings->getXAttributeId());
    // Settings that can't be decoded as such give no record. Their number stays out of storedIds_,
    // which is what makes prepareRecordOwn keep them.
    if (!own || !settings->isKindOf(OdDgDisplayStyleExtXAttribute::rxClass())) continue;
    const OdDgElementId known = former[own.key()];
    const OdDgDisplayStyleTableRecordPtr record =
        known.isNull() ? odNew<Record>() : known.open<Record>();
    // Loading comes before enrol() because it gives the record the entry id that the handle is
    // made from.
    record->loadXAttributes(own.mapped());
    records_.push_back(known.isNull() ? enrol(record) : known);
    storedIds_.push_back(own.key());
  }
  return records_;
}

OdDgElementId OdDgDisplayStyleTable::find(bool getErased,
                                          const std::function<bool(const Record&)>& fits) const {
  for (OdDgElementId id : records())
    if (const auto record = id.open<Record>(kOdDgForRead, getErased); record && fits(*record))
      return id;
  return {};
}

OdDgElementId OdDgDisplayStyleTable::getAt(uint32_t entryId, bool getErased) const {
  return find(getErased, [entryId](const Record& r) { return r.getEntryId() == entryId; });
}

OdDgElementId OdDgDisplayStyleTable::getAt(const OdString& name, bool getErased) const {
  return find(getErased, [&name](const Record& r) { return r.getName() == name; });
}

bool OdDgDisplayStyleTable::has(OdDgElementId record) const {
  return std::find(records().begin(), records().end(), record) != records().end();
}

OdDgElementIteratorPtr OdDgDisplayStyleTable::createIterator(bool atBeginning,
                                                             bool skipErased) const {
  return iterate(records(), atBeginning, skipErased);
}

// Behind the run of numbers that begins with the first record's.
uint32_t OdDgDisplayStyleTable::freeEntryId() const {
  // Records 5, 6 and 9 give 7: the search starts at 5 + 1, finds 6 taken and stops at the next.
  // Erased records count as taken too.
  std::vector<uint32_t> numbers{0};  // which means none
  for (OdDgElementId id : records())
    if (const auto record = id.open<Record>(kOdDgForRead, true))
      numbers.push_back(record->getEntryId());
  // The start is chosen before the numbers of XAttributes are appended; otherwise numbers[1] could
  // belong to settings that have no record.
  uint32_t entryId = numbers.size() > 1 ? numbers[1] + 1 : 1;
  if (xAttributes())
    for (const XAttributeSetEntry& entry : xAttributes()->entries())
      if (entry.handlerId == kSettings) numbers.push_back(entry.xAttributeId);
  const std::set<uint32_t> taken(numbers.begin(), numbers.end());
  while (taken.count(entryId)) ++entryId;
  return entryId;
}

void OdDgDisplayStyleTable::add(Record* record, bool checksName) {
  // All checks come before prepareWrite(), so a refused record leaves the table untouched.
  if (!record) throw OdError(eNullObjectPointer);
  if (record->isDatabaseResident()) throw OdError(eAlreadyInDb);
  if (!database()) throw OdError(eNoDatabase);
  if (checksName && record->getName().isEmpty()) throw OdError(eEmptyRecordName);
  if (checksName && !getAt(record->getName()).isNull()) throw OdError(eDuplicateRecordName);
  prepareWrite();

  // The number is replaced when it is 0, when a record that isn't erased has it, or when it
  // belongs to settings that gave no record. Sharing it with such settings would mix two styles
  // when the table is written.
  const uint32_t wanted = record->getEntryId();
  const bool isUnreadable =
      getAt(wanted, true).isNull() && xAttributes() && xAttributes()->find(kSettings, wanted);
  if (!wanted || !getAt(wanted).isNull() || isUnreadable) record->setEntryId(freeEntryId());
  records_.push_back(enrol(record));
}

void OdDgDisplayStyleTable::prepareRecordOwn(OdDgFiler::Kind) {
  odDgEnsureExtendedType(*this, OdDgExtendedElementTypeXAttribute::kDisplayStyles, 0);
  // If nobody asked for the records, the XAttributes are still as they were loaded and can be
  // written like that.
  if (!isLoaded_) return;

  // What the records stand for is made anew, ahead of what belongs to none of them.
  OdDgXAttributeSet set;
  set.ownerId = xAttributes()->ownerId;
  const std::vector<uint32_t> former = std::exchange(storedIds_, {});
  std::vector<OdDgElementId> inOrder = records_;
  const OdDgElementId zero = getAt(0u);  // only the first XAttribute of a kind can have number 0
  std::stable_partition(inOrder.begin(), inOrder.end(),
                        [=](OdDgElementId id) { return id == zero; });
  for (OdDgElementId id : inOrder) {
    const auto record = id.open<Record>();
    // An erased style is dropped here. Its number is still in `former`, so the last loop doesn't
    // bring its XAttributes back.
    if (!record) continue;
    // The record first brings its own settings XAttribute up to date; the copies below are taken
    // from that.
    record->prepareRecord(OdDgFiler::kCopy);
    for (XAttributeSetEntry entry : record->xAttributes()->entries()) {
      entry.xAttributeId = record->getEntryId();
      entry.decoded = nullptr;
      if (isPerStyle(entry.handlerId)) set.addEntry(std::move(entry));
    }
    storedIds_.push_back(record->getEntryId());
  }
  // What is left belongs to no record: other kinds of XAttribute, and per-style ones whose number
  // never gave a record.
  for (const XAttributeSetEntry& entry : xAttributes()->entries())
    if (!isPerStyle(entry.handlerId) ||
        !std::count(former.begin(), former.end(), entry.xAttributeId))
      set.addEntry(entry);
  loadXAttributes(std::move(set));
  // Loading the set clears isLoaded_, but records_ and storedIds_ already agree with it, so
  // there's nothing to read again.
  isLoaded_ = true;
}

void OdDgDisplayStyleTable::fields(OdDgFiler& f) {
  // Counts the settings XAttributes as they stand, which is right once prepareRecordOwn has
  // renewed them. On reading, the stored count is taken in and dropped, as the XAttributes decide.
  auto count = uint32_t(f.reading() ? 0 : peekXAttributes(kSettings).size());
  f.u32(word_);
  f.u32(count);
}

// --- the styles of elements

OdDgDisplayStyleTableRecordPtr OdDgDisplayStyleGraphicsElementPE::getDisplayStyle(
    const OdDgElement* element, OdDgOpenMode mode) const {
  const auto graphics = dynamic_cast<const OdDgGraphicsElement*>(element);
  // 0 means that the element has no style of its own; elements that aren't graphics are treated
  // the same way.
  const uint32_t number = graphics ? graphics->getDisplayStyleNumber() : 0;
  if (!number) return nullptr;
  return element->database()->getDisplayStyleTable()->getAt(number).open<Record>(mode);
}

OdResult OdDgDisplayStyleGraphicsElementPE::setDisplayStyle(OdDgElement* element,
                                                            const Record* style) const {
  const auto graphics = dynamic_cast<OdDgGraphicsElement*>(element);
  if (!graphics) return eNullObjectPointer;
  // The element keeps just the number, which getDisplayStyle later looks up in the element's own
  // database.
  graphics->setDisplayStyleNumber(style ? style->getEntryId() : 0);
  return eOk;
}
