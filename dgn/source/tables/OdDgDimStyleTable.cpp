/*
 * Keeps a dimension style as one block of 728 bytes and edits its settings in place, by byte
 * offset and bit range. What has no place there goes to linkages: names and labels to string
 * linkages, the settings of the text style to another, further settings through changeInfo to the
 * info linkage. Setters call prepareWrite before the bytes change, many of them by way of
 * setField. Some settings, such as the justification, are split between block and linkage, so
 * their getter and setter must change together.
 */
#include "dgn/source/tables/OdDgDimStyleTable.h"

#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDimensionTextLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

ODRX_DEFINE(OdDgDimStyleTableRecord)
ODRX_DEFINE(OdDgDimStyleTable)

namespace {

// Offsets in bytes. The 21 words that the constructor fills for the types of dimension take 156 to
// 239, the four units 480 to 575.
constexpr size_t kRecordSize = 728, kTemplates = 156, kUnits = 480;
constexpr int kUnitSize = 24;
// Keys of the string linkages with the units' labels, in the order of the index that unit and
// setUnit take: primary master, primary sub, secondary master, secondary sub.
constexpr uint32_t kUnitLabels[] = {19, 20, 22, 23};

// Where the symbols' fonts, characters and names are kept.
constexpr size_t kSymbolFonts[] = {56, 60, 64, 312, 432, 436, 68},
                 kSymbolChars[] = {72, 74, 76, 316, 440, 442, 78, 444};
constexpr uint32_t kSymbolNames[] = {24, 25, 27, 26, 28, 29};

// The lists differ in length: seven slots have a font, eight a character and six a name. Slot 7 is
// therefore good for a character but throws for a font.
template <class T, size_t n>
T at(const T (&places)[n], int slot) {
  if (slot < 0 || slot >= int(n)) throw OdError(eIllegalEntityType);  // has nothing of the kind
  return places[slot];
}

// The stored numbers in the order of their codes.
constexpr int kAngleMeasures[] = {0, 2, 3, 4},
              kAngleAccuracies[] = {136, 0, 129, 130, 132, 136, 144, 160};

}  // namespace

OdDgDimStyleTableRecord::OdDgDimStyleTableRecord() : record_(kRecordSize) {
  header_.set(CDGDispHeader::kComponent, true);
  record_.setAll<uint32_t>({{kPrimaryAccuracyAt, 0x8888},
                            {kGeneral, 0xD0},
                            {kDisplay, 0x60100008},
                            {kOverrides, 0x2000},
                            {kExtras, 8},
                            {kPrimaryAlt, 0x880000},
                            {kSecondaryAlt, 0x880000}});
  record_.set<uint16_t>(kAuxiliaryShortBAt, 1);
  record_.setAll<double>({{kTextHeightAt, 1},
                          {kToleranceTextScaleAt, 1},
                          {kExtensionOffsetAt, 0.5},
                          {kExtensionExtendAt, 0.5},
                          {kUnitScaleAt, 1},
                          {kTextGapAt, 3.5},
                          {kTextSpacingAAt, 0.5},
                          {kTextSpacingBAt, 0.5},
                          {kToleranceSpacingAAt, 0.5},
                          {kToleranceSpacingBAt, 0.5},
                          {kTerminatorWidthAt, 1},
                          {kTerminatorHeightAt, 0.5},
                          {kTextWidthAt, 1}});
  // Terminators and symbols of each type of dimension.
  constexpr uint32_t kTypes[] = {0xC00048, 0xC00090, 0xC00043, 0xC08048, 0xC00048, 0xC00048,
                                 0xC08048, 0xC08048, 0xC08048, 0xC08048, 0xC02048, 0xC0204A,
                                 0xC0124B, 0xC0124B, 0xC01249, 0xC01249, 0xC00048, 0xC00048,
                                 0xC00000, 0xC00000, 0xC00000};
  for (size_t i = 0; i < std::size(kTypes); ++i) record_.set(kTemplates + 4 * i, kTypes[i]);
  for (size_t i = 0; i < 4; ++i) setUnit(i, {1, 2, 1, 1, {}});
}

