/*
 * Describes raster images by an origin, the vectors of a single pixel and a size in pixels, along
 * with their definitions and settings. getOrientation() multiplies the pixel vectors by the size
 * and setOrientation() divides by it, so the size must not change between the two unless the
 * pixels are meant to change. getVertices() turns the clip boundary, or the whole image, into
 * world corners, on which getGeomExtents() and explode() rest.
 */
#include "kit/database/OdDbRasterImage.h"

#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"

ODRX_DEFINE(OdDbRasterImageDef)
ODRX_DEFINE(OdDbRasterImageDefReactor)
ODRX_DEFINE(OdDbRasterVariables)
ODRX_DEFINE(OdDbImage)
ODRX_DEFINE(OdDbRasterImage)
ODRX_DEFINE(OdDbWipeout)
ODRX_DEFINE(OdDbWipeoutVariables)

OdDbObjectId OdDbRasterImageDef::createImageDictionary(OdDbDatabase* database) {
  return database->dictionaryNamed("ACAD_IMAGE_DICT")->objectId();
}

void OdDbRasterImageDef::fields(OdDbFields& f) {
  f.subclass("AcDbRasterImageDef");
  f.constant(90, 0, OdDbFields::kBitInt32);
  // The order of the fields differs: DWG has the size before the file name and the pixel size
  // last, DXF has both right after the name.
  if (f.dwg()) f.rawPoint2d(10, size_);
  f.text(1, fileName_);
  if (f.dxf()) {
    f.rawPoint2d(10, size_);
    f.rawPoint2d(11, pixelSize_);
  }
  f.flag(280, loaded_);
  f.byte(281, units_);
  if (f.dwg()) f.rawPoint2d(11, pixelSize_);
}

void OdDbRasterImageDefReactor::fields(OdDbFields& f) {
  f.subclass("AcDbRasterImageDefReactor");
  f.constant(90, 2, OdDbFields::kBitInt32);
  if (f.dxf()) {
    // The image owns its reactor, as setImageDefId() adds it, so the owner's id is the one to
    // write.
    if (!f.reading()) image_ = ownerId();
    f.ref(330, image_, OdDbFields::kSoftPointer);
  }
}

void OdDbRasterVariables::fields(OdDbFields& f) {
  f.subclass("AcDbRasterVariables");
  f.constant(90, 0, OdDbFields::kBitInt32);
  f.int16(70, imageFrame);
  f.int16(71, imageQuality);
  f.int16(72, units);
}

void OdDbWipeoutVariables::fields(OdDbFields& f) {
  f.subclass("AcDbWipeoutVariables");
  f.int16(70, showFrame);
}

void OdDbRasterImage::setImageDefId(OdDbObjectId id) {
  // Kept even when the definition can't be opened; the size and the pixel vectors then stay as
  // they are.
  definition_ = id;
  const auto* definition = id.get<OdDbRasterImageDef>();
  if (!definition) return;
  // What the image covers stays; the pixels change.
  OdGePoint3d origin;
  OdGeVector3d u, v;
  // Must be read under the old size. An image of 100 pixels, each 0.1 wide, covers 10; with a
  // definition of 200 pixels each becomes 0.05 wide.
  getOrientation(origin, u, v);
  size_ = definition->size();
  setOrientation(origin, u, v);
  // Outside a database there is nowhere to add a reactor.
  if (!database()) return;
  // A reactor that is already there is used again for the new definition.
  if (!reactor_.get<OdDbRasterImageDefReactor>())
    reactor_ = database()->addObject(odNew<OdDbRasterImageDefReactor>(), objectId());
  id.openObject()->addPersistentReactor(reactor_);
}

void OdDbRasterImage::getOrientation(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const {
  origin = origin_;
  u = u_ * size_.x;
  v = v_ * size_.y;
}

void OdDbRasterImage::setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u,
                                     const OdGeVector3d& v) {
  origin_ = origin;
  // A size of 0 would divide by zero, so the vector is then stored unscaled.
  u_ = size_.x != 0 ? u / size_.x : u;
  v_ = size_.y != 0 ? v / size_.y : v;
}

OdResult OdDbRasterImage::setPercent(int& to, int value) {
  // A refused value leaves the setting untouched.
  if (value < 0 || value > 100) return eInvalidInput;
  to = value;
  return eOk;
}

