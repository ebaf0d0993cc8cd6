#include "host/document/RTransaction.h"

#include "host/document/RDocument.h"
#include "host/document/REntity.h"

void RTransaction::addObject(const QSharedPointer<RObject>& object, bool useCurrentAttributes,
                             bool forceNew) {
  if (useCurrentAttributes && RObject::isEntity(object->getType())) {
    REntityData& data = static_cast<REntity&>(*object).getData();
    if (data.getLayerId() == RObject::INVALID_ID) data.setLayerId(document_->getCurrentLayerId());
    if (data.getBlockId() == RObject::INVALID_ID)
      data.setBlockId(document_->getModelSpaceBlockId());
  }
  document_->getStorage().saveObject(object, forceNew);
}

void RAddObjectsOperation::addObject(const QSharedPointer<RObject>& object,
                                     bool useCurrentAttributes, bool forceNew) {
  items_.append({object, useCurrentAttributes, forceNew});
}

RTransaction RAddObjectsOperation::apply(RDocument& document) const {
  RTransaction transaction(document);
  for (const Item& item : items_) {
    transaction.addObject(item.object, item.useCurrentAttributes, item.forceNew);
  }
  return transaction;
}
