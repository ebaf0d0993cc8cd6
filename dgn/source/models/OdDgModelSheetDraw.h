// The frame of a sheet of paper, and the element that draws it. Every model whose type says that it
// is a sheet has one, whatever its class.
#pragma once

#include "dgn/source/elements/linkages/OdDgSheetModelLinkage.h"
#include "dgn/source/models/OdDgModel.h"

class OdDgSheetFrame {
 public:
  explicit OdDgSheetFrame(const OdDgModel& model);

  OdSmartPtr<OdDgSheetModelLinkage> sheet;  // in UORs; the usual sizes for those that are none
  double annotationScale = 1;

  // Four corners from the lower left one on, in the model's working units.
  OdGePoint3dArray boundary() const { return corners(true); }
  OdGePoint3dArray printArea() const { return corners(false); }
  bool hasVisiblePrintArea() const;

 private:
  OdGePoint3dArray corners(bool withMargins) const;
  double unit_;
};

// An extension of the model's class that draws the frame of sheets in its own way. It answers false
// for what is to be drawn as usual.
class OdDgModelSheetPE : public OdRxObject {
  ODRX_DECLARE(OdDgModelSheetPE, OdRxObject)
  virtual void beforeSheetFrame(const OdDgModel& sheet, OdGiWorldDraw& draw,
                                const OdGePoint3dArray& boundary) {}
  virtual bool drawSheetBorder(const OdDgModel& sheet, OdGiWorldDraw& draw,
                               const OdGePoint3dArray& boundary) {
    return false;
  }
  virtual bool drawPrintArea(const OdDgModel& sheet, OdGiWorldDraw& draw,
                             const OdGePoint3dArray& printArea) {
    return false;
  }
};

// Is in no file and has no id.
class OdDgModelSheetDraw : public OdDgElement {
  ODDG_ELEMENT(OdDgModelSheetDraw, OdDgElement, OdDgType::kCell, OdDgKind::kModelSheetDraw)
  ODDG_VALUE(OdDgElementId, ModelId, model_)
  bool worldDrawOwn(
      OdGiWorldDraw& draw) const override;  // eNotThatKindOfClass for what is no model

 private:
  OdDgElementId model_;
};
