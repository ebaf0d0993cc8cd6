/*
 * Works out how an element finally looks from its own values, the cell around it, its level and
 * the view. Colour, weight and line style go through one function, resolve, and then each gets a
 * last step of its own. Cell, Instance and Reference objects change the context while they live
 * and put back what they found, so they must end in the reverse order of their creation. During a
 * Reference, database and view are those of the referenced design.
 */
#include "dgn/source/db/OdGiContextForDgDatabase.h"

#include "dgn/source/OdDgLimits.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "kit/graphics/OdGiTextStyle.h"

ODRX_DEFINE(OdGiContextForDgDatabase)

OdGiDrawablePtr OdGiContextForDgDatabase::openDrawable(OdGiId id) {
  return OdDgElementId::from(id).openElement();
}

// The view's design is held apart from database_, because a Reference exchanges the latter while
// the view stays where it is.
void OdGiContextForDgDatabase::setView(OdDgElementId view) {
  view_ = view;
  viewDatabase_ = view.database();
}

// In a reference its own view is the answer, even when that is null. Otherwise standInView goes
// before the stored id, which is opened only while its design is alive; mode matters in that last
// case alone.
OdDgViewPtr OdGiContextForDgDatabase::openView(OdDgOpenMode mode) const {
  if (reference_) return reference_->view;
  if (standInView) return standInView;
  return viewDatabase_ ? view_.open<OdDgView>(mode) : nullptr;
}

bool OdGiContextForDgDatabase::showsPatterns() const {
  const OdDgViewPtr view = openView();
  return patternsShown.value_or(!view || view->getShowPatternsFlag());
}

OdDgElementId OdGiContextForDgDatabase::findMaterial(const OdString& name) const {
  const OdDgElementPtr table =
      database_ ? database_->openTable(OdDgType::kTable, OdDgKind::kMaterials) : nullptr;
  return table && table->isKindOf(OdDgTable::rxClass())
             ? static_cast<OdDgTable&>(*table).getAt(name)
             : OdDgElementId();
}

OdGiTextStyle OdGiContextForDgDatabase::getDefaultTextStyle() const {
  OdGiTextStyle style;
  style.fileName = "CHAR_FAST_FONT";
  return style;
}

int OdGiContextForDgDatabase::getContextSetting(int kind) const {
  return kind >= 0 && kind < 3 ? settings_[kind] : 0;
}

// A value out of range leaves the setting as it was but is returned all the same: kind 2 with
// value 4 keeps the initial 3 and answers 4. Ask getContextSetting for what is really in force.
int OdGiContextForDgDatabase::setContextSetting(int kind, int value) {
  if (kind == 0) settings_[0] = value != 0;
  if (kind == 1 && value >= 0 && value < 5) settings_[1] = value;
  if (kind == 2 && value >= 0 && value < 6 && value != 4) settings_[2] = value;
  if (kind == 1 || kind == 2) return value;
  return kind ? kind - 2 : 0;
}

namespace {

// By cell, by level, and the level's part, for each of the three.
struct Kind {
  uint32_t byCell, byLevel;
  bool (OdDgLevelTableRecord::*isOverridden)() const;
  uint32_t (OdDgLevelTableRecord::*overriding)() const;
  uint32_t (OdDgLevelTableRecord::*ofElements)() const;
};
using Level = OdDgLevelTableRecord;
const Kind kColor = {kDgByCell, kDgByLevel, &Level::getUseOverrideColorFlag,
                     &Level::getOverrideColorIndex, &Level::getElementColorIndex};
const Kind kWeight = {kDgByCell, kDgByLevel, &Level::getUseOverrideLineWeightFlag,
                      &Level::getOverrideLineWeight, &Level::getElementLineWeight};
const Kind kStyle = {kDgLineStyleByCell, kDgLineStyleByLevel, &Level::getUseOverrideLineStyleFlag,
                     &Level::getOverrideLineStyleEntryId, &Level::getElementLineStyleEntryId};

const Kind& kindOf(uint32_t SymbologyRecord::*member) {
  return member == &SymbologyRecord::color        ? kColor
         : member == &SymbologyRecord::lineWeight ? kWeight
                                                  : kStyle;
}

}  // namespace

// The steps must stay in this order, since each can yield a marker for the next. The level's
// override replaces the value first, a value by cell then takes the cell's, and one by level takes
// the level's value for elements last. A weight by cell in a cell that is by level, on a level
// whose elements have 3, thus ends as 3.
uint32_t OdGiContextForDgDatabase::resolve(uint32_t SymbologyRecord::*member, uint32_t value,
                                           const OdDgLevelTableRecord* level,
                                           bool useLevelSymbology, bool& ok) const {
  const Kind& kind = kindOf(member);
  const OdDgViewPtr view = useLevelSymbology ? openView() : nullptr;
  const bool byView = view && view->getLevelSymbologyFlag();
  // A missing level is an error already here when the view wants level overrides, even if the
  // element has a plain value, as nobody can tell whether that would be replaced.
  ok = database_ && (level || !byView);
  if (!ok) return 0;
  if (byView && (level->*kind.isOverridden)()) value = (level->*kind.overriding)();
  if (value == kind.byCell) value = cell_.*member;
  if (value != kind.byLevel) return value;
  ok = level;
  return level ? (level->*kind.ofElements)() : 0;
}

// An index above 255 that the design doesn't know is cut to its low eight bits: 300 becomes 44.
OdCmColor odDgColor(const OdDgDatabase* database, uint32_t index) {
  return index > 255 && isValidColorIndex(database, index)
             ? getColorByIndex(database, index)
             : OdCmColor::fromValue(uint32_t(OdCmColor::kByDgnIndex) << 24 | (index & 255));
}