void OdDgDimStyleTableRecord::fields(OdDgFiler& f) {
  // The entry id lives in the base class but is filed as the first word of the block. It is put in
  // before the bytes are filed and taken out afterwards, so the same lines serve reading and
  // writing.
  record_.set(0, entryId_);
  f.bytes(record_.bytes, kRecordSize);
  entryId_ = record_.get<uint32_t>(0);
  const bool lacksJustification = !field(kGeneral, 5, 2);
  // The two bits from 5 on are both off here; turning bit 6 on makes their value 2.
  if (lacksJustification) record_.setBit(kGeneral, 6, true);  // centred
}

double OdDgDimStyleTableRecord::uorsPerUnitOf(const OdDgModel& model) {
  const auto usual =
      model.database() ? model.database()->getDefaultModelId().open<OdDgModel>() : nullptr;
  // Goes by way of metres: the first factor is the model's own, the second that of the default
  // model, or of the model itself if there is no other to ask. With millimetres and 1e6 UORs in a
  // metre it is 0.001 * 1e6 = 1000.
  return model.getUnitConversionFactor(model.getWorkingUnit(), kMeters) *
         (usual ? *usual : model).getUnitConversionFactor(kMeters, kUors);
}

// Just these six values grow with the factor; others, such as the extension offset, stay as they
// are.
void OdDgDimStyleTableRecord::scaleOwn(double factor) {
  for (size_t length : {kTextHeightAt, kLowerToleranceAt, kUpperToleranceAt,
                        kDimensionLineSpacingAt, kCenterMarkSizeAt, kTextWidthAt})
    record_.set(length, record_.get<double>(length) * factor);
}

void OdDgDimStyleTableRecord::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgTableRecord::copySymbologyTo(v);
  // The visitor takes the entry id by reference and may change it, so it gets a local copy, which
  // is then written back to the block.
  const auto visit = [&](size_t place, void (OdDgReferenceVisitor::*kind)(uint32_t&)) {
    auto entryId = record_.get<uint32_t>(place);
    (v.*kind)(entryId);
    record_.set(place, entryId);
  };
  // This reference and the text style are passed over when they are 0; the ones further down are
  // visited whatever they hold.
  if (getReferencedStyleEntryId())
    visit(kReferencedStyleEntryIdAt, &OdDgReferenceVisitor::dimStyle);
  if (getTextStyleEntryId()) visit(kTextStyle, &OdDgReferenceVisitor::textStyle);
  visit(kLevelEntryIdAt, &OdDgReferenceVisitor::level);
  visit(kTextFontAt, &OdDgReferenceVisitor::font);
  for (size_t font : kSymbolFonts) visit(font, &OdDgReferenceVisitor::font);
  for (size_t style : {kDimensionLineStyleAt, kExtensionLineStyleAt, kTerminatorLineStyleAt})
    visit(style, &OdDgReferenceVisitor::lineStyle);
  for (size_t color :
       {kDimensionColorAt, kTextColorAt, kExtensionLineColorAt, kTerminatorLineColorAt})
    visit(color, &OdDgReferenceVisitor::color);
}

// --- fields of the record

void OdDgDimStyleTableRecord::setField(size_t at, int first, int bits, int value) {
  // Only the masked bits change: with first 5 and two bits the mask is 0x60, and 3 turns both on.
  // A value too large is cut, not refused, so callers test it first. The width must stay below 32,
  // or the shift is undefined.
  prepareWrite();
  const uint32_t mask = ((1u << bits) - 1) << first;
  record_.set(at, (record_.get<uint32_t>(at) & ~mask) | (uint32_t(value) << first & mask));
}

