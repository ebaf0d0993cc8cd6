// The options of one import.
#pragma once

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgnimport/OdDgnImportLineStyle.h"
#include "dgnimport/OdDgnImportLineWeightsMap.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdRxDictionary.h"

namespace TD_DGN_IMPORT {

class DgnProperties : public OdRxDispatchImpl {
 public:
  OdString dgnPath;
  OdDbDatabasePtr database;  // the drawing to fill; afterwards the one that was filled
  OdSmartPtr<OdDbHostAppServices> services;
  OdSmartPtr<OdDgHostAppServices> dgnServices;  // that read the file
  OdArray<OdString> symbolResourceFiles;        // in place of those of the services

  // --- what is imported
  bool importActiveModelToModelSpace = true;  // else the first one that is no sheet
  bool importPaperSpaceModels = true;
  // Whose settings decide what is seen: 0 to 7, else the first open view.
  int8_t importViewIndex = -1;
  bool dontImportInvisibleElements = false;

  // --- and as what
  enum XRefImportMode { kLeftOut = 0, kAsDrawings = 1, kAsBlocks = 2, kAsUnderlays = 3 };
  int8_t xRefImportMode = kAsBlocks;
  bool explodeTextNodes = false;
  // Closed elements: 0 as their outline, 1 as regions, 2 (shapes alone) as they are drawn.
  int8_t ellipse3dImportMode = 0, ellipse2dImportMode = 0;
  int8_t shape3dImportMode = 1, shape2dImportMode = 0;
  int8_t closedBSplineCurve3dImportMode = 1, closedBSplineCurve2dImportMode = 0;
  bool convertDgnColorIndicesToTrueColors = false;
  bool convertEmptyDataFieldsToSpaces = true;
  bool recomputeDimensionsAfterImport = false;
  bool breakDimensionAssociation = false;
  bool eraseUnusedResources = false;
  OdString
      shxFontsPath;  // where resource fonts go as shape fonts; else to the services' font folder
  OdSmartPtr<OdDgnImportLineWeightsMap> lineWeightsMap = odNew<OdDgnImportLineWeightsMap>();
  OdSmartPtr<OdDgnImportLineStyle> lineStyleImporter = odNew<OdDgnImportLineStyle>();

  const OdRxPropertyMap& propertyMap() const override;
};

}  // namespace TD_DGN_IMPORT
