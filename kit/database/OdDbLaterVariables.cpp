/*
 * Keeps what an old DWG release has no room for, and takes it back after loading. When saving,
 * odDbStoreLaterVariables() puts header values into records of a named dictionary, line weights,
 * plot flags and dimension variables into sections of an extension dictionary, and true colours
 * into extended data. odDbTakeLaterVariables() reads the records and sections, and
 * odDbTakeTrueColor() the colour of a single object. Each store function has a counterpart that
 * expects the same codes in the same order, so change them in pairs.
 */
#include "kit/database/OdDbLaterVariables.h"

#include "kit/database/OdDbDatabase.h"
#include "kit/database/OdDbDictionary.h"
#include "kit/database/OdDbEntity.h"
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
constexpr char kTrueColor[] = "RTTcAl", kNoName[] = "$$NoName$$";
// Sets the sign bit, and the index is got back by masking it off: 5 is stored as -32763, and
// -32763 & 0x7FFF is 5 again.
constexpr int kIndexMark = -0x8000;  // in 16 bits

constexpr int kOldName = 1, kName = 2, kShort = 70, kLong = 90, kSection = 102, kByte = 280,
              kText = 1000, kApplication = 1001, kBrace = 1002, kCode = 1070, kColor = 1071;

using Items = std::vector<OdResBufPtr>;

// Needs at least one item, as the first is returned and the last is ended. Ending it matters: an
// item from a former chain may still lead on to items that were dropped.
OdResBufPtr chainOf(const Items& items) {
  OdResBufPtr last;
  for (const OdResBufPtr& item : items) last = last ? last->setNext(item) : item;
  last->setNext(nullptr);
  return items[0];
}

OdDbXrecord& recordNamed(OdDbDictionary& dictionary, const char* name) {
  // An entry of that name which isn't a record is replaced, so the reference below always has
  // something behind it.
  if (!dictionary.getAt(name).get<OdDbXrecord>()) dictionary.setAt(name, odNew<OdDbXrecord>());
  return *dictionary.getAt(name).get<OdDbXrecord>();
}

// In place of a former one of that name.
void setSection(OdDbObject& object, const char* name, const Items& section) {
  OdDbXrecord& record =
      recordNamed(*object.createExtensionDictionary().get<OdDbDictionary>(), kSections);
  Items items;
  bool isFormer = false;
  for (OdResBufPtr item = record.rbChain(); item; item = item->next()) {
    // Changes only at a section's name, so all items up to the next name are dropped with it. From
    // sections A, LINEWEIGHT, B a new LINEWEIGHT makes A, B, LINEWEIGHT. Items before the first
    // name are kept.
    if (item->restype() == kSection) isFormer = item->getString() == name;
    if (!isFormer) items.push_back(item);
  }
  items.push_back(OdResBuf::make(kSection, name));
  items.insert(items.end(), section.begin(), section.end());
  record.setFromRbChain(chainOf(items));
}

void setWeight(OdDbObject& object, int weight) {
  // The index of the weight, not the weight: takeSection() turns it back with lineWeightAt().
  setSection(object, kWeight, {OdResBuf::make(kByte, OdDb::lineWeightIndex(weight))});
}

// The variables that the style of an old release doesn't have: pairs of their code and their value.
Items itemsOf(const OdDbDimVars& vars) {
  const OdDbDimVars usual;
  Items items{OdResBuf::make(kText, "DSTYLE"), OdResBuf::make(kBrace, "{")};
  // Only whole numbers that differ from a fresh OdDbDimVars are written. A variable left out
  // therefore means its usual value, and take() doesn't touch it.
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
  // Ends at the next section's name, as the sections share one chain. Asking for next() makes sure
  // that a code has its value; a null item does nothing.
  for (; item && item->next() && item->restype() != kSection; item = item->next()) {
    if (item->restype() != kCode) continue;
    const int code = item->getInt();
    // Steps from the code to its value, and the loop then goes past both. In DSTYLE, {, 1070, 70,
    // } only the 1070 starts a pair; the text and the braces are passed over.
    item = item->next();
    for (const OdDbDimVar& row : odDbDimVars())
      if (row.code == code && row.since > OdDb::kR14 &&
          std::holds_alternative<int OdDbDimVars::*>(row.member))
        odDbSetVar(vars, row, item->getInt());
  }
}

