/*
 * Keeps settings in one hash in memory that the whole process shares. The typed readers all go
 * through getValue(), so a key that was never set gives the caller's default. Whether custom
 * properties travel with drawings is a separate flag, off until someone turns it on.
 */
#include "host/core/RSettings.h"

#include <QFileInfo>
#include <QHash>

namespace {

QHash<QString, QVariant>& values() {
  static QHash<QString, QVariant> values;
  return values;
}

bool xDataEnabled = false;

}  // namespace

QVariant RSettings::getValue(const QString& key, const QVariant& defaultValue) {
  return values().value(key, defaultValue);
}

bool RSettings::getBoolValue(const QString& key, bool defaultValue) {
  return getValue(key, defaultValue).toBool();
}

int RSettings::getIntValue(const QString& key, int defaultValue) {
  bool ok = false;
  // No default is passed on, so a missing key gives an invalid variant, ok becomes false and
  // defaultValue is returned, just as for a text such as "abc".
  const int value = getValue(key).toInt(&ok);
  return ok ? value : defaultValue;
}

void RSettings::setValue(const QString& key, const QVariant& value) { values().insert(key, value); }

void RSettings::removeValue(const QString& key) { values().remove(key); }

QString RSettings::getAppId() {
  static const QString id = QStringLiteral("KELMO");
  return id;
}

QString RSettings::getApplicationPath() {
  // QCoreApplication knows it too, but only once there is one.
  static const QString path = QFileInfo(QFile::symLinkTarget("/proc/self/exe")).path();
  return path;
}

bool RSettings::isXDataEnabled() { return xDataEnabled; }

void RSettings::setXDataEnabled(bool on) { xDataEnabled = on; }

bool RSettings::getImportRecomputedDimBlocks() {
  return getBoolValue("DxfDwg/ImportRecomputedDimBlocks", false);
}
