// The schemas by which table elements keep their records. Each has a number, by which the records
// name it.
#pragma once

#include "dgn/source/tables/OdDgNonDBROCollection.h"

class OdDgTablePrototypeElement : public OdDgElement {
  ODDG_ELEMENT(OdDgTablePrototypeElement, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kTablePrototype)
  uint16_t getSchemaIndex() const { return schemaIndex_; }
  const OdString& getName() const { return schemaName_; }

 protected:
  void fields(OdDgFiler& f) override { f.rest(data_); }
  void attachedDataLoaded() override;

 private:
  std::vector<uint8_t> data_ = std::vector<uint8_t>(8);  // carried
  uint16_t schemaIndex_ = 0;
  OdString schemaName_;
};

class OdDgPrototypeElementTable : public OdDgNonDBROCollection<OdDgTablePrototypeElement> {
  ODDG_COLLECTION(OdDgPrototypeElementTable)
  using OdDgNonDBROCollection::getAt;
  OdDgElementId getAt(uint16_t schemaIndex) const {
    OdDgElementId found;
    forEach(kOdDgForRead, [&](OdDgTablePrototypeElement& e) {
      if (found.isNull() && e.getSchemaIndex() == schemaIndex) found = e.elementId();
    });
    return found;
  }
};
