// The settings of dimensions that lie in linkages. Of several of a kind the last one counts.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/dimensions/OdDgDimension.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

namespace {

using Info = OdDgDimensionInfoLinkage;
constexpr int kOverallAngle = OdDgDimensionOverallLinkage::kSlantAngle;

// Stays until the dimension's linkages change.
template <class T>
const T* peekLast(const OdDgDimension& dimension) {
  // Later matches overwrite earlier ones, and null remains if there is none. The class is checked
  // too, as the primary id alone doesn't settle the type.
  const T* last = nullptr;
  for (const auto& l : dimension.peekLinkages(T::kPrimaryId))
    if (l->isKindOf(T::rxClass())) last = static_cast<const T*>(l.get());
  return last;
}

// One to be changed and stored; a new one where there is none.
template <class T>
OdSmartPtr<T> takeLast(const OdDgDimension& dimension) {
  // Starts with a fresh linkage, so the result is never null, unlike that of peekLast(). Changes
  // count once the caller hands it to replaceLinkage().
  OdSmartPtr<T> last = odNew<T>();
  for (const OdDgAttributeLinkagePtr& l : dimension.getLinkages(T::kPrimaryId))
    if (l->isKindOf(T::rxClass())) last = l;
  return last;
}

// A flag's number holds its word above the low five bits and its bit within them: 37 is bit 5 of
// word 1.
Info::Option wordOf(OdDgDimInfoFlag f) { return Info::Option(f >> 5); }
int bitOf(OdDgDimInfoFlag f) { return f & 31; }

// Scales and the text lift must be above zero, the elbow length may be zero, and other values are
// free. setInfoValue() drops what is refused without a word.
bool accepts(OdDgDimInfoValue v, double value) {
  switch (v) {
    case kDimFractionScale:
    case kDimInfoScale:
    case kDimInlineTextLift:
    case kDimNoteScale:
      return value > 0;
    case kDimLeaderElbowLength:
      return value >= 0;
    default:
      return true;
  }
}

}  // namespace

// Falls back to a shared empty linkage, so getters need no check for null. Don't hold the
// reference across a change of the linkages.
const Info& OdDgDimension::info() const {
  static const Info kEmpty;
  const Info* last = peekLast<Info>(*this);
  return last ? *last : kEmpty;
}

// The way by which flags, values and choices get into the info linkage: take the last one or a new
// one, let the caller change it, and put it back. If nothing is left in it, null is handed on
// instead of an empty linkage.
template <class Change>
void OdDgDimension::changeInfo(Change change) {
  // The parameter hides the method of the same name, hence "this->".
  this->change();
  const auto linkage = takeLast<Info>(*this);
  // Must be read before the change runs, which may leave the word without bits.
  const bool hadWordB = linkage->has(Info::kWordB);
  change(*linkage);
  // To a note, a word of nothing but zeros tells another orientation than none at all.
  if (hadWordB && getDimensionType() == kNote) linkage->setHas(Info::kWordB, true);
  replaceLinkage(linkage->isEmpty() ? nullptr : linkage.get());
}

// Brings the record into a form fit for storing: versions below 6 become 11, and the top bit of
// the flags is cleared. Several info linkages shrink to the last, the one that the getters have
// been answering from all along.
void OdDgDimension::prepareRecordOwn(OdDgFiler::Kind) {
  if (recordVersion_ < 6) recordVersion_ = 11;
  flags_.word &= 0x7FFFFFFF;
  int count = 0;
  for (const auto& l : peekLinkages(Info::kPrimaryId)) count += l->isKindOf(Info::rxClass());
  if (count > 1) replaceLinkage(takeLast<Info>(*this).get());
}

// --- flags, values and choices

bool OdDgDimension::getInfoFlag(OdDgDimInfoFlag f) const {
  return info().getFlag(wordOf(f), bitOf(f));
}

