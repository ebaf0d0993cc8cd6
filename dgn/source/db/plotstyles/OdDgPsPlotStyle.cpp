#include "dgn/source/db/plotstyles/OdDgPsPlotStyle.h"

#include "dgn/source/cells/OdDgReferenceAttachment.h"
#include "dgn/source/db/OdGiContextForDgDatabaseToPlotStyleSupport.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgLevelTable.h"

ODRX_DEFINE(OdDgPsPlotStyle)
ODRX_DEFINE(OdDgPsPlotStyleServices)

std::optional<OdDgPlotLineWidth> OdDgPsPlotStyle::getWeightWidth(uint32_t weight,
                                                                 bool useDefault) const {
  const auto it = weightWidths_.find(weight);
  if (it != weightWidths_.end()) return it->second;
  if (useDefault) return OdDgPlotLineWidth{weight * 0.9 + 0.25, 0};
  return {};
}

template <class Key, class Value>
static bool entryAt(const std::map<Key, Value>& map, uint32_t place, Key& key, Value& value) {
  if (place >= map.size()) return false;
  const auto it = std::next(map.begin(), place);
  key = it->first;
  value = it->second;
  return true;
}

bool OdDgPsPlotStyle::getWeightWidthAt(uint32_t place, OdDgPlotLineWidth& width,
                                       uint32_t& weight) const {
  return entryAt(weightWidths_, place, weight, width);
}

bool OdDgPsPlotStyle::getPen(uint32_t color, OdDgPsPen& pen) const {
  if (hasPen(color)) pen = pens_.at(color);
  return hasPen(color);
}

bool OdDgPsPlotStyle::getPenAt(uint32_t place, OdDgPsPen& pen, uint32_t& color) const {
  return entryAt(pens_, place, color, pen);
}

OdString OdDgPsPlotStyle::substituteText(const OdString& text) const {
  return hasTextSubstitution(text) ? substitutes_.at(text) : text;
}

bool OdDgPsPlotStyle::getTextSubstitutionAt(uint32_t place, OdString& text,
                                            OdString& substitute) const {
  return entryAt(substitutes_, place, text, substitute);
}

OdDgPsPlotStyleSection OdDgPsPlotStyle::getSectionAt(uint32_t place) const {
  return place < sections_.size() ? sections_[place] : OdDgPsPlotStyleSection();
}

void OdDgPsPlotStyle::setSectionAt(uint32_t place, const OdDgPsPlotStyleSection& section) {
  if (place < sections_.size()) sections_[place] = section;
}

void OdDgPsPlotStyle::removeSectionAt(uint32_t place) {
  if (place < sections_.size()) sections_.erase(sections_.begin() + place);
}

bool matchLevelPattern(const OdString& pattern, const OdString& name) {
  const QStringList pieces = pattern.split(".*");
  const auto goesOn = [](const OdString& rest, const OdString& piece, bool fits) {
    return piece.isEmpty() || (fits && rest.size() > piece.size());
  };
  if (pieces.size() == 1) return name == pattern || goesOn(name, pattern, name.startsWith(pattern));
  if (!goesOn(name, pieces.first(), name.startsWith(pieces.first()))) return false;
  OdString rest = name.mid(pieces.first().size());
  if (!goesOn(rest, pieces.last(), rest.endsWith(pieces.last()))) return false;
  rest.chop(pieces.last().size());
  for (int i = 1; i + 1 < pieces.size(); ++i) {
    const int at = rest.indexOf(pieces[i]);
    if (at < 0) return false;
    rest = rest.mid(at + pieces[i].size());
  }
  return true;
}

namespace {

// Of the palette, as it is drawn; none for a colour beyond it.
std::optional<uint32_t> drawnColor(const OdGiContextForDgDatabase& context, uint32_t index,
                                   const OdDgLevelTableRecord* level, bool useLevelSymbology) {
  OdCmColor color;
  if (!context.resolveColor(index, color, level, useLevelSymbology)) return index;
  if (color.method() != OdCmColor::kByDgnIndex) return {};
  return color.value() & 0xFFFF;
}

}  // namespace

