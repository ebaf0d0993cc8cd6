// The named colours of a colour book.
#pragma once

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
