/*
 * Reads line style definitions from resource files into one map and finds them by name or index. A
 * load first reads the resources, then the names that point to them, and last turns the ids by
 * which resources refer to each other into indexes of definitions_. Ids count only within their
 * file, while indexes hold for the whole map, so definitions are appended and never moved. Load
 * the files before asking for the shape font, which is kept once it is built.
 */
#include "dgn/source/linestyles/OdDgLineStyleDefRscMap.h"

#include <QFile>

#include "dgn/source/fonts/OdRscFile.h"
#include "dgn/source/linestyles/OdDgSymbolShapes.h"

namespace {

constexpr uint32_t kNameList = 0x6C734E4D;  // "lsNM"

struct Name {
  uint32_t tag = 0, id = 0;
  OdString text;
};

// The names are filled up to whole words, but some programs forget that.
std::vector<Name> readNames(OdByteReader list) {
  std::vector<Name> names;
  const uint32_t listVersion = list.u32(), count = list.u32();
  if (listVersion != 5 && listVersion != 7) return names;
  // 28 bytes are the fixed part of the shorter record: version, tag, id, 12 skipped bytes and the
  // length.
  for (uint32_t i = 0; i < count && list.left() >= 28; ++i) {
    const uint32_t version = list.u32();
    // In a list of version 7 another number here means that the place in the list is lost, so the
    // names read so far are returned.
    if (listVersion == 7 && version != 7) break;
    Name& name = names.emplace_back();
    name.tag = list.u32();
    name.id = list.u32();
    list.skip(version == 7 ? 20 : 12);
    const uint32_t length = list.u32();
    name.text =
        odDecode(reinterpret_cast<const char*>(list.take(length)), int(length), kCodePage1252);
    // The stored length can include zeros behind the name.
    name.text = name.text.left(name.text.indexOf(QChar(0)));
    // Skips up to the next whole word, two bytes for a length of 10 and none for 8. Before each
    // byte it looks ahead: where the next word equals this record's version, the next record is
    // taken to begin there without filling.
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
  // Marks where the definitions of this file begin, for the pass over the links at the end.
  const size_t first = definitions_.size();
  std::map<std::pair<int, uint32_t>, uint32_t> places;  // by kind and id
  try {
    const OdRscFile resources{OdByteReader(bytes)};
    if (resources.version() != 1 && resources.version() != 10) return;
    using Link = OdDgResourceLink;
    uint64_t bytesLeft = uint64_t(bytes.size());  // no two resources share their bytes
    for (int kind : {Link::kPointSymbol, Link::kPointSymbolV7, Link::kCompound, Link::kLineCode,
                     Link::kLinePoint}) {
      Link type;
      type.setTypeTagFromKind(kind);
      for (uint32_t i = 0; i < resources.count(type.tag); ++i) {
        const auto record = OdDgLineStyleDefTableRecord::createLineStyleDefRecord(
            OdDgLineStyleResource::resourceTypeOfKind(kind));
        const OdByteReader resource = resources.resource(type.tag, i);
        // Resources that together claim more than the file holds end the reading, so a damaged
        // table can't make the map grow without bound.
        if (resource.size() > bytesLeft) throw OdError(eInvalidInput);
        bytesLeft -= resource.size();
        OdDgFiler f(resource);
        // This can throw on damaged data, so it comes before the record is entered anywhere: no
        // definition that is half read gets an index.
        record->getResource()->fields(f);
        const uint32_t index = uint32_t(definitions_.size());
        places[{kind, resources.id(type.tag, i)}] = index;
        definitions_.push_back(record);
        if (record->getResourceType() == OdDgLineStyleResource::kPointSymbol)
          pointSymbols_[index] = kind == Link::kPointSymbolV7;
      }
    }
    // Names come after the resources because they need places to get from an id to an index.
    if (resources.count(kNameList))
      for (const Name& name : readNames(resources.resource(kNameList, 0))) {
        Entry entry{{name.tag, name.id}, path};
        // A positive kind means a resource of this file; the name is dropped if that wasn't read.
        // Otherwise only ids with the top bit set are kept, as internal styles.
        if (entry.link.kind() > 0) {
          const auto place = places.find({entry.link.kind(), name.id});
          if (place == places.end()) continue;
          entry.link.id = place->second;
          definitions_[entry.link.id]->setName(name.text);
        } else if (int32_t(name.id) >= 0) {
          continue;  // an id of something else
        }
        const auto [known, isNew] = names_.emplace(name.text, entry);
        // A name that is already known takes the newer definition but keeps the file that brought
        // it first.
        if (!isNew) known->second.link = entry.link;
      }
  } catch (const OdError&) {
    // What was read before the damage stays.
  }
  // Runs after damage too, so the definitions that were read get proper links. Starting at first
  // matters: links of earlier files hold indexes already and would be translated twice. If a link
  // names id 7 and that became definition 12, its id is now 12; a link to something that wasn't
  // found is cleared.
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
  // Reached only without an exact match. Among names that differ just in case, the first in the
  // map's order wins.
  for (const auto& [known, entry] : names_)
    if (odEqualNoCase(known, name)) return &entry;
  return nullptr;
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefRscMap::getRscLineStyleDefinition(
    const OdString& name) const {
  const std::optional<uint32_t> index = getRscLineStyleIndexByName(name);
  return index ? getRscLineStyleDefinitionByIndex(*index) : nullptr;
}

OdDgLineStyleDefTableRecordPtr OdDgLineStyleDefRscMap::getRscLineStyleDefinitionByIndex(
    uint32_t index) const {
  return index < definitions_.size() ? definitions_[index] : nullptr;
}

OdString OdDgLineStyleDefRscMap::getRscLineStyleNameAt(size_t i) const {
  // Walks the map from its beginning, so the cost grows with the index.
  return i < names_.size() ? std::next(names_.begin(), long(i))->first : OdString();
}

OdString OdDgLineStyleDefRscMap::getRscLineStyleFileName(const OdString& name) const {
  const Entry* entry = find(name);
  return entry ? entry->file : OdString();
}

std::optional<uint32_t> OdDgLineStyleDefRscMap::getRscLineStyleIndexByName(
    const OdString& name) const {
  const Entry* entry = find(name);
  // For an internal style the id in the link is no index and must not be used as one.
  if (!entry || entry->link.kind() <= 0) return {};
  return entry->link.id;
}

uint32_t OdDgLineStyleDefRscMap::getInternalStyleByName(const OdString& name) const {
  const Entry* entry = find(name);
  return entry ? entry->link.internalStyle() : 0;
}

OdSmartPtr<OdFont> OdDgLineStyleDefRscMap::getRscShapeFont(OdDgHostAppServices& services) const {
  if (!shapeFont_) shapeFont_ = buildRscShapeFont(services, *this);
  return shapeFont_;
}
