// How drawings show line styles of designs: what a line type's definition looks like, and what
// single entities change about it. Line types and entities have these extensions while the module
// "AcDgnLS" is loaded:
//
//   if (const auto styles = OdDbDgnLSModifiersPE::cast(&entity)) styles->setModifiers(entity, …);
#pragma once

#include "kit/graphics/OdGiDgLineStyleModifiers.h"
#include "kit/graphics/OdGiDgLinetype.h"
#include "kit/runtime/OdRxModule.h"

class OdDbEntity;
class OdDbLinetypeTableRecord;

struct OdDbDgnLSDrawCache : OdRxObject {
  std::vector<OdGiDgLinetypeComponent> components;
  double patternLength = 0;
};

class OdDbDgnLSPE : public OdRxObject {
  ODRX_DECLARE(OdDbDgnLSPE, OdRxObject)
  virtual bool hasDgnLineStyle(const OdDbLinetypeTableRecord& linetype) const = 0;
  // Adds to the OdGiLinetypeFlag, and fills the traits if they are OdGiDgLinetypeTraits. False for
  // a line type that has only its own dashes. A definition that leads nowhere is a continuous line.
  virtual bool setAttributes(const OdDbLinetypeTableRecord& linetype, uint32_t& flags,
                             OdGiSubEntityTraits& traits) const = 0;
  // The same in two steps. Null where there is no pattern.
  virtual OdSmartPtr<OdDbDgnLSDrawCache> createDrawCache(
      const OdDbLinetypeTableRecord& linetype) const = 0;
  virtual bool setAttributesFromCache(const OdDbDgnLSDrawCache* cache, uint32_t& flags,
                                      OdGiSubEntityTraits& traits) const = 0;
};

// Kept in the entities' extended data.
class OdDbDgnLSModifiersPE : public OdRxObject {
  ODRX_DECLARE(OdDbDgnLSModifiersPE, OdRxObject)
  virtual bool hasModifiers(const OdDbEntity& entity) const = 0;
  // Null when there is nothing but a scale, or the data are damaged.
  virtual OdSmartPtr<OdGiDgLineStyleModifiers> getModifiers(const OdDbEntity& entity,
                                                            double* scale = nullptr) const = 0;
  virtual bool applyModifiers(const OdDbEntity& entity, OdGiSubEntityTraits& traits) const = 0;
  // False, and nothing changed, when they say nothing.
  virtual bool setModifiers(OdDbEntity& entity, const OdGiDgLineStyleModifiers& modifiers,
                            double scale = 1) const = 0;
  virtual bool removeModifiers(OdDbEntity& entity) const = 0;
};

// The classes of OdDbLSObject.h are known without it: every drawing that is read may hold them.
class OdDgnLSModule : public OdRxModule {
 public:
  void initApp() override;
  void uninitApp() override;
};
