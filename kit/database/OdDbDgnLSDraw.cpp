/*
 * Turns the line style definitions of line types into flat lists of dash components, and keeps
 * what single entities change about a style in their extended data. Two extension objects do this,
 * one attached to the class of line types and one to that of entities, from initApp until
 * uninitApp. For a line type, a builder walks the tree of components from the definition's root
 * and fills a cache, which is then passed to the traits. For an entity, a bit mask comes first and
 * then one number for each option that has a value, so writing and reading depend on the same
 * order.
 */
#include "kit/database/OdDbDgnLSDraw.h"

#include <set>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbRecords.h"
#include "kit/runtime/OdLimits.h"

ODRX_DEFINE(OdDbDgnLSPE)
ODRX_DEFINE(OdDbDgnLSModifiersPE)

namespace {

using Component = OdGiDgLinetypeComponent;
using Stroke = OdGiDgLinetypeStroke;

uint32_t flagIf(bool isSet, uint32_t flag) { return isSet ? flag : 0; }

// Several of these bits say the opposite of their field: kPlacementBit10, kNotClipped and
// kNotStretched are set when the field is false. The result also takes part in choosing the stroke
// in appendPointComponent.
uint32_t symbolFlagsOf(const OdDbLSPointSymbolInfo& info) {
  return flagIf(info.placementKind == info.kNotTurned, Stroke::kNotTurned) |
         flagIf(info.placementKind == info.kUpright, Stroke::kUpright) |
         flagIf(!info.placementFlag0, Stroke::kPlacementBit10) |
         flagIf(!info.isClipped, Stroke::kNotClipped) |
         flagIf(!info.isStretched, Stroke::kNotStretched) |
         flagIf(info.placementFlag3, Stroke::kPlacementBit11) |
         flagIf(info.hasOwnColor, Stroke::kOwnColor) |
         flagIf(info.hasOwnWeight, Stroke::kOwnWeight) |
         flagIf(info.vertexMask & info.kOrigin, Stroke::kAtOrigin) |
         flagIf(info.vertexMask & info.kVertices, Stroke::kAtVertices) |
         flagIf(info.vertexMask & info.kEnd, Stroke::kAtEnd);
}

class DgnLSPatternBuilder {
 public:
  DgnLSPatternBuilder(const OdDbLSDefinition& definition, std::vector<Component>& components)
      : components_(components) {
    // A style scale of about zero counts as 1: with a unit scale of 10, style scales of 0 and 2
    // give 10 and 20. The unit scale itself may still be zero, which is why appendPointComponent
    // tests scale_ before it divides.
    const bool isScaled = std::fabs(definition.styleScale()) > kGeTol;
    scale_ = definition.unitScale() * (isScaled ? definition.styleScale() : 1);
  }

  // False for what isn't drawn.
  bool appendComponent(OdDbObjectId id, double offset, size_t depth = 0) {
    // An id that leads to no component ends in false. Offsets go down the tree unscaled and are
    // multiplied by scale_ once, when a component is stored: offsets of 2 and 3 on two levels with
    // a scale of 10 give 50.
    const auto* component = id.get<OdDbLSComponent>();
    switch (component ? component->componentType() : 0) {
      case OdDbLSComponent::kCompound:
        return appendCompound(id.get<OdDbLSCompoundComponent>(), offset, depth);
      case OdDbLSComponent::kStrokePattern:
        return appendStrokePattern(id.get<OdDbLSStrokePatternComponent>(), offset, scale_,
                                   Stroke::kDash);
      case OdDbLSComponent::kPoint:
        return appendPointComponent(id.get<OdDbLSPointComponent>(), offset);
      case OdDbLSComponent::kInternal:
        return appendInternal(id.get<OdDbLSInternalComponent>(), offset);
      default:
        return false;
    }
  }

 private:
  // The single stroke keeps its default values. This stands in for patterns without strokes,
  // internal components without a line code, and parts of compounds that can't be drawn.
  bool appendContinuous(double offset) {
    Component& c = components_.emplace_back();
    c.offset = offset * scale_;
    c.strokes.emplace_back();
    return true;
  }

