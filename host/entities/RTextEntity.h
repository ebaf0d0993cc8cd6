// Texts, attribute definitions of blocks, and the attributes of block references.
#pragma once

#include <QList>

#include "host/core/KV.h"
#include "host/document/REntity.h"

// Only named here as part of a return type, so a file that calls getPainterPaths must include the
// full class itself.
class RPainterPath;
class RTextBasedData;

// Splits formatted texts; a plug-in provides it.
class RTextProxy {
 public:
  // Virtual because setTextProxy takes a proxy over, which then has to be destroyed through this
  // base.
  virtual ~RTextProxy() = default;
  virtual QList<RTextBasedData> getSimpleTextBlocks(const RTextBasedData& text) = 0;
};

// The text keeps the formatting codes of drawings: percent signs in simple texts, backslashes in
// others.
class RTextBasedData : public REntityData {
 public:
  using REntityData::REntityData;

  const QString& getText() const { return text_; }
  void setText(const QString& text) { text_ = text; }
  // Decides how the text is read: in a simple one backslashes and braces are plain characters and
  // the frame width is ignored. Codes with percent signs work in both kinds.
  bool isSimple() const { return simple_; }  // one line in one format
  void setSimple(bool on) { simple_ = on; }
  const RVector& getPosition() const { return position_; }
  void setPosition(const RVector& point) { position_ = point; }
  // The renderer places a text at this point by its alignments. Aligned and fitted texts use the
  // position as well: they run from there to here.
  const RVector& getAlignmentPoint() const { return alignmentPoint_; }
  void setAlignmentPoint(const RVector& point) { alignmentPoint_ = point; }
  double getTextHeight() const { return textHeight_; }
  void setTextHeight(double height) { textHeight_ = height; }
  double getTextWidth() const { return textWidth_; }  // of the frame that lines wrap in; 0: none
  void setTextWidth(double width) { textWidth_ = width; }
  // In radians. Aligned and fitted texts ignore it and are drawn along the line between their two
  // points.
  double getAngle() const { return angle_; }
  void setAngle(double angle) { angle_ = angle; }
  // The width factor that glyphs start with; a \W code in the text replaces or multiplies it.
  double getXScale() const { return xScale_; }
  void setXScale(double scale) { xScale_ = scale; }
  // Multiplies the usual step of 5/3 text heights between base lines: at height 3 a factor of 1
  // gives 5, a factor of 1.5 gives 7.5.
  double getLineSpacingFactor() const { return lineSpacingFactor_; }
  void setLineSpacingFactor(double factor) { lineSpacingFactor_ = factor; }
  KV::TextLineSpacingStyle getLineSpacingStyle() const { return lineSpacingStyle_; }
  void setLineSpacingStyle(KV::TextLineSpacingStyle style) { lineSpacingStyle_ = style; }
  KV::TextDrawingDirection getDrawingDirection() const { return drawingDirection_; }
  void setDrawingDirection(KV::TextDrawingDirection direction) { drawingDirection_ = direction; }
  KV::HAlign getHAlign() const { return hAlign_; }
  void setHAlign(KV::HAlign align) { hAlign_ = align; }
  KV::VAlign getVAlign() const { return vAlign_; }
  void setVAlign(KV::VAlign align) { vAlign_ = align; }
  const QString& getFontName() const { return fontName_; }
  void setFontName(const QString& name) { fontName_ = name; }
  const QString& getFontFile() const { return fontFile_; }
  void setFontFile(const QString& file) { fontFile_ = file; }
  // Holds up to a font code in the text, which sets bold and italic anew from its own switches.
  bool isBold() const { return bold_; }
  void setBold(bool on) { bold_ = on; }
  bool isItalic() const { return italic_; }
  void setItalic(bool on) { italic_ = on; }

  // The text with its formatting codes; escapeUnicode: other than ASCII as \U+XXXX.
  QString getEscapedText(bool escapeUnicode = false) const;
  QString getPlainText() const;  // without the codes

  void move(const RVector& offset);
  // Estimated from height and length, without a font. The outlines below are exact.
  RBox getBoundingBox() const override;
  QList<RPainterPath> getPainterPaths() const;

  // The text itself if it is simple or there is no proxy.
  QList<RTextBasedData> getSimpleTextBlocks() const;
  // The proxy is shared by all texts, not set for a single one.
  static void setTextProxy(RTextProxy* proxy);  // takes it over; null removes it

 private:
  QString text_, fontName_, fontFile_;
  RVector position_, alignmentPoint_;
  // Neutral values: a new text is one unit high, isn't wrapped, turned or stretched, and has the
  // usual line spacing.
  double textHeight_ = 1, textWidth_ = 0, angle_ = 0, xScale_ = 1, lineSpacingFactor_ = 1;
  KV::TextLineSpacingStyle lineSpacingStyle_ = KV::Exact;
  KV::TextDrawingDirection drawingDirection_ = KV::LeftToRight;
  // With these two defaults the alignment point is the top left corner of the text.
  KV::HAlign hAlign_ = KV::HAlignLeft;
  KV::VAlign vAlign_ = KV::VAlignTop;
  bool simple_ = false, bold_ = false, italic_ = false;
};

// Lets code work on the text of any entity below without knowing which kind it is.
class RTextBasedEntity : public REntity {
 public:
  RTextBasedData& getData() override = 0;
  const RTextBasedData& getData() const override = 0;

 protected:
  using REntity::REntity;
};

// Adds nothing but a type of its own, which REntityOf ties to RObject::Text.
class RTextData : public RTextBasedData {
 public:
  using RTextBasedData::RTextBasedData;
};
class RTextEntity : public REntityOf<RTextEntity, RTextData, RObject::Text, RTextBasedEntity> {
 public:
  using REntityOf::REntityOf;
};

class RAttributeData : public RTextBasedData {
 public:
  // Copies all properties of the text, so an attribute can start from the text of its definition.
  RAttributeData(const RTextBasedData& text, RObject::Id blockReferenceId, const QString& tag)
      : RTextBasedData(text), tag_(tag) {
    // The block reference is kept as the parent in the base data, not in a field of this class.
    setParentId(blockReferenceId);
  }
  const QString& getTag() const { return tag_; }
  bool isInvisible() const { return invisible_; }
  void setInvisible(bool on) { invisible_ = on; }

 private:
  QString tag_;
  bool invisible_ = false;
};
class RAttributeEntity
    : public REntityOf<RAttributeEntity, RAttributeData, RObject::Attribute, RTextBasedEntity> {
 public:
  using REntityOf::REntityOf;
};

class RAttributeDefinitionData : public RTextBasedData {
 public:
  // Sets no parent, unlike RAttributeData.
  RAttributeDefinitionData(const RTextBasedData& text, const QString& tag, const QString& prompt)
      : RTextBasedData(text), tag_(tag), prompt_(prompt) {}
  const QString& getTag() const { return tag_; }
  const QString& getPrompt() const { return prompt_; }

 private:
  QString tag_, prompt_;
};
class RAttributeDefinitionEntity
    : public REntityOf<RAttributeDefinitionEntity, RAttributeDefinitionData,
                       RObject::AttributeDefinition, RTextBasedEntity> {
 public:
  using REntityOf::REntityOf;
};
