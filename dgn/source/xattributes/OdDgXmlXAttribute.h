// The forms that most XAttributes share: packed bytes, packed XML, one text. A concrete kind adds
// its handler id, and what it makes of the content.
#pragma once

#include "dgn/source/xattributes/OdDgXAttribute.h"
#include "dgn/source/xattributes/OdDgXmlPropertyList.h"
#include "kit/graphics/OdCmColor.h"

// The fields of a kind lie in the unpacked bytes, which stay as they were read until a field
// changes.
class OdDgZippedXAttribute : public OdDgXAttribute {
  ODRX_DECLARE(OdDgZippedXAttribute, OdDgXAttribute)
  std::vector<uint8_t> data;  // unpacked
  void readData(OdByteReader payload, OdDgDatabase* database) override;
  void writeData(OdByteWriter& payload) override;
  bool isModified() { return fieldBytes() != unchanged_; }  // since it was last read or written

 private:
  std::vector<uint8_t> fieldBytes();
  std::vector<uint8_t> unchanged_;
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
  OdString string;

 protected:
  void fields(OdDgFiler& f) override;
};

// The fields of a text, as they are.
class OdDgTextFieldXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgTextFieldXAttribute, OdDgXAttribute, 0x57050000)
  std::vector<uint8_t> data;

 protected:
  void fields(OdDgFiler& f) override { f.rest(data); }
};

// What an element is whose type serves for several things.
class OdDgExtendedElementTypeXAttribute : public OdDgXAttribute {
  ODDG_XATTRIBUTE(OdDgExtendedElementTypeXAttribute, OdDgXAttribute, 0x56EC0000)
  static constexpr uint32_t kDisplayStyles = 0x006F0000, kEnvironmentMaps = 0x58740001;
  uint32_t elementType = 0, data = 0;

 protected:
  void fields(OdDgFiler& f) override {
    f.u32(elementType);
    f.u32(data);
  }
};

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
