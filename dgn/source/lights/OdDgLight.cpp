/*
 * Keeps a light's settings as "key: value" texts inside its cell, and gives new lights their usual
 * settings and a glyph. Reads go through find, which walks the texts of the cell. The setters
 * compare the new value with the one read and call store only on a change; store rewrites the text
 * or adds one. Texts whose key has no row in kSettings are the extra parameters. Their index is
 * their position among themselves, so removing one moves those behind it up.
 */
#include "dgn/source/lights/OdDgLight.h"

#include <algorithm>

#include "dgn/source/curves/OdDgLine.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/solids/OdDgCone.h"
#include "dgn/source/text/OdDgText.h"

ODRX_DEFINE(OdDgLight)
ODRX_DEFINE(OdDgLightDistant)
ODRX_DEFINE(OdDgLightPoint)
ODRX_DEFINE(OdDgLightSpot)
ODRX_DEFINE(OdDgLightArea)
ODRX_DEFINE(OdDgLightOpenSky)

void registerDgLights() {
  // Only the five kinds have an element type and kind of their own, so the base is registered as a
  // plain class.
  OdRxClass::registerClass<OdDgLight>("OdDgLight");
  registerDgElement<OdDgLightDistant>("OdDgLightDistant");
  registerDgElement<OdDgLightPoint>("OdDgLightPoint");
  registerDgElement<OdDgLightSpot>("OdDgLightSpot");
  registerDgElement<OdDgLightArea>("OdDgLightArea");
  registerDgElement<OdDgLightOpenSky>("OdDgLightOpenSky");
}

namespace {

const OdString kSeparator = ": ";
// One bit for each LightType, so that a row of the table can name several kinds: a spot light is
// type 4 and has bit 16, and kPlaced is 8 | 16 | 32 = 56.
enum Kinds : unsigned {
  kDistant = 1 << OdDgLight::kDistant,
  kPoint = 1 << OdDgLight::kPoint,
  kSpot = 1 << OdDgLight::kSpot,
  kArea = 1 << OdDgLight::kArea,
  kOpenSky = 1 << OdDgLight::kOpenSky,
  kPlaced = kPoint | kSpot | kArea,
  kColored = kPlaced | kDistant,
  kAll = kColored | kOpenSky
};

// What numbers are written with, and what new lights of the named kinds begin with.
struct Setting {
  const char* key;
  int decimals;
  // 0 where initialize has no usual value to write. The row is needed all the same: it keeps the
  // text from counting as an extra parameter, and setNumber takes the decimals from it.
  unsigned kinds;
  const char* usual;
};
constexpr Setting kSettings[] = {
    {"On", 0, kAll, "Y"},
    {"Name", 0, 0, ""},
    {"Intensity", 4, kColored, "1.0000"},
    {"Brightness", 1, kColored, "1500.0"},
    {"Shadow", 0, kColored, "Y"},
    {"Resolution", 0, kColored, "256"},
    {"Red", 3, kColored, "1.000"},
    {"Green", 3, kColored, "1.000"},
    {"Blue", 3, kColored, "1.000"},
    {"Attenuate", 0, 0, ""},
    {"Distance", 4, kPlaced, "0.0010"},
    {"IES Data", 0, 0, ""},
    {"IES Rotation", 1, 0, ""},
    {"IES Filename", 0, kPlaced, ""},
    {"Cone Angle", 0, kSpot, "30"},
    {"Delta Angle", 0, kSpot, "5"},
    {"Samples", 0, kArea, "4"},
    {"Max Samples", 0, kOpenSky, "20"},
    {"Min Samples", 0, kOpenSky, "8"},
};

// The part before the separator; empty for a text of another form.
OdString keyOf(const OdString& text) { return text.left(text.indexOf(kSeparator)); }
OdString valueOf(const OdString& text) {
  return text.mid(text.indexOf(kSeparator) + kSeparator.size());
}
bool isSetting(const OdString& key) {
  return std::any_of(std::begin(kSettings), std::end(kSettings),
                     [&key](const Setting& s) { return key == s.key; });
}

// Without decimals the fraction is cut off, not rounded: 30.9 gives "30", where the format alone
// would give "31".
OdString written(double value, int decimals) {
  return OdString::number(decimals ? value : std::trunc(value), 'f', decimals);
}

}  // namespace

