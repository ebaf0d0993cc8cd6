// Entities that follow a dimension style and may have values of their own for some of its
// variables.
#pragma once

#include "kit/database/OdDbEntity.h"
#include "kit/database/OdDbHeader.h"

class OdDbDimStyled : public OdDbEntity {
  ODRX_DECLARE(OdDbDimStyled, OdDbEntity)
  OdDbObjectId dimensionStyle() const;  // Standard when none is set
  void setDimensionStyle(OdDbObjectId id) { dimStyle_ = id; }
  // What is in force: the style's variables with the entity's own ones in their place.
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
  void setDimVars(const OdDbDimVars& vars) { setDimVars(vars, true); }
  void clearDimVars();
  // Where a file names no style, the drawing's own variables hold.
  void afterLoad() override;
  OdResBufPtr xDataToSave(OdDb::DwgVersion version) const override;

 protected:
  OdDbObjectId dimStyle_;

 private:
  OdDbDimVars withOwnVars(OdDbDimVars vars) const;
  void setOverride(const OdDbDimVar::Member& variable, const OdDbDimVars& from);
  void setDimVars(const OdDbDimVars& vars, bool isChecked);
};
