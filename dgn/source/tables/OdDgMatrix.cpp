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
  for (size_t i = 0; i + 2 < values.size(); i += 3) {
    OdGePoint3d p{values[i], values[i + 1], values[i + 2]};
    if (!areNormals)
      p = m * p;
    else if (OdGeVector3d normal = m * p.asVector(); normal.normalizeSafe())
      p = OdGePoint3d() + normal;
    values[i] = p.x;
    values[i + 1] = p.y;
    values[i + 2] = p.z;
  }
}

OdResult OdDgMatrixHeader::transformByOwn(const OdGeMatrix3d& m) {
  if (getKind() != kPoints && getKind() != kNormals) return eOk;
  std::vector<double> all;
  components()->forEachOf<OdDgMatrixDoubleData>(kOdDgForRead, [&all](OdDgMatrixDoubleData& piece) {
    all.insert(all.end(), piece.getValues().begin(), piece.getValues().end());
  });
  transformTriples(all, m, getKind() == kNormals);
  auto next = all.begin();
  components()->forEachOf<OdDgMatrixDoubleData>(kOdDgForWrite,
                                                [&next](OdDgMatrixDoubleData& piece) {
                                                  for (double& value : piece.getValuesForWrite())
                                                    value = *next++;
                                                });
  return eOk;
}

void OdDgMatrixHeader::scaleOwn(double factor) {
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

OdResult OdDgMatrixDoubleData::transformByOwn(const OdGeMatrix3d& m) {
  transformTriples(values_, m, false);
  return eOk;
}

void OdDgMatrixDoubleData::scaleOwn(double factor) {
  for (double& value : values_) value *= factor;
}
