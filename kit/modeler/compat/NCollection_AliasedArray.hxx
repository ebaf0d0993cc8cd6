// Debian 12 ships the geometry library without this header, though others of its headers need it. Here
// is what those need: the members in the library's order, and reading.
#pragma once

#include <Standard_Macro.hxx>
#include <Standard_ProgramError.hxx>
#include <Standard_TypeDef.hxx>

template <int kAlignment = 16>
class NCollection_AliasedArray {
 public:
  explicit NCollection_AliasedArray(int stride, int size = 0) : myStride(stride), mySize(size) {
    if (size) throw Standard_ProgramError("only the library itself fills its arrays");
  }
  template <class T>
  NCollection_AliasedArray(const T& begin, int size)
      : myData(reinterpret_cast<Standard_Byte*>(const_cast<T*>(&begin))), myStride(int(sizeof(T))), mySize(size) {}
  void Move(NCollection_AliasedArray& from) { std::swap(*this, from); }

  int Size() const { return mySize; }
  int Length() const { return mySize; }
  bool IsEmpty() const { return mySize == 0; }
  template <class T>
  const T& Value(int index) const {
    return *reinterpret_cast<const T*>(myData + size_t(index) * size_t(myStride));
  }
  template <class T>
  T& ChangeValue(int index) {
    return *reinterpret_cast<T*>(myData + size_t(index) * size_t(myStride));
  }

 protected:
  Standard_Byte* myData = nullptr;
  int myStride = 0;
  int mySize = 0;
  bool myDeletable = false;
};
