// Multilines stay multilines where those of drawings can show the same. All others are drawn: gaps,
// and lines with a level, weight or line style scale of their own, have no other form.
#include <cmath>

#include "dgn/source/curves/OdDgMultiline.h"
#include "dgn/source/curves/OdDgPatternStroker.h"
#include "dgn/source/elements/linkages/OdDgLineStyleModificationLinkage.h"
#include "dgnimport/DgnImporter.h"
#include "dgnimport/OdDgnImportContext.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "dgnimport/converters/Fills.h"
#include "dgnimport/explode/OdTGDrawObjectForExplode.h"
#include "kit/database/OdDbMline.h"

namespace TD_DGN_IMPORT {

namespace {

// The angle, once converted, may be at most 80 degrees from square, so it lies between 10 and 170.
// A cap at 5 degrees would have the multiline drawn.
bool canSlant(double capAngle) {
  constexpr double kLeast = kPi / 18;
  return std::fabs(mlineCapAngle(capAngle) - kPi / 2) <= kPi / 2 - kLeast;
}

// Any one of a line, inner arcs or an outer arc makes a cap.
bool hasCap(const OdDgMultilineSymbology& cap) {
  return cap.has(cap.kCapLine) || cap.has(cap.kCapInnerArcs) || cap.has(cap.kCapOuterArc);
}

// One modification aimed at the lines of the multiline is enough to have it drawn.
bool hasLinesOfOwnScale(const OdDgMultiline& from) {
  for (const OdDgAttributeLinkagePtr& l :
       from.getLinkages(OdDgLineStyleModificationLinkage::kPrimaryId)) {
    const auto change = OdDgLineStyleModificationLinkage::cast(l.get());
    if (change && change->hasMultilineTarget()) return true;
  }
  return false;
}

// Every condition must hold, or convertElement() draws the element: at least two points, 1 to 16
// lines, no thickness, no pattern, no breaks at any point, and caps that aren't too slanted.
bool fitsDrawings(const OdDgMultiline& from) {
  constexpr size_t kMaxLines = 16;
  // Which holds for some of the line styles alone.
  const bool isScaled = std::fabs(getElementLineStyleScale(from) - 1) > kGeTol;
  const auto& profiles = from.profiles();
  const auto& points = from.points();
  return points.size() > 1 && !profiles.empty() && profiles.size() <= kMaxLines &&
         std::fabs(from.getThickness()) <= kGeTol && !findPattern(from).second &&
         !hasLinesOfOwnScale(from) && canSlant(from.getOriginCapAngle()) &&
         canSlant(from.getEndCapAngle()) &&
         std::all_of(points.begin(), points.end(),
                     [](const OdDgMultilinePoint& p) { return p.breaks.empty(); }) &&
         std::all_of(profiles.begin(), profiles.end(), [&](const OdDgMultilineProfile& p) {
           const OdDgMultilineSymbology& s = p.symbology;
           // Zero and UINT32_MAX both mean that the line has no level of its own.
           const bool ownLevel = s.level && s.level != UINT32_MAX;
           // A level or weight of its own does no harm while it equals that of the whole. A line
           // style of its own is fine as long as the element has a scale of 1.
           return (!ownLevel || s.level == from.getLevelEntryId()) &&
                  (!s.has(s.kUseWeight) || s.weight == from.getLineWeight()) &&
                  (!s.has(s.kUseStyle) || !s.style || !isScaled);
         });
}

// Gathers all that makes up the style in a description and looks for a style that matches it, so
// that multilines alike can share one. A new style is created only if none is found.
OdDbObjectId mlineStyleOf(const OdDgMultiline& from, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  OdDgnMLineStyleDescription d;
  d.setCaps(from.getStartCap(), from.getEndCap(), from.getJointCap());
  if (hasShownFillColor(from)) {
    d.flags |= OdDbMlineStyle::kFillOn;
    // hasShownFillColor() has just told that there is a colour, so the linkage is used without a
    // test.
    d.fillColorIndex = from.findLinkage<OdDgFillColorLinkage>()->getColor();
  }
  // Caps are between lines: a single one has none, and ends square.
  const bool hasCaps = from.getProfilesCount() > 1;
  d.startAngle = hasCaps ? mlineCapAngle(from.getOriginCapAngle()) : kPi / 2;
  d.endAngle = hasCaps ? mlineCapAngle(from.getEndCapAngle()) : kPi / 2;
  // Checked before the cast, so that a value past the last known one leaves the justification of
  // the description as it was.
  if (from.getApplyJustificationFlag() && from.getJustification() <= d.kToOtherSide)
    d.justification = OdDgnMLineStyleDescription::Justification(from.getJustification());
  d.styleRecord = from.database()->getElementId(from.getMultilineStyleId());
  for (const OdDgMultilineProfile& p : from.profiles())
    d.addLine(p, p.offset, from.getColorIndex(), from.getLineStyleEntryId());
  const OdDbObjectId known = findMLineStyle(d);
  if (context.importer) context.importer->flagResourceUsed(known);
  return known.isNull() ? createMLineStyle(d, drawing, from.database()) : known;
}

class OdDgnMultilineImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgMultiline&>(element);
    if (!fitsDrawings(from)) {
      explodeElement(element, owner);
      return;
    }
    const auto mline = odNew<OdDbMline>();
    mline->setStyle(mlineStyleOf(from, *owner.database()));
    const bool sided = from.getApplyJustificationFlag();
    // 2 is top and 3 is bottom. Any other value, or a justification that isn't applied, puts the
    // line of the points at zero.
    mline->setJustification(sided && from.getJustification() == 2   ? mline->kTop
                            : sided && from.getJustification() == 3 ? mline->kBottom
                                                                    : mline->kZero);
    mline->setNormal(from.getZVector());
    // Caps are suppressed by the flag of each end, apart from the style, when the design has none
    // of the three forms there.
    mline->suppressStartCaps(!hasCap(from.getStartCap()));
    mline->suppressEndCaps(!hasCap(from.getEndCap()));
    // Tests for vertices first, so that the index -1 is never looked up while the multiline is
    // still empty.
    const auto isAt = [&mline](int vertex, const OdGePoint3d& p) {
      return mline->numVertices() && mline->vertexAt(vertex).isEqualTo(p);
    };
    for (const OdDgMultilinePoint& p : from.points()) {
      // The last point of a closed one may be the first once more.
      const bool closes =
          from.getClosedFlag() && &p == &from.points().back() && isAt(0, p.position);
      // Drops a point equal to the one before it, which would make a segment without length. A
      // closed multiline through A, A, B, C, A keeps A, B and C. A return to A before the last
      // point is kept.
      if (!closes && !isAt(mline->numVertices() - 1, p.position)) mline->appendSeg(p.position);
    }
    // Counts what is left after points were dropped: with two vertices or fewer there is nothing
    // to close, and the multiline stays open.
    mline->setClosed(from.getClosedFlag() && mline->numVertices() > 2);
    appendImportedEntity(from, mline, owner);
  }
};

}  // namespace

// One converter serves all multilines and decides for each whether it stays one or is drawn.
void attachDgnMultilinesImport(OdDgnImportPEs& all) {
  all.attach<OdDgMultiline, OdDgnMultilineImportPE>();
}

}  // namespace TD_DGN_IMPORT
