/*
 * Builds the tables that tie variable names to struct members, group codes and ranges, by
 * including the .def lists under different macros. The tables are made on first use and not
 * changed afterwards, so pointers into them stay valid; odDbFindHeaderVar() hands out such
 * pointers from a hash over odDbHeaderVars().
 */
#include "kit/database/OdDbHeader.h"

#include <QHash>

template <class Vars>
void OdDbVar<Vars>::checkRange(double value) const {
  // Negated so that NaN is refused as well.
  if (!(value >= lowest && value <= highest))
    throw OdError(QStringLiteral("%1: %2 is out of range").arg(name).arg(value), eOutOfRange);
}
// The body of checkRange() is not in the header, so both kinds must be instantiated here for other
// files to link.
template struct OdDbVar<OdDbHeader>;
template struct OdDbVar<OdDbDimVars>;

namespace {
// For the column of the lists that says what an id refers to.
constexpr int kMlineStyles = OdDbHeaderVar::kMlineStyles, kObjects = OdDbHeaderVar::kObjects;
constexpr int kBlocks = OdDbFields::kBlocks, kLayers = OdDbFields::kLayers,
              kTextStyles = OdDbFields::kTextStyles, kLinetypes = OdDbFields::kLinetypes,
              kUcs = OdDbFields::kUcs, kDimStyles = OdDbFields::kDimStyles;
}  // namespace

const std::vector<OdDbHeaderVar>& odDbHeaderVars() {
  static const std::vector<OdDbHeaderVar> rows = [] {
    std::vector<OdDbHeaderVar> dim = {
#define DIM(type, name, code, headerCode, initial, lowest, highest, since)                       \
  {#name,      static_cast<type OdDbHeader::*>(&OdDbDimVars::name), headerCode, lowest, highest, \
   OdDb::since},
#define DIMREF(name, code, headerCode, target, since)                       \
  {#name,      static_cast<OdDbObjectId OdDbHeader::*>(&OdDbDimVars::name), \
   headerCode, 0,                                                           \
   0,          OdDb::since,                                                 \
   target},
#include "kit/database/OdDbDimVars.def"
#undef DIM
#undef DIMREF
    };
    // A header code of 0 marks a dimension variable that the header doesn't have.
    dim.erase(std::remove_if(dim.begin(), dim.end(), [](auto& v) { return !v.code; }), dim.end());
    std::vector<OdDbHeaderVar> all = {
#define VAR(type, name, code, initial, lowest, highest, since) \
  {#name, &OdDbHeader::name, code, lowest, highest, OdDb::since},
#define REF(name, code, target, since) {#name, &OdDbHeader::name, code, 0, 0, OdDb::since, target},
#include "kit/database/OdDbHeaderVars.def"
#undef VAR
#undef REF
    };
    // The dimension variables go in just before LUNITS, which gives the order of a DXF header.
    auto at = std::find_if(all.begin(), all.end(), [](auto& v) {
      return v.member == OdDbHeaderVar::Member(&OdDbHeader::LUNITS);
    });
    all.insert(at, dim.begin(), dim.end());
    // Moves the pointer past the underscore, so odDbFindHeaderVar() knows the name without it.
    for (OdDbHeaderVar& v : all)
      if (*v.name == '_') ++v.name;  // names that begin with a digit
    return all;
  }();
  return rows;
}

const std::vector<OdDbDimVar>& odDbDimVars() {
  static const std::vector<OdDbDimVar> rows = {
#define DIM(type, name, code, headerCode, initial, lowest, highest, since) \
  {#name, &OdDbDimVars::name, code, lowest, highest, OdDb::since},
#define DIMREF(name, code, headerCode, target, since) \
  {#name, &OdDbDimVars::name, code, 0, 0, OdDb::since, target},
#include "kit/database/OdDbDimVars.def"
#undef DIM
#undef DIMREF
  };
  return rows;
}

// The lookup is exact, so a name in lower case finds nothing; value() gives null for an unknown
// one.
const OdDbHeaderVar* odDbFindHeaderVar(const OdString& name) {
  static const QHash<QString, const OdDbHeaderVar*> byName = [] {
    QHash<QString, const OdDbHeaderVar*> h;
    for (const OdDbHeaderVar& v : odDbHeaderVars()) h.insert(v.name, &v);
    return h;
  }();
  return byName.value(name);
}
