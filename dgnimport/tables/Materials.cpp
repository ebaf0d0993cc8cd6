// Materials, with their colours and the images that lie on the faces.
#include "dgnimport/Materials.h"

#include "dgn/source/db/OdDgHostAppServices.h"
#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

using Map = OdDbMaterial::Map;

static OdDbMaterial::Color toColor(const OdDgMaterialColorValue& from) {
  OdDbMaterial::Color to;
  to.isOwn = from.isOwn;
  to.factor = from.factor;
  if (from.isOwn) to.color = from.color;
  return to;
}

static int projectionOf(int mapping) {
  using Placement = OdDgMaterialPlacement;
  return mapping == Placement::kCubic         ? Map::kBox
         : mapping == Placement::kCylindrical ? Map::kCylinder
         : mapping == Placement::kSpherical   ? Map::kSphere
                                              : Map::kPlanar;
}

static int tilingOf(const OdDgMaterialPlacement& p) {
  if (p.placementFlags & (p.kTileMirrorU | p.kTileMirrorV)) return Map::kMirror;
  return p.placementFlags & (p.kTileDecalU | p.kTileDecalV) ? Map::kCrop : Map::kTile;
}

// From a point of the face to one of the image.
static OdGeMatrix3d transformOf(const OdDgMaterialPlacement& p) {
  const double x = p.scale.x ? p.scale.x : 1, y = p.scale.y ? p.scale.y : 1;
  const OdGeVector3d offset = p.mapping == p.kElevationDrape
                                  ? OdGeVector3d(-p.offset.x, -p.offset.y, 0)
                                  : OdGeVector3d(x * p.offset.x, -y * p.offset.y, 0);
  return OdGeMatrix3d::scaling(OdGeScale3d(1 / x, 1 / y, 1 / y)) *
         OdGeMatrix3d::rotation(-p.angle * kPi / 180, OdGeVector3d::kZAxis) *
         OdGeMatrix3d::translation(offset);
}

// A map that is off, or shows no image, takes what is around the object.
static Map toMap(const OdDgMaterialTableRecord& material, int mapType) {
  using Pattern = OdDgMaterialPattern;
  Map to;
  const Pattern* from = material.parameters().findMap(mapType);
  if (from && from->isOn) {
    const OdDgMaterialPlacement* placement = from;
    OdString file = from->fileName;
    if (from->isPaletteMap()) {
      // The image is in the first of two layers: "IMAGE wood.jpg".
      const bool isImage = from->layers.size() == 2 &&
                           from->layers[0].getLayerType() == OdDgMaterialLayerPattern::kImage;
      file = isImage ? from->layers[0].name.section(' ', 1) : OdString();
      if (isImage) placement = &from->layers[0];
    }
    OdDgDatabase* design = material.database();
    const OdString found = file.isEmpty() || !design
                               ? OdString()
                               : design->getHostAppServices().findFile(file, design);
    to.fileName = found.isEmpty() ? file : found;
    to.blendFactor = mapType == Pattern::kBumpMap ? from->bumpScale : from->weight;
    to.projection = projectionOf(placement->mapping);
    to.tiling = tilingOf(*placement);
    to.transform = transformOf(*placement);
  }
  if (to.fileName.isEmpty()) to.source = Map::kScene;
  return to;
}

void copyDgnMaterial(const OdDgMaterialTableRecord& from, OdDbMaterial& to,
                     const OdDbDictionary& dictionary) {
  const OdString name = odDbValidName(from.getName());
  to.name = freeName(dictionary, name, name.isEmpty() ? OdString("DgnMaterial_") : name + '_');
  if (!from.getPaletteName().isEmpty())
    to.description = "Material Palette:" + from.getPaletteName();
  to.ambient = toColor(from.getAmbient());
  to.diffuse = toColor(from.getDiffuse());
  to.diffuseMap = toMap(from, OdDgMaterialPattern::kPatternMap);
  to.specular = toColor(from.getSpecular());
  to.specularMap.source = to.reflectionMap.source = Map::kScene;
  to.gloss = from.getGloss();
  to.reflectionMap.blendFactor = from.getReflect();
  to.opacity = from.getOpacity();
  to.refractionIndex = from.parameters().refract;
  to.translucence = from.parameters().translucency;
  to.bumpMap = toMap(from, OdDgMaterialPattern::kBumpMap);
}

static OdDbObjectId addMaterial(const OdDgMaterialTableRecord& from, OdDbDatabase& drawing) {
  OdDbDictionary& dictionary = *drawing.dictionaryNamed("ACAD_MATERIAL");
  const auto material = odNew<OdDbMaterial>();
  copyDgnMaterial(from, *material, dictionary);
  const OdDbObjectId id = dictionary.setAt(material->name, material);
  OdDbMaterial::Advanced advanced;
  const bool hasRadiosity = from.parameters().flags & OdDgMaterialParameters::kRadiosity;
  advanced.globalIllumination = hasRadiosity ? advanced.kCastAndReceive : advanced.kNone;
  material->setAdvanced(advanced);
  return id;
}

void DgnImporter::importMaterials(const DgnTables& t) {
  forEachDgnRecord<OdDgMaterialTable>(t, "Material", [&t](const OdDgMaterialTableRecord& record) {
    registerDgnRecord(t, record, addMaterial(record, t.drawing()), true);
  });
}

OdDbObjectId getOrImportMaterial(OdDgElementId material, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  if (const OdDbObjectId known = context.getImportedObjectId(material)) return known;
  const auto record = material.open<OdDgMaterialTableRecord>();
  if (!record) return {};
  const OdDbObjectId id = addMaterial(*record, drawing);
  context.registerImportedObjects(material, {{id}, {}});
  return id;
}

}  // namespace TD_DGN_IMPORT
