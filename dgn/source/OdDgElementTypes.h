// What files call their elements: a type, and within some types a kind.
#pragma once

#include <initializer_list>

namespace OdDgType {
enum Type {
  kCell = 2,
  kLine = 3,
  kLineString = 4,
  kGroupData = 5,
  kShape = 6,
  kTextNode = 7,
  kDesignFileHeader = 9,
  kCurve = 11,
  kComplexString = 12,
  kConic = 13,
  kComplexShape = 14,
  kEllipse = 15,
  kArc = 16,
  kText = 17,
  kSurface = 18,
  kSolid = 19,
  kBSplinePoles = 21,
  kPointString = 22,
  kCone = 23,
  kBSplineSurface = 24,
  kBSplineBoundary = 25,
  kBSplineKnots = 26,
  kBSplineCurve = 27,
  kBSplineWeights = 28,
  kDimension = 33,
  kSharedCellDefinition = 34,
  kSharedCellReference = 35,
  kMultiline = 36,
  kTag = 37,
  kDgnStoreComponent = 38,
  kDgnStoreHeader = 39,
  kApplicationData = 66,
  kRasterHeader = 87,
  kRasterComponent = 88,
  kRasterAttachment = 90,
  kRasterAttachmentComponent = 91,
  kRasterFrame = 94,
  kTableRecord = 95,
  kTable = 96,
  kViewGroup = 97,
  kView = 98,
  kLevelMask = 99,
  kReferenceAttachment = 100,
  kMatrixHeader = 101,
  kMatrixIntegerData = 102,
  kMatrixDoubleData = 103,
  kMesh = 105,
  kExtendedGraphics = 106,
  kExtendedData = 107,
  kReferenceOverride = 108,
  kNamedGroupHeader = 110,
  kNamedGroupComponent = 111,
};
}  // namespace OdDgType

// Each enumeration is named for the type whose kinds it tells apart. Records have the kind of their
// table; a detailing symbol's 3D kind follows its 2D kind. Dimensions and the components of raster
// attachments name their kinds themselves.
namespace OdDgKind {
enum Form { k2d = 0, k3d = 1 };
enum Cell {
  kDistantLight = 2,
  kPointLight = 3,
  kSpotLight = 4,
  kAreaLight = 5,
  kOpenSkyLight = 6,
  kImageBackground = 7,
  kWhiteMaterial = 8,
  kOleFrame2d = 9,
  kOleFrame3d = 10,
  kModelSheetDraw = 11,
  kTitleText2d = 12,
  kSectionMarker2d = 14,
  kArrowMarker2d = 16,
  kDetailMarker2d = 18,
  kAnnotationCell2d = 20,
  kAnnotationCell3d = 21,
};
enum GroupData {
  kColorTable = 1,
  kAcs = 3,
};
enum DgnStore {
  kTagDefinitionSet = 0,
  kStoredData = 28,
  kXmlSchemaContainer = 237,
  kItemTypeLibrary = 238,
};
enum ApplicationData {
  kColorBook = 17,
  kProgramData = 20,
  kModel = 32,
  kReferenceOrder = 33,
  kElementIdPath = 237,
  kLinkSet = 238,
  kElementTemplate = 239,
};
enum Table {
  kLevels = 1,
  kFonts = 2,
  kTextStyles = 3,
  kLevelFilters = 4,
  kDimStyles = 5,
  kMultilineStyles = 6,
  kLineStyles = 7,
  kLineStyleDefs = 8,
  kDictionaries = 9,
  kRegApps = 10,
  kMaterials = 18,
  kLevelMaskIndexes = 19,
};
enum Mesh {
  kFaceLoops = 1,
  kPointCloud = 2,
  kTriangleList = 3,
  kQuadList = 4,
  kTriangleGrid = 5,
  kQuadGrid = 6,
};
enum ExtendedGraphics {
  kSectionClip = 1,
  kTerrain = 2,
  kTableElement = 3,
};
enum ExtendedData {
  kEnvironmentMaps = 1,
  kDisplayStyles = 2,
  kDisplayStyle = 3,
  kTerrainControl = 4,
  kTablePrototype = 5,
  kTablePrototypes = 6,
};
}  // namespace OdDgKind

constexpr bool odDgIsOneOf(int type, std::initializer_list<int> types) {
  for (int one : types)
    if (one == type) return true;
  return false;
}

enum class OdDgForms {
  kOne,         // the same in 2D and 3D designs
  kByHeader,    // one class, whose header tells the form
  kTwoClasses,  // a kind and a class for each form
};

constexpr OdDgForms odDgFormsOf(int type) {
  using namespace OdDgType;
  if (odDgIsOneOf(type, {kCell, kLine, kLineString, kShape, kTextNode, kCurve, kConic, kEllipse,
                         kArc, kText, kBSplinePoles, kPointString, kBSplineCurve, kRasterHeader}))
    return OdDgForms::kTwoClasses;
  if (odDgIsOneOf(type, {kComplexString, kComplexShape, kDimension, kMultiline, kTag}))
    return OdDgForms::kByHeader;
  return OdDgForms::kOne;
}

// Of these types the file keeps the kind where others have their level.
constexpr bool odDgKeepsKindAsLevel(int type) {
  using namespace OdDgType;
  return odDgIsOneOf(type, {kGroupData, kDgnStoreHeader, kApplicationData, kTableRecord, kTable});
}
