// What drawings have no field for is saved as a custom property, and becomes a field again when
// they are opened.
#pragma once

#include "host/document/RObject.h"

// Hands the text of the property to `apply`, and removes the property when that answers true. One
// that is absent or no text stays as it is.
template <class Apply>
void rdwgFoldProperty(RObject& object, const QString& title, const char* key, Apply apply) {
  if (object.getCustomProperties().isEmpty()) return;
  const QVariant value = object.getCustomProperty(title, key);
  if (value.type() == QVariant::String && apply(value.toString()))
    object.removeCustomProperty(title, key);
}

// Whether the property had this very text; it is removed then.
inline bool rdwgTakeFlag(RObject& object, const QString& title, const char* key, const char* text) {
  bool found = false;
  rdwgFoldProperty(object, title, key, [&](const QString& value) { return found = value == text; });
  return found;
}
