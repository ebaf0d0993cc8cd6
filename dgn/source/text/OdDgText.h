// One run of letters.
#pragma once

#include "dgn/source/text/OdDgTextBase.h"

class OdBigFont;

class OdDgText : public OdDgTextBase {
  ODRX_DECLARE(OdDgText, OdDgTextBase)
  OdDgText();

  // The origin is where the base line begins.
  const OdString& getText() const;
  OdString getShownText() const override { return getText(); }
  void setText(const OdString& text);
  // Blanks alone are seen where they are underlined, or are to be filled in.
  bool showsAnything() const;
  // In a font that isn't at hand, what other fonts have for its letters, and the factor that makes
  // them as long as the file tells.
  OdString getSubstituteText() const { return substituteFor(getText()); }
  OdString substituteFor(const OdString& letters) const;
  double getSubstituteStretch() const;
  // How long a text of so many letters, placed as this one, is in its own font: the box that a file
  // tells has the same middle. 0 where the box can't be that of the text.
  double lengthIn(const OdGeExtents3d& range, uint64_t letters) const;
  ODDG_VALUE(double, TextWidth, textWidth_)  // as the file tells them; may be 0
  ODDG_VALUE(double, TextHeight, textHeight_)
  // In a text node, the next text begins a new line.
  bool isEndOfParagraph() const { return extendedProperties().get(Data::kLineEndCount); }
  void setEndOfParagraph(bool on) { change({}).set(Data::kLineEndCount, on); }

  void setColorIndex(uint32_t index) override;  // with a text style, it no longer follows that

  // As setSlantFlag, but it is the flag that no longer follows the style, not the angle.
  void setExtendedFlag3(bool on) { change({kSlantFlag}).set(Data::kSlanted, on); }

  // Parts of the text that are there to be filled in.
  struct EnterDataField {
    uint8_t start = 0;  // its first character, counted from 1
    uint8_t length = 0;
    uint8_t justification = 0;
  };
  int getEnterDataFieldCount() const { return int(fields_.size()); }
  EnterDataField getEnterDataField(int index) const;  // all 0 for an index that isn't there
  void addEnterDataField(const EnterDataField& field);
  // Neither does anything at an index that isn't there.
  void setEnterDataField(int index, const EnterDataField& field);
  void removeEnterDataField(int index);

  // The point that the justification names.
  OdGePoint3d getPosition() const { return origin_ + toPosition(); }
  void setPosition(const OdGePoint3d& point) { setOrigin(point - toPosition()); }
  std::optional<OdGePoint3d> referencePoint() const override { return getPosition(); }

  // Letters above or below the line are smaller, and begin so many heights above it.
  static constexpr double kScriptSize = 0.3, kSubscriptRise = -0.25, kSuperscriptRise = 0.75;
  bool isScript() const { return getSubscriptFlag() || getSuperscriptFlag(); }
  double getScriptSize() const { return isScript() ? kScriptSize : 1; }
  double getScriptRise() const {
    return getSubscriptFlag() ? kSubscriptRise : isScript() ? kSuperscriptRise : 0;
  }

  struct Measures {
    double width = 0;    // of the letters
    double advance = 0;  // to where the next text would begin
    double height = 0;   // of a letter; of vertical text, the length of the column
    double cellHeight = 0;
    double lineFactor = 1;  // of vertical text, how far it reaches below the column
  };
  Measures measureText() const;
  Measures measureVerticalText() const;

  void copyFrom(const OdRxObject* source) override;
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult explodeOwn(std::vector<OdDgElementPtr>& into) const override;  // into its letters' lines

 protected:
  void beforeChange() const override { getText(); }  // which the change might read otherwise
  bool hasSize() const override;
  void fields(OdDgFiler& f) override;
  void scaleLengths(double along, double across) override;
  void onLoaded() override;
  void layFlat() override;

 private:
  std::vector<uint8_t> encodeText() const;
  OdString decodeTextBytes(const std::vector<uint8_t>& bytes) const;
  OdCodePageId resolveCodePage() const;
  std::shared_ptr<const OdBigFont> bigFont() const;
  OdGiTextStyle styleOfLetters(bool vertical) const;  // smaller for text above or below the line
  OdGeVector3d toPosition() const;
  void drawText(OdGiCommonDraw& draw, const OdGeMatrix3d& view) const;

  double textWidth_ = 0, textHeight_ = 0;
  // What a file holds is read with the help of the design's fonts, so not before it is asked for.
  mutable OdString text_;
  mutable std::vector<uint8_t> unread_;
  std::vector<EnterDataField> fields_;
};
using OdDgTextPtr = OdSmartPtr<OdDgText>;
ODDG_TEXT_2D_AND_3D(OdDgText, OdDgType::kText)
