// A recording of how an element was drawn, step by step. Elements without a class are imported from
// it.
#pragma once

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"
#include "dgn/source/xattributes/cache/OdDgGeometryCacheAction.h"

class OdDgGeometryCacheXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgGeometryCacheXAttribute, OdDgXAttribute, 0x57180000)
  ODDG_PLAIN(uint16_t, HeaderWord, headerWord_)
  // Places beyond the end hold null and can't be changed; null actions aren't written.
  size_t getActionCount() const { return actions_.size(); }
  OdDgGeometryCacheActionPtr getAction(size_t index) const { return actions_.getAt(index); }
  void setAction(size_t index, OdDgGeometryCacheAction* action) { actions_.setAt(index, action); }
  void addAction(OdDgGeometryCacheAction* action) { actions_.emplace_back(action); }
  void deleteAction(size_t index) { actions_.removeAt(index); }

  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;

 private:
  uint16_t headerWord_ = 0;
  OdDgValueList<OdDgGeometryCacheActionPtr> actions_;
  std::vector<uint8_t> tail_;  // from a record of an impossible size on; carried
};
