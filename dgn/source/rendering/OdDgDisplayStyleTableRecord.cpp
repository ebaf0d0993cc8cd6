/*
 * Reads and writes a display style as XML and applies it to views and visual styles. readSettings
 * takes the known keys out of the property list and keeps the rest, which toList uses as the base
 * for writing. The keys of most flags and values come from the .def file, which is included with
 * other meanings of FLAG and VALUE for each purpose. The XML made after loading is remembered, and
 * prepareRecordOwn compares with it to tell whether the style was changed. The second half derives
 * view switches, faces and edges from the same settings.
 */
#include <type_traits>

#include "dgn/source/rendering/OdDgDisplayStyleTable.h"
#include "dgn/source/tables/OdDgColorTable.h"
#include "dgn/source/tables/OdDgView.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgDisplayStyleTableRecord)

using Record = OdDgDisplayStyleTableRecord;

// --- the XML

namespace {

constexpr int kDecimals = 6;

// Out of the list.
template <class T>
T take(OdDgXmlPropertyList& list, const char* key, T usual) {
  // A missing key gives the caller's default, while a key that is there is removed, so that what
  // remains in the list at the end is unknown.
  if (!list.hasProperty(key)) return usual;
  const OdDgXmlProperty p = list.getProperty(key, {}, true);
  if constexpr (std::is_same_v<T, bool>)
    return p.getBoolValue("true");
  else if constexpr (std::is_same_v<T, double>)
    return p.getDoubleValue();
  else if constexpr (std::is_same_v<T, OdString>)
    return p.getValue();
  else
    return T(uint32_t(p.getIntValue()));
}

template <class T>
OdDgXmlProperty property(const char* key, T value) {
  // Whole numbers go out as int: an unsigned 0xFFFFFFFF is written as −1, and take() turns −1 back
  // into 0xFFFFFFFF. Strings don't come through here; toList passes them on directly.
  if constexpr (std::is_same_v<T, bool>)
    return {key, value, "true", "false"};
  else if constexpr (std::is_same_v<T, double>)
    return {key, value, kDecimals};
  else
    return {key, int(value)};
}

// Lets `read` take what it knows out of a nested list, if there is one.
template <class Read>
void takeFrom(OdDgXmlPropertyList& list, const char* name, Read read) {
  const OdDgXmlProperty* group = list.findProperty(name);
  if (!group || !group->isComplex()) return;
  OdDgXmlPropertyList nested = group->getList();
  read(nested);
  // The nested list is a copy, so what `read` left in it has to be put back. Without this, keys
  // already taken would stay among the unknown ones.
  list.setProperty(OdDgXmlProperty(nested));
}

}  // namespace

void Record::readSettings(const OdDgDisplayStyleExtXAttribute& from, uint32_t entryId) {
  // Supplies the ground colour of a new style for any component that the XML lacks.
  const Settings usual;
  OdDgXmlPropertyList list = from.getPropertyList();
  s_.name = take(list, "Name", OdString());
  s_.environmentName = take(list, "EnvironmentName", OdString());
  s_.environmentType = take(list, "EnvironmentTypeDisplayed", 0);
  s_.groundColor = {take(list, "GroundPlaneColor.R", usual.groundColor.red),
                    take(list, "GroundPlaneColor.G", usual.groundColor.green),
                    take(list, "GroundPlaneColor.B", usual.groundColor.blue)};
  s_.groundHeight = take(list, "GroundPlaneHeight", 0.0);
  s_.groundTransparency = take(list, "GroundPlaneTransparency", 0.0);
  s_.showsGroundFromBelow = take(list, "ShowGroundFromBelow", false);
  // The text lists the usages that are on: "0-1" sets both, "1" just the second, and an empty one
  // neither. A missing key counts as "0".
  const OdString usages = take(list, "Usages", OdString("0"));
  s_.usages[0] = usages.contains('0');
  s_.usages[1] = usages.contains('1');
  takeFrom(list, "Flags", [this](OdDgXmlPropertyList& flags) {
// A flag missing from the group gets whenMissing, which the .def file gives apart from whenNew,
// the value that a fresh style starts with.
#define FLAG(Name, key, whenMissing, whenNew) s_.flag##Name = take(flags, key, whenMissing);
#define VALUE(...)
#include "dgn/source/rendering/OdDgDisplayStyleSettings.def"
  });
  takeFrom(list, "Overrides", [this](OdDgXmlPropertyList& values) {
#define FLAG(...)
#define VALUE(Type, Name, key, usual) s_.value##Name = take<Type>(values, key, usual);
#include "dgn/source/rendering/OdDgDisplayStyleSettings.def"
  });
  // By now the list holds just what wasn't recognised. A list without a name isn't taken over, so
  // the root keeps the name it had.
  if (!list.name.isEmpty()) s_.unknown = list;
  entryId_ = entryId;
}

