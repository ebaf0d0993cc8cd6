// One design: its elements by handle, its tables and models, and the file that it comes from.
#pragma once

#include <deque>
#include <map>
#include <unordered_map>

#include "dgn/source/db/OdDgExtendedColors.h"
#include "dgn/source/db/OdDgNameIndex.h"
#include "dgn/source/db/OdDgPlotSettings.h"
#include "dgn/source/db/OdDgReferencedFiles.h"
#include "dgn/source/db/OdDgSummaryInformation.h"
#include "dgn/source/db/OdDgUnitsFormatter.h"
#include "dgn/source/editing/OdDgTransactions.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgColorBookTable;
class OdDgColorTable;
class OdDgDesignFileHeader;
class OdDgDictionaryTable;
class OdDgDimStyleTable;
class OdDgDisplayStyleTable;
class OdDgElementTemplateTable;
class OdDgEnvironmentMapTable;
class OdDgFontTable;
class OdDgHostAppServices;
class OdDgIdMapping;
class OdDgImageBackground;
class OdDgInternalPlotStyle;
class OdDgLevelFilterTable;
class OdDgLevelMaskIndexTable;
class OdDgLevelTable;
class OdDgLightDistant;
class OdDgLineStyleDefTable;
struct OdDgLineStyleIds;
class OdDgLineStyleTable;
class OdDgLinkSetTable;
class OdDgMaterialPalettes;
class OdDgMaterialTable;
class OdDgModelTable;
class OdDgMultilineStyleTable;
class OdDgNamedViewTable;
class OdDgNonModelElementCollection;
class OdDgPrototypeElementTable;
class OdDgRegAppTable;
class OdDgSharedCellDefinitionTable;
class OdDgTagDefinitionSetTable;
class OdDgTextStyleTable;
struct OdDgFileParts;
class OdDgViewGroupTable;
class OdDgWhiteMaterial;
class OdDgn8FileController;
enum OdDgModelUnitKind : int;

