// Text blocks as text nodes. Each run is a text, a fraction two. Tabs and empty paragraphs stand in
// a linkage of the text before them, or of the node; the plain end of a paragraph is a flag of its
// last text.
#include <algorithm>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgTextLayoutLinkage.h"
#include "dgn/source/tableelements/OdDgTableCellContentParser.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

namespace {

using Style = OdDgTableCellContentTextStyleAndOverrides;
using Content = OdDgTableCellContentRunData;
using Paragraph = OdDgTableCellContentParagraph;
using Indentations = OdDgTableCellContentTextIndentations;
using WhiteSpace = std::vector<OdDgTextWhiteSpaceLinkage::Code>;
constexpr auto kTab = OdDgTextWhiteSpaceLinkage::kTab;
constexpr auto kBreak = OdDgTextWhiteSpaceLinkage::kLineBreak;

// Without codes the element gets no linkage at all.
void addWhiteSpaceLinkage(OdDgElement& e, const WhiteSpace& codes) {
  OdDgTextWhiteSpaceLinkage linkage;
  for (const auto code : codes) linkage.append(code);
  if (!codes.empty()) e.addLinkage(&linkage);
}

WhiteSpace readWhiteSpaceLinkage(const OdDgElement& e) {
  const auto linkage = e.peekLinkage<OdDgTextWhiteSpaceLinkage>();
  return linkage ? WhiteSpace(linkage->codes()) : WhiteSpace();
}

void addIndentationLinkage(OdDgElement& e, const Indentations& indentations) {
  OdDgTextIndentationLinkage linkage;
  linkage.setFirstIndent(indentations.firstLineIndent);
  linkage.setSecondIndent(indentations.hangingIndent);
  for (const double stop : indentations.tabStops) linkage.appendTabStop(stop);
  if (!indentations.isEmpty()) e.addLinkage(&linkage);
}

// An element without the linkage leaves the paragraph as it is, so the indentations read last go
// on.
void readIndentationLinkage(const OdDgElement& e, Paragraph& paragraph) {
  if (const auto linkage = e.peekLinkage<OdDgTextIndentationLinkage>())
    paragraph.indentations = {linkage->getFirstIndent(), linkage->getSecondIndent(),
                              linkage->tabStops()};
}

// Lines end between words, and nothing but the end of a line parts two runs that look alike. But in
// another font they may have been longer.
double roomBetween(const Style& before, const Style& run) {
  constexpr double kNarrowestFont = 0.6, kEndless = 1e6;
  const bool isAlike = run.looksLike(before);
  // "ab " and "cd" that look alike get 0.6, since a line may have ended there. "ab" and "cd" of
  // different looks get 1e6, because a word in two looks must stay on one line.
  if (before.content.text.endsWith(' ')) return isAlike ? kNarrowestFont : 1;
  return isAlike || run.content.text.startsWith(' ') ? 1 : kEndless;
}

// Turns the paragraphs of one block into the texts of a node. addParagraph is called for each in
// their order, then finish once. White space waits in space_ until the next text or the end, for
// only then is it known what stands behind the last text.
class NodeBuilder {
 public:
  NodeBuilder(const OdDgTableCellContentParser& block, OdDgTextNode& node, double scale);
  void addParagraph(const Paragraph& paragraph, bool isLast);
  OdDgTextNode::Block finish();

 private:
  Style inBlockDirection(Style style) const;
  OdDgTextPtr addText(const Style& run, const OdString& letters, double size = 1);
  OdDgTextPtr addFractionPart(const Style& run, OdDgText::FractionSection section);
  OdDgTextPtr addRun(const Style& run);
  void closeWhiteSpace(bool isAtEnd);

