// Objects of classes that this program doesn't know. Their data are carried as the DWG file holds
// them, or as the groups of a DXF file, and written back; an entity may show a stored picture of
// itself.
#pragma once

#include "kit/database/OdDb.h"
#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbFields.h"

struct OdDbForeignData {
  OdString className, dxfName;  // as the drawing's class section names them
  int dwgType = 0;              // of a class that has a fixed number; else 0
  bool isProxy = false;         // the file held it as a proxy already
  // What follows the common part of the record, in the layout of this release.
  OdDb::DwgVersion version = OdDb::kVersionUnknown;
  std::vector<uint8_t> data;
  uint64_t bits = 0;
  struct Reference {
    uint8_t kind;  // OdDbFields::Ref
    OdDbObjectId id;
  };
  std::vector<Reference> references;

  // The groups of a DXF file's proxy, whose data are those of a DWG file.
  void fields(OdDbFields& f, int proxyType);
  // Data that came as groups are kept with the object and need no fields.
  bool hasFields(const OdDbFields& f) const {
    return f.dxf() && (f.reading() ? isProxy : !data.empty());
  }
};

class OdDbProxyObject : public OdDbObject {
  ODDB_DECLARE(OdDbProxyObject, OdDbObject)
  using OdDbObject::foreign;
  OdDbForeignData* foreign() override { return &data_; }
  void fields(OdDbFields& f) override;
  const OdString& originalClassName() const { return data_.className; }
  const OdString& originalDxfName() const { return data_.dxfName; }

 private:
  OdDbForeignData data_;
};

class OdDbProxyEntity : public OdDbEntity {
  ODDB_DECLARE(OdDbProxyEntity, OdDbEntity)
  using OdDbObject::foreign;
  OdDbForeignData* foreign() override { return &data_; }
  void fields(OdDbFields& f) override;
  const OdString& originalClassName() const { return data_.className; }
  const OdString& originalDxfName() const { return data_.dxfName; }
  bool worldDraw(OdGiWorldDraw* draw) const override;

 private:
  OdDbForeignData data_;
};

class OdDbArcAlignedText : public OdDbProxyEntity {
  ODDB_DECLARE(OdDbArcAlignedText, OdDbProxyEntity)
};
