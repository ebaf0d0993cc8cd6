// Stands for an attached image among the elements of a model: it has a level and symbology, and
// draws the attachment that names it.
#pragma once

#include "dgn/source/elements/OdDgGraphicsElement.h"
#include "dgn/source/io/OdDgRawRecord.h"

class OdDgRasterFrame : public OdDgGraphicsElement {
  ODDG_ELEMENT(OdDgRasterFrame, OdDgGraphicsElement, OdDgType::kRasterFrame, 0)
  OdDgRasterFrame();
  // −1 to 1.
  double getContrast() const { return record_.get<int8_t>(kContrast) / 127.0; }
  void setContrast(double value) { setFraction(kContrast, value); }
  double getBrightness() const { return record_.get<int8_t>(kBrightness) / 127.0; }
  void setBrightness(double value) { setFraction(kBrightness, value); }
  OdDgElementId getRasterReferenceId() const;  // the attachment; null when none names the frame

  std::optional<OdGePoint3d> referencePoint() const override;  // that of the image
  bool worldDrawOwn(OdGiWorldDraw&) const override { return false; }
  void viewportDrawOwn(OdGiViewportDraw& draw) const override;
  OdResult getGeomExtentsOwn(OdGeExtents3d& extents) const override;
  OdResult getGeomExtentsInPlaneOwn(OdDgElementId view, OdGeExtents3d& extents) const override;

 protected:
  void fields(OdDgFiler& f) override { f.bytes(record_.bytes.data(), record_.bytes.size()); }
  OdResult transformByOwn(const OdGeMatrix3d&) override { return eOk; }  // the attachment moves
  void scaleOwn(double factor) override;

 private:
  enum Place : size_t { kMatrix = 16, kFirstValue = 160, kContrast = 232, kBrightness = 233 };
  void setFraction(Place at, double value);
  mutable OdDgElementId attachment_;  // that was found last
  OdDgRawRecord record_{920};
};
using OdDgRasterFramePtr = OdSmartPtr<OdDgRasterFrame>;