size_t OdDgDimStyleTableRecord::templateAt(int type) {
  // The words aren't in the order of the types: type 12 has place 12, type 13 place 14 and type 17
  // place 11, which is byte 156 + 44 = 200. Types 50 and 51 share place 9 with type 10, 52 and 53
  // have 19 and 20, and any other number ends at 21.
  constexpr size_t kPlaces[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 15, 16, 17, 11, 13, 18};
  const size_t place = type >= 1 && type <= 19    ? kPlaces[type - 1]
                       : type == 50 || type == 51 ? 9
                       : type == 52 || type == 53 ? size_t(type) - 33
                                                  : 21;
  return kTemplates + 4 * place;
}

size_t OdDgDimStyleTableRecord::unitAt(size_t i) { return kUnits + kUnitSize * i; }

OdDgModelUnitDescription OdDgDimStyleTableRecord::unit(size_t i) const {
  // A unit takes 24 bytes: a word of bits, then from byte 8 the numerator and from 16 the
  // denominator. The label isn't among them.
  const size_t place = unitAt(i);
  const uint32_t word = record_.get<uint32_t>(place);
  return {(word & 7) == 1, int32_t(word >> 3 & 7), record_.get<double>(place + 8),
          record_.get<double>(place + 16), getStringLinkage(kUnitLabels[i])};
}

void OdDgDimStyleTableRecord::setUnit(size_t i, const OdDgModelUnitDescription& u) {
  const size_t place = unitAt(i);
  // Base 1 and system 2 give 1 | 2 << 3 = 17, from which unit gets both back. A base other than 1
  // comes back as 0.
  setField(place, 0, 6, (u.base == 1) | (u.system & 7) << 3);
  record_.setAll<double>({{place + 8, u.numerator}, {place + 16, u.denominator}});
  setStringLinkage(kUnitLabels[i], u.label);
}

void OdDgDimStyleTableRecord::setThreshold(size_t place, double value) {
  prepareWrite();
  // Stored as whole ten-thousandths: 2.5 becomes 25000. The negated comparison also sends NaN to
  // 0, and what is too large becomes the highest count, since converting such a double would be
  // undefined.
  const double counts = value * 1e4;
  record_.set(place, !(counts > 0) ? 0 : counts < UINT32_MAX ? uint32_t(counts) : UINT32_MAX);
}

void OdDgDimStyleTableRecord::setSecondaryUnitsPresentFlag(bool on) {
  // The flag is stored in two places that have to agree, though the getter reads only this one.
  setField(kOptions, 9, 1, on);
  setField(kOverrides, 4, 1, on);
}

int OdDgDimStyleTableRecord::getAngleMeasure() const {
  return kAngleMeasures[field(kAngles, 0, 2)];
}

void OdDgDimStyleTableRecord::setAngleMeasure(int code) {
  // Codes 0 and 1 both become index 0, so 1 is read back as 0; 2, 3 and 4 become 1, 2 and 3.
  if (code >= 0 && code <= 4) setField(kAngles, 0, 2, std::max(code - 1, 0));
}

int OdDgDimStyleTableRecord::getAngleAccuracy() const {
  return kAngleAccuracies[field(kAngles, 8, 3)];
}

void OdDgDimStyleTableRecord::setAngleAccuracy(int code) {
  // 136 is listed twice, and the search stops at the first. A stored 5 thus turns into 0 when its
  // own code is set again, and still reads as 136.
  const auto* known = std::find(std::begin(kAngleAccuracies), std::end(kAngleAccuracies), code);
  if (known != std::end(kAngleAccuracies)) setField(kAngles, 8, 3, int(known - kAngleAccuracies));
}

int OdDgDimStyleTableRecord::getPlacementMode() const {
  // Flags that are equal, both off or both on, count as mode 0.
  return getPlacementModeAFlag() == getPlacementModeCFlag() ? 0 : getPlacementModeAFlag() ? 2 : 1;
}

void OdDgDimStyleTableRecord::setPlacementMode(int mode) {
  if (mode < 0 || mode > 2) return;
  setPlacementModeCFlag(mode == 1);
  setPlacementModeAFlag(mode == 2);
}

// --- symbols

