/*
 * Reads and writes materials and visual styles through OdDbFields. One routine serves both
 * directions, so the order of the calls is the order of the data in a DWG file, while the numbers
 * passed along are the DXF groups. A material is a run of colours and image maps with single
 * values between them; its advanced settings travel apart from these, in an extended record. A
 * visual style is an array of values whose kinds and defaults come from one table, and the release
 * of the file decides which layout they take.
 */
#include "kit/database/OdDbMaterial.h"

#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbFields.h"

ODRX_DEFINE(OdDbMaterial)
ODRX_DEFINE(OdDbVisualStyle)

// --- materials

static void colorFields(OdDbFields& f, const int (&codes)[3], OdDbMaterial::Color& c) {
  // The colour value follows only when this flag is set, so the flag has to come first. With it
  // clear, c.color keeps what it had.
  f.byte(codes[0], c.isOwn);
  f.real(codes[1], c.factor);
  if (!c.isOwn) return;
  // The field call needs a signed variable that it can fill. Converting back afterwards takes over
  // the value read, and when writing it gives the same colour again.
  auto value = int32_t(c.color.value());
  f.int32(codes[2], value);
  c.color = OdCmColor::fromValue(uint32_t(value));
}

// The codes of blend factor, source, file, projection, tiling, automatic transform, transform.
static void mapFields(OdDbFields& f, const int (&codes)[7], OdDbMaterial::Map& m) {
  // DXF has the source right after the blend factor, DWG has it behind the transform, hence a
  // lambda that is called from one of two places.
  const auto source = [&] {
    f.byte(codes[1], m.source, m.kFile);
    if (m.source == m.kProcedural) {
      // Nothing behind this point could be found in a DWG file, so the whole call fails. DXF
      // groups are told apart by number, so there the map falls back to kScene and no file name is
      // asked for.
      if (f.dwg()) throw OdError(eNotImplementedYet);
      m.source = m.kScene;
    }
    if (m.source == m.kFile) f.text(codes[2], m.fileName, "");
  };
  f.real(codes[0], m.blendFactor, 1);
  if (f.dxf()) source();
  f.byte(codes[3], m.projection, m.kPlanar);
  f.byte(codes[4], m.tiling, m.kTile);
  f.byte(codes[5], m.autoTransform, 1);
  // DXF output leaves the matrix out when it is exactly the identity (the tolerance is 0). DWG
  // data goes by position, so there the matrix is present even then.
  if (f.reading() || f.dwg() || !m.transform.isIdentity(0))
    for (auto& row : m.transform.entry)
      for (double& value : row) f.real(codes[6], value);
  if (f.dwg()) source();
}

void OdDbMaterial::fields(OdDbFields& f) {
  f.subclass("AcDbMaterial");
  f.text(1, name);
  f.text(2, description, "");
  colorFields(f, {70, 40, 90}, ambient);
  colorFields(f, {71, 41, 91}, diffuse);
  mapFields(f, {42, 72, 3, 73, 74, 75, 43}, diffuseMap);
  colorFields(f, {76, 45, 92}, specular);
  mapFields(f, {46, 77, 4, 78, 79, 170, 47}, specularMap);
  // The single values stand between the maps because DWG has them there. Moving one of these lines
  // would shift everything behind it.
  f.real(44, gloss, 0.5);
  mapFields(f, {48, 171, 6, 172, 173, 174, 49}, reflectionMap);
  f.real(140, opacity, 1);
  mapFields(f, {141, 175, 7, 176, 177, 178, 142}, opacityMap);
  mapFields(f, {143, 179, 8, 270, 271, 272, 144}, bumpMap);
  f.real(145, refractionIndex, 1);
  mapFields(f, {146, 273, 9, 274, 275, 276, 147}, refractionMap);
  // Older files end here, and the members below keep the values they have.
  if (!f.since(OdDb::kR2007)) return;
  f.real(148, translucence, 0);
  f.real(149, selfIllumination, 0);
  f.real(468, reflectivity, 0);
  f.int32(93, illuminationModel, 0);
  f.int32(94, channels, 63);
  f.int32(282, mode, 0);
}

namespace {
constexpr char kAdvanced[] = "ADVMATERIAL";
enum AdvancedCode {
  kLuminanceMode = 270,
  kGlobalIllumination = 272,
  kFinalGather = 273,
  kTwoSided = 290,
  kAnonymous = 293,
  kColorBleedPercent = 460,
  kIndirectBumpPercent = 461,
  kReflectancePercent = 462,
  kTransmittancePercent = 463,
  kLuminance = 464
};
}  // namespace

