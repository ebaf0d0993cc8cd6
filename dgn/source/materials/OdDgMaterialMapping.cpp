/*
 * Lays a material's image on the faces of an element, either by computing texture coordinates or
 * by turning the mapper in the drawing traits. The element's mapper has to be set first, because
 * the step for each face reads it back from the traits and gives up without one. That step then
 * takes the pattern map, or else the bump map, measures the face along axes derived from its
 * normal and first edge, and scales by the face's size or by the mapper's scale. Flat mappings end
 * with coordinates, solid and draped ones with a new mapper, and a cylinder's cap can have both.
 */
#include "dgn/source/materials/OdDgMaterialMapping.h"

#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

using Pattern = OdDgMaterialPattern;

bool showsImages(OdGiRegenType type) { return type == kOdGiHideOrShade || type == kOdGiRender; }

OdDgMaterialTableRecordPtr openMaterial(OdGiId id) {
  return OdDgElementId::from(id).open<OdDgMaterialTableRecord>();
}

// Coordinates are dot products with the axes and so count from the origin of the design, not from
// a corner of the face. Callers subtract the box's minimum where they want them to start at the
// face.
struct FaceAxes {
  OdGeVector3d u, v, normal;

  OdGePoint2d of(const OdGePoint3d& p) const { return {p.asVector().dot(u), p.asVector().dot(v)}; }
  OdGeExtents2d around(const OdGePoint3dArray& points) const {
    OdGeExtents2d box;
    for (const OdGePoint3d& p : points) box.addPoint(of(p));
    return box;
  }
};

// The axes along which texture coordinates are measured.
FaceAxes coordinateAxes(int mode, const OdGeVector3d& firstEdge, const OdGeVector3d& normal) {
  // Planar mapping takes its direction from the normal alone, so that faces in parallel planes
  // line up however their edges run. The other modes follow the first edge.
  const OdGeVector3d u = mode == Pattern::kPlanar ? -normal.perpVector() : firstEdge;
  return {u, normal.cross(u), normal};
}

// The axes to which a mapper is turned.
FaceAxes mapperAxes(int mode, const OdGeVector3d& againstFirstEdge, const OdGeVector3d& normal) {
  // A cylinder's mapper looks the opposite way, which also turns v. With the normal along Z and
  // the first edge along +X, u is -X; v is then +Y, or -Y for a cylinder.
  const OdGeVector3d n = mode == Pattern::kCylindrical ? -normal : normal;
  return {againstFirstEdge, -n.cross(againstFirstEdge), n};
}

// Covers an edge of no length, as when the first two vertices coincide.
OdGeVector3d directionOr(OdGeVector3d v, const OdGeVector3d& usual) {
  return v.normalizeSafe() ? v : usual;
}

}  // namespace

bool setElementMapper(const OdDgElement& element, OdGiCommonDraw& draw,
                      OdDgMaterialMapperInput frame) {
  if (!showsImages(draw.regenType())) return false;
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  const OdDgMaterialTableRecordPtr material = openMaterial(traits.get().material);
  if (!material || !material->isMapOn()) return false;
  const OdDgModelPtr model = odDgModelOf(element);
  MaterialMapperValue mapper;
  // Both fields are overwritten here, whatever the caller put in. The pointer leads to a local
  // that is copied into a new object before it goes out of scope.
  frame.model = model;
  frame.mapper = &mapper;
  if (!material->getMaterialMapper(frame)) return false;
  traits.set(&OdGiTraits::mapper, OdRxObjectPtr(odNew<OdGiMapper>(mapper)));
  return true;
}

