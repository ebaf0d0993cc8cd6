#include "kit/database/OdDbLaterVariables.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbRecords.h"

namespace {

// A record for each header variable, all of them numbers, and one for those of dimensions.
constexpr char kHeader[] = "ACDBHEADERROUNDTRIPXREC", kDimensions[] = "DIMSTYLEDATA";
constexpr const char* kVariables[] = {"INSUNITS", "MEASUREMENT"};
// In the extension dictionary of an object: sections, each led by its name.
constexpr char kSections[] = "ACAD_XREC_ROUNDTRIP";
constexpr char kPlotted[] = "PLOTBIT", kWeight[] = "LINEWEIGHT", kStyle[] = "ACADR14ROUNDTRIP",
               kNames[] = "EXTNAMES";
// In the extended data of an object.
constexpr char kTrueColor[] = "RTTcAl";

constexpr int kOldName = 1, kName = 2, kShort = 70, kLong = 90, kSection = 102, kByte = 280,
              kText = 1000, kApplication = 1001, kBrace = 1002, kCode = 1070, kColor = 1071;

using Items = std::vector<OdResBufPtr>;

void append(const OdResBufPtr& chain, const Items& items) {
  OdResBufPtr last = chain->last();
  for (const OdResBufPtr& item : items) last = last->setNext(item);
}

void addSection(OdDbObject& object, const char* name, const Items& items) {
  auto& dictionary = *object.createExtensionDictionary().get<OdDbDictionary>();
  if (!dictionary.getAt(kSections).get<OdDbXrecord>())
    dictionary.setAt(kSections, odNew<OdDbXrecord>());
  auto& record = *dictionary.getAt(kSections).get<OdDbXrecord>();
  const OdResBufPtr section = OdResBuf::make(kSection, name);
  append(section, items);
  if (const OdResBufPtr others = record.rbChain())
    others->last()->setNext(section);
  else
    record.setFromRbChain(section);
}

// Those that the style of an old release doesn't have: pairs of their code and their value.
Items itemsOf(const OdDbDimVars& vars) {
  const OdDbDimVars usual;
  Items items{OdResBuf::make(kText, "DSTYLE"), OdResBuf::make(kBrace, "{")};
  for (const OdDbDimVar& row : odDbDimVars())
    if (const auto* member = std::get_if<int OdDbDimVars::*>(&row.member);
        member && row.since > OdDb::kR14 && vars.*(*member) != usual.*(*member)) {
      items.push_back(OdResBuf::make(kCode, row.code));
      items.push_back(OdResBuf::make(kShort, vars.*(*member)));
    }
  items.push_back(OdResBuf::make(kBrace, "}"));
  return items;
}

void take(OdDbDimVars& vars, const OdResBuf* item) {
  for (; item && item->next() && item->restype() != kSection; item = item->next()) {
    if (item->restype() != kCode) continue;
    const int code = item->getInt();
    item = item->next();
    for (const OdDbDimVar& row : odDbDimVars())
      if (row.code == code && row.since > OdDb::kR14 &&
          std::holds_alternative<int OdDbDimVars::*>(row.member))
        odDbSetVar(vars, row, item->getInt());
  }
}

void takeSection(OdDbObject& object, const OdString& name, const OdResBuf& first) {
  if (auto* layer = dynamic_cast<OdDbLayerTableRecord*>(&object)) {
    if (name == kPlotted) layer->setIsPlottable(first.getInt() != 0);
    if (name == kWeight) layer->setLineWeight(OdDb::lineWeightAt(first.getInt()));
  }
  if (auto* entity = dynamic_cast<OdDbEntity*>(&object); entity && name == kWeight)
    entity->setLineWeight(OdDb::lineWeightAt(first.getInt()));
  if (auto* style = dynamic_cast<OdDbDimStyleTableRecord*>(&object); style && name == kStyle)
    take(style->vars, &first);
  if (auto* record = dynamic_cast<OdDbSymbolTableRecord*>(&object); record && name == kNames)
    if (const OdResBufPtr real = first.next(); real && real->restype() == kName)
      record->setName(real->getString());
}

// Raises nothing: what can't be read says nothing.
template <class Take>
void attempt(Take&& take) {
  try {
    take();
  } catch (const OdError&) {
  }
}

void takeSections(OdDbObject& object) {
  const auto* dictionary = object.extensionDictionary().get<OdDbDictionary>();
  const auto* record = dictionary ? dictionary->getAt(kSections).get<OdDbXrecord>() : nullptr;
  for (OdResBufPtr item = record ? record->rbChain() : nullptr; item; item = item->next())
    if (item->restype() == kSection && item->next())
      attempt([&] { takeSection(object, item->getString(), *item->next()); });
}

void takeHeader(OdDbDatabase& database) {
  const OdDbDictionary* all = database.namedObjectsDictionary();
  const auto* header = all ? all->getAt(kHeader).get<OdDbDictionary>() : nullptr;
  if (!header) return;
  const auto valueOf = [header](const char* name) {
    const auto* record = header->getAt(name).get<OdDbXrecord>();
    return record ? record->rbChain() : OdResBufPtr();
  };
  for (const char* name : kVariables)
    if (const OdResBufPtr value = valueOf(name))
      attempt([&] { odDbSetVar(database.rawHeader(), *odDbFindHeaderVar(name), value->getInt()); });
  attempt([&] { take(database.rawHeader(), valueOf(kDimensions)); });
}

// Both classes that have colours which people see.
template <class Each>
void withColor(OdDbObject& object, Each&& each) {
  if (auto* entity = dynamic_cast<OdDbEntity*>(&object)) each(*entity);
  if (auto* layer = dynamic_cast<OdDbLayerTableRecord*>(&object)) each(*layer);
}

void takeTrueColor(OdDbObject& object) {
  for (OdResBufPtr item = object.xData("ACAD"); item; item = item->next()) {
    if (item->restype() != kText || item->getString() != kTrueColor) continue;
    while (item && item->restype() != kColor) item = item->next();
    if (!item) return;
    OdCmColor color = OdCmColor::fromValue(uint32_t(item->getInt()));
    if (item->next() && item->next()->restype() == kText) color.setName(item->next()->getString());
    if (color.method() == OdCmColor::kByColor)
      withColor(object, [&](auto& colored) { colored.setColor(color); });
    return;
  }
}

void storeTrueColor(OdDbObject& object) {
  withColor(object, [&](auto& colored) {
    const OdCmColor color = colored.color();
    if (color.method() != OdCmColor::kByColor) return;
    const OdResBufPtr chain = OdResBuf::make(kApplication, "ACAD");
    Items items;
    if (const OdResBufPtr others = object.xData("ACAD"))
      for (OdResBufPtr item = others->next(); item; item = item->next())
        items.push_back(odNew<OdResBuf>(*item));
    for (const OdResBufPtr& item :
         {OdResBuf::make(kText, kTrueColor), OdResBuf::make(kCode, 0),
          OdResBuf::make(kColor, int(color.value())), OdResBuf::make(kText, color.name())})
      items.push_back(item);
    append(chain, items);
    object.setXData(chain);
  });
}

}  // namespace

