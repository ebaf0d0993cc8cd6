#include "host/core/KV.h"

#include <QDir>

#include "host/core/RSettings.h"

QStringList KV::getDirectoryList(const QString& kind) {
  // Beside an installed program, and in the source tree that a build folder lies in.
  const QString program = RSettings::getApplicationPath();
  QStringList directories;
  const QString own = RSettings::getValue("Directories/" + kind).toString();
  for (const QString& candidate :
       {own, program + "/../share/kelmo/" + kind, program + "/../../host/" + kind}) {
    if (!candidate.isEmpty() && QDir(candidate).exists()) {
      directories.append(QDir(candidate).absolutePath());
    }
  }
  return directories;
}
