/*
 * Puts the drawing importer on the host's list of file importers and takes it off again. One
 * factory object lives in a file-wide pointer between those two calls; the host asks it whether it
 * can read a file and gets a new importer from it for each import.
 */
#include "plugin/RDwgImporterFactory.h"

#include <QFileInfo>
#include <QObject>

#include "plugin/RDwgImporter.h"

static RDwgImporterFactory* factory = nullptr;

void RDwgImporterFactory::registerFileImporter() {
  factory = new RDwgImporterFactory;
  RFileImporterRegistry::registerFileImporter(factory);
}

void RDwgImporterFactory::unregisterFileImporter() {
  RFileImporterRegistry::unregisterFileImporter(factory);
  delete factory;
  factory = nullptr;
}

QStringList RDwgImporterFactory::getFilterStrings() {
  return {QObject::tr("All CAD Files [Vizive] %1").arg("(*.dxf *.dwg *.dwt *.dxb *.dgn *.dwf)")};
}

int RDwgImporterFactory::canImport(const QString& fileName, const QString& nameFilter) {
  // Such a name filter decides alone, whatever the suffix. Without it "plan.DWG" gives 10 and
  // "plan.txt" gives -1.
  if (nameFilter.contains("vizive", Qt::CaseInsensitive)) return 1;
  static const QStringList suffixes{"dwg", "dwt", "dxf", "dxb", "dgn", "dwf"};
  return suffixes.contains(QFileInfo(fileName).suffix().toLower()) ? 10 : -1;
}

RFileImporter* RDwgImporterFactory::instantiate(RDocument& document,
                                                RMessageHandler* messageHandler,
                                                RProgressHandler* progressHandler) {
  return new RDwgImporter(document, messageHandler, progressHandler);
}
