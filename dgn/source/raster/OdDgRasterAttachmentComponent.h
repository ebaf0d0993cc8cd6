// What an attached image consists of, beside its header: where it lies, how it is shown, what of it
// is cut off, and tables for its colours.
#pragma once

#include <array>

#include "dgn/source/elements/OdDgAccessors.h"
#include "dgn/source/elements/OdDgElement.h"

class OdDgRasterAttachmentComponent : public OdDgElement {
  ODRX_DECLARE(OdDgRasterAttachmentComponent, OdDgElement)
  int getElementType() const override { return OdDgType::kRasterAttachmentComponent; }
  uint16_t getKind() const { return kind_; }  // as the file has it; see getElementSubType()

 protected:
  OdDgRasterAttachmentComponent(uint16_t kind, uint16_t version);
  void fields(OdDgFiler& f) override;

 private:
  uint16_t kind_, version_;
  uint32_t reserved_ = 0;
};

class OdDgRasterAttachmentComponentGeo : public OdDgRasterAttachmentComponent {
  ODDG_ELEMENT(OdDgRasterAttachmentComponentGeo, OdDgRasterAttachmentComponent,
               OdDgType::kRasterAttachmentComponent, 7)
  OdDgRasterAttachmentComponentGeo() : OdDgRasterAttachmentComponent(7, 2) {}
  ODDG_VALUE(OdGePoint3d, Origin, origin_)  // the corner that u and v start from
  ODDG_VALUE(OdGeVector3d, U, u_)           // one pixel along a row
  ODDG_VALUE(OdGeVector3d, V, v_)           // from row to row
  ODDG_VALUE(OdGePoint2d, Extent, extent_)  // width and height of the whole image
  ODDG_VALUE(double, ScalarA, scalarA_)     // these mean nothing to us
  ODDG_VALUE(double, ScalarB, scalarB_)
  ODDG_VALUE(OdGePoint2d, Pair, pair_)

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;

 private:
  OdGePoint3d origin_;
  OdGeVector3d u_{0.01, 0, 0}, v_{0, 0.01, 0};
  OdGePoint2d extent_, pair_{1, 1};
  double scalarA_ = 0, scalarB_ = 0;
  uint8_t carried_[24] = {};
};

// Colours are 0x00BBGGRR.
class OdDgRasterAttachmentComponentRender : public OdDgRasterAttachmentComponent {
  ODDG_ELEMENT(OdDgRasterAttachmentComponentRender, OdDgRasterAttachmentComponent,
               OdDgType::kRasterAttachmentComponent, 8)
  OdDgRasterAttachmentComponentRender() : OdDgRasterAttachmentComponent(8, 2) {}

#define ODDG_RENDER_FLAG(Name, number)               \
  bool get##Name() const { return getFlag(number); } \
  void set##Name(bool on) { setFlag(number, on); }
  ODDG_RENDER_FLAG(TransparentBackground, 18)
  ODDG_RENDER_FLAG(TransformedFlag, 20)
  ODDG_RENDER_FLAG(ClipFlag, 21)
  ODDG_RENDER_FLAG(Flag22, 22)
  ODDG_RENDER_FLAG(InvertFlag, 23)
#undef ODDG_RENDER_FLAG
  // Whether it is seen in a view, 0 to 7; in others it isn't.
  bool getViewFlag(int view) const { return view >= 0 && view < 8 && getFlag(31 - view); }
  void setViewFlag(int view, bool on) {
    if (view >= 0 && view < 8) setFlag(31 - view, on);
  }
  int getRenderPlane() const { return int(flags_ >> 14 & 3); }  // 1 below the design, 3 above
  void setRenderPlane(int plane);
  ODDG_VALUE(uint32_t, Flags, flags_)  // all of them

  ODDG_VALUE(uint8_t, RenderByteA, byteA_)
  ODDG_VALUE(uint8_t, RenderByteB, byteB_)
  ODDG_VALUE(uint8_t, RenderByteC, byteC_)
  ODDG_VALUE(uint32_t, Color1, colors_[0])
  ODDG_VALUE(uint32_t, ForegroundColor, colors_[1])  // both of images with two colours
  ODDG_VALUE(uint32_t, BackgroundColor, colors_[2])
  ODDG_VALUE(uint32_t, Color4, colors_[3])
  ODDG_VALUE(int32_t, DisplayPriority, displayPriority_)
  ODDG_VALUE(double, RenderScalar1, scalars_[0])
  ODDG_VALUE(double, RenderScalar2, scalars_[1])

