// One drawing: its objects by handle, its tables, its header variables.
#pragma once

#include <unordered_map>

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbHeader.h"
#include "kit/database/OdDbObject.h"
#include "kit/runtime/OdStreamBuf.h"

class OdDbBlockTableRecord;
class OdDbHostAppServices;
class OdDbDictionary;
class OdDbSymbolTable;
class OdDbSymbolTableRecord;

// A class of a drawing's class section: objects of such classes are written under these names even
// when this program doesn't know them.
struct OdDbClassEntry {
  int number = 0;  // 500 and above
  OdString dxfName, cppName, appName;
  int proxyFlags = 0;
  int instances = 0;
  bool wasProxy = false;
  bool isEntity = false;
  int dwgVersion = 0, maintenanceVersion = 0;
};

// The drawing's properties as a person enters them.
struct OdDbSummaryInfo {
  OdString title, subject, author, keywords, comments, lastSavedBy, revisionNumber, hyperlinkBase;
  std::vector<std::pair<OdString, OdString>> custom;
};

class OdDbDatabase : public OdRxObject {
  ODRX_DECLARE(OdDbDatabase, OdRxObject)
  OdDbDatabase() = default;  // empty: no table, no object
  OdDbDatabase(const OdDbDatabase&) = delete;
  ~OdDbDatabase() override;

  enum Measurement { kEnglish = 0, kMetric = 1 };
  // With the tables, layer "0", the three line types, the Standard styles, model space and one
  // paper space with their layouts.
  static OdSmartPtr<OdDbDatabase> create(Measurement measurement = kMetric);
  // Adds of that what is missing; readers call it last, so that every drawing has it.
  void initialize(Measurement measurement = kMetric);

  // --- objects
  // The id of a handle; null when nothing was ever known under it, unless it is to be made. Making
  // one moves the handle seed beyond it.
  OdDbObjectId getOdDbObjectId(OdDbHandle handle, bool create = false);
  // Takes a free-standing object in. 0 is the next free handle; eHandleInUse for a taken one.
  OdDbObjectId addObject(const OdDbObjectPtr& object, OdDbObjectId owner, OdDbHandle handle = 0);
  // Takes an object out again, with its parts; whoever holds it holds a free-standing object then.
  void removeObject(OdDbObjectId id);
  OdDbHandle handseed() const { return seed_; }  // above every handle
  void setHandseed(OdDbHandle seed) { seed_ = std::max(seed_, seed); }
  // For a reader that learns only at the end how high the handles of its file are: objects that are
  // added without one between the two calls get theirs at the second, above all others.
  void numberLater() { numbersLater_ = true; }
  void numberNow();
  // Every object that is there, erased ones too, by handle.
  std::vector<OdDbObjectId> allObjects() const;
  // Of the class or a derived one, now or before: spares those who look for rare ones the way past
  // all entities.
  bool hadAny(const OdRxClass* type) const;

  // --- tables and the objects that a drawing has one of
  OdDbObjectId tableId(OdDbFields::Table table) const { return tables_[table]; }
  OdDbSymbolTable* table(OdDbFields::Table table) const;
  // The record of that name, made when missing: files refer to names that they don't define.
  OdDbObjectId recordNamed(OdDbFields::Table table, const OdString& name);
  OdDbObjectId getBlockTableId() const { return tables_[OdDbFields::kBlocks]; }
  OdDbObjectId getLayerTableId() const { return tables_[OdDbFields::kLayers]; }

  OdDbObjectId getModelSpaceId() const;
  OdDbObjectId getPaperSpaceId() const;  // of the current layout
  OdDbObjectId getLayerZeroId() const;
  OdDbObjectId getLinetypeByLayerId() const;
  OdDbObjectId getLinetypeByBlockId() const;
  OdDbObjectId getLinetypeContinuousId() const;
  OdDbObjectId getTextStyleStandardId() const;
  OdDbObjectId getDimStyleStandardId() const;
  OdDbObjectId getPlotStyleNormalId() const;
  OdDbObjectId getRegisteredApp(const OdString& name);  // registers it when it isn't

  OdDbObjectId getNamedObjectsDictionaryId() const { return namedObjects_; }
  OdDbDictionary* namedObjectsDictionary() const;
  // A dictionary below the named objects dictionary, made when missing ("ACAD_LAYOUT",
  // "ACAD_GROUP").
  OdDbDictionary* dictionaryNamed(const OdString& name);

  // --- layouts
  // A new sheet with a block of its own; eDuplicateRecordName for a name that is taken.
  OdDbObjectId createLayout(const OdString& name);
  void renameLayout(OdDbObjectId layout, const OdString& name);  // likewise
  // Shows a sheet, or the model. The block of the sheet shown last is the one that is called
  // "*Paper_Space".
  void setCurrentLayout(OdDbObjectId layout);

  // --- header variables: db->header().LTSCALE, db->set(&OdDbHeader::LTSCALE, 2.0)
  const OdDbHeader& header() const { return header_; }
  // Raises eOutOfRange naming the variable when the value is outside its range.
  template <class T, class Base>
  void set(T Base::*variable, const std::common_type_t<T>& value) {
    const T OdDbHeader::*member = variable;
    setChecked(const_cast<T OdDbHeader::*>(member), value);
  }
  // For the readers, which take what a file holds.
  OdDbHeader& rawHeader() { return header_; }