bool setupMaterialMapping(OdGiId materialId, const OdGePoint3dArray& vertices,
                          OdGiRegenType regenType, OdGiSubEntityTraits& traits, bool acceptMapper,
                          bool allModes, OdGePoint2dArray& coordinates) {
  const auto given = OdGiMapper::cast(traits.get().mapper);
  if (!given || !showsImages(regenType) || vertices.size() < 2) return false;
  const OdDgMaterialTableRecordPtr material = openMaterial(materialId);
  if (!material) return false;
  OdDgMaterialMapSettings map = material->getMapSettings(Pattern::kPatternMap);
  if (map.materialMap.fileName.isEmpty()) map = material->getBump();
  const int mode = map.mappingMode;
  if (map.materialMap.fileName.isEmpty() || mode == Pattern::kElevationDrape) return false;

  const OdGeMatrix3d& placement = given->value.transform;
  const OdGeVector3d normal = computePointsNormal(vertices, true);
  const bool isFlat = mode == Pattern::kParametric || mode == Pattern::kPlanar;
  // A cylinder's end is recognised by its normal running along the mapper's axis; with
  // `acceptMapper` the direction is not tested.
  const bool isCap = mode == Pattern::kCylindrical && map.cylindricalCapped && allModes &&
                     (acceptMapper || placement.axis(2).isParallelTo(normal, 0.01));
  const bool givesCoordinates = isFlat || isCap;
  // Flat mappings need `allModes`; the rest, apart from caps, can be shown through a mapper alone
  // and so need `acceptMapper`.
  if (isFlat ? !allModes : !isCap && !acceptMapper) return false;

  const OdGeVector3d edge = vertices[1] - vertices[0];
  const FaceAxes turned = mapperAxes(mode, directionOr(-edge, OdGeVector3d::kXAxis), normal);
  const FaceAxes measured =
      givesCoordinates ? coordinateAxes(mode, directionOr(edge, OdGeVector3d::kXAxis), normal)
                       : turned;
  const OdGeExtents2d box = measured.around(vertices);
  // In relative units the image is stretched over the face's extents, otherwise it keeps the scale
  // of the given mapper.
  const bool isRelative = map.units == Pattern::kRelative;
  const OdGeVector2d scale =
      isRelative ? box.max - box.min : OdGeVector2d(placement.scale(), placement.scale());
  // Guards the divisions below against faces without width or height; written this way round, the
  // test also stops NaN.
  if (!(scale.x > kGeTol && scale.y > kGeTol)) return false;

  if (givesCoordinates)
    for (const OdGePoint3d& vertex : vertices) {
      const OdGePoint2d p = measured.of(vertex);
      // Planar coordinates keep counting from the design's origin. The others start at the left
      // and hang from the top edge, which gets 1: on a face 2 high, the bottom gets 1 - 2 / 2 = 0
      // in relative units, but 1 - 2 / 0.5 = -3 at a scale of 0.5.
      if (mode == Pattern::kPlanar)
        coordinates.append({p.x / scale.x, p.y / scale.y});
      else
        coordinates.append({(p.x - box.min.x) / scale.x, 1 - (box.max.y - p.y) / scale.y});
    }
  if (isFlat || !acceptMapper) return givesCoordinates;

  OdGeVector3d position;  // from the origin of the given mapper
  const bool isBoxed = mode == Pattern::kDirectionalDrape || mode == Pattern::kCubic;
  if (isCap)
    position = vertices[0] - placement.origin();
  else if (isBoxed && isRelative)
    position = turned.u * box.min.x + turned.v * box.min.y - placement.origin().asVector();
  else if (mode == Pattern::kCubic)
    position = -(turned.u + turned.v) / 2;
  const double size = isRelative ? std::max(scale.x, scale.y) : 1;
  MaterialMapperValue mapper = given->value;
  // The size of the face is already worked into the axes below, so the mapper must not fit itself
  // to the object again.
  if (isRelative) mapper.autoTransform = mapper.kInherited;
  mapper.transform = placement * OdGeMatrix3d::coordSystem(
                                     OdGePoint3d() + position, turned.u * size, turned.v * size,
                                     turned.normal * (isRelative ? placement.scale() : 1));
  traits.set(&OdGiTraits::mapper, OdRxObjectPtr(odNew<OdGiMapper>(mapper)));
  return givesCoordinates;
}

// The answer of the call can be ignored, because a face that gets no coordinates leaves the array
// empty and so yields empty vertex data.
OdGiVertexData mapFace(OdGiCommonDraw& draw, const OdGePoint3dArray& vertices, bool acceptMapper,
                       bool allModes) {
  OdGiSubEntityTraits& traits = draw.subEntityTraits();
  OdGePoint2dArray coordinates;
  setupMaterialMapping(traits.get().material, vertices, draw.regenType(), traits, acceptMapper,
                       allModes, coordinates);
  OdGiVertexData data;
  for (const OdGePoint2d& p : coordinates) data.textureCoords.emplace_back(p);
  return data;
}
