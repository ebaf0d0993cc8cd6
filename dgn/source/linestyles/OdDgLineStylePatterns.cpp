// From the resources of a line style to the patterns that drawings use.
#include <algorithm>

#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/linestyles/OdDgSymbolShapes.h"
#include "dgn/source/models/OdDgModel.h"
#include "kit/runtime/OdLimits.h"

namespace {

using Component = OdGiDgLinetypeComponent;
using Stroke = OdGiDgLinetypeStroke;

// A null definition gives null, so the result of findDefinition can be passed in unchecked.
template <class T>
OdSmartPtr<T> resourceOf(const OdDgLineStyleDefTableRecordPtr& definition) {
  return definition ? definition->resourceAs<T>() : nullptr;
}

// The flags that stand for the bits which something has.
template <class From, class Bit, class Flag>
uint32_t translated(const From& from, std::initializer_list<std::pair<Bit, Flag>> table) {
  uint32_t flags = 0;
  for (const auto& [bit, flag] : table)
    if (from.has(bit)) flags |= flag;
  return flags;
}

// Takes only the single bits of the placement. The stroke mode in its two lowest bits is a number,
// and addLinePoint copies it separately.
uint32_t symbolFlagsOf(const OdDgLinePointSymbolInfo& info) {
  return translated(info, {std::pair(info.kAtOrigin, Stroke::kAtOrigin),
                           {info.kAtEnd, Stroke::kAtEnd},
                           {info.kAtVertices, Stroke::kAtVertices},
                           {info.kUpright, Stroke::kUpright},
                           {info.kNotTurned, Stroke::kNotTurned},
                           {info.kNotStretched, Stroke::kNotStretched},
                           {info.kNotClipped, Stroke::kNotClipped},
                           {info.kPlacementBit10, Stroke::kPlacementBit10},
                           {info.kPlacementBit11, Stroke::kPlacementBit11},
                           {info.kOwnColor, Stroke::kOwnColor},
                           {info.kOwnWeight, Stroke::kOwnWeight}});
}

// The sign tells dashes from gaps: {3, -2} becomes a dash of 3 and a gap of 2, and a zero counts
// as a dash. An empty list gives a single dash with the default length. The offset is stored as it
// comes, so callers divide it by the unit first.
Component fromDashes(const std::vector<double>& dashes, double offset) {
  Component c;
  c.flags = c.kPhaseIsFraction | c.kIgnoreModifiers;
  c.offset = offset;
  for (double dash : dashes) {
    Stroke& s = c.strokes.emplace_back();
    if (dash >= 0) s.flags = Stroke::kDash;
    s.length = std::fabs(dash);
  }
  if (dashes.empty()) c.strokes.emplace_back().flags = Stroke::kDash;
  return c;
}

// All lengths of a definition are divided by the unit, that is the number of them in a master unit.
class PatternBuilder {
 public:
  PatternBuilder(const OdDgLineStyleTableRecord& style, double unit,
                 std::vector<Component>& components)
      : style_(style), unit_(unit), components_(components) {}

  // Appends to the components by the type of the resource; one of another type adds nothing. The
  // offset is still in the units of the definition, and is divided only where a component is made,
  // so that nested compounds can add theirs.
  void add(OdDgLineStyleResource* resource, double offset) {
    if (const auto code = OdDgLineCodeResource::cast(resource))
      components_.push_back(fromLineCode(*code, offset, Stroke::kDash));
    else if (const auto point = OdDgLinePointResource::cast(resource))
      addLinePoint(*point, offset);
    else if (const auto compound = OdDgCompoundLineStyleResource::cast(resource))
      addCompound(*compound, offset);
  }

