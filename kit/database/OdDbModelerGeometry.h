// Solids, regions and bodies: shapes that a solid modeler described. Their data are carried as they
// are.
#pragma once

#include <QByteArray>

#include "kit/database/OdDbEntity.h"

class OdDbCurve;

struct OdModelerMesh;

class OdDbModelerGeometry : public OdDbEntity {
  ODRX_DECLARE(OdDbModelerGeometry, OdDbEntity)
  // In the world; text, or the modeler's binary form. Empty: nothing.
  const QByteArray& body() const { return body_; }
  void setBody(const QByteArray& body) { body_ = body; }
  bool isBinary() const {
    return body_.startsWith("ACIS Binary") || body_.startsWith("ASM Binary");
  }

  void fields(OdDbFields& f) override { bodyFields(f); }
  OdResult getGeomExtents(OdGeExtents3d& e) const override;

 protected:
  void bodyFields(OdDbFields& f);

 private:
  QByteArray body_;
  OdString guid_;  // of data that a DXF file keeps in a section of their own
};

// Explodes into the curves around it.
class OdDbRegion : public OdDbModelerGeometry {
  ODDB_DECLARE(OdDbRegion, OdDbModelerGeometry)
  // Appends a free-standing region for each curve, with its properties: closed flat polylines,
  // circles, ellipses and splines. eInvalidInput for any other, and none is made. Files get such
  // a region as its curve.
  static OdResult createFromCurves(const std::vector<const OdDbCurve*>& curves,
                                   std::vector<OdSmartPtr<OdDbRegion>>& regions);
  // Null for a region that a modeler made.
  const OdDbEntity* outline() const { return outline_; }

  OdGeVector3d normal() const override;
  const OdRxClass* saveAs(const OdDbFields& f) const override;
  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  OdDbEntityPtr outline_;  // shared by copies, and never changed
};

class OdDbBody : public OdDbModelerGeometry {
  ODDB_DECLARE(OdDbBody, OdDbModelerGeometry)
};

// Explodes into polyface meshes.
class OdDb3dSolid : public OdDbModelerGeometry {
  ODDB_DECLARE(OdDb3dSolid, OdDbModelerGeometry)
  void fields(OdDbFields& f) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;
  // What they are made from; empty when the body can't be read. Faces that got none are counted.
  std::vector<OdModelerMesh> meshes(int& lostFaces) const;

  OdGeVector3d seenFrom{0, 0, 1};  // for the outlines of curved faces; no file holds it

 private:
  OdDbObjectId history_;
};
