// The text of material palettes: lines of a keyword and a value. What a section consists of is
// stated once; a LineReader takes from one line what the statements know, a LineWriter writes them
// all.
#include <QRegularExpression>

#include "dgn/source/materials/OdDgMaterialPalettes.h"

namespace {

using Parameters = OdDgMaterialParameters;
using Placement = OdDgMaterialPlacement;
using Map = OdDgMaterialPattern;
using Layer = OdDgMaterialLayerPattern;

constexpr char kVersion0[] = "MS_PL--0", kVersion1[] = "MS_PL--1";
using Names = std::vector<const char*>;
// The position in a list is the number that is stored: "planar" is 2 and "meters" is 3. The empty
// string keeps the place of a unit that has no word; the reader never matches it. Reordering a
// list changes what files mean.
const Names kHighlights{"plastic", "metallic", "use_element", "custom"},
    kMappings{"parametric", "elevation_drape", "planar",     "directional_drape",
              "cubic",      "spherical",       "cylindrical"},
    kUnits{"relative", "master", "", "meters", "millimeters", "feet", "inches"};
using Values = std::initializer_list<double*>;

// Each statement of a section is put to the reader in turn, and only one whose keyword is that of
// the line changes its target. So a whole list of statements can run for a single line, and
// wasKnown tells afterwards whether any of them matched.
class LineReader {
 public:
  explicit LineReader(const OdString& line) : line_(line) {
    // Without a space the index is -1, for which left gives the whole line, so "end" becomes a
    // keyword with an empty value.
    const int space = line.indexOf(' ');
    keyword_ = line.left(space).toLower();
    if (space >= 0) value_ = line.mid(space + 1);
  }
  const OdString& line() const { return line_; }
  const OdString& value() const { return value_; }
  bool wasKnown() const { return known_; }
  static constexpr bool kReading = true;

  bool is(const char* keyword) {
    const bool same = keyword_ == QLatin1String(keyword);
    // This is only ever set, never cleared, so a reader that has matched once stays known through
    // all later statements.
    known_ |= same;
    return same;
  }
  bool numbers(const char* keyword, int, Values values) {
    if (!is(keyword)) return false;
    // Asking for a part past the last one gives an empty string, so a line with too few numbers
    // doesn't read out of range. The number of decimal places matters to the writer only.
    const QStringList parts = value_.split(' ', Qt::SkipEmptyParts);
    int i = 0;
    for (double* v : values) *v = leadingNumber(parts.value(i++));
    return true;
  }
  // With whenOn false the flag means the opposite of the keyword: "shadows off" sets kNoShadows
  // and "shadows on" clears it. Any value but "on" counts as off.
  void flag(const char* keyword, uint32_t& flags, uint32_t mask, bool whenOn = true) {
    if (is(keyword)) flags = isOn() == whenOn ? flags | mask : flags & ~mask;
  }
  void flag(const char* keyword, bool& v) {
    if (is(keyword)) v = isOn();
  }
  bool choice(const char* keyword, int& v, const Names& names, int otherwise) {
    if (!is(keyword)) return false;
    // An unknown word replaces the old value by the fallback and still returns true, because the
    // keyword did match.
    v = otherwise;
    for (size_t i = 0; i < names.size(); ++i)
      if (*names[i] && value_.toLower() == names[i]) v = int(i);
    return true;
  }
  // Two keywords share one value. A scale mode counts only while the value is kMaster, so
  // "pattern_scalemode relative" after "pattern_units meters" leaves the meters in place.
  void units(int& v) {
    choice("pattern_units", v, kUnits, Placement::kMaster);
    int mode = v;
    if (choice("pattern_scalemode", mode, kUnits, Placement::kMaster) && v == Placement::kMaster)
      v = mode;
  }
  void fixed(const char* keyword) { is(keyword); }

