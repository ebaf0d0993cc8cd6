#include "dgn/source/tables/OdDgView.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgIdMapping.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/models/OdDgModelTable.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"

ODRX_DEFINE(OdDgView)

OdDgView::OdDgView() {
  makeComplex();
  header_.flags |= 0x4C40;
  header_.levelEntryId = 1;
}

void OdDgView::fields(OdDgFiler& f) {
  f.u32(word0_);
  f.rotationMatrix3d(rotation_);
  f.point2d(normalizedWindow_.min);
  f.point2d(normalizedWindow_.max);
  f.point3d(origin_);
  f.vector3d(delta_);
  f.point3d(eye_);
  f.real(lensAngle_);
  f.real(focalLength_);
  f.real(length196_);
  for (uint16_t* v : {&window_.left, &window_.top, &window_.right, &window_.bottom}) f.u16(*v);
  f.u32(flags1_);
  f.u32(flags2_);
  f.u32(word220_);
  for (uint16_t* v : {&word224_, &viewOn_, &index_, &word230_}) f.u16(*v);
  f.u32(modelNumber_);
  f.u32(backgroundColor_);
  for (uint32_t& word : words240_) f.u32(word);
}

void OdDgView::setVisibleFlag(bool on) {
  prepareWrite();
  flags1_ = on ? flags1_ | 0x80 : flags1_ & ~0x80u;
  viewOn_ = on;
}

void OdDgView::setDisplayMode(int mode) {
  prepareWrite();
  flags1_ = (flags1_ & ~(63u << 23)) | uint32_t(mode & 63) << 23;
}

OdDgElementId OdDgView::getModelId() const {
  return database() && modelNumber_ != kNoModel ? database()->getModelTable()->getAt(modelNumber_)
                                                : OdDgElementId();
}

bool OdDgView::isLevelVisible(const OdDgLevelTableRecord& level) const {
  OdDgElementPtr mask;
  if (!pushedMasks_.empty()) {
    mask = pushedMasks_.back().openElement();
  } else {
    for (OdDgElementId id : components()->ids())
      if (!mask) mask = id.openElement();
  }
  return !mask || mask->isA() != OdDgLevelMask::rxClass() ||
         static_cast<OdDgLevelMask&>(*mask).getLevelIsVisible(level.getEntryId());
}

OdDgElementId OdDgView::dependency(uint16_t applicationValue) const {
  if (!database()) return {};
  for (const OdDgAttributeLinkagePtr& l : getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    const auto linkage = OdDgDepLinkageElementId::cast(l.get());
    if (!linkage || linkage->getApplicationValue() != applicationValue) continue;
    for (uint64_t root : linkage->getElementIds())
      if (const OdDgElementId id = database()->getElementId(root); !id.isNull()) return id;
  }
  return {};
}

void OdDgView::setNormalizedWindowRectangle(const OdGeExtents2d& r) {
  if (!(r.min.x >= 0 && r.min.x < r.max.x && r.max.x <= 1 && r.min.y >= 0 && r.min.y < r.max.y &&
        r.max.y <= 1))
    throw OdError(eInvalidInput);
  prepareWrite();
  normalizedWindow_ = r;
}

void OdDgView::copySymbologyTo(OdDgReferenceVisitor& v) {
  OdDgElement::copySymbologyTo(v);
  if (modelNumber_ != kNoModel) v.model(modelNumber_);
}

// Copies that come without their model show the active one.
void OdDgView::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgElement::remapLinkageIds(mapping);
  if (!getModelId().isNull()) return;
  if (const auto model = database()->getActiveModelId().open<OdDgModel>())
    modelNumber_ = model->getEntryId();
}

// --- display styles

uint32_t OdDgView::getDisplayStyleNumber() const {
  const auto x = findXAttribute<OdDgDisplayStyleNumberXAttribute>();
  return x && database() &&
                 database()
                     ->getTable<OdDgDisplayStyleTable>()
                     ->getAt(x->displayStyleNumber)
                     .isValid()
             ? x->displayStyleNumber
             : kNoDisplayStyle;
}