class OdDgDatabaseReactor : public OdRxObject {
  ODRX_DECLARE(OdDgDatabaseReactor, OdRxObject)
  virtual void elementAppended(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementAppendUndone(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementAppendRedone(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementOpenedForModify(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementModified(OdDgDatabase* database, OdDgElement* element) {}
  virtual void elementErased(OdDgDatabase* database, OdDgElement* element, bool erased) {}
  virtual void databaseClosing(OdDgDatabase* database) {}
};

// For programs that check or mend designs: attached to the class of databases, it is told of each
// one that has been read.
class OdDgDatabaseRecoveryPE : public OdRxObject {
  ODRX_DECLARE(OdDgDatabaseRecoveryPE, OdRxObject)
  virtual void databaseRead(OdDgDatabase* database) {}
};
OdSmartPtr<OdDgDatabaseRecoveryPE> getDatabaseRecoveryPE(const OdDgDatabase* database);  // or null

class OdDgDatabase : public OdGiDrawable, public OdDgPlotSettings, public OdDgExtendedColors {
  ODRX_DECLARE(OdDgDatabase, OdGiDrawable)
  OdDgDatabase();
  OdDgDatabase(const OdDgDatabase&) = delete;
  ~OdDgDatabase() override;
  OdGiId drawableId() const override { return &ownStub_; }
  OdDgStub* getElementIdStub() { return &ownStub_; }  // its handle has all bits set
  // For those who mustn't keep it alive: holds null once it has gone.
  std::shared_ptr<OdDgDatabase* const> whileAlive() const { return self_; }
  // What the devices that show it keep of it, for as long as one of them does.
  std::weak_ptr<OdSmartPtr<OdGsModel>>& sharedGsModel() { return sharedGsModel_; }

  // --- files. Both raise errors; a file that can't be written stays as it was.
  void readFile(const OdString& path);
  void writeFile(const OdString& path);  // as V8
  const OdString& getFilename() const { return fileName_; }
  int getFileVersion(int* minor = nullptr) const;  // 8.0, or 7.0 after reading an older one
  OdDgFileParts& fileParts() const { return *fileParts_; }
  // While a V8 file is being loaded; otherwise null.
  OdDgn8FileController* fileController() const { return fileController_; }
  void initializeNewDatabase(bool is3d);  // of a new design
  void finishLoadedElements();            // tells the elements that the whole file has been read
  // A design that this one refers to, opened once for all that are opened this way. Null for one
  // that can't be read, or while another one is being read.
  OdSmartPtr<OdDgDatabase> openReferencedFile(const OdString& path);

  // --- elements. 0 or a handle that another element has give the next free one. An element of this
  // database stays as it is (null), one of another raises eAlreadyInDb. A display style goes into
  // its table; null when that refuses it.
  OdDgElementId addElement(OdDgElement* element, OdDgElementId owner = {}, uint64_t handle = 0);
  OdDgElementId getElementId(uint64_t handle) const;  // null for one that was never heard of
  // Or one that is made now, for an element that comes later.
  OdDgElementId getElementIdForHandle(uint64_t handle, bool create);
  uint32_t takeTextNodeNumber();  // the next one
  uint64_t getNextHandle() const { return nextHandle_; }
  // For what drawings need beside the file's elements: an id without a handle, until the database
  // goes. The element is never written.
  OdDgElementId addOutsideOfFile(OdDgElement* element, uint64_t handle = 0,
                                 OdDgElementId owner = {});
  // The id of an equal plot style, or from now on of this one.
  OdDgElementId findInternalPlotStyle(OdDgInternalPlotStyle* style);

  // --- copies of elements, with their components, in this design or in that of the owner: a model,
  // a table or a complex element. What belongs to no model goes to no model there either. An
  // element that can't be copied is told as a warning. Of `duplicates` 2 lets copies replace
  // records of the same name, 1, 4 and 5 keep those. Deferred, the copies have no place and refer
  // to nothing until a call of the same mapping isn't. Raise eOwnerNotSet, eNoDatabase,
  // eWrongDatabase, eInvalidInput and eInvalidOwnerObject.
  void cloneElementsToOwnerId(const std::vector<OdDgElementId>& ids, OdDgElementId owner,
                              OdDgIdMapping& mapping, int duplicates = 1,
                              bool deferTranslation = false);
  void cloneElementsToOwner(const std::vector<OdDgElementId>& ids, OdDgElement* owner,
                            OdDgIdMapping& mapping, int duplicates = 1,
                            bool deferTranslation = false);
  void cloneElementsWithinDatabase(const std::vector<OdDgElementId>& ids, OdDgElementId owner,
                                   OdDgIdMapping& mapping, bool deferTranslation = false);

  // Erases what carries nothing and what nothing uses. See OdDgMaintenance.h for the flags.
  void runMaintenancePasses(uint32_t flags);

  // --- what belongs to no model: tables, view groups, shared cell definitions, …; in file order,
  // erased ones included
  void addNonModelElement(OdDgElement* element);
  const std::vector<OdDgElementId>& nonModelElements() const { return nonModelElements_; }
  template <class T, class Each>
  void forEachNonModelElement(OdDgOpenMode mode, Each each) const {
    for (size_t i = 0; i < nonModelElements_.size(); ++i)
      if (const auto e = nonModelElements_[i].open<T>(mode)) each(*e);
  }
  // The first one of an element type, or of a class of it, under a name, whatever the letters'
  // case.
  OdDgElementId findNonModelElement(int type, const OdString& name, const OdRxClass* of = nullptr);
  void forgetNames() { names_.forget(); }  // after one of them has changed
  // The one table of a class. One that the design doesn't have is made when it is wanted for write;
  // for read an empty one outside of the database stands in for it.
  template <class T>
  OdSmartPtr<T> getTable(OdDgOpenMode mode = kOdDgForRead) {
    const OdDgElementPtr e = openTable(T::kElementType, T::kElementSubType, mode);
    if (e && e->isKindOf(T::rxClass())) return static_cast<T*>(e.get());
    const OdSmartPtr<T> made = odNew<T>();
    if (mode == kOdDgForWrite)
      addNonModelElement(made.get());
    else
      made->setDatabase(this);
    return made;
  }
  OdDgElementPtr openTable(int type, int kind, OdDgOpenMode mode = kOdDgForRead) const;
  OdSmartPtr<OdDgLevelTable> getLevelTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgLevelFilterTable> getLevelFilterTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgLevelMaskIndexTable> getLevelMaskIndexTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgFontTable> getFontTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgTextStyleTable> getTextStyleTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgDimStyleTable> getDimStyleTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgMultilineStyleTable> getMultilineStyleTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgLineStyleTable> getLineStyleTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgLineStyleDefTable> getLineStyleDefTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgDictionaryTable> getDictionaryTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgRegAppTable> getRegAppTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgMaterialTable> getMaterialTable(OdDgOpenMode mode = kOdDgForRead);
  // For read these three are null where the design has none.
  OdSmartPtr<OdDgColorTable> getColorTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgEnvironmentMapTable> getEnvironmentMapTable(OdDgOpenMode mode = kOdDgForRead);
  OdSmartPtr<OdDgDisplayStyleTable> getDisplayStyleTable(OdDgOpenMode mode = kOdDgForRead);
  // These are in no file, and can always be changed. They must not outlive the database.
  OdSmartPtr<OdDgModelTable> getModelTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgSharedCellDefinitionTable> getSharedCellDefinitionTable(
      OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgTagDefinitionSetTable> getTagDefinitionSetTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgViewGroupTable> getViewGroupTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgNamedViewTable> getNamedViewTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgLinkSetTable> getLinkSetTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgElementTemplateTable> getElementTemplateTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgColorBookTable> getColorBookTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgPrototypeElementTable> getPrototypeElementTable(OdDgOpenMode = kOdDgForRead);
  OdSmartPtr<OdDgNonModelElementCollection> getNonModelElementCollection(
      OdDgOpenMode = kOdDgForRead);
  // The levels of an attached design; null when they aren't kept here.
  OdSmartPtr<OdDgLevelTable> findReferenceLevelTable(OdDgElementId attachment) const;
  // For write. Where there is none, the given table becomes it, or else a new one.
  OdSmartPtr<OdDgLevelTable> getReferenceLevelTable(OdDgElementId attachment,
                                                    OdDgLevelTable* table = nullptr);

  // --- what every design has and no file keeps
  OdSmartPtr<OdDgLightDistant> getDistantLight();  // the sun, as the header tells it
  OdSmartPtr<OdDgImageBackground> getImageBackground();
  OdSmartPtr<OdDgWhiteMaterial> getWhiteMaterial();
  OdDgMaterialPalettes& materialPalettes() { return *materialPalettes_; }

  // --- line styles
  // The table's getRecordIdByEntryId and getRecordIdForDrawing, for those who may not know the
  // table.
  OdDgElementId getLineStyleId(uint32_t entryId);
  OdDgElementId getLineStyleIdForDrawing(uint32_t entryId);
  OdDgElementId getBuiltInLineStyle1() { return getLineStyleIdForDrawing(1); }
  OdDgElementId getBuiltInLineStyle4() { return getLineStyleIdForDrawing(4); }
  OdDgElementId getBuiltInLineStyle6() { return getLineStyleIdForDrawing(6); }
  OdDgLineStyleIds& lineStyleIds() { return *lineStyleIds_; }

  // --- models
  OdDgElementId getDefaultModelId();
  OdDgElementId getActiveModelId();
  void setActiveModelId(OdDgElementId model);  // eInvalidInput for something else
  OdDgElementId getActiveViewGroupId();
  OdDgElementId getViewGroupIdOfActiveModel();  // its first one; null when it has none
  int getModelCount() const;
  uint32_t getLastModelNumber() const;
  void setLastModelNumber(uint32_t number);
  uint32_t getDefaultModelNumber() const;
  void setDefaultModelNumber(uint32_t number);
  OdDgModelUnitKind getWorkingUnitKind() const { return workingUnit_; }  // of all models
  void setWorkingUnitKindForAllModels(OdDgModelUnitKind kind);

  // --- of the design file header
  OdSmartPtr<OdDgDesignFileHeader> openDesignFileHeader(OdDgOpenMode mode = kOdDgForRead);
  uint32_t getActiveLevelEntryId();
  double getLineStyleScale();
  void setDesignPoint1(const OdGePoint3d& point);
  void setDesignPoint2(const OdGePoint3d& point);
  bool hasAmbientLight();
  void getAmbientColor(double& red, double& green, double& blue, double& intensity);
  bool hasSunlight();
  OdGePoint3d getSunDirection();  // towards the sun
  int getHeaderSmallCount();

  // --- for programs; no file keeps these
  bool getOptionFlag() const { return optionFlag_; }
  void setOptionFlag(bool on) { optionFlag_ = on; }
  // The kind of transparency in the top byte, 2 by alpha, and alpha in the lowest.
  uint32_t getTransparency() const { return transparency_; }
  void setTransparency(uint32_t value) { transparency_ = value; }
  bool hasTransparency() const { return transparency_ >> 24 == 2 && (transparency_ & 255) != 255; }

  OdDgSummaryInformation& getSummaryInformation() { return summary_; }
  OdDgDocumentSummaryInformation& getDocumentSummaryInformation() { return documentSummary_; }
  const OdDgUnitsFormatter& getUnitsFormatter() const { return unitsFormatter_; }
  OdDgHostAppServices& getHostAppServices() const { return *services_; }
  void setHostAppServices(OdDgHostAppServices* services);

  // --- transactions
  void startTransaction() { transactions_.start(); }
  void endTransaction() { transactions_.end(); }
  void abortTransaction() { transactions_.abort(); }
  int numActiveTransactions() const { return transactions_.depth(); }
  void addTransactionReactor(OdDgTransactionReactor* r) { transactions_.addReactor(r); }
  void removeTransactionReactor(OdDgTransactionReactor* r) { transactions_.removeReactor(r); }
  void disableUndoRecording(bool disable) { transactions_.disableUndoRecording(disable); }
  bool isUndoRecordingDisabled() const { return transactions_.isUndoRecordingDisabled(); }
  // After an element's prepareWrite(false); null where nothing is recorded.
  OdDgUndoFiler* getUndoFiler() { return transactions_.getUndoFiler(); }
  virtual void applyUndoRecord(OdDgUndoFiler& filer, const OdRxClass* type);
  OdDgTransactions& transactions() { return transactions_; }

  void addReactor(OdDgDatabaseReactor* reactor) { reactors_.add(reactor); }
  void removeReactor(OdDgDatabaseReactor* reactor) { reactors_.remove(reactor); }
  template <class... Args>
  void notify(void (OdDgDatabaseReactor::*notification)(OdDgDatabase*, Args...), Args... args) {
    reactors_.tell([&](OdDgDatabaseReactor* r) { (r->*notification)(this, args...); });
  }

  bool isQuietModification() const { return quiet_; }

 private:
  friend class OdDgQuietChanges;
  friend class OdDgReferencedFiles;
  friend class OdDgSharedCellDefinitionTable;
  friend class OdDgn8FileController;
  OdDgStub* stub(uint64_t handle);
  void reserveHandle(uint64_t handle);
  template <class T>
  OdSmartPtr<T> builtIn(int number);

  OdDgReferencedFiles referencedFiles_{*this};

  const std::shared_ptr<OdDgDatabase*> self_ = std::make_shared<OdDgDatabase*>(this);
  std::weak_ptr<OdSmartPtr<OdGsModel>> sharedGsModel_;
  OdDgStub ownStub_;
  std::deque<OdDgStub> stubs_;  // their addresses never change
  std::unordered_map<uint64_t, OdDgStub*> byHandle_;
  uint64_t nextHandle_ = 1;
  std::vector<OdDgElementId> nonModelElements_, levelTables_, internalPlotStyles_;
  OdDgNameIndex names_;
  int abortsOfNames_ = 0;
  std::unordered_map<int, OdDgElementId> tables_;
  std::map<std::pair<int, int>, OdDgElementId> builtIns_;
  OdSmartPtr<OdDgModelTable> models_;
  std::unique_ptr<OdDgLineStyleIds> lineStyleIds_;
  std::unique_ptr<OdDgMaterialPalettes> materialPalettes_;
  OdDgModelUnitKind workingUnit_;
  double definitionsScale_ = 1;  // of shared cells
  uint32_t transparency_ = 0;
  bool optionFlag_ = true;

  std::unique_ptr<OdDgFileParts> fileParts_;
  OdDgSummaryInformation summary_;
  OdDgDocumentSummaryInformation documentSummary_;
  OdStaticRxObject<OdDgUnitsFormatter> unitsFormatter_;
  OdString fileName_;
  int fileVersion_ = 8;
  OdDgn8FileController* fileController_ = nullptr;

  OdSmartPtr<OdDgHostAppServices> services_;
  OdDgTransactions transactions_{*this};
  OdDgReactorList<OdSmartPtr<OdDgDatabaseReactor>> reactors_;
  bool quiet_ = false;
};
using OdDgDatabasePtr = OdSmartPtr<OdDgDatabase>;

// For work that is no change of the design, such as fitting loaded elements together: no undo, no
// notification.
class OdDgQuietChanges {
 public:
  explicit OdDgQuietChanges(OdDgDatabase* database)
      : database_(database), before_(database && database->quiet_) {
    if (database) database->quiet_ = true;
  }
  ~OdDgQuietChanges() {
    if (database_) database_->quiet_ = before_;
  }
  OdDgQuietChanges(const OdDgQuietChanges&) = delete;

 private:
  OdDgDatabase* database_;
  bool before_;
};
