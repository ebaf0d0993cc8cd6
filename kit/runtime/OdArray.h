// A list with value semantics: a copy is cheap until one of the two is changed.
#pragma once

#include <QVector>
#include <initializer_list>

#include "kit/runtime/OdError.h"

// Wraps a QVector, whose copies share their data until one is changed, and checks indexes before
// they reach it. Access by index goes through checked(), while the pointers from begin(), end(),
// getPtr() and asArrayPtr() carry no such check. Non-const access first gives a sharing list its
// own data, so pointers taken before that, or before a change of size, may no longer belong to the
// list.
template <class T>
class OdArray {
 public:
  using value_type = T;

  OdArray() = default;
  OdArray(std::initializer_list<T> items) : v_(items) {}
  explicit OdArray(int size, const T& fill = T()) : v_(size, fill) {}

  int size() const { return v_.size(); }
  int length() const { return v_.size(); }
  bool isEmpty() const { return v_.isEmpty(); }
  void reserve(int n) { v_.reserve(n); }
  void clear() { v_.clear(); }
  void resize(int n) { v_.resize(n); }
  void resize(int n, const T& fill) {
    const int old = v_.size();
    v_.resize(n);
    // Starts at the old size, so present items keep their values; when the list shrinks, the loop
    // does nothing.
    for (int i = old; i < n; ++i) v_[i] = fill;
  }

  // Both raise OdError_InvalidIndex outside the list.
  const T& at(int i) const { return v_.at(checked(i)); }
  const T& operator[](int i) const { return v_.at(checked(i)); }
  T& operator[](int i) { return v_[checked(i)]; }
  const T& first() const { return at(0); }
  const T& last() const { return at(size() - 1); }
  T& first() { return (*this)[0]; }
  T& last() { return (*this)[size() - 1]; }

  void append(const T& item) { v_.append(item); }
  void push_back(const T& item) { v_.append(item); }
  void append(const OdArray& items) { v_ += items.v_; }
  void insertAt(int i, const T& item) {
    // An index equal to the size is allowed here and appends; beyond that checked() raises.
    if (i != size()) checked(i);
    v_.insert(i, item);
  }
  void removeAt(int i) { v_.remove(checked(i)); }
  // In an empty list the index becomes -1, which checked() refuses.
  void removeLast() { removeAt(size() - 1); }
  bool contains(const T& item) const { return v_.contains(item); }
  int indexOf(const T& item) const { return v_.indexOf(item); }  // -1 when absent

  const T* getPtr() const { return v_.constData(); }
  T* asArrayPtr() { return v_.data(); }
  const T* begin() const { return v_.constData(); }
  const T* end() const { return v_.constData() + v_.size(); }
  T* begin() { return v_.data(); }
  T* end() { return v_.data() + v_.size(); }

  bool operator==(const OdArray& o) const { return v_ == o.v_; }
  bool operator!=(const OdArray& o) const { return !(v_ == o.v_); }

 private:
  int checked(int i) const {
    if (i < 0 || i >= v_.size()) throw OdError_InvalidIndex();
    return i;
  }
  QVector<T> v_;
};

using OdBinaryData = OdArray<uint8_t>;
