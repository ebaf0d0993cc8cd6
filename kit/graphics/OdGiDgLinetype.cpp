/*
 * Reduces the components to one list of dashes and gaps: the first component that shows a dash
 * wins, and base dashes count only when no component has another dash.
 */
#include "kit/graphics/OdGiDgLinetype.h"

std::vector<double> odGiPlainDashes(const std::vector<OdGiDgLinetypeComponent>& components) {
  using Stroke = OdGiDgLinetypeStroke;
  for (uint32_t visible : {Stroke::kDash, Stroke::kBaseDash}) {
    std::vector<double> first;
    for (const OdGiDgLinetypeComponent& c : components) {
      std::vector<double> dashes;
      bool isSeen = false, hasGaps = false;
      for (const Stroke& s : c.strokes) {
        const bool isDash = s.flags & visible;
        isSeen = isSeen || isDash;
        hasGaps = hasGaps || (!isDash && s.length > 0);
        if (isDash || s.length > 0) dashes.push_back(isDash ? s.length : -s.length);
      }
      if (isSeen && !hasGaps) return {};  // a whole line, whatever is beside it
      // The search goes on, for a later component without gaps still makes the line whole.
      if (isSeen && first.empty()) first = dashes;
    }
    if (!first.empty()) return first;
  }
  return {};
}
