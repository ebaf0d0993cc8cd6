// Elements that every design has and no file keeps. They are made when they are asked for.
#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgDesignFileHeader.h"
#include "dgn/source/db/plotstyles/OdDgInternalPlotStyle.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/rendering/OdDgImageBackground.h"

// There is one element for each type and number, shared by everybody who asks. A new entry of the
// map holds an empty id, which counts as erased, so the first request and one after an erasure
// both make the element.
template <class T>
OdSmartPtr<T> OdDgDatabase::builtIn(int number) {
  OdDgElementId& id = builtIns_[{T::kElementType, number}];
  const OdDgQuietChanges quiet(this);
  if (id.isErased()) id = addElement(odNew<T>());  // in no list, and so in no file
  return id.open<T>(kOdDgForWrite);
}

// --- the sun

// X points where it shines.
static OdGeMatrix3d sunRotation(OdGeVector3d x) {
  // A direction of no length can't be normalized, and the X axis stands in for it.
  if (!x.normalizeSafe()) x = OdGeVector3d::kXAxis;
  OdGeVector3d y = OdGeVector3d::kYAxis;
  // Y is level and at right angles to x: (1, 0, 0) gives (0, -1, 0). For a vertical x the cross
  // product would vanish, so the fixed Y axis is kept.
  if (std::fabs(std::fabs(x.z) - 1) > kGeTol) y = x.cross(OdGeVector3d::kZAxis).normal();
  return OdGeMatrix3d::coordSystem({}, x, y, y.cross(x));
}

OdSmartPtr<OdDgLightDistant> OdDgDatabase::getDistantLight() {
  const auto header = openDesignFileHeader();
  // The guard inside builtIn ends when it returns, so the setters below need one of their own.
  const OdDgQuietChanges quiet(this);
  const auto sun = builtIn<OdDgLightDistant>(OdDgLightDistant::kElementSubType);
  // All settings are copied from the header at each request. What a caller changes on the light
  // itself is lost at the next one; the header is the place to change it.
  const OdDgDesignFileHeader::Light color = header->getSolarColor();
  sun->setName("Sun");
  sun->setOnFlag(header->getSolarLightFlag());
  sun->setSunlightFlag(true);
  sun->setIntensity(color.intensity);
  sun->setRed(color.red);
  sun->setGreen(color.green);
  sun->setBlue(color.blue);
  sun->setShadowFlag(header->getSolarShadowFlag());
  sun->setShadowResolution(header->getSolarShadowResolution());
  // The header's direction is negated: (0, 0, 1) there makes the light shine straight down.
  sun->setTransformation(sunRotation(-header->getSolarDirection().asVector()), false);
  return sun;
}

// --- what is behind and on everything

OdSmartPtr<OdDgImageBackground> OdDgDatabase::getImageBackground() {
  const OdDgQuietChanges quiet(this);
  const auto background = builtIn<OdDgImageBackground>(OdDgImageBackground::kElementSubType);
  // Taken from the header again at each request, like the settings of the sun.
  background->setFileName(openDesignFileHeader()->getBackgroundImageName());
  return background;
}

OdSmartPtr<OdDgWhiteMaterial> OdDgDatabase::getWhiteMaterial() {
  return builtIn<OdDgWhiteMaterial>(OdDgWhiteMaterial::kElementSubType);
}

// Styles are compared by content, one after the other. When none is the same, the given object
// itself is kept and becomes resident in this database, so the caller shares it from then on.
OdDgElementId OdDgDatabase::findInternalPlotStyle(OdDgInternalPlotStyle* style) {
  for (OdDgElementId id : internalPlotStyles_)
    if (id.open<OdDgInternalPlotStyle>()->isSamePlotStyle(*style)) return id;
  internalPlotStyles_.push_back(addOutsideOfFile(style));
  return internalPlotStyles_.back();
}
