// Long rows of numbers that meshes keep: a header tells what they are, and components hold them in
// pieces.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgMatrixHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgMatrixHeader, OdDgElement, OdDgType::kMatrixHeader, 0)
  OdDgMatrixHeader() { makeComplex(); }
  enum Kind { kPoints = 2, kNormals = 4 };
  // Setting these raises eInvalidInput below 1.
  int32_t getValuesPerEntry() const { return values_[0]; }
  int32_t getEntriesPerRow() const { return values_[1]; }
  int32_t getKind() const { return values_[2]; }
  void setValuesPerEntry(int32_t n) { setPositive(values_[0], n); }
  void setEntriesPerRow(int32_t n) { setPositive(values_[1], n); }
  void setKind(int32_t kind) { setPositive(values_[2], kind); }
  ODDG_VALUE(int32_t, Field4, values_[3])
  ODDG_VALUE(int32_t, UsedByKind, values_[4])  // of the lists that point into these numbers; or 0
  std::vector<double> getDoubles() const;      // the used ones of all pieces
  void add(OdDgElement* piece) { addChildElement(piece); }
  OdDgElementIteratorPtr createIterator(bool atBeginning = true, bool skipErased = true) const {
    return createChildIterator(atBeginning, skipErased);
  }

 protected:
  void fields(OdDgFiler& f) override;
  // Only the header knows what the numbers are, and a point may lie in two pieces.
  bool movesComponentsItself() const override { return true; }
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;

 private:
  void setPositive(int32_t& member, int32_t value) {
    prepareWrite();
    if (value < 1) throw OdError(eInvalidInput);
    member = value;
  }
  uint8_t data_[72] = {};  // means nothing to us
  int32_t values_[5] = {1, 1, 1, 0, 0};
};

// One piece.
template <class T>
class OdDgMatrixData : public OdDgElement {
 public:
  const std::vector<T>& getValues() const { return values_; }
  std::vector<T>& getValuesForWrite() {
    prepareWrite();
    return values_;
  }
  // Whoever made the numbers may tell their count besides, and what they are in some bits.
  ODDG_VALUE(int32_t, DeclaredCount, declaredCount_)
  ODDG_VALUE(uint32_t, Format, format_)
  int getFormatField0() const { return formatField(0); }
  int getFormatField1() const { return formatField(1); }
  void setFormatField0(int value) { setFormatField(0, value); }
  void setFormatField1(int value) { setFormatField(1, value); }

 protected:
  int formatField(int field) const { return int(format_ >> 4 * field & 15); }
  void setFormatField(int field, int value) {
    setFormat((format_ & ~(15u << 4 * field)) | uint32_t(value & 15) << 4 * field);
  }
  void fields(OdDgFiler& f) override;  // eInvalidInput for more values than a piece may have
  virtual size_t maxValueCount() const = 0;

  std::vector<T> values_;
  uint32_t format_ = 0x10;

 private:
  uint8_t data_[72] = {};
  int32_t declaredCount_ = 0, last_ = 0;
};

class OdDgMatrixIntegerData : public OdDgMatrixData<int32_t> {
  ODDG_ELEMENT(OdDgMatrixIntegerData, OdDgElement, OdDgType::kMatrixIntegerData, 0)
  static constexpr size_t getMaxValueCount() { return 32518; }
  void setFormatField2(int value) { setFormatField(2, value); }
  ODDG_BIT(FormatBit12, format_, 0x1000)

 protected:
  size_t maxValueCount() const override { return getMaxValueCount(); }
};

class OdDgMatrixDoubleData : public OdDgMatrixData<double> {
  ODDG_ELEMENT(OdDgMatrixDoubleData, OdDgElement, OdDgType::kMatrixDoubleData, 0)
  static constexpr size_t getMaxValueCount() { return 16259; }
  ODDG_BIT(FormatBit8, format_, 0x100)
  size_t getUsedCount() const;  // values behind a declared count are room to spare

 protected:
  size_t maxValueCount() const override { return getMaxValueCount(); }
  OdResult transformByOwn(const OdGeMatrix3d& m) override;  // as points
  void scaleOwn(double factor) override;
};
