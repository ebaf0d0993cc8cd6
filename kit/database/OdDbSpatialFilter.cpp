/*
 * Finds or makes the clipping filter of an object through its extension dictionary and moves the
 * filter's data to and from files. Both of() functions go through filterIn(), which descends two
 * dictionary levels with entryOf(). fields() fixes the order of the data; its two matrices pass
 * through matrixFields(), which settles on reading how the twelve numbers are laid out.
 */
#include "kit/database/OdDbSpatialFilter.h"

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbSpatialFilter)

namespace {
template <class T>
T* entryOf(OdDbObjectId dictionary, const char* name, bool create) {
  OdDbDictionary* d = dictionary.get<OdDbDictionary>();
  if (!d) return nullptr;
  // With create, a new T is set under a name that yields no T; without it the result is null.
  if (T* present = d->getAt(name).get<T>()) return present;
  return create ? d->setAt(name, odNew<T>()).template get<T>() : nullptr;
}

OdDbSpatialFilter* filterIn(OdDbObjectId extension, bool create) {
  OdDbDictionary* filters = entryOf<OdDbDictionary>(extension, "ACAD_FILTER", create);
  return filters ? entryOf<OdDbSpatialFilter>(filters->objectId(), "SPATIAL", create) : nullptr;
}
}  // namespace

OdDbSpatialFilter* OdDbSpatialFilter::of(OdDbObject* reference, bool create) {
  return filterIn(
      create ? reference->createExtensionDictionary() : reference->extensionDictionary(), create);
}

const OdDbSpatialFilter* OdDbSpatialFilter::of(const OdDbObject& reference) {
  return filterIn(reference.extensionDictionary(), false);
}

static bool hasSquareRows(const OdGeMatrix3d& m) {
  constexpr double kTol = 1e-6;
  const auto row = [&m](int i) { return OdGeVector3d(m(i, 0), m(i, 1), m(i, 2)); };
  return !m.isSingular() && row(0).isPerpendicularTo(row(1), kTol) &&
         row(1).isPerpendicularTo(row(2), kTol) && row(2).isPerpendicularTo(row(0), kTol);
}

// Row by row; in some files column by column. Both matrices only turn, scale and move, so that the
// rows tell which.
static void matrixFields(OdDbFields& f, OdGeMatrix3d& m) {
  double values[12];
  for (int i = 0; i < 12; ++i) values[i] = m(i / 4, i % 4);
  for (double& value : values) f.real(40, value);
  if (!f.reading()) return;
  // Value 5 goes to row 1, column 1 when taken by rows and to row 2, column 1 by columns. The
  // third pass puts the row layout back when neither one gives perpendicular rows.
  for (const bool byColumns : {false, true, false}) {
    for (int i = 0; i < 12; ++i)
      m(byColumns ? i % 3 : i / 4, byColumns ? i / 3 : i % 4) = values[i];
    if (hasSquareRows(m)) return;
  }
}

void OdDbSpatialFilter::fields(OdDbFields& f) {
  f.subclass("AcDbFilter");
  f.subclass("AcDbSpatialFilter");
  int64_t n = boundary.size();
  f.int16(70, n);
  f.listItems(10, n, boundary, [&](OdGePoint2d& p) { f.rawPoint2d(10, p); });
  f.vector(210, normal);
  f.point(11, origin);
  f.int16(71, enabled);
  f.int16(72, clipsFront);
  if (clipsFront) f.real(40, frontDistance);
  f.int16(73, clipsBack);
  if (clipsBack) f.real(41, backDistance);
  matrixFields(f, inverseBlockTransform);
  matrixFields(f, clipSpaceTransform);
}
