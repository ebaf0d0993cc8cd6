// The forms that most XAttributes share: packed bytes, packed XML, one text. A concrete kind adds
// its handler id, and what it makes of the content.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"
#include "kit/graphics/OdCmColor.h"

class OdDgAttachedData;

// The fields of a kind lie in the unpacked bytes, which stay as they were read until a field
// changes.
class OdDgZippedXAttribute : public OdDgXAttribute {
  ODRX_DECLARE(OdDgZippedXAttribute, OdDgXAttribute)
  ODDG_PLAIN(std::vector<uint8_t>, Data, data_)  // unpacked
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;
  bool isModified() { return fieldBytes() != unchanged_; }  // since it was last read or written
  void setModified(bool modified) { unchanged_ = modified ? std::vector<uint8_t>() : fieldBytes(); }

 private:
  std::vector<uint8_t> fieldBytes();
  std::vector<uint8_t> data_, unchanged_;
};

class OdDgXmlXAttribute : public OdDgXAttribute {
  ODRX_DECLARE(OdDgXmlXAttribute, OdDgXAttribute)
  const OdString& getXmlString() const { return xml_; }
  virtual bool setXmlString(const OdString& xml);  // false when a kind refuses it
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;

 private:
  OdString xml_;
};

class OdDgProcessedXmlXAttribute : public OdDgXmlXAttribute {
  ODRX_DECLARE(OdDgProcessedXmlXAttribute, OdDgXmlXAttribute)
  OdDgXmlPropertyList getPropertyList() const { return readXmlPropertyList(getXmlString()); }
  void setPropertyList(const OdDgXmlPropertyList& list) {
    setXmlString(writeXmlPropertyList(list));
  }
};

class OdDgStringXAttribute : public OdDgXAttribute {
  ODRX_DECLARE(OdDgStringXAttribute, OdDgXAttribute)
  ODDG_PLAIN(OdString, String, string_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  OdString string_;
};

// The fields of a text, as they are.
class OdDgTextFieldXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTextFieldXAttribute, OdDgXAttribute, 0x57050000)
  ODDG_PLAIN(std::vector<uint8_t>, Data, data_)

 protected:
  void fields(OdDgFiler& f) override { f.rest(data_); }

 private:
  std::vector<uint8_t> data_;
};

// What an element is whose type serves for several things.
class OdDgExtendedElementTypeXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgExtendedElementTypeXAttribute, OdDgXAttribute, 0x56EC0000)
  static constexpr uint32_t kSchema = 0xEC340000;
  static constexpr uint32_t kDisplayStyles = 0x006F0000, kEnvironmentMaps = 0x58740001;
  OdDgExtendedElementTypeXAttribute() = default;
  // As elements mostly have it: number 1, with all bits of the data set.
  explicit OdDgExtendedElementTypeXAttribute(uint32_t type) : type_(type), data_(UINT32_MAX) {
    setXAttributeId(1);
  }
  ODDG_PLAIN(uint32_t, ElementHandlerId, type_)
  ODDG_PLAIN(uint32_t, ElementHandlerData, data_)

 protected:
  void fields(OdDgFiler& f) override {
    f.u32(type_);
    f.u32(data_);
  }

 private:
  uint32_t type_ = 0, data_ = 0;
};

// Gives one to an element that has none, and answers whether that was so.
bool odDgEnsureExtendedType(OdDgAttachedData& element, uint32_t type, uint32_t data = UINT32_MAX);

struct OdDgXmlColorEntry {
  OdString book, name;
  uint32_t color = 0;  // 0x00BBGGRR
};
// The entries of a document with that root that have a colour.
std::vector<OdDgXmlColorEntry> readXmlColorEntries(const OdString& xml, const char* root);
OdString writeXmlColorEntries(const std::vector<OdDgXmlColorEntry>& entries, const char* root);

// The colours of a design that its palette doesn't have.
class OdDgTrueColorXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgTrueColorXAttribute, OdDgXmlXAttribute, 0x57090000)
  bool setXmlString(const OdString& xml) override;  // false, and no change, without any colour
  std::vector<OdCmColor> getColors() const;
  void setColors(const std::vector<OdCmColor>& colors);
};
class OdDgMaterialXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgMaterialXAttribute, OdDgXmlXAttribute, 0x57080000)
};
class OdDgEnvironmentMapXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgEnvironmentMapXAttribute, OdDgXmlXAttribute, 0x58750001)
};
class OdDgLuxologySetupXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgLuxologySetupXAttribute, OdDgXmlXAttribute, 0x58750000)
};
// Files hold the settings of a display style under one handler id; what is read from them is always
// the second class.
class OdDgDisplayStyleXAttribute : public OdDgXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleXAttribute, OdDgXmlXAttribute, 0x58660000)
};
class OdDgDisplayStyleExtXAttribute : public OdDgProcessedXmlXAttribute {
  ODDG_XATTRIBUTE(OdDgDisplayStyleExtXAttribute, OdDgProcessedXmlXAttribute, 0x58660000)
};
class OdDgItemLibNameXAttribute : public OdDgStringXAttribute {
  ODDG_XATTRIBUTE(OdDgItemLibNameXAttribute, OdDgStringXAttribute, 0x56D2003D)
};
class OdDgItemLibVersionXAttribute : public OdDgStringXAttribute {
  ODDG_XATTRIBUTE(OdDgItemLibVersionXAttribute, OdDgStringXAttribute, 0x56D20050)
};
class OdDgItemLibProviderXAttribute : public OdDgStringXAttribute {
  ODDG_XATTRIBUTE(OdDgItemLibProviderXAttribute, OdDgStringXAttribute, 0x56D20054)
};
