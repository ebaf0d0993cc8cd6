// An image file that is shown in a model. What is known of it lies in its components; those that a
// file lacks are made when something in them is changed.
#pragma once

#include "dgn/source/raster/OdDgRasterAttachmentComponent.h"
#include "dgn/source/raster/RasterImageHolder.h"

class OdDgView;
class OdGeArea;

class OdDgRasterAttachmentHeader : public OdDgElement {
  ODDG_ELEMENT(OdDgRasterAttachmentHeader, OdDgElement, OdDgType::kRasterAttachment, 0)
  OdDgRasterAttachmentHeader() { makeComplex(); }

  // --- the file. Where the first name leads to none, the alternate one is tried.
  OdString getFileName() const { return getStringLinkage(kFileName); }
  void setFileName(const OdString& name) { setText(kFileName, name); }
  OdString getAlternateFileName() const { return getStringLinkage(kAlternateFileName); }
  void setAlternateFileName(const OdString& name) { setText(kAlternateFileName, name); }
  OdString getAttachmentName() const { return getStringLinkage(kAttachmentName); }
  void setAttachmentName(const OdString& name) { setText(kAttachmentName, name); }
  OdString getDescription() const { return getStringLinkage(kDescription); }
  void setDescription(const OdString& text) { setText(kDescription, text); }
  OdGiRasterImagePtr getImage() const;                         // null when there is no such picture
  void getImageSize(uint32_t& width, uint32_t& height) const;  // unchanged without a picture

  // --- where it lies: a corner, and the steps from one pixel to the next in a row and from row to
  // row
  void getOrientation(OdGePoint3d& origin, OdGeVector3d& u, OdGeVector3d& v) const;
  void setOrientation(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v);
  OdGePoint2d getExtent() const { return geo()->getExtent(); }
  void setExtent(const OdGePoint2d& extent) { editGeo()->setExtent(extent); }

  // --- how it is shown
  int getRenderPlane() const;  // 1 below the design, 3 above
  void setRenderPlane(int plane) { editRender()->setRenderPlane(plane); }
  bool getViewFlag(int view) const { return render()->getViewFlag(view - 1); }  // 1 to 8
  void setViewFlag(int view, bool on) { editRender()->setViewFlag(view - 1, on); }
  bool isShownIn(const OdDgView& view) const;
#define ODDG_OF_RENDER(Type, Name)                         \
  Type get##Name() const { return render()->get##Name(); } \
  void set##Name(Type value) { editRender()->set##Name(value); }
  ODDG_OF_RENDER(int32_t, DisplayPriority)
  ODDG_OF_RENDER(bool, TransparentBackground)
  ODDG_OF_RENDER(bool, TransformedFlag)
  ODDG_OF_RENDER(bool, ClipFlag)
  ODDG_OF_RENDER(bool, Flag22)
  ODDG_OF_RENDER(bool, InvertFlag)
  ODDG_OF_RENDER(double, RenderScalar1)
  ODDG_OF_RENDER(double, RenderScalar2)
#undef ODDG_OF_RENDER
  OdSmartPtr<OdDgRasterAttachmentComponentRender> render() const;  // all of it, to read
  OdSmartPtr<OdDgRasterAttachmentComponentRender> editRender();

  // --- what of it is shown
  int getClipBoundaryCount() const { return int(clips(false).size()); }
  int getMaskCount() const { return int(clips(true).size()); }
  bool getClipBoundary(int index, OdGePoint2dArray& points) const;  // false past the end
  bool getMaskBoundary(int index, OdGePoint2dArray& points) const;
  // The last boundary's part of an image of a size, in pixels from its upper left corner.
  OdGeArea getClippedArea(int width, int height) const;

  // --- the frame, a graphic element that stands for the attachment: it draws it
  OdDgElementId getRasterFrameId() const;
  void setRasterFrameId(OdDgElementId frame);
  bool isFrame(const OdDgElement& element) const;
  void drawImage(OdGiViewportDraw& draw, bool facesViewer) const;
  // The view may be null.
  OdGeExtents3d getImageExtents(OdDgElementId view, bool facesViewer) const;

  uint32_t setAttributesOwn(OdGiSubEntityTraits& traits) const override;
  bool worldDrawOwn(OdGiWorldDraw&) const override { return false; }
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult onErase(bool erasing) override;

 protected:
  void fields(OdDgFiler& f) override;
  OdResult transformByOwn(const OdGeMatrix3d& m) override;
  void scaleOwn(double factor) override;

 private:
  enum Text { kDescription = 2, kFileName = 3, kAttachmentName = 4, kAlternateFileName = 31 };
  void setText(Text id, const OdString& text);
  void displayChanges();  // before each change
  template <class T>
  OdSmartPtr<T> find(OdDgOpenMode mode) const;
  OdSmartPtr<OdDgRasterAttachmentComponentGeo> geo() const;
  OdSmartPtr<OdDgRasterAttachmentComponentGeo> editGeo();
  std::vector<OdSmartPtr<OdDgRasterAttachmentComponentClip>> clips(bool masks) const;
  OdGePoint2dArray getImageBoundary(int width, int height) const;

  // What old files tell here alone; files with components have a copy of it.
  uint16_t version_ = 2, word_ = 0;
  uint32_t reserved_[2] = {};
  int32_t scalarA_ = 0, scalarB_ = 0, pair_[2] = {1, 1};
  OdGePoint3d origin_;
  OdGePoint2d extent_{0.01, 0.01};
  double renderScalars_[2] = {1, 1};
  uint32_t renderFlags_ = 0, extra_ = 0;  // of version 0

  mutable RasterImageHolder image_;
};
using OdDgRasterAttachmentHeaderPtr = OdSmartPtr<OdDgRasterAttachmentHeader>;
