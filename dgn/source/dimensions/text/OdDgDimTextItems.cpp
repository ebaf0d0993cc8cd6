/*
 * Arranges text items with looks of their own in lines and returns them as one block. The items
 * are first shared out among lines, then each line gets its height from its items, and last the
 * lines are placed from the top down, so that the bottom of the last one lies at Y 0.
 */
#include "dgn/source/dimensions/text/OdDgDimTextItems.h"

#include <algorithm>

#include "dgn/source/models/OdDgModel.h"

namespace {

struct Item {
  OdDgDimTextBlock block;
  double offset = 0;  // down from the middle of its line, as it is stored
  int fractionSection = OdDgTextExtendedProperties::kNoFraction;
  double x = 0;
};

struct Line {
  // A denominator goes below its numerator.
  void add(Item item) {
    const bool isBelow = item.fractionSection == OdDgTextExtendedProperties::kDenominator &&
                         !items.empty() &&
                         items.back().fractionSection == OdDgTextExtendedProperties::kNumerator;
    item.x = isBelow ? items.back().x : width;
    width = std::max(width, item.x + item.block.getWidth());
    items.push_back(std::move(item));
  }
  std::vector<Item> items;
  double width = 0, height = 0;
};

// The share of a line's spare width that goes to its left: with 8 to spare, 0.5 moves it by 4 and
// 1 by 8.
double alignment(uint16_t justification) {
  if (justification >= 6 && justification <= 8) return 0.5;
  return justification >= 9 && justification <= 14 ? 1 : 0;
}

}  // namespace

OdDgDimTextBlock layoutItems(const OdDgDimension& dimension,
                             const std::vector<OdSmartPtr<OdDgDimensionTextItemLinkage>>& linkages,
                             const OdString& value) {
  if (linkages.empty()) return {};
  constexpr double kScript = 0.3;  // of text above or below the line
  std::vector<Line> lines(1);
  double gap = 0, widest = 0;
  for (const auto& linkage : linkages) {
    OdString text = linkage->getItemText();
    // Only the first star of an item gives way to the value.
    if (const int star = text.indexOf('*'); star >= 0) text.replace(star, 1, value);
    OdDgDimTextFace face = OdDgDimTextFace::of(dimension, *linkage);
    const bool isScript = linkage->getSubscriptFlag() || linkage->getSuperscriptFlag();
    if (&linkage == &linkages.front()) gap = face.getHeight() / 2;
    // Brings stored offsets to the size of the face. A stored height of zero gives no offset
    // instead of a division by zero.
    const double unit = linkage->getTextHeight() ? face.getHeight() / linkage->getTextHeight() : 0;
    lines.back().add({{text, isScript ? face.scaled(kScript) : face},
                      linkage->getPoint().y * unit,
                      linkage->getFractionSection()});
    // Line ends behind the last item are ignored, or they would add empty lines below the text.
    if (&linkage == &linkages.back()) break;
    // Two line ends make two lines: the first stays empty with this height, the second gets its
    // height from the items that follow.
    for (int ends = linkage->getLineEndCount(); ends; --ends)
      lines.emplace_back().height = face.getHeight();  // that of an empty line
  }
  for (Line& line : lines) {
    if (line.items.empty()) continue;
    double bottom = 1e20, top = -1e20;
    for (const Item& i : line.items) {
      bottom = std::min(bottom, i.offset);
      top = std::max(top, i.offset + i.block.getHeight());
    }
    line.height = top - bottom;
    widest = std::max(widest, line.width);
  }

  OdDgDimTextBlock text;
  double y = -gap;
  for (const Line& line : lines) y += line.height + gap;
  for (const Line& line : lines) {
    y -= line.height;
    const double x = (widest - line.width) * alignment(linkages[0]->getJustification());
    for (const Item& i : line.items) {
      // Items without a fraction section are centred in the height of the line, whatever their
      // offset.
      const double down = i.fractionSection ? i.offset : 0;
      text.add(i.block, x + i.x, y + (line.height - i.block.getHeight()) / 2 - down);
    }
    y -= gap;
  }
  if (!text.isEmpty()) text.box.addPoint({0, 0});
  return text;
}
