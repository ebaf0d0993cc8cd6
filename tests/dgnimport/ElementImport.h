// A design of single elements, and the kinds of entities that they become.
#pragma once

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "tests/dgnimport/DgnImported.h"

class ElementImport : public DgnImport {
 protected:
  template <class T>
  OdSmartPtr<T> add() {
    const auto e = odNew<T>();
    e->setLevelEntryId(kDgDefaultLevel);
    model->addElement(e);
    return e;
  }
  template <class T>
  OdSmartPtr<T> add(const OdGePoint3dArray& vertices) {
    const auto e = add<T>();
    e->setVertices(vertices);
    return e;
  }
  // Of the entities of a block, by default the model space, in their order.
  std::vector<OdString> kinds(OdDbObjectId block = {}) const {
    std::vector<OdString> names;
    for (const OdDbEntity* e : all<OdDbEntity>(block)) names.push_back(e->isA()->name().mid(4));
    return names;
  }
};
