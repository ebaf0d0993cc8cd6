// Puts converted entities where they belong, with the properties that hold in the stream.
#pragma once

#include <map>

#include "kit/database/OdDbEntity.h"
#include "kit/dwf/W2dFile.h"

class OdDbBlockTableRecord;
class OdDbGroup;
class OdDbLayout;
class OdDbSymbolTable;

namespace TD_DWF_IMPORT {

class DwfPageMapper;
class DwfPalette;

class DwfEntityWriter {
 public:
  explicit DwfEntityWriter(const DwfPageMapper& page) : page_(page) {}
  void setDatabase(OdDbDatabase* database) { database_ = database; }
  void setColorRules(bool preserveColorIndices, const DwfPalette* palette);

  // Shows the layout; its block takes all that follows.
  void setCurrentLayout(OdDbObjectId layout);
  void setCurrentBlock(OdDbObjectId block) { block_ = block; }
  OdDbLayout& currentLayout() const;
  OdDbBlockTableRecord& currentBlock() const;

  // Black is the colour that shows on any background, but for what lies on a white fill.
  void setOnWhite(bool isOnWhite) { isOnWhite_ = isOnWhite; }
  // Appends the entity and gives it what the rendition says.
  void setEntityProperties(OdDbEntity& entity, const WT_Rendition& rendition,
                           OdDbObjectId linetype);

  // Layers and nodes go by number; the numbers belong to one stream.
  void setCurrentLayer(const WT_Layer& layer);
  void setCurrentNode(int32_t number, const OdString& name);
  void startStream();  // in the layout's own block, outside of any viewport

 private:
  OdCmColor colorOf(const WT_Rendition& rendition) const;

  const DwfPageMapper& page_;
  OdDbDatabase* database_ = nullptr;
  OdDbObjectId layout_, block_, group_;
  std::map<int32_t, OdDbObjectId> layers_, groups_;
  bool preserveColorIndices_ = true, isOnWhite_ = false;
  std::map<uint32_t, int> palette_;  // red in the low byte, as DwfPalette has it
};

// The nearest line weight, in hundredths of a millimetre.
int lineWeightFromRendition(const WT_Rendition& rendition, const DwfPageMapper& page);

// Between colours with blue in the low byte and those with red there; drops the fourth byte.
int32_t swapRedBlue(uint32_t color);

// The prefix with the first number from the counter on that makes a new name.
OdString uniqueSymbolName(const OdString& prefix, const OdDbSymbolTable& table, int& counter);

}  // namespace TD_DWF_IMPORT