 private:
  // The caller chooses the flag for dashes: kDash when the line code is drawn for itself,
  // kBaseDash when it only carries the symbols of a line point.
  Component fromLineCode(const OdDgLineCodeResource& code, double offset,
                         Stroke::Flag dashFlag) const {
    using From = OdDgLineCodeStroke;
    Component c;
    c.flags = translated(code, {std::pair(code.kPhaseIsFraction, c.kPhaseIsFraction),
                                {code.kLimitIterations, c.kLimitIterations},
                                {code.kRestartAtVertices, c.kRestartAtVertices},
                                {code.kCentered, c.kCentered}});
    c.phase = code.getPhase();
    c.maxIterations = code.getMaxIterations();
    c.offset = offset / unit_;
    for (const From& from : code.strokes) {
      Stroke& s = c.strokes.emplace_back();
      // Two calls, because one table holds bits of a single enum type, and that type selects
      // whether has() tests the mode or the width mode.
      s.flags = translated(from, {std::pair(From::kDash, dashFlag),
                                  {From::kChord, s.kChord},
                                  {From::kStretchable, s.kStretchable},
                                  {From::kModeBit3, s.kModeBit3},
                                  {From::kModeBit4, s.kModeBit4}}) |
                translated(from, {std::pair(From::kMayGrow, s.kMayGrow),
                                  {From::kMayShrink, s.kMayShrink}});
      // Whether a stroke is a gap is told by its flag alone, so the sign of the length is dropped.
      // With a unit of 1000, both 5000 and -5000 become 5.
      s.length = std::fabs(from.length) / unit_;
      s.startWidth = from.startWidth / unit_;
      s.endWidth = from.endWidth / unit_;
      s.widthMode = from.getWidthMode();
      s.capMode = from.capMode;
    }
    // Leaves at least one stroke, without any flags, for a line code that has none.
    if (code.strokes.empty()) c.strokes.emplace_back();
    return c;
  }

  // Builds one component from the base strokes and hangs the symbols on them. It is added only if
  // at least one symbol could be placed, so a line point without usable symbols leaves no trace.
  void addLinePoint(const OdDgLinePointResource& point, double offset) {
    const OdDgLineStyleDefTableRecordPtr named = style_.findDefinition(point.base);
    const auto base = resourceOf<OdDgLineCodeResource>(named);
    // A base that is found but isn't a line code drops the whole line point. A base that isn't
    // found is replaced by a single stroke below.
    if (named && !base) return;
    Component c;
    if (base) {
      c = fromLineCode(*base, offset, Stroke::kBaseDash);
    } else {
      c.flags = c.kPhaseIsFraction | c.kCentered;
      c.maxIterations = 0;
      c.offset = offset / unit_;
      c.strokes.emplace_back().flags = Stroke::kBaseDash;
    }
    c.addLinePlaces();
    bool isPlaced = false;
    for (const OdDgLinePointSymbolInfo& info : point.symbols) {
      const uint32_t flags = symbolFlagsOf(info);
      const bool isOnLine = flags & (Stroke::kAtOrigin | Stroke::kAtVertices | Stroke::kAtEnd);
      Stroke* stroke = c.strokeOfSymbol(flags, info.strokeNumber);
      const auto symbol = resourceOf<OdDgPointSymbolResource>(style_.findDefinition(info.symbol));
      // A symbol needs a place: the origin, the vertices or the end of the line, or a stroke mode
      // other than 0. A placement of 0x20 is only kUpright and is skipped; 0x22 also has stroke
      // mode 2, the end of a stroke, and passes.
      if (!stroke || !symbol || (!isOnLine && !info.getStrokeMode())) continue;
      const OdDgElementId cell = symbol->getSymbolElementId(
          *style_.database(), info.symbol.id, info.symbol.kind() == info.symbol.kPointSymbolV7);
      if (cell.isNull()) continue;
      Stroke::Symbol& s = stroke->symbol;
      s.flags = flags;
      s.id = cell;
      s.strokeMode = info.getStrokeMode();
      s.offset = info.offset.asVector() / unit_;
      s.angle = info.getAngleRadians();
      // The scale tells by how much the elements are too large, so the unit multiplies it, though
      // it divides the offset. A scale of 2 with a unit of 1000 gives 2000.
      s.scale = symbol->getScale() * unit_;
      isPlaced = true;
    }
    if (isPlaced) components_.push_back(c);
  }

