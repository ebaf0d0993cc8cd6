/*
 * Writes number and words, taking the first form of each choice for exactly 1, otherwise the
 * second.
 */
#include "kit/runtime/OdCounted.h"

#include <QRegularExpression>

OdString odCounted(int count, const OdString& words) {
  static const QRegularExpression choice("\\(([^()|]*)\\|([^()|]*)\\)");
  return OdString::number(count) + ' ' +
         OdString(words).replace(choice, count == 1 ? "\\1" : "\\2");
}
