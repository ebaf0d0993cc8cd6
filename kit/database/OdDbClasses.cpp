// The register of all classes of drawings: one row for each, parents first.
#include <QHash>

#include "kit/database/OdDb2dPolyline.h"
#include "kit/database/OdDbBlockReference.h"
#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbCurves.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDgnLSDraw.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDictionaryVar.h"
#include "kit/database/OdDbDimAssoc.h"
#include "kit/database/OdDbDimension.h"
#include "kit/database/OdDbEllipse.h"
#include "kit/database/OdDbField.h"
#include "kit/database/OdDbGroup.h"
#include "kit/database/OdDbHatch.h"
#include "kit/database/OdDbHyperlink.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbLayout.h"
#include "kit/database/OdDbLeader.h"
#include "kit/database/OdDbLight.h"
#include "kit/database/OdDbMLeader.h"
#include "kit/database/OdDbMPolygon.h"
#include "kit/database/OdDbMaterial.h"
#include "kit/database/OdDbMeshes.h"
#include "kit/database/OdDbMline.h"
#include "kit/database/OdDbModelerGeometry.h"
#include "kit/database/OdDbOle2Frame.h"
#include "kit/database/OdDbPolyline.h"
#include "kit/database/OdDbProxy.h"
#include "kit/database/OdDbRasterImage.h"
#include "kit/database/OdDbRecords.h"
#include "kit/database/OdDbShape.h"
#include "kit/database/OdDbSolid.h"
#include "kit/database/OdDbSpatialFilter.h"
#include "kit/database/OdDbSpline.h"
#include "kit/database/OdDbTable.h"
#include "kit/database/OdDbTableStyle.h"
#include "kit/database/OdDbText.h"
#include "kit/database/OdDbUnderlay.h"
#include "kit/database/OdDbViewport.h"