 private:
  bool isOn() const { return value_.toLower() == "on"; }
  OdString line_, keyword_, value_;
  bool known_ = false;
};

OdString withoutControls(OdString text) {
  // Line breaks are among these characters, so a name that holds one can't begin a new line in the
  // palette.
  static const QRegularExpression control("[\\x00-\\x1F]");
  return text.replace(control, " ");
}

OdString withoutIndent(const OdString& text) {
  int start = 0;
  while (start < text.size() && text[start] == ' ') ++start;
  return text.mid(start);
}

// Has the same methods as LineReader, so that the templates below work with either. Here numbers
// and choice return false, which keeps code that follows up on a value just read from running
// while writing.
class LineWriter {
 public:
  LineWriter(QByteArray& out, int indent) : out_(out), indent_(indent, ' ') {}
  static constexpr bool kReading = false;

  void line(const OdString& text) {
    out_ += odEncode(indent_ + withoutControls(text), kCodePageDefault) + "\r\n";
  }
  void text(const char* keyword, const OdString& v) { line(keyword + (' ' + v)); }
  bool numbers(const char* keyword, int places, Values values) {
    OdString s = keyword;
    for (const double* v : values) s += ' ' + OdString::number(*v, 'f', places);
    line(s);
    return false;
  }
  void flag(const char* keyword, uint32_t flags, uint32_t mask, bool whenOn = true) {
    flag(keyword, bool(flags & mask) == whenOn);
  }
  void flag(const char* keyword, bool v) { text(keyword, v ? "on" : "off"); }
  bool choice(const char* keyword, int v, const Names& names, int otherwise) {
    // A value outside the list is written as the fallback, so the list isn't read past its ends.
    text(keyword, names[size_t(v >= 0 && v < int(names.size()) ? v : otherwise)]);
    return false;
  }
  void units(int v) {
    // Any unit but the relative one is written as master here. Where a pattern_units line follows,
    // the reader lets it replace what the scale mode gave, so the order of the two lines doesn't
    // lose the unit.
    text("pattern_scalemode", kUnits[v != Placement::kRelative]);
    if (v > Placement::kSub && v <= Placement::kInches) text("pattern_units", kUnits[size_t(v)]);
  }
  // A keyword with no field behind it: written as "off", and when read merely marked as known, so
  // that it isn't kept among the unknown lines.
  void fixed(const char* keyword) { flag(keyword, false); }

