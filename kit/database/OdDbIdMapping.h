// Copies entities from one drawing into another, with all that they need: layers, line types,
// styles, blocks, image definitions.
//
//   OdDbIdMapping mapping(drawing, "plan$0$");
//   mapping.cloneEntities(other.getModelSpaceId().get<OdDbBlockTableRecord>()->entities(), block);
#pragma once

#include <unordered_map>

#include "kit/database/OdDbBlockTableRecord.h"

class OdDbDictionary;

class OdDbIdMapping {
 public:
  // Named things get the prefix, but for those that all drawings have. One whose name the
  // destination has already is not copied: the destination's stands for it.
  explicit OdDbIdMapping(OdDbDatabase& destination, const OdString& namePrefix = {})
      : destination_(destination), prefix_(namePrefix) {}

  // Entities that can't be copied are left out, and told in the destination's messages.
  void cloneEntities(const std::vector<OdDbObjectId>& entities, OdDbBlockTableRecord& into);

 private:
  void cloneList(const std::vector<OdDbObjectId>& entities, OdDbBlockTableRecord& into);
  OdDbObjectId translate(OdDbObjectId id);  // copies it when that is needed
  OdDbObjectId cloneRecord(OdDbSymbolTableRecord& record, const OdDbSymbolTable& table);
  OdDbObjectId cloneEntry(OdDbObject& entry, const OdDbDictionary& dictionary,
                          const OdString& dictionaryName);
  OdDbObjectId reserve(OdDbObjectId source);
  OdDbObjectPtr copyOf(OdDbObject& object);
  void translateLooks(const OdDbEntity& from, OdDbEntity& to);

  OdDbDatabase& destination_;
  const OdString prefix_;
  std::unordered_map<OdDbObjectId, OdDbObjectId> ids_;
  std::vector<OdDbObjectId> unfilledBlocks_;  // of the source
  int depth_ = 0;
};
