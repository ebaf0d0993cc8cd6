// Cells that hold bytes beside their elements: solids, and embedded objects.
#include "dgn/source/cells/OdDgCellExtensions.h"
#include "dgn/source/cells/OdDgTagDefinitionSet.h"
#include "dgn/source/editing/OdDgIdMapping.h"
#include "dgn/source/elements/CDGComplexGeneral.h"
#include "dgn/source/elements/linkages/OdDgBrepLinkage.h"
#include "dgn/source/elements/linkages/OdDgDependencyLinkage.h"
#include "dgn/source/elements/linkages/OdDgOleLinkage.h"
#include "dgn/source/models/OdDgModel.h"
#include "dgn/source/tables/OdDgDgnStoreComponent.h"

ODRX_DEFINE(OdDgBRepEntityPE)

namespace {

constexpr uint32_t kStoreTag = 0x64537472, kBodyTag = 0x42526570;

// Keeps the order of the components, and that order counts: refreshSolidStore numbers the pieces
// by their place here and takes the first as the one that describes the whole.
std::vector<OdSmartPtr<OdDgDgnStoreComponent>> piecesOf(const OdDgElement& cell) {
  std::vector<OdSmartPtr<OdDgDgnStoreComponent>> pieces;
  cell.components()->forEachOf<OdDgDgnStoreComponent>(
      kOdDgForRead, [&](OdDgDgnStoreComponent& piece) { pieces.push_back(&piece); });
  return pieces;
}

// In another element that the cell depends on, in a component, or in pieces.
std::vector<uint8_t> findBody(const OdDgCellHeader& cell) {
  constexpr uint16_t kApplication = 10000, kBody = 3;
  std::vector<uint8_t> data;
  // The first root of the linked element is tried before the cell's own components, and bytes
  // found there win.
  const auto link = findDependencyLinkage(cell, kApplication, kBody);
  if (link && link->getRootCount() && cell.database())
    if (const auto store = cell.database()->getElementId(link->getElementIds()[0]).openElement())
      data = storedDataOf(*store);
  // The test for empty data lets the first store header that yields bytes win. Pieces held by the
  // cell itself are read only when neither place gave anything.
  cell.components()->forEach(kOdDgForRead, [&data](OdDgElement& e) {
    if (data.empty() && e.getElementType() == OdDgType::kDgnStoreHeader) data = storedDataOf(e);
  });
  return data.empty() ? cell.getSmartSolidData() : data;
}

// Climbs from the element through its owners until it meets a definition or runs out of owners,
// which leaves e null and gives false.
bool liesInSharedCell(const OdDgElement& element) {
  OdDgElementPtr e = &element;
  while (e && e->getElementType() != OdDgType::kSharedCellDefinition)
    e = e->ownerId().openElement();
  return bool(e);
}

}  // namespace

// The tests run from strongest to weakest. Both linkages together make a feature solid whatever
// the name, then a known name decides, and a body linkage under an unknown name still counts as a
// smart solid. So a 3D cell named "SMSLD" is a solid even without a linkage.
OdDgCellHeader::BRepType OdDgCellHeader::getBRepEntityType() const {
  if (!is3dElement()) return kNoBRep;
  const bool hasBody = !peekLinkages(OdDgBrepLinkage::kPrimaryId).empty();
  if (hasBody && !peekLinkages(kFeatureLinkage).empty()) return kFeatureSolid;
  OdString name = getName();
  // Old files fill the short names up with blanks.
  while (name.startsWith("SM") && name.endsWith(' ')) name.chop(1);
  static const std::pair<OdString, BRepType> kNames[] = {{"Smart Surface", kSmartSurface},
                                                         {"SMSURF", kSmartSurface},
                                                         {"Smart Solid", kSmartSolid},
                                                         {"SMSLD", kSmartSolid},
                                                         {"Feature Solid", kFeatureSolid}};
  for (const auto& [known, type] : kNames)
    if (odEqualNoCase(name, known)) return type;
  return hasBody ? kSmartSolid : kNoBRep;
}

