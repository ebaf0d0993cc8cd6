/*
 * Reads and writes how one terrain feature is shown. On reading, the leading feature code picks
 * the settings class through startFeature and setSettingsType; the virtual fields of that class
 * then takes the rest, beginning with the symbology of the base class. A code that isn't known
 * leaves no settings, and its bytes are kept whole to be written back. The order of calls in each
 * fields method is the stored layout for both directions.
 */
#include "dgn/source/xattributes/OdDgTerrainGraphicsSettingsXAttribute.h"

#include <iterator>

#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgTerrainGraphicsSettingsXAttribute)

using Contour = OdDgTerrainContourFeatureSettings;
using Vertex = OdDgTerrainVertexFeatureSettings;

static constexpr uint16_t kTrianglesCode = 1001, kContourCode = 1002, kSourceFeatureCode = 1005;
// Indexed by Vertex::Kind, from kSourceVertices with 1013 to kFlowArrows with 1007, and searched
// the other way when reading. Both orders must stay in step.
static constexpr uint16_t kVertexCodes[] = {1013, 1004, 1008, 1009, 1007};  // by kind

void OdDgTerrainGraphicsSettings::fields(OdDgFiler& f) {
  f.u32(levelEntryId_);
  f.u32(color_);
  f.u32(lineStyle_);
  f.u32(lineWeight_);
  f.real(transparency_);
  uint32_t shown = displayFlag_;
  f.u32(shown);
  // Only exactly 1 counts as shown; any other word is written back as 0.
  displayFlag_ = shown == 1;
}

uint16_t OdDgTerrainTrianglesSettings::getFeatureCode() const { return kTrianglesCode; }

void OdDgTerrainTrianglesSettings::fields(OdDgFiler& f) {
  OdDgTerrainGraphicsSettings::fields(f);
  f.constant<uint16_t>(6);
  f.constant<uint16_t>(1);
  f.u32(triangleWord_);
  f.constant<uint16_t>(1);
}

uint16_t OdDgTerrainSourceFeatureSettings::getFeatureCode() const { return kSourceFeatureCode; }

void OdDgTerrainSourceFeatureSettings::fields(OdDgFiler& f) {
  OdDgTerrainGraphicsSettings::fields(f);
  f.constant<uint16_t>(0xFFFF);
  f.i16(kind_);
}

// --- contours

// Of the smoothing factors from 1 on.
static constexpr uint32_t kFactorCodes[] = {0x053FF000, 0x05400000, 0x05400800, 0x05401000,
                                            0x05401400, 0x05401800, 0x05401C00, 0x05402000,
                                            0x05402200, 0x05402400};

static void smoothingFactorField(OdDgFiler& f, uint32_t& factor) {
  // Only these bits tell the codes apart, and they differ for all ten. On reading, 0x05401400
  // gives 0x1400, the fifth entry, so the factor is 5. A code that matches none leaves the factor
  // as it was.
  constexpr uint32_t kTelling = 0xFE00;
  // Needs a factor from 1 to 10, which the setter and the loop below ensure.
  uint32_t code = kFactorCodes[factor - 1];
  f.u32(code);
  for (uint32_t i = 0; i < std::size(kFactorCodes); ++i)
    if ((kFactorCodes[i] & kTelling) == (code & kTelling)) factor = i + 1;
}

void Contour::setSmoothingFactor(uint32_t factor) {
  if (factor < 1 || factor > std::size(kFactorCodes)) throw OdError(eOutOfRange);
  smoothingFactor_ = factor;
}

uint16_t Contour::getFeatureCode() const { return kContourCode; }

void Contour::fields(OdDgFiler& f) {
  OdDgTerrainGraphicsSettings::fields(f);
  f.constant<uint16_t>(4);
  f.u8(isMajor_);
  f.real(interval_);
  f.u8(smoothingType_);
  f.constant(0.0);
  smoothingFactorField(f, smoothingFactor_);
  f.constant<uint16_t>(0);
  f.constant<uint8_t>(0);
  f.u8(textFlag_);
  f.constant<uint32_t>(0);
  f.real(textInterval_);
  f.constant<uint8_t>(0);
  // Stored as a hundredth, so 1 is written as 0.01. It is taken back on reading only, so that
  // writing can't change the member by rounding.
  double hundreds = value3_ / 100;
  f.real(hundreds);
  if (f.reading()) value3_ = hundreds * 100;
  f.u32(textStyle_);
  f.u8(flag3_);
  f.real(value4_);
  f.u32(depression_.color);
  f.u32(depression_.lineStyle);
  f.u32(depression_.lineWeight);
  f.u32(precision_);
}

