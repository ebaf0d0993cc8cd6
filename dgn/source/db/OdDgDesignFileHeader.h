// The settings of a design as a whole. Those that nothing here uses are reached by their place in
// the record.
#pragma once

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/io/OdDgRawRecord.h"
#include "dgn/source/tables/TextStyleData.h"

class OdDgDesignFileHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgDesignFileHeader, OdDgElement, 9, 0)
  OdDgDesignFileHeader();

  template <class T>
  T getValueAt(size_t offset) const {
    return record_.get<T>(offset);
  }
  template <class T>
  void setValueAt(size_t offset, T value) {
    prepareWrite();
    record_.set(offset, value);
  }

  ODDG_RECORD_VALUE(uint32_t, ActiveLevelEntryId, record_, 192)
  ODDG_RECORD_VALUE(double, LineStyleScale, record_, 272)  // where a model has none
  TextStyleData getTextSettings() const;
  void setTextSettings(const TextStyleData& settings);
  ODDG_RECORD_VALUE(uint64_t, ActiveViewGroupHandle, record_, 552)
  ODDG_RECORD_VALUE(uint32_t, ActiveModelNumber, record_, 560)

  // The line style that new elements get, with four values of its own.
  struct LineStyleInfo {
    uint32_t entryId = 0;
    double values[4] = {};
  };
  LineStyleInfo getLineStyleInfo() const;
  void setLineStyleInfo(const LineStyleInfo& info);

  // --- the sun
  struct Angle {
    int16_t degrees;
    uint8_t minutes, seconds;
  };
  ODDG_RECORD_VALUE(Angle, SolarLatitude, record_, 5488)
  ODDG_RECORD_VALUE(Angle, SolarLongitude, record_, 5492)
  ODDG_RECORD_VALUE(uint8_t, SolarDay, record_, 5496)
  ODDG_RECORD_VALUE(uint8_t, SolarHour, record_, 5497)
  ODDG_RECORD_VALUE(uint8_t, SolarMinute, record_, 5498)
  int getSolarMonthIndex() const { return record_.get<uint8_t>(5499) & 15; }  // 0 to 11
  void setSolarMonthIndex(int month) {
    setValueAt(5499, uint8_t((record_.get<uint8_t>(5499) & 0xF0) | (month & 15)));
  }
  ODDG_RECORD_BIT(SolarPm, record_, 5496, 28)
  ODDG_RECORD_BIT(SolarDaylightSaving, record_, 5496, 29)
  ODDG_RECORD_VALUE(int32_t, SolarYear, record_, 5500)
  ODDG_RECORD_VALUE(double, SolarTimeZone, record_, 5504)
  ODDG_RECORD_POINT(SolarDirection, record_, 5512)  // towards the sun

  OdString getTextAt(size_t offset) const;  // 512 UTF-16 units at 720, 1744, 2776 and 3854
  void setTextAt(size_t offset, const OdString& text);
  OdString getBackgroundImageName() const;

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdDgRawRecord record_;
};
using OdDgDesignFileHeaderPtr = OdSmartPtr<OdDgDesignFileHeader>;
