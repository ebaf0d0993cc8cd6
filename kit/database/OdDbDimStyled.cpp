/*
 * Works out which dimension variables hold for an entity by laying its own values, kept as
 * extended data, over those of its style. Overrides splits the ACAD data into the override pairs
 * and the rest; a change edits the pairs and stores the rebuilt chain, so that other items
 * survive. withOwnVars turns pairs into variables, and setOverride and setDimVars turn variables
 * into pairs. On saving, xDataToSave has pairsFor translate the pairs into what the target release
 * knows.
 */
#include "kit/database/OdDbDimStyled.h"

#include "kit/database/OdDbArrowheads.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbRecords.h"

ODRX_DEFINE(OdDbDimStyled)

OdDbObjectId OdDbDimStyled::dimensionStyle() const {
  // Without a database there is no Standard to fall back on, so the null id is returned as it is.
  return dimStyle_ || !database() ? dimStyle_ : database()->getDimStyleStandardId();
}

// The extended data of the drawing program: others' items, and between "DSTYLE" and its closing
// brace pairs of a variable's code (1070) and its value.
namespace {

// In pairs a code stands at each even index and its value right after it; the loops over pairs
// step by two and rely on that.
struct Overrides {
  std::vector<OdResBufPtr> others, pairs;

  explicit Overrides(const OdDbObject& o) {
    const OdResBufPtr chain = o.xData("ACAD");
    bool inside = false;
    int depth = 0;
    // The first item is the application's name, which chain() makes anew, so it is skipped here.
    for (OdResBufPtr item = chain ? chain->next() : nullptr; item; item = item->next()) {
      const OdString text = item->type() == OdResBuf::kText ? item->getString() : OdString();
      if (!inside && item->restype() == 1000 && text == "DSTYLE") {
        inside = true;
      } else if (!inside) {
        others.push_back(item);
      } else if (item->restype() == 1002) {
        // The opening brace makes the depth 1 and its closing brace 0, which ends the section;
        // items after that belong to others again.
        depth += text == "{" ? 1 : -1;
        inside = depth > 0;
      } else {
        pairs.push_back(item);
      }
    }
  }

  void store(OdDbObject& o) const { o.setXData(chain()); }

  OdResBufPtr chain() const {
    const OdResBufPtr first = OdResBuf::make(1001, "ACAD");
    OdResBufPtr last = first;
    // Links a copy, as the item itself still hangs in the chain that it was read from.
    auto add = [&](const OdResBufPtr& item) { last = last->setNext(odNew<OdResBuf>(*item)); };
    for (const OdResBufPtr& item : others) add(item);
    if (!pairs.empty()) {
      add(OdResBuf::make(1000, "DSTYLE"));
      add(OdResBuf::make(1002, "{"));
      for (const OdResBufPtr& item : pairs) add(item);
      add(OdResBuf::make(1002, "}"));
    }
    last->setNext(nullptr);
    return first;
  }
};

// Picks the group code by the member's type: 1070 for flags, integers and colours, 1040 for reals,
// 1000 for strings, 1005 for handles. Of a colour only its index is kept.
OdResBufPtr valueOf(const OdDbDimVars& vars, const OdDbDimVar& row) {
  return std::visit(
      [&](auto member) -> OdResBufPtr {
        const auto& value = vars.*member;
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, bool> || std::is_same_v<T, int>)
          return OdResBuf::make(1070, int(value));
        else if constexpr (std::is_same_v<T, double>)
          return OdResBuf::make(1040, value);
        else if constexpr (std::is_same_v<T, OdCmColor>)
          return OdResBuf::make(1070, value.colorIndex());
        else if constexpr (std::is_same_v<T, OdString>)
          return OdResBuf::make(1000, value);
        else if constexpr (std::is_same_v<T, OdDbObjectId>)
          return OdResBuf::make(1005, value);
        else
          return nullptr;
      },
      row.member);
}

// Raises eOutOfRange for a number out of its range.
OdResBufPtr checkedValueOf(const OdDbDimVars& vars, const OdDbDimVar& row) {
  const OdResBufPtr value = valueOf(vars, row);
  if (value->type() == OdResBuf::kReal) row.checkRange(value->getDouble());
  // A colour's index is a 1070 too, so the member's type has to keep it out of the range check.
  if (value->type() == OdResBuf::kInt16 &&
      !std::holds_alternative<OdCmColor OdDbDimVars::*>(row.member))
    row.checkRange(value->getInt());
  return value;
}

