// Lights stay lights. The lines that stand for them in the design don't come along, but for the
// shape of an area light.
#include <algorithm>

#include "dgn/source/curves/OdDgMultiVertex.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/lights/OdDgLight.h"
#include "dgnimport/OdDgnImportPE.h"
#include "dgnimport/Symbology.h"
#include "kit/database/OdDbLight.h"

namespace TD_DGN_IMPORT {

namespace {

// Clamps before converting: 0.5 gives 127, anything above 1 gives 255, and negative values and NaN
// give 0.
int channelOf(double fraction) { return fraction > 0 ? int(std::min(fraction, 1.0) * 255) : 0; }

// Keeps powers of two from 64 to 4096 and answers 256 for the rest: 1024 stays, 1000 becomes 256.
// Zero passes the bit test, but the lower limit turns it away.
int shadowMapSize(uint32_t resolution) {
  constexpr uint32_t kSmallest = 64, kLargest = 4096, kUsual = 256;
  const bool isPowerOfTwo = !(resolution & (resolution - 1));
  return int(isPowerOfTwo && resolution >= kSmallest && resolution <= kLargest ? resolution
                                                                               : kUsual);
}

// Takes the first component that opens as a graphics element and isn't invisible. With null the
// light keeps its own properties.
OdDgGraphicsElementPtr firstVisible(const OdDgLight& light) {
  for (OdDgElementId id : light.components()->ids())
    if (const auto component = id.open<OdDgGraphicsElement>();
        component && !component->isInvisibleOverridable())
      return component;
  return nullptr;
}

// The position must be set already, since the target lies one unit away from it. Just the
// direction of the turned axis counts, not its length; where the transformation shrinks it to
// nothing, the axis is taken unturned.
void aim(OdDbLight& light, const OdDgLight& from, const OdGeVector3d& ownAxis) {
  OdGeVector3d direction = from.getTransformation() * ownAxis;
  light.target = light.position + (direction.normalizeSafe() ? direction : ownAxis);
}

// Without the flag the light keeps the attenuation that it was created with.
void attenuate(OdDbLight& light, const OdDgLight& from) {
  if (from.getAttenuateFlag())
    light.attenuation = {OdDbLight::Attenuation::kInverseLinear, true, 0,
                         from.getAttenuationDistance()};
}

class OdDgnLightImportPE : public OdDgnImportPE {
  void convertElement(const OdDgElement& element, OdDbBlockTableRecord& owner) const override {
    const auto& from = static_cast<const OdDgLight&>(element);
    const auto light = odNew<OdDbLight>();
    light->name = from.getName();
    light->position = from.getOrigin();
    light->isOn = from.getOnFlag();
    light->intensity = from.getIntensity();
    light->lightColor = OdCmColor::rgb(channelOf(from.getRed()), channelOf(from.getGreen()),
                                       channelOf(from.getBlue()));
    light->shadows = {from.getShadowFlag(), OdDbLight::Shadows::kMaps,
                      shadowMapSize(from.getShadowResolution()), 1};
    // Follows the position because aim() starts from it.
    shape(*light, from);
    // Runs before the light is appended, so the shape of an area light comes first in the block.
    const OdDgGraphicsElementPtr look = importGlyph(from, owner);
    appendImportedEntity(from, light, owner);
    // Comes last, so that the properties of the component replace those that the light got when it
    // was appended.
    if (look) copyEntityProperties(*look, *light);
  }

  // What the kind of light decides.
  virtual void shape(OdDbLight& light, const OdDgLight& from) const = 0;
  // Answers the component whose properties the light gets; null for its own.
  virtual OdDgGraphicsElementPtr importGlyph(const OdDgLight& from, OdDbBlockTableRecord&) const {
    return firstVisible(from);
  }
};

class OdDgnPointLightImportPE : public OdDgnLightImportPE {
  // Sets no type, so the one of a new light stays. Having no direction, it isn't aimed either.
  void shape(OdDbLight& light, const OdDgLight& from) const override { attenuate(light, from); }
};

class OdDgnDirectionLightImportPE : public OdDgnLightImportPE {
  void shape(OdDbLight& light, const OdDgLight& from) const override {
    // Light from afar has a direction but no attenuation.
    light.type = OdDbLight::kDistant;
    aim(light, from, OdGeVector3d::kXAxis);
  }
};

class OdDgnSpotLightImportPE : public OdDgnLightImportPE {
  void shape(OdDbLight& light, const OdDgLight& from) const override {
    light.type = OdDbLight::kSpot;
    // The design measures from the axis to the rim, the drawing across the whole cone. A cone
    // angle of 0.5 with a delta of 0.1 gives a hotspot of 1 and a falloff of 1.2.
    light.hotspot = 2 * from.getConeAngle();
    light.falloff = 2 * (from.getConeAngle() + from.getDeltaAngle());
    aim(light, from, OdGeVector3d::kXAxis);
    attenuate(light, from);
  }
};

// A spot as wide as one can be.
class OdDgnAreaLightImportPE : public OdDgnLightImportPE {
  // The first shape among the components is the area; components of other kinds are passed over.
  static OdSmartPtr<OdDgShape3d> areaOf(const OdDgLight& light) {
    for (OdDgElementId id : light.components()->ids())
      if (const auto area = id.open<OdDgShape3d>()) return area;
    return nullptr;
  }

  void shape(OdDbLight& light, const OdDgLight& from) const override {
    constexpr double kWidestCone = 2.7894274393694056;
    light.type = OdDbLight::kSpot;
    // Equal angles leave no ring in which the light fades.
    light.hotspot = light.falloff = kWidestCone;
    light.lamp = {OdDbLight::Lamp::kArea, OdDbLight::Lamp::kRectangle, 1, 1};
    // The first two edges give width and length, which takes three vertices. Otherwise the lamp
    // stays 1 by 1.
    if (const auto area = areaOf(from); area && area->getVerticesCount() > 2) {
      light.lamp.width = area->getVertexAt(0).distanceTo(area->getVertexAt(1));
      light.lamp.length = area->getVertexAt(1).distanceTo(area->getVertexAt(2));
    }
    // An area light shines along its own Z axis, where distant and spot lights use X.
    aim(light, from, OdGeVector3d::kZAxis);
    attenuate(light, from);
  }

  OdDgGraphicsElementPtr importGlyph(const OdDgLight& from,
                                     OdDbBlockTableRecord& owner) const override {
    // The shape becomes an entity beside the light and also lends it its properties. Without a
    // shape the answer is null.
    const auto area = areaOf(from);
    if (area) importElement(*area, owner);
    return area;
  }
};

}  // namespace

// Binds each kind of light to its converter. What they have in common is in the base class, which
// calls shape() and importGlyph().
void attachDgnLightsImport(OdDgnImportPEs& all) {
  all.attach<OdDgLightPoint, OdDgnPointLightImportPE>();
  all.attach<OdDgLightDistant, OdDgnDirectionLightImportPE>();
  all.attach<OdDgLightSpot, OdDgnSpotLightImportPE>();
  all.attach<OdDgLightArea, OdDgnAreaLightImportPE>();
}

}  // namespace TD_DGN_IMPORT
