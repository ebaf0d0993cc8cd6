/*
 * Turns multiline profiles of designs into multiline styles of a drawing, so that equal profiles
 * can share one. A description gets its cap flags from setCaps and its lines from addLine;
 * findMLineStyle compares it with those that the import context remembers, and createMLineStyle
 * writes a new style and remembers its description there. Creation doesn't search by itself, so a
 * caller that wants to share has to ask findMLineStyle first.
 */
#include "dgnimport/MLineStyles.h"

#include <algorithm>
#include <cmath>

#include "dgnimport/FreeName.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbSymbolTable.h"

namespace TD_DGN_IMPORT {

using Description = OdDgnMLineStyleDescription;

static bool areEqual(double a, double b) { return std::fabs(a - b) <= kGeTol; }

// Between the outermost lines; 0 without any.
static double middleOf(const Description& d) {
  if (d.lines.empty()) return 0;
  const auto [low, high] = std::minmax_element(
      d.lines.begin(), d.lines.end(),
      [](const Description::Line& a, const Description::Line& b) { return a.offset < b.offset; });
  return (low->offset + high->offset) / 2;
}

static bool isSame(const Description& stored, const Description& wanted) {
  // The fill colour counts only while the fill is on. A centred profile may use a style that
  // wasn't centred on creation only if the middle of its lines lies at 0 anyway.
  if (stored.flags != wanted.flags || stored.lines.size() != wanted.lines.size() ||
      !areEqual(stored.startAngle, wanted.startAngle) ||
      !areEqual(stored.endAngle, wanted.endAngle) ||
      (stored.flags & OdDbMlineStyle::kFillOn && stored.fillColorIndex != wanted.fillColorIndex) ||
      (wanted.justification == Description::kCentered &&
       stored.justification != Description::kCentered && !areEqual(middleOf(stored), 0)))
    return false;
  // To one side only the distances count: stored offsets 0, 1, 3 equal wanted 5, 6, 8 with a shift
  // of -5. The sizes are equal here, so wanted has a first line too.
  const bool isMoved = wanted.justification > Description::kCentered && !stored.lines.empty();
  const double shift = isMoved ? stored.lines[0].offset - wanted.lines[0].offset : 0;
  return std::equal(stored.lines.begin(), stored.lines.end(), wanted.lines.begin(),
                    [shift](const Description::Line& s, const Description::Line& w) {
                      return s.colorIndex == w.colorIndex && s.lineStyle == w.lineStyle &&
                             areEqual(s.offset, w.offset + shift);
                    });
}

void Description::setCaps(const OdDgMultilineSymbology& start, const OdDgMultilineSymbology& end,
                          const OdDgMultilineSymbology& joint) {
  using Style = OdDbMlineStyle;
  using Symbology = OdDgMultilineSymbology;
  // Clears as well as sets, so a second call leaves no old caps behind, while other flags such as
  // the fill stay.
  const auto take = [this](const Symbology& cap, Symbology::Flag from, Style::Flag to) {
    flags = cap.has(from) ? flags | to : flags & ~to;
  };
  take(joint, Symbology::kCapLine, Style::kShowMiters);
  take(start, Symbology::kCapLine, Style::kStartSquareCap);
  take(start, Symbology::kCapInnerArcs, Style::kStartInnerArcs);
  take(start, Symbology::kCapOuterArc, Style::kStartRoundCap);
  take(end, Symbology::kCapLine, Style::kEndSquareCap);
  take(end, Symbology::kCapInnerArcs, Style::kEndInnerArcs);
  take(end, Symbology::kCapOuterArc, Style::kEndRoundCap);
}

void Description::addLine(const OdDgMultilineProfile& profile, double offset, uint32_t colorIndex,
                          uint32_t lineStyle) {
  const OdDgMultilineSymbology& s = profile.symbology;
  lines.push_back({offset, s.has(s.kUseColor) ? s.color : colorIndex,
                   s.has(s.kUseStyle) ? s.style : lineStyle});
}

double mlineCapAngle(double angle) {
  angle = std::fmod(angle, kPi);
  if (angle < 0) angle += kPi;
  // The sine is near 0 at both ends of the range, so 0 and pi both become pi / 2. An angle of -pi
  // / 4 has become 3 pi / 4 by now.
  return std::sin(angle) <= kGeTol ? kPi / 2 : angle;
}

OdDbObjectId findMLineStyle(const Description& wanted) {
  const auto& styles = OdDgnImportContext::current().mlineStyles;
  // The profile of an element takes the style of its own table record first, if the two are still
  // equal. After that only styles made for elements are open to it, not those of other records.
  for (const auto& [id, stored] : styles)
    if (stored.fromStyleTable && !wanted.fromStyleTable &&
        stored.styleRecord == wanted.styleRecord && isSame(stored, wanted))
      return id;
  for (const auto& [id, stored] : styles)
    if (!stored.fromStyleTable && isSame(stored, wanted)) return id;
  return {};
}

OdDbObjectId createMLineStyle(const Description& d, OdDbDatabase& drawing, OdDgDatabase* design) {
  OdDbDictionary& styles = *drawing.dictionaryNamed("ACAD_MLINESTYLE");
  OdString name = odDbValidName(OdString(d.name).remove(' ').left(32));
  if (name.isEmpty()) name = "MLStyle_0";
  name = freeName(styles, name, "MLStyle_");

  const auto style = odNew<OdDbMlineStyle>();
  style->name = name;
  style->flags = d.flags;
  style->startAngle = d.startAngle;
  style->endAngle = d.endAngle;
  style->fillColor = dgnColorIndexToCmColor(design, d.fillColorIndex);
  style->elements.clear();
  // Centred lines at 0 and 4 come to lie at -2 and 2.
  const double middle = d.justification == Description::kCentered ? middleOf(d) : 0;
  for (const Description::Line& line : d.lines)
    style->elements.push_back({line.offset - middle,
                               dgnColorIndexToCmColor(design, line.colorIndex),
                               lineStyleToLinetypeId(drawing, design, line.lineStyle)});
  std::stable_sort(style->elements.begin(), style->elements.end(),
                   [](const auto& a, const auto& b) { return a.offset > b.offset; });
  const OdDbObjectId id = styles.setAt(name, style);
  // The description keeps its offsets and order from before centring and sorting, as isSame
  // compares descriptions and not finished styles.
  if (OdDgnImportContext::isImporting()) OdDgnImportContext::current().mlineStyles.emplace(id, d);
  return id;
}

}  // namespace TD_DGN_IMPORT
