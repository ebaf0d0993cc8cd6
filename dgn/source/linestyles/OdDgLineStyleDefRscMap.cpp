#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"

#include <QFile>

namespace {

constexpr uint32_t kNameList = 0x6C734E4D;  // "lsNM"

// What a resource file holds of one type: for each id the resource's place.
struct Directory {
  std::vector<std::pair<uint32_t, OdByteReader>> resources;
};

std::map<uint32_t, Directory> readDirectories(const OdByteReader& file) {
  OdByteReader head = file.slice(76, 12);
  const uint32_t at = head.u32(), count = head.u32(), version = head.u32();
  std::map<uint32_t, Directory> all;
  if (version != 1 && version != 10) return all;
  for (uint64_t i = 0; i < count; ++i) {
    OdByteReader type = file.slice(at + i * 24, 24);
    type.skip(4);
    const uint32_t tag = type.u32(), resources = type.u32(), offset = type.u32();
    Directory directory;
    for (uint64_t r = 0; tag && r < resources; ++r) {
      OdByteReader entry = file.slice(offset + r * 32, 32);
      entry.skip(4);
      const uint32_t id = entry.u32(), start = entry.u32(), size = entry.u32();
      directory.resources.emplace_back(id, file.slice(start, size));
    }
    if (tag) all[tag] = directory;
  }
  return all;
}

struct Name {
  uint32_t tag = 0, id = 0;
  OdString text;
};

// The names are filled up to whole words, but some programs forget that.
std::vector<Name> readNames(OdByteReader list) {
  std::vector<Name> names;
  const uint32_t listVersion = list.u32(), count = list.u32();
  if (listVersion != 5 && listVersion != 7) return names;
  for (uint32_t i = 0; i < count && list.left() >= 28; ++i) {
    const uint32_t version = list.u32();
    if (listVersion == 7 && version != 7) break;
    Name& name = names.emplace_back();
    name.tag = list.u32();
    name.id = list.u32();
    list.skip(version == 7 ? 20 : 12);
    const uint32_t length = list.u32();
    name.text =
        odDecode(reinterpret_cast<const char*>(list.take(length)), int(length), kCodePage1252);
    name.text = name.text.left(name.text.indexOf(QChar(0)));
    for (uint32_t pad = length % 4; pad % 4 && list.left() >= 4; ++pad) {
      if (list.slice(list.tell(), 4).u32() == version) break;
      list.skip(1);
    }
  }
  return names;
}

}  // namespace

void OdDgLineStyleDefRscMap::loadResourceFile(const OdString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return;
  const QByteArray bytes = file.readAll();
  const size_t first = definitions_.size();
  std::map<std::pair<int, uint32_t>, uint32_t> places;  // by kind and id
  try {
    const std::map<uint32_t, Directory> directories = readDirectories(OdByteReader(bytes));
    for (int kind = 1; kind <= 5; ++kind) {
      OdDgResourceLink type;
      type.setKind(OdDgResourceLink::Kind(kind));
      const auto it = directories.find(type.tag);
      if (it == directories.end()) continue;
      for (const auto& [id, data] : it->second.resources) {
        static constexpr uint16_t kTypes[] = {0, 1, 1, 2, 4, 3};
        const auto resource = OdDgLineStyleResource::createLineStyleResource(kTypes[kind]);
        OdDgFiler f(data);
        resource->fields(f);
        places[{kind, id}] = uint32_t(definitions_.size());
        definitions_.push_back(odNew<OdDgLineStyleDefTableRecord>());
        definitions_.back()->setResource(resource);
      }
    }
    const auto list = directories.find(kNameList);
    if (list != directories.end() && !list->second.resources.empty())
      for (const Name& name : readNames(list->second.resources[0].second)) {
        const int kind = OdDgResourceLink::lineStyleResourceKindFromTag(name.tag);
        Entry entry{name.id, path};
        if (kind > 0) {
          const auto place = places.find({kind, name.id});
          if (place == places.end()) continue;
          entry.index = place->second;
          definitions_[entry.index]->setName(name.text);
        } else if (entry.isDefinition()) {
          continue;  // an id of something else
        }
        const auto [known, isNew] = names_.emplace(name.text, entry);
        if (!isNew) known->second.index = entry.index;
      }
  } catch (const OdError&) {
    // What was read before the damage stays.
  }
  for (size_t i = first; i < definitions_.size(); ++i)
    for (OdDgResourceLink* link : definitions_[i]->getResource()->links()) {
      if (link->kind() <= 0) continue;
      const auto place = places.find({link->kind(), link->id});
      if (place == places.end())
        *link = {};
      else
        link->id = place->second;
    }
}

const OdDgLineStyleDefRscMap::Entry* OdDgLineStyleDefRscMap::find(const OdString& name) const {
  const auto exact = names_.find(name);
  if (exact != names_.end()) return &exact->second;
  for (const auto& [known, entry] : names_)
    if (odEqualNoCase(known, name)) return &entry;
  return nullptr;
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefRscMap::getRscLineStyleDefinition(
    const OdString& name) const {
  const Entry* entry = find(name);
  return entry && entry->isDefinition() ? getRscLineStyleDefinitionByIndex(entry->index) : nullptr;
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefRscMap::getRscLineStyleDefinitionByIndex(
    uint32_t index) const {
  return index < definitions_.size() ? definitions_[index] : nullptr;
}
