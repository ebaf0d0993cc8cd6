/*
 * Holds the data of a material's maps and layers and moves it to and from XML. One set of field
 * functions serves both directions: the accessor they are given either reads or writes, so a field
 * has its name in one place for both. What the fields do not cover is kept as palette lines or
 * user data and written out again. A map's layers are read into it in order, and that order
 * counts, because the first layer of a two-layer map supplies its picture and mapping.
 */
#include "dgn/source/materials/OdDgMaterialPattern.h"

#include <algorithm>
#include <iterator>

#include "dgn/source/materials/MaterialXml.h"

// --- user data

uint32_t OdDgMaterialUserData::indexOf(const OdString& name) const {
  // Ends at the size of the list when no entry has the name; the functions below take that value
  // to mean "not found".
  uint32_t index = 0;
  while (index < userData.size() && userData[index].getName() != name) ++index;
  return index;
}

OdDgXmlProperty OdDgMaterialUserData::getUserData(uint32_t index) const {
  return index < userData.size() ? userData[index] : OdDgXmlProperty();
}

// Changes an existing entry only: an unknown name gives an index past the end, which the other
// overload ignores.
void OdDgMaterialUserData::setUserData(const OdString& name, OdDgXmlProperty entry) {
  entry.setName(name);
  setUserData(indexOf(name), entry);
}

// Keeps names unique. With entries A and B, putting C at index 0 replaces A, but putting B there
// is ignored, because B already stands at index 1.
void OdDgMaterialUserData::setUserData(uint32_t index, const OdDgXmlProperty& entry) {
  const uint32_t known = indexOf(entry.getName());
  if (index < userData.size() && (known == index || known == userData.size()))
    userData[index] = entry;
}

void OdDgMaterialUserData::addUserData(const OdDgXmlProperty& entry) {
  if (indexOf(entry.getName()) == userData.size()) userData.push_back(entry);
}

// Entries behind the removed one move down, so indices held by a caller are out of date
// afterwards.
void OdDgMaterialUserData::removeUserData(uint32_t index) {
  if (index < userData.size()) userData.erase(userData.begin() + index);
}

// Entries without a name and lists without items are dropped both on reading and on writing.
static bool saysSomething(const OdDgXmlProperty& p) {
  return !p.getName().isEmpty() && !(p.isComplex() && p.getList().items.empty());
}

void OdDgMaterialUserData::readUserDataXml(const OdDgXmlProperty& item) {
  if (saysSomething(item)) userData.push_back(item);
}

void OdDgMaterialUserData::writeUserDataXml(OdDgXmlPropertyList& into) const {
  std::copy_if(userData.begin(), userData.end(), std::back_inserter(into.items), saysSomething);
}

// --- what they are

OdDgMaterialLayerPattern::Type OdDgMaterialLayerPattern::getLayerType() const {
  // The first one that the name contains, in its first word if there is one: a picture may have any
  // name.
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
  // The first word is tried against all kinds before the whole name, so "IMAGE gradient.jpg" is an
  // image and not a gradient. Within a text the order of the table decides: the ALPHABACKGROUND
  // entries must stay ahead of ALPHA, which they contain.
  for (const OdString& text : {name.section(' ', 0, 0), name})
    for (const auto& kind : kKinds)
      if (text.contains(kind.part, Qt::CaseInsensitive)) return kind.type;
  return kNone;
}

OdString OdDgMaterialPlacement::getPaletteLine(uint32_t index) const {
  return index < paletteLines.size() ? paletteLines[index] : OdString();
}

// The pointer leads into the vector and is lost when layers are added or removed.
const OdDgMaterialLayerPattern* OdDgMaterialPattern::getLayer(uint32_t index) const {
  return index < layers.size() ? &layers[index] : nullptr;
}

// An explicitly applied mapping comes first, then that of the first layer in a two-layer palette
// map, then the map's own.
int OdDgMaterialPattern::getAppliedMappingMode() const {
  return appliedMapping.value_or(isPaletteMap() && layers.size() == 2 ? layers[0].mapping
                                                                      : mapping);
}

OdString OdDgMaterialPattern::getXmlText() const {
  return writeXmlPropertyList(writeMaterialMap(*this), true);
}

// True when one picture can stand for the map: it is no palette map, or it has exactly two layers
// of which the first is an image. getMapSettings() takes the file name from that layer on this
// condition.
bool OdDgMaterialPattern::isDrawable() const {
  return !isPaletteMap() ||
         (layers.size() == 2 && layers[0].getLayerType() == OdDgMaterialLayerPattern::kImage);
}

// --- XML

