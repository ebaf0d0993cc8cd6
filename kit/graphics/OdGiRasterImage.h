// Pictures that drawings show. What a program needs to place one is known without reading its
// pixels.
#pragma once

#include <optional>
#include <vector>

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdRxModule.h"

class OdGiRasterImage : public OdRxObject {
  ODRX_DECLARE(OdGiRasterImage, OdRxObject)
  OdGiRasterImage(const OdString& fileName, int width, int height)
      : fileName_(fileName), width_(width), height_(height) {}
  const OdString& fileName() const { return fileName_; }
  int pixelWidth() const { return width_; }
  int pixelHeight() const { return height_; }
  // 0x00BBGGRR; empty for pictures whose pixels tell their colour themselves. The first call may
  // read the whole file.
  const std::vector<uint32_t>& palette() const;

 protected:
  mutable std::optional<std::vector<uint32_t>> palette_;

 private:
  OdString fileName_;
  int width_, height_;
};
using OdGiRasterImagePtr = OdSmartPtr<OdGiRasterImage>;

// A picture of two colours, shown in two others.
class OdGiBitonalRasterTransformer : public OdGiRasterImage {
  ODRX_DECLARE(OdGiBitonalRasterTransformer, OdGiRasterImage)
  OdGiBitonalRasterTransformer(const OdGiRasterImage& original, uint32_t first, uint32_t second)
      : OdGiRasterImage(original.fileName(), original.pixelWidth(), original.pixelHeight()) {
    palette_ = {first, second};
  }
};

// How a picture is shown.
struct OdGiImageDisplay {
  OdGePoint2dArray boundary;   // in pixels from the upper left corner; empty: all of it
  bool isTransparent = false;  // the background of a picture of two colours isn't drawn
  double brightness = 50, contrast = 50, fade = 0;
};

// The module "RxRasterServices".
class OdRxRasterServices : public OdRxModule {
  ODRX_DECLARE(OdRxRasterServices, OdRxModule)
  void initApp() override { OdRxClass::registerClass<OdRxRasterServices>("OdRxRasterServices"); }
  virtual OdGiRasterImagePtr loadRasterImage(const OdString& path) const;  // null for no picture
};