// --- the texts

template <class Each>
static void forEachText(const OdDgLight& light, OdDgOpenMode mode, Each each) {
  // The mode holds for each 3D text that is opened here, not just for those the caller ends up
  // keeping.
  for (OdDgElementId id : light.components()->ids())
    if (const auto text = id.open<OdDgText3d>(mode))
      if (text->getText().contains(kSeparator)) each(text);
}

// Of several texts for one setting the last one counts.
OdDgTextPtr OdDgLight::find(const char* key, OdDgOpenMode mode) const {
  OdDgTextPtr found;
  forEachText(*this, mode, [&](const OdDgTextPtr& text) {
    if (keyOf(text->getText()) == key) found = text;
  });
  return found;
}

// In the order of the cell's components. The position in this list is the index that the methods
// for extra parameters take.
OdDgLight::Texts OdDgLight::extraTexts(OdDgOpenMode mode) const {
  Texts texts;
  forEachText(*this, mode, [&texts](const OdDgTextPtr& text) {
    if (!isSetting(keyOf(text->getText()))) texts.push_back(text);
  });
  return texts;
}

// The caller has to set the content: without a separator in it, forEachText passes the text over.
OdDgTextPtr OdDgLight::addText() {
  const auto text = OdDgText3d::createObject();
  add(text);
  text->setInvisibleOverridable(true);
  text->setOrigin(getOrigin());
  text->setHeightMultiplier(0.01);
  text->setLengthMultiplier(0.01);
  return text;
}

// --- settings

OdString OdDgLight::text(const char* key) const {
  const OdDgTextPtr text = find(key, kOdDgForRead);
  return text ? valueOf(text->getText()) : OdString();
}

double OdDgLight::number(const char* key) const { return leadingNumber(text(key)); }

// Converting a double outside the range of uint32_t is undefined, hence the clamp: -3 reads as 0.
uint32_t OdDgLight::count(const char* key) const {
  return uint32_t(std::clamp(number(key), 0.0, double(UINT32_MAX)));
}

// Whatever has no capital N counts as on, even an empty value; only a missing text or an N is off.
bool OdDgLight::flag(const char* key) const {
  const OdDgTextPtr text = find(key, kOdDgForRead);
  return text && !valueOf(text->getText()).contains('N');
}

void OdDgLight::store(const char* key, const OdString& value) {
  prepareWrite();
  OdDgTextPtr text = find(key, kOdDgForWrite);
  if (!text) {
    text = addText();
    // The place of the value's first character, counted from 1: in "On: Y" it is 2 + 2 + 1 = 5.
    const int start = int(strlen(key)) + kSeparator.size() + 1;
    text->addEnterDataField({uint8_t(start), 0, uint8_t(OdString("On") == key)});
  }
  text->setText(key + kSeparator + value);
  // The field has to follow the length of the new value. That length is kept in one byte, so a
  // value of 300 characters gets a field of 255.
  OdDgText::EnterDataField field = text->getEnterDataField(0);
  field.length = uint8_t(std::min(value.size(), 255));
  text->setEnterDataField(0, field);
}

// A missing setting reads as empty, so setting it to an empty value adds no text.
void OdDgLight::setText(const char* key, const OdString& value) {
  prepareWrite();
  if (value != text(key)) store(key, value);
}

// Switching off a flag that the light doesn't have adds no text either, since it reads as false
// already.
void OdDgLight::setFlag(const char* key, bool on) {
  prepareWrite();
  if (on != flag(key)) store(key, on ? "Y" : "N");
}