  OdDgTextNode& node_;
  // The annotation scale of the block, or 1 where that is about 0.
  const double scale_, annotation_;
  // The block's style with all three directions settled; inBlockDirection reads them for each run.
  Style directions_;
  OdDgTextPtr last_;  // null before the first text
  WhiteSpace space_;  // behind that
  // A factor for each text, from roomBetween where it directly follows another text of its
  // paragraph, and 1 otherwise.
  OdDgTextNode::Rooms rooms_;
};

NodeBuilder::NodeBuilder(const OdDgTableCellContentParser& block, OdDgTextNode& node, double scale)
    : node_(node),
      scale_(scale),
      annotation_(std::fabs(block.annotationScale) > kGeTol ? block.annotationScale : 1),
      directions_(block.blockStyle) {
  // Needs a database, which buildTextNode has tested. A direction that the block leaves open comes
  // from its text style and is then held as an override like the others.
  const uint16_t usual =
      odDgTableTextStyle(*node.database(), directions_.textStyleId)->getSettings().textDirection;
  for (const auto& [property, bit] : {std::pair(Style::kIsVertical, TextStyleData::kVertical),
                                      std::pair(Style::kIsBackwards, TextStyleData::kBackwards),
                                      std::pair(Style::kIsUpsideDown, TextStyleData::kUpsideDown)})
    if (!directions_.isOverridden(property)) directions_.setOverride(property, bool(usual & bit));

  inBlockDirection(block.paragraphStyle).applyToTextNode(node, scale);
  scaleLetters(node, annotation_);
  // wordWrapDistance is kept without the annotation scale. That is why scale divides it by the
  // ratio.
  node.setExtLength(block.wordWrapDistance * annotation_);
  node.setOrigin({});
  // The node has them too, because a first paragraph without text has no text to carry them.
  if (!block.paragraphs.empty()) addIndentationLinkage(node, block.paragraphs[0].indentations);
}

// The runs of a node all go in one direction, so a run's own gives way to that of the block.
Style NodeBuilder::inBlockDirection(Style style) const {
  for (int property : {Style::kIsVertical, Style::kIsBackwards, Style::kIsUpsideDown})
    style.setOverride(property, directions_.getValue(property));
  return style;
}

// The size is a factor on the letters: 1 for plain text, kOdDgFractionSize for the parts of a
// fraction.
OdDgTextPtr NodeBuilder::addText(const Style& run, const OdString& letters, double size) {
  const OdDgTextPtr text = odNewInForm<OdDgText>(node_.is3dElement());
  text->setDatabase(node_.database());
  text->setText(letters);
  inBlockDirection(run).applyToTextElement(*text, scale_);
  scaleLetters(*text, size * annotation_);
  node_.add(text);
  return text;
}

// The bar is a line over the denominator.
OdDgTextPtr NodeBuilder::addFractionPart(const Style& run, OdDgText::FractionSection section) {
  const Content& c = run.content;
  const bool isBelow = section == OdDgText::kDenominator;
  const OdDgTextPtr text = addText(run, isBelow ? c.denominator : c.numerator, kOdDgFractionSize);
  text->setFractionSection(section);
  text->setFractionType(c.fractionType);
  text->setFractionAlignment(c.fractionAlignment);
  if (c.fractionType != Content::kHorizontalBar) return text;
  // The annotation scale is taken out again: a height of 12 at a scale of 2 gives an offset of 1.
  if (isBelow) text->setOverlineOffset(text->getHeightMultiplier() / annotation_ / 6);
  // Both lines are set outright, since one that comes from the style of the run would look like a
  // second bar.
  text->setOverlineFlag(isBelow);
  text->setUnderlineFlag(false);
  return text;
}

// Answers the last of its texts.
OdDgTextPtr NodeBuilder::addRun(const Style& run) {
  const Content& c = run.content;
  if (c.kind == Content::kStackedFraction) {
    // The numerator has to come first: initFromTextNode takes the text behind it as the
    // denominator.
    addFractionPart(run, OdDgText::kNumerator);
    return addFractionPart(run, OdDgText::kDenominator);
  }
  if (c.kind != Content::kEnterDataField)
    return addText(run, c.kind == Content::kFieldText ? c.fieldText : c.text);
  const OdDgTextPtr text = addText(run, c.dataFieldText);
  // The length has one byte, so a field of 300 letters is entered with 255.
  text->addEnterDataField(
      {1, uint8_t(std::min(c.dataFieldText.size(), UINT8_MAX)), uint8_t(c.dataFieldJustification)});
  return text;
}

// One break between texts, or nothing at the end, is the plain end of a paragraph and becomes the
// flag. Other codes go into a linkage. Between two runs of one paragraph there are no codes, and
// nothing is added. Before the first text there is only the node to carry them.
void NodeBuilder::closeWhiteSpace(bool isAtEnd) {
  if (!last_)
    addWhiteSpaceLinkage(node_, space_);
  else if (space_ == (isAtEnd ? WhiteSpace() : WhiteSpace{kBreak}))
    last_->setEndOfParagraph(true);
  else
    addWhiteSpaceLinkage(*last_, space_);
  // Otherwise the next text would get the same codes again.
  space_.clear();
}

void NodeBuilder::addParagraph(const Paragraph& paragraph, bool isLast) {
  // A negative count adds no tabs.
  const auto addTabs = [this](int count) {
    space_.insert(space_.end(), size_t(std::max(count, 0)), kTab);
  };
  bool hasText = false;
  const Style* before = nullptr;
  for (const Style& run : paragraph.runs) {
    const Content& c = run.content;
    addTabs(c.leadingTabCount);
    // A run without letters makes no text, but its tabs still count.
    if (c.kind != Content::kNone && (c.kind != Content::kText || !c.text.isEmpty())) {
      // Has to be worked out before closeWhiteSpace, which empties space_. Behind a tab the room
      // is 1.
      const double room = before && space_.empty() ? roomBetween(*before, run) : 1;
      closeWhiteSpace(false);
      last_ = addRun(run);
      rooms_[last_.get()] = room;
      before = &run;
      // Only the first text of a paragraph carries the indentations.
      if (!std::exchange(hasText, true)) addIndentationLinkage(*last_, paragraph.indentations);
    }
    addTabs(c.trailingTabCount);
  }
  // A last paragraph without text needs a break of its own. "ab" and an empty paragraph leave two
  // breaks behind "ab", and reading closes a paragraph at each.
  if (!isLast || !hasText) space_.push_back(kBreak);
}

OdDgTextNode::Block NodeBuilder::finish() {
  // Must come before the layout, so that the last text has its flag or linkage by then.
  closeWhiteSpace(true);
  return layOutCellText(node_, scale_, rooms_);
}

}  // namespace

