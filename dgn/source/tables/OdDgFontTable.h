// The fonts that texts refer to by number.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/tables/OdDgTable.h"

struct OdGiTextStyle;

class OdDgFontTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgFontTableRecord, OdDgTableRecord, OdDgType::kTableRecord, OdDgKind::kFonts)
  enum Kind { kNoKind = 0, kShape = 1, kTrueType = 2, kResource = 5 };
  OdDgFontTableRecord() { header_.set(CDGDispHeader::kComponent, true); }

  OdString getName() const override { return name_; }
  uint32_t getNumber() const { return getEntryId(); }
  void setNumber(uint32_t number) { setEntryId(number); }
  ODDG_VALUE(Kind, Type, kind_)  // told by the number of a font that has one
  OdString getLinkedText() const { return getStringLinkage(41); }  // means nothing to us
  void setLinkedText(const OdString& text) { setStringLinkage(41, text); }
  // Lets a text be drawn in this font. Only typefaces can be bold or italic.
  void setFontOf(OdGiTextStyle& style, bool bold, bool italic) const;

 protected:
  void fields(OdDgFiler& f) override;
  void storeName(const OdString& name) override { name_ = name; }

 private:
  uint32_t words_[2] = {};
  Kind kind_ = kNoKind;
  OdString name_;
};
using OdDgFontTableRecordPtr = OdSmartPtr<OdDgFontTableRecord>;

class OdDgFontTable : public OdDgTable {
  ODDG_TABLE(OdDgFontTable, OdDgFontTableRecord)
  OdDgFontTable() { header_.set(CDGDispHeader::kControl, true); }

  // Gives the font its number. eAlreadyInDb for a resource font, eInvalidInput for one of no kind.
  void add(OdDgTableRecord* record) override;

  // Resource fonts have the numbers below that. They are in no table: what comes back for one is a
  // record of its own. Null for a font that isn't known.
  static constexpr uint32_t kFirstOtherFont = 256;
  OdDgFontTableRecordPtr getFontByNumber(uint32_t number, OdDgOpenMode mode = kOdDgForRead) const;
  OdDgFontTableRecordPtr getFontByName(const OdString& name,
                                       OdDgOpenMode mode = kOdDgForRead) const;
  // The font of a number, else the one that the program gives for missing fonts; may be null as
  // well.
  OdDgFontTableRecordPtr getFontOrDefault(uint32_t number) const;
  // Resource fonts have letters for fractions, and a degree sign in place of ^. Where the font
  // isn't at hand, this gives what other fonts have for them.
  OdString lettersInOtherFonts(uint32_t number, const OdString& text) const;

 protected:
  void prepareNewRecord(OdDgTableRecord& record) override;
  void prepareSuccessor(OdDgTableRecord& record, const OdDgTableRecord& former) override;
};

class OdDgFontTablePE : public OdRxObject {
  ODRX_DECLARE(OdDgFontTablePE, OdRxObject)
  // Writes a resource font as a shape font. False for other fonts, and when no file was written.
  virtual bool exportFont(const OdDgFontTable* table, const OdString& fontName,
                          const OdString& path) const;
};
