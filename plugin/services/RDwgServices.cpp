/*
 * Starts and stops the drawing platform and answers its searches for files. init creates the one
 * services object, registers the static modules and then initializes the runtime, the database and
 * the file formats, in this order. uninit ends the database before the runtime and deletes the
 * object last, after which init would start anew. The pointer to that object also tells whether
 * there is anything to start or stop.
 */
#include "plugin/services/RDwgServices.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "dgn/source/db/OdDgnModule.h"
#include "dgn/source/v7reader/convert/OdDgn7IOModuleImpl.h"
#include "dgnimport/DgnImport.h"
#include "dwfimport/DwfImport.h"
#include "host/core/RSettings.h"
#include "kit/database/ExFieldEvaluator.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/dwg/OdDwgFormat.h"
#include "kit/dxf/DxfFile.h"
#include "kit/graphics/OdGiModule.h"
#include "kit/runtime/OdCharMapper.h"
#include "kit/runtime/OdRxModule.h"

namespace {

OdStaticRxObject<RDwgServices>* instance = nullptr;

// Modules without anything to start are loaded by name all the same.
const OdRxStaticModule kModules[] = {
    odStaticModule<OdRxModule>("ModelerGeometry"),
    odStaticModule<OdRxModule>("RecomputeDimBlock"),
    odStaticModule<ExFieldEvaluatorModule>("ExFieldEvaluator.drx"),
    {nullptr, nullptr},
};

void assertFailed(const char* expression, const char* file, int line) {
  printConsoleMessage(
      odFormat("\n!!! Assertion failed: '%s'\n    file: %s, line %d\n", expression, file, line));
}

void trace(const OdString& text) { qDebug().noquote() << text; }

}  // namespace

RDwgServices* RDwgServices::init() {
  if (instance) return instance;
  instance = new OdStaticRxObject<RDwgServices>;
  // Modules are registered before the platform starts, so that they can be found from then on.
  odrxAddStaticModules(kOdGiModules);
  odrxAddStaticModules(TD_DWF_IMPORT::kDwfImportModules);
  odrxAddStaticModules(kOdDgnModules);
  odrxAddStaticModules(kOdDgn7Modules);
  odrxAddStaticModules(TD_DGN_IMPORT::kDgnImportModules);
  odrxAddStaticModules(kModules);
  odSetAssertFunction(assertFailed);
  qDebug() << "calling odInitialize";
  // An error ends only the rest of this block. It is logged, the steps below still run, and the
  // caller gets the services object; later calls return it without another attempt.
  try {
    odInitialize(instance);
    odDbInitialize();
    odDwgInitialize();
    dxfInitialize();  // last: it takes whatever holds its word
  } catch (const OdError& e) {
    qWarning().noquote() << "Vizive Error: \n" << toQString(e.description());
    printErrorStackTrace(e);
  }
  odSetTraceFunction(trace);
  const QString mapping = RSettings::getApplicationPath() + "/adinit.dat";
  if (QFileInfo::exists(mapping)) odInitializeCharMapper(toOdString(mapping));
  for (const char* module : {"DA_Da", "AcDgnLS"}) odrxLoadModule(module);
  return instance;
}

void RDwgServices::uninit() {
  if (!instance) return;
  odDbUninitialize();
  odUninitialize();
  // Only now, because the platform was given this pointer in odInitialize and may use it until it
  // has shut down.
  delete instance;
  instance = nullptr;
}

OdString RDwgServices::findFile(const OdString& fileName, OdRxObject* database, FindFileHint hint) {
  // Only pattern files are sought in the host's folders, where the first folder that has the file
  // wins. Other hints go to the platform's own search.
  if (hint != kPatternFile) return OdDbHostAppServices::findFile(fileName, database, hint);
  for (const QString& folder : KV::getDirectoryList("patterns")) {
    const QFileInfo file(QDir(folder), fileName);
    if (file.exists()) return file.absoluteFilePath();
  }
  return {};
}

void RDwgServices::printErrorStackTrace(const OdError& error) {
  qDebug().noquote()
      << QString("RDwgServices::printErrorStackTrace: %1").arg(toQString(error.description()));
}