  // The parameter scale applies to lengths and widths only, while the offset takes scale_ in
  // either case; appendInternal relies on this to leave its strokes unscaled. The parameter dash
  // is the flag that dashes get, which differs for the base pattern of a point component.
  bool appendStrokePattern(const OdDbLSStrokePatternComponent* from, double offset, double scale,
                           uint32_t dash) {
    if (!from) return false;
    if (!from->strokeCount()) return appendContinuous(offset);
    Component& c = components_.emplace_back();
    for (size_t i = 0; i < from->strokeCount(); ++i) {
      const OdDbLSStroke& stroke = from->stroke(i);
      Stroke& s = c.strokes.emplace_back();
      // Equal widths set neither kMayGrow nor kMayShrink; a stroke from 0.5 to 1 sets the first.
      // The two mode bits are set when their fields are false.
      s.flags = flagIf(stroke.isDash, dash) | flagIf(stroke.followsCurve, s.kChord) |
                flagIf(stroke.isStretchable, s.kStretchable) |
                flagIf(!stroke.strokeFlag3, s.kModeBit3) |
                flagIf(!stroke.strokeFlag4, s.kModeBit4) |
                flagIf(stroke.startWidth < stroke.endWidth, s.kMayGrow) |
                flagIf(stroke.startWidth > stroke.endWidth, s.kMayShrink);
      s.length = stroke.length * scale;
      s.startWidth = stroke.startWidth * scale;
      s.endWidth = stroke.endWidth * scale;
      s.widthMode = stroke.widthMode;
      s.capMode = stroke.capMode;
    }
    // One field holds either a distance or a fraction, and kPhaseIsFraction below tells which. In
    // other modes it keeps its default.
    if (from->phaseMode() == from->kDistance) c.phase = from->phase();
    if (from->phaseMode() == from->kFraction) c.phase = from->phaseFraction();
    c.flags = flagIf(from->phaseMode() == from->kFraction, c.kPhaseIsFraction) |
              flagIf(from->phaseMode() == from->kCentered, c.kCentered) |
              flagIf(from->segmentMode(), c.kRestartAtVertices) |
              flagIf(from->iterationLimit(), c.kLimitIterations);
    c.maxIterations = from->maxIterations();
    c.offset = offset * scale_;
    return true;
  }

  bool appendInternal(const OdDbLSInternalComponent* internal, double offset) {
    if (!internal) return false;
    if (!internal->effectiveLineCode()) return appendContinuous(offset);
    // The result can be ignored: the pointer isn't null here, so a component is added even if
    // there are no strokes, and back() is that new component.
    appendStrokePattern(internal, offset, 1, Stroke::kDash);
    components_.back().flags |= Component::kIgnoreModifiers | Component::kSizedByField;
    return true;
  }

  bool appendPointComponent(const OdDbLSPointComponent* point, double offset) {
    const auto* base =
        point ? point->strokeComponentId().get<OdDbLSStrokePatternComponent>() : nullptr;
    // This also covers a null point, since base is null then, so point can be used freely below.
    if (!appendStrokePattern(base, offset, scale_, Stroke::kBaseDash)) return false;
    components_.back().addLinePlaces();
    for (size_t i = 0; i < point->symbolCount(); ++i) {
      const OdDbLSPointSymbolInfo& info = point->symbol(i);
      const auto* symbol = info.symbolComponentId.get<OdDbLSSymbolComponent>();
      const uint32_t flags = symbolFlagsOf(info);
      Stroke* stroke = components_.back().strokeOfSymbol(flags, size_t(info.strokeIndex));
      // A symbol without its component or without a stroke to sit on is passed over, and the
      // others are still placed. A stroke has room for one symbol, so a later symbol that gets the
      // same stroke overwrites the earlier one.
      if (!symbol || !stroke) continue;
      Stroke::Symbol& s = stroke->symbol;
      s.flags = flags;
      s.id = symbol->blockId().stub();
      s.strokeMode = info.strokeMode;
      s.angle = info.angle;
      s.offset = OdGeVector2d(info.offsetX, info.offsetY) * scale_;
      // Moves the symbol by one unit of the definition, after scaling: with a scale of 10 an x
      // offset of 0.5 becomes 5 and then 15.
      if (s.flags & Stroke::kAtEnd) s.offset.x += scale_;
      // The inverse of the pattern's scale, so 4 gives 0.25. With a scale of about zero the
      // default stays, which avoids a division by zero.
      if (std::fabs(scale_) > kGeTol) s.scale = 1 / scale_;
    }
    return true;
  }

