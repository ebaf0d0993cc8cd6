/*
 * Translates a view into an eye, a target and a field, and back again. Reading splits on the
 * camera flag into cameraParameters and boxParameters. Applying reads the present parameters first
 * and compares: if the place differs, the camera or box is built anew, otherwise only changed clip
 * distances are set, and render mode and display style follow on their own. Both directions put
 * the target one unit from the eye, which is why clip distances are turned over as 1 - distance
 * everywhere.
 */
#include "dgn/source/tables/OdDgViewParameters.h"

#include "dgn/source/models/OdDgModel.h"

namespace {

// Half of a film of 36 by 24 mm, in metres.
constexpr double kHalfWidth = 0.018, kHalfHeight = 0.012;

// The view's own codes of what the render modes stand for, and whether edges are shown.
struct Mode {
  int code;
  bool edges;
};
// The position in this table is the render mode, so the order must stay. Codes 5 and 6 occur
// twice, without edges as modes 3 and 4 and with them as 5 and 6.
constexpr Mode kModes[] = {{0, false}, {2, false}, {4, false}, {5, false},
                           {6, false}, {5, true},  {6, true}};

int renderModeOf(const OdDgView& view) {
  constexpr int kSameAs[] = {0, 0, 2, 4, 4, 5, 6, 6};
  const int code = view.getDisplayMode() < 8 ? kSameAs[view.getDisplayMode()] : 0;
  // Below code 5 the table has no entry with edges, so the flag must be ignored there or the
  // search would find nothing. Display mode 7 with edges becomes code 6 and ends as mode 6.
  const bool edges = code > 4 && view.getShowVisibleEdgesFlag();
  for (int mode = 0; mode < 7; ++mode)
    if (kModes[mode].code == code && kModes[mode].edges == edges) return mode;
  return 0;
}

double twistOf(const OdGeVector3d& up, const OdGeVector3d& z) {
  return up.cross(z).angleTo(z.perpVector(), z);
}

// Where one side of a camera's window lies on the film, and where on the screen.
void windowToScreen(double low, double high, double& from, double& to) {
  const double size = high - low;
  // The end farther from the axis is pinned to the edge of the film, 0 or 1, and the other follows
  // from it: a window from -3 to 1 gives 0 and 1.5. An empty window always counts as low, which
  // keeps the division below away from a size of 0.
  const bool isLow = std::fabs(high) <= std::fabs(low);
  from = isLow ? 0 : 1 - 2 * high / size;
  to = isLow && size != 0 ? -2 * low / size : 1;
}
void screenToWindow(double from, double to, double halfFilm, double& low, double& high) {
  const double center = (from + to) / 2;
  const bool isLow = std::fabs(from) <= std::fabs(to - 1);
  const double part = isLow ? center : 1 - center;
  // Undoes windowToScreen: 0 and 1.5 have their center at 0.75, and with a half film of 3 the
  // window is again -3 to 1. The negated test also refuses NaN.
  if (!(part > 0)) throw OdError(eInvalidInput);
  low = isLow ? -halfFilm : halfFilm - halfFilm / part;
  high = isLow ? halfFilm / part - halfFilm : halfFilm;
}

void cameraParameters(const OdDgView& view, ViewParameters& p) {
  const OdDgView::Camera c = view.getCamera();
  const OdGeExtents2d& w = c.extents;
  p.position = c.position;
  p.target = c.position - p.direction;
  const double width = std::max(std::fabs(w.min.x), std::fabs(w.max.x)),
               height = std::max(std::fabs(w.min.y), std::fabs(w.max.y));
  // The tighter of the two directions decides, in millimetres: a focal length of 0.05 with half
  // sides of 0.018 and 0.012 gives 50. An empty window leaves the default.
  if (width > 0 && height > 0)
    p.lensLength =
        1000 * std::min(c.focalLength * kHalfWidth / width, c.focalLength * kHalfHeight / height);
  windowToScreen(w.min.x, w.max.x, p.lowerLeftCorner.x, p.upperRightCorner.x);
  windowToScreen(w.min.y, w.max.y, p.lowerLeftCorner.y, p.upperRightCorner.y);
  p.frontClipDistance = 1 - c.frontClip;
  p.backClipDistance = 1 - c.backClip;
}

void boxParameters(const OdDgView& view, ViewParameters& p) {
  const OdGeExtents3d box = view.getExtents();
  const OdGePoint3d center = view.getRotation().transpose() * box.center();
  p.fieldWidth = box.max.x - box.min.x;
  // Only the part along the direction counts; a sideways offset of the eye is dropped.
  p.fieldHeight = box.max.y - box.min.y;
  // The eye stands as far from the middle as it does in the view, straight before it.
  const double distance = (view.getCameraPosition() - center).dot(p.direction);
  const bool isNear = std::fabs(distance) <= kGeTol || std::fabs(distance) > 1e10;
  p.position = center + p.direction * (isNear ? -1 : distance);
  p.target = p.position - p.direction;
  p.frontClipDistance = 1 - view.getFrontClippingDistance();
  p.backClipDistance = 1 - view.getBackClippingDistance();
}

bool same(double a, double b) { return std::fabs(a - b) <= kGeTol; }

bool isSamePlace(const ViewParameters& a, const ViewParameters& b) {
  // Clip distances are left out because applyClipping deals with them, and the twist because it
  // follows from the directions. The lens matters only with a camera, and any offset counts as a
  // move.
  const bool isSameCamera = !a.isPerspective || (same(a.lensLength, b.lensLength) &&
                                                 a.lowerLeftCorner.isEqualTo(b.lowerLeftCorner) &&
                                                 a.upperRightCorner.isEqualTo(b.upperRightCorner));
  return a.isPerspective == b.isPerspective && isSameCamera && a.position.isEqualTo(b.position) &&
         a.target.isEqualTo(b.target) && a.direction.isEqualTo(b.direction) &&
         a.upVector.isEqualTo(b.upVector) && same(a.fieldWidth, b.fieldWidth) &&
         same(a.fieldHeight, b.fieldHeight) && b.viewOffset.length() <= kGeTol;
}

// The rotation of a view whose eye looks against a direction.
OdGeMatrix3d rotationOf(const ViewParameters& p) {
  OdGeVector3d direction = p.direction, up = p.upVector;
  if (!direction.normalizeSafe())
    direction = up.length() > kGeTol ? up.perpVector() : OdGeVector3d::kZAxis;
  if (!up.normalizeSafe()) up = direction.perpVector();
  OdGeVector3d across = up.cross(direction);
  // Nothing is left here when the up vector runs along the direction. One that merely leans is set
  // upright by the second cross product: (0, 1, 1) seen along z becomes (0, 1, 0).
  if (!across.normalizeSafe()) throw OdError(eInvalidInput);
  return OdGeMatrix3d::coordSystem({}, across, direction.cross(across), direction).transpose();
}

void applyCamera(OdDgView& view, const ViewParameters& p, const OdGeMatrix3d& rotation) {
  OdDgView::Camera c;
  c.rotation = rotation;
  // The eye is put one unit from the target, whatever position the parameters give.
  c.position = p.target + rotation.transpose().axis(2);
  c.focalLength = p.lensLength / 1000;
  if (!(c.focalLength > 0)) throw OdError(eInvalidInput);
  c.lensAngle = 2 * std::atan(view.kHalfFilm / c.focalLength);
  // cameraParameters leaves both field sizes at 1, so a view that was read and applied again gets
  // the film's own half sides here.
  const double size = std::min(p.fieldWidth, p.fieldHeight);
  OdGePoint2d &low = c.extents.min, &high = c.extents.max;
  screenToWindow(p.lowerLeftCorner.x, p.upperRightCorner.x, kHalfWidth * size, low.x, high.x);
  screenToWindow(p.lowerLeftCorner.y, p.upperRightCorner.y, kHalfHeight * size, low.y, high.y);
  c.frontClip = 1 - p.frontClipDistance;
  c.backClip = 1 - p.backClipDistance;
  // The lens and the window have been checked by now, before the view is touched. The flag must be
  // on first, or setCamera raises eNotApplicable.
  view.setUseCameraFlag(true);
  view.setCamera(c);
}

void applyBox(OdDgView& view, const ViewParameters& p, const OdGeMatrix3d& rotation) {
  const OdGePoint3d target = rotation * p.target;
  const double eye = (rotation * p.position).z;
  const OdGePoint3d center(target.x + p.viewOffset.x, target.y + p.viewOffset.y, 0);
  const OdGeVector3d half(p.fieldWidth / 2, p.fieldHeight / 2, 0);
  OdGeExtents3d box{center - half, center + half};
  // A back clip distance of -9 means 10 ahead of the eye, so the box ends 10 below the eye's z.
  box.min.z = eye - (1 - p.backClipDistance);
  box.max.z = std::max(box.min.z, eye - (1 - p.frontClipDistance));
  view.setUseCameraFlag(false);
  view.setCameraPosition(p.position);
  view.setRotation(rotation);
  view.setExtents(box);
}

template <class Side>
void applyClipping(Side& side, const ViewParameters& now, const ViewParameters& wanted) {
  // Front first, so that a back coming nearer isn't stopped by the old front. Going from 6 and 10
  // to 12 and 20, the front of a box halts at 10, the back moves to 20, and the second call brings
  // the front to 12.
  const bool isFrontNew = !same(now.frontClipDistance, wanted.frontClipDistance);
  if (isFrontNew) side.setFrontClippingDistance(1 - wanted.frontClipDistance);
  if (same(now.backClipDistance, wanted.backClipDistance)) return;
  side.setBackClippingDistance(1 - wanted.backClipDistance);
  // The former back may have been in its way.
  if (isFrontNew) side.setFrontClippingDistance(1 - wanted.frontClipDistance);
}

}  // namespace

