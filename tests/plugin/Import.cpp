/*
 * Reads a drawing into a fresh document and keeps its messages, either from a given path or from
 * DXF pairs that are first written to a file.
 */
#include "tests/plugin/Import.h"

#include <QDir>

#include "host/core/RSettings.h"
#include "plugin/RDwgImporter.h"

Imported::Imported(const QString& path) {
  RSettings::setXDataEnabled(true);
  RDwgImporter importer(document, &messages, nullptr);
  ok = importer.importFile(path, QString());
}

QSharedPointer<Imported> Imported::dxf(const QString& pairs) {
  // The calls share one folder and file name, so a drawing overwrites the one before. That works
  // because the constructor has read the file by the time dxf() returns.
  static QTemporaryDir folder;
  const QString path = folder.filePath("drawing.dxf");
  QFile file(path);
  file.open(QIODevice::WriteOnly);
  for (const QString& pair : pairs.split('\n')) {
    const QString trimmed = (pair + '|').trimmed().chopped(1);  // values may end with blanks
    if (trimmed.isEmpty()) continue;
    file.write((trimmed.section(' ', 0, 0) + '\n' + trimmed.section(' ', 1) + '\n').toUtf8());
  }
  file.write("0\nEOF\n");
  file.close();
  return QSharedPointer<Imported>::create(path);
}