  // Each compound is drawn once: it may be a part of itself.
  bool appendCompound(const OdDbLSCompoundComponent* compound, double offset, size_t depth) {
    if (!compound) return false;
    // True here means that nothing has to take the compound's place; false would make the caller
    // draw a continuous line for it. The depth is tested first, so a compound that is refused for
    // its depth isn't noted in known_ and can still be drawn when it is met again higher up.
    if (depth >= OdLimits::kLinetypeCompoundDepth || !known_.insert(compound).second) return true;
    for (size_t i = 0; i < compound->componentCount(); ++i) {
      // Tested before each part on every level, and a part that isn't a compound adds one
      // component at most, so nested compounds can't pass the limit together.
      if (components_.size() >= OdLimits::kLinetypeComponents) break;
      if (!appendComponent(compound->componentIdAt(i), offset + compound->offsetAt(i), depth + 1))
        appendContinuous(offset);
    }
    return true;
  }

  std::vector<Component>& components_;
  // Filled for the builder's whole life and never cleared, so a builder is good for one walk from
  // one root.
  std::set<const OdDbLSCompoundComponent*> known_;
  double scale_;
};

struct OdDbDgnLSDraw : OdDbDgnLSPE {
  bool hasDgnLineStyle(const OdDbLinetypeTableRecord& linetype) const override {
    return findLineStyleDefinition(linetype);
  }

  // There are three outcomes for a line type with a definition. Traits that can't take components
  // just get the flag, and no pattern is built. Other traits get the components from a fresh
  // cache. If the definition leads to nothing drawable, the cache is null and the line is flagged
  // as continuous instead; the answer is still true, because the line type does have a definition.
  bool setAttributes(const OdDbLinetypeTableRecord& linetype, uint32_t& flags,
                     OdGiSubEntityTraits& traits) const override {
    if (!hasDgnLineStyle(linetype)) return false;
    if (!OdGiDgLinetypeTraits::cast(&traits))
      flags |= kOdGiDgnLineStyle;
    else if (!setAttributesFromCache(createDrawCache(linetype), flags, traits))
      flags |= kOdGiLinetypeContinuous;
    return true;
  }

  // The builder writes straight into the cache's vector. If the root can't be drawn, the cache is
  // dropped and null returned, which setAttributes turns into a continuous line.
  OdSmartPtr<OdDbDgnLSDrawCache> createDrawCache(
      const OdDbLinetypeTableRecord& linetype) const override {
    const OdDbLSDefinition* definition = findLineStyleDefinition(linetype);
    if (!definition) return nullptr;
    const auto cache = odNew<OdDbDgnLSDrawCache>();
    DgnLSPatternBuilder builder(*definition, cache->components);
    return builder.appendComponent(definition->componentId(), 0) ? cache : nullptr;
  }

  // A null cache leaves flags and traits untouched, so the caller can still choose another way to
  // draw. Traits of another kind get the flag alone.
  bool setAttributesFromCache(const OdDbDgnLSDrawCache* cache, uint32_t& flags,
                              OdGiSubEntityTraits& traits) const override {
    if (!cache) return false;
    flags |= kOdGiDgnLineStyle;
    if (const auto whole = OdGiDgLinetypeTraits::cast(&traits)) {
      flags |= kOdGiLinetypeFilledTraits;
      whole->setComponents(cache->components);
      whole->setPatternLength(cache->patternLength);
    }
    return true;
  }
};

// --- extended data

constexpr char kApplication[] = "ACAD_DGNLS";

// The data are a chain of 1001 with the application's name, 1071 with the option bits, and a 1040
// for each set bit that has a value, from the lowest bit up. The base OdGiDgLineStyleOptions
// supplies the option names.
struct OdDbDgnLSXData : OdDbDgnLSModifiersPE, OdGiDgLineStyleOptions {
  static bool isValidModifierFlags(uint32_t options);
  bool hasModifiers(const OdDbEntity& entity) const override;
  OdSmartPtr<OdGiDgLineStyleModifiers> getModifiers(const OdDbEntity& entity,
                                                    double* scale) const override;
  bool applyModifiers(const OdDbEntity& entity, OdGiSubEntityTraits& traits) const override;
  bool setModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers& m,
                    double scale) const override;
  bool removeModifiers(OdDbEntity& entity) const override;
};