namespace {

// One class to register, with what files have to know about it. The rows are walked forwards to
// register the classes and backwards to remove them.
struct Row {
  // The instance of registerClass for the row's type. As a plain function pointer it lets rows of
  // different C++ types stand in one array.
  OdRxClass& (*add)(const OdString&);
  // The key for OdRxClass::find, by which odDbUninitialize gets the class back.
  const char* name;
  // When this is null, the fields below aren't copied to the class either, and the class can't be
  // looked up by a DXF name.
  const char* dxfName;  // null for a class that files don't name
  // Of a class that a drawing must list when it holds objects of it.
  const char* appName;
  int proxyFlags;  // what may be done with them where the class is unknown
};
// Only the template argument ties a row to its C++ type, so it has to agree with the name beside
// it. What is left out becomes null or 0: the row of OdDbLine has a DXF name, but no application
// and no proxy flags.
template <class T>
constexpr Row row(const char* name, const char* dxfName = nullptr, const char* appName = nullptr,
                  int proxyFlags = 0) {
  return {&OdRxClass::registerClass<T>, name, dxfName, appName, proxyFlags};
}
// Application names that several rows share. odDbInitialize recognises kLineStyles by its address,
// so a row for a line style class must use this constant and not spell the text out again.
constexpr char kObjects[] = "ObjectDBX Classes", kImages[] = "ISM", kWipeouts[] = "WipeOut",
               kLineStyles[] = "AcDgnLS";

// The order matters twice. Parents stand before the classes derived from them, and the reverse
// walk in odDbUninitialize relies on that too. Among rows with the same DXF name the first one is
// what a lookup returns: INSERT gives OdDbBlockReference, DIMENSION gives OdDbAlignedDimension. A
// new row that shares a name belongs after the one that should be found.
const Row kRows[] = {
    row<OdResBuf>("OdResBuf"),
    row<OdDbDatabase>("AcDbDatabase"),
    row<OdDbObject>("AcDbObject"),
    row<OdDbEntity>("AcDbEntity"),

    row<OdDbSymbolTable>("AcDbSymbolTable"),
    row<OdDbBlockTable>("AcDbBlockTable"),
    row<OdDbLayerTable>("AcDbLayerTable"),
    row<OdDbTextStyleTable>("AcDbTextStyleTable"),
    row<OdDbLinetypeTable>("AcDbLinetypeTable"),
    row<OdDbViewTable>("AcDbViewTable"),
    row<OdDbUCSTable>("AcDbUCSTable"),
    row<OdDbViewportTable>("AcDbViewportTable"),
    row<OdDbRegAppTable>("AcDbRegAppTable"),
    row<OdDbDimStyleTable>("AcDbDimStyleTable"),
    row<OdDbSymbolTableRecord>("AcDbSymbolTableRecord"),
    row<OdDbBlockTableRecord>("AcDbBlockTableRecord", "BLOCK_RECORD"),
    row<OdDbLayerTableRecord>("AcDbLayerTableRecord", "LAYER"),
    row<OdDbTextStyleTableRecord>("AcDbTextStyleTableRecord", "STYLE"),
    row<OdDbLinetypeTableRecord>("AcDbLinetypeTableRecord", "LTYPE"),
    row<OdDbDimStyleTableRecord>("AcDbDimStyleTableRecord", "DIMSTYLE"),
    row<OdDbRegAppTableRecord>("AcDbRegAppTableRecord", "APPID"),
    row<OdDbUCSTableRecord>("AcDbUCSTableRecord", "UCS"),
    row<OdDbAbstractViewTableRecord>("AcDbAbstractViewTableRecord"),
    row<OdDbViewTableRecord>("AcDbViewTableRecord", "VIEW"),
    row<OdDbViewportTableRecord>("AcDbViewportTableRecord", "VPORT"),

    row<OdDbDictionary>("AcDbDictionary", "DICTIONARY"),
    row<OdDbDictionaryWithDefault>("AcDbDictionaryWithDefault", "ACDBDICTIONARYWDFLT", kObjects),
    row<OdDbXrecord>("AcDbXrecord", "XRECORD"),
    row<OdDbGroup>("AcDbGroup", "GROUP"),
    row<OdDbSpatialFilter>("AcDbSpatialFilter", "SPATIAL_FILTER", kObjects),
    row<OdDbPlotSettings>("AcDbPlotSettings", "PLOTSETTINGS", kObjects),
    row<OdDbLayout>("AcDbLayout", "LAYOUT", kObjects),

    row<OdDbBlockBegin>("AcDbBlockBegin", "BLOCK"),
    row<OdDbBlockEnd>("AcDbBlockEnd", "ENDBLK"),
    row<OdDbSequenceEnd>("AcDbSequenceEnd", "SEQEND"),

    row<OdDbProxyObject>("AcDbProxyObject", "ACAD_PROXY_OBJECT"),
    row<OdDbProxyEntity>("AcDbProxyEntity", "ACAD_PROXY_ENTITY"),
    row<OdDbArcAlignedText>("AcDbArcAlignedText", "ARCALIGNEDTEXT", "ATEXT", 0),

    row<OdDbCurve>("AcDbCurve"),
    row<OdDbLine>("AcDbLine", "LINE"),
    row<OdDbUnboundedLine>("AcDbUnboundedLine"),
    row<OdDbRay>("AcDbRay", "RAY"),
    row<OdDbXline>("AcDbXline", "XLINE"),
    row<OdDbPoint>("AcDbPoint", "POINT"),
    row<OdDbCircle>("AcDbCircle", "CIRCLE"),
    row<OdDbArc>("AcDbArc", "ARC"),
    row<OdDbPolyline>("AcDbPolyline", "LWPOLYLINE"),
    row<OdDbEllipse>("AcDbEllipse", "ELLIPSE"),
    row<OdDbSpline>("AcDbSpline", "SPLINE"),
    row<OdDbHelix>("AcDbHelix", "HELIX", kObjects, 4095),
    row<OdDbSolid>("AcDbSolid", "SOLID"),
    row<OdDbTrace>("AcDbTrace", "TRACE"),
    row<OdDbFace>("AcDbFace", "3DFACE"),
    row<OdDbHatch>("AcDbHatch", "HATCH"),
    row<OdDbMPolygon>("AcDbMPolygon"),

    // Classes that share a name in DXF files: the first one is meant unless flags or a subclass
    // marker say otherwise.
    row<OdDbVertexSequence>("AcDbVertexSequence"),
    row<OdDb2dPolyline>("AcDb2dPolyline", "POLYLINE"),
    row<OdDb3dPolyline>("AcDb3dPolyline", "POLYLINE"),
    row<OdDbVertexMesh>("AcDbVertexMesh"),
    row<OdDbPolygonMesh>("AcDbPolygonMesh", "POLYLINE"),
    row<OdDbPolyFaceMesh>("AcDbPolyFaceMesh", "POLYLINE"),
    row<OdDbVertex>("AcDbVertex"),
    row<OdDb2dVertex>("AcDb2dVertex", "VERTEX"),
    row<OdDb3dPolylineVertex>("AcDb3dPolylineVertex", "VERTEX"),
    row<OdDbPolygonMeshVertex>("AcDbPolygonMeshVertex", "VERTEX"),
    row<OdDbPolyFaceMeshVertex>("AcDbPolyFaceMeshVertex", "VERTEX"),
    row<OdDbFaceRecord>("AcDbFaceRecord", "VERTEX"),

    row<OdDbText>("AcDbText", "TEXT"),
    row<OdDbMText>("AcDbMText", "MTEXT"),
    row<OdDbAttributeBase>("AcDbAttributeBase"),
    row<OdDbAttribute>("AcDbAttribute", "ATTRIB"),
    row<OdDbAttributeDefinition>("AcDbAttributeDefinition", "ATTDEF"),
    row<OdDbBlockReference>("AcDbBlockReference", "INSERT"),
    row<OdDbMInsertBlock>("AcDbMInsertBlock", "INSERT"),
    row<OdDbDrawingView>("AcDbViewRepBlockReference", "ACDBVIEWREPBLOCKREFERENCE", "AcModelDocObj"),
    row<OdDbTable>("AcDbTable", "ACAD_TABLE", kObjects, 1025),

    row<OdDbDimStyled>("AcDbDimStyled"),
    row<OdDbDimension>("AcDbDimension"),
    row<OdDbAlignedDimension>("AcDbAlignedDimension", "DIMENSION"),
    row<OdDbRotatedDimension>("AcDbRotatedDimension", "DIMENSION"),
    row<OdDb2LineAngularDimension>("AcDb2LineAngularDimension", "DIMENSION"),
    row<OdDb3PointAngularDimension>("AcDb3PointAngularDimension", "DIMENSION"),
    row<OdDbRadialDimension>("AcDbRadialDimension", "DIMENSION"),
    row<OdDbDiametricDimension>("AcDbDiametricDimension", "DIMENSION"),
    row<OdDbOrdinateDimension>("AcDbOrdinateDimension", "DIMENSION"),
    row<OdDbArcDimension>("AcDbArcDimension", "ARC_DIMENSION", kObjects, 4095),
    row<OdDbRadialDimensionLarge>("AcDbRadialDimensionLarge", "LARGE_RADIAL_DIMENSION", kObjects,
                                  4095),
    row<OdDbDimAssoc>("AcDbDimAssoc", "DIMASSOC", "AcDbDimAssoc"),
    row<OdDbLeader>("AcDbLeader", "LEADER"),
    row<OdDbFcf>("AcDbFcf", "TOLERANCE"),
    row<OdDbMLeader>("AcDbMLeader", "MULTILEADER", "ACDB_MLEADER_CLASS", 3071),
    row<OdDbMLeaderStyle>("AcDbMLeaderStyle", "MLEADERSTYLE", "ACDB_MLEADERSTYLE_CLASS", 4095),
    row<OdDbMline>("AcDbMline", "MLINE"),
    row<OdDbMlineStyle>("AcDbMlineStyle", "MLINESTYLE"),
    row<OdDbShape>("AcDbShape", "SHAPE"),
    row<OdDbOle2Frame>("AcDbOle2Frame", "OLE2FRAME"),
    row<OdDbModelerGeometry>("AcDbModelerGeometry"),
    row<OdDbRegion>("AcDbRegion", "REGION"),
    row<OdDbBody>("AcDbBody", "BODY"),
    row<OdDb3dSolid>("AcDb3dSolid", "3DSOLID"),

    row<OdDbLight>("AcDbLight", "LIGHT", "SCENEOE", 1153),
    row<OdDbDgnReference>("AcDbDgnReference", "DGNUNDERLAY", kObjects, 4095),
    row<OdDbDgnDefinition>("AcDbDgnDefinition", "DGNDEFINITION", kObjects, 1153),

    row<OdDbViewport>("AcDbViewport", "VIEWPORT"),
    row<OdDbImage>("AcDbImage"),
    row<OdDbRasterImage>("AcDbRasterImage", "IMAGE", kImages, 2175),
    row<OdDbWipeout>("AcDbWipeout", "WIPEOUT", kWipeouts, 2175),
    row<OdDbRasterImageDef>("AcDbRasterImageDef", "IMAGEDEF", kImages),
    row<OdDbRasterImageDefReactor>("AcDbRasterImageDefReactor", "IMAGEDEF_REACTOR", kImages, 1),
    row<OdDbRasterVariables>("AcDbRasterVariables", "RASTERVARIABLES", kImages),
    row<OdDbWipeoutVariables>("AcDbWipeoutVariables", "WIPEOUTVARIABLES", kWipeouts),
    row<OdDbDictionaryVar>("AcDbDictionaryVar", "DICTIONARYVAR", kObjects),
    row<OdDbPlaceHolder>("AcDbPlaceHolder", "ACDBPLACEHOLDER", kObjects),
    row<OdDbSortentsTable>("AcDbSortentsTable", "SORTENTSTABLE", kObjects),
    row<OdDbField>("AcDbField", "FIELD", kObjects, 1152),
    row<OdDbScale>("AcDbScale", "SCALE", kObjects, 1153),
    row<OdDbMaterial>("AcDbMaterial", "MATERIAL", kObjects, 1153),
    row<OdDbVisualStyle>("AcDbVisualStyle", "VISUALSTYLE", kObjects, 4095),
    row<OdDbTableStyle>("AcDbTableStyle", "TABLESTYLE", kObjects, 4095),

    row<OdDbDgnLSPE>("OdDbDgnLSPE"),
    row<OdDbDgnLSModifiersPE>("OdDbDgnLSModifiersPE"),
    row<OdDbLSObject>("AcDbLSObject"),
    row<OdDbLSDefinition>("AcDbLSDefinition", "LSDEFINITION", kLineStyles),
    row<OdDbLSComponent>("AcDbLSComponent"),
    row<OdDbLSCompoundComponent>("AcDbLSCompoundComponent", "LSCOMPOUNDCOMPONENT", kLineStyles),
    row<OdDbLSStrokePatternComponent>("AcDbLSStrokePatternComponent", "LSSTROKEPATTERNCOMPONENT",
                                      kLineStyles),
    row<OdDbLSInternalComponent>("AcDbLSInternalComponent", "LSINTERNALCOMPONENT", kLineStyles),
    row<OdDbLSSymbolComponent>("AcDbLSSymbolComponent", "LSSYMBOLCOMPONENT", kLineStyles),
    row<OdDbLSPointComponent>("AcDbLSPointComponent", "LSPOINTCOMPONENT", kLineStyles),
};

// A static inside a function is built at the first call, so the map doesn't depend on the order in
// which global objects are set up. It points to registered classes and must not be used for longer
// than they are registered.
QHash<OdString, OdRxClass*>& byDxfName() {
  static QHash<OdString, OdRxClass*> names;
  return names;
}

}  // namespace