// The reverse of valueOf. It doesn't check the item's type, so the caller has to compare it first,
// as withOwnVars does.
void assign(OdDbDimVars& vars, const OdDbDimVar& row, const OdResBuf& item) {
  std::visit(
      [&](auto member) {
        auto& value = vars.*member;
        using T = std::decay_t<decltype(value)>;
        if constexpr (std::is_same_v<T, bool>)
          value = item.getInt() != 0;
        else if constexpr (std::is_same_v<T, int>)
          value = item.getInt();
        else if constexpr (std::is_same_v<T, double>)
          value = item.getDouble();
        else if constexpr (std::is_same_v<T, OdCmColor>)
          value = OdCmColor::index(item.getInt());
        else if constexpr (std::is_same_v<T, OdString>)
          value = item.getString();
        else if constexpr (std::is_same_v<T, OdDbObjectId>)
          value = item.getObjectId();
      },
      row.member);
}

// Before 2000 some variables had other codes, and arrow blocks were named.
constexpr int kOldArrow = 5, kLastOldArrow = 7, kOldUnit = 270, kOldFit = 287;

// Whether it is one of them.
bool assignOld(OdDbDimVars& vars, int code, const OdResBuf& item, const OdDbDatabase* database) {
  // An old code counts as handled even when its value is of the wrong type; the caller then
  // doesn't look it up among the present codes.
  if (code == kOldFit || code == kOldUnit) {
    if (item.type() == OdResBuf::kInt16)
      (code == kOldFit ? odDbSetOldDimFit : odDbSetOldDimUnit)(vars, item.getInt());
    return true;
  }
  if (code < kOldArrow || code > kLastOldArrow) return false;
  if (item.type() != OdResBuf::kText || !database) return true;
  const OdDbObjectId block = odDbArrowNamed(*database, item.getString());
  // In the order of the codes 5, 6 and 7: code 6 gives index 1, DIMBLK1.
  OdDbObjectId* const arrows[] = {&vars.DIMBLK, &vars.DIMBLK1, &vars.DIMBLK2};
  *arrows[code - kOldArrow] = block;
  // None of the three old codes is for the leader's arrow, so it follows DIMBLK.
  if (code == kOldArrow) vars.DIMLDRBLK = block;
  return true;
}

}  // namespace

OdDbDimVars OdDbDimStyled::dimVars() const {
  const auto* style = dimensionStyle().get<OdDbDimStyleTableRecord>();
  return withOwnVars(style ? style->vars : OdDbDimVars());
}

OdDbDimVars OdDbDimStyled::withOwnVars(OdDbDimVars vars) const {
  const std::vector<OdResBufPtr> pairs = Overrides(*this).pairs;
  // A last code without a value is passed over.
  for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
    // Anything but a code here means that codes and values are out of step, so the rest can't be
    // read. What came before stays in force.
    if (pairs[i]->restype() != 1070) break;
    const int code = pairs[i]->getInt();
    if (assignOld(vars, code, *pairs[i + 1], database())) continue;
    for (const OdDbDimVar& row : odDbDimVars()) {
      if (row.code != code) continue;
      // A value of another type says nothing.
      if (valueOf(vars, row)->restype() == pairs[i + 1]->restype())
        assign(vars, row, *pairs[i + 1]);
      break;
    }
  }
  return vars;
}

void OdDbDimStyled::setOverride(const OdDbDimVar::Member& variable, const OdDbDimVars& from) {
  for (const OdDbDimVar& row : odDbDimVars()) {
    if (row.member != variable) continue;
    // Checked before the data is touched: an error leaves the entity as it was.
    const OdResBufPtr value = checkedValueOf(from, row);
    Overrides all(*this);
    // Only even places are compared, since a value may be a 1070 with the same number as the code
    // sought.
    size_t at = 0;
    while (at < all.pairs.size() &&
           !(all.pairs[at]->restype() == 1070 && all.pairs[at]->getInt() == row.code))
      at += 2;
    if (at + 1 < all.pairs.size())
      all.pairs[at + 1] = value;
    else
      all.pairs.insert(all.pairs.end(), {OdResBuf::make(1070, row.code), value});
    if (database()) database()->getRegisteredApp("ACAD");
    all.store(*this);
    return;
  }
}

void OdDbDimStyled::afterLoad() {
  if (dimStyle_.get<OdDbDimStyleTableRecord>()) return;
  // Has to come before setDimVars, which compares with dimensionStyle(): from here on that is
  // Standard, and whatever the header and the entity's own values have different from it becomes
  // an override.
  dimStyle_ = OdDbObjectId();  // it may have named something else
  setDimVars(withOwnVars(database()->header()), false);
}