ViewParameters getViewParameters(const OdDgView& view) {
  ViewParameters p;
  const OdGeMatrix3d toWorld = view.getRotation().transpose();
  // The direction has to be set before the branch below, as both helpers place the target with it.
  p.direction = toWorld * OdGeVector3d::kZAxis;
  p.upVector = toWorld * OdGeVector3d::kYAxis;
  p.viewTwist = twistOf(p.upVector, p.direction);
  p.isPerspective = view.getUseCameraFlag();
  p.isPerspective ? cameraParameters(view, p) : boxParameters(view, p);
  p.renderMode = renderModeOf(view);
  p.displayStyle = view.getDisplayStyleId();
  return p;
}

void applyViewParameters(OdDgView& view, const ViewParameters& wanted) {
  const ViewParameters now = getViewParameters(view);
  if (!isSamePlace(now, wanted))
    (wanted.isPerspective ? applyCamera : applyBox)(view, wanted, rotationOf(wanted));
  else if (now.isPerspective)
    applyClipping(view.asCamera(), now, wanted);
  else
    applyClipping(view.asOrthography(), now, wanted);
  if (wanted.renderMode != now.renderMode && wanted.renderMode >= 0 && wanted.renderMode < 7) {
    const Mode& mode = kModes[wanted.renderMode];
    view.setDisplayMode(mode.code);
    // For the lower codes the flag stays as it is, since renderModeOf doesn't look at it there.
    if (mode.code > 4) view.setShowVisibleEdgesFlag(mode.edges);
  }
  if (wanted.displayStyle != now.displayStyle) view.setDisplayStyle(wanted.displayStyle);
}

bool getViewExtents(const OdDgView& view, OdGeExtents3d& extents) {
  const auto model = view.getModelId().open<OdDgModel>();
  OdGeExtents3d box;
  if (!model || model->getGeomExtentsInPlane(view.elementId(), box) != eOk || !box.isValidExtents())
    return false;
  const ViewParameters p = getViewParameters(view);
  // The right factor acts first: the target is moved to the zero point, then the box is turned
  // into view coordinates.
  extents =
      odDgTransformedBox(box, view.getRotation() * OdGeMatrix3d::translation(-p.target.asVector()));
  return true;
}
