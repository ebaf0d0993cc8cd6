// Data that a design keeps for a program, whatever its size, and the form that XML has in such
// data.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

// Holds the first piece itself, the others are components.
class OdDgDgnStoreHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgDgnStoreHeader, OdDgElement, OdDgType::kDgnStoreHeader, OdDgKind::kStoredData)
  OdDgDgnStoreHeader() { makeComplex(); }
  std::vector<uint8_t> getData() const;
  void setData(const std::vector<uint8_t>& data);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static constexpr size_t kPieceSize = 1460;
  uint32_t word_ = 0, kind_ = 0x64537472, subKind_ = 0x42526570, checksum_ = 0, totalSize_ = 0;
  std::vector<uint8_t> first_;
};

struct OdDgTagDefinitionXml {
  OdString xmlString;
  std::vector<uint8_t> binaryData;
  bool compressed = false;
  void readFromBytes(const std::vector<uint8_t>& bytes);  // eEndOfFile for damaged ones
  std::vector<uint8_t> writeToBytes() const;
};
