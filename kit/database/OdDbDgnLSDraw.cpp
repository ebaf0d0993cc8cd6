#include "kit/database/OdDbDgnLSDraw.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbRecords.h"

namespace {

using Component = OdGiDgLinetypeComponent;
using Stroke = OdGiDgLinetypeStroke;

class PatternBuilder {
 public:
  PatternBuilder(const OdDbLSDefinition& definition, std::vector<Component>& components)
      : components_(components) {
    const bool isScaled = std::fabs(definition.styleScale) > kGeTol;
    scale_ = definition.unitScale * (isScaled ? definition.styleScale : 1);
  }

  bool add(OdDbObjectId id, double offset) {
    if (const auto* compound = id.get<OdDbLSCompoundComponent>()) return add(*compound, offset);
    if (const auto* point = id.get<OdDbLSPointComponent>()) return add(*point, offset);
    if (const auto* internal = id.get<OdDbLSInternalComponent>())
      addPattern(*internal, offset, 1, Stroke::kDash);
    else if (const auto* pattern = id.get<OdDbLSStrokePatternComponent>())
      addPattern(*pattern, offset, scale_, Stroke::kDash);
    else
      return false;
    return true;
  }

 private:
  void addContinuous(double offset) {
    Component& c = components_.emplace_back();
    c.offset = offset * scale_;
    c.strokes.emplace_back();
  }

  void addPattern(const OdDbLSStrokePatternComponent& from, double offset, double scale,
                  uint32_t dash) {
    const auto* internal = dynamic_cast<const OdDbLSInternalComponent*>(&from);
    if (from.strokes.empty() || (internal && !internal->effectiveLineCode))
      return addContinuous(offset);
    Component& c = components_.emplace_back();
    for (const OdDbLSStroke& stroke : from.strokes) {
      Stroke& s = c.strokes.emplace_back();
      if (stroke.isDash) s.flags |= dash;
      if (stroke.followsCurve) s.flags |= s.kChord;
      if (stroke.isStretchable) s.flags |= s.kStretchable;
      if (stroke.startWidth < stroke.endWidth) s.flags |= s.kMayGrow;
      if (stroke.startWidth > stroke.endWidth) s.flags |= s.kMayShrink;
      s.length = stroke.length * scale;
      s.startWidth = stroke.startWidth * scale;
      s.endWidth = stroke.endWidth * scale;
      s.widthMode = stroke.widthMode;
      s.capMode = stroke.capMode;
    }
    if (from.phaseMode == from.kDistance) c.phase = from.phase;
    if (from.phaseMode == from.kFraction) {
      c.flags |= c.kPhaseIsFraction;
      c.phase = from.phaseFraction;
    }
    if (from.phaseMode == from.kCentered) c.flags |= c.kCentered;
    if (from.segmentMode) c.flags |= c.kRestartAtVertices;
    if (from.iterationLimit) c.flags |= c.kLimitIterations;
    if (internal) c.flags |= c.kIgnoreModifiers;
    c.maxIterations = from.maxIterations;
    c.offset = offset * scale_;
  }

  bool add(const OdDbLSPointComponent& point, double offset) {
    const auto* base = point.strokePattern.get<OdDbLSStrokePatternComponent>();
    if (!base) return false;
    addPattern(*base, offset, scale_, Stroke::kBaseDash);
    // Behind the strokes, the places that aren't on one: the line's origin, its corners, its end.
    std::vector<Stroke>& strokes = components_.back().strokes;
    strokes.resize(strokes.size() + 3);
    for (const OdDbLSPointSymbolInfo& info : point.symbols) {
      const auto* symbol = info.symbol.get<OdDbLSSymbolComponent>();
      const size_t place = info.vertexMask & info.kOrigin     ? strokes.size() - 3
                           : info.vertexMask & info.kVertices ? strokes.size() - 2
                           : info.vertexMask & info.kEnd      ? strokes.size() - 1
                                                              : size_t(info.strokeIndex);
      if (!symbol || place >= strokes.size()) continue;
      Stroke::Symbol& s = strokes[place].symbol;
      s.flags = 0;
      const auto set = [&s](bool isSet, uint32_t flag) {
        if (isSet) s.flags |= flag;
      };
      set(info.placementKind == 1, Stroke::kNotTurned);
      set(info.placementKind == 2, Stroke::kUpright);
      set(!info.placementFlags[1], Stroke::kNotClipped);
      set(!info.placementFlags[2], Stroke::kNotStretched);
      set(info.placementFlags[4], Stroke::kOwnColor);
      set(info.placementFlags[5], Stroke::kOwnWeight);
      set(info.vertexMask & info.kOrigin, Stroke::kAtOrigin);
      set(info.vertexMask & info.kVertices, Stroke::kAtVertices);
      set(info.vertexMask & info.kEnd, Stroke::kAtEnd);
      s.id = symbol->block.stub();
      s.strokeMode = info.strokeMode;
      s.angle = info.angle;
      s.offset = OdGeVector2d(info.offsetX, info.offsetY) * scale_;
      if (s.flags & Stroke::kAtEnd) s.offset.x += scale_;
      if (std::fabs(scale_) > kGeTol) s.scale = 1 / scale_;
    }
    return true;
  }

