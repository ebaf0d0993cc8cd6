// Drawing entities keep their links in extended data.
#pragma once

#include "kit/graphics/OdDbEntityHyperlinkPE.h"

struct OdDbXDataHyperlinkPE : OdDbEntityHyperlinkPE {
  std::vector<OdDbHyperlink> hyperlinks(const OdRxObject* object) const override;
  void setHyperlinks(OdRxObject* object, const std::vector<OdDbHyperlink>& links) const override;
};
