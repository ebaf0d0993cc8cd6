// What a material tells renderers of its maps.
#include "dgn/source/materials/OdDgMaterialMapSettings.h"

#include <QDir>
#include <QFileInfo>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgn/source/materials/OdDgMaterialTable.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/models/OdDgModel.h"

namespace {

using Pattern = OdDgMaterialPattern;
using Mapper = MaterialMapperValue;

// Multiply by this to turn degrees into radians, divide to go back; the stored angles are in
// degrees, while the rotations and atan2 work in radians.
constexpr double kDegree = kPi / 180;
const OdGeVector3d &kX = OdGeVector3d::kXAxis, &kY = OdGeVector3d::kYAxis,
                   &kZ = OdGeVector3d::kZAxis;

// Zero, infinite, NaN and subnormal scales count as 1, so that a matrix made from them stays
// finite: 4 gives 0.25, but 0 gives 1. The sign of a normal scale is kept.
double inverseOf(double scale) { return std::isnormal(scale) ? 1 / scale : 1; }

// Mirroring wins when a direction is flagged both as mirrored and as a decal.
int tilingOf(bool mirrors, bool isDecal) {
  if (mirrors) return Mapper::kMirror;
  return isDecal ? Mapper::kDecal : Mapper::kTile;
}

OdGeMatrix3d toImage(const OdDgMaterialPlacement& p) {
  const double x = inverseOf(p.scale.x), y = inverseOf(p.scale.y);
  const OdGeVector3d offset = p.mapping == p.kElevationDrape
                                  ? OdGeVector3d(-p.offset.x, -p.offset.y, 0)
                                  : OdGeVector3d(p.offset.x / x, -p.offset.y / y, 0);
  return OdGeMatrix3d::scaling(OdGeScale3d(x, y, y)) *
         OdGeMatrix3d::rotation(-p.angle * kDegree, kZ) * OdGeMatrix3d::translation(offset);
}

// The reverse of it.
void place(OdDgMaterialPlacement& p, const OdGeMatrix3d& toImage) {
  // The first two rows of the matrix are the turned axes, each as long as the inverse scale: the
  // first is (cos a, sin a) / scale.x. Their lengths therefore give the scales, and the direction
  // of the first gives the angle.
  const OdGeVector2d u(toImage(0, 0), toImage(0, 1)), v(toImage(1, 0), toImage(1, 1));
  p.scale = {inverseOf(u.length()), inverseOf(v.length()), 1};
  p.angle = std::atan2(u.y, u.x) / kDegree;
  p.setLockSizeFlag(std::fabs(u.length() - v.length()) <= kGeTol);
  // The last column holds the offset after turning and scaling. Multiplying by the scales and
  // turning forward by the angle undoes both, so scale and angle must be set before this.
  const OdGeVector3d moved = OdGeVector3d(toImage(0, 3) * p.scale.x, toImage(1, 3) * p.scale.y, 0)
                                 .rotateBy(p.angle * kDegree, kZ);
  // Reverses the two readings of the offset in toImage(), which is why the caller must have set
  // the mapping before.
  p.offset = p.mapping == p.kElevationDrape
                 ? OdGePoint2d(-moved.x, -moved.y)
                 : OdGePoint2d(moved.x / p.scale.x, -moved.y / p.scale.y);
}

// Both drapes, like other modes without a case of their own, end in the plain planar projection;
// what sets them apart is the frame.
int projectionOf(const Pattern& map) {
  switch (map.mapping) {
    case Pattern::kParametric:
      return Mapper::kDgnParametric;
    case Pattern::kPlanar:
      return Mapper::kDgnPlanar;
    case Pattern::kCubic:
      return Mapper::kBox;
    case Pattern::kSpherical:
      return Mapper::kDgnSphere;
    case Pattern::kCylindrical:
      return map.getCylindricalCappedFlag() ? Mapper::kDgnCappedCylinder : Mapper::kDgnCylinder;
    default:
      return Mapper::kPlanar;
  }
}

// Takes the input by value, so that its origin and axes can be changed here without touching the
// caller's. An elevation drape ignores where the element lies.
OdGeMatrix3d frameFor(int mapping, OdDgMaterialMapperInput in) {
  if (mapping == Pattern::kElevationDrape) return {};
  // True for a face that looks straight up or down, whichever of the two it is. The cross product
  // with Z used further down would vanish for it.
  const bool isLevel = std::fabs(std::fabs(in.zAxis.z) - 1) <= kGeTol;
  if (mapping == Pattern::kParametric) {
    in.origin = in.basePoint;
  } else if (mapping == Pattern::kDirectionalDrape || (mapping == Pattern::kPlanar && isLevel)) {
    // Measured from the origin of the design instead of the element's, so the pattern does not
    // shift with the element. The axes stay as given.
    in.origin = {};
  } else if (mapping == Pattern::kPlanar) {
    // For a tilted plane, x becomes the horizontal direction within it and y follows from the new
    // x, so the order matters. A normal of (1, 0, 0) gives x = (0, -1, 0) and y = (0, 0, -1).
    in.xAxis = in.zAxis.cross(kZ);
    in.xAxis.normalizeSafe();
    in.yAxis = in.zAxis.cross(in.xAxis);
    in.yAxis.normalizeSafe();
  }
  return OdGeMatrix3d::coordSystem(in.origin, in.xAxis, in.yAxis, in.zAxis);
}

// Moves a point by the projection's offset, turns it about Z, then Y, then X, and divides by the
// projection's scale last. Changing the order changes the result as soon as more than one angle is
// set.
OdGeMatrix3d drapeOf(const Pattern& map) {
  const OdGePoint3d &scale = map.projectionScale, &angles = map.projectionAngles;
  return OdGeMatrix3d::scaling({inverseOf(scale.x), inverseOf(scale.y), inverseOf(scale.z)}) *
         OdGeMatrix3d::rotation(angles.x * kDegree, kX) *
         OdGeMatrix3d::rotation(angles.y * kDegree, kY) *
         OdGeMatrix3d::rotation(angles.z * kDegree, kZ) *
         OdGeMatrix3d::translation(map.projectionOffset.asVector());
}

// Master units in one of the map's.
double unitScale(int units, const OdDgModel* model) {
  // How many of the unit make a metre: 1000 / 1 for millimetres. A denominator of zero counts as
  // 1.
  const auto perMetre = [](const OdDgModelUnitDescription& unit) {
    return unit.numerator * inverseOf(unit.denominator);
  };
  // Without a model the master unit is taken as a metre, and below a sub unit as a tenth of it.
  // With millimetres as master units, a map in feet gives 1000 * 0.3048 = 304.8, and one in
  // millimetres gives 1. Master and relative units fall to the default, 1.
  const double master = model ? perMetre(model->getMasterUnit()) : 1;
  switch (units) {
    case Pattern::kSub:
      return master * inverseOf(model ? perMetre(model->getSubUnit()) : 10);
    case Pattern::kMeters:
      return master;
    case Pattern::kMillimeters:
      return master / 1000;
    case Pattern::kFeet:
      return master * 0.3048;
    case Pattern::kInches:
      return master * 0.0254;
    default:
      return 1;
  }
}

}  // namespace

