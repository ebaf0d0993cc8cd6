// What the contexts of drawings and of designs derive from.
#pragma once

#include "kit/graphics/OdGiDrawable.h"

class OdGiDefaultContext : public OdGiContext {
  ODRX_DECLARE(OdGiDefaultContext, OdGiContext)
};
