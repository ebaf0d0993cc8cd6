// The way of a save: a new drawing database, the document's walk into it, the file.
#include "export/RDwgExporter.h"

#include <sys/stat.h>
#include <QDebug>
#include <QFileInfo>
#include <QTemporaryDir>
#include <cerrno>
#include <cstdio>

#include "host/core/RUnit.h"
#include "host/entities/RDimensionEntity.h"
#include "kit/database/OdDbRecords.h"
#include "plugin/services/RDwgServices.h"

QString RDwgExporter::getCorrectedFileName(const QString& fileName, const QString& nameFilter) {
  const QString suffix = QFileInfo(fileName).suffix().toLower(), filter = nameFilter.toLower();
  for (const char* format : {"dxf", "dwg", "dxb"})
    if (suffix != QLatin1String(format) && filter.contains(QLatin1String(format)))
      return fileName + '.' + format;
  return fileName;
}

static OdDb::SaveType saveTypeOf(const QString& fileName, const QString& nameFilter) {
  static constexpr std::pair<const char*, OdDb::SaveType> kTypes[] = {
      {"dxf", OdDb::kDxf}, {"dwg", OdDb::kDwg}, {"dxb", OdDb::kDxb}};
  const QString suffix = QFileInfo(fileName).suffix().toLower(), filter = nameFilter.toLower();
  for (const auto& [name, type] : kTypes)
    if (suffix == QLatin1String(name)) return type;
  for (const auto& [name, type] : kTypes)
    if (filter.contains(QLatin1String(name))) return type;
  return OdDb::kDxf;
}

// Why nothing can be written there, as far as that shows before it is tried.
static QString problemOfPlace(const QFileInfo& target) {
  const QFileInfo folder(target.absolutePath());
  if (!folder.isDir()) return "there is no folder " + target.path();
  if (target.exists() && !target.isFile()) return "this is no file";
  if (!folder.isWritable()) return "you may not write there";
  if (target.exists() && !target.isWritable()) return "the file is write-protected";
  return {};
}

// The writers know best: they are tried on an empty drawing.
QString RDwgExporter::getRefusal(const QString& fileName, const QString& nameFilter) {
  const QString problem = problemOfPlace(QFileInfo(fileName));
  if (!problem.isEmpty()) return problem;
  try {
    RDwgServices::init();
    OdDbDatabase::create()->writeFile(odNew<OdMemoryStream>(), saveTypeOf(fileName, nameFilter),
                                      RDwgServices::toOdVersion(nameFilter));
    return {};
  } catch (const OdError& e) {
    return RDwgServices::toQString(e.description());
  } catch (...) {
    return {};  // no fault of the release: saving will tell
  }
}

bool RDwgExporter::exportFile(const QString& fileName, const QString& nameFilter,
                              bool setFileName) {
  textStyleCounter = 0;
  paperSpaceLayoutDone = false;
  dxfServices.reset();
  anonymousBlockIds.clear();
  symbolTableNames.clear();
  recordIds_.clear();
  viewportCounts_.clear();
  targetFile_ = fileName;
  pictureFiles_.clear();
  losses_.clear();
  dimensionStyleId = OdDbObjectId();
  dimensionBlockNames = RDimensionEntity::getDimensionBlockNames(getDocument());
  setErrorMessage({});
  bool result = false;
  try {
    RDwgServices* services = RDwgServices::init();
    saveType_ = saveTypeOf(fileName, nameFilter);
    version = RDwgServices::toOdVersion(nameFilter);
    settings_ = RSettings::read<RExportSettings>();
    const bool isGiven = settings_.codePage > kCodePageUndefined;
    if (isGiven && settings_.codePage != kCodePageDefault)
      services->setSystemCodePage(settings_.codePage);
    prepareDatabase();
    database->setCodePage(isGiven ? services->systemCodePage() : codePageForTexts());
    result = exportDocument();
    setDimensionArrow();
    exportActiveViewport();
    // Half a drawing is better than none, but not better than the one that is there.
    if (result || !QFileInfo::exists(fileName)) {
      keepChangedNames();
      writeDatabase(fileName);
      reportChangedNames();
      for (const OdString& message : losses_.messages()) warnUser(message);
      for (const OdString& message : database->messages) warnUser(RDwgServices::toQString(message));
    }
    if (result && setFileName) getDocument().setFileName(fileName);
  } catch (const OdError& e) {
    RDwgServices::printErrorStackTrace(e);
    setErrorMessage(RDwgServices::toQString(e.description()));
    result = false;
  } catch (const std::exception& e) {
    qWarning() << "RDwgExporter::exportFile: unknown error thrown" << e.what();
    setErrorMessage(QString::fromLocal8Bit(e.what()));
    result = false;
  } catch (...) {
    qWarning() << "RDwgExporter::exportFile: unknown error thrown";
    result = false;
  }
  entityInWork_ = nullptr;
  database = nullptr;
  return result;
}

