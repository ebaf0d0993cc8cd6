/*
 * Finds the settings a drawing's dimensions share by a vote among them, and tells blocks that
 * merely picture a dimension from ordinary ones. The constructor walks the block table once and
 * keeps pointers to references and dimensions, so the database must outlive the object and those
 * entities must stay. usualVars() follows visible references from the layouts, turns to the
 * remaining dimensions only if that finds none, and then picks variable by variable. Its voters
 * come from odDbDrawnDimVars(), which first fits the stored sizes to the drawn text.
 */
#include "kit/database/OdDbDimensionUse.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbMText.h"
#include "kit/database/OdDbText.h"

namespace {

// Doubles match within a millionth of the first argument, so a zero matches only zero. Other types
// must be equal.
template <class T>
bool isSame(const T& a, const T& b) {
  constexpr double kNegligible = 1e-6;
  if constexpr (std::is_same_v<T, double>)
    return std::fabs(a - b) <= kNegligible * std::fabs(a);
  else
    return a == b;
}

// Lengths that grow with DIMSCALE. The list decides what applyScale() multiplies, what
// hiddenOnes() takes from the header and what usualVars() chooses among dimensions of the usual
// scale.
constexpr double OdDbDimVars::*kSizes[] = {
    &OdDbDimVars::DIMTXT, &OdDbDimVars::DIMASZ, &OdDbDimVars::DIMTSZ, &OdDbDimVars::DIMEXO,
    &OdDbDimVars::DIMEXE, &OdDbDimVars::DIMGAP, &OdDbDimVars::DIMCEN, &OdDbDimVars::DIMDLI,
    &OdDbDimVars::DIMDLE, &OdDbDimVars::DIMFXL};

// Moves the scale into the sizes: DIMTXT 2.5 with DIMSCALE 2 in a reference of scale 50 becomes
// 250, and DIMSCALE 1. A DIMSCALE of 0 adds no factor.
void applyScale(OdDbDimVars& vars, double scale) {
  if (vars.DIMSCALE > 0) scale *= vars.DIMSCALE;
  vars.DIMSCALE = 1;
  for (auto size : kSizes) vars.*size *= scale;
}

// For all ends of dimension lines. One that the user drew may have any size; its own counts.
void takeOneArrow(OdDbDimVars& vars) {
  if (vars.DIMSAH) vars.DIMBLK = vars.DIMBLK1;
  vars.DIMSAH = false;
  const auto* block = vars.DIMBLK.get<OdDbBlockTableRecord>();
  if (!block || block->getName().startsWith('_')) return;
  // Taken before DIMASZ and DIMTSZ change, as the look is worked out from both. Blocks whose names
  // begin with an underscore have left above and keep their block.
  const OdDbArrowLook arrow = odDbArrowLook(vars);
  vars.DIMASZ = arrow.size;
  vars.DIMTSZ = arrow.isStroke ? arrow.size : 0;
  vars.DIMBLK = OdDbObjectId();
}

}  // namespace

OdDbArrowLook odDbArrowLook(const OdDbDimVars& vars) {
  // A stroke size overrides any arrow block.
  if (vars.DIMTSZ > 0) return {vars.DIMTSZ, true};
  const auto* block = (vars.DIMSAH ? vars.DIMBLK1 : vars.DIMBLK).get<OdDbBlockTableRecord>();
  if (!block) return {vars.DIMASZ};
  const OdString name = block->getName().toUpper();
  if (name.contains("ARCHTICK") || name == "_OBLIQUE") return {vars.DIMASZ, true};
  if (name.startsWith('_')) return {vars.DIMASZ};

  // Drawn by the user: lines across the end of the dimension line are a stroke.
  OdGeExtents3d e;
  if (block->getGeomExtents(e) != eOk) return {vars.DIMASZ};
  // The offset is twice the centre of the extents. A line from (-0.5, -0.5) to (0.5, 0.5) has
  // offset 0 and may be a stroke; a head reaching from -1 to 0 is off centre and is none.
  const OdGeVector3d extent = e.max - e.min, offset = e.max.asVector() + e.min.asVector();
  bool isStroke = offset.length() <= 0.01 * extent.length();
  // One piece that is not a line is enough to make it no stroke.
  block->forEachEntity(
      [&](const OdDbEntity& piece) { isStroke = isStroke && piece.isKindOf(OdDbLine::rxClass()); });
  // DIMASZ scales the block, so one that is 0.5 wide and 0.2 high is seen at half of DIMASZ.
  return {vars.DIMASZ * std::max(extent.x, extent.y), isStroke};
}

bool odDbMeasuresAngle(const OdDbDimension& dimension) {
  return dimension.isKindOf(OdDb2LineAngularDimension::rxClass()) ||
         (dimension.isKindOf(OdDb3PointAngularDimension::rxClass()) &&
          !dimension.isKindOf(OdDbArcDimension::rxClass()));
}