OdDgTextNode::Block layOutCellText(OdDgTextNode& node, double scale,
                                   const OdDgTextNode::Rooms& rooms) {
  const OdDgTextAnchor anchor{int(node.getJustification())};
  // With an unknown justification the texts stay where they are and the block is empty.
  if (!anchor.isKnown) return {};
  OdDgTextNode::Block block;
  OdGeVector3d shift;
  if (node.getVerticalFlag()) {
    // An up of 0, 0.5 or 1 gives 2, 1 or 0. Vertical lines are laid out without the rooms.
    const int atLeft = int(2 * (1 - anchor.up));
    block = node.layoutVerticalLines(atLeft, node.getExtLength(), false, scale);
    shift = node.getAxes().axis(1) * (block.height * anchor.up);
  } else {
    // An along of 0, 0.5 or 1 gives 2, 8 or 14. What the layout leaves open is the shift along the
    // line.
    const int atBottom = int(2 + 12 * anchor.along);
    block = node.layoutLines(atBottom, node.getExtLength(), false, scale, rooms);
    shift = node.getAxes().axis(0) * (block.width * anchor.along);
  }
  // All texts move by the same shift, so their places to each other stay: a block 10 wide with an
  // along of 0.5 moves by 5.
  node.components()->forEachOf<OdDgText>(
      kOdDgForWrite, [&](OdDgText& text) { text.setOrigin(text.getOrigin() + shift); });
  return block;
}

OdDgTextNode::Block OdDgTableCellContentParser::buildTextNode(OdDgTextNode& node,
                                                              double scale) const {
  // The builder looks up text styles in the database, so without one there is nothing to build.
  if (!node.database()) return {};
  NodeBuilder builder(*this, node, scale);
  // The last paragraph is known by its address, so the loop has to go by reference.
  for (const Paragraph& p : paragraphs) builder.addParagraph(p, &p == &paragraphs.back());
  return builder.finish();
}

