// A moment as drawings store it: Julian day and milliseconds since midnight.
#pragma once

#include <QDateTime>
#include <cstdint>

struct OdTimeStamp {
  uint32_t julianDay = 0;
  uint32_t msecs = 0;

  bool operator==(const OdTimeStamp& o) const {
    return julianDay == o.julianDay && msecs == o.msecs;
  }
  bool isNull() const { return !julianDay && !msecs; }

  // The date and time as they stand, whatever the time zone.
  QDateTime toDateTime(Qt::TimeSpec spec = Qt::UTC) const {
    return QDateTime(QDate::fromJulianDay(julianDay),
                     QTime::fromMSecsSinceStartOfDay(int(msecs % 86400000)), spec);
  }

  // Days with the time as fraction, the form of a drawing's header.
  static OdTimeStamp fromDays(double days);
  double toDays() const { return julianDay + msecs / 86400000.0; }

  // 100 nanosecond steps since 1601, universal time.
  static OdTimeStamp fromFileTime(uint64_t t);
  uint64_t toFileTime() const;
};
