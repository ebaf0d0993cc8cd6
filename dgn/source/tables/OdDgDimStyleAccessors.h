// Inside the class of dimension styles: a getter and a setter for each line of the table of
// settings.
#define VALUE(Type, Name, at)               \
  static constexpr size_t k##Name##At = at; \
  ODDG_RECORD_VALUE(Type, Name, record_, at)
#define FLAG(Name, at, number) ODDG_RECORD_BIT(Name, record_, at, number)
// A value outside 0 to highest leaves the bits as they are, although prepareWrite has run by then.
// The limit is given apart from the width because a field may have room for more codes than it has
// meanings.
#define FIELD(Name, at, first, bits, highest)                               \
  int get##Name() const { return field(at, first, bits); }                  \
  void set##Name(int value) {                                               \
    prepareWrite();                                                         \
    if (value >= 0 && value <= (highest)) setField(at, first, bits, value); \
  }
// Two flags that exclude each other. Turning one on clears the other; turning it off leaves the
// other alone, so both can be off.
#define FLAG_OF_TWO(Name, at, number, otherAt, otherNumber)        \
  bool get##Name##Flag() const { return record_.bit(at, number); } \
  void set##Name##Flag(bool on) {                                  \
    prepareWrite();                                                \
    record_.setBit(at, number, on);                                \
    if (on) record_.setBit(otherAt, otherNumber, false);           \
  }
// One setting that each type of dimension has for itself: templateAt finds the type's word, first
// and bits the place in it. The value isn't tested, only cut to the width by setField: 5 in a
// field of two bits becomes 1.
#define TEMPLATE_FIELD(Name, first, bits)                                                          \
  int get##Name(int dimensionType) const { return field(templateAt(dimensionType), first, bits); } \
  void set##Name(int dimensionType, int value) {                                                   \
    setField(templateAt(dimensionType), first, bits, value);                                       \
  }
#define TEMPLATE_FLAG(Name, bit)                     \
  bool get##Name##Flag(int dimensionType) const {    \
    return field(templateAt(dimensionType), bit, 1); \
  }                                                  \
  void set##Name##Flag(int dimensionType, bool on) { \
    setField(templateAt(dimensionType), bit, 1, on); \
  }
// Each slot has four bits of kSymbolKinds, slot 2 for instance bits 8 to 11. The getter tells only
// whether one of them is on, not which.
#define SYMBOL(slot)                                                               \
  uint16_t getSymbolChar##slot() const { return symbolChar(slot); }                \
  void setSymbolChar##slot(uint16_t character) { setSymbolChar(slot, character); } \
  bool getSymbolKindSet##slot() const { return field(kSymbolKinds, 4 * slot, 4); } \
  void setSymbolKindSet##slot(int kind) { setSymbolKindSet(slot, kind); }
// Apart from SYMBOL because fewer slots have a font than a character; a slot without one makes the
// accessors throw.
#define SYMBOL_FONT(slot)                                           \
  uint32_t getSymbolFont##slot() const { return symbolFont(slot); } \
  void setSymbolFont##slot(uint32_t font) { setSymbolFont(slot, font); }
#define SYMBOL_NAME(slot)                                           \
  OdString getSymbolName##slot() const { return symbolName(slot); } \
  void setSymbolName##slot(const OdString& name) { setSymbolName(slot, name); }
// Kept in the info linkage only while it differs from usual, which is what the getter gives
// otherwise. Zero is ignored unless usual is 0 itself.
#define INFO_REAL(Name, number, usual)                         \
  double get##Name() const { return infoReal(number, usual); } \
  void set##Name(double value) { setInfoReal(number, value, usual); }
// Unlike INFO_REAL this takes zero as a real value; negative ones change nothing.
#define INFO_DISTANCE(Name, number, usual)                     \
  double get##Name() const { return infoReal(number, usual); } \
  void set##Name(double value) {                               \
    if (value >= 0) setInfoDistance(number, value, usual);     \
  }
// A code stored as a real number. Its usual value is 0, so setting 0 drops the stored one.
#define INFO_CODE(Name, number)                              \
  int get##Name() const { return int(infoReal(number, 0)); } \
  void set##Name(int code) { setInfoReal(number, code, 0); }
#define INFO_FLAG(Name, word, bit)                                   \
  bool get##Name##Flag() const { return infoFlag(Info::word, bit); } \
  void set##Name##Flag(bool on) { setInfoFlag(Info::word, bit, on); }
// A style without an info linkage reads as usual, and setting usual doesn't create one.
#define INFO_CHOICE(Name, choice, usual)                            \
  int get##Name() const { return infoChoice(Info::choice, usual); } \
  void set##Name(int value) { setInfoChoice(Info::choice, value, usual); }
#include "dgn/source/tables/OdDgDimStyleSettings.def"
#undef VALUE
#undef FLAG
#undef FIELD
#undef FLAG_OF_TWO
#undef TEMPLATE_FIELD
#undef TEMPLATE_FLAG
#undef SYMBOL
#undef SYMBOL_FONT
#undef SYMBOL_NAME
#undef INFO_REAL
#undef INFO_DISTANCE
#undef INFO_CODE
#undef INFO_FLAG
#undef INFO_CHOICE
