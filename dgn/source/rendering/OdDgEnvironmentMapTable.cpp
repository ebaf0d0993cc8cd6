/*
 * Keeps the named environments of a design, each as XML in an XAttribute of the table. One set of
 * functions describes the XML for both directions: they are handed a MaterialXml that either reads
 * or writes, so a key is named in one place. Loading sorts the XAttributes into entries and
 * unreadable ones. Adding, replacing or removing an environment changes the entries and then
 * writes all XAttributes anew through saveEnvironments. An entry holds the settings together with
 * the XAttribute they came from, so environments that nobody changed keep their XML.
 */
#include "dgn/source/rendering/OdDgEnvironmentMapTable.h"

#include "dgn/source/materials/MaterialXml.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgEnvironmentMapTable)

// --- the XML

namespace {

constexpr char kRoot[] = "Environment";
// What writeEnvironmentXml enforces: a light probe has the first projection, and an image that has
// it gets the second instead.
constexpr int kProbeProjection = 8, kImageInPlaceOfProbe = 6;

// 1 is on; off is written as `off`.
void numberedFlag(MaterialXml& f, const char* name, bool& on, int off) {
  int number = on ? 1 : off;
  f.integer(name, number);
  // Any number but 1 is read as off, so both 0 and −1 work. On writing, this gives `on` the value
  // it had.
  on = number == 1;
}

// Each byte is written as the middle of its 255th, so that it comes back.
void color(MaterialXml& f, const OdString& name, uint32_t& packed) {
  const auto fraction = [&](int shift) {
    // 128 is written as 128.5 / 255, about 0.503922, which gives 128.5 again and is cut to 128.
    // For 255 the result would exceed 1 and is held there.
    return f.reading() ? 0 : std::min(1.0, ((packed >> shift & 255) + 0.5) / 255);
  };
  // Others write its beginning, which six decimals may fall short of.
  const auto byte = [](double v) { return uint32_t(std::clamp(v, 0.0, 1.0) * 255 + 1e-3); };
  // The small addition in `byte` helps with values such as 0.007843, which is 2 / 255 to six
  // decimals: times 255 it is 1.999965 and would be cut to 1.
  OdGePoint3d rgb(fraction(0), fraction(8), fraction(16));
  f.point3d(name, rgb, "RGB");
  if (f.reading()) packed = byte(rgb.x) | byte(rgb.y) << 8 | byte(rgb.z) << 16;
}

void imageMap(MaterialXml& f, OdDgEnvironmentImageMap& map) {
  f.integer("Projection", map.projection);
  numberedFlag(f, "MirrorImage", map.mirrorImage, 0);
  numberedFlag(f, "AutoCorrectGamma", map.autoCorrectGamma, 0);
  numberedFlag(f, "UseAntialiasing", map.useAntialiasing, -1);
  f.integer("TextureFilterType", map.textureFilterType);
  f.real("EnvironmentGamma", map.environmentGamma);
  f.real("AntialiasStrength", map.antialiasStrength);
  f.text("File", map.fileName);
  f.point3d("Origin", map.origin, "XYZ");
  f.point3d("Rotation", map.rotation, "XYZ");
  f.point3d("Scale", map.scale, "XYZ");
}

void imageCube(MaterialXml& f, OdDgEnvironmentImageCube& cube) {
  f.real("Rotation", cube.rotation);
  f.real("EnvironmentGamma", cube.environmentGamma);
  f.real("AntialiasStrength", cube.antialiasStrength);
  numberedFlag(f, "AutoCorrectGamma", cube.autoCorrectGamma, 0);
  numberedFlag(f, "UseAntialiasing", cube.useAntialiasing, -1);
  f.integer("TextureFilterType", cube.textureFilterType);
  // The place in the array is part of the key: File0, File1 and so on. Reordering the array would
  // assign the files to other sides.
  for (size_t i = 0; i < cube.fileNames.size(); ++i)
    f.text(("File" + std::to_string(i)).c_str(), cube.fileNames[i]);
}

void gradient(MaterialXml& f, OdDgEnvironmentGradient& g) {
  f.flag("Grad2", g.twoColor);
  f.real("GroundExponent", g.groundExponent);
  f.real("SkyExponent", g.skyExponent);
  color(f, "ZenithColor", g.zenithColor);
  color(f, "NadirColor", g.nadirColor);
  color(f, "SkyColor", g.skyColor);
  color(f, "GroundColor", g.groundColor);
}

void layerParts(MaterialXml& f, OdDgEnvironmentLayer& layer) {
  // Both layers share these names without clashing, because the indirect one has them inside
  // IndirectLayers. Index and intensities lie side by side in the root under different names, so
  // fields() handles those.
  f.child("SkyLight", [&](MaterialXml& c) { c.real("SolarSize", layer.solarSize); });
  f.child("LightProbe", [&](MaterialXml& c) { imageMap(c, layer.lightProbe); });
  f.child("Image", [&](MaterialXml& c) { imageMap(c, layer.image); });
  f.child("ImageCube", [&](MaterialXml& c) { imageCube(c, layer.imageCube); });
  f.child("Gradient", [&](MaterialXml& c) { gradient(c, layer.gradient); });
}

}  // namespace