void OdDgLight::setNumber(const char* key, double value) {
  prepareWrite();
  // A NaN would not pass for unchanged in the comparison below and would be written into the text.
  if (!std::isfinite(value)) throw OdError(eInvalidInput);
  // Setting 0 where the setting is missing ends here as well and leaves it missing.
  if (std::fabs(value - number(key)) <= 1e-10) return;
  // The row tells the decimals, so a value can read back coarser than it was set: a cone angle of
  // 30.9 is kept as 30. The key becomes an OdString because two plain pointers would be compared
  // by address.
  for (const Setting& s : kSettings)
    if (OdString(key) == s.key) store(key, written(value, s.decimals));
}

double OdDgLight::getAttenuationDistance() const {
  const OdString value = text("Distance");
  // The value begins behind the first ": ", so a colon between feet and inches is still in it:
  // "3:6" gives 3 + 6 / 12 = 3.5.
  const int colon = value.indexOf(':');
  return leadingNumber(value) + (colon < 0 ? 0 : leadingNumber(value.mid(colon + 1)) / 12);
}

void OdDgLight::setAttenuationDistance(double distance) {
  // A distance keeps the form it has: plain numbers stay plain, and feet with inches are written
  // as such again.
  if (!text("Distance").contains(':')) return setNumber("Distance", distance);
  prepareWrite();
  if (!std::isfinite(distance)) throw OdError(eInvalidInput);
  // Cutting towards zero gives both parts the same sign, as the getter adds them: 3.25 becomes
  // "3:3.0000", and -3.5 becomes "-3:-6.0000", which reads as -3 - 0.5.
  const double feet = std::trunc(distance);
  if (std::fabs(distance - getAttenuationDistance()) > 1e-10)
    store("Distance", written(feet, 0) + ':' + written((distance - feet) * 12, 4));
}

// --- further parameters

uint32_t OdDgLight::getExtraParameterCount() const {
  return uint32_t(extraTexts(kOdDgForRead).size());
}

OdDgLightParameter OdDgLight::getExtraParameterAt(uint32_t index) const {
  const Texts texts = extraTexts(kOdDgForRead);
  if (index >= texts.size()) return {};
  const OdString text = texts[index]->getText();
  return {keyOf(text), valueOf(text)};
}

// For an unknown name this is the number of extra texts, an index just beyond the last. The
// callers rely on that to return an empty parameter, to do nothing, or to see that a name is free.
uint32_t OdDgLight::indexOf(const OdString& name) const {
  const Texts texts = extraTexts(kOdDgForRead);
  return uint32_t(
      std::find_if(texts.begin(), texts.end(),
                   [&name](const OdDgTextPtr& t) { return keyOf(t->getText()) == name; }) -
      texts.begin());
}

OdDgLightParameter OdDgLight::getExtraParameter(const OdString& name) const {
  return getExtraParameterAt(indexOf(name));
}

void OdDgLight::setExtraParameter(const OdDgLightParameter& parameter) {
  setExtraParameterAt(indexOf(parameter.name), parameter);
}

void OdDgLight::setExtraParameterAt(uint32_t index, const OdDgLightParameter& parameter) {
  prepareWrite();
  const Texts texts = extraTexts(kOdDgForWrite);
  // Renaming is allowed as long as the name stays unique. With A and B present, giving index 1 the
  // name A finds it at 0 and changes nothing; the name C is found nowhere and is taken.
  const uint32_t known = indexOf(parameter.name);
  if (index < texts.size() && (known == index || known == texts.size()))
    texts[index]->setText(parameter.name + kSeparator + parameter.value);
}

void OdDgLight::addExtraParameter(const OdDgLightParameter& parameter) {
  prepareWrite();
  if (indexOf(parameter.name) == getExtraParameterCount())
    addText()->setText(parameter.name + kSeparator + parameter.value);
}

void OdDgLight::removeExtraParameter(const OdString& name) {
  removeExtraParameterAt(indexOf(name));
}

void OdDgLight::removeExtraParameterAt(uint32_t index) {
  prepareWrite();
  const Texts texts = extraTexts(kOdDgForWrite);
  if (index >= texts.size()) return;
  // The cell lets go of the text before it is erased, so its list keeps no id of an erased
  // element.
  components()->remove(texts[index]->elementId());
  texts[index]->erase();
}

// --- new lights

