// Writes a V7 design file into memory.
#pragma once

#include "dgn/source/v7reader/isff/CIsffStream.h"

class IsffCellSplitter;

class CIsffOutStream final : public CIsffStream {
 public:
  // A length counter takes elements of any length.
  enum Purpose { kFile, kLengthCounter };
  explicit CIsffOutStream(Purpose purpose = kFile) : CIsffStream(false), purpose_(purpose) {}

  OdByteWriter bytes;
  // How many complex elements are being written around this one; their components carry the complex
  // bit.
  int complexDepth = 0;
  IsffCellSplitter* splitter = nullptr;  // for cells that are too long

  void raw(void* data, uint64_t n) override { bytes.put(data, n); }
  using CIsffStream::raw;

  // An element: begin, its fields, endBody, its attribute data, endElement, and for a complex
  // element its components and endComponents. Every part ends on a whole word; a length that its
  // field can't hold raises eInvalidInput, unless the components are counted as well.
  void beginElement(uint16_t header);
  void endBody();
  void endElement();

  struct Description {
    uint64_t lengthAt = 0, countAt = 0;
    int lengthBytes = 0;
    int64_t firstComponent = 0;
  };
  Description takeDescription();
  void endComponents(const Description& d);

  // The end word, then what the file held behind it, then zeros up to a multiple of 512 bytes.
  void writeEndOfDesign(const std::vector<uint8_t>& trailer);

  void attributeIndex() override;
  void descriptionLength(int bytes) override;
  void componentCount() override;

 private:
  void patchWords(uint64_t at, uint64_t from, int bytesOfField, bool mayBeCut = false);
  const Purpose purpose_;
  uint64_t elementStart_ = 0, attributeIndexAt_ = 0;
  int64_t elementCount_ = 0;
  Description description_;
};