// The first item is the one after the section's name. Names that don't suit the object's class are
// ignored.
void takeSection(OdDbObject& object, const OdString& name, const OdResBuf& first) {
  if (auto* layer = dynamic_cast<OdDbLayerTableRecord*>(&object)) {
    if (name == kPlotted) layer->setIsPlottable(first.getInt() != 0);
    if (name == kWeight) layer->setLineWeight(OdDb::lineWeightAt(first.getInt()));
  }
  if (auto* entity = dynamic_cast<OdDbEntity*>(&object); entity && name == kWeight)
    entity->setLineWeight(OdDb::lineWeightAt(first.getInt()));
  if (auto* style = dynamic_cast<OdDbDimStyleTableRecord*>(&object); style && name == kStyle)
    take(style->vars, &first);
  // The old name comes first and the real one second, as odDbStoreLaterName() wrote them. The code
  // is checked, so a section cut short leaves the record its name.
  if (auto* record = dynamic_cast<OdDbSymbolTableRecord*>(&object); record && name == kNames)
    if (const OdResBufPtr real = first.next(); real && real->restype() == kName)
      record->setName(real->getString());
}

// Raises nothing: what can't be read says nothing.
template <class Take>
void attempt(Take&& take) {
  // Only OdError is held back. What was set before it was raised stays set.
  try {
    take();
  } catch (const OdError&) {
  }
}

void takeSections(OdDbObject& object) {
  const auto* dictionary = object.extensionDictionary().get<OdDbDictionary>();
  const auto* record = dictionary ? dictionary->getAt(kSections).get<OdDbXrecord>() : nullptr;
  // Tried section by section, so that a bad one doesn't cost the others. A name at the very end
  // has no item to hand on and is skipped.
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
  // Each value is tried by itself too; a missing record leaves the variable as it was loaded.
  for (const char* name : kVariables)
    if (const OdResBufPtr value = valueOf(name))
      attempt([&] { odDbSetVar(database.rawHeader(), *odDbFindHeaderVar(name), value->getInt()); });
  attempt([&] { take(database.rawHeader(), valueOf(kDimensions)); });
}

// Whose data they are. Made once, as every object of a drawing is asked.
const OdString& drawingProgram() {
  static const OdString name("ACAD");
  return name;
}

// Both classes that have colours which people see.
template <class Each>
void withColor(OdDbObject& object, Each&& each) {
  // Looked up by id, so for an object that isn't in a drawing nothing is called.
  if (auto* entity = object.objectId().get<OdDbEntity>()) each(*entity);
  if (auto* layer = object.objectId().get<OdDbLayerTableRecord>()) each(*layer);
}

// Between them stands the index that the old release shows. When that has changed, somebody has
// given the object another colour.
void takeTrueColor(OdDbObject& object) {
  // The items follow each other as mark, index, value and name. The mark is searched for, as other
  // data of the same application may stand before it.
  OdResBufPtr item = object.xData(drawingProgram());
  while (item && !(item->restype() == kText && item->getString() == kTrueColor))
    item = item->next();
  const OdResBufPtr index = item ? item->next() : nullptr, value = index ? index->next() : nullptr;
  if (!value || index->restype() != kCode || value->restype() != kColor) return;
  OdCmColor color = OdCmColor::fromValue(uint32_t(value->getInt()));
  if (const OdResBufPtr name = value->next();
      name && name->restype() == kText && name->getString() != kNoName)
    color.setName(name->getString());
  if (color.method() == OdCmColor::kByColor)
    withColor(object, [&](auto& colored) {
      // With -32763 stored, the colour is given back only to an object that still shows 5; one
      // that shows 1 by now keeps its 1.
      if (colored.color().colorIndex() == (index->getInt() & ~kIndexMark)) colored.setColor(color);
    });
}

