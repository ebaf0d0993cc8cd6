// From the resources of a line style to the patterns that drawings use.
#include <algorithm>

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/linestyles/OdDgLineStyleIds.h"
#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

using Component = OdGiDgLinetypeComponent;
using Stroke = OdGiDgLinetypeStroke;

template <class T>
OdSmartPtr<T> resourceOf(const OdDgLineStyleDefTableRecordPtr& definition) {
  return definition ? definition->resourceAs<T>() : nullptr;
}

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

  void add(OdDgLineStyleResource* resource, double offset) {
    if (const auto code = OdDgLineCodeResource::cast(resource))
      components_.push_back(fromLineCode(*code, offset, Stroke::kDash));
    else if (const auto point = OdDgLinePointResource::cast(resource))
      addLinePoint(*point, offset);
    else if (const auto compound = OdDgCompoundLineStyleResource::cast(resource))
      addCompound(*compound, offset);
  }

 private:
  Component fromLineCode(const OdDgLineCodeResource& code, double offset, uint32_t dashFlag) const {
    Component c;
    const auto option = [&](uint32_t from, uint32_t to) {
      if (code.options & from) c.flags |= to;
    };
    option(code.kPhaseIsFraction, c.kPhaseIsFraction);
    option(code.kLimitIterations, c.kLimitIterations);
    option(code.kRestartAtVertices, c.kRestartAtVertices);
    option(code.kCentered, c.kCentered);
    c.phase = code.phase;
    c.maxIterations = code.maxIterations;
    c.offset = offset / unit_;
    for (const OdDgLineCodeStroke& from : code.strokes) {
      Stroke& s = c.strokes.emplace_back();
      s.flags =
          (from.isDash() ? dashFlag : 0) | (from.mode & 0x1E) | uint32_t(from.widthMode & 0xC) << 3;
      s.length = std::fabs(from.length) / unit_;
      s.startWidth = from.startWidth / unit_;
      s.endWidth = from.endWidth / unit_;
      s.widthMode = from.widthMode & 3;
      s.capMode = from.capMode;
    }
    if (code.strokes.empty()) c.strokes.emplace_back();
    return c;
  }

  void addLinePoint(const OdDgLinePointResource& point, double offset) {
    const auto base = resourceOf<OdDgLineCodeResource>(style_.findDefinition(point.base));
    Component c;
    if (base) {
      c = fromLineCode(*base, offset, Stroke::kBaseDash);
    } else {
      c.flags = c.kPhaseIsFraction | c.kCentered;
      c.maxIterations = 0;
      c.offset = offset / unit_;
      c.strokes.emplace_back().flags = Stroke::kBaseDash;
    }
    // Behind the strokes, the places that aren't on one: the line's origin, its end, its corners.
    c.strokes.resize(c.strokes.size() + 3);
    bool isPlaced = false;
    for (const OdDgLinePointSymbolInfo& info : point.symbols) {
      size_t at = info.strokeNumber;
      if (info.has(2))
        at = c.strokes.size() - 3;
      else if (info.has(4))
        at = c.strokes.size() - 2;
      else if (info.has(3))
        at = c.strokes.size() - 1;
      else if (!info.strokeMode())
        continue;
      const auto symbol = resourceOf<OdDgPointSymbolResource>(style_.findDefinition(info.symbol));
      const OdDgElementId cell =
          symbol ? style_.findSymbolCell(*symbol, info.symbol) : OdDgElementId();
      if (at >= c.strokes.size() || cell.isNull()) continue;
      Stroke::Symbol& s = c.strokes[at].symbol;
      static constexpr int kPlacementBits[] = {2, 3, 4, 5, 6, 8, 9, 10, 11, 14, 15};
      s.flags = 0;
      for (size_t i = 0; i < std::size(kPlacementBits); ++i)
        if (info.has(kPlacementBits[i])) s.flags |= 1u << i;
      s.id = cell;
      s.strokeMode = info.strokeMode();
      s.offset = info.offset.asVector() / unit_;
      s.angle = info.angle * kPi / 180;
      s.scale = symbol->scale * unit_;
      isPlaced = true;
    }
    if (isPlaced) components_.push_back(c);
  }

  void addCompound(const OdDgCompoundLineStyleResource& compound, double offset) {
    constexpr size_t kMostNested = 16, kMostComponents = 1000;
    if (nested_.size() >= kMostNested ||
        std::find(nested_.begin(), nested_.end(), &compound) != nested_.end())
      return;
    nested_.push_back(&compound);
    for (const OdDgCompoundComponentInfo& part : compound.components) {
      if (components_.size() >= kMostComponents) break;
      const double across = offset + part.offset;
      if (!part.component.kind())
        components_.push_back(fromDashes(
            odDgBuiltInDashes(part.component.id & 0x80000000 ? part.component.id & 0x7FFFFFFF : 0),
            across / unit_));
      else if (const auto definition = style_.findDefinition(part.component))
        add(definition->getResource(), across);
    }
    nested_.pop_back();
  }

  const OdDgLineStyleTableRecord& style_;
  const double unit_;
  std::vector<Component>& components_;
  std::vector<const OdDgCompoundLineStyleResource*> nested_;
};

double uorsPerMasterUnit(OdDgDatabase& design) {
  const auto model = design.getDefaultModelId().open<OdDgModel>();
  return model ? model->getUnitConversionFactor(kMasterUnits, kUors) : 1;
}

}  // namespace

const std::vector<Component>& OdDgLineStyleTableRecord::getComponents() const {
  if (pattern_) return *pattern_;
  std::vector<Component>& components = pattern_.emplace();
  const OdDgLineStyleDefTableRecordPtr definition = findDefinition();
  if (definition) {
    const double unit = getRefersToElementFlag() ? uorsPerMasterUnit(*database()) : 1;
    PatternBuilder(*this, unit, components).add(definition->getResource(), 0);
  } else {
    // Resource files may give other names to the styles that every design has.
    uint32_t builtIn = entryId_;
    if (database() && !getRefersToElementFlag())
      if (const auto* entry = database()->getHostAppServices().lineStyleResources().find(name_);
          entry && !entry->isDefinition())
        builtIn = entry->index & 0x7FFFFFFF;
    if (!odDgBuiltInDashes(builtIn).empty())
      components.push_back(fromDashes(odDgBuiltInDashes(builtIn), 0));
  }
  return components;
}

OdDgElementId OdDgLineStyleTableRecord::findSymbolCell(const OdDgPointSymbolResource& symbol,
                                                       const OdDgResourceLink& link) const {
  const OdDgElementId own = database()->getElementId(symbol.cell.handle);
  return own.isNull() ? database()->lineStyleIds().getSymbolId(
                            link.id, link.kind() == link.kPointSymbolV7, symbol.symbolData)
                      : own;
}

std::vector<double> OdDgLineStyleTableRecord::getPlainDashes() const {
  const std::vector<Component>& all = getComponents();
  for (uint32_t visible : {Stroke::kDash, Stroke::kBaseDash})
    for (const Component& c : all) {
      std::vector<double> dashes;
      bool isSeen = false;
      for (const Stroke& s : c.strokes) {
        const bool isDash = s.flags & visible;
        isSeen = isSeen || isDash;
        if (isDash || s.length > 0) dashes.push_back(isDash ? s.length : -s.length);
      }
      if (isSeen && dashes.size() > 1) return dashes;
    }
  return {};
}
