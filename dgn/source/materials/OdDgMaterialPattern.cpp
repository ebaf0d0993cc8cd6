#include "dgn/source/materials/OdDgMaterialPattern.h"

#include <algorithm>

#include "dgn/source/materials/MaterialXml.h"

// --- user data

static auto named(const OdString& name) {
  return [&name](const OdDgXmlProperty& p) { return p.getName() == name; };
}

const OdDgXmlProperty* OdDgMaterialUserData::find(const OdString& name) const {
  const auto it = std::find_if(entries.begin(), entries.end(), named(name));
  return it == entries.end() ? nullptr : &*it;
}

bool OdDgMaterialUserData::add(const OdDgXmlProperty& entry) {
  if (find(entry.getName())) return false;
  entries.push_back(entry);
  return true;
}

bool OdDgMaterialUserData::set(size_t index, const OdDgXmlProperty& entry) {
  const OdDgXmlProperty* other = find(entry.getName());
  if (index >= entries.size() || (other && other != &entries[index])) return false;
  entries[index] = entry;
  return true;
}

void OdDgMaterialUserData::remove(const OdString& name) {
  const auto it = std::find_if(entries.begin(), entries.end(), named(name));
  if (it != entries.end()) entries.erase(it);
}

// --- what they are

OdDgMaterialLayerPattern::Type OdDgMaterialLayerPattern::getLayerType() const {
  // The first one that the name contains.
  static constexpr struct {
    const char* part;
    Type type;
  } kKinds[] = {{"GRADIENT", kGradient},
                {"IMAGE", kImage},
                {"PROCEDURE", kProcedure},
                {"GAMMA", kGamma},
                {"TINT", kTint},
                {"GROUP_START", kGroupStart},
                {"GROUP_END", kGroupEnd},
                {"ALPHABACKGROUND_START", kAlphaBackgroundStart},
                {"ALPHABACKGROUND_END", kAlphaBackgroundEnd},
                {"NORMAL", kNormal},
                {"ADD", kAdd},
                {"SUBTRACT", kSubtract},
                {"ALPHA", kAlpha}};
  for (const auto& kind : kKinds)
    if (name.contains(kind.part, Qt::CaseInsensitive)) return kind.type;
  return kNone;
}

bool OdDgMaterialPattern::isDrawable() const {
  return !isPaletteMap() ||
         (layers.size() == 2 && layers[0].getLayerType() == OdDgMaterialLayerPattern::kImage);
}

// --- XML

namespace {

void placement(MaterialXml& f, OdDgMaterialPlacement& p) {
  f.integer("pattern_mapping", p.mapping);
  f.integer("pattern_scalemode", p.units);
  f.real("pattern_angle", p.angle);
  f.point2d("pattern_scale", p.scale);
  f.point2d("pattern_offset", p.offset);
}

void fields(MaterialXml& f, OdDgMaterialLayerPattern& layer) {
  f.text("LayerType", layer.name);
  f.integer("LayerFlags", layer.flags);
  const auto type = layer.getLayerType();
  if (f.reading() || layer.isContent()) {
    placement(f, layer);
    f.real("layer_blend", layer.opacity);
    f.integer("LayerDataFlags", layer.placementFlags);
  }
  if (f.reading() || type == layer.kGamma) f.real("layer_color", layer.gamma);
  if (f.reading() || type == layer.kTint) f.point3d("layer_brightness", layer.tint, "rgb");
}

void fields(MaterialXml& f, OdDgMaterialPattern& map) {
  int isOff = !map.isOn;
  f.integer("Type", map.mapType);
  f.integer("Flags", map.placementFlags);
  f.text("Filename", map.fileName);
  placement(f, map);
  f.integer("pattern_off", isOff);
  f.integer("map_link", map.isLinked);
  const bool isBump = map.mapType == map.kBumpMap;
  if (f.reading() || !isBump) {
    f.integer("PatternFlags", map.patternFlags);
    f.real("pattern_weight", map.weight);
  }
  if (f.reading() || isBump) {
    f.integer("BumpFlags", map.bumpFlags);
    f.real("bump_map_scale", map.bumpScale);
  }
  // These names are those of other vectors; all programs have them so.
  f.point3d("pattern_proj_angles", map.projectionOffset);
  f.point3d("pattern_proj_scale", map.projectionAngles);
  f.point3d("pattern_u_flip", map.projectionScale);
  map.isOn = !isOff;
}

constexpr char kLine[] = "UserData", kLayer[] = "Layer";

// What is no field of a map or a layer. `takes` answers true for what it has taken.
template <class Part, class Takes>
void readRest(const OdDgXmlPropertyList& list, Part& part, Takes takes) {
  for (const OdDgXmlProperty& p : list.items)
    if (p.getName() == kLine && !p.isComplex())
      part.paletteLines.push_back(p.getValue());
    else if (!takes(p))
      part.userData.entries.push_back(p);
}

void readLayer(OdDgXmlPropertyList list, OdDgMaterialPattern& map) {
  if (!list.hasProperty("LayerType")) return;
  OdDgMaterialLayerPattern& layer = map.layers.emplace_back();
  MaterialXml f(list, true);
  fields(f, layer);
  readRest(list, layer, [](const OdDgXmlProperty&) { return false; });
}

template <class Part>
OdDgXmlPropertyList write(const char* name, const Part& part) {
  Part copy = part;
  OdDgXmlPropertyList list;
  list.name = name;
  MaterialXml f(list, false);
  fields(f, copy);
  list.items.insert(list.items.end(), copy.userData.entries.begin(), copy.userData.entries.end());
  for (const OdString& line : part.paletteLines) list.items.emplace_back(kLine, line, true);
  return list;
}

}  // namespace

void readMaterialMap(const OdDgXmlPropertyList& xml, OdDgMaterialPattern& map) {
  OdDgXmlPropertyList list = xml;
  MaterialXml f(list, true);
  fields(f, map);
  readRest(list, map, [&map](const OdDgXmlProperty& p) {
    const bool isLayer = p.isComplex() && p.getName() == kLayer;
    if (isLayer) readLayer(p.getList(), map);
    return isLayer;
  });
}

OdDgXmlPropertyList writeMaterialMap(const OdDgMaterialPattern& map) {
  OdDgXmlPropertyList list = write("Map", map);
  for (const OdDgMaterialLayerPattern& layer : map.layers)
    list.items.emplace_back(write(kLayer, layer));
  return list;
}
