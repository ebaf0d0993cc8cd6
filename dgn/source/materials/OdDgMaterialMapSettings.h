// A material's map as renderers and the import take it.
#pragma once

#include "dgn/source/materials/OdDgMaterialPattern.h"
#include "kit/graphics/OdGiMaterial.h"

class OdDgDatabase;
class OdDgHostAppServices;
class OdDgModel;

struct OdDgMaterialMapSettings {
  int mappingMode = OdDgMaterialPlacement::kParametric;
  int units = OdDgMaterialPlacement::kMaster;
  bool cylindricalCapped = false, backgroundTransparent = false, invertBump = false;
  double projectionRotation = 0;
  OdGeVector3d projectionDirection = OdGeVector3d::kZAxis;
  MaterialMapValue materialMap;  // its transform leads from a point of the face to one of the image
  void getMaterialMap(MaterialMapValue& into) const { into = materialMap; }
};

// Where an element lies, for the mapper that a material gives it.
struct OdDgMaterialMapperInput {
  const OdDgModel* model = nullptr;  // for its units
  OdGePoint3d origin, basePoint;
  OdGeVector3d xAxis = OdGeVector3d::kXAxis, yAxis = OdGeVector3d::kYAxis,
               zAxis = OdGeVector3d::kZAxis;
  MaterialMapperValue* mapper = nullptr;  // the result
};

// Where the host finds it; else by its bare name in the folders for materials' images, or by its
// whole name in the fallback folders. Empty when it is nowhere; without services the name as it is.
OdString findMaterialMapFile(OdDgHostAppServices* services, OdDgDatabase* database,
                             const OdString& fileName);
