// Named palettes of named colours.
#pragma once

#include <array>

#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgColorBookXAttribute.h"

class OdDgColorBook : public OdDgElement {
  ODDG_ELEMENT(OdDgColorBook, OdDgElement, OdDgType::kApplicationData, OdDgKind::kColorBook)
  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }
  std::vector<OdDgColorBookEntry> getEntries() const;
  void setEntries(const std::vector<OdDgColorBookEntry>& entries);

 protected:
  void fields(OdDgFiler& f) override { f.bytes(data_.data(), data_.size()); }

 private:
  std::array<uint8_t, 64> data_{};  // carried
};

class OdDgColorBookTable : public OdDgNonDBROCollection<OdDgColorBook> {
  ODDG_COLLECTION(OdDgColorBookTable)
};
