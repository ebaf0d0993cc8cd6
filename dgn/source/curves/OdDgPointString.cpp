#include "dgn/source/curves/OdDgPointString.h"

ODDG_DEFINE_2D_AND_3D(OdDgPointString)

OdDgPointString::Stored OdDgPointString::stored(const OdGeMatrix3d& m, bool is3d) const {
  if (!is3d) return {m(0, 0), m(0, 1), m(1, 0), m(1, 1)};
  const OdGeQuaternion q = matrixToQuaternion(m);
  return {q.w, q.x, q.y, q.z};
}

void OdDgPointString::completeOrientations() {
  orientations_.resize(getVerticesCount(), stored({}, is3dForm()));
}

void OdDgPointString::addVertex(const OdGePoint3d& p, const OdGeMatrix3d& rotation) {
  addVertex(p);
  setOrientationAt(vertices().size() - 1, rotation);
}

OdGeMatrix3d OdDgPointString::getOrientationAt(int index) const {
  vertices().at(index);
  if (size_t(index) >= orientations_.size()) return {};
  const Stored& s = orientations_[size_t(index)];
  if (is3dForm()) return quaternionToMatrix3d({s[0], s[1], s[2], s[3]});
  OdGeMatrix3d m;
  m(0, 0) = s[0], m(0, 1) = s[1], m(1, 0) = s[2], m(1, 1) = s[3];
  return m;
}

void OdDgPointString::setOrientationAt(int index, const OdGeMatrix3d& rotation) {
  prepareWrite();
  vertices().at(index);
  completeOrientations();
  orientations_[size_t(index)] = stored(rotation, is3dForm());
}

void OdDgPointString::removeVertexAt(int index) {
  OdDgMultiVertex::removeVertexAt(index);
  if (size_t(index) < orientations_.size()) orientations_.erase(orientations_.begin() + index);
}

void OdDgPointString::removeAllVertices() {
  OdDgMultiVertex::removeAllVertices();
  orientations_.clear();
}

void OdDgPointString::reverse() {
  OdDgMultiVertex::reverse();
  completeOrientations();
  std::reverse(orientations_.begin(), orientations_.end());
}

// What is left of a rotation in the plane is where its X axis points to.
OdDgPointString::Stored OdDgPointString::convertedOrientation(int index, bool to3d) const {
  const OdGeMatrix3d m = getOrientationAt(index);
  const OdGeVector2d x = m.axis(0).convert2d();
  return stored(to3d ? m : rotationFromAxes({x.x, x.y, 0}, {-x.y, x.x, 0}), to3d);
}

void OdDgPointString::fields(OdDgFiler& f) {
  OdDgMultiVertex::fields(f);
  const bool to3d = f.filerKind() == f.k2dTo3d, converts = to3d || f.filerKind() == f.k3dTo2d;
  completeOrientations();
  for (size_t i = 0; i < orientations_.size(); ++i) {
    Stored s = converts && !f.reading() ? convertedOrientation(int(i), to3d) : orientations_[i];
    for (double& v : s) f.real(v);
    if (!f.reading()) continue;
    if (is3dForm() && s == Stored{}) s[0] = 1;
    orientations_[i] = s;
  }
}

OdResult OdDgPointString::transformByOwn(const OdGeMatrix3d& m) {
  completeOrientations();
  for (size_t i = 0; i < orientations_.size(); ++i) {
    const OdGeMatrix3d turned = m * getOrientationAt(int(i));
    const OdGeVector3d x = turned.axis(0);
    orientations_[i] =
        stored(rotationFromAxes(is3dForm() ? x : OdGeVector3d(x.x, x.y, 0),
                                is3dForm() ? turned.axis(1) : OdGeVector3d(-x.y, x.x, 0)),
               is3dForm());
  }
  return OdDgMultiVertex::transformByOwn(m);
}

bool OdDgPointString::worldDrawOwn(OdGiWorldDraw& draw) const {
  const int n = vertices().size();
  if (!isContinuous())
    draw.geometry().polypoint(n, vertices().getPtr());
  else if (n)
    draw.geometry().polyline(n, vertices().getPtr());
  return true;
}