 protected:
  void fields(OdDgFiler& f) override;

 private:
  bool getFlag(int number) const { return flags_ >> number & 1; }
  void setFlag(int number, bool on);

  uint32_t flags_ = 0xFF400000;
  uint8_t byteA_ = 255, byteB_ = 255, byteC_ = 255, byteD_ = 0;
  uint32_t colors_[4] = {0xFFFFFF, 0xFFFFFF, 0, 0xFFFFFF};
  int32_t displayPriority_ = 0;
  double scalars_[4] = {1, 1, 0, 0};
};

// A polygon in pixels, from the lower left corner: what is shown of the image, or an area that is
// cut out of it.
class OdDgRasterAttachmentComponentClip : public OdDgRasterAttachmentComponent {
  ODDG_ELEMENT(OdDgRasterAttachmentComponentClip, OdDgRasterAttachmentComponent,
               OdDgType::kRasterAttachmentComponent, 4)
  OdDgRasterAttachmentComponentClip() : OdDgRasterAttachmentComponent(4, 1) {}
  bool isMask() const { return flags_ & 1; }
  void setMask(bool on);
  const OdGePoint2dArray& getPoints() const { return points_; }
  void setPoints(const OdGePoint2dArray& points);  // eInvalidInput for more than 65535

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint16_t flags_ = 0;
  uint32_t reserved_ = 0;
  OdGePoint2dArray points_;
};

// How far one looks through the pixels of some colours: 1 is wholly. Files keep it in 255ths.
class OdDgRasterAttachmentComponentTransparency : public OdDgRasterAttachmentComponent {
  ODDG_ELEMENT(OdDgRasterAttachmentComponentTransparency, OdDgRasterAttachmentComponent,
               OdDgType::kRasterAttachmentComponent, 9)
  OdDgRasterAttachmentComponentTransparency() : OdDgRasterAttachmentComponent(9, 2) {}
  struct Entry {
    uint8_t colorIndex = 0;
    double transparency = 0;
  };
  using Entries = std::array<Entry, 256>;
  ODDG_VALUE(Entries, Entries, entries_)
  ODDG_VALUE(uint32_t, EntryCount, count_)  // that are in use

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried_ = 0, count_ = 0;
  Entries entries_;
};

class OdDgRasterAttachmentComponentRGBTransparency : public OdDgRasterAttachmentComponent {
  ODDG_ELEMENT(OdDgRasterAttachmentComponentRGBTransparency, OdDgRasterAttachmentComponent,
               OdDgType::kRasterAttachmentComponent, 10)
  OdDgRasterAttachmentComponentRGBTransparency() : OdDgRasterAttachmentComponent(10, 2) {}
  struct Entry {
    uint32_t firstColor = 0, secondColor = 0;  // 0x00BBGGRR
    double transparency = 0;
  };
  using Entries = std::array<Entry, 32>;
  ODDG_VALUE(Entries, Entries, entries_)
  ODDG_VALUE(uint32_t, EntryCount, count_)

 protected:
  void fields(OdDgFiler& f) override;

 private:
  uint32_t carried_ = 0, count_ = 0;
  Entries entries_;
};

// Whose content is carried as it is.
class OdDgRasterAttachmentComponentData : public OdDgRasterAttachmentComponent {
  ODRX_DECLARE(OdDgRasterAttachmentComponentData, OdDgRasterAttachmentComponent)
  const std::vector<uint8_t>& getData() const { return data_; }

 protected:
  explicit OdDgRasterAttachmentComponentData(uint16_t kind)
      : OdDgRasterAttachmentComponent(kind, 0) {}
  void fields(OdDgFiler& f) override;

 private:
  std::vector<uint8_t> data_;
};

// Name and kind.
#define EACH_RASTER_DATA(DO) \
  DO(Binary, 1)              \
  DO(Continuous, 2)          \
  DO(RGB, 3)                 \
  DO(ColorTable, 5)          \
  DO(Mask, 11)

#define ODDG_RASTER_DATA(Name, Kind)                                                     \
  class OdDgRasterAttachmentComponent##Name : public OdDgRasterAttachmentComponentData { \
    ODDG_ELEMENT(OdDgRasterAttachmentComponent##Name, OdDgRasterAttachmentComponentData, \
                 OdDgType::kRasterAttachmentComponent, Kind)                             \
    OdDgRasterAttachmentComponent##Name() : OdDgRasterAttachmentComponentData(Kind) {}   \
  };
EACH_RASTER_DATA(ODDG_RASTER_DATA)
#undef ODDG_RASTER_DATA
