// The options of one import.
#pragma once

#include "dwfimport/DwfImport.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/runtime/OdRxDictionary.h"
#include "kit/runtime/OdStreamBuf.h"

namespace TD_DWF_IMPORT {

class DwfProperties : public OdRxDispatchImpl {
 public:
  OdString dwfPath, password;
  double paperWidth = 297, paperHeight = 210;  // millimetres, for files that state no paper
  OdDbDatabasePtr database;                    // the one to fill
  int32_t background = -1;                     // out: 0x00BBGGRR
  // Colour indices of the file stay as they are where they mean the same colour in a drawing.
  bool preserveColorIndices = true;
  int32_t layoutNumber = -1;  // of the one sheet to import, from 0; -1: all
  bool importW3d = true;
  OdStreamBufPtr stream;  // read in place of the path
  bool useStableImageNames = true;
  bool processGradients = true;
  OdSmartPtr<DwfPalette> dwgPalette;

  const OdRxPropertyMap& propertyMap() const override;
};

}  // namespace TD_DWF_IMPORT
