// Everything that is drawn: the properties that all entities share.
#pragma once

#include "kit/database/OdDb.h"
#include "kit/database/OdDbObject.h"
#include "kit/geometry/OdGeValues.h"
#include "kit/graphics/OdCmColor.h"

class OdDbEntity;
class OdGiWorldDraw;
using OdDbEntityPtr = OdSmartPtr<OdDbEntity>;

class OdDbEntity : public OdDbObject {
  ODRX_DECLARE(OdDbEntity, OdDbObject)
  OdDbEntity() = default;

  // Ids of records; an entity that names none is on layer "0" with the line type ByLayer.
  OdDbObjectId layerId() const;
  void setLayer(OdDbObjectId id) { layer_ = id; }
  OdString layer() const;
  OdDbObjectId linetypeId() const;
  void setLinetype(OdDbObjectId id) { linetype_ = id; }
  void setLinetype(const OdString& name);  // eInvalidSymbolTableName for an unknown one
  OdString linetype() const;

  const OdCmColor& color() const { return color_; }
  void setColor(const OdCmColor& color) { color_ = color; }
  double linetypeScale() const { return linetypeScale_; }
  void setLinetypeScale(double scale) { linetypeScale_ = scale; }
  int lineWeight() const { return lineWeight_; }  // 1/100 mm, or OdDb::LineWeight
  void setLineWeight(int weight) { lineWeight_ = short(weight); }
  bool isVisible() const { return !invisible_; }
  void setVisible(bool visible) { invisible_ = !visible; }
  // Method in the top byte (0 by layer, 1 by block, 2 by alpha), alpha in the lowest.
  uint32_t transparency() const { return transparency_; }
  void setTransparency(uint32_t transparency) { transparency_ = transparency; }

  struct Rare {
    OdDbObjectId material, plotStyle, fullVisualStyle, faceVisualStyle, edgeVisualStyle;
    int shadowFlags = 0;
    OdBinaryData proxyGraphics;  // a picture of an entity whose class may be missing
  };
  const Rare& rare() const;
  Rare& editRare();
  void setRare(const Rare& rare);  // takes no room for one with nothing in it

  void sharedFields(OdDbFields& f) override;

  // In the database's current layer, line type, colour and so on.
  void setDatabaseDefaults(OdDbDatabase* database);
  void setPropertiesFrom(const OdDbEntity* other);

  // The direction that the entity's own coordinate system has as Z.
  virtual OdGeVector3d normal() const { return OdGeVector3d::kZAxis; }

  // eNotApplicable where a class has no answer, eInvalidExtents for an entity without extents.
  virtual OdResult getGeomExtents(OdGeExtents3d&) const { return eNotApplicable; }
  virtual OdResult transformBy(const OdGeMatrix3d&) { return eNotApplicable; }
  // A free-standing entity in the new place, of another class where this one can't take the new
  // shape (a circle that becomes an ellipse); null where none can.
  virtual OdDbEntityPtr getTransformedCopy(const OdGeMatrix3d& m) const;
  // Free-standing simpler entities that show the same.
  virtual OdResult explode(std::vector<OdDbEntityPtr>& into) const { return eCannotExplodeEntity; }
  // True when all was drawn.
  virtual bool worldDraw(OdGiWorldDraw*) const { return true; }

 protected:
  // The stored picture, which foreign entities have among their own data.
  void pictureField(OdDbFields& f);

 private:
  bool isOnSheet() const;

  OdDbObjectId layer_, linetype_;
  OdCmColor color_;
  double linetypeScale_ = 1;
  uint32_t transparency_ = 0;
  short lineWeight_ = OdDb::kLnWtByLayer;
  bool invisible_ = false;
  struct RarePtr {
    RarePtr() = default;
    RarePtr(const RarePtr& o) : p(o.p ? std::make_unique<Rare>(*o.p) : nullptr) {}
    std::unique_ptr<Rare> p;
  } rare_;
};

// Stands behind the vertices of a polyline or the attributes of a block reference.
class OdDbSequenceEnd : public OdDbEntity {
  ODDB_DECLARE(OdDbSequenceEnd, OdDbEntity)
};
