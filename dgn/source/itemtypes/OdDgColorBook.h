// Named palettes of named colours.
#pragma once

#include <array>

#include "dgn/source/tables/OdDgNonDBROCollection.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

struct OdDgColorBookEntry {
  OdString name;
  uint32_t color = 0;  // 0x00BBGGRR
};

class OdDgColorBookXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgColorBookXAttribute, OdDgXmlXAttribute, 0x57040000)
  std::vector<OdDgColorBookEntry> getEntries() const;
  void setEntries(const std::vector<OdDgColorBookEntry>& entries);
};

class OdDgColorBook : public OdDgElement {
  ODDG_ELEMENT(OdDgColorBook, OdDgElement, 66, 17)
  OdString getName() const { return getStringLinkage(1); }
  void setName(const OdString& name) { setStringLinkage(1, name); }
  std::vector<OdDgColorBookEntry> getEntries() const;
  void setEntries(const std::vector<OdDgColorBookEntry>& entries);

 protected:
  void fields(OdDgFiler& f) override { f.bytes(data_.data(), data_.size()); }

 private:
  std::array<uint8_t, 64> data_{};  // carried
};
using OdDgColorBookTable = OdDgNonDBROCollection<OdDgColorBook>;