OdDgXmlPropertyList Record::toList() const {
  // Starts from the unknown keys, so they are written along with the known ones.
  OdDgXmlPropertyList list = s_.unknown;
  list.setProperty({"Name", s_.name});
  // Since reading took this key out of the list, leaving it unset here means that it isn't written
  // at all. The same goes for ShowGroundFromBelow.
  if (!s_.environmentName.isEmpty()) list.setProperty({"EnvironmentName", s_.environmentName});
  list.setProperty(property("EnvironmentTypeDisplayed", s_.environmentType));
  list.setProperty(property("GroundPlaneColor.R", s_.groundColor.red));
  list.setProperty(property("GroundPlaneColor.G", s_.groundColor.green));
  list.setProperty(property("GroundPlaneColor.B", s_.groundColor.blue));
  list.setProperty(property("GroundPlaneHeight", s_.groundHeight));
  list.setProperty(property("GroundPlaneTransparency", s_.groundTransparency));
  if (s_.showsGroundFromBelow) list.setProperty(property("ShowGroundFromBelow", true));
  static constexpr const char* kUsages[2][2] = {{"", "1"}, {"0", "0-1"}};
  // The first index is usage 0 and the second usage 1, so true and false give "0", and true and
  // true give "0-1".
  list.setProperty({"Usages", OdString(kUsages[s_.usages[0]][s_.usages[1]])});

  OdDgXmlPropertyList flags{"Flags"}, values{"Overrides"};
// A flag is left out when it equals what reading assumes for a missing one. Changing whenMissing
// in the .def file therefore changes the meaning of styles already stored.
#define FLAG(Name, key, whenMissing, whenNew) \
  if (s_.flag##Name != whenMissing) flags.items.push_back(property(key, s_.flag##Name));
#define VALUE(Type, Name, key, usual) values.items.push_back(property(key, s_.value##Name));
#include "dgn/source/rendering/OdDgDisplayStyleSettings.def"
  if (!getHiddenEdgeLineStyle()) values.removeProperty("HiddenEdgeLineStyle");
  // Merged instead of set, because the list may already hold a group of this name with unknown
  // keys that takeFrom left there.
  list.mergeProperty(OdDgXmlProperty(flags));
  list.mergeProperty(OdDgXmlProperty(values));
  return list;
}

void Record::writeSettings(OdDgDisplayStyleExtXAttribute& into) const {
  into.setPropertyList(toList());
  into.setXAttributeId(entryId_);
}

void Record::attachedDataLoaded() {
  const auto settings = peekXAttribute<OdDgDisplayStyleExtXAttribute>();
  if (!settings) return;
  readSettings(*settings, settings->getXAttributeId());
  // This is the XML that the settings give, not the text that was read. A file with other spacing
  // or order of keys thus doesn't look like a changed style.
  stored_ = writeXmlPropertyList(toList());
}

// A style that is as it was read keeps its bytes.
void Record::prepareRecordOwn(OdDgFiler::Kind) {
  const OdString xml = writeXmlPropertyList(toList());
  const auto former = peekXAttribute<OdDgDisplayStyleExtXAttribute>();
  // The number is compared as well, since a table may give the record another entry id while its
  // settings stay the same.
  if (former && former->getXAttributeId() == entryId_ && xml == stored_) return;
  OdDgDisplayStyleExtXAttribute settings;
  writeSettings(settings);
  // The former XAttribute goes first. After a change of number it would otherwise remain beside
  // the new one.
  removeXAttributes(settings.kHandlerId);
  addXAttribute(&settings);
  stored_ = xml;
}

// --- what it does to a view

void Record::applyToView(OdDgView* view) const {
  if (!view) return;
  view->setShowVisibleEdgesFlag(getDisplayVisibleEdgesFlag());
  view->setShowHiddenEdgesFlag(getDisplayHiddenEdgesFlag());
  view->setShowShadowsFlag(getDisplayShadowsFlag());
  view->setShowImageMapsFlag(!getIgnoreImageMapsFlag());
  view->setUseBackgroundColorFlag(getBackgroundColorOverrideFlag());
  // Without the override the view keeps the background colour it has.
  if (getBackgroundColorOverrideFlag()) {
    const OdCmColor c = getColorByIndex(database(), getBackgroundColor());
    // Red is the lowest byte: red 255, green 128 and blue 0 give 0x0080FF.
    view->setBackgroundColor(uint32_t(c.red() | c.green() << 8 | c.blue() << 16));
  }
  const int mode = getDisplayMode();
  // Views get one of three modes as it is; any other becomes 0, which is wireframe.
  view->setDisplayMode(odDgIsOneOf(mode, {kHiddenLine, kFilledHiddenLine, kSmooth}) ? mode : 0);
}

static void setFaces(const Record& from, OdGiVisualStyle& to) {
  const int mode = from.getDisplayMode();
  const bool isSmooth = mode == Record::kSmooth;
  if (mode == Record::kWireframe) {
    to.faces = {0, 0, 0};
  } else if (mode == Record::kHiddenLine) {
    to.faces = {1, 0, 2};
  } else if (mode == Record::kFilledHiddenLine || isSmooth) {
    // Lights matter in smooth mode alone: lit it gives {2, 2, 0}, with lights ignored {1, 0, 0}.
    // Filled hidden line gives {1, 0, 1}.
    const bool isLit = isSmooth && !from.getSmoothIgnoreLightsFlag();
    to.faces = {isLit ? 2 : 1, isLit ? 2 : 0, isSmooth ? 0 : 1};
    if (from.getFillColorOverrideFlag()) {
      to.faces->colorMode = 3;
      to.faceColor = getColorByIndex(from.database(), from.getFillColor());
    }
  }
  // A mode that none of the branches knows leaves `faces` unset, and the edge model too. The line
  // modes show edges in any case, smooth just with its flag.
  if (to.faces) to.edgeModel = !isSmooth || from.getDisplayVisibleEdgesFlag();
  // A transparency of 0.25 becomes an opacity of 0.75, whatever the mode.
  if (from.getTransparencyOverrideFlag()) to.faceOpacity = 1 - from.getTransparency();
}

static void setEdges(const Record& from, OdGiVisualStyle& to) {
  // An edge colour of its own goes before the fill colour; with neither override the edge colour
  // isn't touched. The width falls back in the same way, to the line weight.
  if (from.getVisibleEdgeColorOverrideFlag())
    to.edgeColor = getColorByIndex(from.database(), from.getVisibleEdgeColor());
  else if (from.getFillColorOverrideFlag())
    to.edgeColor = getColorByIndex(from.database(), from.getFillColor());
  if (from.getVisibleEdgeWeightOverrideFlag())
    to.edgeWidth = int(from.getVisibleEdgeWeight());
  else if (from.getLineWeightOverrideFlag())
    to.edgeWidth = int(from.getLineWeight());
  if (from.getHiddenEdgeLineStyleOverrideFlag()) {
    static constexpr int kLinetypes[] = {3, 3, 2, 6, 10, 4, 10, 10};
    const uint32_t style = from.getHiddenEdgeLineStyle();
    // Styles past the end of the table are treated like style 0: 4 gives 10, but 8 gives 3.
    to.hiddenEdgeLinetype = kLinetypes[style < std::size(kLinetypes) ? style : 0];
  }
  to.showsHiddenEdges = from.getDisplayHiddenEdgesFlag();
}

OdGiVisualStyle Record::getVisualStyle() const {
  OdGiVisualStyle style;
  style.shadowType = getDisplayShadowsFlag() ? 2 : 0;
  if (getBackgroundColorOverrideFlag()) style.displaySettings |= style.kBackground;
  if (!getSmoothIgnoreLightsFlag()) style.displaySettings |= style.kLights;
  if (getDisplayMode() == kSmooth) style.displaySettings |= style.kMaterials;
  if (!getIgnoreImageMapsFlag()) style.displaySettings |= style.kTextures;
  setFaces(*this, style);
  setEdges(*this, style);
  return style;
}

uint32_t Record::setAttributesOwn(OdGiSubEntityTraits& traits) const {
  // Traits of other kinds are left as they are, as a style has nothing to tell them.
  if (const auto wanted = dynamic_cast<OdGiVisualStyleTraits*>(&traits))
    wanted->visualStyle = getVisualStyle();
  return kNone;
}
