// Tags: values with a name that hang on elements, and the sets that define them.
#pragma once

#include <variant>

#include "dgn/source/v7reader/records/AssocPointData.h"
#include "dgn/source/v7reader/records/CRecHeader.h"

// A value of one of five types. Asking for another type than it has raises eIllegalEntityType;
// setting a value sets the type.
class IsffTagValue {
 public:
  enum Type { kString = 1, kShort, kLong, kDouble, kBinary };  // others: no value

 protected:
  template <class T>
  const T& get(Type type) const {
    if (type_ != type) throw OdError(eIllegalEntityType);
    return std::get<T>(value_);
  }
  template <class T>
  void set(Type type, const T& v) {
    type_ = uint16_t(type);
    value_ = v;
  }
  // The fields of the value, once the type is known. Sets and tags differ in how they store two of
  // the types.
  void valueLayout(CIsffStream& s, bool isTag, uint64_t binarySize);
  uint16_t type_ = 0;

 private:
  std::variant<std::monostate, OdString, int16_t, int32_t, double, OdBinaryData> value_;
};

// One tag of a set; its value is the default. Bytes have none.
class TagDefinition : public IsffTagValue {
 public:
  int getType() const { return type_; }
  const OdString& getStringDefault() const { return get<OdString>(kString); }
  int16_t getShortDefault() const { return get<int16_t>(kShort); }
  int32_t getLongDefault() const { return get<int32_t>(kLong); }
  double getDoubleDefault() const { return get<double>(kDouble); }
  const OdBinaryData& getBinaryDefault() const { return get<OdBinaryData>(kBinary); }
  void setStringDefault(const OdString& v) { set(kString, v); }
  void setShortDefault(int16_t v) { set(kShort, v); }
  void setLongDefault(int32_t v) { set(kLong, v); }
  void setDoubleDefault(double v) { set(kDouble, v); }
  void setBinaryDefault(const OdBinaryData& v) { set(kBinary, v); }

  ISFF_VALUE(OdString, name_, getName, setName)
  ISFF_VALUE(uint16_t, id_, getId, setId)
  ISFF_VALUE(OdString, prompt_, getPrompt, setPrompt)

 private:
  friend class CIsffTagSet;
  void layout(CIsffStream& s);
  std::array<uint8_t, 5> reserved_{};
  OdString name_;
  uint16_t id_ = 0;
  OdString prompt_;
};

// Type 66 level 24.
class CIsffTagSet : public CDispHeader {
 public:
  explicit CIsffTagSet(uint16_t header) : CDispHeader(header) {}
  ISFF_VALUE(OdString, name_, getName, setName)
  // Of a set with a definition that is cut off or of unknown type only those before it.
  ISFF_LIST(TagDefinition, definitions_, getDefinitionCount, setDefinitionCount, getDefinition,
            setDefinition)

 protected:
  void layout(CIsffStream& s) override;

  OdString name_;
  OdArray<TagDefinition> definitions_;

 private:
  std::array<uint16_t, 4> words_{1, 0x0F81};
  uint16_t word5_ = 3;
  OdString secondName_;
};

// Type 37.
class CIsffTag : public CDispHeader, public IsffTagValue {
 public:
  explicit CIsffTag(uint16_t header) : CDispHeader(header) {}

  int getValueType() const { return type_; }
  const OdString& getStringValue() const { return get<OdString>(kString); }
  int16_t getShortValue() const { return get<int16_t>(kShort); }
  int32_t getLongValue() const { return get<int32_t>(kLong); }
  double getDoubleValue() const { return get<double>(kDouble); }
  const OdBinaryData& getBinaryValue() const { return get<OdBinaryData>(kBinary); }
  void setStringValue(const OdString& v) { set(kString, v); }
  void setShortValue(int16_t v) { set(kShort, v); }
  void setLongValue(int32_t v) { set(kLong, v); }
  void setDoubleValue(double v) { set(kDouble, v); }
  void setBinaryValue(const OdBinaryData& v) { set(kBinary, v); }

  bool isVisible() const { return !(flags_ & 4); }
  void setVisible(bool on) { flags_ = uint8_t(on ? flags_ & ~4 : flags_ | 4); }
  void setAssocId(uint32_t id) override { leadingLong_ = id; }
  DG_TEXT_OPTIONS getTextAttributes() const;
  void setTextAttributes(const DG_TEXT_OPTIONS& options);

  ISFF_VALUE(uint32_t, leadingLong_, getLeadingLong, setLeadingLong)
  // The place on the tagged element, and how far the tag lies from it.
  ISFF_VALUE(AssocPointData, association_, getOriginAssociation, setOriginAssociation)
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)
  // The association id of the set.
  ISFF_VALUE(uint32_t, tagSetSignature_, getTagSetSignature, setTagSetSignature)
  ISFF_VALUE(uint16_t, tagId_, getTagId, setTagId)
  // The width and the height of a character.
  ISFF_VALUE(double, textLength_, getTextLength, setTextLength)
  ISFF_VALUE(double, textHeight_, getTextHeight, setTextHeight)
  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation)
  ISFF_VALUE(uint8_t, fontNumber_, getFontNumber, setFontNumber)
  ISFF_VALUE(uint8_t, justification_, getJustification, setJustification)

 protected:
  void layout(CIsffStream& s) override;

  uint32_t leadingLong_ = 0;
  AssocPointData association_;
  OdGePoint3d origin_;
  uint32_t tagSetSignature_ = 0;
  uint16_t tagId_ = 0;
  double textLength_ = 0;
  double textHeight_ = 0;
  IsffRotation rotation_;
  uint8_t fontNumber_ = 0;
  uint8_t justification_ = 0;

 private:
  DG_TEXT_OPTIONS textAttributes_;
  double slant_ = 0;  // radians, unlike that of the attributes
  uint16_t word_ = 3;
  uint8_t flags_ = 0x0B, byte_ = 0, binaryLength_ = 0, byte5_ = 0;
  uint16_t lengthWord_ = 0;
  std::array<uint16_t, 3> reserved_{};
  std::array<uint8_t, 12> angleRest_{};
  std::array<uint16_t, 6> reserved2_{};
  std::array<uint16_t, 2> reserved3_{};
};