bool OdDgPsPlotStyle::matchCriteria(const OdDgElement& e, const OdGiContextForDgDatabase& context,
                                    const OdDgPsSelectionCriteria& c) const {
  // None of the values that are asked for may be missing, and at least one must be asked for.
  bool asked = false;
  const auto fits = [&asked](const auto& wanted, const auto& valueOf) {
    if (wanted.empty()) return true;
    asked = true;
    const auto value = valueOf();
    return value && wanted.count(*value);
  };
  const int type = e.getElementType();
  const auto isOneOf = [type](std::initializer_list<int> types) {
    return std::find(types.begin(), types.end(), type) != types.end();
  };
  if (c.inactive || !fits(c.elementTypes, [&] { return std::optional(type); })) return false;
  const auto attachment = OdDgReferenceAttachmentHeader::cast(&e);
  const auto graphics = attachment ? OdDgGraphicsElementPtr() : OdDgGraphicsElement::cast(&e);
  if (!graphics && (!attachment || c.modelNumbers.empty())) return false;

  const auto level = graphics ? graphics->getLevelId().open<OdDgLevelTableRecord>() : nullptr;
  const bool byLevel = settings_.levelSymbologyMode == 1;
  if (graphics) {
    const OdDgGraphicsElement& g = *graphics;
    OdString levelName = level ? level->getName() : OdString();
    if (!level && type == OdDgType::kCell && e.database())
      if (const auto usual = e.database()->getLevelTable()->openRecord(kDgDefaultLevel))
        levelName = usual->getName();
    if (!c.levelNamePattern.isEmpty()) {
      asked = true;
      if (!level || levelName.isEmpty() || !matchLevelPattern(c.levelNamePattern, levelName))
        return false;
    }
    const auto styleName = [&]() -> std::optional<OdString> {
      uint32_t style = 0;
      if (!e.database() ||
          !isOneOf({OdDgType::kCell, OdDgType::kLine, OdDgType::kLineString, OdDgType::kShape,
                    OdDgType::kCurve, OdDgType::kComplexString, OdDgType::kComplexShape,
                    OdDgType::kEllipse, OdDgType::kArc, OdDgType::kBSplineCurve,
                    OdDgType::kDimension, OdDgType::kSharedCellReference}) ||
          !context.resolveLineStyle(g.getLineStyleEntryId(), style, level, byLevel))
        return {};
      const auto record = e.database()->getLineStyleId(style).open<OdDgTableRecord>();
      return record ? std::optional(record->getName()) : std::nullopt;
    };
    const auto weight = [&]() -> std::optional<uint32_t> {
      uint32_t w = 0;
      if (!isOneOf({OdDgType::kCell, OdDgType::kLine, OdDgType::kLineString, OdDgType::kShape,
                    OdDgType::kCurve, OdDgType::kComplexString, OdDgType::kComplexShape,
                    OdDgType::kEllipse, OdDgType::kArc, OdDgType::kSurface, OdDgType::kSolid,
                    OdDgType::kCone, OdDgType::kBSplineSurface, OdDgType::kBSplineCurve,
                    OdDgType::kDimension, OdDgType::kSharedCellReference, OdDgType::kMultiline,
                    OdDgType::kMesh}) ||
          !context.resolveLineWeight(g.getLineWeight(), w, level, true, byLevel))
        return {};
      return lineWeightToDgnWeight(dgnWeightToLineWeight(w));
    };
    if (!fits(c.levelNames, [&] { return std::optional(levelName); }) ||
        !fits(c.colors, [&] { return drawnColor(context, g.getColorIndex(), level, byLevel); }) ||
        !fits(c.elementClasses, [&] { return std::optional(g.getElementClass()); }) ||
        !fits(c.lineStyleNames, styleName) || !fits(c.weights, weight))
      return false;
  } else if (!c.levelNamePattern.isEmpty() || !c.levelNames.empty() || !c.colors.empty() ||
             !c.elementClasses.empty() || !c.lineStyleNames.empty() || !c.weights.empty()) {
    return false;
  }
  const auto fillColor = [&]() -> std::optional<uint32_t> {
    const auto fill =
        graphics && isOneOf({OdDgType::kCell, OdDgType::kShape, OdDgType::kComplexShape,
                             OdDgType::kEllipse, OdDgType::kBSplineCurve})
            ? graphics->findLinkage<OdDgFillColorLinkage>()
            : OdSmartPtr<OdDgFillColorLinkage>();
    return fill ? drawnColor(context, fill->getColor(), level, byLevel) : 0;
  };
  if (!fits(c.fillColors, fillColor)) return false;
  if (!c.elementIdRanges.empty() && e.isDatabaseResident()) {
    asked = true;
    const uint64_t handle = e.elementId().getHandle();
    if (std::none_of(c.elementIdRanges.begin(), c.elementIdRanges.end(),
                     [handle](const auto& r) { return r.low <= handle && handle <= r.high; }))
      return false;
  }
  if (graphics && !asked) return false;
  return fits(c.modelNumbers,
              [&]() -> std::optional<int32_t> {
                const OdDgModelPtr model = odDgModelOf(e);
                const int32_t number = model ? int32_t(model->getEntryId()) : -1;
                if (!attachment) return number;
                if (number < 0 || c.referenceNames.empty())
                  return int32_t(attachment->getAttachNumber());
                if (!c.referenceNames.count(attachment->getLogicalName())) return {};
                return number;
              }) &&
         asked;
}