OdDgCellHeader::ContentKind OdDgCellHeader::getSpecialContentKind() const {
  if (peekLinkage<OdDgBrepLinkage>()) return kSolidContent;
  return peekLinkage<OdDgOleLinkage>() ? kOleContent : kOtherContent;
}

int OdDgCellHeader::getBRepVersion() const {
  const auto linkage = peekLinkage<OdDgBrepLinkage>();
  // A second word of 2 gives version 1, while 0 and 1 both give version 0. Anything above 2 is
  // unknown, as is a cell without the linkage.
  if (!linkage || linkage->getSecondWord() > 2) return kUnknownVersion;
  return linkage->getSecondWord() == 2 ? 1 : 0;
}

std::vector<uint8_t> OdDgCellHeader::getSmartSolidData() const { return getDgnStoreData(*this); }

size_t OdDgCellHeader::getSmartSolidDataSize() const {
  size_t size = 0;
  for (const auto& piece : piecesOf(*this)) size += piece->getData().size();
  return size;
}

OdResult OdDgCellHeader::setSmartSolidData(const uint8_t* bytes, size_t size) {
  // A null pointer is accepted only with size 0, which stores an empty body. With another size the
  // range built below would read from null.
  if (!bytes && size) return eInvalidInput;
  prepareWrite();
  // The data stays of the kind that it was.
  const auto former = piecesOf(*this);
  const uint32_t type = former.empty() ? kStoreTag : former.front()->getTypeTag();
  const uint32_t subType = former.empty() ? kBodyTag : former.front()->getSubTypeTag();
  storeDgnStoreData(*this, {bytes, bytes + size}, type, subType);
  return eOk;
}

// Pieces may have been added or changed one by one.
void OdDgCellHeader::refreshSolidStore() {
  const auto pieces = piecesOf(*this);
  // Leaves cells that are not solids alone, since the code below would put the solid tags on their
  // first piece.
  if (pieces.empty() || !isDatabaseResident() || getBRepEntityType() == kNoBRep) return;
  using Piece = OdDgDgnStoreComponent;
  // Reopens a piece for writing only if the value differs, so a store that is already in order is
  // not touched.
  const auto update = [](Piece& piece, auto get, auto set, size_t value) {
    if ((piece.*get)() == value) return;
    piece.reopenForWrite();
    (piece.*set)(uint32_t(value));
  };
  for (size_t i = 0; i < pieces.size(); ++i)
    update(*pieces[i], &Piece::getPieceIndex, &Piece::setPieceIndex, i);
  const std::vector<uint8_t> data = getSmartSolidData();
  Piece& first = *pieces.front();
  // Holds the number of pieces that follow the first: three pieces give 2, a single one gives 0.
  update(first, &Piece::getPieceSize, &Piece::setPieceSize, pieces.size() - 1);
  update(first, &Piece::getTypeTag, &Piece::setTypeTag, kStoreTag);
  update(first, &Piece::getSubTypeTag, &Piece::setSubTypeTag, kBodyTag);
  update(first, &Piece::getTotalSize, &Piece::setTotalSize, data.size());
  // Total size and checksum cover the joined bytes of the whole body, yet stand in the first piece
  // alone, so a change to a later piece makes both stale.
  update(first, &Piece::getChecksum, &Piece::setChecksum,
         dgnStoreChecksum(data.data(), data.size()));
}

void OdDgCellHeader::remapLinkageIds(OdDgIdMapping& mapping) {
  OdDgGraphicsElement::remapLinkageIds(mapping);
  if (isDatabaseResident() && getBRepEntityType() != kNoBRep) rescaleSmartSolidAfterClone(mapping);
}

