// Long rows of numbers that meshes keep: a header tells what they are, and components hold them in
// pieces.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgMatrixHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgMatrixHeader, OdDgElement, 101, 0)
  OdDgMatrixHeader() { makeComplex(); }
  enum Kind { kPoints = 2, kNormals = 4 };
  ODDG_VALUE(int32_t, ValuesPerEntry, values_[0])
  ODDG_VALUE(int32_t, EntriesPerRow, values_[1])
  ODDG_VALUE(int32_t, Kind, values_[2])
  ODDG_VALUE(int32_t, Field4, values_[3])
  ODDG_VALUE(int32_t, Field5, values_[4])  // the kind of the lists that point into these numbers

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;

 private:
  uint8_t data_[72] = {};  // means nothing to us
  int32_t values_[5] = {1, 1, 1, 0, 0};
};

// One piece.
template <class T>
class OdDgMatrixData : public OdDgElement {
 public:
  const std::vector<T>& getValues() const { return values_; }
  void setValues(const std::vector<T>& values) { prepareWrite(), values_ = values; }
  ODDG_VALUE(uint32_t, Format, format_)

 protected:
  void fields(OdDgFiler& f) override;

  std::vector<T> values_;

 private:
  uint8_t data_[72] = {};
  uint32_t format_ = 0x10, last_ = 0;
};

class OdDgMatrixIntegerData : public OdDgMatrixData<int32_t> {
  ODDG_ELEMENT(OdDgMatrixIntegerData, OdDgElement, 102, 0)
  static constexpr size_t kMaxValueCount = 32518;
};

class OdDgMatrixDoubleData : public OdDgMatrixData<double> {
  ODDG_ELEMENT(OdDgMatrixDoubleData, OdDgElement, 103, 0)
  static constexpr size_t kMaxValueCount = 16259;

 protected:
  OdResult transformByOwn(const OdGeMatrix3d& m) override;

 private:
  friend class OdDgMatrixHeader;
  int kind_ = 0;  // told by the header whenever it is transformed, which comes first
};