 private:
  QByteArray& out_;
  OdString indent_;
};

template <class F>
void fields(F& f, Parameters& p) {
  f.numbers("color", 6, {&p.color.x, &p.color.y, &p.color.z});
  f.numbers("specular_color", 6, {&p.specularColor.x, &p.specularColor.y, &p.specularColor.z});
  f.flag("lock_efficiency", p.flags, p.kLockEfficiency);
  f.flag("lock_specular_and_reflect", p.flags, p.kReflectIsSpecular);
  f.flag("lock_finish_to_specular", p.flags, p.kFinishIsSpecular);
  f.numbers("ambient", 4, {&p.ambient});
  f.numbers("diffuse", 4, {&p.diffuse});
  f.numbers("specular", 4, {&p.specular});
  f.numbers("reflect", 4, {&p.reflect});
  // This is derived, not stored: a reflect of 0.5 and a specular of 0.4 are written as 0.200000.
  // When read, the number lands in this local variable and is dropped.
  double product = p.reflect * p.specular;
  f.numbers("actual_reflect", 6, {&product});
  // The type is reached through a getter and a setter, so it goes through a copy, which is stored
  // only when this line was read.
  int highlight = p.getHighlightType();
  if (f.choice("highlight", highlight, kHighlights, p.kCustom))
    p.setHighlightType(Parameters::HighlightType(highlight));
  f.numbers("finish", 4, {&p.finish});
  f.numbers("transmit", 4, {&p.transmit});
  f.numbers("refract", 4, {&p.refract});
  f.numbers("translucency", 4, {&p.translucency});
  f.numbers("thickness", 4, {&p.thickness});
  f.flag("shadows", p.flags, p.kNoShadows, false);
  f.flag("radiosity", p.flags, p.kRadiosity);
}

template <class F>
void placement(F& f, Placement& p) {
  f.flag("pattern_flip", p.placementFlags, p.kFlip);
  f.flag("pattern_u_flip", p.placementFlags, p.kFlipU);
  f.fixed("pattern_lock_projection_scale");
  f.flag("pattern_cylindrical_projection_capped", p.placementFlags, p.kCapped);
  f.flag("pattern_tile_decal_u", p.placementFlags, p.kTileDecalU);
  f.flag("pattern_tile_decal_v", p.placementFlags, p.kTileDecalV);
  f.flag("pattern_tile_mirror_u", p.placementFlags, p.kTileMirrorU);
  f.flag("pattern_tile_mirror_v", p.placementFlags, p.kTileMirrorV);
  f.flag("pattern_lock_size", p.placementFlags, p.kLockSize);
  f.units(p.units);
  // When writing, a mapping of 0 gets no line. When reading, the statement has to run even so,
  // since the mapping may still be 0 before its line has been met.
  if (f.kReading || p.mapping) f.choice("pattern_mapping", p.mapping, kMappings, p.kParametric);
}

template <class F>
void fields(F& f, Map& m) {
  const bool isPattern = m.mapType == m.kPatternMap;
  // A reader knows the keywords of both kinds in either kind of map, so a bump_map_scale within a
  // pattern isn't mistaken for a procedure's parameter. The writer states only those of the map's
  // own kind.
  if (f.kReading || isPattern) {
    f.flag("bgtrans", m.patternFlags, m.kBackgroundTransparent);
    f.numbers("pattern_weight", 4, {&m.weight});
  }
  if (f.kReading || !isPattern) {
    f.numbers("bump_map_scale", 4, {&m.bumpScale});
    f.flag("bump_map_invert", m.bumpFlags, m.kInverted);
  }
  f.flag("map_state", m.isOn);
  f.numbers("pattern_angle", 4, {&m.angle});
  f.numbers("pattern_offset", 6, {&m.offset.x, &m.offset.y});
  f.numbers("pattern_scale", 6, {&m.scale.x, &m.scale.y});
  OdGePoint3d &offset = m.projectionOffset, &angles = m.projectionAngles,
              &scale = m.projectionScale;
  f.numbers("pattern_proj_offset", 6, {&offset.x, &offset.y, &offset.z});
  f.numbers("pattern_proj_angles", 6, {&angles.x, &angles.y, &angles.z});
  f.numbers("pattern_proj_scale", 6, {&scale.x, &scale.y, &scale.z});
  placement(f, m);
}

// Such a line ends the section of a map.
bool isOfMaterial(LineReader f) {
  // The reader is a copy, so these tests don't mark the caller's as known. It must not have
  // matched anything before, or the answer would be true for any line. What the line sets goes
  // into a throwaway object.
  for (const char* keyword : {"material", "pattern", "bump_map", "end"}) f.is(keyword);
  Parameters none;
  fields(f, none);
  return f.wasKnown();
}

// --- reading

class PaletteReader {
 public:
  // The lines are held by reference and must outlive the reader. Each call for a material goes on
  // from where the last one stopped.
  explicit PaletteReader(const std::vector<OdString>& lines) : lines_(lines) {}

  // Null at the end, also when that is within a section.
  OdDgMaterialTableRecordPtr readMaterial() {
    const auto record = OdDgMaterialTableRecord::createObject();
    Parameters& p = record->editParameters();
    while (next()) {
      LineReader f = current();
      if (f.is("end")) {
        // Steps past the "end", so that the next call starts with the material that follows.
        ++at_;
        return record;
      }
      if (f.is("pattern") || f.is("bump_map")) {
        // The position isn't moved before or after this call: readMap takes the file name from the
        // current line and stops at the first line that isn't its own, which must still be handled
        // here.
        readMap(p, f.is("pattern") ? Map::kPatternMap : Map::kBumpMap);
        continue;
      }
      if (f.is("material")) record->setName(f.value());
      fields(f, p);
      ++at_;
    }
    return nullptr;
  }

