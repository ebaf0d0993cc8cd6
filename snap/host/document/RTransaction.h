// Changes of a document.
#pragma once

#include <QList>
#include <QSharedPointer>

#include "host/document/RObject.h"

class RDocument;

// Each object is stored at once. useCurrentAttributes: a new entity without a layer goes to the
// current one. forceNew: even an object with an id is stored as a new one.
class RTransaction {
 public:
  explicit RTransaction(RDocument& document) : document_(&document) {}
  void addObject(const QSharedPointer<RObject>& object, bool useCurrentAttributes = true,
                 bool forceNew = false);

 private:
  RDocument* document_;
};

// Objects collected to be added or changed together.
class RAddObjectsOperation {
 public:
  void addObject(const QSharedPointer<RObject>& object, bool useCurrentAttributes = true,
                 bool forceNew = false);
  RTransaction apply(RDocument& document) const;

 private:
  struct Item {
    QSharedPointer<RObject> object;
    bool useCurrentAttributes, forceNew;
  };
  QList<Item> items_;
};

class RModifyObjectsOperation : public RAddObjectsOperation {};
