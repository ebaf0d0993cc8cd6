/*
 * Converts tick counts to a Julian day with milliseconds and back, refusing years beyond kLastYear
 * both ways.
 */
#include "dgn/source/xattributes/OdDgBECXMLVariant.h"

#include "kit/runtime/OdError.h"

namespace {
constexpr uint32_t kFirstJulianDay = 1721426;
constexpr uint64_t kTicksPerMs = 10000, kMsPerDay = 86400000;
constexpr int kLastYear = 30798;

const OdTimeStamp& checked(const OdTimeStamp& date) {
  if (QDate::fromJulianDay(date.julianDay).year() > kLastYear) throw OdError(eOutOfRange);
  return date;
}
}  // namespace

OdTimeStamp odDgDateFromTicks(uint64_t ticks) {
  // Drops parts of a millisecond: 25000 ticks give 2.
  const uint64_t ms = ticks / kTicksPerMs;
  return checked({uint32_t(kFirstJulianDay + ms / kMsPerDay), uint32_t(ms % kMsPerDay)});
}

uint64_t odDgTicksFromDate(const OdTimeStamp& date) {
  // The subtraction below is unsigned and would wrap for earlier days.
  if (checked(date).julianDay < kFirstJulianDay) return 0;
  return ((date.julianDay - kFirstJulianDay) * kMsPerDay + date.msecs) * kTicksPerMs;
}
