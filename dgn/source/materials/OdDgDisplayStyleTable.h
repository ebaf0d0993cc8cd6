// Display styles: how views render what they show, and the environments that they show it in.
#pragma once

#include "dgn/source/materials/OdDgXmlTable.h"

struct OdDgDisplayStyleTableRecord : OdDgXmlTableRecord {
  OdDgDisplayStyleTableRecord() { settings.name = "DisplayStyle"; }
  // "DisplayVisibleEdges", "DisplayHiddenEdges", "DisplayShadows", "IgnoreImageMaps",
  // "BackgroundColor" (that the override of this name counts), …
  bool getFlag(const char* key) const;
  void setFlag(const char* key, bool on);
  // "DisplayMode", "BackgroundColor", "Transparency", …
  double getOverride(const char* key) const;
  void setOverride(const char* key, double value);
};

// There is one in a design that has display styles.
class OdDgDisplayStyleTable
    : public OdDgXmlTable<OdDgDisplayStyleTableRecord, OdDgDisplayStyleExtXAttribute> {
  ODDG_ELEMENT(OdDgDisplayStyleTable, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kDisplayStyles)
  void remove(uint32_t entryId) override;  // with its filter, its legend and its light

 protected:
  uint32_t extendedElementType() const override { return 0x006F0000; }
};

struct OdDgEnvironmentSettings : OdDgXmlTableRecord {
  OdDgEnvironmentSettings() { settings.name = "Environment"; }
};

class OdDgEnvironmentMapTable
    : public OdDgXmlTable<OdDgEnvironmentSettings, OdDgEnvironmentMapXAttribute> {
  ODDG_ELEMENT(OdDgEnvironmentMapTable, OdDgElement, OdDgType::kExtendedData,
               OdDgKind::kEnvironmentMaps)
 protected:
  uint32_t extendedElementType() const override { return 0x58740001; }
};
