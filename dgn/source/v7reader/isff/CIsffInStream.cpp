#include "dgn/source/v7reader/isff/CIsffInStream.h"

#include "dgn/source/OdDgLimits.h"

bool CIsffInStream::isListEnd() const {
  return next_ >= listEnd_ || bytes_.size() - next_ < 2 ||
         isffType(nextHeader()) == kIsffEndOfDesign || bytes_.size() - next_ < 4;
}

uint16_t CIsffInStream::readElementHeader() {
  const uint64_t start = next_;
  next_ = bytes_.size();  // nothing follows an element that can't be delimited
  OdByteReader head = bytes_.slice(start, 4);
  const uint16_t header = head.u16();
  const uint64_t length = 4 + 2 * uint64_t(head.u16());
  if (!(header & kIsffDeleted)) ++elementCount_;
  bytes_.slice(start, length);
  next_ = elementEnd_ = bodyEnd_ = start + length;
  position_ = start + 4;
  attributeStart_ = 0;
  components_ = {};
  return header;
}

void CIsffInStream::raw(void* data, uint64_t n) {
  if (n > elementEnd_ - position_) throw OdError(eEndOfFile);
  if (n) std::memcpy(data, bytes_.slice(position_, n).data(), n);
  position_ += n;
}

void CIsffInStream::attributeIndex() {
  uint16_t words = 0;
  word(words);
  attributeStart_ = words ? position_ + 2 * uint64_t(words) : elementEnd_;
}

void CIsffInStream::descriptionLength(int bytes) {
  uint32_t words = 0;
  if (bytes == 4) {
    longInt(words);
  } else {
    uint16_t w = 0;
    word(w);
    words = w;
  }
  components_.end = position_ + 2 * uint64_t(words);
}

void CIsffInStream::componentCount() {
  uint16_t n = 0;
  word(n);
  components_.count = n;
}

bool CIsffInStream::areComponentsUpTo(uint64_t end) const {
  const auto isMarked = [this](uint64_t at) {
    return bytes_.size() - at >= 4 && bytes_.slice(at, 2).u16() & kIsffComplex &&
           isffType(bytes_.slice(at, 2).u16()) != kIsffEndOfDesign;
  };
  uint64_t at = next_;
  while (at < end && at < bytes_.size() && isMarked(at))
    at += 4 + 2 * uint64_t(bytes_.slice(at + 2, 2).u16());
  return at == end && at <= bytes_.size() && (depth_ > 1 || !isMarked(at));
}

// Some programs count deleted components, or none, and a length can be too large for its word. What
// the components say of themselves tells whether the length is right.
CIsffInStream::Components CIsffInStream::components() const {
  if (areComponentsUpTo(components_.end)) return {components_.end};
  const bool areMarked = depth_ == 1 && !isListEnd() && nextHeader() & kIsffComplex;
  if (components_.count > 0) return {UINT64_MAX, components_.count, areMarked};
  return areMarked ? Components{UINT64_MAX, -1, true} : components_;
}

CIsffInStream::Stretch::Stretch(CIsffInStream& s, uint64_t length)
    : s_(s),
      start_(s.position_),
      end_(start_ + length),
      elementEnd_(s.elementEnd_),
      bodyEnd_(s.bodyEnd_) {
  if (length > elementEnd_ - start_) throw OdError(eEndOfFile);
  s.elementEnd_ = s.bodyEnd_ = end_;
}
CIsffInStream::Stretch::~Stretch() {
  s_.elementEnd_ = elementEnd_;
  s_.bodyEnd_ = bodyEnd_;
  s_.position_ = end_;
}

CIsffInStream::Attributes::Attributes(CIsffInStream& s)
    : s_(s), position_(s.position_), start_(std::min(s.attributeStart_, s.elementEnd_)) {
  s.position_ = start_;
}
CIsffInStream::Attributes::~Attributes() {
  s_.position_ = position_;
  s_.bodyEnd_ = start_;
}

CIsffInStream::List::List(CIsffInStream& s, uint64_t end) : s_(s), enclosingEnd_(s.listEnd_) {
  if (s.depth_ == OdDgLimits::kV7ElementDepth) throw OdError(eInvalidInput);
  ++s.depth_;
  s.listEnd_ = std::min(end, enclosingEnd_);
}
CIsffInStream::List::~List() {
  --s_.depth_;
  s_.listEnd_ = enclosingEnd_;
}
