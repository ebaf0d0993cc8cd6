// The identity of an object in its drawing: small, cheap to copy, valid as long as the database
// lives.
#pragma once

#include <cstdint>
#include <functional>

#include "kit/runtime/OdRxObject.h"

class OdDbDatabase;
class OdDbObject;
using OdDbHandle = uint64_t;  // unique in a drawing, kept in its files; 0 is none

// One per handle that was ever named; it exists before its object does (forward references).
struct OdDbStub {
  OdDbHandle handle = 0;
  OdDbDatabase* database = nullptr;
  OdDbObject* object = nullptr;  // one reference is held by the database
};

class OdDbObjectId {
 public:
  OdDbObjectId() = default;
  OdDbObjectId(std::nullptr_t) {}
  explicit OdDbObjectId(OdDbStub* stub) : stub_(stub) {}

  bool isNull() const { return !stub_; }
  bool isValid() const {
    return stub_ && stub_->object;
  }  // names an object that is there, erased or not
  bool isErased() const;
  OdDbHandle handle() const { return stub_ ? stub_->handle : 0; }
  OdString handleText() const { return QString::number(handle(), 16).toUpper(); }
  OdDbDatabase* database() const { return stub_ ? stub_->database : nullptr; }

  // Null for a null, unknown or (unless asked for) erased object.
  OdSmartPtr<OdDbObject> openObject(bool evenErased = false) const;
  // Raises eNullObjectId, eWasErased or ePermanentlyErased instead.
  OdSmartPtr<OdDbObject> safeOpenObject(bool evenErased = false) const;
  // The object as its class, null when it is absent, erased or of another class: the quick way to
  // read.
  template <class T>
  T* get() const;

  bool operator==(const OdDbObjectId& o) const { return stub_ == o.stub_; }
  bool operator!=(const OdDbObjectId& o) const { return stub_ != o.stub_; }
  bool operator<(const OdDbObjectId& o) const { return handle() < o.handle(); }
  explicit operator bool() const { return stub_; }
  OdDbStub* stub() const { return stub_; }

 private:
  OdDbStub* stub_ = nullptr;
};

template <>
struct std::hash<OdDbObjectId> {
  size_t operator()(const OdDbObjectId& id) const { return std::hash<OdDbStub*>()(id.stub()); }
};
