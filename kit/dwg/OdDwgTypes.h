// The classes that have a fixed number in DWG files. All others are numbered by the drawing's class
// section, from 500 on.
#pragma once

#include "kit/database/OdDb.h"

constexpr int kDwgViewportHeaders = 0x46, kDwgProxyEntity = 498, kDwgProxyObject = 499,
              kDwgFirstClass = 500;

struct OdDwgFixedType {
  int number;
  const char* className;
  bool isEntity;
  OdDb::DwgVersion since = OdDb::kR13;  // before, the class was numbered like others
};

const OdDwgFixedType* odDwgFixedType(int number);  // null for a number of no class
int odDwgFixedNumber(const char* className);       // 0 when it has none
