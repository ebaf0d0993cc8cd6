#include "dgn/source/tables/OdDgMatrix.h"

#include "dgn/source/elements/CDGComplexGeneral.h"

ODRX_DEFINE(OdDgMatrixHeader)
ODRX_DEFINE(OdDgMatrixIntegerData)
ODRX_DEFINE(OdDgMatrixDoubleData)

void OdDgMatrixHeader::fields(OdDgFiler& f) {
  f.kept(data_);
  for (int32_t& v : values_) f.i32(v);
}

OdResult OdDgMatrixHeader::transformByOwn(const OdGeMatrix3d&) {
  components()->forEach(kOdDgForWrite, [this](OdDgElement& e) {
    if (e.isKindOf(OdDgMatrixDoubleData::rxClass()))
      static_cast<OdDgMatrixDoubleData&>(e).kind_ = getKind();
  });
  return eOk;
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
  for (size_t i = 0; i + 2 < values_.size(); i += 3) {
    double* v = &values_[i];
    OdGePoint3d p{v[0], v[1], v[2]};
    if (kind_ == OdDgMatrixHeader::kPoints) p = m * p;
    if (kind_ == OdDgMatrixHeader::kNormals) {
      OdGeVector3d normal = m * p.asVector();
      if (normal.normalizeSafe()) p = OdGePoint3d() + normal;
    }
    v[0] = p.x, v[1] = p.y, v[2] = p.z;
  }
  return eOk;
}