void RDwgExporter::prepareDatabase() {
  database = odNew<OdDbDatabase>();
  // What the drawing needs itself gets handles above those of the document, which its entities
  // keep.
  database->getOdDbObjectId(OdDbHandle(getDocument().getStorage().getMaxHandle()) + 1, true);
  database->initialize(OdDbDatabase::kEnglish);
  const KV::Unit unit = getDocument().getUnit();
  database->rawHeader().MEASUREMENT =
      RUnit::isMetric(unit) ? OdDbDatabase::kMetric : OdDbDatabase::kEnglish;
  database->rawHeader().INSUNITS = unit;
  registerApplication(settings_.applicationId);
}

// Where the drawing doesn't say what was seen last, all of it is shown.
void RDwgExporter::exportActiveViewport() {
  const RDocument& document = getDocument();
  const RBox all = document.getBoundingBox();
  OdDbHeader& header = database->rawHeader();
  if (all.isValid()) {
    // What was drawn since the drawing was opened may lie outside.
    OdGeExtents3d reach;
    reach.addExt({header.EXTMIN, header.EXTMAX});
    reach.addPoint(RDwgServices::toOdGePoint3d(all.c1));
    reach.addPoint(RDwgServices::toOdGePoint3d(all.c2));
    header.EXTMIN = reach.min;
    header.EXTMAX = reach.max;
  }
  RVector center = document.getVariable("ViewportCenter").value<RVector>();
  double width = document.getVariable("ViewportWidth").toDouble(),
         height = document.getVariable("ViewportHeight").toDouble();
  if (!(width > 0 && height > 0)) {
    constexpr double kMargin = 1.05, kScreen = 1.6;  // its width by its height
    if (!all.isValid()) return;
    center = all.getCenter();
    height = std::max(all.getHeight(), all.getWidth() / kScreen) * kMargin;
    width = height * kScreen;
    if (!(height > 0)) return;
  }
  database->table(OdDbFields::kViewports)
      ->forEach<OdDbViewportTableRecord>([&](OdDbViewportTableRecord& view) {
        if (!odEqualNoCase(view.getName(), "*Active")) return;
        view.centerPoint = RDwgServices::toOdGePoint2d(center);
        view.width = width;
        view.height = height;
      });
}

void RDwgExporter::writeDatabase(const QString& fileName) {
  // Written beside the target, on the disk before it takes the target's place. A link stays a link.
  const QFileInfo target(fileName);
  const QString path = target.exists() ? target.canonicalFilePath() : target.absoluteFilePath();
  const QString problem = problemOfPlace(QFileInfo(path));
  if (!problem.isEmpty()) throw OdError(problem, eFileAccessErr);
  const auto raiseReason = [] {
    throw OdError(errno == ENOSPC ? "the disk is full" : qt_error_string(errno), eFileAccessErr);
  };
  // In a folder of its own the file is made as any new one, and nobody sees half of it.
  const QTemporaryDir place(path + ".XXXXXX");
  if (!place.isValid()) raiseReason();
  const QString fresh = place.filePath(target.fileName());
  try {
    OdWrFileBuf stream(fresh);
    database->writeFile(&stream, saveType_, version, true);
    stream.close();
  } catch (const OdError_FileException&) {
    raiseReason();
  }
  const QByteArray from = QFile::encodeName(fresh), to = QFile::encodeName(path);
  struct stat old {};
  if (stat(to, &old) == 0) chmod(from, old.st_mode & ALLPERMS);
  if (std::rename(from, to) != 0) raiseReason();
}

void RDwgExporter::warnUser(const QString& text) {
  if (RMainWindow* window = RMainWindow::getMainWindow())
    window->handleUserWarning(text, false, true);
  else if (getMessageHandler())
    getMessageHandler()->handleUserWarning(text, false, true);
  else
    qWarning().noquote() << text;
}
