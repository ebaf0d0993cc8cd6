// Saves a host document: fills a new drawing database, part by part as the host's export walks
// through the document, and writes it as DWG, DXF or DXB in the release that the filter names.
#pragma once

#include <QHash>
#include <QMap>
#include <QSet>

#include "host/core/RDxfServices.h"
#include "host/exchange/RExchangeSettings.h"
#include "host/exchange/RExporter.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbLosses.h"

class OdDbBlockReference;
class OdDbBlockTableRecord;
class OdDbDimension;
class OdDbLayout;
class OdDbText;
class OdDbViewport;
class RAttributeEntity;
class RColor;
class RDimensionEntity;
class RLayout;
class RTextBasedData;
class RViewportEntity;

#define ENTITY(Type) class R##Type##Entity;
#include "export/entities.def"
#undef ENTITY

class RDwgExporter : public RFileExporter {
 public:
  using RFileExporter::RFileExporter;

  QString getCorrectedFileName(const QString& fileName, const QString& nameFilter) override;
  QString getRefusal(const QString& fileName, const QString& nameFilter) override;
  // A file that is there already is only replaced by a whole new one.
  bool exportFile(const QString& fileName, const QString& nameFilter, bool setFileName) override;

  bool exportDocumentSettings() override;
  void exportDocumentSetting(const QString& key, const QVariant& value,
                             const QString& dictionaryName) override;
  void exportIntListWithName(const QString& applicationName, const QString& dictionaryName,
                             const QString& recordName, QList<qint64>& values) override;
  void exportLinetype(RLinetype& linetype) override;
  void exportLayer(RLayer& layer) override;
  void exportBlock(RBlock& block) override;
  void exportView(RView& view) override;
  void exportEntity(REntity& entity, bool preview, bool allBlocks, bool forceSelected) override;

 protected:
  using PropertyMap = QMap<QString, QVariant>;  // of one application

  // --- the file
  void prepareDatabase();
  void exportActiveViewport();
  void writeDatabase(const QString& fileName);
  bool exportDwf(OdDbDatabasePtr, const OdString&) { return false; }  // such files are only read

  // --- sheets
  OdDbBlockTableRecord* exportSheet(const RBlock& block, const RLayout& source);
  const RLayout* mainSheet() const;
  OdDbLayout& layoutFor(const RLayout& source);
  void exportLayout(const RLayout& source, OdDbLayout& layout);

  // --- names. Kinds: "layer", "linetype", "block", "view", "layout", "application".
  // The name for a new record: the host's, unless the release refuses it or it is taken.
  QString fixSymbolTableName(const QString& kind, const QString& name);
  QString getSymbolTableName(const QString& kind, const QString& name) const;  // as it was written
  bool isNameTaken(const QString& kind, const QString& name, bool isReplacement) const;
  OdCodePageId codePageForTexts() const;
  void keepChangedNames();  // for programs that know the longer ones
  void reportChangedNames();

  // --- custom data
  void addXRecord(const QString& key, const QVariant& value, const QString& dictionaryName);
  // Into the chain's first item, which is made when there is none. False for a value of a type that
  // records can't hold; lists and the host's own types other than colours set nothing.
  static bool setXData(OdResBufPtr& chain, const QVariant& value);
  // The group code for a value's type, counted from a base; -1 for a type without one.
  static int getCode(const QVariant& value, int base);
  static OdResBufPtr appendXDataPair(const OdResBufPtr& last, int code);  // answers the new end
  // Answers the new end; the old one for a property that no item can stand for.
  static OdResBufPtr appendForeignProperty(const OdResBufPtr& last, const RObject& object,
                                           const QString& name, const QVariant& value);
  // derived: properties of the host's own that follow from the object; they replace stored ones.
  void exportXData(const RObject& object, OdDbObject& drawingObject,
                   const PropertyMap& derived = {});
  OdString registerApplication(const QString& name);  // returns the name that is written
  void warnIfCut(const RObject& object, const QString& property, const OdResBuf& item);

