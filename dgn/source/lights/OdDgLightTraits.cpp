// What lights tell a renderer.
#include "dgn/source/lights/OdDgLight.h"
#include "kit/graphics/OdGiLightTraits.h"

namespace {

constexpr double kAreaLightCone = 2.7894274393694056;  // about 160 degrees

// Just the low 16 bits count. 256 is taken as it is, while 300, 32 and 8192 give the default size.
// 0 passes the test for a power of two but fails the lower limit.
int shadowMapSize(uint32_t resolution) {
  const int size = resolution & 0xFFFF;
  const bool isPowerOfTwo = !(size & (size - 1));
  return isPowerOfTwo && size >= 64 && size <= 4096 ? size : OdGiShadowParameters().mapSize;
}

OdGiLightAttenuation attenuationOf(const OdDgLight& light) {
  if (!light.getAttenuateFlag()) return {};
  return {1, true, 0, light.getAttenuationDistance()};
}

// The axis is a column of the cell's matrix and carries its scale, so it is brought to unit
// length.
OdGeVector3d axisOf(const OdDgLight& light, int axis) {
  OdGeVector3d direction = light.getTransformation().axis(axis);
  direction.normalizeSafe();
  return direction;
}

// For traits that must fit the kind of light: a mismatch throws here, before fill has set
// anything.
template <class Traits>
Traits& as(OdGiSubEntityTraits& traits) {
  const auto wanted = dynamic_cast<Traits*>(&traits);
  if (!wanted) throw OdError_NotThatKindOfClass(traits.isA(), Traits::rxClass());
  return *wanted;
}

void fill(const OdDgLight& light, OdGiStandardLightTraits& traits) {
  // Values outside 0 to 1 are clamped and the fraction is cut off: 0.5 gives 127, and 1.2 gives
  // 255.
  const auto byte = [](double v) { return int(std::clamp(v, 0.0, 1.0) * 255); };
  traits.isOn = light.getOnFlag();
  traits.lightColor =
      OdCmColor::rgb(byte(light.getRed()), byte(light.getGreen()), byte(light.getBlue()));
  traits.intensity = light.getIntensity();
  // Reset first, so that nothing stays from a light that used these traits before.
  traits.shadows = {};
  traits.shadows.isOn = light.getShadowFlag();
  traits.shadows.mapSize = shadowMapSize(light.getShadowResolution());
}

}  // namespace

// Area lights pass as spot lights with a wide cone. An open sky counts as distant, though
// setAttributesOwn gives it no light data.
OdGiDrawable::Type OdDgLight::drawableTypeOwn() const {
  if (getLightType() == kPoint) return kPointLight;
  return getLightType() == kSpot || getLightType() == kArea ? kSpotLight : kDistantLight;
}

uint32_t OdDgLight::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const uint32_t flags = OdDgCellHeader3d::setAttributesOwn(traits);
  const auto standard = dynamic_cast<OdGiStandardLightTraits*>(&traits);
  if (!standard || getLightType() == kOpenSky) return flags;

  if (getLightType() == kDistant) {
    const auto distant = dynamic_cast<OdGiDistantLightTraits*>(&traits);
    if (!distant) return flags;
    distant->direction = axisOf(*this, 0);
    // The cast relies on a light of this subtype being an OdDgLightDistant.
    distant->isSunlight = static_cast<const OdDgLightDistant*>(this)->getSunlightFlag();
  } else if (getLightType() == kPoint) {
    auto& point = as<OdGiPointLightTraits>(traits);
    point.position = getOrigin();
    point.attenuation = attenuationOf(*this);
  } else {
    const bool isArea = getLightType() == kArea;
    auto& spot = as<OdGiSpotLightTraits>(traits);
    spot.position = getOrigin();
    // One unit along the direction of the light: the cell's Z axis for an area light, its X axis
    // for a spot light.
    spot.target = getOrigin() + axisOf(*this, isArea ? 2 : 0);
    spot.attenuation = attenuationOf(*this);
    // The setting is measured from the axis, the traits take the full angle: 30 and 5 degrees give
    // a hotspot of 60 and a falloff of 70, in radians. For an area light both are equal.
    spot.hotspot = isArea ? kAreaLightCone : 2 * getConeAngle();
    spot.falloff = isArea ? kAreaLightCone : 2 * (getConeAngle() + getDeltaAngle());
  }
  fill(*this, *standard);
  return flags;
}