void storeTrueColor(OdDbObject& object) {
  withColor(object, [&](auto& colored) {
    const OdCmColor color = colored.color();
    // Colours by layer, by block or by index need no such data, and their extended data stay
    // untouched.
    if (color.method() != OdCmColor::kByColor) return;
    Items items{OdResBuf::make(kApplication, "ACAD"), OdResBuf::make(kText, kTrueColor),
                OdResBuf::make(kCode, color.colorIndex() | kIndexMark),
                OdResBuf::make(kColor, int(color.value())),
                OdResBuf::make(kText, color.name().isEmpty() ? OdString(kNoName) : color.name())};
    // Four items: the mark, index, value and name, without the application's name. A former colour
    // takes up as many, so this has to follow when the list above grows.
    const size_t ownItems = items.size() - 1;
    const OdResBufPtr former = object.xData(drawingProgram());
    // Begins after the application's name, which the new items have already. A former colour is
    // skipped, and what else the application stored is kept behind the new one.
    for (OdResBufPtr item = former ? former->next() : nullptr; item; item = item->next()) {
      const bool isFormerColor = item->restype() == kText && item->getString() == kTrueColor;
      for (size_t i = 0; isFormerColor && item && i < ownItems; ++i) item = item->next();
      if (!item) break;
      // A copy, so that chainOf() links new items and not those of the former chain.
      items.push_back(odNew<OdResBuf>(*item));
    }
    object.setXData(chainOf(items));
  });
}

}  // namespace

// Call it while the record still bears its old name, since getName() supplies the first of the
// two.
void odDbStoreLaterName(OdDbSymbolTableRecord& record, const OdString& name) {
  setSection(record, kNames,
             {OdResBuf::make(kOldName, record.getName()), OdResBuf::make(kName, name)});
}

void odDbStoreLaterLook(OdDbEntity& entity, OdDb::DwgVersion version) {
  // Older releases than R13 get nothing, and later ones than R2000 need nothing of this.
  if (version < OdDb::kR13 || version > OdDb::kR2000) return;
  storeTrueColor(entity);
  // R2000 has line weights of its own, so only the colour is stored for it. An entity without a
  // section is one by layer.
  if (version != OdDb::kR2000 && entity.lineWeight() != OdDb::kLnWtByLayer)
    setWeight(entity, entity.lineWeight());
}

void odDbStoreLaterVariables(OdDbDatabase& database, OdDb::DwgVersion version) {
  if (version < OdDb::kR13 || version > OdDb::kR2000) return;
  for (const OdDbObjectId id : database.allObjects())
    if (auto* entity = id.get<OdDbEntity>()) odDbStoreLaterLook(*entity, version);
  database.table(OdDbFields::kLayers)->forEach<OdDbLayerTableRecord>(storeTrueColor);
  // For R2000 the colours above are all; the rest is for R13 and R14.
  if (version == OdDb::kR2000) return;

  OdDbDictionary& header = *database.dictionaryNamed(kHeader);
  for (const char* name : kVariables) {
    // Raises when the variable isn't a whole number, so only such ones may be added to kVariables.
    const auto member = std::get<int OdDbHeader::*>(odDbFindHeaderVar(name)->member);
    recordNamed(header, name).setFromRbChain(OdResBuf::make(kLong, database.header().*member));
  }
  recordNamed(header, kDimensions).setFromRbChain(chainOf(itemsOf(database.header())));

  database.table(OdDbFields::kDimStyles)
      ->forEach<OdDbDimStyleTableRecord>(
          [](OdDbDimStyleTableRecord& style) { setSection(style, kStyle, itemsOf(style.vars)); });
  database.table(OdDbFields::kLayers)
      ->forEach<OdDbLayerTableRecord>([](OdDbLayerTableRecord& layer) {
        // Only what differs from the usual is written: a layer without these sections is plotted
        // and has the default weight.
        if (!layer.isPlottable()) setSection(layer, kPlotted, {OdResBuf::make(kByte, 0)});
        if (layer.lineWeight() != OdDb::kLnWtByDefault) setWeight(layer, layer.lineWeight());
      });
}

void odDbTakeTrueColor(OdDbObject& object) {
  attempt([&object] { takeTrueColor(object); });
}

void odDbTakeLaterVariables(OdDbDatabase& database) {
  // Judged by the release the file came in. Colours aren't taken here, as R2000 files carry them
  // too: odDbTakeTrueColor() does that for each object it is given.
  if (database.originalVersion() > OdDb::kR14) return;
  for (const OdDbObjectId id : database.allObjects())
    if (auto* object = id.get<OdDbObject>()) takeSections(*object);
  takeHeader(database);
}
