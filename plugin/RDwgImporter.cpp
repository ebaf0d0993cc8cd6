/*
 * Runs an import from the first check of the file to the last warning. importFile() clears what an
 * earlier run left, gets a database from loadDrawing() and hands it to importDatabase(), which
 * takes the steps in a fixed order. The steps pass on what they learn through found_, such as the
 * layers to lock and the losses to report, so it must be emptied before a run and not during one.
 * Errors that get as far as importFile() are logged, shown if there is a message handler, and
 * answered with false.
 */
#include "plugin/RDwgImporter.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "host/document/RLayer.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "kit/database/ExFieldEvaluator.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDimensionUse.h"
#include "plugin/entities/RDwgEntityImporter.h"

namespace {

// Runs something at the end of the scope, whatever happened in it.
template <class F>
class AtEnd {
 public:
  explicit AtEnd(F f) : f_(std::move(f)) {}
  // Runs during unwinding too, and a destructor doesn't let exceptions out, so the function given
  // must not throw.
  ~AtEnd() { f_(); }
  // A copy would run the function a second time.
  AtEnd(const AtEnd&) = delete;

 private:
  F f_;
};

// A message with a count of 3 gets " (3 times)" appended; with a count of 1 it stays as it is.
// Both texts go into one arg() call, so a percent sign in the message isn't taken for a place to
// fill.
QString counted(const QString& message, int count) {
  return count > 1 ? QString("%1 (%2 times)").arg(message, QString::number(count)) : message;
}

}  // namespace

RDwgImporter::RDwgImporter(RDocument& document, RMessageHandler* messageHandler,
                           RProgressHandler* progressHandler)
    : RFileImporter(document, messageHandler, progressHandler) {}

void RDwgImporter::warn(const QString& text) const {
  if (getMessageHandler()) getMessageHandler()->handleUserWarning(text, false, true);
}

void RDwgImporter::fail(const QString& text, const QString& reason) const {
  qWarning().noquote() << text;
  // Trimming removes the blank that is left over when no reason is given.
  warn((text + ' ' + reason).trimmed());
}

void RDwgImporter::logError(const char* stage, const OdError& error) {
  qWarning().noquote() << QString("RDwgImporter::importFile: %1: OdError:").arg(stage)
                       << RDwgServices::toQString(error.description());
  RDwgServices::printErrorStackTrace(error);
}

bool RDwgImporter::importFile(const QString& fileName, const QString&) {
  const QFileInfo file(fileName);
  // The first problem that applies is named. Existence is asked first because a missing file would
  // fail the other two tests as well.
  const char* problem = !file.exists()       ? "file does not exist: "
                        : !file.isReadable() ? "file is not readable: "
                        : !file.size()       ? "file has 0 length: "
                                             : nullptr;
  if (problem) {
    qWarning().noquote() << "RDwgImporter::importFile: " << problem << fileName;
    return false;
  }

  settings_ = RSettings::read<RImportSettings>();
  dxfServices_.reset();
  // Has to come before findHostViewports(), which puts its results into found_.
  found_ = {};
  findHostViewports();
  getDocument().setDimensionFont(QString(), &getTransaction());
  dxfServices_.detectVersion2Format(fileName);

  QString correctedCopy;
  if (getVersion2Compatibility()) correctedCopy = collectVersion2Info(fileName);
  // Runs on each way out from here on, after endImport(). A null name means that no copy was made,
  // so the file that was asked for is never removed.
  const AtEnd removeCopy([&] {
    if (!correctedCopy.isNull() && !QFile::remove(correctedCopy))
      qWarning().noquote() << "RDwgImporter::importFile: cannot remove temp file: "
                           << correctedCopy;
  });

  startImport();
  bool ok = false;
  {
    // The inner scope makes endImport() run after success and after errors alike, and before the
    // current layer is set below.
    const AtEnd end([this] { endImport(); });
    const QString path =
        QDir::toNativeSeparators(correctedCopy.isNull() ? fileName : correctedCopy);
    const char* stage = "4";  // as the log calls the set-up; "3" are the steps of the import
    try {
      RDwgServices::init()->searchFolders = QStringList(file.absolutePath());
      // Both flags must be set before loadDrawing(), which picks the reader by them. Case doesn't
      // matter: "PLAN.DGN" is a design too.
      isDesign_ = path.endsWith(".dgn", Qt::CaseInsensitive);
      isDwf_ = path.endsWith(".dwf", Qt::CaseInsensitive);
      const RDwgEntityImporters attached(isDesign_);
      if (const OdDbDatabasePtr database = loadDrawing(path, fileName)) {
        stage = "3";
        importDatabase(*database, file.suffix());
        ok = true;
      }
    } catch (const OdError& e) {
      logError(stage, e);
      warn(e.description());
    } catch (const std::exception& e) {
      fail("std exception: ", e.what());
    } catch (...) {
      fail("RDwgImporter::importFile: unknown error thrown");
    }
  }
  if (!found_.currentLayer.isEmpty()) getDocument().setCurrentLayer(found_.currentLayer);
  return ok;
}

