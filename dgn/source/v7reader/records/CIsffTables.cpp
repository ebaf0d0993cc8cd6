/*
 * Lays out the tables of a design, each with one routine for both directions. Reading is lenient:
 * several tables keep what came before a premature end, while errors in writing are passed on.
 * Some fields are stored in a form that depends on the content, such as packed names, lists that
 * end at a marker and elements split by kind, and the routines here convert them.
 */
#include "dgn/source/v7reader/records/CIsffTables.h"

// A table that ends too early keeps the fields that are whole.
template <class Fields>
static void asFarAsItGoes(CIsffStream& s, const char* table, Fields fields) {
  try {
    fields();
  } catch (const OdError& e) {
    // Only reading may end early; a failure to write must reach the caller.
    if (!s.isReading()) throw;
    qWarning("%s: The end of the table is left out: %s", table, e.what());
    OdBinaryData partOfAField;
    // Consumes the remains of the broken field, so that nothing of the record is left unread.
    s.rest(partOfAField);
  }
}

void CIsffColorMap::setColors(int first, int count, const Rgb* colors) {
  // Subtracting count avoids an overflow of first + count. With first 250 and count 10, 250 > 246
  // and nothing is copied.
  if (first < 0 || count <= 0 || first > int(colors_.size()) - count) return;
  std::copy(colors, colors + count, colors_.begin() + first);
}

OdString CIsffColorMap::getDescription() const {
  // The stored length may exceed the bytes that are there, so the smaller of the two counts.
  const int length = std::min<int>(descriptionLength_, description_.size());
  return OdString::fromLatin1(description_.constData(), length).leftJustified(64);
}

void CIsffColorMap::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.word(screenFlag_);
  s.raw(colors_);
  // The colours count even where the name is missing or cut off.
  if (s.isReading()) descriptionLength_ = 0;
  if (!s.isReading() || s.bytesLeft() >= 2) s.word(descriptionLength_);
  // Takes all remaining bytes, whatever the stored length says; getDescription applies the length.
  if (s.isReading()) s.resize(description_, s.bytesLeft(), 1);
  s.raw(description_.data(), uint64_t(description_.size()));
}

void CIsffLevelSymbology::layout(CIsffStream& s) {
  s.raw(reserved_);
  s.flippedLong(flags_);
  asFarAsItGoes(s, "CIsffLevelSymbology", [&] {
    for (uint16_t& v : symbology_) s.word(v);
  });
}

// An element has entries of one form: groups when bit 0 of its format is set, else levels. One that
// ends too early keeps the entries that are whole.
void CIsffNamedLevel::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.word(reserved_);
  s.word(format_);
  const bool hasGroups = format_ & 1;
  uint16_t count = uint16_t(hasGroups ? groups_.size() : levels_.size());
  s.word(count);
  // The sizes are those of whole entries: 16 + 18 + 4 = 38 bytes for a group and 2 + 16 + 18 + 32
  // + 34 + 2 = 104 for a level.
  for (int i = 0; i < count && (!s.isReading() || s.bytesLeft() >= (hasGroups ? 38 : 104)); ++i) {
    if (hasGroups) {
      LevelGroupEntry g = s.isReading() ? LevelGroupEntry() : groups_[i];
      s.fixedString(g.name, 16);
      s.raw(g.reserved);
      s.raw(g.words);
      if (s.isReading()) groups_.append(g);
    } else {
      NamedLevelEntry l = s.isReading() ? NamedLevelEntry() : levels_[i];
      s.word(l.number);
      s.fixedString(l.name, 16);
      s.raw(l.reserved);
      s.fixedString(l.comment, 32);
      s.raw(l.reserved2);
      s.word(l.word);
      // Within one element the first entry of a level number wins, whereas merge lets the later
      // one win.
      if (s.isReading() && !find(l.number)) levels_.append(l);
    }
  }
}

// Writes levels and groups as separate elements, levels first, because an element holds only one
// form. With both lists empty it still writes one element, of the level form. The layout chooses
// the list by format_, so bit 0 is set for each pass and the old value put back at the end.
void CIsffNamedLevel::write(CIsffOutStream& s) {
  const uint16_t format = format_;
  for (uint16_t form : {0, 1})
    if (form ? !groups_.isEmpty() : !levels_.isEmpty() || groups_.isEmpty()) {
      format_ = uint16_t((format & ~1) | form);
      CDispHeader::write(s);
    }
  format_ = format;
}

NamedLevelEntry* CIsffNamedLevel::find(int number) {
  for (NamedLevelEntry& l : levels_)
    if (l.number == number) return &l;
  return nullptr;
}

// An entry with a known number is replaced whole, comment included. Groups are appended without a
// comparison.
void CIsffNamedLevel::merge(const CIsffNamedLevel& later) {
  for (const NamedLevelEntry& l : later.levels_)
    if (NamedLevelEntry* same = find(l.number))
      *same = l;
    else
      levels_.append(l);
  groups_.append(later.groups_);
}

CIsffMicroStationViews::ViewRect16 CIsffMicroStationViews::getViewRect(int view) const {
  const Window& w = windows_[inside(view)];
  return w.isOpen ? w.rect : ViewRect16();
}

void CIsffMicroStationViews::setViewRect(int view, const ViewRect16& r) {
  Window& w = windows_[inside(view)];
  w.rect = r;
  // A width or height of 0 closes the view. The product is 64 bits wide because 65535 * 65535
  // doesn't fit in an int.
  w.isOpen = int64_t(r[2] - r[0]) * (r[3] - r[1]) > 0;
}

