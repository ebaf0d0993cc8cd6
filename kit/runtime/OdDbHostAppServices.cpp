/*
 * Supplies the stock services of a host program: file search through odFindFile, folders below the
 * user's data and cache locations, a silent progress meter and warnings that go to the trace. Font
 * searches end in fontFolder(), so an override of that method also changes where findFile looks.
 */
#include "kit/runtime/OdDbHostAppServices.h"

#include <QStandardPaths>

#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdDbBaseHostAppServices)
ODRX_DEFINE(OdDbHostAppServices)

OdString OdDbBaseHostAppServices::findFile(const OdString& fileName, OdRxObject*,
                                           FindFileHint hint) {
  if (const OdString found = odFindFile(fileName); !found.isEmpty()) return found;
  // A copy, so the font folders added below don't pile up in searchFolders.
  QStringList folders = searchFolders;
  if (hint == kFontFile || hint == kCompiledShapeFile || hint == kTrueTypeFontFile)
    folders += QStandardPaths::standardLocations(QStandardPaths::FontsLocation) << fontFolder();
  for (const QString& folder : folders)
    if (const OdString found = odFindFile(fileName, folder); !found.isEmpty()) return found;
  return {};
}

OdString OdDbBaseHostAppServices::pictureFolder() const {
  return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/kelmo/pictures";
}

OdString OdDbBaseHostAppServices::fontFolder() const {
  return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + "/kelmo/fonts";
}

OdDbHostAppProgressMeter& OdDbBaseHostAppServices::getProgressMeter() {
  // One meter is shared by callers that don't override this; being static, it outlives the
  // returned reference.
  static OdDbHostAppProgressMeter quiet;
  return quiet;
}

void OdDbBaseHostAppServices::warning(const OdString& text) { odTrace(text); }