  // --- what the program offers to the drawing; the stock services unless it is told others
  OdDbHostAppServices& appServices() const;
  void setAppServices(OdDbHostAppServices* services) { services_ = services; }

  // --- the file
  // The release that was read; the newest for a database that was never read from a drawing file.
  OdDb::DwgVersion originalVersion() const { return version_; }
  void setOriginalVersion(OdDb::DwgVersion version) { version_ = version; }
  OdCodePageId codePage() const { return codePage_; }  // DWGCODEPAGE
  void setCodePage(OdCodePageId codePage) { codePage_ = codePage; }

  OdDbSummaryInfo summaryInfo;
  std::vector<OdDbClassEntry> classes;  // as read; writers renew what they know better
  OdBinaryData thumbnail;
  // What was lost or mended while reading or writing, for the person who opens the drawing.
  std::vector<OdString> messages;

  // Reads what the stream holds, whose first bytes tell the format: eUnknownFileType when none
  // fits, eEncryptingError for an encrypted file. The database must be new and empty. Recovery
  // takes what is sound of a damaged file and leaves messages about the rest. A code page holds in
  // place of those that the file states.
  void readFile(OdStreamBuf* stream, bool recover = false,
                OdCodePageId codePage = kCodePageUndefined);
  // Raises when the release can't be written in this format; never writes another one.
  void writeFile(OdStreamBuf* stream, OdDb::SaveType type, OdDb::DwgVersion version,
                 bool withThumbnail = false);

  // For the readers.
  OdCodePageId codePageFor(OdCodePageId stated) const {
    return forcedCodePage_ ? forcedCodePage_ : stated;
  }
  void setTableId(OdDbFields::Table table, OdDbObjectId id) { tables_[table] = id; }
  void setNamedObjectsDictionaryId(OdDbObjectId id) { namedObjects_ = id; }
  // Once all objects are there: lets each complete itself.
  void completeObjects();
  OdDbSymbolTable* createTable(OdDbFields::Table table, OdDbHandle handle = 0);

 private:
  OdDbHandle freeHandle();
  OdDbObjectId unnumberedId();
  void addUsualObjects();
  void drawMissingDimensions();
  // A record that every drawing has, remembered because entities ask for it one after the other.
  OdDbObjectId lastingRecord(OdDbObjectId& known, OdDbFields::Table table, const char* name) const;
  OdString freePaperSpaceName() const;
  template <class T>
  void setChecked(T OdDbHeader::*member, const T& value) {
    if constexpr (std::is_arithmetic_v<T>)
      for (const OdDbHeaderVar& v : odDbHeaderVars())
        if (auto* m = std::get_if<T OdDbHeader::*>(&v.member); m && *m == member)
          v.checkRange(double(value));
    header_.*member = value;
  }

  // Handles lie close together, so stubs are kept in pages; their addresses never change.
  static constexpr OdDbHandle kPageSize = 32;
  struct Page {
    OdDbStub stubs[kPageSize];
  };
  mutable OdDbObjectId modelSpace_, paperSpace_, layerZero_, byLayer_, byBlock_, standardStyle_;
  std::vector<const OdRxClass*> types_;  // of the objects that were ever added
  std::unordered_map<OdDbHandle, std::unique_ptr<Page>> pages_;
  // The ids of objects without a handle have numbers from here on, where no handle leads to.
  static constexpr OdDbHandle kUnnumbered = ~OdDbHandle(0) / 2;
  OdDbHandle unnumbered_ = 0;
  bool numbersLater_ = false;
  OdDbHandle seed_ = 1;
  OdDbHandle lowestGap_ = 1;
  OdDbObjectId tables_[OdDbFields::kTableCount];
  OdDbObjectId namedObjects_;
  OdDbHeader header_;
  OdDb::DwgVersion version_ = OdDb::kNewest;
  OdCodePageId codePage_ = kCodePage1252, forcedCodePage_ = kCodePageUndefined;
  OdDbHostAppServices* services_ = nullptr;
};
using OdDbDatabasePtr = OdSmartPtr<OdDbDatabase>;

// A file format that databases are read from and written to. Each format's library adds its own in
// its start-up function.
struct OdDbFileFormat {
  OdDb::SaveType type;
  bool (*recognizes)(OdByteReader start);
  void (*read)(OdDbDatabase&, OdStreamBuf*, bool recover);
  void (*write)(OdDbDatabase&, OdStreamBuf*, OdDb::DwgVersion, bool withThumbnail);
};
void odDbAddFileFormat(const OdDbFileFormat& format);

// Registers all classes of drawings; repeatable. Undone by odDbUninitialize.
void odDbInitialize();
void odDbUninitialize();

// The class whose objects a DXF file calls so ("CIRCLE"); null when unknown.
OdRxClass* odDbClassOfDxfName(const OdString& dxfName);
