/*
 * Works out how a pen table wants the elements of a design plotted. OdDgPlotStyleOverrides walks
 * through a model and asks the context's table about its elements. For that, evaluate tries the
 * sections in order, matchCriteria tests a section against the values that the element is drawn
 * with, and merge gathers what the fitting sections say. The results lie in the plot context under
 * the elements' ids until the overrides object dies.
 */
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
  // Weight 2 gives 2.05, and weight 0 still has a width, 0.25.
  if (useDefault) return OdDgPlotLineWidth{weight * 0.9 + 0.25, 0};
  return {};
}

// Walks from the start of the map, so the cost grows with the place. The size is checked first, as
// std::next must not pass the end; key and value stay untouched on failure.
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

// The whole text must equal a key; parts of it are not replaced.
OdString OdDgPsPlotStyle::substituteText(const OdString& text) const {
  return hasTextSubstitution(text) ? substitutes_.at(text) : text;
}

bool OdDgPsPlotStyle::getTextSubstitutionAt(uint32_t place, OdString& text,
                                            OdString& substitute) const {
  return entryAt(substitutes_, place, text, substitute);
}

// Gives a copy, so changes need setSectionAt. The new section is inactive, and its criteria fit no
// element until that is switched off.
OdDgPsPlotStyleSection OdDgPsPlotStyle::getSectionAt(uint32_t place) const {
  return place < sections_.size() ? sections_[place] : OdDgPsPlotStyleSection();
}

void OdDgPsPlotStyle::setSectionAt(uint32_t place, const OdDgPsPlotStyleSection& section) {
  if (place < sections_.size()) sections_[place] = section;
}

// Later sections move down by one place, which matters to a caller that removes in a loop.
void OdDgPsPlotStyle::removeSectionAt(uint32_t place) {
  if (place < sections_.size()) sections_.erase(sections_.begin() + place);
}

// Without ".*" the pattern is a prefix: "Wall" fits "Wall" and "Wall-2". Otherwise the first and
// last pieces are cut off the ends and the middle ones are searched from left to right. "A.*B.*C"
// on "AxByC" leaves "xBy", finds "B" and succeeds.
bool matchLevelPattern(const OdString& pattern, const OdString& name) {
  const QStringList pieces = pattern.split(".*");
  // An empty piece always fits. Any other must leave at least one character over, so "A.*" fits
  // "AB" but not "A", and "A.*B" doesn't fit "AB".
  const auto goesOn = [](const OdString& rest, const OdString& piece, bool fits) {
    return piece.isEmpty() || (fits && rest.size() > piece.size());
  };
  if (pieces.size() == 1) return name == pattern || goesOn(name, pattern, name.startsWith(pattern));
  if (!goesOn(name, pieces.first(), name.startsWith(pieces.first()))) return false;
  OdString rest = name.mid(pieces.first().size());
  if (!goesOn(rest, pieces.last(), rest.endsWith(pieces.last()))) return false;
  // Cut off before the search, so that no middle piece can use up the characters of the last one.
  rest.chop(pieces.last().size());
  for (int i = 1; i + 1 < pieces.size(); ++i) {
    const int at = rest.indexOf(pieces[i]);
    if (at < 0) return false;
    rest = rest.mid(at + pieces[i].size());
  }
  return true;
}

namespace {

using namespace OdDgType;

// What can be asked about an element, as it is drawn. No value where its kind has none.
struct Shown {
  const OdDgElement& element;
  const OdDgGraphicsElementPtr graphics;  // null for a reference
  const OdGiContextForDgDatabase& context;
  const bool byLevel;
  // Computed from graphics, so it must stay declared after it. matchCriteria gives only the four
  // members before it in its braces.
  const OdDgLevelTableRecordPtr level =
      graphics ? graphics->getLevelId().open<OdDgLevelTableRecord>() : nullptr;

  std::optional<int> type() const { return element.getElementType(); }
  // False for a reference, which keeps the callers below from using the null graphics.
  bool isOneOf(std::initializer_list<int> types) const {
    return graphics && odDgIsOneOf(*type(), types);
  }

  std::optional<int> elementClass() const {
    return graphics ? std::optional(graphics->getElementClass()) : std::nullopt;
  }