// The body counts UORs. Where those have another size, only the matrix can keep it on its edges.
void OdDgCellHeader::rescaleSmartSolidAfterClone(const OdDgIdMapping& mapping) {
  const OdDgElementPtr source = mapping.findOriginal(elementId()).openElement();
  const OdDgModelPtr from = source ? odDgModelOf(*source) : nullptr, to = odDgModelOf(*this);
  // Without a source model there is nothing to compare with. A missing target model is accepted
  // only inside a shared cell definition, where the target factor is then taken as 1.
  if (!from || (!to && !liesInSharedCell(*this))) return;
  // From 1000 UORs per working unit to 10000, the factor is 10000 / 1000 = 10.
  const double factor =
      (to ? to->convertWorkingUnitsToUORs(1) : 1) / from->convertWorkingUnitsToUORs(1);
  if (std::fabs(factor - 1) > kGeTol)
    setTransformation(transformation_ * OdGeMatrix3d::scaling(OdGeScale3d(factor)), false);
}

// --- the extension

OdDgCellHeader::BRepType OdDgBRepEntityPE::getBRepEntityType(const OdDgElement& element) const {
  const auto cell = OdDgCellHeader::cast(&element);
  return cell ? cell->getBRepEntityType() : OdDgCellHeader::kNoBRep;
}

OdResult OdDgBRepEntityPE::writeBRepData(const OdDgElement& element,
                                         std::vector<uint8_t>& out) const {
  // This test also makes the static_cast below valid, because an element that is not a cell is
  // reported as kNoBRep.
  if (getBRepEntityType(element) == OdDgCellHeader::kNoBRep) return eNotApplicable;
  const std::vector<uint8_t> body = findBody(static_cast<const OdDgCellHeader&>(element));
  // Appends to what the caller already has in out. An empty body leaves out unchanged and is told
  // by the result code.
  out.insert(out.end(), body.begin(), body.end());
  return body.empty() ? eAmbiguousOutput : eOk;
}

void OdDgBRepEntityPE::setBRepData(OdDgCellHeader& cell, const std::vector<uint8_t>& body) const {
  // The fresh linkage takes the place of a former one along with its scale value. With the name it
  // makes a 3D cell count as a smart solid, and unlike setSmartSolidData the tags of former data
  // are not kept.
  cell.replaceLinkage(OdDgBrepLinkage::createObject().get());
  cell.setName("Smart Solid");
  storeDgnStoreData(cell, body, kStoreTag, kBodyTag);
}

double OdDgBRepEntityPE::getBodyScale(const OdDgElement& element, double unitFactor) const {
  const auto linkage = element.peekLinkage<OdDgBrepLinkage>();
  const double scale = linkage && linkage->getValue() > 0 ? linkage->getValue() : 1;
  OdDgModelPtr model = odDgModelOf(element);
  if (!model && element.database())
    model = element.database()->getDefaultModelId().open<OdDgModel>();
  // With a linkage value of 2, a unit factor of 1 and a model base of 5000 this gives 2 * 1 * 5000
  // / 1000 = 10. If neither the element's own model nor the default one is found, unitFactor is
  // ignored and the result is 2.
  return model ? scale * unitFactor * bRepScaleOf(*model) / 1000 : scale;
}

double bRepScaleOf(const OdDgModel& model) {
  const double scale = model.getBRepScaleBase();
  // A base of zero, or one within the tolerance, counts as not set and becomes 4294967295, so
  // callers can divide by the result.
  return scale > kGeTol ? scale : double(UINT32_MAX);
}

bool extentsMatch(double tolerance, const OdGeExtents3d& a, const OdGeExtents3d& b) {
  // The room is relative to the size of a, axis by axis: a width of 10 with a tolerance of 0.01
  // lets each corner differ by 0.1 in x. Where a is flat the room is 0 and the values must be
  // equal, so swapping a and b can change the answer.
  const OdGeVector3d room = (a.max - a.min) * tolerance;
  const auto isWithin = [&room](const OdGeVector3d& off) {
    return std::fabs(off.x) <= room.x && std::fabs(off.y) <= room.y && std::fabs(off.z) <= room.z;
  };
  return isWithin(a.min - b.min) && isWithin(a.max - b.max);
}
