// Formatted texts as simple ones.
#pragma once

#include "host/entities/RTextEntity.h"

class RDwgTextProxy : public RTextProxy {
 public:
  // One text for each run of a single format, where that run was drawn.
  QList<RTextBasedData> getSimpleTextBlocks(const RTextBasedData& text) override;
};