void OdDgLight::initialize(bool createGlyph, double glyphSize) {
  // In the order of LightType, which begins at 2: a spot light is 4 - 2 = 2 and takes the third
  // pair.
  static constexpr struct {
    const char *cell, *name;
  } kNames[] = {{"DISTLT", "Distant light"},
                {"PNTLT", "Point light"},
                {"SPOTLT", "Spot light"},
                {"AREALT", "Area light"},
                {"SKYLT", "Sky opening"}};
  prepareWrite();
  const auto& names = kNames[getLightType() - kDistant];
  // Calls store and not the setters, which would skip a value that equals what a missing setting
  // reads as; that way the empty "IES Filename" gets its text too. The shift comes before the &,
  // so for a spot light bit 4 of kinds decides.
  for (const Setting& s : kSettings) {
    if (OdString("Name") == s.key)
      store(s.key, names.name);
    else if (s.kinds >> getLightType() & 1)
      store(s.key, s.usual);
  }
  setStringLinkage(1, names.cell);
  if (createGlyph) addGlyph(glyphSize);
}

// Distant, point and spot lights have a glyph; for the other kinds nothing is added. The measures
// below are for a size of 1.
void OdDgLight::addGlyph(double size) {
  const OdGePoint3d origin = getOrigin();
  auto put = [this](OdDgGraphicsElement& e) {
    add(&e);
    if (database()) e.setColor(OdCmColor::rgb(255, 255, 255));
  };
  auto line = [&](const OdGeVector3d& from, const OdGeVector3d& to) {
    const auto l = OdDgLine3d::createObject();
    l->setStartPoint(origin + from);
    l->setEndPoint(origin + to);
    put(*l);
  };
  // Turns an offset in the cell's own XY plane into the world's directions, so that arrow and lamp
  // turn with the light. The star doesn't use it and keeps to the world's axes.
  auto placed = [&](double x, double y) {
    return getTransformation() * OdGeVector3d(x * size, y * size, 0);
  };

  if (getLightType() == kDistant) {  // an arrow towards the origin
    for (const auto& [x, y] : {std::pair(-0.256, 0.0), {-0.048, 0.026}, {-0.048, -0.026}})
      line({}, placed(x, y));
  } else if (getLightType() == kPoint) {  // a star
    // Four planes through the Y axis, 45 degrees apart, with eight rays in each: 32 lines that
    // leave a small gap around the origin.
    const double half = std::sqrt(0.5);
    const OdGeVector3d planes[][2] = {{OdGeVector3d::kXAxis, OdGeVector3d::kYAxis},
                                      {{half, 0, half}, OdGeVector3d::kYAxis},
                                      {OdGeVector3d::kZAxis, OdGeVector3d::kYAxis},
                                      {{-half, 0, half}, OdGeVector3d::kYAxis}};
    for (const auto& [first, second] : planes)
      for (int i = 0; i < 8; ++i) {
        const OdGeVector3d ray = first * std::cos(i * M_PI_4) + second * std::sin(i * M_PI_4);
        line(ray * (0.0057 * size), ray * (0.0482 * size));
      }
  } else if (getLightType() == kSpot) {  // a lamp
    auto cone = [&](double from, double fromRadius, double to, int type) {
      const auto c = OdDgCone::createObject();
      c->setCenter1(origin + placed(from, 0));
      c->setCenter2(origin + placed(to, 0));
      c->setRadius1(fromRadius * size);
      c->setRadius2(0.048 * size);
      c->setConeType(type);
      // A quarter turn about Y takes Z to X, the direction the light shines in; the cell's own
      // rotation comes after it.
      c->setRotation(matrixToQuaternion(getTransformation() *
                                        OdGeMatrix3d::rotation(M_PI_2, OdGeVector3d::kYAxis)));
      put(*c);
    };
    // The wide end lies at the origin and narrows from 0.088 to 0.048 behind it. The second part
    // goes on with 0.048 at both ends, as a cylinder.
    cone(0, 0.088, -0.096, 0);
    cone(-0.096, 0.048, -0.336, 2);
  }
}
