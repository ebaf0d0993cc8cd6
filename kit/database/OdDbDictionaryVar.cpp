/*
 * Reads and writes small objects that accompany the entities, and applies them: named settings,
 * drawing orders and scales. Header variables that a format's header can't hold are copied into
 * settings, which has to happen before the objects are written, and are copied back once the
 * objects have been read. Both directions choose the variables through one helper, so they agree
 * on the set. The annotation scale and the drawing order are looked up through dictionaries, with
 * a plain fallback where something is missing.
 */
#include "kit/database/OdDbDictionaryVar.h"

#include <algorithm>

#include "kit/database/OdDbBlockTableRecord.h"
#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"

ODRX_DEFINE(OdDbDictionaryVar)
ODRX_DEFINE(OdDbPlaceHolder)
ODRX_DEFINE(OdDbSortentsTable)
ODRX_DEFINE(OdDbScale)

void OdDbDictionaryVar::fields(OdDbFields& f) {
  f.subclass("DictionaryVariables");
  f.byte(280, schema);
  f.text(1, value);
}

namespace {

constexpr char kVariables[] = "AcDbVariableDictionary";

// Calls each(row, member) for the variables that the format's header lacks. All of them are
// numbers.
template <class Each>
void forEachOutsideHeader(const OdDbDatabase& database, OdDb::SaveType format, Each each) {
  for (const OdDbHeaderVar& row : odDbHeaderVars()) {
    // For DWG a single variable is concerned; for other formats it is every row without a code.
    const bool outside =
        format == OdDb::kDwg ? row.name == std::string_view("DRAWORDERCTL") : row.code == 0;
    if (!outside) continue;
    std::visit(
        [&](auto member) {
          // The lambda is compiled for each type of member that a row can have. Without this test
          // the conversions to and from double in the callers would have to compile for types that
          // aren't numbers too.
          if constexpr (std::is_arithmetic_v<std::decay_t<decltype(database.header().*member)>>)
            each(row, member);
        },
        row.member);
  }
}

// Null if any step on the way is missing; nothing is created, so this also suits a constant
// database.
OdDbDictionaryVar* settingNamed(const OdDbDatabase& database, const char* name) {
  const OdDbDictionary* all = database.namedObjectsDictionary();
  const auto* variables = all ? all->getAt(kVariables).get<OdDbDictionary>() : nullptr;
  return variables ? variables->getAt(name).get<OdDbDictionaryVar>() : nullptr;
}

}  // namespace

void odDbStoreDictionaryVars(OdDbDatabase& database, OdDb::SaveType format) {
  // A fresh header supplies the initial values to compare with.
  const OdDbHeader initial;
  forEachOutsideHeader(database, format, [&](const OdDbHeaderVar& row, auto member) {
    OdDbDictionaryVar* setting = settingNamed(database, row.name);
    // Only a variable without a setting may be skipped. An existing setting is rewritten even if
    // the value is back to its initial one, or else the old value would return on loading.
    if (!setting && database.header().*member == initial.*member) return;
    if (!setting) {
      const OdDbObjectId id =
          database.dictionaryNamed(kVariables)->setAt(row.name, odNew<OdDbDictionaryVar>());
      setting = id.get<OdDbDictionaryVar>();
    }
    // With 15 significant digits whole numbers of 32 bits stay exact, and 0.1 is written as 0.1
    // without the digits of its binary rounding.
    setting->value = QString::number(double(database.header().*member), 'g', 15);
  });
}

void odDbLoadDictionaryVars(OdDbDatabase& database, OdDb::SaveType format) {
  forEachOutsideHeader(database, format, [&](const OdDbHeaderVar& row, auto member) {
    const OdDbDictionaryVar* setting = settingNamed(database, row.name);
    bool isNumber = false;
    // A missing setting or text that isn't a number leaves isNumber false, and the header keeps
    // its value.
    const double number = setting ? setting->value.toDouble(&isNumber) : 0;
    auto& value = database.rawHeader().*member;
    // Both limits are allowed. The test comes before the conversion, so a value beyond them never
    // reaches the member's type; NaN fails it as well. For a whole-number member the conversion
    // drops a fraction, so 2.7 becomes 2.
    if (isNumber && number >= row.lowest && number <= row.highest)
      value = std::decay_t<decltype(value)>(number);
  });
}

double odDbAnnotationScale(const OdDbDatabase& database) {
  const OdDbDictionaryVar* current = settingNamed(database, "CANNOSCALE");
  const OdDbDictionary* all = database.namedObjectsDictionary();
  const auto* scales = all ? all->getAt("ACAD_SCALELIST").get<OdDbDictionary>() : nullptr;
  // Each failure answers 1: no current scale, no list, no scale of that name, or units that aren't
  // positive. Otherwise 1 paper unit for 50 drawing units gives 50.
  if (!current || !scales) return 1;
  for (const OdDbDictionary::Entry& e : scales->entries())
    if (const auto* s = e.id.get<OdDbScale>(); s && s->name == current->value)
      return s->paperUnits > 0 && s->drawingUnits > 0 ? s->drawingUnits / s->paperUnits : 1;
  return 1;
}

void OdDbSortentsTable::fields(OdDbFields& f) {
  f.subclass("AcDbSortentsTable");
  if (f.dxf()) {
    // DXF keeps each entity next to its place. The binary form below has the count, all places,
    // the block, and then all entities, so on reading the first list creates the entries and the
    // last loop completes them.
    f.ref(330, block, OdDbFields::kSoftPointer);
    f.listItems(331, OdDbFields::kAnyCount, entries, [&](Entry& e) {
      f.ref(331, e.entity, OdDbFields::kSoftPointer);
      f.ref(5, e.place, OdDbFields::kSoftPointer);
    });
    return;
  }
  int64_t n = int64_t(entries.size());
  f.int32(0, n);
  f.listItems(0, n, entries, [&](Entry& e) { f.dataRef(e.place); });
  f.ref(0, block, OdDbFields::kSoftPointer);
  for (Entry& e : entries) f.ref(0, e.entity, OdDbFields::kSoftPointer);
}

std::vector<OdDbObjectId> odDbDrawingOrder(const OdDbBlockTableRecord& block) {
  std::vector<OdDbObjectId> ids = block.listedEntities();
  const auto* extension = block.extensionDictionary().get<OdDbDictionary>();
  const auto* table =
      extension ? extension->getAt("ACAD_SORTENTS").get<OdDbSortentsTable>() : nullptr;
  if (!table) return ids;
  QHash<OdDbHandle, OdDbHandle> places;
  // Entities without an entry use their own handle as their place. If 10, 11 and 12 are listed and
  // the table swaps the places of 10 and 12, the order is 12, 11, 10.
  for (const auto& entry : table->entries)
    places.insert(entry.entity.handle(), entry.place.handle());
  const auto placeOf = [&](OdDbObjectId id) { return places.value(id.handle(), id.handle()); };
  // Entities with equal places stay in the order of the block's list.
  std::stable_sort(ids.begin(), ids.end(),
                   [&](OdDbObjectId a, OdDbObjectId b) { return placeOf(a) < placeOf(b); });
  return ids;
}

// Units are taken as they come, so odDbAnnotationScale tests that both are positive before it
// divides them.
void OdDbScale::fields(OdDbFields& f) {
  f.subclass("AcDbScale");
  f.constant(70, 0);
  f.text(300, name);
  f.real(140, paperUnits);
  f.real(141, drawingUnits);
  f.flag(290, isUnitScale);
}
