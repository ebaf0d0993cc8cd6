#include "kit/database/OdDbProxy.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/graphics/OdGiProxyGraphics.h"

ODRX_DEFINE(OdDbProxyObject)
ODRX_DEFINE(OdDbProxyEntity)

bool OdDbProxyEntity::worldDraw(OdGiWorldDraw* draw) const {
  const OdBinaryData& picture = rare().proxyGraphics;
  const OdCodePageId codePage = database() ? database()->codePage() : kCodePage1252;
  odgiPlayProxyGraphics(OdByteReader(picture.getPtr(), uint64_t(picture.size())), *draw, codePage);
  return true;
}
