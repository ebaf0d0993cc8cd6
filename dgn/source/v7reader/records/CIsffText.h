// Texts and text nodes.
#pragma once

#include "dgn/source/v7reader/records/CIsffRecordsList.h"

class CIsffTextBase : public CDispHeader {
 public:
  // All zero where the text has no such linkage. Setting zero flags makes none.
  DG_TEXT_OPTIONS getTextAttributes() const;
  void setTextAttributes(const DG_TEXT_OPTIONS& options);

  ISFF_VALUE(uint8_t, fontNumber_, getFontNumber, setFontNumber)
  ISFF_VALUE(uint8_t, justification_, getJustification, setJustification)
  // The size of a character: 0.006 x the multiplier.
  ISFF_VALUE(double, lengthMultiplier_, getLengthMultiplier, setLengthMultiplier)
  ISFF_VALUE(double, heightMultiplier_, getHeightMultiplier, setHeightMultiplier)
  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation)
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)

 protected:
  using CDispHeader::CDispHeader;
  void placement(CIsffStream& s);

  uint8_t fontNumber_ = 0;
  uint8_t justification_ = 0;
  double lengthMultiplier_ = 0;
  double heightMultiplier_ = 0;
  IsffRotation rotation_;
  OdGePoint3d origin_;
};

// Type 17.
class CIsffText : public CIsffTextBase {
 public:
  struct EnterDataField {
    uint8_t start = 0, length = 0, justification = 0;
  };
  explicit CIsffText(uint16_t header) : CIsffTextBase(header) {}

  // Of up to 255 bytes: characters that the code page lacks need two.
  ISFF_VALUE(OdString, text_, getText, setText)

  // These answer false for a count or an index that can't be.
  int getEnterDataFieldCount() const { return enterDataFields_.size(); }
  bool setEnterDataFieldCount(int n);
  bool getEnterDataField(int i, EnterDataField& field) const;
  bool setEnterDataField(int i, const EnterDataField& field);

 protected:
  void layout(CIsffStream& s) override;

  OdString text_;

 private:
  OdArray<EnterDataField> enterDataFields_;
};

// Type 7; its components are texts.
class CIsffTextNode : public CIsffTextBase {
 public:
  explicit CIsffTextNode(uint16_t header) : CIsffTextBase(header) {
    setLengthMultiplier(1);
    setHeightMultiplier(1);
  }
  CIsffRecordsList* getComponents() override { return &components_; }
  // Of the longest text, in bytes modulo 256.
  uint8_t getMaxUsedLength(OdCodePageId codePage = kCodePage1252) const;

  ISFF_VALUE(uint16_t, nodeNumber_, getNodeNumber, setNodeNumber)
  ISFF_VALUE(uint8_t, maxLength_, getMaxLength, setMaxLength)
  ISFF_VALUE(int32_t, lineSpacing_, getLineSpacing, setLineSpacing)

 protected:
  void layout(CIsffStream& s) override;

  uint16_t nodeNumber_ = 0;
  uint8_t maxLength_ = 255;
  int32_t lineSpacing_ = 0;

 private:
  CIsffRecordsList components_;
};