  // Of the older version, whose maps have no sections of their own.
  OdDgMaterialTableRecordPtr readMaterialOfVersion0() {
    const auto record = OdDgMaterialTableRecord::createObject();
    Parameters& p = record->editParameters();
    // Settings apply to every map of the material and may stand before or after the line that
    // names a map. They are gathered here and copied into each map at "end"; the list by type
    // holds just file names and carried lines.
    Map settings;
    settings.bumpScale = 0;
    std::map<int, Map> maps;  // by type
    for (; next(); ++at_) {
      LineReader f = current();
      if (f.is("end")) {
        ++at_;
        for (const auto& [type, named] : maps) {
          Map& map = p.maps.emplace_back(settings);
          map.mapType = type;
          map.fileName = named.fileName;
          map.paletteLines = named.paletteLines;
          map.isOn = true;
          // The shared settings can hold flags of both kinds, so those of the other kind are
          // cleared in each map.
          if (type == Map::kPatternMap)
            map.bumpFlags = 0;
          else
            map.patternFlags = 0;
        }
        return record;
      }
      if (f.is("material")) record->setName(f.value());
      // In this version the presence of a line is what sets the flag: a material without a "color"
      // line doesn't get kOwnColor. The same goes for the specular colour and the finish.
      if (f.numbers("color", 6, {&p.color.x, &p.color.y, &p.color.z})) p.flags |= p.kOwnColor;
      OdGePoint3d& specular = p.specularColor;
      if (f.numbers("specular_color", 6, {&specular.x, &specular.y, &specular.z}))
        p.flags |= p.kOwnHighlight;
      if (f.numbers("finish", 4, {&p.finish})) p.flags |= p.kHasFinish;
      f.numbers("ambient", 4, {&p.ambient});
      f.numbers("diffuse", 4, {&p.diffuse});
      f.numbers("specular", 4, {&p.specular});
      f.numbers("reflect", 4, {&p.reflect});
      f.numbers("transmit", 4, {&p.transmit});
      f.numbers("refract", 4, {&p.refract});
      f.flag("shadows", p.flags, p.kNoShadows, false);
      f.flag("radiosity", p.flags, p.kRadiosity);
      const bool isPattern = f.is("pattern");
      // An empty name or "NULL" in any case makes no map, and leaves one named earlier as it was.
      // A further name of the same type starts that map afresh, without the lines carried so far.
      if ((isPattern || f.is("bump_map")) && !f.value().isEmpty() &&
          f.value().toUpper() != "NULL") {
        Map& map = maps[isPattern ? Map::kPatternMap : Map::kBumpMap];
        map = {};
        map.fileName = f.value();
      }
      // One keyword turns both flips on or off here, while in the newer version each has its own.
      f.flag("pattern_flip", settings.placementFlags, settings.kFlip | settings.kFlipU);
      if (f.wasKnown()) continue;
      fields(f, settings);
      if (!f.wasKnown()) addParameter(f.line(), maps);
    }
    return nullptr;
  }

 private:
  // At a line with a keyword.
  bool next() {
    // A line without a space has no value and is passed over, even if it is a keyword; only "end"
    // stands alone. The position stays on the line found, so a repeated call doesn't skip
    // anything.
    for (; at_ < lines_.size(); ++at_) {
      const OdString line = stripped();
      if (line.contains(' ') || line == "end") return true;
    }
    return false;
  }
  OdString stripped() const { return withoutIndent(lines_[at_]); }
  LineReader current() const { return LineReader(stripped()); }

  void readMap(Parameters& p, int type) {
    Map map;
    map.mapType = type;
    map.fileName = current().value();
    for (++at_; next();) {
      LineReader f = current();
      // readLayer stops at the line that ends the layer, so the loop goes on without a step.
      if (f.is("layer") || f.is("layer_blend")) {
        readLayer(map);
        continue;
      }
      if (f.is("map_link"))
        map.link |= f.value() == "pattern";
      else if (f.is(type == Map::kPatternMap ? "pattern" : "bump_map"))
        map.fileName = f.value();
      else
        fields(f, map);
      // The map has the first claim on a line, then the material, whose lines end the map. What
      // neither knows is carried along, to be written back. The line of the other kind of map ends
      // this one too.
      if (!f.wasKnown()) {
        if (isOfMaterial(f)) break;
        map.paletteLines.push_back(f.line());
      }
      ++at_;
    }
    if (map.placementFlags & map.kTiles && map.layers.empty()) tileByLayers(map);
    // A later map replaces an earlier one of its type. Going backwards keeps the indexes still to
    // be visited valid after an erase.
    for (size_t i = p.maps.size(); i--;)
      if (p.maps[i].mapType == type) p.maps.erase(p.maps.begin() + long(i));
    p.maps.push_back(map);
  }