  // nested_ holds the compounds now being expanded. One that contains itself, directly or through
  // others, is stopped here, while one used twice side by side is expanded both times, as it is
  // taken off again at the end.
  void addCompound(const OdDgCompoundLineStyleResource& compound, double offset) {
    if (nested_.size() >= OdLimits::kLinetypeCompoundDepth ||
        std::find(nested_.begin(), nested_.end(), &compound) != nested_.end())
      return;
    nested_.push_back(&compound);
    for (const OdDgCompoundComponentInfo& part : compound.components) {
      // The count runs on through all nesting levels, which bounds the work when compounds share
      // parts many times over. It breaks rather than returns, so that nested_ is still popped.
      if (++visits_ > OdLimits::kLinetypeComponents) break;
      // Offsets add up on the way down: a part at 200 in a compound at 300 lies at 500, or 0.5
      // after division by a unit of 1000.
      const double across = offset + part.offset;
      // Kind 0 is an internal style, which has no definition to look up. An unknown tag has kind
      // -1 and takes the other branch, where a part without a definition is left out.
      if (!part.component.kind())
        components_.push_back(
            fromDashes(odDgBuiltInDashes(part.component.internalStyle()), across / unit_));
      else if (const auto definition = style_.findDefinition(part.component))
        add(definition->getResource(), across);
    }
    nested_.pop_back();
  }

  const OdDgLineStyleTableRecord& style_;
  const double unit_;
  std::vector<Component>& components_;
  std::vector<const OdDgCompoundLineStyleResource*> nested_;
  size_t visits_ = 0;
};

// An ordinary line type has one row of dashes: of a compound, those of the first line code, with
// the symbols of the first line point.
class PlainPatternBuilder {
 public:
  PlainPatternBuilder(const OdDgLineStyleTableRecord& style, std::vector<OdGiLinetypeDash>& dashes)
      : style_(style), dashes_(dashes) {}

  // Looks only at the direct parts of a compound, not into compounds within it, and ignores their
  // offsets. Without any line code the dashes stay empty.
  void build(const OdDgLineStyleDefTableRecordPtr& definition) {
    auto code = resourceOf<OdDgLineCodeResource>(definition);
    auto point = resourceOf<OdDgLinePointResource>(definition);
    if (const auto compound = resourceOf<OdDgCompoundLineStyleResource>(definition))
      for (const OdDgCompoundComponentInfo& part : compound->components) {
        if (!code) code = resourceOf<OdDgLineCodeResource>(style_.findDefinition(part.component));
        if (!point)
          point = resourceOf<OdDgLinePointResource>(style_.findDefinition(part.component));
      }
    // A line point without a line code beside it borrows the strokes of its base. The strokes that
    // its symbols name then become gaps.
    const bool isOnlySymbols = point && !code;
    if (isOnlySymbols) code = resourceOf<OdDgLineCodeResource>(style_.findDefinition(point->base));
    if (!code) return;
    fillPlainDashesFromLineCode(*code);
    if (point) placePlainPointSymbols(*point, isOnlySymbols);
  }

 private:
  bool isInUors() const { return style_.getUnitsType() == 1; }

  // Here the sign carries the kind of stroke: with 1000 units to a master unit, a gap of 4000
  // becomes -4. Lengths are divided only if the units type is 1 and the style refers to the
  // element; otherwise the unit is 1.
  void fillPlainDashesFromLineCode(const OdDgLineCodeResource& code) {
    const bool isScaled = isInUors() && style_.getRefersToElementFlag();
    const double unit = isScaled ? odDgUorsPerMasterUnit(*style_.database()) : 1;
    for (const OdDgLineCodeStroke& s : code.strokes)
      dashes_.emplace_back().length = std::fabs(s.length) / (s.has(s.kDash) ? unit : -unit);
  }

