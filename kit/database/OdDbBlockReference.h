// A block put into a drawing, once or in rows and columns, with its attributes.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbAttribute;

class OdDbBlockReference : public OdDbEntity {
  ODDB_DECLARE(OdDbBlockReference, OdDbEntity)
  OdDbObjectId blockTableRecord() const { return block_; }
  void setBlockTableRecord(OdDbObjectId id) { block_ = id; }
  OdGePoint3d position() const { return odPlaneToWorld(normal_, position_); }
  void setPosition(const OdGePoint3d& p) { position_ = odWorldToPlane(normal_, p); }
  const OdGeScale3d& scaleFactors() const { return scale_; }
  void setScaleFactors(const OdGeScale3d& scale) { scale_ = scale; }
  double rotation() const { return rotation_; }
  void setRotation(double angle) { rotation_ = angle; }
  OdGeVector3d normal() const override { return normal_; }
  void setNormal(const OdGeVector3d& n);  // the position stays where it is in the world

  // From the block's coordinates to the world's; the block's base point comes to lie on the
  // position.
  OdGeMatrix3d blockTransform() const;
  // Where the block is shown; a multiple reference shows it several times.
  virtual std::vector<OdGeMatrix3d> placements() const { return {blockTransform()}; }
  // Raises eNotApplicable for a matrix whose axes aren't perpendicular.
  void setBlockTransform(const OdGeMatrix3d& m);

  // The reference must be in a database. An attribute that is in it already only changes its owner.
  OdDbObjectId appendAttribute(const OdSmartPtr<OdDbAttribute>& attribute, OdDbHandle handle = 0);
  std::vector<OdDbObjectId> attributes() const;  // without erased ones

  void fields(OdDbFields& f) override;
  using OdDbEntity::subObjects;
  OdDbSubObjects* subObjects() override { return &attributes_; }
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  // The block's entities in their places, and the attributes as texts.
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 protected:
  void referenceFields(OdDbFields& f, const char* marker);

 private:
  OdDbEntityPtr withOwnLooks(const OdDbEntityPtr& part) const;

  OdDbObjectId block_;
  OdGePoint3d position_;  // in the reference's own coordinate system
  OdGeScale3d scale_;
  double rotation_ = 0;
  OdGeVector3d normal_{0, 0, 1};
  OdDbSubObjects attributes_;
};

class OdDbMInsertBlock : public OdDbBlockReference {
  ODDB_DECLARE(OdDbMInsertBlock, OdDbBlockReference)
  int columns() const { return columns_; }
  void setColumns(int n) { columns_ = n; }
  int rows() const { return rows_; }
  void setRows(int n) { rows_ = n; }
  double columnSpacing() const { return columnSpacing_; }
  void setColumnSpacing(double s) { columnSpacing_ = s; }
  double rowSpacing() const { return rowSpacing_; }
  void setRowSpacing(double s) { rowSpacing_ = s; }

  void fields(OdDbFields& f) override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  std::vector<OdGeMatrix3d> placements() const override;

 private:
  int columns_ = 1, rows_ = 1;
  double columnSpacing_ = 0, rowSpacing_ = 0;
};

// What a program has drawn of a solid. It lies in model space, but only one viewport shows it.
class OdDbDrawingView : public OdDbBlockReference {
  ODDB_DECLARE(OdDbDrawingView, OdDbBlockReference)
  OdDbObjectId viewport() const { return viewport_; }  // null for the parts of another view
  void setViewport(OdDbObjectId id) { viewport_ = id; }

  void fields(OdDbFields& f) override;

 private:
  OdDbObjectId viewport_;
};
