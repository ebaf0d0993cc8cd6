/*
 * Keeps a material's look in one parameters object, stored as XML in an XAttribute of the record,
 * and works out colours, gloss and reflection from its numbers and flags. After loading, stored_
 * holds the text that the parameters would be written as, and a new XAttribute is made only once
 * that text changes. Setters therefore just call prepareWrite, mostly through editParameters, and
 * change the values. The table numbers its materials, replaces those of the same name and turns to
 * the design's palettes for names it lacks.
 */
#include "dgn/source/materials/OdDgMaterialTable.h"

#include <algorithm>
#include <utility>

#include "dgn/source/materials/MaterialXml.h"
#include "dgn/source/materials/OdDgMaterialPalettes.h"
#include "dgn/source/materials/OdDgWhiteMaterial.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgMaterialTableRecord)
ODRX_DEFINE(OdDgMaterialTable)
ODRX_DEFINE(OdDgWhiteMaterial)

using Parameters = OdDgMaterialParameters;

// --- parameters

const OdDgMaterialPattern* OdDgMaterialParameters::findMap(int mapType) const {
  // XML can bring several maps of one type, since readMaterialXml appends each group; the first
  // one counts.
  for (const OdDgMaterialPattern& map : maps)
    if (map.mapType == mapType) return &map;
  return nullptr;
}

OdDgMaterialPattern* OdDgMaterialParameters::findMap(int mapType) {
  return const_cast<OdDgMaterialPattern*>(std::as_const(*this).findMap(mapType));
}

OdDgMaterialParameters::HighlightType OdDgMaterialParameters::getHighlightType() const {
  if (!(flags & kOwnHighlight)) return kElement;
  if (flags & kCustomHighlight) return kCustom;
  return flags & kMetallic ? kMetal : kPlastic;
}

// All three bits are written each time, so nothing of the former type is left: kMetal gives
// 0x1008, kCustom 0x4008, kPlastic 0x8 and kElement none.
void OdDgMaterialParameters::setHighlightType(HighlightType type) {
  setFlag(kOwnHighlight, type != kElement);
  setFlag(kMetallic, type == kMetal);
  setFlag(kCustomHighlight, type == kCustom);
}

namespace {

constexpr char kMap[] = "Map", kMaterial[] = "Material";

// Serves both directions: the flag given to MaterialXml decides whether values are read from the
// list or written to it, so a new field needs only one line here.
void fields(MaterialXml& f, Parameters& p) {
  f.integer("Flags", p.flags);
  f.point3d("color", p.color, "rgb");
  f.point3d("specular_color", p.specularColor, "rgb");
  const struct {
    const char* name;
    double Parameters::*value;
  } kFactors[] = {{"ambient", &Parameters::ambient}, {"finish", &Parameters::finish},
                  {"reflect", &Parameters::reflect}, {"transmit", &Parameters::transmit},
                  {"diffuse", &Parameters::diffuse}, {"specular", &Parameters::specular},
                  {"refract", &Parameters::refract}, {"thickness", &Parameters::thickness},
                  {"glow", &Parameters::glow},       {"translucency", &Parameters::translucency}};
  for (const auto& factor : kFactors) f.real(factor.name, p.*factor.value);
}

}  // namespace

OdString writeMaterialXml(const Parameters& parameters) {
  Parameters p = parameters;
  OdDgXmlPropertyList list;
  list.name = kMaterial;
  MaterialXml f(list, false);
  fields(f, p);
  // Written only if there is one, and read only where the property is present, so a material
  // without a version doesn't gain one by loading and saving.
  if (p.version) f.integer("material_version", *p.version);
  p.writeUserDataXml(list);
  for (const OdDgMaterialPattern& map : p.maps) list.items.emplace_back(writeMaterialMap(map));
  return writeXmlPropertyList(list, true);
}

bool readMaterialXml(const OdString& xml, Parameters& parameters) {
  OdDgXmlPropertyList list = readXmlPropertyList(xml, false);
  if (list.name != kMaterial) return false;
  // Filled apart from the caller's object, so nothing that it held before mixes with what is read.
  Parameters p;
  MaterialXml f(list, true);
  fields(f, p);
  if (list.hasProperty("material_version")) f.integer("material_version", p.version.emplace());
  for (const OdDgXmlProperty& item : list.items)
    if (item.isComplex() && item.getName() == kMap)
      readMaterialMap(item.getList(), p.maps.emplace_back());
    else
      p.readUserDataXml(item);
  parameters = p;
  return true;
}

// --- the record

void OdDgMaterialTableRecord::fields(OdDgFiler& f) { f.kept(data_); }

void OdDgMaterialTableRecord::attachedDataLoaded() {
  parameters_ = {};
  if (const auto x = findXAttribute<OdDgMaterialXAttribute>())
    readMaterialXml(x->getXmlString(), parameters_);
  // Not the text just read but what the parameters give for it. The two may differ in form alone,
  // and prepareRecordOwn would then rewrite a material that nobody changed.
  stored_ = writeMaterialXml(parameters_);
}

