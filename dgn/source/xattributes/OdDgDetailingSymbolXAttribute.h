// Two sets of settings, each in an XAttribute of its own. A mask tells which values a file holds;
// the others are the usual ones.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"

class OdDgDetailingSymbolXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgDetailingSymbolXAttribute, OdDgXAttribute, 0x57000000)
  OdDgDetailingSymbolXAttribute() { setXAttributeId(kSymbolId); }

  enum DataKind { kSymbolData = 1, kViewData = 2 };
  // Any id but kViewId counts as symbol data here, whereas fields() takes an id that is neither of
  // the two wholly into rest_.
  DataKind getDataKind() const { return getXAttributeId() == kViewId ? kViewData : kSymbolData; }
  void setDataKind(DataKind kind) { setXAttributeId(kind == kViewData ? kViewId : kSymbolId); }

  // --- of the symbol
  bool hasSymbolValue() const { return symbolMask_ & 0x2; }
  // Switching it off keeps symbolValue_ in memory, but fields() no longer writes it.
  void setHasSymbolValue(bool has) { present(symbolMask_, 0x2, has); }
  double getSymbolValue() const { return symbolValue_; }  // the size of its graphics
  // Value and bit change together, because fields() skips a value whose bit is off and it would be
  // lost on saving.
  void setSymbolValue(double v) { symbolValue_ = v, present(symbolMask_, 0x2, true); }

  bool getSymbolFlag(int bit) const { return symbolFlags_ >> bit & 1; }  // 2 to 5
  // The bit is given by its number, so 3 stands for 0x8.
  void setSymbolFlag(int bit, bool on) { present(symbolFlags_, 1u << bit, on); }
  uint32_t getSymbolWord(int i) const { return symbolWords_[i]; }  // 0 to 3
  void setSymbolWord(int i, uint32_t v) {
    // Ordered by the index of the word, and bound to the tests in fields(): word 0 has 0x10, word
    // 1 has 0x4.
    constexpr uint32_t kBits[] = {0x10, 0x4, 0x8, 0x20};
    symbolWords_[i] = v, present(symbolMask_, kBits[i], true);
  }

  // --- of the view that it stands for
  int getViewKind() const { return viewFlags_ & 7; }  // OdDgDetailingSymbol::DetailingSymbolType
  // Replaces the low three bits only, as 0x40 and 0x80 hold other settings: 0x41 with kind 3
  // becomes 0x43.
  void setViewKind(int kind) { viewFlags_ = uint16_t((viewFlags_ & ~7) | (kind & 7)); }
  bool getUseAnnotationScale() const { return viewFlags_ & 0x40; }
  void setUseAnnotationScale(bool on) { present(viewFlags_, 0x40, on); }
  bool getFlipped() const { return viewFlags_ & 0x80; }
  void setFlipped(bool on) { present(viewFlags_, 0x80, on); }
  uint64_t getViewElementId() const { return viewElementId_; }
  // An id of 0 clears the bit, so no id is written.
  void setViewElementId(uint64_t id) { viewElementId_ = id, present(viewMask_, 0x2, id); }
  double getAnnotationScale() const { return annotationScale_; }
  void setAnnotationScale(double v) {
    // A scale of 1 is left out of the file, and a new object that reads such a file has 1 already.
    annotationScale_ = v, present(viewMask_, 0x4, std::fabs(v - 1) > kGeTol);
  }
  double getViewValue2() const { return viewValue2_; }
  void setViewValue2(double v) { viewValue2_ = v, present(viewMask_, 0x8, std::fabs(v) > kGeTol); }
  double getDetailRadius() const { return detailRadius_; }
  void setDetailRadius(double v) {
    detailRadius_ = v, present(viewMask_, 0x10, std::fabs(v) > kGeTol);
  }
  uint16_t getViewShort() const { return viewShort_; }
  void setViewShort(uint16_t v) { viewShort_ = v, present(viewMask_, 0x20, v); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static constexpr uint32_t kSymbolId = 1, kViewId = 4;
  template <class Mask>
  static void present(Mask& mask, uint32_t bit, bool on) {
    // The cast brings the result back to the mask's own width, since the operation on a uint16_t
    // is done in 32 bits.
    mask = Mask(on ? mask | bit : mask & ~bit);
  }

  uint32_t symbolMask_ = 0x1, symbolWords_[4] = {};
  uint16_t symbolFlags_ = 1;
  double symbolValue_ = 1;
  // 0x69 is 0x40 + 0x20 + 0x8 + 0x1, so a new set writes viewFlags_, viewValue2_, viewShort_ and
  // the first of viewValues_.
  uint32_t viewMask_ = 0x69;
  uint16_t viewFlags_ = 1, viewShort_ = 15;
  uint64_t viewElementId_ = 0;
  double annotationScale_ = 1, viewValue2_ = 5000, detailRadius_ = 0, viewValues_[3] = {-1, 1, 0};
  std::vector<uint8_t> rest_;  // whatever else a file holds
};
