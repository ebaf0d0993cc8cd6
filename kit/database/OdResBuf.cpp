/*
 * Keeps typed values in a linked chain, where the group code alone decides the type of each. The
 * constructor gives the value the alternative that fits its code, and every set and get checks the
 * type again through typeOfCode, so a value never changes to another type. Items are counted
 * references and may be shared between chains.
 */
#include "kit/database/OdResBuf.h"

#include <algorithm>
#include <iterator>

#include "kit/database/OdDbObject.h"

ODRX_DEFINE(OdResBuf)

OdResBuf::Type OdResBuf::typeOfCode(int code) {
  struct Range {
    int first, last;
    Type type;
  };
  // The ranges must stay sorted and must not overlap, because they are searched by halves. Gaps
  // between them are codes without a type.
  static constexpr Range kRanges[] = {
      {0, 9, kText},       {10, 19, kPoint},     {20, 49, kReal},       {50, 59, kAngle},
      {60, 79, kInt16},    {90, 99, kInt32},     {100, 104, kText},     {105, 105, kHandle},
      {110, 119, kPoint},  {120, 149, kReal},    {160, 169, kInt64},    {170, 179, kInt16},
      {210, 219, kPoint},  {220, 220, kReal},    {221, 223, kPoint},    {230, 230, kReal},
      {231, 233, kPoint},  {270, 279, kInt16},   {280, 289, kInt8},     {290, 299, kBool},
      {300, 309, kText},   {310, 319, kBinary},  {320, 369, kHandle},   {370, 389, kInt16},
      {390, 399, kHandle}, {400, 409, kInt16},   {410, 419, kText},     {420, 429, kInt32},
      {430, 439, kText},   {440, 459, kInt32},   {460, 469, kReal},     {470, 479, kText},
      {480, 481, kHandle}, {999, 1003, kText},   {1004, 1004, kBinary}, {1005, 1005, kHandle},
      {1006, 1009, kText}, {1010, 1013, kPoint}, {1020, 1023, kReal},   {1030, 1033, kReal},
      {1040, 1042, kReal}, {1070, 1070, kInt16}, {1071, 1071, kInt32}};
  // Finds the first range that starts behind the code, then steps back one. For 75 that is 60 to
  // 79, which holds it; 85 leads to the same range but lies past its end, so it gives kNone. A
  // negative code has no range to step back to.
  auto at = std::upper_bound(std::begin(kRanges), std::end(kRanges), code,
                             [](int c, const Range& r) { return c < r.first; });
  if (at == std::begin(kRanges) || code > (--at)->last) return kNone;
  return at->type;
}

OdResBuf::OdResBuf(int code) : code_(code) {
  switch (type()) {
    case kNone:
      break;
    case kText:
      value_ = OdString();
      break;
    // Flags and whole numbers of all widths share one alternative of 64 bits; the code still tells
    // them apart.
    case kBool:
    case kInt8:
    case kInt16:
    case kInt32:
    case kInt64:
      value_ = int64_t(0);
      break;
    case kReal:
    case kAngle:
      value_ = 0.0;
      break;
    case kPoint:
      value_ = OdGePoint3d();
      break;
    case kBinary:
      value_ = OdBinaryData();
      break;
    case kHandle:
      value_ = OdDbObjectId();
      break;
  }
}

OdResBuf::~OdResBuf() {
  // One by one: a long chain would otherwise be released by as many nested calls.
  OdResBufPtr item = std::move(next_);
  // An item held only by this pointer gives up its successor before it is released, so its own
  // destructor finds nothing to follow. An item that others hold ends the loop, and the chain from
  // there on stays whole.
  while (item && item->numRefs() == 1) {
    OdResBufPtr after = std::move(item->next_);
    item = std::move(after);
  }
}

// For an item without a successor this is the item itself. The chain must not lead back into
// itself, or the search wouldn't end.
OdResBufPtr OdResBuf::last() {
  OdResBuf* item = this;
  while (item->next_) item = item->next_;
  return item;
}

static void require(bool fits) {
  if (!fits) throw OdError_InvalidVariantType();
}

// 64 bits are left out: a code such as 160 needs an int64_t, and set(5) raises there. Flags are
// apart too, so code 290 takes true but not 1.
static bool isInt(OdResBuf::Type t) {
  return t == OdResBuf::kInt8 || t == OdResBuf::kInt16 || t == OdResBuf::kInt32;
}
static bool isReal(OdResBuf::Type t) { return t == OdResBuf::kReal || t == OdResBuf::kAngle; }

// In each of these the check stands before the comma and so runs before the assignment; when it
// raises, the old value is untouched.
void OdResBuf::set(const OdString& v) { require(type() == kText), value_ = v; }
void OdResBuf::set(bool v) { require(type() == kBool), value_ = int64_t(v); }
void OdResBuf::set(int v) { require(isInt(type())), value_ = int64_t(v); }
void OdResBuf::set(int64_t v) { require(type() == kInt64), value_ = v; }
void OdResBuf::set(double v) { require(isReal(type())), value_ = v; }
void OdResBuf::set(const OdGePoint3d& v) { require(type() == kPoint), value_ = v; }
void OdResBuf::set(const OdBinaryData& v) { require(type() == kBinary), value_ = v; }
void OdResBuf::set(const OdDbObjectId& v) { require(type() == kHandle), value_ = v; }

OdString OdResBuf::getString() const {
  return require(type() == kText), std::get<OdString>(value_);
}
bool OdResBuf::getBool() const { return require(type() == kBool), std::get<int64_t>(value_) != 0; }
// Every number that set(int) stored came from an int, so narrowing it back loses nothing.
int OdResBuf::getInt() const { return require(isInt(type())), int(std::get<int64_t>(value_)); }
int64_t OdResBuf::getInt64() const { return require(type() == kInt64), std::get<int64_t>(value_); }
double OdResBuf::getDouble() const { return require(isReal(type())), std::get<double>(value_); }
OdGePoint3d OdResBuf::getPoint3d() const {
  return require(type() == kPoint), std::get<OdGePoint3d>(value_);
}
OdBinaryData OdResBuf::getBinary() const {
  return require(type() == kBinary), std::get<OdBinaryData>(value_);
}
OdDbObjectId OdResBuf::getObjectId() const {
  return require(type() == kHandle), std::get<OdDbObjectId>(value_);
}
// Goes through getObjectId and so raises for the same codes.
OdDbHandle OdResBuf::getHandle() const { return getObjectId().handle(); }