void OdDgDimension::setInfoFlag(OdDgDimInfoFlag f, bool on) {
  change();
  // A flag that already reads as wanted leaves the linkages alone, so clearing one on a dimension
  // without an info linkage need not bring a new linkage.
  if (getInfoFlag(f) != on) changeInfo([=](Info& l) { l.setFlag(wordOf(f), bitOf(f), on); });
}

bool OdDgDimension::hasInfoValue(OdDgDimInfoValue v) const { return info().has(v); }
double OdDgDimension::getInfoValue(OdDgDimInfoValue v) const { return info().get(v); }

// Leaves the caller's value untouched if none is stored, so a default can be put there beforehand.
bool OdDgDimension::findInfoValue(OdDgDimInfoValue v, double& value) const {
  if (hasInfoValue(v)) value = getInfoValue(v);
  return hasInfoValue(v);
}

void OdDgDimension::setInfoValue(OdDgDimInfoValue v, double value) {
  change();
  // A scale that reads as 1, stored or not, needn't be stored as 1 again.
  const bool isUsualScale = value == 1 && getInfoValue(v) == 1;
  if (accepts(v, value) && !isUsualScale) changeInfo([=](Info& l) { l.set(v, value); });
}

// Takes 0 to last. Anything outside is ignored, and so is the choice that already stands.
void OdDgDimension::setChoice(Info::Choice choice, int value, int last) {
  change();
  if (value < 0 || value > last || info().getChoice(choice) == value) return;
  changeInfo([=](Info& l) {
    l.setChoice(choice, value);
    // Keeps the word in place even if the new choice is 0 and sets no bit in it; changeInfo() by
    // itself keeps it just where it was there before.
    if (choice == Info::kNoteOrientation) l.setHas(Info::kWordB, true);
  });
}

// --- texts

int OdDgDimension::getTextLocation() const {
  const int stored = info().getChoice(Info::kTextLocation);
  // A stored 1 leaves the decision to the flag: 0 with kDimTextInLine, 1 without. Other stored
  // values count as they are.
  return stored != 1 ? stored : !getFlag(kDimTextInLine);
}

// Anything outside 1 to 3 means in line, which is stored as choice 1 with the flag on and read
// back as 0. A location of 2 is stored as 2 with the flag off.
void OdDgDimension::setTextLocation(int location) {
  constexpr int kLast = 3;
  const bool isInLine = location < 1 || location > kLast;
  setChoice(Info::kTextLocation, isInLine ? 1 : location, kLast);
  setFlag(kDimTextInLine, isInLine);
}

// They are the linkage's values 0 and 1.
std::optional<uint32_t> OdDgDimension::getToleranceAccuracy(bool secondary) const {
  if (!info().has(secondary)) return {};
  return info().getWord(secondary);
}

void OdDgDimension::setToleranceAccuracy(bool secondary, uint32_t accuracy) {
  changeInfo([=](Info& l) { l.set(secondary, accuracy); });
}

// Cuts the stored word to its low 16 bits and leaves the argument alone if there is none.
static bool giveIfFound(std::optional<uint32_t> found, uint16_t& accuracy) {
  if (found) accuracy = uint16_t(*found);
  return found.has_value();
}

bool OdDgDimension::getInfoWordA(uint16_t& accuracy) const {
  return giveIfFound(getToleranceAccuracy(false), accuracy);
}

bool OdDgDimension::getInfoWordB(uint16_t& accuracy) const {
  return giveIfFound(getToleranceAccuracy(true), accuracy);
}

std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>> OdDgDimension::getTextItems(
    uint32_t segment) const {
  std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>> items;
  // Other linkages share this primary id, so the cast sorts them out. A segment may have several
  // items, which keep the order of the linkages.
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDimensionLinkage::kPrimaryId))
    if (const auto item = OdDgDimensionTextItemLinkage::cast(l);
        item && item->getSegmentNumber() == segment)
      items.push_back(item);
  return items;
}

OdDgTextStyleTableRecordPtr OdDgDimension::getTextStyleOverride() const {
  // Settings in a linkage win over the table's entry. With neither a linkage nor a database the
  // result is null.
  if (const auto* settings = peekLast<OdDgDimensionTextStyleDataLinkage>(*this))
    return settings->createTextStyle(database());
  return database() ? database()->getTextStyleTable()->openRecord(textStyleEntryId_) : nullptr;
}

