#include "dgn/source/db/OdDgHostAppServices.h"

#include <QFileInfo>
#include <cstdarg>

#include "dgn/source/fonts/OdRscFont.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "kit/graphics/OdGsDevice.h"
#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdDgHostAppServices)

OdString OdDgHostAppServices::findFile(const OdString& fileName, OdRxObject* database,
                                       FindFileHint hint) {
  OdString name = fileName;
  if (name.size() < 4 || name[name.size() - 4] != '.') {
    if (hint == kTrueTypeFontFile) name += ".ttf";
    if (hint == kFontFile || hint == kCompiledShapeFile) name += ".shx";
  }
  if (const OdString given = odFindFile(name); !given.isEmpty()) return given;
  const bool isReferredTo = hint == kXRefDrawing || hint == kEmbeddedImageFile;
  QStringList folders;
  if (!isReferredTo) folders = qEnvironmentVariable("VUR_DG").split(';', Qt::SkipEmptyParts);
  if (database && database->isKindOf(OdDgDatabase::rxClass()) && hint != kTrueTypeFontFile)
    folders += QFileInfo(static_cast<OdDgDatabase*>(database)->getFilename()).path();
  for (const OdString& folder : folders) {
    if (const OdString found = odFindFile(name, folder); !found.isEmpty()) return found;
    if (hint != kXRefDrawing) continue;
    if (const OdString found = odFindFile(name + ".dgn", folder); !found.isEmpty()) return found;
  }
  return isReferredTo ? OdString() : OdDbBaseHostAppServices::findFile(name, database, hint);
}

OdString OdDgHostAppServices::getMessageText(int code, ...) {
  const char* texts[] = {"Saving to %ls ... ", "Auditing...", "Loading DGN file..."};
  if (code < kSaving) return odErrorText(code);
  if (code > kLoading) return odFormat("Unknown message (code: %d)", code);
  va_list arguments;
  va_start(arguments, code);
  const OdString text = OdString::vasprintf(texts[code - kSaving], arguments);
  va_end(arguments);
  return text;
}

OdDgDatabasePtr OdDgHostAppServices::createDatabase(Content content) {
  const OdDgDatabasePtr database = databaseClass()->create();
  database->setHostAppServices(this);
  if (content != kEmpty) database->initializeNewDatabase(content == k3dDesign);
  if (colorTableFile.isEmpty()) {
    loadDefaultColorTable({});
  } else if (const OdString path = findFile(colorTableFile); !path.isEmpty()) {
    loadDefaultColorTable(path);
  }
  return database;
}

OdDgDatabasePtr OdDgHostAppServices::readFile(const OdString& path) {
  const OdDgDatabasePtr database = createDatabase();
  database->readFile(path);
  return database;
}

// The module stays loaded: its devices need it.
OdSmartPtr<OdGsDevice> OdDgHostAppServices::loadGsModule(OdRxObject*, OdRxObject*, uint32_t flags) {
  if ((flags & 6) == 6) return nullptr;
  for (const char* name : {"WinOpenGL.txv", "WinGDI.txv", "WinBitmap.txv"}) {
    OdSmartPtr<OdGsModule> module = odrxFindModule(name);
    if (!module) module = odrxLoadModule(name, true);
    if (module) return module->createDevice();
  }
  return nullptr;
}

const OdDgLineStyleDefRscMap& OdDgHostAppServices::createRscLineStyleMap() {
  if (!lineStyleResources_) {
    const auto resources = std::make_shared<OdDgLineStyleDefRscMap>();
    for (const OdString& file : symbolResourceFiles)
      if (const OdString path = findFile(file); !path.isEmpty()) resources->loadResourceFile(path);
    lineStyleResources_ = resources;
  }
  return *lineStyleResources_;
}

OdDgRscFontMap& OdDgHostAppServices::createRscFontMap() {
  if (!fontResources_) {
    QStringList paths;
    for (const OdString& file : QStringList(defaultResourceFile) + symbolResourceFiles)
      if (const OdString path = findFile(file, nullptr, kFontFile); !path.isEmpty()) paths += path;
    fontResources_ = std::make_shared<OdDgRscFontMap>();
    fontResources_->rebuild(paths, defaultFontName);
  }
  return *fontResources_;
}
