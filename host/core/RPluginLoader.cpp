/*
 * Loads plug-ins through Qt and keeps those that started in one list, in load order, which is
 * searched by name and emptied from its end.
 */
#include <QObject>
#include <QPluginLoader>

#include "host/core/RPluginInterface.h"

namespace {

struct Plugin {
  RPluginInterface* object;
  RPluginInfo info;
};

QList<Plugin>& plugins() {
  static QList<Plugin> plugins;
  return plugins;
}

}  // namespace

QString RPluginLoader::loadPlugin(const QString& fileName) {
  // Destroying the loader doesn't unload the library, so the stored object outlives this function.
  QPluginLoader loader(fileName);
  auto* plugin = qobject_cast<RPluginInterface*>(loader.instance());
  if (!plugin) {
    // A library that loaded but lacks the interface has no Qt error to report.
    return loader.isLoaded() ? QObject::tr("%1 is no plug-in of this program").arg(fileName)
                             : loader.errorString();
  }
  if (!plugin->init()) return QObject::tr("the plug-in %1 could not start").arg(fileName);
  // Only a plug-in whose init() succeeded is listed, so uninit() is never called on one that
  // failed.
  plugins().append({plugin, plugin->getPluginInfo()});
  return {};
}

void RPluginLoader::unloadPlugins() {
  while (!plugins().isEmpty()) plugins().takeLast().object->uninit(false);
}

bool RPluginLoader::hasPlugin(const QString& name) {
  for (const Plugin& plugin : plugins()) {
    if (plugin.info.get("Name") == name || plugin.info.get("ID") == name) return true;
  }
  return false;
}
