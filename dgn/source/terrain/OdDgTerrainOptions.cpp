/*
 * Converts the display options of a terrain between objects that can be edited and the XAttributes
 * that store them. One table drives the class definitions, their registration and kKinds, where
 * the row of a type is found at its number minus 1. For reading, typeOf finds the type of an
 * XAttribute, createTerrainOptions makes the object and load fills it; store goes the other way.
 * Copying, loading and storing handle the common part here and leave the rest to copyOwn, loadOwn
 * and storeOwn, in which a derived class calls its base first.
 */
#include "dgn/source/terrain/OdDgTerrainOptions.h"

#include <cmath>

#include "dgn/source/elements/OdDgReferenceVisitor.h"

using Stored = OdDgTerrainGraphicsSettingsXAttribute;
using TrianglesSettings = OdDgTerrainTrianglesSettings;
using VertexSettings = OdDgTerrainVertexFeatureSettings;
using ContourSettings = OdDgTerrainContourFeatureSettings;
using SourceSettings = OdDgTerrainSourceFeatureSettings;

// In the order of the types: the number of the XAttribute, and the settings that tell the type.
// clang-format off
#define TERRAIN_OPTIONS(X)                                                       \
  X(Triangles, 1, kTriangles, 0)                                                 \
  X(TriangleVertices, 4, kVertexFeature, VertexSettings::kTriangleVertices)      \
  X(LowPoints, 7, kVertexFeature, VertexSettings::kLowPoints)                    \
  X(HighPoints, 8, kVertexFeature, VertexSettings::kHighPoints)                  \
  X(FlowArrows, 6, kVertexFeature, VertexSettings::kFlowArrows)                  \
  X(MinorContour, 2, kContour, false)                                            \
  X(MajorContour, 3, kContour, true)                                             \
  X(SourceVertices, 5, kVertexFeature, VertexSettings::kSourceVertices)          \
  X(SourceBreakLine, 9, kSourceFeature, SourceSettings::kBreakLines)             \
  X(SourceHole, 10, kSourceFeature, SourceSettings::kHoles)                      \
  X(SourceIsland, 11, kSourceFeature, SourceSettings::kIslands)                  \
  X(SourceVoid, 12, kSourceFeature, SourceSettings::kVoids)                      \
  X(SourceBoundary, 13, kSourceFeature, SourceSettings::kBoundaries)             \
  X(SourceContour, 14, kSourceFeature, SourceSettings::kSourceContours)
// clang-format on

ODRX_DEFINE(OdDgTerrainOptions)
#define DEFINE(Name, ...) ODRX_DEFINE(OdDgTerrainOptions##Name)
TERRAIN_OPTIONS(DEFINE)

void registerDgTerrainOptions() {
  OdRxClass::registerClass<OdDgTerrainOptions>("OdDgTerrainOptions");
// The name is built from the row, so LowPoints is registered as OdDgTerrainOptionsLowPoints.
#define REGISTER(Name, ...) \
  OdRxClass::registerClass<OdDgTerrainOptions##Name>("OdDgTerrainOptions" #Name);
  TERRAIN_OPTIONS(REGISTER)
}

