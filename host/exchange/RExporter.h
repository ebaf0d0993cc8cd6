// Exporters of documents and the registry that finds one for a file.
#pragma once

#include <QStringList>

#include "host/core/RMessageHandler.h"
#include "host/document/RDocument.h"

class QColor;
class RArc;
class RCircle;
class RLine;
class RPoint;
class RPolyline;
class RRay;
class RXLine;
struct RTriangle;

// Walks a document and hands every part of it to the operations that an exporter overrides.
class RExporter {
 public:
  // The handlers may be null.
  RExporter(RDocument& document, RMessageHandler* messageHandler, RProgressHandler* progressHandler)
      : document_(&document), messageHandler_(messageHandler), progressHandler_(progressHandler) {}
  virtual ~RExporter() = default;

  RDocument& getDocument() const { return *document_; }
  RMessageHandler* getMessageHandler() const { return messageHandler_; }
  RProgressHandler* getProgressHandler() const { return progressHandler_; }
  const QString& getErrorMessage() const { return errorMessage_; }
  void setErrorMessage(const QString& text) { errorMessage_ = text; }

  // In this order: settings, variables, integer lists, line types, layers, blocks, views, and the
  // entities of all blocks. False if the settings fail; the rest is exported all the same.
  bool exportDocument();

  virtual bool exportDocumentSettings() { return true; }
  // One free variable of the document, to be kept in the drawing's dictionary of this name.
  virtual void exportDocumentSetting(const QString& key, const QVariant& value,
                                     const QString& dictionaryName) {}
  // A free variable that is a list of integers.
  virtual void exportIntListWithName(const QString& applicationName, const QString& dictionaryName,
                                     const QString& recordName, QList<qint64>& values) {}
  virtual void exportLinetype(RLinetype& linetype) {}
  virtual void exportLayer(RLayer& layer) {}
  virtual void exportBlock(RBlock& block) {}
  virtual void exportView(RView& view) {}
  virtual void exportEntity(REntity& entity, bool preview, bool allBlocks, bool forceSelected) = 0;

  // For exporters that draw. Offsets count along the line type's pattern.
  virtual double exportLine(const RLine& line, double offset) { return 0; }
  virtual void exportLineSegment(const RLine& line, double angle) {}
  virtual void exportArc(const RArc& arc, double offset) {}
  virtual void exportArcSegment(const RArc& arc, bool allowForZeroLength) {}
  virtual void exportPolyline(const RPolyline& polyline, bool polylineGen, double offset) {}
  virtual void exportXLine(const RXLine& line) {}
  virtual void exportRay(const RRay& ray) {}
  virtual void exportPoint(const RPoint& point) {}
  virtual void exportCircle(const RCircle& circle) {}
  virtual void exportTriangle(const RTriangle& triangle) {}
  virtual void setColor(const QColor& color) {}

 private:
  void exportVariables();
  void exportEntities();

  RDocument* document_;
  RMessageHandler* messageHandler_;
  RProgressHandler* progressHandler_;
  QString errorMessage_;
};

class RFileExporter : public RExporter {
 public:
  using RExporter::RExporter;
  // The file name with the suffix that the filter asks for.
  virtual QString getCorrectedFileName(const QString& fileName, const QString& nameFilter) = 0;
  // Why no document can be saved in the format and release that these name; empty when one can.
  virtual QString getRefusal(const QString& fileName, const QString& nameFilter) { return {}; }
  // setFileName: the document is called after the file from then on.
  virtual bool exportFile(const QString& fileName, const QString& nameFilter, bool setFileName) = 0;
};

class RFileExporterFactory {
 public:
  virtual ~RFileExporterFactory() = default;
  virtual QStringList getFilterStrings() = 0;
  // How well it fits: the lowest number from 0 on wins; -1: can't.
  virtual int canExport(const QString& fileName, const QString& nameFilter) = 0;
  virtual RFileExporter* instantiate(RDocument& document, RMessageHandler* messageHandler,
                                     RProgressHandler* progressHandler) = 0;
};

// Factories belong to who registers them.
class RFileExporterRegistry {
 public:
  // Of equal ones the first wins; append: after those already there.
  static void registerFileExporter(RFileExporterFactory* factory, bool append = true);
  static void unregisterFileExporter(RFileExporterFactory* factory);
  static QStringList getFilterStrings();
  // Null if nobody can write the file.
  static QSharedPointer<RFileExporter> getFileExporter(const QString& fileName,
                                                       const QString& nameFilter,
                                                       RDocument& document,
                                                       RMessageHandler* messageHandler,
                                                       RProgressHandler* progressHandler);
};