OdString findMaterialMapFile(OdDgHostAppServices* services, OdDgDatabase* database,
                             const OdString& fileName) {
  if (!services || fileName.isEmpty()) return fileName;
  // The host's own search comes first and may settle the matter with a path in whatever form it
  // returns.
  if (OdString found = services->findFile(fileName, database); !found.isEmpty()) return found;
  // Backslashes become slashes in a copy, so that the bare name can be cut off on any platform.
  // "maps\wood.jpg" is then sought as "wood.jpg" in the texture folders and as "maps/wood.jpg" in
  // the further ones.
  const OdString whole = OdString(fileName).replace('\\', '/');
  const auto lookIn = [](const QStringList& folders, const OdString& name) {
    for (const OdString& folder : folders)
      if (const QFileInfo file(folder + '/' + name); file.isFile() && file.isReadable())
        return QDir::toNativeSeparators(file.filePath());
    return OdString();
  };
  const OdString found = lookIn(services->getTextureFolders(), whole.section('/', -1));
  return found.isEmpty() ? lookIn(services->getFurtherTextureFolders(), whole) : found;
}

// A map that is missing or switched off yields the default settings, whose file name is empty;
// setupMaterialMapping() relies on that to turn to the bump map.
OdDgMaterialMapSettings OdDgMaterialTableRecord::getMapSettings(int mapType, bool asTexture) const {
  OdDgMaterialMapSettings settings;
  const Pattern* map = parameters_.findMap(mapType);
  if (!map || !map->isOn) return settings;

  MaterialMapValue& value = settings.materialMap;
  // Points to the map's own placement unless the first layer of a two-layer palette map replaces
  // it below.
  const OdDgMaterialPlacement* placement = map;
  // A palette map with any other number of layers cannot be reduced to one picture, so it is
  // handed over whole, as a texture defined by its XML.
  if (asTexture || (map->isPaletteMap() && map->layers.size() != 2)) {
    value.texture = odNew<OdGiGenericTexture>();
    value.texture->definition = map->getXmlText();
  } else if (map->isPaletteMap()) {
    const OdDgMaterialLayerPattern& first = map->layers[0];
    placement = &first;
    if (map->isDrawable()) value.fileName = first.name.section(' ', 1);  // "IMAGE wood.jpg"
  } else {
    value.fileName = map->fileName;
  }
  if (database()) {
    const OdString found =
        findMaterialMapFile(&database()->getHostAppServices(), database(), value.fileName);
    // A picture that cannot be found keeps its stored name, so callers that test for an empty name
    // still see that there is one.
    if (!found.isEmpty()) value.fileName = found;
  }
  value.blendFactor = mapType == Pattern::kBumpMap ? map->bumpScale : map->weight;
  value.mapper.transform = toImage(*placement);
  value.mapper.uTiling = tilingOf(placement->getTileMirrorUFlag(), placement->getTileDecalUFlag());
  value.mapper.vTiling = tilingOf(placement->getTileMirrorVFlag(), placement->getTileDecalVFlag());

  settings.mappingMode = map->mapping;
  settings.units = map->units;
  settings.cylindricalCapped = map->getCylindricalCappedFlag();
  settings.backgroundTransparent = map->getBackgroundTransparentFlag();
  settings.invertBump = map->getInvertBumpFlag();
  const OdGePoint3d& angles = map->projectionAngles;
  // Tilts the Z axis about Y and then about X. Angles of x = 0 and y = 30 give (0.5, 0, 0.866).
  // The third angle does not affect the direction and is passed on separately, in radians.
  settings.projectionDirection =
      kZ.rotateBy(angles.y * kDegree, kY).rotateBy(angles.x * kDegree, kX);
  settings.projectionRotation = angles.z * kDegree;
  return settings;
}