namespace {

// Shared by maps and layers; layers have no "off" field and pass no pointer for it.
void placement(MaterialXml& f, OdDgMaterialPlacement& p, int* isOff = nullptr) {
  f.integer("pattern_mapping", p.mapping);
  f.integer("pattern_scalemode", p.units);
  if (isOff) f.integer("pattern_off", *isOff);
  f.real("pattern_angle", p.angle);
  // The XML holds x and y alone, so z is carried past the exchange unchanged.
  OdGePoint2d scale = p.scale.convert2d();
  f.point2d("pattern_scale", scale);
  p.scale = {scale.x, scale.y, p.scale.z};
  f.point2d("pattern_offset", p.offset);
}

void fields(MaterialXml& f, OdDgMaterialLayerPattern& layer) {
  // Here names begin with a keyword, as the lines of palettes do: "layer IMAGE wood.jpg".
  static const OdString kKeyword = "layer ";
  OdString line = kKeyword + layer.name;
  f.text("LayerType", line);
  // Accepts a line without the keyword too: "layer IMAGE wood.jpg" and "IMAGE wood.jpg" give the
  // same name.
  layer.name = line.startsWith(kKeyword) ? line.mid(kKeyword.size()) : line;
  f.integer("LayerFlags", layer.flags);
  // Taken after the name has been exchanged, because the type is derived from it. Writing is
  // limited to the fields that suit the type, while reading tries them all.
  const auto type = layer.getLayerType();
  if (f.reading() || layer.isContent()) {
    placement(f, layer);
    f.real("pattern_opacity", layer.opacity);
    f.integer("LayerDataFlags", layer.placementFlags);
  }
  if (f.reading() || type == layer.kGamma) f.real("layer_gamma", layer.gamma);
  if (f.reading() || type == layer.kTint) f.point3d("layer_color", layer.tint, "rgb");
}

void fields(MaterialXml& f, OdDgMaterialPattern& map) {
  // The XML stores the opposite of isOn, so it is turned round before the exchange and back at the
  // end.
  int isOff = !map.isOn;
  f.integer("Type", map.mapType);
  f.integer("Flags", map.placementFlags);
  f.text("Filename", map.fileName);
  placement(f, map, &isOff);
  f.integer("map_link", map.link);
  // Depends on the type exchanged just above. Bump maps write their own flags and scale in place
  // of the pattern's flags and weight.
  const bool isBump = map.mapType == map.kBumpMap;
  if (f.reading() || !isBump) {
    f.integer("PatternFlags", map.patternFlags);
    f.real("pattern_weight", map.weight);
  }
  if (f.reading() || isBump) {
    f.integer("BumpFlags", map.bumpFlags);
    f.real("bump_map_scale", map.bumpScale);
  }
  f.point3d("pattern_proj_offset", map.projectionOffset);
  f.point3d("pattern_proj_angles", map.projectionAngles);
  f.point3d("pattern_proj_scale", map.projectionScale);
  map.isOn = !isOff;
}

constexpr char kLine[] = "UserData", kLayer[] = "Layer";

// What is no field of a map or a layer. `takes` answers true for what it has taken.
template <class Part, class Takes>
void readRest(const OdDgXmlPropertyList& list, Part& part, Takes takes) {
  // Simple "UserData" entries are palette lines, and empty ones are dropped. Everything else,
  // including a "UserData" that is a list, is offered to `takes` and otherwise kept as user data.
  for (const OdDgXmlProperty& p : list.items)
    if (p.getName() != kLine || p.isComplex()) {
      if (!takes(p)) part.readUserDataXml(p);
    } else if (!p.getValue().isEmpty()) {
      part.paletteLines.push_back(p.getValue());
    }
}

void readLayer(OdDgXmlPropertyList list, OdDgMaterialPattern& map) {
  // A layer without a type is left out altogether; the caller still counts it as taken, so it does
  // not turn up among the user data either.
  if (!list.hasProperty("LayerType")) return;
  OdDgMaterialLayerPattern& layer = map.layers.emplace_back();
  MaterialXml f(list, true);
  fields(f, layer);
  // Layers do not nest, so a list inside one is kept as user data.
  readRest(list, layer, [](const OdDgXmlProperty&) { return false; });
}

template <class Part>
OdDgXmlPropertyList write(const char* name, const Part& part) {
  // The field functions take their part by non-const reference because they also read; the copy
  // keeps the original const.
  Part copy = part;
  OdDgXmlPropertyList list;
  list.name = name;
  MaterialXml f(list, false);
  fields(f, copy);
  return list;
}

void writeLines(const OdDgMaterialPlacement& part, OdDgXmlPropertyList& into) {
  for (const OdString& line : part.paletteLines) into.items.emplace_back(kLine, line, true);
}

}  // namespace

// Appends layers, lines and user data to what the map already holds, so it should be given a fresh
// map. The list is copied, which leaves the caller's XML unchanged.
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
  // Layers are written in their order in the map, since the first one has a special role when they
  // are read back.
  for (const OdDgMaterialLayerPattern& layer : map.layers) {
    OdDgXmlPropertyList child = write(kLayer, layer);
    writeLines(layer, child);
    layer.writeUserDataXml(child);
    list.items.emplace_back(child);
  }
  map.writeUserDataXml(list);
  writeLines(map, list);
  return list;
}