  // A cell without a level goes by the name of the default level. Other graphics without one
  // answer an empty name, which is a value and fits criteria that list it.
  std::optional<OdString> levelName() const {
    if (!graphics) return {};
    const bool hasUsual = !level && type() == kCell && element.database();
    const auto named =
        hasUsual ? element.database()->getLevelTable()->openRecord(kDgDefaultLevel) : level;
    return named ? named->getName() : OdString();
  }

  // Of the palette; none for a colour beyond it.
  std::optional<uint32_t> drawnColor(uint32_t index) const {
    OdCmColor color;
    // Where the context resolves nothing, the element's own index stands.
    if (!context.resolveColor(index, color, level, byLevel)) return index;
    if (color.method() != OdCmColor::kByDgnIndex) return {};
    return color.value() & 0xFFFF;
  }
  std::optional<uint32_t> color() const {
    return graphics ? drawnColor(graphics->getColorIndex()) : std::nullopt;
  }
  std::optional<uint32_t> fillColor() const {
    const auto fill = isOneOf({kCell, kShape, kComplexShape, kEllipse, kBSplineCurve})
                          ? graphics->findLinkage<OdDgFillColorLinkage>()
                          : nullptr;
    // No fill answers 0 instead of no value, so that criteria can ask for it. A fill drawn in
    // colour 0 can't be told from that.
    return fill ? drawnColor(fill->getColor()) : 0;
  }

  bool hasLines() const {
    return isOneOf({kCell, kLine, kLineString, kShape, kCurve, kComplexString, kComplexShape,
                    kEllipse, kArc, kBSplineCurve, kDimension, kSharedCellReference});
  }
  std::optional<OdString> lineStyleName() const {
    uint32_t style = 0;
    if (!hasLines() || !element.database() ||
        !context.resolveLineStyle(graphics->getLineStyleEntryId(), style, level, byLevel))
      return {};
    const auto record = element.database()->getLineStyleId(style).open<OdDgTableRecord>();
    return record ? std::optional(record->getName()) : std::nullopt;
  }
  std::optional<uint32_t> weight() const {
    uint32_t drawn = 0;
    if (!hasLines() && !isOneOf({kSurface, kSolid, kCone, kBSplineSurface, kMultiline, kMesh}))
      return {};
    if (!context.resolveLineWeight(graphics->getLineWeight(), drawn, level, true, byLevel))
      return {};
    // What is compared is the weight that comes back from the conversion to a line weight, not the
    // resolved number itself.
    return lineWeightToDgnWeight(dgnWeightToLineWeight(drawn));
  }
};

}  // namespace