// Starts from the defaults and replaces what the record holds, so a missing dictionary, record or
// item leaves the default. Items are found by type, not by place. Reflectance is a percentage: 80
// in the record gives 0.8.
OdDbMaterial::Advanced OdDbMaterial::advanced() const {
  const auto* dictionary = extensionDictionary().get<OdDbDictionary>();
  const auto* record = dictionary ? dictionary->getAt(kAdvanced).get<OdDbXrecord>() : nullptr;
  Advanced a;
  for (OdResBufPtr item = record ? record->rbChain() : nullptr; item; item = item->next()) {
    if (item->restype() == kReflectancePercent) a.reflectanceScale = item->getDouble() / 100;
    if (item->restype() == kTwoSided) a.twoSided = item->getBool();
    if (item->restype() == kGlobalIllumination)
      a.globalIllumination = Advanced::GlobalIllumination(item->getInt());
  }
  return a;
}

// Three of the items come from the argument; the others get fixed values, which advanced() doesn't
// read back. The chaining relies on setNext returning the item just attached, so that each new one
// lands at the end.
void OdDbMaterial::setAdvanced(const Advanced& a) {
  const OdResBufPtr chain = OdResBuf::make(kColorBleedPercent, 100.0);
  chain->setNext(OdResBuf::make(kIndirectBumpPercent, 100.0))
      ->setNext(OdResBuf::make(kReflectancePercent, a.reflectanceScale * 100))
      ->setNext(OdResBuf::make(kTransmittancePercent, 100.0))
      ->setNext(OdResBuf::make(kTwoSided, a.twoSided))
      ->setNext(OdResBuf::make(kLuminanceMode, 0))
      ->setNext(OdResBuf::make(kLuminance, 0.0))
      ->setNext(OdResBuf::make(kAnonymous, false))
      ->setNext(OdResBuf::make(kGlobalIllumination, int(a.globalIllumination)))
      ->setNext(OdResBuf::make(kFinalGather, int(Advanced::kCastAndReceive)));
  const auto record = odNew<OdDbXrecord>();
  record->setFromRbChain(chain);
  createExtensionDictionary().get<OdDbDictionary>()->setAt(kAdvanced, record);
}

// --- visual styles

namespace {

struct Usual {
  char kind;  // i whole number, r real, b flag, c colour, t text
  double number = 0;
  uint32_t color = 0;
  int operation = 1;
};
constexpr uint32_t kWhite = 0xC2FFFFFF, kForeground = 0xC3000007, kNone = 0xC8000000;
// Indexed by Property, so an entry must keep its place: the fifth, 0.6, belongs to kFaceOpacity,
// which is 4. The 28 entries before the effects are those below kEffects. The assertion catches a
// wrong count, but not two entries that are swapped. Entries 51 and 52 have operation 0.
constexpr Usual kUsual[] = {{'i', 2},
                            {'i', 1},
                            {'i', 1},
                            {'i', 2},
                            {'r', 0.6},
                            {'r', 30},
                            {'c', 0, kWhite},
                            {'i', 0},
                            {'i', 4},
                            {'c', 0, kForeground},
                            {'c', 0, kNone},
                            {'i', 1},
                            {'i', 1},
                            {'r', 1},
                            {'i', 8},
                            {'c', 0, kForeground},
                            {'r', 1},
                            {'i', 1},
                            {'i', 6},
                            {'i', 2},
                            {'c', 0, kForeground},
                            {'i', 5},
                            {'i', 0},
                            {'i', 0},
                            {'b', 0},
                            {'i', 1},
                            {'r', 0},
                            {'i', 0},
                            // Effects: which are on, then how each one is.
                            {'b', 0},
                            {'b', 1},
                            {'b', 1},
                            {'b', 0},
                            {'b', 0},
                            {'b', 0},
                            {'b', 0},
                            {'b', 0},
                            {'b', 0},
                            {'i', 50},
                            {'r', 0},
                            {'r', 1},
                            {'i', 0},
                            {'c', 0, 0xC2000000},
                            {'i', 50},
                            {'i', 3},
                            {'c', 0, 0xC20000FF},
                            {'b', 0},
                            {'i', 50},
                            {'i', 50},
                            {'i', 50},
                            {'b', 0},
                            {'i', 50},
                            {'c', 0, 0xC0000000, 0},
                            {'r', 1, 0, 0},
                            {'i', 2},
                            {'t'},
                            {'b', 0},
                            {'r', 1},
                            {'r', 1}};
static_assert(std::size(kUsual) == OdDbVisualStyle::kCount);

}  // namespace