  // Each compound is drawn once: it may be a part of itself.
  bool add(const OdDbLSCompoundComponent& compound, double offset) {
    constexpr size_t kMostComponents = 1000;
    if (std::find(known_.begin(), known_.end(), &compound) != known_.end()) return true;
    known_.push_back(&compound);
    for (const OdDbLSCompoundComponent::Part& part : compound.parts) {
      if (components_.size() >= kMostComponents) break;
      if (!add(part.component, offset + part.offset)) addContinuous(offset);
    }
    return true;
  }

  std::vector<Component>& components_;
  std::vector<const OdDbLSCompoundComponent*> known_;
  double scale_;
};

// --- extended data: these options, then the values of the first seven, in their order

constexpr char kApplication[] = "ACAD_DGNLS";
enum Option : uint32_t {
  kScale = 0x1,
  kDashScale = 0x2,
  kGapScale = 0x4,
  kStartWidth = 0x8,
  kEndWidth = 0x10,
  kShift = 0x20,
  kFraction = 0x40,
  kCentered = 0x80,
  kAbsoluteWidths = 0x2000,
  kCorner1 = 0x40000000,
  kCorner2 = 0x80000000
};
constexpr int kValues = 7;

bool isValidModifierFlags(uint32_t options) {
  const uint32_t shifts = options & (kShift | kFraction | kCentered);
  const bool isKnown = !(options & 0x3FFFDF00), hasStart = options & kStartWidth;
  return options && isKnown && (hasStart || !(options & kEndWidth)) && !(shifts & (shifts - 1));
}

}  // namespace

bool OdDbDgnLSDraw::hasDgnLineStyle(const OdDbLinetypeTableRecord& linetype) {
  return OdDbLSDefinition::of(linetype);
}

bool OdDbDgnLSDraw::setAttributes(const OdDbLinetypeTableRecord& linetype,
                                  OdGiDgLinetypeTraits& traits) {
  const OdDbLSDefinition* definition = OdDbLSDefinition::of(linetype);
  if (!definition) return false;
  traits.components.clear();
  PatternBuilder(*definition, traits.components).add(definition->component, 0);
  return true;
}

bool OdDbDgnLSXData::hasModifiers(const OdDbEntity& entity) {
  return !entity.xData(kApplication).isNull();
}

OdSmartPtr<OdGiDgLineStyleModifiers> OdDbDgnLSXData::getModifiers(const OdDbEntity& entity,
                                                                  double* scale) {
  OdResBufPtr item = entity.xData(kApplication);
  const auto next = [&item](int code) {
    item = item ? item->next() : nullptr;
    return item && item->restype() == code;
  };
  if (!next(1071)) return nullptr;
  const uint32_t options = uint32_t(item->getInt());
  if (!isValidModifierFlags(options)) return nullptr;
  double values[kValues] = {1};
  for (int i = 0; i < kValues; ++i) {
    if (!(options & 1u << i)) continue;
    if (!next(1040)) return nullptr;
    values[i] = item->getDouble();
  }
  if (item->next() && item->next()->restype() != 1001) return nullptr;
  if (scale) *scale = values[0];
  if (options == kScale) return nullptr;

  const auto modifiers = odNew<OdGiDgLineStyleModifiers>();
  const auto valueOf = [&](Option option, int i, double divisor = 1) {
    return options & option ? std::optional<double>(values[i] / divisor) : std::nullopt;
  };
  modifiers->absoluteWidths = options & kAbsoluteWidths;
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
                                  double scale) {
  uint32_t options = 0;
  std::vector<double> values;
  const auto store = [&](Option option, double value) {
    options |= option;
    values.push_back(value);
  };
  const double widthScale = m.absoluteWidths ? 1 : scale;
  if (std::fabs(scale - 1) > kGeTol) store(kScale, scale);
  if (m.dashScale) store(kDashScale, *m.dashScale);
  if (m.gapScale) store(kGapScale, *m.gapScale);
  if (m.startWidth) store(kStartWidth, *m.startWidth * widthScale);
  if (m.endWidth) store(kEndWidth, *m.endWidth * widthScale);
  if (m.shiftMode == m.kDistance) store(kShift, m.shift);
  if (m.shiftMode == m.kFraction) store(kFraction, m.shift);
  if (m.shiftMode == m.kCentered) options |= kCentered;
  if (m.absoluteWidths) options |= kAbsoluteWidths;
  if (m.cornerMode) options |= m.cornerMode == 1 ? kCorner1 : kCorner2;
  if (!isValidModifierFlags(options)) return false;

  if (entity.database()) entity.database()->getRegisteredApp(kApplication);
  const OdResBufPtr chain = OdResBuf::make(1001, kApplication);
  OdResBufPtr last = chain->setNext(OdResBuf::make(1071, int(options)));
  for (double value : values) last = last->setNext(OdResBuf::make(1040, value));
  entity.setXData(chain);
  return true;
}

bool OdDbDgnLSXData::removeModifiers(OdDbEntity& entity) {
  if (!hasModifiers(entity)) return false;
  entity.setXData(OdResBuf::make(1001, kApplication));
  return true;
}
