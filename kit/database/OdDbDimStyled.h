// Entities that follow a dimension style and may have values of their own for some of its
// variables.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbHeader.h"

class OdDbDimStyleTableRecord;

class OdDbDimStyled : public OdDbEntity {
  ODRX_DECLARE(OdDbDimStyled, OdDbEntity)
  OdDbObjectId dimensionStyle() const { return dimStyle_; }
  void setDimensionStyle(OdDbObjectId id) { dimStyle_ = id; }
  // What is in force: the variables of the style, or without one of the drawing, with the entity's
  // own ones in their place.
  OdDbDimVars dimVars() const;
  // dimension->setDimVar(&OdDbDimVars::DIMSCALE, 2.0); raises eOutOfRange like the header. Kept in
  // extended data, as drawings do.
  template <class T>
  void setDimVar(T OdDbDimVars::*variable, const std::common_type_t<T>& value) {
    OdDbDimVars vars;
    vars.*variable = value;
    setOverride(variable, vars);
  }
  // Gives it a value of its own for each variable in which the style differs.
  void setDimVars(const OdDbDimVars& vars);
  void clearDimVars();
  OdResBufPtr xDataToSave(OdDb::DwgVersion version) const override;

 protected:
  // Files name a style for each. Without one it is Standard, and xDataToSave() adds what differs.
  void styleField(OdDbFields& f);

 private:
  const OdDbDimStyleTableRecord* style() const;
  OdDbDimVars usualVars() const;
  void setOverride(const OdDbDimVar::Member& variable, const OdDbDimVars& from);

  OdDbObjectId dimStyle_;
};
