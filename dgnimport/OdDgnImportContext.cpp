#include "dgnimport/OdDgnImportContext.h"

#include <memory>

#include "dgn/source/tables/OdDgLevelMask.h"
#include "dgnimport/DgnImporter.h"
#include "kit/database/OdDbDimension.h"

namespace TD_DGN_IMPORT {

namespace {

// They are pointers: what a converter holds of its own context stays when an inner import begins.
std::vector<std::unique_ptr<OdDgnImportContext>>& contexts() {
  static std::vector<std::unique_ptr<OdDgnImportContext>> all;
  return all;
}

struct Reference {
  OdString key;
  uint32_t nestDepth;
};
std::vector<Reference> references;
std::vector<OdDgElementId> attachmentIds;

uint8_t exactColorIndex(uint32_t color) {
  const uint32_t rgb = (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
  const int index = OdCmColor::nearestIndex(rgb);
  return OdCmColor::paletteRgb(index) == rgb ? uint8_t(index) : 0;
}

}  // namespace

bool OdDgnImportContext::isImporting() { return !contexts().empty(); }

OdDgnImportContext& OdDgnImportContext::current() {
  static OdDgnImportContext none;
  if (!contexts().empty()) return *contexts().back();
  none = {};
  return none;
}

OdDgnImportContext::Scope::Scope(DgnImporter& importer) {
  auto context = std::make_unique<OdDgnImportContext>();
  context->importer = &importer;
  context->explodeTextNodes = importer.options().explodeTextNodes;
  context->importInvisible = !importer.options().dontImportInvisibleElements;
  contexts().push_back(std::move(context));
}

OdDgnImportContext::Scope::~Scope() { contexts().pop_back(); }

const DgnProperties& OdDgnImportContext::options() const {
  static const OdStaticRxObject<DgnProperties> defaults;
  return importer ? importer->options() : static_cast<const DgnProperties&>(defaults);
}

bool OdDgnImportContext::isLevelVisible(uint32_t entryId) const {
  if (!levelMask) return true;
  const auto it = levelMask->find(entryId);
  return it == levelMask->end() || it->second;
}

OdString OdDgnImportContext::getLevelMaskKey() const {
  OdString key;
  if (levelMask)
    for (const auto& [entryId, visible] : *levelMask) key += visible ? '1' : '0';
  return key;
}

void OdDgnImportContext::setColorPalette(const OdDgPalette& palette) {
  std::transform(palette.begin(), palette.end(), colorIndexes.begin(), exactColorIndex);
  // The colour that shows on any background.
  if (palette[0] == 0 || palette[0] == 0xFFFFFF) colorIndexes[0] = 7;
}

void OdDgnImportContext::setBackgroundColor(uint32_t color) {
  colorIndexes[255] = exactColorIndex(color);
}

const ImportedObjects* OdDgnImportContext::getImportedObjects(OdDgElementId element) const {
  const auto it = elementObjects_.find(element);
  return it == elementObjects_.end() ? nullptr : &it->second;
}

OdDbObjectId OdDgnImportContext::getImportedObjectId(OdDgElementId element) const {
  const ImportedObjects* objects = getImportedObjects(element);
  if (!objects || objects->ids.empty() || objects->vertices) return {};
  importer->flagResourceUsed(objects->ids.back());
  return objects->ids.back();
}

void OdDgnImportContext::registerImportedObjects(OdDgElementId element, ImportedObjects objects) {
  if (!importer || element.isNull()) return;
  objects.ids.insert(objects.ids.begin(), ownerObjectIds.begin(), ownerObjectIds.end());
  elementObjects_[element] = std::move(objects);
}

void OdDgnImportContext::restoreDimensionAssociations() {
  for (const auto& association : std::exchange(dimensionAssociations, {}))
    if (auto* dimension = association.first.get<OdDbDimension>())
      importer->guard("The tie of a dimension", [&] { association.second(*dimension); });
}

std::map<uint32_t, bool> readLevelMask(const OdDgLevelMask* mask, const OdDgLevelTable& levels) {
  // That of a reference speaks of the levels of another design, which have the same names.
  std::map<OdString, bool> byName;
  if (const OdDgLevelTablePtr known = mask ? mask->levelTable() : nullptr)
    known->forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
      byName[level.getName()] = mask->getLevelIsVisible(level.getEntryId());
    });
  std::map<uint32_t, bool> visible;
  levels.forEachRecord(kOdDgForRead, [&](OdDgLevelTableRecord& level) {
    const auto it = byName.find(level.getName());
    visible[level.getEntryId()] = it == byName.end() || it->second;
  });
  return visible;
}

OdDgnReferenceChain::OdDgnReferenceChain(const OdString& key, OdDgElementId attachment,
                                         uint32_t nestDepth) {
  references.push_back({key, nestDepth});
  attachmentIds.push_back(attachment);
}

OdDgnReferenceChain::~OdDgnReferenceChain() {
  references.pop_back();
  attachmentIds.pop_back();
}

const std::vector<OdDgElementId>& OdDgnReferenceChain::attachments() { return attachmentIds; }

bool OdDgnReferenceChain::allows(const OdString& key) {
  constexpr size_t kMaxDepth = 32;  // other spellings of a path would go round in circles
  if (references.size() >= kMaxDepth) return false;
  for (size_t i = 0; i < references.size(); ++i)
    if (references[i].key == key || references[i].nestDepth < references.size() - i) return false;
  return true;
}

}  // namespace TD_DGN_IMPORT
