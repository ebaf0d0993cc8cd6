// Solids, regions and bodies: shapes that a solid modeler described. Their data are carried as they
// are.
#pragma once

#include <QByteArray>

#include "kit/database/OdDbEntity.h"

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
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;
};

class OdDbBody : public OdDbModelerGeometry {
  ODDB_DECLARE(OdDbBody, OdDbModelerGeometry)
};

// Explodes into polyface meshes.
class OdDb3dSolid : public OdDbModelerGeometry {
  ODDB_DECLARE(OdDb3dSolid, OdDbModelerGeometry)
  void fields(OdDbFields& f) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;

 private:
  OdDbObjectId history_;
};
