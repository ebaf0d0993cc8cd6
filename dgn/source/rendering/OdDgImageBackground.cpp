/*
 * Chooses which kind of background a view draws and fills in the matching traits. The type follows
 * from the environment flag, the environment's name and what that environment holds; the
 * attributes then go by the class of the traits handed in. Both look the environment up by name in
 * the design's table on each call, so nothing here has to be refreshed when the table changes.
 */
#include "dgn/source/rendering/OdDgImageBackground.h"

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"
#include "kit/graphics/OdGiBackgroundTraits.h"

ODRX_DEFINE(OdDgImageBackground)

namespace {

// Most designs tell it by the layer's index, and their background mode is always the same.
bool shows(const OdDgEnvironmentSettings& environment, int part) {
  // The enum's number doubles as a layer index: kGradient is 4, so a layerIndex of 4 is enough
  // even while backgroundMode is still kSkyLight.
  return environment.backgroundMode == part || environment.environmentLayer.layerIndex == part;
}

struct Sky {
  OdCmColor zenith = OdCmColor::rgb(200, 200, 200), aboveHorizon = OdCmColor::rgb(255, 255, 255);
  OdCmColor belowHorizon = OdCmColor::rgb(100, 100, 100), nadir = OdCmColor::rgb(0, 0, 0);
};

Sky skyOf(const OdDgEnvironmentSettings& environment) {
  // Without a gradient the greys declared in Sky stand in.
  if (!shows(environment, environment.kGradient)) return {};
  const OdDgEnvironmentGradient& g = environment.environmentLayer.gradient;
  const OdCmColor zenith = OdCmColor::bgr(g.zenithColor), nadir = OdCmColor::bgr(g.nadirColor);
  if (!g.twoColor)
    return {zenith, OdCmColor::bgr(g.skyColor), OdCmColor::bgr(g.groundColor), nadir};
  // Two colours meet halfway, channel by channel: the default zenith (31, 71, 153) and nadir (41,
  // 51, 51) give (36, 61, 102).
  const OdCmColor between =
      OdCmColor::rgb((zenith.red() + nadir.red()) / 2, (zenith.green() + nadir.green()) / 2,
                     (zenith.blue() + nadir.blue()) / 2);
  return {zenith, between, between, nadir};
}

}  // namespace

void OdDgImageBackground::setEnvironmentFlag(bool on) {
  prepareWrite();
  usesEnvironment_ = on;
  if (on) return;
  // The picture's file name and the extra flag stay, as they don't depend on an environment.
  environmentName_.clear();
  backgroundColor_ = groundColor_ = 0;
  isGroundPlane_ = false;
}

OdDgEnvironmentSettings OdDgImageBackground::environment() const {
  if (!database() || environmentName_.isEmpty()) return {};
  const OdDgEnvironmentMapTablePtr table = database()->getEnvironmentMapTable();
  return table ? table->getEnvironment(environmentName_) : OdDgEnvironmentSettings();
}

OdGiDrawable::Type OdDgImageBackground::drawableTypeOwn() const {
  if (!usesEnvironment_) return kImageBackground;
  if (environmentName_.isEmpty()) return kSolidBackground;
  // A name the table doesn't have yields default settings, which are no gradient, so the picture
  // is drawn.
  if (!shows(environment(), OdDgEnvironmentSettings::kGradient)) return kImageBackground;
  return isGroundPlane_ ? kGroundPlane : kGradientBackground;
}

uint32_t OdDgImageBackground::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const OdDgEnvironmentSettings named = environment();
  const Sky sky = skyOf(named);
  if (const auto image = dynamic_cast<OdGiImageBackgroundTraits*>(&traits)) {
    const OdString& own = named.environmentLayer.image.fileName;
    // The flag is tested as well, because a name can be set while the flag is off; the element's
    // own picture is then used.
    const bool hasOwn = usesEnvironment_ && shows(named, named.kImage) && !own.isEmpty();
    image->fileName = hasOwn ? own : fileName_;
    image->fitsToScreen = image->isTiled = true;
    image->keepsAspectRatio = false;
    image->offset = {0, 0};
    image->scale = {1, 1};
  } else if (const auto solid = dynamic_cast<OdGiSolidBackgroundTraits*>(&traits)) {
    solid->color = OdCmColor::bgr(backgroundColor_);
  } else if (const auto ground = dynamic_cast<OdGiGroundPlaneBackgroundTraits*>(&traits)) {
    ground->skyZenith = sky.zenith;
    ground->skyHorizon = sky.aboveHorizon;
    ground->undergroundHorizon = sky.belowHorizon;
    ground->undergroundNadir = sky.nadir;
    ground->groundNear = ground->groundFar = OdCmColor::bgr(groundColor_);
  } else if (const auto gradient = dynamic_cast<OdGiGradientBackgroundTraits*>(&traits)) {
    gradient->top = sky.zenith;
    // Three colours have to do for four: the one above the horizon is left out.
    gradient->middle = sky.belowHorizon;
    gradient->bottom = sky.nadir;
    gradient->horizon = gradient->height = 0.5;
    gradient->rotation = 0;
  }
  return kNone;
}