void odDbStoreLaterName(OdDbSymbolTableRecord& record, const OdString& name) {
  addSection(record, kNames,
             {OdResBuf::make(kOldName, record.getName()), OdResBuf::make(kName, name)});
}

void odDbStoreLaterVariables(OdDbDatabase& database, OdDb::DwgVersion version) {
  if (version < OdDb::kR13 || version > OdDb::kR2000) return;
  for (const OdDbObjectId id : database.allObjects())
    if (auto* object = id.get<OdDbObject>()) storeTrueColor(*object);
  if (version == OdDb::kR2000) return;

  OdDbDictionary& header = *database.dictionaryNamed(kHeader);
  const auto store = [&header](const char* name, const OdResBufPtr& chain) {
    const OdDbXrecordPtr record = odNew<OdDbXrecord>();
    record->setFromRbChain(chain);
    header.setAt(name, record);
  };
  for (const char* name : kVariables) {
    const auto member = std::get<int OdDbHeader::*>(odDbFindHeaderVar(name)->member);
    store(name, OdResBuf::make(kLong, database.header().*member));
  }
  const Items dimensions = itemsOf(database.header());
  append(dimensions[0], {dimensions.begin() + 1, dimensions.end()});
  store(kDimensions, dimensions[0]);

  database.table(OdDbFields::kDimStyles)
      ->forEach<OdDbDimStyleTableRecord>(
          [](OdDbDimStyleTableRecord& style) { addSection(style, kStyle, itemsOf(style.vars)); });
  database.table(OdDbFields::kLayers)
      ->forEach<OdDbLayerTableRecord>([](OdDbLayerTableRecord& layer) {
        if (!layer.isPlottable()) addSection(layer, kPlotted, {OdResBuf::make(kByte, 0)});
        if (layer.lineWeight() != OdDb::kLnWtByDefault)
          addSection(layer, kWeight,
                     {OdResBuf::make(kByte, OdDb::lineWeightIndex(layer.lineWeight()))});
      });
}

void odDbTakeLaterVariables(OdDbDatabase& database) {
  if (database.originalVersion() > OdDb::kR2000) return;
  for (const OdDbObjectId id : database.allObjects()) {
    auto* object = id.get<OdDbObject>();
    if (!object) continue;
    attempt([object] { takeTrueColor(*object); });
    if (database.originalVersion() <= OdDb::kR14) takeSections(*object);
  }
  if (database.originalVersion() <= OdDb::kR14) takeHeader(database);
}