OdDbDimVars odDbDrawnDimVars(const OdDbDimension& dimension) {
  OdDbDimVars vars = dimension.dimVars();
  // The tallest text of the picture; it stays 0 without a picture or text, and then the variables
  // are returned as stored.
  double drawn = 0;
  if (const auto* picture = dimension.dimBlockId().get<OdDbBlockTableRecord>())
    picture->forEachEntity([&](const OdDbEntity& piece) {
      if (const auto* text = dynamic_cast<const OdDbMText*>(&piece)) {
        drawn = std::max(drawn, text->textHeight());
      } else if (const auto* line = dynamic_cast<const OdDbText*>(&piece)) {
        drawn = std::max(drawn, line->height());
        // Before R13 nothing else says it.
        if (vars.DIMTXSTY.isNull()) vars.DIMTXSTY = line->textStyle();
      }
    });
  constexpr double kNegligible = 0.01;
  const double difference = std::fabs(vars.DIMTXT * vars.DIMSCALE - drawn);
  if (!(drawn > 0) || difference <= kNegligible * drawn) return vars;
  // With DIMTXT 2.5 and DIMSCALE 2, a text drawn 10 high makes DIMTXT 5. With DIMSCALE 0 it makes
  // DIMSCALE 4 instead, which enlarges the other sizes as well.
  if (vars.DIMSCALE > 0)
    vars.DIMTXT = drawn / vars.DIMSCALE;
  else if (vars.DIMTXT > 0)
    vars.DIMSCALE = drawn / vars.DIMTXT;
  return vars;
}

OdGePoint3d odDbTextMiddle(const OdDbDimension& dimension) {
  constexpr int kWithLeader = 1;
  constexpr double kFlat = 0.26;  // 15 degrees: below it programs store the one or the other
  OdGePoint3d middle = dimension.textPosition();
  const auto* chord = dynamic_cast<const OdDbChordDimension*>(&dimension);
  const auto* picture = dimension.dimBlockId().get<OdDbBlockTableRecord>();
  if (!chord || !picture || dimension.dimVars().DIMTMOVE != kWithLeader) return middle;
  picture->forEachEntity([&](const OdDbEntity& piece) {
    const auto* text = dynamic_cast<const OdDbMText*>(&piece);
    if (!text) return;
    const OdGeMatrix3d m = dimension.blockTransform();
    const OdGeVector3d along = (m * text->direction()).normal();
    // The cross product grows with the sine of the angle between text and measured line, and 0.26
    // is about the sine of 15 degrees. Only the part along the text is moved: a middle at (0, 0)
    // and a level text at (5, 1) give (5, 0).
    if (along.cross(chord->line()).length() > kFlat * chord->measurement())
      middle = middle + along * along.dot(m * text->location() - middle);
  });
  return middle;
}

OdDbDimensionUse::OdDbDimensionUse(const OdDbDatabase& database) : database_(database) {
  const OdDbSymbolTable* blocks = database.table(OdDbFields::kBlocks);
  const bool hasAny =
      database.hadAny(OdDbDimension::rxClass()) || database.hadAny(OdDbBlockReference::rxClass());
  // With everything left empty, isPicture() still goes by names and usualVars() returns the
  // header's values.
  if (!blocks || !hasAny) return;
  blocks->forEach<OdDbBlockTableRecord>([this](const OdDbBlockTableRecord& block) {
    Content& content = contents_[block.objectId()];
    if (block.isLayout()) layouts_.push_back(block.objectId());
    block.forEachEntity([&](const OdDbEntity& e) {
      if (e.isKindOf(OdDbBlockReference::rxClass())) {
        const auto& reference = static_cast<const OdDbBlockReference&>(e);
        content.references.push_back(&reference);
        // Hidden references count here too, so a block they show is not taken for a picture.
        referred_.insert(reference.blockTableRecord());
      } else if (e.isKindOf(OdDbDimension::rxClass())) {
        const auto& dimension = static_cast<const OdDbDimension&>(e);
        content.dimensions.push_back(&dimension);
        drawn_.insert(dimension.dimBlockId());
      }
    });
  });
}

bool OdDbDimensionUse::isPicture(const OdDbBlockTableRecord& block) const {
  return !block.isLayout() && !referred_.count(block.objectId()) &&
         (drawn_.count(block.objectId()) || block.getName().startsWith("*D"));
}

constexpr size_t kEnough = 10'000;  // dimensions, to know what is usual