// Does nothing unless the value names a picture file; textures and other sources leave the
// material as it was.
void OdDgMaterialTableRecord::setMapSettings(const OdDgMaterialMapSettings& settings, int mapType) {
  const MaterialMapValue& value = settings.materialMap;
  if (value.source != value.kFile || value.fileName.isEmpty()) return;
  Pattern fresh;
  fresh.mapType = mapType;
  fresh.isOn = true;
  addMap(fresh);

  // The map is looked up again because `fresh` is a separate object. The pointer is not tested, so
  // addMap() must leave a map of this type behind.
  Pattern& map = *editParameters().findMap(mapType);
  map.fileName = value.fileName;
  (mapType == Pattern::kBumpMap ? map.bumpScale : map.weight) = value.blendFactor;
  map.mapping = settings.mappingMode;
  map.units = settings.units;
  map.setFlipFlag(false);
  map.setUFlipFlag(false);
  map.setCylindricalCappedFlag(settings.cylindricalCapped);
  map.setBackgroundTransparentFlag(settings.backgroundTransparent);
  map.setInvertBumpFlag(settings.invertBump);
  // Needs the mapping mode set above, since place() reads the offset differently for an elevation
  // drape.
  place(map, value.mapper.transform);
  const OdGeVector3d& d = settings.projectionDirection;
  // Undoes the two turns of getMapSettings(): the direction is (sin y, -cos y sin x, cos y cos x),
  // so (0.5, 0, 0.866) gives back x = 0 and y = 30. The y angle always comes out between -90 and
  // 90.
  map.projectionAngles = {std::atan2(-d.y, d.z) / kDegree,
                          std::atan2(d.x, std::hypot(d.y, d.z)) / kDegree,
                          settings.projectionRotation / kDegree};
}

