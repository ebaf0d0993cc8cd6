// Of what a design or a DWF file shows of others, views hold copies where it is cut or tilted
// (RDwgBlockViews). The blocks behind them are often whole buildings, with views of their own.
#include "host/document/RBlock.h"
#include "host/entities/RBlockReferenceEntity.h"
#include "host/entities/RDimensionEntity.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "plugin/RDwgImporter.h"
#include "plugin/entities/RDwgBlockViews.h"

namespace {

// The block that an entity shows, or INVALID_ID.
RObject::Id blockShownBy(const REntity& entity, const RDocument& document) {
  if (const auto* reference = dynamic_cast<const RBlockReferenceEntity*>(&entity))
    return reference->getData().getReferencedBlockId();
  if (const auto* leader = dynamic_cast<const RLeaderEntity*>(&entity))
    return leader->getData().getDimLeaderBlockId();
  if (const auto* dimension = dynamic_cast<const RDimensionEntity*>(&entity))
    return document.getBlockId(dimension->getData().getDimBlockName());
  return RObject::INVALID_ID;
}

}  // namespace

// Deletes those to which nothing leads.
void RDwgImporter::removeUnseenBlocks(OdDbDatabase& database) {
  const RDocument& document = getDocument();
  QSet<RObject::Id> unseen = blockViews_->all();
  for (const OdDbHandle handle : found_.borrowedBlocks)
    if (const auto* block = database.getOdDbObjectId(handle).get<OdDbBlockTableRecord>())
      unseen.insert(document.getBlockId(blockName(*block)));
  unseen.remove(document.getBlockId(document.getVariable("$DIMBLK").toString()));
  if (unseen.isEmpty()) return;

  std::vector<RObject::Id> seen;
  for (const RObject::Id block : document.queryAllBlocks())
    if (!unseen.contains(block)) seen.push_back(block);
  while (!seen.empty()) {
    const RObject::Id block = seen.back();
    seen.pop_back();
    for (const RObject::Id id : document.queryBlockEntities(block)) {
      const RObject::Id shown = blockShownBy(*document.queryEntityDirect(id), document);
      if (unseen.remove(shown)) seen.push_back(shown);
    }
  }
  for (const RObject::Id block : unseen) {
    const QSharedPointer<RObject> deleted = document.getStorage().getObject(block);
    if (!deleted) continue;
    deleted->setUndone(true);
    for (const RObject::Id id : document.queryBlockEntities(block))
      document.queryEntityDirect(id)->setUndone(true);
  }
}
