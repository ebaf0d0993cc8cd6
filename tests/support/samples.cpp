/*
 * Builds paths to test files and reads files whole; samples are looked for in several folders, and
 * the first hit wins.
 */
#include "tests/support/samples.h"

#include <QDir>
#include <QFile>

QString testData(const QString& name) {
  return QStringLiteral(KELMO_SOURCE_DIR "/tests/data/") + name;
}

QString samplePath(const QString& name) {
  QStringList folders{qEnvironmentVariable("KELMO_SAMPLES")};
  // From a work tree beside the project as well.
  QDir above(KELMO_SOURCE_DIR);
  // From /a/b this adds /a/shared/samples, then /shared/samples.
  while (above.cdUp()) {
    folders << above.filePath("shared/samples");
    if (above.isRoot()) break;
  }
  for (const QString& folder : folders) {
    const QString path = folder + '/' + name;
    // An unset variable leaves an empty folder, which would otherwise turn into a path at the
    // root.
    if (!folder.isEmpty() && QFile::exists(path)) return path;
  }
  return {};
}

QByteArray readFile(const QString& path) {
  QFile file(path);
  return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}
