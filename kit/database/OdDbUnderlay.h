// A model of a design file that is shown beneath the drawing. Only its name and place are kept: the
// program that shows the drawing reads the file.
#pragma once

#include "kit/database/OdDbEntity.h"

// A file and a model in it, shared by the references that show it.
class OdDbDgnDefinition : public OdDbObject {
  ODDB_DECLARE(OdDbDgnDefinition, OdDbObject)
  static constexpr char kDictionary[] = "ACAD_DGNDEFINITIONS";  // below the named objects
  OdString sourceFileName, itemName;

  void fields(OdDbFields& f) override;
};

class OdDbDgnReference : public OdDbEntity {
  ODDB_DECLARE(OdDbDgnReference, OdDbEntity)
  enum Flag {
    kClipped = 1,
    kOn = 2,
    kMonochrome = 4,
    kAdjustedForBackground = 8,
    kClipInverted = 16
  };
  int flags = kOn, contrast = 100, fade = 0;
  OdGePoint2dArray
      clipBoundary;  // in the model's coordinates; two points are corners of a rectangle

  OdDbObjectId definitionId() const { return definition_; }
  void setDefinitionId(OdDbObjectId id);  // of a reference that is in the database

  // From the model's coordinates to the world's.
  OdGeMatrix3d transform() const;
  // Raises as OdDbBlockReference::setBlockTransform does.
  void setTransform(const OdGeMatrix3d& m);

  OdGeVector3d normal() const override { return normal_; }
  void fields(OdDbFields& f) override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdDbObjectId definition_;
  OdGePoint3d position_;  // in the reference's own coordinate system
  OdGeVector3d normal_{0, 0, 1};
  OdGeScale3d scale_;
  double rotation_ = 0;
};