// Registers the rows, gives the classes their file data, fills the map of DXF names and then
// attaches the hyperlink extension to OdDbEntity. Until this has run, odDbClassOfDxfName finds
// nothing.
void odDbInitialize() {
  // AcDbObject stands for the whole table: when it is there, an earlier call has done the work.
  // Calls aren't counted, so a single odDbUninitialize undoes any number of them.
  if (OdRxClass::find("AcDbObject")) return;
  for (const Row& r : kRows) {
    OdRxClass& c = r.add(r.name);
    // Such a class is registered all the same and can be found by its class name.
    if (!r.dxfName) continue;
    c.dxfName = r.dxfName;
    c.appName = r.appName;
    c.proxyFlags = r.proxyFlags;
    // This compares addresses, not text, which works because the rows hold a pointer to this very
    // array. A null application name simply doesn't match. The line style classes share one set of
    // version numbers and flags; the others keep what registration gave them.
    if (r.appName == kLineStyles) {
      c.dwgVersion = 31;
      c.maintenanceVersion = 8;
      c.customFlags = 0x180;
    }
    // QHash::insert would replace an earlier entry, so the test is what lets the first row win.
    // OdDb2dPolyline takes POLYLINE; OdDb3dPolyline, OdDbPolygonMesh and OdDbPolyFaceMesh then
    // find it taken, yet keep it as their own dxfName for writing.
    if (!byDxfName().contains(c.dxfName)) byDxfName().insert(c.dxfName, &c);
  }
  // Has to follow the loop, which has just entered both names. The classes stay registered with
  // their dxfName, but a lookup by these names now gives null.
  for (const char* keptAsTheyAre : {"VISUALSTYLE", "TABLESTYLE"}) byDxfName().remove(keptAsTheyAre);
  // Another format may have registered this class before. It has no row in the table, so
  // odDbUninitialize leaves it in place.
  if (!OdRxClass::find("OdDbEntityHyperlinkPE")) {
    // It needs a name, because an unnamed temporary would be gone before the registration on the
    // next line.
    const OdRxClass::Owner nobody(nullptr);  // it is shared with the other formats
    OdRxClass::registerClass<OdDbEntityHyperlinkPE>("OdDbEntityHyperlinkPE");
  }
  // addX receives only the address, so the object has to outlive this call. Being local, it is
  // also not built before the classes above are registered.
  static OdStaticRxObject<OdDbXDataHyperlinkPE> hyperlinks;
  OdDbEntity::rxClass()->addX(OdDbEntityHyperlinkPE::rxClass(), &hyperlinks);
}

// Removes the classes of the table and empties the map. As AcDbObject is gone afterwards,
// odDbInitialize can run again and do its full work.
void odDbUninitialize() {
  // A second call, or one without odDbInitialize before it, ends here; otherwise the loop would
  // look for classes that aren't registered.
  if (!OdRxClass::find("AcDbObject")) return;
  // The map goes first, so that it never holds pointers to classes that have been removed.
  byDxfName().clear();
  // Runs backwards so that derived classes go before their parents. The index is compared before
  // it is lowered: three rows would give 2, 1, 0, and the unsigned value is not used after it
  // wraps.
  for (size_t i = std::size(kRows); i-- > 0;)
    OdRxClass::unregisterClass(OdRxClass::find(kRows[i].name));
}

// Gives null for a name that isn't in the map, including the two taken out on purpose. For a
// shared name the answer is only a first guess: VERTEX gives OdDb2dVertex even if the object is a
// vertex of a mesh, so the caller has to look at flags or subclass markers.
OdRxClass* odDbClassOfDxfName(const OdString& dxfName) { return byDxfName().value(dxfName); }
