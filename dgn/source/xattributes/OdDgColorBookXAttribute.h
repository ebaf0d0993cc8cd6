// The named colours of a colour book.
#pragma once

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

struct OdDgColorBookEntry {
  OdString name;
  uint32_t color = 0;  // 0x00BBGGRR
};

class OdDgColorBookXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgColorBookXAttribute, OdDgXAttribute, 0x57040000)
  // Places beyond the end hold an empty entry and can't be changed.
  ODDG_PLAIN_LIST(OdDgColorBookEntry, Entry, entries_)

  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;  // nothing without entries

 private:
  OdDgValueList<OdDgColorBookEntry> entries_;
};
