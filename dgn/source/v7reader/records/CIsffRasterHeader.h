// Raster images, inside the design and attached.
#pragma once

#include "dgn/source/v7reader/records/CIsffRecordsList.h"

constexpr int isffRasterFormat(uint16_t flagWord) { return flagWord >> 3 & 31; }

// Type 87; its components are CIsffRasterData.
class CIsffRasterHeader : public CDispHeader {
 public:
  explicit CIsffRasterHeader(uint16_t header) : CDispHeader(header) {}
  CIsffRecordsList* getComponents() override { return &components_; }

  // Bits 0, 1, 2 and 9: origin right, origin lower, horizontal data, transparent; 3 to 7: the
  // format.
  ISFF_VALUE(uint16_t, flagWord_, getFlagWord, setFlagWord)
  ISFF_VALUE(uint8_t, foreground_, getForeground, setForeground)
  ISFF_VALUE(uint8_t, background_, getBackground, setBackground)
  ISFF_VALUE(uint16_t, width_, getWidth, setWidth)  // in pixels
  ISFF_VALUE(uint16_t, height_, getHeight, setHeight)
  ISFF_VALUE(double, scale_, getScale, setScale)
  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)
  ISFF_LIST(OdGePoint3d, points_, getPointCount, setPointCount, getPoint, setPoint)

 protected:
  void layout(CIsffStream& s) override;
  void readComponents(CIsffInStream& s) override;

  uint16_t flagWord_ = 0;
  uint8_t foreground_ = 0;
  uint8_t background_ = 0;
  uint16_t width_ = 0;
  uint16_t height_ = 0;
  double scale_ = 0;
  OdGePoint3d origin_;
  OdArray<OdGePoint3d> points_;

 private:
  uint32_t reserved_ = 0;
  double double1_ = 0;
  CIsffRecordsList components_;
};

// Type 88.
class CIsffRasterData : public CDispHeader {
 public:
  explicit CIsffRasterData(uint16_t header) : CDispHeader(header) {}

  // As in the header. The data are kept of three formats: a bit or a byte for each pixel, and runs.
  ISFF_VALUE(uint16_t, flagWord_, getFlagWord, setFlagWord)
  ISFF_VALUE(uint8_t, foreground_, getForeground, setForeground)
  ISFF_VALUE(uint8_t, background_, getBackground, setBackground)
  ISFF_VALUE(uint16_t, offsetX_, getOffsetX, setOffsetX)
  ISFF_VALUE(uint16_t, offsetY_, getOffsetY, setOffsetY)
  ISFF_VALUE(uint16_t, dataLength_, getDataLength, setDataLength)  // in pixels

  const OdBinaryData& getData() const { return data_; }
  void setData(const OdBinaryData& data);  // fills up to a whole word

 protected:
  void layout(CIsffStream& s) override;

  uint16_t flagWord_ = 0;
  uint8_t foreground_ = 0;
  uint8_t background_ = 0;
  uint16_t offsetX_ = 0;
  uint16_t offsetY_ = 0;
  uint16_t dataLength_ = 0;

 private:
  uint64_t dataSize(uint64_t bytesLeft) const;
  OdBinaryData data_;
};

// An attached image (type 90), or one of the components that follow it: those have the complex bit.
class CIsffRasterReference : public CDispHeader {
 public:
  // A new reference has one component, and 144 bytes of attribute data.
  explicit CIsffRasterReference(uint16_t header);
  CIsffRecordsList* getComponents() override { return isComponent() ? nullptr : &components_; }
  bool isComponent() const { return header_ & kIsffComplex; }

  ISFF_VALUE(OdGePoint3d, origin_, getOrigin, setOrigin)
  ISFF_VALUE(double, extent1_, getExtent1, setExtent1)
  ISFF_VALUE(double, extent2_, getExtent2, setExtent2)
  ISFF_VALUE(OdString, fileName_, getFileName, setFileName)
  ISFF_VALUE(OdString, logicalName_, getLogicalName, setLogicalName)
  ISFF_VALUE(OdString, description_, getDescription, setDescription)
  ISFF_VALUE(double, value1_, getValue1, setValue1)
  ISFF_VALUE(double, value2_, getValue2, setValue2)
  ISFF_VALUE(uint8_t, byte2_, getByte2, setByte2)
  // Bits 15 down to 8: shown in views 1 to 8.
  ISFF_VALUE(uint16_t, flagWord_, getFlagWord, setFlagWord)

  uint8_t getByte3() const { return byte3_; }  // a colour index
  void setByte3(uint8_t color);                // of the last component as well

  // What the last component says; a component, or a reference without any, speaks for itself.
#define ISFF_OF_COMPONENT(Type, field, getter, setter) \
  Type getter() const { return component().field; }    \
  void setter(Type value) { const_cast<Component&>(component()).field = value; }
  ISFF_OF_COMPONENT(uint8_t, kind, getKind, setKind)
  ISFF_OF_COMPONENT(uint32_t, long1, getComponentLong1, setComponentLong1)  // kind 1, and the next
  ISFF_OF_COMPONENT(uint32_t, long2, getComponentLong2, setComponentLong2)
  ISFF_OF_COMPONENT(uint8_t, byte, getComponentByte, setComponentByte)
  ISFF_OF_COMPONENT(uint32_t, long3, getComponentLong3, setComponentLong3)  // kinds 2 and 3
  ISFF_OF_COMPONENT(uint8_t, byte2, getComponentByte2, setComponentByte2)
#undef ISFF_OF_COMPONENT
  // The low byte is a colour index, counted from 1.
  uint32_t getComponentColor() const { return getComponentLong2(); }
  void setComponentColor(uint8_t color) { setComponentLong2(0x80000000 | color); }

 protected:
  void layout(CIsffStream& s) override;
  void readComponents(CIsffInStream& s) override;

  OdGePoint3d origin_;
  double extent1_ = 0;
  double extent2_ = 0;
  OdString fileName_;
  OdString logicalName_;
  OdString description_;
  double value1_ = 1;
  double value2_ = 1;
  uint8_t byte2_ = 0;
  uint16_t flagWord_ = 0xFF1B;

 private:
  struct Component {
    uint8_t kind = 1;
    uint32_t long1 = 0x80000000, long2 = 0x80000000;
    uint8_t byte = 0;
    uint32_t long3 = 0x80000000;
    uint8_t byte2 = 0;
  };
  const Component& component() const;
  Component own_;
  uint8_t byte1_ = 1, byte3_ = 0;
  uint32_t reserved_ = 0;
  double reserved2_ = 0;
  CIsffRecordsList components_;
};
