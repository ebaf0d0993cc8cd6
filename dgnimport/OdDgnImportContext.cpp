/*
 * Keeps a stack of import contexts: a Scope pushes one and pops it again, so converters reach the
 * state of the innermost import through current() instead of having it passed along. Questions
 * about options and about what elements have become go on to that context's importer; without one
 * they get default options and null answers. Two more stacks, which grow and shrink together, hold
 * the references that are being imported one inside the other.
 */
#include "dgnimport/OdDgnImportContext.h"

#include <algorithm>
#include <memory>

#include "kit/database/OdDbDimension.h"

namespace TD_DGN_IMPORT {

namespace {

// They are pointers: what a converter holds of its own context stays when an inner import begins.
std::vector<std::unique_ptr<OdDgnImportContext>>& contexts() {
  static std::vector<std::unique_ptr<OdDgnImportContext>> all;
  return all;
}

std::vector<OdString> chainKeys;
std::vector<const OdDgReferenceAttachmentHeader*> chainAttachments;

uint8_t exactColorIndex(uint32_t color) {
  const uint32_t rgb = OdCmColor::bgr(color).rgbValue();
  const int index = OdCmColor::nearestIndex(rgb);
  return OdCmColor::paletteRgb(index) == rgb ? uint8_t(index) : 0;
}

}  // namespace

bool OdDgnImportContext::isImporting() { return !contexts().empty(); }

OdDgnImportContext& OdDgnImportContext::current() {
  static OdDgnImportContext none;
  return isImporting() ? *contexts().back() : none;
}

OdDgnImportContext& OdDgnImportContext::outermost() {
  return isImporting() ? *contexts().front() : current();
}

OdDgnImportContext::Scope::Scope(DgnImporter* importer) {
  auto context = std::make_unique<OdDgnImportContext>();
  context->importer = importer;
  // Has to be read before the push below: afterwards current() would be this very context. Outside
  // of imports there is no importer, which gives false.
  context->nestedImport = current().importer;
  context->explodeTextNodes = context->options().explodeTextNodes;
  context->importInvisible = !context->options().dontImportInvisibleElements;
  contexts().push_back(std::move(context));
}

OdDgnImportContext::Scope::~Scope() { contexts().pop_back(); }

const DgnProperties& OdDgnImportContext::options() const {
  static const OdStaticRxObject<DgnProperties> defaults;
  return importer ? importer->options() : static_cast<const DgnProperties&>(defaults);
}

void OdDgnImportContext::setColorPalette(const OdDgPalette& palette) {
  // Stops one short of the end, so the last entry of the palette is given no index here.
  std::transform(palette.begin(), palette.end() - 1, colorIndexes.begin(), exactColorIndex);
  // The colour that shows on any background.
  if (palette[0] == 0 || palette[0] == 0xFFFFFF) colorIndexes[0] = 7;
}

OdCmColor OdDgnImportContext::backgroundColor() const {
  constexpr uint32_t kWhite = 0xFFFFFF;
  constexpr int kAlwaysWhite = 255;  // index 7 is black on paper
  if (options().convertDgnColorIndicesToTrueColors || !exactColorIndex(*background))
    return OdCmColor::bgr(*background);
  // White takes 255 whatever index matched it above. Callers must have set the background, as it
  // is dereferenced unchecked.
  return OdCmColor::index(*background == kWhite ? kAlwaysWhite : exactColorIndex(*background));
}

const ImportedObjects* OdDgnImportContext::getImportedObjects(OdDgElementId element) const {
  return importer ? importer->getImportedObjects(element) : nullptr;
}

OdDbObjectId OdDgnImportContext::getImportedObjectId(OdDgElementId element) const {
  if (!importer) return {};
  const OdDbObjectId id = importer->lookupObjectId(element);
  // So this is more than a lookup; use getImportedObjects to ask without marking anything as used.
  importer->flagResourceUsed(id);
  return id;
}

void OdDgnImportContext::registerImportedObjects(OdDgElementId element, ImportedObjects objects) {
  if (!importer || element.isNull()) return;
  // With owners A and B around an element that became C, the list reads A, B, C.
  objects.ids.insert(objects.ids.begin(), ownerObjectIds.begin(), ownerObjectIds.end());
  importer->setImportedObjects(element, std::move(objects));
}

void OdDgnImportContext::restoreDimensionAssociations() {
  // The map is emptied before the first tie is made, so a second call repeats none. Ids that no
  // longer give a dimension are skipped.
  for (const auto& association : std::exchange(dimensionAssociations, {}))
    if (auto* dimension = association.first.get<OdDbDimension>())
      importer->guard("The tie of a dimension", [&] { association.second(*dimension); });
}

OdDgnReferenceChain::OdDgnReferenceChain(const OdString& key,
                                         const OdDgReferenceAttachmentHeader& attachment) {
  chainKeys.push_back(key);
  // Only the address is kept: the attachment must outlive this object, and chains must end in the
  // reverse order of their making.
  chainAttachments.push_back(&attachment);
}

OdDgnReferenceChain::~OdDgnReferenceChain() {
  chainKeys.pop_back();
  chainAttachments.pop_back();
}

const std::vector<const OdDgReferenceAttachmentHeader*>& OdDgnReferenceChain::attachments() {
  return chainAttachments;
}

bool OdDgnReferenceChain::contains(const OdString& key) {
  return std::find(chainKeys.begin(), chainKeys.end(), key) != chainKeys.end();
}

}  // namespace TD_DGN_IMPORT
