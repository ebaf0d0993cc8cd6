// How the elements of a design refer to one another.
#pragma once

#include "kit/graphics/OdGiTraits.h"
#include "kit/runtime/OdRxObject.h"

class OdDgDatabase;
class OdDgElement;
using OdDgElementPtr = OdSmartPtr<OdDgElement>;

// For notify, an element can be changed as well.
enum OdDgOpenMode { kOdDgForRead = 0, kOdDgForWrite = 1, kOdDgForNotify = 2 };

// What a database keeps for each handle, for as long as it lives. It may come before its element,
// and the element may never come.
struct OdDgStub {
  OdDgStub() = default;
  OdDgStub(const OdDgStub&) = delete;
  ~OdDgStub();

  uint64_t handle = 0;  // 0: the element is not in a database
  OdDgElementPtr element;
  OdDgStub* owner = nullptr;
  OdDgDatabase* database = nullptr;
  bool erased = false;
};

class OdDgElementId {
 public:
  OdDgElementId() = default;
  explicit OdDgElementId(OdDgStub* stub) : stub_(stub) {}
  static OdDgElementId from(OdGiId id) {
    return OdDgElementId(static_cast<OdDgStub*>(const_cast<void*>(id)));
  }
  operator OdGiId() const { return stub_; }

  bool isNull() const { return !stub_; }
  bool isValid() const { return stub_; }
  bool isErased() const { return !stub_ || stub_->erased; }  // null counts as erased
  uint64_t getHandle() const { return stub_ ? stub_->handle : 0; }
  OdDgDatabase* database() const { return stub_ ? stub_->database : nullptr; }
  OdDgStub* stub() const { return stub_; }

  // Null for a null or erased id, and for one whose element never came. Opening for write lasts
  // until the last pointer to the element goes; then its reactors are told what has changed.
  OdDgElementPtr openElement(OdDgOpenMode mode = kOdDgForRead, bool openErased = false) const;
  // Raises eNullObjectId, eWasErased or ePermanentlyErased instead.
  OdDgElementPtr openElementOrThrow(OdDgOpenMode mode = kOdDgForRead,
                                    bool openErased = false) const;
  // When others hold the element, it lives on for them without an id.
  void detachElement() const;
  void markErasedAndUnload() const;  // likewise, and in any case it is gone for good
  // Null as well for an element of another class.
  template <class T>
  OdSmartPtr<T> open(OdDgOpenMode mode = kOdDgForRead, bool openErased = false) const;

  friend bool operator==(OdDgElementId a, OdDgElementId b) { return a.stub_ == b.stub_; }
  friend bool operator!=(OdDgElementId a, OdDgElementId b) { return !(a == b); }

 private:
  OdDgStub* stub_ = nullptr;
};

// An error that tells which element it is about.
struct OdError_WithId : OdError {
  OdError_WithId(OdResult code, OdDgElementId element, const OdString& elementClass)
      : OdError(code), id(element), className(elementClass) {}
  OdDgElementId id;
  OdString className;
};