// The way back from buildTextNode: flags and breaks close paragraphs, tabs go to the runs beside
// them, and two fraction texts become one run again.
void OdDgTableCellContentParser::initFromTextNode(const OdDgTextNode* node, double scale,
                                                  double annotation) {
  if (!node) return;
  majorVersion = 1;
  minorVersion = 0;
  annotationScale = annotation;
  // The member above keeps the value as given, even 0. Only the reckoning below uses 1.
  if (std::fabs(annotation) <= kGeTol) annotation = 1;
  blockStyle.styleUnit = paragraphStyle.styleUnit = styleUnit_;
  blockStyle.fillFromTextNode(*node, scale, wordWrapDistance, annotation, Style::kBlockMode);
  paragraphStyle.fillFromTextNode(*node, scale, wordWrapDistance, annotation,
                                  Style::kParagraphMode);

  Paragraph open;
  int tabs = 0;
  // Each new run takes the tabs that were waiting for it.
  const auto addRun = [&](const Style& run) {
    open.runs.push_back(run);
    open.runs.back().content.leadingTabCount = std::exchange(tabs, 0);
  };
  // Stands in an empty paragraph, so that each paragraph has at least one run, which can also hold
  // its tabs.
  Style nothing = paragraphStyle;
  nothing.content.kind = Content::kText;
  const auto closeParagraph = [&] {
    if (open.runs.empty()) addRun(nothing);
    paragraphs.push_back(open);
    // Only the runs are cleared. The indentations stay for the next paragraph until one of its
    // texts brings others.
    open.runs.clear();
  };
  const auto addWhiteSpace = [&](const OdDgElement& e) {
    for (const auto code : readWhiteSpaceLinkage(e)) {
      // Behind a run a tab is a trailing one. At the start of a paragraph it waits in tabs for the
      // next run.
      if (code == kTab) ++(open.runs.empty() ? tabs : open.runs.back().content.trailingTabCount);
      if (code == kBreak) closeParagraph();
    }
  };

  readIndentationLinkage(*node, open);
  // What the node itself carries stands before its first text, so it is read before the texts.
  addWhiteSpace(*node);
  std::vector<OdDgTextPtr> texts;
  node->components()->forEachOf<OdDgText>(kOdDgForRead, [&](OdDgText& t) { texts.push_back(&t); });
  for (size_t i = 0; i < texts.size(); ++i) {
    Style run;
    run.styleUnit = styleUnit_;
    run.fillFromTextElement(*texts[i], scale, annotation);
    readIndentationLinkage(*texts[i], open);
    if (texts[i]->getFractionSection() && i + 1 < texts.size()) {
      // Going on to the denominator matters for the lines below too: the end of the paragraph and
      // the white space stand with the last text of a run.
      run.content.denominator = texts[++i]->getText();
      readIndentationLinkage(*texts[i], open);
    } else if (texts[i]->getFractionSection()) {
      // A fraction part with no text behind it is read as plain text.
      run.content.kind = Content::kText;
      run.content.text = texts[i]->getText();
    }
    addRun(run);
    // The flag closes the paragraph before the white space is read, so that tabs there lead into
    // the next one.
    if (texts[i]->isEndOfParagraph()) closeParagraph();
    addWhiteSpace(*texts[i]);
  }
  // The last text may have had neither a flag nor a break.
  if (!open.runs.empty()) closeParagraph();
}

void OdDgTableCellContentParser::scale(OdDgDatabase& database, const OdDgTableTextScaling& by) {
  const double x = by.x, annotationRatio = by.annotationRatio;
  // A scale of about 0 counts as 1, so a ratio of 2 makes it 2. With a ratio of 1 it stays as it
  // is, even 0.
  if (annotationRatio != 1)
    annotationScale = (std::fabs(annotationScale) > kGeTol ? annotationScale : 1) * annotationRatio;
  isScaled_ = true;
  // The builder multiplies by the annotation scale again: with x and the ratio both 2 the distance
  // stays, yet the built node is twice as wide.
  wordWrapDistance *= x / annotationRatio;
  paragraphStyle.scale(database, by);
  for (Paragraph& paragraph : paragraphs) {
    // Indentations and tab stops are written without the annotation scale, so they follow x alone.
    paragraph.indentations.firstLineIndent *= x;
    paragraph.indentations.hangingIndent *= x;
    for (double& stop : paragraph.indentations.tabStops) stop *= x;
    for (Style& run : paragraph.runs) run.scale(database, by);
  }
}
