#include "plugin/RDwgImporter.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "host/core/RSettings.h"
#include "host/document/RLayer.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdImportModule.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

void logError(const char* where, const OdError& e) {
  qWarning().noquote() << where << "OdError:" << RDwgServices::toQString(e.description());
}

// Runs something at the end of the scope, whatever happened in it.
template <class F>
class AtEnd {
 public:
  explicit AtEnd(F f) : f_(std::move(f)) {}
  ~AtEnd() { f_(); }
  AtEnd(const AtEnd&) = delete;

 private:
  F f_;
};

// The reader knows for sure that nothing can be saved from such files.
bool isHopeless(const OdError& e) {
  return e.code() == eUnknownFileType || e.code() == eEncryptingError ||
         e.code() == eNotImplementedYet;
}

}  // namespace

RDwgImporter::RDwgImporter(RDocument& document, RMessageHandler* messageHandler,
                           RProgressHandler* progressHandler)
    : RFileImporter(document, messageHandler, progressHandler) {}

void RDwgImporter::warn(const QString& text) const {
  if (getMessageHandler()) getMessageHandler()->handleUserWarning(text, false, true);
}

bool RDwgImporter::importFile(const QString& fileName, const QString&) {
  const QFileInfo file(fileName);
  const char* problem = !file.exists()       ? "file does not exist: "
                        : !file.isReadable() ? "file is not readable: "
                        : !file.size()       ? "file has 0 length: "
                                             : nullptr;
  if (problem) {
    qWarning().noquote() << "RDwgImporter::importFile: " << problem << fileName;
    return false;
  }

  flat_ = RSettings::getBoolValue("DxfDwg/ImportFlat", false);
  xDataEnabled_ = RSettings::isXDataEnabled();
  lockedLayers_.clear();
  linetypeIds_.clear();
  layerIds_.clear();
  overallViewports_.clear();
  dropped_.clear();
  currentLayer_.clear();
  dxfServices_.reset();
  getDocument().setDimensionFont(QString(), &getTransaction());
  appId_ = RSettings::getAppId();
  dxfServices_.detectVersion2Format(fileName);

  QString correctedCopy;
  if (getVersion2Compatibility()) correctedCopy = dxfServices_.collectVersion2Info(fileName);
  const AtEnd removeCopy([&] {
    if (!correctedCopy.isNull() && !QFile::remove(correctedCopy))
      qWarning().noquote() << "RDwgImporter::importFile: cannot remove temp file: "
                           << correctedCopy;
  });

  startImport();
  bool ok = false;
  {
    const AtEnd end([this] { endImport(); });
    RDwgServices* services = RDwgServices::init();
    services->searchFolders = QStringList(file.absolutePath());
    const QString path =
        QDir::toNativeSeparators(correctedCopy.isNull() ? fileName : correctedCopy);
    try {
      const RDwgEntityImporters attached;
      const OdDbDatabasePtr database = path.endsWith(".dgn", Qt::CaseInsensitive)
                                           ? convertDrawing("TD_DgnImport", "Dgn", path)
                                       : path.endsWith(".dwf", Qt::CaseInsensitive)
                                           ? convertDrawing("RU_Zar7Iverud", "Dwf", path)
                                           : openDrawing(path, fileName);
      if (database) {
        importDatabase(*database, file.suffix());
        ok = true;
      }
    } catch (const OdError& e) {
      logError("RDwgImporter::importFile:", e);
      warn(e.description());
    } catch (const std::exception& e) {
      qWarning() << "RDwgImporter::importFile: std exception:" << e.what();
    }
  }
  if (!currentLayer_.isEmpty()) getDocument().setCurrentLayer(currentLayer_);
  return ok;
}

// Null after a failure, which has been told.
OdDbDatabasePtr RDwgImporter::openDrawing(const QString& path, const QString& shownName) {
  RDwgServices* services = RDwgServices::init();
  constexpr OdCodePageId kMacRoman = 23;  // never that of this system
  if (services->systemCodePage() == kMacRoman) services->setSystemCodePage(kCodePage1252);
  const OdStreamBufPtr stream = services->createFile(path);
  OdDbDatabasePtr database = odNew<OdDbDatabase>();
  try {
    database->readFile(stream);
  } catch (const OdError& e) {
    if (isHopeless(e)) throw;
    logError("RDwgImporter::importFile: reading:", e);
    if (getMessageHandler())
      getMessageHandler()->handleUserWarning("Recovering file: " + shownName + "...", false, true);
    stream->rewind();
    database = odNew<OdDbDatabase>();
    try {
      database->readFile(stream, true);
    } catch (const OdError& lost) {
      logError("RDwgImporter::importFile: recovering:", lost);
      warn(lost.description());
      return nullptr;
    }
    warn("Recovery complete");
  }
  return database;
}

