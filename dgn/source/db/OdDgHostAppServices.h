// What design files need from the program that opens them.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/runtime/OdDbHostAppServices.h"

class OdDgLineStyleDefRscMap;
class OdDgRscFontMap;

class OdDgHostAppServices : public OdDbBaseHostAppServices {
  ODRX_DECLARE(OdDgHostAppServices, OdDbBaseHostAppServices)
  OdString defaultFontName = "CHAR_FAST_FONT";
  OdString defaultResourceFile = "ustation.rsc";
  QStringList symbolResourceFiles;  // with fonts and line styles
  QStringList imageFolders;  // for the pictures of materials, and where else to look for them
  QStringList fallbackImageFolders;
  QStringList materialPaletteFolders, materialAssignmentFolders;
  QStringList materialPalettes;  // for designs that assign no materials
  OdString colorTableFile;       // for designs without a colour table
  int surfaceRuleLines = 10;     // of surfaces that don't tell
  bool openReferences = true;
  bool remapColors = true;              // of elements that are copied into another design
  bool viewDependentWireframe = false;  // solids are shown by their edges, as each view sees them
  bool showActiveLevel = false;         // even when it is switched off
  bool moveTags = true;                 // with the elements that they belong to

  // For programs that read them; nothing here does.
  int integerSettings[2] = {180, 88};
  uint16_t shortSettings[6] = {3, 5, 2, 119, 4, 100};
  OdString stringSetting;
  bool flag3 = true;

  static OdString getProductName() { return "Kelmo"; }
  static OdString getCompanyName() { return "Kelmo"; }
  static OdString getVersionText() { return "4.03"; }

  // As given, in the folders of the environment variable "VUR_DG", beside the database's file and
  // where the platform looks. What a design refers to is only looked for beside it.
  OdString findFile(const OdString& fileName, OdRxObject* database = nullptr,
                    FindFileHint hint = kDefault) override;

  enum Message { kSaving = 856, kAuditing = 857, kLoading = 858 };
  // With its arguments put in, as odFormat does. Lower numbers are those of the platform.
  static OdString getMessageText(int code, ...);

  enum Content { kEmpty = 0, k3dDesign = 1, k2dDesign = 2 };
  // Of the databases that are made here; 63 there for a class of something else.
  virtual OdRxClass* databaseClass() const { return OdDgDatabase::rxClass(); }
  OdDgDatabasePtr createDatabase(Content content = kEmpty);
  OdDgDatabasePtr readFile(const OdString& path);

  // A device of the first graphics module that the host has; null when it has none, and when the
  // flags 2 and 4 are both set. eNotThatKindOfClass for a module of that name which is something
  // else.
  virtual OdSmartPtr<OdGsDevice> loadGsModule(OdRxObject* view = nullptr,
                                              OdRxObject* database = nullptr, uint32_t flags = 0);

  // The line styles of the symbol resource files: read when somebody asks, and kept until they are
  // released.
  const OdDgLineStyleDefRscMap& createRscLineStyleMap();
  bool hasRscLineStyleMap() const { return bool(lineStyleResources_); }
  void releaseRscLineStyleMap() { lineStyleResources_ = nullptr; }
  // Likewise their fonts, and those of the default resource file.
  OdDgRscFontMap& createRscFontMap();
  bool hasRscFontMap() const { return bool(fontResources_); }
  void releaseRscFontMap() { fontResources_ = nullptr; }

 private:
  std::shared_ptr<const OdDgLineStyleDefRscMap> lineStyleResources_;
  std::shared_ptr<OdDgRscFontMap> fontResources_;
};
