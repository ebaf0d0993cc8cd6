// The header variables of a drawing, and the dimension variables that its header shares with the
// dimension styles. Both come from one list each (OdDbHeaderVars.def, OdDbDimVars.def), so a
// variable is a member here, a row of the tables below, and nothing else.
#pragma once

#include <variant>
#include <vector>

#include "kit/database/OdDbFields.h"

#define REF(name, code, target, since) VAR(OdDbObjectId, name, code, (), 0, 0, since)
#define DIMREF(name, code, headerCode, target, since) \
  DIM(OdDbObjectId, name, code, headerCode, (), 0, 0, since)

struct OdDbDimVars {
#define DIM(type, name, code, headerCode, initial, lowest, highest, since) type name = type initial;
#include "kit/database/OdDbDimVars.def"
#undef DIM
};

struct OdDbHeader : OdDbDimVars {
#define VAR(type, name, code, initial, lowest, highest, since) type name = type initial;
#include "kit/database/OdDbHeaderVars.def"
#undef VAR
};

#undef REF
#undef DIMREF

// One row for a variable of Vars (OdDbHeader or OdDbDimVars).
template <class Vars>
struct OdDbVar {
  using Member =
      std::variant<bool Vars::*, int Vars::*, double Vars::*, OdString Vars::*, OdCmColor Vars::*,
                   OdGePoint2d Vars::*, OdGePoint3d Vars::*, OdDbObjectId Vars::*>;
  const char* name;
  Member member;
  int code;                // DXF group code: in the header, or in a dimension style
  double lowest, highest;  // of numbers
  OdDb::DwgVersion since;
  // What an id refers to: the records of one of the tables (OdDbFields::Table), or one of these.
  // DXF headers name records and multiline styles, and give the handles of other objects.
  enum { kMlineStyles = OdDbFields::kTableCount, kObjects };
  int target = kObjects;

  // Raises eOutOfRange with the variable's name for a number outside its range.
  void checkRange(double value) const;
};
using OdDbHeaderVar = OdDbVar<OdDbHeader>;
using OdDbDimVar = OdDbVar<OdDbDimVars>;

// All variables in the order of a DXF header, dimension variables among them.
const std::vector<OdDbHeaderVar>& odDbHeaderVars();
// In the order of a dimension style.
const std::vector<OdDbDimVar>& odDbDimVars();
// By name without "$", in capitals; null when unknown.
const OdDbHeaderVar* odDbFindHeaderVar(const OdString& name);

// The field of a variable: one overload for each kind.
inline void odDbVarField(OdDbFields& f, int code, bool& v) { f.flag(code, v); }
inline void odDbVarField(OdDbFields& f, int code, int& v) { f.int16(code, v); }
inline void odDbVarField(OdDbFields& f, int code, double& v) { f.real(code, v); }
inline void odDbVarField(OdDbFields& f, int code, OdString& v) { f.text(code, v); }
inline void odDbVarField(OdDbFields& f, int code, OdCmColor& v) { f.indexColor(code, v); }
inline void odDbVarField(OdDbFields& f, int code, OdGePoint2d& v) { f.point2d(code, v); }
inline void odDbVarField(OdDbFields& f, int code, OdGePoint3d& v) { f.point(code, v); }
inline void odDbVarField(OdDbFields& f, int code, OdDbObjectId& v) {
  f.ref(code, v, OdDbFields::kHardPointer);
}

// Sets a variable after checking its range.
template <class Vars, class T>
void odDbSetVar(Vars& vars, const OdDbVar<Vars>& row, const T& value) {
  if constexpr (std::is_arithmetic_v<T>) row.checkRange(double(value));
  vars.*std::get<T Vars::*>(row.member) = value;
}
