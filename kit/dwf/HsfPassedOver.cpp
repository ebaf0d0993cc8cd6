// The opcodes of a W3D stream of which nothing is drawn: how to get past each.
#include <QRegularExpression>

#include "kit/dwf/HsfHandlers.h"

namespace {

constexpr int kByte = 1, kShort = 2, kLong = 4, kFloat = 4, kPoint = 3 * kFloat;

template <int N>
void fixed(HsfReader& in) {
  in.skip(N);
}
// N is the length of the part that is known to be there. It must not exceed the shortest record,
// as the search for the next opcode starts right behind it.
template <int N>
void atLeast(HsfReader& in) {
  in.skip(N);
  in.end = HsfReader::kHereOrLater;
}
template <int Size>
void counted(HsfReader& in) {
  // Widened before multiplying: 400 million points take 4.8 billion bytes, more than 32 bits hold.
  in.skip(uint64_t(in.u32()) * Size);
}
template <int Size>
void longString(HsfReader& in) {
  // The length counts characters, not bytes: 5 characters of two bytes skip 10.
  in.skip(uint64_t(in.longLength()) * Size);
}
template <int N>
void maskAnd(HsfReader& in) {
  // The mask takes one to four bytes, so its length can't be part of N.
  in.colorMask();
  in.skip(N);
}
void nameAndMore(HsfReader& in) {
  in.name();
  in.end = HsfReader::kHereOrLater;
}
void pointsAndMore(HsfReader& in) {
  counted<kPoint>(in);
  in.end = HsfReader::kHereOrLater;
}

// The first one names the version.
void comment(HsfReader& in) {
  QByteArray text;
  for (uint8_t c = in.u8(); c != '\n'; c = in.u8()) text.append(char(c));
  static const QRegularExpression kHeader("^; HSF V(\\d{1,2})\\.(\\d\\d)");
  const QRegularExpressionMatch header = kHeader.match(QString::fromLatin1(text));
  // The text "; HSF V11.05" gives 1105. A version once set stays, so a later comment of the same
  // form changes nothing.
  if (header.hasMatch() && !in.stream.version)
    in.stream.version = (header.captured(1) + header.captured(2)).toInt();
}

// The record has no data. The flag lets the reader of the stream take the next termination opcode
// as the end of these attributes and not of the stream.
void attributesOfGeometry(HsfReader& in) { in.stream.inAttributesOfGeometry = true; }

// Its name, width and height, and the bits of a pixel.
void pictureOfPackage(HsfReader& in) {
  in.name();
  in.skip(2 * kLong + kByte);
}

enum BoundingShape { kBox, kSphere };

// Two corners take 24 bytes, a centre and a radius 16. Any kind but a box is taken for a sphere.
void bounding(HsfReader& in) { in.skip(in.u8() == kBox ? 2 * kPoint : kPoint + kFloat); }

// Keeps the box, because packed points may be stated as steps across it; it has to be read before
// such shells and meshes. A sphere leaves the stored corners as they are.
void boundingOfAll(HsfReader& in) {
  if (in.u8() != kBox) return in.skip(kPoint + kFloat);
  for (OdGePoint3d& corner : in.stream.bounding) corner = in.point();
}

// A negative one is followed by its unit.
void size(HsfReader& in) {
  if (in.f32() < 0) in.skip(kByte);
}

// Which switches are stated and which are on; some are followed by values.
void heuristics(HsfReader& in) {
  constexpr uint16_t kWithValues = 0x00CC, kTwoMoreBytes = 0x8000;
  const uint16_t mask = in.u16();
  in.skip(mask & kTwoMoreBytes ? 3 * kShort : kShort);
  // Values, or switches beyond the first 16, can bring data of unknown length.
  if (mask & (kWithValues | kTwoMoreBytes)) in.end = HsfReader::kHereOrLater;
}

void clipRegion(HsfReader& in) {
  in.skip(kByte);
  counted<kPoint>(in);
}

void surface(HsfReader& in) {
  enum { kWeights = 1, kKnots = 2, kTrimmed = 4 };
  const uint8_t options = in.u8(), uDegree = in.u8(), vDegree = in.u8();
  const uint64_t u = in.u32(), v = in.u32();
  // The product of two 32-bit counts fits into 64 bits. It passes checkedCount before the sizes
  // below are derived from it.
  in.skip(in.checkedCount(u * v, kPoint) * kPoint);
  if (options & kWeights) in.skip(kFloat * u * v);
  // Both directions state their knots: 4 by 4 points of degree 3 have 8 + 8, which is 64 bytes.
  if (options & kKnots) in.skip(kFloat * (u + uDegree + 1 + v + vDegree + 1));
  // The trimming data aren't followed; the next opcode is searched for only behind a zero byte.
  if (options & kTrimmed) in.end = HsfReader::kAfterAZero;
}

struct Layout {
  TK_Opcode opcode;
  void (*pass)(HsfReader&);
  // Set where geometry is lost with the record, null for the rest.
  const char* leftOut = nullptr;
};

// The order of the entries has no meaning, but an opcode should stand here only once: a later
// entry would replace an earlier one.
const Layout kLayouts[] = {
    // The stream itself
    {TKE_Comment, comment},
    {TKE_File_Info, fixed<kLong>},
    {TKE_Pause, fixed<0>},
    {TKE_Tag, fixed<0>},
    {TKE_Stop_Compression, fixed<0>},
    {TKE_Geometry_Attributes, attributesOfGeometry},
    {TKE_Renumber_Key_Global, fixed<kLong>},
    {TKE_Renumber_Key_Local, fixed<kLong>},
    {TKE_Priority, fixed<kLong>},
    {TKE_Delete_Object, fixed<kLong>},
    {TKE_Dictionary, atLeast<kByte>},
    {TKE_Dictionary_Locater, fixed<2 * kLong>},
    {TKE_Thumbnail, atLeast<3 * kByte>},
    {TKE_Bounding, bounding},
    {TKE_Bounding_Info, boundingOfAll},
    {TKE_LOD, atLeast<kByte>},
    // Data of applications
    {TKE_User_Options, longString<kByte>},
    {TKE_Unicode_Options, longString<kShort>},
    {TKE_User_Index, counted<2 * kLong>},
    {TKE_User_Index_Data, atLeast<kLong>},
    {TKE_User_Value, fixed<kLong>},
    {TKE_Start_User_Data, counted<kByte>},
    {TKE_Stop_User_Data, fixed<0>},
    {TKE_XML, counted<kByte>},
    {TKE_URL, atLeast<kShort>},
    {TKE_Callback, nameAndMore},
    {TKE_Conditions, longString<kByte>},
    {TKE_Conditional_Action, atLeast<kShort>},
    // Attributes
    {TKE_Color_By_Index, maskAnd<kByte>},
    {TKE_Color_By_Index_16, maskAnd<kShort>},
    {TKE_Color_By_FIndex, maskAnd<kFloat>},
    {TKE_Color_By_Value, maskAnd<kByte + 3 * kFloat>},
    {TKE_Color_Map, atLeast<kByte>},
    {TKE_Face_Pattern, fixed<kByte>},
    {TKE_Window_Pattern, fixed<kByte>},
    {TKE_Marker_Symbol, fixed<kByte>},
    {TKE_Window_Frame, fixed<kByte>},
    {TKE_Handedness, fixed<kByte>},
    {TKE_Edge_Pattern, atLeast<kShort>},
    {TKE_Line_Pattern, atLeast<kShort>},
    {TKE_Edge_Weight, size},
    {TKE_Line_Weight, size},
    {TKE_Marker_Size, size},
    {TKE_Text_Spacing, size},
    {TKE_Text_Path, fixed<kPoint>},
    {TKE_Texture_Matrix, atLeast<12 * kFloat>},
    {TKE_Window, fixed<4 * kFloat>},
    {TKE_Heuristics, heuristics},
    {TKE_Rendering_Options, atLeast<2 * kLong>},
    {TKE_Geometry_Options, atLeast<kShort>},
    {TKE_Selectability, atLeast<kLong>},
    {TKE_Clip_Rectangle, fixed<kByte + 4 * kFloat>},
    {TKE_Clip_Region, clipRegion},
    {TKE_Complex_Clip_Region, atLeast<kByte + kLong>},
    {TKE_Cutting_Plane, atLeast<4 * kFloat>},
    {TKE_Named_Style, nameAndMore},
    // Definitions
    {TKE_Named_Style_Def, nameAndMore},
    {TKE_Texture, nameAndMore},
    {TKE_Material, atLeast<kLong>},
    {TKE_Font, atLeast<kByte>},
    {TKE_Glyph_Definition, nameAndMore},
    {TKE_Line_Style, nameAndMore},
    {TKE_Image, atLeast<kPoint + kByte + 2 * kLong>},
    {TKE_Package_Picture, pictureOfPackage},
    // Lights
    {TKE_Distant_Light, atLeast<kPoint>},
    {TKE_Local_Light, atLeast<kPoint>},
    {TKE_Spot_Light, atLeast<2 * kPoint + kByte>},
    {TKE_Area_Light, pointsAndMore},
    // Geometry
    {TKE_Infinite_Line, fixed<2 * kPoint>, "endless lines"},
    {TKE_Infinite_Ray, fixed<2 * kPoint>, "endless lines"},
    {TKE_PolyPolyline, atLeast<kShort>, "sets of polylines"},
    {TKE_Grid, fixed<kByte + 3 * kPoint + 2 * kLong>, "grids"},
    {TKE_PolyCylinder, pointsAndMore, "cylinders"},
    {TKE_Sphere, atLeast<kByte + kPoint + kFloat>, "spheres"},
    {TKE_NURBS_Surface, surface, "free-form surfaces"},
    {TKE_Repeat_Object, fixed<3 * kLong + 4 * kPoint>, "repeated objects"},
    {TKE_Reference, atLeast<kLong>, "repeated objects"},
    {TKE_External_Reference, atLeast<kShort>, "references to other files"},
};

struct PassedOver : BBaseOpcodeHandler {
  explicit PassedOver(const Layout& l) : layout(l) {}
  void read(HsfReader& in) override {
    layout.pass(in);
    // Reached only when pass doesn't raise, so a record that breaks off isn't reported as geometry
    // left out.
    in.leftOut = layout.leftOut;
  }
  // Refers into kLayouts, which lives as long as the program.
  const Layout& layout;
};

}  // namespace

HsfHandlers hsfPassingHandlers() {
  // The pointers start as null, and stay so for opcodes without a layout, such as those that
  // hsfDefaultHandlers serves with handlers of its own.
  HsfHandlers all;
  for (const Layout& layout : kLayouts) all[layout.opcode] = std::make_shared<PassedOver>(layout);
  return all;
}
