#include "host/document/REntity.h"

void REntityData::copyAttributesFrom(const REntityData& other) {
  layerId_ = other.layerId_;
  blockId_ = other.blockId_;
  linetypeId_ = other.linetypeId_;
  linetypeScale_ = other.linetypeScale_;
  lineweight_ = other.lineweight_;
  color_ = other.color_;
}