void OdDgEnvironmentSettings::setVisibleToCamera(bool on) {
  visibleToCamera_ = on;
  // Visibility to the camera and the background exclude each other. Turning one on turns the other
  // off, but turning one off doesn't turn the other on.
  if (on) backgroundEnabled_ = false;
}

void OdDgEnvironmentSettings::setBackgroundEnabled(bool on) {
  backgroundEnabled_ = on;
  if (on) visibleToCamera_ = false;
}

void OdDgEnvironmentSettings::fields(OdDgXmlPropertyList& root, bool reading) {
  // The same calls read or write, depending on `reading`. They fill the members directly and not
  // through the setters, so a file can turn on both VisCamera and BackgroundEnabled;
  // readEnvironmentXml settles that.
  MaterialXml f(root, reading);
  f.flag("Untitled", untitled);
  f.flag("Enabled", enabled);
  f.flag("VisCamera", visibleToCamera_);
  f.flag("VisIndirect", visibleToIndirect);
  f.flag("VisReflect", visibleToReflections);
  f.flag("VisRefract", visibleToRefractions);
  f.flag("UseFog", useFog);
  f.flag("UseEnvColorForFog", useEnvColorForFog);
  f.flag("BackgroundEnabled", backgroundEnabled_);
  f.flag("OverrideLights", overrideLights);
  f.flag("UseIndirectLayer", useIndirectLayer);
  f.integer("BackgroundMode", backgroundMode);
  f.text("Name", name);
  f.integer("Index", environmentLayer.layerIndex);
  f.integer("IndirectLayerIndex", indirectLayer.layerIndex);
  f.integer("FogType", fogType);
  f.real("IntensityExponent", environmentLayer.intensityExponent);
  f.real("IndirectIntensityExponent", indirectLayer.intensityExponent);
  f.real("FogDensity", fogDensity);
  f.real("FogStart", fogStart);
  f.real("FogEnd", fogEnd);
  f.real("FogBrightness", fogBrightness);
  f.text("BackgroundImage", backgroundImage);
  f.real("EnvironmentLuxIntensity", environmentLayer.luxIntensity);
  f.flag("UseEnvironmentLuxIntensity", environmentLayer.useLuxIntensity);
  f.real("IndirectLuxIntensity", indirectLayer.luxIntensity);
  f.flag("UseIndirectLuxIntensity", indirectLayer.useLuxIntensity);
  color(f, "FogColor", fogColor);
  color(f, "BackgroundColor", backgroundColor);
  layerParts(f, environmentLayer);
  f.child("IndirectLayers", [this](MaterialXml& c) { layerParts(c, indirectLayer); });
}

OdString OdDgEnvironmentSettings::writeEnvironmentXml() const {
  // The projections are adjusted in a copy, so the caller's settings stay as they are.
  OdDgEnvironmentSettings written = *this;
  for (OdDgEnvironmentLayer* layer : {&written.environmentLayer, &written.indirectLayer}) {
    layer->lightProbe.projection = kProbeProjection;
    // An image with projection 8 is written with 6, while 8 is what the light probe above gets in
    // any case.
    if (layer->image.projection == kProbeProjection) layer->image.projection = kImageInPlaceOfProbe;
  }
  OdDgXmlPropertyList root{kRoot};
  written.fields(root, false);
  // Brings back what readEnvironmentXml kept, so that keys without a member here survive a round
  // trip.
  mergeXmlPropertyLists(unknown_, root);
  return writeXmlPropertyList(root);
}

bool OdDgEnvironmentSettings::readEnvironmentXml(const OdString& xml) {
  OdDgXmlPropertyList root = readXmlPropertyList(xml, false);
  // Tested before anything is reset: XML with another root leaves the settings as they were.
  if (root.name != kRoot) return false;
  *this = {};
  // The members were just reset, so nothing of an environment read earlier remains where the XML
  // lacks a key.
  fields(root, true);
  // If the file has both flags on, the background wins and visibility to the camera goes off. If
  // the background is off, this changes nothing.
  setBackgroundEnabled(backgroundEnabled_);
  unknown_ = root;
  return true;
}

