// Reads a V7 design file from memory, one element after the other.
//
// An element is a header word, the number of words that follow, and those words. A complex element
// is followed by its components; the list being read (readIsffRecords) says how far they go.
#pragma once

#include <map>

#include "dgn/source/v7reader/isff/CIsffStream.h"
#include "dgn/source/v7reader/isff/IsffElementSearch.h"

constexpr int isffType(uint16_t header) { return header >> 8 & 0x7F; }
constexpr int isffLevel(uint16_t header) { return header & 0x3F; }
constexpr uint16_t kIsffComplex = 0x80, kIsffDeleted = 0x8000;
constexpr int kIsffEndOfDesign = 127;
// In the design header the complex bit says 3D; a raster reference and its components differ in it.
// Of others it tells whether they are components.
constexpr bool isMarkedAsComponent(int type) {
  return type != OdDgType::kDesignFileHeader && type != OdDgType::kRasterAttachment;
}
using IsffCountsByType = std::map<int, int>;

class CIsffInStream final : public CIsffStream {
 public:
  // The bytes stay the caller's and must outlive the stream. Fields can be read at once, as far as
  // the bytes go; elements begin at the first byte.
  explicit CIsffInStream(OdByteReader bytes) : CIsffStream(true), bytes_(bytes), search_(bytes) {
    listEnd_ = elementEnd_ = bodyEnd_ = bytes.size();
  }

  // No further element: the list, the design or the data ends here.
  bool isListEnd();
  uint16_t nextHeader() const { return bytes_.slice(next_, 2).u16(); }
  uint64_t nextElement() const { return next_; }  // its position
  // Goes to the next element, whatever was read of this one, and gives its header word. One that is
  // longer than the data raises eEndOfFile: reading goes on where elements are found again.
  uint16_t readElementHeader();
  // Elements read so far, deleted ones not counted.
  int64_t elementCount() const { return elementCount_; }
  IsffCountsByType damaged;  // the elements that couldn't be read

  void raw(void* data, uint64_t n) override;
  using CIsffStream::raw;
  uint64_t bytesLeft() const override { return bodyEnd_ > position_ ? bodyEnd_ - position_ : 0; }
  // What lies ahead in the element, without moving.
  uint8_t peekByte(uint64_t ahead) const { return bytes_.slice(position_ + ahead, 1).u8(); }
  uint16_t peekWord(uint64_t ahead) const { return bytes_.slice(position_ + ahead, 2).u16(); }

  void attributeIndex() override;
  void descriptionLength(int bytes) override;
  void componentCount() override;

  // The components that the element just read has announced: up to a position, a number of them, or
  // as long as their header words say that they are components.
  struct Components {
    uint64_t end = UINT64_MAX;
    int64_t count = -1;
    bool areMarked = false;
  };
  Components components() const;

  // While it lives, reading is confined to a stretch of the element; then it goes on behind the
  // stretch.
  class Stretch {
   public:
    Stretch(CIsffInStream& s, uint64_t length);
    ~Stretch();
    void restart() { s_.position_ = start_; }

   private:
    CIsffInStream& s_;
    const uint64_t start_, end_, elementEnd_, bodyEnd_;
  };
  // The same for the element's attribute data, after which the body goes on where it was; the body
  // ends where the attribute data begins.
  class Attributes {
   public:
    explicit Attributes(CIsffInStream& s);
    ~Attributes();

   private:
    CIsffInStream& s_;
    const uint64_t position_, start_;
  };
  // While it lives, elements are read up to a position, or up to the end of the enclosing list if
  // that is nearer. Lists too deep inside each other raise eInvalidInput.
  class List {
   public:
    List(CIsffInStream& s, uint64_t end);
    ~List();

   private:
    CIsffInStream& s_;
    const uint64_t enclosingEnd_;
  };

 private:
  int markAt(uint64_t at) const;
  bool areComponentsUpTo(uint64_t end) const;

  OdByteReader bytes_;
  IsffElementSearch search_;
  uint64_t position_ = 0, elementEnd_, bodyEnd_, attributeStart_ = 0;
  uint64_t next_ = 0, listEnd_, soundEnd_ = 0;
  int depth_ = 0;
  int64_t elementCount_ = 0;
  Components components_;
};
