/*
 * Stores, moves and converts polylines whose vertices are separate objects. Each fields function
 * serves both reading and writing, so the order of its calls is the layout of the file. Flat
 * polylines keep their vertices in a plane given by normal and elevation, and leave curves and
 * exploding to a temporary OdDbPolyline; 3D ones build their own curve from the vertex positions.
 * Points of a spline's frame are stored and transformed with the rest but left out of the curves.
 */
#include "kit/database/OdDb2dPolyline.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbOwnPlane.h"
#include "kit/database/OdDbPolyline.h"

ODRX_DEFINE(OdDbVertex)
ODRX_DEFINE(OdDb2dVertex)
ODRX_DEFINE(OdDb3dPolylineVertex)
ODRX_DEFINE(OdDbVertexSequence)
ODRX_DEFINE(OdDb2dPolyline)
ODRX_DEFINE(OdDb3dPolyline)

// --- vertices

void OdDbVertex::vertexFields(OdDbFields& f, const char* marker) {
  f.subclass("AcDbVertex");
  f.subclass(marker);
  // DWG has the flags before the point, DXF after it.
  if (f.dwg()) f.byte(70, flags_);
  f.point(10, position_);
  if (f.dxf()) f.int16(70, flags_);
}

void OdDb2dVertex::fields(OdDbFields& f) {
  if (f.dxf()) {
    f.subclass("AcDbVertex");
    f.subclass("AcDb2dVertex");
    f.point(10, position_);
    if (f.reading())
      startWidth_ = endWidth_ = -1;  // without groups they are the polyline's: see afterLoad
    f.real(40, startWidth_);
    f.real(41, endWidth_);
    f.real(42, bulge_, 0);
    f.int16(70, flags_, 0);
    // The flags come first because writing depends on them; reading asks for the angle whatever
    // they say.
    if (f.reading() || flags_ & kTangentDefined) f.angle(50, tangent_);
    if (f.since(OdDb::kR2010)) f.int32(91, id_, 0);
    return;
  }
  f.byte(70, flags_);
  f.point(10, position_);
  // One negative number stands for two equal widths.
  double start = startWidth_ != 0 && startWidth_ == endWidth_ ? -startWidth_ : startWidth_;
  f.real(40, start);
  if (f.reading()) startWidth_ = endWidth_ = std::fabs(start);
  // Two widths of 0.5 are stored as -0.5 alone, but 0.5 and 0.2 as both numbers. Zero has no sign
  // to tell by, so two zero widths are also written in full.
  if (start >= 0) f.real(41, endWidth_);
  f.real(42, bulge_);
  if (f.since(OdDb::kR2010)) f.int32(91, id_);
  f.real(50, tangent_);
}

// --- sequences

OdDbObjectId OdDbVertexSequence::appendVertex(const OdSmartPtr<OdDbVertex>& vertex,
                                              OdDbHandle handle) {
  // Without a database there is no id to keep, so the list holds the vertex itself.
  if (!database()) {
    vertices_.loose.push_back(vertex);
    return {};
  }
  vertices_.ids.push_back(database()->addObject(vertex, objectId(), handle));
  return vertices_.ids.back();
}

OdResult OdDbVertexSequence::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  forEachVertex<OdDbVertex>([&](const OdDbVertex& v) {
    if (!v.isControlPoint()) e.addPoint(v.position());
  });
  return e.isValidExtents() ? eOk : eInvalidExtents;
}

OdResult OdDbVertexSequence::transformBy(const OdGeMatrix3d& m) {
  forEachVertex<OdDbVertex>([&](OdDbVertex& v) { v.setPosition(m * v.position()); });
  return eOk;
}

void odDbPolylineFields(OdDbFields& f, const char* marker, int& flags) {
  f.subclass(marker);
  f.constant(66, 1, OdDbFields::kBit);
  // A local only: what is read into it is dropped.
  OdGePoint3d base;
  f.point(10, base);
  f.int16(70, flags, 0);
}

// --- flat polylines

OdGePoint3d OdDb2dPolyline::vertexPosition(const OdDb2dVertex& v) const {
  // The vertex's own z is ignored; the elevation counts for all of them.
  return odPlaneToWorld(normal_, {v.position().x, v.position().y, elevation_});
}

void OdDb2dPolyline::fields(OdDbFields& f) {
  if (f.dxf()) {
    f.subclass("AcDb2dPolyline");
    f.constant(66, 1, OdDbFields::kBit);
    // DXF packs the elevation into the z of a point; DWG stores it as a number of its own.
    OdGePoint3d base{0, 0, elevation_};
    f.point(10, base);
    elevation_ = base.z;
    f.thickness(thickness_);
    f.int16(70, flags_, 0);
    f.real(40, startWidth_, 0);
    f.real(41, endWidth_, 0);
    f.int16(75, smoothType_, 0);
    f.normal(normal_);
    return;
  }
  f.int16(70, flags_);
  f.int16(75, smoothType_);
  f.real(40, startWidth_);
  f.real(41, endWidth_);
  f.thickness(thickness_);
  f.real(10, elevation_);
  f.normal(normal_);
  vertices_.referenceFields(f, false);
}

