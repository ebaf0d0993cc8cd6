// A block: the entities of model space, of a sheet, or of something that is inserted.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbSymbolTable.h"

// The marks around a block's entities in a file.
class OdDbBlockBegin : public OdDbEntity {
  ODDB_DECLARE(OdDbBlockBegin, OdDbEntity)
  void fields(OdDbFields& f) override;
  const OdString& nameInFile() const { return name_; }

 private:
  OdString name_;
};
class OdDbBlockEnd : public OdDbEntity {
  ODDB_DECLARE(OdDbBlockEnd, OdDbEntity)
};

class OdDbBlockTableRecord : public OdDbSymbolTableRecord {
  ODDB_DECLARE(OdDbBlockTableRecord, OdDbSymbolTableRecord)
  enum Flag { kAnonymous = 1, kHasAttributes = 2, kXref = 4, kOverlay = 8 };

  const OdGePoint3d& origin() const { return origin_; }
  void setOrigin(const OdGePoint3d& origin) { origin_ = origin; }
  OdDbObjectId getLayoutId() const { return layout_; }
  void setLayoutId(OdDbObjectId id) { layout_ = id; }
  bool isLayout() const { return !layout_.isNull(); }
  bool isFromExternalReference() const { return blockFlags_ & (kXref | kOverlay); }
  const OdString& pathName() const { return path_; }
  void setPathName(const OdString& path) { path_ = path; }
  void setUnits(int units) { units_ = units; }  // as INSUNITS
  const OdString& comments() const { return description_; }
  void setComments(const OdString& comments) { description_ = comments; }
  int blockFlags() const { return blockFlags_; }
  void setBlockFlags(int flags) { blockFlags_ = flags; }

  // Adds a free-standing entity; its geometry may follow later.
  OdDbObjectId appendOdDbEntity(const OdDbEntityPtr& entity, OdDbHandle handle = 0);
  // The entities from one to another, both included, come to lie above all others.
  void moveToEnd(OdDbObjectId first, OdDbObjectId last);
  // For writers, who save some entities as others.
  void swapEntities(std::vector<OdDbObjectId>& list) { entities_.swap(list); }
  // In drawing order of the file, without erased ones.
  std::vector<OdDbObjectId> entities() const;
  const std::vector<OdDbObjectId>& listedEntities() const {
    return entities_;
  }  // erased and lost ones too
  template <class Each>
  void forEachEntity(Each each) const {
    for (OdDbObjectId id : entities_)
      if (id.isValid() && !id.isErased())
        if (auto* e = id.get<OdDbEntity>()) each(*e);
  }
  OdResult getGeomExtents(OdGeExtents3d& extents) const;

  void fields(OdDbFields& f) override;
  // What DXF files hold in the block's own section (BLOCK) in place of the table.
  void blockSectionFields(OdDbFields& f);

  // For the readers: an entity that is already in the database.
  void append(OdDbObjectId id) { entities_.push_back(id); }
  OdDbObjectId beginId, endId;  // the marks; writers make missing ones
  // DWG files before 2004 name the ends of a chain of entities in place of a list.
  OdDbObjectId firstInChain, lastInChain;
  std::vector<OdDbObjectId>
      references;  // the block references to it; DWG files list them, their writer renews them

 private:
  OdGePoint3d origin_;
  OdDbObjectId layout_;
  std::vector<OdDbObjectId> entities_;
  OdString path_, description_;
  OdBinaryData preview_;
  int blockFlags_ = 0;
  int units_ = 0;
  bool explodable_ = true;
  int scaling_ = 0;  // 1: the same in all directions
};
using OdDbBlockTableRecordPtr = OdSmartPtr<OdDbBlockTableRecord>;
