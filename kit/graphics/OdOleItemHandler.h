// Holds the document of another program that a drawing embeds. Nothing here can render it: its
// bytes are carried as they are.
#pragma once

#include "kit/geometry/OdGeValues.h"
#include "kit/runtime/OdStreamBuf.h"

class OdOleItemHandler : public OdRxObject {
  ODRX_DECLARE(OdOleItemHandler, OdRxObject)
  std::vector<uint8_t> document;  // a compound file
  uint32_t displayMode = 1;       // 1 its content, 2 a thumbnail, 4 an icon, 8 as printed
};
using OdOleItemHandlerPtr = OdSmartPtr<OdOleItemHandler>;

// What a drawing's geometry also is when it can show such documents.
class OdOleItemPainter {
 public:
  // On the parallelogram of u and v.
  virtual void ownerDraw(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                         const OdOleItemHandler& document) = 0;

 protected:
  ~OdOleItemPainter() = default;
};