// Used before writing and after reading, so both sides accept the same masks. An empty mask is
// refused, which is how setModifiers finds that there is nothing to store.
bool OdDbDgnLSXData::isValidModifierFlags(uint32_t options) {
  // At most one kind of shift may be set. Subtracting 1 and masking clears the lowest set bit, so
  // the test below leaves something only if two or more are set: 0110 & 0101 is 0100, but 0100 &
  // 0011 is 0.
  const uint32_t shifts = options & (kShift | kFraction | kCentered);
  // Bits 8 to 12 and 14 to 29 have to be clear. An end width is accepted only together with a
  // start width.
  const bool isKnown = !(options & 0x3FFFDF00), hasStart = options & kStartWidth;
  return options && isKnown && (hasStart || !(options & kEndWidth)) && !(shifts & (shifts - 1));
}

// Tells only that data exist. They may be damaged or hold just a scale, and then getModifiers
// still gives null.
bool OdDbDgnLSXData::hasModifiers(const OdDbEntity& entity) const {
  return !entity.xData(kApplication).isNull();
}

OdSmartPtr<OdGiDgLineStyleModifiers> OdDbDgnLSXData::getModifiers(const OdDbEntity& entity,
                                                                  double* scale) const {
  OdResBufPtr item = entity.xData(kApplication);
  // Steps on first and then tests, so the first call passes over the 1001 item with the name. Past
  // the end of the chain it keeps answering false.
  const auto next = [&item](int code) {
    item = item ? item->next() : nullptr;
    return item && item->restype() == code;
  };
  if (!next(1071)) return nullptr;
  const uint32_t options = uint32_t(item->getInt());
  if (!isValidModifierFlags(options)) return nullptr;
  // The first value is the scale, which is 1 when it isn't stored; the others start at 0.
  double values[kOptionsWithValues] = {1};
  for (int i = 0; i < kOptionsWithValues; ++i) {
    // The bit's number is also the index: if bits 0 and 3 are set, two numbers are read, into
    // values[0] and values[3]. A missing number or one of another type makes the whole data
    // invalid.
    if (!(options & 1u << i)) continue;
    if (!next(1040)) return nullptr;
    values[i] = item->getDouble();
  }
  // After the last value only the end or the data of another application may follow.
  if (item->next() && item->next()->restype() != 1001) return nullptr;
  // Set before the next test, so a caller learns the scale even when null is returned because
  // there is nothing else. When the data are missing or damaged it isn't touched, so callers
  // should initialize it.
  if (scale) *scale = values[0];
  if (options == kScale) return nullptr;

  const auto modifiers = odNew<OdGiDgLineStyleModifiers>();
  // An option that isn't set gives an empty optional, which keeps it apart from a stored value of
  // 0.
  const auto valueOf = [&](Option option, int i, double divisor = 1) {
    return options & option ? std::optional<double>(values[i] / divisor) : std::nullopt;
  };
  modifiers->absoluteWidths = options & kAbsoluteWidths;
  // Relative widths are stored multiplied by the scale, and this undoes it: a stored 6 with a
  // scale of 2 is a width of 3. A scale of about zero is not divided by.
  const bool isScaled = !modifiers->absoluteWidths && std::fabs(values[0]) > kGeTol;
  modifiers->dashScale = valueOf(kDashScale, 1);
  modifiers->gapScale = valueOf(kGapScale, 2);
  modifiers->startWidth = valueOf(kStartWidth, 3, isScaled ? values[0] : 1);
  modifiers->endWidth = valueOf(kEndWidth, 4, isScaled ? values[0] : 1);
  modifiers->shiftMode = options & kShift      ? modifiers->kDistance
                         : options & kFraction ? modifiers->kFraction
                         : options & kCentered ? modifiers->kCentered
                                               : modifiers->kNoShift;
  modifiers->shift = values[options & kFraction ? 6 : 5];
  modifiers->cornerMode = options & kCorner1 ? 1 : options & kCorner2 ? 2 : 0;
  return modifiers;
}

