// The classes that the module makes for what files hold, and the extensions that they have.
#include <gtest/gtest.h>

#include "dgn/source/db/OdDgProxyClass.h"
#include "dgn/source/elements/ElementClassMap.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"
#include "dgn/source/xattributes/OdDgXAttribute.h"
#include "tests/support/dgn.h"

namespace {

// GoogleTest builds a new fixture for each test, so each one starts with its own DgnModule and
// ends by destroying it. No design is opened: these tests look at classes, at the maps that lead
// to them, and at single objects that belong to no database.
struct Registration : testing::Test {
  DgnModule module;
};

// Checks two things for each listed class: that it can be found by its name, and that the ancestor
// of its row is somewhere above it. Code that casts to a base class or looks for a kind of element
// depends on the second. A class that is renamed, not registered or moved to another parent fails
// here with its name in the message.
TEST_F(Registration, ClassesByNameUnderTheirAncestors) {
  // Each row holds an ancestor and the names below it, parted by single spaces. The compiler joins
  // neighbouring literals without adding anything, so each piece but the last of a row must end
  // with a space: without it "OdDgView" and "OdDgViewGroup" would become one name that no class
  // has. The rows link up: OdDgTitleText2d stands under OdDgDetailingSymbolCellHeader2d, that
  // under OdDgCellHeader2d, that under OdDgGraphicsElement, and that under OdDgElement. A new
  // class belongs in the row of its nearest listed ancestor, which makes the check as strict as it
  // can be.
  const std::pair<const char*, const char*> families[] = {
      {"OdDbBaseHostAppServices", "OdDgHostAppServices"},
      {"AcGiDrawable", "OdDgElement OdDgDatabase"},
      {"OdDgElement",
       "OdDgGraphicsElement OdDgColorTable OdDgDesignFileHeader OdDgBSplinePoles2d "
       "OdDgBSplinePoles3d OdDgBSplineBoundary OdDgBSplineKnots OdDgBSplineWeights "
       "OdDgDgnStoreComponent OdDgTagDefinitionSet OdDgItemTypeLibrary OdDgApplicationData "
       "OdDgColorBook OdDgTerrainControlElement OdDgRasterAttachmentHeader "
       "OdDgRasterAttachmentComponent OdDgNamedGroupHeader OdDgNamedGroupComponent "
       "OdDgTableRecord OdDgTable OdDgView OdDgViewGroup OdDgLevelMask "
       "OdDgReferenceAttachmentHeader OdDgMatrixHeader OdDgMatrixIntegerData "
       "OdDgMatrixDoubleData OdDgReferenceOverride OdDgReferenceOrder OdDgPrototypeElementTable "
       "OdDgTablePrototypeElement OdDgEnvironmentMapTable OdDgDisplayStyleTable "
       "OdDgDisplayStyleTableRecord OdDgACS OdDgImageBackground OdDgWhiteMaterial "
       "OdDgModelSheetDraw OdDgProxyElement OdDgComplexProxyElement OdDgModel OdDgViewGroupTable "
       "OdDgNamedViewTable OdDgModelTable OdDgSharedCellDefinitionTable "
       "OdDgTagDefinitionSetTable OdDgDgnStoreHeader OdDgNonModelElementCollection "
       "OdDgElementTemplateTable OdDgLinkSetTable OdDgColorBookTable OdDgInternalPlotStyle"},
      {"OdDgGraphicsElement",
       "OdDgCellHeader2d OdDgCellHeader3d OdDgTextNode2d OdDgTextNode3d OdDgRasterFrame "
       "OdDgText2d OdDgText3d OdDgSurface OdDgSolid OdDgCone OdDgBSplineSurface OdDgDimension "
       "OdDgSharedCellDefinition OdDgSharedCellReference OdDgMultiline OdDgTagElement "
       "OdDgTerrain OdDgTableElement OdDgRasterHeader2d OdDgRasterHeader3d OdDgRasterComponent "
       "OdDgMesh OdDgSectionClip"},
      {"OdDgCellHeader2d", "OdDgAnnotationCellHeader2d OdDgDetailingSymbolCellHeader2d"},
      {"OdDgCellHeader3d",
       "OdDgAnnotationCellHeader3d OdDgLightDistant OdDgLightPoint OdDgLightSpot OdDgLightArea "
       "OdDgLightOpenSky OdDgDetailingSymbolCellHeader3d"},
      {"OdDgCurveElement",
       "OdDgLine2d OdDgLine3d OdDgComplexCurve OdDgEllipse2d OdDgEllipse3d OdDgArc2d OdDgArc3d "
       "OdDgBSplineCurve2d OdDgBSplineCurve3d"},
      {"OdDgMultiVertex",
       "OdDgLineString2d OdDgLineString3d OdDgShape2d OdDgShape3d OdDgCurve2d OdDgCurve3d "
       "OdDgConic2d OdDgConic3d OdDgPointString2d OdDgPointString3d"},
      {"OdDgComplexCurve", "OdDgComplexString OdDgComplexShape"},
      {"OdDgDimension",
       "OdDgDimSizeArrow OdDgDimSizeStroke OdDgDimSingleLocation OdDgDimStackedLocation "
       "OdDgDimAngleSize OdDgDimArcSize OdDgDimAngleLocation OdDgDimArcLocation "
       "OdDgDimAngleLines OdDgDimRadius OdDgDimRadiusExtended OdDgDimDiameter "
       "OdDgDimDiameterExtended OdDgDimDiameterParallel OdDgDimDiameterPerpendicular "
       "OdDgDimCustomLinear OdDgDimOrdinate OdDgDimCenter OdDgDimAngleAxisX OdDgDimAngleAxisY "
       "OdDgDimNote OdDgDimLabelLine"},
      {"OdDgItemTypeLibrary", "OdDgXMLSchemaContainer"},
      {"OdDgApplicationData", "OdDgElementTemplate OdDgLinkSet OdDgElementIdPath"},
      {"OdRxObject",
       "OdDgItemType OdDgItemTypeProperty OdDgTableCellElement OdDgTableRowElement "
       "OdDgTableColumnElement OdDgLineStyleResource OdDgAssocPointRoot OdDgModelSheetPE "
       "OdDgTagDefinition OdDgTagDefinitionDgnStore OdDgTagDefinitionXml OdDgDatabaseReactor "
       "OdDgElementReactor OdDgSummaryInformation OdDgDocumentSummaryInformation "
       "OdDgPropertyValue OdDgElementIterator OdDgPsPlotStyle OdDgBRepEntityPE "
       "OdDgReferenceAttachClipBoundaryPE OdDgItemTypesGraphicsElementPE "
       "OdDgDisplayStyleGraphicsElementPE OdDgDatabaseRecoveryPE OdDgLinkNodeElementPE "
       "OdDgGraphicsElementPE OdDgElementIntersectionPE OdDgBSplineCurve2dPE "
       "OdDgBSplineCurve3dPE OdDgDimensionExportPE OdDgCellBoundaryClipPE OdDgFontTablePE "
       "OdDgDisplayStyleViewPE OdDgAttributeLinkage OdDgXAttribute OdDgGeometryCacheAction "
       "OdDgSchemaDescriptionItem OdDgTableElementSchema OdDgTerrainOptions OdDgDimOption "
       "OdDgGripPointsPE OdDgIdMapping OdDgIdMappingIter OdDgTransactionReactor"},
      {"OdDgRasterAttachmentComponent",
       "OdDgRasterAttachmentComponentBinary OdDgRasterAttachmentComponentContinuous "
       "OdDgRasterAttachmentComponentRGB OdDgRasterAttachmentComponentClip "
       "OdDgRasterAttachmentComponentColorTable OdDgRasterAttachmentComponentGeo "
       "OdDgRasterAttachmentComponentRender OdDgRasterAttachmentComponentTransparency "
       "OdDgRasterAttachmentComponentRGBTransparency OdDgRasterAttachmentComponentMask"},
      {"OdDgLineStyleResource",
       "OdDgPointSymbolResource OdDgCompoundLineStyleResource OdDgLineCodeResource "
       "OdDgLinePointResource OdDgLineStyleUnknownResource"},
      {"OdDgAssocPointRoot",
       "OdDgUnknownAssociation OdDgLinearAssociation OdDgIntersectAssociation OdDgArcAssociation "
       "OdDgMultilineAssociation OdDgBSplineCurveAssociation OdDgProjectionAssociation "
       "OdDgOriginAssociation OdDgIntersect2Association OdDgMeshVertexAssociation "
       "OdDgMeshEdgeAssociation OdDgBSplineSurfaceAssociation"},
      {"OdDgTableRecord",
       "OdDgLevelMaskIndexTableRecord OdDgLevelTableRecord OdDgLevelFilterTableRecord "
       "OdDgFontTableRecord OdDgTextStyleTableRecord OdDgDimStyleTableRecord "
       "OdDgMultilineStyleTableRecord OdDgLineStyleTableRecord OdDgLineStyleDefTableRecord "
       "OdDgDictionaryTableRecord OdDgRegAppTableRecord OdDgMaterialTableRecord"},
      {"OdDgTextStyleTableRecord", "OdDgTextStyleTableRecordEx"},
      {"OdDgTable",
       "OdDgLevelMaskIndexTable OdDgLevelTable OdDgLevelFilterTable OdDgFontTable "
       "OdDgTextStyleTable OdDgDimStyleTable OdDgMaterialTable OdDgMultilineStyleTable "
       "OdDgLineStyleTable OdDgLineStyleDefTable OdDgDictionaryTable OdDgRegAppTable"},
      {"OdDgMesh",
       "OdDgMeshFaceLoops OdDgMeshPointCloud OdDgMeshTriangleList OdDgMeshQuadList "
       "OdDgMeshTriangleGrid OdDgMeshQuadGrid"},
      {"OdDgDetailingSymbolCellHeader2d",
       "OdDgTitleText2d OdDgSectionMarker2d OdDgArrowMarker2d OdDgDetailMarker2d"},
      {"OdDgDetailingSymbolCellHeader3d",
       "OdDgTitleText3d OdDgSectionMarker3d OdDgArrowMarker3d OdDgDetailMarker3d"},
      {"OdDgCellHeader", "OdDgOle2Frame2d OdDgOle2Frame3d"},
      {"OdDgModel", "OdDgSheetModel"},
      {"OdGiDefaultContext", "OdGiContextForDgDatabase"},
      {"OdGiContextForDgDatabase", "OdGiContextForDgDatabaseToDisplayStyleSupport"},
      {"OdGiContextForDgDatabaseToDisplayStyleSupport",
       "OdGiContextForDgDatabaseToPlotStyleSupport"},
      {"OdGiContextForDgDatabaseToPlotStyleSupport", "OdGiContextForDgDatabaseToExport"},
      {"OdGsDevice", "OdGsDeviceForDgModel"},
      {"OdRxModule", "OdDgn7IOModule OdDgPsPlotStyleServices"},
      {"OdAbstractViewPE", "OdDgAbstractViewPE"},
      {"OdDgAttributeLinkage",
       "OdDgStringLinkage OdDgThicknessLinkage OdDgSheetModelLinkage "
       "OdDgSheetAnnotationScaleLinkage OdDgSheetModelExtensionLinkage "
       "OdDgLineStyleModificationLinkage OdDgMaterialLinkage OdDgOleLinkage OdDgProxyLinkage "
       "OdDgDependencyLinkage OdDgBrepLinkage OdDgSeedPointsLinkage OdDgNoteLinkage "
       "OdDgDimensionTextStyleDataLinkage OdDgPatternLinkage OdDgDBLinkage OdDgByteArrayLinkage "
       "OdDgDoubleArrayLinkage OdDgBitMaskLinkage OdDgTextWhiteSpaceLinkage "
       "OdDgTextIndentationLinkage OdDgFilterMemberLinkage OdDgFillColorLinkage "
       "OdDgGradientFillLinkage OdDgInternalMaterialLinkage OdDgTransparencyLinkage "
       "OdDgDMRSLinkage OdDgDimensionLinkage OdDgReferenceAttachPathLinkage "
       "OdDgBoundaryClipLinkage OdDgDisplayStyleLinkage OdDgInfiniteLineLinkage"},
      {"OdDgDependencyLinkage",
       "OdDgDepLinkageElementId OdDgDepLinkageElementIdV OdDgDepLinkageAssocPoint "
       "OdDgDepLinkageAssocPointI OdDgDepLinkageFarElementId OdDgDepLinkageFarElementIdV "
       "OdDgDepLinkagePath"},
      {"OdDgPatternLinkage",
       "OdDgLinearPatternLinkage OdDgCrossPatternLinkage OdDgSymbolPatternLinkage "
       "OdDgProxyPatternLinkage OdDgDWGPatternLinkage"},
      {"OdDgDimensionLinkage",
       "OdDgDimensionTextItemLinkage OdDgDimensionOverallLinkage OdDgDimensionSegmentLinkage "
       "OdDgDimensionPointLinkage OdDgDimensionSegmentFlagsLinkage OdDgDimensionInfoLinkage "
       "OdDgDimensionRefValueLinkage"},
      {"OdDgXAttribute",
       "OdDgProxyXAttribute OdDgXmlXAttribute OdDgZippedXAttribute OdDgAnnotationCellXAttribute "
       "OdDgColorBookXAttribute OdDgMatProjectionXAttribute OdDgBinXMLXAttribute "
       "OdDgTemplateHeaderXAttribute OdDgTemplateIdXAttribute OdDgRasterClipXAttribute "
       "OdDgTextFieldXAttribute OdDgDetailingSymbolXAttribute OdDgSectionClipDataXAttribute "
       "OdDgSectionClipDataExtXAttribute OdDgDisplayStyleNumberXAttribute "
       "OdDgClipVolumeSettingsXAttribute OdDgTerrainVertexCoordinatesXAttribute "
       "OdDgTerrainVertexTopologyXAttribute OdDgTerrainEdgesXAttribute "
       "OdDgTerrainStringXAttribute OdDgTerrainTransformationXAttribute "
       "OdDgTerrainInfoXAttribute OdDgTerrainFeatureDescriptionXAttribute "
       "OdDgTerrainFeatureTopologyXAttribute OdDgTerrainCorruptedFeatureXAttribute "
       "OdDgExtendedElementTypeXAttribute OdDgTerrainGraphicsSettingsXAttribute "
       "OdDgTerrainDisplayStyleXAttribute OdDgTerrainControlReferenceXAttribute "
       "OdDgTextStyleDataXAttribute OdDgStringXAttribute OdDgItemTypeXAttribute "
       "OdDgGeometryCacheXAttribute OdDgTableElementSchemaXAttribute "
       "OdDgSchemaDescriptionXAttribute"},
      {"OdDgXmlXAttribute",
       "OdDgProcessedXmlXAttribute OdDgTrueColorXAttribute OdDgDgnLinkNodeXAttribute "
       "OdDgMaterialXAttribute OdDgEnvironmentMapXAttribute OdDgLuxologySetupXAttribute "
       "OdDgDisplayStyleXAttribute"},
      {"OdDgZippedXAttribute",
       "OdDgDisplayStyleTypeFilterXAttribute OdDgDisplayStyleLegendXAttribute "
       "OdDgDisplayStyleAzimuthAltitudeXAttribute"},
      {"OdDgProcessedXmlXAttribute", "OdDgDisplayStyleExtXAttribute"},
      {"OdDgStringXAttribute",
       "OdDgItemLibNameXAttribute OdDgItemLibVersionXAttribute OdDgItemLibProviderXAttribute"},
      {"OdDgGeometryCacheAction",
       "OdDgProxyGeometryCacheAction OdDgPolyline3dGeometryCacheAction "
       "OdDgPolyline2dGeometryCacheAction OdDgPolygon3dGeometryCacheAction "
       "OdDgPolygon2dGeometryCacheAction OdDgPushTransformGeometryCacheAction "
       "OdDgPopTransformGeometryCacheAction OdDgSetTraitsDataGeometryCacheAction "
       "OdDgExtrusionGeometryCacheAction OdDgByLevelDataGeometryCacheAction "
       "OdDgTextGeometryCacheAction OdDgBrepGeometryCacheAction OdDgCylinderGeometryCacheAction "
       "OdDgMeshGeometryCacheAction OdDgBSplineCurve3dGeometryCacheAction "
       "OdDgBeginSolidGeometryCacheAction OdDgEndSolidGeometryCacheAction "
       "OdDgBeginComplexGeometryCacheAction OdDgEndComplexGeometryCacheAction "
       "OdDgMarkHoleGeometryCacheAction OdDgArc3dGeometryCacheAction "
       "OdDgEllipse3dGeometryCacheAction OdDgBSplineSurfaceGeometryCacheAction "
       "OdDgModifiedProfileBeginGeometryCacheAction OdDgModifiedProfileEndGeometryCacheAction"},
      {"OdDgSchemaDescriptionItem",
       "OdDgCellParamSchemaDescriptionItem OdDgTableSchemaDescriptionItem "
       "OdDgProxySchemaDescriptionItem"},
      {"OdDgTableElementSchema",
       "OdDgProxyTableElementSchema OdDgTableDataTableElementSchema "
       "OdDgMergeDataTableElementSchema OdDgFillTableElementSchema "
       "OdDgSymbologyTableElementSchema OdDgEdgeRunTableElementSchema OdDgRowTableElementSchema "
       "OdDgColumnTableElementSchema OdDgCellTableElementSchema OdDgTablePrototypeItemSchema "
       "OdDgTablePrototypeHeaderSchema OdDgTablePrototypeDescriptionSchema "
       "OdDgTableSnippedTextSchema"},
      {"OdDgTerrainOptions",
       "OdDgTerrainOptionsTriangles OdDgTerrainOptionsTriangleVertices "
       "OdDgTerrainOptionsLowPoints OdDgTerrainOptionsHighPoints OdDgTerrainOptionsFlowArrows "
       "OdDgTerrainOptionsMinorContour OdDgTerrainOptionsMajorContour "
       "OdDgTerrainOptionsSourceVertices OdDgTerrainOptionsSourceBreakLine "
       "OdDgTerrainOptionsSourceHole OdDgTerrainOptionsSourceIsland OdDgTerrainOptionsSourceVoid "
       "OdDgTerrainOptionsSourceBoundary OdDgTerrainOptionsSourceContour"},
      {"OdDgDimOption",
       "OdDgDimOptionView OdDgDimOptionTerminatorSymbology OdDgDimOptionTolerance "
       "OdDgDimOptionPrefixSuffix OdDgDimOptionTerminators OdDgDimOptionOffset "
       "OdDgDimOptionProxyCell OdDgDimOptionUnits OdDgDimOptionAltFormat OdDgDimOptionSymbol"},
      {"OdDgDimOptionUnits", "OdDgDimOptionPrimaryUnits OdDgDimOptionSecondaryUnits"},
      {"OdDgDimOptionAltFormat", "OdDgDimOptionPrimaryAltFormat OdDgDimOptionSecondaryAltFormat"},
      {"OdDgDimOptionSymbol",
       "OdDgDimOptionPrefixSymbol OdDgDimOptionSuffixSymbol OdDgDimOptionDiameterSymbol "
       "OdDgDimOptionAltPrefixSeparator OdDgDimOptionAltSuffixSeparator"},
      {"OdFont", "OdRscFont"},
      {"OdSelectionSetIterator", "OdDgSelectionSetIterator"},
      {"OdSelectionSet", "OdDgSelectionSet"},
      {"OdEdCommandContext", "OdDgCommandContext"},
      {"OdEdBaseUserIO", "OdDgUserIO"},
      {"OdRxClass", "OdDgProxyClass"},
      {"OdRxOverrule",
       "OdDgTransformOverrule OdDgElementOverrule OdDgGripOverrule OdDgPropertiesOverrule "
       "OdDgOsnapOverrule OdDgHighlightOverrule OdDgVisibilityOverrule OdDgGeometryOverrule"}};
  // Takes the rows one by one and splits the names at the spaces. Two spaces in a row would yield
  // an empty name to look up, so the pieces above have to be joined with exactly one. The failures
  // are not fatal, so a single run lists all the names that are wrong and not just the first,
  // which helps when a whole branch of classes has moved.
  for (const auto& [ancestor, names] : families)
    for (const OdString& name : OdString(names).split(' ')) {
      // The climb starts at the class itself and goes from parent to parent until the name matches
      // or no parent is left. For OdDgLineString2d it stops at OdDgMultiVertex. The ancestor need
      // not be the direct parent, so a class put in between two others breaks nothing here. A
      // class listed under its own name would pass without a single step, so such a row would only
      // show that it is registered. Names are compared as the classes report them, which is why
      // the drawable base has to be written AcGiDrawable.
      const OdRxClass* type = OdRxClass::find(name);
      while (type && type->name() != ancestor) type = type->parent();
      // The pointer is null in two cases: the name was not found at all, or the climb went past
      // the topmost class without meeting the ancestor. The message is the same for both. In the
      // row of OdRxObject, the root of the runtime classes, the second case can hardly occur, so
      // that row mainly shows that its classes are registered.
      EXPECT_TRUE(type) << name.toStdString() << " under " << ancestor;
    }
}

// Separates classes that exist only to be derived from, which must not yield an object, from those
// that can be made by name. The second group matters because its members are missing from the
// table of types and kinds in ElementsByTypeAndKind, so no other test in this suite makes them. A
// parent class that gains a factory by mistake, or a class that loses its own, fails here.
TEST_F(Registration, ElementClassesMakeElementsUnlessTheyAreOnlyParents) {
  // Each of these has classes below it in the families listed in the first test, for example
  // OdDgMesh with its six forms or OdDgTable with its twelve tables. The elements made for a type
  // and kind are always of such a derived class, never of one of these.
  const QStringList parents =
      OdString(
          "OdDgGraphicsElement OdDgComplexCurve OdDgDimension OdDgRasterAttachmentComponent "
          "OdDgTableRecord OdDgTable OdDgMesh OdDgDetailingSymbolCellHeader2d "
          "OdDgDetailingSymbolCellHeader3d OdDgCurveElement OdDgMultiVertex")
          .split(' ');
  // The typed factory reports a class that can't be made by throwing, whereas create(), used for
  // the other parents below, reports it with a null pointer. Callers have to handle the two
  // differently.
  EXPECT_THROW(OdDgElement::createObject(), OdError);
  // The result of find is used without a check, so each name has to be one that is registered; the
  // test of the families looks these names up as well, as ancestors or as members of a row.
  for (const OdString& name : parents)
    EXPECT_FALSE(OdRxClass::find(name)->create()) << name.toStdString();
  // Comparing the class of the new object, and not merely that there is one, catches a factory
  // inherited from a parent: OdDgSheetModel would otherwise pass while making a plain OdDgModel.
  // The object is put into an OdDgElementPtr first, so each of these has to be an element as well.
  // None of them belongs to a database at this point, so their constructors must manage without
  // one.
  for (const char* name :
       {"OdDgModel", "OdDgSheetModel", "OdDgProxyElement", "OdDgComplexProxyElement",
        "OdDgTextStyleTableRecordEx", "OdDgViewGroupTable", "OdDgNamedViewTable", "OdDgModelTable",
        "OdDgSharedCellDefinitionTable", "OdDgTagDefinitionSetTable",
        "OdDgNonModelElementCollection", "OdDgElementTemplateTable", "OdDgLinkSetTable",
        "OdDgColorBookTable"})
    EXPECT_EQ(OdDgElementPtr(OdRxClass::find(name)->create())->isA()->name(), name);
}

// A proxy class stands in for another class by describing it, and copyFrom is how it takes over
// the description. The test looks at the application name, one field that can be set from outside,
// and then at a source of the wrong kind.
TEST_F(Registration, AProxyClassTakesTheNamesOfAnother) {
  // Set before the copy, so that the value found in the proxy can only come from the class it was
  // copied from and not from a default.
  OdDgElement::rxClass()->appName = "Acme";
  const auto proxy = OdDgProxyClass::createObject();
  proxy->copyFrom(OdDgElement::rxClass());
  EXPECT_EQ(proxy->appName, "Acme");
  // The source has to be a class itself. An element is an object like any other but describes no
  // class, so copyFrom must throw and not read it as one. odNew is used because createObject
  // refuses to make a plain OdDgElement, as the test above shows.
  EXPECT_THROW(proxy->copyFrom(odNew<OdDgElement>()), OdError);
}

// Fixes which class is made for each pair of element type and kind. Reading a file depends on
// this: a pair that leads to another class would give an element that reads its record in the
// wrong way, and a pair that leads nowhere would leave no class for it.
TEST_F(Registration, ElementsByTypeAndKind) {
  // The type alone doesn't decide: type 2 covers kinds 0 to 21, from plain cells to lights and
  // markers. Where a type has only a 2D and a 3D class, as types 3 and 4 have, kind 0 is the flat
  // one and kind 1 the spatial one. Kinds may have gaps: type 33 goes from 9 to 11 and from 19 to
  // 50, type 91 from 5 to 7. Types 95 and 96 share their kinds, so that 18 is the material record
  // in one and the material table in the other; a new pair of record and table needs a row in
  // both.
  const std::tuple<int, int, const char*> classes[] = {
      {2, 0, "OdDgCellHeader2d"},
      {2, 1, "OdDgCellHeader3d"},
      {2, 2, "OdDgLightDistant"},
      {2, 3, "OdDgLightPoint"},
      {2, 4, "OdDgLightSpot"},
      {2, 5, "OdDgLightArea"},
      {2, 6, "OdDgLightOpenSky"},
      {2, 7, "OdDgImageBackground"},
      {2, 8, "OdDgWhiteMaterial"},
      {2, 9, "OdDgOle2Frame2d"},
      {2, 10, "OdDgOle2Frame3d"},
      {2, 11, "OdDgModelSheetDraw"},
      {2, 12, "OdDgTitleText2d"},
      {2, 13, "OdDgTitleText3d"},
      {2, 14, "OdDgSectionMarker2d"},
      {2, 15, "OdDgSectionMarker3d"},
      {2, 16, "OdDgArrowMarker2d"},
      {2, 17, "OdDgArrowMarker3d"},
      {2, 18, "OdDgDetailMarker2d"},
      {2, 19, "OdDgDetailMarker3d"},
      {2, 20, "OdDgAnnotationCellHeader2d"},
      {2, 21, "OdDgAnnotationCellHeader3d"},
      {3, 0, "OdDgLine2d"},
      {3, 1, "OdDgLine3d"},
      {4, 0, "OdDgLineString2d"},
      {4, 1, "OdDgLineString3d"},
      {5, 1, "OdDgColorTable"},
      {5, 3, "OdDgACS"},
      {6, 0, "OdDgShape2d"},
      {6, 1, "OdDgShape3d"},
      {7, 0, "OdDgTextNode2d"},
      {7, 1, "OdDgTextNode3d"},
      {9, 0, "OdDgDesignFileHeader"},
      {11, 0, "OdDgCurve2d"},
      {11, 1, "OdDgCurve3d"},
      {12, 0, "OdDgComplexString"},
      {13, 0, "OdDgConic2d"},
      {13, 1, "OdDgConic3d"},
      {14, 0, "OdDgComplexShape"},
      {15, 0, "OdDgEllipse2d"},
      {15, 1, "OdDgEllipse3d"},
      {16, 0, "OdDgArc2d"},
      {16, 1, "OdDgArc3d"},
      {17, 0, "OdDgText2d"},
      {17, 1, "OdDgText3d"},
      {18, 0, "OdDgSurface"},
      {19, 0, "OdDgSolid"},
      {21, 0, "OdDgBSplinePoles2d"},
      {21, 1, "OdDgBSplinePoles3d"},
      {22, 0, "OdDgPointString2d"},
      {22, 1, "OdDgPointString3d"},
      {23, 0, "OdDgCone"},
      {24, 0, "OdDgBSplineSurface"},
      {25, 0, "OdDgBSplineBoundary"},
      {26, 0, "OdDgBSplineKnots"},
      {27, 0, "OdDgBSplineCurve2d"},
      {27, 1, "OdDgBSplineCurve3d"},
      {28, 0, "OdDgBSplineWeights"},
      {33, 1, "OdDgDimSizeArrow"},
      {33, 2, "OdDgDimSizeStroke"},
      {33, 3, "OdDgDimSingleLocation"},
      {33, 4, "OdDgDimStackedLocation"},
      {33, 5, "OdDgDimAngleSize"},
      {33, 6, "OdDgDimArcSize"},
      {33, 7, "OdDgDimAngleLocation"},
      {33, 8, "OdDgDimArcLocation"},
      {33, 9, "OdDgDimAngleLines"},
      {33, 11, "OdDgDimRadius"},
      {33, 12, "OdDgDimDiameter"},
      {33, 13, "OdDgDimDiameterParallel"},
      {33, 14, "OdDgDimDiameterPerpendicular"},
      {33, 15, "OdDgDimCustomLinear"},
      {33, 16, "OdDgDimOrdinate"},
      {33, 17, "OdDgDimRadiusExtended"},
      {33, 18, "OdDgDimDiameterExtended"},
      {33, 19, "OdDgDimCenter"},
      {33, 50, "OdDgDimAngleAxisX"},
      {33, 51, "OdDgDimAngleAxisY"},
      {33, 52, "OdDgDimLabelLine"},
      {33, 53, "OdDgDimNote"},
      {34, 0, "OdDgSharedCellDefinition"},
      {35, 0, "OdDgSharedCellReference"},
      {36, 0, "OdDgMultiline"},
      {37, 0, "OdDgTagElement"},
      {38, 0, "OdDgDgnStoreComponent"},
      {39, 0, "OdDgTagDefinitionSet"},
      {39, 28, "OdDgDgnStoreHeader"},
      {39, 237, "OdDgXMLSchemaContainer"},
      {39, 238, "OdDgItemTypeLibrary"},
      {66, 17, "OdDgColorBook"},
      {66, 20, "OdDgApplicationData"},
      {66, 33, "OdDgReferenceOrder"},
      {66, 237, "OdDgElementIdPath"},
      {66, 238, "OdDgLinkSet"},
      {66, 239, "OdDgElementTemplate"},
      {87, 0, "OdDgRasterHeader2d"},
      {87, 1, "OdDgRasterHeader3d"},
      {88, 0, "OdDgRasterComponent"},
      {90, 0, "OdDgRasterAttachmentHeader"},
      {91, 1, "OdDgRasterAttachmentComponentBinary"},
      {91, 2, "OdDgRasterAttachmentComponentContinuous"},
      {91, 3, "OdDgRasterAttachmentComponentRGB"},
      {91, 4, "OdDgRasterAttachmentComponentClip"},
      {91, 5, "OdDgRasterAttachmentComponentColorTable"},
      {91, 7, "OdDgRasterAttachmentComponentGeo"},
      {91, 8, "OdDgRasterAttachmentComponentRender"},
      {91, 9, "OdDgRasterAttachmentComponentTransparency"},
      {91, 10, "OdDgRasterAttachmentComponentRGBTransparency"},
      {91, 11, "OdDgRasterAttachmentComponentMask"},
      {94, 0, "OdDgRasterFrame"},
      {95, 1, "OdDgLevelTableRecord"},
      {95, 2, "OdDgFontTableRecord"},
      {95, 3, "OdDgTextStyleTableRecord"},
      {95, 4, "OdDgLevelFilterTableRecord"},
      {95, 5, "OdDgDimStyleTableRecord"},
      {95, 6, "OdDgMultilineStyleTableRecord"},
      {95, 7, "OdDgLineStyleTableRecord"},
      {95, 8, "OdDgLineStyleDefTableRecord"},
      {95, 9, "OdDgDictionaryTableRecord"},
      {95, 10, "OdDgRegAppTableRecord"},
      {95, 18, "OdDgMaterialTableRecord"},
      {95, 19, "OdDgLevelMaskIndexTableRecord"},
      {96, 1, "OdDgLevelTable"},
      {96, 2, "OdDgFontTable"},
      {96, 3, "OdDgTextStyleTable"},
      {96, 4, "OdDgLevelFilterTable"},
      {96, 5, "OdDgDimStyleTable"},
      {96, 6, "OdDgMultilineStyleTable"},
      {96, 7, "OdDgLineStyleTable"},
      {96, 8, "OdDgLineStyleDefTable"},
      {96, 9, "OdDgDictionaryTable"},
      {96, 10, "OdDgRegAppTable"},
      {96, 18, "OdDgMaterialTable"},
      {96, 19, "OdDgLevelMaskIndexTable"},
      {97, 0, "OdDgViewGroup"},
      {98, 0, "OdDgView"},
      {99, 0, "OdDgLevelMask"},
      {100, 0, "OdDgReferenceAttachmentHeader"},
      {101, 0, "OdDgMatrixHeader"},
      {102, 0, "OdDgMatrixIntegerData"},
      {103, 0, "OdDgMatrixDoubleData"},
      {105, 1, "OdDgMeshFaceLoops"},
      {105, 2, "OdDgMeshPointCloud"},
      {105, 3, "OdDgMeshTriangleList"},
      {105, 4, "OdDgMeshQuadList"},
      {105, 5, "OdDgMeshTriangleGrid"},
      {105, 6, "OdDgMeshQuadGrid"},
      {106, 1, "OdDgSectionClip"},
      {106, 2, "OdDgTerrain"},
      {106, 3, "OdDgTableElement"},
      {107, 1, "OdDgEnvironmentMapTable"},
      {107, 2, "OdDgDisplayStyleTable"},
      {107, 3, "OdDgDisplayStyleTableRecord"},
      {107, 4, "OdDgTerrainControlElement"},
      {107, 5, "OdDgTablePrototypeElement"},
      {107, 6, "OdDgPrototypeElementTable"},
      {108, 0, "OdDgReferenceOverride"},
      {110, 0, "OdDgNamedGroupHeader"},
      {111, 0, "OdDgNamedGroupComponent"}};
  for (const auto& [type, kind, name] : classes) {
    // The element is made from the two numbers only, without a record or a database, so this
    // covers the choice of the class and not the reading of its contents. For 33 and 1 the result
    // has to be an OdDgDimSizeArrow.
    const OdDgElementPtr e = ElementClassMap::createElement(type, kind);
    // The guard keeps a missing class from crashing the run: it shows up as a mismatch, and the
    // loop goes on to the next pair. The two numbers don't appear in the message, so the expected
    // name is what leads back to the row.
    EXPECT_EQ(e ? e->isA()->name().toStdString() : "", name);
  }
}

// Does for extended attributes what the test above does for elements: a number found with the data
// decides which class reads it. The class names are also listed in the families of the first test,
// which checks their ancestors, while this one checks only that the number leads to them.
TEST_F(Registration, XAttributesByHandler) {
  // The whole 32 bits count. Several handlers share the upper half and differ only in the lower
  // one: 0x58EC012E and 0x58EC012F are two terrain attributes, and 0x56FF0000 and 0x56FF0001 lead
  // to OdDgItemTypeXAttribute and OdDgBinXMLXAttribute. A map that looked at the upper half alone
  // would mix them up. Each handler stands here once; a second row for one would ask the map again
  // after the call below has already been made for it.
  const std::pair<uint32_t, const char*> classes[] = {
      {0x57020000, "OdDgAnnotationCellXAttribute"},
      {0x57090000, "OdDgTrueColorXAttribute"},
      {0x57040000, "OdDgColorBookXAttribute"},
      {0x56F50000, "OdDgDgnLinkNodeXAttribute"},
      {0x57080000, "OdDgMaterialXAttribute"},
      {0x56DF0002, "OdDgMatProjectionXAttribute"},
      {0x56FF0001, "OdDgBinXMLXAttribute"},
      {0x583B0001, "OdDgTemplateHeaderXAttribute"},
      {0x583B0004, "OdDgTemplateIdXAttribute"},
      {0x570B0000, "OdDgRasterClipXAttribute"},
      {0x57050000, "OdDgTextFieldXAttribute"},
      {0x57000000, "OdDgDetailingSymbolXAttribute"},
      {0x006D0000, "OdDgSectionClipDataXAttribute"},
      {0x006D0001, "OdDgSectionClipDataExtXAttribute"},
      {0x58750001, "OdDgEnvironmentMapXAttribute"},
      {0x58750000, "OdDgLuxologySetupXAttribute"},
      {0x58660000, "OdDgDisplayStyleExtXAttribute"},
      {0x58EA1000, "OdDgDisplayStyleTypeFilterXAttribute"},
      {0x58EA1001, "OdDgDisplayStyleLegendXAttribute"},
      {0x58EA1003, "OdDgDisplayStyleAzimuthAltitudeXAttribute"},
      {0x586A0000, "OdDgDisplayStyleNumberXAttribute"},
      {0x58620000, "OdDgClipVolumeSettingsXAttribute"},
      {0x58EC012E, "OdDgTerrainVertexCoordinatesXAttribute"},
      {0x58EC012F, "OdDgTerrainVertexTopologyXAttribute"},
      {0x58EC0130, "OdDgTerrainEdgesXAttribute"},
      {0x587A0000, "OdDgTerrainStringXAttribute"},
      {0x58EC014E, "OdDgTerrainTransformationXAttribute"},
      {0x58EC012C, "OdDgTerrainInfoXAttribute"},
      {0x58EC012D, "OdDgTerrainFeatureDescriptionXAttribute"},
      {0x58EC0131, "OdDgTerrainFeatureTopologyXAttribute"},
      {0x58EC0140, "OdDgTerrainCorruptedFeatureXAttribute"},
      {0x56EC0000, "OdDgExtendedElementTypeXAttribute"},
      {0x58EC0136, "OdDgTerrainGraphicsSettingsXAttribute"},
      {0x58EC0001, "OdDgTerrainDisplayStyleXAttribute"},
      {0x58EC0064, "OdDgTerrainControlReferenceXAttribute"},
      {0x58010001, "OdDgTextStyleDataXAttribute"},
      {0x56D2003D, "OdDgItemLibNameXAttribute"},
      {0x56D20050, "OdDgItemLibVersionXAttribute"},
      {0x56D20054, "OdDgItemLibProviderXAttribute"},
      {0x56FF0000, "OdDgItemTypeXAttribute"},
      {0x57180000, "OdDgGeometryCacheXAttribute"},
      {0xECDA0000, "OdDgTableElementSchemaXAttribute"},
      {0xEC5C0000, "OdDgSchemaDescriptionXAttribute"}};
  for (const auto& [handler, name] : classes) {
    // The map is asked by way of its registration call. Null is passed in, so a class that comes
    // back can't be the one just given: it is the one that the module had registered under this
    // handler. The call is made once per handler, so the test doesn't depend on what it leaves in
    // the map.
    const OdRxClass* type = XAttributeClassMap::registerClass(handler, nullptr);
    // A handler without a class gives a null pointer, which is turned into a mismatch with the
    // expected name and not followed. As with the elements, the name is what identifies the row in
    // a failure.
    EXPECT_EQ(type ? type->name().toStdString() : "", name);
  }
}

// Linkages are made by creators and not looked up as classes, so the test can only see that a
// creator is present for each id. Which class it makes is not checked here; the names of the
// linkage classes are covered by the first test.
TEST_F(Registration, LinkagesById) {
  // The ids are written as int and narrowed to the unsigned 16 bits that the map takes. They must
  // not pass through a signed 16-bit type, as 0xB01E is above 32767 and would turn negative. Zero
  // is an id like the others and needs its creator too, so it can't serve as a mark for "no id".
  // As in the test of the handlers, null is passed, and what comes back has to be a creator that
  // was there before. The message prints the id in decimal: 0x56D2 appears as 22226.
  for (int id : {0x56D2, 0x56D0, 0x522E, 0x5751, 0x56DD, 0x79F9, 0x7D28, 0x56DA, 0x562E,
                 0x5801, 0x0041, 0x56D4, 0x56E9, 0x56ED, 0x56EE, 0x5701, 0x0020, 0x0F81,
                 0x1971, 0x3948, 0x3A77, 0x4F58, 0x5E62, 0x5800, 0x6091, 0x71FB, 0x0000,
                 0x56DE, 0x4F5A, 0x56F1, 0xB01E, 0x56D5, 0x56D3, 0x5810, 0x56DC})
    EXPECT_TRUE(LinkageFactoryMap::registerCreator(uint16_t(id), nullptr)) << id;
}

// Shows that the module attaches its extensions to the right classes. What they answer is tested
// elsewhere: ProtocolExtensionsTest calls those of the design, the models, the levels, the display
// styles and the materials. If one of them is not attached, that test fails at its first cast, and
// this one names the pair that is missing.
TEST_F(Registration, Extensions) {
  // Pairs and not a map, because neither side is unique. OdDgGraphicsElement has three extensions
  // here, while OdDbBaseMaterialPE serves both the material records and the white material, and
  // OdDgCellBoundaryClipPE serves 2D cells, 3D cells and shared cell references. An extension that
  // is added to one more class needs one more row.
  const std::pair<const char*, const char*> extensions[] = {
      {"OdDgDatabase", "OdDbBaseDatabasePE"},
      {"OdDgDisplayStyleTableRecord", "OdDbBaseVisualStylePE"},
      {"OdDgMaterialTableRecord", "OdDbBaseMaterialPE"},
      {"OdDgWhiteMaterial", "OdDbBaseMaterialPE"},
      {"OdDgLevelTableRecord", "OdDbBaseLayerPE"},
      {"OdDgModel", "OdDbBaseLayoutPE"},
      {"OdDgElement", "OdDbEntityHyperlinkPE"},
      {"OdDgCellHeader3d", "OdDgBRepEntityPE"},
      {"OdDgReferenceAttachmentHeader", "OdDgReferenceAttachClipBoundaryPE"},
      {"OdDgView", "OdAbstractViewPE"},
      {"OdDgElement", "OdDgLinkNodeElementPE"},
      {"OdDgGraphicsElement", "OdDgGraphicsElementPE"},
      {"OdDgGraphicsElement", "OdDgDisplayStyleGraphicsElementPE"},
      {"OdDgGraphicsElement", "OdDgItemTypesGraphicsElementPE"},
      {"OdDgDimension", "OdDgDimensionExportPE"},
      {"OdDgCellHeader2d", "OdDgCellBoundaryClipPE"},
      {"OdDgCellHeader3d", "OdDgCellBoundaryClipPE"},
      {"OdDgSharedCellReference", "OdDgCellBoundaryClipPE"},
      {"OdDgFontTable", "OdDgFontTablePE"},
      {"OdDgView", "OdDgDisplayStyleViewPE"}};
  for (const auto& [name, protocol] : extensions) {
    // The protocols are looked up by name just like the classes that carry them, so an extension
    // has to be registered as a class of its own before it can be found on another.
    const OdRxClass *type = OdRxClass::find(name), *extension = OdRxClass::find(protocol);
    // The order of the checks matters: getX is only reached when both lookups gave a class. So a
    // misspelt name, a class that is not registered and an extension that is not attached all fail
    // in the same way, with both names in the message, and the loop goes on with the next pair.
    EXPECT_TRUE(type && extension && type->getX(extension)) << name << " " << protocol;
  }
}

}  // namespace
