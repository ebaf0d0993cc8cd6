/*
 * Files matrix headers and their pieces, and transforms and scales the numbers. For a transform
 * the header gathers the used values of its pieces into one row, changes that and copies it back
 * over the same pieces in the same order, since a triple may be split between two. Scaling needs
 * no such row, so each piece does its own.
 */
#include "dgn/source/tables/OdDgMatrix.h"

#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgMatrixHeader)
ODRX_DEFINE(OdDgMatrixIntegerData)
ODRX_DEFINE(OdDgMatrixDoubleData)

void OdDgMatrixHeader::fields(OdDgFiler& f) {
  f.kept(data_);
  for (int32_t& v : values_) f.i32(v);
}

// An incomplete one at the end stays as it is.
static void transformTriples(std::vector<double>& values, const OdGeMatrix3d& m, bool areNormals) {
  // Of 7 values, those at 0 to 5 change and the one at 6 is left.
  for (size_t i = 0; i + 2 < values.size(); i += 3) {
    OdGePoint3d p{values[i], values[i + 1], values[i + 2]};
    // A normal goes through as a vector, so a translation doesn't affect it, and comes out with
    // length 1. If it can't be normalized, the old one stays.
    if (!areNormals)
      p = m * p;
    else if (OdGeVector3d normal = m * p.asVector(); normal.normalizeSafe())
      p = OdGePoint3d() + normal;
    values[i] = p.x;
    values[i + 1] = p.y;
    values[i + 2] = p.z;
  }
}

std::vector<double> OdDgMatrixHeader::getDoubles() const {
  std::vector<double> all;
  components()->forEachOf<OdDgMatrixDoubleData>(kOdDgForRead, [&all](OdDgMatrixDoubleData& piece) {
    const auto first = piece.getValues().begin();
    all.insert(all.end(), first, first + long(piece.getUsedCount()));
  });
  return all;
}

OdResult OdDgMatrixHeader::transformByOwn(const OdGeMatrix3d& m) {
  if (getKind() != kPoints && getKind() != kNormals) return eOk;
  std::vector<double> all = getDoubles();
  transformTriples(all, m, getKind() == kNormals);
  // One iterator runs across all pieces. It stays in step because nothing between the two passes
  // alters a used count.
  auto next = all.begin();
  components()->forEachOf<OdDgMatrixDoubleData>(
      kOdDgForWrite, [&next](OdDgMatrixDoubleData& piece) {
        std::copy_n(next, piece.getUsedCount(), piece.getValuesForWrite().begin());
        next += long(piece.getUsedCount());
      });
  return eOk;
}

void OdDgMatrixHeader::scaleOwn(double factor) {
  // Normals are directions and keep their length when a mesh is scaled.
  if (getKind() != kPoints) return;
  components()->forEach(kOdDgForWrite, [factor](OdDgElement& piece) { piece.scale(factor); });
}

static void number(OdDgFiler& f, int32_t& v) { f.i32(v); }
static void number(OdDgFiler& f, double& v) { f.real(v); }

template <class T>
void OdDgMatrixData<T>::fields(OdDgFiler& f) {
  if (!f.reading() && values_.size() > maxValueCount()) throw OdError(eInvalidInput);
  auto count = uint32_t(values_.size());
  f.kept(data_);
  f.u32(count);
  f.i32(declaredCount_);
  f.u32(format_);
  f.i32(last_);
  f.list(values_, count, sizeof(T), [&f](T& v) { number(f, v); });
}
template class OdDgMatrixData<int32_t>;
template class OdDgMatrixData<double>;

size_t OdDgMatrixDoubleData::getUsedCount() const {
  // With 12 values, a declared count of 10 gives 10, one of 20 gives 12, and 0 or less gives all
  // 12.
  return getDeclaredCount() > 0 ? std::min(size_t(getDeclaredCount()), values_.size())
                                : values_.size();
}

OdResult OdDgMatrixDoubleData::transformByOwn(const OdGeMatrix3d& m) {
  transformTriples(values_, m, false);
  return eOk;
}

void OdDgMatrixDoubleData::scaleOwn(double factor) {
  for (double& value : values_) value *= factor;
}
