// Keeps the line styles of a design whole in a drawing, beside the plain dashes of its line types.
#pragma once

#include <map>

#include "dgn/source/linestyles/OdDgLineStyleTable.h"
#include "dgnimport/OdDgnImportPE.h"
#include "kit/database/OdDbLSObject.h"
#include "kit/database/OdDbRecords.h"

namespace TD_DGN_IMPORT {

// What several styles have in common is made once for all that one converter brings.
class OdDgnLineStyleConverter {
 public:
  explicit OdDgnLineStyleConverter(OdDbDatabase& drawing)
      : drawing_(drawing), nextGuid_(OdDbLSObject::newGuid()) {}

  void attachDefinition(const OdDgLineStyleTableRecord& style, OdDbLinetypeTableRecord& linetype);
  void attachInternal(int code, OdDbLinetypeTableRecord& linetype);  // 1 to 7

  // Lines, and gaps below 0, in pixels.
  static const std::vector<double>& internalDashes(int code);

 private:
  template <class Component>
  OdSmartPtr<Component> make(OdDbLSComponent::Type type, const OdString& description);
  void store(OdDbLinetypeTableRecord& linetype, const OdSmartPtr<OdDbLSDefinition>& definition);
  // Under a name of its own, that tells where it comes from.
  OdDbObjectId keep(const OdDbObjectPtr& component, const OdDgLineStyleResource& from,
                    uint64_t handle, const char* kind);

  // All may come out null.
  OdDbObjectId convertComponent(const OdDgLineStyleDefTableRecordPtr& definition);
  OdDbObjectId convertStrokePattern(const OdDgLineCodeResource& code, uint64_t handle);
  OdDbObjectId convertCompound(const OdDgCompoundLineStyleResource& compound, uint64_t handle);
  OdDbObjectId convertPoint(const OdDgLinePointResource& point, uint64_t handle);
  OdDbObjectId convertSymbol(const OdDgResourceLink& link);
  OdDbObjectId getInternalComponent(int code, bool isNamed);

  OdDbDatabase& drawing_;
  std::array<uint8_t, 16> nextGuid_;
  const OdDgLineStyleTableRecord* style_ = nullptr;
  std::map<const OdDgLineStyleResource*, OdDbObjectId> converted_;
  const OdDgnImportPEs converters_;  // for the elements of symbols
};

}  // namespace TD_DGN_IMPORT