void OdDb2dPolyline::afterLoad() {
  forEachVertex<OdDb2dVertex>([&](OdDb2dVertex& v) {
    // Widths still at the -1 that DXF reading set get the polyline's, so this must wait until both
    // the polyline and its vertices are read.
    if (v.startWidth_ < 0) v.startWidth_ = startWidth_;
    if (v.endWidth_ < 0) v.endWidth_ = endWidth_;
  });
}

OdSmartPtr<OdDbPolyline> OdDb2dPolyline::toPolyline() const {
  OdSmartPtr<OdDbPolyline> line = odNew<OdDbPolyline>();
  line->setPropertiesFrom(this);
  forEachVertex<OdDb2dVertex>([&](const OdDb2dVertex& v) {
    if (!v.isControlPoint())
      line->addVertexAt(line->numVerts(), v.position().convert2d(), v.bulge(), v.startWidth(),
                        v.endWidth());
  });
  line->setClosed(isClosed());
  line->setPlinegen(hasPlinegen());
  line->setElevation(elevation_);
  line->setThickness(thickness_);
  line->setNormal(normal_);
  return line;
}

std::unique_ptr<OdGeCurve3d> OdDb2dPolyline::getGeCurve() const {
  return toPolyline()->getGeCurve();
}

OdResult OdDb2dPolyline::explode(std::vector<OdDbEntityPtr>& into) const {
  return toPolyline()->explode(into);
}

OdResult OdDb2dPolyline::transformBy(const OdGeMatrix3d& m) {
  OdDbOwnPlane plane;
  if (!plane.set(normal_, m)) return eDegenerateGeometry;
  // Unequal scaling would make ellipses of arcs, which a bulge can't describe. The test comes
  // before the first change, so a refusal leaves the polyline as it was.
  if (!plane.isUniform() && toPolyline()->hasBulges()) return eNotApplicable;
  // The loop needs the old elevation for each vertex, so the new one waits here until it ends.
  double elevation = elevation_;
  forEachVertex<OdDb2dVertex>([&](OdDb2dVertex& v) {
    const OdGePoint3d p = plane.toOwn * OdGePoint3d(v.position().x, v.position().y, elevation_);
    v.setPosition(p);
    v.setStartWidth(v.startWidth() * plane.scale);
    v.setEndWidth(v.endWidth() * plane.scale);
    v.setTangent(plane.turned(v.tangent()));
    elevation = p.z;
  });
  elevation_ = elevation;
  thickness_ *= plane.thickness;
  normal_ = plane.normal;
  startWidth_ *= plane.scale;
  endWidth_ *= plane.scale;
  return eOk;
}

// --- the others

void OdDb3dPolyline::fields(OdDbFields& f) {
  if (f.dxf()) {
    odDbPolylineFields(f, "AcDb3dPolyline", flags_);
    f.int16(75, smoothType_, 0);
    return;
  }
  // The kind of spline and the closing have a byte each.
  int smooth = smoothType_ == 5 ? 1 : smoothType_ == 6 ? 2 : 0;
  f.byte(75, smooth);
  bool closed = isClosed();
  f.byte(70, closed);
  if (f.reading()) {
    smoothType_ = smooth == 1 ? 5 : smooth == 2 ? 6 : 0;
    // The flags are made anew from the two bytes: a closed cubic gives 8 + 1 + 4 = 13.
    flags_ = k3dPolyline | (closed ? kClosed : 0) | (smooth ? kSplineFit : 0);
  }
  vertices_.referenceFields(f, false);
}

// --- what they are made of

std::unique_ptr<OdGeCurve3d> OdDb3dPolyline::getGeCurve() const {
  OdGePoint3dArray points;
  forEachVertex<OdDbVertex>([&](const OdDbVertex& v) {
    if (!v.isControlPoint()) points.append(v.position());
  });
  if (points.size() < 2) return nullptr;
  // A copy, so that append isn't handed a reference into the array that it may be enlarging.
  if (isClosed()) points.append(OdGePoint3d(points.first()));
  return std::make_unique<OdGePolyline3d>(points);
}

OdResult OdDb3dPolyline::explode(std::vector<OdDbEntityPtr>& into) const {
  const std::unique_ptr<OdGeCurve3d> curve = getGeCurve();
  if (!curve) return eCannotExplodeEntity;
  // The cast holds because getGeCurve above makes nothing else. The points live only as long as
  // the curve.
  const OdGePoint3dArray& points = static_cast<const OdGePolyline3d&>(*curve).points();
  // A closed triangle has four points here, the first one repeated, and so gives three lines.
  for (int i = 0; i + 1 < points.size(); ++i) {
    OdSmartPtr<OdDbLine> line = odNew<OdDbLine>();
    line->setPropertiesFrom(this);
    line->setStartPoint(points[i]);
    line->setEndPoint(points[i + 1]);
    into.push_back(line);
  }
  return eOk;
}