// --- points

uint16_t Vertex::getFeatureCode() const {
  // A kind beyond the table gives 0, and the XAttribute then writes its unknown_ bytes instead of
  // these settings.
  return kind_ < std::size(kVertexCodes) ? kVertexCodes[kind_] : 0;
}

// One text stands for the character or the cell, as the mode behind it tells.
void Vertex::symbolFields(OdDgFiler& f) {
  // The text is stored before the mode that gives it its meaning. It therefore goes through a
  // local and reaches the cell name or the character only once the mode has been read. On reading,
  // what the old mode puts in here is replaced.
  OdString symbol;
  if (displayMode_ == kCell) symbol = cellName_;
  if (displayMode_ == kCharacter && character_) symbol = QChar(character_);
  // The two vertex kinds store the scale before the text, the others behind it.
  const bool scaleFirst = kind_ <= kTriangleVertices;
  if (scaleFirst) f.vector3d(scale_);
  f.terminatedText(symbol);
  if (!scaleFirst) f.vector3d(scale_);
  f.u32(displayMode_);
  if (displayMode_ == kCell) cellName_ = symbol;
  if (displayMode_ == kCharacter) character_ = *symbol.utf16();
}

void Vertex::fields(OdDgFiler& f) {
  OdDgTerrainGraphicsSettings::fields(f);
  f.constant<uint16_t>(1);
  // Flow arrows end with the symbol.
  if (kind_ == kFlowArrows) return symbolFields(f);
  const bool isVertex = kind_ <= kTriangleVertices;
  if (isVertex) f.constant<uint8_t>(1);
  f.u8(textFlag_);
  symbolFields(f);
  if (kind_ == kLowPoints) f.real(threshold_);
  // The text style comes before the prefix for low and high points, but behind the suffix for the
  // vertex kinds.
  if (!isVertex) f.u32(textStyle_);
  f.terminatedText(prefix_);
  f.terminatedText(suffix_);
  if (isVertex) f.u32(textStyle_);
  f.constant(OdGePoint3d());
  f.constant<uint16_t>(0);
}

// --- the XAttribute

void OdDgTerrainGraphicsSettingsXAttribute::setSettingsType(uint32_t type) {
  // The same type keeps its settings object, and with it the values set so far.
  if (type == type_) return;
  type_ = type;
  unknown_.clear();
  settings_ = nullptr;
  if (type == kTriangles) settings_ = std::make_shared<OdDgTerrainTrianglesSettings>();
  if (type == kVertexFeature) settings_ = std::make_shared<Vertex>();
  if (type == kContour) settings_ = std::make_shared<Contour>();
  if (type == kSourceFeature) settings_ = std::make_shared<OdDgTerrainSourceFeatureSettings>();
}

void OdDgTerrainGraphicsSettingsXAttribute::startFeature(uint16_t code) {
  // Going through kNone drops the old settings; otherwise a second read of the same type would
  // start from the values of the first.
  setSettingsType(kNone);
  if (code == kTrianglesCode) setSettingsType(kTriangles);
  if (code == kContourCode) setSettingsType(kContour);
  if (code == kSourceFeatureCode) setSettingsType(kSourceFeature);
  for (uint32_t kind = 0; kind < std::size(kVertexCodes); ++kind) {
    if (code != kVertexCodes[kind]) continue;
    setSettingsType(kVertexFeature);
    // The cast holds because the line above has just made a Vertex. The place in the table is the
    // kind.
    static_cast<Vertex&>(*settings_).setVertexKind(kind);
  }
}

void OdDgTerrainGraphicsSettingsXAttribute::fields(OdDgFiler& f) {
  // Only looks at the code; the bytes are taken below, as the first constant or with the rest.
  if (f.reading()) startFeature(f.in().slice(0, 2).u16());
  if (!settings_ || !settings_->getFeatureCode()) return f.rest(unknown_);
  f.constant(settings_->getFeatureCode());
  f.constant<uint16_t>(30);
  f.constant<uint16_t>(2);
  settings_->fields(f);
}

void OdDgTerrainGraphicsSettingsXAttribute::references(OdDgReferenceVisitor& v) {
  if (!settings_) return;
  v.level(settings_->levelEntryId_);
  v.color(settings_->color_);
  v.lineStyle(settings_->lineStyle_);
}