// Goes breadth first from the layouts. Each block is entered once, which also ends circular
// references, and its dimensions vote once however often it is inserted.
std::vector<OdDbDimensionUse::Voter> OdDbDimensionUse::seenOnes(bool asSeen) const {
  std::vector<Voter> all;
  std::deque<std::pair<OdDbObjectId, double>> seen;  // blocks with the scale of their first place
  std::unordered_set<OdDbObjectId> met;
  for (OdDbObjectId block : layouts_) seen.emplace_back(block, 1);
  for (; !seen.empty() && all.size() < kEnough; seen.pop_front()) {
    const auto [block, scale] = seen.front();
    const auto content = contents_.find(block);
    if (content == contents_.end() || !met.insert(block).second) continue;
    for (const OdDbDimension* dimension : content->second.dimensions) {
      if (!dimension->isVisible() || all.size() >= kEnough) continue;
      all.push_back({odDbDrawnDimVars(*dimension), odDbMeasuresAngle(*dimension)});
      // Comes after odDbDrawnDimVars(), which still needs the dimension's own DIMSCALE to compare
      // heights.
      if (asSeen) applyScale(all.back().vars, scale);
    }
    // The cube root of the determinant is the mean scale: 2 in all three directions gives 8 and so
    // 2, and a mirrored reference counts like a plain one. Scales multiply on the way down.
    for (const OdDbBlockReference* reference : content->second.references)
      if (reference->isVisible())
        seen.emplace_back(reference->blockTableRecord(),
                          scale * std::cbrt(std::fabs(reference->blockTransform().det())));
  }
  return all;
}

// At which scale they will be seen is unknown, but they say how the drawing writes its numbers.
std::vector<OdDbDimensionUse::Voter> OdDbDimensionUse::hiddenOnes(bool asSeen) const {
  std::vector<Voter> all;
  // Visibility is not asked, since usualVars() comes here only after seenOnes() found nothing.
  for (const auto& [block, content] : contents_)
    for (const OdDbDimension* dimension : content.dimensions) {
      if (all.size() >= kEnough) return all;
      all.push_back({odDbDrawnDimVars(*dimension), odDbMeasuresAngle(*dimension)});
      if (!asSeen) continue;
      for (auto size : kSizes) all.back().vars.*size = database_.header().*size;
    }
  return all;
}

// Takes the value that most of them have. Its own wins a tie.
template <class Member>
static void takeUsual(OdDbDimVars& usual, Member member,
                      const std::vector<const OdDbDimVars*>& voters) {
  using Value = std::decay_t<decltype(usual.*member)>;
  // The present value starts with no votes, so it stays when there are no voters.
  std::vector<std::pair<Value, int>> votes{{usual.*member, 0}};
  for (const OdDbDimVars* vars : voters) {
    const auto same = std::find_if(votes.begin(), votes.end(),
                                   [&](const auto& v) { return isSame(v.first, vars->*member); });
    if (same == votes.end())
      votes.emplace_back(vars->*member, 1);
    else
      ++same->second;
  }
  // The first of equal counts is taken: after the present value, the one met earliest.
  usual.*member = std::max_element(votes.begin(), votes.end(), [](auto& a, auto& b) {
                    return a.second < b.second;
                  })->first;
}

OdDbDimVars OdDbDimensionUse::usualVars(bool asSeen) const {
  std::vector<Voter> all = seenOnes(asSeen);
  if (all.empty()) all = hiddenOnes(asSeen);
  OdDbDimVars usual = database_.header();
  std::vector<const OdDbDimVars*> voters, lengths, angles, ofUnit, ofScale;
  for (const Voter& v : all) {
    // These point into `all`, which must not grow or move from here on.
    voters.push_back(&v.vars);
    (v.measuresAngle ? angles : lengths).push_back(&v.vars);
  }
  // Decimals go with their unit and sizes with their scale, or nobody would have both.
  takeUsual(usual, &OdDbDimVars::DIMLUNIT, lengths);
  takeUsual(usual, &OdDbDimVars::DIMSCALE, voters);
  // Suppose three decimal dimensions have DIMDEC 1, 2 and 3 and two architectural ones have 4.
  // Among all five, 4 would win, though no decimal one has it; among the decimal ones it gets no
  // vote.
  for (const OdDbDimVars* vars : lengths)
    if (vars->DIMLUNIT == usual.DIMLUNIT) ofUnit.push_back(vars);
  for (const OdDbDimVars* vars : voters)
    if (isSame(vars->DIMSCALE, usual.DIMSCALE)) ofScale.push_back(vars);
  for (const OdDbDimVar& row : odDbDimVars()) {
    const auto is = [&row](auto member) { return row.member == OdDbDimVar::Member(member); };
    const bool isSize = std::any_of(std::begin(kSizes), std::end(kSizes), is);
    const bool isFormat = is(&OdDbDimVars::DIMDEC) || is(&OdDbDimVars::DIMZIN) ||
                          is(&OdDbDimVars::DIMRND) || is(&OdDbDimVars::DIMFRAC);
    const bool isAngleFormat =
        is(&OdDbDimVars::DIMADEC) || is(&OdDbDimVars::DIMAUNIT) || is(&OdDbDimVars::DIMAZIN);
    // Already chosen above, and the groups of voters rest on them.
    if (is(&OdDbDimVars::DIMLUNIT) || is(&OdDbDimVars::DIMSCALE)) continue;
    // Without angular dimensions `angles` is empty, and the header's angle format stays.
    const auto& choosers = isSize ? ofScale : isFormat ? ofUnit : isAngleFormat ? angles : voters;
    std::visit([&](auto member) { takeUsual(usual, member, choosers); }, row.member);
  }
  // Last, because it rewrites the arrow variables together, after each has had its own vote.
  if (asSeen) takeOneArrow(usual);
  return usual;
}
