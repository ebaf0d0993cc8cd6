#include "dgn/source/db/OdDgHostAppServices.h"

#include <QFileInfo>

#include "dgn/source/tables/OdDgColorTable.h"
#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdDgHostAppServices)

OdString OdDgHostAppServices::findFile(const OdString& fileName, OdRxObject* database,
                                       FindFileHint hint) {
  OdString beside;
  if (database && database->isKindOf(OdDgDatabase::desc()))
    beside = QFileInfo(static_cast<OdDgDatabase*>(database)->getFilename()).path();
  OdString name = fileName;
  if (name.size() < 4 || name[name.size() - 4] != '.') {
    if (hint == kTrueTypeFontFile) name += ".ttf";
    if (hint == kFontFile || hint == kCompiledShapeFile) name += ".shx";
  }
  if (!beside.isEmpty())
    if (const OdString found = odFindFile(name, beside); !found.isEmpty()) return found;
  if (hint == kXRefDrawing && !beside.isEmpty())
    if (const OdString found = odFindFile(name + ".dgn", beside); !found.isEmpty()) return found;
  if (hint == kXRefDrawing || hint == kEmbeddedImageFile) return odFindFile(name);
  for (const OdString& folder : qEnvironmentVariable("VUR_DG").split(';', Qt::SkipEmptyParts))
    if (const OdString found = odFindFile(name, folder); !found.isEmpty()) return found;
  return OdDbBaseHostAppServices::findFile(name, database, hint);
}

OdDgDatabasePtr OdDgHostAppServices::createDatabase() {
  const OdDgDatabasePtr database = odNew<OdDgDatabase>();
  database->setHostAppServices(this);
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
