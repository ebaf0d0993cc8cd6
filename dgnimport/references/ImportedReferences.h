// What an import remembers of references, so that each file is read once and what looks the same is
// converted once.
#pragma once

#include <map>
#include <optional>
#include <set>

#include "kit/database/OdDbDatabase.h"
#include "kit/graphics/OdGiDrawable.h"

namespace TD_DGN_IMPORT {

// The settings of a reference that the elements of a model or a cell depend on.
struct SettingsInUse {
  std::map<uint32_t, bool> levels;  // by entry id: whether one of them takes the level's line style
  std::set<OdGiId> definitions;     // of shared cells
  bool hasLineStyles = false;
  uint32_t switches = 0;  // of views
};

struct ImportedReferences {
  std::map<OdGiId, OdString> modelKeys;
  std::map<OdGiId, SettingsInUse> uses;  // by the model or the shared cell definition
  std::map<OdString, size_t> looks;      // their numbers, by their descriptions
  // By the attachments that lead to them, and the part that is shown.
  std::map<std::pair<std::vector<OdGiId>, std::optional<int64_t>>, size_t> looksByPath;
  std::map<size_t, OdDbObjectId> blocks;  // by the look
  struct CellBlock {
    OdDbObjectId block;
    OdDbObjectId owner;  // the block for which it was made
  };
  std::map<std::pair<OdGiId, OdString>, CellBlock> cellBlocks;  // by the cell and its look
  std::map<std::pair<OdGiId, OdString>, OdDbObjectId> layers;   // by the level and its look
  std::set<OdGiId> arrivedModels;

  std::map<OdString, OdDbDatabasePtr> drawings;  // by path; null: it can't be read
  std::map<std::pair<OdString, OdString>, OdDbObjectId> layoutBlocks;  // by path and name
  std::map<OdString, OdString> designsOfDrawings;                      // the paths of both
};

}  // namespace TD_DGN_IMPORT
