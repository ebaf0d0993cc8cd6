/*
 * Walks through the elements of a design in memory and hands out their fields with bounds checks.
 * next_ is where the following element begins, position_ the next field of the current one, and
 * listEnd_ the limit of the list being read. When a length runs past the data, reading resumes
 * where search_ finds elements again. Stretch, Attributes and List narrow these limits for a scope
 * and put them right when it ends.
 */
#include "dgn/source/v7reader/isff/CIsffInStream.h"

#include "dgn/source/OdDgLimits.h"

// What follows the end word are elements of former days. Behind another word of its type a damaged
// design may go on.
bool CIsffInStream::isListEnd() {
  constexpr uint16_t kEndWord = 0xFFFF;
  if (next_ >= listEnd_ || bytes_.size() - next_ < 4) return true;
  // A header such as 0x7F00 has the end type but isn't the end word: the list goes on if the
  // search finds an element behind it, and readElementHeader then throws and moves there.
  return isffType(nextHeader()) == kIsffEndOfDesign &&
         (nextHeader() == kEndWord || search_.from(soundEnd_) == bytes_.size());
}

uint16_t CIsffInStream::readElementHeader() {
  // next_ goes to the end of the data first, so that a throw while the header is read ends the
  // list instead of offering the same element again.
  const uint64_t start = std::exchange(next_, bytes_.size());
  OdByteReader head = bytes_.slice(start, 4);
  const uint16_t header = head.u16();
  const uint64_t length = 4 + 2 * uint64_t(head.u16());
  if (!(header & kIsffDeleted)) ++elementCount_;
  if (length > bytes_.size() - start || isffType(header) == kIsffEndOfDesign) {
    // Searches from the end of the last element with a sound length, not from here, as a wrong
    // length in between may have skipped good elements.
    next_ = search_.from(soundEnd_);
    throw OdError(eEndOfFile);
  }
  next_ = elementEnd_ = bodyEnd_ = start + length;
  if (search_.soundLength(start)) soundEnd_ = next_;
  position_ = start + 4;
  attributeStart_ = 0;
  components_ = {};
  return header;
}

void CIsffInStream::raw(void* data, uint64_t n) {
  if (n > elementEnd_ - position_) throw OdError(eEndOfFile);
  // An empty list may pass a null pointer, which memcpy mustn't get even for no bytes.
  if (n) std::memcpy(data, bytes_.slice(position_, n).data(), n);
  position_ += n;
}

void CIsffInStream::attributeIndex() {
  // Counted from behind this word: with position_ at 32 and 16 words, the attribute data begins at
  // 64. Zero means that there is none.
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

// 1 where a component begins, -1 where none does, and 0 for elements that don't tell.
int CIsffInStream::markAt(uint64_t at) const {
  if (at > bytes_.size() || bytes_.size() - at < 4) return -1;
  const uint16_t header = bytes_.slice(at, 2).u16();
  if (isffType(header) == kIsffEndOfDesign) return -1;
  return !isMarkedAsComponent(isffType(header)) ? 0 : header & kIsffComplex ? 1 : -1;
}

bool CIsffInStream::areComponentsUpTo(uint64_t end) const {
  uint64_t at = next_;
  while (at < end && markAt(at) >= 0) at += 4 + 2 * uint64_t(bytes_.slice(at + 2, 2).u16());
  // At the outermost level a marked element right behind the end shows that the length is too
  // short. Deeper down it may be a sibling of the complex element, so it proves nothing.
  return at == end && at <= bytes_.size() && (depth_ > 1 || markAt(at) <= 0);
}

// Some programs count deleted components, or none, and a length can be too large for its word. What
// the components say of themselves tells whether the length is right.
CIsffInStream::Components CIsffInStream::components() const {
  if (areComponentsUpTo(components_.end)) return {components_.end};
  const bool areMarked = depth_ == 1 && markAt(next_) > 0;
  if (components_.count > 0) return {UINT64_MAX, components_.count, areMarked};
  return areMarked ? Components{UINT64_MAX, -1, true} : components_;
}

CIsffInStream::Stretch::Stretch(CIsffInStream& s, uint64_t length)
    : s_(s),
      start_(s.position_),
      end_(start_ + length),
      elementEnd_(s.elementEnd_),
      bodyEnd_(s.bodyEnd_) {
  // Checked before the stream is changed, since no destructor runs after a throw here.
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
  // From here on bytesLeft and rest stop before the attribute data, so it has to be read before a
  // body that takes the rest.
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
