// Who hears of what happens to an element.
#pragma once

#include "dgn/source/elements/OdDgElementId.h"
#include "dgn/source/elements/OdDgReactorList.h"
#include "kit/graphics/OdGsModel.h"

// What has happened to an element, told when the last user who had it open for write lets it go.
class OdDgElementEvents {
 public:
  virtual void elementErased(OdDgElement* element, bool erased) {}
  virtual void elementDeleted(OdDgElement* element) {}
  virtual void openedForModify(OdDgElement* element) {}  // at once
  virtual void elementModified(OdDgElement* element) {}
  virtual void graphicsModified(OdDgElement* element) {}
  virtual void linkagesModified(OdDgElement* element) {}
  virtual void modifiedByUndo(OdDgElement* element) {}
  virtual void appendUndone(OdDgElement* element) {}
  virtual void appendRedone(OdDgElement* element) {}  // an abort has brought it back after that
  virtual void elementClosed(OdDgElementId element) {}

 protected:
  ~OdDgElementEvents() = default;
};

class OdDgElementReactor : public OdRxObject, public OdDgElementEvents {
  ODRX_DECLARE(OdDgElementReactor, OdRxObject)
  virtual void transformed(OdDgElement* element, const OdGeMatrix3d& m) {}  // at once
};

struct OdDgElementWatchers {
  OdDgReactorList<OdSmartPtr<OdDgElementReactor>> reactors;
  OdDgReactorList<OdDgElementId> persistentReactors;
  OdGsNode* gsNode = nullptr;
};
