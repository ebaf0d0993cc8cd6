// What design files need from the program that opens them.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/runtime/OdDbHostAppServices.h"

class OdBigFont;
class OdDgLineStyleDefRscMap;
class OdDgRscFontMap;

class OdDgHostAppServices : public OdDbBaseHostAppServices {
  ODRX_DECLARE(OdDgHostAppServices, OdDbBaseHostAppServices)
  // --- settings. A list is answered behind the one that is given.
#define ODDG_SETTING(Type, Name, usual)              \
 private:                                            \
  Type Name##_ = usual;                              \
                                                     \
 public:                                             \
  virtual Type get##Name() const { return Name##_; } \
  virtual void set##Name(const Type& value) { Name##_ = value; }
#define ODDG_LIST_SETTING(Name)                                                                    \
 private:                                                                                          \
  QStringList Name##_;                                                                             \
                                                                                                   \
 public:                                                                                           \
  virtual QStringList get##Name(const QStringList& before = {}) const { return before + Name##_; } \
  virtual void set##Name(const QStringList& list) { Name##_ = list; }
  ODDG_SETTING(OdString, DefaultFontName, "CHAR_FAST_FONT")
  ODDG_SETTING(OdString, DefaultResourceFile, "ustation.rsc")
  ODDG_LIST_SETTING(SymbolResourceFiles)    // with fonts and line styles
  ODDG_LIST_SETTING(TextureFolders)         // with the pictures of materials
  ODDG_LIST_SETTING(FurtherTextureFolders)  // where else to look for them
  ODDG_LIST_SETTING(MaterialPaletteFolders)
  ODDG_LIST_SETTING(MaterialAssignmentFolders)
  ODDG_LIST_SETTING(DefaultMaterialPalettes)    // of designs that assign no materials
  ODDG_SETTING(OdString, ColorTableFile, {})    // for designs without a colour table
  ODDG_SETTING(int, SurfaceRuleLines, 10)       // of surfaces that don't tell
  ODDG_SETTING(bool, ReferenceFlag, true)       // the files of references are opened
  ODDG_SETTING(bool, ColorRemapFlag, true)      // copies in another design get the nearest colours
  ODDG_SETTING(bool, SolidDrawingFlag, false)   // by their edges, as each view sees them
  ODDG_SETTING(bool, VisibilityFlag, false)     // the active level is shown even when it is off
  ODDG_SETTING(bool, TagAssociationFlag, true)  // tags move with their elements

  // For programs that read them; nothing here does.
  ODDG_SETTING(int, IntegerSetting1, 180)
  ODDG_SETTING(int, IntegerSetting2, 88)
  ODDG_SETTING(uint16_t, ShortSetting1, 3)
  ODDG_SETTING(uint16_t, ShortSetting2, 5)
  ODDG_SETTING(uint16_t, ShortSetting3, 2)
  ODDG_SETTING(uint16_t, ShortSetting4, 119)
  ODDG_SETTING(uint16_t, ShortSetting5, 4)
  ODDG_SETTING(uint16_t, ShortSetting6, 100)
  ODDG_SETTING(OdString, StringSetting, {})
  ODDG_SETTING(bool, Flag3, true)
#undef ODDG_SETTING
#undef ODDG_LIST_SETTING

  virtual OdString getSubstituteFontName() const { return getDefaultFontName(); }
  OdString getPreferableFont(const OdString&, FontType) override { return getSubstituteFontName(); }
  virtual void releaseProgressMeter(OdDbHostAppProgressMeter&) {}

  static OdString getProductName() { return "Kelmo"; }
  static OdString getCompanyName() { return "Kelmo"; }
  static OdString getVersionText() { return "4.03"; }
  static int getMajorVersion() { return 4; }
  static int getMinorVersion() { return 3; }
  static int getReleaseNumber() { return 3; }

  // As given, or by its bare name: in the current folder, in those of the environment variable
  // "VUR_DG", beside the database's file and where the platform looks. What a design refers to is
  // looked for beside it in place of all these.
  OdString findFile(const OdString& fileName, OdRxObject* database = nullptr,
                    FindFileHint hint = kDefault) override;

  enum Message { kSaving = 856, kAuditing = 857, kLoading = 858 };
  // With its arguments put in, as odFormat does. Lower numbers are those of the platform.
  static OdString getMessageText(int code, ...);

  enum Content { kEmpty = 0, k3dDesign = 1, k2dDesign = 2 };
  // Of the databases made here, which raises eNotThatKindOfClass for a class of something else.
  virtual OdRxClass* databaseClass() const { return OdDgDatabase::rxClass(); }
  OdDgDatabasePtr createDatabase(Content content = kEmpty);
  OdDgDatabasePtr readFile(const OdString& path, OdDgOpenMode mode = kOdDgForRead);
  bool readThumbnail(const OdString& path, std::vector<uint8_t>& bitmap) const {
    return readDgnFileThumbnail(path, bitmap);
  }

  // A device of the first graphics module that the host has; null when it has none, and when the
  // flags 2 and 4 are both set. eNotThatKindOfClass for a module of that name which is something
  // else.
  virtual OdSmartPtr<OdGsDevice> loadGsModule(OdRxObject* view = nullptr,
                                              OdRxObject* database = nullptr, uint32_t flags = 0);

  // The line styles of the symbol resource files: read when somebody asks, and kept until they are
  // released.
  const OdDgLineStyleDefRscMap& createRscLineStyleMap();
  bool hasRscLineStyleMap() const { return bool(lineStyleResources_); }
  void releaseSymbolResources() { lineStyleResources_ = nullptr; }
  // Likewise their fonts, and those of the default resource file.
  OdDgRscFontMap& createRscFontMap();
  bool hasRscFontMap() const { return bool(fontResources_); }
  void releaseRscFontMap() { fontResources_ = nullptr; }
  // Read once; null for one that isn't there, or whose code page is unknown.
  std::shared_ptr<const OdBigFont> getBigFont(const OdString& name, OdDgDatabase& database);

 private:
  std::shared_ptr<const OdDgLineStyleDefRscMap> lineStyleResources_;
  std::shared_ptr<OdDgRscFontMap> fontResources_;
  std::map<OdString, std::shared_ptr<const OdBigFont>> bigFonts_;  // by their paths
};
