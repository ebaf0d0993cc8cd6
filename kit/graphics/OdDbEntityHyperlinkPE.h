// Links that an entity leads to.
#pragma once

#include <vector>

#include "kit/runtime/OdRxObject.h"

struct OdDbHyperlink {
  OdString name, description, subLocation;
};

// How a class keeps them. This one has none, and takes none.
class OdDbEntityHyperlinkPE : public OdRxObject {
  ODRX_DECLARE(OdDbEntityHyperlinkPE, OdRxObject)
  virtual std::vector<OdDbHyperlink> hyperlinks(const OdRxObject* object) const { return {}; }
  virtual void setHyperlinks(OdRxObject* object, const std::vector<OdDbHyperlink>& links) const {}
};
