// The text of a cell, and how its two forms are kept in step.
#include <algorithm>

#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/tableelements/OdDgTableCellContentParser.h"
#include "dgn/source/tableelements/OdDgTableElement.h"
#include "dgn/source/tables/OdDgTextStyleTable.h"

namespace {

using Change = OdDgTableElement::Change;
using Style = OdDgTableCellContentTextStyleAndOverrides;
constexpr uint32_t kAlignments = 9;

// Alignments count down each column and codes leave six per column, so 5, the middle column at the
// bottom, becomes 5 / 3 * 6 + 5 % 3 = 8. From 9 up the result is 0.
uint32_t justificationOf(uint32_t alignment) {
  return alignment < kAlignments ? alignment / 3 * 6 + alignment % 3 : 0;
}

// The way back: with along at 0.5 and up at 0 the sum is 3 + 2 = 5. A justification that the
// anchor does not know ends as 0.
uint32_t alignmentOf(uint32_t justification) {
  const OdDgTextAnchor anchor{int(justification)};
  return anchor.isKnown ? uint32_t(6 * anchor.along + 2 * (1 - anchor.up)) : 0;
}

// In place of the first one for that property, at the end.
void replaceSetElement(OdDgXmlPropertyList& delta, Style::Property property,
                       const OdString& value) {
  const OdString name = Style::describe(property).name;
  const auto former = std::find_if(delta.items.begin(), delta.items.end(), [&](const auto& item) {
    return item.getName() == "Set" && item.getList().getValue("property") == name;
  });
  if (former != delta.items.end()) delta.items.erase(former);
  delta.items.push_back(makeSetElement(name, value));
}

}  // namespace

// --- the two forms

void OdDgTableCellElement::buildTextFromTextBlock() const {
  // Without a database the flag stays up, so a later call can still make the node. Below, table_
  // is used without a test, so database() must be null for a cell without a table.
  if (!isTextPending_ || !database()) return;
  // Lowered before the block is looked at: one with another name gives no node and is not tried
  // again on each call.
  isTextPending_ = false;
  if (textBlock_.getName() != OdDgTableCellContentParser::kTextBlock) return;
  OdDgTableCellContentParser parser(table_->getTextStyleUnit());
  parser.readTextBlockAsFarAsSound(textBlock_);
  parser.wordWrapDistance *= table_->getUnitScale();
  const OdGeMatrix3d rotation = table_->getRotation();
  textNode_ = OdDgTextNode3d::createObject();
  textNode_->setDatabase(database());
  textNode_->setAxes(rotationFromAxes(rotation.axis(0), rotation.axis(1)));
  textSize_ = parser.buildTextNode(*textNode_, table_->getUnitScale());
}

void OdDgTableCellElement::buildTextBlockFromText() {
  if (!isBlockStale_ || !database()) return;
  textNode_->setDatabase(database());
  OdDgTableCellContentParser parser(table_->getTextStyleUnit());
  parser.initFromTextNode(textNode_, table_->getUnitScale(), table_->getAppliedAnnotationScale());
  textBlock_.clear();
  parser.writeTextBlock(textBlock_);
  // Last, so that a block whose writing throws still counts as stale.
  isBlockStale_ = false;
}

void OdDgTableCellElement::updateTextBlockProperties(OdDgXmlPropertyList& block) const {
  if (block.getName().isEmpty()) return;
  // The lists are changed as copies and put back with setProperty; without that the block would
  // stay as it was.
  if (block.hasProperty("StyleDelta")) {
    OdDgXmlPropertyList delta = block.getList("StyleDelta");
    delta.setName("StyleDelta");
    replaceSetElement(delta, Style::kIsVertical, orientation_ == kVertical ? "true" : "false");
    block.setProperty(OdDgXmlProperty(delta));
  }
  if (block.hasProperty("Paragraphs")) {
    OdDgXmlPropertyList paragraphs = block.getList("Paragraphs");
    OdDgXmlPropertyList delta = paragraphs.getList("StyleDelta");
    paragraphs.setName("Paragraphs");
    delta.setName("StyleDelta");
    // The node goes first because it can differ from the cell: after setAlignment(9) it still has
    // its former justification, and the block then says the same as the node.
    const uint32_t code = textNode_ ? textNode_->getJustification() : justificationOf(alignment_);
    replaceSetElement(delta, Style::kJustification, justificationToName(int(code)));
    paragraphs.setProperty(OdDgXmlProperty(delta));
    block.setProperty(OdDgXmlProperty(paragraphs));
  }
}

