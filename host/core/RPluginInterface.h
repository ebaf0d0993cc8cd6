// Plug-ins: what they implement, and how the host loads them.
#pragma once

#include <QVariantMap>
#include <QtPlugin>

class RPluginInfo {
 public:
  void set(const QString& key, const QVariant& value) { values_.insert(key, value); }
  QVariant get(const QString& key) const { return values_.value(key); }

 private:
  QVariantMap values_;
};

// A plug-in's root object is a QObject that implements this.
class RPluginInterface {
 public:
  virtual ~RPluginInterface() = default;
  virtual bool init() = 0;
  virtual void uninit(bool remove) = 0;
  virtual void postInit(int status) = 0;
  virtual void initScriptExtensions(QObject* engine) = 0;
  virtual RPluginInfo getPluginInfo() = 0;
};

#define RPluginInterface_iid "org.kelmo.PluginInterface/3.19"
Q_DECLARE_INTERFACE(RPluginInterface, RPluginInterface_iid)

// The identifier that a plug-in for drawing files gives to Q_PLUGIN_METADATA.
#define RDrawingPlugin_iid "org.kelmo.DrawingPlugin"

class RPluginLoader {
 public:
  // Loads and initialises the plug-in. An empty string, or what went wrong.
  static QString loadPlugin(const QString& fileName);
  // Uninitialises all plug-ins, last one first. Their libraries stay loaded.
  static void unloadPlugins();
  // Whether a plug-in of this name or identifier is loaded.
  static bool hasPlugin(const QString& name);
};