namespace {

// Gives the classes' factories one signature, so that the table can hold pointers to them.
template <class T>
OdDgTerrainOptionsPtr make() {
  return T::createObject();
}

// Several types share a settingsType, and subKind tells them apart. The number belongs to the
// XAttribute and differs from the type: low points are type 3 but number 7. Moving a row would
// change its type.
const struct Kind {
  OdDgTerrainOptionsPtr (*make)();
  uint32_t number, settingsType, subKind;
} kKinds[] = {
#define ROW(Name, number, type, subKind) \
  {make<OdDgTerrainOptions##Name>, number, Stored::type, subKind},
    TERRAIN_OPTIONS(ROW)};

// Reads the field that tells types with the same settings apart, in the form that the table has
// it. The casts need a type that fits the class of s. Triangles have no such field and give 0, as
// in their row.
uint32_t subKindOf(uint32_t type, const OdDgTerrainGraphicsSettings& s) {
  if (type == Stored::kVertexFeature) return static_cast<const VertexSettings&>(s).getVertexKind();
  if (type == Stored::kContour) return static_cast<const ContourSettings&>(s).getIsMajorContour();
  if (type == Stored::kSourceFeature)
    return uint32_t(static_cast<const SourceSettings&>(s).getSourceFeatureKind());
  return 0;
}

// The reverse of subKindOf; without it, typeOf would take a stored XAttribute for another type of
// the same settings.
void setSubKind(const Kind& kind, OdDgTerrainGraphicsSettings& s) {
  if (kind.settingsType == Stored::kVertexFeature)
    static_cast<VertexSettings&>(s).setVertexKind(kind.subKind);
  if (kind.settingsType == Stored::kContour)
    static_cast<ContourSettings&>(s).setIsMajorContour(kind.subKind);
  if (kind.settingsType == Stored::kSourceFeature)
    static_cast<SourceSettings&>(s).setSourceFeatureKind(int32_t(kind.subKind));
}

// A length that has only been to working units and back is the one that was loaded.
double withoutNoise(double length, double loaded) {
  // The tolerance is relative: for a loaded 1000 a difference of up to 1e-11 counts as noise and
  // 1000 itself is stored, so saving without an edit doesn't change the value. For a loaded 0
  // nothing but 0 matches.
  return std::fabs(length - loaded) <= 1e-14 * std::fabs(loaded) ? loaded : length;
}

}  // namespace

OdDgTerrainOptionsPtr createTerrainOptions(uint32_t type) {
  // Types begin at 1, so the 0 that typeOf gives for unknown settings ends as null here.
  return type >= 1 && type <= OdDgTerrainOptions::kTypeCount ? kKinds[type - 1].make() : nullptr;
}

void OdDgTerrainOptions::copyFrom(const OdRxObject* source) {
  // The source must be of this object's own class or derived from it, because copyOwn casts it
  // without a check. Low points, for example, take nothing from high points, and the call does
  // nothing.
  if (!source || !source->isKindOf(isA())) return;
  const auto& other = static_cast<const OdDgTerrainOptions&>(*source);
  common_ = other.common_;
  copyOwn(other);
}

// Gives 0 for an XAttribute without settings or with a combination that isn't in the table.
// Contour settings with the major flag match the seventh row and give 7, those without it 6.
uint32_t OdDgTerrainOptions::typeOf(const Stored& stored) {
  const uint32_t type = stored.getSettingsType();
  // The settings type is compared before subKindOf is called, as that casts by it.
  for (uint32_t i = 0; stored.getSettings() && i < kTypeCount; ++i)
    if (kKinds[i].settingsType == type &&
        kKinds[i].subKind == subKindOf(type, *stored.getSettings()))
      return i + 1;
  return 0;
}

uint32_t OdDgTerrainOptions::getXAttributeId() const { return kKinds[getType() - 1].number; }

void OdDgTerrainOptions::load(const Stored& stored) {
  // The settings must be there and belong to this object's type, since loadOwn casts them. A type
  // from typeOf other than 0 ensures both.
  const OdDgTerrainGraphicsSettings& s = *stored.getSettings();
  common_.level = s.getLevelEntryId();
  common_.look = {s.getLineStyle(), s.getLineWeight(), s.getColor()};
  common_.transparency = s.getTransparency();
  common_.isOn = s.getDisplayFlag();
  loadOwn(s);
}

OdDgXAttributePtr OdDgTerrainOptions::store() const {
  const Kind& kind = kKinds[getType() - 1];
  const auto stored = Stored::createObject();
  stored->setXAttributeId(kind.number);
  // Comes before getSettings, whose result is then cast to the class that goes with this type.
  stored->setSettingsType(kind.settingsType);
  OdDgTerrainGraphicsSettings& s = *stored->getSettings();
  setSubKind(kind, s);
  s.setLevelEntryId(common_.level);
  s.setColor(common_.look.color);
  s.setLineStyle(common_.look.lineStyle);
  s.setLineWeight(common_.look.lineWeight);
  s.setTransparency(common_.transparency);
  s.setDisplayFlag(common_.isOn);
  // Last, for what the derived class adds; the casts in there rely on the settings type set above.
  storeOwn(s);
  return stored;
}

// Classes with further references call this first and then add their own.
void OdDgTerrainOptions::references(OdDgReferenceVisitor& v) {
  v.level(common_.level);
  v.color(common_.look.color);
  v.lineStyle(common_.look.lineStyle);
}

// --- triangles

void OdDgTerrainOptionsTriangles::references(OdDgReferenceVisitor& v) {
  OdDgTerrainOptions::references(v);
  v.element(material_);
  v.displayStyle(displayStyle_);
}

void OdDgTerrainOptionsTriangles::copyOwn(const OdDgTerrainOptions& source) {
  // The cast holds because copyFrom has compared the classes.
  const auto& other = static_cast<const OdDgTerrainOptionsTriangles&>(source);
  material_ = other.material_;
  displayStyle_ = other.displayStyle_;
}

void OdDgTerrainOptionsTriangles::loadOwn(const OdDgTerrainGraphicsSettings& settings) {
  // The display style isn't among these settings, so loading leaves displayStyle_ as it is.
  material_ = static_cast<const TrianglesSettings&>(settings).getTriangleWord();
}

void OdDgTerrainOptionsTriangles::storeOwn(OdDgTerrainGraphicsSettings& settings) const {
  static_cast<TrianglesSettings&>(settings).setTriangleWord(OdDgXAttribute::shortHandle(material_));
}

// --- marks and points

void OdDgTerrainMarkOptions::copyOwn(const OdDgTerrainOptions& source) {
  marks_ = static_cast<const OdDgTerrainMarkOptions&>(source).marks_;
}

void OdDgTerrainMarkOptions::loadOwn(const OdDgTerrainGraphicsSettings& settings) {
  const auto& s = static_cast<const VertexSettings&>(settings);
  // Filled by position: scale, mode, character and cell must keep the order of the struct's
  // members.
  marks_ = {s.getScale(), s.getDisplayMode(), s.getTextCharacter(), s.getCellName()};
}

void OdDgTerrainMarkOptions::storeOwn(OdDgTerrainGraphicsSettings& settings) const {
  auto& s = static_cast<VertexSettings&>(settings);
  s.setScale(marks_.scale);
  s.setDisplayMode(marks_.mode);
  s.setTextCharacter(marks_.character);
  s.setCellName(marks_.cell);
}

void OdDgTerrainPointOptions::references(OdDgReferenceVisitor& v) {
  OdDgTerrainOptions::references(v);
  // The cell of the marks is kept by name and isn't reported here.
  v.textStyle(labels_.style);
}

void OdDgTerrainPointOptions::copyOwn(const OdDgTerrainOptions& source) {
  // copyFrom reaches just the most derived override, so without this call the marks would be lost.
  // Loading and storing are chained in the same way.
  OdDgTerrainMarkOptions::copyOwn(source);
  labels_ = static_cast<const OdDgTerrainPointOptions&>(source).labels_;
}

void OdDgTerrainPointOptions::loadOwn(const OdDgTerrainGraphicsSettings& settings) {
  OdDgTerrainMarkOptions::loadOwn(settings);
  const auto& s = static_cast<const VertexSettings&>(settings);
  labels_ = {s.getTextFlag(), s.getTextStyle(), s.getPrefix(), s.getSuffix()};
}

void OdDgTerrainPointOptions::storeOwn(OdDgTerrainGraphicsSettings& settings) const {
  OdDgTerrainMarkOptions::storeOwn(settings);
  auto& s = static_cast<VertexSettings&>(settings);
  s.setTextFlag(labels_.areOn);
  s.setTextStyle(labels_.style);
  s.setPrefix(labels_.prefix);
  s.setSuffix(labels_.suffix);
}

void OdDgTerrainOptionsLowPoints::copyOwn(const OdDgTerrainOptions& source) {
  OdDgTerrainPointOptions::copyOwn(source);
  threshold_ = static_cast<const OdDgTerrainOptionsLowPoints&>(source).threshold_;
}

void OdDgTerrainOptionsLowPoints::loadOwn(const OdDgTerrainGraphicsSettings& settings) {
  OdDgTerrainPointOptions::loadOwn(settings);
  // The settings class is shared by the other vertex kinds, but the threshold is read and written
  // for low points alone.
  threshold_ = static_cast<const VertexSettings&>(settings).getThreshold();
}

void OdDgTerrainOptionsLowPoints::storeOwn(OdDgTerrainGraphicsSettings& settings) const {
  OdDgTerrainPointOptions::storeOwn(settings);
  static_cast<VertexSettings&>(settings).setThreshold(threshold_);
}

// --- contours

void OdDgTerrainContourOptions::setSmoothingFactor(uint32_t factor) {
  // A factor outside 1 to 10 is ignored and the old one stays. As loadOwn comes through here too,
  // a stored 0 or 11 leaves the factor that the object had.
  if (factor >= 1 && factor <= 10) own_.factor = factor;
}

void OdDgTerrainContourOptions::references(OdDgReferenceVisitor& v) {
  OdDgTerrainOptions::references(v);
  v.textStyle(own_.textStyle);
  // Depressions have a look of their own, so a contour reports two colours and two line styles.
  v.color(own_.depression.color);
  v.lineStyle(own_.depression.lineStyle);
}

void OdDgTerrainContourOptions::copyOwn(const OdDgTerrainOptions& source) {
  // The loaded intervals aren't part of own_ and stay behind, so a later store compares the copied
  // lengths with what this object loaded itself.
  own_ = static_cast<const OdDgTerrainContourOptions&>(source).own_;
}

void OdDgTerrainContourOptions::loadOwn(const OdDgTerrainGraphicsSettings& settings) {
  const auto& s = static_cast<const ContourSettings&>(settings);
  // The value is kept a second time, out of reach of later edits to own_, so that storeOwn can
  // tell rounding from a real change.
  own_.interval = loadedInterval_ = s.getInterval();
  own_.textInterval = loadedTextInterval_ = s.getTextInterval();
  own_.smoothing = s.getSmoothingType();
  setSmoothingFactor(s.getSmoothingFactor());
  own_.hasLabels = s.getTextFlag();
  own_.textStyle = s.getTextStyle();
  own_.precision = s.getPrecision();
  own_.depression = {s.getDepressionLineStyle(), s.getDepressionLineWeight(),
                     s.getDepressionColor()};
  // These three are carried through as they are. Their names differ from those of the settings,
  // and storeOwn must pair them in the same way.
  own_.value1 = s.getContourValue3();
  own_.flag = s.getContourFlag3();
  own_.value2 = s.getContourValue4();
}

void OdDgTerrainContourOptions::storeOwn(OdDgTerrainGraphicsSettings& settings) const {
  auto& s = static_cast<ContourSettings&>(settings);
  // An interval that was really edited differs by more than the noise and goes out as it is.
  s.setInterval(withoutNoise(own_.interval, loadedInterval_));
  s.setTextInterval(withoutNoise(own_.textInterval, loadedTextInterval_));
  s.setSmoothingType(own_.smoothing);
  s.setSmoothingFactor(own_.factor);
  s.setTextFlag(own_.hasLabels);
  s.setTextStyle(own_.textStyle);
  s.setPrecision(own_.precision);
  s.setDepressionColor(own_.depression.color);
  s.setDepressionLineStyle(own_.depression.lineStyle);
  s.setDepressionLineWeight(own_.depression.lineWeight);
  s.setContourValue3(own_.value1);
  s.setContourFlag3(own_.flag);
  s.setContourValue4(own_.value2);
}
