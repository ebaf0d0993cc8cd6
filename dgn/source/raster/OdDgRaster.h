// Pictures that are stored in the design: a header that places the picture, and components that
// hold a run of its pixels each.
#pragma once

#include "dgn/source/elements/OdDgTwoForms.h"
#include "kit/graphics/OdGiImageInMemory.h"

// What header and components both tell. The header's values count.
class OdDgRaster : public OdDgGraphicsElement {
  ODRX_DECLARE(OdDgRaster, OdDgGraphicsElement)
  enum Format { kBits = 1, kBytes = 2, kRunLengths = 9 };  // others are carried and not drawn

  ODDG_BIT(OriginRight, flags_, 0x1)     // the picture lies to the left of its origin
  ODDG_BIT(OriginLower, flags_, 0x2)     // and above it
  ODDG_BIT(HorizontalData, flags_, 0x4)  // pixels follow one another in lines, not in columns
  ODDG_BIT(FlagBit8, flags_, 0x100)
  ODDG_BIT(Transparent, flags_, 0x200)
  ODDG_BIT(Positive, flags_, 0x400)
  int getFormat() const { return (flags_ & kFormatMask) >> kFormatShift; }
  void setFormat(int format);
  // Colour indexes plus 1; 0 stands for index 255.
  ODDG_VALUE(uint8_t, ForegroundColor, foreground_)
  ODDG_VALUE(uint8_t, BackgroundColor, background_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  static constexpr int kFormatShift = 3, kFormatMask = 0x1F << kFormatShift;
  uint16_t flags_ = 0, carried_ = 0;
  uint8_t background_ = 0, foreground_ = 0;
};

class OdDgRasterComponent : public OdDgRaster {
  ODDG_ELEMENT(OdDgRasterComponent, OdDgRaster, OdDgType::kRasterComponent, 0)
  OdDgRasterComponent() { is3dAsOwner_ = true; }
  ODDG_VALUE(uint16_t, OffsetX, offsetX_)  // of its first pixel
  ODDG_VALUE(uint16_t, OffsetY, offsetY_)
  ODDG_VALUE(uint16_t, NumberOfPixels, pixelCount_)

  // In the header's format. Files fill an odd number of bytes up with a zero.
  const std::vector<uint8_t>& data() const { return data_; }
  uint32_t getDataSize() const { return uint32_t(data_.size()); }
  OdResult setDataSize(uint32_t size);  // 1 to 65535, else eInvalidInput
  // Both raise eInvalidInput for null. The first tells how many bytes it has copied.
  uint32_t getData(void* into, uint32_t capacity) const;
  void setData(const void* bytes, uint32_t size);

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint16_t offsetX_ = 0, offsetY_ = 0, pixelCount_ = 0;
  std::vector<uint8_t> data_;
};
using OdDgRasterComponentPtr = OdSmartPtr<OdDgRasterComponent>;

class OdDgRasterHeader : public OdDgRaster {
  ODRX_DECLARE(OdDgRasterHeader, OdDgRaster)
  OdDgRasterHeader() { makeComplex(); }
  ODDG_VALUE(uint16_t, Width, width_)  // in pixels
  ODDG_VALUE(uint16_t, Height, height_)
  ODDG_VALUE(double, Scale, pixelSize_)  // the size of a pixel
  ODDG_VALUE(OdGePoint3d, Origin, origin_)
  ODDG_VALUE(OdGePoint3dArray, Vertices, vertices_)  // around what is shown of it; none: all
  void addComponent(OdDgRasterComponent* component);

  // The components' bytes in the order of their places, each filled up to a multiple of
  // `alignment`. eOutOfMemory for a buffer that is too small, with the total told all the same.
  uint32_t getTotalDataSize(uint32_t alignment = 1) const;
  OdResult gatherRasterData(void* buffer, uint32_t size, uint32_t* total,
                            uint32_t alignment = 1) const;

  // Null for an unknown format, and, with a warning, for a size that its bytes don't bear out.
  // Pictures of two colours are white (0) and black (1), and only they are inverted.
  OdGiImageInMemoryPtr getPicture(bool invert) const;

  std::optional<OdGePoint3d> referencePoint() const override { return getOrigin(); }
  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void onChildClosed(OdDgElement& child) override { pictureMadeFrom_.clear(); }

 private:
  uint16_t width_ = 0, height_ = 0, thirdWord_ = 0;
  double resolution_ = 0, pixelSize_ = 0;
  OdGePoint3d origin_;
  uint32_t vertexWord_ = 0;  // carried, as the third word is
  OdGePoint3dArray vertices_;
  // The picture is kept for as long as all that it was made from stays.
  mutable OdGiImageInMemoryPtr picture_;
  mutable std::vector<int> pictureMadeFrom_;
};
ODDG_2D_AND_3D(OdDgRasterHeader, OdDgType::kRasterHeader)
