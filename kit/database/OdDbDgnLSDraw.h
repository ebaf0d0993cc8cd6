// How drawings show line styles of designs: what a line type's definition looks like, and what
// single entities change about it.
#pragma once

#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetype.h"

class OdDbEntity;
class OdDbLinetypeTableRecord;

struct OdDbDgnLSDraw {
  static bool hasDgnLineStyle(const OdDbLinetypeTableRecord& linetype);
  // False for a line type that has only its own dashes. A definition that leads nowhere is a
  // continuous line.
  static bool setAttributes(const OdDbLinetypeTableRecord& linetype, OdGiDgLinetypeTraits& traits);
};

// Kept in the entities' extended data.
struct OdDbDgnLSXData {
  static bool hasModifiers(const OdDbEntity& entity);
  // Null when there is nothing but a scale, or the data are damaged.
  static OdSmartPtr<OdGiDgLineStyleModifiers> getModifiers(const OdDbEntity& entity,
                                                           double* scale = nullptr);
  // False, and nothing changed, when they say nothing.
  static bool setModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers& modifiers,
                           double scale = 1);
  static bool removeModifiers(OdDbEntity& entity);
};
