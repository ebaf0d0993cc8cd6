// A text of XML with some bytes beside it, as tag definition sets and item type libraries keep it.
#pragma once

#include <vector>

#include "kit/runtime/OdRxObject.h"

class OdDgTagDefinitionXml : public OdRxObject {
  ODRX_DECLARE(OdDgTagDefinitionXml, OdRxObject)
  const OdString& getXmlString() const { return xmlString_; }
  void setXmlString(const OdString& text);
  const std::vector<uint8_t>& getBinaryData() const { return binaryData_; }
  void setBinaryData(const std::vector<uint8_t>& bytes);
  bool getCompressedFlag() const { return compressed_; }
  void setCompressedFlag(bool on);

  void readFromBytes(const std::vector<uint8_t>& bytes);  // eEndOfFile for damaged ones
  std::vector<uint8_t> writeToBytes() const;              // the same ones, until something is set

 private:
  OdString xmlString_;
  std::vector<uint8_t> binaryData_, asRead_;
  bool compressed_ = false;
};
