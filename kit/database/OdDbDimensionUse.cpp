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

template <class T>
bool isSame(const T& a, const T& b) {
  constexpr double kNegligible = 1e-6;
  if constexpr (std::is_same_v<T, double>)
    return std::fabs(a - b) <= kNegligible * std::fabs(a);
  else
    return a == b;
}

void applyScale(OdDbDimVars& vars, double scale) {
  if (vars.DIMSCALE > 0) scale *= vars.DIMSCALE;
  vars.DIMSCALE = 1;
  for (double* size : {&vars.DIMTXT, &vars.DIMASZ, &vars.DIMTSZ, &vars.DIMEXO, &vars.DIMEXE,
                       &vars.DIMGAP, &vars.DIMCEN, &vars.DIMDLI, &vars.DIMDLE, &vars.DIMFXL})
    *size *= scale;
}

// For all ends of dimension lines. One that the user drew may have any size; its own counts.
void takeOneArrow(OdDbDimVars& vars) {
  if (vars.DIMSAH) vars.DIMBLK = vars.DIMBLK1;
  vars.DIMSAH = false;
  const auto* block = vars.DIMBLK.get<OdDbBlockTableRecord>();
  if (!block || block->getName().startsWith('_')) return;
  const OdDbArrowLook arrow = odDbArrowLook(vars);
  vars.DIMASZ = arrow.size;
  vars.DIMTSZ = arrow.isStroke ? arrow.size : 0;
  vars.DIMBLK = OdDbObjectId();
}

}  // namespace

OdDbArrowLook odDbArrowLook(const OdDbDimVars& vars) {
  if (vars.DIMTSZ > 0) return {vars.DIMTSZ, true};
  const auto* block = (vars.DIMSAH ? vars.DIMBLK1 : vars.DIMBLK).get<OdDbBlockTableRecord>();
  if (!block) return {vars.DIMASZ};
  const OdString name = block->getName().toUpper();
  if (name.contains("ARCHTICK") || name == "_OBLIQUE") return {vars.DIMASZ, true};
  if (name.startsWith('_')) return {vars.DIMASZ};

  // Drawn by the user: lines across the end of the dimension line are a stroke.
  OdGeExtents3d e;
  if (block->getGeomExtents(e) != eOk) return {vars.DIMASZ};
  const OdGeVector3d extent = e.max - e.min, offset = e.max.asVector() + e.min.asVector();
  bool isStroke = offset.length() <= 0.01 * extent.length();
  block->forEachEntity(
      [&](const OdDbEntity& piece) { isStroke = isStroke && piece.isKindOf(OdDbLine::rxClass()); });
  return {vars.DIMASZ * std::max(extent.x, extent.y), isStroke};
}

OdDbDimVars odDbDrawnDimVars(const OdDbDimension& dimension) {
  OdDbDimVars vars = dimension.dimVars();
  double drawn = 0;
  if (const auto* picture = dimension.dimBlockId().get<OdDbBlockTableRecord>())
    picture->forEachEntity([&](const OdDbEntity& piece) {
      if (const auto* text = dynamic_cast<const OdDbMText*>(&piece))
        drawn = std::max(drawn, text->textHeight());
      else if (const auto* line = dynamic_cast<const OdDbText*>(&piece))
        drawn = std::max(drawn, line->height());
    });
  constexpr double kNegligible = 0.01;
  const double difference = std::fabs(vars.DIMTXT * vars.DIMSCALE - drawn);
  if (!(drawn > 0) || difference <= kNegligible * drawn) return vars;
  if (vars.DIMSCALE > 0)
    vars.DIMTXT = drawn / vars.DIMSCALE;
  else if (vars.DIMTXT > 0)
    vars.DIMSCALE = drawn / vars.DIMTXT;
  return vars;
}

OdDbDimensionUse::OdDbDimensionUse(const OdDbDatabase& database) : database_(database) {
  const OdDbSymbolTable* blocks = database.table(OdDbFields::kBlocks);
  if (!blocks) return;
  blocks->forEach<OdDbBlockTableRecord>([this](const OdDbBlockTableRecord& block) {
    Content& content = contents_[block.objectId()];
    if (block.isLayout()) layouts_.push_back(block.objectId());
    block.forEachEntity([&](const OdDbEntity& e) {
      if (const auto* reference = dynamic_cast<const OdDbBlockReference*>(&e)) {
        content.references.push_back(reference);
        referred_.insert(reference->blockTableRecord());
      } else if (const auto* dimension = dynamic_cast<const OdDbDimension*>(&e)) {
        content.dimensions.push_back(dimension);
        drawn_.insert(dimension->dimBlockId());
      }
    });
  });
}

bool OdDbDimensionUse::isPicture(const OdDbBlockTableRecord& block) const {
  return !block.isLayout() && !referred_.count(block.objectId()) &&
         (drawn_.count(block.objectId()) || block.getName().startsWith("*D"));
}

OdDbDimVars OdDbDimensionUse::usualVars(bool asSeen) const {
  constexpr size_t kEnough = 10'000;
  std::vector<OdDbDimVars> all;
  std::deque<std::pair<OdDbObjectId, double>> seen;  // blocks with the scale of their first place
  std::unordered_set<OdDbObjectId> met;
  for (OdDbObjectId block : layouts_) seen.emplace_back(block, 1);
  for (; !seen.empty() && all.size() < kEnough; seen.pop_front()) {
    const auto [block, scale] = seen.front();
    const auto content = contents_.find(block);
    if (content == contents_.end() || !met.insert(block).second) continue;
    for (const OdDbDimension* dimension : content->second.dimensions) {
      if (!dimension->isVisible()) continue;
      all.push_back(odDbDrawnDimVars(*dimension));
      if (asSeen) applyScale(all.back(), scale);
    }
    for (const OdDbBlockReference* reference : content->second.references)
      if (reference->isVisible())
        seen.emplace_back(reference->blockTableRecord(),
                          scale * std::cbrt(std::fabs(reference->blockTransform().det())));
  }

  OdDbDimVars usual = database_.header();
  for (const OdDbDimVar& row : odDbDimVars())
    std::visit(
        [&](auto member) {
          using Value = std::decay_t<decltype(usual.*member)>;
          std::vector<std::pair<Value, int>> votes{{usual.*member, 0}};  // which wins a tie
          for (const OdDbDimVars& vars : all) {
            const auto same = std::find_if(votes.begin(), votes.end(), [&](const auto& v) {
              return isSame(v.first, vars.*member);
            });
            if (same == votes.end())
              votes.emplace_back(vars.*member, 1);
            else
              ++same->second;
          }
          usual.*member = std::max_element(votes.begin(), votes.end(), [](auto& a, auto& b) {
                            return a.second < b.second;
                          })->first;
        },
        row.member);
  if (asSeen) takeOneArrow(usual);
  return usual;
}