// --- notes

int OdDgDimension::getNoteFrameType() const {
  // A choice of 0 leaves it to the older place in the flags, where codes 2 to 4 stand for types 1
  // to 3; other codes give 0.
  if (const int type = info().getChoice(Info::kNoteFrame)) return type;
  const int code = int(getExtraFlag(kDimNoteFrame));
  return code >= 2 && code <= 4 ? code - 1 : 0;
}

int OdDgDimension::getNoteLeftAttachment() const {
  // The 2 stands in only where the info is wholly empty. As soon as it holds anything, the stored
  // choice counts, even a 0.
  return info().isEmpty() ? 2 : info().getChoice(Info::kNoteLeftAttachment);
}

int OdDgDimension::getNoteRightAttachment() const {
  return info().isEmpty() ? 2 : info().getChoice(Info::kNoteRightAttachment);
}

// --- angles and lengths

double OdDgDimension::getOverallAngle() const {
  const auto* overall = peekLast<OdDgDimensionOverallLinkage>(*this);
  // Without a stored angle it is a right angle.
  return overall && overall->has(kOverallAngle) ? overall->get(kOverallAngle) : kPi / 2;
}

void OdDgDimension::setOverallAngle(double angle) {
  const auto overall = takeLast<OdDgDimensionOverallLinkage>(*this);
  overall->set(kOverallAngle, angle);
  replaceLinkage(overall.get());
}

// Climbs from owner to owner, through any cells around the dimension, until a model turns up. If
// the chain ends in a shared cell definition the factor is 1; otherwise the active model answers,
// and the result is empty if there is none.
std::optional<double> OdDgDimension::uorsPerModelUnit() const {
  OdDgElementPtr outermost = this;
  while (const OdDgElementPtr owner = outermost->ownerId().openElement()) {
    if (const auto model = OdDgModel::cast(owner)) return model->convertWorkingUnitsToUORs(1);
    outermost = owner;
  }
  if (outermost->getElementType() == OdDgType::kSharedCellDefinition) return 1;
  const auto active = database() ? database()->getActiveModelId().open<OdDgModel>() : nullptr;
  if (!active) return {};
  return active->convertWorkingUnitsToUORs(1);
}

double OdDgDimension::uorsPerStoredLength() const {
  // Used just where no model can be found and the dimension has no owner; with an owner the factor
  // falls back to 1.
  constexpr double kWithoutOwner = 1e10;
  return uorsPerModelUnit().value_or(ownerId().isNull() ? kWithoutOwner : 1);
}

// Counts only if the value is stored and its flag is on; otherwise 0. It lies in UORs: 2500 at
// 1000 UORs to the unit gives 2.5.
double OdDgDimension::storedOrdinateValue() const {
  const bool counts = hasInfoValue(kDimOrdinateStart) && getInfoFlag(kDimHasOrdinateStart);
  return counts ? getInfoValue(kDimOrdinateStart) / uorsPerStoredLength() : 0;
}

void OdDgDimension::storeOrdinateValue(double value) {
  setInfoValue(kDimOrdinateStart, value * uorsPerStoredLength());
}

double OdDgDimension::getLeaderElbowLength() const {
  const bool counts = getInfoFlag(kDimHasLeaderElbow) && hasInfoValue(kDimLeaderElbowLength);
  return counts ? getInfoValue(kDimLeaderElbowLength) / uorsPerStoredLength() : 0;
}

// A length within the tolerance turns the elbow off and leaves the stored length as it was;
// getLeaderElbowLength() then gives 0 because of the flag.
void OdDgDimension::setLeaderElbowLength(double length) {
  if (length > kGeTol) setInfoValue(kDimLeaderElbowLength, length * uorsPerStoredLength());
  setInfoFlag(kDimHasLeaderElbow, length > kGeTol);
}
