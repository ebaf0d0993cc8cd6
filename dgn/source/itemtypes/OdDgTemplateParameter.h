// A setting of an element template: typed values under a path of names, such as Levels/Level/Value.
#pragma once

#include "dgn/source/xattributes/OdDgBinXMLXAttribute.h"

class OdDgTemplateParameterColor {
 public:
  enum Kind : uint32_t { kFirstSpecial, kSecondSpecial, kIndexed, kRgb, kNamed };
  ODDG_PLAIN(uint32_t, Kind, kind_)
  ODDG_PLAIN(uint32_t, Index, color_.index)
  ODDG_PLAIN(uint32_t, RGB, color_.rgb)  // 0x00BBGGRR
  ODDG_PLAIN(uint32_t, FirstWord, color_.firstWord)
  ODDG_PLAIN(uint32_t, SecondWord, color_.secondWord)
  ODDG_PLAIN(OdString, Name, color_.name)
  ODDG_PLAIN(std::vector<uint8_t>, TrailingBytes, color_.trailingBytes)

 private:
  friend class OdDgTemplateParameterValue;
  uint32_t kind_ = kFirstSpecial;
  OdDgBECXMLColor color_;
};

// The type tells which member counts; setting a member doesn't change it.
class OdDgTemplateParameterValue {
 public:
  enum Type : uint32_t { kNone, kBool, kByte, kInt16, kDouble, kPoint, kColor, kString };
  ODDG_PLAIN(uint32_t, Type, type_)
  ODDG_PLAIN(bool, Bool, bool_)
  ODDG_PLAIN(uint8_t, Byte, byte_)
  ODDG_PLAIN(int16_t, Int16, int16_)
  ODDG_PLAIN(double, Double, double_)
  ODDG_PLAIN(OdGePoint3d, Point, point_)
  ODDG_PLAIN(OdDgTemplateParameterColor, Color, color_)
  ODDG_PLAIN(OdString, String, string_)

  // A variant of another kind has the type kNone, and comes back as it was.
  static OdDgTemplateParameterValue fromBECXMLVariant(const OdDgBECXMLVariant& variant);
  OdDgBECXMLVariant toBECXMLVariant() const;

 private:
  void takeColor(const OdDgBECXMLColor& color);
  OdDgBECXMLVariant colorVariant() const;
  uint32_t type_ = kNone;
  bool bool_ = false;
  uint8_t byte_ = 0;
  int16_t int16_ = 0;
  double double_ = 0;
  OdGePoint3d point_;
  OdDgTemplateParameterColor color_;
  OdString string_;
  OdDgBECXMLVariant other_;
};

// Places beyond the end hold an empty name or value.
class OdDgTemplateParameter {
 public:
  size_t getPathLength() const { return path_.size(); }
  OdString getPathName(size_t index) const { return path_.getAt(index); }
  void addPathName(const OdString& name) { path_.push_back(name); }
  size_t getValueCount() const { return values_.size(); }
  OdDgTemplateParameterValue getValue(size_t index) const { return values_.getAt(index); }
  void addValue(const OdDgTemplateParameterValue& value) { values_.push_back(value); }

 private:
  OdDgValueList<OdString> path_;
  OdDgValueList<OdDgTemplateParameterValue> values_;
};

// Behind those that are there. The values of one path make one parameter.
void readTemplateParameters(const OdDgBinXMLNode& root, std::vector<OdDgTemplateParameter>& into);
// eInvalidIndex for an empty path.
void writeTemplateParameters(const std::vector<OdDgTemplateParameter>& parameters,
                             OdDgBinXMLXAttribute& to);