OdDbVisualStyle::OdDbVisualStyle() {
  for (size_t i = 0; i < values.size(); ++i)
    values[i] = {kUsual[i].number, OdCmColor::fromValue(kUsual[i].color), {}, kUsual[i].operation};
  // The table has no member for text. 54 is the place of its only entry of kind t, and has to move
  // along with it.
  values[54].text = "strokes_ogs.tif";
}

// The kind comes from the table, not from the value: numbers are held as double and become whole
// numbers or flags only here. Group 0 will do, since saveAs keeps new styles out of DXF files.
void OdDbVisualStyle::valueField(OdDbFields& f, int property) {
  Value& v = values[size_t(property)];
  switch (kUsual[property].kind) {
    case 'r':
      return f.real(0, v.number);
    case 'c':
      return f.color(0, v.color);
    case 't':
      return f.text(0, v.text);
    case 'b':
      return f.flag(0, v.number);
    default:
      return f.int32(0, v.number);
  }
}

void OdDbVisualStyle::fieldsBefore2010(OdDbFields& f) {
  // Negative ones don't count.
  const int modifiers = int(values[kFaceModifiers].number);
  // With the default modifiers, 2, opacity goes out as -0.6 and specular stays 30. The numbers are
  // changed in place because valueField takes them from there, and are put back at the end so that
  // saving leaves the style as it was.
  const double opacity = values[kFaceOpacity].number, specular = values[kFaceSpecular].number;
  if (!(modifiers & 1)) values[kFaceOpacity].number = -opacity;
  if (!(modifiers & 2)) values[kFaceSpecular].number = -specular;
  // This layout has its own order, not that of Property: kFaceModifiers comes after the mono
  // colour, and kEdgeIntersectionLinetype waits until after the constant below. No operations are
  // stored.
  for (int property :
       {kFaceLightingModel,  kFaceLightingQuality,   kFaceColorMode,     kFaceOpacity,
        kFaceSpecular,       kFaceMonoColor,         kFaceModifiers,     kEdgeModel,
        kEdgeStyles,         kEdgeIntersectionColor, kEdgeObscuredColor, kEdgeObscuredLinetype,
        kEdgeCreaseAngle,    kEdgeModifiers,         kEdgeColor,         kEdgeOpacity,
        kEdgeWidth,          kEdgeOverhang,          kEdgeJitter,        kEdgeSilhouetteColor,
        kEdgeSilhouetteWidth})
    valueField(f, property);
  f.byte(0, values[kEdgeHaloGap].number);
  valueField(f, kEdgeIsolines);
  valueField(f, kEdgeHidesPrecision);
  f.constant(0, 0, OdDbFields::kBitInt32);
  valueField(f, kEdgeIntersectionLinetype);
  valueField(f, kDisplaySettings);
  // The table has brightness as a real, but a whole number belongs here, so valueField can't be
  // used.
  f.int32(0, values[kDisplayBrightness].number);
  valueField(f, kDisplayShadowType);
  double unknown = 0;
  if (f.since(OdDb::kR2007)) f.real(0, unknown);
  f.flag(0, internalUse);
  values[kFaceOpacity].number = opacity;
  values[kFaceSpecular].number = specular;
}

const OdRxClass* OdDbVisualStyle::saveAs(const OdDbFields& f) const {
  return f.dxf() ? OdDbObject::rxClass() : rxClass();
}

void OdDbVisualStyle::fields(OdDbFields& f) {
  f.text(2, description);
  f.int32(70, type);
  if (!f.since(OdDb::kR2010)) return fieldsBefore2010(f);
  f.constant(177, 2);
  f.flag(291, internalUse);
  // 58 values since 2013, before that the 28 below kEffects. Each is followed directly by its
  // operation, even one that doesn't count, as DWG data goes by position.
  for (int i = 0; i < (f.since(OdDb::kR2013) ? kCount : kEffects); ++i) {
    valueField(f, i);
    f.int16(176, values[size_t(i)].operation);
  }
}