OdDgPlotStyleEntry OdDgPsPlotStyle::evaluate(const OdDgElement& element,
                                             const OdGiContextForDgDatabase& context) const {
  OdDgPlotStyleEntry entry;
  const auto graphics = OdDgGraphicsElement::cast(&element);
  const OdString text = graphics ? graphics->getShownText() : OdString();
  if (!text.isEmpty() && hasTextSubstitution(text)) entry.textSubstitute = substituteText(text);
  for (const OdDgPsPlotStyleSection& s : sections_) {
    if (!matchCriteria(element, context, s.criteria)) continue;
    entry.merge(s.entry);
    if (!settings_.matchAllSections) break;
  }
  return entry;
}

// --- all elements of a model

OdDgPlotStyleOverrides::OdDgPlotStyleOverrides(const OdDgModel& model, const OdGiCommonDraw& draw) {
  const bool isOnScreen =
      draw.regenType() == kOdGiStandardDisplay || draw.regenType() == kOdGiHideOrShade;
  context_ = isOnScreen ? plotStyleContextFromTraits(draw.subEntityTraits()) : nullptr;
  if (!context_ || !context_->isPlotGeneration() || !context_->getPlotStyleTable()) {
    context_ = nullptr;
    return;
  }
  outer_ = std::exchange(context_->entries_, {});
  model.forEachElement(kOdDgForRead, [this](OdDgElement& e) {
    evaluate(e);
    if (e.getElementType() == OdDgType::kTextNode || e.getElementType() == OdDgType::kComplexString)
      e.components()->forEach(kOdDgForRead, [this](OdDgElement& part) { evaluate(part); });
  });
}

OdDgPlotStyleOverrides::~OdDgPlotStyleOverrides() {
  if (context_) context_->entries_ = std::move(outer_);
}

void OdDgPlotStyleOverrides::evaluate(const OdDgElement& e) {
  const OdDgPlotStyleEntry& entry = context_->entries_[e.elementId()] =
      context_->getPlotStyleTable()->evaluate(e, *context_);
  if (entry.displayPriority || OdDgReferenceAttachmentHeader::cast(&e)) needsResort_ = true;
}