void OdDbRasterImage::setClipBoundary(const OdGePoint2dArray& boundary) {
  // Two points are opposite corners and three or more a polygon, but one encloses nothing. An
  // empty boundary turns clipping off.
  if (boundary.size() == 1) throw OdError(eInvalidInput);
  clip_ = boundary;
  clipping_ = !boundary.isEmpty();
}

OdGePoint3dArray OdDbRasterImage::getVertices() const {
  OdGePoint2dArray corners = clipping_ ? clip_ : OdGePoint2dArray();
  // Pixels are counted from the centre of the first one.
  if (corners.isEmpty()) corners = {{-0.5, -0.5}, {size_.x - 0.5, size_.y - 0.5}};
  if (corners.size() == 2) {
    const OdGePoint2d a = corners[0], b = corners[1];
    corners = {a, {b.x, a.y}, b, {a.x, b.y}};
  }
  OdGePoint3dArray points;
  // Rows count downwards while v points up, so y is turned over: in an image 100 pixels high, -0.5
  // gives 100 steps of v and 99.5 gives 0. The halves move the count from pixel centres to edges.
  for (const OdGePoint2d& p : corners)
    points.append(origin_ + u_ * (p.x + 0.5) + v_ * (size_.y - p.y - 0.5));
  return points;
}

OdGeVector3d OdDbRasterImage::normal() const {
  OdGeVector3d n = u_.cross(v_);
  // Parallel or zero pixel vectors have no cross product to normalize, so the Z axis stands in.
  return n.normalizeSafe(1e-100) ? n : OdGeVector3d::kZAxis;
}

void OdDbRasterImage::imageFields(OdDbFields& f, const char* marker) {
  f.subclass(marker);
  f.constant(90, 0, OdDbFields::kBitInt32);
  f.point(10, origin_);
  f.vector(11, u_);
  f.vector(12, v_);
  f.rawPoint2d(13, size_);
  if (f.dxf()) f.ref(340, definition_, OdDbFields::kHardPointer);
  f.int16(70, display_);
  f.flag(280, clipping_);
  f.byte(281, brightness_);
  f.byte(282, contrast_);
  f.byte(283, fade_);
  if (f.dwg() && f.since(OdDb::kR2010) && f.variant(2) == 0) f.flag(290, clipInverted_);
  if (f.dxf()) f.ref(360, reactor_, OdDbFields::kHardOwner);
  // The list to be written needs points, so an empty boundary becomes the rectangle of the whole
  // image. clipping_ stays as it is.
  if (!f.reading() && clip_.isEmpty()) clip_ = {{-0.5, -0.5}, {size_.x - 0.5, size_.y - 0.5}};
  int type = clip_.size() > 2 ? 2 : 1;
  f.int16(71, type);
  int64_t n = clip_.size();
  // Outside DXF a rectangle is stored without a count, since it has just two corners.
  if (f.dxf() || type == 2)
    f.int32(91, n);
  else
    n = 2;
  f.listItems(14, n, clip_, [&](OdGePoint2d& p) { f.rawPoint2d(14, p); });
  if (f.dxf() && f.since(OdDb::kR2010)) f.flag(290, clipInverted_);
  if (f.dxf()) return;
  f.ref(340, definition_, OdDbFields::kHardPointer);
  f.ref(360, reactor_, OdDbFields::kHardOwner);
}

void OdDbRasterImage::fields(OdDbFields& f) { imageFields(f, "AcDbRasterImage"); }

OdResult OdDbRasterImage::getGeomExtents(OdGeExtents3d& e) const {
  e = {};
  for (const OdGePoint3d& p : getVertices()) e.addPoint(p);
  return eOk;
}

OdResult OdDbRasterImage::transformBy(const OdGeMatrix3d& m) {
  // The origin is a point and moves with the translation; the pixel vectors are only turned and
  // scaled.
  origin_ = m * origin_;
  u_ = m * u_;
  v_ = m * v_;
  return eOk;
}

OdResult OdDbRasterImage::explode(std::vector<OdDbEntityPtr>& into) const {
  OdGePoint3dArray corners = getVertices();
  // Repeating the first corner closes the frame: four corners make a line of five points.
  corners.append(OdGePoint3d(corners[0]));
  const OdDbEntityPtr frame = odDbCurveOf(OdGePolyline3d(corners));
  frame->setPropertiesFrom(this);
  into.push_back(frame);
  return eOk;
}