bool OdDbDgnLSXData::setModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers& m,
                                  double scale) const {
  uint32_t options = 0;
  std::vector<double> values;
  // The mask doesn't record the order of the values, so the calls below have to go from the lowest
  // bit to the highest, as getModifiers reads them.
  const auto store = [&](Option option, double value) {
    options |= option;
    values.push_back(value);
  };
  const double widthScale = m.absoluteWidths ? 1 : scale;
  // A scale of 1 isn't stored, since getModifiers assumes it. Without any other option the mask
  // then stays empty and the call fails below.
  if (std::fabs(scale - 1) > kGeTol) store(kScale, scale);
  if (m.dashScale) store(kDashScale, *m.dashScale);
  if (m.gapScale) store(kGapScale, *m.gapScale);
  if (m.startWidth) store(kStartWidth, *m.startWidth * widthScale);
  if (m.endWidth) store(kEndWidth, *m.endWidth * widthScale);
  if (m.shiftMode == m.kDistance) store(kShift, m.shift);
  if (m.shiftMode == m.kFraction) store(kFraction, m.shift);
  if (m.shiftMode == m.kCentered) options |= kCentered;
  if (m.absoluteWidths) options |= kAbsoluteWidths;
  // Any mode other than 0 and 1 is stored as kCorner2 and comes back as 2.
  if (m.cornerMode) options |= m.cornerMode == 1 ? kCorner1 : kCorner2;
  // Has to come before the entity or its database is touched, so that a failure changes nothing.
  if (!isValidModifierFlags(options)) return false;

  // Extended data refer to a registered application, so its record is asked for before the data
  // are set. An entity that isn't in a database skips this.
  if (entity.database()) entity.database()->getRegisteredApp(kApplication);
  const OdResBufPtr chain = OdResBuf::make(1001, kApplication);
  OdResBufPtr last = chain->setNext(OdResBuf::make(1071, int(options)));
  for (double value : values) last = last->setNext(OdResBuf::make(1040, value));
  entity.setXData(chain);
  return true;
}

bool OdDbDgnLSXData::removeModifiers(OdDbEntity& entity) const {
  if (!hasModifiers(entity)) return false;
  // A name with no items after it removes this application's data and leaves those of others.
  entity.setXData(OdResBuf::make(1001, kApplication));
  return true;
}

// The traits change only if there are real modifiers; an entity with nothing but a scale gives
// false.
bool OdDbDgnLSXData::applyModifiers(const OdDbEntity& entity, OdGiSubEntityTraits& traits) const {
  const auto modifiers = getModifiers(entity, nullptr);
  if (modifiers) traits.set(&OdGiTraits::lineStyleModifiers, modifiers);
  return modifiers;
}

}  // namespace

void OdDgnLSModule::initApp() {
  OdDbLinetypeTableRecord::rxClass()->addX(OdDbDgnLSPE::rxClass(), odNew<OdDbDgnLSDraw>());
  OdDbEntity::rxClass()->addX(OdDbDgnLSModifiersPE::rxClass(), odNew<OdDbDgnLSXData>());
}

void OdDgnLSModule::uninitApp() {
  if (!OdDbEntity::classSlot()) return;  // the extensions have gone with their classes
  // Removed in the reverse order of initApp. The one test above stands for both classes.
  OdDbEntity::rxClass()->delX(OdDbDgnLSModifiersPE::rxClass());
  OdDbLinetypeTableRecord::rxClass()->delX(OdDbDgnLSPE::rxClass());
}
