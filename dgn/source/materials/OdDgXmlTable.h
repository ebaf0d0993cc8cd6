// Tables that keep each record as XML in an XAttribute of its own. A record is a copy: changing it
// changes nothing before it is set.
#pragma once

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
  // Gives it another entry id where that one is taken; eEmptyRecordName without a name,
  // eDuplicateRecordName for a taken one.
  uint32_t add(Record record) {
    if (record.getName().isEmpty()) throw OdError(eEmptyRecordName);
    if (getAt(record.getName())) throw OdError(eDuplicateRecordName);
    // Only the first may have number 0.
    if (!record.entryId && !getXAttributes(XAttribute::kHandlerId).empty()) record.entryId = 1;
    while (xAttributes() && xAttributes()->find(XAttribute::kHandlerId, record.entryId))
      ++record.entryId;
    addXAttribute(xmlOf(record).get());
    if (!findXAttribute<OdDgExtendedElementTypeXAttribute>()) {
      OdDgExtendedElementTypeXAttribute type;
      type.setXAttributeId(1);
      type.setElementHandlerId(extendedElementType());
      addXAttribute(&type);
    }
    return record.entryId;
  }
  // In place of the one that has its entry id.
  void set(const Record& record) { replaceXAttribute(xmlOf(record).get()); }
  virtual void remove(uint32_t entryId) { removeXAttribute(XAttribute::kHandlerId, entryId); }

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
  static OdSmartPtr<XAttribute> xmlOf(const Record& record) {
    const auto xml = odNew<XAttribute>();
    xml->setXAttributeId(record.entryId);
    xml->setXmlString(writeXmlPropertyList(record.settings));
    return xml;
  }
  uint32_t word_ = 0;  // carried
};