// Replaces all earlier overrides with the differences from the style. If the style has DIMSCALE 1
// and vars has 2, the pair 40 and 2.0 is stored; if both have 2, nothing is.
void OdDbDimStyled::setDimVars(const OdDbDimVars& vars, bool isChecked) {
  OdDbDimVars usual;
  if (const auto* style = dimensionStyle().get<OdDbDimStyleTableRecord>()) usual = style->vars;
  Overrides all(*this);
  all.pairs.clear();
  for (const OdDbDimVar& row : odDbDimVars()) {
    const bool isUsual =
        std::visit([&](auto member) { return vars.*member == usual.*member; }, row.member);
    // A variable with code 0 can't be named in a pair.
    if (!row.code || isUsual) continue;
    try {
      // The value is made before anything is inserted, so one out of range leaves no code without
      // a value behind.
      all.pairs.insert(all.pairs.end(),
                       {OdResBuf::make(1070, row.code), checkedValueOf(vars, row)});
    } catch (const OdError&) {
      if (isChecked) throw;  // what a file says out of range is left out
    }
  }
  if (database()) database()->getRegisteredApp("ACAD");
  all.store(*this);
}

void OdDbDimStyled::clearDimVars() {
  Overrides all(*this);
  // Only the pairs go; other items under ACAD are stored again.
  all.pairs.clear();
  all.store(*this);
}

// The pairs as a release knows them. Others would make the data unreadable there.
static std::vector<OdResBufPtr> pairsFor(OdDb::DwgVersion version,
                                         const std::vector<OdResBufPtr>& all,
                                         const OdDbDimVars& vars) {
  std::vector<OdResBufPtr> known;
  const auto put = [&](int code, const OdResBufPtr& value) {
    // The first value for a code wins. DIMTMOVE and DIMATFIT both turn into 287, which may stand
    // there only once.
    for (size_t i = 0; i < known.size(); i += 2)
      if (known[i]->getInt() == code) return;
    known.insert(known.end(), {OdResBuf::make(1070, code), value});
  };
  const bool isOld = version < OdDb::kR2000;
  for (size_t i = 0; i + 1 < all.size() && all[i]->restype() == 1070; i += 2) {
    constexpr int kArrow = 342, kLastArrow = 344;
    const int code = all[i]->getInt();
    const OdResBufPtr& value = all[i + 1];
    const auto& rows = odDbDimVars();
    const auto row = std::find_if(rows.begin(), rows.end(),
                                  [code](const OdDbDimVar& v) { return v.code == code; });
    const auto is = [&](auto variable) { return row->member == OdDbDimVar::Member(variable); };
    const bool isArrow = (code >= kArrow && code <= kLastArrow) ||
                         (row != rows.end() && is(&OdDbDimVars::DIMLDRBLK));
    if (isOld && isArrow && value->type() == OdResBuf::kHandle) {
      const auto* block = value->getObjectId().get<OdDbSymbolTableRecord>();
      // Code 343 gives 5 + 1 = 6. DIMLDRBLK, whose code 341 lies below the others, is raised to 0
      // and so shares 5 with DIMBLK.
      put(kOldArrow + std::max(0, code - kArrow),
          OdResBuf::make(1000, block ? block->getName() : OdString()));
    } else if (row == rows.end() || row->since <= version) {
      // Codes that the table doesn't know are passed on unchanged.
      put(code, value);
    } else if (is(&OdDbDimVars::DIMTMOVE) || is(&OdDbDimVars::DIMATFIT)) {
      // The old number combines several variables, so it is worked out from all that are in force
      // and not from this pair's value.
      if (version >= OdDb::kR13) put(kOldFit, OdResBuf::make(1070, odDbOldDimFit(vars)));
    } else if (is(&OdDbDimVars::DIMLUNIT) || is(&OdDbDimVars::DIMFRAC)) {
      if (version >= OdDb::kR13) put(kOldUnit, OdResBuf::make(1070, odDbOldDimUnit(vars)));
    }
  }
  return known;
}

OdResBufPtr OdDbDimStyled::xDataToSave(OdDb::DwgVersion version) const {
  const OdResBufPtr all = xData();
  Overrides own(*this);
  if (own.pairs.empty()) return all;
  const std::vector<OdResBufPtr> known = pairsFor(version, own.pairs, dimVars());
  // put passes values on by pointer but makes codes anew, so values match by identity and codes by
  // number.
  const auto isSame = [](const OdResBufPtr& a, const OdResBufPtr& b) {
    return a == b || (a->restype() == 1070 && b->restype() == 1070 && a->getInt() == b->getInt());
  };
  if (std::equal(known.begin(), known.end(), own.pairs.begin(), own.pairs.end(), isSame))
    return all;
  own.pairs = known;
  const OdResBufPtr first = own.chain();
  OdResBufPtr last = first->last();
  bool isOwn = false;
  // A 1001 item begins the data of an application. That of ACAD has been rebuilt above and is
  // skipped; the others are copied behind it.
  for (OdResBufPtr item = all; item; item = item->next()) {
    if (item->restype() == 1001) isOwn = odEqualNoCase(item->getString(), "ACAD");
    if (!isOwn) last = last->setNext(odNew<OdResBuf>(*item));
  }
  last->setNext(nullptr);
  // If nothing is left but the name ACAD, there is no data to save.
  return first->next() ? first : nullptr;
}