void OdDgView::setDisplayStyle(uint32_t entryId) {
  prepareWrite();
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  if (!database()) return;
  const auto style = database()
                         ->getTable<OdDgDisplayStyleTable>()
                         ->getAt(entryId)
                         .open<OdDgDisplayStyleTableRecord>();
  if (!style) return;
  OdDgDisplayStyleNumberXAttribute number;
  number.displayStyleNumber = entryId;
  addXAttribute(&number);
  style->applyToView(this);
}

void OdDgView::remapXAttributeIds(OdDgIdMapping& mapping) {
  const auto original = mapping.findOriginal(elementId()).open<OdDgView>();
  const uint32_t number = original ? original->getDisplayStyleNumber() : kNoDisplayStyle;
  if (original && original->database() != database()) {
    removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
    if (number == kNoDisplayStyle) return;
    const auto table = database()->getTable<OdDgDisplayStyleTable>(kOdDgForWrite);
    const auto style = original->database()
                           ->getTable<OdDgDisplayStyleTable>()
                           ->getAt(number)
                           .open<OdDgDisplayStyleTableRecord>();
    auto own = table->getAt(style->getName()).open<OdDgDisplayStyleTableRecord>();
    if (!own) {
      own = style->clone();
      table->add(own, false);
    }
    OdDgDisplayStyleNumberXAttribute translated;
    translated.displayStyleNumber = own->getEntryId();
    addXAttribute(&translated);
  }
}

// --- geometry

void OdDgView::scaleOwn(double factor) {
  if (factor == 0) throw OdError(eInvalidInput);
  origin_ = OdGePoint3d::kOrigin + origin_.asVector() * factor;
  eye_ = OdGePoint3d::kOrigin + eye_.asVector() * factor;
  delta_ = delta_ * factor;
  focalLength_ *= factor;
  length196_ *= factor;
}

void OdDgView::checkCamera(bool wanted) const {
  if (getUseCameraFlag() != wanted) throw OdError(eNotApplicable);
}

static void checkAxes(const OdGeMatrix3d& m) {
  for (int i = 0; i < 3; ++i)
    if (m.axis(i).cross(m.axis((i + 1) % 3)).length() <= kGeTol) throw OdError(eInvalidInput);
}

OdGeExtents3d OdDgView::box() const {
  const OdGePoint3d corner = rotation_ * origin_;
  return {corner, corner + delta_};
}

void OdDgView::setBox(const OdGeExtents3d& box) {
  prepareWrite();
  origin_ = rotation_.transpose() * box.min;
  delta_ = box.max - box.min;
}

OdGeExtents3d OdDgView::getExtents() const {
  checkCamera(false);
  return box();
}

void OdDgView::setExtents(const OdGeExtents3d& box) {
  checkCamera(false);
  setBox(box);
}

void OdDgView::turnTo(const OdGeMatrix3d& r) {
  checkCamera(false);
  checkAxes(r);
  prepareWrite();
  const OdGePoint3d corner = rotation_ * origin_;
  rotation_ = r;
  origin_ = rotation_.transpose() * corner;
}

double OdDgView::getBackClippingDistance() const {
  checkCamera(false);
  return back() >= 0 || front() >= 0 ? back() : std::max(back(), front());
}

double OdDgView::getFrontClippingDistance() const {
  checkCamera(false);
  return back() >= 0 || front() >= 0 ? front() : std::min(back(), front());
}

void OdDgView::setBackClippingDistance(double distance) {
  OdGeExtents3d box = getExtents();
  box.min.z = (rotation_ * eye_).z - std::max(distance, front());
  setBox(box);
}

void OdDgView::setFrontClippingDistance(double distance) {
  OdGeExtents3d box = getExtents();
  box.max.z = (rotation_ * eye_).z - std::min(distance, back());
  setBox(box);
}

void OdDgView::setLensAngle(double angle) {
  if (std::fabs(angle) <= kGeTol) throw OdError(eInvalidInput);
  prepareWrite();
  lensAngle_ = angle;
}

