/*
 * Keeps one orientation beside each vertex, packed as four doubles: two rows of a plane matrix in
 * 2D, a quaternion in 3D. The stored list may be shorter than the vertex list. Reading takes a
 * missing entry as unturned, while writing, reversing and filing pad the list first, so that
 * indexes in both lists match. Conversion and transformation go through getOrientationAt and
 * setOrientationAt, which hide the packing.
 */
#include "dgn/source/curves/OdDgPointString.h"

ODDG_DEFINE_2D_AND_3D(OdDgPointString)

OdDgPointString::Stored OdDgPointString::stored(const OdGeMatrix3d& m) const {
  if (!is3dForm()) return {m(0, 0), m(0, 1), m(1, 0), m(1, 1)};
  const OdGeQuaternion q = matrixToQuaternion(m);
  return {q.w, q.x, q.y, q.z};
}

void OdDgPointString::completeOrientations() {
  // Only new entries at the end get the unturned value, and those already there stay. Entries
  // beyond the last vertex are cut off.
  orientations_.resize(getVerticesCount(), stored({}));
}

void OdDgPointString::addVertex(const OdGePoint3d& p, const OdGeMatrix3d& rotation) {
  addVertex(p);
  setOrientationAt(vertices().size() - 1, rotation);
}

OdGeMatrix3d OdDgPointString::getOrientationAt(int index) const {
  // The result isn't needed: the call is there for its range check, which also stops a negative
  // index before the casts below.
  vertices().at(index);
  if (size_t(index) >= orientations_.size()) return {};
  const Stored& s = orientations_[size_t(index)];
  OdGeMatrix3d m;
  // Four zeros are no rotation as a quaternion, so they are read as unturned instead of being
  // converted.
  if (is3dForm()) return s == Stored{} ? m : quaternionToMatrix3d({s[0], s[1], s[2], s[3]});
  // Entry 2, for example, goes to row 1, column 0. The rest of the matrix stays as the default has
  // it.
  for (int i = 0; i < 4; ++i) m(i / 2, i % 2) = s[size_t(i)];
  return m;
}

void OdDgPointString::setOrientationAt(int index, const OdGeMatrix3d& rotation) {
  prepareWrite();
  vertices().at(index);
  completeOrientations();
  orientations_[size_t(index)] = stored(rotation);
}

void OdDgPointString::removeVertexAt(int index) {
  OdDgMultiVertex::removeVertexAt(index);
  // A vertex whose orientation was never stored lies beyond the end of the list, and there is
  // nothing to erase.
  if (size_t(index) < orientations_.size()) orientations_.erase(orientations_.begin() + index);
}

void OdDgPointString::removeAllVertices() {
  OdDgMultiVertex::removeAllVertices();
  orientations_.clear();
}

void OdDgPointString::reverse() {
  OdDgMultiVertex::reverse();
  // Without the padding, a single stored orientation of three vertices would stay at index 0,
  // though its vertex has moved to index 2.
  completeOrientations();
  std::reverse(orientations_.begin(), orientations_.end());
}

// What is left of a rotation in the plane is where its X axis points to.
static OdGeMatrix3d inPlan(const OdGeMatrix3d& rotation) {
  // The Y axis is X after a quarter turn, (x, y) to (-y, x), so tilt and mirroring of the rotation
  // are dropped.
  const OdGeVector3d x = rotation.axis(0);
  return rotationFromAxes({x.x, x.y, 0}, {-x.y, x.x, 0});
}

OdDgElementPtr OdDgPointString::convertTo(bool is3d) const {
  const OdDgElementPtr converted = OdDgMultiVertex::convertTo(is3d);
  // The base hands back this very element when it has the wanted form already, and its
  // orientations are in place.
  if (converted == this) return converted;
  auto& other = static_cast<OdDgPointString&>(*converted);
  // The setter of the new element packs by its own form, so the four doubles can't simply be
  // copied over.
  for (int i = 0; i < vertices().size(); ++i)
    other.setOrientationAt(i, is3d ? getOrientationAt(i) : inPlan(getOrientationAt(i)));
  return converted;
}

void OdDgPointString::fields(OdDgFiler& f) {
  OdDgMultiVertex::fields(f);
  // The base comes first, so that the number of vertices is settled when the list is sized to it.
  // Four doubles for each vertex follow, the 32 bytes that bytesPerVertex adds.
  completeOrientations();
  for (Stored& orientation : orientations_)
    for (double& v : orientation) f.real(v);
}

OdResult OdDgPointString::transformByOwn(const OdGeMatrix3d& m) {
  for (int i = 0; i < vertices().size(); ++i) {
    // The product may carry a scale from m, so it isn't stored as it is: a rotation is built again
    // from its X and Y axes, or in 2D from X alone.
    const OdGeMatrix3d turned = m * getOrientationAt(i);
    setOrientationAt(
        i, is3dForm() ? rotationFromAxes(turned.axis(0), turned.axis(1)) : inPlan(turned));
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
