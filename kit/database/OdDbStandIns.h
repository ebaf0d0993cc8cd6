// Counts the entities that a file gets under another class than their own, for its writer to tell.
#pragma once

#include <map>

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbEntity.h"

class OdDbStandIns {
 public:
  void note(const OdDbObject& object, const OdRxClass* savedAs) {
    if (savedAs != object.isA() && object.isKindOf(OdDbEntity::rxClass()))
      ++counts_[object.isA()->dxfName + " saved as " + savedAs->dxfName];
  }
  // "2 REGION saved as CIRCLE"
  void report(OdDbDatabase& database) const {
    for (const auto& [text, count] : counts_)
      database.messages.push_back(QString::number(count) + ' ' + text);
  }

 private:
  std::map<OdString, int> counts_;
};