void OdDgMaterialTableRecord::prepareRecordOwn(OdDgFiler::Kind) {
  const OdString xml = writeMaterialXml(parameters_);
  // An equal text leaves the present XAttribute alone, with whatever in it the parameters don't
  // hold. A new record's stored_ is empty, so even default parameters are written the first time.
  if (xml == stored_) return;
  OdDgMaterialXAttribute x;
  x.setXmlString(xml);
  removeXAttributes(x.kHandlerId);
  addXAttribute(&x);
  stored_ = xml;
}

void OdDgMaterialTableRecord::copyFrom(const OdRxObject* source) {
  const bool hadParameters = !getXAttributes(OdDgMaterialXAttribute::kHandlerId).empty();
  OdDgTableRecord::copyFrom(source);
  parameters_ = static_cast<const OdDgMaterialTableRecord*>(source)->parameters_;
  if (hadParameters) stored_.clear();  // so that the former ones are written over
}

static OdCmColor toColor(const OdGePoint3d& rgb) {
  // Clamped, then cut and not rounded: 0.5 becomes 127 and 1.7 becomes 255.
  auto byte = [](double v) { return int(std::clamp(v, 0.0, 1.0) * 255); };
  return OdCmColor::rgb(byte(rgb.x), byte(rgb.y), byte(rgb.z));
}

static OdGePoint3d fromColor(const OdCmColor& c) {
  return {c.red() / 255.0, c.green() / 255.0, c.blue() / 255.0};
}

MaterialColorValue OdDgMaterialTableRecord::surface(double factor) const {
  const bool isOwn = parameters_.flags & Parameters::kOwnColor;
  return {isOwn, factor, isOwn ? toColor(parameters_.color) : OdCmColor()};
}

void OdDgMaterialTableRecord::setDiffuse(const MaterialColorValue& value,
                                         const OdDgMaterialMapSettings& pattern) {
  setMapSettings(pattern, OdDgMaterialPattern::kPatternMap);
  Parameters& p = editParameters();
  p.setFlag(p.kOwnColor, value.isOwn);
  if (value.isOwn) p.color = fromColor(value.color);
  p.diffuse = value.factor;
  // A metallic highlight follows the material's colour. When isOwn is false only kOwnHighlight is
  // cleared; kMetallic stays, so a later call with an own colour makes the highlight metal again.
  if (!(p.flags & p.kMetallic)) return;
  p.specularColor = p.color;
  p.setFlag(p.kOwnHighlight, value.isOwn);
}

MaterialColorValue OdDgMaterialTableRecord::getSpecular() const {
  const Parameters& p = parameters_;
  // Metal takes its colour from the surface, not from specularColor. Testing it first leaves only
  // kElement for the default below.
  if (p.flags & p.kOwnHighlight && p.flags & p.kMetallic) return surface(p.specular);
  switch (p.getHighlightType()) {
    case Parameters::kCustom:
      return {true, p.specular, toColor(p.specularColor)};
    case Parameters::kPlastic:
      return {true, p.specular, OdCmColor::rgb(255, 255, 255)};
    default:
      return {false, p.specular, {}};
  }
}

void OdDgMaterialTableRecord::setSpecular(const MaterialColorValue& value,
                                          Parameters::HighlightType type, double gloss,
                                          FinishMode mode) {
  Parameters& p = editParameters();
  // The type goes first because value.isOwn may then override its kOwnHighlight bit: kCustom with
  // isOwn false reads back as kElement.
  p.setHighlightType(type);
  p.specular = value.factor;
  if (type == p.kPlastic) p.specularColor = {1, 1, 1};
  if (type == p.kMetal && p.flags & p.kOwnColor) p.specularColor = p.color;
  if (type == p.kElement || type == p.kCustom) {
    p.setFlag(p.kOwnHighlight, value.isOwn);
    if (value.isOwn) p.specularColor = fromColor(value.color);
  }
  p.setFlag(p.kHasFinish, mode != kNoFinish);
  p.setFlag(p.kFinishIsSpecular, mode == kFinishAsSpecular);
  // Gloss from 1 to 0 becomes finish from 0 to 2, so 0.5 gives 1. The exponent is stored in each
  // mode, though getFinish reads it only for kOwnFinish.
  setFinish((1 - gloss) * 2);
}

double OdDgMaterialTableRecord::getGloss() const { return 1 - std::min(getFinish(), 2.0) / 2; }

constexpr double kFinishBase = 1.037;

double OdDgMaterialTableRecord::getFinish() const {
  const Parameters& p = parameters_;
  if (!(p.flags & p.kHasFinish)) return 0.01;
  if (p.flags & p.kFinishIsSpecular) return p.specular;
  // Undoes setFinish: an exponent of about 15.3 gives (75 + 25) / 100 = 1. Zero or less has no
  // logarithm and gives 0.
  return p.finish > 0 ? (std::log(p.finish) / std::log(kFinishBase) + 25) / 100 : 0;
}

