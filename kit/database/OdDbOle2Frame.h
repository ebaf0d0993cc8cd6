// A document of another program, shown in a rectangle.
#pragma once

#include "kit/database/OdDbEntity.h"

class OdDbOle2Frame : public OdDbEntity {
  ODDB_DECLARE(OdDbOle2Frame, OdDbEntity)
  enum Type : int { kLink = 1, kEmbedded = 2, kStatic = 3 };
  enum DrawAspect : int { kContent = 1, kThumbnail = 2, kIcon = 4, kDocPrint = 8 };
  struct Rectangle {
    OdGePoint3d upperLeft, upperRight, lowerRight, lowerLeft;
  };

  Type type = kEmbedded;
  OdString description;
  Rectangle position;
  DrawAspect drawAspect = kContent;
  OdBinaryData compoundDocument;

  double rotation() const;  // of the lower edge, seen from above: -pi to pi

  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;

 private:
  OdBinaryData packed() const;
  void unpack(const OdBinaryData& data);

  OdBinaryData header_;     // as a file had it, for what has no member
  bool isForeign_ = false;  // the file's data had no header that is known: they are the document
  int version_ = 2, mode_ = 0, lockAspect_ = 0;
};