  // A stroke with a symbol is cut in two. They are taken from the last, so the others keep their
  // numbers.
  void placePlainPointSymbols(const OdDgLinePointResource& point, bool hidesStrokes) {
    std::vector<OdDgLinePointSymbolInfo> symbols;
    for (const OdDgLinePointSymbolInfo& info : point.symbols) {
      // Numbers beyond the last stroke are dropped here, which keeps the indexing and inserting
      // below within the list.
      if (info.strokeNumber >= dashes_.size()) continue;
      double& length = dashes_[info.strokeNumber].length;
      if (hidesStrokes) length = -std::fabs(length);
      if (info.getStrokeMode()) symbols.push_back(info);
    }
    // The stable sort keeps symbols on the same stroke in their stored order. Each of them cuts
    // the first half again: a stroke of 8 becomes 4, 4 and then 2, 2, 4.
    std::stable_sort(symbols.begin(), symbols.end(),
                     [](const auto& a, const auto& b) { return a.strokeNumber > b.strokeNumber; });
    for (const OdDgLinePointSymbolInfo& info : symbols) {
      OdGiLinetypeDash half;
      half.length = dashes_[info.strokeNumber].length /= 2;
      const auto first = dashes_.insert(dashes_.begin() + info.strokeNumber, half);
      // The comparison serves as an index: 1, the second half, for a symbol at the end, and 0 for
      // one at the start or middle. This fits a shape that stands at the end of its dash. For a
      // stroke of 6, the end of the first half is the middle, and an offset of -3 from there leads
      // back to the start.
      OdGiLinetypeDash& dash = first[info.getStrokeMode() == info.kAtStrokeEnd];
      dash = half;
      if (info.getStrokeMode() == info.kAtStrokeStart) dash.shapeOffset.x = -std::fabs(half.length);
      if (const auto symbol =
              resourceOf<OdDgPointSymbolResource>(style_.findDefinition(info.symbol)))
        applySymbolToDash(*symbol, dash, *style_.database(), !symbol->getSymbolHandle(), info,
                          isInUors());
    }
  }

  const OdDgLineStyleTableRecord& style_;
  std::vector<OdGiLinetypeDash>& dashes_;
};

}  // namespace

// Built on first use and then kept until forgetStalePatterns drops it, so callers shouldn't hold
// the reference for long. An empty result is kept too, as the vector is put in place before it is
// filled.
const std::vector<Component>& OdDgLineStyleTableRecord::getComponents() const {
  forgetStalePatterns();
  if (pattern_) return *pattern_;
  std::vector<Component>& components = pattern_.emplace();
  const OdDgLineStyleDefTableRecordPtr definition = findDefinition();
  if (definition) {
    const double unit = getRefersToElementFlag() ? odDgUorsPerMasterUnit(*database()) : 1;
    PatternBuilder(*this, unit, components).add(definition->getResource(), 0);
  } else if (const std::vector<double> dashes = internalDashes(); !dashes.empty()) {
    components.push_back(fromDashes(dashes, 0));
  }
  return components;
}

// Cached apart from the components, but under the same rule.
const std::vector<OdGiLinetypeDash>& OdDgLineStyleTableRecord::getPlainPattern() const {
  constexpr double kShapeScaleOfInternal = 0.06179526174844955;  // though they have no shapes
  forgetStalePatterns();
  if (plainPattern_) return *plainPattern_;
  std::vector<OdGiLinetypeDash>& dashes = plainPattern_.emplace();
  if (const OdDgLineStyleDefTableRecordPtr definition = findDefinition()) {
    PlainPatternBuilder(*this, dashes).build(definition);
    return dashes;
  }
  // These lengths already have the sign that marks a gap, so they are copied unchanged.
  for (double length : internalDashes()) {
    OdGiLinetypeDash& dash = dashes.emplace_back();
    dash.length = length;
    dash.shapeScale = kShapeScaleOfInternal;
  }
  return dashes;
}

// Derived from the full components, not from the plain pattern.
std::vector<double> OdDgLineStyleTableRecord::getPlainDashes() const {
  return odGiPlainDashes(getComponents());
}