bool OdGiContextForDgDatabase::resolveColor(uint32_t color, OdCmColor& out,
                                            const OdDgLevelTableRecord* level,
                                            bool useLevelSymbology) const {
  bool ok = true;
  const uint32_t index = resolve(&SymbologyRecord::color, color, level, useLevelSymbology, ok);
  if (ok) out = odDgColor(database_.get(), index);
  return ok;
}

bool OdGiContextForDgDatabase::resolveLineWeight(uint32_t weight, uint32_t& out,
                                                 const OdDgLevelTableRecord* level,
                                                 bool applyViewWeightDisplay,
                                                 bool useLevelSymbology) const {
  bool ok = true;
  const uint32_t resolved =
      resolve(&SymbologyRecord::lineWeight, weight, level, useLevelSymbology, ok);
  if (!ok) return false;
  // The view can only turn weights to 0, after they are resolved, so a missing level still fails.
  // Without a view the weight stays.
  const OdDgViewPtr view = applyViewWeightDisplay && !weightsShown ? openView() : nullptr;
  out = view && !view->getShowLineWeightsFlag() ? 0 : resolved;
  return true;
}

bool OdGiContextForDgDatabase::resolveLineStyle(uint32_t style, uint32_t& out,
                                                const OdDgLevelTableRecord* level,
                                                bool useLevelSymbology) const {
  bool ok = true;
  const uint32_t resolved =
      resolve(&SymbologyRecord::lineStyle, style, level, useLevelSymbology, ok);
  if (!ok) return false;
  const OdDgViewPtr view = openView();
  // Solid display replaces the styles above 7 alone: 7 stays, 8 becomes 0.
  out = view && view->getSolidLineStylesFlag() && resolved > 7 ? 0 : resolved;
  return true;
}

// outer_ is a full copy, taken before anything is changed. If the outer cell has weight 4 and this
// one is by cell, its elements still get 4.
OdGiContextForDgDatabase::Cell::Cell(OdGiContextForDgDatabase& context, const SymbologyRecord& s)
    : context_(context), outer_(context.cell_) {
  if (s.color != kDgByCell) context.cell_.color = s.color;
  if (s.lineWeight != kDgByCell) context.cell_.lineWeight = s.lineWeight;
  if (s.lineStyle != kDgLineStyleByCell) context.cell_.lineStyle = s.lineStyle;
}

// The context keeps bare pointers to the attachment and to settings_, so the attachment must
// outlive this object. The old database is read before it is overwritten; with a null shown,
// nothing resolves until the reference ends.
OdGiContextForDgDatabase::Reference::Reference(OdGiContextForDgDatabase& context,
                                               const OdDgReferenceAttachmentHeader& attachment,
                                               OdDgDatabase* shown, Settings settings)
    : context_(context),
      database_(context.database_),
      settings_(std::move(settings)),
      outer_(context.reference_) {
  context.attachments_.push_back(&attachment);
  context.database_ = shown;
  context.reference_ = &settings_;
}

OdGiContextForDgDatabase::Reference::~Reference() {
  context_.attachments_.pop_back();
  context_.database_ = database_;
  context_.reference_ = outer_;
}

std::optional<double> OdGiContextForDgDatabase::lineStyleScale() const {
  if (!reference_) return {};
  return reference_->lineStyleScale;
}

// Null outside a reference and for a level that isn't listed, which hidesLevel takes as visible.
// The pointer leads into the settings of the current Reference and ends with it.
const OdDgShownLevel* OdGiContextForDgDatabase::findShownLevel(uint32_t entryId) const {
  if (!reference_) return nullptr;
  const auto found = reference_->levels.find(entryId);
  return found == reference_->levels.end() ? nullptr : &found->second;
}

bool OdGiContextForDgDatabase::hidesLevel(uint32_t entryId) const {
  const OdDgShownLevel* level = findShownLevel(entryId);
  return level && !level->isVisible;
}

// Counts draws, not depth: an outermost cell or reference sets the count to 0, each nested one
// adds 1, and nothing is taken off on the way back. The warning comes once, when the limit is met
// exactly; further nested calls are refused silently until the next outermost one.
bool OdGiContextForDgDatabase::mayDrawNested(bool isReference) {
  const bool isNested = isReference ? !attachments_.empty() : bool(instance_);
  int& count = isReference ? nestedReferences_ : nestedCells_;
  const int most = isReference ? OdDgLimits::kNestedReferences : OdDgLimits::kNestedCells;
  count = isNested ? count + 1 : 0;
  if (count == most && database_)
    database_->getHostAppServices().warning(
        "Cells or references that hold one another are cut short");
  return count < most;
}

OdGiContextForDgDatabase* dgContextFromTraits(const OdGiSubEntityTraits& traits) {
  OdGiContext* context = traits.context();
  return context && context->isKindOf(OdGiContextForDgDatabase::rxClass())
             ? static_cast<OdGiContextForDgDatabase*>(context)
             : nullptr;
}

// Weight 3 gives 56 and 31 gives 448. Results other than 0 are at least 35 and so pass unchanged
// through a second call, which lets widths already converted come in here too.
int dgnWeightToLineWeight(uint32_t weight) {
  constexpr int kThin[] = {0, 35, 48};
  return weight < 3 ? kThin[weight] : weight < 32 ? 14 * (int(weight) + 1) : int(weight);
}

// Undoes dgnWeightToLineWeight by rounding to steps of 14.1: 35 gives 1, 48 gives 2 and 448 gives
// 31.
uint32_t lineWeightToDgnWeight(int hundredths) {
  return hundredths ? uint32_t(int(std::floor(hundredths / 14.1 + 0.5)) - 1) : 0;
}