  // --- entities: each writer returns its entity, in the block already, or null with a reason
  // logged
  OdDbEntityPtr exportGeometry(OdDbBlockTableRecord& block, REntity& entity);
#define ENTITY(Type) \
  OdDbEntityPtr export##Type##Entity(OdDbBlockTableRecord& block, R##Type##Entity& entity);
#include "export/entities.def"
#undef ENTITY
  OdDbEntityPtr exportSimpleTextEntity(OdDbBlockTableRecord& block, RTextEntity& entity);
  OdDbEntityPtr exportMTextEntity(OdDbBlockTableRecord& block, RTextEntity& entity);
  void exportAttribute(OdDbBlockTableRecord& block, OdDbBlockReference& reference,
                       const RAttributeEntity& source);
  // The file's name in the saved drawing, which leads to it from there. Pictures that came within
  // another drawing lie in a folder of this user's and are copied beside the new one.
  QString pictureFileFor(const QString& file);
  // Fills a given viewport, or a new one in the block.
  OdDbEntityPtr exportViewportEntity(OdDbBlockTableRecord& block, RViewportEntity& entity,
                                     OdDbViewport* given = nullptr);

  // Under the host's handle where that is free. defaults: with the database's current properties.
  void addEntityToBlock(OdDbBlockTableRecord& block, const OdDbEntityPtr& entity,
                        const REntity& source, bool defaults = true, bool append = true);
  template <class T>
  OdSmartPtr<T> newEntity(OdDbBlockTableRecord& block, const REntity& source) {
    OdSmartPtr<T> entity = odNew<T>();
    addEntityToBlock(block, entity, source);
    return entity;
  }
  // An index where the palette has the colour. Old releases have no black of their own: it becomes
  // the colour that is white on their black background.
  OdCmColor colorFor(const RColor& color) const;
  // Layer, line type, colour and the like, and the custom properties.
  void exportEntityCommon(const REntity& source, OdDbEntity& entity);
  OdDbObjectId blockNamed(const QString& hostName) const;  // null when it wasn't written
  OdDbBlockTableRecord* blockOf(const REntity& entity);
  template <class Find>
  OdDbObjectId recordOf(RObject::Id hostId, Find find);
  void warnUser(const QString& text);

  // --- texts and dimensions
  struct TextStyle {
    double width = 1;
    QString fontFile, typeface, bigFontFile;
    bool bold = false, italic = false;
  };
  OdDbObjectId addTextStyle(const QString& name, const TextStyle& style);
  TextStyle styleOf(const RTextBasedData& text) const;
  OdDbObjectId addNumberedTextStyle(const TextStyle& style);  // "textstyle0" and so on
  void initSimpleTextBased(OdDbText& text, const RTextBasedData& data);
  OdDbObjectId addDimStyle(const QString& name);
  void setDimensionArrow();
  void exportDimCommon(OdDbDimension& dimension, RDimensionEntity& entity);

 private:
  RDxfServices dxfServices;
  OdDbDatabasePtr database;
  OdDbObjectId dimensionStyleId;
  int textStyleCounter = 0;
  OdDb::DwgVersion version = OdDb::kNewest;
  OdDb::SaveType saveType_ = OdDb::kDxf;
  RExportSettings settings_;
  QMap<QString, OdDbObjectId> anonymousBlockIds;           // by the host's block name
  QMap<QString, QMap<QString, QString>> symbolTableNames;  // kind, host name, written name
  QSet<QString> dimensionBlockNames;                       // in upper case
  bool paperSpaceLayoutDone = false;
  OdDbLosses losses_;                                // entities that aren't saved
  RObject::Id shownLayoutId_ = RObject::INVALID_ID;  // takes over the drawing's own sheet
  QHash<RObject::Id, OdDbObjectId> recordIds_;       // of the host's blocks, layers, line types
  QString targetFile_;
  QHash<QString, QString> pictureFiles_;    // by the host's file name
  QHash<RObject::Id, int> viewportCounts_;  // by the host's block, without the sheet's own
  OdDbEntityPtr entityInWork_;              // added for the host entity that is being written
};
