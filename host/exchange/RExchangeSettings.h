// What the user has set for opening and for saving drawings: a row for each setting. It is read
// once, when the work begins:
//
//   settings_ = RSettings::read<RImportSettings>();
#pragma once

#include "host/core/RSettings.h"

struct RImportSettings {
  bool flat = false;                             // all z become 0
  int codePage = -1;                             // of the texts; else the drawing's own
  bool drawnDimensions = false;                  // also as blocks
  bool showFrozen = false, freezeHidden = true;  // layers
  template <class Row>
  void rows(Row&& row) {
    row("DxfDwg/ImportFlat", flat);
    row("DxfDwg/ImportCodePage", codePage);
    row("DxfDwg/ImportRecomputedDimBlocks", drawnDimensions);
    row("LayerListZor/ShowFrozen", showFrozen);
    row("LayerListZor/FreezeLayer", freezeHidden);
  }
  bool customProperties = RSettings::isXDataEnabled();
  QString applicationId = RSettings::getAppId();
};

struct RExportSettings {
  int codePage = -1;  // of the texts; 46: the one that is in use; else the one with their letters
  template <class Row>
  void rows(Row&& row) {
    row("DxfDwg/ExportCodePage", codePage);
  }
  bool customProperties = RSettings::isXDataEnabled();
  QString applicationId = RSettings::getAppId();
};
