#pragma once

#include <QVariant>

// The settings of this process, by keys such as "DxfDwg/ImportFlat".
class RSettings {
 public:
  static bool getBoolValue(const QString& key, bool defaultValue);
  static int getIntValue(const QString& key, int defaultValue);
  static QVariant getValue(const QString& key, const QVariant& defaultValue = {});
  // Texts "true", "false" and numbers count as what they say.
  static void setValue(const QString& key, const QVariant& value);
  static void removeValue(const QString& key);

  // All of a struct such as RImportSettings.
  template <class Settings>
  static Settings read() {
    Settings settings;
    settings.rows([](const char* key, auto& value) {
      if constexpr (std::is_same_v<std::decay_t<decltype(value)>, bool>)
        value = getBoolValue(key, value);
      else
        value = getIntValue(key, value);
    });
    return settings;
  }

  // The name under which the host's own custom properties travel in drawings.
  static QString getAppId();
  static QString getApplicationPath();

  // Whether custom properties are read from and written to drawings.
  static bool isXDataEnabled();
  static void setXDataEnabled(bool on);

  // "DxfDwg/ImportRecomputedDimBlocks": whether the drawn form of dimensions is imported as blocks.
  static bool getImportRecomputedDimBlocks();
};
