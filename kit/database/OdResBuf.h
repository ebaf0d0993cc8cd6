// A chain of typed values, each under a DXF group code: extended data and extended records.
#pragma once

#include <variant>

#include "kit/database/OdDbObjectId.h"
#include "kit/geometry/OdGeValues.h"

class OdResBuf;
using OdResBufPtr = OdSmartPtr<OdResBuf>;

class OdResBuf : public OdRxObject {
  ODRX_DECLARE(OdResBuf, OdRxObject)
  enum Type {
    kNone,
    kText,
    kBool,
    kInt8,
    kInt16,
    kInt32,
    kInt64,
    kReal,
    kAngle,
    kPoint,
    kBinary,
    kHandle
  };
  // Which type the values under a code have; kNone for a code that holds none.
  static Type typeOfCode(int code);

  OdResBuf() = default;
  explicit OdResBuf(int code);  // with the initial value of its type
  ~OdResBuf() override;
  template <class T>
  static OdResBufPtr make(int code, const T& value) {
    OdResBufPtr item = odNew<OdResBuf>(code);
    item->set(value);
    return item;
  }

  int restype() const { return code_; }
  Type type() const { return typeOfCode(code_); }

  OdResBufPtr next() const { return next_; }
  OdResBufPtr setNext(const OdResBufPtr& item) { return next_ = item; }
  OdResBufPtr last();

  // Raise eInvalidVariantType when the code's type is another; the value then stays.
  void set(const OdString& text);
  void set(const char* text) { set(OdString::fromUtf8(text)); }
  void set(bool flag);
  void set(int number);  // 8, 16 or 32 bits
  void set(int64_t number);
  void set(double number);
  void set(const OdGePoint3d& point);
  void set(const OdBinaryData& data);
  void set(const OdDbObjectId& id);

  // Likewise.
  OdString getString() const;
  bool getBool() const;
  int getInt() const;  // 8, 16 or 32 bits
  int64_t getInt64() const;
  double getDouble() const;
  OdGePoint3d getPoint3d() const;
  OdBinaryData getBinary() const;
  OdDbHandle getHandle() const;
  OdDbObjectId getObjectId() const;

 private:
  using Value = std::variant<std::monostate, OdString, int64_t, double, OdGePoint3d, OdBinaryData,
                             OdDbObjectId>;
  int code_ = 0;
  Value value_;
  OdResBufPtr next_;
};
