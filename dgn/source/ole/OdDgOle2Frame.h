// The document of another program, embedded in a design. It is a cell whose origin is the middle of
// the frame: a linkage holds its settings, a shape among its elements is the frame, and further
// components hold the document.
#pragma once

#include "dgn/source/cells/OdDgCellHeader.h"
#include "kit/graphics/OdOleItemHandler.h"

class OdDgOleLinkage;

class OdDgOle2Frame : public OdDgCellHeader {
  ODRX_DECLARE(OdDgOle2Frame, OdDgCellHeader)
  // --- settings
  uint32_t getFrameKind() const;
  void setFrameKind(uint32_t kind);
  uint32_t getHandlerDisplayMode() const;  // see OdOleItemHandler
  void setHandlerDisplayMode(uint32_t mode);
  enum ScreenAlignment : int {
    kAlignWorld = 0,           // it lies in the model
    kAlignScreenCentered = 1,  // it faces the viewer
    kAlignScreenBox = 2        // and fills the upright box that is seen around its frame
  };
  ScreenAlignment getScreenAlignment() const;
  void setScreenAlignment(ScreenAlignment alignment);
  // The size that the document tells for itself. Files keep whole hundredths of a millimetre, and
  // at least one; negative values are ignored.
  double getObjectWidth() const;
  void setObjectWidth(double width);
  double getObjectHeight() const;
  void setObjectHeight(double height);
#define ODDG_OLE_FLAG(bit)                              \
  bool getOleFlag##bit() const { return getFlag(bit); } \
  void setOleFlag##bit(bool on) { setFlag(bit, on); }
  ODDG_OLE_FLAG(0)
  ODDG_OLE_FLAG(1)
  ODDG_OLE_FLAG(2)
  ODDG_OLE_FLAG(7)
#undef ODDG_OLE_FLAG

  // --- the document
  uint32_t getOleDataSize() const;
  void getOleData(OdStreamBuf& into) const;
  void setOleData(uint32_t size, OdStreamBuf& from);  // eEndOfFile when that has fewer bytes
  OdOleItemHandlerPtr getItemHandler() const;         // null without a document
  OdOleItemHandlerPtr getItemHandlerForWrite();
  void setOleDataChanged(bool changed);  // through the handler: it is stored with the next writing

  // --- the frame. Its lower left corner stays when it is turned or gets another size.
  OdGePoint3d getFrameCorner() const;
  void setFrameCorner(const OdGePoint3d& corner);
  double getFrameAngle() const;  // about Z
  void setFrameAngle(double angle);
  OdGeQuaternion getFrameRotation() const;
  void setFrameRotation(const OdGeQuaternion& rotation);
  double getWidthScale() const;  // of the frame to the object
  double getHeightScale() const;
  void setScales(double widthScale, double heightScale);
  void setOrigin(const OdGePoint3d& middle) override;  // the frame moves along

  bool worldDrawOwn(OdGiWorldDraw& draw) const override;
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;  // the outline alone
  OdResult explodeOwn(std::vector<OdDgElementPtr>&) const override { return eCannotExplodeEntity; }
  OdDgElementPtr convertTo(bool is3d) const override;
  void copyFrom(const OdRxObject* source) override;

 protected:
  void fields(OdDgFiler& f) override;
  void scaleOwn(double factor) override;
  void onOwnerChanged(OdDgElement& owner) override;
  void prepareRecordOwn(OdDgFiler::Kind kind) override;
  void attachedDataLoaded() override { handler_ = nullptr; }

 private:
  struct Rectangle {
    OdGePoint3d corner;
    OdGeVector3d x, y;  // of length 1
    double width = 1, height = 1;
    OdGeVector3d u() const { return x * width; }
    OdGeVector3d v() const { return y * height; }
  };
  Rectangle rectangle() const;
  void addMissingShape();
  OdSmartPtr<const OdDgOleLinkage> settings() const;
  void changeSettings(const std::function<void(OdDgOleLinkage&)>& change);
  bool getFlag(int bit) const;
  void setFlag(int bit, bool on);
  void setObjectSize(void (OdDgOleLinkage::*set)(const uint32_t&), double size);
  void storeDocument();

  double unitsFactor_ = 1;  // the linkage's units in one of the element's
  mutable OdOleItemHandlerPtr handler_;
  bool isDocumentChanged_ = false;
};
using OdDgOle2FramePtr = OdSmartPtr<OdDgOle2Frame>;

class OdDgOle2Frame2d : public OdDgOle2Frame {
  ODDG_ELEMENT(OdDgOle2Frame2d, OdDgOle2Frame, OdDgType::kCell, OdDgKind::kOleFrame2d)
};

class OdDgOle2Frame3d : public OdDgOle2Frame {
  ODDG_ELEMENT(OdDgOle2Frame3d, OdDgOle2Frame, OdDgType::kCell, OdDgKind::kOleFrame3d)
  OdDgOle2Frame3d() { set3dElement(true); }
};

template <>
inline OdDgOle2FramePtr odNewInForm<OdDgOle2Frame>(bool is3d) {
  if (is3d) return OdDgOle2Frame3d::createObject();
  return OdDgOle2Frame2d::createObject();
}
