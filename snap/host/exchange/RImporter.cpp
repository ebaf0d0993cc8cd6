/*
 * Puts the objects that an importer makes straight into the document's storage, and keeps the
 * factories from which an importer for a file is chosen. New entities go to the model space until
 * another block is set; startImport returns to it and counts from zero again. The registry asks
 * the factories how well they fit and lets the best one build the importer.
 */
#include "host/exchange/RImporter.h"

#include "host/exchange/RFactoryList.h"

RImporter::RImporter(RDocument& document, RMessageHandler* messageHandler,
                     RProgressHandler* progressHandler)
    : document_(&document),
      messageHandler_(messageHandler),
      progressHandler_(progressHandler),
      transaction_(document),
      currentBlockId_(document.getModelSpaceBlockId()) {}

void RImporter::startImport() {
  currentBlockId_ = document_->getModelSpaceBlockId();
  objectCount_ = 0;
}

void RImporter::endImport() {
  if (progressHandler_) progressHandler_->setProgressEnd();
}

void RImporter::importObjectP(const QSharedPointer<RObject>& object) {
  document_->getStorage().saveObject(object);
  // The count goes up only when there is a progress handler; the text appears at 1000, 2000 and so
  // on.
  if (progressHandler_ && ++objectCount_ % 1000 == 0) {
    progressHandler_->setProgressText(QObject::tr("%L1 objects").arg(objectCount_));
  }
}

static RFactoryList<RFileImporterFactory> factories;

void RFileImporterRegistry::registerFileImporter(RFileImporterFactory* factory) {
  factories.add(factory, true);
}

void RFileImporterRegistry::unregisterFileImporter(RFileImporterFactory* factory) {
  factories.remove(factory);
}

QStringList RFileImporterRegistry::getFilterStrings() { return factories.getFilterStrings(); }

QSharedPointer<RFileImporter> RFileImporterRegistry::getFileImporter(
    const QString& fileName, const QString& nameFilter, RDocument& document,
    RMessageHandler* messageHandler, RProgressHandler* progressHandler) {
  // Of the answers -1, 2 and 0 the last one wins; on a tie it is the factory registered first.
  RFileImporterFactory* factory = factories.best(
      [&](RFileImporterFactory& candidate) { return candidate.canImport(fileName, nameFilter); });
  return QSharedPointer<RFileImporter>(
      factory ? factory->instantiate(document, messageHandler, progressHandler) : nullptr);
}
