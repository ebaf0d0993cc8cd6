/*
 * Finds and loads what designs need from outside: files, fonts, line styles, new databases and a
 * graphics device. The colour table, the resource files and the big fonts are all located by
 * findFile(), where the order of the steps decides which of several files of one name is taken.
 * Resource maps and big fonts are read on first request and kept here, so changed file settings
 * reach the two maps only after their release.
 */
#include "dgn/source/db/OdDgHostAppServices.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>
#include <QStandardPaths>
#include <algorithm>
#include <cstdarg>

#include "dgn/source/fonts/OdRscFont.h"
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "kit/graphics/OdBigFont.h"
#include "kit/graphics/OdGsDevice.h"
#include "kit/runtime/OdRxSystemServices.h"

ODRX_DEFINE(OdDgHostAppServices)

// The bare name wins over the folders that the design remembers.
static OdString findBeside(const OdString& folder, const OdString& name, const OdString& bare,
                           bool isDesign) {
  for (const OdString& path : {bare, name}) {
    if (const OdString found = odFindFile(path, folder); !found.isEmpty()) return found;
    // Only references to designs may leave out their extension; other files have to match as
    // named.
    if (!isDesign) continue;
    if (const OdString found = odFindFile(path + ".dgn", folder); !found.isEmpty()) return found;
  }
  return {};
}

// In a project that was moved as a whole the end of the old path is still right, below one of the
// folders that the design lies in. A bare name proves nothing there.
static OdString findInMovedProject(const OdString& folder, const OdString& name) {
  constexpr int kFoldersAbove = 4;
  QDir above(folder);
  // Begins with the parent, as findBeside() has already tried the design's own folder. At the root
  // cdUp() fails and ends the loop early.
  for (int i = 0; i < kFoldersAbove && above.cdUp(); ++i)
    if (const OdString found = odFindFile(name, above.path());
        !found.isEmpty() && QFileInfo(found).dir() != above)
      return found;
  return {};
}

// Systems keep their fonts in folders below the ones that they name.
static OdString findInstalledFont(OdString name) {
  if (!name.endsWith(".ttf", Qt::CaseInsensitive) && !name.endsWith(".ttc", Qt::CaseInsensitive))
    name += ".ttf";
  // Goes through each font folder with all its subfolders, and the first file of that name wins,
  // whatever its case.
  for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::FontsLocation))
    for (QDirIterator it(folder, QDir::Files, QDirIterator::Subdirectories); it.hasNext();)
      if (it.next(); odEqualNoCase(it.fileName(), name)) return it.filePath();
  return {};
}

OdString OdDgHostAppServices::findFile(const OdString& fileName, OdRxObject* database,
                                       FindFileHint hint) {
  OdString name = fileName;
  // A dot in fourth place from the end counts as an extension: "plan.dgn" stays as it is, while
  // "romans" becomes "romans.shx" for a font.
  if (name.size() < 4 || name[name.size() - 4] != '.') {
    if (hint == kTrueTypeFontFile) name += ".ttf";
    if (hint == kFontFile || hint == kCompiledShapeFile) name += ".shx";
  }
  if (const OdString given = odFindFile(name); !given.isEmpty()) return given;
  // Designs also name folders by a setting, as in "MS_RFDIR:plan.dgn".
  const OdString bare = name.mid(
      std::max({name.lastIndexOf('/'), name.lastIndexOf('\\'), name.lastIndexOf(':')}) + 1);
  if (const OdString here = odFindFile(bare, "."); !here.isEmpty()) return here;

  const auto design = OdDgDatabase::cast(database);
  const OdString beside = design ? QFileInfo(design->getFilename()).path() : OdString();
  // References and embedded images end here, found or not, so that the folders of the environment
  // and of the platform can't supply a different file of the same name.
  if (design && (hint == kXRefDrawing || hint == kEmbeddedImageFile)) {
    const OdString found = findBeside(beside, name, bare, hint == kXRefDrawing);
    return found.isEmpty() ? findInMovedProject(beside, name) : found;
  }
  QStringList folders = qEnvironmentVariable("VUR_DG").split(';', Qt::SkipEmptyParts);
  // Added last, so the folders of the environment variable come before the design's own.
  if (design && hint != kTrueTypeFontFile) folders += beside;
  for (const OdString& folder : folders)
    if (const OdString found = findBeside(folder, name, bare, false); !found.isEmpty())
      return found;
  const OdString found = OdDbBaseHostAppServices::findFile(name, database, hint);
  const bool isFont = hint == kFontFile || hint == kTrueTypeFontFile;
  // Walking through the installed fonts is the last resort, and for font hints only.
  return found.isEmpty() && isFont ? findInstalledFont(bare) : found;
}

