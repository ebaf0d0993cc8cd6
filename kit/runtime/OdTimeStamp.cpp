/*
 * Converts time stamps from and to their other forms, with whole milliseconds as the finest step.
 */
#include "kit/runtime/OdTimeStamp.h"

#include <cmath>

namespace {
constexpr uint64_t kStepsPerMs = 10000;
constexpr uint64_t kMsPerDay = 86400000;
constexpr uint64_t kDayOf1601 = 2305814;  // Julian day of 1 January 1601
}  // namespace

OdTimeStamp OdTimeStamp::fromDays(double days) {
  // Written so that NaN fails as well; below 1e9 the day fits into 32 bits.
  if (!(days >= 0 && days < 1e9)) return {};
  const double whole = std::floor(days);
  const auto ms = uint64_t(std::llround((days - whole) * double(kMsPerDay)));
  // Rounding may fill the day: a fraction of 0.999999999 gives 86400000 ms, which become one more
  // day and 0 ms.
  return {uint32_t(whole) + uint32_t(ms / kMsPerDay), uint32_t(ms % kMsPerDay)};
}

OdTimeStamp OdTimeStamp::fromFileTime(uint64_t t) {
  const uint64_t ms = t / kStepsPerMs;
  return {uint32_t(kDayOf1601 + ms / kMsPerDay), uint32_t(ms % kMsPerDay)};
}

uint64_t OdTimeStamp::toFileTime() const {
  if (julianDay < kDayOf1601) return 0;
  return ((julianDay - kDayOf1601) * kMsPerDay + msecs) * kStepsPerMs;
}
