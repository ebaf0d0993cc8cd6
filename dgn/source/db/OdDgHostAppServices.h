// What design files need from the program that opens them.
#pragma once

#include "dgn/source/db/OdDgDatabase.h"
#include "kit/runtime/OdDbHostAppServices.h"

class OdDgHostAppServices : public OdDbBaseHostAppServices {
  ODRX_DECLARE(OdDgHostAppServices, OdDbBaseHostAppServices)
  OdString defaultFontName = "CHAR_FAST_FONT";
  OdString defaultResourceFile = "ustation.rsc";
  QStringList symbolResourceFiles;  // with fonts and line styles
  QStringList imageFolders, materialPaletteFolders, materialAssignmentFolders;
  QStringList materialPalettes;  // for designs that assign no materials
  OdString colorTableFile;       // for designs without a colour table
  int surfaceRuleLines = 10;     // of surfaces that don't tell
  bool openReferences = true;
  bool remapColors = true;  // of elements that are copied into another design
  bool viewDependentWireframe = false;  // solids are shown by their edges, as each view sees them
  bool showActiveLevel = false;  // even when it is switched off
  bool moveTags = true;          // with the elements that they belong to

  // What a design refers to is only looked for beside it.
  OdString findFile(const OdString& fileName, OdRxObject* database = nullptr,
                    FindFileHint hint = kDefault) override;

  OdDgDatabasePtr createDatabase();  // without any content
  OdDgDatabasePtr readFile(const OdString& path);
};