// Files of other kinds are made drawings by a module of their own. Null after a failure.
OdDbDatabasePtr RDwgImporter::convertDrawing(const QString& module, const QString& kind,
                                             const QString& path) {
  const OdImportModulePtr converter = odrxLoadModule(module, true);
  const OdImporterPtr importer = converter.isNull() ? OdImporterPtr() : converter->create();
  if (importer.isNull()) {
    const QString text = QString("could not create %1 importer").arg(kind.toLower());
    qWarning().noquote() << "RDwgImporter::importFile:" << text;
    warn(text);
    return nullptr;
  }
  const OdRxDictionaryPtr properties = importer->properties();
  if (properties->has("Services")) properties->putAt("Services", RDwgServices::init());
  properties->put(kind + "Path", path);
  if (properties->has("PaperWidth")) {
    const OdDbDatabasePtr database = OdDbDatabase::create(OdDbDatabase::kEnglish);
    database->setAppServices(RDwgServices::init());
    properties->putAt("Database", database);
    properties->put("Password", OdString());
    properties->put("PaperWidth", 297.0);
    properties->put("PaperHeight", 210.0);
    properties->put("PreserveColorIndices", true);
    properties->put("LayoutNumber", -1);
    properties->put("ImportW3d", true);
  }
  RDwgServices::init()->lastWarning.clear();
  const int result = importer->import();
  if (result == OdImporter::kSuccess) {
    qDebug().noquote() << "importing" << kind.toUpper() << "file: success";
    return properties->getAt("Database");
  }
  static const char* const kTexts[] = {"Unknown error.", "Invalid password.", "Cannot open file.",
                                       "Invalid file.", "Decryption error."};
  const QString text = kTexts[result >= 1 && result <= 5 ? result - 1 : 0];
  qWarning().noquote() << text;
  const OdDbDatabasePtr unfinished = properties->getAt("Database");
  const QString reason = unfinished && !unfinished->messages.empty()
                             ? unfinished->messages.back()
                             : RDwgServices::init()->lastWarning;
  warn((text + ' ' + reason).trimmed());
  return nullptr;
}

void RDwgImporter::importDatabase(const OdDbDatabase& database, const QString& suffix) {
  for (const OdString& message : database.messages) noteDropped(message);
  const int codePage = RSettings::getIntValue("DxfDwg/ImportCodePage", -1);
  if (codePage != -1) const_cast<OdDbDatabase&>(database).setCodePage(codePage);
  int version = database.originalVersion();
  if (getVersion2Compatibility()) {
    qDebug() << "RDwgImporter::importFile: force version to 2010";
    version = OdDb::kR2010;
  }
  getDocument().setFileVersion(RDwgServices::toFilterString(version, suffix));

  importHeader(database);
  importLinetypes(database);
  importDimStyles(database);
  importLayers(database);
  importBlocks(database);
  importEntities(database);
  importViews(database);
  importVPorts(database);
  lockLayers();
  for (auto d = dropped_.cbegin(); d != dropped_.cend(); ++d)
    warn(d.value() > 1 ? QString("%1 (%2 times)").arg(d.key()).arg(d.value()) : d.key());
}

// Only now, because nothing can be added to a locked layer.
void RDwgImporter::lockLayers() {
  for (const QString& name : qAsConst(lockedLayers_)) {
    const QSharedPointer<RLayer> layer = getDocument().queryLayer(name);
    if (!layer) continue;
    layer->setLocked(true);
    RModifyObjectsOperation operation;
    operation.addObject(layer);
    operation.apply(getDocument());
  }
}

int RDwgImporter::getVersion() const {
  return getCompVersion(dxfServices_.getMajorVersion(), dxfServices_.getMinorVersion(),
                        dxfServices_.getPatchVersion());
}

bool RDwgImporter::getVersion3_1Compatibility() const {
  const int version = getVersion();
  return (version >= 30000 && version < 30100) || version == 30100;
}

QString RDwgImporter::getFontName(const QString& typeface, const QString& fontFile,
                                  const QString& handle) const {
  if (getVersion2Compatibility()) return dxfServices_.getVersion2Font(handle);
  const bool placeholder =
      getVersion3_1Compatibility() && !fontFile.isEmpty() && typeface.startsWith("textstyle");
  return RDxfServices::fixFontName(typeface.isEmpty() || placeholder ? fontFile : typeface);
}