void OdDgMaterialTableRecord::setFinish(double finish) {
  editParameters().finish = std::pow(kFinishBase, 100 * finish - 25);
}

double OdDgMaterialTableRecord::getReflect() const {
  const Parameters& p = parameters_;
  return p.flags & p.kReflectIsSpecular ? p.specular : p.reflect;
}

void OdDgMaterialTableRecord::setReflect(double reflect, bool lockToSpecular) {
  Parameters& p = editParameters();
  p.reflect = reflect;
  // If the lock was on before this call, specular takes the value too, as getReflect reads it
  // under the lock.
  if (p.flags & p.kReflectIsSpecular) p.specular = reflect;
  p.setFlag(p.kReflectIsSpecular, lockToSpecular);
}

void OdDgMaterialTableRecord::setMaterialVersion(int version) {
  prepareWrite();
  // A missing version counts as 1, so setting 1 on such a material leaves it missing and its XML
  // unchanged.
  if (version != getMaterialVersion()) parameters_.version = version;
}

// --- maps

const OdDgMaterialPattern* OdDgMaterialTableRecord::getMap(uint32_t index) const {
  return index < getMapCount() ? &parameters_.maps[index] : nullptr;
}

const OdDgMaterialPattern* OdDgMaterialTableRecord::getMap(
    OdDgMaterialPattern::MapType type) const {
  return parameters_.findMap(type);
}

void OdDgMaterialTableRecord::addMap(const OdDgMaterialPattern& map) {
  // A map of a type already there is dropped, not exchanged; to replace one, remove it first.
  if (!editParameters().findMap(map.mapType)) parameters_.maps.push_back(map);
}

void OdDgMaterialTableRecord::removeMap(uint32_t index) {
  auto& maps = editParameters().maps;
  if (index < maps.size()) maps.erase(maps.begin() + index);
}

void OdDgMaterialTableRecord::removeMap(OdDgMaterialPattern::MapType type) {
  const OdDgMaterialPattern* map = getMap(type);
  // The index is the distance from the start of the vector. Without such a map the count is
  // passed, which is past the last index and so removes nothing.
  removeMap(map ? uint32_t(map - parameters_.maps.data()) : getMapCount());
}

bool OdDgMaterialTableRecord::isOn(int mapType) const {
  const OdDgMaterialPattern* map = parameters_.findMap(mapType);
  return map && map->isOn;
}

void OdDgMaterialTableRecord::setOn(int mapType, bool on) {
  if (OdDgMaterialPattern* map = editParameters().findMap(mapType)) map->isOn = on;
}

void OdDgMaterialTableRecord::getDiffuse(MaterialColorValue& value,
                                         OdDgMaterialMapSettings& pattern, bool asTexture) const {
  value = getDiffuse();
  pattern = getMapSettings(OdDgMaterialPattern::kPatternMap, asTexture);
}

OdDgMaterialMapSettings OdDgMaterialTableRecord::getBump(bool asTexture) const {
  return getMapSettings(OdDgMaterialPattern::kBumpMap, asTexture);
}

void OdDgMaterialTableRecord::setBump(const OdDgMaterialMapSettings& settings,
                                      bool linksToPattern) {
  setMapSettings(settings, OdDgMaterialPattern::kBumpMap);
  if (OdDgMaterialPattern* map = editParameters().findMap(OdDgMaterialPattern::kBumpMap))
    map->link = linksToPattern;
}

// --- the table

OdDgElementId OdDgMaterialTable::getAt(const OdString& name, bool getErased) const {
  const OdDgElementId own = OdDgTable::getAt(name, getErased);
  // Palettes are asked only for names that the table lacks, and only when it belongs to a
  // database, through which they are reached.
  return own.isNull() && database() ? database()->materialPalettes().find(name) : own;
}

constexpr uint32_t kFirstEntryId = 2;

void OdDgMaterialTable::prepareNewRecord(OdDgTableRecord& record) {
  record.setEntryId(getFreeEntryId(kFirstEntryId, UINT32_MAX));
}

void OdDgMaterialTable::onLoaded() {
  uint32_t next = kFirstEntryId;
  // Numbers follow the order of the records: the first gets 2, the next 3.
  forEachRecord(kOdDgForWrite, [&next](Record& record) { record.setEntryId(next++); });
}

void OdDgMaterialTable::add(OdDgTableRecord* record) {
  // Calls the base class's getAt, since this class's own would also find a material in a palette,
  // which would then be erased. A null or unsuited record erases nothing and goes straight to the
  // base class.
  if (record && isAllowedChild(record->isA()))
    if (const auto former = OdDgTable::getAt(record->getName()).openElement(kOdDgForWrite))
      former->erase();
  OdDgTable::add(record);
}

void registerDgMaterials() {
  registerDgElement<OdDgMaterialTableRecord>("OdDgMaterialTableRecord");
  registerDgElement<OdDgMaterialTable>("OdDgMaterialTable");
  registerDgElement<OdDgWhiteMaterial>("OdDgWhiteMaterial");
}
