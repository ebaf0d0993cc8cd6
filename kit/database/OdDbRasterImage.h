// Pictures in a drawing, and the areas that hide what lies behind them.
#pragma once

#include "kit/database/OdDbEntity.h"

// A file with a picture, shared by the images that show it; kept in the drawing's image dictionary.
class OdDbRasterImageDef : public OdDbObject {
  ODDB_DECLARE(OdDbRasterImageDef, OdDbObject)
  const OdString& sourceFileName() const { return fileName_; }
  void setSourceFileName(const OdString& name) { fileName_ = name; }
  const OdGePoint2d& size() const { return size_; }  // pixels
  void setSize(const OdGePoint2d& size) { size_ = size; }
  // Of one pixel, in the resolution's unit.
  const OdGePoint2d& pixelSize() const { return pixelSize_; }
  void setPixelSize(const OdGePoint2d& size) { pixelSize_ = size; }
  void setResolutionUnits(int units) { units_ = units; }
  bool isLoaded() const { return loaded_; }
  void setLoaded(bool loaded) { loaded_ = loaded; }

  // The dictionary "ACAD_IMAGE_DICT", made when missing.
  static OdDbObjectId createImageDictionary(OdDbDatabase* database);

  void fields(OdDbFields& f) override;

 private:
  OdString fileName_;
  OdGePoint2d size_, pixelSize_{1, 1};
  int units_ = 0;
  bool loaded_ = true;
};

// Tells the image's definition of the image; every image owns one.
class OdDbRasterImageDefReactor : public OdDbObject {
  ODDB_DECLARE(OdDbRasterImageDefReactor, OdDbObject)
  void fields(OdDbFields& f) override;

 private:
  OdDbObjectId image_;
};

class OdDbRasterVariables : public OdDbObject {
  ODDB_DECLARE(OdDbRasterVariables, OdDbObject)
  int imageFrame = 1, imageQuality = 1, units = 0;
  void fields(OdDbFields& f) override;
};

class OdDbImage : public OdDbEntity {
  ODRX_DECLARE(OdDbImage, OdDbEntity)
};

class OdDbRasterImage : public OdDbImage {
  ODDB_DECLARE(OdDbRasterImage, OdDbImage)
  enum DisplayOption { kShow = 1, kShowUnAligned = 2, kClip = 4, kTransparent = 8 };
  OdDbObjectId imageDefId() const { return definition_; }
  void setImageDefId(OdDbObjectId id);
  // u and v span the whole image.
  void getOrientation(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const;
  void setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v);
  OdGePoint2d imageSize() const { return size_; }  // pixels
  void setDisplayOpt(DisplayOption option, bool on) {
    display_ = on ? display_ | option : display_ & ~option;
  }
  // 0 to 100; eInvalidInput for others, which change nothing.
  int brightness() const { return brightness_; }
  OdResult setBrightness(int value) { return setPercent(brightness_, value); }
  int contrast() const { return contrast_; }
  OdResult setContrast(int value) { return setPercent(contrast_, value); }
  int fade() const { return fade_; }
  OdResult setFade(int value) { return setPercent(fade_, value); }
  // In pixels, from the upper left corner; two points are a rectangle's corners.
  const OdGePoint2dArray& clipBoundary() const { return clip_; }
  void setClipBoundary(const OdGePoint2dArray& boundary);
  bool isClipped() const { return clipping_; }
  OdGePoint3dArray getVertices() const;  // of what is shown of it, in the world

  OdGeVector3d normal() const override;
  void fields(OdDbFields& f) override;
  OdResult getGeomExtents(OdGeExtents3d& e) const override;
  OdResult transformBy(const OdGeMatrix3d& m) override;
  OdResult explode(std::vector<OdDbEntityPtr>& into) const override;  // its frame

 protected:
  void imageFields(OdDbFields& f, const char* marker);
  OdResult setPercent(int& to, int value);

 private:
  OdDbObjectId definition_, reactor_;
  OdGePoint3d origin_;
  OdGeVector3d u_{1, 0, 0}, v_{0, 1, 0};  // of one pixel, as files have them
  OdGePoint2d size_{1, 1};
  int display_ = kShow | kShowUnAligned | kClip, brightness_ = 50, contrast_ = 50, fade_ = 0;
  bool clipping_ = false, clipInverted_ = false;
  OdGePoint2dArray clip_;
};

// An area in the colour of the background, given by its clip boundary.
class OdDbWipeout : public OdDbRasterImage {
  ODDB_DECLARE(OdDbWipeout, OdDbRasterImage)
  void fields(OdDbFields& f) override { imageFields(f, "AcDbWipeout"); }
};

class OdDbWipeoutVariables : public OdDbObject {
  ODDB_DECLARE(OdDbWipeoutVariables, OdDbObject)
  int showFrame = 1;
  void fields(OdDbFields& f) override;
};