// --- the table

uint32_t OdDgEnvironmentMapTable::indexOf(const OdString& name) const {
  uint32_t index = 0;
  while (index < entries_.size() && entries_[index].settings.name != name) ++index;
  // A name that isn't found gives the number of entries, an index that getEnvironmentAt answers
  // with default settings.
  return index;
}

OdDgEnvironmentSettings OdDgEnvironmentMapTable::getEnvironment(const OdString& name) const {
  return getEnvironmentAt(indexOf(name));
}

OdDgEnvironmentSettings OdDgEnvironmentMapTable::getEnvironmentAt(uint32_t index) const {
  return index < entries_.size() ? entries_[index].settings : OdDgEnvironmentSettings();
}

OdDgEnvironmentMapTable::Entry OdDgEnvironmentMapTable::checkedEntry(
    const OdDgEnvironmentSettings& environment, uint32_t index) const {
  if (environment.name.isEmpty()) throw OdError(eEmptyRecordName);
  // An environment may keep its own name when it is replaced. addEnvironment passes the count,
  // which is the index of no entry, so there any name in use is a duplicate.
  if (hasEnvironment(environment.name) && indexOf(environment.name) != index)
    throw OdError(eDuplicateRecordName);
  const auto xml = odNew<OdDgEnvironmentMapXAttribute>();
  // The XML is made for this entry alone; the others keep the XAttribute they have.
  xml->setXmlString(environment.writeEnvironmentXml());
  return {environment, xml};
}

void OdDgEnvironmentMapTable::addEnvironment(const OdDgEnvironmentSettings& environment) {
  prepareWrite();
  // checkedEntry may throw, which happens before the list is touched.
  entries_.push_back(checkedEntry(environment, getEnvironmentCount()));
  saveEnvironments();
}

void OdDgEnvironmentMapTable::setEnvironmentAt(uint32_t index,
                                               const OdDgEnvironmentSettings& environment) {
  prepareWrite();
  // An index out of range is passed over silently, here and in removeEnvironmentAt.
  if (index >= entries_.size()) return;
  entries_[index] = checkedEntry(environment, index);
  saveEnvironments();
}

void OdDgEnvironmentMapTable::removeEnvironmentAt(uint32_t index) {
  prepareWrite();
  if (index >= entries_.size()) return;
  entries_.erase(entries_.begin() + index);
  saveEnvironments();
}

void OdDgEnvironmentMapTable::saveEnvironments() {
  // All of them are removed and numbered again from 0, since inserting or erasing shifts the
  // entries. Both lists hold the objects, so they outlive the removal.
  removeXAttributes(OdDgEnvironmentMapXAttribute::kHandlerId);
  uint32_t number = 0;
  const auto append = [&](OdDgXAttribute* x) {
    x->setXAttributeId(number++);
    addXAttribute(x);
  };
  // Unreadable ones go behind the entries: with two entries and one unreadable they get 0, 1 and
  // 2. An entry's index thus equals its number after saving.
  for (const Entry& entry : entries_) append(entry.stored);
  for (const OdDgXAttributePtr& x : unreadable_) append(x);
}

void OdDgEnvironmentMapTable::attachedDataLoaded() {
  entries_.clear();
  unreadable_.clear();
  for (const OdDgXAttributePtr& x : getXAttributes(OdDgEnvironmentMapXAttribute::kHandlerId)) {
    const auto xml = OdDgEnvironmentMapXAttribute::cast(x);
    OdDgEnvironmentSettings settings;
    // An XAttribute of another class or with another root isn't lost: it waits in unreadable_ and
    // is added again at the next save.
    if (xml && settings.readEnvironmentXml(xml->getXmlString()))
      entries_.push_back({settings, x});
    else
      unreadable_.push_back(x);
  }
}

void OdDgEnvironmentMapTable::prepareRecordOwn(OdDgFiler::Kind) {
  odDgEnsureExtendedType(*this, OdDgExtendedElementTypeXAttribute::kEnvironmentMaps, 0);
}

void OdDgEnvironmentMapTable::fields(OdDgFiler& f) {
  if (f.reading()) return;  // the XAttributes tell it all
  f.out().u32(0);
  // Counts the entries alone, without the unreadable XAttributes.
  f.out().u32(getEnvironmentCount());
}