  void readLayer(Map& map) {
    Layer& layer = map.layers.emplace_back();
    layer.name = current().value();
    for (++at_; next(); ++at_) {
      LineReader f = current();
      // The next layer's line is left for readMap, which starts a new layer with it.
      if (f.is("layer") || f.is("layer_blend")) break;
      f.flag("layer_state", layer.flags, layer.kOn);
      f.flag("bgtrans", layer.flags, layer.kBackgroundTransparent);
      f.numbers("pattern_angle", 4, {&layer.angle});
      f.numbers("pattern_offset", 6, {&layer.offset.x, &layer.offset.y});
      f.numbers("pattern_opacity", 6, {&layer.opacity});
      f.numbers("pattern_scale", 6, {&layer.scale.x, &layer.scale.y});
      f.numbers("layer_gamma", 4, {&layer.gamma});
      f.numbers("layer_color", 6, {&layer.tint.x, &layer.tint.y, &layer.tint.z});
      // A layer has no such flag of its own; the writer repeats the map's in each content layer of
      // a bump map.
      f.fixed("bump_map_invert");
      placement(f, layer);
      if (f.wasKnown()) continue;
      if (isOfMaterial(f)) break;
      layer.paletteLines.push_back(f.line());
    }
    layer.placementFlags &= ~uint32_t(layer.kCapped);  // the map's
  }

  // Tiles that are mirrored are a matter of layers.
  static void tileByLayers(Map& map) {
    // A map that isn't a palette map and names "brick.jpg" becomes the layers "IMAGE brick.jpg"
    // and "NORMAL" under "layer.pma". The placement and the name must be taken before the map's
    // tile flags and file name are replaced below.
    Layer image;
    static_cast<Placement&>(image) = map;
    image.placementFlags &= ~uint32_t(map.kCapped | map.kTileDecalU | map.kTileDecalV);
    image.opacity = 1;
    image.flags = image.kOn;
    if (map.patternFlags & map.kBackgroundTransparent) image.flags |= image.kBackgroundTransparent;
    const char* kind = !map.isPaletteMap()                         ? "IMAGE "
                       : odEqualNoCase(map.fileName, "grad1d.pma") ? "GRADIENT "
                                                                   : "PROCEDURE ";
    image.name = kind + map.fileName;
    Layer blend;
    blend.name = "NORMAL";
    map.layers = {image, blend};
    map.placementFlags &= ~uint32_t(map.kTiles);
    map.paletteLines.clear();
    map.fileName = "layer.pma";
  }

  // Lines whose keywords begin with the name of a procedure belong to its map.
  static void addParameter(const OdString& line, std::map<int, Map>& maps) {
    static const QRegularExpression folder("^.*[/\\\\]");
    for (auto& [type, map] : maps) {
      // "maps/wood.pma" is cut to "wood.pma", so a line whose keyword begins with "wood" goes to
      // that map. The length test rules out a bare ".pma", whose empty beginning would match every
      // line. If both maps fit, both get the line.
      const OdString name = OdString(map.fileName).remove(folder);
      if (name.size() > 4 && name.endsWith(".pma", Qt::CaseInsensitive) &&
          line.section(' ', 0, 0).startsWith(name.left(name.size() - 4), Qt::CaseInsensitive))
        map.paletteLines.push_back(line);
    }
  }

