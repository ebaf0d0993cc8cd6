/*
 * Keeps the settings of a design in one block of bytes and reads or writes each at a fixed place
 * in it. The constructor fills the block for a new design, and fields() moves it as a whole, so
 * bytes that no accessor names survive loading and saving. The setters defined here call
 * prepareWrite() before they touch the block, and a new one has to do the same.
 */
#include "dgn/source/db/OdDgDesignFileHeader.h"

ODRX_DEFINE(OdDgDesignFileHeader)

namespace {
constexpr size_t kRecordSize = 10312, kTextSettings = 312, kTextSettingsSize = 192,
                 kTextUnits = 512, kImageName = 6160;
constexpr int kImageNameSize = 256;
constexpr size_t kLineStyle = 220, kLineStyleValues = 240;
}  // namespace

OdDgDesignFileHeader::OdDgDesignFileHeader() : record_(kRecordSize) {
  header_.set(CDGDispHeader::kControl, true);
#define FIELD(Type, place, value) record_.set<Type>(place, value);
#include "dgn/source/db/OdDgDesignFileHeader.def"
#undef FIELD
  // The word at 5496 is the sun's day and time: 0x01 is day 1, 0x0A hour 10, 0x00 minute 0, and
  // 0x66 month index 6 with bits 29 and 30 set, so daylight saving is on and pm is off.
  record_.setAll<uint32_t>({{192, kDgDefaultLevel}, {704, 1}, {5496, 0x66000A01}, {5500, 2001}});
  // 0x3955 has bits 0 and 12 set but not 1 and 7: ambient light on, solar light and shadow off,
  // direction given. 0xFFB5 read as signed is -75, the degrees of the longitude.
  record_.setAll<uint16_t>(
      {{582, 5}, {5254, 1}, {5480, 0x3955}, {5484, 512}, {5488, 39}, {5492, 0xFFB5}});
  record_.setAll<uint8_t>({{5253, 1}, {5490, 56}, {5494, 9}});
  record_.setAll<double>(
      {{24, 1000}, {40, 1}, {48, 10000}, {5280, 1}, {5312, 1}, {5344, 1}, {5504, -5}});
  setDesignPoint1({0, -1866, -1886});
  setDesignPoint2({100000, 100000, 100000});
  setSolarDirection({0, 0, 1});
  setPointAt5536({0, 0, 1});
  setPointAt5680({1, 1, 1});
  setSolarColor({1, 1, 1, 1});
  setAmbientColor({1, 1, 1, 0.3});
  setValuesAt5624({1, 1, 1, 1});
  TextStyleData text;
  text.fontEntryId = 3;
  text.width = text.height = text.lineSpacing = 5000;
  text.textNodeShort = 255;
  text.textFlags = TextStyleData::kColorFlag;
  text.backgroundBorder = text.underline = text.overline = {0, 0, 0};
  setTextSettings(text);
}

void OdDgDesignFileHeader::fields(OdDgFiler& f) { f.bytes(record_.bytes, kRecordSize); }

TextStyleData OdDgDesignFileHeader::getTextSettings() const {
  TextStyleData data;
  OdDgFiler f(OdByteReader(record_.bytes).slice(kTextSettings, kTextSettingsSize));
  data.fields(f);
  return data;
}

void OdDgDesignFileHeader::setTextSettings(const TextStyleData& settings) {
  prepareWrite();
  OdByteWriter out;
  OdDgFiler f(out);
  // fields() serves both directions and may change its object, so it gets a copy of the const
  // argument.
  TextStyleData(settings).fields(f);
  std::copy(out.bytes.begin(), out.bytes.end(), record_.bytes.begin() + kTextSettings);
}

OdDgLineStyleInfo OdDgDesignFileHeader::getLineStyleInfo() const {
  OdDgLineStyleInfo info;
  info.entryId = record_.get<uint32_t>(kLineStyle);
  for (size_t i = 0; i < 4; ++i) info.values[i] = record_.get<double>(kLineStyleValues + 8 * i);
  return info;
}

void OdDgDesignFileHeader::setLineStyleInfo(const OdDgLineStyleInfo& info) {
  prepareWrite();
  record_.set(kLineStyle, info.entryId);
  for (size_t i = 0; i < 4; ++i) record_.set(kLineStyleValues + 8 * i, info.values[i]);
}

OdDgDesignFileHeader::Light OdDgDesignFileHeader::getLight(size_t at) const {
  auto value = [&](size_t i) { return record_.get<double>(at + 8 * i); };
  return {value(0), value(1), value(2), value(3)};
}

void OdDgDesignFileHeader::setLight(size_t at, const Light& light) {
  prepareWrite();
  record_.set(at, light);
}

void OdDgDesignFileHeader::setSolarMonthIndex(int month) {
  prepareWrite();
  // The upper half of this byte holds bits 28 to 31 of the word at 5496, pm and daylight saving
  // among them, and has to stay: month 0 turns 0x66 into 0x60.
  record_.set(5499, uint8_t((record_.get<uint8_t>(5499) & 0xF0) | (month & 15)));
}

void OdDgDesignFileHeader::setValueAt704(uint16_t value) {
  prepareWrite();
  // Writes 32 bits for a 16-bit value, which clears the two bytes behind it.
  record_.set<uint32_t>(704, value);
}

int OdDgDesignFileHeader::getValueAt9692() const {
  const int value = record_.get<uint16_t>(9692);
  return value <= 20 ? value : 0;
}

void OdDgDesignFileHeader::setValueAt9692(uint16_t value) {
  prepareWrite();
  record_.set(9692, value);
}

void OdDgDesignFileHeader::setBit(size_t at, int number, bool on) {
  prepareWrite();
  record_.setBit(at, number, on);
}

OdString OdDgDesignFileHeader::getText(size_t at) const {
  OdString text;
  OdDgFiler(OdByteReader(record_.bytes).slice(at, 2 * kTextUnits)).text(text, kTextUnits);
  return text;
}

void OdDgDesignFileHeader::setText(size_t at, const OdString& text) {
  prepareWrite();
  // Runs over all 512 units, so that zeros wipe out what a longer text left behind. A text that
  // fills the field gets no zero at its end.
  for (int i = 0; i < int(kTextUnits); ++i)
    record_.set(at + 2 * size_t(i), uint16_t(i < text.size() ? text[i].unicode() : 0));
}

OdString OdDgDesignFileHeader::getBackgroundImageName() const {
  const auto* bytes = reinterpret_cast<const char*>(record_.bytes.data()) + kImageName;
  // A name of the full 256 bytes has no zero behind it, so the search for its end has to stop
  // there.
  return odDecode(bytes, qsizetype(strnlen(bytes, kImageNameSize)), kCodePageDefault);
}

void OdDgDesignFileHeader::setBackgroundImageName(const OdString& name) {
  prepareWrite();
  // The cut comes after encoding because the field is measured in bytes, not in characters.
  const QByteArray bytes = odEncode(name, kCodePageDefault).left(kImageNameSize);
  uint8_t* to = record_.bytes.data() + kImageName;
  std::fill(std::copy(bytes.begin(), bytes.end(), to), to + kImageNameSize, 0);
}