uint32_t OdDgDimStyleTableRecord::symbolFont(int slot) const {
  return record_.get<uint32_t>(at(kSymbolFonts, slot));
}

void OdDgDimStyleTableRecord::setSymbolFont(int slot, uint32_t font) {
  prepareWrite();
  record_.set(at(kSymbolFonts, slot), font);
}

uint16_t OdDgDimStyleTableRecord::symbolChar(int slot) const {
  return record_.get<uint16_t>(at(kSymbolChars, slot));
}

void OdDgDimStyleTableRecord::setSymbolChar(int slot, uint16_t character) {
  prepareWrite();
  record_.set(at(kSymbolChars, slot), character);
}

OdString OdDgDimStyleTableRecord::symbolName(int slot) const {
  return getStringLinkage(at(kSymbolNames, slot));
}

void OdDgDimStyleTableRecord::setSymbolName(int slot, const OdString& name) {
  setStringLinkage(at(kSymbolNames, slot), name);
}

void OdDgDimStyleTableRecord::setSymbolKindSet(int slot, int kind) {
  // Kinds 1 to 3 all turn the four bits on, so which of them it was is lost. CDGDimSymbol::setKind
  // writes the number itself, to the lower two bits.
  if (kind >= 0 && kind <= 3) setField(kSymbolKinds, 4 * slot, 4, kind ? 15 : 0);
}

// --- text

void OdDgDimStyleTableRecord::setTextStyleEntryId(uint32_t entryId) {
  prepareWrite();
  record_.set(kTextStyle, entryId);
  const auto style = OdDgDimensionTextStyleDataLinkage::takeTextStyle(*this, entryId);
  // The entry id stays set even if no text style was found for it; the two flags then keep their
  // values.
  if (!style) return;
  // The block has flags of its own for these two, which must follow the settings just taken over.
  const uint32_t flags = style->getSettings().textFlags;
  setUnderlineTextFlag(flags & TextStyleData::kUnderline);
  setStackedFractionsFlag(flags & TextStyleData::kStackedFractions);
}

OdDgTextStyleTableRecordPtr OdDgDimStyleTableRecord::getTextStyle() const {
  // Built from the settings in the linkage, not looked up in the table by entry id, so later
  // changes to that text style don't show.
  const auto settings = findLinkage<OdDgDimensionTextStyleDataLinkage>();
  return settings ? settings->createTextStyle(database()) : nullptr;
}

// --- settings that lie partly or wholly in the info linkage

template <class Change>
void OdDgDimStyleTableRecord::changeInfo(bool create, Change change) {
  prepareWrite();
  auto linkage = findLinkage<Info>();
  // Going back to a usual value needs no linkage where there is none.
  if (!linkage && !create) return;
  if (!linkage) linkage = odNew<Info>();
  change(*linkage);
  // A linkage that the change has emptied is passed on as null, so it isn't kept for nothing.
  replaceLinkage(linkage->isEmpty() ? nullptr : linkage.get());
}

double OdDgDimStyleTableRecord::infoReal(int number, double usual) const {
  const auto linkage = peekLinkage<Info>();
  return linkage && linkage->has(number) ? linkage->get(number) : usual;
}

void OdDgDimStyleTableRecord::setInfoReal(int number, double value, double usual) {
  // Zero makes no sense where something else is usual: with usual 1 it changes nothing. With usual
  // 0 it goes on and clears the stored number.
  const bool isNoScale = std::fabs(value) <= kGeTol && usual != 0;
  if (!isNoScale) setInfoDistance(number, value, usual);
}

void OdDgDimStyleTableRecord::setInfoDistance(int number, double value, double usual) {
  // A usual value is stored by its absence: the number is marked as not there, and infoReal falls
  // back to usual.
  const bool isUsual = std::fabs(value - usual) <= kGeTol;
  changeInfo(!isUsual, [=](Info& linkage) {
    if (!isUsual)
      linkage.set(number, value);
    else if (linkage.has(number))
      linkage.setHas(number, false);
  });
}