  const std::vector<OdString>& lines_;
  size_t at_ = 1;
};

// --- writing

// What is carried for a procedure must not end its map, or the material.
void writeCarried(LineWriter& f, const std::vector<OdString>& lines) {
  // A line is tested in the form in which a reader will meet it, with control characters replaced
  // and outer spaces removed. So an indented "end" is left out as well.
  for (const OdString& line : lines)
    if (!isOfMaterial(LineReader(withoutControls(line).trimmed()))) f.line(line);
}

void write(QByteArray& out, Layer layer, const Map& map) {
  const auto type = layer.getLayerType();
  if (type == layer.kNone) return;
  LineWriter f(out, 2);
  out += "\r\n";
  // This relies on the order of the layer types: those up to kAlpha are blends.
  f.text(type <= layer.kAlpha ? "layer_blend" : "layer", layer.name);
  if (layer.isContent()) {
    // Reading takes this flag off each layer, so it's put back from the map, into a copy made for
    // writing.
    layer.placementFlags |= map.placementFlags & map.kCapped;
    f.numbers("pattern_angle", 4, {&layer.angle});
    f.numbers("pattern_offset", 6, {&layer.offset.x, &layer.offset.y});
    f.numbers("pattern_opacity", 6, {&layer.opacity});
    f.numbers("pattern_scale", 6, {&layer.scale.x, &layer.scale.y});
    placement(f, layer);
    if (map.mapType == map.kPatternMap)
      f.flag("bgtrans", layer.flags, layer.kBackgroundTransparent);
    else
      f.flag("bump_map_invert", map.bumpFlags, map.kInverted);
    writeCarried(f, layer.paletteLines);
  }
  if (type == layer.kGamma) f.numbers("layer_gamma", 4, {&layer.gamma});
  if (type == layer.kTint)
    f.numbers("layer_color", 6, {&layer.tint.x, &layer.tint.y, &layer.tint.z});
  f.flag("layer_state", layer.flags, layer.kOn);
}

void write(QByteArray& out, Map map) {
  // Two layers are a picture with tiles.
  if (map.layers.size() == 2) {
    const Layer image = map.layers[0];
    // Has to be saved first, because the assignment below overwrites all placement flags with the
    // layer's.
    const uint32_t capped = map.placementFlags & map.kCapped;
    static_cast<Placement&>(map) = image;
    map.placementFlags |= capped;
    const OdString name = withoutIndent(image.name);
    // Nothing has gone to the output yet, so the map is left out whole rather than half written.
    if (!name.contains(' ')) return;  // it names no picture
    // All after the first space is the file name: "IMAGE my brick.jpg" gives "my brick.jpg".
    map.fileName = name.section(' ', 1);
    map.isOn = image.flags & image.kOn;
    const bool isTransparent = image.flags & image.kBackgroundTransparent;
    map.patternFlags = isTransparent ? uint32_t(map.kBackgroundTransparent) : 0;
    map.layers.clear();
  }
  LineWriter(out, 1).text(map.mapType == map.kPatternMap ? "pattern" : "bump_map", map.fileName);
  LineWriter f(out, 2);
  if (map.link && map.mapType != map.kPatternMap) f.text("map_link", "pattern");
  fields(f, map);
  writeCarried(f, map.paletteLines);
  // Layers come last, since the reader would take settings that follow a layer's line for that
  // layer's.
  for (const Layer& layer : map.layers) write(out, layer, map);
}

}  // namespace

std::vector<OdString> readPaletteLines(const QByteArray& text) {
  // The pair comes first in the pattern, or each CR LF would count as two line ends. Even an empty
  // text gives one empty line, so callers may look at the first line without a check.
  static const QRegularExpression end("\r\n|\r|\n");
  const QStringList lines = odDecode(text, kCodePageDefault).split(end);
  return {lines.begin(), lines.end()};
}

std::vector<OdDgMaterialTableRecordPtr> readMaterialPalette(const QByteArray& text) {
  const std::vector<OdString> lines = readPaletteLines(text);
  std::vector<OdDgMaterialTableRecordPtr> materials;
  const bool isOld = lines[0] == kVersion0;
  if (!isOld && lines[0] != kVersion1) return materials;
  PaletteReader reader(lines);
  // A material without its "end" gives null and stops the loop; those before it are kept.
  while (const auto m = isOld ? reader.readMaterialOfVersion0() : reader.readMaterial())
    materials.push_back(m);
  return materials;
}

QByteArray writeMaterialPalette(const std::vector<OdDgMaterialTableRecordPtr>& materials) {
  // The newer version is written whichever one the materials were read from.
  QByteArray out = kVersion1 + QByteArray("\r\n\r\n");
  for (const OdDgMaterialTableRecordPtr& m : materials) {
    Parameters p = m->parameters();
    LineWriter(out, 0).text("material", m->getName());
    LineWriter f(out, 1);
    fields(f, p);
    for (int type : {Map::kPatternMap, Map::kBumpMap})
      if (const Map* map = p.findMap(type)) write(out, *map);
    out += "end\r\n\r\n";
  }
  return out;
}
