// What a display style keeps beside its XML, under the same XAttribute id: which elements it is
// for, the colours that stand for values, and where the light comes from.
#pragma once

#include <string>

#include "dgn/source/elements/OdDgValueList.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

// Kinds of elements, by the codes of OdDgHandlerNames.h.
class OdDgDisplayStyleTypeFilterXAttribute : public OdDgZippedXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleTypeFilterXAttribute, OdDgZippedXAttribute, 0x58EA1000)
  ODDG_PLAIN(uint16_t, HeaderValue, headerValue_)
  ODDG_PLAIN(uint32_t, ModeBits, modeBits_)  // 0 to 3

  // A code is there once at most, and places beyond the end hold -1 and can't be changed. Codes
  // without a name aren't stored.
  size_t getHandlerCodeCount() const { return codes_.size(); }
  int getHandlerCode(size_t index) const { return index < codes_.size() ? codes_[index] : -1; }
  void setHandlerCode(size_t index, int code);
  void addHandlerCode(int code);
  void removeHandlerCode(size_t index) { codes_.removeAt(index); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  bool holds(int code) const;
  void readNames(OdByteReader& in);
  uint16_t headerValue_ = 2056;
  uint32_t modeBits_ = 0;
  OdDgValueList<int> codes_;
  std::vector<std::string> otherNames_;  // carried
};

class OdDgDisplayStyleLegendXAttribute : public OdDgZippedXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleLegendXAttribute, OdDgZippedXAttribute, 0x58EA1001)
  struct Entry {
    double value = 0;
    uint32_t color = 0;
    bool visible = true;
  };
  // Places beyond the end hold a visible black entry and can't be changed.
  ODDG_PLAIN_LIST(Entry, PrimaryEntry, primaryEntries_)
  ODDG_PLAIN_LIST(Entry, SecondaryEntry, secondaryEntries_)
  ODDG_PLAIN(double, FirstValue, firstValue_)
  ODDG_PLAIN(double, SecondValue, secondValue_)
  ODDG_PLAIN(double, ThirdValue, thirdValue_)
  ODDG_PLAIN(uint32_t, Record6Value, record6Value_)
  ODDG_PLAIN(uint16_t, Record7Value, record7Value_)

  // Schemes 0 to 4 replace the primary entries with their own; a higher one counts as -1, none.
  int getColorScheme() const { return colorScheme_; }
  void setColorScheme(int scheme);

  // One setting, seen with three states or with two.
  int getModeState() const;
  void setModeState(int state) { put(modeWord_, 0, 2, state == 0 ? 2 : state == 1); }
  bool getModeFlag() const { return getModeState() == 1; }
  void setModeFlag(bool on) { put(modeWord_, 0, 2, on); }

#define ODDG_LEGEND_BIT(Name, word, bit)             \
  bool get##Name() const { return word >> bit & 1; } \
  void set##Name(bool on) { put(word, bit, 1, on); }
  ODDG_LEGEND_BIT(WordABit15, wordA_, 15)
  ODDG_LEGEND_BIT(WordABit16, wordA_, 16)
  ODDG_LEGEND_BIT(WordABit19, wordA_, 19)
  ODDG_LEGEND_BIT(WordBBit8, wordB_, 8)
  ODDG_LEGEND_BIT(WordBBit9, wordB_, 9)
#undef ODDG_LEGEND_BIT
  bool getWordABit0Clear() const { return !(wordA_ & 1); }
  void setWordABit0Clear(bool clear) { put(wordA_, 0, 1, !clear); }
  int getWordAField2To4() const { return wordA_ >> 2 & 7; }
  void setWordAField2To4(int value) { put(wordA_, 2, 3, value); }
  int getWordABits17And18() const { return wordA_ >> 17 & 1 ? 1 : wordA_ >> 17 & 2; }  // 0 to 2
  void setWordABits17And18(int state) { put(wordA_, 17, 2, state == 1 || state == 2 ? state : 0); }

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static void put(uint32_t& word, int first, int bits, int value);
  bool record(OdDgFiler& f, uint32_t tag, size_t entry);
  void readRecords(OdByteReader& in);
  void writeRecords(OdDgFiler& f);

  OdDgValueList<Entry> primaryEntries_, secondaryEntries_;
  double firstValue_ = 0, secondValue_ = 0, thirdValue_ = 0;
  uint32_t record6Value_ = 0x3F3F3F;
  uint16_t record7Value_ = 0;
  uint32_t modeWord_ = 0, wordA_ = 0, wordB_ = 0;
  int16_t colorScheme_ = 0;
  uint32_t carried_[3] = {};
  std::vector<uint8_t> otherRecords_;  // carried
};

// In degrees.
class OdDgDisplayStyleAzimuthAltitudeXAttribute : public OdDgZippedXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleAzimuthAltitudeXAttribute, OdDgZippedXAttribute, 0x58EA1003)
  ODDG_PLAIN(double, Azimuth, azimuth_)
  ODDG_PLAIN(double, Altitude, altitude_)

 protected:
  void fields(OdDgFiler& f) override {
    f.real(azimuth_);
    f.real(altitude_);
  }

 private:
  double azimuth_ = 315, altitude_ = 45;
};
