// Importers of drawing files and the registry that finds one for a file.
#pragma once

#include <QStringList>

#include "host/core/RMessageHandler.h"
#include "host/document/RDocument.h"
#include "host/document/RTransaction.h"

// Fills a document. Between startImport and endImport every object gets its id at once and can be
// found by name.
class RImporter {
 public:
  // The handlers may be null.
  RImporter(RDocument& document, RMessageHandler* messageHandler,
            RProgressHandler* progressHandler);
  virtual ~RImporter() = default;

  RDocument& getDocument() const { return *document_; }
  RMessageHandler* getMessageHandler() const { return messageHandler_; }
  RProgressHandler* getProgressHandler() const { return progressHandler_; }

  virtual void startImport();
  virtual void endImport();
  // Keeps this very object, so that later changes to it count; see RStorage::saveObject.
  virtual void importObjectP(const QSharedPointer<RObject>& object);
  // The block that new entities belong to.
  virtual void setCurrentBlockId(RObject::Id id) { currentBlockId_ = id; }
  virtual RObject::Id getCurrentBlockId() const { return currentBlockId_; }

 protected:
  RTransaction& getTransaction() { return transaction_; }

 private:
  RDocument* document_;
  RMessageHandler* messageHandler_;
  RProgressHandler* progressHandler_;
  RTransaction transaction_;
  RObject::Id currentBlockId_;
  int objectCount_ = 0;
};

class RFileImporter : public RImporter {
 public:
  using RImporter::RImporter;
  virtual bool importFile(const QString& fileName, const QString& nameFilter) = 0;
};

class RFileImporterFactory {
 public:
  virtual ~RFileImporterFactory() = default;
  virtual QStringList getFilterStrings() = 0;
  // How well it fits: the lowest number from 0 on wins; -1: can't.
  virtual int canImport(const QString& fileName, const QString& nameFilter) = 0;
  virtual RFileImporter* instantiate(RDocument& document, RMessageHandler* messageHandler,
                                     RProgressHandler* progressHandler) = 0;
};

// Factories belong to who registers them.
class RFileImporterRegistry {
 public:
  static void registerFileImporter(RFileImporterFactory* factory);
  static void unregisterFileImporter(RFileImporterFactory* factory);
  static QStringList getFilterStrings();
  // Null if nobody can import the file.
  static QSharedPointer<RFileImporter> getFileImporter(const QString& fileName,
                                                       const QString& nameFilter,
                                                       RDocument& document,
                                                       RMessageHandler* messageHandler,
                                                       RProgressHandler* progressHandler);
};
