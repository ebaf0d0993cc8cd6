/*
 * Works out from the XAttributes of a prototype element how its schema lays out records, and
 * builds such an element where a design has none. Loading takes in just the index and the name;
 * the layout of the classes is made at the first getLayout() and kept until attachedDataLoaded()
 * drops it. createPrivateTableSchema() looks for the prototype by name, makes it with a
 * description and a header record if need be, and then adds the classes that its layout lacks.
 * Adding a record drops the kept layout, so that the next getLayout() sees the addition.
 */
#include "dgn/source/tableelements/OdDgTablePrototypeElement.h"

#include <unordered_map>

#include "dgn/source/tableelements/OdDgSchemaDescriptionXAttribute.h"
#include "dgn/source/tableelements/OdDgTableElementSchemaXAttribute.h"
#include "dgn/source/tableelements/OdDgTablePrototypeSchemas.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

ODRX_DEFINE(OdDgPrototypeElementTable)
ODRX_DEFINE(OdDgTablePrototypeElement)

namespace {

using Schema = OdDgTableElementSchema;
using Record = OdDgTableElementSchemaXAttribute;
using Description = OdDgSchemaDescriptionXAttribute;
using DescriptionItem = OdDgTableSchemaDescriptionItem;

// The records of one class that a prototype has, each with its XAttribute.
template <class T>
std::vector<std::pair<OdSmartPtr<Record>, OdSmartPtr<T>>> recordsOf(const OdDgElement& prototype) {
  std::vector<std::pair<OdSmartPtr<Record>, OdSmartPtr<T>>> found;
  // Other XAttributes, and records of other classes, are passed over. The pair lets a caller
  // change the record and then replace its XAttribute, as remapLinkageIds() does.
  for (const OdDgXAttributePtr& x : prototype.getXAttributes(Record::kHandlerId))
    if (const auto record = Record::cast(x))
      if (const auto schema = T::cast(record->getSchema())) found.emplace_back(record, schema);
  return found;
}

OdDgSchemaClassLayoutPtr usualLayout(uint32_t type) {
  return OdDgTablePropertySchema::cast(createTableElementSchema(type))->getLayout();
}

// By the numbers of their XAttributes. No value lies among the first bits, or as far as this.
std::unordered_map<uint32_t, OdDgSchemaClassLayout::Property> propertiesOf(
    const OdDgElement& prototype) {
  constexpr uint32_t kMinOffset = 4, kMaxOffset = 4096;
  std::unordered_map<uint32_t, OdDgSchemaClassLayout::Property> properties;
  for (const OdDgXAttributePtr& x : prototype.getXAttributes(Description::kHandlerId)) {
    const auto description = Description::cast(x);
    const auto item = description ? DescriptionItem::cast(description->getItem()) : nullptr;
    // The item that addClass() makes for the class itself is no property and drops out here, so
    // getLayout() finds nothing under its number and skips it.
    if (!item || !item->isProperty()) continue;
    const uint32_t offset = item->getByteOffset();
    if (offset >= kMinOffset && offset <= kMaxOffset)
      properties[x->getXAttributeId()] = {item->getName(), item->getValueType(), offset,
                                          item->getNullMask()};
  }
  return properties;
}

}  // namespace

// --- the prototype

void OdDgTablePrototypeElement::attachedDataLoaded() {
  layout_.reset();
  const auto descriptions = recordsOf<OdDgTablePrototypeDescriptionSchema>(*this);
  if (descriptions.empty()) return;
  schemaIndex_ = uint16_t(descriptions[0].second->getPrototypeIndex());
  schemaName_ = descriptions[0].second->getName();
}

const OdDgTableSchemaLayout& OdDgTablePrototypeElement::getLayout() const {
  if (layout_) return *layout_;
  // Begun at once: reading the records may lead here again, should one be of this very schema.
  layout_.emplace();
  // Filled apart from layout_, so that a call from within gets an empty layout and not half of
  // one.
  OdDgTableSchemaLayout layout;
  const auto descriptions = recordsOf<OdDgTablePrototypeDescriptionSchema>(*this);
  if (!descriptions.empty()) {
    layout.word1 = descriptions[0].second->getSchemaWord1();
    layout.word2 = descriptions[0].second->getSchemaWord2();
  }
  const auto properties = propertiesOf(*this);
  for (const auto& [record, item] : recordsOf<OdDgTablePrototypeItemSchema>(*this)) {
    // The first record with a class index wins. Indexes of classes that aren't known here are kept
    // too, so that addClass() doesn't give them out again.
    if (!layout.classIndexes.insert(uint16_t(item->getClassIndex())).second) continue;
    for (uint32_t type = 0; type < layout.classes.size(); ++type) {
      if (layout.classes[type] || usualLayout(type)->name != item->getName()) continue;
      OdDgSchemaClassLayout made{item->getName(), uint16_t(item->getClassIndex()), {}};
      for (size_t i = 0; i < item->getIdCount(); ++i)
        if (const auto p = properties.find(item->getIdAt(i)); p != properties.end())
          made.properties.push_back(p->second);
      // Without a usable description the class keeps the index from its record but takes the usual
      // places of the properties.
      if (made.properties.empty()) made.properties = usualLayout(type)->properties;
      layout.classes[type] = std::make_shared<const OdDgSchemaClassLayout>(std::move(made));
    }
  }
  return *(layout_ = std::move(layout));
}