bool OdDgDimStyleTableRecord::infoFlag(Info::Option word, int bit) const {
  const auto linkage = peekLinkage<Info>();
  return linkage && linkage->getFlag(word, bit);
}

void OdDgDimStyleTableRecord::setInfoFlag(Info::Option word, int bit, bool on) {
  changeInfo(on, [=](Info& linkage) { linkage.setFlag(word, bit, on); });
}

int OdDgDimStyleTableRecord::infoChoice(Info::Choice choice, int usual) const {
  const auto linkage = peekLinkage<Info>();
  return linkage ? linkage->getChoice(choice) : usual;
}

void OdDgDimStyleTableRecord::setInfoChoice(Info::Choice choice, int value, int usual) {
  changeInfo(value != usual, [=](Info& linkage) { linkage.setChoice(choice, value); });
}

int OdDgDimStyleTableRecord::getTextJustification() const {
  // Two bits can't tell the four codes apart: 2 and 3 share the same bits, and flag 22 of the info
  // linkage decides between them.
  const int bits = field(kGeneral, 5, 2);
  return bits == 1 ? 1 : bits == 3 ? 4 : infoFlag(Info::kWordB, 22) ? 3 : 2;
}

void OdDgDimStyleTableRecord::setTextJustification(int code) {
  constexpr int kBits[] = {1, 2, 2, 3};
  if (code < 1 || code > 4) return;
  setField(kGeneral, 5, 2, kBits[code - 1]);
  // Set for every code, not just 3: a flag left on from before would make a new 2 read as 3.
  setInfoFlag(Info::kWordB, 22, code == 3);
}

int OdDgDimStyleTableRecord::getTextVerticalPlacement() const {
  // The inline flag comes first; the choice in the linkage counts only while it is off.
  return getTextInlineFlag() ? 0 : infoChoice(Info::kTextLocation, 1);
}

void OdDgDimStyleTableRecord::setTextVerticalPlacement(int code) {
  if (code < 0 || code > 3) return;
  setTextInlineFlag(!code);
  // Code 1 is what a style without the linkage reads as, so only 2 and 3 create one. Code 0 puts
  // an existing choice back to 1 and leaves the rest to the inline flag.
  changeInfo(code > 1,
             [code](Info& linkage) { linkage.setChoice(Info::kTextLocation, std::max(code, 1)); });
}

int OdDgDimStyleTableRecord::getOverrideField10() const {
  const int bits = field(kOverrides, 10, 2), more = bits == 3 ? infoChoice(Info::kBRange, 0) : 0;
  return more ? more : bits;
}

void OdDgDimStyleTableRecord::setOverrideField10(int value) {
  if (value < 0) return;
  // Values above 3 don't fit: 5 is stored as 3 here and as 5 in the linkage, where the getter
  // finds it. A plain 3 clears the linkage's number, or the old 5 would come back.
  setField(kOverrides, 10, 2, std::min(value, 3));
  changeInfo(value > 3,
             [value](Info& linkage) { linkage.setChoice(Info::kBRange, value > 3 ? value : 0); });
}

// Without a model there are 1e10 UORs in a unit.
double OdDgDimStyleTableRecord::getInfoLength() const { return infoReal(Info::kLength, 0) / 1e10; }

void OdDgDimStyleTableRecord::setInfoLength(double value) {
  // The test for zero comes before the scaling, because a negligible length times 1e10 might no
  // longer pass for zero.
  setInfoReal(Info::kLength, std::fabs(value) > kGeTol ? value * 1e10 : 0, 0);
}

// --- the table

void OdDgDimStyleTable::add(OdDgTableRecord* record, bool checkReferences) {
  // Done before the base class takes the record in, so a style that is refused leaves the table
  // unchanged. An entry id of 0 names no other style and passes.
  if (const auto style = checkReferences ? Record::cast(record) : nullptr)
    if (const uint32_t other = style->getReferencedStyleEntryId())
      if (getRecordIdByEntryId(other).isNull()) throw OdError(eInvalidInput);
  OdDgTable::add(record);
}