OdString OdDgHostAppServices::getMessageText(int code, ...) {
  const char* texts[] = {"Saving to %ls ... ", "Auditing...", "Loading DGN file..."};
  // Both limits are checked before the table is indexed: 857 gives texts[1], and 855 goes to the
  // platform's texts. The table has to keep the order of the enum Message.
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
  // An empty database is left for readFile() to fill; the others are set up at once, as 3D or 2D.
  if (content != kEmpty) database->initializeNewDatabase(content == k3dDesign);
  // The built-in table is for hosts that name no file. When a named file isn't found, no table is
  // loaded here.
  if (getColorTableFile().isEmpty()) {
    loadDefaultColorTable({});
  } else if (const OdString path = findFile(getColorTableFile()); !path.isEmpty()) {
    loadDefaultColorTable(path);
  }
  return database;
}

OdDgDatabasePtr OdDgHostAppServices::readFile(const OdString& path, OdDgOpenMode) {
  const OdDgDatabasePtr database = createDatabase();
  database->readFile(path);
  return database;
}

// The module stays loaded: its devices need it.
OdSmartPtr<OdGsDevice> OdDgHostAppServices::loadGsModule(OdRxObject*, OdRxObject*, uint32_t flags) {
  if ((flags & 6) == 6) return nullptr;
  for (const char* name : {"WinOpenGL.txv", "WinGDI.txv", "WinBitmap.txv"}) {
    // A module that is already loaded is used before loading is tried, and the first name that
    // gives a module ends the search.
    OdSmartPtr<OdGsModule> module = odrxFindModule(name);
    if (!module) module = odrxLoadModule(name, true);
    if (module) return module->createDevice();
  }
  return nullptr;
}

// The reference holds only until releaseSymbolResources(), unless something else shares the map.
const OdDgLineStyleDefRscMap& OdDgHostAppServices::createRscLineStyleMap() {
  if (!lineStyleResources_) {
    const auto resources = std::make_shared<OdDgLineStyleDefRscMap>();
    for (const OdString& file : getSymbolResourceFiles())
      if (const OdString path = findFile(file); !path.isEmpty()) resources->loadResourceFile(path);
    // Kept only after all files are loaded, so an exception on the way leaves nothing half read
    // and the next call starts again.
    lineStyleResources_ = resources;
  }
  return *lineStyleResources_;
}

OdDgRscFontMap& OdDgHostAppServices::createRscFontMap() {
  if (!fontResources_) {
    QStringList paths;
    // The default resource file goes first, and files that aren't found are left out. The font
    // hint adds ".shx" only to names without an extension, so "ustation.rsc" is looked for
    // unchanged.
    for (const OdString& file : QStringList(getDefaultResourceFile()) + getSymbolResourceFiles())
      if (const OdString path = findFile(file, nullptr, kFontFile); !path.isEmpty()) paths += path;
    fontResources_ = std::make_shared<OdDgRscFontMap>();
    fontResources_->rebuild(paths, getDefaultFontName());
  }
  return *fontResources_;
}

std::shared_ptr<const OdBigFont> OdDgHostAppServices::getBigFont(const OdString& name,
                                                                 OdDgDatabase& database) {
  // Code page 0 stands for an unknown one, and then no file is searched for.
  const OdCodePageId codePage = odBigFontCodePage(name);
  const OdString path = codePage ? findFile(name, &database, kFontFile) : OdString();
  if (path.isEmpty()) return nullptr;
  // The entry exists, still null, before the file is read. A font that fails therefore stays known
  // as null: later calls neither read it again nor repeat the warning.
  const auto [known, isNew] = bigFonts_.try_emplace(path);
  if (!isNew) return known->second;
  try {
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    const QByteArray bytes = file.readAll();
    known->second = std::make_shared<OdBigFont>(OdByteReader(bytes), codePage);
  } catch (const OdError&) {
    warning("The font \"" + path + "\" can't be read");
  }
  return known->second;
}
