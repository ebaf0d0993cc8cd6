// An attached design (type 5 level 9, or type 66 level 5).
#pragma once

#include "dgn/source/v7reader/records/CRecHeader.h"

// Flags and masks are kept as the words that the file holds, and the accessors pick out or change
// single bits, so the other bits of a word that was read survive a change.
class CIsffReference : public CDispHeader {
 public:
  // A level mask of all ones shows levels 1 to 64 in each of the eight views. The array has no
  // initializer of its own, so this fill is what gives it a value.
  explicit CIsffReference(uint16_t header) : CDispHeader(header) { levelMasks_.fill(~uint64_t(0)); }

  const OdString& getFileSpecification() const { return file_.text; }  // of up to 65 characters
  void setFileSpecification(const OdString& text) { file_.set(text); }
  const OdString& getLogicalName() const { return logicalName_.text; }  // 22
  void setLogicalName(const OdString& text) { logicalName_.set(text); }
  const OdString& getDescription() const { return description_.text; }  // 42
  void setDescription(const OdString& text) { description_.set(text); }

  bool getWord1Bit1() const { return word1_ & 2; }
  // Changes only bit 1: 0x76 becomes 0x74 when it is cleared. The cast is needed because the
  // operators work on int.
  void setWord1Bit1(bool on) { word1_ = uint16_t(on ? word1_ | 2 : word1_ & ~2); }
  bool getDisplayed() const { return word2_ & 2; }
  void setDisplayed(bool on) { word2_ = uint16_t(on ? word2_ | 2 : word2_ & ~2); }

  // What is shown in views 0 to 7; bit n - 1: level n.
  uint64_t getLevelMask(int view) const { return levelMasks_[inside(view, 8)]; }
  // Replaces the mask of one view; a view outside 0 to 7 throws OdError_InvalidIndex.
  void setLevelMask(int view, uint64_t mask) { levelMasks_[inside(view, 8)] = mask; }
  // Of level i + 1, for i up to 62, as an element's symbology.
  uint16_t getLevelSymbology(int i) const { return levelSymbology_[inside(i, 63)]; }
  // The last valid index, 62, is level 63, so level 64 has a bit in the masks but no symbology
  // here.
  void setLevelSymbology(int i, uint16_t symbology) { levelSymbology_[inside(i, 63)] = symbology; }
  struct Overrides {
    bool color = false, weight = false, style = false;
  };
  Overrides getSymbologyOverrideFlags() const;
  void setSymbologyOverrideFlags(const Overrides& o);

  // By which the reference order names it.
  ISFF_VALUE(uint8_t, referenceNumber_, getReferenceNumber, setReferenceNumber)
  ISFF_VALUE(OdGePoint3d, masterOrigin_, getMasterOrigin, setMasterOrigin)
  ISFF_VALUE(OdGePoint3d, referenceOrigin_, getReferenceOrigin, setReferenceOrigin)
  ISFF_VALUE(OdGeMatrix3d, transformation_, getTransformation, setTransformation)
  ISFF_VALUE(double, scale_, getScale, setScale)
  // None is stored as the whole design.
  ISFF_LIST(OdGePoint2d, clipPoints_, getClipPointCount, setClipPointCount, getClipPoint,
            setClipPoint)

 protected:
  void layout(CIsffStream& s) override;

  uint8_t referenceNumber_ = 0;
  OdGePoint3d masterOrigin_;
  OdGePoint3d referenceOrigin_;
  OdGeMatrix3d transformation_;
  double scale_ = 1;
  OdArray<OdGePoint2d> clipPoints_;

 private:
  // A text in a field of fixed size with its length stored in front. The length is kept as it was
  // read and doesn't shorten the text; set() renews both together.
  struct CountedText {
    uint16_t length = 0;
    OdString text;
    void set(const OdString& t) { text = t, length = uint16_t(t.size()); }
    void layout(CIsffStream& s, int fieldSize) { s.word(length), s.fixedString(text, fieldSize); }
  };
  // Checks the index while it is still signed, since a negative one would turn into a huge size_t.
  static size_t inside(int i, int count) {
    if (i < 0 || i >= count) throw OdError_InvalidIndex();
    return size_t(i);
  }

  CountedText file_, logicalName_, description_;
  // Bit 1 of word2_ is set, so a new reference is displayed.
  uint16_t word1_ = 0x76, word2_ = 2, overrides_ = 0;
  std::array<uint8_t, 16> reserved_{0xFC, 0xB2, 0xFC, 0xB2, 0x7C, 0xB0, 0x7C, 0xB0,
                                    0x7C, 0xB2, 0x7C, 0xB2, 0x7C, 0xB2, 0x7C, 0xB2};
  std::array<uint64_t, 8> levelMasks_;
  std::array<uint16_t, 63> levelSymbology_{};
  uint32_t reserved2_ = 0x7FFFFFFF;
};
