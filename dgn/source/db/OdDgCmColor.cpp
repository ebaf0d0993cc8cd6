/*
 * Packs a colour into one 32-bit word, with the method in the top byte and an index or red, green
 * and blue below it. The setters check their input and then go through set, which exchanges the
 * word and keeps the names. Colour and book name share one string, and bookLength_ remembers where
 * the first one ends.
 */
#include "dgn/source/db/OdDgCmColor.h"

#include "kit/runtime/OdError.h"

static uint32_t word(OdCmColor::Method method, uint32_t value) {
  return uint32_t(method) << 24 | value;
}

void OdDgCmColor::set(uint32_t value) {
  // Assigning the base part replaces the name too, so it is put aside and set again.
  const OdString kept = name();
  static_cast<OdCmColor&>(*this) = fromValue(value);
  setName(kept);
}

// By level, by cell and foreground can each be said in two ways: by a method of their own or by a
// reserved index.
bool OdDgCmColor::is(Method own, uint32_t index) const {
  return method() == own || value() == word(kByIndex, index);
}

void OdDgCmColor::setColorMethod(Method method) {
  switch (method) {
    case kByLayer:
    case kByBlock:
    case kByColor:
    case kNone:
      return set(word(method, 0));
    case kByIndex:
    case kByPen:
    case kByDgnIndex:
      return set(word(method, value() & 0xFFFF));
    case kForeground:
      // Foreground isn't stored as a method but as index 7, which isForeground recognizes.
      return set(word(kByIndex, 7));
    default:
      throw OdError(eInvalidInput);
  }
}

void OdDgCmColor::setRgbmValue(uint32_t value) {
  const auto method = Method(value >> 24);
  const uint32_t index = value & 0xFFFF;
  if (method == kByIndex || method == kByDgnIndex) {
    if (index > 257) throw OdError(eInvalidInput);
    return set(OdCmColor::index(int(index)).value());
  }
  // This refuses unknown methods before anything changes, and clears the value. The two lines
  // below put it back for methods that carry one.
  setColorMethod(method);
  if (method == kByColor) set(value);
  if (method == kByPen) set(word(kByPen, index));
}

void setDgnColorIndex(OdCmColor& color, uint16_t index) {
  constexpr uint16_t kByLevel = 0xFFFF, kByCell = 0xFFFE, kHighest = 0x7FFF;
  // Indexes from 0x8000 to 0xFFFD are neither reserved nor valid; they raise and leave the colour
  // as it was.
  if (index == kByLevel)
    color = OdCmColor(OdCmColor::kByLayer);
  else if (index == kByCell)
    color = OdCmColor(OdCmColor::kByBlock);
  else if (index <= kHighest)
    color = OdCmColor::fromValue(word(OdCmColor::kByDgnIndex, index));
  else
    throw OdError(eInvalidInput);
}

void OdDgCmColor::setColorIndex(uint16_t index) {
  // A temporary takes the index, so that set can keep the names and a bad index changes nothing.
  OdCmColor color;
  setDgnColorIndex(color, index);
  set(color.value());
}

int OdDgCmColor::getColorIndex() const {
  if (isByDgnIndex()) return int(value() & 0xFFFF);
  return method() == kByPen ? 7 : colorIndex();
}

int OdDgCmColor::part(int shift) const {
  // The palette is asked with the low eight bits only: index 300 has the colour of entry 44.
  // Methods without red, green and blue count as black.
  const uint32_t rgb = isByColor() ? value() : isByDgnIndex() ? paletteRgb(int(value() & 255)) : 0;
  return int(rgb >> shift & 255);
}

void OdDgCmColor::setPart(int shift, int v) {
  if (!isByColor()) throw OdError(eNotApplicable);
  set((value() & ~(255u << shift)) | uint32_t(v & 255) << shift);
}

bool OdDgCmColor::setNames(const OdString& colorName, const OdString& bookName) {
  const bool isPlain = colorName.isEmpty() || (bookName.isEmpty() && !colorName.contains('$'));
  // A colour name with a separator but no book gets one in front: "A$B" becomes "$A$B", which
  // separator() splits at 0.
  setName(isPlain ? colorName : bookName + '$' + colorName);
  bookLength_ = isPlain ? 0 : bookName.size();
  return !colorName.isEmpty() || bookName.isEmpty();
}

// Of colours that were names alone for a while, only books may have a separator of their own.
int OdDgCmColor::separator() const {
  const bool isKnown = bookLength_ || name().startsWith('$');
  // With book "Pan$X" and colour "Red" the search starts at 5 and so passes over the separator
  // inside the book's name.
  return isKnown ? name().indexOf('$', bookLength_) : name().lastIndexOf('$');
}

OdString OdDgCmColor::getDisplayName() const {
  // A name goes before the method, even for a colour by level.
  if (!name().isEmpty()) return getColorName();
  switch (method()) {
    case kByLayer:
      return "BYLEVEL";
    case kByBlock:
      return "BYCELL";
    case kByColor:
      return odFormat("%d,%d,%d", getRed(), getGreen(), getBlue());
    case kByDgnIndex:
      return OdString::number(value() & 0xFFFF);
    case kNone:
      return "None";
    default:
      return "INVALID";
  }
}
