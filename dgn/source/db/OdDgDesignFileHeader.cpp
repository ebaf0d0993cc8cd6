#include "dgn/source/db/OdDgDesignFileHeader.h"

ODRX_DEFINE(OdDgDesignFileHeader)

namespace {
constexpr size_t kRecordSize = 10312, kTextSettings = 312, kTextSettingsSize = 192,
                 kTextUnits = 512;
constexpr size_t kLineStyle = 220, kLineStyleValues = 240;
}  // namespace

OdDgDesignFileHeader::OdDgDesignFileHeader() : record_(kRecordSize) {
  header_.set(CDGDispHeader::kControl, true);
  record_.setAll<uint32_t>({{0, 8},
                            {16, 0x30200600},
                            {192, kDgDefaultLevel},
                            {204, 2},
                            {208, 0xFFFFFFFF},
                            {704, 1},
                            {5080, 5},
                            {5084, 7},
                            {5496, 0x66000A01},
                            {5500, 2001},
                            {5724, 2000},
                            {5900, 5}});
  record_.setAll<uint16_t>({{12, 70},       {14, 1040},  {212, 2048}, {508, 1},       {572, 2},
                            {574, 2},       {582, 5},    {584, 256},  {586, 1},       {5240, 6},
                            {5242, 3},      {5244, 4},   {5246, 2},   {5248, 2},      {5254, 1},
                            {5480, 0x3955}, {5484, 512}, {5488, 39},  {5492, 0xFFB5}, {5722, 7}});
  record_.setAll<uint8_t>({{5251, 3}, {5252, 1}, {5253, 1}, {5490, 56}, {5494, 9}});
  record_.setAll<double>(
      {{24, 1000},    {40, 1},       {48, 10000},   {64, 1},       {72, 1},       {80, 1},
       {88, 1},       {96, 1},       {152, -1866},  {160, -1886},  {168, 100000}, {176, 100000},
       {184, 100000}, {2768, 1},     {3800, 1},     {3808, 45},    {3816, -45},   {3824, 1000},
       {3832, 10000}, {5024, 1000},  {5032, 2000},  {5088, 90},    {5104, 10000}, {5112, 10000},
       {5120, 10},    {5128, 10000}, {5136, 10000}, {5152, 10000}, {5160, 10000}, {5176, 30},
       {5184, 10000}, {5192, 10000}, {5200, 10000}, {5208, 10000}, {5216, 10000}, {5224, 90},
       {5232, 10000}, {5280, 1},     {5312, 1},     {5344, 1},     {5504, -5},    {5528, 1},
       {5552, 1},     {5560, 1},     {5568, 1},     {5576, 1},     {5584, 1},     {5592, 1},
       {5600, 1},     {5608, 1},     {5616, 0.3},   {5624, 1},     {5632, 1},     {5640, 1},
       {5648, 1},     {5664, 0.75},  {5680, 1},     {5688, 1},     {5696, 1},     {5704, 0.02},
       {5712, 0.5}});
  TextStyleData text;
  text.fontEntryId = 3;
  text.width = text.height = text.lineSpacing = 5000;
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
  TextStyleData(settings).fields(f);
  std::copy(out.bytes.begin(), out.bytes.end(), record_.bytes.begin() + kTextSettings);
}

OdDgDesignFileHeader::LineStyleInfo OdDgDesignFileHeader::getLineStyleInfo() const {
  LineStyleInfo info;
  info.entryId = record_.get<uint32_t>(kLineStyle);
  for (size_t i = 0; i < 4; ++i) info.values[i] = record_.get<double>(kLineStyleValues + 8 * i);
  return info;
}

void OdDgDesignFileHeader::setLineStyleInfo(const LineStyleInfo& info) {
  setValueAt(kLineStyle, info.entryId);
  for (size_t i = 0; i < 4; ++i) record_.set(kLineStyleValues + 8 * i, info.values[i]);
}

OdString OdDgDesignFileHeader::getTextAt(size_t offset) const {
  OdString text;
  OdDgFiler(OdByteReader(record_.bytes).slice(offset, 2 * kTextUnits)).text(text, kTextUnits);
  return text;
}

void OdDgDesignFileHeader::setTextAt(size_t offset, const OdString& text) {
  prepareWrite();
  for (int i = 0; i < int(kTextUnits); ++i)
    record_.set(offset + 2 * size_t(i), uint16_t(i < text.size() ? text[i].unicode() : 0));
}

OdString OdDgDesignFileHeader::getBackgroundImageName() const {
  const auto* bytes = reinterpret_cast<const char*>(record_.bytes.data()) + 6160;
  return OdString::fromLocal8Bit(bytes, int(strnlen(bytes, 256)));
}