void CIsffMicroStationViews::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  s.raw(reserved_);
  s.raw(layoutRect_);
  asFarAsItGoes(s, "CIsffMicroStationViews", [&] {
    s.raw(reserved2_);
    for (Window& w : windows_) {
      s.word(w.isOpen);
      s.raw(w.reserved);
      s.raw(w.rect);
    }
    s.raw(reserved3_);
  });
}

// A code that is no Radix-50 stays as it was read, until the name is changed.
static void name(CIsffStream& s, OdString& text, uint32_t& code) {
  // Encodes only when the text differs from what the code decodes to, and throws if the new text
  // can't be encoded.
  if (!s.isReading() && text != decodeRadix50(code) && !encodeRadix50(text, code))
    throw OdError(eInvalidInput);
  s.longInt(code);
  if (s.isReading()) text = decodeRadix50(code);
}

static void tcbLayout(CIsffStream& s, MicroStationTcbData& d, std::array<uint32_t, 4>& codes) {
  for (double& v : d.values) s.vaxDouble(v);
  for (TcbViewCamera& c : d.cameras) {
    s.flippedLong(c.flags);
    s.raw(c.words);
    for (double* v :
         {&c.reserved, &c.lensAngle, &c.focalLength, &c.position.x, &c.position.y, &c.position.z})
      s.vaxDouble(*v);
    s.raw(c.reserved2);
  }
  s.flippedLong(d.long1);
  name(s, d.name1, codes[0]);
  s.vaxDouble(d.double1);
  name(s, d.name2, codes[1]);
  s.longInt(d.long2);
  s.vaxDouble(d.double2);
  s.vaxDouble(d.double3);
  s.longInt(d.long3);
  name(s, d.name3, codes[2]);
  s.vaxDouble(d.double4);
  name(s, d.name4, codes[3]);
  s.raw(d.words);
  s.fixedString(d.text, 50);
  s.raw(d.moreWords);
}

void CIsffMicroStationTCB::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  asFarAsItGoes(s, "CIsffMicroStationTCB", [&] { tcbLayout(s, data_, nameCodes_); });
}

void CIsffCustLineStyleDef::layout(CIsffStream& s) {
  CDispHeader::layout(s);
  uint32_t size = 0;
  for (const CustLineStyleEntry& style : styles_)
    size += uint32_t(odEncode(style.name, s.codePage).size()) + 5;
  s.longInt(size);
  if (s.isReading()) {
    // Remembers the space that the record had, so that writing fills it up again.
    room_ = uint32_t(s.bytesLeft());
    asFarAsItGoes(s, "CIsffCustLineStyleDef", [&] {
      for (CustLineStyleEntry style; s.bytesLeft() >= 5;) {
        s.longInt(style.number);
        s.zeroTerminatedString(style.name);
        // An empty name marks the end of the entries; the stored size isn't used for that.
        if (style.name.isEmpty()) break;
        styles_.append(style);
      }
    });
    OdBinaryData filler;
    s.rest(filler);
  } else {
    for (CustLineStyleEntry& style : styles_) {
      s.longInt(style.number);
      s.zeroTerminatedString(style.name);
    }
    // At least 5 bytes, enough for the number and empty name that end the list. With size 9 and
    // room 1480 the filler has 1471 bytes, with size 1478 it has 5.
    OdBinaryData filler(int(std::max(size + 5, room_) - size));  // begins with an empty name
    s.rest(filler);
  }
}

// Only peeks, so the stream stays where it is. The mark lies at bytes 32 to 35 and ten reserved
// bytes follow, so the word at 46 is the first two numbers, which must not both be zero.
bool CIsffReferenceOrder::isNext(const CIsffInStream& s) {
  const char mark[] = "cTxU";
  if (s.bytesLeft() < 48) return false;
  for (uint64_t i = 0; i < 4; ++i)
    if (s.peekByte(32 + i) != mark[i]) return false;
  return s.peekWord(46) != 0;
}

void CIsffReferenceOrder::setEntry(int i, uint8_t number) {
  if (i < getCount()) order_[i] = number;
}

void CIsffReferenceOrder::removeEntry(int i) {
  if (i < getCount()) order_.removeAt(i);
}

// The numbers end before the second zero.
void CIsffReferenceOrder::layout(CIsffStream& s) {
  CElHeader::layout(s);
  s.raw(reserved_);
  s.raw(mark_);
  s.raw(reserved2_);
  if (s.isReading()) {
    const auto& in = static_cast<CIsffInStream&>(s);
    int n = 0;
    // For 3 0 1 0 0 the loop stops at the second zero with n = 3, and the list is 3 0 1. Without a
    // second zero, all the bytes are taken.
    for (int zeros = 0; uint64_t(n) < in.bytesLeft(); ++n)
      if (!in.peekByte(uint64_t(n)) && ++zeros == 2) break;
    order_.resize(n);
  }
  s.raw(order_.asArrayPtr(), uint64_t(order_.size()));
}

void CIsffDgnStoreComponent::layout(CIsffStream& s) {
  s.raw(displayHeader_);
  for (uint32_t* v : {&pieceSize_, &typeTag_, &subTypeTag_, &pieceIndex_}) s.nativeLong(*v);
  // The loop above has already laid out the index, which decides whether these three fields exist.
  if (!pieceIndex_)
    for (uint32_t* v : {&totalSize_, &firstPieceSize_, &checksum_}) s.nativeLong(*v);
  // A piece that is cut off yields fewer bytes than pieceSize_, which keeps its stored value.
  s.bytes(data_, std::min<uint64_t>(pieceSize_, s.bytesLeft()));
  s.rest(extraData_);
}
