/*
 * Reads and changes single values in the XML settings of a display style, and clears what belongs
 * to a style when it is removed. Flags are in one group of the settings and numbers in another;
 * getters look in the group, and setters merge a group that holds just the one value. Where a
 * value is absent, the getter supplies a default, so callers can't tell it from a stated one.
 */
#include "dgn/source/materials/OdDgDisplayStyleTable.h"

#include "dgn/source/xattributes/OdDgDisplayStyleNumberXAttribute.h"
#include "dgn/source/xattributes/OdDgDisplayStyleXAttributes.h"

ODRX_DEFINE(OdDgDisplayStyleTable)
ODRX_DEFINE(OdDgEnvironmentMapTable)

void registerDgDisplayStyles() {
  registerDgElement<OdDgDisplayStyleTable>("OdDgDisplayStyleTable");
  registerDgElement<OdDgEnvironmentMapTable>("OdDgEnvironmentMapTable");
}

void OdDgDisplayStyleTable::remove(uint32_t entryId) {
  OdDgXmlTable::remove(entryId);
  // These attributes are kept under the entry's id, so if they stayed, a later entry with that id
  // would find them.
  removeXAttribute(OdDgDisplayStyleTypeFilterXAttribute::kHandlerId, entryId);
  removeXAttribute(OdDgDisplayStyleLegendXAttribute::kHandlerId, entryId);
  removeXAttribute(OdDgDisplayStyleAzimuthAltitudeXAttribute::kHandlerId, entryId);
}

static const OdDgXmlProperty* findIn(const OdDgXmlPropertyList& settings, const char* list,
                                     const char* key) {
  const OdDgXmlProperty* group = settings.findProperty(list);
  // A missing group and one that isn't complex both count as an absent value.
  return group && group->isComplex() ? group->getList().findProperty(key) : nullptr;
}

static void setIn(OdDgXmlPropertyList& settings, const char* list, const OdDgXmlProperty& value) {
  OdDgXmlPropertyList group;
  group.name = list;
  group.items.push_back(value);
  settings.mergeProperty(OdDgXmlProperty(group));
}

// What a flag says that isn't there.
static bool isUsuallyOn(const char* key) {
  static constexpr const char* kOn[] = {"HLineTransparency", "VisibleEdgeStyle",
                                        "VisibleEdgeWeight", "HiddenEdgeLineStyle"};
  return std::any_of(std::begin(kOn), std::end(kOn),
                     [key](const char* on) { return !std::strcmp(on, key); });
}

bool OdDgDisplayStyleTableRecord::getFlag(const char* key) const {
  const OdDgXmlProperty* flag = findIn(settings, "Flags", key);
  return flag ? flag->getBoolValue("true") : isUsuallyOn(key);
}

void OdDgDisplayStyleTableRecord::setFlag(const char* key, bool on) {
  setIn(settings, "Flags", {key, on ? "true" : "false"});
}

double OdDgDisplayStyleTableRecord::getOverride(const char* key) const {
  const OdDgXmlProperty* value = findIn(settings, "Overrides", key);
  // Only the threshold defaults to 0.3, the others to 0; strcmp is nonzero for names that differ.
  return value ? value->getDoubleValue() : std::strcmp(key, "HLineTransparencyThreshold") ? 0 : 0.3;
}

void OdDgDisplayStyleTableRecord::setOverride(const char* key, double value) {
  // 5 is passed with 0 and 0.25 with 6.
  const bool isWhole = value == std::floor(value);
  setIn(settings, "Overrides", {key, value, isWhole ? 0 : 6});
}
