// A list whose places beyond the end hold nothing: asking for one answers a zero, and changing one
// does nothing.
#pragma once

#include <cstddef>
#include <vector>

template <class T>
class OdDgValueList : public std::vector<T> {
 public:
  using std::vector<T>::vector;
  using std::vector<T>::operator=;
  T getAt(std::size_t i) const { return i < this->size() ? (*this)[i] : T(); }
  void setAt(std::size_t i, const T& value) {
    if (i < this->size()) (*this)[i] = value;
  }
  void removeAt(std::size_t i) {
    if (i < this->size()) this->erase(this->begin() + long(i));
  }
};
