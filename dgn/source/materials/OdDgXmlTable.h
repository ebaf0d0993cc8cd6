// Tables that keep each record as XML in an XAttribute of its own. A record is a copy: changing it
// changes nothing before it is set.
#pragma once

#include <algorithm>
#include <optional>

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/xattributes/OdDgXmlXAttribute.h"

struct OdDgXmlTableRecord {
  uint32_t entryId = 0;
  OdDgXmlPropertyList settings;  // by the names that the XML has for them
  OdString getName() const { return settings.getValue("Name"); }
  void setName(const OdString& name) { settings.setProperty({"Name", name}); }
};

template <class Record, class XAttribute>
class OdDgXmlTable : public OdDgElement {
 public:
  std::vector<Record> getRecords() const {
    std::vector<Record> records;
    for (const OdDgXAttributePtr& x : getXAttributes(XAttribute::kHandlerId))
      if (const auto xml = XAttribute::cast(x)) {
        records.emplace_back();
        records.back().entryId = xml->getXAttributeId();
        records.back().settings = readXmlPropertyList(xml->getXmlString());
      }
    return records;
  }
  std::optional<Record> getAt(uint32_t entryId) const {
    return find([entryId](const Record& r) { return r.entryId == entryId; });
  }
  std::optional<Record> getAt(const OdString& name) const {
    return find([&name](const Record& r) { return r.getName() == name; });
  }
  // Gives it another entry id where that one is taken; 106 without a name, 104 for a taken one.
  uint32_t add(Record record) {
    if (record.getName().isEmpty()) throw OdError(eEmptyRecordName);
    if (getAt(record.getName())) throw OdError(eDuplicateRecordName);
    std::vector<Record> records = getRecords();
    while (getAt(record.entryId)) ++record.entryId;
    records.push_back(record);
    store(records);
    return record.entryId;
  }
  void set(const Record& record) {  // in place of the one that has its entry id
    std::vector<Record> records = getRecords();
    for (Record& r : records)
      if (r.entryId == record.entryId) r = record;
    store(records);
  }
  void remove(uint32_t entryId) {
    std::vector<Record> records = getRecords();
    records.erase(std::remove_if(records.begin(), records.end(),
                                 [entryId](const Record& r) { return r.entryId == entryId; }),
                  records.end());
    store(records);
  }

 protected:
  virtual uint32_t extendedElementType() const = 0;
  void fields(OdDgFiler& f) override {
    auto count = uint32_t(getRecords().size());
    f.u32(word_);
    f.u32(count);
  }

 private:
  template <class Test>
  std::optional<Record> find(Test test) const {
    for (const Record& r : getRecords())
      if (test(r)) return r;
    return {};
  }
  void store(const std::vector<Record>& records) {
    removeXAttributes(XAttribute::kHandlerId);
    for (const Record& r : records) {
      XAttribute xml;
      xml.setXAttributeId(r.entryId);
      xml.setXmlString(writeXmlPropertyList(r.settings));
      addXAttribute(&xml);
    }
    if (findXAttribute<OdDgExtendedElementTypeXAttribute>()) return;
    OdDgExtendedElementTypeXAttribute type;
    type.setXAttributeId(1);
    type.elementType = extendedElementType();
    addXAttribute(&type);
  }
  uint32_t word_ = 0;  // carried
};
