// The models of a design, in the order of its model index.
#pragma once

#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgCollection.h"
#include "dgn/source/tables/OdDgElementIndex.h"

// Their owner.
class OdDgModelTable : public OdDgCollection {
  ODRX_DECLARE(OdDgModelTable, OdDgElement)
  explicit OdDgModelTable(OdDgDatabase* database = nullptr) : OdDgCollection(database) {}

  const std::vector<OdDgElementId>& ids() const { return ids_; }  // erased ones included
  OdDgElementIteratorPtr createIterator(bool atBeginning = true,
                                        bool skipErased = true) const override {
    return odNew<OdDgElementIterator>(ids_, this, atBeginning, skipErased);
  }
  bool has(OdDgElementId model) const;  // erased ones too
  template <class Each>
  void forEach(OdDgOpenMode mode, Each each) const {
    for (size_t i = 0; i < ids_.size(); ++i)
      if (const auto model = ids_[i].open<OdDgModel>(mode)) each(*model);
  }
  OdDgElementId getAt(uint32_t number) const;
  OdDgElementId getAt(const OdString& name) const;  // letter case doesn't count
  uint32_t getLargestModelId() const;  // that is its number; erased ones count; 0 without any

  // Gives the model its number, and a view group where one is wanted.
  void add(OdDgModel* model, bool withViews = false);
  void addChildElement(OdDgElement* child) override { add(OdDgModelPtr(OdDgElementPtr(child))); }
  // Of a file: the number and the handle that it has.
  void addLoaded(OdDgModel* model);

  // What the stream "Dgn~Mix" holds; the models come without their elements. Raises an error where
  // it is damaged, behind the models that could be read.
  void readIndex(OdByteReader in, std::vector<OdDgModelPtr>& models) const;
  std::vector<uint8_t> writeIndex() const;

 private:
  std::vector<OdDgElementId> ids_;
  mutable OdDgElementIndex<uint32_t> numbers_;
};

// "#00000a", and back; false for other names.
OdString getModelStorageName(uint32_t number);
bool getModelNumberOfStorage(const OdString& name, uint32_t& number);