// Tests are joined by "and" across the criteria, while within one set a single fitting value is
// enough.
bool OdDgPsPlotStyle::matchCriteria(const OdDgElement& e, const OdGiContextForDgDatabase& context,
                                    const OdDgPsSelectionCriteria& c) const {
  const auto attachment = OdDgReferenceAttachmentHeader::cast(&e);
  const auto graphics = attachment ? OdDgGraphicsElementPtr() : OdDgGraphicsElement::cast(&e);
  // A reference is considered only by sections that name model numbers; other elements without
  // graphics never fit.
  if (c.inactive || (!graphics && (!attachment || c.modelNumbers.empty()))) return false;
  const Shown shown{e, graphics, context, settings_.levelSymbologyMode == 1};

  // None of the values that are asked for may be missing, and at least one must be asked for.
  bool asked = false;
  // Notes that something was asked for even if the test then fails. What isn't asked for passes
  // without running its test.
  const auto holds = [&asked](bool isAsked, const auto& test) {
    asked |= isAsked;
    return !isAsked || test();
  };
  const auto fits = [&](const auto& wanted, const auto& valueOf) {
    return holds(!wanted.empty(), [&] {
      // std::invoke lets the same code take members of Shown and the modelNumber lambda.
      const auto value = std::invoke(valueOf, shown);
      return value && wanted.count(*value);
    });
  };
  // Goes by the real level alone: the default name that levelName gives to cells doesn't count
  // here.
  const auto hasLevelLike = [&] {
    const OdString name = shown.level ? shown.level->getName() : OdString();
    return !name.isEmpty() && matchLevelPattern(c.levelNamePattern, name);
  };
  // Both ends belong to the range.
  const auto isInRange = [&c, id = e.elementId().getHandle()] {
    return std::any_of(c.elementIdRanges.begin(), c.elementIdRanges.end(),
                       [id](const auto& r) { return r.low <= id && id <= r.high; });
  };
  // For a plain element this is the number of its model, or -1 without one. For a reference it is
  // the attachment's number, unless the criteria list reference names: then the name must be among
  // them, and the number of the model that holds the reference counts.
  const auto modelNumber = [&](const Shown&) -> std::optional<int32_t> {
    const OdDgModelPtr model = odDgModelOf(e);
    const int32_t number = model ? int32_t(model->getEntryId()) : -1;
    if (!attachment) return number;
    if (number < 0 || c.referenceNames.empty()) return int32_t(attachment->getAttachNumber());
    if (!c.referenceNames.count(attachment->getLogicalName())) return {};
    return number;
  };
  // The order matters: asked is read only after the tests that set it. Model numbers come behind
  // it, so for a plain element they narrow a section but can't select by themselves; a reference
  // needs nothing else. Id ranges count only for elements in a database, and for others they are
  // neither tested nor taken as asked for.
  return fits(c.elementTypes, &Shown::type) && holds(!c.levelNamePattern.isEmpty(), hasLevelLike) &&
         fits(c.levelNames, &Shown::levelName) && fits(c.colors, &Shown::color) &&
         fits(c.elementClasses, &Shown::elementClass) &&
         fits(c.lineStyleNames, &Shown::lineStyleName) && fits(c.weights, &Shown::weight) &&
         fits(c.fillColors, &Shown::fillColor) &&
         holds(!c.elementIdRanges.empty() && e.isDatabaseResident(), isInRange) &&
         (asked || attachment) && fits(c.modelNumbers, modelNumber);
}

OdDgPlotStyleEntry OdDgPsPlotStyle::evaluate(const OdDgElement& element,
                                             const OdGiContextForDgDatabase& context) const {
  OdDgPlotStyleEntry entry;
  const auto graphics = OdDgGraphicsElement::cast(&element);
  const OdString text = graphics ? graphics->getShownText() : OdString();
  // Independent of the sections: the text is replaced even if none of them fits.
  if (!text.isEmpty() && hasTextSubstitution(text)) entry.textSubstitute = substituteText(text);
  for (const OdDgPsPlotStyleSection& s : sections_) {
    if (!matchCriteria(element, context, s.criteria)) continue;
    // When all sections are matched, later ones win value by value. If the first sets colour and
    // weight and the second only a colour, the entry ends with the second's colour and the first's
    // weight.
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
  // A null context_ also tells the destructor that there is nothing to put back.
  if (!context_ || !context_->isPlotGeneration() || !context_->getPlotStyleTable()) {
    context_ = nullptr;
    return;
  }
  // Starts with an empty map and keeps the previous one, so overrides may nest; the inner ones
  // must end first.
  outer_ = std::exchange(context_->entries_, {});
  model.forEachElement(kOdDgForRead, [this](OdDgElement& e) {
    evaluate(e);
    // The parts of these two kinds get entries of their own, under their own ids.
    if (e.getElementType() == OdDgType::kTextNode || e.getElementType() == OdDgType::kComplexString)
      e.components()->forEach(kOdDgForRead, [this](OdDgElement& part) { evaluate(part); });
  });
}

OdDgPlotStyleOverrides::~OdDgPlotStyleOverrides() {
  if (context_) context_->entries_ = std::move(outer_);
}

void OdDgPlotStyleOverrides::evaluate(const OdDgElement& e) {
  // Stored even if the entry changes nothing. The flag below is never cleared, so a single element
  // is enough to ask for a new order.
  const OdDgPlotStyleEntry& entry = context_->entries_[e.elementId()] =
      context_->getPlotStyleTable()->evaluate(e, *context_);
  if (entry.displayPriority || OdDgReferenceAttachmentHeader::cast(&e)) needsResort_ = true;
}
