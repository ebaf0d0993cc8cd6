// Fills a host document from a drawing: settings and tables first, then the entities block by
// block.
#pragma once

#include <QHash>
#include <QSet>
#include <unordered_map>

#include "host/core/RDxfServices.h"
#include "host/exchange/RImporter.h"
#include "plugin/services/RDwgServices.h"

class OdDbBlockTableRecord;
class OdDbDatabase;
class REntity;
using OdDbDatabasePtr = OdSmartPtr<OdDbDatabase>;

class RDwgImporter : public RFileImporter {
 public:
  RDwgImporter(RDocument& document, RMessageHandler* messageHandler,
               RProgressHandler* progressHandler);

  bool importFile(const QString& fileName, const QString& nameFilter) override;

  // --- what the importers of single entities need (RDwgEntityImporter.h)

  // Takes the properties that all entities share from the source and puts the new entity into the
  // document, in the block that is being walked.
  void importCommon(const OdDbEntity& source, const QSharedPointer<REntity>& entity);
  // Hands an entity to the importer of its class. An error costs that entity only.
  void importEntity(const OdDbEntity& entity);
  // The same for a free-standing piece of an entity, which gives it its properties.
  void importSubEntity(const OdDbEntity& piece, const OdDbEntity& of);
  // The entities of a block, into the host's block of the same name. A block that is being walked
  // already is not entered again.
  void importEntities(const OdDbBlockTableRecord& block);
  // Tells the user at the end what could not be brought over: each text once, with its number.
  void noteDropped(const QString& message) { ++dropped_[message]; }

  bool isFlat() const { return flat_; }  // all z are 0
  void setFlat(bool flat) { flat_ = flat; }
  const QString& getAppId() const { return appId_; }
  bool isOverallViewport(OdDbHandle handle) const { return overallViewports_.contains(handle); }
  template <class T>
  RVector toRVector(const T& value) const {
    if constexpr (std::is_same_v<T, OdGePoint2d> || std::is_same_v<T, OdGeVector2d>)
      return RDwgServices::toRVector(value);
    else
      return RDwgServices::toRVector(value, flat_);
  }
  // A text of the drawing.
  QString text(const OdString& s) const { return RDwgServices::toQString(s, getCodec()); }

  // While it lives, no custom properties are taken from drawing objects.
  class WithoutXData {
   public:
    explicit WithoutXData(RDwgImporter& importer)
        : importer_(importer), before_(importer.xDataEnabled_) {
      importer.xDataEnabled_ = false;
    }
    ~WithoutXData() { importer_.xDataEnabled_ = before_; }
    WithoutXData(const WithoutXData&) = delete;

   private:
    RDwgImporter& importer_;
    const bool before_;
  };

  // --- drawings by the host's own older DXF library. Major version 0: the file isn't one of them.
  const RDxfServices& dxfServices() const { return dxfServices_; }
  RDxfServices& dxfServices() { return dxfServices_; }
  QTextCodec* getCodec() const { return dxfServices_.getCodec(); }
  static constexpr int getCompVersion(int major, int minor, int patch) {
    return (major * 100 + minor) * 100 + patch;
  }
  int getVersion() const;
  bool isQuillex() const { return dxfServices_.getMajorVersion() != 0; }
  bool isVersionAfter(int major, int minor, int patch) const {
    return !isQuillex() || getCompVersion(major, minor, patch) < getVersion();
  }
  bool isVersionBefore(int major, int minor, int patch) const {
    return isQuillex() && getVersion() < getCompVersion(major, minor, patch);
  }
  bool getVersion2Compatibility() const { return dxfServices_.getMajorVersion() == 2; }
  bool getVersion3_1Compatibility() const;
  QString getVersion2BlockName(const QString& name) const {
    return dxfServices_.getVersionBlockName(name);
  }
  // The host's font for a text style; the handle of the text finds it in version 2 drawings.
  QString getFontName(const QString& typeface, const QString& fontFile,
                      const QString& handle) const;

 protected:
  // The steps, in their order. What is damaged is logged and left out.
  void importHeader(const OdDbDatabase& database);
  void importLinetypes(const OdDbDatabase& database);
  void importDimStyles(const OdDbDatabase& database);
  void importLayers(const OdDbDatabase& database);
  void importBlocks(const OdDbDatabase& database);
  void importEntities(const OdDbDatabase& database);
  void importViews(const OdDbDatabase& database);
  void importVPorts(const OdDbDatabase& database);

  // The host's variables below a dictionary, and the custom properties of an object.
  void importSetting(OdDbObjectId id, const OdString& name);
  void importXData(const OdString& name, const OdResBufPtr& values);
  void importXData(const OdDbObject& source, RObject& object);

 private:
  OdDbDatabasePtr openDrawing(const QString& path, const QString& shownName);
  OdDbDatabasePtr convertDrawing(const QString& module, const QString& kind, const QString& path);
  void importDatabase(const OdDbDatabase& database, const QString& suffix);
  void importPageSettings(const OdDbDatabase& database);
  RObject::Id importLayout(OdDbObjectId id);
  void importEveryObject(OdDbObjectId id, const OdString& name, int depth, QSet<OdDbHandle>& seen);
  void lockLayers();
  void warn(const QString& text) const;
  // Runs a part of a step; an error costs that part.
  template <class F>
  void contain(const char* where, const QString& what, F&& part);
  template <class Record, class Each>
  void forEachRecord(const OdDbDatabase& database, int table, const char* where, Each&& each);
  // Gives an object its handle of the drawing and puts it into the document.
  void store(const QSharedPointer<RObject>& object, OdDbHandle handle);

  RDxfServices dxfServices_;
  std::unordered_map<OdDbObjectId, RObject::Id> linetypeIds_, layerIds_;
  QStringList lockedLayers_;
  QString currentLayer_, appId_;
  QSet<OdDbHandle> overallViewports_;
  std::vector<RObject::Id> walkedBlocks_;
  const OdDbEntity* pieceOf_ = nullptr;
  QMap<QString, int> dropped_;
  bool flat_ = false, xDataEnabled_ = false;
};
