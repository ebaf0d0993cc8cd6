// Stands for a class of elements whose program isn't there.
#pragma once

#include "kit/runtime/OdRxObject.h"

class OdDgProxyClass : public OdRxClass {
  ODRX_DECLARE(OdDgProxyClass, OdRxClass)
  OdDgProxyClass();
  // Takes the names and flags of another class; eWrongObjectTypeExtended for what is none.
  void copyFrom(const OdRxObject* source) override;
};
