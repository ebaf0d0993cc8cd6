#include "dgn/source/itemtypes/OdDgElementTemplate.h"

#include <algorithm>

ODRX_DEFINE(OdDgTemplateHeaderXAttribute)
ODRX_DEFINE(OdDgElementTemplate)

void OdDgTemplateHeaderXAttribute::fields(OdDgFiler& f) {
  auto length = uint32_t(name.size());
  for (uint32_t* word : {&words_[0], &words_[1], &templateId, &group, &length}) f.u32(*word);
  if (f.reading()) f.in().checkedCount(length, 2);
  f.text(name, int(length));
  f.u8(tag_);
  if (parent > UINT32_MAX) parent = 0;
  if (!f.reading() || f.left() >= 4) f.u32(parent);
}

OdSmartPtr<OdDgTemplateHeaderXAttribute> OdDgElementTemplate::templateHeader() const {
  const auto header = findXAttribute<OdDgTemplateHeaderXAttribute>();
  return header ? header : odNew<OdDgTemplateHeaderXAttribute>();
}

void OdDgElementTemplate::store(OdDgTemplateHeaderXAttribute& header) {
  removeXAttributes(header.kHandlerId);
  addXAttribute(&header);
}

void OdDgElementTemplate::setName(const OdString& name) {
  const auto header = templateHeader();
  header->name = name;
  store(*header);
}

void OdDgElementTemplate::setTemplateId(uint32_t id) {
  const auto header = templateHeader();
  header->templateId = id;
  store(*header);
}

void OdDgElementTemplate::setParentHandle(uint64_t group) {
  const auto header = templateHeader();
  header->parent = group;
  store(*header);
}

void OdDgElementTemplate::setGroup(bool on) {
  const auto header = templateHeader();
  header->group = on;
  store(*header);
}

void OdDgElementTemplateTable::add(OdDgElementTemplate* element) {
  if (element && !element->getTemplateId()) {
    uint32_t highest = 0;
    forEachChild(element->getParentHandle(), [&highest](OdDgElementTemplate& t) {
      highest = std::max(highest, t.getTemplateId());
    });
    element->setTemplateId(highest + 1);
  }
  OdDgNonDBROCollection::add(element);
}
