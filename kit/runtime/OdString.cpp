/*
 * Compares text without regard to case through QString::compare; odEqualNoCase builds on it.
 */
#include "kit/runtime/OdString.h"

int odCompareNoCase(const OdString& a, const OdString& b) {
  return a.compare(b, Qt::CaseInsensitive);
}
