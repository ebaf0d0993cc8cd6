// Which class stands for a record: by element type, and by the kind that some types have besides.
#pragma once

#include "dgn/source/elements/OdDgElementId.h"

class ElementClassMap {
 public:
  static void setClass(int type, int subType, OdRxClass* elementClass);
  static void removeClass(int type, int subType);
  static OdDgElementPtr createElement(int type, int subType);  // null when there is no class
  static void clear();
};

template <class T>
void registerDgElement(const char* name) {
  ElementClassMap::setClass(T::kElementType, T::kElementSubType,
                            &OdRxClass::registerClass<T>(name));
}

// For a class that is only a parent: asked for an object, it answers null.
template <class T>
void registerDgAbstractElement(const char* name) {
  OdRxClass::registerClass<T>(name).setCreator([]() -> OdRxObject* { return nullptr; });
}