void OdDgTableCellElement::scaleTextBlock(const OdDgTableTextScaling& by) {
  buildTextBlockFromText();
  // Neither form can be made from the other here, so the node and its measure are scaled directly.
  if (!database()) {
    if (textNode_) textNode_->transformBy(OdGeMatrix3d::scaling({by.x, by.y, 1}));
    textSize_ = {textSize_.width * by.x, textSize_.height * by.y, 0, textSize_.lastDescent * by.y};
    return;
  }
  if (textBlock_.getName() != OdDgTableCellContentParser::kTextBlock) return;
  OdDgTableCellContentParser parser(table_->getTextStyleUnit());
  parser.readTextBlockAsFarAsSound(textBlock_);
  parser.scale(*database(), by);
  textBlock_.clear();
  parser.writeTextBlock(textBlock_);
  // The node still has the former size; whoever asks for it next gets it made anew from the scaled
  // block.
  isTextPending_ = isModified_ = true;
}

void OdDgTableCellElement::fitText() {
  textSize_ = layOutCellText(*textNode_, table_ ? table_->getUnitScale() : 1);
  if (!isMerged()) growToContent();
}

// --- what callers see

OdDgTextNode3dPtr OdDgTableCellElement::getTextElement() const {
  buildTextFromTextBlock();
  return textNode_ ? OdDgTextNode3dPtr(textNode_->clone()) : nullptr;
}

double OdDgTableCellElement::getTextDescent() const {
  buildTextFromTextBlock();
  return textSize_.lastDescent;
}

void OdDgTableCellElement::setHasText(bool shown) {
  const Change change(table_);
  hasText_ = shown;
  isModified_ = true;
}

void OdDgTableCellElement::setTextElement(const OdDgTextNode3dPtr& node) {
  const Change change(table_);
  // When the cell has no database, a node that lies in one is detached from it.
  if (node && (database() || node->isDatabaseResident())) node->setDatabase(database());
  textNode_ = node;
  textSize_ = {};
  textBlock_.clear();
  hasText_ = isModified_ = true;
  isTextPending_ = false;
  isBlockStale_ = !node.isNull();
  if (!node) return;
  // The flag only tells vertical from not vertical, so a clockwise or counterclockwise cell keeps
  // its orientation when the node is not vertical.
  if (node->getVerticalFlag())
    orientation_ = kVertical;
  else if (orientation_ == kVertical)
    orientation_ = kHorizontal;
  alignment_ = alignmentOf(node->getJustification());
  fitText();
}

void OdDgTableCellElement::setText(const OdString& letters) {
  if (!database()) return;
  // Comes before the scales are read below, since it may bring the table to other units. The
  // Change in setTextElement then finds notifies_ off and does nothing.
  const Change change(table_);
  const auto style = odDgTableTextStyle(*database(), table_->getTextStyleOfRegion(regionKind_));
  const auto node = OdDgTextNode3d::createObject();
  const auto text = OdDgText3d::createObject();
  node->add(text);
  node->applyDatabaseDefaults(database());
  const auto dress = [&](OdDgTextBase& e) {
    e.applyTextStyle(*style, table_->getUnitScale() * table_->getTextStyleUnit());
    scaleLetters(e, table_->getAppliedAnnotationScale());
    e.setVerticalFlag(orientation_ == kVertical);
    e.setJustification(justificationOf(alignment_));
  };
  dress(*node);
  dress(*text);
  text->setText(letters);
  text->setEndOfParagraph(true);
  setTextElement(node);
}

void OdDgTableCellElement::setAlignment(uint32_t alignment) {
  if (alignment == alignment_) return;
  const Change change(table_);
  // The node has to exist before the fit at the end; a cell whose text is still pending would
  // otherwise not grow.
  buildTextFromTextBlock();
  alignment_ = alignment;
  isModified_ = true;
  if (textNode_ && alignment < kAlignments) textNode_->setJustification(justificationOf(alignment));
  updateTextBlockProperties(textBlock_);
  if (textNode_) fitText();
}

void OdDgTableCellElement::setOrientation(uint32_t orientation) {
  if (orientation == orientation_) return;
  const Change change(table_);
  buildTextFromTextBlock();
  const bool wasVertical = orientation_ == kVertical, isVertical = orientation == kVertical;
  orientation_ = orientation;
  isModified_ = true;
  updateTextBlockProperties(textBlock_);
  if (!textNode_) return;
  // Going from horizontal to clockwise leaves the flags alone; only a step to or from vertical
  // sets them, on the node and on each text in it.
  if (isVertical || wasVertical) {
    textNode_->setVerticalFlag(isVertical);
    textNode_->components()->forEachOf<OdDgText>(
        kOdDgForWrite, [=](OdDgText& text) { text.setVerticalFlag(isVertical); });
  }
  fitText();
}