// Must run before anything is imported, or viewports from the drawing would count as the host's
// own. If a block has several that qualify, the last one visited is kept.
void RDwgImporter::findHostViewports() {
  for (const RObject::Id block : getDocument().queryAllBlocks())
    for (const RObject::Id id : getDocument().queryBlockEntities(block)) {
      const auto* viewport =
          dynamic_cast<const RViewportEntity*>(getDocument().queryEntityDirect(id));
      if (viewport && viewport->getData().overall && !viewport->isUndone())
        found_.hostViewports.insert(block, id);
    }
}

QSharedPointer<REntity> RDwgImporter::takeHostViewport() {
  const RObject::Id block = getCurrentBlockId();
  // Taking the entry out of the table makes the second call for the same block answer null.
  return found_.hostViewports.contains(block)
             ? getDocument().queryEntity(found_.hostViewports.take(block))
             : nullptr;
}

void RDwgImporter::importDatabase(OdDbDatabase& database, const QString& suffix) {
  // Fields are evaluated before any step reads the database. Without the module the import goes
  // on, and the fields stay as they were read.
  const OdSmartPtr<ExFieldEvaluatorModule> evaluator = odrxLoadModule("ExFieldEvaluator.drx", true);
  if (evaluator) evaluator->evaluateFields(database);
  int version = database.originalVersion();
  if (getVersion2Compatibility()) {
    qDebug() << "RDwgImporter::importFile: force version to 2010";
    version = OdDb::kR2010;
  }
  getDocument().setFileVersion(RDwgServices::toFilterString(version, suffix));

  // importHeader() may ask this for the usual dimension settings, so it has to exist before the
  // first step.
  dimensionUse_ = std::make_shared<OdDbDimensionUse>(database);
  importHeader(database);
  importLinetypes(database);
  importDimStyles(database);
  importLayers(database);
  importBlocks(database);
  moveDrawingViews(database);
  importEntities(database);
  importViews(database);
  importVPorts(database);
  lockLayers();
  // Of reading the drawing, and of taking its entities apart.
  for (const OdString& message : database.messages) noteDropped(message);
  // Goes last, when the steps and the loop above have added their losses.
  for (const OdString& message : found_.dropped.messages()) warn(message);
  if (!getMessageHandler()) return;
  // The map is sorted, so the messages come in ascending order of group code.
  for (auto d = found_.skippedXData.cbegin(); d != found_.skippedXData.cend(); ++d) {
    const QString message = QString("Unsupported XData type NOT imported: %1").arg(d.key());
    getMessageHandler()->handleUserMessage(counted(message, d.value()), true);
  }
}

// Only now, because nothing can be added to a locked layer.
void RDwgImporter::lockLayers() {
  for (const QString& name : qAsConst(found_.lockedLayers)) {
    const QSharedPointer<RLayer> layer = getDocument().queryLayer(name);
    // A name without a layer in the document is passed over.
    if (!layer) continue;
    layer->setLocked(true);
    RModifyObjectsOperation operation;
    operation.addObject(layer);
    operation.apply(getDocument());
  }
}

QString RDwgImporter::getFontName(const QString& typeface, const QString& fontFile,
                                  const OdDbEntity& text) const {
  if (getVersion2Compatibility()) return getVersion2Font(text.objectId().handleText());
  // Applies to major version 3 up to and including 3.1.0, which compares as 30100; 3.1.1 is 30101
  // and too late. There a typeface "textstyle1" with the file "arial.ttf" gives way to the file,
  // but stays if no file is named.
  const bool placeholder =
      getVersion3_1Compatibility() && !fontFile.isEmpty() && typeface.startsWith("textstyle");
  return RDxfServices::fixFontName(typeface.isEmpty() || placeholder ? fontFile : typeface);
}
