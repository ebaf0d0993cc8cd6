// How a view is rendered: its display style, its light and what is behind everything.
#include <algorithm>

#include "dgn/source/db/OdDgDatabase.h"
#include "dgn/source/db/OdDgWriteAccess.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/rendering/OdDgImageBackground.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgDisplayStyleViewPE.h"
#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"
#include "kit/graphics/OdGiViewTraits.h"

using Style = OdDgDisplayStyleTableRecord;

// A view knows its style by the entry id.
static void nameStyle(OdDgView& view, const Style& style) {
  // Both callers remove the old number before they come here, so the view doesn't name two styles.
  OdDgDisplayStyleNumberXAttribute number;
  number.setDisplayStyleNumber(style.getEntryId());
  view.addXAttribute(&number);
}

OdDgElementId OdDgView::getDisplayStyleId() const {
  const auto number = peekXAttribute<OdDgDisplayStyleNumberXAttribute>();
  // Without a number, a database or a table, the view has no style and the id is null.
  const auto table = number && database() ? database()->getDisplayStyleTable() : nullptr;
  return table ? table->getAt(number->getDisplayStyleNumber()) : OdDgElementId();
}

void OdDgView::setDisplayStyle(OdDgElementId id) {
  prepareWrite();
  const auto style = id.open<Style>();
  if (style && database() && style->database() != database()) throw OdError(eWrongDatabase);
  // Comes after the database check, so a refused style leaves the present one in place. Taking a
  // style away drops only the number; the settings it once gave the view stay.
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  if (!style) return;
  nameStyle(*this, *style);
  style->applyToView(this);
}

void OdDgView::remapXAttributeIds(OdDgIdMapping& mapping) {
  const auto original = mapping.findOriginal(elementId()).open<OdDgView>();
  // Within one design the entry id still names the same style, so only copies from another design
  // go on.
  if (!original || original->database() == database()) return;
  removeXAttributes(OdDgDisplayStyleNumberXAttribute::kHandlerId);
  const auto style = original->getDisplayStyleId().open<Style>();
  if (!style) return;
  const auto table = database()->getDisplayStyleTable(kOdDgForWrite);
  // Entry ids differ between designs, so the style is matched by name. One that is already here is
  // used as it stands, even if its settings differ from the original's.
  auto own = table->getAt(style->getName()).open<Style>();
  if (!own) {
    own = style->clone();
    table->add(own, false);
  }
  // Done after the style is in the table, so that the number is read from the record in its final
  // place.
  nameStyle(*this, *own);
}

ODRX_DEFINE(OdDgDisplayStyleViewPE)

OdDgElementId OdDgDisplayStyleViewPE::getDisplayStyle(const OdDgView& view) const {
  return view.getDisplayStyleId();
}

void OdDgDisplayStyleViewPE::setDisplayStyle(OdDgView& view, OdDgElementId id) const {
  view.setDisplayStyle(id);
}

// Cuts off instead of rounding: 0.5 gives 127. Values above 1 give 255, and negative ones or NaN
// give 0, which keeps the conversion within the range of a byte.
static uint8_t toByte(double part) { return part > 0 ? uint8_t(std::min(part, 1.0) * 255) : 0; }

static void setBackground(OdDgImageBackground& background, const Style& style, bool showsPicture) {
  if (style.getEnvironmentTypeDisplayed()) {
    const auto ground = style.getGroundPlaneColor();
    background.setEnvironmentFlag(true);
    background.setEnvironmentName(style.getEnvironmentName());
    background.setGroundPlaneFlag(style.getDisplayGroundPlaneFlag());
    // Red goes into the lowest byte: parts of 1, 0.5 and 0 give 0x00007FFF.
    background.setGroundColor(
        uint32_t(toByte(ground.red) | toByte(ground.green) << 8 | toByte(ground.blue) << 16));
  } else if (background.getFileName().isEmpty() || !background.getExtraFlag() || showsPicture) {
    // If neither branch is taken, the environment flag stays off, as setAttributesOwn left it.
    background.setEnvironmentFlag(true);
    background.setBackgroundColor(getColorRgbByIndex(style.database(), style.getBackgroundColor()));
  }
}

uint32_t OdDgView::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  const auto viewport = dynamic_cast<OdGiViewportTraits*>(&traits);
  if (!viewport) return kIsContainer;
  const auto style = getDisplayStyleId().open<Style>();
  // The traits are read, changed and set as a whole, so the others keep their values. A view
  // without a style clears the visual style of whatever was drawn before.
  OdGiTraits all = traits.get();
  all.visualStyle = style ? style->elementId() : OdDgElementId();
  traits.setAll(all);
  if (!database()) return kIsContainer;

  if (database()->hasAmbientLight()) {
    double red, green, blue, intensity;
    database()->getAmbientColor(red, green, blue, intensity);
    // Intensity is multiplied in before the limit applies, so 0.8 at intensity 2 ends at 255, and
    // 0.5 at 0.5 at 63.
    viewport->ambientLightColor = OdCmColor::rgb(toByte(red * intensity), toByte(green * intensity),
                                                 toByte(blue * intensity));
  }
  // This object and the write access below last until the function returns and so span all changes
  // to the background.
  const OdDgQuietChanges quiet(database());
  const auto background = database()->getImageBackground();
  const OdDgWriteAccess access(*background);
  // The background belongs to the design and is shared by its views, so what an earlier view
  // switched on must be switched off first.
  background->setEnvironmentFlag(false);
  const bool isOfStyle = style && style->getBackgroundColorOverrideFlag();
  if (isOfStyle) setBackground(*background, *style, getShowBackgroundFlag());
  // A style that overrides the background colour brings the background in even where the view's
  // own flag is off.
  if (isOfStyle || getShowBackgroundFlag()) viewport->background = background->elementId();
  return kIsContainer;
}