// The pattern map decides; the bump map steps in when there is no pattern map or it has no picture
// to draw. On false the mapper is left untouched.
bool OdDgMaterialTableRecord::getMaterialMapper(const OdDgMaterialMapperInput& input) const {
  const Pattern* map = parameters_.findMap(Pattern::kPatternMap);
  if (!map || !map->isDrawable()) map = parameters_.findMap(Pattern::kBumpMap);
  if (!map || !map->isDrawable() || !input.mapper) return false;

  OdGeMatrix3d frame = frameFor(map->getAppliedMappingMode(), input);
  if (map->mapping == Pattern::kDirectionalDrape) frame = frame * drapeOf(*map);
  input.mapper->projection = projectionOf(*map);
  input.mapper->autoTransform =
      map->units == Pattern::kRelative ? Mapper::kToObject : Mapper::kInherited;
  // The scaling sits inside the frame, so that one step of the mapper is one unit of the map: for
  // millimetres in a model with metres as master units, 0.001.
  input.mapper->transform =
      frame * OdGeMatrix3d::scaling(OdGeScale3d(unitScale(map->units, input.model)));
  return true;
}

// Fills the traits of a material; traits of another kind are left as they are.
uint32_t OdDgMaterialTableRecord::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const auto to = dynamic_cast<OdGiMaterialTraits*>(&traits);
  if (!to) return kNone;
  to->channels = to->kAllChannels;
  to->ambient = getAmbient();
  to->diffuse = getDiffuse();
  to->diffuseMap = getMapSettings(Pattern::kPatternMap).materialMap;
  to->specular = getSpecular();
  to->gloss = getGloss();
  to->opacity = getOpacity();
  // Cleared so that nothing from a material set before shows through. Reflection then gets the
  // scene itself as its source, with the material's reflectance as the blend factor.
  to->specularMap = to->opacityMap = to->refractionMap = to->reflectionMap = {};
  to->reflectionMap.source = MaterialMapValue::kScene;
  to->reflectionMap.blendFactor = getReflect();
  to->refractionIndex = getRefract();
  to->translucence = getTranslucency();
  to->selfIllumination = getGlow();
  to->bumpMap = getBump().materialMap;
  return kNone;
}

// A plain white that enables the diffuse channel alone and drops the pictures for colour and
// opacity, so that an earlier material leaves no image behind.
uint32_t OdDgWhiteMaterial::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const auto to = dynamic_cast<OdGiMaterialTraits*>(&traits);
  if (!to) return kNone;
  const OdCmColor white = OdCmColor::rgb(255, 255, 255);
  to->channels = to->kDiffuseChannel;
  to->diffuse = {true, 1, white};
  to->ambient = {true, 0.7, white};
  to->opacity = 1;
  to->diffuseMap = to->opacityMap = {};
  return kNone;
}
