// From a file to a drawing database. DWG, DXF and DXB files are read; DGN and DWF files are made
// drawings by a module of their own.
#include <QDebug>
#include <QScopeGuard>

#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdImportModule.h"
#include "plugin/RDwgImporter.h"

namespace {

// The reader knows for sure that nothing can be saved from such files.
bool isHopeless(const OdError& e) {
  return e.code() == eUnknownFileType || e.code() == eEncryptingError ||
         e.code() == eNotImplementedYet;
}

// takeConverted() asks only after a result other than kSuccess, so a code that isn't listed here
// counts as an unknown error.
QString textOfResult(int result) {
  switch (result) {
    case OdImporter::kInvalidPassword:
      return "Invalid password.";
    case OdImporter::kCannotOpenFile:
      return "Cannot open file.";
    case OdImporter::kInvalidFile:
      return "Invalid file.";
    case OdImporter::kDecryptionError:
      return "Decryption error.";
    default:
      return "Unknown error.";
  }
}

}  // namespace

OdDbDatabasePtr RDwgImporter::loadDrawing(const QString& path, const QString& shownName) {
  // A setting below kCodePageUndefined is raised to it, so that a single comparison further down
  // tells whether a code page was chosen.
  const OdCodePageId codePage = std::max(settings_.codePage, kCodePageUndefined);
  // Ordinary drawings go around the handlers below: readDrawing() deals with an OdError from the
  // reading itself, and whatever else is thrown there reaches the handlers of importFile().
  if (!isDesign_ && !isDwf_) return readDrawing(path, shownName, codePage);
  try {
    OdDbDatabasePtr database = isDesign_ ? convertDgn(path, codePage) : convertDwf(path);
    // Without a chosen code page the converted database keeps the one it came with.
    if (database && codePage != kCodePageUndefined) database->setCodePage(codePage);
    return database;
  } catch (const OdError& e) {
    qWarning().noquote() << "Vizive Error: \n" << RDwgServices::toQString(e.description());
    warn(e.description());
  } catch (const std::exception& e) {
    fail("Unknown Exception", e.what());
  } catch (...) {
    fail("Unknown Exception");
  }
  // Reached only from a handler that has passed on its warning. importFile() takes the null as a
  // failure and adds no message.
  return nullptr;
}

OdDbDatabasePtr RDwgImporter::readDrawing(const QString& path, const QString& shownName,
                                          OdCodePageId codePage) {
  RDwgServices* services = RDwgServices::init();
  constexpr OdCodePageId kMacRoman = 23;  // never that of this system
  if (services->systemCodePage() == kMacRoman) services->setSystemCodePage(kCodePage1252);
  const OdStreamBufPtr stream = services->createFile(path);
  // Each call fills a new database, so recovery doesn't start on what a failed first attempt left
  // half filled.
  const auto read = [&](bool recover) {
    OdDbDatabasePtr database = odNew<OdDbDatabase>();
    database->readFile(stream, recover, codePage);
    return database;
  };
  try {
    return read(false);
  } catch (const OdError& e) {
    logError("reading", e);
    if (isHopeless(e)) {
      // An unknown file type described by no more than the standard text gets a plainer sentence;
      // a description that says something else is passed on unchanged.
      warn(e.description() == odErrorText(eUnknownFileType) ? "this is no DWG, DXF or DXB drawing"
                                                            : e.description());
      return nullptr;
    }
  }
  qWarning() << "RDwgImporter::importFile: trying to recover...";
  // Names the file that was asked for, since path may be that of the corrected copy, which
  // importFile() deletes afterwards.
  warn("Recovering file: " + shownName + "...");
  try {
    OdDbDatabasePtr database = read(true);
    warn("Recovery complete");
    qWarning() << "RDwgImporter::importFile: recovering complete";
    return database;
  } catch (const OdError& e) {
    logError("recovering", e);
    warn(isHopeless(e) ? e.description() : "the file is damaged, and nothing of it can be read");
    return nullptr;
  }
}

