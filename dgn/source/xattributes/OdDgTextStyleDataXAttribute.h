// The entry id of a text style with the values of its settings. Files hold only those that aren't
// 0.
#pragma once

#include "dgn/source/tables/TextStyleData.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgTextStyleTableRecord;

class OdDgTextStyleDataXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTextStyleDataXAttribute, OdDgXAttribute, 0x58010001)
  OdDgTextStyleDataXAttribute();
  ODDG_PLAIN(uint32_t, EntryId, entryId_)
  ODDG_PLAIN(uint32_t, StyleWord3, word3_)

  // Without the parent, the override flags and what is reserved.
  const TextStyleData& getSettings() const { return settings_; }
  void setSettings(const TextStyleData& settings);
  void setFromTextStyle(const OdDgTextStyleTableRecord* style);  // null changes nothing
  // Superscript and subscript exclude each other.
  bool getTextFlag(TextStyleData::TextFlag flag) const { return settings_.textFlags & flag; }
  void setTextFlag(TextStyleData::TextFlag flag, bool on);

  // The justification of text nodes, and whether it is one of those at a margin.
  int32_t getStyleCode() const { return int16_t(settings_.auxiliaryShort); }
  void setStyleCode(int32_t code) { settings_.auxiliaryShort = uint16_t(code); }
  bool getStyleCodeFlag() const;
  void setStyleCodeFlag(bool atMargin);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t presenceMask();
  uint32_t entryId_ = 0, word3_ = 0;
  TextStyleData settings_;
};
