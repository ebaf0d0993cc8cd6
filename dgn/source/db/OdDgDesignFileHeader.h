// The settings of a design as a whole.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/OdDgRawRecord.h"
#include "dgn/source/tables/TextStyleData.h"

// The line style that new elements get, with four values of its own.
struct OdDgLineStyleInfo {
  // Stored at 220; the values follow from 240 on, 8 bytes each, and end at 272, where the line
  // style scale begins.
  uint32_t entryId = 0;
  double values[4] = {};
};

// The accessors keep nothing of their own: whatever is set through one of them is seen by each
// other one that covers the same bytes. The places are those of the saved record, so changing one
// changes how existing files are read.
class OdDgDesignFileHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgDesignFileHeader, OdDgElement, OdDgType::kDesignFileHeader, 0)
  OdDgDesignFileHeader();
  bool isOneOfItsKind() const override { return true; }

  // A new header has kDgDefaultLevel here.
  ODDG_RECORD_VALUE(uint32_t, ActiveLevelEntryId, record_, 192)
  ODDG_RECORD_VALUE(double, LineStyleScale, record_, 272)  // where a model has none
  TextStyleData getTextSettings() const;
  void setTextSettings(const TextStyleData& settings);
  ODDG_RECORD_VALUE(uint64_t, ActiveViewGroupHandle, record_, 552)
  ODDG_RECORD_VALUE(uint32_t, ActiveModelNumber, record_, 560)
  ODDG_RECORD_POINT(DesignPoint1, record_, 144)
  ODDG_RECORD_POINT(DesignPoint2, record_, 168)

  OdDgLineStyleInfo getLineStyleInfo() const;
  void setLineStyleInfo(const OdDgLineStyleInfo& info);

  // --- lights
  ODDG_RECORD_BIT(AmbientLight, record_, 5480, 0)
  ODDG_RECORD_BIT(SolarLight, record_, 5480, 1)
  ODDG_RECORD_BIT(SolarShadow, record_, 5480, 7)
  ODDG_RECORD_BIT(SolarDirectionGiven, record_, 5480, 12)  // else it follows from place and time
  ODDG_RECORD_VALUE(uint16_t, SolarShadowResolution, record_, 5484)
  struct Light {
    // Four doubles, 32 bytes, in the order of the record. getLight() reads them one by one while
    // setLight() writes the struct in one piece, so another order or a further member would make
    // the two disagree.
    double red, green, blue, intensity;
  };
  // The three groups at 5560, 5592 and 5624 lie 32 bytes apart, each ending where the next begins.
  Light getSolarColor() const { return getLight(5560); }
  void setSolarColor(const Light& light) { setLight(5560, light); }
  Light getAmbientColor() const { return getLight(5592); }
  void setAmbientColor(const Light& light) { setLight(5592, light); }
  Light getValuesAt5624() const { return getLight(5624); }
  void setValuesAt5624(const Light& light) { setLight(5624, light); }

  // --- the sun
  struct Angle {
    // Only the degrees carry a sign: the longitude of a new header is -75 degrees and 9 minutes.
    // The struct has to stay 4 bytes long, as it lies in the record like this.
    int16_t degrees;
    uint8_t minutes, seconds;
  };
  // Starts as 39 degrees and 56 minutes, from the values that the constructor puts at 5488 and
  // 5490.
  ODDG_RECORD_VALUE(Angle, SolarLatitude, record_, 5488)
  ODDG_RECORD_VALUE(Angle, SolarLongitude, record_, 5492)
  ODDG_RECORD_VALUE(uint8_t, SolarDay, record_, 5496)
  ODDG_RECORD_VALUE(uint8_t, SolarHour, record_, 5497)
  ODDG_RECORD_VALUE(uint8_t, SolarMinute, record_, 5498)
  int getSolarMonthIndex() const { return record_.get<uint8_t>(5499) & 15; }  // 0 to 11
  void setSolarMonthIndex(int month);
  // Bits 28 and 29 of the word are bits 4 and 5 of the byte at 5499, just above the four bits of
  // the month.
  ODDG_RECORD_BIT(SolarPm, record_, 5496, 28)
  ODDG_RECORD_BIT(SolarDaylightSaving, record_, 5496, 29)
  ODDG_RECORD_VALUE(int32_t, SolarYear, record_, 5500)
  ODDG_RECORD_VALUE(double, SolarTimeZone, record_, 5504)
  ODDG_RECORD_POINT(SolarDirection, record_, 5512)  // towards the sun

  // --- settings that nothing here uses, by their place in the record
#define FIELD(Type, place, value) ODDG_RECORD_VALUE(Type, ValueAt##place, record_, place)
#include "dgn/source/db/OdDgDesignFileHeader.def"
#undef FIELD
  ODDG_RECORD_VALUE(uint32_t, ValueAt5496, record_, 5496)  // the sun's day and time as one word
  ODDG_RECORD_POINT(PointAt5536, record_, 5536)
  ODDG_RECORD_POINT(PointAt5680, record_, 5680)
  uint16_t getValueAt704() const { return record_.get<uint16_t>(704); }
  void setValueAt704(uint16_t value);
  int getValueAt9692() const;  // 0 for more than 20
  // Stores the value as it is, even one above 20, which the getter then answers as 0.
  void setValueAt9692(uint16_t value);
  bool getFlagAt710() const { return record_.bit(710, 0); }
  void setFlagAt710(bool on) { setBit(710, 0, on); }
  // Set in a new header, whose byte at 5499 is 0x66.
  bool getFlagAt5496Bit30() const { return record_.bit(5496, 30); }
  void setFlagAt5496Bit30(bool on) { setBit(5496, 30, on); }
  // Takes 1024 bytes and so ends at 1744, where the next text starts.
  OdString getTextAt720() const { return getText(720); }
  void setTextAt720(const OdString& text) { setText(720, text); }
  OdString getTextAt1744() const { return getText(1744); }
  void setTextAt1744(const OdString& text) { setText(1744, text); }
  OdString getTextAt2776() const { return getText(2776); }
  void setTextAt2776(const OdString& text) { setText(2776, text); }
  OdString getTextAt3854() const { return getText(3854); }
  void setTextAt3854(const OdString& text) { setText(3854, text); }
  // The same bytes as TextAt3854: setting either one changes both.
  OdString getTextAt3854B() const { return getText(3854); }
  void setTextAt3854B(const OdString& text) { setText(3854, text); }
  // Unlike the texts above, this is held as single bytes in the default code page.
  OdString getBackgroundImageName() const;
  void setBackgroundImageName(const OdString& name);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  Light getLight(size_t at) const;
  void setLight(size_t at, const Light& light);
  // The number may go beyond 7 and then counts on into the following bytes, as 30 does at 5496.
  void setBit(size_t at, int number, bool on);
  OdString getText(size_t at) const;
  void setText(size_t at, const OdString& text);  // cut at 512 units
  // The constructor gives it its full 10312 bytes, which the accessors and fields() count on.
  OdDgRawRecord record_;
};
using OdDgDesignFileHeaderPtr = OdSmartPtr<OdDgDesignFileHeader>;