OdDbDatabasePtr RDwgImporter::convertDgn(const QString& path, OdCodePageId codePage) {
  const OdImporterPtr converter = createConverter("TD_DgnImport", "dgn");
  if (!converter) return nullptr;
  // V7 designs don't name the code page of their texts: they are taken for texts of the system.
  RDwgServices* const services = RDwgServices::init();
  // The guard notes the system code page before the next line changes it, and puts it back on each
  // way out, exceptions included. With 1250 in place and 1252 chosen, the conversion runs under
  // 1252 and 1250 holds again afterwards.
  const auto restore = qScopeGuard(
      [services, before = services->systemCodePage()] { services->setSystemCodePage(before); });
  if (codePage != kCodePageUndefined) services->setSystemCodePage(codePage);
  const OdRxDictionaryPtr properties = converter->properties();
  properties->putAt("Services", services);
  properties->put("DgnPath", path);
  // The properties are the converter's input, so they have to be filled before this call; its
  // failure text is looked at only after it.
  const int result = converter->import();
  return takeConverted(*converter, "DGN", result, converter->failure);
}

OdDbDatabasePtr RDwgImporter::convertDwf(const QString& path) {
  const OdImporterPtr converter = createConverter("RU_Zar7Iverud", "dwf");
  if (!converter) return nullptr;
  // This converter is handed a database to fill, whereas convertDgn() hands over none. Either way
  // takeConverted() fetches the result from the "Database" property.
  const OdDbDatabasePtr database = OdDbDatabase::create(OdDbDatabase::kEnglish);
  database->setAppServices(RDwgServices::init());
  const OdRxDictionaryPtr properties = converter->properties();
  properties->putAt("Database", database);
  properties->put("DwfPath", path);
  properties->put("Password", OdString());
  properties->put("PaperWidth", 297.0);
  properties->put("PaperHeight", 210.0);
  properties->put("PreserveColorIndices", true);
  properties->put("LayoutNumber", -1);
  properties->put("ImportW3d", true);
  const int result = converter->import();
  // The last message in the database serves as the reason. If there is none, the reason stays
  // empty and takeConverted() words the warning from the result code.
  return takeConverted(*converter, "DWF", result,
                       database->messages.empty() ? OdString() : database->messages.back());
}

OdImporterPtr RDwgImporter::createConverter(const char* moduleName, const char* kind) const {
  const OdImportModulePtr module = odrxLoadModule(moduleName, true);
  // A module that can't be loaded and one that creates nothing end alike: in null and a warning
  // such as "could not create dgn importer". The callers therefore return without a warning of
  // their own.
  OdImporterPtr converter = module.isNull() ? OdImporterPtr() : module->create();
  if (converter) return converter;
  const QString text = QString("could not create %1 importer").arg(kind);
  qWarning().noquote() << "RDwgImporter::importFile:" << text;
  warn(text);
  return nullptr;
}

// A reason given by the caller comes first; without one the words follow from the result. For
// "DWF", kCannotOpenFile and an empty reason, the log gets "Cannot open file." and the user "this
// is no DWF drawing".
OdDbDatabasePtr RDwgImporter::takeConverted(OdImporter& converter, const char* kind, int result,
                                            const QString& reason) {
  if (result != OdImporter::kSuccess) {
    qWarning().noquote() << textOfResult(result);
    warn(!reason.isEmpty()                       ? reason
         : result == OdImporter::kCannotOpenFile ? QString("this is no %1 drawing").arg(kind)
                                                 : textOfResult(result));
    return nullptr;
  }
  qDebug() << "importing" << kind << "file: success";
  // Kept in found_ because the converter belongs to the caller, which returns before the later
  // steps run. importFile() empties found_ before loading, so the list lasts through the import.
  found_.borrowedBlocks = converter.borrowedBlocks;
  return converter.properties()->getAt("Database");
}
