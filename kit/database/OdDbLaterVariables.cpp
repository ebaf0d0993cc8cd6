#include "kit/database/OdDbLaterVariables.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbDictionaryVar.h"

namespace {

constexpr char kDictionary[] = "AcDbVariableDictionary";
// All of them are integers.
constexpr const char* kVariables[] = {"DIMADEC", "DIMAZIN",  "DIMDSEP",    "DIMLWD",
                                      "DIMLWE",  "INSUNITS", "MEASUREMENT"};

int& valueOf(OdDbDatabase& database, const OdDbHeaderVar& row) {
  return database.rawHeader().*std::get<int OdDbHeader::*>(row.member);
}

}  // namespace

void odDbStoreLaterVariables(OdDbDatabase& database, OdDb::DwgVersion version) {
  OdDbDictionary* dictionary = database.dictionaryNamed(kDictionary);
  for (const char* name : kVariables) {
    const OdDbHeaderVar& row = *odDbFindHeaderVar(name);
    if (version >= row.since) continue;
    if (!dictionary->getAt(name).get<OdDbDictionaryVar>())
      dictionary->setAt(name, odNew<OdDbDictionaryVar>());
    dictionary->getAt(name).get<OdDbDictionaryVar>()->value =
        QString::number(valueOf(database, row));
  }
}

void odDbTakeLaterVariables(OdDbDatabase& database) {
  const OdDbDictionary* all = database.namedObjectsDictionary();
  const auto* dictionary = all ? all->getAt(kDictionary).get<OdDbDictionary>() : nullptr;
  if (!dictionary) return;
  for (const char* name : kVariables) {
    const auto* stored = dictionary->getAt(name).get<OdDbDictionaryVar>();
    const OdDbHeaderVar& row = *odDbFindHeaderVar(name);
    if (!stored || database.originalVersion() >= row.since) continue;
    bool isNumber = false;
    const int value = stored->value.toInt(&isNumber);
    if (isNumber && value >= row.lowest && value <= row.highest) valueOf(database, row) = value;
  }
}
