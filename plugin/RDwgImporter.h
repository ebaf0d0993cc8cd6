// Fills a host document from a drawing: settings and tables first, then the entities block by
// block.
#pragma once

#include <QHash>
#include <QSet>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "host/core/RDxfServices.h"
#include "host/exchange/RExchangeSettings.h"
#include "host/exchange/RImporter.h"
#include "kit/database/OdDbLosses.h"
#include "plugin/services/RDwgServices.h"

class OdDbBlockTableRecord;
class OdDbDatabase;
class OdDbDimensionUse;
class OdImporter;
class RDwgBlockViews;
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
  void importCommon(const OdDbEntity& source, const QSharedPointer<REntity>& entity) {
    importCommon(source, entity, source.color());
  }
  void importCommon(const OdDbEntity& source, const QSharedPointer<REntity>& entity,
                    const OdCmColor& color);
  // Hands an entity to the importer of its class. An error costs that entity only.
  void importEntity(const OdDbEntity& entity);
  // The same for a piece of an entity, which arrives with the properties and the handle of that
  // entity. Only a colour of its own stays; "ByLayer" counts as one where the caller says so.
  void importSubEntity(const OdDbEntity& piece, const OdDbEntity& of, bool keepsLayerColor = false);
  // The entities of a block, into the host's block for it. They arrive once, however many
  // dimensions show the block, and from there on where the placement moves them.
  void importEntities(const OdDbBlockTableRecord& block, const OdGeMatrix3d& placement = {});
  // Whether a block is nothing but the drawn form of a dimension.
  bool isDimensionPicture(const OdDbBlockTableRecord& block) const;
  RDwgBlockViews& blockViews() const { return *blockViews_; }
  // Tells the user at the end what could not be brought over: each kind of loss once.
  void noteDropped(const QString& kind, const QString& name = {}) {
    found_.dropped.add(kind, name);
  }

  const RImportSettings& settings() const { return settings_; }
  bool isFlat() const { return settings_.flat; }
  void setFlat(bool flat) { settings_.flat = flat; }
  const QString& getAppId() const { return settings_.applicationId; }
  // Whether entities have arrived on this layer, and aren't hidden with it.
  bool isSeen(OdDbObjectId layer) const;
  bool isOverallViewport(OdDbHandle handle) const {
    return found_.overallViewports.contains(handle);
  }
  // The viewport for the whole sheet that the current block had before the import, once; else null.
  QSharedPointer<REntity> takeHostViewport();
  template <class T>
  RVector toRVector(const T& value) const {
    if constexpr (std::is_same_v<T, OdGePoint2d> || std::is_same_v<T, OdGeVector2d>)
      return RDwgServices::toRVector(value);
    else
      return RDwgServices::toRVector(value, isFlat());
  }
  QList<RVector> toRVectorList(const OdGePoint2dArray& points) const {
    return RDwgServices::toRVectorList(points);
  }
  QList<RVector> toRVectorList(const OdGePoint3dArray& points) const {
    return RDwgServices::toRVectorList(points, isFlat());
  }
  // A text of the drawing.
  QString text(const OdString& s) const { return RDwgServices::toQString(s, getCodec()); }
  // What the host calls a block. Those without a name get one, or their content couldn't be saved.
  QString blockName(const OdDbBlockTableRecord& block) const;

  // While it lives, no custom properties are taken from drawing objects.
  class WithoutXData {
   public:
    explicit WithoutXData(RDwgImporter& importer)
        : importer_(importer), before_(importer.settings_.customProperties) {
      importer.settings_.customProperties = false;
    }
    ~WithoutXData() { importer_.settings_.customProperties = before_; }
    WithoutXData(const WithoutXData&) = delete;

   private:
    RDwgImporter& importer_;
    const bool before_;
  };

  // --- drawings by the host's own older DXF library. Major version 0: the file isn't one of them.
  QTextCodec* getCodec() const { return dxfServices_.getCodec(); }
  static constexpr int getCompVersion(int major, int minor, int patch) {
    return (major * 100 + minor) * 100 + patch;
  }
  int getMajorVersion() const { return dxfServices_.getMajorVersion(); }
  int getMinorVersion() const { return dxfServices_.getMinorVersion(); }
  int getPatchVersion() const { return dxfServices_.getPatchVersion(); }
  int getVersion() const {
    return getCompVersion(getMajorVersion(), getMinorVersion(), getPatchVersion());
  }
  bool isQuillex() const { return getMajorVersion() != 0; }
  bool isVersionAfter(int major, int minor, int patch) const {
    return !isQuillex() || getCompVersion(major, minor, patch) < getVersion();
  }
  bool isVersionBefore(int major, int minor, int patch) const {
    return isQuillex() && getVersion() < getCompVersion(major, minor, patch);
  }
  bool isDesign() const { return isDesign_; }  // converted from a DGN file
  bool isDwf() const { return isDwf_; }
  bool getVersion2Compatibility() const { return getMajorVersion() == 2; }
  bool getVersion3_1Compatibility() const {
    return getMajorVersion() == 3 && !isVersionAfter(3, 1, 0);
  }
  QString collectVersion2Info(const QString& fileName) const {
    return dxfServices_.collectVersion2Info(fileName);
  }
  void fixVersion2String(QString& text) const { dxfServices_.fixVersion2String(text); }
  void fixDimensionLabel(QString& text, QString& upperTolerance, QString& lowerTolerance) const {
    RDxfServices::fixDimensionLabel(text, upperTolerance, lowerTolerance);
  }
  void fixVersion2HatchData(QString& patternName, double& angle, double& scale, bool solid) const {
    dxfServices_.fixVersion2HatchData(patternName, angle, scale, solid);
  }
  QString getVersion2LayerName(const QString& name) const {
    return dxfServices_.getVersion2LayerName(name);
  }
  QString getVersion2Font(const QString& name) const { return dxfServices_.getVersion2Font(name); }
  QString getVersion2DimensionLabel(const QString& handle) const {
    return dxfServices_.getVersion2DimensionLabel(handle);
  }
  QString getVersion2PatternName(const QString& name) const {
    return dxfServices_.getVersion2PatternName(name);
  }
  double getVersion2PatternAngle(double angle, const QString& patternName) const {
    return dxfServices_.getVersion2PatternAngle(angle, patternName);
  }
  double getVersion2PatternScale(double scale, const QString& patternName) const {
    return dxfServices_.getVersion2PatternScale(scale, patternName);
  }
  QString getVersion2BlockName(const QString& name) const {
    return dxfServices_.getVersionBlockName(name);
  }
  // The host's font for a text style; the text itself finds it in version 2 drawings.
  QString getFontName(const QString& typeface, const QString& fontFile,
                      const OdDbEntity& text) const;

 protected:
  // The steps, in their order. What is damaged is logged and left out.
  void importHeader(const OdDbDatabase& database);
  void importLinetypes(const OdDbDatabase& database);
  void importDimStyles(const OdDbDatabase& database);
  void importLayers(const OdDbDatabase& database);
  void importBlocks(const OdDbDatabase& database);
  void importEntities(OdDbDatabase& database);
  void removeUnseenBlocks(OdDbDatabase& database);
  void importViews(const OdDbDatabase& database);
  void importVPorts(const OdDbDatabase& database);

  // The host's variables below a dictionary, and the custom properties of an object.
  void importSettings(const OdDbDatabase& database);
  void importSetting(OdDbObjectId id, const OdString& name);
  void importXData(const OdString& name, const OdResBufPtr& values);
  void importXData(const OdDbObject& source, RObject& object);

 private:
  // Each answers null after a failure, which has been told.
  OdDbDatabasePtr loadDrawing(const QString& path, const QString& shownName);
  OdDbDatabasePtr readDrawing(const QString& path, const QString& shownName, OdCodePageId codePage);
  OdDbDatabasePtr convertDgn(const QString& path, OdCodePageId codePage);
  OdDbDatabasePtr convertDwf(const QString& path);
  OdSmartPtr<OdImporter> createConverter(const char* moduleName, const char* kind) const;
  OdDbDatabasePtr takeConverted(OdImporter& converter, const char* kind, int result,
                                const QString& reason);

  void findHostViewports();
  void importDatabase(OdDbDatabase& database, const QString& suffix);
  static void moveDrawingViews(OdDbDatabase& database);
  QVariant valueOf(const OdResBuf& item) const;
  void importPageSettings(const OdDbDatabase& database);
  RObject::Id importLayout(OdDbObjectId id);
  void importEveryObject(OdDbObjectId id, const OdString& name, int depth, QSet<OdDbHandle>& seen);
  void lockLayers();
  void warn(const QString& text) const;                              // to the user
  void fail(const QString& text, const QString& reason = {}) const;  // to the log too
  static void logError(const char* stage, const OdError& error);
  // Runs a part of a step; an error costs that part.
  template <class F>
  void contain(const char* where, const QString& what, F&& part);
  template <class Record, class Each>
  void forEachRecord(const OdDbDatabase& database, int table, const char* where, Each&& each);
  // Gives an object its handle of the drawing and puts it into the document.
  void store(const QSharedPointer<RObject>& object, OdDbHandle handle);

  // What one import finds out for its later steps.
  struct Findings {
    std::unordered_map<OdDbObjectId, RObject::Id> linetypeIds, layerIds;
    QStringList lockedLayers;
    QString currentLayer;
    QSet<OdDbHandle> overallViewports;
    std::vector<uint64_t> borrowedBlocks;           // their handles; see OdImporter
    QHash<RObject::Id, RObject::Id> hostViewports;  // by their block
    OdDbLosses dropped;
    QMap<int, int> skippedXData;  // how many items of each group code
  };

  RImportSettings settings_;
  RDxfServices dxfServices_;
  Findings found_;
  bool isDesign_ = false, isDwf_ = false;
  std::unordered_set<const OdDbBlockTableRecord*> walkedBlocks_;
  std::shared_ptr<const OdDbDimensionUse> dimensionUse_;
  std::shared_ptr<RDwgBlockViews> blockViews_;  // of the drawing whose entities are walked
};
