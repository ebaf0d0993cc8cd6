// Entities that are selected together; groups stand in the dictionary "ACAD_GROUP".
#pragma once

#include "kit/database/OdDbObject.h"

class OdDbGroup : public OdDbObject {
  ODDB_DECLARE(OdDbGroup, OdDbObject)
  const OdString& description() const { return description_; }
  void setDescription(const OdString& text) { description_ = text; }
  bool isAnonymous() const { return anonymous_; }

  // The group must be in the entity's database; the entity comes to know it.
  void append(OdDbObjectId entity);
  const std::vector<OdDbObjectId>& entities() const { return entities_; }

  void fields(OdDbFields& f) override;

 private:
  OdString description_;
  std::vector<OdDbObjectId> entities_;
  bool selectable_ = true, anonymous_ = false;
};
