// Tags: values with a name that hang on elements, and the sets that define them.
#pragma once

#include <variant>

#include "dgn/source/v7reader/records/AssocPointData.h"
#include "dgn/source/v7reader/records/CRecHeader.h"

// A value of one of five types. Asking for another type than it has raises eIllegalEntityType;
// setting a value sets the type.
class IsffTagValue {
 public:
  // 1 text, 2 and 3 whole numbers, 4 double, 5 bytes; others: no value.
  int getValueType() const { return type_; }
  const OdString& getStringValue() const { return get<1, OdString>(); }
  int16_t getShortValue() const { return get<2, int16_t>(); }
  int32_t getLongValue() const { return get<3, int32_t>(); }
  double getDoubleValue() const { return get<4, double>(); }
  const OdBinaryData& getBinaryValue() const { return get<5, OdBinaryData>(); }
  void setStringValue(const OdString& v) { set(1, v); }
  void setShortValue(int16_t v) { set(2, v); }
  void setLongValue(int32_t v) { set(3, v); }
  void setDoubleValue(double v) { set(4, v); }
  void setBinaryValue(const OdBinaryData& v) { set(5, v); }

 protected:
  // The fields of the value, once the type is known. Sets and tags differ in how they store two of
  // the types.
  void valueLayout(CIsffStream& s, bool isTag, uint64_t binarySize);
  uint16_t type_ = 0;

 private:
  template <int type, class T>
  const T& get() const {
    if (type_ != type) throw OdError(eIllegalEntityType);
    return std::get<T>(value_);
  }
  template <class T>
  void set(int type, const T& v) {
    type_ = uint16_t(type);
    value_ = v;
  }
  std::variant<std::monostate, OdString, int16_t, int32_t, double, OdBinaryData> value_;
};

// One tag of a set; its value is the default. Bytes have none.
class TagDefinition : public IsffTagValue {
 public:
  ISFF_VALUE(OdString, name_, getName, setName);
  ISFF_VALUE(uint16_t, id_, getId, setId) = 0;
  ISFF_VALUE(OdString, prompt_, getPrompt, setPrompt);

 private:
  friend class CIsffTagSet;
  void layout(CIsffStream& s);
  std::array<uint8_t, 5> reserved_{};
};

// Type 66 level 24.
class CIsffTagSet : public CDispHeader {
 public:
  explicit CIsffTagSet(uint16_t header) : CDispHeader(header) {}
  ISFF_VALUE(OdString, name_, getName, setName);
  // Of a set with a definition that is cut off or of unknown type only those before it.
  ISFF_LIST(TagDefinition, definitions_, getDefinitionCount, setDefinitionCount, getDefinition,
            setDefinition);

 protected:
  void layout(CIsffStream& s) override;

 private:
  std::array<uint16_t, 4> words_{1, 0x0F81};
  uint16_t word5_ = 3;
  OdString secondName_;
};

// Type 37.
class CIsffTag : public CDispHeader, public IsffTagValue {
 public:
  explicit CIsffTag(uint16_t header) : CDispHeader(header) {}

  bool isVisible() const { return !(flags_ & 4); }
  void setVisible(bool on) { flags_ = uint8_t(on ? flags_ & ~4 : flags_ | 4); }
  void setAssocId(uint32_t id) override { leadingLong_ = id; }
  DG_TEXT_OPTIONS getTextAttributes() const;
  void setTextAttributes(const DG_TEXT_OPTIONS& options);

  ISFF_VALUE(uint32_t, leadingLong_, getLeadingLong, setLeadingLong) = 0;
  // The place on the tagged element, and how far the tag lies from it.
  ISFF_VALUE(AssocPointData, association_, getOriginAssociation, setOriginAssociation);
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin);
  // The association id of the set.
  ISFF_VALUE(uint32_t, tagSetSignature_, getTagSetSignature, setTagSetSignature) = 0;
  ISFF_VALUE(uint16_t, tagId_, getTagId, setTagId) = 0;
  // The width and the height of a character.
  ISFF_VALUE(double, textLength_, getTextLength, setTextLength) = 0;
  ISFF_VALUE(double, textHeight_, getTextHeight, setTextHeight) = 0;
  ISFF_VALUE(IsffRotation, rotation_, getRotation, setRotation);
  ISFF_VALUE(uint8_t, fontNumber_, getFontNumber, setFontNumber) = 0;
  ISFF_VALUE(uint8_t, justification_, getJustification, setJustification) = 0;

 protected:
  void layout(CIsffStream& s) override;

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
