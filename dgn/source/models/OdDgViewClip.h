// The part of a model that a view shows, by its clip volume and its clip mask.
#pragma once

#include "dgn/source/elements/OdDgElement.h"

struct OdDgViewClip {
  enum Status {
    kNone = 0,  // neither is an element that is drawn
    kLoops = 1,
    kSectionClip = 2,  // one of them is: there are no loops to clip with
  };
  Status status = kNone;
  OdGePoint3dArray boundary, mask;  // in the model
};

// Keeps the loops that were last asked for.
class OdDgViewClipCache {
 public:
  // See OdDgModel::getViewClipBoundary.
  OdDgViewClip get(OdDgElementId model, const OdGeMatrix3d& toView, double tolerance,
                   OdDgElementId volume, OdDgElementId mask);
  void forget() { isKnown_ = false; }

 private:
  bool isKnown_ = false;
  double tolerance_ = 0;
  OdDgElementId volume_, mask_;
  OdDgViewClip loops_;
};

// Tells a model when one of the clip elements whose loops it keeps has changed.
class OdDgModelLinkReactor : public OdDgElementReactor {
  ODRX_DECLARE(OdDgModelLinkReactor, OdDgElementReactor)
  explicit OdDgModelLinkReactor(OdDgElementId model) : model_(model) {}
  OdDgElementId getModelId() const { return model_; }
  void elementModified(OdDgElement* element) override;

 private:
  OdDgElementId model_;
};

// In place of the one that the element has for that model. Null for an element that isn't there.
OdSmartPtr<OdDgModelLinkReactor> attachModelLinkReactor(OdDgElementId element, OdDgElementId model);