void OdDgTablePrototypeElement::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgElement::remapLinkageIds(mapping);
  const auto descriptions = recordsOf<OdDgTablePrototypeDescriptionSchema>(*this);
  if (!database() || descriptions.empty()) return;
  const auto table = database()->getPrototypeElementTable();
  // An index that leads back to this element is its own and stays. Otherwise the element takes the
  // lowest free one, in the member and in its description record alike: with index 3, where 1, 2
  // and 3 are taken, it gets 4.
  if (table->getAt(schemaIndex_) == elementId()) return;
  schemaIndex_ = table->getFreeSchemaIndex();
  descriptions[0].second->setPrototypeIndex(schemaIndex_);
  replaceXAttribute(descriptions[0].first);
}

void OdDgTablePrototypeElement::addRecord(const OdDgTableElementSchemaPtr& schema) {
  Record record(schema, 0);
  record.setXAttributeId(std::max(1u, xAttributes()->nextXAttributeId(Record::kHandlerId)));
  addXAttribute(&record);
  // Takes the index and the name from the description, if there is one, and drops the kept layout,
  // which lacks the new record.
  attachedDataLoaded();
}

void OdDgTablePrototypeElement::addClass(const OdDgSchemaClassLayout& layout) {
  const auto item = OdDgTablePrototypeItemSchema::createObject();
  uint32_t number = std::max(1u, xAttributes()->nextXAttributeId(Description::kHandlerId));
  const auto describe = [&](const OdDgSchemaDescriptionItemPtr& what, uint32_t nullFlags) {
    Description description;
    description.setXAttributeId(number);
    description.setNullFlags(nullFlags);
    description.setItem(what);
    addXAttribute(&description);
    item->appendId(number++);
  };
  // The class comes first and its properties follow under consecutive numbers, so four properties
  // give five ids.
  describe(DescriptionItem::createObject(), Description::kNullFlagsOfClass);
  for (const OdDgSchemaClassLayout::Property& p : layout.properties) {
    const auto property = DescriptionItem::createObject();
    property->setItemKind(DescriptionItem::kProperty);
    property->setName(p.name);
    property->setValueType(p.type);
    property->setByteOffset(p.offset);
    property->setNullMask(p.nullMask);
    describe(property, Description::kNullFlagsOfProperty);
  }

  // Refers into the kept layout, which addRecord() drops, so the index has to be found before that
  // call. Where 7 is wanted but 7 and 8 are taken, the class gets 9.
  const std::set<uint32_t>& taken = getLayout().classIndexes;
  uint32_t index = layout.index;
  while (taken.count(index)) ++index;
  // Five ids leave the lowest five bits zero. The shift needs fewer than 64 ids, so a class may
  // have 62 properties at most.
  const uint64_t mask = UINT64_MAX << item->getIdCount();  // a bit for each id that isn't there
  item->setClassIndex(index);
  item->setName(layout.name);
  // Up to 32 ids the upper half is cut off, which makes fields() write a mask of four bytes. From
  // 33 on the mask is above UINT32_MAX and takes eight.
  item->setClassMask(item->getIdCount() <= 32 ? uint32_t(mask) : mask);
  addRecord(item);
}

OdSmartPtr<OdDgTablePrototypeElement> createPrivateTableSchema(OdDgDatabase& database) {
  const OdDgQuietChanges quiet(&database);
  const auto table = database.getPrototypeElementTable();
  auto prototype = table->getAt(OdString(kOdDgPrivateTableSchema))
                       .open<OdDgTablePrototypeElement>(kOdDgForWrite);
  if (!prototype) {
    prototype = OdDgTablePrototypeElement::createObject();
    odDgEnsureExtendedType(*prototype, OdDgTablePrototypeElement::kExtendedType, 0);
    const auto description = OdDgTablePrototypeDescriptionSchema::createObject();
    // Asked for while the prototype is still outside the table, so its own index doesn't count as
    // taken.
    description->setPrototypeIndex(table->getFreeSchemaIndex());
    prototype->addRecord(description);
    prototype->addRecord(OdDgTablePrototypeHeaderSchema::createObject());
    table->add(prototype);
  }
  // The layout is asked for anew with each type, since addClass() drops it. A prototype that has
  // all these classes gets nothing added.
  for (uint32_t type :
       {Schema::kCellData, Schema::kColumnData, Schema::kEdgeRun, Schema::kFill, Schema::kMergeData,
        Schema::kRowData, Schema::kSymbology, Schema::kTableData})
    if (!prototype->getLayout().classes[type]) prototype->addClass(*usualLayout(type));
  return prototype;
}

// --- their table

OdDgElementId OdDgPrototypeElementTable::getAt(const OdString& schemaName) const {
  OdDgElementId found;
  forEach(kOdDgForRead, [&](const OdDgTablePrototypeElement& e) {
    if (found.isNull() && e.getSchemaName() == schemaName) found = e.elementId();
  });
  return found;
}

OdDgElementId OdDgPrototypeElementTable::getAt(uint16_t schemaIndex) const {
  OdDgElementId found;
  forEach(kOdDgForRead, [&](const OdDgTablePrototypeElement& e) {
    if (found.isNull() && e.getSchemaIndex() == schemaIndex) found = e.elementId();
  });
  return found;
}

uint16_t OdDgPrototypeElementTable::getFreeSchemaIndex() const {
  std::set<uint16_t> taken;
  forEach(kOdDgForRead,
          [&](const OdDgTablePrototypeElement& e) { taken.insert(e.getSchemaIndex()); });
  // Where 1, 2 and 4 are taken this gives 3; the search ends at 65535 at the latest.
  uint16_t index = 1;
  while (taken.count(index) && index < UINT16_MAX) ++index;
  return index;
}

void OdDgPrototypeElementTable::add(OdDgElement* element) {
  if (element) design().addNonModelElement(element);
}
