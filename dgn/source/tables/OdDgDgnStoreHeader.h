// Data that a design keeps for a program, whatever its size.
#pragma once

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/tables/OdDgStoreWords.h"

// Holds the first piece itself, the others are components.
class OdDgDgnStoreHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgDgnStoreHeader, OdDgElement, OdDgType::kDgnStoreHeader, OdDgKind::kStoredData)
  OdDgDgnStoreHeader() { makeComplex(); }
  std::vector<uint8_t> getData() const;
  size_t getDataSize() const { return getData().size(); }
  void setData(const std::vector<uint8_t>& data);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static constexpr size_t kPieceSize = 1460;
  static constexpr uint32_t kSolidData = 0x42526570;
  OdDgStoreWords words_{0, OdDgStoreWords::kStore, kSolidData};
  std::vector<uint8_t> first_;
};
