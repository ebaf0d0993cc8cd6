/*
 * Offers the drawing exporter to the host's registry and creates one for each save. A single
 * factory object, held in a static pointer, lives from registration to unregistration. In between,
 * the host can ask it for the filter names, for a rating of a file name with a filter, and for an
 * exporter. The chosen filter name later tells RDwgExporter the release and, if the file's suffix
 * doesn't, the format.
 */
#include "export/RDwgExporterFactory.h"

#include <QFileInfo>
#include <QObject>

#include "export/RDwgExporter.h"

RDwgExporterFactory* RDwgExporterFactory::factory = nullptr;

void RDwgExporterFactory::registerFileExporter() {
  factory = new RDwgExporterFactory;
  RFileExporterRegistry::registerFileExporter(factory, true);
}

void RDwgExporterFactory::unregisterFileExporter() {
  // The registry must let go of the factory before it is deleted, or it would keep a dangling
  // pointer.
  RFileExporterRegistry::unregisterFileExporter(factory);
  delete factory;
  factory = nullptr;
}

// Answers -1 for what it can't write. This factory's own filters rate 1, whatever the suffix,
// except "dgn". Otherwise a known suffix or a pattern such as ".dxf" in the filter rates 10; the
// bare word "DXF" isn't enough.
int RDwgExporterFactory::canExport(const QString& fileName, const QString& nameFilter) {
  const QString suffix = QFileInfo(fileName).suffix().toLower(), filter = nameFilter.toLower();
  if (filter.contains("vizive")) return suffix == "dgn" ? -1 : 1;
  for (const char* format : {"dwg", "dxf", "dxb"})
    if (suffix == QLatin1String(format) || filter.contains('.' + QLatin1String(format))) return 10;
  return -1;
}

QStringList RDwgExporterFactory::getFilterStrings() {
  // RDwgServices::toOdVersion finds the release in these names.
  static constexpr const char* kReleases[] = {"R32 [2018] DXF ",
                                              "R32 [2018] DWG ",
                                              "R27 [2013] DXF ",
                                              "R27 [2013] DWG ",
                                              "R24 [2010] DXF ",
                                              "R24 [2010] DWG ",
                                              "R21 [2007/LT2007] DXF ",
                                              "R21 [2007/LT2007] DWG ",
                                              "R18 [2004/LT2004] DXF ",
                                              "R18 [2004/LT2004] DWG ",
                                              "R15 [2000/LT2000] DXF ",
                                              "R15 [2000/LT2000] DWG ",
                                              "R14 [LT98/LT97] DXF ",
                                              "R14 [LT98/LT97] DWG ",
                                              "R14 [LT98/LT97] DWG Beta ",
                                              "R13 DXF ",
                                              "R13 DWG ",
                                              "R12 [LT2] DXF ",
                                              "R11/R12 DWG ",
                                              "R10 DXF ",
                                              "R10 DWG ",
                                              "R9 DXF ",
                                              "R9 DWG ",
                                              "R2.6 DWG ",
                                              "R2.5 DWG "};
  QStringList filters;
  // Only "Drawing" is translated, so the release stays recognisable in every language. "R9 DWG "
  // gets the pattern *.dwg, and names with "DXF" get *.dxf.
  for (const QString release : kReleases)
    filters << release + QObject::tr("Drawing") +
                   (release.contains("DXF") ? " [Vizive] (*.dxf)" : " [Vizive] (*.dwg)");
  return filters;
}

// The factory keeps no pointer to the exporter, so the caller has to delete it.
RFileExporter* RDwgExporterFactory::instantiate(RDocument& document,
                                                RMessageHandler* messageHandler,
                                                RProgressHandler* progressHandler) {
  return new RDwgExporter(document, messageHandler, progressHandler);
}
