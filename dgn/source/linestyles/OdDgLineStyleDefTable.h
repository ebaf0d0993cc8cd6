// The resources that a design has of its own for its line styles.
#pragma once

#include "dgn/source/linestyles/OdDgLineStyleResource.h"
#include "dgn/source/tables/OdDgTable.h"

class OdDgLineStyleDefTableRecord : public OdDgTableRecord {
  ODDG_ELEMENT(OdDgLineStyleDefTableRecord, OdDgTableRecord, OdDgType::kTableRecord,
               OdDgKind::kLineStyleDefs)
  OdDgLineStyleDefTableRecord() {
    header_.set(CDGDispHeader::kComponent, true);
    entryId_ = kNoEntryId;
  }
  OdString getName() const override { return name_; }

  // Null in a new record. A change of the resource needs the record open for write.
  OdDgLineStyleResource* getResource() const { return resource_; }
  template <class T>
  OdSmartPtr<T> resourceAs() const {
    return T::cast(resource_.get());
  }
  void setResource(OdDgLineStyleResource* resource) {
    prepareWrite();
    resource_ = resource;
  }
  static constexpr uint16_t kNoResource = 0xFFFF;
  uint16_t getResourceType() const {
    return resource_ ? resource_->getResourceType() : kNoResource;
  }
  void setResourceType(uint16_t type);  // a resource of another type gives way to an empty one
  static OdSmartPtr<OdDgLineStyleDefTableRecord> createLineStyleDefRecord(uint16_t resourceType);

  void copySymbologyTo(OdDgReferenceVisitor& v) override;

 protected:
  void fields(
      OdDgFiler& f) override;  // eInvalidInput for a resource that is too large for a record
  void storeName(const OdString& name) override { name_ = name.left(63); }
  bool isNumbered() const override { return false; }

 private:
  OdString name_;
  OdDgLineStyleResourcePtr resource_;
  uint8_t start_[34] = {}, behindSizes_[2] = {}, trailer_[28] = {};  // these mean nothing to us
};
using OdDgLineStyleDefTableRecordPtr = OdSmartPtr<OdDgLineStyleDefTableRecord>;

// Beside the records it holds the cells with the elements of the symbols.
class OdDgLineStyleDefTable : public OdDgTable {
  ODDG_ELEMENT(OdDgLineStyleDefTable, OdDgTable, OdDgType::kTable, OdDgKind::kLineStyleDefs)
  OdDgLineStyleDefTable() : OdDgTable(4, kAnyNames) {}
  bool isAllowedChild(const OdRxClass* type) const override;

  // By its number among those of the same kind. Null when there are fewer.
  OdDgLineStyleDefTableRecordPtr findLineStyleDefRecordByKind(uint32_t number, int kind) const;
  // Finds the definitions that resources only name by their number.
  void resolveResourceReferences();
  void onLoaded() override { resolveResourceReferences(); }
};
