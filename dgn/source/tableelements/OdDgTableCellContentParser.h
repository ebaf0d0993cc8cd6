// The text of a table cell on its way between the XML that is stored and a text node:
//
//   <TextBlock majorVersion="1" minorVersion="0">
//     <LayoutProperties annotationScale="1" wordWrapDistance="800"/>
//     <UseStyle id="4"/><StyleDelta><Set property="isVertical">false</Set></StyleDelta>
//     <Paragraphs>
//       <UseStyle id="4"/><StyleDelta><Set property="justification">left,top</Set></StyleDelta>
//       <Paragraph><Runs><UseStyle
//       id="4"/><Tab/><Run><Content>Door</Content></Run></Runs></Paragraph>
//     </Paragraphs>
//   </TextBlock>
//
// Among the runs, "UseStyle" and "StyleDelta" hold for all that follows them.
#pragma once

#include "dgn/source/tableelements/OdDgTableCellContentTextStyle.h"

class OdDgTableCellContentParser {
 public:
  static constexpr char kTextBlock[] = "TextBlock";

  // The UORs of the table that the unit of text styles is long.
  explicit OdDgTableCellContentParser(double styleUnit = 1) : styleUnit_(styleUnit) {}

  int majorVersion = 1, minorVersion = 0;
  double annotationScale = 0;  // 0 for none
  double wordWrapDistance = 0;
  OdDgTableCellContentTextStyleAndOverrides blockStyle;      // the directions
  OdDgTableCellContentTextStyleAndOverrides paragraphStyle;  // justification and line spacing
  std::vector<OdDgTableCellContentParagraph> paragraphs;

  // Raises eInvalidIndex at the end of a field that hasn't begun; the second one just stops there.
  // The paragraphs before it have been read.
  void readTextBlock(const OdDgXmlPropertyList& block);
  void readTextBlockAsFarAsSound(const OdDgXmlPropertyList& block);
  void writeTextBlock(OdDgXmlPropertyList& block) const;

  // The scale is the length of a UOR in the node. A node without a database gives no styles, and
  // gets no texts.
  void initFromTextNode(const OdDgTextNode* node, double scale, double annotation);
  // Fills a new node, with the lower left corner of the text at (0, 0, 0). The word wrap distance
  // has to be a length of the node already.
  OdDgTextNode::Block buildTextNode(OdDgTextNode& node, double scale) const;

  void scale(OdDgDatabase& database, const OdDgTableTextScaling& by);

 private:
  double styleUnit_;
  // Then the paragraphs tell their text height too: line spacing and tabs go by it.
  bool isScaled_ = false;
};

// Sets the lines as the node's justification says, with the lower left corner of the whole at the
// node's origin.
OdDgTextNode::Block layOutCellText(OdDgTextNode& node, double scale,
                                   const OdDgTextNode::Rooms& rooms = {});

// The text styles, fonts, colours and line styles that a block names. True when any has changed.
bool visitTextBlockReferences(OdDgXmlPropertyList& block, OdDgReferenceVisitor& v);

OdDgXmlProperty makeSetElement(const OdString& property, const OdString& value);
OdDgXmlProperty makeRemoveOverrideElement(const OdString& property);
