#include "host/core/RColor.h"

namespace {
// Settings hold colours of either kind; each converts to the other.
const bool converters = QMetaType::registerConverter<QColor, RColor>(
                            [](const QColor& color) { return RColor(color); }) &&
                        QMetaType::registerConverter<RColor, QColor>(&RColor::toQColor);
}  // namespace

QString RColor::name() const {
  Q_UNUSED(converters);
  if (isByLayer()) return QStringLiteral("ByLayer");
  if (isByBlock()) return QStringLiteral("ByBlock");
  return toQColor().name();
}
