/*
 * Keeps the corners of solids and faces, moves them and passes them to files. A solid's corners
 * lie in the plane of its normal, so they are converted on the way in and out; a face's are points
 * of the world and are used as they are. The order of the calls in the field methods is the layout
 * of DWG files, and the same calls read and write.
 */
#include "kit/database/OdDbSolid.h"

#include "kit/database/OdDbFields.h"
#include "kit/database/OdDbOwnPlane.h"

ODRX_DEFINE(OdDbSolid)
ODRX_DEFINE(OdDbTrace)
ODRX_DEFINE(OdDbFace)

static int checkedCorner(int index) {
  if (index < 0 || index > 3) throw OdError_InvalidIndex();
  return index;
}

OdGePoint3d OdDbSolid::getPointAt(int index) const {
  return odPlaneToWorld(normal_, corners_[checkedCorner(index)]);
}

void OdDbSolid::setPointAt(int index, const OdGePoint3d& p) {
  corners_[checkedCorner(index)] = odWorldToPlane(normal_, p);
}

void OdDbSolid::setNormal(const OdGeVector3d& n) {
  // The right factor works first: from the old plane to the world, then into the new plane. So the
  // corners stay where they are in the world, and it must be done before normal_ changes.
  const OdGeMatrix3d toNew =
      OdGeMatrix3d::worldToPlane(n.normal()) * OdGeMatrix3d::planeToWorld(normal_);
  normal_ = n.normal();
  for (OdGePoint3d& p : corners_) p = toNew * p;
}

void OdDbSolid::cornerFields(OdDbFields& f, const char* marker) {
  f.subclass(marker);
  if (f.dxf()) {
    for (int i = 0; i < 4; ++i) {
      if (f.reading() && i == 3)
        corners_[3] = corners_[2];  // older files leave a triangle's last corner out
      f.point(10 + i, corners_[i]);
    }
    f.thickness(thickness_);
    f.normal(normal_);
    return;
  }
  f.thickness(thickness_);
  // A DWG file has one elevation for the four corners, that of the first.
  double elevation = corners_[0].z;
  f.real(30, elevation);
  for (OdGePoint3d& p : corners_) {
    OdGePoint2d flat = p.convert2d();
    f.rawPoint2d(10, flat);
    if (f.reading()) p = OdGePoint3d(flat, elevation);
  }
  f.normal(normal_);
}

OdResult OdDbSolid::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (int i = 0; i < 4; ++i) {
    e.addPoint(getPointAt(i));
    e.addPoint(getPointAt(i) + normal_ * thickness_);
  }
  return eOk;
}

OdResult OdDbSolid::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  // Nothing has been changed yet when this fails.
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  for (OdGePoint3d& p : corners_) p = plane.toOwn * p;
  thickness_ *= plane.thickness;
  normal_ = plane.normal;
  return eOk;
}

const OdGePoint3d& OdDbFace::getVertexAt(int index) const { return corners_[checkedCorner(index)]; }
void OdDbFace::setVertexAt(int index, const OdGePoint3d& p) { corners_[checkedCorner(index)] = p; }

void OdDbFace::fields(OdDbFields& f) {
  f.subclass("AcDbFace");
  if (f.dxf() || !f.since(OdDb::kR2000)) {
    for (int i = 0; i < 4; ++i) {
      if (f.dxf() && f.reading() && i == 3) corners_[3] = corners_[2];
      f.point(10 + i, corners_[i]);
    }
    f.int16(70, hidden_, 0);
    return;
  }
  bool allVisible = hidden_ == 0, onGround = corners_[0].z == 0;
  f.flag(0, allVisible);
  f.flag(0, onGround);
  f.rawReal(10, corners_[0].x);
  f.rawReal(20, corners_[0].y);
  if (!onGround) f.rawReal(30, corners_[0].z);
  for (int i = 1; i < 4; ++i) {
    // Each coordinate has that of the corner before as its default, so reading must go upwards:
    // corner 2 needs corner 1.
    f.realDefault(10, corners_[i].x, corners_[i - 1].x);
    f.realDefault(20, corners_[i].y, corners_[i - 1].y);
    f.realDefault(30, corners_[i].z, corners_[i - 1].z);
  }
  if (!allVisible) f.int16(70, hidden_);
}

OdResult OdDbFace::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (const OdGePoint3d& p : corners_) e.addPoint(p);
  return eOk;
}

OdResult OdDbFace::transformBy(const OdGeMatrix3d& m) {
  for (OdGePoint3d& p : corners_) p = m * p;
  return eOk;
}
