// Materials, with their colours and the images that lie on the faces.
#include "dgnimport/Materials.h"

#include "dgnimport/FreeName.h"
#include "dgnimport/Tables.h"

namespace TD_DGN_IMPORT {

using Map = OdDbMaterial::Map;

// The factor counts in either case, but the colour is copied only if it is the material's own;
// otherwise the default one stays.
static OdDbMaterial::Color toColor(const MaterialColorValue& from) {
  OdDbMaterial::Color to;
  to.isOwn = from.isOwn;
  to.factor = from.factor;
  if (from.isOwn) to.color = from.color;
  return to;
}

// Any mapping other than cubic, cylindrical and spherical falls back to planar.
static int projectionOf(int mapping) {
  using Placement = OdDgMaterialPlacement;
  return mapping == Placement::kCubic         ? Map::kBox
         : mapping == Placement::kCylindrical ? Map::kCylinder
         : mapping == Placement::kSpherical   ? Map::kSphere
                                              : Map::kPlanar;
}

// A map that is off, or shows no image, takes what is around the object. Drawings have one tiling
// for both directions, and no place for the procedures of designs.
static Map toMap(const OdDgMaterialMapSettings& settings) {
  const MaterialMapValue& from = settings.materialMap;
  Map to;
  to.source = from.fileName.isEmpty() ? Map::kScene : Map::kFile;
  to.fileName = from.fileName;
  to.blendFactor = from.blendFactor;
  to.projection = projectionOf(settings.mappingMode);
  to.tiling = from.mapper.uTiling;
  to.transform = from.mapper.transform;
  return to;
}

// Fills the material but doesn't store it: the dictionary serves only to find a free name, and
// adding the material under that name is left to the caller.
void copyDgnMaterial(const OdDgMaterialTableRecord& from, OdDbMaterial& to,
                     const OdDbDictionary& dictionary) {
  const OdString name = odDbValidName(from.getName());
  // The last argument is the stem for a made-up name: "DgnMaterial_" if the material has no name,
  // and "Oak_" for one called "Oak".
  to.name = freeName(dictionary, name, name.isEmpty() ? OdString("DgnMaterial_") : name + '_');
  if (!from.getPaletteName().isEmpty())
    to.description = "Material Palette:" + from.getPaletteName();
  to.ambient = toColor(from.getAmbient());
  to.diffuse = toColor(from.getDiffuse());
  to.diffuseMap = toMap(from.getMapSettings(OdDgMaterialPattern::kPatternMap));
  to.specular = toColor(from.getSpecular());
  // Only the pattern and the bump map can bring an image from the design. These two take the
  // surroundings, and the strength of the reflection goes into its map's blend factor below.
  to.specularMap.source = to.reflectionMap.source = Map::kScene;
  to.gloss = from.getGloss();
  to.reflectionMap.blendFactor = from.getReflect();
  to.opacity = from.getOpacity();
  to.refractionIndex = from.getRefract();
  to.translucence = from.getTranslucency();
  to.selfIllumination = from.getGlow();
  to.bumpMap = toMap(from.getBump());
}

// Adds a new material on each call, without looking for an earlier import of the same record.
// Callers that may meet a material twice have to check first, as getOrImportMaterial does.
static OdDbObjectId addMaterial(const OdDgMaterialTableRecord& from, OdDbDatabase& drawing) {
  OdDbDictionary& dictionary = *drawing.dictionaryNamed("ACAD_MATERIAL");
  const auto material = odNew<OdDbMaterial>();
  copyDgnMaterial(from, *material, dictionary);
  const OdDbObjectId id = dictionary.setAt(material->name, material);
  OdDbMaterial::Advanced advanced;
  advanced.globalIllumination = from.getRadiosityFlag() ? advanced.kCastAndReceive : advanced.kNone;
  material->setAdvanced(advanced);
  return id;
}

// Materials are registered as new throughout, because a name that is taken leads to another name
// and not to the material that has it.
void DgnImporter::importMaterials(const DgnTables& t) {
  forEachDgnRecord<OdDgMaterialTable>(t, "Material", [&t](const OdDgMaterialTableRecord& record) {
    registerDgnRecord(t, record, addMaterial(record, t.drawing()), true);
  });
}

// For users of a material, such as layers, that can't rely on its having been imported. Gives null
// if the id opens no material record.
OdDbObjectId getOrImportMaterial(OdDgElementId material, OdDbDatabase& drawing) {
  OdDgnImportContext& context = OdDgnImportContext::current();
  if (const OdDbObjectId known = context.getImportedObjectId(material)) return known;
  const auto record = material.open<OdDgMaterialTableRecord>();
  if (!record) return {};
  const OdDbObjectId id = addMaterial(*record, drawing);
  // Without this the next level with the same material would add a second copy of it.
  context.registerImportedObjects(material, {{id}, {}});
  return id;
}

}  // namespace TD_DGN_IMPORT