// How much longer the way to the middle of a camera's window is than the focal length.
static double slant(const OdDgView::Camera& c) {
  const double x = (c.extents.min.x + c.extents.max.x) / 2,
               y = (c.extents.min.y + c.extents.max.y) / 2;
  return c.focalLength == 0 ? 1 : std::sqrt((x * x + y * y) / (c.focalLength * c.focalLength) + 1);
}

constexpr double kHalfFilm = 5.8;  // what the lens angle spans at the focal length

OdDgView::Camera OdDgView::getCamera() const {
  checkCamera(true);
  Camera c;
  c.position = eye_;
  c.rotation = rotation_;
  c.lensAngle = lensAngle_;
  c.focalLength = focalLength_;
  if (c.focalLength == 0 && lensAngle_ != 0) c.focalLength = kHalfFilm / std::tan(lensAngle_ / 2);
  const OdGeVector3d v = rotation_ * (origin_ - eye_);
  c.extents = {{v.x, v.y}, {v.x + delta_.x, v.y + delta_.y}};
  const double s = slant(c);
  c.backClip = -v.z > 0 ? -v.z : -v.z / s;
  c.frontClip = delta_.z > 0 ? -v.z - delta_.z : delta_.z / s;
  return c;
}

// Of the focal length and the lens angle, one that is missing follows from the other.
void OdDgView::setUseCameraFlag(bool on) {
  prepareWrite();
  if (!on && getUseCameraFlag()) {
    focalLength_ = getCamera().focalLength;
    if (lensAngle_ == 0) lensAngle_ = 2 * std::atan2(kHalfFilm, focalLength_);
  }
  setFlag1Bit(kCameraBit, on);
}

void OdDgView::setCamera(const Camera& c) {
  checkCamera(true);
  checkAxes(c.rotation);
  if (c.extents.min.x > c.extents.max.x || c.extents.min.y > c.extents.max.y)
    throw OdError(eInvalidInput);
  prepareWrite();
  const double depth = c.backClip - c.frontClip, s = slant(c);
  const bool ahead = depth > 0 && c.frontClip >= 0;
  focalLength_ = c.focalLength;
  lensAngle_ = c.lensAngle != 0 ? c.lensAngle : 2 * std::atan2(kHalfFilm, c.focalLength);
  eye_ = c.position;
  rotation_ = c.rotation;
  delta_ = {c.extents.max.x - c.extents.min.x, c.extents.max.y - c.extents.min.y,
            ahead ? depth : c.frontClip * s};
  origin_ = eye_ + rotation_.transpose() * OdGeVector3d{c.extents.min.x, c.extents.min.y,
                                                        ahead ? -c.backClip : -c.backClip * s};
}

void OdDgView::fitToModelExtents() {
  const auto model = getModelId().open<OdDgModel>();
  OdGeExtents3d extents;
  if (!model || model->getGeomExtentsInPlane(elementId(), extents) != eOk ||
      !extents.isValidExtents())
    return;
  OdGeExtents3d box;
  for (int corner = 0; corner < 8; ++corner)
    box.addPoint(rotation_ * OdGePoint3d{corner & 1 ? extents.max.x : extents.min.x,
                                         corner & 2 ? extents.max.y : extents.min.y,
                                         corner & 4 ? extents.max.z : extents.min.z});
  const double diagonal = box.min.distanceTo(box.max);
  box.min.z -= diagonal / 2;
  box.max.z += diagonal / 2;
  // As wide or as high as the window asks for, with a margin.
  const double width = window_.right - window_.left, height = window_.bottom - window_.top;
  if (width != 0 && height != 0) {
    const OdGeVector3d d = box.max - box.min;
    OdGeVector3d pad;
    if (d.x / width <= d.y / height)
      pad.x = (width * d.y / height - d.x) / 2;
    else
      pad.y = (d.x * height / width - d.y) / 2;
    const double margin = 0.01 * std::max(d.x, d.y);
    pad = pad + OdGeVector3d{margin, margin, margin};
    box = {box.min - pad, box.max + pad};
  }
  setBox(box);
  length196_ = 0;
}
