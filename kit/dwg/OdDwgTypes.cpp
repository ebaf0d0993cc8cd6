/*
 * Translates between the fixed type numbers of DWG objects and their class names. Both functions
 * search one constant table: by number with a binary search, by name from front to back. Neither
 * looks at the release from which a number holds, so a caller that writes or reads an older
 * release has to compare the entry's since itself.
 */
#include "kit/dwg/OdDwgTypes.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace {

// Must stay in ascending order of number, because odDwgFixedType searches it by halves; an entry
// out of place could make itself or others impossible to find. Numbers may be left out, as 0x09
// and 0x36 are. Entries without a release take the default, kR13.
constexpr OdDwgFixedType kTypes[] = {
    {0x01, "AcDbText", true},
    {0x02, "AcDbAttribute", true},
    {0x03, "AcDbAttributeDefinition", true},
    {0x04, "AcDbBlockBegin", true},
    {0x05, "AcDbBlockEnd", true},
    {0x06, "AcDbSequenceEnd", true},
    {0x07, "AcDbBlockReference", true},
    {0x08, "AcDbMInsertBlock", true},
    {0x0A, "AcDb2dVertex", true},
    {0x0B, "AcDb3dPolylineVertex", true},
    {0x0C, "AcDbPolygonMeshVertex", true},
    {0x0D, "AcDbPolyFaceMeshVertex", true},
    {0x0E, "AcDbFaceRecord", true},
    {0x0F, "AcDb2dPolyline", true},
    {0x10, "AcDb3dPolyline", true},
    {0x11, "AcDbArc", true},
    {0x12, "AcDbCircle", true},
    {0x13, "AcDbLine", true},
    {0x14, "AcDbOrdinateDimension", true},
    {0x15, "AcDbRotatedDimension", true},
    {0x16, "AcDbAlignedDimension", true},
    {0x17, "AcDb3PointAngularDimension", true},
    {0x18, "AcDb2LineAngularDimension", true},
    {0x19, "AcDbRadialDimension", true},
    {0x1A, "AcDbDiametricDimension", true},
    {0x1B, "AcDbPoint", true},
    {0x1C, "AcDbFace", true},
    {0x1D, "AcDbPolyFaceMesh", true},
    {0x1E, "AcDbPolygonMesh", true},
    {0x1F, "AcDbSolid", true},
    {0x20, "AcDbTrace", true},
    {0x21, "AcDbShape", true},
    {0x22, "AcDbViewport", true},
    {0x23, "AcDbEllipse", true},
    {0x24, "AcDbSpline", true},
    {0x25, "AcDbRegion", true},
    {0x26, "AcDb3dSolid", true},
    {0x27, "AcDbBody", true},
    {0x28, "AcDbRay", true},
    {0x29, "AcDbXline", true},
    {0x2A, "AcDbDictionary", false},
    {0x2B, "AcDbOleFrame", true},
    {0x2C, "AcDbMText", true},
    {0x2D, "AcDbLeader", true},
    {0x2E, "AcDbFcf", true},
    {0x2F, "AcDbMline", true},
    {0x30, "AcDbBlockTable", false},
    {0x31, "AcDbBlockTableRecord", false},
    {0x32, "AcDbLayerTable", false},
    {0x33, "AcDbLayerTableRecord", false},
    {0x34, "AcDbTextStyleTable", false},
    {0x35, "AcDbTextStyleTableRecord", false},
    {0x38, "AcDbLinetypeTable", false},
    {0x39, "AcDbLinetypeTableRecord", false},
    {0x3C, "AcDbViewTable", false},
    {0x3D, "AcDbViewTableRecord", false},
    {0x3E, "AcDbUCSTable", false},
    {0x3F, "AcDbUCSTableRecord", false},
    {0x40, "AcDbViewportTable", false},
    {0x41, "AcDbViewportTableRecord", false},
    {0x42, "AcDbRegAppTable", false},
    {0x43, "AcDbRegAppTableRecord", false},
    {0x44, "AcDbDimStyleTable", false},
    {0x45, "AcDbDimStyleTableRecord", false},
    {0x46, "AcDbVXTable", false},
    {0x47, "AcDbVXTableRecord", false},
    {0x48, "AcDbGroup", false},
    {0x49, "AcDbMlineStyle", false},
    {0x4A, "AcDbOle2Frame", true},
    {0x4C, "AcDbLongTransaction", false},
    {0x4D, "AcDbPolyline", true, OdDb::kR2000},
    {0x4E, "AcDbHatch", true, OdDb::kR2000},
    {0x4F, "AcDbXrecord", false, OdDb::kR2000},
    {0x50, "AcDbPlaceHolder", false, OdDb::kR2004},
    {0x51, "AcDbVbaProject", false, OdDb::kR2004},
    {0x52, "AcDbLayout", false, OdDb::kR2004},
    {kDwgProxyEntity, "AcDbProxyEntity", true},
    {kDwgProxyObject, "AcDbProxyObject", false},
};

}  // namespace

// The pointer leads into the static table, so it stays valid and nobody has to free it.
const OdDwgFixedType* odDwgFixedType(int number) {
  // Finds the first entry whose number is not below the one sought, which need not be equal to it.
  const auto* at = std::lower_bound(std::begin(kTypes), std::end(kTypes), number,
                                    [](const OdDwgFixedType& t, int n) { return t.number < n; });
  // For 0x09 the search stops at 0x0A, so the number has to be compared; above 499 it stops at the
  // end, which must not be read.
  return at != std::end(kTypes) && at->number == number ? at : nullptr;
}

// The names are in no order, so this goes through them all; the comparison is exact, including
// case.
int odDwgFixedNumber(const char* className) {
  for (const OdDwgFixedType& t : kTypes)
    if (!std::strcmp(t.className, className)) return t.number;
  // No entry has the number 0, so it is free to mean none.
  return 0;
}
